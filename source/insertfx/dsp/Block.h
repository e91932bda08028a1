// The units of audio that the library works on: a stereo frame and a block of 64.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

namespace InsertFx
{
constexpr int blockSize = 64;

/** Left and right side by side in one register, so that stereo costs what mono does. Arithmetic, comparisons and ?:
    work on each channel and round exactly as they do on a float. */
using Frame = float __attribute__ ((vector_size (2 * sizeof (float))));

using MonoBlock = std::array<float, blockSize>;
using StereoBlock = std::array<Frame, blockSize>;

inline Frame bothChannels (float sample) { return Frame { sample, sample }; }

inline float channelSum (Frame frame) { return frame[0] + frame[1]; }

inline float louderChannel (Frame frame) { return std::max (std::abs (frame[0]), std::abs (frame[1])); }

/** A block as the plain, interleaved floats that the C functions take. */
template <typename Block>
float* samplesOf (Block& block)
{
    return reinterpret_cast<float*> (block.data());
}

inline MonoBlock channelOf (const StereoBlock& block, int channel)
{
    MonoBlock samples;
    for (int n = 0; n < blockSize; ++n)
        samples[n] = block[n][channel];
    return samples;
}

inline StereoBlock interleave (const MonoBlock& left, const MonoBlock& right)
{
    StereoBlock block;
    for (int n = 0; n < blockSize; ++n)
        block[n] = Frame { left[n], right[n] };
    return block;
}

inline StereoBlock scaled (StereoBlock block, float gain)
{
    for (auto& frame : block)
        frame *= gain;
    return block;
}

/** Fades the block towards another one: 0 leaves it as it is, 1 replaces it. */
template <typename Block>
void mix (Block& block, const Block& wet, float amount)
{
    for (int n = 0; n < blockSize; ++n)
        block[n] = block[n] * (1.0f - amount) + wet[n] * amount;
}
} // namespace InsertFx
