#include "synthfx/modulation/VintageFlanger.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeExp sweepRate { "Hz", "%.2f", 0.016f, 10.0f };
const qvParameterTypeFloat headroomLevel { "%.1f", "dB FS", -20.0f, 0.0f };

/** At lower rates the loop's filter would let single frames through at full level. They are too short for the headroom,
    which works on one side only, so the loop would grow without end. */
constexpr float lowestLoopRate = 44100.0f;
} // namespace

VintageFlanger::VintageFlanger (qvDSP_Parent* parent, HostContext* hostContext, bool extendedFeedback)
    : StereoEffect (parent, hostContext), feedbackIsExtended (extendedFeedback)
{
    static const ParameterDescriptor table[] {
        { rateSlot, "Rate", "Rate", &sweepRate, 0.5f },
        { depthSlot, "Depth", "Depth", &types::percent, 0.5f },
        { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.5f },
        { headroomSlot, "Headroom", "Headroom", &headroomLevel, 0.5f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
    };

    setParameterTable (table);
    addGlides (input, mix);
}

bool VintageFlanger::handleMessage (uint32_t code, void*, int64_t)
{
    if (code != fourCC ("Q4zz"))
        return false;

    glideTo (feedback, std::min (feedback.target, 0.85f));
    return true;
}

void VintageFlanger::reset()
{
    line.resize (int (0.015f * sampleRate));
    clear (lfo, loopFilter);
    delay = dcBlocker = { 25.0f / sampleRate };
}

void VintageFlanger::apply (int slot, float v)
{
    switch (slot)
    {
        case rateSlot: lfo.setRate (displayOf (slot), sampleRate); break;
        case depthSlot:
            shortestDelay = (0.0007f * square (1.0f - v) + 0.0001f) * sampleRate;
            sweepWidth = (0.0135f - 0.0134f * square (1.0f - v)) * sampleRate;
            break;
        case feedbackSlot:
            glideTo (feedback, ! feedbackIsExtended ? v : (v <= 0.91f ? 1.1f * v : 1.0f + (v - 0.91f) * 1.5f));
            input.target = 1.0f - 3.125f * square (std::max (0.0f, v - 0.6f));
            break;
        case headroomSlot: headroom = -std::exp (2.5f * v - 4.15f); break;
        case mixSlot: mix.target = v; break;
    }
}

void VintageFlanger::rest (int frames)
{
    lfo.skip (frames);
    delay.state = getDelayAt (float (lfo.phase));
}

void VintageFlanger::render (Block block)
{
    const float tuning = 16000.0f / std::max (sampleRate, lowestLoopRate);

    block.transform (
        [&] (Stereo x)
        {
            line.write (x * input.next() + dcBlocker.highPass (feedback.next() * loopFilter.band));
            const Stereo delayed = line.read (delay.lowPass (getDelayAt (lfo.next())));
            loopFilter.band = std::max (loopFilter.band, headroom);
            loopFilter.process (sum (delayed), tuning, 2.0f);
            return lerp (x, delayed, mix.next());
        });
}
} // namespace Belvik::Qz4M
