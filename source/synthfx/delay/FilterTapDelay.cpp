#include "synthfx/delay/FilterTapDelay.h"

#include "synthfx/core/TimeTypes.h"
#include "synthfx/dsp/Generators.h"

namespace Belvik::Qz4M
{
namespace
{
constexpr float longestSeconds = 4.0f;

bool isFreeTimeLinked (float v) { return v > 0.99f; }

const auto freeTime = secondsRange (0.05f, longestSeconds);
const FilterTapDelay::qvParameterTypeFbkDel freeFeedbackTime { "s",      nullptr,         0.05f, longestSeconds,
                                                               "Linked", isFreeTimeLinked };
const qvParameterTypeNumberList syncedFeedbackTime { "16|8T|16D|8|4T|8D|4|2T|4D|2|1T|3/4|4/4|5/4|6/4|7/4|8/4|Linked",
                                                     notes::delayBeats };
const qvParameterTypeString modModes { "Off|Sine|Square|S&H|Saw|Pitch" };
const qvParameterTypePower modRate { "%.3f", "Hz", 0.0f, 50.0f, 4.0f };
const qvParameterTypeFloat semitones { "%+.2f", nullptr, -12.0f, 12.0f };
const qvParameterTypeFloat shareOfTime { "%.2f", "%", 0.0f, 100.0f };
const qvParameterTypeString polarities { "+|-" };
const qvParameterTypeString filterModes { "Off|Lowpass|Bandpass|Highpass" };

/** -1 to 1, fine around the middle. */
float signedSquare (float v) { return bipolar (v) * std::abs (bipolar (v)); }
} // namespace

void FilterTapDelay::Reader::snap()
{
    current = previous = wanted;
    share.snap();
}

void FilterTapDelay::Reader::beginControlPeriod (float controlStep, int frames)
{
    if (share.current == 1.0f && wanted != current)
    {
        previous = std::exchange (current, wanted);
        share.current = 0.0f;
    }

    share.begin (controlStep, frames);
}

inline float FilterTapDelay::Reader::read (const LongRing<float>& line)
{
    return share.step == 0.0f ? line.at (current) : lerp (line.at (previous), line.at (current), share.next());
}

//==============================================================================
void FilterTapDelay::FilterTap::restart()
{
    clear (poles, previousInput, level.current);
    mode = wantedMode;
    reader.snap();
    pan.snap();
    isSilent = false;
}

void FilterTapDelay::FilterTap::beginControlPeriod (float controlStep, int frames, float sweep)
{
    if (std::abs (wantedLevel) + std::abs (level.current) < 1.0e-8f)
    {
        isSilent = true;
        return;
    }

    if (isSilent)
        restart();

    // A tap changes its filter only once it has faded out.
    if (mode != wantedMode && std::abs (level.current) < 0.01f)
    {
        mode = wantedMode;
        clear (poles, previousInput);
    }

    // Only together: a frequency that is stable with one damping may explode with another.
    damping = wantedDamping;
    follow (sweep);
    const float makeUp = (0.8f * damping + 0.2f) * (mode == highPass ? 1.0f - 0.2f * square (sweptFrequency) : 0.5f);
    level.target = mode != wantedMode ? 0.0f : (mode == off ? wantedLevel : wantedLevel * makeUp);
    level.begin (controlStep, frames);
    pan.begin (controlStep, frames);
    reader.beginControlPeriod (controlStep, frames);
}

void FilterTapDelay::FilterTap::follow (float sweep)
{
    sweptFrequency = std::min (1.9f - 0.8f * damping, frequency * sweep);
}

inline float FilterTapDelay::FilterTap::filter (float x)
{
    const float input = mode == highPass ? x : x + std::exchange (previousInput, x);
    const float high = poles.process (input, sweptFrequency, damping);
    return mode == lowPass ? poles.low : (mode == bandPass ? poles.band : high);
}

inline Stereo FilterTapDelay::FilterTap::next (const LongRing<float>& line)
{
    const float x = reader.read (line), right = pan.next();
    return Stereo { 1.0f - right, right } * ((mode == off ? x : filter (x)) * level.next());
}

//==============================================================================
void FilterTapDelay::Modulator::movePhase()
{
    if ((phase += increment) >= 1.0f)
    {
        phase -= 1.0f;
        previousRandom = std::exchange (nextRandom, randomUnipolar());
    }
}

/** 0 to 1. The modes are named after the course of the pitch, which is the slope of these waves. */
float FilterTapDelay::Modulator::getWave (int ofMode) const
{
    const float triangle = 1.0f - std::abs (bipolar (phase));

    switch (ofMode)
    {
        case square: return triangle;
        case sampleAndHold: return lerp (previousRandom, nextRandom, phase);
        case saw: return bipolar (phase) * bipolar (phase);
        default: return smoothStep (triangle);
    }
}

/** Two heads half a window apart; each is silent while it jumps back. */
float FilterTapDelay::Modulator::shiftPitch()
{
    const float window = 2.0f * halfWindow;
    pitchOffset += 1.0f - lerp (speed, 1.0f / speed, getWave (pitch));
    pitchOffset += pitchOffset < 0.0f ? window : (pitchOffset >= window ? -window : 0.0f);
    const float otherOffset = pitchOffset + (pitchOffset < halfWindow ? halfWindow : -halfWindow);
    return lerp (line.read (pitchOffset), line.read (otherOffset),
                 smoothStep (std::abs (pitchOffset / halfWindow - 1.0f)));
}

inline float FilterTapDelay::Modulator::process (float x, float fedBack)
{
    const float reach = depth.next(), direct = x + fedBack;
    line.write (direct); // also while off, so that a mode finds recent input

    if (mode.from == off && mode.to == off)
        return direct;

    movePhase();

    const auto hear = [&] (int inMode)
    { return inMode == off ? direct : (inMode == pitch ? shiftPitch() : line.read (reach * getWave (inMode))); };

    const float y = hear (mode.from);
    return mode.to == mode.from ? y : lerp (y, hear (mode.to), mode.next());
}

//==============================================================================
FilterTapDelay::FilterTapDelay (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { syncSlot, "Sync", "Sync", &types::onOff, 1.0f },
        { timeSlot, "MasterDelay", "Delay", &notes::delay, 0.567f },
        { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.5f },
        { feedbackTimeSlot, "FeedbackDelay", "Feedback Delay", &syncedFeedbackTime, 1.0f },
        { lowCutSlot, "LowCut", "Low Cut", &types::lowCut, 0.0f },
        { highCutSlot, "HighCut", "High Cut", &types::highCut, 1.0f },
        { modModeSlot, "ModMode", "Delay Mod", &modModes, 0.0f, nullptr, 2 },
        { modRateSlot, "ModRate", "Mod Rate", &modRate, 0.5f },
        { modDepthSlot, "ModDepth", "Mod Depth", &types::biPercent, 0.5f },
        { cutoffSlot, "MasterCutoff", "Cutoff", &types::biPercent, 0.5f },
        { cutoffRateSlot, "CutoffRate", "Cutoff Rate", &types::lfoRate, 0.5f },
        { cutoffDepthSlot, "CutoffDepth", "Cutoff Depth", &types::percent, 0.0f },
        { resonanceSlot, "MasterReso", "Resonance", &types::biPercent, 0.5f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.33f },
        { slotOf (0, tapOn), "Tap1", "Tap 1", &types::onOff, 1.0f },
        { slotOf (0, tapDelay), "Tap1Delay", "Tap 1 Delay", &shareOfTime, 0.125f },
        { slotOf (0, tapLevel), "Tap1Level", "Tap 1 Level", &types::dB12, 0.5f },
        { slotOf (0, tapPhase), "Tap1Phase", "Tap 1 Phase", &polarities, 0.0f },
        { slotOf (0, tapPan), "Tap1Pan", "Tap 1 Pan", &types::pan, 0.0f },
        { slotOf (0, tapFilter), "Tap1Filter", "Tap 1 Filter", &filterModes, 0.67f, nullptr, 2 },
        { slotOf (0, tapCutoff), "Tap1Cutoff", "Tap 1 Cutoff", &types::eqMid, 0.2f },
        { slotOf (0, tapResonance), "Tap1Reso", "Tap 1 Resonance", &types::percent, 0.7f },
        { slotOf (1, tapOn), "Tap2", "Tap 2", &types::onOff, 1.0f },
        { slotOf (1, tapDelay), "Tap2Delay", "Tap 2 Delay", &shareOfTime, 0.25f },
        { slotOf (1, tapLevel), "Tap2Level", "Tap 2 Level", &types::dB12, 0.5f },
        { slotOf (1, tapPhase), "Tap2Phase", "Tap 2 Phase", &polarities, 0.0f },
        { slotOf (1, tapPan), "Tap2Pan", "Tap 2 Pan", &types::pan, 0.25f },
        { slotOf (1, tapFilter), "Tap2Filter", "Tap 2 Filter", &filterModes, 0.67f, nullptr, 2 },
        { slotOf (1, tapCutoff), "Tap2Cutoff", "Tap 2 Cutoff", &types::eqMid, 0.3f },
        { slotOf (1, tapResonance), "Tap2Reso", "Tap 2 Resonance", &types::percent, 0.5f },
        { slotOf (2, tapOn), "Tap3", "Tap 3", &types::onOff, 1.0f },
        { slotOf (2, tapDelay), "Tap3Delay", "Tap 3 Delay", &shareOfTime, 0.375f },
        { slotOf (2, tapLevel), "Tap3Level", "Tap 3 Level", &types::dB12, 0.5f },
        { slotOf (2, tapPhase), "Tap3Phase", "Tap 3 Phase", &polarities, 0.0f },
        { slotOf (2, tapPan), "Tap3Pan", "Tap 3 Pan", &types::pan, 0.5f },
        { slotOf (2, tapFilter), "Tap3Filter", "Tap 3 Filter", &filterModes, 0.67f, nullptr, 2 },
        { slotOf (2, tapCutoff), "Tap3Cutoff", "Tap 3 Cutoff", &types::eqMid, 0.4f },
        { slotOf (2, tapResonance), "Tap3Reso", "Tap 3 Resonance", &types::percent, 0.5f },
        { slotOf (3, tapOn), "Tap4", "Tap 4", &types::onOff, 1.0f },
        { slotOf (3, tapDelay), "Tap4Delay", "Tap 4 Delay", &shareOfTime, 0.5f },
        { slotOf (3, tapLevel), "Tap4Level", "Tap 4 Level", &types::dB12, 0.5f },
        { slotOf (3, tapPhase), "Tap4Phase", "Tap 4 Phase", &polarities, 0.0f },
        { slotOf (3, tapPan), "Tap4Pan", "Tap 4 Pan", &types::pan, 0.75f },
        { slotOf (3, tapFilter), "Tap4Filter", "Tap 4 Filter", &filterModes, 0.67f, nullptr, 2 },
        { slotOf (3, tapCutoff), "Tap4Cutoff", "Tap 4 Cutoff", &types::eqMid, 0.5f },
        { slotOf (3, tapResonance), "Tap4Reso", "Tap 4 Resonance", &types::percent, 0.5f },
        { slotOf (4, tapOn), "Tap5", "Tap 5", &types::onOff, 1.0f },
        { slotOf (4, tapDelay), "Tap5Delay", "Tap 5 Delay", &shareOfTime, 0.625f },
        { slotOf (4, tapLevel), "Tap5Level", "Tap 5 Level", &types::dB12, 0.5f },
        { slotOf (4, tapPhase), "Tap5Phase", "Tap 5 Phase", &polarities, 0.0f },
        { slotOf (4, tapPan), "Tap5Pan", "Tap 5 Pan", &types::pan, 1.0f },
        { slotOf (4, tapFilter), "Tap5Filter", "Tap 5 Filter", &filterModes, 0.67f, nullptr, 2 },
        { slotOf (4, tapCutoff), "Tap5Cutoff", "Tap 5 Cutoff", &types::eqMid, 0.6f },
        { slotOf (4, tapResonance), "Tap5Reso", "Tap 5 Resonance", &types::percent, 0.5f },
        { slotOf (5, tapOn), "Tap6", "Tap 6", &types::onOff, 1.0f },
        { slotOf (5, tapDelay), "Tap6Delay", "Tap 6 Delay", &shareOfTime, 0.75f },
        { slotOf (5, tapLevel), "Tap6Level", "Tap 6 Level", &types::dB12, 0.5f },
        { slotOf (5, tapPhase), "Tap6Phase", "Tap 6 Phase", &polarities, 0.0f },
        { slotOf (5, tapPan), "Tap6Pan", "Tap 6 Pan", &types::pan, 0.75f },
        { slotOf (5, tapFilter), "Tap6Filter", "Tap 6 Filter", &filterModes, 0.67f, nullptr, 2 },
        { slotOf (5, tapCutoff), "Tap6Cutoff", "Tap 6 Cutoff", &types::eqMid, 0.7f },
        { slotOf (5, tapResonance), "Tap6Reso", "Tap 6 Resonance", &types::percent, 0.5f },
        { slotOf (6, tapOn), "Tap7", "Tap 7", &types::onOff, 1.0f },
        { slotOf (6, tapDelay), "Tap7Delay", "Tap 7 Delay", &shareOfTime, 0.875f },
        { slotOf (6, tapLevel), "Tap7Level", "Tap 7 Level", &types::dB12, 0.5f },
        { slotOf (6, tapPhase), "Tap7Phase", "Tap 7 Phase", &polarities, 0.0f },
        { slotOf (6, tapPan), "Tap7Pan", "Tap 7 Pan", &types::pan, 0.5f },
        { slotOf (6, tapFilter), "Tap7Filter", "Tap 7 Filter", &filterModes, 0.67f, nullptr, 2 },
        { slotOf (6, tapCutoff), "Tap7Cutoff", "Tap 7 Cutoff", &types::eqMid, 0.8f },
        { slotOf (6, tapResonance), "Tap7Reso", "Tap 7 Resonance", &types::percent, 0.5f },
        { slotOf (7, tapOn), "Tap8", "Tap 8", &types::onOff, 1.0f },
        { slotOf (7, tapDelay), "Tap8Delay", "Tap 8 Delay", &shareOfTime, 1.0f },
        { slotOf (7, tapLevel), "Tap8Level", "Tap 8 Level", &types::dB12, 0.5f },
        { slotOf (7, tapPhase), "Tap8Phase", "Tap 8 Phase", &polarities, 0.0f },
        { slotOf (7, tapPan), "Tap8Pan", "Tap 8 Pan", &types::pan, 0.25f },
        { slotOf (7, tapFilter), "Tap8Filter", "Tap 8 Filter", &filterModes, 0.67f, nullptr, 2 },
        { slotOf (7, tapCutoff), "Tap8Cutoff", "Tap 8 Cutoff", &types::eqMid, 0.9f },
        { slotOf (7, tapResonance), "Tap8Reso", "Tap 8 Resonance", &types::percent, 0.5f },
    };

    setParameterTable (table);
    addGlides (dry, feedback, fadeIn, modulator.depth);
}

bool FilterTapDelay::handleMessage (uint32_t code, void*, int64_t)
{
    if (code != fourCC ("Q4zz"))
        return false;

    feedback.target = std::min (feedback.target, 0.9f);
    return true;
}

void FilterTapDelay::contextChanged (int32_t flags, double)
{
    if ((flags & tempoChangedFlag) != 0 && isOn (syncSlot))
        updateTimes();
}

void FilterTapDelay::reset()
{
    modulator.line.resize (int (sampleRate) + 2);
    modulator.halfWindow = std::floor (0.033f * sampleRate);
    line.resize (int (longestSeconds * sampleRate) + 2);
    tailLength = line.size() + modulator.line.size();
    clear (modulator.phase, modulator.previousRandom, modulator.nextRandom, modulator.pitchOffset, filter, sweepPhase);
}

void FilterTapDelay::apply (int slot, float v)
{
    switch (slot)
    {
        case syncSlot:
        case timeSlot:
        case feedbackTimeSlot: return updateTimes();
        case feedbackSlot: feedback.target = v; return;
        case lowCutSlot: tune (filter.lowCut.coefficient, cutoffOf (slot), Scale::lowCut); return;
        case highCutSlot: tune (filter.highCut.coefficient, highCutOf (slot)); return;
        case modRateSlot: modulator.increment = displayOf (slot) / sampleRate; return;
        case modModeSlot:
            modulator.mode.set (indexOf (slot));
            return indexOf (slot) == Modulator::pitch ? showAs (modDepthSlot, semitones)
                                                      : showAs (modDepthSlot, types::biPercent);
        case modDepthSlot:
            modulator.speed = std::exp2 (-bipolar (v));
            modulator.depth.target = square (square (bipolar (v))) * sampleRate;
            return;
        case cutoffDepthSlot: tune (sweepDepth, 3.45f * square (v), Scale::linear); return;
        case mixSlot: dry.target = dryLaw (v); break;
        default: break;
    }

    for (int i = 0; i < tapCount; ++i)
        if (slot < firstTapSlot || (slot - firstTapSlot) / slotsPerTap == i)
            updateTap (i);
}

void FilterTapDelay::updateTimes()
{
    const bool synced = isOn (syncSlot);
    synced ? showAs (timeSlot, notes::delay) : showAs (timeSlot, freeTime);
    synced ? showAs (feedbackTimeSlot, syncedFeedbackTime) : showAs (feedbackTimeSlot, freeFeedbackTime);

    const auto getTime = [&] (int slot, const qvParameterTypeNumberList& beats)
    {
        const float longest = longestSeconds * sampleRate;
        return synced ? halvedToFit (beats.getNumber (valueOf (slot)) * getSamplesPerBeat(), longest)
                      : std::min (displayOf (slot) * sampleRate, longest);
    };

    const bool isLinked = synced ? indexOf (feedbackTimeSlot) == syncedFeedbackTime.getNumSteps()
                                 : isFreeTimeLinked (valueOf (feedbackTimeSlot));
    time = getTime (timeSlot, notes::delay);
    const float feedbackTime = isLinked ? time : getTime (feedbackTimeSlot, syncedFeedbackTime);
    feedbackReader.wanted = std::max (0, int (feedbackTime) - 1); // reads before the write

    for (int i = 0; i < tapCount; ++i)
        updateTap (i);
}

void FilterTapDelay::updateTap (int index)
{
    auto& tap = taps[index];
    const int first = slotOf (index, tapOn);
    const float pan = valueOf (first + tapPan);
    const float level = 4.0f * wetLaw (valueOf (mixSlot)) * square (valueOf (first + tapLevel))
                        * (1.0f - 1.1716f * square (pan - 0.5f));

    tap.reader.wanted = int (time * valueOf (first + tapDelay));
    tap.wantedLevel = isOn (first + tapOn) ? (isOn (first + tapPhase) ? -level : level) : 0.0f;
    tap.pan.target = pan;
    tap.wantedMode = indexOf (first + tapFilter);
    tap.wantedDamping = std::clamp (
        1.0f - signedSquare (valueOf (resonanceSlot)) - 0.95f * valueOf (first + tapResonance), 0.05f, 1.0f);

    const float hertz = types::eqMid.toDisplayValue (signedSquare (valueOf (cutoffSlot)) + valueOf (first + tapCutoff));
    const float chord = 2.0f * std::sin (float (pi) * std::min (0.4f, hertz / sampleRate));
    const float shift = 0.25f * tap.wantedDamping * square (chord);
    tune (tap.frequency, std::hypot (shift, chord) - shift);
}

void FilterTapDelay::settle()
{
    feedbackReader.snap();
    modulator.mode.snap();
    fadeIn.current = 0.0f;

    for (auto& tap : taps)
        tap.restart();
}

void FilterTapDelay::render (Block block)
{
    if (block.controlPeriod > 0)
    {
        sweepPhase = fraction (sweepPhase + float (block.controlPeriod) * displayOf (cutoffRateSlot) / sampleRate);
        feedbackReader.beginControlPeriod (controlStep, block.controlPeriod);
    }

    const float sweep = std::exp (bipolar (smoothStep (std::abs (bipolar (sweepPhase)))) * sweepDepth);

    for (auto& tap : taps)
        block.controlPeriod > 0 ? tap.beginControlPeriod (controlStep, block.controlPeriod, sweep) : tap.follow (sweep);

    modulator.mode.begin (controlStep, block);

    if (modulator.increment == 0.0f)
        modulator.phase = 0.5f;

    block.transform (
        [this] (Stereo x)
        {
            const float gain = fadeIn.next(), fedBack = feedbackReader.read (line) * feedback.next();
            line.write (filter.process (modulator.process (sum (x) * gain, fedBack * gain)));
            Stereo y = x * dry.next();

            for (auto& tap : taps)
                if (! tap.isSilent)
                    y += tap.next (line);

            return y;
        });

    modulator.mode.end (block);
}
} // namespace Belvik::Qz4M
