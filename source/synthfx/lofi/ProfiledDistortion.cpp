/*
 * Distorts a band of the input through up to three stages in series and puts the result back in
 * that band's place. A model is a column of values copied into the internal slots; writes to those
 * slots only mark them stale, and `render` rereads them before it makes sound. Audio runs in short
 * pieces that end at control ticks, where `tick` glides the drive, stage gains and split filters.
 * `followDrive` derives whatever depends on the slow drive. A model change fades the effect out,
 * loads while it is silent and fades in again.
 */
#include "synthfx/lofi/ProfiledDistortion.h"

#include "synthfx/lofi/DistortionModels.h"

namespace Belvik::Qz4M
{
namespace
{
qvParameterTypeExp wholeHertz (float min, float max) { return { "Hz", "%.0f", min, max }; }

// The order is fixed by the columns of `distortionModels` and by `modelOversamples`, which are
// indexed with the same number.
const qvParameterTypeString modelNames { "Amp Classic|Amp Heavy|Tubes|Transformer|Vinyl|Speaker|Diodes|Synth|Digital" };
// The position of a name is cast straight to `TubeStage::Curve`, so both orders must agree.
const qvParameterTypeString curveNames { "BiTube|Sine|Vinyl|Integrate|Differentiate|Uni-Tube+|Wrapped|Diodes" };
const auto splitFrequency = wholeHertz (5.0f, 20000.0f);
const auto smoothFrequency = wholeHertz (1000.0f, 20000.0f);
const auto stageFrequency = wholeHertz (20.0f, 20000.0f);
const auto lowShelfFrequency = wholeHertz (100.0f, 2000.0f);
const auto highShelfFrequency = wholeHertz (500.0f, 10000.0f);
const auto dcFrequency = wholeHertz (5.0f, 100.0f);
const qvParameterTypeFloat thresholdLevel { "%.2f", nullptr, -24.0f, 0.0f };
const qvParameterTypeFloat shelfLevel { "%.1f", "dB", -24.0f, 24.0f };
const qvParameterTypeFloat quality { "%.2f", "Hz", 0.0f, 1.0f };
const qvParameterTypeFloat differenceFrequency { "%.0f", "Hz", 10.0f, 200.0f };
const qvParameterTypeFloat bassFrequency { "%.2f", nullptr, 10.0f, 300.0f };
const qvParameterTypeFloat leakFrequency { "%.1f", "hz", 1.0f, 100.0f };

constexpr bool modelOversamples[] { true, true, true, false, false, true, true, false, true };
constexpr float fadeSeconds = 0.2f;
} // namespace

ProfiledDistortion::ProfiledDistortion (qvDSP_Parent* parent, HostContext* hostContext)
    : StereoEffect (parent, hostContext)
{
    // From the first stage's on switch to the integrator leak, these 53 rows follow the rows of
    // `distortionModels`. The unused and dummy rows hold their places there. The oversample row
    // comes later, so loading a model leaves it alone.
    static const ParameterDescriptor table[] {
        { depthSlot, "DistMasterDrive", "Distortion Depth", &types::percent, 0.0f },
        { varySlot, "DistVary", "Distortion Vary", &types::percent, 0.0f },
        { modelSlot, "DistModel", "Distortion Model", &modelNames, 0.0f },
        { mixSlot, "DistMix", "Distortion Mix", &types::percent, 1.0f },
        { lowCutSlot, "DistSplitHP", "Distortion Input HP", &splitFrequency, 0.0f },
        { highCutSlot, "DistSplitLP", "Distortion Input LP", &splitFrequency, 1.0f },
        { smoothSlot, "DistSmooth", "Distortion Smooth", &smoothFrequency, 1.0f },
        { depthOffsetSlot, "DistDepthOffset", "Distortion Depth Offset", &types::percent, 1.0f },
        { slotOf (0, stageOn), "DistTube1On", "DistTube1On", &types::onOff, 0.0f },
        { slotOf (0, stageDrive), "DistTube1Drive", "DistTubeDrive", &types::percent, 0.0f },
        { slotOf (0, stageSoftness), "DistTube1Soft", "DistTubePoint", &types::percentFine, 0.0f },
        { slotOf (0, stageBias), "DistTube1Bias", "DistTubeDepth", &types::biPercent, 0.5f },
        { slotOf (0, stageCompensation), "DistTube1VolComp", "DistTube1VolComp", &types::percent, 0.0f },
        { slotOf (0, stageLowPass), "DistTube1OutLPFreq", "DistTube1OutLPFreq", &stageFrequency, 1.0f },
        { slotOf (0, stageVolume), "DistTube1OutVol", "DistTube1OutVol", &types::dB0, 1.0f },
        { slotOf (0, stageThreshold), "DistTube1VolCompThresh", "DistTube1VolCompThresh", &thresholdLevel, 0.0f },
        { "DistTube1Unused", "DistTube1Unused", &types::percent, 1.0f },
        { slotOf (1, stageOn), "DistTube2On", "DistTube2On", &types::onOff, 0.0f },
        { slotOf (1, stageDrive), "DistTube2Drive", "DistTubeDrive", &types::percent, 0.0f },
        { slotOf (1, stageSoftness), "DistTube2Soft", "DistTubePoint", &types::percentFine, 0.0f },
        { slotOf (1, stageBias), "DistTube2Bias", "DistTubeDepth", &types::biPercent, 0.5f },
        { slotOf (1, stageCompensation), "DistTube2VolComp", "DistTube2VolComp", &types::percent, 0.0f },
        { slotOf (1, stageLowPass), "DistTube2OutLPFreq", "DistTube2OutLPFreq", &stageFrequency, 1.0f },
        { slotOf (1, stageVolume), "DistTube2OutVol", "DistTube2OutVol", &types::dB0, 1.0f },
        { slotOf (1, stageThreshold), "DistTube2VolCompThresh", "DistTube2VolCompThresh", &thresholdLevel, 0.0f },
        { "DistTube2Unused", "DistTube2Unused", &types::percent, 1.0f },
        { slotOf (lastStage, stageOn), "DistTube3On", "DistTube3On", &types::onOff, 1.0f },
        { slotOf (lastStage, stageDrive), "DistTube3Drive", "DistTube3Drive", &types::percent, 0.0f },
        { slotOf (lastStage, stageSoftness), "DistTube3Soft", "DistTube3Soft", &types::percentFine, 0.0f },
        { slotOf (lastStage, stageBias), "DistTube3Bias", "DistTube3Bias", &types::biPercent, 0.5f },
        { slotOf (lastStage, stageCompensation), "DistTube3VolComp", "DistTube3VolComp", &types::percent, 0.0f },
        { slotOf (lastStage, stageLowPass), "DistTube3OutLPFreq", "DistTube3OutLPFreq", &stageFrequency, 1.0f },
        { slotOf (lastStage, stageVolume), "DistTube3OutVol", "DistTube3OutVol", &types::dB0, 1.0f },
        { preLowShelfSlot + shelfFrequency, "DistTube3PreLoShelfFreq", "DistTube3PreLoShelfFreq", &lowShelfFrequency,
          0.5f },
        { preLowShelfSlot + shelfGain, "DistTube3PreLoShelfGain", "DistTube3PreLoShelfGain", &shelfLevel, 0.5f },
        { preLowShelfSlot + shelfQ, "DistTube3PreLoShelfQ", "DistTube3PreLoShelfQ", &quality, 0.5f },
        { preHighShelfSlot + shelfFrequency, "DistTube3PreHiShelfFreq", "DistTube3PreHiShelfFreq", &highShelfFrequency,
          1.0f },
        { preHighShelfSlot + shelfGain, "DistTube3PreHiShelfGain", "DistTube3PreHiShelfGain", &shelfLevel, 0.5f },
        { preHighShelfSlot + shelfQ, "DistTube3PreHiShelfQ", "DistTube3PreHiShelfQ", &quality, 0.27f },
        { postLowShelfSlot + shelfFrequency, "DistTube3PostLoShelfFreq", "DistTube3PostLoShelfFreq", &lowShelfFrequency,
          1.0f },
        { postLowShelfSlot + shelfGain, "DistTube3PostLoShelfGain", "DistTube3PostLoShelfGain", &shelfLevel, 0.5f },
        { postLowShelfSlot + shelfQ, "DistTube3PostLoShelfQ", "DistTube3PostLoShelfQ", &quality, 0.27f },
        { postHighShelfSlot + shelfFrequency, "DistTube3PostHiShelfFreq", "DistTube3PostHiShelfFreq",
          &highShelfFrequency, 1.0f },
        { postHighShelfSlot + shelfGain, "DistTube3PostHiShelfGain", "DistTube3PostHiShelfGain", &shelfLevel, 0.5f },
        { postHighShelfSlot + shelfQ, "DistTube3PostHiShelfQ", "DistTube3PostHiShelfQ", &quality, 0.27f },
        { lastThresholdSlot, "DistTube3VolCompThresh", "DistTube3VolCompThresh", &thresholdLevel, 0.0f },
        { curveSlot, "DistTube3Mode", "DistTube3Mode", &curveNames, 0.0f },
        { sidesDifferSlot, "DistTube3SineStereo", "DistTube3SineStereo", &types::onOff, 0.0f },
        { shelfLinkSlot, "DistLowShelfMasterLink", "DistLowShelfMasterLink", &types::percent, 0.0f },
        { differenceSlot, "DistTube3DiffHPFreq", "DistTube3DiffHPFreq", &differenceFrequency, 0.0f },
        { "DistTube3Dummy6", "DistTube3Dummy6", &types::percent, 0.0f },
        { "DistTube3Dummy7", "DistTube3Dummy7", &types::percent, 0.0f },
        { "DistTube3Dummy8", "DistTube3Dummy8", &types::percent, 0.0f },
        { "DistTube3Dummy9", "DistTube3Dummy9", &types::percent, 0.0f },
        { "DistTube3Dummy10", "DistTube3Dummy10", &types::percent, 0.0f },
        { outputSlot, "DistOutGain", "DistOutGain", &types::dB6, 0.708f },
        { dcSlot, "DistDCFreq", "DistDCFreq", &dcFrequency, 0.0f },
        { stageQSlot, "DistOutLPQ", "DistOutLPQ", &quality, 0.7f },
        { bassFrequencySlot, "DistAddLPFreq", "DistAddLPFreq", &bassFrequency, 0.0f },
        { bassGainSlot, "DistAddLPGain", "DistAddLPGain", &types::dB6, 0.0f },
        { leakSlot, "DistIntegratorLeak", "DistIntegratorLeak", &leakFrequency, 0.0f },
        { oversampleSlot, "DistOversample", "DistOversample", &types::onOff, 1.0f },
        { "DistDummy6", "DistDummy6", &types::percent, 0.0f },
        { "DistDummy7", "DistDummy7", &types::percent, 0.0f },
        { "DistDummy8", "DistDummy8", &types::percent, 0.0f },
        { "DistDummy9", "DistDummy9", &types::percent, 0.0f },
        { "DistDummy10", "DistDummy10", &types::percent, 0.0f },
        { "DistDummy11", "DistDummy11", &types::percent, 0.0f },
        { "DistDummy12", "DistDummy12", &types::percent, 0.0f },
        { "DistDummy13", "DistDummy13", &types::percent, 0.0f },
        { "DistDummy14", "DistDummy14", &types::percent, 0.0f },
        { "DistWriteAction", "DistWriteAction", &types::onOff, 0.0f },
    };

    setParameterTable (table, depthOffsetSlot);
    addGlides (lowCutBypass, smoothing, mix);
}

void ProfiledDistortion::reset()
{
    // With both frame counters at zero, the first tick comes before any sound and draws a new
    // wander.
    clear (stages[0], stages[1], stages[2], diodes, bass, smoother, framesToTick, framesToWander, drive, slowDrive,
           fadeGain);
    tickLength = makeControlClock (sampleRate).period;
    // Equals a cutoff near 16 Hz, so for most audible input this filter acts as an integrator.
    diodes.bass.coefficient = 100.0f / sampleRate;
    wanderFactor = 1.0f;
    fade = Fade::in;
    // The first fade takes a quarter of the usual time, 0.05 s, or 2400 frames at 48000 Hz.
    fadeStep = 4.0f / (fadeSeconds * sampleRate);
}

void ProfiledDistortion::apply (int slot, float v)
{
    switch (slot)
    {
        case depthSlot:
        case depthOffsetSlot: drive.target = valueOf (depthSlot) * valueOf (depthOffsetSlot); break;
        case mixSlot: mix.target = v; break;
        case lowCutSlot:
            // The slot's range starts at 5 Hz, but the filter is never aimed below 30 Hz. At the
            // bottom of the range the bypass takes over: a value of 0.02 still mixes in 60% of the
            // uncut signal, and 0.05 none.
            lowCut.wantedHertz = std::max (30.0f, displayOf (slot));
            lowCutBypass.target = std::max (0.0f, 1.0f - 20.0f * v);
            break;
        case highCutSlot: highCut.wantedHertz = displayOf (slot); break;
        case smoothSlot: smoothing.target = cutoffOf (slot); break;
        // Vary and model also land here but need no mark, because `tick` and `followModel` read
        // them directly.
        default: isStale = isStale || slot >= firstStageSlot;
    }
}

void ProfiledDistortion::settle()
{
    const int wantedModel = indexOf (modelSlot);

    // Loading a model anew would take back what inner slots were set to in silence.
    if (std::exchange (model, wantedModel) != wantedModel || isPreparing())
        loadModel();

    // This also aims the stage gains through `followDrive`, so it has to run before they are
    // snapped below.
    readInternalSlots (true);
    lowCut.hertz = lowCut.wantedHertz;
    highCut.hertz = highCut.wantedHertz;
    designSplit (true);

    for (auto& stage : stages)
        stage.snapGains();
}

// Without sound the drive jumps to its target, while the values that `tick` glides take one step
// for each call.
void ProfiledDistortion::rest (int)
{
    drive.snap();
    tick();
}

void ProfiledDistortion::loadModel()
{
    // Rows map to slots by position alone, so a slot added among the internal ones needs a row at
    // the same place in the table.
    for (int row = 0; row < int (std::size (distortionModels)); ++row)
        setParameter (firstStageSlot + row, distortionModels[row][model]);

    mayOversample = modelOversamples[model];
}

void ProfiledDistortion::readStage (int index, bool reset)
{
    const int first = slotOf (index, stageOn);
    const float uncompensated = 1.0f - valueOf (first + stageCompensation);

    TubeStage::Settings settings;
    settings.isOn = valueOf (first + stageOn) > 0.5f;
    settings.isFiltered = valueOf (first + stageLowPass) < 1.0f;
    // Only the last stage can oversample, and both the model and the slot must allow it.
    settings.oversamples = index == lastStage && mayOversample && valueOf (oversampleSlot) > 0.5f;
    settings.sidesDiffer = valueOf (sidesDifferSlot) > 0.5f;
    settings.curve = index == lastStage ? TubeStage::Curve (indexOf (curveSlot)) : TubeStage::biTube;
    settings.drive = valueOf (first + stageDrive);
    settings.softness = valueOf (first + stageSoftness);
    settings.bias = bipolar (valueOf (first + stageBias));
    settings.volume = square (valueOf (first + stageVolume));
    // The first two stages keep their threshold right after the volume. In the last stage the
    // shelves take that place, so its threshold has a slot of its own.
    settings.compensationThreshold = gainOf (index == lastStage ? lastThresholdSlot : first + stageThreshold);
    // Full compensation gives an exponent of 1 and none gives 101. The cube packs the strong
    // settings near the top: 0.765, as in the first model, gives about 2.3.
    settings.compensationExponent = 1.0f + 100.0f * uncompensated * uncompensated * uncompensated;
    settings.leak = 1.0f - cutoffOf (leakSlot);
    settings.differenceCoefficient = cutoffOf (differenceSlot);

    TubeStage& stage = stages[index];
    stage.configure (settings);
    stage.gainGlide = cutoffAt (5.0f);
    stage.dcBlocker.coefficient = cutoffOf (dcSlot);
    stage.lowPass.setLowPass (reset, displayOf (first + stageLowPass), qualityOf (stageQSlot), 1.0f, sampleRate);
}

void ProfiledDistortion::readInternalSlots (bool reset)
{
    for (int index = 0; index <= lastStage; ++index)
        readStage (index, reset);

    // The high shelves do not depend on the drive and are designed only here. The low shelves do,
    // and are left to `followDrive`.
    for (const auto& [shelf, slot] :
         { std::pair { &preHighShelf, preHighShelfSlot }, { &postHighShelf, postHighShelfSlot } })
        shelf->setHighShelf (reset, displayOf (slot), gainOf (slot + shelfGain), qualityOf (slot + shelfQ), 1.0f,
                             sampleRate);

    const auto envelopeCoefficient = [this] (float slowness)
    { return timeCoefficient (std::exp (12.0f * slowness - 12.0f), sampleRate); };
    // Valid only after the loop above has configured the last stage.
    const float softness = stages[lastStage].getSettings().softness;
    // The offset of 0.1 makes the second side's time exp(1.2), about 3.3 times, shorter than the
    // first's at any softness, so the two envelopes move apart.
    diodes.envelopeCoefficients = Stereo { envelopeCoefficient (softness), envelopeCoefficient (softness - 0.1f) };
    // The diode curve skips the shelves, which leaves the low shelf slots free to set its own low
    // cuts.
    diodes.lowCut.setHighPass (reset, displayOf (preLowShelfSlot), qualityOf (preLowShelfSlot + shelfQ), 1.0f,
                               sampleRate);
    diodes.outputLowCut.coefficient = cutoffOf (postLowShelfSlot);

    // The usual slot value of 0.708 squares to about 0.5, so the factor of 2 brings it to unity
    // gain.
    outputGain = 2.0f * square (valueOf (outputSlot));
    bassGain = 2.0f * square (valueOf (bassGainSlot));
    bass.coefficient = cutoffOf (bassFrequencySlot);

    isStale = false;
    // Comes last because it counts the stages that are on and aims their gains, which needs the
    // new settings.
    followDrive (reset);
}

/** The low shelves come in with the first part of the drive, and the stages share it as factors. */
void ProfiledDistortion::followDrive (bool reset)
{
    // With a link of 0.2, a slow drive of 0.05 gives a quarter of the shelf: 12 dB becomes 3 dB.
    // The comparison also keeps a link of zero from being divided by.
    const float link = valueOf (shelfLinkSlot), shelfShare = slowDrive >= link ? 1.0f : slowDrive / link;

    for (const auto& [shelf, slot] :
         { std::pair { &preLowShelf, preLowShelfSlot }, { &postLowShelf, postLowShelfSlot } })
        shelf->setLowShelf (reset, displayOf (slot), decibelsToGain (shelfShare * displayOf (slot + shelfGain)),
                            qualityOf (slot + shelfQ), 1.0f, sampleRate);

    // The fourth power keeps the diodes dark for long: half drive opens the filter to about 1219
    // Hz, full drive to 12000 Hz.
    diodes.outputHighCut.coefficient = cutoffAt (500.0f + 11500.0f * square (square (slowDrive)));

    const auto stagesOn = std::count_if (std::begin (stages), std::end (stages),
                                         [] (const auto& stage) { return stage.getSettings().isOn; });
    // The root keeps the product of the shares equal to the drive. With three stages on, 0.125
    // becomes 0.5 for each. With one stage or none the drive is used as it is, which also avoids
    // dividing by zero.
    const float share = stagesOn > 1 ? std::pow (slowDrive, 1.0f / float (stagesOn)) : slowDrive;

    for (auto& stage : stages)
        stage.aimGains (share);
}

void ProfiledDistortion::designSplit (bool reset)
{
    lowCut.biquad.setHighPass (reset, lowCut.hertz, 0.5f, 1.0f, sampleRate);
    highCut.biquad.setLowPass (reset, highCut.hertz, 0.5f, 1.0f, sampleRate);
}

void ProfiledDistortion::tick()
{
    // One step has to cover `tickLength` frames, so the cutoff is scaled by that number. The
    // result is a glide of about 1 Hz whatever the tick length.
    const float glide = cutoffAt (float (tickLength));
    framesToTick = tickLength;

    if ((framesToWander -= tickLength) <= 0)
    {
        // At full vary a draw of 1 lowers the drive to 40%. The wander length is counted in
        // frames, hence the sample rate here and the subtraction of `tickLength` above.
        wanderFactor = 1.0f - dice.nextUnipolar() * 0.6f * valueOf (varySlot);
        framesToWander = dice.drawWanderLength (sampleRate);
    }

    for (auto& stage : stages)
        stage.glide (glide);

    if (approach (slowDrive, drive.target * wanderFactor, glide))
        followDrive (false);

    // Stored first, because calling it on the right of `||` would leave the low cut standing still
    // while the high cut moves.
    const bool lowCutMoved = approach (lowCut.hertz, lowCut.wantedHertz, glide);

    if (approach (highCut.hertz, highCut.wantedHertz, glide) || lowCutMoved)
        designSplit (false);
}

// Runs once per control block. The model index is taken when the fade out begins; if the slot
// changes again during the fade, that change waits until the fade is idle and then starts a new
// round.
void ProfiledDistortion::followModel()
{
    if (fade == Fade::dry && --dryBlocks == 0)
    {
        // The gain is zero at this point, so the jump in settings is not heard. `render` rereads
        // the stale slots right after this call, before the first frame of the fade in.
        loadModel();
        fade = Fade::in;
        fadeStep = 1.0f / (fadeSeconds * sampleRate);
    }
    else if (fade == Fade::idle && model != indexOf (modelSlot))
    {
        model = indexOf (modelSlot);
        fade = Fade::out;
        fadeStep = -1.0f / (fadeSeconds * sampleRate);
    }
}

// Called once per frame. A finished fade in turns idle; a finished fade out turns dry and holds
// zero until `followModel` has counted three control blocks. Clamping at the end removes the
// rounding error of the summed steps.
inline float ProfiledDistortion::nextFadeGain()
{
    fadeGain += fadeStep;

    if ((fade == Fade::in && fadeGain >= 1.0f) || (fade == Fade::out && fadeGain <= 0.0f))
    {
        fadeGain = fade == Fade::in ? 1.0f : 0.0f;
        fade = fade == Fade::in ? Fade::idle : Fade::dry;
        fadeStep = 0.0f;
        dryBlocks = 3;
    }

    return fadeGain;
}

void ProfiledDistortion::runDiodes (FrameRun& run)
{
    const auto& settings = stages[lastStage].getSettings();
    // The buzz reaches its full level at a slow drive of 0.2; at 0.1 it is half as loud.
    const float level = 6.0f * settings.volume * settings.drive * std::min (1.0f, 5.0f * slowDrive);

    run.transform (
        [&] (Stereo x)
        {
            // `before` must be read before `lowPass` moves the state on. The sign of the
            // integrated signal sets the polarity of the buzz, so it flips far less often on high
            // harmonics than the input does.
            const Stereo y = diodes.lowCut.processFixed (x), before = diodes.bass.state, now = diodes.bass.lowPass (y);
            diodes.envelope += (magnitude (y) - diodes.envelope) * diodes.envelopeCoefficients;
            // A square wave as loud as the envelope: the input gives only its sign and its level.
            Stereo buzz = withSignOf (now, diodes.envelope);

            if (settings.oversamples)
                buzz = 0.5f * (buzz + withSignOf (before + now, diodes.envelope));

            return x + diodes.outputHighCut.lowPass (diodes.outputLowCut.highPass (buzz)) * level;
        });
}

/** A groove holds mid and side, and a loud mid pinches the needle into the side. */
void ProfiledDistortion::runGroove (FrameRun& run)
{
    TubeStage& stage = stages[lastStage];
    // Uses the bias as glided by the stage, not the one in the settings, and holds the drive
    // steady for the whole run.
    const float pinch = 2.0f * stage.getBias() * stage.getSettings().drive * drive.current;
    // Multiplying by the magnitude squares the mid but keeps its sign: -0.5 becomes -0.25. The
    // stage then shapes mid and side as if they were left and right, until the last line turns
    // them back.
    run.transform ([=] (Stereo x) { return Stereo { mid (x), side (x) + pinch * mid (x) * std::abs (mid (x)) }; });
    stage.shape (run, drive);
    run.transform ([] (Stereo x) { return fromMidSide (x[0], x[1]); });
}

void ProfiledDistortion::runLastStage (FrameRun& run)
{
    TubeStage& stage = stages[lastStage];
    const auto curve = stage.getSettings().curve;

    // The diodes bring their own filters and add to the signal instead of replacing it, so shelves
    // and low-pass are left out.
    if (curve == TubeStage::diodes)
        return runDiodes (run);

    run.filter (preLowShelf, preHighShelf);
    // A copy, since the shaping below overwrites the run and the differentiating curve still needs
    // the unshaped signal.
    const FrameRun emphasised = run;
    curve == TubeStage::vinyl ? runGroove (run) : stage.shape (run, drive);

    if (stage.getSettings().isFiltered)
        run.filter (postHighShelf, postLowShelf, stage.lowPass);
    else
        run.filter (postHighShelf, postLowShelf);

    // A differentiated signal does not turn into the plain one at low drive, so it is blended in:
    // half at a slow drive of 0.25, fully from 0.5.
    if (curve == TubeStage::differentiate)
        for (int i = 0; i < run.length; ++i)
            run.frames[i] = lerp (emphasised.frames[i], run.frames[i], std::min (1.0f, 2.0f * slowDrive));
}

void ProfiledDistortion::renderRun (Block block, int start, int length)
{
    FrameRun band (block, start, length);
    // The low cut runs even when bypassed, which keeps its state current for the moment the bypass
    // opens.
    band.transform (
        [this] (Stereo x)
        { return highCut.biquad.processFixed (lerp (lowCut.biquad.processFixed (x), x, lowCutBypass.next())); });

    // `band` has to stay unshaped, because the last loop subtracts it.
    FrameRun shaped = band;

    for (auto* stage : { &stages[0], &stages[1] })
    {
        if (stage->getSettings().isOn)
        {
            stage->shape (shaped, drive);
            stage->filter (shaped);
        }
    }

    if (stages[lastStage].getSettings().isOn)
        runLastStage (shaped);

    for (int i = 0; i < length; ++i)
    {
        const Stereo x = block.read (start + i);
        smoother.coefficient = smoothing.next();
        const Stereo wet = smoother.lowPass (shaped.frames[i]) * outputGain + bass.lowPass (x) * bassGain;
        // Full strength is reached at a drive of 0.1, so a drive of zero leaves the input
        // untouched. `drive` moves on here, one step a frame, after the stages have been given it
        // for the same run.
        const float amount = std::min (1.0f, 10.0f * drive.next()) * nextFadeGain() * mix.next();
        // Swaps the band for its distorted version and leaves what the split filters removed in
        // place, apart from their phase shift.
        block.write (start + i, x + amount * (wet - band.frames[i]));
    }
}

void ProfiledDistortion::render (Block block)
{
    if (block.controlPeriod > 0)
    {
        // Has to come before the stale check, so that a freshly loaded model is read in the same
        // block.
        followModel();
        drive.begin (std::min (4.0f * inverseSampleRate, controlStep), block.controlPeriod); // slower than other glides
    }

    if (isStale)
        readInternalSlots (false);

    for (int start = 0, length = 0; start < block.frames; start += length, framesToTick -= length)
    {
        if (framesToTick <= 0)
            tick();

        // `tick` has refilled the counter, so a piece is never empty. With 40 frames left to a
        // tick and ticks of 64, a block of 100 splits into 40 and 60 if `longest` allows it, and
        // the remaining 4 carry over to the next block.
        length = std::min ({ block.frames - start, framesToTick, FrameRun::longest });
        renderRun (block, start, length);
    }
}
} // namespace Belvik::Qz4M
