// Convolution in long blocks, two of them late: one passes while the input is gathered, and the other is the time that
// a worker has for it. So it suits the part of a response that begins two blocks in.
#pragma once

#include "engine/effects/convolution/FFTConvolver.h"
#include "engine/plugins/BackgroundProcessor.h"

namespace Vto
{

class TailConvolver
{
public:
    /** The worker calls runJob, and ends before this convolver does. Without one the jobs are done in process. */
    explicit TailConvolver (PartitionedResponse& response, BackgroundProcessor* worker = nullptr);

    /** Adds to the output. Waits only for a worker that is a whole block late. */
    void process (float const* input, float* output, size_t length, float gain);

    /** Never waits: a job that is under way runs to its end, and is not listened to. */
    void clear();

    /** Does nothing unless one is due. */
    void runJob();

private:
    void handOver();

    BackgroundProcessor* const worker;
    ZeroedArray<float> gathered, ready; // the block that comes in, and the one that goes out
    size_t fill = 0;
    bool hasReady = false, jobCounts = false;

    // These are the job's while it is due.
    std::atomic<bool> jobDue { false };
    FFTConvolver convolver;
    ZeroedArray<float> jobInput, jobOutput;
};

} // namespace Vto
