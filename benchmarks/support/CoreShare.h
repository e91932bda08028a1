#pragma once

#include <benchmark/benchmark.h>

#include <ctime>

constexpr int benchmarkRate = 48000; // so that figures compare, whatever rate tests prefer

/** Processor time that this thread has used, in seconds. Other work on the machine doesn't count. */
inline double GetThreadSeconds()
{
    timespec time {};
    clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
    return double (time.tv_sec) + 1e-9 * double (time.tv_nsec);
}

/** Declared right before a benchmark's loop, it adds the column "core%": the processor time of an iteration as a
    share of the time that the iteration stands for, such as the duration of the block it renders. */
class CoreShare
{
public:
    CoreShare (benchmark::State& state, double secondsPerIteration)
        : state (state), secondsPerIteration (secondsPerIteration)
    {
    }

    ~CoreShare()
    {
        state.counters["core%"] =
            100.0 * (GetThreadSeconds() - start) / (secondsPerIteration * double (state.iterations()));
    }

private:
    benchmark::State& state;
    const double secondsPerIteration;
    const double start = GetThreadSeconds();
};
