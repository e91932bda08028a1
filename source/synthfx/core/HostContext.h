#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace Belvik::Qz4M
{
/** Rate, tempo and position of the host. Its owner tells the modules when it has changed something.

    Modules look up at the host, and begin their glides, only where a control period begins. An owner who asks
    `beginCall` before each call has these periods on the same frames however the host cuts its blocks, and so the same
    sound; else every call is one.
*/
struct HostContext
{
    float sampleRate = 44100.0f;
    float inverseSampleRate = 1.0f / 44100.0f;
    int32_t blockSize = 4096; ///< the most frames of one process call
    int32_t numInputs = 2;
    int32_t numOutputs = 2;
    double songPosition = 0.0; ///< in beats
    double barPosition = 0.0;  ///< start of a bar, in beats
    double beatsPerBar = 4.0;
    bool hasBars = false; ///< one after the other from there; else that one never ends
    double tempo = 120.0;
    double beatsPerSample = 0.0; ///< 0 until a rate or a new tempo is set
    double samplesPerBeat = 0.0; ///< likewise

    void setSampleRate (float rate)
    {
        sampleRate = rate;
        inverseSampleRate = rate != 0.0f ? 1.0f / rate : 0.0f;
        updateBeatLength();
    }

    /** True when the tempo changed. Modules divide by it, so one that is not finite and positive is refused. */
    bool setTempo (double bpm)
    {
        if (bpm == tempo || ! std::isfinite (bpm) || bpm <= 0.0)
            return false;

        tempo = bpm;
        updateBeatLength();
        return true;
    }

    /** Of the frames to come, those that the next process call may take. A period ends early where a bar begins, and in
        any case where the owner's values change next. */
    int beginCall (int frames, int framesToTick = 0)
    {
        if (framesToControl == 0)
        {
            const int longest = framesToTick > 0 ? framesToTick : blockSize;
            const double toBar = std::ceil ((beatsPerBar - getBeatsIntoBar()) * samplesPerBeat - frameTolerance);
            framesToControl = controlPeriod = hasBars && toBar < longest ? std::max (int (toBar), 1) : longest;
            periodPosition = songPosition;
        }

        return std::min (frames, framesToControl);
    }

    bool beginsControlPeriod() const { return framesToControl == 0 || framesToControl == controlPeriod; }

    /** Frames of the control period that begins with a call of so many; 0 within one. */
    int getControlPeriod (int frames) const
    {
        return framesToControl == 0 ? frames : (beginsControlPeriod() ? controlPeriod : 0);
    }

    /** True when a call of so many frames is the last of its control period. */
    bool endsControlPeriod (int frames) const { return framesToControl <= frames; }

    /** Call after each block: tempo-locked modules take their phase from the position. */
    void advance (int64_t frames)
    {
        const bool isWithinPeriod = framesToControl > 0;
        framesToControl = int (std::max<int64_t> (framesToControl - frames, 0));

        // Counted from the start of the period, so that the cuts do not even leave a rounding.
        songPosition = isWithinPeriod ? periodPosition + (controlPeriod - framesToControl) * beatsPerSample
                                      : songPosition + double (frames) * beatsPerSample;
    }

    /** Anywhere, when the host has jumped there or the modules start anew. */
    void moveTo (double position)
    {
        songPosition = position;
        framesToControl = 0;
    }

    double getBeatsIntoBar() const
    {
        const double beats = songPosition - barPosition;
        return hasBars ? beats - beatsPerBar * std::floor ((beats + frameTolerance * beatsPerSample) / beatsPerBar)
                       : beats;
    }

    /** How far (0..1) a cycle has come. One that is longer than a bar would never end if it started with each bar. */
    double getPlaceInCycle (double cycleBeats, int framesAhead = 0) const
    {
        const double beats = cycleBeats > beatsPerBar * 1.001 ? songPosition : getBeatsIntoBar();
        const double cycles = (beats + framesAhead * beatsPerSample) / cycleBeats;
        return std::isfinite (cycles) ? cycles - std::floor (cycles) : 0.0;
    }

private:
    static constexpr double frameTolerance = 0.01; ///< a bar that begins on a frame must not miss it by a rounding

    void updateBeatLength()
    {
        beatsPerSample = sampleRate != 0.0f ? tempo / (sampleRate * 60.0) : 0.0;
        samplesPerBeat = beatsPerSample != 0.0 ? 1.0 / beatsPerSample : 0.0;
        framesToControl = 0;
    }

    int controlPeriod = 0, framesToControl = 0;
    double periodPosition = 0.0;
};
} // namespace Belvik::Qz4M
