#include "synthfx/modulation/JunoChorus.h"

namespace Belvik::Qz4M
{
namespace
{

constexpr float shortestDelay = 0.00166f, longestDelay = 0.00535f;

constexpr struct
{
    float hertz, depth, shortestShare, longestShare;
} sweeps[] { { 0.513f, 1.0f, 1.0f, 1.0f }, { 0.863f, 1.0f, 1.0f, 1.0f }, { 9.75f, 0.25f, 0.5f, 0.681f } };
} // namespace

JunoChorus::JunoChorus (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { firstSwitchSlot, "Mode1Param", "Chorus I", &types::onOff, 0.0f },
        { secondSwitchSlot, "Mode2Param", "Chorus II", &types::onOff, 0.0f },
        { noiseSlot, "NoiseOnOffParam", "Chorus Noise", &types::onOff, 0.0f },
        { mixSlot, "DryWetMixParam", "Chorus Dry/Wet Mix", &types::percent, 0.5f },
    };

    setParameterTable (table);
    addSwitches (*this, { firstSwitchSlot, secondSwitchSlot });
}

void JunoChorus::reset()
{
    const float corner = 20000.0f / sampleRate, coefficient = corner / (1.0f / twoPi + corner);
    inputFilters[0] = inputFilters[1] = { coefficient };
    outputFilters[0] = outputFilters[1] = { coefficient };
    depth.coefficient = range.coefficient = 10.0f / sampleRate;
    wet.coefficient = 100.0f / sampleRate;
    line.resize (int (longestDelay * sampleRate) + 16);
    clear (lfo);
}

void JunoChorus::apply (int, float)
{
    const int mode = (valueOf (firstSwitchSlot) > 0.5f ? 1 : 0) + (valueOf (secondSwitchSlot) > 0.5f ? 2 : 0);
    isEngaged = mode != 0;
    wantedWet = isEngaged ? valueOf (mixSlot) : 0.0f;
    noiseLevel = isEngaged && valueOf (noiseSlot) > 0.5f ? 0.0005f : 0.0f;

    if (isEngaged)
    {
        const auto& sweep = sweeps[mode - 1];
        lfo.setRate (sweep.hertz, sampleRate);
        wantedDepth = sweep.depth;
        wantedRange = Stereo { shortestDelay * sweep.shortestShare, longestDelay * sweep.longestShare } * sampleRate;
    }
}

void JunoChorus::settle()
{
    depth.state = wantedDepth;
    range.state = wantedRange;
    wet.state = wantedWet;
}

inline void JunoChorus::record (float x)
{
    const float saturated = x * (x * x + 27.0f) / (9.0f * x * x + 27.0f);
    line.write (inputFilters[1].lowPass (inputFilters[0].lowPass (saturated)));
    lfo.next();
    range.lowPass (wantedRange);
}

inline Stereo JunoChorus::playBack()
{
    const float triangle = std::abs (float (lfo.phase)), shape = 0.5f * (3.0f - triangle) * triangle;
    const float swing = depth.lowPass (wantedDepth) * (range.state[1] - range.state[0]);
    const Stereo delays = range.state[0] + swing * Stereo { shape, 1.0f - shape };
    return outputFilters[1].lowPass (outputFilters[0].lowPass (line.readSides (delays)));
}

void JunoChorus::render (Block block)
{
    if (block.controlPeriod > 0)
        isAtRest = ! isEngaged && wet.state < 1.0e-6f;

    if (isAtRest)
    {
        outputFilters[0].state = outputFilters[1].state = Stereo {};

        return block.transform (
            [this] (Stereo x)
            {
                record (mid (x));
                return x;
            });
    }

    block.transform (
        [this] (Stereo input)
        {
            const float x = mid (input) + (noiseLevel > 0.0f ? noiseLevel * random.nextBipolar() : 0.0f);
            record (x);
            const float dry = 1.0f - wet.lowPass (wantedWet);
            return lerp (isEngaged ? both (x) : input, playBack(), wet.state) * (1.75f - 0.75f * dry * dry * dry);
        });
}
} // namespace Belvik::Qz4M
