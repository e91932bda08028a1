// A worker thread that runs one unit of work on request, while the rendering thread goes on.
#pragma once

#include <semaphore.h>

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <thread>

namespace Vto
{

/** An owner waits until the last run is done, hands over new input, and requests the next. */
class BackgroundProcessor
{
public:
    /** The derived destructor has called stop(): process() must not run on an object that is half gone. */
    virtual ~BackgroundProcessor();

    /** Neither locks nor waits. Requests during a run bring one more run. */
    void requestProcessing();

    /** Until the requests made so far have been served. */
    void waitUntilDone();

protected:
    BackgroundProcessor();

    /** On the worker. */
    virtual void process() = 0;

    /** Ends the worker after the run in progress, and frees whoever waits. */
    void stop();

private:
    void serve();

    std::atomic<bool> running { true };
    std::atomic<uint64_t> requested { 0 }, served { 0 };
    sem_t wakeUp;
    std::mutex lock; // for those who wait
    std::condition_variable done;
    std::thread worker;
};

} // namespace Vto
