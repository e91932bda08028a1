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

// Not one for each thread: in a loaded plug-in, a thread's first use of such a variable allocates.
std::atomic<RandomNoise> sharedNoise { RandomNoise() };
static_assert (decltype (sharedNoise)::is_always_lock_free);

/** Threads that draw at the same moment get the same number, which nobody can hear; neither waits for the other. */
template <typename Draw>
float drawShared (Draw draw)
{
    RandomNoise noise = sharedNoise.load (std::memory_order_relaxed);
    const float value = (noise.*draw)();
    sharedNoise.store (noise, std::memory_order_relaxed);
    return value;
}
} // namespace

RandomNoise::RandomNoise() : state (nextSeed.fetch_add (0x9E3779B9u, std::memory_order_relaxed) | 1u) {}

void seedRandom (uint32_t seed)
{
    nextSeed = seed;
    sharedNoise = RandomNoise();
}

float randomBipolar() { return drawShared (&RandomNoise::nextBipolar); }
float randomUnipolar() { return drawShared (&RandomNoise::nextUnipolar); }
void fillRandomBipolar (float* values, int64_t count) { RandomNoise().fillBipolar (values, count); }

void TempoLfo::setRate (bool synced, float v, const HostContext& context)
{
    cyclesPerBeat = types::divisions.getNumber (v);
    increment = synced ? float (std::min (cyclesPerBeat * context.beatsPerSample, 0.5))
                       : types::lfoRate.toDisplayValue (v) * context.inverseSampleRate;
}

void TempoLfo::beginBlock (bool synced, const HostContext& context)
{
    if (! context.beginsControlPeriod())
        return;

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
