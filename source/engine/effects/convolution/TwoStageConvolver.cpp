#include "engine/effects/convolution/TwoStageConvolver.h"

#include <cmath>

namespace Vto
{
namespace
{
size_t blockFor (double wanted)
{
    constexpr size_t shortest = 16, longest = 1 << 17;
    size_t size = shortest;

    while ((double) size < wanted && size < longest)
        size *= 2;

    return size;
}
} // namespace

TwoStageResponse::TwoStageResponse (std::vector<float> samples, ConvolutionLayout const& layout)
{
    constexpr float inaudible = 1e-6f;

    // Beyond these a long response would be more than a processor can do, whatever the layout asks for.
    constexpr size_t mostDirectTaps = 8192, mostPartitions = 2048;

    while (! samples.empty() && std::abs (samples.back()) < inaudible)
        samples.pop_back();

    size_t shortBlock = blockFor ((double) layout.shortBlock), longBlock = blockFor ((double) layout.longBlock);
    size_t const end = samples.size();
    bool const twoStages = layout.twoStages || end > mostPartitions * shortBlock;

    if (twoStages && shortBlock > longBlock)
        std::swap (shortBlock, longBlock);

    longBlock = std::max (longBlock, blockFor ((double) end / mostPartitions));

    size_t const middleBlock = blockFor (std::sqrt (shortBlock * longBlock));
    size_t const nearStart = twoStages ? std::min (end, 2 * middleBlock) : end;
    size_t const farStart = twoStages ? std::min (end, 2 * longBlock) : end;
    size_t const directEnd = layout.direct ? std::min (nearStart, mostDirectTaps) : 0;

    // Leaves zeros in their place for the head.
    directTaps.resize ((directEnd + 3) / 4 * 4);
    std::swap_ranges (samples.data(), samples.data() + directEnd, directTaps.data());

    head.emplace (shortBlock, samples.data(), directEnd < nearStart ? nearStart : 0);
    nearTail.emplace (middleBlock, samples.data() + nearStart, farStart - nearStart);
    farTail.emplace (longBlock, samples.data() + farStart, end - farStart);
}

} // namespace Vto
