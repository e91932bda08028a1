// A long array of zeros that takes no memory until it is written: most of a plug-in's voices never play.
#pragma once

#include <sys/mman.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <new>
#include <type_traits>
#include <utility>

namespace Vto
{

/** For numbers, and for plain records whose zero has no bit set.

    The pages come straight from the system. The heap would hand out those of the patch before, and wipe them all. */
template <class T>
class ZeroedArray
{
    static_assert (std::is_trivially_copyable_v<T> && alignof (T) <= alignof (std::max_align_t));

public:
    ZeroedArray() = default;
    ZeroedArray (ZeroedArray&& other) noexcept { swap (other); }

    ZeroedArray& operator= (ZeroedArray&& other) noexcept
    {
        swap (other);
        return *this;
    }

    ~ZeroedArray()
    {
        if (mapped)
            munmap (items, count * sizeof (T));
        else
            std::free (items);
    }

    /** Never on the rendering thread. All zeros afterwards, also at the same size. */
    void resize (size_t newCount)
    {
        ZeroedArray fresh;
        fresh.allocate (newCount);
        swap (fresh);
    }

    /** Zeroes the first items. Say how far the array was written, so that the rest stays untouched. */
    void clear (size_t numWritten)
    {
        if (items != nullptr)
            std::memset (static_cast<void*> (items), 0, std::min (numWritten, count) * sizeof (T));
    }

    /** For an array that is still all zeros: takes the pages of its first items now, so that the rendering thread does
       not fault on each. Of an absurdly long one only the beginning. */
    void makeResident (size_t numItems = ~size_t (0))
    {
        constexpr size_t mostBytes = 32 << 20;
        clear (std::min (numItems, mostBytes / sizeof (T)));
    }

    size_t size() const { return count; }
    T* data() { return items; }
    T const* data() const { return items; }
    T& operator[] (size_t index) { return items[index]; }
    T const& operator[] (size_t index) const { return items[index]; }

private:
#ifdef __SANITIZE_ADDRESS__
    static constexpr size_t leastMappedBytes = ~size_t (0); // the sanitizer guards only the heap
#else
    static constexpr size_t leastMappedBytes = 8192;
#endif

    // Neighbouring mappings merge, so thousands of them count as a few against the process's limit.
    void allocate (size_t newCount)
    {
        size_t bytes = 0;

        if (__builtin_mul_overflow (newCount, sizeof (T), &bytes))
            throw std::bad_alloc();

        void* pages = MAP_FAILED;

        if (bytes >= leastMappedBytes)
            pages = mmap (nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);

        mapped = pages != MAP_FAILED;

        if (mapped)
            madvise (pages, bytes, MADV_NOHUGEPAGE); // or one sample would bring in two megabytes

        items = static_cast<T*> (mapped ? pages : std::calloc (std::max<size_t> (bytes, 1), 1));

        if (items == nullptr)
            throw std::bad_alloc();

        count = newCount;
    }

    void swap (ZeroedArray& other) noexcept
    {
        std::swap (items, other.items);
        std::swap (count, other.count);
        std::swap (mapped, other.mapped);
    }

    T* items = nullptr;
    size_t count = 0;
    bool mapped = false;
};

} // namespace Vto
