// One thread for the process reads samples that are too long for memory into rings, which the sampler's voices empty.
#pragma once

#include "engine/dsp/ZeroedArray.h"
#include "engine/oscillators/sample/MultiSample.h"

#include <semaphore.h>

#include <thread>

namespace Vto
{
struct SampleStream
{
    enum State : int32_t
    {
        free,
        reading,
        ended, // by its voice; the thread has yet to close it
        starting
    };

    explicit SampleStream (int64_t ringLength);
    ~SampleStream();

    /** Left and right of a frame of the sample, from `consumed` to below `written`. */
    float* frameAt (int64_t frame) { return &ring[(size_t) (2 * (frame & (ringLength - 1)))]; }

    int64_t const ringLength; // frames, a power of two
    ZeroedArray<float> ring;
    std::atomic<int64_t> written { 0 }, consumed { 0 }; // frames of the sample
    std::atomic<State> state { free };

    MultiSample* map = nullptr;
    Zone const* zone = nullptr;
    std::unique_ptr<juce::AudioFormatReader> reader; // the thread's alone, as is the next
    bool opened = false;
    SampleStream* next = nullptr;
};

class SampleStreamerThread
{
public:
    static SampleStreamerThread* get(); // null while there is none; any thread
    static SampleStreamerThread& require();

    SampleStreamerThread();
    ~SampleStreamerThread();

    /** The stereo frames in a ring of 2^bits bytes. */
    static int64_t ringLengthFor (int bits) { return (int64_t (1) << std::clamp (bits, 14, 24)) / 8; }

    /** Each sampler reserves what its voices may need at once, and releases it at its end. */
    void reserve (size_t count, int bits);
    void release (size_t count);

    // For the audio thread: none of these locks, waits or allocates.

    /** Reads on from the end of the zone's head, and counts as a use of the map. Null when no stream is free. */
    SampleStream* start (MultiSample& map, Zone const& zone);
    void end (SampleStream* stream);
    void wake();

    /** Not for real time: only a host that renders offline can be kept waiting. False when the thread is stuck. */
    template <class F>
    bool waitUntil (F isReady)
    {
        using namespace std::chrono;

        for (auto const end = steady_clock::now() + longestWait; ! isReady();)
        {
            if (steady_clock::now() > end)
                return false;

            wake();
            std::this_thread::sleep_for (microseconds (50));
        }
        return true;
    }

private:
    static constexpr std::chrono::seconds longestWait { 5 };

    void run();
    bool serveAll();

    std::mutex reserving; // for the next two
    size_t numReserved = 0, numStreams = 0;
    std::atomic<SampleStream*> streams { nullptr }; // a list that only grows, at its front
    std::atomic<bool> workPending { false }, stopping { false };
    sem_t alarm; // unlike a condition variable, it is signalled without a mutex
    std::thread thread;
};
} // namespace Vto
