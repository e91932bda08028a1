/*
 * Bends pitch by reading a delay line at two moving taps, one for each side. Slot writes mainly
 * set targets; on each control tick `nextDelays` turns the eased depth, its random variation and
 * the two LFOs into a pair of delays, and `taps` ramps towards them over one clock period. Every
 * frame is written to the line, read back at the taps, cross-modulated with the dry input and
 * mixed. `reset` must come before audio, since the line length and the tick rate depend on the
 * sample rate.
 */
#include "synthfx/lofi/DoubleVibrato.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeFloat flutterRate { "%.2f", "Hz", 0.5f, 20.0f };
const qvParameterTypeString crossTypes { "Mult|Diff" };

constexpr float longestSwing = 0.02f; // seconds, of each LFO

/** Above 6 Hz the swing shrinks, so that the pitch does not stray further. */
float limitSwing (float hertz) { return 6.0f / std::max (hertz, 6.0f); }
} // namespace

DoubleVibrato::DoubleVibrato (qvDSP_Parent* parent, HostContext* hostContext)
    : StereoEffect (parent, hostContext), compressor (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { depthSlot, "VibDepth", "Pitch Depth", &types::percent, 0.0f },
        { varySlot, "VibVary", "Pitch Vary", &types::percent, 0.0f },
        { flutterRateSlot, "VibFlutterRate", "Pitch Fast Rate", &flutterRate, 0.35f },
        { driftSlot, "VibDrift", "Pitch Drift", &types::percent, 0.3f },
        { stereoSlot, "VibStereo", "Pitch Stereo", &types::percent, 0.0f },
        { wowRateSlot, "VibWowRate", "Pitch Slow Rate", &types::wowRate, 0.5f },
        { crossSlot, "VibXMod", "Pitch X-Mod", &types::percent, 0.0f },
        { crossTypeSlot, "VibXModType", "Pitch X-Mod Type", &crossTypes, 0.0f },
        { mixSlot, "VibMix", "Pitch Mix", &types::percent, 1.0f },
        { balanceSlot, "VibWowFluttBal", "Pitch Fast/Slow", &types::fastSlow, 0.0f },
        { depthOffsetSlot, "VibDepthOffset", "Pitch Depth Offset", &types::percent, 1.0f },
    };

    setParameterTable (table, depthOffsetSlot);
    addGlides (bypass, mix, productGain, wetGain);
    // No slot in the table reaches the compressor, so these settings stay as they are. Its one job
    // is to tame the product in `crossModulate`.
    compressor.setParameter (Compressor::attackSlot, 0.0f);
    compressor.setParameter (Compressor::thresholdSlot, 0.7f);
    compressor.setParameter (Compressor::kneeSlot, 0.5f);
    compressor.setParameter (Compressor::outputSlot, 0.6f);
}

bool DoubleVibrato::handleMessage (uint32_t code, void*, int64_t)
{
    if (code != fourCC ("exfr"))
        return false;

    hasSquaredRate = true;
    return true;
}

void DoubleVibrato::reset()
{
    compressor.prepare (context);
    // At 48000 Hz this is 2400 frames, against 960 for the longest swing of one LFO.
    line.resize (int (2.5f * longestSwing * sampleRate));
    clock = { WowAndFlutter::tickLength };
    tickRate = sampleRate / WowAndFlutter::tickLength;
    drive.reset (tickRate, 1.0f / 48.02f, 0.0);
    clear (taps);
    productLowCut = { cutoffAt (50.0f) };
    // Full depth with no ticks remaining, so the first tick already draws a new target.
    variation = { 1.0f };
}

void DoubleVibrato::apply (int slot, float v)
{
    switch (slot)
    {
        case depthSlot:
        case depthOffsetSlot:
        {
            const float amount = valueOf (depthSlot) * valueOf (depthOffsetSlot);
            // The power of 1.5 becomes a cube once `nextDelays` squares the depth: an amount of
            // 0.5 gives 0.354 here and 0.125 of the full swing.
            wantedDepth = amount * std::sqrt (amount);
            // From an amount of 0.05 upwards the bypass is fully off; below that it fades in,
            // reaching the plain input at zero.
            bypass.target = std::max (0.0f, 1.0f - 20.0f * amount);
            break;
        }
        case flutterRateSlot: drive.fast.setRate (hasSquaredRate ? 20.0f * v * v + 0.2f : displayOf (slot)); break;
        case driftSlot: drive.fast.drift = drive.slow.drift = 4.0f * v; break;
        case stereoSlot: drive.wantedRightOffset = 0.5f * v * v; break;
        case wowRateSlot: drive.slow.setRate (displayOf (slot)); break;
        case crossSlot:
            wetGain.target = square (balanceLaw (v)[0]);
            productGain.target = 12.0f * square (balanceLaw (v)[1]);
            break;
        case crossTypeSlot: usesDifference = v > 0.5f; break;
        case mixSlot: mix.target = v; break;
        case balanceSlot: drive.wantedBalance = v; break;
    }
}

void DoubleVibrato::settle()
{
    drive.snap();
    depth = { wantedDepth };
}

Stereo DoubleVibrato::nextDelays()
{
    // At full vary a draw of 1 leads to 0.208, and squaring below leaves about 4% of the swing.
    // The wander length is in ticks, as this runs once per tick.
    if (variation.remaining <= 0)
        variation.moveTo (1.0f - 0.99f * 0.8f * valueOf (varySlot) * dice.nextUnipolar(),
                          dice.drawWanderLength (tickRate));

    if (depth.remaining <= 0)
        depth.moveTo (wantedDepth, int (0.1f * tickRate));

    const float swing = square (variation.next() * depth.next()) * (0.5f * 0.999f * longestSwing * sampleRate);
    const auto motion = drive.next();
    return swing
           * (aboveZero (1.0f + motion.fast) * (motion.fastShare * limitSwing (drive.fast.getRate()))
              + aboveZero (1.0f + motion.slow) * (motion.slowShare * limitSwing (drive.slow.getRate())));
}

inline Stereo DoubleVibrato::crossModulate (Stereo dry, Stereo wet)
{
    // Advanced ahead of the branch so that the glide keeps moving while the difference type is
    // chosen.
    const float gain = productGain.next();

    if (usesDifference)
        return wet - dry;

    // A signal times its near copy carries a large constant part, which the low cut removes before
    // the compressor can react to it.
    return gain > 0.0f ? compressor.compress (productLowCut.highPass (dry * wet) * gain) : Stereo {};
}

void DoubleVibrato::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            if (clock.tick())
                taps.steer (nextDelays(), clock.period);

            line.write (x);
            const Stereo wet = line.readSides (taps.next());
            return lerp (x, wet * wetGain.next() + crossModulate (x, wet), mix.next() * (1.0f - bypass.next()));
        });
}
} // namespace Belvik::Qz4M
