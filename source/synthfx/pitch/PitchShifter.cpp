/*
 * Shifts pitch by reading a delay line faster or slower than it is written, and splices to another
 * place before the tap runs off either end. Once per control period, render takes up a pending
 * mode and steers the shift; for each sample it then feeds the period detector, writes the line,
 * moves the tap, reads and mixes. Two slower changes lie on top: a fade around a change of mode,
 * and a turn through the dry signal when the shift changes sign. Lengths are set in applyMode,
 * which must run before anything is rendered.
 */
#include "synthfx/pitch/PitchShifter.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeFloat semitones { "%.1f", nullptr, -24.0f, 24.0f };
const qvParameterTypeString modeNames { "Vocal|Bass|Beats|Chords|Textures" };

struct Mode
{
    float splice, historySeconds, detectorBand;
};

// The rows follow the order of the names, since the index of the mode slot picks one; the reverb
// mode comes after the last name.
constexpr Mode modes[] {
    { 0.75f, 0.04f, 0.4f }, // Vocal
    { 0.25f, 0.04f, 0.0f }, // Bass
    { 0.2f, 0.01f, 0.5f },  // Beats: too short to splice an octave up on whole periods, so tones go flat
    { 1.0f, 0.08f, 0.5f },  // Chords
    { 1.0f, 0.12f, 0.5f },  // Textures
    { 1.0f, 0.12f, 0.0f },  // reverb mode
};

constexpr int chordsMode = 3, texturesMode = 4, reverbMode = 5;
} // namespace

PitchShifter::PitchShifter (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { shiftSlot, "Shift", "Shift", &semitones, 0.5f },
        { modeSlot, "Mode", "Mode", &modeNames, 0.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
    };

    setParameterTable (table);
    addGlides (dry, wet);
}

bool PitchShifter::handleMessage (uint32_t code, void*, int64_t)
{
    if (code != enterReverbMode && code != leaveReverbMode)
        return false;

    isInReverbMode = code == enterReverbMode;

    if (isInReverbMode)
        requestedMode = reverbMode;

    return true;
}

void PitchShifter::reset()
{
    // With room for the longest mode from the start, no change of mode allocates.
    history.reserve (int (modes[reverbMode].historySeconds * sampleRate) + SplicingTaps::margin);
    fadeStep = 1.0f / (0.01f * sampleRate);
    fadeGain = 1.0f;
    state = State::running;
}

void PitchShifter::apply (int slot, float v)
{
    if (slot == shiftSlot)
        targetShift = semitonesToShift (displayOf (slot));

    if (slot == modeSlot && ! isInReverbMode)
        requestedMode = indexOf (slot);

    if (slot == mixSlot)
    {
        dry.target = dryLaw (v);
        // Halved because the taps read at twice the level of the line.
        wet.target = 0.5f * wetLaw (v);
    }
}

void PitchShifter::settle() { applyMode(); }

void PitchShifter::applyMode()
{
    activeMode = requestedMode;
    const Mode& mode = modes[activeMode];
    const auto frames = int (mode.historySeconds * sampleRate);
    history.resize (frames + SplicingTaps::margin);
    historyLength = float (frames);
    tailLength = frames;
    // Vocal gives 0.75 * 0.019 + 0.001 = 0.01525 seconds, which is 732 frames at 48 kHz.
    spliceLength = (mode.splice * 0.019f + 0.001f) * sampleRate;
    splicesFarBack = activeMode == chordsMode || activeMode == texturesMode;
    detector.prepare ((mode.detectorBand * 1225.0f + 175.0f) * inverseSampleRate, sampleRate);

    clear (taps, shift, turnPosition, turnStep);
    smoothedShift = targetShift;
}

float PitchShifter::nextFadeGain()
{
    if (state == State::fadingIn && (fadeGain += fadeStep) >= 1.0f)
    {
        fadeGain = 1.0f;
        state = State::running;
    }
    else if (state == State::fadingOut)
    {
        fadeGain = std::max (fadeGain - fadeStep, 0.0f);
    }

    return fadeGain;
}

void PitchShifter::steer (int frames)
{
    smoothedShift = glideShift (smoothedShift, targetShift, float (frames) / (historyLength - 1.0f));

    if (turnStep != 0.0f)
        return;

    // Zero counts as upward. On a change of sign the old shift stays in force until turnAround
    // reaches the dry signal, 25 ms later: the 10 ms fade at 0.4 of its speed.
    if (isUpward == (smoothedShift >= 0.0f))
        shift = smoothedShift;
    else
        turnStep = 0.4f * fadeStep;
}

void PitchShifter::finishSplice()
{
    // The drift of this sample has moved the main tap but not yet the second, so `finish` takes
    // the shift off as well.
    taps.finish (shift);
    smoothedShift = targetShift;
}

inline Stereo PitchShifter::shiftUp()
{
    if (taps.hasArrived() || (taps.isSplicing() && taps.main < 0.0f))
        finishSplice();

    // An octave up is a shift of 1, which uses up 732 frames of delay during a splice of 732. The
    // splice therefore starts once fewer than 1.01 * 732 = 739 are left.
    if (shift > 0.0f && ! taps.isSplicing() && taps.main < (shift + 0.01f) * spliceLength)
    {
        const float nearest = splicesFarBack ? 0.75f * historyLength : 0.0f;
        // The shift is added because `read` takes it off again, which leaves the new tap whole
        // periods behind the main one unless the history ends first.
        const float delay =
            SplicingTaps::raiseByPeriods (taps.main + detector.period + shift, nearest, detector.period);
        taps.startBack (delay, spliceLength, shift, detector.period, historyLength - 1.0f);
    }

    return taps.read (history, shift);
}

inline Stereo PitchShifter::shiftDown()
{
    const float farLimit = historyLength - 1.0f;

    if (taps.hasArrived() || (taps.isSplicing() && taps.main > farLimit))
        finishSplice();

    if (! taps.isSplicing() && taps.main >= farLimit - spliceLength)
    {
        // With a shift of -0.5 and 183 frames left, a splice of 732 would need 366, so it is cut
        // to 0.9 * 183 / 0.5 = 329.
        const bool isLate = shift < 0.0f && taps.main > farLimit + spliceLength * shift;
        const float frames =
            isLate ? 0.9f * (taps.main - farLimit) / shift : std::min (spliceLength, 0.4f * historyLength);
        // Dropping whole periods lands close to the newest input while staying in step with the
        // old tap.
        const float delay = std::min (std::fmod (taps.main + shift, detector.period), historyLength - 2.1f * frames);
        taps.start (delay > 0.0f ? delay : detector.shortestPeriod, frames);
    }

    return taps.read (history, shift);
}

Stereo PitchShifter::turnAround (Stereo shifted, Stereo x)
{
    turnPosition = std::clamp (turnPosition + turnStep, 0.0f, 1.0f);

    // The output is wholly dry at this point, so the taps can be thrown away and the direction
    // switched unheard. The clamp makes the comparison with 1 exact.
    if (turnPosition == 1.0f)
    {
        turnStep = -turnStep;
        shift = smoothedShift;
        isUpward = shift >= 0.0f;
        detector.period = detector.sinceCrossing = 0.5f * historyLength;
        taps = {};
        taps.main = 0.8f * historyLength;
    }
    else if (turnPosition == 0.0f)
    {
        turnStep = 0.0f;
    }

    return lerp (shifted, x, turnPosition);
}

void PitchShifter::render (Block block)
{
    if (block.controlPeriod > 0)
    {
        if (state == State::running && requestedMode != activeMode)
            state = State::fadingOut;

        // The mode changes only once the gain has reached exactly 0, so that resizing the line and
        // resetting the taps is not heard.
        if (state == State::fadingOut && fadeGain == 0.0f)
        {
            applyMode();
            state = State::fadingIn;
        }

        steer (block.controlPeriod);
    }

    block.transform (
        [this] (Stereo x)
        {
            const float level = nextFadeGain();
            // The detector gets the input at full level, while the line gets it faded.
            detector.process (mid (x));
            history.write (x * level);
            taps.drift (shift);
            Stereo shifted = isUpward ? shiftUp() : shiftDown();

            if (turnStep != 0.0f)
                shifted = turnAround (shifted, x);

            return shifted * (wet.next() * level) + x * dry.next();
        });
}
} // namespace Belvik::Qz4M
