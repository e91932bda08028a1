// What a block of 64 frames at 44.1 kHz costs: in each effect, on noise and on the silence after it, and in the
// filters. An effect may take 0.5 % of a core, a reverb or the auto-wah 1 %; a stereo filter 1 microsecond at order 1,
// 3 at order 4.
#include "insertfx/EffectHost.h"
#include "support/CoreShare.h"

namespace
{
constexpr double blockSeconds = framesPerBlock / 44100.0;
constexpr int blocksPerSecond = int (1.0 / blockSeconds);

/** Feeds the input round and round, for long enough that branches cannot be learnt. */
template <typename Process>
void measure (benchmark::State& state, const Audio& input, Process process)
{
    float block[2 * framesPerBlock];
    size_t position = 0;
    const CoreShare share (state, blockSeconds);

    for (auto _ : state)
    {
        std::copy_n (&input.samples[position], std::size (block), block);
        position = (position + std::size (block)) % input.samples.size();
        process (block);
        benchmark::DoNotOptimize (block);
    }
}

/** With every control turned up, so that no compressor idles and no head or band is off. */
void turnUp (const FXBASE& fx, EffectHost& host)
{
    for (int i = 0; i < fx.numParams; ++i)
        fx.setParam (host.state(), i, (fx.params[i].minValue + 2 * fx.params[i].maxValue + 2) / 3);

    fx.sync (host.state());
}

void effect (benchmark::State& state, const FXBASE* fx, bool silent)
{
    EffectHost host (*fx);
    const Audio noise = Audio::noise (blocksPerSecond, 0.8f), silence (blocksPerSecond);
    turnUp (*fx, host);
    host.process (noise);

    // Long enough for tails to come down to where denormals would begin.
    for (int second = 0; silent && second < 30; ++second)
        host.process (silence);

    measure (state, silent ? silence : noise, [&] (float* block) { host.processBlock (block); });
}

void stereoFilter (benchmark::State& state)
{
    Y47SetSampleRate (44100.0f);
    Y47Filter filter;
    Y47FilterInitialize (&filter, int (state.range (0)), int (state.range (1)), 1, 0.75f, 0.3f, 1.0f);
    measure (state, Audio::noise (100, 0.5f), [&] (float* block) { Y47FilterAudioBatch (&filter, block); });
}

BENCHMARK (stereoFilter)
    ->ArgNames ({ "type", "order" })
    ->ArgsProduct ({ benchmark::CreateDenseRange (Y47_LOWPASS, Y47_BAND_BOOST, 1), { 1, 4 } })
    ->ArgsProduct ({ benchmark::CreateDenseRange (Y47_LADDER_4_POLE, Y47_BANDPASS_BANK_4, 1),
                     { 0 } }) // these have no order
    ->Iterations (100000)
    ->Unit (benchmark::kMicrosecond);

[[maybe_unused]] const bool effectsAreRegistered = []
{
    for (const FXBASE* fx : allEffects)
        for (const bool silent : { false, true })
            benchmark::RegisterBenchmark ((std::string (fx->name) + (silent ? "/silence" : "/sound")).c_str(), effect,
                                          fx, silent)
                ->Iterations (20000)
                ->Unit (benchmark::kMicrosecond);

    return true;
}();
} // namespace
