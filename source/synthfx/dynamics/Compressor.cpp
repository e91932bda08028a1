/*
 * Turns the parameters of a stereo compressor into coefficients and a gain table, and feeds its
 * gain stage a separately filtered key signal. `apply` sends changes of knee, threshold and ratio
 * to `buildCurve` and derives the rest directly; `render` forms the key for each frame and passes
 * it on beside the sound.
 */
#include "synthfx/dynamics/Compressor.h"

namespace Belvik::Qz4M
{
namespace
{
/** The value is the share of the overshoot that is taken away. */
struct RatioType : qvParameterTypeFloat
{
    RatioType() : qvParameterTypeFloat ("%.1f:1", nullptr, 1.0f, 100.0f) {}

    // A value of 0.75 shows as 1 / 0.25 = 4:1. Near 1 the division would run off to infinity,
    // hence the limit.
    float toDisplayValue (float v) const override { return v < 0.99f ? 1.0f / (1.0f - v) : max; }
    float fromDisplayValue (float x) const override { return 1.0f - 1.0f / x; }

    void valueToText (Text& out, float v) const override
    {
        v < 0.99f ? qvParameterTypeFloat::valueToText (out, v) : writeText (out, "Inf:1");
    }
};

const qvParameterTypeString modes { "Normal|Punch|Adapt" };
const RatioType ratio;
const auto threshold = decibelRange (-40.0f, 0.0f);
const auto attackTime = secondsRange (0.00001f, 0.1f);
const auto releaseTime = secondsRange (0.01f, 10.0f);
const auto adaptTime = secondsRange (0.05f, 5.0f);
} // namespace

Compressor::Compressor (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { modeSlot, "Mode", "Mode", &modes, 0.0f },
        { kneeSlot, "Knee", "Knee", &types::biPercent, 0.5f },
        { thresholdSlot, "Threshold", "Threshold", &threshold, 0.5f },
        { ratioSlot, "Ratio", "Ratio", &ratio, 0.75f },
        { attackSlot, "Attack", "Attack", &attackTime, 0.5f },
        { releaseSlot, "Release", "Release", &releaseTime, 0.35f },
        { lowSensSlot, "LowSens", "Low Sens", &types::biPercent, 0.5f },
        { highSensSlot, "HighSens", "High Sens", &types::biPercent, 0.5f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
        { punchSlot, "Punch", "Punch", &types::percent, 0.5f },
        { adaptSlot, "Adapt", "Adapt", &types::percent, 0.5f },
        { adaptRateSlot, "AdaptRate", "Adapt Rate", &adaptTime, 0.5f },
    };

    setParameterTable (table, 9);
}

void Compressor::reset()
{
    clear (envelope, activity, oldShare);
    // The gain starts at unity, so that the first sound does not fade in from silence.
    gain = { cutoffAt (2000.0f), 1.0f };
    lowKey = { cutoffAt (200.0f) };
    highKey = { cutoffAt (3000.0f) };
    outputSmoothing = cutoffAt (10.0f);
    deepestGain = 1.0f;
}

void Compressor::apply (int slot, float)
{
    // Relies on knee, threshold and ratio having neighbouring slot numbers.
    if (slot >= kneeSlot && slot <= ratioSlot)
        return buildCurve();

    const int mode = indexOf (modeSlot);
    // Punch lengthens the attack 1 to 10 times; a value of 0.5 makes it 5.5 times as long.
    const float attackStretch = mode == punch ? 1.0f + 9.0f * valueOf (punchSlot) : 1.0f;
    envelope.attack = timeCoefficient (displayOf (attackSlot) * attackStretch, sampleRate);
    envelope.release = release = timeCoefficientOf (releaseSlot);
    adaptDepth = mode == adapt ? 4.0f * valueOf (adaptSlot) : 0.0f;
    activity.coefficient = timeCoefficientOf (adaptRateSlot);
    output.target = gainOf (outputSlot);
}

void Compressor::buildCurve()
{
    constexpr float decibelsPerEntry = 3.0103f;
    const float knee = 24.0f * valueOf (kneeSlot), thresholdLevel = displayOf (thresholdSlot);

    for (size_t entry = 0; entry < curve.size(); ++entry)
    {
        const float distance = decibelsPerEntry * (float (entry) - unityEntry) - thresholdLevel;
        const float over = std::abs (distance) < 0.5f * knee ? square (distance + 0.5f * knee) / (2.0f * knee)
                                                             : std::max (distance, 0.0f);
        // Must come before the new entry is written: it stores the blend heard now, so a change in
        // the middle of a fade does not jump.
        oldCurve[entry] = lerp (curve[entry], oldCurve[entry], oldShare.get());
        curve[entry] = decibelsToGain (-valueOf (ratioSlot) * over);
    }

    if (! isPlaying())
        return;

    constexpr float fadeSeconds = 0.01f;
    // A fresh ramp is needed because the last fade left the target at 0, and `moveTo` ignores a
    // target it already has.
    oldShare = LinearRamp (1.0f);
    oldShare.moveTo (0.0f, int (fadeSeconds * sampleRate));
}

void Compressor::render (Block block)
{
    const float lowSens = bipolar (valueOf (lowSensSlot)), highSens = bipolar (valueOf (highSensSlot));
    // A negative sensitivity takes its band out of the key, a positive one adds more of it. Only
    // the key is coloured; x goes in unfiltered.
    block.transform ([&] (Stereo x)
                     { return compressKeyed (x, x + lowSens * lowKey.lowPass (x) + highSens * highKey.highPass (x)); });
}
} // namespace Belvik::Qz4M
