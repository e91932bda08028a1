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
    setSize (frameSize, overlaps);
    clear (bins);
    isFirstFrame = true;
}

void PitchShift::apply (int, float v) { wantedRatio = std::exp2 (bipolar (v)); }

void PitchShift::render (Block block)
{
    float* const in[] { const_cast<float*> (block.inLeft) };
    float* const out[] { block.outLeft, block.outRight };
    OverlapFFT::process (in, out, block.frames, 0);
}

/** Where a frequency jumps, a new sound has begun; taking its phase keeps the attack sharp. */
void PitchShift::analyse (const float* spectrum)
{
    for (size_t k = 1; k < bins.size(); ++k)
    {
        Bin& bin = bins[k];
        const float re = spectrum[2 * k], im = spectrum[2 * k + 1], phase = std::atan2 (im, re) / twoPi;
        const float frequency =
            float (k) + overlaps * wrapTurns (phase - bin.analysisPhase - float (k % overlaps) / overlaps);
        const bool jumps = isFirstFrame || std::abs (frequency - bin.frequency) > 0.2f;
        bin = { std::sqrt (re * re + im * im), frequency, phase, jumps ? phase : bin.synthesisPhase };
    }

    isFirstFrame = false;
}

/** Leaves a level and a frequency in each bin. */
void PitchShift::moveBins (float* spectrum) const
{
    for (size_t k = 1; k < bins.size(); ++k)
    {
        const float frequency = ratio * bins[k].frequency, place = frequency + 0.5f;

        if (place >= binCount)
            break;

        if (place >= 1.0f)
        {
            spectrum[2 * int (place)] += bins[k].level;
            spectrum[2 * int (place) + 1] = frequency;
        }
    }
}

void PitchShift::synthesise (float* spectrum)
{
    for (size_t k = 1; k < bins.size(); ++k)
    {
        // Input that is not finite must not stay in the phase.
        const float turns = wrapTurns (bins[k].synthesisPhase + spectrum[2 * k + 1] / overlaps);
        bins[k].synthesisPhase = std::isfinite (turns) ? turns : 0.0f;

        const Stereo point =
            QuadratureOscillator { uint32_t (int64_t (bins[k].synthesisPhase * 0x1p32f)) }.next() * spectrum[2 * k];
        spectrum[2 * k] = -point[0];
        spectrum[2 * k + 1] = point[1];
    }
}

void PitchShift::processFrame (float* spectrum, int32_t n)
{
    analyse (spectrum);
    std::fill_n (spectrum, 2 * n, 0.0f);
    ratio = lerp (ratio, wantedRatio, 0.1f);
    moveBins (spectrum);
    synthesise (spectrum);
}
} // namespace Belvik::Qz4M
