#include "support/RealtimeProbe.h"

#include <cstddef>
#include <dlfcn.h>
#include <pthread.h>

namespace
{
struct Counts
{
    bool counting;
    long allocations, locks, waits;
};

thread_local Counts counts;
} // namespace

RealtimeProbe::RealtimeProbe() { counts = { true, 0, 0, 0 }; }
RealtimeProbe::~RealtimeProbe() { counts.counting = false; }

long RealtimeProbe::GetAllocations() const { return counts.allocations; }
long RealtimeProbe::GetLocks() const { return counts.locks; }
long RealtimeProbe::GetWaits() const { return counts.waits; }

#if ! defined(__SANITIZE_ADDRESS__) && ! defined(__SANITIZE_THREAD__)

// A program's own definition of a library function is found first, also by shared libraries and loaded plug-ins.
// clang-format off
#define COUNT_CALLS(counter, Result, name, parameters, arguments)                                  \
    extern "C" [[gnu::visibility ("default")]] Result name parameters                              \
    {                                                                                              \
        static const auto original = reinterpret_cast<Result (*) parameters> (dlsym (RTLD_NEXT, #name)); \
        counts.counter += counts.counting;                                                         \
        return original arguments;                                                                 \
    }

// dlsym allocates, so these go to the allocator by its second set of names.
#define COUNT_ALLOCATOR_CALLS(Result, name, original, parameters, arguments, when)                 \
    extern "C" Result original parameters;                                                         \
    extern "C" [[gnu::visibility ("default")]] Result name parameters                              \
    {                                                                                              \
        counts.allocations += counts.counting && (when);                                           \
        return original arguments;                                                                 \
    }

COUNT_ALLOCATOR_CALLS (void*, malloc, __libc_malloc, (size_t size), (size), true)
COUNT_ALLOCATOR_CALLS (void*, calloc, __libc_calloc, (size_t count, size_t size), (count, size), true)
COUNT_ALLOCATOR_CALLS (void*, realloc, __libc_realloc, (void* block, size_t size), (block, size), true)
COUNT_ALLOCATOR_CALLS (void*, aligned_alloc, __libc_memalign, (size_t alignment, size_t size), (alignment, size), true)
COUNT_ALLOCATOR_CALLS (void, free, __libc_free, (void* block), (block), block != nullptr)

COUNT_CALLS (locks, int, pthread_mutex_lock, (pthread_mutex_t* mutex), (mutex))
COUNT_CALLS (waits, int, pthread_cond_wait, (pthread_cond_t* condition, pthread_mutex_t* mutex), (condition, mutex))
COUNT_CALLS (waits, int, pthread_cond_clockwait,
             (pthread_cond_t* condition, pthread_mutex_t* mutex, clockid_t clock, const timespec* end),
             (condition, mutex, clock, end))
COUNT_CALLS (waits, int, nanosleep, (const timespec* duration, timespec* rest), (duration, rest))
COUNT_CALLS (waits, int, sched_yield, (), ())
// clang-format on

#endif
