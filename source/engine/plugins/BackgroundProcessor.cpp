#include "engine/plugins/BackgroundProcessor.h"

#include "engine/framework/Shell.h"

#include <pthread.h>

namespace Vto
{
namespace
{
/** The rendering thread waits for the worker, so it must be about as urgent. The system may refuse; no matter. */
void raisePriority (std::thread& thread)
{
    int const lowest = sched_get_priority_min (SCHED_RR), highest = sched_get_priority_max (SCHED_RR);

    sched_param scheduling {};
    scheduling.sched_priority = lowest + (highest - lowest) * 9 / 10;
    pthread_setschedparam (thread.native_handle(), SCHED_RR, &scheduling);
}
} // namespace

BackgroundProcessor::BackgroundProcessor() : worker (Ostrak::runWithoutDenormals, [this] { serve(); })
{
    raisePriority (worker);
}

BackgroundProcessor::~BackgroundProcessor() { stop(); }

void BackgroundProcessor::requestProcessing()
{
    std::lock_guard const guard (lock);
    pending = running.load();
    wakeUp.notify_all();
}

void BackgroundProcessor::waitUntilDone()
{
    if (! pending)
        return;

    std::unique_lock guard (lock);
    wakeUp.wait (guard, [this] { return ! pending; });
}

void BackgroundProcessor::stop()
{
    {
        std::lock_guard const guard (lock);
        running = false;
        pending = false;
        wakeUp.notify_all();
    }

    if (worker.joinable())
        worker.join();
}

void BackgroundProcessor::serve()
{
    std::unique_lock guard (lock);

    for (;;)
    {
        wakeUp.wait (guard, [this] { return pending || ! running; });

        if (! running)
            return;

        process();
        pending = false;
        wakeUp.notify_all();
    }
}

} // namespace Vto
