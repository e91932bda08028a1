// The oscillators that are silent without a wave or a file: 64 notes in an instrument at 48 kHz, blocks of 128.
#include "support/CoreShare.h"
#include "tools/support/SampleBytes.h"
#include "tools/support/TypeRig.h"

namespace
{
// Renders one second of 64 held notes per iteration and reports the thread time that it takes. The
// type's settings go in as JSON and loading is finished before the first note is pressed. Each
// iteration then kills the old voices, waits, presses the notes anew and renders block by block.
// The clock is read directly around each render call, so neither the pauses nor the key presses
// enter "core%".
constexpr int numNotes = 64, blocksPerSecond = benchmarkRate / TypeRig::tick;

TypeRig::Files const& content()
{
    using signals::noise;
    constexpr int length = 20 * benchmarkRate; // the highest note plays a second of it

    // Generated at the first call and then shared by all the cases, since the long file alone
    // holds 960000 frames in each of two channels. Each ".vtos" text has its audio in the ".vtor"
    // of the same name, and the settings below refer to the ".vtos".
    static TypeRig::Files const files { { "wavetables/a.vtos", "{}" },
                                        { "wavetables/a.vtor", wavOf ({ noise (128 * 2048) }) },
                                        { "long.vtos", "{}" },
                                        { "long.vtor", wavOf ({ noise (length, 1, 1), noise (length, 1, 2) }) },
                                        { "loop.vtos", R"({"l":[{"s":1000,"n":20000,"x":5000}]})" },
                                        { "loop.vtor", wavOf ({ noise (24000, 1, 1), noise (24000, 1, 2) }) } };
    return files;
}

void Oscillator (benchmark::State& state, char const* id, char const* members)
{
    TypeRig rig (id, TypeRig::Setup { {}, true, numNotes, content() });
    rig.setSampleRate (benchmarkRate);
    rig.plugin().setProgramState (TypeRig::json (members), false);
    rig.plugin().finishLoading (0);
    double seconds = 0;

    for (auto _ : state)
    {
        rig.instrument.killAllVoices();
        std::this_thread::sleep_for (std::chrono::milliseconds (50)); // streams come free

        for (int note = 0; note < numNotes; ++note)
            rig.press (30 + note);

        for (int block = 0; block < blocksPerSecond; ++block)
        {
            double const start = GetThreadSeconds();
            rig.render (TypeRig::tick);
            seconds += GetThreadSeconds() - start;
            // With 375 blocks in a second, these pauses add at least 188 ms to an iteration.
            std::this_thread::sleep_for (std::chrono::microseconds (500)); // or streams could not keep up
        }
    }

    // An iteration is one second of sound, so seconds per iteration are the share itself: 0.05 s
    // is 5 %.
    state.counters["core%"] = 100 * seconds / (double) state.iterations();
}

// The count is fixed because the library would otherwise repeat until it had seen enough CPU time,
// of which the sleeping uses next to none.
#define OSCILLATOR(name, id, members) BENCHMARK_CAPTURE (Oscillator, name, id, members)->Iterations (5)

OSCILLATOR (additive, "@SCycle", R"({"levels":[0,1,1]})");
OSCILLATOR (additive_best, "@SCycle", R"({"levels":[0,1,1],"pluginSettings":{"hu":true,"interpolationMode":3}})");
OSCILLATOR (waveguide, "@WGO", R"({"levels":[0,1,1]})");
OSCILLATOR (wavetable, "@WTOSC", R"({"sample":"wavetables/a.vtos"})");
OSCILLATOR (wavetable_best, "@WTOSC",
            R"({"sample":"wavetables/a.vtos","pluginSettings":{"interpolation":1,"oversampleAmount":2}})");
OSCILLATOR (memory_once, "@MSAMP", R"({"sample":"long.vtos"})");
OSCILLATOR (memory_looped, "@MSAMP", R"({"sample":"loop.vtos","pluginSettings":{"applyLoopPointsFromSample":true}})");
OSCILLATOR (sampler_looped, "@Sampler", R"({"sample":"loop.vtos"})");
OSCILLATOR (sampler_streamed, "@Sampler", R"({"sample":"long.vtos"})");
} // namespace
