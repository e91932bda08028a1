// Convolution in the time domain: exact, and affordable for short responses only.
#pragma once

#include "engine/dsp/Quad.h"
#include "engine/dsp/ZeroedArray.h"

#include <vector>

namespace Vto
{

class DirectConvolver
{
public:
    /** The taps outlive it; their number is a multiple of four. */
    explicit DirectConvolver (std::vector<float> const& taps) : taps (taps) { history.resize (2 * taps.size()); }

    /** Adds to the output. */
    void process (float const* input, float* output, size_t length, float gain)
    {
        size_t const size = taps.size();

        for (size_t i = 0; i < length && size > 0; ++i)
        {
            newest = (newest == 0 ? size : newest) - 1;
            history[newest] = history[newest + size] = input[i];
            written = true;
            Quad sums {};

            for (size_t k = 0; k < size; k += 4)
                sums += fourFrom (&taps[k]) * fourFrom (&history[newest + k]);

            output[i] += sumOf (sums) * gain;
        }
    }

    void clear()
    {
        if (std::exchange (written, false))
            history.clear (history.size());
    }

private:
    static Quad fourFrom (float const* p) { return Quad { p[0], p[1], p[2], p[3] }; }

    std::vector<float> const& taps;
    ZeroedArray<float> history; // a ring that runs backwards, twice in a row so that no read wraps
    size_t newest = 0;
    bool written = false;
};

} // namespace Vto
