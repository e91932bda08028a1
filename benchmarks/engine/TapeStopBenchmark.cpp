// The tape stop alone, with eight seconds of tape; the share is that of a core at 48 kHz.
#include "engine/plugins/Rack.h"
#include "support/CoreShare.h"

namespace
{
constexpr int activeParameter = 5;
constexpr double rate = 48000;

void TapeStop (benchmark::State& state, bool moving)
{
    Vto::VtoInstrument instrument;
    Vto::Rack<Vto::VtoEffect> rack (&instrument);
    auto& tape = *rack.addPlugin ("@TapeStop", "Tape");
    tape.setProgramStateFromText (R"({"pluginSettings":{"maxDelayTime":8000}})");
    tape.rebuildVoices (false, true);

    auto const frames = (int) state.range (0);
    std::vector<float> input ((size_t) frames, 0.25f), left (input), right (input);
    float *in[] { input.data(), input.data() }, *out[] { left.data(), right.data() };
    int64_t position = 0;
    CoreShare const share (state, frames / rate);

    for (auto _ : state)
    {
        // Turned round before it ever stands or is up to speed.
        if (moving && position % (1 << 18) == 0)
            tape.setParameter (activeParameter, position % (1 << 19) == 0 ? 1.0f : 0.0f);

        if (position % 128 == 0)
            tape.processControlTick();

        tape.processRange (in, out, 0, frames);
        position += frames;
    }
    rack.clear();
}

BENCHMARK_CAPTURE (TapeStop, PlayingThrough, false)->Arg (128);
BENCHMARK_CAPTURE (TapeStop, Moving, true)->Arg (128)->Arg (32)->Arg (1);
} // namespace
