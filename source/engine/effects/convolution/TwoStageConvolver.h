// Convolution with a long response: short blocks for its head, so that nothing is late, and longer ones for its tail.
// The far tail has the long blocks, and may be a worker's; the near tail has a size between the two.
#pragma once

#include "engine/effects/convolution/DirectConvolver.h"
#include "engine/effects/convolution/TailConvolver.h"

#include <optional>

namespace Vto
{

/** How the work is cut up. It changes the cost, never the sound. */
struct ConvolutionLayout
{
    int64_t shortBlock = 128, longBlock = 8192; // any values: they are sorted, limited and raised to powers of two
    bool twoStages = true;                      // else the head is the whole response, if that is affordable
    bool direct = false;                        // the beginning of the head without transforms
};

/** One channel of an impulse, ready for any number of convolvers. */
struct TwoStageResponse
{
    TwoStageResponse (std::vector<float> samples, ConvolutionLayout const& layout);

    bool hasFarTail() const { return farTail->numPartitions > 0; }

    std::vector<float> directTaps;
    std::optional<PartitionedResponse> head, nearTail, farTail; // always there, if without partitions
};

class TwoStageConvolver
{
public:
    TwoStageConvolver (TwoStageResponse& response, BackgroundProcessor* worker)
        : direct (response.directTaps), head (*response.head), nearTail (*response.nearTail),
          farTail (*response.farTail, worker)
    {
    }

    /** Adds to the output, which is not the input. */
    void process (float const* input, float* output, size_t length, float gain)
    {
        direct.process (input, output, length, gain);
        head.process (input, output, length, gain);
        nearTail.process (input, output, length, gain);
        farTail.process (input, output, length, gain);
    }

    void clear()
    {
        direct.clear();
        head.clear();
        nearTail.clear();
        farTail.clear();
    }

    /** The worker's part. */
    void runTailJob() { farTail.runJob(); }

private:
    DirectConvolver direct;
    FFTConvolver head;
    TailConvolver nearTail, farTail;
};

} // namespace Vto
