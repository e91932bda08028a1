/*
 * Lays all channels out in one zeroed allocation, and rebuilds the row pointers whenever the block
 * size changes.
 */
#include "engine/framework/Pools.h"

namespace Ostrak
{
IBlockSizeBuffers::IBlockSizeBuffers (int numChannels, int numFrames)
    : channels ((size_t) numChannels), cleanLengths ((size_t) numChannels)
{
    setBlockSize (numFrames);
}

void IBlockSizeBuffers::setBlockSize (int numFrames)
{
    numFrames = std::max (numFrames, 0);
    // Empty storage must go on even for size 0, as the pointers are not set yet.
    if (numFrames == size && ! storage.empty())
        return;

    constexpr size_t alignment = 32, rowMultiple = 16;
    // 100 frames take rows of 112 floats, so each row stays aligned.
    auto const rowLength = ((size_t) numFrames + rowMultiple - 1) / rowMultiple * rowMultiple;
    storage.assign (channels.size() * rowLength + alignment / sizeof (float), 0.0f);

    void* first = storage.data();
    auto space = storage.size() * sizeof (float);
    std::align (alignment, 0, first, space);

    for (size_t i = 0; i < channels.size(); ++i)
        channels[i] = static_cast<float*> (first) + i * rowLength;

    std::fill (cleanLengths.begin(), cleanLengths.end(), (uint32_t) numFrames);
    size = numFrames;
}
} // namespace Ostrak
