// Second-order sections in series that work at the same time.
#pragma once

#include "common/SecondOrder.h"

#include <algorithm>
#include <array>
#include <tuple>

namespace SecondOrder
{

/** Runs a section, which has `c` and `state`, over the frames from start to end. */
template <class Section, class Read, class Write>
void processAlone (Section& section, int start, int end, Read read, Write write)
{
    auto running = section; // a copy that stays in registers

    for (int i = start; i < end; ++i)
        write (i, running.state.process (running.c, read (i)));

    section = running;
}

/** Two sections to a register: left and right of the one, then of the other. Each works a frame behind the one before
    it, so that none waits for what another makes of the same frame. */
template <size_t numPairs>
class Staggered
{
public:
    static constexpr int size = 2 * numPairs;

    /** For processSeries. Up to `size` sections take part, and there are no fewer frames than that. */
    template <class Section, class Read, class Write>
    static void process (Section* const* sections, int numSections, int frames, Read read, Write write)
    {
        Section idle;
        std::array<Section*, size> all;
        all.fill (&idle);
        std::copy_n (sections, std::min (numSections, size), all.begin());

        std::array<Pair, numPairs> pairs;

        // The first ones go ahead until each is a frame behind the one before it.
        for (int i = 0, lead = size - 1; i < size; ++i, --lead)
        {
            processAlone (*all[i], 0, lead, read, write);
            pairs[i / 2].enter (i % 2, *all[i], read (lead));
        }

        run (pairs, frames, read, write);

        // Behind the last frame, the others catch up.
        for (int i = 0, next = frames - 1; i < size; ++i, --next)
        {
            write (next, pairs[i / 2].leave (i % 2, *all[i]));
            processAlone (*all[i], next, frames, read, write);
        }
    }

private:
    using Lanes = float __attribute__ ((vector_size (4 * sizeof (float))));

    struct Pair
    {
        Coefficients<Lanes> c;
        State<Lanes> state;
        Lanes waiting {}; // what each takes next

        template <class Section, class Frame>
        void enter (int place, Section const& section, Frame x)
        {
            for (int side = 0; side < 2; ++side)
            {
                int const lane = 2 * place + side;
                c.setLane (lane, section.c, side);
                state.band[lane] = section.state.band[side];
                state.low[lane] = section.state.low[side];
                waiting[lane] = x[side];
            }
        }

        /** Answers what the section would have taken next. */
        template <class Section>
        auto leave (int place, Section& section) const
        {
            using Frame = decltype (section.state.low);
            auto const its = [=] (Lanes const& x) { return Frame { x[2 * place], x[2 * place + 1] }; };

            section.state = { its (state.band), its (state.low) };
            return its (waiting);
        }

        /** `passed` holds in its upper half what the pair before it made last, and then what this one made. */
        void advance (Lanes& passed)
        {
            Lanes const y = state.process (c, waiting);
            waiting = __builtin_shufflevector (passed, y, 2, 3, 4, 5);
            passed = y;
        }
    };

    template <class Read, class Write>
    static void run (std::array<Pair, numPairs>& pairs, int frames, Read read, Write write)
    {
        auto running = pairs; // a copy that stays in registers

        for (int i = 0; i < frames - size; ++i)
        {
            auto const x = read (i + size);
            Lanes passed = __builtin_shufflevector (x, x, 0, 1, 0, 1);
            std::apply ([&] (auto&... each) { (each.advance (passed), ...); }, running);
            write (i, decltype (read (0)) { passed[2], passed[3] });
        }

        pairs = running;
    }
};

/** Runs sections, which have `c` and `state`, one after the other over all frames. read (frame) gives left and right as
    a vector, and write (frame, y) takes it. */
template <class Section, class Read, class Write>
void processSeries (Section* const* sections, int numSections, int frames, Read read, Write write)
{
    constexpr int fewestFrames = 16; // with less it takes longer to set them up

    while (numSections > 1 && frames >= fewestFrames)
    {
        auto const process = numSections > 6   ? Staggered<4>::process<Section, Read, Write>
                             : numSections > 4 ? Staggered<3>::process<Section, Read, Write>
                             : numSections > 2 ? Staggered<2>::process<Section, Read, Write>
                                               : Staggered<1>::process<Section, Read, Write>;
        int const count = std::min (numSections, 8);
        process (sections, count, frames, read, write);
        sections += count;
        numSections -= count;
    }

    for (int i = 0; i < numSections; ++i)
        processAlone (*sections[i], 0, frames, read, write);
}

} // namespace SecondOrder
