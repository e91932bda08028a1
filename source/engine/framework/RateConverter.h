// Takes one channel of a block up to the shell's oversampled rate, or back down; both in place.

#pragma once

#include <array>

namespace Ostrak
{
class RateConverter
{
public:
    static constexpr int maxDoublings = 3;

    /** Makes frames * factor samples of frames samples; every doubling inserts the midpoints. */
    void raise (float* samples, int frames, int factor)
    {
        for (auto* stage = stages.data(); factor > 1; factor /= 2, frames *= 2, ++stage)
            stage->insertMidpoints (samples, frames);
    }

    /** Makes frames samples of frames * factor samples; every halving is an 11-tap half-band filter. */
    void lower (float* samples, int frames, int factor)
    {
        for (auto* stage = stages.data(); factor > 1; factor /= 2, ++stage)
            for (int i = 0; i < frames * factor / 2; ++i)
                samples[i] = stage->decimate (samples[2 * i], samples[2 * i + 1]);
    }

private:
    struct Stage
    {
        void insertMidpoints (float* samples, int frames)
        {
            if (frames == 0)
                return;

            float const last = samples[frames - 1];

            for (int i = frames - 1; i >= 0; --i)
            {
                float const before = i > 0 ? samples[i - 1] : previous, sample = samples[i];
                samples[2 * i] = (before + sample) / 2;
                samples[2 * i + 1] = sample;
            }

            previous = last;
        }

        float decimate (float earlier, float later)
        {
            float const inner = 52.0f / 173 * earlier, middle = -11.0f / 173 * earlier, outer = 9.0f / 692 * earlier;
            float const output = delayed[4] + outer;
            delayed = { outer, delayed[0] + middle, delayed[1] + inner + 0.5f * later, delayed[2] + inner,
                        delayed[3] + middle };
            return output;
        }

        float previous = 0;
        std::array<float, 5> delayed {};
    };

    std::array<Stage, maxDoublings> stages {};
};
} // namespace Ostrak
