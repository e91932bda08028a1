#include "support/CoreShare.h"
#include "support/InstrumentRig.h"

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

/** What the two types do by themselves in one block, without the engine around them. */
void runKernels (std::vector<Vto::LayerVoice*> const& voices, float** buffers)
{
    for (int frame = 0; frame < blockFrames; frame += tick)
    {
        for (auto* voice : voices)
        {
            voice->modulatorVoices[0]->updateModulation();
            voice->oscillatorVoices[0]->updateFrequency (voice->key);
            voice->oscillatorVoices[0]->process (buffers, buffers, 0, tick);
        }
    }
}

// "engine%" is the part of the time that is not spent in the kernels.
void SixtyFourVoicesWithAnLfoEach (benchmark::State& state)
{
    InstrumentRig rig;
    rig.load (patchWithPairs (1));

    for (int key = 30; key < 30 + numVoices; ++key)
        rig.press (key);

    rig.render (blockFrames);

    std::vector<Vto::LayerVoice*> voices;
    rig.find ("L")->forEachActiveVoice ([&] (auto& voice)
                                        { voices.push_back (static_cast<Vto::LayerVoice*> (&voice)); });
    double whole = 0, kernels = 0;

    for (auto _ : state)
    {
        double const start = GetThreadSeconds();
        rig.render (blockFrames);
        double const rendered = GetThreadSeconds();
        runKernels (voices, rig.instrument.scratch.channels.data());

        whole += rendered - start;
        kernels += GetThreadSeconds() - rendered;
    }

    auto const blocks = (double) state.iterations();
    state.counters["voices"] = (double) voices.size();
    state.counters["core%"] = 100 * whole / (blocks * blockFrames / InstrumentRig::rate);
    state.counters["engine%"] = 100 * (whole - kernels) / whole;
    state.counters["engine ns/voice/tick"] = 1e9 * (whole - kernels) / (blocks * numVoices * blockFrames / tick);
}

void LoadPatchOfTwentyPerVoicePlugIns (benchmark::State& state)
{
    InstrumentRig rig;
    auto const patch = patchWithPairs (10);

    for (auto _ : state)
        rig.load (patch);
}
} // namespace

BENCHMARK (SixtyFourVoicesWithAnLfoEach)->Unit (benchmark::kMicrosecond);
BENCHMARK (LoadPatchOfTwentyPerVoicePlugIns)->Unit (benchmark::kMillisecond);
