/*
 * Reduces stereo blocks to one level per frame, smooths those levels and derives gains from them.
 * The detection stages overwrite the block of levels in place and carry their state from block to
 * block in the caller's record. The gain curve only reads that record, while the transient
 * detector owns one and returns linear gain factors.
 */
#include "insertfx/effects/kit/Envelope.h"

namespace InsertFx
{
MonoBlock linkedLevel (const StereoBlock& block)
{
    MonoBlock levels;
    std::transform (block.begin(), block.end(), levels.begin(), louderChannel);
    return levels;
}

void CompressorUtilPeakHold (CompressorUtilEnvelope& record, MonoBlock& levels)
{
    // Digital silence has no later peak that would end the hold.
    if (std::all_of (levels.begin(), levels.end(), [] (float level) { return level == 0.0f; }))
        record.peakMax = record.peakHold = 0.0f;

    // A peak is known only once the level falls, so the output lags: from rest, 0.2, 0.5, 0.3,
    // 0.4, 0.1 gives 0, 0, 0.5, 0.5, 0.4.
    for (float& level : levels)
    {
        const bool falls = level < record.peakPrev;

        // The first rise after a fall starts the search for a new peak.
        if (level > (record.peakFell ? record.peakPrev : record.peakMax))
            record.peakMax = level;

        if (falls && ! record.peakFell)
            record.peakHold = record.peakMax;

        // Equal levels go on with a fall, else a signal that is held for some samples would never get a lower peak.
        record.peakFell = falls || (record.peakFell && level == record.peakPrev);
        record.peakPrev = level;
        level = record.peakHold;
    }
}

void CompressorUtilOptoEnvelope (CompressorUtilEnvelope& record, MonoBlock& levels, float attack, float release)
{
    constexpr float lowestUsable = 0.6f;
    const float slowest = AtkRelFilterEPTypeAF[ATKREL_SLOWEST_RELEASE];
    const float fastest = AtkRelFilterEPTypeAF[ATKREL_FASTEST_ATTACK];
    float envelope = record.env;

    for (float& level : levels)
    {
        const float fall = envelope - level;
        // On a rise the fall is negative, so a jump of 0.5 adds 0.003 to the attack coefficient,
        // with the slowest release as ceiling.
        const float coefficient = std::min (slowest, fall > 0.0f ? release - 0.0004f * fall : attack - 0.006f * fall);
        level = envelope = approach (envelope, level, coefficient < lowestUsable ? fastest : coefficient);
    }

    record.env = envelope;
}

float CompressorUtilGainCurve (const CompressorUtilEnvelope& record, const CompressionCurve& curve, float level)
{
    const bool softKnee = curve.knee >= 0.5f;

    // Threshold -1, slope 0.25 and level -0.6 give -0.4 * 0.75 = -0.3, which is -6 dB.
    if (level > (softKnee ? record.kneeEnd : curve.threshold))
        return (curve.threshold - level) * (1.0f - curve.slope);

    // The parabola yields an output level, hence the subtraction. Its coefficients must already be
    // in the record.
    if (softKnee && level > record.kneeStart)
        return record.kneeA * (level * level) + record.kneeB * level + record.kneeC - level;

    return 0.0f;
}

void OptoDetector::process (CompressorUtilEnvelope& record, MonoBlock& levels, float attack, float release)
{
    CompressorUtilPeakHold (record, levels);
    // Smooths the steps of the peak hold before the follower sees them.
    lowpass.process (levels);
    CompressorUtilOptoEnvelope (record, levels, attack, release);
}

void TransientDetector::reset()
{
    CompressorUtilEnvelopeInit (&record);
    detector.reset (0.84029293f);                    // 2390 Hz
    fastAverage.reset (Y47_LOWPASS, 0, 0.49363399f); // 19.2 Hz
    slowAverage.reset (Y47_LOWPASS, 0, 0.40899318f); // 5.9 Hz
}

MonoBlock TransientDetector::gainsFor (MonoBlock levels, float attackLift, float decayLift)
{
    detector.process (record, levels, AtkRelFilterEPTypeAF[ATKREL_FASTEST_ATTACK],
                      AtkRelFilterEPTypeAF[ATKREL_FASTEST_RELEASE]);

    MonoBlock fast = levels, slow = levels, gains;
    fastAverage.process (fast);
    slowAverage.process (slow);

    for (int n = 0; n < blockSize; ++n)
    {
        // With both averages settled at a level of 0.5, attack is 0.02 and decay 0.14, so the
        // lifts still act.
        const float attack = std::max (0.0f, levels[n] - 0.96f * fast[n]);
        const float decay = std::max (0.0f, 1.28f * slow[n] - levels[n]);
        gains[n] = 1.0f + attackLift * attack + decayLift * decay;
    }

    return gains;
}
} // namespace InsertFx
