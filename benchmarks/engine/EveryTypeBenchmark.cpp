// Every type at its defaults, in an instrument at 48 kHz with blocks of 128. Effects and modulators hear noise,
// oscillators play 64 notes and players ten. "core%" is the type's own share: the instrument's is taken off, as it
// plays with the type bypassed; a player runs alone. "slowest%" is the slowest block of a second against its duration,
// in the second that the machine disturbed least. Some types run again in their costliest form: "Type/@Clipper/x8".
#include "engine/instrument/Layer.h"
#include "support/CoreShare.h"
#include "tools/support/TypeRig.h"

namespace
{
constexpr int blocksPerSecond = benchmarkRate / TypeRig::tick;

struct Case
{
    std::string id, name = {}, settings = {};
    std::vector<std::pair<std::string, float>> values = {};
    std::string program = {}; // for what a type keeps beside its settings
};

auto const oversampled = R"({"oversample":true})";
auto const bestAnalog = R"({"oversampleAmount":2,"hiq":true})";

std::string stutteredChords (int numSteps)
{
    std::vector<std::string> const steps ((size_t) numSteps, R"({"noteType":0.5,"arpType":0.8,"arpTypeMax":11})");
    return fmt::format (R"({{"steps":[{}]}})", fmt::join (steps, ","));
}

std::vector<Case> const beyondTheDefaults {
    { "@MidiStepAnimator", "128", "", { { "Num Playback Steps", 1 } }, stutteredChords (128) },
    { "@Bitcrush", "x8", oversampled },
    { "@Clipper", "x8", oversampled },
    { "@CustomShaper", "x8", oversampled },
    { "@Decimator", "x8", oversampled },
    { "@DiodeClipper", "x8", oversampled, { { "Drive", 1 } } },
    { "@Limiter", "x8", "", { { "PreGain", 1 }, { "Oversample", 0.75f } } },
    { "@Limiter", "x16", "", { { "PreGain", 1 }, { "Oversample", 1 } } },
    { "@QRDRV", "x8", R"({"oversample":3})" },
    { "@RingMod", "x8", oversampled },
    { "@SampleAndHoldFX", "x4", oversampled },
    { "@SineShaper", "x8", oversampled },
    { "@WaveFolder", "x8", oversampled, { { "Smooth", 1 } } },
    { "@Anlg", "x4", bestAnalog, { { "Master Sync", 1 } } },
    { "@SAnlg", "x4", bestAnalog, { { "Master Sync", 1 } } },
    { "@Velmora", "x4", bestAnalog, { { "Noise Color", 0.5f } } },
    { "@FM4", "best", R"({"highQuality":true})", { { "Env1 Mode", 0.5f }, { "Env2 Mode", 0.5f } } },
};

/** A block of the players' own work. The layer's voices for the notes that they add or swallow would outweigh it. */
void runAlone (Vto::MidiPlayerRack& players)
{

    for (auto* player : players.members())
        player->processControlTick();

    players.process (
        nullptr, TypeRig::tick, [] (int, int) {}, [] (VstMidiEvent&) {});
}

void play (benchmark::State& state, Case const& c)
{
    auto const& id = c.id;
    auto const rack = TypeRig::rackOf (id);
    int const notes = rack == "oscs" ? 64 : 10;
    auto const input = signals::noise (TypeRig::tick, 0.25f);
    TypeRig::Setup const setup { c.settings, false, notes };
    TypeRig rig (id, setup), frame (id, setup);

    for (auto* each : { &rig, &frame })
        each->setSampleRate (benchmarkRate);

    if (! c.program.empty())
        rig.plugin().setProgramState (TypeRig::json (c.program), false);

    for (auto const& [parameter, value] : c.values)
        rig.set (parameter, value);

    for (auto* each : { &rig, &frame })
    {
        each->startTransport();

        if (each == &frame)
            frame.set ("Bypass", 0); // at 1 a plug-in runs

        for (int note = 0; note < notes && each->playsNotes; ++note)
            each->press (30 + note);

        for (int block = 0; block < blocksPerSecond; ++block, each->idle())
            each->render (input);
    }

    auto* const players = rack == "midiPlayers" ? &rig.find<Vto::Layer> ("Layer")->midiPlayers : nullptr;
    bool const isAllOwn = rack == "oscs" || players != nullptr;

    auto const secondsFor = [&] (TypeRig& played, int blocks)
    {
        double const start = GetThreadSeconds();

        for (int block = 0; block < blocks; ++block)
            players != nullptr ? runAlone (*players) : (void) played.render (input);

        return GetThreadSeconds() - start;
    };

    double own = 0, slowest = INFINITY;

    for (auto _ : state)
    {
        own += secondsFor (rig, blocksPerSecond) - (isAllOwn ? 0 : secondsFor (frame, blocksPerSecond));
        double slowestNow = 0;

        for (int block = 0; block < blocksPerSecond; ++block)
            slowestNow = std::max (slowestNow, secondsFor (rig, 1));

        slowest = std::min (slowest, slowestNow);
    }

    state.counters["core%"] = 100 * own / (double) state.iterations();
    state.counters["slowest%"] = 100 * slowest * blocksPerSecond;
}

bool const registered = []
{
    std::vector<Case> cases;

    for (auto const& type : Vto::allTypes())
        cases.push_back ({ type.id });

    cases.insert (cases.end(), beyondTheDefaults.begin(), beyondTheDefaults.end());

    for (auto const& c : cases)
        benchmark::RegisterBenchmark (("Type/" + c.id + (c.name.empty() ? "" : "/" + c.name)).c_str(), play, c)
            ->Iterations (5)
            ->Unit (benchmark::kMillisecond);

    return true;
}();
} // namespace
