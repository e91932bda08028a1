#include "synthfx/modulation/Phaser.h"

#include "synthfx/core/TimeTypes.h"

namespace Belvik::Qz4M
{
namespace
{
const auto centre = hertzRange (100.0f, 10000.0f);
const qvParameterTypeString poleCounts { "2|4|6|8" };

/** The low cut lifts the treble, the more so the higher it is. Beyond this a full feedback would grow without end. */
constexpr float highestLowCut = 0.15f;

/** From a triangle (0) over an arch (1) to nearly a sine (2). */
Stereo shape (Stereo triangle, float wave)
{
    const Stereo arch = 2.0f * triangle - triangle * triangle;
    return wave < 1.0f ? lerp (triangle, arch, wave) : lerp (arch, arch * arch, wave - 1.0f);
}

/** One stage's last output is the next one's last input, so a chain needs one memory more than it has stages. */
template <int stages>
Stereo runChain (Stereo* memory, Stereo coefficient, Stereo x)
{
    for (int i = 0; i < stages; ++i)
        x = (coefficient * memory[i + 1] + std::exchange (memory[i], x)) - coefficient * x;

    return memory[stages] = x;
}
} // namespace

Phaser::Phaser (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { syncSlot, "Sync", "Sync", &types::onOff, 0.0f },
        { rateSlot, "Rate", "Rate", &types::lfoRate, 0.5f },
        { depthSlot, "Depth", "Depth", &types::percent, 0.5f },
        { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.5f },
        { lowCutSlot, "LowCut", "Low Cut", &types::lowCut, 0.0f, "Reduce bass boost caused by feedback" },
        { centreSlot, "Centre", "Center", &centre, 0.5f, "Centre frequency for Depth control" },
        { polesSlot, "Poles", "Poles", &poleCounts, 0.666667f, "Each pair of poles produces one notch", 2 },
        { waveSlot, "LfoWave", "LFO Wave", &types::percent, 0.0f, "Adjust from Triangle to Sine wave modulation" },
        { offsetSlot, "Offset", "Offset", &types::phase, 0.5f, "LFO phase offset between left/right channels" },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
    };

    setParameterTable (table);
    addSwitches (*this, { polesSlot }, 0.01f);
    addGlides (dry, wet, mix, feedback);
}

void Phaser::reset()
{
    clear (memories, lfo, coefficient, lowCut, fedBack);
    clock = { int (sampleRate * (16.0f / 44100.0f)) };
}

void Phaser::apply (int slot, float v)
{
    switch (slot)
    {
        case syncSlot:
        case rateSlot:
            showAs (rateSlot, getLfoRateType (isOn (syncSlot)));
            lfo.setRate (getLfoHertz (isOn (syncSlot), valueOf (rateSlot), host().tempo), sampleRate);
            break;
        case depthSlot:
        case centreSlot:
        {
            const float wantedDepth = valueOf (depthSlot) * logOfSweepRange;
            tune (logOfDepth, wantedDepth, Scale::linear);
            tune (logOfBase, (logOfSweepRange - wantedDepth) * valueOf (centreSlot) + logOfLowestCorner (sampleRate),
                  Scale::linear);
            break;
        }
        case feedbackSlot: feedback.target = 0.92f * v; break;
        case lowCutSlot: tune (lowCut.coefficient, std::min (cutoffOf (slot), highestLowCut), Scale::lowCut); break;
        case mixSlot:
            mix.target = v;
            dry.target = dryLaw (v);
            wet.target = wetLaw (v);
            break;
    }
}

float Phaser::getLockedPhase() const
{
    const float cyclesPerBeat = types::divisions.getNumber (valueOf (rateSlot));
    return bipolar (getSyncedPhase (host(), cyclesPerBeat, valueOf (rateSlot) * cyclesPerBeat));
}

void Phaser::rest (int frames)
{
    settle();
    isOn (syncSlot) ? void (lfo.phase = getLockedPhase()) : lfo.skip (frames);
}

void Phaser::sweep()
{
    const auto period = float (clock.period);
    offset = lerp (offset, bipolar (valueOf (offsetSlot)), 4.0f * lfo.increment * period);
    const Stereo triangle = triangleOf (lfo.advance (increment * period) + Stereo { 0.0f, offset });
    coefficient.steer (1.0f - allpassCorner (logOfBase + logOfDepth * shape (triangle, 2.0f * valueOf (waveSlot))),
                       clock.period);
}

/** The short chains run twice in series, which deepens their few notches. */
template <int poles>
void Phaser::renderPoles (Block block)
{
    constexpr int firstMemory = poles <= 4 ? poles + 1 : 0;

    block.transform (
        [&] (Stereo x)
        {
            if (clock.tick())
                sweep();

            const Stereo k = coefficient.next();

            if constexpr (poles <= 4)
                x = lerp (x, runChain<poles> (&memories[0], k, x), mix.next());

            const Stereo y = runChain<poles> (&memories[firstMemory], k, x + feedback.next() * fedBack);
            fedBack = lowCut.highPassAhead (y);
            return wet.next() * y + dry.next() * x;
        });

    std::fill (memories.begin() + firstMemory + poles + 1, memories.end(), Stereo {});

    if constexpr (poles > 4)
        mix.snap();
}

void Phaser::render (Block block)
{
    if (block.controlPeriod > 0)
        increment = isOn (syncSlot) ? lfo.getIncrementTowards (getLockedPhase(), inverseSampleRate) : lfo.increment;

    switch (indexOf (polesSlot))
    {
        case 0: return renderPoles<2> (block);
        case 1: return renderPoles<4> (block);
        case 2: return renderPoles<6> (block);
        default: return renderPoles<8> (block);
    }
}
} // namespace Belvik::Qz4M
