#include "synthfx/modulation/VintageChorus.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeFloat sweepRate { "%.2f", "Hz", 0.4f, 3.2f };
} // namespace

VintageChorus::VintageChorus (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { rateSlot, "Rate", "Rate", &sweepRate, 0.5f },
        { depthSlot, "Depth", "Depth", &types::percent, 0.5f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
        { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.0f },
    };

    setParameterTable (table, feedbackSlot);
    addGlides (dry, wet, depth, feedback);
}

void VintageChorus::reset()
{
    const float tuning = sampleRate > 64000.0f ? 33290.0f / sampleRate + 0.029f : 19051.0f / sampleRate + 0.24f;
    feedFilters[0] = feedFilters[1] = { std::min (tuning, 1.0f) };
    sweep = { 200.0f / sampleRate };
    line.resize (int (0.012f * sampleRate) + 4);
    clear (lfo, feedResonance);
}

void VintageChorus::apply (int, float)
{
    lfo.setRate (displayOf (rateSlot), sampleRate);
    depth.target = 0.0098f * square (valueOf (depthSlot)) * sampleRate;
    feedback.target = 0.44f * wetLaw (valueOf (feedbackSlot));
    dry.target = 1.0f - 0.29f * valueOf (mixSlot);
    wet.target = 0.2175f * (1.0f - feedback.target) * valueOf (mixSlot);
}

/** Catmull-Rom, one sample later than asked and at twice the level. */
inline float VintageChorus::readCubic (float delay) const
{
    const auto whole = int (delay);
    const float part = delay - float (whole);
    const float a = line.at (whole), b = line.at (whole + 1), c = line.at (whole + 2), d = line.at (whole + 3);
    return (((3.0f * (b - c) - a + d) * part + (4.0f * c + 2.0f * a - 5.0f * b - d)) * part + c - a) * part + 2.0f * b;
}

inline void VintageChorus::record (float x)
{
    const float previous = feedFilters[1].state;
    feedResonance.process (feedFilters[1].lowPass (feedFilters[0].lowPass (x)) + previous, feedFilters[0].coefficient,
                           1.0f);
    line.write (feedResonance.low);
}

void VintageChorus::render (Block block)
{
    const float shortestDelay = 0.00175f * sampleRate;

    block.transform (
        [&] (Stereo x)
        {
            const float triangle = std::abs (lfo.next());
            const float place = sweep.lowPass (lerp (triangle, triangle * triangle, 0.1f));
            const float voice = (0.455f + 0.045f * place) * readCubic (depth.next() * place + shortestDelay);
            record (feedback.next() * voice + sum (x));
            return wet.next() * voice + dry.next() * x;
        });
}
} // namespace Belvik::Qz4M
