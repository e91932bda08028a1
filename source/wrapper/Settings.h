// The settings file and the MIDI note map that it holds.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <array>
#include <memory>

// All instances of a process share one object; with a copy each they would write back old values.
std::shared_ptr<juce::ApplicationProperties> OpenSettings (const juce::String& pluginName);

// Stores a value among those that the file holds by now. The file is written as a whole, and the copy that this host
// read at its start would undo what others have stored since.
void StoreSetting (juce::PropertiesFile&, const juce::String& key, const juce::var& value);

// For each note the one that is played instead; at first every note itself.
class MidiNoteMap
{
public:
    MidiNoteMap();

    int GetNote (int note) const { return IsNote (note) ? notes[static_cast<size_t> (note)] : note; }
    void SetNote (int note, int mapped);

    void Load (const juce::PropertySet&);
    void Save (juce::PropertySet&) const;

private:
    static constexpr int numNotes = 128;
    static bool IsNote (int note) { return juce::isPositiveAndBelow (note, numNotes); }

    std::array<int, numNotes> notes;
};

class MidiNoteMapOwner
{
public:
    virtual ~MidiNoteMapOwner() = default;

    // The owner keeps the component.
    virtual juce::Component* CreateNoteMapEditor() { return nullptr; }

    // False in this product: MIDI reaches the engine unchanged.
    bool noteMapping = false;
};
