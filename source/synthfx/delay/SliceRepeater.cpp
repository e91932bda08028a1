/*
 * Repeats the sound recorded just before `start` as a chain of slices, each a jump of the read
 * head back into the line. `process` handles one frame: it records, asks `planSlice` for the next
 * jump once the current slice is used up, then reads the head and, during a crossfade, also the
 * one it replaced. The plans choose where a head starts, its speed and gain, and the length of the
 * slice; `jump` sets up the change. `prepare` must come before `start`, which needs the sample
 * rate for the fade lengths.
 */
#include "synthfx/delay/SliceRepeater.h"

#include <utility>

namespace Belvik::Qz4M
{
namespace
{
constexpr float jumpSeconds = 0.005f, pitchJumpSeconds = 0.01f;
constexpr float fastestApproach = 16.0f;
constexpr float inaudible = 0.0005f;
constexpr int ticksPerBeat = 48;

/** A pattern ends before the step that carries the chosen marker, at the latest before one of length 0. */
struct Step
{
    // A row of `patterns` needs at least one entry left at 0, since that is what ends it when no
    // marker matches.
    int ticks = 0; ///< 24 is an eighth note, 16 a triplet eighth
    float gain = 1.0f;
    int marker = 0;
};

// clang-format off
constexpr Step patterns[][25] {
    { { 24 }, { 12 }, { 12 }, { 24, 1.0f, 1 }, { 24 }, { 12 }, { 12 }, { 12, 1.0f, 2 }, { 12 }, { 24 } },
    { { 24 }, { 24 }, { 12 }, { 12 }, { 24, 1.0f, 1 }, { 24 }, { 24, 1.0f, 2 }, { 12 }, { 12 }, { 24 }, { 24 },
      { 24 } },
    { { 12 }, { 12 }, { 24 }, { 24 }, { 12, 1.0f, 1 }, { 12 }, { 24 }, { 24 }, { 12, 1.0f, 2 }, { 12 }, { 12 },
      { 12 } },
    { { 12 }, { 12 }, { 18 }, { 6, 0.5f }, { 12 }, { 12 }, { 12, 1.0f, 1 }, { 12 }, { 12 }, { 12 }, { 18, 1.0f, 2 },
      { 6, 0.5f }, { 12 }, { 12 }, { 12 }, { 12 }, { 12 }, { 12 }, { 24 } },
    { { 12 }, { 6, 0.5f }, { 6, 0.7f }, { 12, 1.0f, 1 }, { 12 }, { 24 }, { 24 }, { 12 }, { 6, 0.5f }, { 6, 0.7f },
      { 12, 1.0f, 2 }, { 12 }, { 24 }, { 24 }, { 24 }, { 12 }, { 12 }, { 24 } },
    { { 6, 0.2f }, { 6, 0.4f }, { 6, 0.6f }, { 6, 0.8f }, { 24, 1.0f, 1 }, { 6, 0.2f }, { 6, 0.4f }, { 6, 0.6f },
      { 6, 0.8f }, { 24, 1.0f, 2 }, { 6, 0.2f }, { 6, 0.4f }, { 6, 0.6f }, { 6, 0.8f }, { 24 }, { 3, 0.1f },
      { 3, 0.15f }, { 3, 0.2f }, { 3, 0.25f }, { 3, 0.5f }, { 3, 0.6f } },
    { { 12 }, { 12 }, { 12, 1.0f, 1 }, { 12, 0.0f }, { 12 }, { 12 }, { 12, 1.0f, 2 }, { 12, 0.0f }, { 12 }, { 12 },
      { 12 }, { 12 }, { 12 }, { 12 } },
    { { 12 }, { 24 }, { 12 }, { 24, 1.0f, 1 }, { 12 }, { 24 }, { 12 }, { 12 }, { 12 }, { 12 }, { 24, 1.0f, 2 },
      { 12 }, { 24 }, { 12 }, { 24 }, { 12 }, { 12 }, { 12 }, { 12 }, { 12 }, { 24 } },
    { { 24 }, { 6, 1.0f, 1 }, { 6, 0.7f }, { 6, 0.6f }, { 6, 0.5f }, { 6, 0.3f }, { 6, 0.2f }, { 6, 0.4f },
      { 6, 0.6f }, { 24 }, { 24 }, { 12, 0.25f, 2 }, { 12, 0.5f }, { 12, 0.7f }, { 12 }, { 24 }, { 24 }, { 6, 0.2f },
      { 6, 0.4f }, { 6, 0.6f }, { 6, 0.8f }, { 24 } },
    { { 16 }, { 24, 1.0f, 1 }, { 8 }, { 16 }, { 16 }, { 16 }, { 16, 1.0f, 2 }, { 24 }, { 8 }, { 16 }, { 16 }, { 16 },
      { 16 } },
    { { 16 }, { 16 }, { 16 }, { 16 }, { 32, 1.0f, 1 }, { 16 }, { 16 }, { 16 }, { 16 }, { 32, 1.0f, 2 }, { 8 }, { 8 },
      { 16 }, { 16 }, { 16 }, { 16 } },
    { { 16 }, { 16, 0.0f }, { 16 }, { 16 }, { 32, 1.0f, 1 }, { 16 }, { 16, 0.0f }, { 16, 1.0f, 2 }, { 16 }, { 16 },
      { 16 }, { 16 }, { 16 }, { 16 }, { 32 } },
    { { 8, 0.5f }, { 8, 0.6f }, { 8, 0.7f }, { 8, 0.8f }, { 16, 1.0f, 1 }, { 16 }, { 16 }, { 32 }, { 16 }, { 16 },
      { 16 }, { 16 }, { 16 }, { 16 }, { 8, 0.6f, 2 }, { 8, 0.7f }, { 16 }, { 16 }, { 16 } },
};
// clang-format on
} // namespace

void SliceRepeater::prepare (float rate)
{
    sampleRate = rate;
    gateStep = 1.0f / (jumpSeconds * rate);
    fadeOutFactor = std::pow (0.1f, 1.0f / rate);
    fadeOut = 1.0f;
    stop();
}

void SliceRepeater::start (double samplesPerBeat)
{
    const Plan plan = settings.plan;
    beatLength = samplesPerBeat;
    startingCycleBeats = settings.cycleBeats;
    // An outgoing head runs on past the start while it fades, so that much must still be recorded:
    // 241 frames at 48 kHz, or 3841 for an approach, whose head may be up to 16 times as fast.
    // Pitch steps start their heads early instead.
    leadIn = plan == Plan::pitchSteps
                 ? 0
                 : int (jumpSeconds * sampleRate * (plan == Plan::approach ? fastestApproach : 1.0f)) + 1;
    crossfadeStep = 1.0f / ((plan == Plan::pitchSteps ? pitchJumpSeconds : jumpSeconds) * sampleRate);
    head = {};
    gain = ratio = gate = fadeOut = 1.0f;
    recorded = slice = round = 0;
    framesToSlice = 0.0;
    hasArrived = false;
    isRunning = true;
}

Stereo SliceRepeater::process (LongRing<Stereo>& line, Stereo input, float send, bool records)
{
    if (const bool leadsIn = isRunning && recorded < leadIn; leadsIn || records)
    {
        line.write (leadsIn ? input : input * send);
        recorded = std::min (recorded + 1, line.size());
    }

    if (! isRunning)
        return Stereo {};

    if (framesToSlice < 0.5)
        planSlice();

    framesToSlice -= 1.0;
    gate = std::clamp (gate + (--openFrames >= 0.0 ? gateStep : -gateStep), 0.0f, 1.0f);
    fadeOut *= hasArrived ? fadeOutFactor : 1.0f;
    isRunning = gain * fadeOut >= inaudible;
    Stereo y = read (line, head);

    if (crossfade < 1.0f)
        y = lerp (read (line, oldHead), y, crossfade = std::min (1.0f, crossfade + crossfadeStep));

    return y * (gate * fadeOut);
}

// Positions count from the start, so the delay is measured from the last recorded frame: with one
// frame recorded, a head at -1000 reads 1000 frames back. The call also moves the head, so read
// each head only once per frame.
Stereo SliceRepeater::read (const LongRing<Stereo>& line, Head& reader) const
{
    // The pitch steps take whole samples: that grit is part of their sound.
    const double delay =
        double (recorded - 1) - (settings.plan == Plan::pitchSteps ? std::floor (reader.position) : reader.position);
    reader.position += reader.speed;
    // A head ahead of the recording is silent; a delay beyond the line wraps round within it.
    return delay >= 0.0 ? line.read (delay < line.size() ? delay : std::fmod (delay, line.size())) * reader.gain
                        : Stereo {};
}

void SliceRepeater::jump (const Head& newHead, double frames)
{
    oldHead = std::exchange (head, newHead);
    crossfade = 0.0f;
    // Adding keeps the fraction left by the last slice, so slices of 1000.4 frames play as 1000,
    // then 1001, without drift. Without the minimum of one frame, empty slices would push the
    // count below zero and cut later ones short.
    framesToSlice += std::max (frames, 1.0);
    openFrames = framesToSlice + 1.0;
}

void SliceRepeater::planSlice()
{
    // A cycle that was shortened meanwhile keeps its onset; a longer one reaches further back.
    const double cycleLength = settings.cycleBeats * beatLength;
    // At 24000 frames per beat, a cycle cut from 1 beat to 0.5 still starts at -24000; one raised
    // to 2 starts at -48000.
    const double cycleStart = -std::floor (std::max (settings.cycleBeats, startingCycleBeats) * beatLength);

    switch (settings.plan)
    {
        case Plan::pattern: return planPatternStep (cycleStart);
        case Plan::pitchSteps: return planPitchStep (cycleStart, cycleLength);
        case Plan::approach: return planApproach (cycleStart, cycleLength);
        case Plan::roll: return jump ({ cycleStart, 1.0f, 1.0f }, cycleLength);
    }
}

void SliceRepeater::planPatternStep (double cycleStart)
{
    const auto& steps = patterns[settings.pattern];

    if (steps[slice].ticks == 0 || steps[slice].marker == settings.endMarker)
    {
        slice = 0;
        // The gain falls below `inaudible` after 15 rounds, and `process` then stops.
        gain *= 0.6f;
    }

    const Step& step = steps[slice++];
    jump ({ cycleStart, 1.0f, gain * step.gain }, step.ticks * beatLength / ticksPerBeat);
    // Must follow `jump`, which sets the full length.
    openFrames *= settings.openShare;
}

void SliceRepeater::planPitchStep (double cycleStart, double cycleLength)
{
    if (slice >= settings.slicesPerCycle)
        slice = 0;

    if (slice == 0)
    {
        // The row may have been swapped for a shorter one since the last round. Its factors
        // accumulate: a row of 1 and 0.5 gives the ratios 1, 0.5, 0.5, 0.25.
        round %= settings.pitches->count;
        ratio = std::min (ratio * settings.pitches->ratios[round++], 2.0f);
    }

    // The head fades in on its way to the slice, so that the slice's attack is heard whole.
    const double length = cycleLength / settings.slicesPerCycle;
    // At a ratio of 0.5 and 48 kHz this starts 240 frames early, which the 480 frames of the fade
    // cover at half speed.
    jump ({ cycleStart + slice++ * length - ratio * pitchJumpSeconds * sampleRate, ratio, gain }, length);
    gain *= settings.gainPerSlice;
}

void SliceRepeater::planApproach (double cycleStart, double cycleLength)
{
    ratio = lerp (ratio, settings.lastLength, settings.approachFactor);
    // With the default settings the ratio goes 0.625, 0.4375, 0.34375 and so on; the sixth, about
    // 0.262, is within 5% of 0.25 and starts the fade-out. The margin is needed because each step
    // covers only a share of the remaining distance.
    hasArrived = hasArrived || ratio <= 1.05f * settings.lastLength;
    jump ({ cycleStart, 1.0f / ratio, 1.0f }, cycleLength * ratio);
}
} // namespace Belvik::Qz4M
