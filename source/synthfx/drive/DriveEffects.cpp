#include "synthfx/drive/DriveEffects.h"

#include "synthfx/core/TimeTypes.h"

namespace Belvik::Qz4M
{
namespace
{
/** Off-centre saturation that still maps 0 to 0. */
Stereo saturateBiased (Stereo x, float bias) { return softSaturate (x + bias) - softSaturate (bias); }

/** Has a slope of 1 at 0. */
Stereo tube (Stereo x) { return saturateBiased (x, 0.5f) * (1.0f / (1.0f - square (softSaturate (0.5f)))); }

/** Keeps a resonating filter within 2. */
Stereo tame (Stereo x) { return 2.0f * softSaturate (0.5f * x); }

const qvParameterTypeFloat tubeDrive { "%.1f", "dB", 0.0f, 36.0f };
const auto clipLevel = decibelRange (-24.0f, 0.0f);
} // namespace

TubeDrive::TubeDrive (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { driveSlot, "Drive", "Drive", &tubeDrive, 0.25f },
        { headroomSlot, "Headroom", "Headroom", &clipLevel, 1.0f },
        { saturationSlot, "Saturation", "Saturation", &types::percent, 0.5f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
    };

    setParameterTable (table);
    addGlides (saturation);
    addGains (input, output);
}

void TubeDrive::reset() { dcBlocker = { cutoffAt (10.0f) }; }

void TubeDrive::apply (int, float)
{
    input.target = gainOf (driveSlot) / gainOf (headroomSlot);
    saturation.target = valueOf (saturationSlot);
    output.target = gainOf (headroomSlot) / std::sqrt (gainOf (driveSlot)) * gainOf (outputSlot);
}

void TubeDrive::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            x *= input.next();
            return dcBlocker.highPass (lerp (clip (x), tube (x), saturation.next())) * output.next();
        });
}

//==============================================================================
namespace
{
enum Curve
{
    softCurve,
    hardCurve,
    tubeCurve,
    foldCurve,
    rectifyCurve
};

Stereo distort (int curve, Stereo x)
{
    switch (curve)
    {
        case softCurve: return x / (1.0f + magnitude (x));
        case hardCurve: return clip (x);
        case tubeCurve: return tube (x) / 1.5f;
        case foldCurve: return Stereo { std::sin (x[0]), std::sin (x[1]) };
        default: return magnitude (softSaturate (x));
    }
}

const qvParameterTypeString curves { "Soft|Hard|Tube|Fold|Rectify" };
const qvParameterTypeFloat distortionDrive { "%.1f", "dB", 0.0f, 48.0f };
} // namespace

Distortion::Distortion (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { modeSlot, "Mode", "Mode", &curves, 0.0f },
        { driveSlot, "Drive", "Drive", &distortionDrive, 0.25f },
        { biasSlot, "Bias", "Bias", &types::biPercent, 0.5f },
        { lowCutSlot, "LowCut", "Low Cut", &types::lowCut, 0.0f },
        { highCutSlot, "HighCut", "High Cut", &types::highCut, 1.0f },
        { toneSlot, "Tone", "Tone", &types::biPercent, 0.5f },
        { postCutSlot, "PostCut", "Post Cut", &types::highCut, 1.0f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
    };

    setParameterTable (table);
    addSwitches (*this, { modeSlot }, 0.01f);
    addGlides (drive, bias, bass, treble, mix);
}

void Distortion::reset()
{
    clear (inputFilter, postCut);
    dcBlocker = { cutoffAt (10.0f) };
    toneSplit = { cutoffAt (1000.0f) };
}

void Distortion::apply (int, float)
{
    const float tilt = decibelsToGain (12.0f * bipolar (valueOf (toneSlot)));
    drive.target = gainOf (driveSlot);
    bias.target = bipolar (valueOf (biasSlot));
    bass.target = gainOf (outputSlot) / tilt;
    treble.target = gainOf (outputSlot) * tilt;
    mix.target = valueOf (mixSlot);
    tune (inputFilter.lowCut.coefficient, cutoffOf (lowCutSlot), Scale::lowCut);
    tune (inputFilter.highCut.coefficient, highCutOf (highCutSlot));
    tune (postCut.coefficient, highCutOf (postCutSlot));
}

/** A bias makes an offset of silence, which would thump until the DC blocker has followed. */
void Distortion::settle() { dcBlocker.state = distort (indexOf (modeSlot), both (bias.current)); }

void Distortion::render (Block block)
{
    block.transform (
        [this, curve = indexOf (modeSlot)] (Stereo x)
        {
            const Stereo y = dcBlocker.highPass (distort (curve, inputFilter.process (x) * drive.next() + bias.next()));
            const Stereo low = toneSplit.lowPass (y);
            return lerp (x, postCut.lowPass (low * bass.next() + (y - low) * treble.next()), mix.next());
        });
}

//==============================================================================
namespace
{
const qvParameterTypeFloat diodeDrive { "%.1f", "dB", 0.0f, 40.0f };
const auto lowPassCutoff = hertzRange (200.0f, 20000.0f);
} // namespace

DiodeClip::DiodeClip (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { driveSlot, "Drive", "Drive", &diodeDrive, 0.25f },
        { thresholdSlot, "Threshold", "Threshold", &clipLevel, 0.7f },
        { hardnessSlot, "Hardness", "Hardness", &types::percent, 0.5f },
        { symmetrySlot, "Symmetry", "Symmetry", &types::biPercent, 0.5f },
        { cutoffSlot, "Cutoff", "Cutoff", &lowPassCutoff, 1.0f },
        { resonanceSlot, "Resonance", "Resonance", &types::percent, 0.0f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
    };

    setParameterTable (table);
    addGlides (mix);
    addGains (drive, output);
}

void DiodeClip::reset()
{
    filter.reset();
    clock = makeCutoffClock (sampleRate);
}

void DiodeClip::apply (int, float)
{
    const float symmetry = bipolar (valueOf (symmetrySlot));
    const float highest = displayOf (thresholdSlot);
    glideTo (positiveThreshold, decibelsToGain (highest - 12.0f * std::max (symmetry, 0.0f)), Scale::ratio);
    glideTo (negativeThreshold, decibelsToGain (highest + 12.0f * std::min (symmetry, 0.0f)), Scale::ratio);
    glideTo (softness, 0.5f * (1.0f - valueOf (hardnessSlot)) + 0.001f);
    tune (cutoff, 2.0f * displayOf (cutoffSlot) * inverseSampleRate);
    tune (resonance, valueOf (resonanceSlot), Scale::linear);
    drive.target = gainOf (driveSlot);
    output.target = gainOf (outputSlot) / std::sqrt (drive.target);
    mix.target = valueOf (mixSlot);
}

float DiodeClip::conduct (float x) const
{
    const float threshold = x > 0.0f ? positiveThreshold.current : negativeThreshold.current;
    const float excess = std::abs (x) - threshold, knee = threshold * softness.current;
    return excess > 0.0f ? std::copysign (threshold + knee * std::log (1.0f + excess / knee), x) : x;
}

void DiodeClip::render (Block block)
{
    Glide* const knobs[] { &positiveThreshold, &negativeThreshold, &softness };
    const bool areTurning =
        std::any_of (std::begin (knobs), std::end (knobs), [] (Glide* k) { return k->step != 0.0f; });

    block.transform (
        [&] (Stereo x)
        {
            if (clock.tick())
                filter.setCutoffAndResonance (cutoff, resonance);

            if (areTurning)
                for (auto* knob : knobs)
                    knob->next();

            const Stereo driven = x * drive.next();
            return lerp (x, filter.processPair (0, Stereo { conduct (driven[0]), conduct (driven[1]) }) * output.next(),
                         mix.next());
        });
}

//==============================================================================
Enhancer::Enhancer (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { lowFreqSlot, "LowFreq", "Low Freq", &types::eqLow, 0.4f },
        { lowAmountSlot, "LowAmount", "Low Amount", &types::percent, 0.0f },
        { highFreqSlot, "HighFreq", "High Freq", &types::highCut, 0.4f },
        { highAmountSlot, "HighAmount", "High Amount", &types::percent, 0.0f },
        { harmonicsSlot, "Harmonics", "Harmonics", &types::percent, 0.5f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
    };

    setParameterTable (table);
    addGlides (lowAmount, highAmount, harmonics, output, mix);
}

void Enhancer::reset() { clear (lowSplit, highSplit); }

void Enhancer::apply (int, float)
{
    lowSplit.coefficient = cutoffOf (lowFreqSlot);
    highSplit.coefficient = cutoffOf (highFreqSlot);
    lowAmount.target = 2.0f * valueOf (lowAmountSlot);
    highAmount.target = 2.0f * valueOf (highAmountSlot);
    harmonics.target = valueOf (harmonicsSlot);
    output.target = gainOf (outputSlot);
    mix.target = valueOf (mixSlot);
}

void Enhancer::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            const Stereo bass = softSaturate (lowSplit.lowPass (x)), treble = highSplit.highPass (x);
            const Stereo sparkle = lerp (treble, softSaturate (4.0f * treble), harmonics.next());
            return lerp (x, (x + bass * lowAmount.next() + sparkle * highAmount.next()) * output.next(), mix.next());
        });
}

//==============================================================================
namespace
{
const auto holdRate = hertzRange (200.0f, 48000.0f);
const auto decimatorRelease = secondsRange (0.005f, 2.0f);
const qvParameterTypeFloat bits { "%.1f", nullptr, 1.0f, 16.0f };
const qvParameterTypeFloat stereoPhase { "%.0f", "deg", 0.0f, 180.0f };
const qvParameterTypeString lfoWaves { "Sine|Tri|Saw|Square" };
} // namespace

Decimator::Decimator (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { rateSlot, "Rate", "Rate", &holdRate, 1.0f },
        { bitsSlot, "Bits", "Bits", &bits, 1.0f },
        { jitterSlot, "Jitter", "Jitter", &types::percent, 0.0f },
        { preFilterSlot, "PreFilter", "Pre Filter", &types::onOff, 0.0f },
        { postFilterSlot, "PostFilter", "Post Filter", &types::onOff, 0.0f },
        { cutoffSlot, "Cutoff", "Cutoff", &lowPassCutoff, 1.0f },
        { resonanceSlot, "Resonance", "Resonance", &types::percent, 0.0f },
        { lfoWaveSlot, "LFOWave", "LFO Wave", &lfoWaves, 0.0f },
        { lfoSyncSlot, "LfoSync", "LFO Sync", &types::onOff, 0.0f },
        { lfoRateSlot, "LfoRate", "LFO Rate", &types::lfoRate, 0.5f },
        { lfoToRateSlot, "LFORate", "LFO > Rate", &types::biPercent, 0.5f },
        { lfoToCutoffSlot, "LFOCutoff", "LFO > Cutoff", &types::biPercent, 0.5f },
        { envToRateSlot, "EnvRate", "Env > Rate", &types::biPercent, 0.5f },
        { envReleaseSlot, "EnvRelease", "Env Release", &decimatorRelease, 0.5f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
        { lfoStereoSlot, "LFOStereo", "LFO Stereo", &stereoPhase, 0.0f },
    };

    setParameterTable (table, 16);
    addSwitches (*this, { postFilterSlot }, 0.005f);
    addGlides (output, mix);
}

void Decimator::reset()
{
    clear (channels[0], channels[1], lfo, envelope);
    clock = makeCutoffClock (sampleRate);
}

void Decimator::apply (int slot, float)
{
    if (slot == postFilterSlot) // it would ring on from where it was switched off
        for (auto& channel : channels)
            channel.postFilter.reset();

    showAs (lfoRateSlot, getLfoRateType (isOn (lfoSyncSlot)));
    lfo.setRate (isOn (lfoSyncSlot), valueOf (lfoRateSlot), host());
    holdStep = displayOf (rateSlot) / sampleRate;
    levels = std::exp2 (displayOf (bitsSlot) - 1.0f);
    cutoff = 2.0f * displayOf (cutoffSlot) * inverseSampleRate;
    envelope.release = timeCoefficientOf (envReleaseSlot);
    output.target = gainOf (outputSlot);
    mix.target = valueOf (mixSlot);
}

float Decimator::decimate (Channel& channel, float x, float lfoValue, bool retune)
{
    constexpr float sweepOctaves = 4.0f, lowestHoldRate = 100.0f;
    const float sweep = bipolar (valueOf (lfoToRateSlot)) * lfoValue
                        + bipolar (valueOf (envToRateSlot)) * std::min (envelope.state, 1.0f);
    const float step =
        std::clamp (holdStep * std::exp2 (sweepOctaves * sweep), lowestHoldRate * inverseSampleRate, 1.0f);

    channel.preFilter.coefficient = isOn (preFilterSlot) ? onePoleCoefficient (0.4f * step) : 1.0f;
    x = channel.preFilter.lowPass (x);
    channel.holdPhase += step * (1.0f + 0.5f * valueOf (jitterSlot) * random.nextBipolar());

    if (channel.holdPhase >= 1.0f)
    {
        channel.holdPhase -= float (int (channel.holdPhase));
        channel.held = std::floor (x * levels + 0.5f) / levels;
    }

    if (retune)
        channel.postFilter.setCutoffAndResonance (
            cutoff * std::exp2 (sweepOctaves * bipolar (valueOf (lfoToCutoffSlot)) * lfoValue),
            valueOf (resonanceSlot));

    return isOn (postFilterSlot) ? channel.postFilter.processStage (0, channel.held) : channel.held;
}

void Decimator::render (Block block)
{
    lfo.beginBlock (isOn (lfoSyncSlot), host());

    block.transform (
        [this, wave = indexOf (lfoWaveSlot), rightOffset = 0.5f * valueOf (lfoStereoSlot)] (Stereo x)
        {
            envelope.follow (peak (x));
            const float phase = lfo.next();
            const bool retune = clock.tick();
            const Stereo y { decimate (channels[0], x[0], TempoLfo::shape (wave, phase), retune),
                             decimate (channels[1], x[1], TempoLfo::shape (wave, fraction (phase + rightOffset)),
                                       retune) };
            return lerp (x, y * output.next(), mix.next());
        });
}

//==============================================================================
namespace
{
const qvParameterTypeFloat upTo60dB { "%.0f", "dB", 0.0f, 60.0f };
const qvParameterTypeFloat upTo36dB { "%.0f", "dB", 0.0f, 36.0f };
const qvParameterTypeString modModes { "LFO|Env" };
const auto fuzzTone = hertzRange (500.0f, 12000.0f);
const auto wahLow = hertzRange (100.0f, 1000.0f);
const auto upperMids = hertzRange (1000.0f, 8000.0f);
const auto wahAttack = secondsRange (0.0005f, 0.1f);
const auto upToOneSecond = secondsRange (0.01f, 1.0f);
} // namespace

FuzzWah::FuzzWah (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { fuzzOnSlot, "FuzzOn", "Fuzz On", &types::onOff, 1.0f },
        { fuzzSlot, "Fuzz", "Fuzz", &upTo60dB, 0.5f },
        { toneSlot, "Tone", "Tone", &fuzzTone, 0.5f },
        { biasSlot, "Bias", "Bias", &types::percent, 0.2f },
        { fuzzLevelSlot, "FuzzLevel", "Fuzz Level", &types::dB12, 0.25f },
        { wahOnSlot, "WahOn", "Wah On", &types::onOff, 1.0f },
        { wahFirstSlot, "WahFirst", "Wah First", &types::onOff, 0.0f },
        { wahSlot, "Wah", "Wah", &types::percent, 0.5f },
        { wahLowSlot, "WahLow", "Wah Low", &wahLow, 0.2f },
        { wahHighSlot, "WahHigh", "Wah High", &upperMids, 0.8f },
        { wahQSlot, "WahQ", "Wah Q", &types::percent, 0.6f },
        { modOnSlot, "ModOn", "Mod On", &types::onOff, 1.0f },
        { modDepthSlot, "ModDepth", "Mod Depth", &types::biPercent, 0.5f },
        { envGainSlot, "EnvGain", "Env Gain", &upTo36dB, 0.5f },
        { envAttackSlot, "EnvAttack", "Env Attack", &wahAttack, 0.3f },
        { modModeSlot, "ModMode", "Mod Mode", &modModes, 0.0f },
        { modRateSlot, "ModRate", "Mod Rate", &types::divisions, 0.6f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
    };

    setParameterTable (table);
    addSwitches (*this, { fuzzOnSlot, wahOnSlot, wahFirstSlot }, 0.02f);
    addGlides (drive, level, mix);
}

void FuzzWah::reset()
{
    clear (tone, filter, lfo, envelope, pedal);
    dcBlocker = { cutoffAt (20.0f) };
    clock = makeCutoffClock (sampleRate);
}

void FuzzWah::apply (int slot, float)
{
    if (slot == wahOnSlot || (slot == wahFirstSlot && isOn (fuzzOnSlot)))
    {
        filter.reset(); // its resonance had another level at its old place
        clock.countdown = 0;
    }

    isOn (modModeSlot) ? showAs (modRateSlot, upToOneSecond) : showAs (modRateSlot, types::divisions);
    lfo.setRate (true, valueOf (modRateSlot), host());
    pedal.coefficient = onePoleCoefficient (std::min (0.1f, 20.0f * lfo.increment));
    envelope.attack = timeCoefficientOf (envAttackSlot);
    envelope.release = timeCoefficient (upToOneSecond.toDisplayValue (valueOf (modRateSlot)), sampleRate);
    envelopeGain = gainOf (envGainSlot);
    tune (lowestCutoff, 2.0f * displayOf (wahLowSlot) * inverseSampleRate);
    tune (sweepRatio, displayOf (wahHighSlot) / displayOf (wahLowSlot));
    tone.coefficient = cutoffOf (toneSlot);
    drive.target = gainOf (fuzzSlot);
    level.target = 4.0f * square (valueOf (fuzzLevelSlot));
    mix.target = valueOf (mixSlot);
}

void FuzzWah::movePedal (Stereo x)
{
    const float phase = lfo.next(), loudness = envelope.follow (peak (x)) * envelopeGain;
    const float modulation =
        isOn (modModeSlot) ? std::min (1.0f, loudness) : 0.5f * TempoLfo::shape (TempoLfo::sine, phase);
    const float position =
        pedal.lowPass (valueOf (wahSlot) + (isOn (modOnSlot) ? bipolar (valueOf (modDepthSlot)) * modulation : 0.0f));

    if (clock.tick())
        filter.setCutoffAndResonance (lowestCutoff * std::pow (sweepRatio, std::clamp (position, 0.0f, 1.0f)),
                                      0.5f + 0.45f * valueOf (wahQSlot));
}

Stereo FuzzWah::fuzz (Stereo x)
{
    const Stereo y =
        tone.lowPass (dcBlocker.highPass (saturateBiased (x * drive.next(), valueOf (biasSlot)))) * level.next();
    return isOn (fuzzOnSlot) ? y : x;
}

Stereo FuzzWah::wah (Stereo x) { return isOn (wahOnSlot) ? tame (filter.processPair (0, x)) : x; }

void FuzzWah::render (Block block)
{
    lfo.beginBlock (true, host());

    block.transform (
        [this] (Stereo x)
        {
            movePedal (x);
            return lerp (x, isOn (wahFirstSlot) ? fuzz (wah (x)) : wah (fuzz (x)), mix.next());
        });
}

//==============================================================================
namespace
{
const qvParameterTypeString filterModes { "LP 12|LP 24|HP 12|HP 24" };
const auto audibleRange = hertzRange (20.0f, 20000.0f);
const auto filterAttack = secondsRange (0.0005f, 0.5f);
const auto filterRelease = secondsRange (0.005f, 5.0f);
} // namespace

VintageFilter::VintageFilter (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { modeSlot, "Mode", "Mode", &filterModes, 0.0f },
        { cutoffSlot, "Cutoff", "Cutoff", &audibleRange, 0.7f },
        { resonanceSlot, "Resonance", "Resonance", &types::percent, 0.2f },
        { fatSlot, "Fat", "Fat", &types::percent, 0.2f },
        { envDepthSlot, "EnvDepth", "Env Depth", &types::biPercent, 0.5f },
        { attackSlot, "Attack", "Attack", &filterAttack, 0.3f },
        { releaseSlot, "Release", "Release", &filterRelease, 0.5f },
        { lfoDepthSlot, "LFODepth", "LFO Depth", &types::percent, 0.0f },
        { lfoRateSlot, "LFORate", "LFO Rate", &types::lfoRate, 0.5f },
        { lfoSyncSlot, "LFOSync", "LFO Sync", &types::onOff, 0.0f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
    };

    setParameterTable (table);
    addSwitches (*this, { modeSlot }, 0.005f);
    addGlides (fat, output);
}

void VintageFilter::reset()
{
    clear (filter, decimators[0], decimators[1], lfo, envelope, previous);
    clock = makeCutoffClock (sampleRate);
}

void VintageFilter::apply (int slot, float)
{
    if (slot == modeSlot)
    {
        filter.mode = indexOf (slot) < 2 ? MultiPoleFilter::lowPassMode : MultiPoleFilter::highPassMode;
        isSteep = indexOf (slot) % 2 == 1;

        if (! isSteep)
            filter.clearPair (2);
    }

    tune (hertz, displayOf (cutoffSlot));
    showAs (lfoRateSlot, getLfoRateType (isOn (lfoSyncSlot)));
    lfo.setRate (isOn (lfoSyncSlot), valueOf (lfoRateSlot), host());
    envelope.attack = timeCoefficientOf (attackSlot);
    envelope.release = timeCoefficientOf (releaseSlot);
    fat.target = valueOf (fatSlot);
    output.target = gainOf (outputSlot);
}

void VintageFilter::retune()
{
    const float octaves = 5.0f * bipolar (valueOf (envDepthSlot)) * std::min (envelope.state, 1.0f)
                          + 3.0f * valueOf (lfoDepthSlot) * TempoLfo::shape (TempoLfo::sine, lfo.phase);
    filter.setCutoffAndResonance (hertz * std::exp2 (octaves) * inverseSampleRate, valueOf (resonanceSlot));
}

Stereo VintageFilter::step (Stereo x)
{
    const Stereo y = tame (filter.processPair (0, lerp (x, softSaturate (drive * x) * makeUp, fat.current)));
    return isSteep ? tame (filter.processPair (2, y)) : y;
}

void VintageFilter::render (Block block)
{
    lfo.beginBlock (isOn (lfoSyncSlot), host());

    block.transform (
        [this] (Stereo x)
        {
            envelope.follow (peak (x));
            lfo.next();
            drive = 1.0f + 7.0f * fat.next();
            makeUp = 1.0f / std::sqrt (drive);

            if (clock.tick())
                retune();

            const Stereo first = step (0.5f * (x + std::exchange (previous, x)));
            const Stereo second = step (x);
            return Stereo { decimators[0].process (first[0], second[0]), decimators[1].process (first[1], second[1]) }
                   * output.next();
        });
}

//==============================================================================
namespace
{
const qvParameterTypeFloat vinylDrive { "%.1f", "dB", 0.0f, 24.0f };
const qvParameterTypeFloat noiseHold { "%.1f", "s", 0.0f, 2.0f };
const auto noiseTone = hertzRange (500.0f, 16000.0f);
const auto noiseRelease = secondsRange (0.05f, 5.0f);
} // namespace

Vinyl::Vinyl (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { driveSlot, "Drive", "Drive", &vinylDrive, 0.2f },
        { freqSlot, "Freq", "Freq", &lowPassCutoff, 0.7f },
        { resoSlot, "Reso", "Reso", &types::percent, 0.1f },
        { saturationSlot, "Saturation", "Saturation", &types::percent, 0.3f },
        { wideSlot, "Wide", "Wide", &types::width, 0.5f },
        { noiseLevelSlot, "NoiseLevel", "Noise Level", &types::percent, 0.2f },
        { densitySlot, "Density", "Density", &types::percent, 0.3f },
        { toneSlot, "Tone", "Tone", &noiseTone, 0.5f },
        { popsSlot, "Pops", "Pops", &types::percent, 0.2f },
        { holdSlot, "Hold", "Hold", &noiseHold, 0.2f },
        { releaseSlot, "Release", "Release", &noiseRelease, 0.5f },
    };

    setParameterTable (table);
    addGlides (saturation, width, noiseLevel);
    addGains (drive, makeUp);
}

void Vinyl::reset()
{
    clear (filter, tone, gate, pop, holdRemaining);
    clock = makeCutoffClock (sampleRate);
    scratchClock = { ReducedRate (sampleRate).factor };
    perFrame = float (scratchClock.period);
    hissLevel = 0.1f * std::sqrt (perFrame);
}

void Vinyl::apply (int, float)
{
    drive.target = gainOf (driveSlot);
    makeUp.target = 1.0f / std::sqrt (drive.target);
    saturation.target = valueOf (saturationSlot);
    width.target = 2.0f * valueOf (wideSlot);
    noiseLevel.target = square (valueOf (noiseLevelSlot));
    tune (cutoff, 2.0f * displayOf (freqSlot) * inverseSampleRate);
    tone.coefficient = cutoffOf (toneSlot);
    crackleChance = 400.0f * square (valueOf (densitySlot)) * perFrame * inverseSampleRate;
    popChance = 2.0f * valueOf (popsSlot) * perFrame * inverseSampleRate;
    holdFrames = int (displayOf (holdSlot) * sampleRate);
    gate.attack = 0.01f / perFrame;
    gate.release = timeCoefficientOf (releaseSlot);
}

float Vinyl::nextGate (float level)
{
    const bool musicPlays = level > 0.001f;
    holdRemaining = musicPlays ? holdFrames : std::max (holdRemaining - 1, 0);
    return musicPlays || holdRemaining == 0 ? gate.follow (musicPlays ? 1.0f : 0.0f) : gate.state;
}

Stereo Vinyl::nextNoise()
{
    pop *= 1.0f - 0.005f / perFrame;

    if (! scratchClock.tick())
        return tone.lowPass (hissLevel * Stereo { hiss.nextBipolar(), hiss.nextBipolar() } + pop);

    if (random.nextUnipolar() < popChance)
        pop = random.nextBipolar();

    const auto hissAndCrackle = [this]
    {
        return hissLevel * random.nextBipolar()
               + (random.nextUnipolar() < crackleChance ? 2.0f * perFrame * random.nextBipolar() : 0.0f);
    };
    return tone.lowPass (Stereo { hissAndCrackle(), hissAndCrackle() } + pop);
}

void Vinyl::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            if (clock.tick())
                filter.setCutoffAndResonance (cutoff, 0.9f * valueOf (resoSlot));

            const Stereo driven = x * drive.next();
            const Stereo y =
                filter.processPair (0, lerp (driven, softSaturate (driven), saturation.next())) * makeUp.next();
            return fromMidSide (mid (y), side (y) * width.next())
                   + nextNoise() * (noiseLevel.next() * nextGate (peak (x)));
        });
}

//==============================================================================
namespace
{
const qvParameterTypeFloat secondStageDrive { "%.0f", "dB", 0.0f, 24.0f };
const auto inputCutFrequency = hertzRange (20.0f, 500.0f);
const auto brightFrequency = hertzRange (500.0f, 5000.0f);
const auto bassFrequency = hertzRange (50.0f, 500.0f);
const auto middleFrequency = hertzRange (200.0f, 2000.0f);
const auto topFrequency = hertzRange (2000.0f, 10000.0f);
const auto cabinetFrequency = hertzRange (40.0f, 200.0f);
} // namespace

AmpSimulator::AmpSimulator (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { driveSlot, "Drive", "Drive", &upTo60dB, 0.4f },
        { bassSlot, "Bass", "Bass", &types::trim, 0.5f },
        { middleSlot, "Middle", "Middle", &types::trim, 0.5f },
        { trebleSlot, "Treble", "Treble", &types::trim, 0.5f },
        { presenceSlot, "Presence", "Presence", &types::trim, 0.5f },
        { masterSlot, "Master", "Master", &upTo36dB, 0.3f },
        { sagSlot, "Sag", "Sag", &types::percent, 0.3f },
        { brightSlot, "Bright", "Bright", &types::onOff, 0.0f },
        { cabinetSlot, "Cabinet", "Cabinet", &types::onOff, 1.0f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
        { inputCutSlot, "InputCut", "Input Cut", &inputCutFrequency, 0.4f },
        { brightFreqSlot, "BrightFreq", "Bright Freq", &brightFrequency, 0.5f },
        { biasSlot, "Bias", "Bias", &types::percent, 0.3f },
        { secondStageSlot, "Stage2", "Stage 2", &secondStageDrive, 0.4f },
        { bassFreqSlot, "BassFreq", "Bass Freq", &bassFrequency, 0.5f },
        { middleFreqSlot, "MiddleFreq", "Middle Freq", &middleFrequency, 0.5f },
        { middleQSlot, "MiddleQ", "Middle Q", &types::q, 0.3f },
        { trebleFreqSlot, "TrebleFreq", "Treble Freq", &upperMids, 0.5f },
        { presenceFreqSlot, "PresenceFreq", "Presence Freq", &topFrequency, 0.5f },
        { cabinetLowSlot, "CabinetLow", "Cabinet Low", &cabinetFrequency, 0.4f },
        { cabinetHighSlot, "CabinetHigh", "Cabinet High", &topFrequency, 0.5f },
        { sagTimeSlot, "SagTime", "Sag Time", &upToOneSecond, 0.5f },
    };

    setParameterTable (table, 11);
    addGlides (bright, drive, secondStage, master, cabinetShare, output, mix);
}

void AmpSimulator::reset()
{
    clear (inputCut, brightSplit, load);
    coupling = { cutoffAt (20.0f) };
}

void AmpSimulator::apply (int, float)
{
    constexpr float slope = 0.7f, cabinetQ = 0.9f;
    toneStack[0].setLowShelf (! isPlaying(), displayOf (bassFreqSlot), amplitudeOf (bassSlot), slope, 1.0f, sampleRate);
    toneStack[1].setPeaking (! isPlaying(), displayOf (middleFreqSlot), amplitudeOf (middleSlot), qOf (middleQSlot),
                             1.0f, sampleRate);
    toneStack[2].setHighShelf (! isPlaying(), displayOf (trebleFreqSlot), amplitudeOf (trebleSlot), slope, 1.0f,
                               sampleRate);
    presence.setHighShelf (! isPlaying(), displayOf (presenceFreqSlot), amplitudeOf (presenceSlot), slope, 1.0f,
                           sampleRate);
    cabinet[0].setHighPass (! isPlaying(), displayOf (cabinetLowSlot), cabinetQ, 1.0f, sampleRate);
    cabinet[1].setLowPass (! isPlaying(), displayOf (cabinetHighSlot), cabinetQ, 1.0f, sampleRate);

    inputCut.coefficient = cutoffOf (inputCutSlot);
    brightSplit.coefficient = cutoffOf (brightFreqSlot);
    load.coefficient = timeCoefficientOf (sagTimeSlot);

    bright.target = isOn (brightSlot) ? 1.0f : 0.0f;
    cabinetShare.target = isOn (cabinetSlot) ? 1.0f : 0.0f;
    drive.target = gainOf (driveSlot);
    secondStage.target = gainOf (secondStageSlot);
    master.target = gainOf (masterSlot);
    output.target = 0.25f * gainOf (outputSlot);
    mix.target = valueOf (mixSlot);
}

Stereo AmpSimulator::preamplify (Stereo x)
{
    x = inputCut.highPass (x);
    x += brightSplit.highPass (x) * bright.next();
    x = coupling.highPass (saturateBiased (x * drive.next(), valueOf (biasSlot)));
    return softSaturate (x * secondStage.next());
}

Stereo AmpSimulator::amplify (Stereo x)
{
    const float supply = 1.0f - 0.5f * valueOf (sagSlot) * std::min (load.lowPass (peak (x)), 1.0f);
    return softSaturate (x * master.next()) * supply;
}

void AmpSimulator::render (Block block)
{
    for (int start = 0; start < block.frames; start += FrameRun::longest)
    {
        const FrameRun input (block, start);

        FrameRun amplified = input;
        amplified.transform ([this] (Stereo x) { return preamplify (x); });
        amplified.filter (toneStack[0], toneStack[1], toneStack[2]);
        amplified.transform ([this] (Stereo x) { return amplify (x); });
        amplified.filter (presence);

        FrameRun boxed = amplified;
        boxed.filter (cabinet[0], cabinet[1]);

        for (int i = 0; i < input.length; ++i)
        {
            const Stereo y = lerp (amplified.frames[i], boxed.frames[i], cabinetShare.next()) * output.next();
            block.write (start + i, lerp (input.frames[i], y, mix.next()));
        }
    }
}
} // namespace Belvik::Qz4M
