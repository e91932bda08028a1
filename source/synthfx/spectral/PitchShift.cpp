/*
 * Shifts the pitch of the left input and sends the result to both outputs. Each frame is analysed
 * into levels and exact frequencies, its bins are moved by the ratio, and a new spectrum is built
 * whose phases run on from the previous frame.
 */
#include "synthfx/spectral/PitchShift.h"

#include "synthfx/dsp/Generators.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeFloat semitones { "%+.2f", "semi", -12.0f, 12.0f };

const ParameterDescriptor table[] {
    { "Shift", "Shift", &semitones, 0.5f },
};

/** To the range from -0.5 to 0.5. */
float wrapTurns (float turns) { return turns - std::floor (turns + 0.5f); }
} // namespace

PitchShift::PitchShift (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    setParameterTable (table);
}

void PitchShift::reset()
{
    const int size = frameSize * ReducedRate (sampleRate).factor;
    setSize (size, overlaps);
    bins.assign (size_t (size / 2), {});
    targets.assign (size_t (size / 2), {});
    isFirstFrame = true;
}

void PitchShift::apply (int, float v) { wantedRatio = std::exp2 (bipolar (v)); }

void PitchShift::render (Block block)
{
    float* const in[] { const_cast<float*> (block.inLeft) };
    float* const out[] { block.outLeft, block.outRight };
    OverlapFFT::process (in, out, block.frames, 0);
}

void PitchShift::analyse (const float* spectrum)
{
    for (size_t k = 1; k < bins.size(); ++k)
    {
        Bin& bin = bins[k];
        const float re = spectrum[2 * k], im = spectrum[2 * k + 1], phase = std::atan2 (im, re) / twoPi;
        // A frame starts a quarter of its length after the last, so bin k should advance k / 4
        // turns. The rest tells how far off centre the tone is: for k = 5 a step of 0.30 turns
        // leaves 0.05, hence 5.2 bins.
        const float frequency = float (k) + overlaps * wrapTurns (phase - bin.phase - float (k % overlaps) / overlaps);
        // A comparison with NaN is false, so such a bin jumps, and its target takes a fresh phase
        // instead of adding to a spoilt one.
        const bool isSteady = std::abs (frequency - bin.frequency) <= 0.2f; // not after input that was not finite
        bin = { std::sqrt (re * re + im * im), frequency, phase, isFirstFrame || ! isSteady };
    }

    isFirstFrame = false;
}

void PitchShift::moveBins()
{
    // The phase survives, as synthesise() continues from it.
    for (auto& target : targets)
        target = { nullptr, 0.0f, target.phase };

    for (size_t k = 1; k < bins.size(); ++k)
    {
        // Adding 0.5 rounds to the nearest bin: 5.2 at ratio 2 gives 10.9, so bin 10.
        const float place = ratio * bins[k].frequency + 0.5f;

        if (place >= float (targets.size()))
            break;

        // Also skips NaN, which must not become an index.
        if (place >= 1.0f)
        {
            Target& target = targets[size_t (place)];
            target.level += bins[k].level;

            if (target.leader == nullptr || bins[k].level > target.leader->level)
                target.leader = &bins[k];
        }
    }
}

/** Where a leader's frequency jumps, a new sound has begun; taking its phase keeps the attack sharp. */
void PitchShift::synthesise (float* spectrum)
{
    for (size_t t = 1; t < targets.size(); ++t)
    {
        auto& [leader, level, phase] = targets[t];

        if (leader == nullptr)
            continue;

        phase = leader->jumps ? leader->phase : wrapTurns (phase + ratio * leader->frequency / overlaps);
        const Stereo point = QuadratureOscillator { uint32_t (int64_t (phase * 0x1p32f)) }.next() * level;
        spectrum[2 * t] = -point[0];
        spectrum[2 * t + 1] = point[1];
    }
}

void PitchShift::processFrame (float* spectrum, int32_t n)
{
    analyse (spectrum);
    // Only after analyse() has read it; synthesise() leaves targets without a leader untouched.
    std::fill_n (spectrum, 2 * n, 0.0f);
    // Covers a tenth of the remaining way per frame: from 1 towards 2 by 1.1, then 1.19.
    ratio = lerp (ratio, wantedRatio, 0.1f);
    moveBins();
    synthesise (spectrum);
}
} // namespace Belvik::Qz4M
