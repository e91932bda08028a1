// Uniformly partitioned convolution by overlap-save, without latency and for calls of any length.
#pragma once

#include "engine/dsp/Fft.h"
#include "engine/dsp/Quad.h"
#include "engine/dsp/ZeroedArray.h"

namespace Vto
{

inline void addScaled (float const* from, float* to, size_t count, float gain)
{
    for (size_t i = 0; i < count; ++i)
        to[i] += from[i] * gain;
}

/** The spectra of a response's partitions, and the room to work in. Any number of convolvers share one, as long as
    they run on one thread at a time. */
class PartitionedResponse
{
public:
    /** The block is a power of two from 4 up. */
    PartitionedResponse (size_t blockSize, float const* samples, size_t length);

    size_t const blockSize, numPartitions;

private:
    friend class FFTConvolver;

    /** Four bins, so that complex products need no shuffling. */
    struct Bins
    {
        Quad re, im;
    };

    void transform (float const* twoBlocks, Bins* spectrum);
    void addProduct (size_t partition, Bins const* spectrum, Bins* sum) const;

    /** The block of samples that the sum stands for once the first partition's product is added. */
    float const* finish (Bins const* spectrum, Bins const* sumOfLaterPartitions);

    size_t const spectrumSize;
    std::vector<Bins> partitions, total;
    RealFft fft;
    std::vector<std::complex<float>> bins;
    std::vector<float> time;
};

/** One signal's way through a response. It takes no memory until it has been played. */
class FFTConvolver
{
public:
    explicit FFTConvolver (PartitionedResponse& response);

    /** Adds to the output, which is not the input. Whole blocks are cheapest: each call costs two transforms. */
    void process (float const* input, float* output, size_t length, float gain);

    /** Takes the same short time for a response of any length. */
    void clear();

private:
    using Bins = PartitionedResponse::Bins;

    Bins* spectrumOf (size_t blocksAgo);
    void beginBlock();

    PartitionedResponse& response;
    ZeroedArray<float> window;     // the block before, and the one being filled
    ZeroedArray<Bins> history;     // a ring with a spectrum for each partition
    ZeroedArray<Bins> earlierPart; // what the blocks before add to this one
    size_t fill = 0, newest = 0, numBlocksHeard = 0;
};

} // namespace Vto
