#pragma once

#include <cmath>
#include <cstdint>

namespace Belvik::Qz4M
{
/** Rate, tempo and position of the host. Its owner tells the modules when it has changed something. */
struct HostContext
{
    float sampleRate = 44100.0f;
    float inverseSampleRate = 1.0f / 44100.0f;
    int32_t blockSize = 4096; ///< the most frames of one process call
    int32_t numInputs = 2;
    int32_t numOutputs = 2;
    double songPosition = 0.0; ///< in beats
    double barPosition = 0.0;  ///< start of the present bar, in beats
    double beatsPerBar = 4.0;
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

    /** Call after each block: tempo-locked modules take their phase from the position. */
    void advance (int64_t frames) { songPosition += double (frames) * beatsPerSample; }

    double getBeatsIntoBar() const { return songPosition - barPosition; }

    /** How far (0..1) a cycle has come. One that is longer than a bar would never end if it started with each bar. */
    double getPlaceInCycle (double cycleBeats, int framesAhead = 0) const
    {
        const double beats = cycleBeats > beatsPerBar * 1.001 ? songPosition : getBeatsIntoBar();
        const double cycles = (beats + framesAhead * beatsPerSample) / cycleBeats;
        return std::isfinite (cycles) ? cycles - std::floor (cycles) : 0.0;
    }

private:
    void updateBeatLength()
    {
        beatsPerSample = sampleRate != 0.0f ? tempo / (sampleRate * 60.0) : 0.0;
        samplesPerBeat = beatsPerSample != 0.0 ? 1.0 / beatsPerSample : 0.0;
    }
};
} // namespace Belvik::Qz4M
