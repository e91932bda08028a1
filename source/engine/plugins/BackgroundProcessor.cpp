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

BackgroundProcessor::BackgroundProcessor()
{
    sem_init (&wakeUp, 0, 0);
    worker = std::thread (Ostrak::runWithoutDenormals, [this] { serve(); });
    raisePriority (worker);
}

BackgroundProcessor::~BackgroundProcessor()
{
    stop();
    sem_destroy (&wakeUp);
}

void BackgroundProcessor::requestProcessing()
{
    ++requested;
    sem_post (&wakeUp);
}

void BackgroundProcessor::waitUntilDone()
{
    auto const isDone = [this, last = requested.load()] { return served >= last || ! running; };

    if (isDone())
        return;

    std::unique_lock guard (lock);
    done.wait (guard, isDone);
}

void BackgroundProcessor::stop()
{
    {
        std::lock_guard const guard (lock);
        running = false;
        done.notify_all();
    }

    sem_post (&wakeUp);

    if (worker.joinable())
        worker.join();
}

void BackgroundProcessor::serve()
{
    while (running)
    {
        sem_wait (&wakeUp);

        if (auto const last = requested.load(); running && last != served)
        {
            process();

            std::lock_guard const guard (lock);
            served = last;
            done.notify_all();
        }
    }
}

} // namespace Vto
