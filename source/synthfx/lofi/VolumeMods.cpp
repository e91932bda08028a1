#include "synthfx/lofi/VolumeMods.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeFloat fastRate { "%.2f", "Hz", 4.0f, 30.0f };

Stereo getTremorGain (Stereo wave, float amount)
{
    const Stereo dip = 0.5f - 0.5f * wave;
    return 1.0f - clip (dip) * amount;
}
} // namespace

VolumeMods::VolumeMods (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { depthSlot, "VolDepth", "Volume Depth", &types::percent, 0.0f },
        { varySlot, "VolVary", "Volume Vary", &types::percent, 0.7f },
        { fastRateSlot, "VolFastRate", "Volume Fast Rate", &fastRate, 0.2307f },
        { slowRateSlot, "VolSlowRate", "Volume Slow Rate", &types::wowRate, 0.2307f },
        { balanceSlot, "VolBalance", "Volume Fast/Slow", &types::fastSlow, 0.5f },
        { fastDriftSlot, "VolFastDrift", "Volume Fast Drift", &types::percent, 0.0f },
        { slowDriftSlot, "VolSlowDrift", "Volume Slow Drift", &types::percent, 0.8f },
        { stereoSlot, "VolStereo", "Volume Stereo", &types::percent, 0.0f },
        { dropoutSlot, "VolDropOuts", "Volume Dropouts", &types::percent, 0.0f },
        { depthOffsetSlot, "VolDepthOffset", "Volume Depth Offset", &types::percent, 1.0f },
    };

    setParameterTable (table, depthOffsetSlot);
    addGlides (depth, dropoutMix);
}

void VolumeMods::reset()
{
    constexpr double phaseOfFullLevel = 0.75;
    clock = { WowAndFlutter::tickLength };
    tickRate = sampleRate / WowAndFlutter::tickLength;
    drive.reset (tickRate, 1.0f / (twoPi * 10.0f), phaseOfFullLevel);
    tremorGain = { both (1.0f) };
    clear (variationClock, dropoutClock, dropoutFrames, variationStep);
    dropoutGain = { cutoffAt (20.0f), both (1.0f) };
    variation = 1.0f;
}

void VolumeMods::apply (int slot, float v)
{
    switch (slot)
    {
        case fastRateSlot: drive.fast.setRate (displayOf (slot)); break;
        case slowRateSlot: drive.slow.setRate (displayOf (slot)); break;
        case balanceSlot: drive.wantedBalance = v; break;
        case fastDriftSlot: drive.fast.drift = 1.6f * v; break;
        case slowDriftSlot: drive.slow.drift = 1.6f * v; break;
        case stereoSlot: drive.wantedRightOffset = 0.5f * v; break;
        default:
            depth.target = std::pow (valueOf (depthSlot) * valueOf (depthOffsetSlot), 1.5f);
            dropoutAmount = std::min (1.0f, 2.5f * depth.target) * valueOf (dropoutSlot);
            dropoutMix.target = std::min (1.0f, 20.0f * depth.target);
    }
}

void VolumeMods::startDropout()
{
    const auto drawLength = [this]
    { return std::floor ((0.1f * dice.nextUnipolar() + 0.005f) * dropoutAmount * sampleRate); };
    const float left = drawLength();
    dropoutFrames = Stereo { left, valueOf (stereoSlot) > 0.5f ? drawLength() : left };
    dropoutClock.countdown =
        int ((dice.nextUnipolar() * (1.5f - 1.3f * dropoutAmount) + 0.55f - 0.5f * dropoutAmount) * sampleRate);
}

inline Stereo VolumeMods::nextDropoutGain()
{
    if (sum (dropoutFrames) == 0.0f && dropoutClock.tick())
        startDropout();

    dropoutFrames = dropoutFrames > 0.0f ? dropoutFrames - 1.0f : dropoutFrames;
    return lerp (both (1.0f), dropoutGain.lowPass (dropoutFrames > 0.0f ? both (0.0f) : both (1.0f)),
                 dropoutMix.next());
}

Stereo VolumeMods::nextTremorGain()
{
    if (variationClock.tick())
    {
        variationClock.countdown = dice.drawWanderLength (tickRate);
        variationStep =
            (1.0f - dice.nextUnipolar() * 0.8f * valueOf (varySlot) - variation) / float (variationClock.countdown);
    }

    const float amount = square (depth.current) * (variation += variationStep);
    const auto motion = drive.next();
    return getTremorGain (motion.fast, motion.fastShare * amount)
           * getTremorGain (motion.slow, motion.slowShare * amount);
}

void VolumeMods::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            depth.next();

            if (clock.tick())
                tremorGain.steer (nextTremorGain(), clock.period);

            return x * nextDropoutGain() * tremorGain.next();
        });
}
} // namespace Belvik::Qz4M
