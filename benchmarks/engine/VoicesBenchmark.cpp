#include "engine/instrument/StereoBuffers.h"
#include "support/CoreShare.h"
#include "tools/support/InstrumentRig.h"

#include <fmt/format.h>

namespace
{
constexpr int numVoices = 64, blockFrames = 512, tick = InstrumentRig::tick;

/** A layer of so many four-sine oscillators, each with a vibrato of its own in every voice. */
std::string patchWithPairs (int count)
{
    std::vector<std::string> oscillators, modulators;

    for (int i = 0; i < count; ++i)
    {
        oscillators.push_back (fmt::format (R"({{"path":"@4SINE","uid":"Osc{}"}})", i));
        modulators.push_back (fmt::format (
            R"({{"path":"lLFO","uid":"Lfo{0}","processingLevel":0,"links":[{{"uid":"Osc{0}","p":6,"t":1}}]}})", i));
    }

    return fmt::format (
        R"("layers":[{{"path":"@VtoLayer","uid":"L","pluginSettings":{{"polyphony":{}}},"oscs":[{}],"mods":[{}]}}])",
        numVoices, fmt::join (oscillators, ","), fmt::join (modulators, ","));
}

// Reading the clock is a system call that takes as long as a voice's whole tick, so it is read once in many blocks.
constexpr int blocksAtOnce = 16;

template <class F>
double secondsOf (F block)
{
    double const start = GetThreadSeconds();

    for (int i = 0; i < blocksAtOnce; ++i)
        block();

    return GetThreadSeconds() - start;
}

/** For each control tick of a block, one pass over all voices for each call, in the engine's order. */
template <class... F>
void forEachVoiceAndTick (std::vector<Vto::LayerVoice*> const& voices, F... calls)
{
    auto const pass = [&voices] (auto call)
    {
        for (auto* voice : voices)
            call (*voice->modulatorVoices[0], *voice->oscillatorVoices[0]);
    };

    for (int frame = 0; frame < blockFrames; frame += tick)
        (pass (calls), ...);
}

// The kernels are the code of the two types: the LFO's wave, the sines' steps and their samples. All else counts as the
// engine's: links, pitch ratios, mixing, and also the tuning and the pan law, which the oscillator asks its base for.
void SixtyFourVoicesWithAnLfoEach (benchmark::State& state)
{
    InstrumentRig rig;
    rig.setSampleRate (benchmarkRate);
    rig.load (patchWithPairs (1));

    for (int key = 30; key < 30 + numVoices; ++key)
        rig.press (key);

    rig.render (blockFrames);

    std::vector<Vto::LayerVoice*> voices;
    rig.find ("L")->forEachActiveVoice ([&] (auto& voice)
                                        { voices.push_back (static_cast<Vto::LayerVoice*> (&voice)); });

    auto renderBlock = [&rig]
    {
        float* out[] { rig.left.data(), rig.right.data() };
        Vto::clearStereo (out, blockFrames);
        rig.instrument.process (nullptr, nullptr, out, blockFrames);
    };

    auto runLfo = [] (auto& lfo, auto&)
    {
        lfo.updateModulation();
        benchmark::DoNotOptimize (lfo.getModulationValue (0));
    };

    auto runSines = [buffers = rig.instrument.scratch.channels.data()] (auto&, auto& osc)
    {
        osc.updateFrequency (osc.key);
        osc.process (buffers, buffers, 0, tick);
    };

    // Two passes as well, so that the loops' own time cancels out.
    auto askTuning = [] (auto&, auto& osc) { benchmark::DoNotOptimize (osc.noteFrequency (osc.key)); };

    auto askPanLaw = [] (auto&, auto& osc)
    {
        float left, right;
        osc.computeOutputGains (left, right);
        benchmark::DoNotOptimize (left + right);
    };

    double whole = 0, kernels = 0;

    for (auto _ : state)
    {
        whole += secondsOf (renderBlock);
        kernels += secondsOf ([&] { forEachVoiceAndTick (voices, runLfo, runSines); });
        kernels -= secondsOf ([&] { forEachVoiceAndTick (voices, askTuning, askPanLaw); });
    }

    auto const blocks = (double) state.iterations() * blocksAtOnce;
    state.counters["voices"] = (double) voices.size();
    state.counters["core%"] = 100 * whole / (blocks * blockFrames / benchmarkRate);
    state.counters["engine%"] = 100 * (whole - kernels) / whole;
    state.counters["engine ns/voice/tick"] = 1e9 * (whole - kernels) / (blocks * numVoices * blockFrames / tick);
}

void LoadPatchOfTwentyPerVoicePlugIns (benchmark::State& state)
{
    InstrumentRig rig;
    rig.setSampleRate (benchmarkRate);
    auto const patch = patchWithPairs (10);

    for (auto _ : state)
        rig.load (patch);
}
} // namespace

BENCHMARK (SixtyFourVoicesWithAnLfoEach)->Unit (benchmark::kMicrosecond);
BENCHMARK (LoadPatchOfTwentyPerVoicePlugIns)->Unit (benchmark::kMillisecond);
