// Keeps decaying tails and parameter glides out of the slow denormal range.
#pragma once

#if defined(__SSE__)
#include <xmmintrin.h>
#endif

namespace InsertFx
{
/** The library has its own, because it depends on nothing and cannot know how its host runs it. */
class ScopedFlushToZero
{
public:
#if defined(__SSE__)
    ScopedFlushToZero() { _mm_setcsr (hostMode | flushResults | flushOperands); }
    ~ScopedFlushToZero() { _mm_setcsr (hostMode); }

private:
    static constexpr unsigned flushResults = 0x8000, flushOperands = 0x0040;
    const unsigned hostMode = _mm_getcsr();
#endif
};
} // namespace InsertFx
