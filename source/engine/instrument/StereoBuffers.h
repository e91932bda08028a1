#pragma once

#include <algorithm>

// Whole pieces of a pair of channels.

namespace Vto
{
/** Stands in for the two channels from a frame on; for null when there are none. */
class StereoAt
{
public:
    StereoAt (float* const* channels, int offset)
    {
        for (int c = 0; c < 2 && channels != nullptr; ++c)
            moved[c] = channels[c] + offset;
    }

    operator float**() { return moved[0] != nullptr ? moved : nullptr; }

private:
    float* moved[2] {};
};

inline void clearStereo (float* const* channels, int frames)
{
    for (int c = 0; c < 2; ++c)
        std::fill_n (channels[c], frames, 0.0f);
}

/** Source and destination may be the same channels. */
inline void copyStereo (float* const* from, float* const* to, int frames)
{
    for (int c = 0; c < 2; ++c)
        if (from[c] != to[c])
            std::copy_n (from[c], frames, to[c]);
}

// These run in vector registers. With a gain, the two pairs of channels must not overlap.

void addStereo (float const* const* from, float* const* to, int frames);

/** Under a gain that moves by a step before each frame. */
void addStereo (float const* const* from, float* const* to, int frames, float gain, float step);

/** Under a gain for each frame, times a factor. */
void addStereo (float const* const* from, float* const* to, int frames, float const* gains, float factor);
} // namespace Vto
