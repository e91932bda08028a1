// Second-order sections in series that work at the same time.
#pragma once

#include "engine/dsp/Biquad.h"
#include "engine/dsp/Frames.h"
#include "engine/dsp/Quad.h"

#include <array>

namespace Vto
{

/** Up to six sections, two to a Quad: left and right of the one, then of the other. Each works a frame behind the one
    before it, so that none waits for what another makes of the same frame. */
class StaggeredBiquads
{
public:
    using Section = Biquad<float, Stereo>;
    static constexpr int size = 6;

    /** In place, through the first of the given sections. There is at least one frame. */
    static void process (Section* const* sections, int numSections, float* const* channels, int frames)
    {
        constexpr int last = size - 1;

        std::array<Pair, size / 2> pairs;
        numSections = std::min (numSections, size);

        for (int step = 0; step < frames + last;)
        {
            if (step < numSections)
                pairs[(size_t) step / 2].enter (step % 2, *sections[step]);

            // In between, all are at work.
            int const end = step < last || step >= frames ? step + 1 : frames;
            run (pairs, channels, frames, step, end);
            step = end;

            if (int const finished = step - frames; finished >= 0 && finished < numSections)
                pairs[(size_t) finished / 2].leave (finished % 2, *sections[finished]);
        }
    }

private:
    struct Pair
    {
        static constexpr Quad zero {}, one { 1, 1, 1, 1 };

        Biquad<Quad> filter { { one, zero, zero, zero, zero } };
        Quad output {};

        void enter (int place, Section const& section)
        {
            auto& c = filter.c;

            for (int lane = 2 * place, side = 0; side < 2; ++lane, ++side)
            {
                c.b0[lane] = section.c.b0;
                c.b1[lane] = section.c.b1;
                c.b2[lane] = section.c.b2;
                c.a1[lane] = section.c.a1;
                c.a2[lane] = section.c.a2;
                filter.s1[lane] = section.s1[(size_t) side];
                filter.s2[lane] = section.s2[(size_t) side];
            }
        }

        void leave (int place, Section& section) const
        {
            section.s1 = { filter.s1[2 * place], filter.s1[2 * place + 1] };
            section.s2 = { filter.s2[2 * place], filter.s2[2 * place + 1] };
        }
    };

    static void run (std::array<Pair, size / 2>& pairs, float* const* channels, int frames, int step, int end)
    {
        float *left = channels[0], *right = channels[1];
        auto [first, second, third] = pairs; // copies that stay in registers

        auto const next = [] (Pair& pair, Quad before)
        {
            Quad const input { before[2], before[3], pair.output[0], pair.output[1] };
            pair.output = pair.filter.process (input);
        };

        for (; step < end; ++step)
        {
            int const frame = std::min (step, frames - 1), finished = step - size + 1;
            next (third, second.output);
            next (second, first.output);
            next (first, Quad { 0, 0, left[frame], right[frame] });

            if (finished >= 0)
            {
                left[finished] = third.output[2];
                right[finished] = third.output[3];
            }
        }

        pairs = { first, second, third };
    }
};

} // namespace Vto
