/*
 * Opens a settings file for each plug-in name, stores single values in it, and turns a map of MIDI
 * notes into one text value and back. OpenSettings gives users of one name the same object, so
 * they see each other's changes. StoreSetting writes to disk at once, while other changes are
 * saved about a second later.
 */
#include "wrapper/Settings.h"

#include "wrapper/Product.h"

#include <map>
#include <mutex>
#include <numeric>

namespace
{
constexpr auto noteMapKey = "Note Map";

juce::PropertiesFile::Options OptionsFor (const juce::String& pluginName)
{
    juce::PropertiesFile::Options options;
    options.applicationName = pluginName;
    options.filenameSuffix = "settings";
    options.folderName = juce::String (".config/") + Product::makerFolderName;
    options.osxLibrarySubFolder = "Application Support";
    options.storageFormat = juce::PropertiesFile::storeAsXML;
    options.millisecondsBeforeSaving = 1000;
    return options;
}
} // namespace

std::shared_ptr<juce::ApplicationProperties> OpenSettings (const juce::String& pluginName)
{
    static std::mutex mutex;
    // Weak, so the settings go with their last user; a later call finds the expired entry and
    // makes a new object under the same name.
    static std::map<juce::String, std::weak_ptr<juce::ApplicationProperties>> open;

    const std::lock_guard lock (mutex);
    auto settings = open[pluginName].lock();

    if (settings == nullptr)
    {
        open[pluginName] = settings = std::make_shared<juce::ApplicationProperties>();
        settings->setStorageParameters (OptionsFor (pluginName));
    }

    return settings;
}

void StoreSetting (juce::PropertiesFile& settings, const juce::String& key, const juce::var& value)
{
    // Picks up what others wrote to the file in the meantime, except while changes are unsaved,
    // which reloading could overwrite with older values.
    if (! settings.needsToBeSaved())
        settings.reload();

    settings.setValue (key, value);
    settings.saveIfNeeded();
}

MidiNoteMap::MidiNoteMap() { std::iota (notes.begin(), notes.end(), 0); }

void MidiNoteMap::SetNote (int note, int mapped)
{
    if (IsNote (note) && IsNote (mapped))
        notes[static_cast<size_t> (note)] = mapped;
}

void MidiNoteMap::Load (const juce::PropertySet& settings)
{
    *this = {};

    auto fields = juce::StringArray::fromTokens (settings.getValue (noteMapKey), false);
    fields.removeEmptyStrings();

    // Digits only, since getIntValue reads "6x" as 6, and at most three of them, so that the
    // number cannot overflow.
    const auto namesNote = [] (const juce::String& field)
    { return field.length() <= 3 && field.containsOnly ("0123456789") && IsNote (field.getIntValue()); };

    // One bad field or a wrong count leaves the whole map as it was reset above, each note to
    // itself.
    if (fields.size() == numNotes && std::all_of (fields.begin(), fields.end(), namesNote))
        for (int note = 0; note < numNotes; ++note)
            SetNote (note, fields[note].getIntValue());
}

void MidiNoteMap::Save (juce::PropertySet& settings) const
{
    juce::StringArray fields;

    for (const auto note : notes)
        fields.add (juce::String (note));

    settings.setValue (noteMapKey, fields.joinIntoString (" "));
}
