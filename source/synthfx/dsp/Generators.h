#pragma once

// Noise, oscillators and clocks.

#include "synthfx/core/HostContext.h"
#include "synthfx/core/Laws.h"

#include <utility>

namespace Belvik::Qz4M
{
/** Noise that repeats from run to run. */
struct NoiseLcg16
{
    uint16_t state = 1234;

    void setState (uint16_t newState) { state = newState; }
    float nextUnipolar() { return float (state = uint16_t (state * 0x358Du + 0x3619u)) / 65535.0f; }
    float nextBipolar() { return bipolar (nextUnipolar()); }
};

/** Noise that differs from run to run and from one instance to the next. */
class RandomNoise
{
public:
    RandomNoise();

    float nextBipolar() { return next() * 2.3841860752327193e-07f - 1.0f; }
    float nextUnipolar() { return next() * 1.1920930376163597e-07f; }

    void fillBipolar (float* values, int64_t count)
    {
        std::generate_n (values, count, [this] { return next() * 0x1p-22f - 1.0f; });
    }

private:
    float next() { return float (state = (state * 48271u) & 0x7FFFFFu); }

    uint32_t state; ///< always odd: an even one shortens the sequence, down to a constant
};

/** The same from a sequence that all threads share. For a draw now and then; noise at audio rate owns its sequence. */
float randomBipolar();
float randomUnipolar();

/** Makes all that is drawn from now on repeatable, so that two renders can be compared. */
void seedRandom (uint32_t seed);

/** From a new sequence. */
void fillRandomBipolar (float* values, int64_t count);

/** Says when work that need not be done for every sample is due: at once, then every `period` frames. */
struct ControlClock
{
    int period = 1, countdown = 0;

    bool tick()
    {
        if (--countdown > 0)
            return false;

        countdown = period;
        return true;
    }
};

/** Ticks about every 0.73 ms: 32 frames at 44.1 kHz. */
inline ControlClock makeControlClock (float rate) { return { std::max (1, int (0.00073f * rate)) }; }

/** Ticks about every 0.7 ms, the pace at which a moving filter is designed anew. */
inline ControlClock makeCutoffClock (float rate) { return { std::max (1, int (0.0007f * rate)) }; }

/** Splits a signal into two that lie 90 degrees apart, `I` and `Q`. */
struct HilbertTransformer
{
    static constexpr float a[6] { 0.0638359f, 0.4221012f, 0.7387502f, 0.8982763f, 0.9634097f, 0.9893181f };
    static constexpr float b[6] { 0.2256218f, 0.6008331f, 0.8350303f, 0.9383833f, 0.9790951f, 0.9967239f };

    float input[2] {}, historyA[6][2] {}, historyB[6][2] {};
    float sign[4] { 1.0f, -1.0f, -1.0f, 1.0f };
    float I = 0.0f, Q = 0.0f, offset = -1.0e-10f;

    void reset() { *this = {}; }

    void process (float x)
    {
        const float u = (x + offset) * sign[0];
        Q = historyB[5][0] * sign[3];
        I = runChain (a, historyA, u) * sign[0];
        runChain (b, historyB, u);
        input[1] = std::exchange (input[0], u);
        sign[0] = std::exchange (sign[3], std::exchange (sign[2], std::exchange (sign[1], sign[0])));
    }

private:
    float runChain (const float (&coefficients)[6], float (&history)[6][2], float x) const
    {
        float olderInput = input[1];

        for (int i = 0; i < 6; ++i)
        {
            x = coefficients[i] * (x - history[i][1]) + olderInput;
            olderInput = std::exchange (history[i][1], std::exchange (history[i][0], x));
        }

        return x;
    }
};

/** Sine and negative cosine from a fixed-point phase; one cycle is 2^32. */
struct QuadratureOscillator
{
    uint32_t phase = 0, increment = 0;

    void reset() { *this = {}; }

    /** Answers { -cos, sin }. */
    Stereo next()
    {
        phase += increment;
        const Stereo s = Stereo { float (int32_t (phase)), float (int32_t (phase + 0x40000000u)) } * 0x1p-31f;
        const Stereo s2 = s * s;
        const Stereo halfAngleSine = s * (1.5707948f + s2 * (-0.645921f + s2 * (0.0794877f - 0.0043625f * s2)));
        return 2.0f * halfAngleSine * halfAngleSine - 1.0f;
    }
};

/** Where in its cycle (0..1) the host's position puts an LFO; the offset is in cycles. */
inline float getSyncedPhase (const HostContext& context, double cyclesPerBeat, double offset = 0.0)
{
    return float (fraction (context.getPlaceInCycle (1.0 / cyclesPerBeat) + offset));
}

/** What to add to an LFO's increment per frame so that it drifts into step, the shorter way round, instead of jumping.
 */
inline float getSoftLockCorrection (float phase, float syncedPhase, float cycleLength, float inverseSampleRate)
{
    return std::remainder (syncedPhase - phase, cycleLength) * 4.0f * inverseSampleRate;
}

/** An LFO that runs free or on the host's beats. */
struct TempoLfo
{
    enum Wave
    {
        sine,
        triangle,
        saw,
        square
    };

    float phase = 0.0f, increment = 0.0f, cyclesPerBeat = 0.0f;

    /** v picks from `types::divisions` or `types::lfoRate`. */
    void setRate (bool synced, float v, const HostContext& context);
    void beginBlock (bool synced, const HostContext& context);

    float next()
    {
        phase += increment;
        return phase -= (phase >= 1.0f ? 1.0f : 0.0f);
    }

    static float shape (int32_t wave, float p);

private:
    double lastPosition = 0.0;
};
} // namespace Belvik::Qz4M
