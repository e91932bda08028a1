/*
 * Connects the host's calls to one instrument: it builds the instrument from the content, loads
 * presets and states into it, and reads its state back for saving. Presets and states are checked
 * before they touch the instrument, so a refused one leaves the sound as it was and the user gets
 * the reason. A refused state is kept and goes out again with the next save. Without a named
 * description open() builds no instrument, which is why many methods test for one first.
 */
#include "engine/shell/EngineVst.h"

#include "engine/content/Base64.h"
#include "engine/content/ContentFiles.h"
#include "engine/instrument/PatchCheck.h"
#include "engine/plugins/PluginFactory.h"
#include "engine/shell/PatchMistakes.h"

#include <filesystem>

namespace Vto
{
namespace
{
constexpr char const* unusablePatch = "cannot be used by this version";

std::string textOf (picojson::value const& patch, char const* key)
{
    return Ostrak::getMemberOr (patch, key, std::string());
}

// Such a patch carries values alone, without plug-ins of its own to build.
bool holdsOnlyParameters (picojson::value const& patch)
{
    return Ostrak::getMember (patch, "params").is<picojson::array>();
}

std::string describePresetProblem (std::string const& name, VtoExpansion const& from, std::string const& problem)
{
    return describeProblem ("presets/" + name, from.path, problem);
}
} // namespace

EngineContent::EngineContent (std::string const& folder, std::string const& archiveName)
    : archive (folder + "/" + archiveName)
{
    description.folder = folder;
    loadDescription (description, archive);
    parameters.load (archive);
}

EngineVst::EngineVst (audioMasterCallback host, EngineContent& content)
    : VstPlugin (host, new PluginEvents, &content.description, &content.parameters, nullptr), content (content)
{
    // Content without a name serves no requests; open() stops at the same condition.
    if (description->getName().empty())
        return;

    // Null stands for a preset named without its expansion, which loadPreset() passes on
    // unchecked.
    add (hub().presetRequested, [this] (std::string const& name) { loadPreset (name, nullptr); });
    add (hub().projectQuery, [this] (VtoProject*& answer) { answer = project.get(); });
    add (hub().expansionPresetRequested,
         [this] (VtoExpansion const* from, std::string const& name) { loadPreset (name, from); });
    add (hub().stateApplied, [this] { reloadAllParameterValues(); });
}

EngineVst::~EngineVst()
{
    // Whichever thread the host deletes the engine on, nobody will run calls that are left for another.
    hub().getUiThreadChecker()->recordCurrentThread();
    // The router and the root let go first, since both point to the instrument that is destroyed
    // below.
    router.setInstrument (nullptr);
    root = nullptr;

    if (instrument != nullptr)
        std::exchange (instrument, nullptr)->destroy();
}

void EngineVst::open()
{
    VstPlugin::open();
    // The root is set once the instrument has started, so a repeated call does not build a second
    // one.
    if (root != nullptr || description->getName().empty())
        return;

    // The shell applies only what differs from the stored value.
    auto const rate = (float) updateSampleRate();
    sampleRate = 0;
    setSampleRate (rate);
    setBlockSize (updateBlockSize());

    inputGain = description->getInputLevelScaling();
    outputGain = description->getOutputLevelScaling();
    project = std::make_unique<VtoProject> (*description, &hub());
    // The instrument is made from the project, which must have its content by then.
    project->open (content.archive, supportsPluginVersions);

    auto const numPresets = (int32_t) project->getMainExpansion()->presets.size();
    // A single preset is not offered as a choice: 0 and 1 presets give 0 programs, 5 give 5.
    effect.numPrograms = numPresets == 1 ? 0 : numPresets;

    instrument = new Ostrak::KeyboardStateMidiProcessor<Instrument> (*project, &router);
    instrument->start();
    root = instrument;
    // Only now, so that the router does not reach an instrument that has not started.
    router.setInstrument (instrument);

    instrument->makePrimary (true);
    instrument->readPitchAndTuningSettings();
    instrument->notifyExpansionLoaded();
    // What an untouched engine would save. readChunk() compares with it, so it must be read after
    // all the settings above.
    initialSound = readSound();
}

// The instrument is only stopped here; the destructor destroys it.
void EngineVst::close()
{
    VstPlugin::close();
    if (instrument == nullptr)
        return;

    instrument->makePrimary (false);
    instrument->stop();
}

void EngineVst::idle()
{
    // loadPreset() takes the same mutex, so no other thread swaps the preset during these steps.
    std::lock_guard const guard (stateMutex);

    // Recorded at every call, so the checker follows a host that changes the thread.
    hub().getUiThreadChecker()->recordCurrentThread();
    applyPendingChunk();
    flushDisplayUpdate();
    hub().getMainTimer()->tick();
    router.deliverLateValues();
    router.resetTriggers();
    router.tellHeldMoves();
    hub().editorTick.fire();
}

void EngineVst::processReplacing (float** in, float** out, int32_t frames)
{
    try
    {
        VstPlugin::processReplacing (in, out, frames);
    }
    catch (...)
    {
        // The rest of the block is silent; an exception would take the host down.
    }

    // Outside the try block, so the router's block also ends after a failure. It counts
    // oversampled frames: 64 at a factor of 2 are 128.
    router.endBlock (frames * oversampling);
}

bool EngineVst::beginEdit (int32_t index)
{
    // An index that is no parameter is answered as done, and neither the router nor the host hears
    // of it.
    if (index < 0 || index >= effect.numParams)
        return true;

    router.beginEdit (index);
    return VstPlugin::beginEdit (index);
}

bool EngineVst::endEdit (int32_t index)
{
    if (index < 0 || index >= effect.numParams)
        return true;

    router.endEdit (index);
    return VstPlugin::endEdit (index);
}

std::string EngineVst::getProgramName (int index) const
{
    if (project == nullptr)
        return {};

    auto const& presets = project->getMainExpansion()->presets;
    // A negative index becomes a huge one through the cast, and so gives an empty name as well.
    return (size_t) index < presets.size() ? presets[(size_t) index] : std::string();
}

void EngineVst::setProgram (int index)
{
    auto const name = getProgramName (index);
    if (name.empty())
        return;

    beginSetProgram();
    curProgram = index;
    // The constructor's handler takes this to loadPreset() with the expansion given, so the preset
    // is checked like any other from an expansion.
    hub().expansionPresetRequested.fire (project->getMainExpansion(), name);
    endSetProgram();
}

void EngineVst::loadPreset (std::string const& name, VtoExpansion const* from)
{
    if (instrument == nullptr)
        return;

    std::lock_guard const guard (stateMutex);
    hub().presetLoading.fire();

    {
        StateLoad const load (*instrument); // until the sound has its name

        if (from == nullptr)
            instrument->loadPreset (name, nullptr);
        else if (auto const problem = checkPreset (name, *from, true); ! problem.empty())
            showEngineAlert (problem);
        else if (! instrument->loadPreset (name, from))
            showEngineAlert (describePresetProblem (name, *from, unusablePatch));
        else
        {
            // These are only reported, and the preset stays loaded: they can be found only against
            // the plug-ins it has brought.
            for (auto const& mistake :
                 findPatchMistakes (ContentFile (from->files.get(), "presets/" + name).json, *instrument))
                showEngineAlert (describePresetProblem (name, *from, mistake));

            ContentFile const list (project->getMainExpansion()->files.get(), "parameters.json");
            for (auto const& mistake : findParameterMistakes (list.json, content.parameters, *instrument))
                showEngineAlert (describeProblem ("parameters.json", content.archive, mistake));
        }

        // Without folders and extension: "Bass/Deep.json" is shown as "Deep".
        instrument->setProgramName (std::filesystem::path (name).stem().string());
    }

    updateDisplay();
}

void EngineVst::reloadAllParameterValues()
{
    router.refreshValues();
    displayUpdatePending = true;
}

bool EngineVst::onEmptyChunk()
{
    if (instrument != nullptr)
        instrument->notifyExpansionLoaded();
    return true;
}

// Answers 1 for a state that was taken and 0 for one that was refused. An empty one also drops
// whatever was refused earlier, as does one that loads.
int EngineVst::applyChunk (std::string const& text)
{
    if (isEmptyChunk (text))
    {
        refusedState.clear();
        return VstPlugin::applyChunk (text);
    }

    // Without content there is no instrument, and the user has been told why.
    if (instrument != nullptr)
    {
        auto const problem = applySound (text);

        if (problem.empty())
        {
            refusedState.clear();
            return 1;
        }

        showEngineAlert ("The state given to " + description->getName() + " was not loaded: " + problem);
    }

    // Kept also when there is no instrument, so that saving the song again does not lose the
    // sound.
    refusedState = text;
    return 0;
}

// An empty answer means that the patch can be tried. A patch may refer to a preset, but that
// preset may not refer further: the nested check runs with mayRefer false, so presets that name
// each other cannot send it round in circles.
std::string EngineVst::checkPatch (picojson::value const& patch, bool mayRefer) const
{
    if (auto name = textOf (patch, "internalPresetPath"); ! name.empty())
    {
        auto const* const from = project->findExpansionForPath (name);
        return mayRefer && from != nullptr ? checkPreset (name, *from, false) : "only refers to another preset";
    }

    // Besides the right path, it needs a uid in text or a list of parameters.
    if (textOf (patch, "path") != instrument->getPath()
        || ! (patch.get ("uid").is<std::string>() || holdsOnlyParameters (patch)))
        return "not a patch of this engine";

    // Its plug-ins would load, but none of this product's parameters would find them.
    if (auto const source = textOf (patch, "sourceProject"), own = description->getVstId();
        ! source.empty() && ! own.empty() && source != own)
        return "belongs to another product (\"" + source + "\")";

    // Bare parameter values have no plug-ins to check.
    return holdsOnlyParameters (patch) ? std::string() : checkFullPatch (patch, *description);
}

std::string EngineVst::checkPreset (std::string const& name, VtoExpansion const& from, bool mayRefer) const
{
    ContentFile const file (from.files.get(), "presets/" + name);
    // A file that could not be read is reported as such, and its content is not looked at.
    auto const problem = file.problem.empty() ? checkPatch (file.json, mayRefer) : file.problem;
    return problem.empty() ? problem : describePresetProblem (name, from, problem);
}

// Fills the sound and answers with the problem, or with nothing. Needs an instrument: both callers
// see to that beforehand.
std::string EngineVst::parseSound (picojson::value& sound, std::string const& text) const
{
    if (auto const error = Ostrak::parseStateText (sound, text); ! error.empty())
        return "not JSON, " + error;

    // With broken content the values would go nowhere, and the next save would hold none of them.
    if (holdsOnlyParameters (sound) && (! instrument->isStateLoaded() || router.getNumParameters() == 0))
        return "holds only parameter values, and " + content.archive + " has nothing that takes them";

    return checkPatch (sound, true);
}

// Only examines, and changes nothing. Where no instrument exists there is nothing to hold against
// the state.
std::string EngineVst::checkChunk (void const* data, int32_t size) const
{
    auto const text = chunkToText (data, size);
    picojson::value sound;
    return instrument == nullptr || isEmptyChunk (text) ? std::string() : parseSound (sound, text);
}

std::string EngineVst::applySound (std::string const& text)
{
    picojson::value sound;

    if (auto const problem = parseSound (sound, text); ! problem.empty())
        return problem;

    try
    {
        // A state may pass the checks and still fail here. Either way it ends as text for the
        // alert, and no standard exception reaches the host.
        return instrument->setState (sound) ? "" : unusablePatch;
    }
    catch (std::exception const& error)
    {
        return error.what();
    }
}

picojson::value EngineVst::readSound()
{
    picojson::value sound { picojson::object() };

    if (instrument != nullptr)
    {
        // Values still on their way must arrive first, or the state would be saved without them.
        router.deliverLateValues();
        instrument->getState (sound);
    }

    return sound;
}

std::string EngineVst::readChunk()
{
    auto sound = readSound();
    auto& members = Ostrak::makeObject (sound);

    // With no instrument, or with a sound untouched since opening, the refused state goes back
    // exactly as it came, so another installation may still load it.
    if (members.empty() || (! refusedState.empty() && Ostrak::toJsonText (sound) == Ostrak::toJsonText (initialSound)))
        return refusedState;

    // The user has changed the sound since, so both are saved: the new one, and the refused text
    // inside it. Base64 lets it hold any bytes within JSON.
    if (! refusedState.empty())
        members["refusedState"] = picojson::value (base64Encode (refusedState.data(), refusedState.size()));

    return Ostrak::toStateText (sound, description->useCompression());
}
} // namespace Vto
