// Changes the pitch of one channel and keeps its length. For loaders: it is too slow for the audio thread.
#pragma once

#include "engine/dsp/Fft.h"

#include <complex>
#include <cstdint>
#include <optional>
#include <vector>

namespace Vto
{
class PhaseVocoderPitchShifter
{
public:
    void setSampleRate (float rate) { sampleRate = rate; }

    /** Frames of a power of two, that many of them overlapping. The output is a frame less one step late. */
    void init (int frameSize, int oversampling);

    /** After init; in place or not, all at once or piece by piece. */
    void process (int64_t n, float const* input, float* output, float ratio);

private:
    struct Partial
    {
        float magnitude = 0;
        double bin = 0; // its true frequency
    };

    void analyse (float ratio);
    void synthesise();

    float sampleRate = 44100;
    int size = 0, step = 0, filled = 0; // filled: how much of the next step has come in
    std::optional<RealFft> fft;
    std::vector<float> window, gathered, frame, accumulator;
    std::vector<std::complex<float>> spectrum;
    std::vector<double> lastPhases, phaseSums; // in cycles
    std::vector<Partial> partials;
};
} // namespace Vto
