// Every type at its defaults, in an instrument at 48 kHz with blocks of 128. Effects and modulators hear noise,
// oscillators play 64 notes and players ten. "core%" is the type's own share: the instrument's is taken off, as it
// plays with the type bypassed. "slowest%" is the slowest block of a second against its duration, in the second that
// the machine disturbed least.
#include "support/CoreShare.h"
#include "tools/support/TypeRig.h"

namespace
{
constexpr int blocksPerSecond = TypeRig::rate / TypeRig::tick;

void play (benchmark::State& state, std::string const& id)
{
    auto const rack = TypeRig::rackOf (id);
    int const notes = rack == "oscs" ? 64 : 10;
    auto const input = signals::noise (TypeRig::tick, 0.25f);
    TypeRig rig (id, TypeRig::Setup { {}, false, notes }), frame (id, TypeRig::Setup { {}, false, notes });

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

    auto const secondsFor = [&] (TypeRig& played, int blocks)
    {
        double const start = GetThreadSeconds();

        for (int block = 0; block < blocks; ++block)
            played.render (input);

        return GetThreadSeconds() - start;
    };

    double own = 0, slowest = INFINITY;

    for (auto _ : state)
    {
        own += secondsFor (rig, blocksPerSecond) - (rack == "oscs" ? 0 : secondsFor (frame, blocksPerSecond));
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
    for (auto const& type : Vto::allTypes())
        benchmark::RegisterBenchmark (("Type/" + type.id).c_str(),
                                      [&type] (benchmark::State& state)
                                      {
                                          if (TypeRig::rackOf (type.id).empty())
                                              return state.SkipWithError ("not linked");

                                          play (state, type.id);
                                      })
            ->Iterations (5)
            ->Unit (benchmark::kMillisecond);

    return true;
}();
} // namespace
