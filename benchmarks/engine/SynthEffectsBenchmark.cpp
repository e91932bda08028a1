// What the adapter adds to a piece of 128 frames: its time with a module that does nothing.
#include "support/CoreShare.h"
#include "synthfx/adapters/SynthEffects.h"
#include "tools/support/PlayedEngine.h"

namespace
{
using namespace Belvik::Qz4M;

// Times an effect whose inner module does no work, which leaves the cost of the adapter around it.
// The catalogue entry's factory supplies the idle module, and the effect is started, given its
// processing level and has its voices rebuilt before the loop begins.
struct Idle : qvDSP
{
    using qvDSP::qvDSP;
    bool process (float* const*, float* const*, int64_t, uint64_t*, int64_t) override { return true; }
};

void SynthEffectAdapter (benchmark::State& state)
{
    CatalogueEntry const entry { "Delay", [] (qvDSP_Parent* owner, HostContext* context) -> std::unique_ptr<qvDSP> {
                                    return std::make_unique<Idle> (owner, context);
                                } };
    PlayedEngine engine (48000, "{}", {});
    engine.setTempo (120);
    Vto::VtoInstrument instrument (engine.project);
    // Declared after the instrument that it points to, so it is destroyed first.
    Vto::OwnedPlugin<Vto::VtoEffect> const effect (
        new Vto::VtoQz4Effect (&instrument, "Idle", Vto::typeInfo ("@Qz4Delay"), entry));
    effect->start();
    effect->setProcessingLevel (1);
    effect->rebuildVoices (false, true);

    float left[128] {}, right[128] {}, *channels[] { left, right };

    // Input and output are the same arrays, so the effect works in place.
    for (auto _ : state)
        effect->processRange (channels, channels, 0, 128);
}

BENCHMARK (SynthEffectAdapter);
} // namespace
