/*
 * Makes the sound of the performance echo, one frame at a time, from the targets that the control
 * code sets. A block first adopts a newly selected mode; each frame then steps the glides, moves
 * the beat wait or the sweeps on, and sends the input through the routine of the running mode. The
 * modes share one delay line, which is why it is emptied when the mode changes. The beat wait and
 * the sweeps call back into engage and update, so targets and state can change in the middle of a
 * block.
 */
#include "synthfx/delay/DJDelay.h"

namespace Belvik::Qz4M
{
namespace
{
constexpr float lineSeconds = 4.0f, tapFadeSeconds = 0.02f, spiralQuietSeconds = 0.02f, highPassQ = 0.7f;
constexpr float sweepPlacesByLength[] { 4.0f, 3.0f, 2.0f, 1.5f, 1.0f, 0.75f, 0.5f, 1.0f / 3, 0.25f };
constexpr float risingCutoffs[] { 40.0f, 80.0f, 140.0f, 244.0f, 427.0f, 748.0f, 1308.0f, 2287.0f, 4000.0f };

// Positions count from 1: 3 gives 140 Hz, 3.5 lies halfway to 244, and 8 or more stays at 4000.
float getRisingCutoff (float position)
{
    const int place = std::max (int (position), 1);
    return place < 8 ? lerp (risingCutoffs[place - 1], risingCutoffs[place], fraction (position)) : risingCutoffs[8];
}
} // namespace

void DJDelay::reset()
{
    line.resize (int (lineSeconds * sampleRate));
    repeater.prepare (sampleRate);
    compressor.prepare (context);
    clear (state, delayFade, sweepCounter, highPassPosition, quietFrames, helixRingsOut);
    boost = { cutoffAt (4.0f) };
}

// Jumps to the wanted state with no crossfade, travel or filter glide.
void DJDelay::settle()
{
    delay = previousDelay = wantedDelay;
    helixDelay = wantedHelixDelay;
    updateFilters (true);
    filter.prepare (sampleRate);
    filter.setResonance (valueOf (resonanceSlot));
}

void DJDelay::updateFilters (bool initial)
{
    const float brightness = std::floor (2.0f * valueOf (secondSlot) + 0.5f), depth = valueOf (depthSlot);
    spiralHighPass.setHighPass (initial, 200.0f + 100.0f * brightness, sampleRate);
    spiralLowPass.setLowPass (initial, 10000.0f + 2000.0f * brightness, sampleRate);
    // The extra spiral feedback is 0.05 up to a depth of 0.8 and rises to 0.15 at full depth.
    wantedBoost = depth < 0.02f ? 0.0f : 0.05f + 0.5f * std::max (0.0f, depth - 0.8f);
    highPass.setHighPass (initial, mode == spiral ? 250.0f : getRisingCutoff (highPassPosition), highPassQ, 1.0f,
                          sampleRate);
    // Remembered so that the high-pass sweep retunes the filter in steps and not on each frame.
    tunedHighPassPosition = highPassPosition;
}

// The mode must be set before update, which derives times and levels from it. Emptying the line
// keeps old echoes out of the new mode.
void DJDelay::adoptSelectedMode()
{
    mode = selectedMode;
    helixRingsOut = false;
    repeater.stop();
    line.clear();
    send.current = 0.0f; // or the first echo would begin with an edge
    update();
}

// True on the frame where the position passes from the second half of a cycle into the first. It
// remembers the last half seen, so it must be called on each frame with one cycle length; engage
// clears the memory before the sweeps use another.
bool DJDelay::cycleBegins (double beats, int frame)
{
    const bool isLate = fraction ((host().songPosition + (frame + 0.5) * host().beatsPerSample) / beats) >= 0.5;
    return std::exchange (wasLateInCycle, isLate) && ! isLate;
}

void DJDelay::followBeat (int frame)
{
    beatsToCapture -= host().beatsPerSample;

    // cycleBegins stands first so that its memory is kept up even while beats remain to be
    // counted.
    if (cycleBegins (cycleBeats, frame) && beatsToCapture <= 0.0)
        engage();
}

void DJDelay::advanceSweeps (int frame)
{
    // Steps each eighth of a beat until the chosen time is reached. At Length 1 a step is 4
    // places, so place 64 comes after 16 steps, or 2 beats.
    if ((mode == timeSweep || mode == trTimeSweep) && echoBeats < cycleBeats && cycleBegins (0.125, frame))
    {
        sweepCounter += sweepPlacesByLength[getStepIndex()];
        update();
    }
    else if (mode == trHighPassEcho && highPassPosition < 8.2f)
    {
        // From place 3 to 8.2 this takes 0.52 s at the first length and 17 times as long, 8.84 s,
        // at the ninth.
        highPassPosition += 10.0f / (float (2 * getStepIndex() + 1) * sampleRate);

        if (highPassPosition > tunedHighPassPosition + 0.1f)
            updateFilters (false);
    }
}

/** Two taps that take turns, so that the time may change at any moment. */
inline Stereo DJDelay::readEcho()
{
    if ((delayFade += inverseSampleRate / tapFadeSeconds) > 1.0f)
    {
        delayFade = 0.0f;
        // A new time is taken up only here, when the fade has ended on the current tap. That tap
        // becomes the previous one and is heard alone at fade 0, so there is no jump.
        previousDelay = std::exchange (delay, wantedDelay);
    }

    return lerp (line.at (previousDelay), line.at (delay), delayFade);
}

inline Stereo DJDelay::runEcho (Stereo x)
{
    // The filtered sound is also what returns to the line, so each round is filtered again.
    const Stereo heard = mode == trHighPassEcho ? highPass.process (readEcho()) : readEcho();
    const Stereo loop = heard * feedback.current + x * send.current;
    line.write (mode == echo ? compressor.compress (loop) : loop);
    return heard;
}

/** An echo on the edge of oscillation: it gains while it is loud, and a clipper holds it. */
Stereo DJDelay::runSpiral (Stereo x)
{
    const Stereo heard = readEcho();
    const Stereo loop = heard * (feedback.current + boost.state) + highPass.process (x) * send.current;
    const Stereo dulled = spiralLowPass.processSmoothed (loop);
    line.write (clip (0.5f * (dulled + spiralHighPass.processSmoothed (dulled)), 0.9f));

    // The boost grows while the loop is loud, holds for 20 ms of quiet and then drains, so silence
    // doesn't build up into oscillation.
    if (peak (loop) > 0.05f)
    {
        boost.lowPass (wantedBoost);
        quietFrames = 0;
    }
    else if (float (quietFrames) < spiralQuietSeconds * sampleRate)
    {
        ++quietFrames;
    }
    else
    {
        boost.lowPass (0.0f);
    }

    return heard;
}

/** One head that travels to a new time and bends the pitch on its way. */
Stereo DJDelay::runHelix (Stereo x)
{
    if (helixRingsOut)
    {
        // A level of 1 takes one second to fade. The snap stops the glides from smoothing this
        // ramp a second time.
        wet.target = std::max (0.0f, wet.current - inverseSampleRate);
        dry.target = wantedDry = std::min (1.0f, dry.current + inverseSampleRate);
        wet.snap();
        dry.snap();

        // At zero the mark falls, and the levels are derived again so that the line records at
        // rest.
        if (helixRingsOut = wet.current > 0.0f; ! helixRingsOut)
            updateModeLevels();
    }

    const double fastest = 0.35 * sampleRate / 48000.0, way = wantedHelixDelay - helixDelay;
    // The head moves at most 0.35 frames per frame at 48 kHz, which plays at 0.65 to 1.35 times
    // the speed. Unheard, it jumps.
    helixDelay += wet.current > 0.0f ? std::clamp (way, -fastest, fastest) : way;
    const Stereo heard = line.read (helixDelay);
    line.write (heard * feedback.current + x * send.current);
    return heard;
}

inline Stereo DJDelay::runMode (Stereo x)
{
    switch (mode)
    {
        case spiral: return runSpiral (x);
        case helix: return runHelix (x);
        case fillOut:
        case duckDown:
        case scaleDown:
        case scaleRide:
        case helixOut:
        case roll:
        case trDuckDown:
        case trHelix: return repeater.process (line, x, send.current, state != State::engaged);
        default: return runEcho (x);
    }
}

void DJDelay::render (Block block)
{
    // Must precede the frames, as this changes the line, the repeater and the targets together.
    if (mode != selectedMode)
        adoptSelectedMode();

    if (block.controlPeriod > 0)
    {
        // Waits for the wet level to reach zero, so the slices fade out and aren't cut off.
        if (state != State::engaged && wet.current == 0.0f)
            repeater.stop();

        dry.target = state == State::engaged && mode == helixOut ? wantedDry * repeater.getFadeOut() : wantedDry;
    }

    for (int frame = 0; frame < block.frames; ++frame)
    {
        for (auto* glide : { &send, &wet, &dry, &feedback, &fader })
            glide->next();

        if (state == State::awaitingBeat)
            followBeat (frame);
        else if (state == State::engaged)
            advanceSweeps (frame);

        // Only the wet part passes the DJ filter, while the fader acts on the input and so on the
        // dry part too.
        const Stereo x = block.read (frame) * fader.current, y = runMode (x);
        block.write (frame, x * dry.current + filter.process (y * wet.current));
    }
}
} // namespace Belvik::Qz4M
