#include "synthfx/modulation/MultiChorus.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeString voiceCounts { "3|4|6" };
const qvParameterTypeString waves { "Triangle|Sine" };

constexpr int tickLength = 32;
constexpr float extraSeconds = 0.005f;

/** Phase from one pair of voices to the next, by voice count and wave. */
constexpr float spacings[3][2] { { 0.5f, 1.0f / 3 }, { 1.0f, 0.4f }, { 1.0f, 2.0f / 7 } };

Stereo opposed (float shape) { return Stereo { shape, 1.0f - shape }; }
} // namespace

MultiChorus::MultiChorus (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { rateSlot, "Rate", "Rate", &types::lfoRate, 0.5f },
        { depthSlot, "Depth", "Depth", &types::chorusTime, 0.5f },
        { delaySlot, "PreDelay", "Delay", &types::chorusTime, 0.5f },
        { widthSlot, "Width", "Width", &types::percent, 1.0f },
        { lowCutSlot, "LowCut", "Low Cut", &types::lowCutTable, 0.0f },
        { voicesSlot, "Mode", "Voices", &voiceCounts, 0.5f },
        { waveSlot, "LfoWave", "LFO Wave", &waves, 1.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
    };

    setParameterTable (table);
    addSwitches (*this, { voicesSlot, waveSlot }, 0.08f);
    addGlides (fade, narrowing, dry, wet);
    fade.target = 1.0f;
}

void MultiChorus::reset()
{
    for (auto& line : lines)
        line.resize (int (0.055f * sampleRate));

    taps.fill ({ 100.0f });
    clear (lfo, splitter);
    clock = { tickLength };
    trebleLift = { 1.45f };
}

void MultiChorus::apply (int slot, float v)
{
    switch (slot)
    {
        case rateSlot: lfo.setRate (displayOf (slot), sampleRate); break;
        case lowCutSlot: wantedLowCut = cutoffAt (v < 0.01f ? 5.0f : 2.0f * displayOf (slot)); break;
        case voicesSlot:
        case waveSlot:
            voices = indexOf (voicesSlot);
            isRounded = isOn (waveSlot);
            break;
        case widthSlot:
        case mixSlot:
        {
            const float mix = valueOf (mixSlot), width = valueOf (widthSlot), bulge = 0.8284f * (mix - mix * mix);
            narrowing.target = 0.5f - 0.5f * width;
            dry.target = 1.0f - mix + bulge;
            wet.target = (1.0f - 0.293f * width) * 0.33f * (mix + bulge);
        }
    }
}

void MultiChorus::settle()
{
    glide (1.0f);
    fade.current = 0.0f;
}

void MultiChorus::glide (float amount)
{
    depth = lerp (depth, framesOf (depthSlot), amount);
    delay = lerp (delay, std::max (framesOf (delaySlot), 1.01f), amount);
    lowCut = lerp (lowCut, wantedLowCut, amount);
}

/** The pairs swing by different amounts, so that no two voices are detuned alike. */
MultiChorus::Delays MultiChorus::getSideBySideDelays (float phase) const
{
    const auto shapeAt = [&] (float steps)
    {
        const float triangle = std::abs (wrapPhase (phase + steps * spacings[voices][isRounded]));
        return isRounded ? smoothStep (triangle) : triangle;
    };

    const Stereo first = voices == three ? Stereo { shapeAt (0), shapeAt (2) } : opposed (shapeAt (0));
    const Stereo second = voices == three ? both (shapeAt (1)) : opposed (shapeAt (1));
    const float secondDelay = voices == four && ! isRounded ? 0.5f * delay + extraSeconds * sampleRate : delay;

    return { first * (depth * (voices == four && isRounded ? 20.0f / 23 : 1.0f)) + delay,
             second * (depth * (voices == six ? 19.0f / 23 : 1.0f)) + secondDelay,
             opposed (shapeAt (2)) * (depth * (17.0f / 23)) + delay };
}

MultiChorus::Delays MultiChorus::getCascadeDelays (float phase) const
{
    const Stereo swing = opposed (std::abs (phase)) * depth;
    const float extra = extraSeconds * sampleRate;
    return { swing + delay + Stereo { 0.0f, extra }, swapped (swing) + 0.5f * delay + Stereo { 1.0f, extra },
             0.5f * swing + extra };
}

void MultiChorus::steerVoices()
{
    glide (tickLength * controlStep);
    const float phase = lfo.next (tickLength);
    const Delays delays = isCascade() ? getCascadeDelays (phase) : getSideBySideDelays (phase);

    for (size_t i = 0; i < taps.size(); ++i)
        taps[i].steer (delays[i / 2][i % 2] - 1.0f, 1.0f / tickLength);
}

inline Stereo MultiChorus::readPair (size_t pair, const Ring<float>& left, const Ring<float>& right)
{
    return Stereo { left.readTwice (taps[2 * pair].next()), right.readTwice (taps[2 * pair + 1].next()) };
}

inline Stereo MultiChorus::runSideBySide (Stereo x)
{
    lines[0].write (x[0]);
    lines[1].write (x[1]);
    const Stereo total =
        readPair (0, lines[0], lines[1]) + (voices == three ? 0.5f : 1.0f) * readPair (1, lines[0], lines[1]);
    return voices == six ? total + readPair (2, lines[0], lines[1]) : total;
}

inline Stereo MultiChorus::runCascade (Stereo x)
{
    lines[0].write (mid (x));
    lines[1].write (0.3535f * sum (x + fade.current * readPair (2, lines[0], lines[0])));
    return readPair (0, lines[1], lines[1]) + readPair (1, lines[1], lines[1]);
}

void MultiChorus::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            if (clock.tick())
                steerVoices();

            const Stereo high = splitter.process (x, lowCut, 2.0f) * fade.next();
            const Stereo voiced = trebleLift.lowPass (isCascade() ? runCascade (high) : runSideBySide (high));
            return narrowed (voiced, narrowing.next()) * wet.next() + lerp (splitter.low, x, dry.next());
        });
}
} // namespace Belvik::Qz4M
