// Second-order sections in series that work at the same time.
#pragma once

#include "common/SecondOrder.h"

#include <algorithm>
#include <array>

namespace SecondOrder
{

/** Two sections to a register: left and right of the one, then of the other. Each works a frame behind the one before
    it, so that none waits for what another makes of the same frame. */
template <size_t numPairs>
class Staggered
{
public:
    static constexpr int size = 2 * numPairs;

    /** For processSeries; through the first of the sections. */
    template <class Section, class Read, class Write>
    static void process (Section* const* sections, int numSections, int frames, Read read, Write write)
    {
        constexpr int last = size - 1;

        std::array<Pair, numPairs> pairs;
        numSections = std::min (numSections, size);

        for (int step = 0; step < frames + last;)
        {
            if (step < numSections)
                pairs[(size_t) step / 2].enter (step % 2, *sections[step]);

            // In between, all are at work.
            int const end = step < last || step >= frames ? step + 1 : frames;
            run (pairs, frames, step, end, read, write);
            step = end;

            if (int const finished = step - frames; finished >= 0 && finished < numSections)
                pairs[(size_t) finished / 2].leave (finished % 2, *sections[finished]);
        }
    }

private:
    using Lanes = float __attribute__ ((vector_size (4 * sizeof (float))));

    struct Pair
    {
        Coefficients<Lanes> c;
        State<Lanes> state;
        Lanes output {};

        template <class Section>
        void enter (int place, Section const& section)
        {
            for (int side = 0; side < 2; ++side)
            {
                int const lane = 2 * place + side;
                c.setLane (lane, section.c, side);
                state.band[lane] = section.state.band[side];
                state.low[lane] = section.state.low[side];
            }
        }

        template <class Section>
        void leave (int place, Section& section) const
        {
            for (int side = 0; side < 2; ++side)
            {
                section.state.band[side] = state.band[2 * place + side];
                section.state.low[side] = state.low[2 * place + side];
            }
        }
    };

    /** The last pair first, while those before it still hold what they made of their last frames. */
    template <size_t i>
    static void advance (std::array<Pair, numPairs>& pairs, Lanes entering)
    {
        auto& pair = pairs[i];
        Lanes before = entering;

        if constexpr (i > 0)
            before = pairs[i - 1].output;

        pair.output = pair.state.process (pair.c, Lanes { before[2], before[3], pair.output[0], pair.output[1] });

        if constexpr (i > 0)
            advance<i - 1> (pairs, entering);
    }

    template <class Read, class Write>
    static void run (std::array<Pair, numPairs>& pairs, int frames, int step, int end, Read read, Write write)
    {
        auto copies = pairs; // that stay in registers

        for (; step < end; ++step)
        {
            auto const x = read (std::min (step, frames - 1));
            advance<numPairs - 1> (copies, Lanes { 0, 0, x[0], x[1] });

            if (int const finished = step - size + 1; finished >= 0)
                write (finished, decltype (x) { copies[numPairs - 1].output[2], copies[numPairs - 1].output[3] });
        }

        pairs = copies;
    }
};

/** Runs sections, which have `c` and `state`, one after the other over all frames. read (frame) gives left and right as
    a vector, and write (frame, y) takes it. There is at least one frame. */
template <class Section, class Read, class Write>
void processSeries (Section* const* sections, int numSections, int frames, Read read, Write write)
{
    constexpr int fewestFrames = 24, fewestSections = 3; // with less it takes longer to set them up

    while (numSections >= fewestSections && frames >= fewestFrames)
    {
        auto const process = numSections > 6   ? Staggered<4>::process<Section, Read, Write>
                             : numSections > 4 ? Staggered<3>::process<Section, Read, Write>
                                               : Staggered<2>::process<Section, Read, Write>;
        int const count = std::min (numSections, 8);
        process (sections, count, frames, read, write);
        sections += count;
        numSections -= count;
    }

    for (auto* const* end = sections + numSections; sections < end; ++sections)
    {
        auto section = **sections; // a copy that stays in registers

        for (int i = 0; i < frames; ++i)
            write (i, section.state.process (section.c, read (i)));

        **sections = section;
    }
}

} // namespace SecondOrder
