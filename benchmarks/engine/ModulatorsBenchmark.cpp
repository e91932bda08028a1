// Modulators in the voices of a layer; the share is that of a core at 48 kHz.
#include "support/CoreShare.h"
#include "tools/support/InstrumentRig.h"

#include <fmt/format.h>

namespace
{
// Writes patches as text, with one layer whose modulators run in each voice, and times two things:
// rendering blocks while 64 keys are held, and loading a patch of twenty modulators. perVoice
// describes one modulator and layerWith joins them into the layer. As the layer names "Env" as its
// main envelope, both benchmarks give that uid to one modulator.
constexpr int numVoices = 64, blockFrames = 512;
constexpr int levelParameter = 3, panParameter = 4, tuneParameter = 6;

std::string perVoice (std::string const& id, std::string const& uid, int linkedParameter = -1)
{
    // A negative parameter leaves the list of links empty; 6 gives {"uid":"Osc","p":6}. Doubled
    // braces are how fmt writes a single one. The link is passed on as an argument, so its own
    // braces are not parsed again.
    auto const link = linkedParameter >= 0 ? fmt::format (R"({{"uid":"Osc","p":{}}})", linkedParameter) : "";
    return fmt::format (R"({{"path":"{}","uid":"{}","processingLevel":0,"links":[{}]}})", id, uid, link);
}

std::string layerWith (std::vector<std::string> const& modulators)
{
    // The result is a bare "layers" member without braces around it, and goes to the rig's load in
    // that form.
    return fmt::format (R"("layers":[{{"path":"@VtoLayer","uid":"L","pluginSettings":{{"polyphony":{}}},"mainEnv":"Env",
                                       "oscs":[{{"path":"@4SINE","uid":"Osc"}}],"mods":[{}]}}])",
                        numVoices, fmt::join (modulators, ","));
}

void SixtyFourVoicesWithAnEnvelopeAndTwoLfos (benchmark::State& state)
{
    InstrumentRig rig;
    rig.setSampleRate (benchmarkRate);
    rig.longestBlock = blockFrames;
    rig.load (layerWith ({ perVoice ("@ADSR", "Env"), perVoice ("lLFO", "Vibrato", tuneParameter),
                           perVoice ("lLFO", "Sway", panParameter) }));

    // Keys 30 to 93, one for each voice that the polyphony allows.
    for (int key = 30; key < 30 + numVoices; ++key)
        rig.press (key);

    // Made after loading and pressing, to keep both out of the share. An iteration stands for 512
    // / 48000 s, or 10.7 ms of sound.
    CoreShare const share (state, (double) blockFrames / benchmarkRate);

    for (auto _ : state)
        rig.render (blockFrames);
}

void LoadPatchOfTwentyPerVoiceModulators (benchmark::State& state)
{
    std::vector<std::string> modulators;

    // The first id becomes "Env", because the list is still empty then; the others use their id as
    // uid. Anything put in front of "@ADSR" would therefore become the main envelope.
    for (auto const* id : { "@ADSR",
                            "@ADSRxt",
                            "@Ramp",
                            "@FlipFlop",
                            "lLFO",
                            "lLFX",
                            "lFSLFO",
                            "LorenzLfo",
                            "lRAND",
                            "lSTEP",
                            "lFreeDrawStepper",
                            "lInterp",
                            "nVel",
                            "nPos",
                            "nCC",
                            "nAdder",
                            "nShap",
                            "@LAG",
                            "@SMO",
                            "lMAC" })
        modulators.push_back (perVoice (id, modulators.empty() ? "Env" : id, levelParameter));

    InstrumentRig rig;
    rig.setSampleRate (benchmarkRate);
    auto const patch = layerWith (modulators);

    for (auto _ : state)
        rig.load (patch);
}
} // namespace

BENCHMARK (SixtyFourVoicesWithAnEnvelopeAndTwoLfos)->Unit (benchmark::kMicrosecond);
BENCHMARK (LoadPatchOfTwentyPerVoiceModulators)->Unit (benchmark::kMillisecond);
