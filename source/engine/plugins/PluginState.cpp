// The plug-in base's state and presets. A full state is a program plus the plug-in's place in its patch.
#include "engine/plugins/Effect.h"
#include "engine/plugins/PluginFactory.h"

#include <filesystem>

namespace Vto
{
namespace
{
constexpr char const* panelPresetsFolder = "panelPresets/";

/** Lays the members that a product forces on a type over the stored settings. */
picojson::value withOverrides (picojson::value settings, picojson::value const& overrides)
{
    if (overrides.is<picojson::object>())
    {
        auto& members = Ostrak::makeObject (settings);

        for (auto const& [key, value] : overrides.get<picojson::object>())
            members[key] = value;
    }
    return settings;
}

std::unique_ptr<TempoSyncDivisionsManager> readTempoDivisions (picojson::value const& json)
{
    auto divisions = std::make_unique<TempoSyncDivisionsManager>();
    return json.is<picojson::array>() && divisions->setState (json) ? std::move (divisions) : nullptr;
}
} // namespace

void VtoPlugin::getState (picojson::value& out)
{
    InternalSynth::getState (out);

    auto& members = Ostrak::makeObject (out);
    members["isSealed"] = picojson::value (sealed);
    members["processingLevel"] = picojson::value ((int64_t) processingLevel);

    if (ownTempoDivisions != nullptr)
        ownTempoDivisions->getState (members["timeDivManager"]);
}

bool VtoPlugin::setState (picojson::value const& in)
{
    RenderHold const hold (instrument);

    if (Ostrak::getMember (in, "uid").is<std::string>())
        ownTempoDivisions = readTempoDivisions (Ostrak::getMember (in, "timeDivManager"));

    bool const accepted = InternalSynth::setState (in);

    sealed = Ostrak::getMemberOr (in, "isSealed", false);
    setProcessingLevel ((uint8_t) Ostrak::getMemberOr<int64_t> (in, "processingLevel", getDefaultProcessingLevel()));
    return accepted;
}

void VtoPlugin::getProgramState (picojson::value& out, bool full)
{
    InternalSynth::getProgramState (out, full);

    auto& members = Ostrak::makeObject (out);
    auto const newObject = [&](char const* key) -> auto&
    {
        return members[key] = picojson::value (picojson::object());
    };

    if (info.version != 0)
        members["panelVersion"] = picojson::value (info.version);

    if (currentPreset != -1)
        members["currentPresetParameters"] = picojson::value ((int64_t) currentPreset);

    if (settingsObject != nullptr)
        settingsObject->getState (newObject ("pluginSettings"));

    if (feedbackPlugin != nullptr)
        feedbackPlugin->getState (newObject ("customFeedbackPlugin"));

    if (! stash.empty())
        members["stash"] = picojson::value (stash);
}

bool VtoPlugin::setProgramState (picojson::value const& in, bool full)
{
    if (! in.is<picojson::object>())
        return false;

    if (Ostrak::getMemberOr<int64_t> (in, "panelVersion", 0) > info.version)
        hub()->panelUpdateRequired.fire (info.displayName);

    RenderHold const hold (instrument);
    float const bypassBefore = getParameter (bypass);

    stash = Ostrak::getMemberOr<std::string> (in, "stash", {});
    currentPreset = Ostrak::getMemberOr (in, "currentPresetParameters", -1);
    readFeedbackPlugin (Ostrak::getMember (in, "customFeedbackPlugin"));

    if (feedbackPlugin != nullptr)
    {
        // In a patch, whoever loads that does this for all plug-ins.
        for (int pass = 0; pass < 2 && ! full; ++pass)
            feedbackPlugin->finishLoading (pass);

        restartFeedbackVoices();

        // The links from modulators went with the old effect's voices.
        feedbackPlugin->voicesRebuilt();
    }

    readSettings (Ostrak::getMember (in, "pluginSettings"));
    bool const accepted = InternalSynth::setProgramState (in, full);

    // Whether a plug-in is switched on belongs to the patch, not to a program.
    if (! full)
        setParameter (bypass, bypassBefore);

    if (settingsObject != nullptr)
        forEachVoice (
            [] (VtoVoice& voice)
            {
                voice.prepare();
                voice.settingsApplied();
            });

    programStateApplied();
    redrawCurve();
    return accepted;
}

void VtoPlugin::readFeedbackPlugin (picojson::value const& state)
{
    setFeedbackPlugin (nullptr);

    if (! state.is<picojson::object>())
        return;

    auto const type = Ostrak::getMemberOr<std::string> (state, "path", {}),
               effectUid = Ostrak::getMemberOr<std::string> (state, "uid", {});

    if (auto* effect = PluginFactory::create<VtoEffect> (type, instrument, effectUid))
    {
        setFeedbackPlugin (effect);
        effect->setState (state);
        effect->setProcessingLevel (processingLevel); // the program may come from a host at another level
    }
}

void VtoPlugin::readSettings (picojson::value const& stored)
{
    if (settingsObject == nullptr)
        return;

    auto const settings = withOverrides (stored, project().getOverrideSetting (info.id));

    if (settings.is<picojson::object>())
        settingsObject->setState (settings);
    else
        settingsObject->reset();
}

void VtoPlugin::programStateApplied()
{
    followBypass (true);
    forEachVoice ([] (VtoVoice& voice) { voice.programStateApplied(); });
}

void VtoPlugin::setParameterValues (picojson::array const& values, picojson::value const& state)
{
    auto restored = values;

    if (needsParameterMigration (state))
        migrateParameters (restored, state);

    InternalSynth::setParameterValues (restored, state);

    for (auto i = restored.size(); i < (size_t) getNumParameters(); ++i)
        setParameter ((int) i, getParameterDefault ((int) i));
}

// "ncpp" is the number of common parameters that plug-ins had when the list was saved.
bool VtoPlugin::needsParameterMigration (picojson::value const& state)
{
    return Ostrak::getMemberOr<int64_t> (state, "ncpp", firstOwnParameter) != firstOwnParameter;
}

void VtoPlugin::migrateParameters (picojson::array& values, picojson::value const& state)
{
    insertDefaults (values, 0, Ostrak::getMemberOr<int64_t> (state, "ncpp", firstOwnParameter), firstOwnParameter);
}

void VtoPlugin::insertDefaults (picojson::array& values, int64_t first, int64_t had, int64_t has)
{
    if (had < 0 || had >= has)
        return;

    auto const position = std::min (first + had, (int64_t) values.size());
    values.insert (values.begin() + position, (size_t) (has - had), picojson::value ("-"));
}

void VtoPlugin::loadFactoryPreset (int index)
{
    auto const text = getFactoryPresetState (index);
    picojson::value preset;

    if (! text.empty() && Ostrak::parseJson (preset, text).empty())
    {
        currentPreset = index;

        if (auto const& values = Ostrak::getMember (preset, "parameters"); values.is<picojson::array>())
        {
            setParameterValues (values.get<picojson::array>(), preset);
            setProgramName (getFactoryPresetName (index));
        }
    }
    stateChanged();
}

std::vector<std::string> VtoPlugin::getPanelPresetsFromFilesystem (std::string const& folder, FileSystem const* files)
{
    if (files == nullptr)
        return {};

    auto names = files->collectFilesOfType (panelPresetsFolder + info.id + "/" + folder, "json", -1);

    for (auto& name : names)
    {
        name.erase (name.rfind ('.'));
        std::replace (name.begin(), name.end(), '\\', '/');
    }

    std::sort (names.begin(), names.end());
    return names;
}

void VtoPlugin::loadPanelPreset (std::string const& name, FileSystem const* files)
{
    auto const folder = getPresetsFolder();
    std::filesystem::path path (panelPresetsFolder + info.id + "/" + (folder.empty() ? "" : folder + "/") + name);
    auto const whole = path.generic_string() + ".json"; // the dot in "Room 1.5" begins no extension

    if (files != nullptr)
        setProgramStateFromText (
            files->loadToString (files->isFile (whole) ? whole : path.replace_extension ("json").generic_string()));

    setPresetsFolder (folder); // it must survive the settings that the preset brought
    stateChanged();
}

} // namespace Vto
