// What the whole plug-in costs a host.

#include "product/Linked.h"
#include "support/CoreShare.h"

#include <fstream>
#include <unistd.h>

namespace
{
// Measures the plug-in through its processor: the tape in motion, an instance with little to do,
// the time and memory of further instances, and the loading of presets. Each benchmark holds the
// bundle's content, creates processors and lets a Player drive them as a host would. Counters
// named "of limit" are the result divided by its limit, so a value above 1 exceeds it; this is
// reported and doesn't fail the run.
constexpr double rate = 48000;

double GetResidentMegabytes()
{
    // The first two fields of statm count pages, and the second is the resident part: 25600 pages
    // of 4096 bytes give 104.9 MB. If the file can't be read, the result is 0.
    double totalPages = 0, residentPages = 0;
    std::ifstream ("/proc/self/statm") >> totalPages >> residentPages;
    return residentPages * getpagesize() / 1e6;
}

// An iteration is a second, in which the tape never stands: it brakes for one half and runs up for the other.
void MovingTape (benchmark::State& state, double limitPercent)
{
    const BundleContent content (TAPE_BUNDLE);
    const auto processor = CreateProcessor();
    Player player (*processor, rate, int (state.range (0)));
    player["Stop Time"].setValue (1);
    player["Start Time"].setValue (1);
    auto& active = player["Active"];

    const auto tone = MakeSine (2, rate, 1);
    auto sound = tone;
    {
        // The inner scope ends the share before its "core%" is read below. With a limit of 0.1, a
        // share of 0.05 % gives 0.5.
        const CoreShare share (state, 1);
        for (auto _ : state)
        {
            // Playing changes the buffer, so each second starts from a fresh copy of the tone.
            sound = tone;
            active.setValue (1);
            player.Play (sound, 0, int (rate / 2));
            active.setValue (0);
            player.Play (sound, int (rate / 2), int (rate));
        }
    }
    state.counters["of limit"] = state.counters["core%"] / limitPercent;
}

BENCHMARK_CAPTURE (MovingTape, long_blocks, 0.1)->Arg (512)->Unit (benchmark::kMillisecond);
BENCHMARK_CAPTURE (MovingTape, short_blocks, 1.0)->Arg (32)->Unit (benchmark::kMillisecond);

// What an instance takes before any sound is made: an iteration is a second of a track that plays.
void IdleInstance (benchmark::State& state, const std::string& effects, bool isBypassed)
{
    const BundleContent content (TAPE_BUNDLE);
    const auto processor = CreateProcessor();
    Player player (*processor, rate, int (state.range (0)));
    processor->setPlayHead (&player.transport);
    player.transport.playing = true;
    player.isBypassed = isBypassed;

    // Without effects the processor keeps the state in which it was created.
    if (! effects.empty())
    {
        const auto patch =
            R"({"path":"@VtoInstrument","uid":"Instrument","parameters":[0.5],"fxs":{"a":[)" + effects + "]}}";
        // The length is given because the header contains zero bytes; without it the string would
        // end at the first of them. The patch follows from the ninth byte on.
        const auto block = std::string ("ULMS\0\0\0\0", 8) + patch;
        processor->setStateInformation (block.data(), int (block.size()));
    }

    auto sound = MakeSine (2, rate, 1);
    // One second is played before the share begins, so that the work of the first blocks isn't
    // counted.
    player.Play (sound, 0, sound.getNumSamples());

    const CoreShare share (state, 1);
    for (auto _ : state)
        player.Play (sound, 0, sound.getNumSamples());
}

BENCHMARK_CAPTURE (IdleInstance, gain, R"({"path":"@Gain","uid":"Gain"})", false)->Arg (128)->Arg (32);
BENCHMARK_CAPTURE (IdleInstance, tape, "", false)->Arg (128)->Arg (32);
BENCHMARK_CAPTURE (IdleInstance, bypassed_tape, "", true)->Arg (128);

void FurtherInstance (benchmark::State& state)
{
    constexpr double limitMs = 15, limitMegabytes = 7;

    const BundleContent content (TAPE_BUNDLE);
    std::vector<std::unique_ptr<Processor>> instances;
    // One instance exists before the memory is first read, so that what the instances share isn't
    // charged to the further ones.
    instances.push_back (CreateProcessor());
    // Also made before that reading, as its 2 * 432000 floats take 3.5 MB.
    auto sound = MakeSine (2, rate, 9); // fills the tape

    const auto megabytesBefore = GetResidentMegabytes();
    double milliseconds = 0;
    for (auto _ : state)
    {
        const auto start = juce::Time::getMillisecondCounterHiRes();
        // The instances stay in the vector, so their memory adds up over the iterations. The clock
        // covers creating the processor and its player; the playing that follows counts towards
        // the memory only.
        Player player (*instances.emplace_back (CreateProcessor()), rate, 512);
        milliseconds += juce::Time::getMillisecondCounterHiRes() - start;
        player.Play (sound, 0, sound.getNumSamples());
    }

    const auto count = double (state.iterations());
    state.counters["ms"] = milliseconds / count;
    state.counters["ms of limit"] = state.counters["ms"] / limitMs;
    state.counters["MB"] = (GetResidentMegabytes() - megabytesBefore) / count;
    state.counters["MB of limit"] = state.counters["MB"] / limitMegabytes;
}

BENCHMARK (FurtherInstance)->Iterations (20)->Unit (benchmark::kMillisecond);

// The sound is held for no longer than this takes.
void LoadingAPreset (benchmark::State& state)
{
    const BundleContent content (TAPE_BUNDLE);
    const auto processor = CreateProcessor();
    const Player player (*processor, rate, 512);

    int preset = 0;
    // Relative to one block of 512 frames: 100 % means that loading takes as long as the block
    // lasts, 10.7 ms.
    const CoreShare shareOfOneBlock (state, 512 / rate);
    // Starts with preset 1 and comes round to 0 after the last, so with two or more presets each
    // iteration selects a different one from before.
    for (auto _ : state)
        processor->SelectPreset (++preset % processor->GetNumPresets());
}

BENCHMARK (LoadingAPreset)->Unit (benchmark::kMillisecond);
} // namespace
