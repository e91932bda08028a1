/*
 * Shifts pitch with a phase vocoder: overlapping windowed frames become partials, these move to
 * other bins, and new frames are built from them and added up. process takes and gives one sample
 * at a time, and runs analyse and then synthesise whenever a step is full. Phases carry over
 * between frames, so an object serves one continuous channel, after init.
 */
#include "engine/sampler/PhaseVocoderPitchShifter.h"

#include "engine/dsp/Values.h"

namespace Vto
{
namespace
{
// Takes off the nearest whole number of cycles, which leaves -0.5 to 0.5: 1.75 becomes -0.25.
double wrapped (double cycles) { return cycles - std::rint (cycles); }

void moveDown (std::vector<float>& samples, int by)
{
    std::fill (std::copy (samples.begin() + by, samples.end(), samples.begin()), samples.end(), 0.0f);
}
} // namespace

void PhaseVocoderPitchShifter::init (int frameSize, int oversampling)
{
    size = frameSize;
    // A size of 2048 and an oversampling of 4 give steps of 512, and so a delay of 1536.
    step = size / std::clamp (oversampling, 1, size);
    filled = 0;
    fft.emplace (size);

    for (auto* samples : { &window, &gathered, &frame, &accumulator })
        samples->assign ((size_t) size, 0);
    for (int i = 0; i < size; ++i)
        window[i] = 0.5f - 0.5f * std::cos (2 * pi * (float) i / (float) size);

    auto const numBins = (size_t) size / 2 + 1;
    spectrum.assign (numBins, {});
    partials.assign (numBins, {});
    lastPhases.assign (numBins, 0);
    phaseSums.assign (numBins, 0);
}

void PhaseVocoderPitchShifter::process (int64_t n, float const* input, float* output, float ratio)
{
    for (int64_t i = 0; i < n; ++i)
    {
        gathered[size - step + filled] = input[i];
        // The input was read above, so both may be the same buffer.
        output[i] = accumulator[filled];

        if (++filled == step)
        {
            analyse (ratio);
            synthesise();
            moveDown (accumulator, step);
            moveDown (gathered, step);
            filled = 0;
        }
    }
}

// How far a bin's phase has come since the last frame tells its true frequency.
void PhaseVocoderPitchShifter::analyse (float ratio)
{
    std::transform (gathered.begin(), gathered.end(), window.begin(), frame.begin(), std::multiplies<>());
    fft->forward (frame.data(), spectrum.data());
    std::fill (partials.begin(), partials.end(), Partial {});
    double const cyclesPerBin = (double) step / size;

    for (int k = 0; k <= size / 2; ++k)
    {
        double const phase = std::arg (spectrum[k]) / (2 * piAs<double>);
        // With steps of a quarter frame, bin 10 should advance by 2.5 cycles. If its phase moved
        // by 0.6, the difference wraps to 0.1, and 0.1 / 0.25 puts the true frequency at bin 10.4.
        double const bin = k + wrapped (phase - lastPhases[k] - k * cyclesPerBin) / cyclesPerBin;
        lastPhases[k] = phase;

        if (float const target = (float) k * ratio + 0.5f; target >= 0 && target < (float) partials.size())
        {
            // At a ratio of 0.5, bins 3 and 4 both land in 2: their magnitudes add up, and the
            // frequency of the later one stays.
            partials[(size_t) target].magnitude += std::sqrt (std::norm (spectrum[k]));
            partials[(size_t) target].bin = bin * ratio;
        }
    }
}

void PhaseVocoderPitchShifter::synthesise()
{
    for (size_t k = 0; k < partials.size(); ++k)
    {
        // The phase runs on from frame to frame, so that a steady partial continues without a
        // jump. Wrapping keeps the sum small and thus precise.
        phaseSums[k] = wrapped (phaseSums[k] + partials[k].bin * step / size);
        float const angle = (float) phaseSums[k] * 2 * pi;
        spectrum[k] = partials[k].magnitude * std::complex (std::cos (angle), std::sin (angle));
    }

    fft->inverse (spectrum.data(), frame.data());
    // The window is applied twice, in analyse and below, hence its square. With four overlapping
    // frames the gain is 2/3.
    float const gain = 8.0f / 3 * (float) step / (float) size; // the square of a Hann window averages 3/8

    for (int i = 0; i < size; ++i)
        accumulator[i] += gain * window[i] * frame[i];
}
} // namespace Vto
