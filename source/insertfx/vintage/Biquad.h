// Biquads in double precision: three classic designs and a stereo cascade to run them.
#pragma once

#include "insertfx/dsp/Block.h"

namespace InsertFx
{
/** Frequencies are fractions of the sample rate. */
struct Biquad
{
    static Biquad peak (double frequency, double gainDb, double octaves);
    static Biquad lowpass (double frequency, double q);

    /** One of the order / 2 sections of a Chebyshev type II low-pass. The frequency is where the stop band begins, not
        the point of -3 dB. */
    static Biquad inverseChebyshevSection (int section, int order, double frequency, double stopBandDb);

    double b0 = 1.0, b1 = 0.0, b2 = 0.0, a1 = 0.0, a2 = 0.0;
};

/** Direct form II. */
template <int numSections>
class BiquadCascade
{
public:
    std::array<Biquad, numSections> sections;

    void designInverseChebyshev (double frequency, double stopBandDb)
    {
        for (int i = 0; i < numSections; ++i)
            sections[i] = Biquad::inverseChebyshevSection (i, 2 * numSections, frequency, stopBandDb);
    }

    void process (float* block)
    {
        for (int n = 0; n < blockSize; ++n)
        {
            for (int channel = 0; channel < 2; ++channel)
                block[2 * n + channel] = float (step (memory[channel], block[2 * n + channel] - denormalOffset));

            denormalOffset = -denormalOffset;
        }
    }

private:
    struct Memory
    {
        double last = 0.0, beforeLast = 0.0;
    };

    double step (Memory* memories, double signal) const
    {
        for (int i = 0; i < numSections; ++i)
        {
            const Biquad& section = sections[i];
            const auto [last, beforeLast] = memories[i];
            const double centre = signal - section.a1 * last - section.a2 * beforeLast;

            signal = section.b0 * centre + section.b1 * last + section.b2 * beforeLast;
            memories[i] = { centre, last };
        }

        return signal;
    }

    Memory memory[2][numSections];
    double denormalOffset = 1e-8;
};
} // namespace InsertFx
