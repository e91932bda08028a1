#include "synthfx/reverb/AnimatedReverb.h"

#include "synthfx/reverb/Reverb.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeString pitchAlgorithms { "Default|Notes|Bass|Perc|Chords|Textures" };
const qvParameterTypeString pitchModes {
    "Oct High|Oct Low|Minor|Minor Low|Major|Major Low|Fifth|Fifth Low|Detune|Detune High|Detune Low"
};
const qvParameterTypeString spaceModes { "Dense|Gritty|Loose|Roomy|Boxy|Cramped|Tiny|Nano" };
const qvParameterTypeString modStages { "1|2|3|4|5|6|7|All|All (inv)" };
const qvParameterTypeString delayPoints { "Dry|Pitched|Reverb|Reverb Ani.|Mix" };
const qvParameterTypeString animationModes {
    "Rect 1|Rect 2|Saw 1|Saw 2|Exp 1|Exp 2|Tri 1|Tri 2|Sine 1|Sine 2|Pump 1|Pump 2|Pump 3|Pump 4|Pump 5|Pump 6|"
    "Trance 1|Trance 2|Trance 3|Trance 4"
};
const qvParameterTypeNumberList cycleLengths {
    "4 Bars|3 Bars|2 Bars|1.5 Bars|Bar|3/4|5/8|2/4|1/4D|1/2T|1/4|1/8D|1/4T|1/8|1/16D|1/8T|1/16|1/32D|1/16T|1/32",
    { 16.0f, 12.0f, 8.0f,     6.0f, 4.0f,   3.0f,     2.5f,  2.0f,    1.5f,     4.0f / 3,
      1.0f,  0.75f, 2.0f / 3, 0.5f, 0.375f, 1.0f / 3, 0.25f, 0.1875f, 1.0f / 6, 0.125f }
};
const qvParameterTypeString colours { "Higher|High|Low|Lower" };
const qvParameterTypeString lfoTargets { "Pitch Depth|Mod Rate|Mod Depth|Ani. Depth|Ani. Balance|Ani. Rate" };
const qvParameterTypeString lfoModes { "LFO (Free)|LFO (Sync)|LFO (Trig)|Env (Trig)" };
const qvParameterTypeString compressorPoints { "Mix|Sidechain|Reverb" };

const qvParameterTypeFloat shelfGain { "%.1f", "dB", -12.0f, 12.0f };
const qvParameterTypeExp highPassFrequency { "Hz", "%.0f", 20.0f, 6000.0f };
const qvParameterTypeExp lowPassFrequency { "Hz", "%.0f", 200.0f, 20000.0f };
const qvParameterTypeExp modRate { "Hz", "%.1f", 0.1f, 10.0f };
const qvParameterTypeExp freeDelayTime { "ms", "%.1f", 1.0f, 4000.0f };
const qvParameterTypeExp freeAnimationRate { "Hz", "%.1f", 0.1f, 20.0f };
const qvParameterTypeExp freeLfoRate { "Hz", "%.1f", 0.1f, 2.0f };
const AnimatedReverb::qvParameterTypeCompAttack attackTime;
const AnimatedReverb::qvParameterTypeCompRelease releaseTime;

struct Space
{
    float diffusion, size, tapBalance, lowTilt;
    float timeBoost; ///< small spaces need more feedback to ring as long
};

constexpr Space spaces[] {
    { 1.0f, 0.9f, 1.0f, 0.5f, 0.2f },    // Dense
    { 0.35f, 0.85f, 1.0f, 0.5f, 0.2f },  // Gritty
    { 0.0f, 0.8f, 1.0f, 0.5f, 0.2f },    // Loose
    { 0.4f, 0.42f, 0.45f, 0.5f, 0.4f },  // Roomy
    { 0.5f, 0.25f, 0.5f, 0.47f, 0.7f },  // Boxy
    { 0.65f, 0.2f, 0.35f, 0.5f, 0.7f },  // Cramped
    { 1.0f, 0.08f, 0.0f, 0.54f, 0.85f }, // Tiny
    { 0.1f, 0.08f, 0.0f, 0.54f, 0.85f }, // Nano
};

constexpr float longestDelaySeconds = 4.1f, crossfadeSeconds = 0.08f;
} // namespace

AnimatedReverb::AnimatedReverb (qvDSP_Parent* parent, HostContext* hostContext)
    : StereoEffect (parent, hostContext), pitch (parent, hostContext), compressor (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { pitchOnSlot, "PitchOn", "Pitch On", &types::onOff, 1.0f },
        { pitchAlgorithmSlot, "PitchAlgo", "Pitch Algorithm", &pitchAlgorithms, 0.0f },
        { pitchModeSlot, "PitchMode", "Pitch Mode", &pitchModes, 0.0f },
        { pitchDepthSlot, "PitchDepth", "Pitch Depth", &types::percent, 0.15f },
        { spaceModeSlot, "SpaceMode", "Space Mode", &spaceModes, 0.0f },
        { spaceDampSlot, "SpaceDamp", "Space Damp", &types::biPercent, 0.5f },
        { spaceTimeSlot, "SpaceTime", "Space Time", &types::percent, 0.6f },
        { preDelaySlot, "SpacePreDel", "Space Pre-Del", &types::preDelay, 0.0f },
        { lowSlot, "Low", "EQ Low", &shelfGain, 0.5f },
        { highSlot, "High", "EQ High", &shelfGain, 0.5f },
        { highPassSlot, "HP", "High Pass", &highPassFrequency, 0.0f },
        { lowPassSlot, "LP", "Low Pass", &lowPassFrequency, 1.0f },
        { modOnSlot, "RevModOn", "Mod On", &types::onOff, 1.0f },
        { modRateSlot, "RevModRate", "Mod Rate", &modRate, 0.5f },
        { modDepthSlot, "RevModDepth", "Mod Depth", &types::percent, 0.0f },
        { modStagesSlot, "RevModStages", "Mod Stages", &modStages, 0.9f },
        { delayOnSlot, "DelayOn", "Delay On", &types::onOff, 1.0f },
        { delayTimeSlot, "DelayTime", "Delay Time", &freeDelayTime, 0.4f },
        { delayFeedbackSlot, "DelayFdbk", "Delay Fdbk", &types::percent, 0.5f },
        { delayMixSlot, "DelayMix", "Delay Mix", &types::percent, 0.25f },
        { delaySyncSlot, "DelaySync", "Delay Sync", &types::onOff, 0.0f },
        { delayRoutingSlot, "DelayRouting", "Delay Input", &delayPoints, 0.5f },
        { delayCrossSlot, "DelayCross", "Delay Cross", &types::onOff, 0.0f },
        { animationOnSlot, "AniOn", "Animation On", &types::onOff, 1.0f },
        { animationModeSlot, "AniMode", "Animation Mode", &animationModes, 0.4f },
        { animationInvertSlot, "AniInv", "Animation Inv", &types::onOff, 0.0f },
        { animationRateSlot, "AniRate", "Animation Rate", &freeAnimationRate, 1.0f },
        { animationSyncSlot, "AniSync", "Animation Sync", &types::onOff, 0.0f },
        { animationDepthSlot, "AniDepth", "Animation Depth", &types::percent, 0.6f },
        { colourSlot, "AniColour", "Animation Color", &colours, 0.0f },
        { balanceSlot, "AniBalance", "Animation Balance", &types::biPercent, 0.5f },
        { smoothSlot, "AniSmooth", "Animation Smooth", &types::percent, 0.5f },
        { lfoOnSlot, "LFOOn", "LFO On", &types::onOff, 1.0f },
        { lfoTargetSlot, "LFOTarget", "LFO Target 1", &lfoTargets, 1.0f },
        { lfoTarget2Slot, "LFOTarget2", "LFO Target 2", &lfoTargets, 0.0f },
        { lfoDepthSlot, "LFODepth", "LFO Depth 1", &types::percent, 0.8f },
        { lfoDepth2Slot, "LFODepth2", "LFO Depth 2", &types::percent, 0.0f },
        { lfoInvertSlot, "LFOInv", "LFO Inv 1", &types::onOff, 1.0f },
        { lfoInvert2Slot, "LFOInv2", "LFO Inv 2", &types::onOff, 0.0f },
        { lfoRateSlot, "LFORate", "LFO Rate", &freeLfoRate, 0.11f },
        { lfoSyncSlot, "LFOSync", "LFO Notes", &types::onOff, 0.0f },
        { lfoModeSlot, "LFOMode", "LFO Trigger", &lfoModes, 1.0f },
        { lfoThresholdSlot, "LFOTriggerThresh", "LFO Thresh", &types::percent, 0.5f },
        { compOnSlot, "CompOn", "Comp On", &types::onOff, 1.0f },
        { compAttackSlot, "CompAttack", "Comp Attack", &attackTime, 0.3f },
        { compReleaseSlot, "CompRelease", "Comp Release", &releaseTime, 0.5f },
        { compDepthSlot, "CompDepth", "Comp Depth", &types::percent, 0.6f },
        { compRoutingSlot, "CompRouting", "Comp Routing", &compressorPoints, 0.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.4f },
        { widthSlot, "Width", "Width", &types::percent, 1.0f },
        { outputSlot, "Output", "Output", &types::dB12, 0.5f },
    };

    setParameterTable (table);
    addGlides (echo.feedback, echo.dry, echo.wet, echo.cross, animation.plainGain, animation.colouredGain, mix, width,
               output);
    addGains (compressorDrive, makeUp);
    compressor.setParameter (Compressor::ratioSlot, 1.0f);
    compressor.setParameter (Compressor::thresholdSlot, 1.0f);
    compressor.setParameter (Compressor::kneeSlot, 0.2f);
}

const void* AnimatedReverb::getData (uint32_t code, int64_t* size)
{
    switch (code)
    {
        case fourCC ("omtl"): return leftMeter.read (size);
        case fourCC ("omtr"): return rightMeter.read (size);
        case fourCC ("plck"): reading = trigger.readStrength(); break;
        case fourCC ("trig"): reading = trigger.readTrigger(); break;
        default: return StereoEffect::getData (code, size);
    }

    *size = sizeof (reading);
    return &reading;
}

bool AnimatedReverb::isTempoSynced (int64_t slot)
{
    return slot == delayTimeSlot || slot == animationRateSlot || slot == lfoRateSlot;
}

/** The modules within come last, so that they start with their settings in force. */
bool AnimatedReverb::prepare (HostContext* newContext)
{
    StereoEffect::prepare (newContext);
    pitch.prepare (newContext, sampleRate, blockSize);
    return compressor.prepare (newContext);
}

void AnimatedReverb::reset()
{
    work.resize (size_t (blockSize));
    echoReturns.resize (size_t (blockSize));
    network.prepare (sampleRate);
    preDelay.setup (sampleRate, 0.25f, crossfadeSeconds);
    echo.line.setup (sampleRate, longestDelaySeconds, crossfadeSeconds);
    animation.prepare (sampleRate);
    trigger.prepare (sampleRate);
    limiter = { timeCoefficient (1.0f / 148.41316f, sampleRate), timeCoefficient (1.0f / 66.68632f, sampleRate) };
    clear (lfoPhase, lfoIsTriggered);
}

void AnimatedReverb::settle()
{
    applyModulation();
    animation.plainGain.snap();
    animation.colouredGain.snap();
    network.settle();
    tone.prepare (sampleRate);
    rest (0);
}

void AnimatedReverb::rest (int)
{
    preDelay.snap();
    echo.line.snap();
    clear (leftMeter, rightMeter);
}

//==============================================================================
// What the LFO can move is not applied here, but read anew for each block.
void AnimatedReverb::apply (int slot, float v)
{
    if (slot >= spaceModeSlot && slot <= spaceTimeSlot)
        updateSpace();
    else if (slot >= delayOnSlot && slot <= delayCrossSlot)
        updateDelay();
    else if (slot >= animationModeSlot && slot <= smoothSlot)
        updateAnimation();
    else if (slot >= compOnSlot && slot <= compRoutingSlot)
        updateCompressor();

    switch (slot)
    {
        case pitchAlgorithmSlot: pitch.setAlgorithm (indexOf (slot)); break;
        case preDelaySlot: preDelay.setDelay (int (framesOf (slot))); break;

        // A shelf squares its amplitude, so these two reach twice the decibels shown. Stored sounds rely on that.
        case lowSlot: tone.lowAmplitude.target = gainOf (slot); break;
        case highSlot: tone.highAmplitude.target = gainOf (slot); break;

        case highPassSlot: tone.highPassCutoff = displayOf (slot); break;
        case lowPassSlot: tone.lowPassCutoff.target = displayOf (slot); break;
        case modStagesSlot: network.setModulationRouting (indexOf (slot)); break;
        case colourSlot: animation.setColour (indexOf (slot), ! isPlaying(), sampleRate); break;
        case lfoSyncSlot: isSet (slot) ? showAs (lfoRateSlot, cycleLengths) : showAs (lfoRateSlot, freeLfoRate); break;
        case mixSlot: mix.target = v * v; break;
        case widthSlot: width.target = v; break;
        case outputSlot: output.target = 4.0f * v * v; break;
        default: break;
    }
}

void AnimatedReverb::updateSpace()
{
    const Space& space = spaces[indexOf (spaceModeSlot)];
    const float time = valueOf (spaceTimeSlot);
    network.setSpace (space.size, space.diffusion);
    network.setTapBalance (space.tapBalance);
    network.setDecay (lerp (time, 1.0f, std::min (1.0f, 4.0f * time) * space.timeBoost), space.lowTilt,
                      1.0f - valueOf (spaceDampSlot));
}

void AnimatedReverb::updateDelay()
{
    const Stereo gains = balanceLaw (switched (delayOnSlot, delayMixSlot));
    echo.dry.target = gains[0];
    echo.wet.target = gains[1];
    echo.feedback.target = 0.999f * valueOf (delayFeedbackSlot) + 0.001f;
    echo.cross.target = isSet (delayCrossSlot) ? 1.0f : 0.0f;
    updateDelayTime();
    placeDelay();
}

/** A section fades out, changes its place and fades in again. True when it has just changed. */
template <typename Point>
bool AnimatedReverb::place (Point& point, LinearRamp& presence, int routingSlot)
{
    const auto wanted = Point (indexOf (routingSlot));
    const bool isNew = (! isPlaying() || presence.get() == 0.0f) && std::exchange (point, wanted) != wanted;
    presence.moveTo (point == wanted ? 1.0f : 0.0f, int (0.01f * sampleRate));

    if (! isPlaying())
        presence.snap();

    return isNew;
}

void AnimatedReverb::placeDelay()
{
    if (place (delayPoint, echo.presence, delayRoutingSlot))
        echo.line.clear(); // what it holds from in front of the compressor could be much too loud behind it
}

void AnimatedReverb::updateDelayTime()
{
    const bool isSynced = isSet (delaySyncSlot);
    isSynced ? showAs (delayTimeSlot, notes::echo) : showAs (delayTimeSlot, freeDelayTime);
    const float frames =
        isSynced ? notes::echo.getNumber (valueOf (delayTimeSlot)) * getSamplesPerBeat() : framesOf (delayTimeSlot);
    echo.line.setDelay (int (halvedToFit (frames, longestDelaySeconds * sampleRate)) - 1); // it is read before written
}

void AnimatedReverb::updateAnimation()
{
    isSet (animationSyncSlot) ? showAs (animationRateSlot, cycleLengths)
                              : showAs (animationRateSlot, freeAnimationRate);
    animation.setMode (indexOf (animationModeSlot), isSet (animationInvertSlot));
    animation.setSmoothing (cutoffAt (500.0f * std::exp (-5.521461f * valueOf (smoothSlot))));
}

void AnimatedReverb::updateCompressor()
{
    const bool isElsewhere = place (compressorPoint, compressorPresence, compRoutingSlot);
    compressor.setParameter (Compressor::attackSlot, 0.7f * valueOf (compAttackSlot) + 0.1f);
    compressor.setParameter (Compressor::releaseSlot, 0.4f * valueOf (compReleaseSlot) + 0.4f);

    const float decibels = 60.0f * switched (compOnSlot, compDepthSlot);
    compressorDrive.target = decibelsToGain (decibels);
    makeUp.target = getMakeUpFor (decibels);

    if (isElsewhere)
        makeUp.snap();
}

float AnimatedReverb::getMakeUpFor (float driveDecibels) const
{
    const bool isKeyed = compressorPoint == CompressorPoint::sidechain;
    const float remaining = decibelsToGain (std::min ((isKeyed ? 12.0f : 8.0f) - driveDecibels, 0.0f));
    const float gain = 1.0f / (remaining * (2.0f - remaining));
    return isKeyed ? std::min (gain, 12.0f) : gain;
}

/** The first decibels of a drive compress little. A make-up that came with them would burst out. */
void AnimatedReverb::holdMakeUpBack (int frames)
{
    if (compressorDrive.step == 0.0f)
        return;

    const float drive = compressorDrive.current + compressorDrive.step * float (frames);
    makeUp.step = std::min (makeUp.step, (getMakeUpFor (20.0f * std::log10 (drive)) - makeUp.current) / float (frames));
}

//==============================================================================
double AnimatedReverb::getLfoCycleBeats() const
{
    const float rate = valueOf (lfoRateSlot);
    return isSet (lfoSyncSlot) ? cycleLengths.getNumber (rate)
                               : host().tempo / (60.0 * freeLfoRate.toDisplayValue (rate));
}

void AnimatedReverb::advanceLfo (int frames)
{
    lfoPhase += frames * host().beatsPerSample / getLfoCycleBeats();
    lfoPhase = getLfoMode() == LfoMode::envelope ? std::min (lfoPhase, 1.0) : fraction (lfoPhase);
}

/** A rounded triangle from -1 to 1, or the envelope's ramp from 0 to 1. */
float AnimatedReverb::getLfoValue() const
{
    if (getLfoMode() == LfoMode::envelope)
        return float (lfoPhase);

    const auto phase = float (getLfoMode() == LfoMode::synced ? host().getPlaceInCycle (getLfoCycleBeats()) : lfoPhase);
    const float triangle = 1.0f - 2.0f * std::abs (bipolar (phase));
    return triangle * (2.0f - std::abs (triangle));
}

float AnimatedReverb::modulate (LfoTarget target, int switchSlot, float base) const
{
    for (const int route : { 0, 1 })
    {
        if (LfoTarget (indexOf (lfoTargetSlot + route)) != target || ! isSet (switchSlot))
            continue;

        const bool isRaised = target == LfoTarget::modRate && getLfoMode() != LfoMode::envelope;
        const float value = isRaised ? 0.5f * (getLfoValue() + 1.0f) : getLfoValue();
        const float depth = square (switched (lfoOnSlot, lfoDepthSlot + route));
        base = std::clamp (base + (isSet (lfoInvertSlot + route) ? -depth : depth) * value, 0.0f, 1.0f);
    }

    return base;
}

void AnimatedReverb::applyModulation()
{
    const auto depthOf = [this] (LfoTarget target, int switchSlot, int slot)
    { return modulate (target, switchSlot, switched (switchSlot, slot)); };

    pitch.setPitch (indexOf (pitchModeSlot), depthOf (LfoTarget::pitchDepth, pitchOnSlot, pitchDepthSlot));
    network.setModulation (modRate.toDisplayValue (modulate (LfoTarget::modRate, modOnSlot, valueOf (modRateSlot))),
                           0.01f * square (depthOf (LfoTarget::modDepth, modOnSlot, modDepthSlot)));
    animation.setDepth (depthOf (LfoTarget::animationDepth, animationOnSlot, animationDepthSlot),
                        modulate (LfoTarget::balance, animationOnSlot, valueOf (balanceSlot)));

    const float rate = modulate (LfoTarget::animationRate, animationOnSlot, valueOf (animationRateSlot));
    const bool isSynced = isSet (animationSyncSlot);
    const double beats = cycleLengths.getNumber (rate);
    animation.increment =
        isSynced ? host().beatsPerSample / beats : freeAnimationRate.toDisplayValue (rate) * inverseSampleRate;

    // An animation whose rate the player triggers keeps the tempo, but not the bar.
    const bool followsTrigger =
        LfoTarget (indexOf (lfoTargetSlot)) == LfoTarget::animationRate && getLfoMode() >= LfoMode::triggered;

    if (isSynced && ! followsTrigger)
        animation.phase = host().getPlaceInCycle (beats);
}

//==============================================================================
/** Echoes from in front of the network go round it, straight to the mix. */
void AnimatedReverb::feedNetwork (Block block)
{
    const auto branchOff = [&] (DelayPoint point)
    {
        for (size_t i = 0; point == delayPoint && i < size_t (block.frames); ++i)
        {
            const auto [dry, wet] = echo.process (work[i], point == DelayPoint::dry);
            work[i] = dry;
            echoReturns[i] = wet;
        }
    };

    for (int i = 0; i < block.frames; ++i)
    {
        work[size_t (i)] = block.read (i);
        echoReturns[size_t (i)] = Stereo {};
    }

    branchOff (DelayPoint::dry);
    pitch.process (work.data(), block.frames);
    branchOff (DelayPoint::pitched);
    network.process (work.data(), block.frames);
}

inline Stereo AnimatedReverb::echoAt (DelayPoint point, Stereo x)
{
    if (point != delayPoint)
        return x;

    const auto [dry, wet] = echo.process (x);
    return dry + wet;
}

/** A compressor that still held the driven level when the drive is taken back would silence the sound until its release
    has passed. */
inline float AnimatedReverb::nextDrive()
{
    const float before = compressorDrive.current, drive = compressorDrive.next();

    if (drive != before)
        compressor.scaleKey (drive / before);

    return drive;
}

/** In the pauses of the key the make-up gain acts alone, so a limiter follows it. */
inline Stereo AnimatedReverb::duck (Stereo x, Stereo key)
{
    x = compressor.compressKeyed (x, key * nextDrive()) * makeUp.next();
    return limiter.follow (peak (x)) > 0.5f ? x * (0.5f / limiter.state) : x;
}

inline Stereo AnimatedReverb::finishFrame (Stereo input, Stereo reverb, Stereo earlyEchoes)
{
    const float presence = compressorPresence.next();
    const auto compressAt = [&] (CompressorPoint point, Stereo x)
    {
        if (point != compressorPoint)
            return x;

        const bool isKeyed = point == CompressorPoint::sidechain;
        const Stereo y =
            isKeyed ? duck (x, input) : compressor.compressKeyed<true> (x, x * nextDrive()) * makeUp.next();
        return (1.0f - presence) * x + presence * y;
    };

    Stereo y = echoAt (DelayPoint::reverb, tone.process (preDelay.process (reverb)));
    y = echoAt (DelayPoint::animated, animation.process (y));

    const float wet = mix.next();
    y = narrowed (y * wet, 0.5f - 0.5f * width.next());
    y = compressAt (CompressorPoint::reverb, compressAt (CompressorPoint::sidechain, y));
    y = compressAt (CompressorPoint::mix, y + lerp (input, earlyEchoes, wet));
    return echoAt (DelayPoint::mix, y) * output.next();
}

void AnimatedReverb::render (Block block)
{
    if (block.controlPeriod > 0)
    {
        if (std::exchange (lfoIsTriggered, false))
            lfoPhase = 0.0;

        placeDelay();

        if (compressorPresence.get() == 0.0f)
            updateCompressor();

        applyModulation();
        advanceLfo (block.controlPeriod);
        tone.beginControlPeriod (controlStep, block.controlPeriod);
        pitch.beginControlPeriod (controlStep, block.controlPeriod);
        holdMakeUpBack (block.controlPeriod);
    }

    if (getLfoMode() >= LfoMode::triggered
        && trigger.process (block, 4.0f * square (valueOf (lfoThresholdSlot)) + 1.0f))
        lfoIsTriggered = true;

    feedNetwork (block);

    if (block.endsControlPeriod)
        network.endControlPeriod();

    for (int i = 0; i < block.frames; ++i)
    {
        const Stereo y = finishFrame (block.read (i), work[size_t (i)], echoReturns[size_t (i)]);
        leftMeter.feed (std::abs (y[0]));
        rightMeter.feed (std::abs (y[1]));
        block.write (i, y);
    }
}
} // namespace Belvik::Qz4M
