// The latest samples, for a display.
#pragma once

#include <array>
#include <atomic>
#include <cstddef>

namespace Vto
{

/** The rendering thread writes and never waits, so a reader may find the oldest samples overwritten meanwhile. */
template <int length>
class SampleRing
{
    static_assert ((length & (length - 1)) == 0, "positions wrap by a mask");

public:
    static int wrap (int position) { return position & (length - 1); }

    /** Appends sampleAt (0) to sampleAt (count - 1). */
    template <class F>
    void write (int count, F sampleAt)
    {
        int const start = end;

        for (int i = 0; i < count; ++i)
            samples[(size_t) wrap (start + i)].store (sampleAt (i), std::memory_order_relaxed);

        end.store (wrap (start + count), std::memory_order_release);
    }

    float operator[] (int position) const { return samples[(size_t) wrap (position)].load (std::memory_order_relaxed); }

    /** Where the next sample goes, which is where the oldest one lies. */
    int getWritePosition() const { return end; }

private:
    std::array<std::atomic<float>, length> samples {};
    std::atomic<int> end { 0 };
};

} // namespace Vto
