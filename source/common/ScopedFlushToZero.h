// Keeps decaying tails and parameter glides out of the slow denormal range.
#pragma once

#include <cstdint>

#if defined(__SSE__)
#include <xmmintrin.h>
#endif

/** For the two effect libraries, which stand without the framework and cannot know how their host runs them. */
class ScopedFlushToZero
{
public:
    ScopedFlushToZero() { setMode (hostMode | flushBits); }
    ~ScopedFlushToZero() { setMode (hostMode); }

private:
#if defined(__SSE__)
    static constexpr uint64_t flushBits = 0x8040; // one for results, one for operands

    static uint64_t getMode() { return _mm_getcsr(); }
    static void setMode (uint64_t mode) { _mm_setcsr (unsigned (mode)); }
#elif defined(__aarch64__)
    static constexpr uint64_t flushBits = 1 << 24;

    static uint64_t getMode()
    {
        uint64_t mode;
        asm volatile("mrs %0, fpcr" : "=r"(mode));
        return mode;
    }

    static void setMode (uint64_t mode) { asm volatile("msr fpcr, %0" : : "r"(mode) : "memory"); }
#else
    // On any other processor it is left to the host.
    static constexpr uint64_t flushBits = 0;

    static uint64_t getMode() { return 0; }
    static void setMode (uint64_t) {}
#endif

    const uint64_t hostMode = getMode();
};
