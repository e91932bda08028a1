#pragma once

// What the lo-fi effects have in common: values that wander, and the wow and flutter of a worn drive.

#include "synthfx/core/ParameterTypes.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/Generators.h"
#include "synthfx/dsp/StereoRamp.h"

#include <array>

namespace Belvik::Qz4M
{
/** One step of a glide that ends exactly on its target; false when it was there already. */
inline bool approach (float& value, float target, float coefficient, float tolerance = 1.0e-6f)
{
    if (value == target)
        return false;

    const float next = lerp (value, target, coefficient);
    value = next == value || std::abs (target - next) < tolerance ? target : next;
    return true;
}

/** An effect's own: in a chain that shared its draws, the length of the blocks would decide who gets which. */
struct Dice : RandomNoise
{
    /** The value, off by a random share of itself up to `amount`. */
    float vary (float value, float amount) { return value * (1.0f + nextBipolar() * amount); }

    /** The frames for which a wandering depth keeps its course. */
    int drawWanderLength (float rate) { return int ((0.4f + 0.8f * nextUnipolar()) * rate); }
};

/** Jumps to a peak and sinks from it; a second pole rounds the jumps. */
struct RoundedEnvelope
{
    float coefficient = 1.0f, highest = 0.0f, level = 0.0f;

    float follow (float x)
    {
        highest = std::max (x, lerp (highest, x, coefficient));
        return level = lerp (level, highest, coefficient);
    }
};

/** An LFO on a slightly lopsided wave, whose rate strays around the set one. */
class DriftingLfo
{
public:
    void reset (float rate, float newDrawsPerCycle, float newSmoothing, double startPhase);
    void setRate (float hertz) { setHertz = drawnHertz = hertz; }
    void snap() { speed.state = drawnHertz = setHertz; }
    float getRate() const { return speed.state; }

    /** From -1 to 1; the right side is ahead by the given share of a cycle. */
    Stereo next (float rightOffset)
    {
        if (clock.tick())
            drawRate();

        phase += speed.lowPass (drawnHertz) * inverseRate;
        phase -= phase >= 1.0 ? 1.0 : 0.0;
        return Stereo { readWave (float (phase)), readWave (float (phase) + rightOffset) };
    }

    float drift = 0.0f; ///< how far the rate may stray, in octaves

private:
    static constexpr int waveLength = 10000;
    static const std::array<float, waveLength + 1> wave;

    static float readWave (float cycles)
    {
        const float position = cycles * waveLength;
        const auto whole = int (position);
        const auto i = size_t (whole < waveLength ? whole : whole - waveLength);
        return lerp (wave[i], wave[i + 1], position - float (whole));
    }

    void drawRate();

    Dice dice;
    ControlClock clock;
    OnePole<float> speed;
    double phase = 0.0;
    float setHertz = 1.0f, drawnHertz = 1.0f, drawsPerCycle = 1.0f, inverseRate = 0.0f;
};

/** A fast and a slow LFO, with the balance between them and the lead of the right side. */
struct WowAndFlutter
{
    /** Frames from one call of `next` to the next; users draw straight lines in between. */
    static constexpr int tickLength = 8;

    struct Motion
    {
        Stereo fast, slow;
        float fastShare, slowShare; ///< both 1 in the middle of the balance
    };

    void reset (float tickRate, float smoothingSeconds, double startPhase);
    void snap();

    Motion next()
    {
        const float lead = rightOffset.lowPass (wantedRightOffset);
        const Stereo shares = balanceLaw (balance.lowPass (wantedBalance));
        return { fast.next (lead), slow.next (lead), shares[0], shares[1] };
    }

    DriftingLfo fast, slow;
    float wantedBalance = 0.5f, wantedRightOffset = 0.0f;

private:
    OnePole<float> balance, rightOffset;
};

namespace types
{
inline const qvParameterTypeStyleMix fastSlow { "F", "S" };
inline const qvParameterTypeFloat wowRate { "%.2f", "Hz", 0.1f, 4.0f };
} // namespace types
} // namespace Belvik::Qz4M
