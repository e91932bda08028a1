#include "synthfx/reverb/EconomyReverb.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeSquared reverbTime { "%.1f", "s", 0.5f, 10.0f };

constexpr float sectionLengths[] { 0.1706f, 0.2586f, 0.3344f, 0.4271f, 0.7309f, 1.0f };
constexpr float lineRatio = 0.79f;
} // namespace

EconomyReverb::EconomyReverb (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { preDelaySlot, "PreDelay", "Pre-Delay", &types::preDelay, 0.0f },
        { timeSlot, "RevTime", "Time", &reverbTime, 0.5f },
        { lowCutSlot, "LowCut", "Low Cut", &types::lowCut, 0.5f },
        { highCutSlot, "HighCut", "High Cut", &types::highCut, 0.75f },
        { dampingSlot, "Damping", "Damping", &types::highCut, 0.75f },
        { sizeSlot, "Size", "Size", &types::percent, 1.0f },
        { widthSlot, "Width", "Width", &types::percent, 0.5f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
    };

    setParameterTable (table);
    addGlides (dry, wet, narrowing);
}

void EconomyReverb::reset()
{
    tailLength = int64_t (0.5f * sampleRate);
    diffuser.resize (int (tailLength));
    lines.prepare (sampleRate);
    clear (band);
    fade.prepare (sampleRate);
}

void EconomyReverb::apply (int slot, float v)
{
    switch (slot)
    {
        case preDelaySlot:
        case sizeSlot:
            if ((slot == sizeSlot ? sizeKnob : preDelayKnob).hasMoved (v))
                fade.request ((slot == sizeSlot ? 0.5f : 0.2f) * sampleRate);
            break;

        case timeSlot:
            glideTo (feedback, 1.0f - std::exp (-2.5f * v));
            glideTo (density, 0.25f * feedback.target * (3.0f - feedback.target));
            break;

        case lowCutSlot: band.lowCut.coefficient = cutoffOf (slot); break;
        case highCutSlot: band.highCut.coefficient = highCutOf (slot); break;
        case dampingSlot: damping = highCutOf (slot); break;

        default:
            narrowing.target = 0.5f - 0.5f * valueOf (widthSlot);
            dry.target = dryLaw (valueOf (mixSlot));
            wet.target = (0.37f - 0.1f * valueOf (widthSlot)) * easedWetLaw (valueOf (mixSlot));
    }
}

void EconomyReverb::settle()
{
    fade.finish();
    placeTaps();
}

void EconomyReverb::placeTaps()
{
    const float size = valueOf (sizeSlot);
    const float longest = (size * (2.0f - size) * 0.54f + 0.45f) * HouseholderLines::longestSeconds * sampleRate;
    lines.setLengths (longest, lineRatio);

    const float tap = lineRatio * lineRatio * lineRatio * 0.72f * longest;
    leftTap = int (tap);
    rightTap = int (tap * lineRatio);

    for (size_t i = 0; i < sections; ++i)
        borders[i + 1] = borders[i] + int (sectionLengths[i] * 0.181f * longest);

    borders.back() = borders[sections] + int (framesOf (preDelaySlot)) + 1;
}

float EconomyReverb::diffuse (float x)
{
    const float last = density.next(), gains[sections] { 0.5f, 0.5f, 0.5f, 0.5f, 0.35f + last, 0.3f + last };
    diffuser.advance();

    for (size_t i = 0; i < sections; ++i)
        x = diffuser.diffuse (borders[i], borders[i + 1], x, gains[i]);

    diffuser[borders[sections]] = x;
    return diffuser[borders.back()];
}

void EconomyReverb::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            const float diffused = diffuse (band.process (sum (x)));
            const Quad ends = lines.process (diffused, feedback.next(), Quad {} + damping);
            const Stereo late { ends[3] - lines.at (leftTap)[3], lines.at (rightTap)[2] - ends[2] };
            return x * dry.next() + (diffused + narrowed (late, narrowing.next())) * (wet.next() * fade.next());
        });

    if (block.endsControlPeriod && fade.endControlPeriod())
        placeTaps();
}
} // namespace Belvik::Qz4M
