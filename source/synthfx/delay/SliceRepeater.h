#pragma once

#include "synthfx/dsp/LongRing.h"

namespace Belvik::Qz4M
{
/** Plays the sound just before the moment of its start over and over, in slices that follow one of four plans. */
class SliceRepeater
{
public:
    enum class Plan
    {
        pattern,    ///< a rhythm of restarts, quieter with each round
        pitchSteps, ///< the cycle in even slices, each round at another pitch
        approach,   ///< the whole cycle, faster each time
        roll        ///< the whole cycle
    };

    struct PitchRow
    {
        int count;
        float ratios[7];
    };

    /** May change while it plays; each slice reads them anew. */
    struct Settings
    {
        Plan plan = Plan::roll;
        double cycleBeats = 1.0;
        int pattern = 0, endMarker = 1;
        float openShare = 1.0f; ///< how much of a pattern's step sounds
        int slicesPerCycle = 1;
        const PitchRow* pitches = nullptr;
        float gainPerSlice = 1.0f;
        float lastLength = 0.25f, approachFactor = 0.5f; ///< the share of its length that a cycle ends at, and how fast
    };

    void prepare (float rate);
    /** The beat length holds until the next start. */
    void start (double samplesPerBeat);
    void stop() { isRunning = false; }

    /** Records the input while `records` is set, and beyond the start for as long as the crossfades need. */
    Stereo process (LongRing<Stereo>& line, Stereo input, float send, bool records);

    /** Falls from 1 once an approach has arrived. */
    float getFadeOut() const { return fadeOut; }

    Settings settings;

private:
    struct Head
    {
        double position = 0.0; ///< in frames from the start; what was captured is negative
        float speed = 1.0f, gain = 0.0f;
    };

    void planSlice();
    void planPatternStep (double cycleStart);
    void planPitchStep (double cycleStart, double cycleLength);
    void planApproach (double cycleStart, double cycleLength);
    void jump (const Head& newHead, double frames);
    Stereo read (const LongRing<Stereo>& line, Head&) const;

    Head head, oldHead;
    double beatLength = 0.0, startingCycleBeats = 0.0, framesToSlice = 0.0, openFrames = 0.0;
    float sampleRate = 0.0f, crossfade = 1.0f, crossfadeStep = 1.0f, gate = 1.0f, gateStep = 1.0f;
    float gain = 1.0f, ratio = 1.0f, fadeOut = 1.0f, fadeOutFactor = 1.0f;
    int recorded = 0, leadIn = 0, slice = 0, round = 0;
    bool isRunning = false, hasArrived = false;
};
} // namespace Belvik::Qz4M
