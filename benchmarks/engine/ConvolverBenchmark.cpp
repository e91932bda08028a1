// The convolver with a stereo impulse of 5 s, in an instrument at 48 kHz with blocks of 128. "core%" includes the
// worker and the instrument; "slowest%" is the rendering thread's slowest block against its duration, in the quietest
// second.
#include "support/CoreShare.h"
#include "tools/support/SampleBytes.h"
#include "tools/support/TypeRig.h"

#include <ctime>

namespace
{
constexpr int blocksPerSecond = benchmarkRate / TypeRig::tick, length = 5 * benchmarkRate;

void Convolver (benchmark::State& state, char const* settings)
{
    using signals::noise;
    TypeRig::Files const content {
        { "impulses/a.vtos", "{}" }, { "impulses/a.vtor", wavOf ({ noise (length, 0.1f, 1), noise (length, 0.1f, 2) }) }
    };
    TypeRig rig ("@Convolver", TypeRig::Setup { settings, false, 1, content });
    rig.setSampleRate (benchmarkRate);
    auto const input = noise (TypeRig::tick, 0.25f);

    auto const playOneSecond = [&]
    {
        double slowestBlock = 0;

        for (int block = 0; block < blocksPerSecond; ++block)
        {
            double const start = GetThreadSeconds();
            rig.render (input);
            slowestBlock = std::max (slowestBlock, GetThreadSeconds() - start);
        }
        return slowestBlock;
    };

    for (int second = 0; second < 6; ++second) // until every partition has input
        playOneSecond();

    auto const start = std::clock();
    double slowest = INFINITY;

    for (auto _ : state)
        slowest = std::min (slowest, playOneSecond());

    state.counters["core%"] = 100 * (double) (std::clock() - start) / CLOCKS_PER_SEC / (double) state.iterations();
    state.counters["slowest%"] = 100 * slowest * blocksPerSecond;
}

BENCHMARK_CAPTURE (Convolver, with_worker, "{}")->Iterations (10);
BENCHMARK_CAPTURE (Convolver, alone, R"({"useBackgroundThread":false})")->Iterations (10);
} // namespace
