// Level detection and the gain curve of the dynamics effects.
#pragma once

#include "insertfx/dsp/CompressorUtil.h"
#include "insertfx/dsp/Maths.h"
#include "insertfx/filters/Filter.h"

namespace InsertFx
{
/** From a control, 0 being the fastest, to a coefficient. The way is linear in the coefficient, not in time. */
inline float attackCoefficient (const float (&range)[4], float control)
{
    return range[ATKREL_SLOWEST_ATTACK]
           + (range[ATKREL_FASTEST_ATTACK] - range[ATKREL_SLOWEST_ATTACK]) * (1.0f - control);
}

inline float releaseCoefficient (const float (&range)[4], float control)
{
    return range[ATKREL_SLOWEST_RELEASE]
           + (range[ATKREL_FASTEST_RELEASE] - range[ATKREL_SLOWEST_RELEASE]) * (1.0f - control);
}

/** One step of a plain attack/release follower. */
inline float follow (float& envelope, float level, float attack, float release)
{
    return envelope = approach (envelope, level, level < envelope ? release : attack);
}

/** The level that links the two channels. */
MonoBlock linkedLevel (const StereoBlock& block);

/** Turns levels into a staircase of their local peaks. */
void CompressorUtilPeakHold (CompressorUtilEnvelope& record, MonoBlock& levels);

/** A follower that behaves like a light cell: a large rise slows its attack, a large fall speeds its release. */
void CompressorUtilOptoEnvelope (CompressorUtilEnvelope& record, MonoBlock& levels, float attack, float release);

/** In log10 units of amplitude, one of which is 20 dB. The knee is half of its width. */
struct CompressionCurve
{
    float threshold, slope, knee;
};

/** The gain, 0 or less, at a level; both in log10 units. Narrow knees count as hard. */
float CompressorUtilGainCurve (const CompressorUtilEnvelope& record, const CompressionCurve& curve, float level);

/** Peak hold, a low-pass over its steps, and the opto follower. */
class OptoDetector
{
public:
    void reset (float cutoff) { lowpass.reset (Y47_LOWPASS, 1, cutoff); }
    void process (CompressorUtilEnvelope& record, MonoBlock& levels, float attack, float release);

private:
    MonoFilter lowpass;
};

/** Compares the envelope with a fast and a slow average of itself, and lifts the gain where they part. */
class TransientDetector
{
public:
    void reset();

    /** The gains are 1 or more, also on a steady signal. */
    MonoBlock gainsFor (MonoBlock levels, float attackLift, float decayLift);

private:
    CompressorUtilEnvelope record {};
    OptoDetector detector;
    MonoFilter fastAverage, slowAverage;
};
} // namespace InsertFx
