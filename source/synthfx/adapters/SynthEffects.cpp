#include "synthfx/adapters/SynthEffects.h"

#include <fmt/format.h>

namespace Vto
{
using namespace Belvik::Qz4M;

namespace
{
bool isFinite (float const* left, float const* right, int frames)
{
    int finite = 0;

    for (int i = 0; i < frames; ++i)
        finite += std::abs (left[i] + right[i]) < INFINITY;

    return finite == frames;
}
} // namespace

struct VtoQz4Effect::Voice : VtoVoice
{
    explicit Voice (VtoQz4Effect* e) : VtoVoice (e), effect (*e) {}

    // A patch may list more values than there are slots, and some modules index their taps and bands by the slot.
    void handleParameterChange (int index, float value) override
    {
        if (index >= firstOwnParameter && index < effect.getNumParameters())
            effect.module->setParameter (index - firstOwnParameter, value);
    }

    void clearState() override
    {
        effect.context.moveTo (effect.context.songPosition); // with a new control period
        effect.module->prepare (&effect.context);
    }

    bool process (float** in, float** out, int offset, int frames) override
    {
        effect.followHostPosition();

        int const framesToTick = (int) (effect.instrument->nextTick - effect.getFrame());

        for (int done = 0, count = 0; done < frames; done += count)
        {
            uint64_t flags = 0; // the module is never told of silence, so it never falls asleep
            count = effect.context.beginCall (frames - done, framesToTick - done);
            effect.module->process (in, out, count, &flags, offset + done);
            effect.context.advance (count);
        }

        if (! isFinite (out[0] + offset, out[1] + offset, frames)) // it would go round in a delay line for ever
            clearState();

        return true;
    }

    VtoQz4Effect& effect;
};

VtoQz4Effect::VtoQz4Effect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info,
                            CatalogueEntry const& entry)
    : VtoEffect (instrument, name, info), module (entry.create (this, nullptr))
{
    useSettings (settings);

    for (int slot = 0; slot < module->getCount (1); ++slot)
        addSlot (slot);

    context.setSampleRate (getSampleRate());
    context.blockSize = getControlRate(); // no piece is longer
    context.setTempo (getTempo());
    module->prepare (&context);
}

void VtoQz4Effect::addSlot (int slot)
{
    int const index = firstOwnParameter + slot;
    auto const* descriptor = module->getDescriptor (slot);

    if (descriptor == nullptr)
    {
        addParameter (index, "???");
        return;
    }

    auto const read = [this, slot, index] (std::string const& text)
    { return typeOf (slot).textToValue (text.c_str(), getParameter (index)); };

    auto& row = addParameter (index, descriptor->label, descriptor->defaultValue);
    row.steps = [this, slot] { return typeOf (slot).getNumSteps(); };
    row.range = [this, slot] { return std::pair (typeOf (slot).toDisplayValue (0), typeOf (slot).toDisplayValue (1)); };
    row.fromText = read;
    row.fromDisplay = [read] (float shown) { return read (fmt::format ("{:f}", shown)); };
    row.text = [this, slot] (float v)
    {
        Text text;
        typeOf (slot).valueToDisplayText (text, v);
        return std::string (text);
    };
}

Ostrak::IVoiceManager* VtoQz4Effect::createVoiceManager() { return makeVoices<Voice> (this); }

void VtoQz4Effect::setSampleRate (float rate)
{
    RenderHold const hold (instrument);
    context.setSampleRate (rate);
    module->prepare (&context);
}

void VtoQz4Effect::processControlTick()
{
    // The engine's mark of a change lasts one tick, which a layer that is switched off misses.
    if (context.setTempo (getTempo()) || hasTempoChanged())
        module->contextChanged (tempoChangedFlag);

    VtoEffect::processControlTick();
}

// The position runs on by itself, also while the host stands. It follows the host's only where that has jumped, so that
// a host's rounding never shakes a module's phase.
void VtoQz4Effect::followHostPosition()
{
    constexpr int32_t needed = kVstTransportPlaying | kVstPpqPosValid;
    auto const time = getPresentHostTime();
    double const position = time && (time->flags & needed) == needed ? time->ppqPos : NAN;
    double const lastPosition = std::exchange (lastHostPosition, position);
    context.hasBars =
        std::isfinite (position) && (time->flags & kVstBarsValid) != 0 && std::isfinite (time->barStartPos);

    if (lastPosition == position || ! std::isfinite (position))
        return;

    // A host that starts is followed to the frame.
    if (std::isnan (lastPosition)
        || std::abs (position - context.songPosition) > 2 * context.blockSize * context.beatsPerSample)
        context.moveTo (position);

    if (context.hasBars)
        context.barPosition = time->barStartPos;

    if ((time->flags & kVstTimeSigValid) != 0 && time->timeSigNumerator > 0 && time->timeSigDenominator > 0)
        context.beatsPerBar = 4.0 * time->timeSigNumerator / time->timeSigDenominator;
}

VtoEffect* newSynthEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    for (auto const& entry : getCatalogue())
        if (info.id == std::string ("@Qz4") + entry.name)
            return new VtoQz4Effect (instrument, name, info, entry);

    return nullptr;
}

} // namespace Vto
