/*
 * Turns the selectors, the shape parameters and saved names into prepared impulses, and plays
 * them. A change of impulse passes through setImpulse, which prepares the samples, has buildBank
 * publish convolvers for them and raises the change counter, with the recursive mutex held.
 * setParameter only marks or requests that work; it is done later by followSelector,
 * reloadImpulses or a callback on the UI thread. Voices take the published banks by their own
 * number and add both slots into the output.
 */
#include "engine/effects/convolution/Convolver.h"

#include "engine/dsp/WholeNumbers.h"

#include <fmt/format.h>

namespace Vto
{
namespace
{
constexpr char impulsesFolder[] = "impulses/";
constexpr char const* impulseKeys[] { "impulse1", "impulse2" };

// Runs from half to double: 0 gives 2^-1 = 0.5, the default of 0.5 gives 1, and 1 gives 2.
float gainAt (float v) { return std::exp2 (2 * v - 1); }

// Relies on the order of the enum: a parameter inserted between curve1 and releaseTime would count
// as shaping, too. Reload lies within the range but has its own branch in setParameter.
bool shapesImpulse (int index)
{
    return index >= ConvolverEffect::curve1 && index <= ConvolverEffect::releaseTime
           && index != ConvolverEffect::reload;
}

std::vector<std::string> listImpulses (VtoExpansion const* content)
{
    std::vector<std::string> entries;

    auto const take = [&] (std::string const& entry)
    {
        if (hasExtension (entry, ".vtos"))
            entries.push_back (entry);
    };

    if (content != nullptr && content->files != nullptr)
        content->files->enumerate (take, impulsesFolder, -1);

    // A selector's value stands for a position in this list, so the order must not depend on how
    // the files were enumerated.
    std::sort (entries.begin(), entries.end());
    return entries;
}
} // namespace

ConvolverEffect::ConvolverEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
    : VtoEffect (instrument, name, info), systemImpulses (listImpulses (project().getMainExpansion()))
{
    useSettings (settings);

    // The maximum is looked up when the text is made, so the text follows later changes to the
    // settings. With a maximum of 10, a value of 0.25 is shown as 2.5 seconds.
    auto const timeText = [this] (ConvolverEffectSettings::Stage stage)
    { return [this, stage] (float v) { return Ostrak::formatTime (v * settings.maxTimes[stage]); }; };

    // With the default maxStretch of 400 the knob gives 25 % at 0, 100 % in the middle and 400 %
    // at 1. With linearStretch it gives 100 % at 0 and 250 % in the middle.
    auto const stretchText = [this] (float v)
    { return fmt::format ("{} %", wholeNumber (settings.stretchAt (v) * 100)); };
    // entryAt needs at least one entry, so an empty list is caught here first.
    auto const entryText = [this] (float v)
    { return systemImpulses.empty() ? "---" : contentDisplayName (entryAt (v)); };

    addParameter (format, "Format", 0, choiceText ({ "Single", "Dual" }));
    addParameter (gain, "Gain", 0.5f, [] (float v) { return gainToDecibelText (gainAt (v)); });

    // Registers the three indexes between gain and curve1, which the enum keeps free.
    for (int spare = firstSpare; spare < curve1; ++spare)
        addParameter (spare, "Unused");

    addParameter (curve1, "Curve1");
    addParameter (curve2, "Curve2");
    addParameter (reload, "Reload Impulse");
    addParameter (stretch, "Stretch", 0.5f, stretchText).bipolar = true;
    addParameter (holdTime, "Hold Time", 0, timeText (settings.hold));
    addParameter (attackTime, "Attack Time", 0, timeText (settings.attack));
    addParameter (decayTime, "Decay Time", 0, timeText (settings.decay));
    addParameter (sustainTime, "Sustain Time", 1, timeText (settings.sustain));
    addParameter (sustainLevel, "Sustain", 1);
    addParameter (releaseTime, "Release Time", 1, timeText (settings.release));
    addParameter (voicesReset, "VoicesReset");
    addParameter (impulse1, "Impulse1", 0, entryText);
    addParameter (impulse2, "Impulse2", 0, entryText);
}

void ConvolverEffect::start()
{
    VtoEffect::start();
    reloadImpulses();
}

void ConvolverEffect::setSampleRate (float rate)
{
    reloadImpulses();
    VtoEffect::setSampleRate (rate);
}

// Parameters. These may run on the rendering thread, so they only ask for work.

void ConvolverEffect::setParameter (int index, float value)
{
    constexpr unsigned selectorDelayMs = 100;
    // The value is stored first, because isDual and the deferred work read it back through
    // getParameter.
    VtoEffect::setParameter (index, value);

    // While a program is read, setProgramState restores both impulses itself once the parameters
    // are in, so single changes must not start loads of their own.
    if (readingProgram)
        return;

    // Compares with what the second slot holds, not with the old value: going from 0.6 to 0.8 with
    // that slot filled asks for nothing.
    if (index == format && isDual() != slots[1].filled)
    {
        callOnUiThread (
            [] (VtoPlugin& plugin)
            {
                auto& effect = static_cast<ConvolverEffect&> (plugin);

                // Checked again under the lock, since the format may have changed back, or a state
                // may have filled the slot, between the request and this call.
                if (std::lock_guard const guard (effect.loading); effect.isDual() != effect.slots[1].filled)
                    effect.chooseImpulse (1, effect.selectedName (1));
            });
    }
    else if (index == reload && value == 1)
    {
        reloadOnUiThread();
    }
    else if ((index == impulse1 || index == impulse2) && ! instrument->applyingState)
    {
        // The flag goes up before the delay starts, so followSelector finds it whenever it runs.
        // Subtracting impulse1 gives the slot because impulse2 comes right after it.
        slots[index - impulse1].selectorMoved = true;
        slots[index - impulse1].changer.trigger (selectorDelayMs);
    }
    else if (shapesImpulse (index) && slots[0].filled)
    {
        // Only marks the change. The rebuild waits for endEdit, so dragging a knob prepares the
        // impulses once and not at every step.
        impulseDirty = true;
    }
}

void ConvolverEffect::beginEdit (int index)
{
    // Forgets marks from before the gesture, so one that moves nothing costs no rebuild.
    if (shapesImpulse (index))
        impulseDirty = false;
}

void ConvolverEffect::endEdit (int index)
{
    // Reading and clearing in one step lets a single endEdit claim the change, even if two arrive
    // together.
    if (shapesImpulse (index) && impulseDirty.exchange (false))
        reloadOnUiThread();
}

void ConvolverEffect::reloadOnUiThread()
{
    callOnUiThread ([] (VtoPlugin& plugin) { static_cast<ConvolverEffect&> (plugin).reloadImpulses(); });
}

// State

void ConvolverEffect::getProgramState (picojson::value& out, bool full)
{
    std::lock_guard const guard (loading);
    VtoEffect::getProgramState (out, full);

    // A selector may have moved while its delayed load is still waiting. The state then gets the
    // name it points to now, not that of the impulse still playing.
    for (size_t slot = 0; slot < numSlots; ++slot)
        Ostrak::makeObject (out)[impulseKeys[slot]] =
            picojson::value (slots[slot].selectorMoved ? selectedName (slot) : slots[slot].impulse->name);
}

bool ConvolverEffect::setProgramState (picojson::value const& in, bool full)
{
    std::lock_guard const guard (loading);
    ScopedValue const reading (readingProgram, true);

    if (! VtoEffect::setProgramState (in, full))
        return false;

    // Comes after the parameters, because the fallback to the selector, the format and the shape
    // are read from them. A missing key gives an empty name, which leaves the choice to the
    // selector.
    for (size_t slot = 0; slot < numSlots; ++slot)
        restoreImpulse (slot, Ostrak::getMemberOr<std::string> (in, impulseKeys[slot], {}));

    return true;
}

// A patch of parameters alone names no impulses: there a selector that has moved decides.
void ConvolverEffect::programStateApplied()
{
    std::lock_guard const guard (loading);
    VtoEffect::programStateApplied();
    // Any shape change that came with the state is covered by the restoring below, which prepares
    // the impulses anew.
    impulseDirty = false;

    // Skipped while setProgramState is at work, as it restores the slots from the saved names
    // afterwards.
    for (size_t slot = 0; slot < numSlots && ! readingProgram; ++slot)
    {
        // An exact comparison is enough: chosenAt was copied from this parameter and differs only
        // once another value has been set. An empty name then makes restoreImpulse ask the
        // selector; otherwise the same impulse is prepared again with the new shape.
        bool const moved = getParameter (impulse1 + (int) slot) != slots[slot].chosenAt;
        restoreImpulse (slot, moved ? "" : slots[slot].impulse->name);
    }
}

// The name decides, not the selector: the list may be another by now. A name that is missing from it is kept.
void ConvolverEffect::restoreImpulse (size_t slot, std::string const& name)
{
    // Moves the selector to where entryAt finds the same entry: of five, index 2 is set as 2 / 4 =
    // 0.5, and 0.5 * 4 leads back to 2. The first entry is set as 0 directly, which avoids 0 / 0
    // in a list of one.
    for (size_t i = 0; i < systemImpulses.size(); ++i)
        if (impulsesFolder + systemImpulses[i] == name)
            setParameter (impulse1 + (int) slot, i == 0 ? 0 : (float) i / (float) (systemImpulses.size() - 1));

    // setParameter above may have raised the flag and started the delay. With the flag down, the
    // pending followSelector leaves the restored impulse alone.
    slots[slot].selectorMoved = false;
    chooseImpulse (slot, name.empty() ? selectedName (slot) : name);
}

// Impulses

std::string const& ConvolverEffect::entryAt (float v) const
{
    // The list must not be empty, or the clamp would have an upper bound of -1. With five entries
    // a value of 0.6 gives 2.4, and so index 2.
    int const last = (int) systemImpulses.size() - 1;
    return systemImpulses[(size_t) std::clamp (nearest (v * (float) last), 0, last)];
}

// Gives the name with its folder, as states store it, or an empty one when there is nothing to
// select.
std::string ConvolverEffect::selectedName (size_t slot)
{
    return systemImpulses.empty() ? "" : impulsesFolder + entryAt (getParameter (impulse1 + (int) slot));
}

void ConvolverEffect::followSelector (size_t slot)
{
    std::lock_guard const guard (loading);

    if (slots[slot].selectorMoved.exchange (false))
        chooseImpulse (slot, selectedName (slot));
}

void ConvolverEffect::chooseImpulse (size_t slot, std::string const& name)
{
    // Remembered even if the slot is left empty, so that programStateApplied can tell a later move
    // of the selector.
    slots[slot].chosenAt = getParameter (impulse1 + (int) slot);
    // In the single format the second slot is emptied through an empty name. That also lowers its
    // filled flag, which setParameter compares with the format.
    setImpulse (slot, slot == 1 && ! isDual() ? "" : name);
}

ImpulseShape ConvolverEffect::getShape()
{
    // The times follow the Stage enum, not the parameter indexes, where sustainLevel comes between
    // sustainTime and releaseTime.
    return { getParameter (stretch),
             { getParameter (holdTime), getParameter (attackTime), getParameter (decayTime), getParameter (sustainTime),
               getParameter (releaseTime) },
             getParameter (sustainLevel),
             getParameter (curve1),
             getParameter (curve2) };
}

ConvolverEffectSettings::StageTimes ConvolverEffect::getEnvelopeSeconds()
{
    std::lock_guard const guard (loading);
    return getShape().secondsWith (settings);
}

std::shared_ptr<ImpulseSettings const> ConvolverEffect::getImpulse (size_t slot)
{
    std::lock_guard const guard (loading);
    // The caller shares ownership, so its impulse stays whole when the slot moves on to another.
    return slots[slot].impulse;
}

void ConvolverEffect::setImpulse (size_t slot, std::string const& name)
{
    std::lock_guard const guard (loading);

    slots[slot].impulse = std::make_shared<ImpulseSettings> (
        prepareImpulse (findInContent (*this, name), name, getSampleRate(), getShape(), settings));
    // Depends on the name, not on whether samples were found, so reloadImpulses tries a missing
    // file again.
    slots[slot].filled = ! name.empty();
    buildBank (slots[slot]);
    ++changeCounter;
}

std::string ConvolverEffect::findFileProblem (std::string const& path)
{
    return findSampleProblem (*this, path, R"(".wav", ".flac" and ".vtos")");
}

void ConvolverEffect::reloadImpulses()
{
    std::lock_guard const guard (loading);

    // The name is copied because setImpulse replaces the impulse that owns it and still reads the
    // name afterwards.
    for (size_t slot = 0; slot < numSlots; ++slot)
        if (slots[slot].filled)
            setImpulse (slot, std::string (slots[slot].impulse->name));
}

void ConvolverEffect::buildBank (Slot& slot)
{
    // Without samples or voices there is nothing to convolve, and voices skip a slot whose bank is
    // null. If only the voices are lacking, createVoiceManager builds the bank once their number
    // changes.
    if (slot.impulse->getLength() == 0 || numVoices == 0)
        return slot.bank.publish (nullptr);

    ConvolutionLayout const layout { settings.shortFFtSize, settings.longFFtSize, settings.useTwoStagesConvolver,
                                     settings.useDirectConvolver };
    slot.bank.publish (
        std::make_unique<ConvolverBank> (*slot.impulse, layout, settings.useBackgroundThread, numVoices));
}

// Voices

/** Owns no convolvers: it knows its place in the banks. */
class ConvolverEffect::Voice : public BlockVoice
{
public:
    // The number is the voice's index into the banks, so voices must be counted from 0, as
    // createVoiceManager sees to.
    explicit Voice (ConvolverEffect* e) : BlockVoice (e), effect (*e), number (e->numVoices++) {}

    void prepare() override
    {
        setBlockLength ((int) effect.settings.shortFFtSize);
        delayDrySignal = effect.settings.alsoDelayDrySignal;
    }

    void clearState() override
    {
        BlockVoice::clearState();
        clearConvolvers();
    }

    bool processBlock (float** in, float** out, int frames) override
    {
        // The convolvers add to the output, so it has to start at zero. The input must be in other
        // buffers, or it would be lost here.
        silence (out, frames);

        if (effect.settings.forceMonoProcessing)
            convolveMono (in, out, frames);
        else
            convolveStereo (in, out, frames);

        // A sample that is no number would otherwise stay for as long as the impulse lasts.
        auto const isFinite = [] (float x) { return std::isfinite (x); };

        if (! (std::all_of (out[0], out[0] + frames, isFinite) && std::all_of (out[1], out[1] + frames, isFinite)))
        {
            clearConvolvers();
            silence (out, frames);
        }
        return true;
    }

private:
    static void silence (float** out, int frames)
    {
        std::fill_n (out[0], frames, 0.0f);
        std::fill_n (out[1], frames, 0.0f);
    }

    void clearConvolvers()
    {
        for (auto& slot : effect.slots)
            if (auto const bank = slot.bank.read())
                bank->clear (number);
    }

    // In true stereo the first impulse is the room's answer to the left input, and the second that to the right.
    // With the stereo preserved each input stays on its side, and the second impulse is heard mirrored.
    void convolveStereo (float** in, float** out, int frames)
    {
        bool const preserved = effect.settings.preserveStereo;

        for (size_t slot = 0; slot < numSlots; ++slot)
        {
            auto const bank = effect.slots[slot].bank.read();

            for (size_t side = 0; bank && side < 2; ++side)
            {
                // With the stereo preserved, slot 1 swaps the sides: its left side (0) takes input
                // 1 to output 1, and its right side takes input 0 to output 0. Otherwise the slot
                // number picks the input, and the side picks the output.
                size_t const from = preserved ? side ^ slot : slot, to = preserved ? from : side;
                bank->process (number, side, in[from], out[to], frames, gainAt (paramValue (gain)));
            }
        }
    }

    void convolveMono (float** in, float** out, int frames)
    {
        if (auto const bank = effect.slots[0].bank.read())
        {
            // The right output serves as room for the sum until the result is copied over it. The
            // factor 0.5 turns the sum into a mean: two inputs of 0.4 give 0.8, which is convolved
            // at the level of 0.4.
            std::transform (in[0], in[0] + frames, in[1], out[1], std::plus<float>());
            bank->process (number, 0, out[1], out[0], frames, 0.5f * gainAt (paramValue (gain)));
            std::copy_n (out[0], frames, out[1]);
        }
    }

    ConvolverEffect& effect;
    size_t const number;
};

Ostrak::IVoiceManager* ConvolverEffect::createVoiceManager()
{
    std::lock_guard const guard (loading);
    // Each new voice takes the next number from numVoices, so the count restarts before they are
    // made.
    size_t const before = std::exchange (numVoices, 0);
    std::unique_ptr<Ostrak::IVoiceManager> manager (makeVoices<Voice> (this));

    // A bank holds convolvers for a fixed number of voices, and any beyond that would be silent.
    // With the same count the numbers still fit, and the banks can stay.
    if (numVoices != before)
        for (auto& slot : slots)
            buildBank (slot);

    return manager.release();
}

VtoEffect* newConvolver (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ConvolverEffect (instrument, name, info);
}

} // namespace Vto
