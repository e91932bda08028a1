#include "synthfx/modulation/Chorus.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeString waves { "Tri|Sine" };
} // namespace

Chorus::Chorus (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { rateSlot, "Rate", "Rate", &types::lfoRate, 0.5f },
        { depthSlot, "Depth", "Depth", &types::chorusTime, 0.25f },
        { delaySlot, "PreDelay", "Pre-Delay", &types::chorusTime, 0.5f },
        { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.0f },
        { waveSlot, "LfoWave", "LFO Wave", &waves, 1.0f },
        { offsetSlot, "LfoPhase", "Offset", &types::phase, 0.75f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
    };

    setParameterTable (table);
    addGlides (dry, send, depth, delay, feedback, offset, rounding);
}

const void* Chorus::getData (uint32_t code, int64_t* size)
{
    return indicator.answer (code, size, wrapPhase (lfo.phase + offset.current));
}

void Chorus::reset()
{
    line.resize (int (0.05f * sampleRate));
    clear (lfo);
    trebleLift = { 1.46f };
}

void Chorus::apply (int slot, float v)
{
    switch (slot)
    {
        case rateSlot: lfo.setRate (displayOf (slot), sampleRate); break;
        case depthSlot: depth.target = framesOf (slot); break;
        case delaySlot: delay.target = framesOf (slot); break;
        case waveSlot: rounding.target = isOn (slot) ? 1.0f : 0.0f; break;
        case offsetSlot: offset.target = bipolar (v); break;
        case mixSlot:
            dry.target = dryLaw (v);
            send.target = 0.25f * wetLaw (v);
            [[fallthrough]];
        case feedbackSlot: feedback.target = valueOf (mixSlot) < 0.01f ? 0.0f : 0.245f * valueOf (feedbackSlot); break;
    }
}

void Chorus::render (Block block)
{
    if (block.controlPeriod > 0)
    {
        // A moving tap bends the pitch, so these two take their time.
        depth.begin (0.5f * controlStep, block.controlPeriod);
        delay.begin (0.25f * controlStep, block.controlPeriod);
    }

    block.transform (
        [&] (Stereo x)
        {
            const float left = wrapPhase (lfo.next() + offset.next());
            const Stereo triangle = triangleOf (Stereo { left, left + offset.current });
            const float share = rounding.next();
            const Stereo shape = (1.0f - share) * triangle + share * ((3.0f - 2.0f * triangle) * triangle * triangle);
            const Stereo delays = shape * depth.next() + delay.next();
            const Stereo taps = line.readSidesTwice (delays);
            line.write (feedback.next() * sum (taps) + send.next() * sum (x));
            return dry.next() * x + trebleLift.lowPass (taps);
        });
}
} // namespace Belvik::Qz4M
