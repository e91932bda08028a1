/*
 * Cuts the lows, sets the input's width, splits it into early reflections and a delayed feed for a
 * late tail, then mixes both with the dry sound. Changes arrive in apply(): levels glide, while
 * moves of delay taps are stored in the early and tail sections and wait for a fade or for
 * settle(). render() drives those fades on at the end of a control period. The second effect owns
 * a complete reverb, passes four knobs through to it and writes fourteen more from a preset picked
 * by mode and setup.
 */
#include "synthfx/reverb/StereoReverb.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeExp lowCutFrequency { "Hz", "%.0f", 1.0f, 1000.0f };
const StereoReverb::qvParameterTypeDecayTime decayTime;
const auto lowCrossover = hertzRange (20.0f, 2000.0f);
const auto highCrossover = hertzRange (2000.0f, 20000.0f);
const qvParameterTypeString roomTypes {
    "Off|Booth|Club|Room|Small Chamber|Medium Chamber|Large Chamber|Small Studio|Large Studio|"
    "Scoring Stage|Philharmonic|Concert Hall|Church|Opera House|Vintage 1|Vintage 2"
};

const qvParameterTypeString modes { "Hall|Stadium|Room|Abstract" };
const qvParameterTypeString setups { "Synth|Drums|3|4|5|6|7|8|9|10" };

using Slot = StereoReverb::Slot;
// Indexed by the simplified effect's own slots 0 to 3, so the order must match the first four rows
// of its table: its slot 1 is the reverb's time.
constexpr Slot forwardedSlots[] { Slot::lowCutSlot, Slot::timeSlot, Slot::highCutSlot, Slot::mixSlot };

// Names the columns of both preset tables. The four forwarded slots are left out, so loading a
// preset does not overwrite what the user has set there.
constexpr Slot presetSlots[] { Slot::preDelaySlot, Slot::sizeSlot,     Slot::typeSlot,        Slot::lengthSlot,
                               Slot::inWidthSlot,  Slot::outWidthSlot, Slot::reverbDelaySlot, Slot::ambienceSlot,
                               Slot::densitySlot,  Slot::timeHighSlot, Slot::freqHighSlot,    Slot::timeLowSlot,
                               Slot::freqLowSlot,  Slot::balanceSlot };

// Rows follow the names in modes, and values are knob positions from 0 to 1, not units.
constexpr float synthPresets[][std::size (presetSlots)] {
    { 0.05f, 0.84f, 0.743333f, 1, 0.5f, 0.5f, 0, 0.5f, 1, 0.4f, 0.6f, 0.6f, 0.3f, 0.85f },          // Hall
    { 0.5f, 1, 0.676667f, 1, 0.5f, 0.5f, 0.2f, 0.44f, 1, 0.2f, 0.7f, 0.8f, 0.2f, 0.4f },            // Stadium
    { 0.1f, 0.42f, 0.543333f, 0.79f, 0.5f, 0.5f, 0.25f, 0.87f, 0.9f, 0.5f, 0.75f, 0.5f, 0, 0.25f }, // Room
    { 0, 0.2f, 0.143333f, 1, 0.5f, 0.5f, 0, 1, 0.5f, 0.5f, 0.75f, 0.5f, 0, 0.25f },                 // Abstract
};

constexpr float drumPresets[][std::size (presetSlots)] {
    { 0.1f, 1, 0.543333f, 1, 0.5f, 0.5f, 0, 0.2f, 1, 0, 0.3f, 0.6f, 0.5f, 0.6f },              // Hall
    { 0.1f, 1, 0.543333f, 1, 0.5f, 0.5f, 0.2f, 0.78f, 0.8f, 0.25f, 0.45f, 0.5f, 0.5f, 0.28f }, // Stadium
    { 0.06f, 0.5f, 0.543333f, 1, 0.5f, 0.5f, 0, 0, 1, 0.2f, 0.4f, 0.5f, 0.5f, 0.37f },         // Room
    { 0, 0.35f, 0.543333f, 1, 0.5f, 0.5f, 0, 0, 0.77f, 0.3f, 0.33f, 0.5f, 0.66f, 0.18f },      // Abstract
};
} // namespace

// The two gains add up to level, which is therefore the gain of a signal that is equal on both
// sides: 1 at v = 0 and about 0.6 at v = 1. At v = 0.5, eased is 0.314 and place 0.499, so the two
// laws all but cancel, leaving crossed near 0 and straight near 0.87.
void StereoReverb::Width::set (float v)
{
    const float eased = v - 0.49558f * (v - v * v * v);
    const float place = 0.5f * (1.460112f * eased + 0.539888f), level = 1.0f - 0.404402018f * eased;
    crossed.target = level * (fadeOutLaw (place) - fadeOutLaw (1.0f - place));
    straight.target = level - crossed.target;
}

StereoReverb::StereoReverb (qvDSP_Parent* parent, HostContext* hostContext) : SendReverb (parent, hostContext)
{
    // The rows stand in the order of the Slot enum; keep the two in step.
    static const ParameterDescriptor table[] {
        { lowCutSlot, "LowCut", "Low Cut", &lowCutFrequency, 0.0f },
        { preDelaySlot, "PreDelay", "Pre-Delay", &types::preDelay, 0.0f },
        { balanceSlot, "ERGain", "ER/Tail Mix", &types::percent, 0.5f },
        { sizeSlot, "RoomSize", "Room Size", &types::percent, 1.0f },
        { timeSlot, "RTimeMain", "Time", &decayTime, 0.5f },
        { timeHighSlot, "RTimeHigh", "Time High", &types::biPercent, 0.5f },
        { freqHighSlot, "RTFreqHigh", "Freq High", &highCrossover, 0.5f },
        { highCutSlot, "HighCut", "High Cut", &types::highCut, 0.75f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
        { inWidthSlot, "InWidth", "Input Width", &types::biPercent, 0.5f },
        { typeSlot, "ERType", "ER Type", &roomTypes, 0.0f, nullptr, 2 },
        { lengthSlot, "ERSpread", "ER Length", &types::percent, 1.0f },
        { reverbDelaySlot, "ReverbDelay", "Reverb Delay", &types::preDelay, 0.0f },
        { densitySlot, "Density", "Density", &types::percent, 1.0f },
        { ambienceSlot, "Ambience", "Ambience", &types::percent, 0.0f },
        { timeLowSlot, "RTimeLow", "Time Low", &types::biPercent, 0.5f },
        { freqLowSlot, "RTFreqLow", "Freq Low", &lowCrossover, 0.5f },
        { outWidthSlot, "OutWidth", "Output Width", &types::biPercent, 0.5f },
    };

    setParameterTable (table);
    // apply() and Width::set() write just the targets of these glides. The tail's two weights are
    // not listed, as apply() moves them through glideTo().
    addGlides (dry, wet, earlyGain, tailGain);
    addGlides (inputWidth.straight, inputWidth.crossed, outputWidth.straight, outputWidth.crossed);
}

bool StereoReverb::handleMessage (uint32_t code, void* data, int64_t size)
{
    switch (code)
    {
        case clearMessage:
            // Empties the delay line but leaves the taps and a running fade as they are.
            early.clear();
            tail.clear();
            highCut.clear();
            return true;

        case fourCC ("Q4zz"): // lets an endless tail die, until its knobs are touched again
            // The caps can only lower a time: a knob at 0.9 is held to 0.7, one at 0.4 keeps 0.4.
            // The stored values stay as they were, so the next apply() of a slot brings back the
            // full time for that band alone.
            tail.decay.setTime (std::min (valueOf (timeSlot), 0.7f));
            tail.decay.setTimeLow (std::min (valueOf (timeLowSlot), 0.5f));
            tail.decay.setTimeHigh (std::min (valueOf (timeHighSlot), 0.5f));
            return true;

        default: return SendReverb::handleMessage (code, data, size);
    }
}

void StereoReverb::reset()
{
    early.setSampleRate (sampleRate);
    tail.setSampleRate (sampleRate);
    highCut.clear();
    lowCut.reset();
    lowCut.mode = MultiPoleFilter::highPassMode;
    // From 0, a low cut knob at rest gives an open value of min (0, 5 Hz) = 0, so the filter
    // starts fully open. The 5 Hz floor comes in only once the cutoff has been raised.
    bassCutoff = 0.0f;
}

void StereoReverb::apply (int slot, float v)
{
    switch (slot)
    {
        case lowCutSlot:
        {
            // At 0 the filter would hold its last wave for ever. So one that has cut stays at 5 Hz, where it lets go.
            const float open = std::min (bassCutoff, 5.0f * inverseSampleRate);
            // The cutoff is in cycles per sample: 120 Hz at 48 kHz is 0.0025. Knob values under
            // 0.001 count as off, although the display range starts at 1 Hz.
            tune (bassCutoff, v < 0.001f ? open : displayOf (slot) * inverseSampleRate, Scale::linear);
            break;
        }
        case highCutSlot: highCut.setFrequency (nyquistShareOf (slot)); break;
        case timeSlot: tail.decay.setTime (v); break;
        case timeLowSlot: tail.decay.setTimeLow (v); break;
        case timeHighSlot: tail.decay.setTimeHigh (v); break;
        case freqLowSlot: tail.decay.setLowCrossover (nyquistShareOf (slot)); break;
        case freqHighSlot: tail.decay.setHighCrossover (nyquistShareOf (slot)); break;
        case inWidthSlot: inputWidth.set (v); break;
        case outWidthSlot: outputWidth.set (v); break;

        case sizeSlot:
        // Size and density shape the lines together, so a change of either hands over both;
        // setRoom() asks for a fade only if one of them differs.
        case densitySlot: tail.setRoom (valueOf (sizeSlot), valueOf (densitySlot)); break;

        case ambienceSlot:
            // Raising the knob moves weight from the middle of the chains to their ends.
            glideTo (tail.tapWeight, fadeOutLaw (v));
            glideTo (tail.fullWeight, fadeOutLaw (1.0f - v));
            break;

        case balanceSlot:
            earlyGain.target = fadeOutLaw (v);
            tailGain.target = fadeOutLaw (1.0f - v);
            break;

        case mixSlot:
            dry.target = fadeOutLaw (v);
            wet.target = fadeOutLaw (1.0f - v);
            break;

        default:
            // Serves the four slots without a case: both delays, type and length. A new slot that
            // lacks a case would end up here too. Squaring gives finer control of short delays: a
            // knob at 0.5 asks for a quarter of the range, 62.5 ms.
            early.set ({ square (valueOf (preDelaySlot)), square (valueOf (reverbDelaySlot)), indexOf (typeSlot),
                         valueOf (lengthSlot) });
    }
}

// Puts the stored settings into force at once, without a fade. It has to follow reset() and
// apply(), since setting the tail's sample rate does not give its lines their shape.
void StereoReverb::settle()
{
    early.settle();
    tail.settle();
}

void StereoReverb::render (Block block)
{
    // Set once per block, because the cutoff may still be on its way to a new value.
    lowCut.setCutoffAndResonance (bassCutoff, 0.0f);
    block.transform (
        [this] (Stereo x)
        {
            // The early section comes first because it also supplies the pre-delayed feed of the
            // tail. Each glide and fade moves one step per frame here, so nothing in this chain
            // may be called twice.
            const auto [toTail, reflections] = early.process (inputWidth.process (lowCut.processPair (0, x)));
            const Stereo room = tail.process (toTail) * tailGain.next() + reflections * earlyGain.next();
            // The dry part takes x as it came in, before the low cut and the width. Reflections
            // and tail share the high cut and the output width.
            return x * dry.next() + outputWidth.process (highCut.lowPass (room)) * wet.next();
        });

    // The lines may be moved only here, once a fade has reached its lowest point. A block that
    // stops inside a control period must not trigger the check.
    if (block.endsControlPeriod)
    {
        early.endControlPeriod();
        tail.endControlPeriod();
    }
}

//==============================================================================
StereoReverbSimplified::StereoReverbSimplified (qvDSP_Parent* parent, HostContext* hostContext)
    : Qz4Effect (parent, hostContext), reverb (parent, hostContext)
{
    // The four placeholder rows keep mode at index 4 and setup at 5. Their defaults equal those of
    // the reverb's own low cut, time, high cut and mix.
    static const ParameterDescriptor table[] {
        { "LowCut", "UNUSED", &types::percent, 0.0f }, // the first four give way to the reverb's own entries
        { "Time", "UNUSED", &types::percent, 0.5f },    { "HiCut", "UNUSED", &types::percent, 0.75f },
        { "Mix", "UNUSED", &types::percent, 0.5f },     { modeSlot, "Mode", "Mode", &modes, 0.5f },
        { setupSlot, "Setup", "Setup", &setups, 0.0f },
    };

    setParameterTable (table, setupSlot);
}

bool StereoReverbSimplified::prepare (HostContext* newContext)
{
    // Both need the context: the base for this effect's own parameters, the reverb because it does
    // all the audio work. The reverb's result is the one reported.
    Qz4Effect::prepare (newContext);
    return reverb.prepare (newContext);
}

bool StereoReverbSimplified::process (float* const* in, float* const* out, int64_t frames, uint64_t* flags,
                                      int64_t offset)
{
    return reverb.process (in, out, frames, flags, offset);
}

void StereoReverbSimplified::setParameter (int64_t slot, float v)
{
    qvDSP::setParameter (slot, v);
    // Works on with the value as the base holds it. The qualified call matters: the override in
    // this class would answer slots 0 to 3 from the reverb, which still has the old value at this
    // point.
    v = qvDSP::getParameter (slot);

    if (isForwarded (slot))
        reverb.setParameter (forwardedSlots[slot], v);
    else if (slot == modeSlot)
        selectPreset (modes.valueToIndex (v), setup);
    else if (slot == setupSlot)
        selectPreset (mode, setups.valueToIndex (v));
}

float StereoReverbSimplified::getParameter (int64_t slot)
{
    // Forwarded slots are read from the reverb, so a change made there is seen here too.
    return isForwarded (slot) ? reverb.getParameter (forwardedSlots[slot]) : qvDSP::getParameter (slot);
}

ParameterDescriptor* StereoReverbSimplified::getDescriptor (int64_t slot)
{
    return isForwarded (slot) ? reverb.getDescriptor (forwardedSlots[slot]) : qvDSP::getDescriptor (slot);
}

// Loads a preset only when the pair changes, so a repeated write of the same mode does not undo
// anything. Until a mode is known the setup is just remembered: setup 1 followed by mode 2 loads
// the third drum row once.
void StereoReverbSimplified::selectPreset (int newMode, int newSetup)
{
    const bool isNew = newMode != mode || newSetup != setup;
    mode = newMode;
    setup = newSetup;

    if (! isNew || mode < 0)
        return;

    constexpr int drumSetup = 1;
    // Setup 1 picks the drum table and every other index the synth table. The mode is a safe row
    // number as long as both tables have one row per name in modes.
    const auto& preset = (setup == drumSetup ? drumPresets : synthPresets)[mode];

    for (size_t i = 0; i < std::size (presetSlots); ++i)
        reverb.setParameter (presetSlots[i], preset[i]);
}
} // namespace Belvik::Qz4M
