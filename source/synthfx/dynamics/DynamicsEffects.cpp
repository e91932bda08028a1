#include "synthfx/dynamics/DynamicsEffects.h"

namespace Belvik::Qz4M
{
namespace
{
const auto bandRelease = secondsRange (0.02f, 2.0f);
} // namespace

Dyn3Compressor::Dyn3Compressor (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { lowSlot, "Low", "Low", &types::percent, 0.5f },
        { midSlot, "Mid", "Mid", &types::percent, 0.5f },
        { highSlot, "High", "High", &types::percent, 0.5f },
        { lowFreqSlot, "LowFreq", "Low Freq", &types::eqLow, 0.6f },
        { highFreqSlot, "HighFreq", "High Freq", &types::highCut, 0.35f },
        { releaseSlot, "Release", "Release", &bandRelease, 0.5f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
    };

    setParameterTable (table);
    addGlides (output);
}

void Dyn3Compressor::reset() { clear (splitter, envelopes[0], envelopes[1], envelopes[2]); }

void Dyn3Compressor::apply (int, float)
{
    for (const int band : { lowSlot, midSlot, highSlot })
        glideTo (amounts[band], valueOf (band));

    splitter.lower.coefficient = cutoffOf (lowFreqSlot);
    splitter.upper.coefficient = cutoffOf (highFreqSlot);
    output.target = gainOf (outputSlot);

    for (auto& envelope : envelopes)
    {
        envelope.attack = timeCoefficient (0.005f, sampleRate);
        envelope.release = timeCoefficientOf (releaseSlot);
    }
}

Stereo Dyn3Compressor::compress (Slot band, Stereo x)
{
    constexpr float threshold = 0.031622777f;
    const float level = envelopes[band].follow (peak (x)), amount = amounts[band].next();
    return level > threshold ? x * std::pow (threshold / level, 0.75f * amount) : x;
}

void Dyn3Compressor::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            const auto bands = splitter.split (x);
            return (compress (lowSlot, bands.low) + compress (midSlot, bands.mid) + compress (highSlot, bands.high))
                   * output.next();
        });
}

//==============================================================================
namespace
{
const auto essFrequency = hertzRange (2000.0f, 16000.0f);
const auto essThreshold = decibelRange (-60.0f, 0.0f);
const auto essRelease = secondsRange (0.005f, 0.5f);
const qvParameterTypeFloat upTo24dB { "%.1f", "dB", 0.0f, 24.0f };
} // namespace

DeEsser::DeEsser (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { frequencySlot, "Frequency", "Frequency", &essFrequency, 0.5f },
        { thresholdSlot, "Threshold", "Threshold", &essThreshold, 0.6f },
        { reductionSlot, "Reduction", "Reduction", &upTo24dB, 0.5f },
        { releaseSlot, "Release", "Release", &essRelease, 0.5f },
    };

    setParameterTable (table);
}

void DeEsser::reset() { clear (split, envelope); }

void DeEsser::apply (int, float)
{
    split.coefficient = cutoffOf (frequencySlot);
    envelope.attack = timeCoefficient (0.0005f, sampleRate);
    envelope.release = timeCoefficientOf (releaseSlot);
    threshold = gainOf (thresholdSlot);
    lowestGain = 1.0f / gainOf (reductionSlot);
}

void DeEsser::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            const Stereo treble = split.highPass (x);
            const float gain = threshold / std::max (threshold, envelope.follow (peak (treble)));
            return x - (1.0f - std::max (gain, lowestGain)) * treble;
        });
}

//==============================================================================
namespace
{
constexpr float detectorRelease = 0.01f;

const auto gateThreshold = decibelRange (-80.0f, 0.0f);
const auto gateAttack = secondsRange (0.0001f, 0.1f);
const auto gateRelease = secondsRange (0.01f, 5.0f);
const qvParameterTypeFloat gateRange { "%.0f", "dB", 0.0f, 80.0f };
const qvParameterTypeFloat expanderRatio { "%.1f", nullptr, 1.0f, 10.0f };
} // namespace

Expander::Expander (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { thresholdSlot, "Threshold", "Threshold", &gateThreshold, 0.5f },
        { ratioSlot, "Ratio", "Ratio", &expanderRatio, 0.2f },
        { attackSlot, "Attack", "Attack", &gateAttack, 0.3f },
        { releaseSlot, "Release", "Release", &gateRelease, 0.4f },
        { rangeSlot, "Range", "Range", &gateRange, 0.5f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
    };

    setParameterTable (table);
    addGlides (output);
}

void Expander::reset()
{
    envelope = { 1.0f, timeCoefficient (detectorRelease, sampleRate) };
    gain.state = 1.0f;
}

void Expander::apply (int, float)
{
    threshold = gainOf (thresholdSlot);
    exponent = displayOf (ratioSlot) - 1.0f;
    lowestGain = 1.0f / gainOf (rangeSlot);
    gain.attack = timeCoefficientOf (attackSlot);
    gain.release = timeCoefficientOf (releaseSlot);
    output.target = gainOf (outputSlot);
}

void Expander::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            const float level = envelope.follow (peak (x));
            const float wanted =
                level < threshold ? std::max (std::pow (level / threshold, exponent), lowestGain) : 1.0f;
            return x * (gain.follow (wanted) * output.next());
        });
}

//==============================================================================
namespace
{
const qvParameterTypeSquared gateHold { "%.0f", "ms", 0.0f, 1000.0f };
} // namespace

Gate::Gate (qvDSP_Parent* parent, HostContext* hostContext, bool withHysteresisSlot)
    : StereoEffect (parent, hostContext), hasHysteresisSlot (withHysteresisSlot)
{
    std::vector<ParameterDescriptor> table {
        { thresholdSlot, "Threshold", "Threshold", &gateThreshold, 0.5f },
        { hysteresisSlot, "Hysteresis", "Hysteresis", &upTo24dB, 0.25f },
        { attackSlot, "Attack", "Attack", &gateAttack, 0.3f },
        { holdSlot, "Hold", "Hold", &gateHold, 0.3f },
        { releaseSlot, "Release", "Release", &gateRelease, 0.4f },
        { rangeSlot, "Range", "Range", &gateRange, 1.0f },
        { keyLowCutSlot, "KeyLowCut", "Key Low Cut", &types::lowCut, 0.0f },
        { keyHighCutSlot, "KeyHighCut", "Key High Cut", &types::highCut, 1.0f },
    };

    if (! hasHysteresisSlot)
        for (auto row = table.erase (table.begin() + hysteresisSlot); row != table.end(); ++row)
            --row->index;

    setParameterTable (table.data(), int64_t (table.size()), int64_t (table.size()));
}

void Gate::reset()
{
    clear (keyFilter, holdRemaining, isOpen);
    envelope = { 1.0f, timeCoefficient (detectorRelease, sampleRate) };
}

void Gate::apply (int, float)
{
    const int shift = hasHysteresisSlot ? 0 : -1;
    openLevel = gainOf (thresholdSlot);
    closeLevel = openLevel / decibelsToGain (hasHysteresisSlot ? displayOf (hysteresisSlot) : 3.0f);
    gain.attack = timeCoefficientOf (attackSlot + shift);
    holdFrames = int (framesOf (holdSlot + shift));
    gain.release = timeCoefficientOf (releaseSlot + shift);
    closedGain = valueOf (rangeSlot + shift) > 0.99f ? 0.0f : 1.0f / gainOf (rangeSlot + shift);
    keyFilter.lowCut.coefficient = cutoffOf (keyLowCutSlot + shift);
    keyFilter.highCut.coefficient = highCutOf (keyHighCutSlot + shift);
}

void Gate::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            const float level = envelope.follow (peak (keyFilter.process (x)));
            isOpen = isOpen || level > openLevel;

            if (level >= closeLevel)
                holdRemaining = holdFrames;
            else if (isOpen)
                isOpen = holdRemaining-- > 0;

            return x * gain.follow (isOpen ? 1.0f : closedGain);
        });
}

//==============================================================================
namespace
{
const auto limiterLevel = decibelRange (-30.0f, 0.0f);
const auto limiterRelease = secondsRange (0.01f, 1.0f);
const qvParameterTypeFloat lookAheadTime { "%.1f", "ms", 0.0f, 5.0f };
} // namespace

Maximizer::Maximizer (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { thresholdSlot, "Threshold", "Threshold", &limiterLevel, 1.0f },
        { ceilingSlot, "Ceiling", "Ceiling", &limiterLevel, 1.0f },
        { releaseSlot, "Release", "Release", &limiterRelease, 0.5f },
        { lookAheadSlot, "LookAhead", "Look Ahead", &lookAheadTime, 0.2f },
        { softClipSlot, "SoftClip", "Soft Clip", &types::onOff, 0.0f },
        { makeUpSlot, "MakeUp", "Make-Up", &types::onOff, 1.0f },
    };

    setParameterTable (table);
    addGlides (ceiling);
    addGains (input, output);
}

void Maximizer::reset()
{
    line.setup (sampleRate, 0.005f, 0.01f);
    clear (heldPeak, holdRemaining);
    gain.state = 1.0f;
}

void Maximizer::apply (int, float)
{
    input.target = 1.0f / gainOf (thresholdSlot);
    ceiling.target = gainOf (ceilingSlot);
    output.target = gainOf (isOn (makeUpSlot) ? ceilingSlot : thresholdSlot);
    heldPeak.release = timeCoefficientOf (releaseSlot);
    lookAhead = std::min (int (framesOf (lookAheadSlot)), line.getLongestDelay());
    gain.release = lookAhead > 0 ? 1.0f - std::exp (-5.0f / float (lookAhead)) : 1.0f;
    glideTo (softClip, isOn (softClipSlot) ? 1.0f : 0.0f);
    line.setDelay (lookAhead);
}

float Maximizer::nextGain (float level)
{
    if (level >= heldPeak.state)
    {
        heldPeak.state = level;
        holdRemaining = lookAhead;
    }
    else if (holdRemaining > 0)
    {
        --holdRemaining;
    }
    else
    {
        heldPeak.follow (level);
    }

    return gain.follow (1.0f / std::max (1.0f, heldPeak.state));
}

void Maximizer::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            x *= input.next();
            Stereo y = line.process (x) * nextGain (peak (x));

            if (const float share = softClip.next(); share > 0.0f)
            {
                const Stereo z = clip (y, 1.5f);
                y = (1.0f - share) * y + share * (z - (4.0f / 27.0f) * z * z * z);
            }

            return clip (y * output.next(), ceiling.next());
        });
}

//==============================================================================
namespace
{
const auto safetyAttack = secondsRange (0.0001f, 0.01f);
} // namespace

SafetyLimiter::SafetyLimiter (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { attackSlot, "Attack", "Attack", &safetyAttack, 0.5f },
        { releaseSlot, "Release", "Release", &limiterRelease, 0.5f },
    };

    setParameterTable (table);
}

void SafetyLimiter::apply (int, float)
{
    level.attack = timeCoefficientOf (attackSlot);
    releaseDecay = 1.0f - timeCoefficientOf (releaseSlot);
}

void SafetyLimiter::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            // After the sound itself, the level would fall short of a steady tone's crests, and clip each of them.
            const float now = peak (x);
            heldPeak = std::max (now, heldPeak * releaseDecay);
            return x / std::max ({ 1.0f, now, level.follow (heldPeak) });
        });
}

//==============================================================================
Pumper::Pumper (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { rateSlot, "Rate", "Rate", &types::divisions, 0.6f },
        { depthSlot, "Depth", "Depth", &types::percent, 1.0f },
        { attackSlot, "Attack", "Attack", &types::percent, 0.1f },
        { holdSlot, "Hold", "Hold", &types::percent, 0.2f },
        { releaseSlot, "Release", "Release", &types::percent, 0.8f },
        { curveSlot, "Curve", "Curve", &types::biPercent, 0.5f },
        { phaseSlot, "Phase", "Phase", &types::phase, 0.5f },
    };

    setParameterTable (table);
}

void Pumper::reset()
{
    clear (lfo);
    gain = { timeCoefficient (0.001f, sampleRate), 1.0f };
}

void Pumper::apply (int, float)
{
    lfo.setRate (true, valueOf (rateSlot), host());
    attack = valueOf (attackSlot) / 4.0f;
    hold = valueOf (holdSlot) / 2.0f;
    release = (1.0f - attack - hold) * (0.05f + 0.95f * valueOf (releaseSlot));
    curve = std::exp2 (4.0f * valueOf (curveSlot) - 2.0f);
}

float Pumper::getDuck (float phase) const
{
    if (phase < attack)
        return phase / attack;

    return std::pow (1.0f - std::clamp ((phase - attack - hold) / release, 0.0f, 1.0f), curve);
}

void Pumper::render (Block block)
{
    lfo.beginBlock (true, host());

    block.transform ([this, depth = valueOf (depthSlot), offset = valueOf (phaseSlot) + 0.5f] (Stereo x)
                     { return x * gain.lowPass (1.0f - depth * getDuck (fraction (lfo.next() + offset))); });
}

//==============================================================================
namespace
{
const auto fastTime = secondsRange (0.0005f, 0.05f);
const auto slowTime = secondsRange (0.01f, 1.0f);
const auto smoothTime = secondsRange (0.0001f, 0.01f);
} // namespace

Transient::Transient (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { attackSlot, "Attack", "Attack", &types::biPercent, 0.5f },
        { attackShapeSlot, "AttackShape", "Attack Shape", &types::percent, 0.5f },
        { sustainSlot, "Sustain", "Sustain", &types::biPercent, 0.5f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
        { limitSlot, "Limit", "Limit", &types::onOff, 0.0f },
        { fastEnvSlot, "FastEnv", "Fast Env", &fastTime, 0.5f },
        { slowEnvSlot, "SlowEnv", "Slow Env", &slowTime, 0.5f },
        { smoothSlot, "Smooth", "Smooth", &smoothTime, 0.5f },
        { highPassFreqSlot, "HPFreq", "HP Filter", &types::lowCut, 0.5f },
        { curveSlot, "Curve", "Curve", &types::percent, 0.5f },
        { highPassOnSlot, "HPOn", "HP Filter", &types::onOff, 0.0f },
    };

    setParameterTable (table, 5);
    addGlides (output);
}

void Transient::reset()
{
    clear (keyFilter, fast, slow, decibels);
    keyFilter.mode = MultiPoleFilter::highPassMode;
}

void Transient::apply (int, float)
{
    const auto getShape = [this] (Slot amount, Slot shape) {
        return Shape { 24.0f * bipolar (valueOf (amount)), std::exp2 (2.0f - 4.0f * valueOf (shape)) };
    };

    attack = getShape (attackSlot, attackShapeSlot);
    sustain = getShape (sustainSlot, curveSlot);
    fast.attack = timeCoefficient (0.0002f, sampleRate);
    fast.release = slow.attack = timeCoefficientOf (fastEnvSlot);
    slow.release = timeCoefficientOf (slowEnvSlot);
    decibels.coefficient = timeCoefficientOf (smoothSlot);
    keyFilter.setCutoffAndResonance (2.0f * displayOf (highPassFreqSlot) * inverseSampleRate, 0.0f);
    output.target = gainOf (outputSlot);
}

void Transient::render (Block block)
{
    block.transform (
        [this, filtersKey = isOn (highPassOnSlot), limits = isOn (limitSlot)] (Stereo x)
        {
            constexpr float noiseFloor = 1.0e-5f;
            const float now = fast.follow (peak (filtersKey ? keyFilter.processPair (0, x) : x));
            const float rise = std::log2 ((now + noiseFloor) / (slow.follow (now) + noiseFloor)) / 4.0f;
            const Shape& shape = rise > 0.0f ? attack : sustain;
            const float wanted = shape.decibels * std::pow (std::min (std::abs (rise), 1.0f), shape.exponent);
            const Stereo y = x * (decibelsToGain (decibels.lowPass (wanted)) * output.next());
            return limits ? clip (y) : y;
        });
}
} // namespace Belvik::Qz4M
