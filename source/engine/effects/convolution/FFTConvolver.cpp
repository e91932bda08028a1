/*
 * Convolves by multiplying spectra of equal blocks. PartitionedResponse transforms the response
 * once, and each FFTConvolver keeps the spectra of its recent input in a ring. When a block
 * begins, the products with older blocks are summed once; each call then transforms the block as
 * far as it is filled, adds the first partition's product and outputs just the new samples.
 */
#include "engine/effects/convolution/FFTConvolver.h"

namespace Vto
{

// Partitions round up: 10 samples in blocks of 4 make 3, the last padded with zeros. A block of
// 128 has 129 bins, which take 128 / 4 + 1 = 33 groups of four.
PartitionedResponse::PartitionedResponse (size_t blockSize, float const* samples, size_t length)
    : blockSize (blockSize), numPartitions ((length + blockSize - 1) / blockSize), spectrumSize (blockSize / 4 + 1),
      partitions (numPartitions * spectrumSize), total (spectrumSize), fft (2 * (int) blockSize),
      bins (4 * spectrumSize), time (2 * blockSize)
{
    for (size_t i = 0; i < numPartitions; ++i)
    {
        // The second half must be zero for each partition, and a short last one must not keep
        // samples of the one before.
        std::fill (time.begin(), time.end(), 0.0f);
        std::copy_n (samples + i * blockSize, std::min (blockSize, length - i * blockSize), time.begin());
        transform (time.data(), &partitions[i * spectrumSize]);
    }
}

void PartitionedResponse::transform (float const* twoBlocks, Bins* spectrum)
{
    fft.forward (twoBlocks, bins.data());

    for (size_t i = 0; i < spectrumSize; ++i)
    {
        auto const* b = &bins[4 * i];
        spectrum[i] = { Quad { b[0].real(), b[1].real(), b[2].real(), b[3].real() },
                        Quad { b[0].imag(), b[1].imag(), b[2].imag(), b[3].imag() } };
    }
}

void PartitionedResponse::addProduct (size_t partition, Bins const* spectrum, Bins* sum) const
{
    Bins const* factors = &partitions[partition * spectrumSize];

    for (size_t i = 0, count = spectrumSize; i < count; ++i)
    {
        Bins const a = spectrum[i], b = factors[i];
        sum[i].re += a.re * b.re - a.im * b.im;
        sum[i].im += a.re * b.im + a.im * b.re;
    }
}

float const* PartitionedResponse::finish (Bins const* spectrum, Bins const* sumOfLaterPartitions)
{
    // Works on a copy, since the sum of the later partitions is needed again if the block is
    // filled by several calls.
    std::copy_n (sumOfLaterPartitions, spectrumSize, total.begin());
    addProduct (0, spectrum, total.data());

    for (size_t i = 0; i < spectrumSize; ++i)
    {
        auto const [re, im] = total[i];

#pragma GCC unroll 4
        for (size_t lane = 0; lane < 4; ++lane)
            bins[4 * i + lane] = { re[lane], im[lane] };
    }

    fft.inverse (bins.data(), time.data());
    // The first half is spoilt by the wrap-around of the circular convolution; only the second
    // half is valid output.
    return &time[blockSize];
}

FFTConvolver::FFTConvolver (PartitionedResponse& response) : response (response)
{
    if (response.numPartitions == 0)
        return;

    window.resize (2 * response.blockSize);
    history.resize (response.numPartitions * response.spectrumSize);
    earlierPart.resize (response.spectrumSize);
}

// The old samples and spectra may stay in memory, because beginBlock reads no more blocks than
// have been counted since.
void FFTConvolver::clear() { fill = numBlocksHeard = 0; }

FFTConvolver::Bins* FFTConvolver::spectrumOf (size_t blocksAgo)
{
    // Both terms are below the number of partitions, so one subtraction is enough: of 4, two
    // blocks before place 3 is 5 - 4 = 1.
    size_t const place = newest + blocksAgo;
    return &history[(place < response.numPartitions ? place : place - response.numPartitions) * response.spectrumSize];
}

void FFTConvolver::beginBlock()
{
    size_t const size = response.blockSize;

    if (numBlocksHeard == 0)
        window.clear (size);
    else
        std::copy_n (&window[size], size, &window[0]);

    // Samples that have not arrived yet count as silence, which cannot alter the output before
    // them.
    std::fill_n (&window[size], size, 0.0f);
    newest = (newest == 0 ? response.numPartitions : newest) - 1;
    numBlocksHeard = std::min (numBlocksHeard + 1, response.numPartitions);
    earlierPart.clear (earlierPart.size());

    // Starts at 1 because the newest block is still being filled; finish adds its product with
    // partition 0.
    for (size_t i = 1; i < numBlocksHeard; ++i)
        response.addProduct (i, spectrumOf (i), earlierPart.data());
}

void FFTConvolver::process (float const* input, float* output, size_t length, float gain)
{
    size_t const size = response.blockSize;

    for (size_t done = 0; done < length && response.numPartitions > 0;)
    {
        if (fill == 0)
            beginBlock();

        size_t const count = std::min (length - done, size - fill);
        std::copy_n (input + done, count, &window[size + fill]);
        // Transforms the whole window again, so the newest spectrum is complete once the block is
        // full. With blocks of 4, two calls of 3 samples are worked off as 3, then 1 and 2.
        response.transform (window.data(), spectrumOf (0));
        addScaled (response.finish (spectrumOf (0), earlierPart.data()) + fill, output + done, count, gain);

        done += count;
        fill = (fill + count) % size;
    }
}

} // namespace Vto
