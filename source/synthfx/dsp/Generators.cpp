#include "synthfx/dsp/Generators.h"

#include "synthfx/core/ParameterTypes.h"

#include <atomic>
#include <random>

namespace Belvik::Qz4M
{
namespace
{
// Drawn at load: opening the random device is nothing for an audio thread.
std::atomic<uint32_t> nextSeed { std::random_device {}() };

/** 23 bits. The state is always odd: an even one shortens the sequence, down to a constant. */
float nextRandom()
{
    thread_local uint32_t state = 0;

    if (state == 0)
        state = nextSeed.fetch_add (0x9E3779B9u, std::memory_order_relaxed) | 1u;

    return float (state = (state * 48271u) & 0x7FFFFFu);
}
} // namespace

float randomBipolar() { return nextRandom() * 2.3841860752327193e-07f - 1.0f; }
float randomUnipolar() { return nextRandom() * 1.1920930376163597e-07f; }

void fillRandomBipolar (float* values, int64_t count)
{
    std::generate_n (values, count, [] { return nextRandom() * 0x1p-22f - 1.0f; });
}

void TempoLfo::setRate (bool synced, float v, const HostContext& context)
{
    cyclesPerBeat = types::divisions.getNumber (v);
    increment = synced ? float (std::min (cyclesPerBeat * context.beatsPerSample, 0.5))
                       : types::lfoRate.toDisplayValue (v) * context.inverseSampleRate;
}

void TempoLfo::beginBlock (bool synced, const HostContext& context)
{
    if (std::exchange (lastPosition, context.getBeatsIntoBar()) != context.getBeatsIntoBar() && synced)
        phase = getSyncedPhase (context, cyclesPerBeat);
}

float TempoLfo::shape (int32_t wave, float p)
{
    switch (wave)
    {
        case sine: return std::sin (twoPi * p);
        case triangle: return p < 0.5f ? 4.0f * p - 1.0f : 3.0f - 4.0f * p;
        case saw: return bipolar (p);
        default: return p < 0.5f ? 1.0f : -1.0f;
    }
}
} // namespace Belvik::Qz4M
