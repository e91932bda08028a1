// Each module at its defaults over noise, at 48 kHz in blocks of 128: the mean share of a core and that of the
// slowest block.

#include "support/CoreShare.h"
#include "tools/support/ModuleBench.h"

using namespace Belvik::Qz4M;
using namespace bench;

namespace
{
// At 48 kHz and 128 samples a block, a second holds 375 blocks, and one block stands for about
// 2.67 ms.
constexpr int blocksPerSecond = second / blockSize;
constexpr double blockSeconds = blockSize / double (rate);

/** Of three runs each block's fastest counts: an interruption does not hit the same block three times. */
double findSlowestBlock (const char* name, const Rig::Settings& settings, const Sound& input)
{
    // Room for 27 seconds of blocks, 10125 at the rate above. The 1.0 is only a ceiling in seconds
    // that the first run's times replace.
    std::vector<double> times (27 * blocksPerSecond, 1.0);

    for (int run = 0; run < 3; ++run)
    {
        // A new rig for each run lets block n meet the same history each time, without which the
        // minimum over the runs would compare different work.
        Rig rig (name, settings);
        Sound sound = input;

        for (size_t block = 0; block < times.size(); ++block)
        {
            // The offset below wraps to 0 here, so the noise starts afresh. The copy is made
            // before the clock is read and doesn't count.
            if (block % blocksPerSecond == 0)
                sound = input;

            const double start = GetThreadSeconds();
            rig.process (sound, int (block % blocksPerSecond) * blockSize, blockSize);
            times[block] = std::min (times[block], GetThreadSeconds() - start);
        }
    }

    return *std::max_element (times.begin(), times.end());
}

// The search for the slowest block comes before CoreShare is declared, so its processor time stays
// out of "core%". An iteration renders one second of noise, hence the 1.0: 20 ms of processor time
// for it would show as 2 %.
void measure (benchmark::State& state, const char* name, const Rig::Settings& settings)
{
    const Sound input { noise (second, 0.25f, 1), noise (second, 0.25f, 2) };
    Rig rig (name, settings);
    state.counters["slowest%"] = 100.0 * findSlowestBlock (name, settings, input) / blockSeconds;
    const CoreShare share (state, 1.0);

    for (auto _ : state)
        benchmark::DoNotOptimize (rig.run (input));
}

void add (const std::string& title, const char* name, const Rig::Settings& settings = {})
{
    // A fixed number of iterations spares the library its trial calls of measure, each of which
    // would repeat the long search for the slowest block. The name is kept as a pointer until the
    // benchmark runs, so it must point to text that lasts, as a literal does.
    benchmark::RegisterBenchmark (title.c_str(), measure, name, settings)
        ->Iterations (20)
        ->Unit (benchmark::kMillisecond);
}

// Initialising this constant registers the benchmarks before main starts, in time for the library
// to find them.
[[maybe_unused]] const bool registered = []
{
    for (const auto& entry : getCatalogue())
        add (entry.name, entry.name);

    // Settings that cost far more than the defaults.
    add ("Decimator/filtered", "Decimator", { { "PreFilter", 1.0f }, { "PostFilter", 1.0f }, { "LFORate", 0.0f } });
    add ("DJDelay/echo", "DJDelay", { { "On", 1.0f }, { "Depth", 1.0f }, { "LPHP", 0.3f } });
    add ("FilterTapDelay/pitch", "FilterTapDelay", { { "ModMode", 1.0f }, { "ModDepth", 0.8f } });
    add ("GrainCloud/dense", "GrainCloud", { { "Length", 1.0f }, { "RandomPitch", 1.0f } });
    add ("VintageFilter/24dB", "VintageFilter", { { "Mode", 1.0f } });
    add ("CadrelMKII/all", "CadrelMKII",
         { { "VibOn", 1.0f },
           { "DistOn", 1.0f },
           { "DigitalOn", 1.0f },
           { "NoiseOn", 1.0f },
           { "VolOn", 1.0f },
           { "EQOn", 1.0f },
           { "DistMasterDrive", 0.7f },
           { "EQProfile", 0.3f } });
    add ("MultiChorus/six", "MultiChorus", { { "Mode", 1.0f } });
    add ("Phaser/eight", "Phaser", { { "Poles", 1.0f } });
    add ("RotarySpeaker/B", "RotarySpeaker", { { "Model", 1.0f } });
    add ("Spectral/scattered", "Spectral", { { "Stereo", 1.0f }, { "HarmOn", 1.0f } });
    add ("Vocoder/digital", "Vocoder", { { "Mode", 0.0f }, { "Formant", 0.0f } });
    add ("AnimatedReverb/swept", "AnimatedReverb", { { "RevModDepth", 1.0f }, { "LFOTarget", 0.0f } });
    add ("DattorroReverb/swept", "DattorroReverb", { { "ModulationAmount", 0.5f } });
    add ("ModReverb/infinite", "ModReverb", { { "OctaveMode", 1.0f }, { "ModulationAmount", 0.5f } });
    add ("StereoReverb/hall", "StereoReverb", { { "ERType", 11.0f / 15 } });
    add ("VocalDoubler/eight", "VocalDoubler", { { "VoiceNum", 1.0f } });
    add ("VocalHarmonizer/low", "VocalHarmonizer", { { "Range", 0.0f } });
    return true;
}();
} // namespace
