#include "synthfx/dynamics/DynamicsEffects.h"

namespace Belvik::Qz4M
{
namespace
{
const auto bandRelease = secondsRange (0.02f, 2.0f);

const ParameterDescriptor dyn3Table[] {
    { "Low", "Low", &types::percent, 0.5f },
    { "Mid", "Mid", &types::percent, 0.5f },
    { "High", "High", &types::percent, 0.5f },
    { "LowFreq", "Low Freq", &types::eqLow, 0.6f },
    { "HighFreq", "High Freq", &types::highCut, 0.35f },
    { "Release", "Release", &bandRelease, 0.5f },
    { "Output", "Output", &types::output, 0.5f },
};
} // namespace

Dyn3Compressor::Dyn3Compressor (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    setParameterTable (dyn3Table);
    addGlides (output);
}

void Dyn3Compressor::reset() { clear (splitter, envelopes[0], envelopes[1], envelopes[2]); }

void Dyn3Compressor::apply (int, float)
{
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
    const float level = envelopes[band].follow (peak (x));
    return level > threshold ? x * std::pow (threshold / level, 0.75f * valueOf (band)) : x;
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

const ParameterDescriptor deEsserTable[] {
    { "Frequency", "Frequency", &essFrequency, 0.5f },
    { "Threshold", "Threshold", &essThreshold, 0.6f },
    { "Reduction", "Reduction", &upTo24dB, 0.5f },
    { "Release", "Release", &essRelease, 0.5f },
};
} // namespace

DeEsser::DeEsser (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    setParameterTable (deEsserTable);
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

const ParameterDescriptor expanderTable[] {
    { "Threshold", "Threshold", &gateThreshold, 0.5f },
    { "Ratio", "Ratio", &expanderRatio, 0.2f },
    { "Attack", "Attack", &gateAttack, 0.3f },
    { "Release", "Release", &gateRelease, 0.4f },
    { "Range", "Range", &gateRange, 0.5f },
    { "Output", "Output", &types::output, 0.5f },
};
} // namespace

Expander::Expander (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    setParameterTable (expanderTable);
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

const ParameterDescriptor gateTable[] {
    { "Threshold", "Threshold", &gateThreshold, 0.5f },
    { "Hysteresis", "Hysteresis", &upTo24dB, 0.25f },
    { "Attack", "Attack", &gateAttack, 0.3f },
    { "Hold", "Hold", &gateHold, 0.3f },
    { "Release", "Release", &gateRelease, 0.4f },
    { "Range", "Range", &gateRange, 1.0f },
    { "KeyLowCut", "Key Low Cut", &types::lowCut, 0.0f },
    { "KeyHighCut", "Key High Cut", &types::highCut, 1.0f },
};
} // namespace

Gate::Gate (qvDSP_Parent* parent, HostContext* hostContext, bool withHysteresisSlot)
    : StereoEffect (parent, hostContext), hasHysteresisSlot (withHysteresisSlot)
{
    std::vector<ParameterDescriptor> slots (std::begin (gateTable), std::end (gateTable));

    if (! hasHysteresisSlot)
        slots.erase (slots.begin() + hysteresisSlot);

    setParameterTable (slots.data(), int64_t (slots.size()), int64_t (slots.size()));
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

const ParameterDescriptor maximizerTable[] {
    { "Threshold", "Threshold", &limiterLevel, 1.0f }, { "Ceiling", "Ceiling", &limiterLevel, 1.0f },
    { "Release", "Release", &limiterRelease, 0.5f },   { "LookAhead", "Look Ahead", &lookAheadTime, 0.2f },
    { "SoftClip", "Soft Clip", &types::onOff, 0.0f },  { "MakeUp", "Make-Up", &types::onOff, 1.0f },
};
} // namespace

Maximizer::Maximizer (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    setParameterTable (maximizerTable);
    addGlides (input, output, ceiling);
}

void Maximizer::reset()
{
    line.resize (int (0.005f * sampleRate) + 1);
    clear (heldPeak, holdRemaining);
    gain.state = 1.0f;
}

void Maximizer::apply (int, float)
{
    input.target = 1.0f / gainOf (thresholdSlot);
    ceiling.target = gainOf (ceilingSlot);
    output.target = gainOf (isOn (makeUpSlot) ? ceilingSlot : thresholdSlot);
    heldPeak.release = timeCoefficientOf (releaseSlot);
    lookAhead = std::min (int (framesOf (lookAheadSlot)), line.size() - 1);
    gain.release = lookAhead > 0 ? 1.0f - std::exp (-5.0f / float (lookAhead)) : 1.0f;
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
        [this, softClip = isOn (softClipSlot)] (Stereo x)
        {
            line.write (x * input.next());
            Stereo y = line.at (lookAhead) * nextGain (peak (line.at (0)));

            if (softClip)
            {
                y = clip (y, 1.5f);
                y -= (4.0f / 27.0f) * y * y * y;
            }

            return clip (y * output.next(), ceiling.next());
        });
}

//==============================================================================
namespace
{
const auto safetyAttack = secondsRange (0.0001f, 0.01f);

const ParameterDescriptor safetyLimiterTable[] {
    { "Attack", "Attack", &safetyAttack, 0.5f },
    { "Release", "Release", &limiterRelease, 0.5f },
};
} // namespace

SafetyLimiter::SafetyLimiter (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    setParameterTable (safetyLimiterTable);
}

void SafetyLimiter::reset()
{
    envelope.resize (size_t (blockSize));
    level = 0.0f;
}

void SafetyLimiter::apply (int, float)
{
    attackDecay = 1.0f - timeCoefficientOf (attackSlot);
    releaseDecay = 1.0f - timeCoefficientOf (releaseSlot);
}

void SafetyLimiter::render (Block block)
{
    float ahead = 0.0f;

    for (int frame = block.frames; --frame >= 0;)
        envelope[size_t (frame)] = ahead = std::max (peak (block.read (frame)), ahead * attackDecay);

    for (int frame = 0; frame < block.frames; ++frame)
    {
        level = std::max (envelope[size_t (frame)], level * releaseDecay);
        block.write (frame, block.read (frame) / std::max (1.0f, level));
    }
}

//==============================================================================
namespace
{
const ParameterDescriptor pumperTable[] {
    { "Rate", "Rate", &types::divisions, 0.6f },     { "Depth", "Depth", &types::percent, 1.0f },
    { "Attack", "Attack", &types::percent, 0.1f },   { "Hold", "Hold", &types::percent, 0.2f },
    { "Release", "Release", &types::percent, 0.8f }, { "Curve", "Curve", &types::biPercent, 0.5f },
    { "Phase", "Phase", &types::phase, 0.5f },
};
} // namespace

Pumper::Pumper (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    setParameterTable (pumperTable);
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

const ParameterDescriptor transientTable[] {
    { "Attack", "Attack", &types::biPercent, 0.5f },   { "AttackShape", "Attack Shape", &types::percent, 0.5f },
    { "Sustain", "Sustain", &types::biPercent, 0.5f }, { "Output", "Output", &types::output, 0.5f },
    { "Limit", "Limit", &types::onOff, 0.0f },         { "FastEnv", "Fast Env", &fastTime, 0.5f },
    { "SlowEnv", "Slow Env", &slowTime, 0.5f },        { "Smooth", "Smooth", &smoothTime, 0.5f },
    { "HPFreq", "HP Filter", &types::lowCut, 0.5f },   { "Curve", "Curve", &types::percent, 0.5f },
    { "HPOn", "HP Filter", &types::onOff, 0.0f },
};
} // namespace

Transient::Transient (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    setParameterTable (transientTable, 5);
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
