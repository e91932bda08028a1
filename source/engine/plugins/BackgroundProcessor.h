// A worker thread that runs one unit of work on request, while the rendering thread goes on.
#pragma once

#include <atomic>
#include <condition_variable>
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

    void requestProcessing();
    void waitUntilDone();

protected:
    BackgroundProcessor();

    /** On the worker. */
    virtual void process() = 0;

    /** Ends the worker after the run in progress, and frees whoever waits. */
    void stop();

private:
    void serve();

    std::atomic<bool> running { true }, pending { false };
    std::mutex lock;
    std::condition_variable wakeUp;
    std::thread worker;
};

} // namespace Vto
