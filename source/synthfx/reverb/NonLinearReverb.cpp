#include "synthfx/reverb/NonLinearReverb.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeSquared dryDelayTime { "%.0f", "ms", 0.0f, 1500.0f };
const qvParameterTypeSquared reverbTime { "%.0f", "ms", 0.0f, 1000.0f };
const qvParameterTypeString shapes { "Gated|Reverse" };

/** The gate's length is a whole multiple of each of its loops, so the delayed input cancels their echoes exactly. */
struct GateRow
{
    int multiplier;
    int lengths[5]; ///< the gate, then four loops
};

constexpr GateRow gateRows[] {
    { 1, { 1512, 378, 252, 216, 168 } }, { 1, { 1680, 336, 280, 240, 210 } }, { 1, { 2520, 504, 360, 315, 280 } },
    { 1, { 3465, 693, 495, 385, 315 } }, { 2, { 2520, 504, 360, 315, 280 } }, { 2, { 3465, 693, 495, 385, 315 } },
    { 3, { 2520, 504, 360, 315, 280 } },
};

constexpr size_t gateSection = 6;
constexpr float gateDiffusers[gateSection] { 659, 971, 1433, 2113, 3119, 4603 };
constexpr float reverseDiffusers[] { 479,  719,  1069, 1567, 2309, 503,  757,  1123, 1657,
                                     2447, 3607, 659,  967,  1433, 2113, 3119, 4603 };
constexpr float longestSeconds = 1.65f;
} // namespace

NonLinearReverb::NonLinearReverb (qvDSP_Parent* parent, HostContext* hostContext) : SendReverb (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { dryDelaySlot, "DryDelay", "Dry Delay", &dryDelayTime, 0.0f },
        { preDelaySlot, "PreDelay", "Pre-Delay", &types::preDelay, 0.0f },
        { timeSlot, "RevTime", "Time", &reverbTime, 0.5f },
        { diffusionSlot, "Diffusion", "Diffusion", &types::percent, 1.0f },
        { lowCutSlot, "LowCut", "Low Cut", &types::lowCut, 0.5f },
        { highCutSlot, "HighCut", "High Cut", &types::highCut, 0.75f },
        { widthSlot, "Width", "Width", &types::percent, 0.5f },
        { shapeSlot, "Shape", "Shape", &shapes, 0.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
    };

    setParameterTable (table);
    addGlides (dry, wet, width);
}

void NonLinearReverb::reset()
{
    const auto frames = int (longestSeconds * sampleRate);
    input.setup (sampleRate, 1.5f, 0.02f);
    chain.resize (frames);
    clear (firstHighCut, band);
    fade.prepare (sampleRate);
    tailLength = 2 * frames + 1;
}

void NonLinearReverb::apply (int slot, float v)
{
    switch (slot)
    {
        case dryDelaySlot: input.setDelay (int (framesOf (slot))); break;

        case preDelaySlot:
        case shapeSlot:
            if ((slot == shapeSlot ? shapeKnob : preDelayKnob).hasMoved (v))
                fade.request();
            break;

        case timeSlot:
            if (timeKnob.hasMoved (v))
                fade.request (1.2f * v * sampleRate);
            break;

        case diffusionSlot: diffusion = 0.4f + 0.6f * v; break;
        case lowCutSlot: band.lowCut.coefficient = cutoffOf (slot); break;
        case highCutSlot: firstHighCut.coefficient = band.highCut.coefficient = highCutOf (slot); break;

        default:
            dry.target = dryLaw (valueOf (mixSlot));
            wet.target = (0.1f - 0.04f * valueOf (widthSlot)) * easedWetLaw (valueOf (mixSlot));
            updateWidth();
    }
}

void NonLinearReverb::settle()
{
    rebuild();
    framesToFlush = 0;
    onset.snap();
    input.snap();
    fade.finish();
    width.snap();
}

void NonLinearReverb::updateWidth()
{
    width.target = isReverse ? 0.33f * valueOf (widthSlot) : 0.5f - 0.5f * valueOf (widthSlot);
}

void NonLinearReverb::rebuild()
{
    preDelay = int (framesOf (preDelaySlot));
    isReverse = isOn (shapeSlot);
    isReverse ? layOutReverse() : layOutGate();
    updateWidth();
}

void NonLinearReverb::layOutGate()
{
    const ReducedRate reduced (sampleRate, 48000.0f);
    const float length = square (valueOf (timeSlot)) * 0.716f * reduced.rate;
    const bool isInTable = length <= 7560.0f;
    const auto& row = gateRows[isInTable ? int (length / 1100.0f) : 2];
    const int multiplier = isInTable ? row.multiplier : int (length / float (row.lengths[0]));
    const float scale = float (multiplier) * 0.1f * sampleRate / 48000.0f;

    for (size_t i = 0; i < gateSection; ++i)
        borders[i + 1] = borders[i] + int (gateDiffusers[i] * scale);

    int* const gate = &borders[gateSection];

    for (size_t i = 0; i < std::size (row.lengths); ++i)
        gate[i + 1] = gate[i] + row.lengths[i] * multiplier * reduced.factor;

    framesToFlush = std::max (gate[4], gate[5] - gate[0]) + 1;
    beginSoftly();
}

void NonLinearReverb::layOutReverse()
{
    const float scale = sampleRate * 2.5f * square (std::max (0.04f, valueOf (timeSlot))) / 48000.0f;

    for (size_t i = 0; i < std::size (reverseDiffusers); ++i)
        borders[i + 1] = borders[i] + std::max (1, int (reverseDiffusers[i] * scale));
}

void NonLinearReverb::beginSoftly()
{
    onset = LinearRamp (0.0f);
    onset.moveTo (1.0f, int (0.01f * sampleRate));
}

template <size_t count>
float NonLinearReverb::diffuse (size_t firstSection, const float (&gains)[count], float x)
{
    for (size_t i = 0; i < count; ++i)
        x = chain.diffuse (borders[firstSection + i], borders[firstSection + i + 1], x, gains[i] * diffusion);

    return x;
}

Stereo NonLinearReverb::renderGated (float x)
{
    float diffused = diffuse (0, { 0.69f, 0.59f, 0.49f, 0.39f, 0.29f, 0.19f }, 2.0f * x);
    const int* const gate = &borders[gateSection];

    if (framesToFlush > 0)
    {
        --framesToFlush;
        chain[gate[0]] = 0.0f;
        return Stereo {};
    }

    diffused *= onset.next();
    chain[gate[0]] = diffused;
    const float fed = diffused - chain[gate[1]];
    float loops[4];

    for (int i = 0; i < 4; ++i)
    {
        loops[i] = chain[gate[i + 2]];
        chain[gate[i + 1]] = fed + loops[i];
    }

    return narrowed (fed + loops[0] - loops[1] + Stereo { loops[3], loops[2] }, width.next());
}

Stereo NonLinearReverb::renderReverse (float x)
{
    constexpr size_t sideSection = 11;
    const float fourth = diffuse (0, { 0.69f, 0.59f, 0.49f, 0.39f }, 8.0f * x * onset.next());
    const float fifth = diffuse (4, { 0.29f }, fourth);
    const float middle = diffuse (5, { 0.64f, 0.54f, 0.44f, 0.34f, 0.24f, 0.14f }, fifth);

    // A second chain branches off the first and gives the difference between the sides.
    const float branch = 0.69f * diffusion * fifth;
    const float branched = chain[borders[sideSection + 1]] - branch;
    chain[borders[sideSection]] = branch + fourth;
    const float sides = width.next() * diffuse (sideSection + 1, { 0.59f, 0.49f, 0.39f, 0.29f, 0.19f }, branched);
    return Stereo { middle - sides, 1.155f * (middle + sides) };
}

void NonLinearReverb::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            const Stereo direct = input.process (x) * dry.next();
            chain.advance();
            const float filtered = band.process (firstHighCut.lowPass (sum (input.at (preDelay))));
            return direct
                   + (isReverse ? renderReverse (filtered) : renderGated (filtered)) * (wet.next() * fade.next());
        });

    if (! block.endsControlPeriod || ! fade.endControlPeriod())
        return;

    const bool wasReverse = isReverse;
    rebuild();

    if (isReverse && ! wasReverse)
    {
        chain.clear(); // what the gate has left there would come out in pieces
        beginSoftly();
    }
}
} // namespace Belvik::Qz4M
