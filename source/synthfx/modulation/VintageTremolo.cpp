#include "synthfx/modulation/VintageTremolo.h"

#include "synthfx/dsp/Generators.h"

#include <utility>

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeExp freeRate { "Hz", "%.2f", 0.25f, 13.0f };
const qvParameterTypeString shapes { "Sine|Square" };
const qvParameterTypeString modes { "Trem|Pan" };
} // namespace

VintageTremolo::VintageTremolo (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { depthSlot, "Depth", "Depth", &types::percent, 0.75f },
        { syncSlot, "Sync", "Sync", &types::onOff, 0.0f },
        { rateSlot, "Rate", "Rate", &freeRate, 0.78f },
        { shapeSlot, "Shape", "Shape", &shapes, 1.0f },
        { syncPhaseSlot, "SyncPhase", "Sync Phase", &types::phase, 0.5f },
        { modeSlot, "Mode", "Mode", &modes, 0.0f },
    };

    setParameterTable (table);
    addGlides (depth);
}

void VintageTremolo::reset()
{
    phase = 0.0f;
    gain = both (1.0f);
}

void VintageTremolo::apply (int, float)
{
    const float rate = valueOf (rateSlot);
    const bool pans = isOn (modeSlot), wasSquare = std::exchange (isSquare, isOn (shapeSlot));

    // The lamp's gain counts twice.
    if (isSquare != wasSquare)
        gain = isSquare ? Stereo { std::sqrt (std::abs (gain[0])), std::sqrt (std::abs (gain[1])) } : gain * gain;

    isOn (syncSlot) ? showAs (rateSlot, types::divisions) : showAs (rateSlot, freeRate);
    increment = isOn (syncSlot) ? float (std::min (types::divisions.getNumber (rate) * host().beatsPerSample, 0.5))
                                : displayOf (rateSlot) * inverseSampleRate;
    depth.target = 1.3f * valueOf (depthSlot);
    rightOffset = pans ? 0.5f : 0.0f;
    duty = pans ? 0.15f * rate * rate + 0.57f : 0.58f;
    attack = timeCoefficient (1.0f / (pans ? std::exp (1.6f * rate + 3.6f) : 60.3f), sampleRate);
    release = timeCoefficient (1.0f / (pans ? std::exp (2.0f * rate + 2.8f) : 16.4f), sampleRate);
}

void VintageTremolo::rest (int frames)
{
    phase = fraction (phase + float (frames) * increment);
    gain = both (1.0f);
}

inline Stereo VintageTremolo::nextPhases()
{
    Stereo phases = phase + increment + Stereo { 0.0f, rightOffset };
    phases = phases > 1.0f ? phases - 1.0f : phases;
    phase = phases[0];
    return phases;
}

void VintageTremolo::renderSine (Block block)
{
    constexpr float cubicPeak = 0.3849f, smoothing = 0.003f;

    block.transform (
        [this] (Stereo x)
        {
            const Stereo ramp = 2.0f * nextPhases() - 1.0f;
            gain = lerp (gain, 1.0f - (ramp - ramp * ramp * ramp + cubicPeak) * depth.next(), smoothing);
            return x * gain;
        });
}

void VintageTremolo::renderSquare (Block block)
{
    const float lowLevel = 1.0f - square (valueOf (depthSlot));

    block.transform (
        [&] (Stereo x)
        {
            gain += nextPhases() < duty ? (1.0f - gain) * attack : (lowLevel - gain) * release;
            return x * gain * gain;
        });
}

void VintageTremolo::render (Block block)
{
    if (isOn (syncSlot) && block.controlPeriod > 0)
        phase =
            getSyncedPhase (host(), types::divisions.getNumber (valueOf (rateSlot)), 0.5f - valueOf (syncPhaseSlot));

    isSquare ? renderSquare (block) : renderSine (block);
}
} // namespace Belvik::Qz4M
