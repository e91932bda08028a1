// The instrument's state, which is the engine's patch, and presets by name.
//
// A patch has one of two forms: the full one holds every rack; the other holds only the values of the host's
// parameters and leaves the plug-ins where they are.

#include "engine/framework/Alerts.h"
#include "engine/instrument/Instrument.h"
#include "engine/instrument/PatchCheck.h"
#include "engine/plugins/Copies.h"

namespace Vto
{
namespace
{
using Ostrak::getMember;
using Ostrak::getMemberOr;

/** The elements of a member, none when it is no array. */
picojson::array const& elementsOf (picojson::value const& json, std::string const& key)
{
    return Ostrak::getElements (getMember (json, key));
}

picojson::value integer (int64_t number) { return picojson::value (number); }

std::string templateVersionOf (picojson::value const& patch)
{
    return getMemberOr<std::string> (patch, "templateVersion", "0");
}

bool isTemplateVersionCompatible (Ostrak::PluginDescription const& description, std::string const& version)
{
    auto const& versions = elementsOf (description.json, "compatibleTemplateVersions");

    return ! description.getValue ("compatibleTemplateVersions").is<picojson::array>()
           || std::find (versions.begin(), versions.end(), picojson::value (version)) != versions.end();
}

void applySettings (VtoPlugin& plugin, picojson::value const& state)
{
    if (plugin.getSettings() == nullptr)
        return;

    auto* const layer = dynamic_cast<Layer*> (&plugin);
    auto const numClones = layer != nullptr ? layer->settings.numClones : 0;
    plugin.getSettings()->setState (state);

    if (layer != nullptr)
    {
        layer->settings.numClones = numClones; // settings make no layers, so the next save must not claim any
        layer->applySettings();
    }

    plugin.forEachVoice (
        [] (VtoPlugin::VtoVoice& voice)
        {
            voice.prepare(); // the settings may ask for longer buffers
            voice.settingsApplied();
        });
}

/** Tells the editor that a save or a load is under way. */
class Busy
{
public:
    explicit Busy (PluginEvents* hub) : hub (hub) { announce (true); }
    ~Busy() { announce (false); }

private:
    void announce (bool busy) { hub->busy.fire (busy); }

    PluginEvents* hub;
};

void announceUpgrades (PluginEvents& hub, int fromVersion, int toVersion)
{
    for (int version = std::max (fromVersion, 0); version < toVersion;)
        hub.patchUpgraded.fire (++version);
}
} // namespace

std::string checkFullPatch (picojson::value const& patch, Ostrak::PluginDescription const& description)
{
    if (! isTemplateVersionCompatible (description, templateVersionOf (patch)))
        return "This preset is not compatible with this plugin version";

    double const instrument = 1, buses = (double) elementsOf (patch, "fxBuses").size();

    if (countPlugins (patch) + buses > instrument + mostPluginsInPatch)
        return "This preset holds more than " + std::to_string (mostPluginsInPatch) + " plug-ins";

    return {};
}

// What waits for the UI thread belongs to the sound as it is now.
void Instrument::runWaitingCalls()
{
    events->runPendingCalls();
    events->getUiQueue()->flush();
}

// Saving

void Instrument::getState (picojson::value& out)
{
    runWaitingCalls();
    Busy const busy (events);

    if (stateLoaded)
        writePatch (out, project.savePresetsAsParameters);
}

void Instrument::writePatch (picojson::value& out, bool asParameters)
{
    InternalPlugin::getState (out);

    auto& patch = Ostrak::makeObject (out);
    patch["pluginVersion"] = integer (project.description.getVendorVersion());
    patch["patchFormatVersion"] = integer (project.description.getPatchFormatVersion());
    patch["templateVersion"] = picojson::value (templateVersion);
    patch["sourceProject"] = picojson::value (project.description.getVstId());

    if (asParameters)
        return writeParameters (patch);

    patch["pitchBendRangeUp"] = integer (bendUp);
    patch["pitchBendRangeDown"] = integer (bendDown);
    patch["pitchBendSmoothSteps"] = integer (bendSteps);
    patch["stash"] = picojson::value (stash);
    patch["tags"] = picojson::value (picojson::array (tags.begin(), tags.end()));

    if (! comments.empty())
        patch["comments"] = picojson::value (comments);

    layers.getState (patch["layers"]);
    effects.getState (patch["fxs"]);
    modulators.getState (patch["mods"]);
    midiPlayers.getState (patch["midiPlayers"]);
    utilities.getState (patch["utilities"]);
    tuning.getState (patch["tuningScale"] = picojson::value (picojson::object()));
}

void Instrument::writeParameters (picojson::object& patch)
{
    picojson::array values, extraSettings;

    for (int i = 0; parameters != nullptr && i < parameters->getNumParameters(); ++i)
        values.emplace_back ((double) parameters->getValue (i));

    patch["params"] = picojson::value (std::move (values));

    if (! project.description.getValue ("saveSettingsForPanels").is<picojson::array>())
        return;

    for (auto const& uid : elementsOf (project.description.json, "saveSettingsForPanels"))
    {
        auto* plugin = uid.is<std::string>() ? findPlugin (uid.get<std::string>()) : nullptr;

        if (plugin != nullptr && plugin->getSettings() != nullptr)
        {
            picojson::value settings { picojson::object() };
            plugin->getSettings()->getState (settings);
            extraSettings.emplace_back (picojson::object { { "uid", uid }, { "settings", settings } });
        }
    }

    patch["extraSettings"] = picojson::value (std::move (extraSettings));
}

// Loading

bool Instrument::setState (picojson::value const& in)
{
    runWaitingCalls();

    if (auto const& reference = getMember (in, "internalPresetPath"); reference.is<std::string>())
    {
        if (followingReference)
            return false;

        ScopedValue const following (followingReference, true);
        return loadPresetFromPath (reference.get<std::string>());
    }

    if (getMemberOr<std::string> (in, "path", {}) != getPath())
        return false;

    if (! getMember (in, "params").is<picojson::array>())
        return loadFullPatch (in);

    applyParameterPatch (in);
    return true;
}

bool Instrument::loadFullPatch (picojson::value const& in)
{
    if (auto const problem = checkFullPatch (in, project.description); ! problem.empty())
    {
        Ostrak::showAlertText ("Error", problem.c_str());
        return false;
    }

    bool accepted = false;

    {
        Busy const busy (events);
        StateLoad const load (*this);

        {
            RenderHold const hold (this);
            ++presetSerial;
            clear (true);
            accepted = readPatch (in);
        }

        notifyChanged (false);
    }

    stateChanged();
    return accepted;
}

bool Instrument::readPatch (picojson::value const& in)
{
    ScopedValue const quiet (events->instrumentChanged.enabled, false);

    templateVersion = templateVersionOf (in);
    stash = getMemberOr<std::string> (in, "stash", {});
    comments = getMemberOr<std::string> (in, "comments", {});
    tags.clear();

    for (auto const& tag : elementsOf (in, "tags"))
        if (tag.is<std::string>())
            tags.push_back (tag.get<std::string>());

    notes = {};
    numReservedLinks = 0;
    plugins.items.clear();
    setUid ("Instrument");

    readRacks (in);
    bool const accepted = InternalPlugin::setState (in);
    countSoloedLayers();

    // First all voices, then the links between them. Utilities come last, since they edit the links of the others.
    for (int const pass : { 0, 1 })
    {
        auto finish = [pass] (VtoPlugin& member) { member.finishLoading (pass); };
        forEachMember (finish, modulators, midiPlayers, layers, effects, utilities);
    }

    readPitchSettings (in);

    announceUpgrades (*events, getMemberOr (in, "patchFormatVersion", 1), project.description.getPatchFormatVersion());

    if (! tuningLocked)
        events->tuningChanged.fire (this);

    // Only global voices play by now, and only now are they linked.
    std::vector<VtoModulator::ModulatorVoice*> modulatorVoices;
    std::vector<VtoPlugin::VtoVoice*> otherVoices;

    forEachRegisteredPlugin (
        [&] (VtoPlugin& plugin)
        {
            plugin.forEachActiveVoice (
                [&] (VtoPlugin::VtoVoice& voice)
                {
                    if (auto* modulatorVoice = dynamic_cast<VtoModulator::ModulatorVoice*> (&voice))
                        modulatorVoices.push_back (modulatorVoice);
                    else
                        otherVoices.push_back (&voice);
                });
        });

    MacroVoice::finishStarts (modulatorVoices);

    for (auto* voice : otherVoices)
        voice->finishStart();

    finishPatch();
    midiPlayers.repeatPedals (*this);
    return accepted;
}

void Instrument::readRacks (picojson::value const& in)
{
    modulators.setState (getMember (in, "mods"));
    midiPlayers.setState (getMember (in, "midiPlayers"));
    utilities.setState (getMember (in, "utilities"));
    effects.setState (getMember (in, "fxs"));

    // Older patches keep the effects of each bus in a list of their own.
    int number = 0;

    for (auto const& busEffects : elementsOf (in, "fxBuses"))
    {
        const picojson::value name ("Bus" + std::to_string (++number));
        const picojson::object state { { "uid", name },
                                       { "instanceName", name },
                                       { "fxs", busEffects },
                                       { "mods", picojson::value (picojson::array()) } };

        if (auto* bus = effects.addPluginToFront ("@FxBus", name.get<std::string>()))
            bus->setState (picojson::value (state));
    }

    layers.setState (getMember (in, "layers"));
    forEachPlugin ([this] (VtoPlugin& member) { member.setInstrument (this); });
}

void Instrument::readPitchSettings (picojson::value const& in)
{
    if (! bendLocked)
    {
        auto range = [&in] (std::string const& key, int fallback)
        { return getMemberOr (in, key, getMemberOr (in, "pitchBendRange", fallback)); };

        setBendUp (range ("pitchBendRangeUp", project.description.getPitchBendRangeUp()));
        setBendDown (range ("pitchBendRangeDown", project.description.getPitchBendRangeDown()));
        storeSetting ("bendSteps", bendSteps = std::max (getMemberOr (in, "pitchBendSmoothSteps", 64), 0));
    }

    if (! tuningLocked && ! tuning.setState (getMember (in, "tuningScale")))
        tuning.reset();
}

void Instrument::applyParameterPatch (picojson::value const& in)
{
    StateLoad const load (*this);

    if (project.reloadInitialTemplateWhenReceivingPreset && ! reloadingTemplate)
    {
        ScopedValue const reloading (reloadingTemplate, true);
        notifyExpansionLoaded();
    }

    RenderHold const hold (this);
    ++presetSerial;
    notes = {};

    if (parameters != nullptr)
    {
        auto const& values = elementsOf (in, "params");

        for (int i = 0; i < parameters->getNumParameters(); ++i)
        {
            bool const given = (size_t) i < values.size() && Ostrak::isNumber (values[(size_t) i]);
            parameters->setValue (i, given ? std::clamp (Ostrak::toFloat (values[(size_t) i]), 0.0f, 1.0f)
                                           : parameters->getDefaultValue (i));
        }

        parameters->clearPendingActions();
    }

    for (auto const& entry : elementsOf (in, "extraSettings"))
        if (auto* plugin = findPlugin (getMemberOr<std::string> (entry, "uid", {})))
            applySettings (*plugin, getMember (entry, "settings"));

    finishPatch();
    forEachRegisteredPlugin ([] (VtoPlugin& plugin) { plugin.programStateApplied(); });
    processControlTick();
}

void Instrument::finishPatch()
{
    growLinkPool();

    // Until the first patch the input passes as it is. From then on all sounds as the parameters read and are saved,
    // those that the patch leaves out too, and it starts at that level, not on the way there.
    for (int index = 0; index < getNumParameters(); ++index)
        parameterChanged (index, getParameter (index));

    output.settle (getSampleRate());
    stateLoaded = true;
    forceLayerTicks = true;
}

// Presets

void Instrument::notifyExpansionLoaded()
{
    if (project.expansions.empty())
        return;

    auto const& first = *project.expansions.front();
    auto name = project.description.getInitialPreset();

    if (name.empty() && ! first.presets.empty())
        name = first.presets.front();

    if (! name.empty())
        events->expansionPresetRequested.fire (&first, name);

    notifyChanged (false);
}

bool Instrument::loadPreset (std::string const& name, VtoExpansion const* from)
{
    std::string text;

    if (from == nullptr)
    {
        if (auto const* configuration = project.getConfiguration())
            text = configuration->getString (name + ".state");
    }
    else if (from->files != nullptr)
    {
        expansion = from;
        text = from->files->loadToString ("presets/" + name);
    }

    return ! text.empty() && setState (text);
}

bool Instrument::loadPresetFromPath (std::string const& path)
{
    auto name = path;
    auto const* from = project.findExpansionForPath (name);
    return from != nullptr && loadPreset (name, from);
}

void Instrument::saveInternalPreset (std::string const& name)
{
    auto* configuration = project.getConfiguration();

    if (configuration == nullptr)
        return;

    configuration->setString (name, getProgramName());
    configuration->setString (name + ".state", getState (false)); // compressed bytes would not survive in a JSON string
}
} // namespace Vto
