#include "engine/effects/convolution/TailConvolver.h"

namespace Vto
{

TailConvolver::TailConvolver (PartitionedResponse& response, BackgroundProcessor* worker)
    : worker (worker), convolver (response)
{
    if (response.numPartitions > 0)
        for (auto* block : { &gathered, &ready, &jobInput, &jobOutput })
            block->resize (response.blockSize);
}

void TailConvolver::process (float const* input, float* output, size_t length, float gain)
{
    for (size_t done = 0; done < length && gathered.size() > 0;)
    {
        size_t const count = std::min (length - done, gathered.size() - fill);
        std::copy_n (input + done, count, &gathered[fill]);

        if (hasReady)
            addScaled (&ready[fill], output + done, count, gain);

        done += count;
        fill += count;

        if (fill == gathered.size())
            handOver();
    }
}

void TailConvolver::handOver()
{
    if (jobDue)
        worker->waitUntilDone();

    if (! jobCounts)
        convolver.clear();

    std::swap (gathered, jobInput);
    std::swap (ready, jobOutput);
    hasReady = std::exchange (jobCounts, true);
    fill = 0;
    jobDue = true;

    if (worker != nullptr)
        worker->requestProcessing();
    else
        runJob();
}

void TailConvolver::runJob()
{
    if (! jobDue)
        return;

    jobOutput.clear (jobOutput.size());
    convolver.process (jobInput.data(), jobOutput.data(), jobInput.size(), 1);
    jobDue = false;
}

void TailConvolver::clear()
{
    fill = 0;
    hasReady = jobCounts = false;
}

} // namespace Vto
