// Delay lines side by side, one in each lane of a vector, and the times at which they are read.
#pragma once

#include "engine/dsp/Smoother.h"
#include "engine/dsp/ZeroedArray.h"
#include "engine/effects/delay/FeedbackLoop.h"
#include "engine/plugins/Tempo.h"

#include <array>

namespace Vto
{

/** What a loop does first with each frame. Read first, an echo comes one frame later than its delay says. */
enum class LoopOrder
{
    readThenWrite,
    writeThenRead
};

/** Each is as late as a DelayLine. They are not built of those because here a whole loop stays in one register: the
    samples lie interleaved, and all lanes are written, wrapped and interpolated at once. Also, what is no sound is
    written as 0. */
template <size_t numLanes>
class DelayLines
{
    using Frame = std::array<float, numLanes>;

public:
    class Stretch;

    /** In prepare() only. At least 2 frames, silent afterwards. The lines may grow to the second length. */
    void resize (int newLength, int longestLength = 0)
    {
        usualLength = std::max (newLength, 2);
        mostFrames = std::max (usualLength, longestLength);

        if (auto const size = (size_t) (mostFrames + 1 + silentFrames); size != frames.size())
            frames.resize (size);

        clear();
    }

    void makeResident() { frames.makeResident ((size_t) usualLength + 1); }

    /** However long the lines are, this takes no time: what they held is not read again. */
    void clear()
    {
        if (std::exchange (hasTurned, false))
            frames.clear (1);

        newest = 0;
        grows = false;
        setLength (usualLength);
    }

    /** While they have not grown. */
    float longestDelay() const { return longestIn (usualLength); }

    /** Answers the longest delay from then on. All at once: the sound that a later delay asks for must be there by
       then, and memory is only taken as the lines play on. A ring can only grow where its round ends. */
    float grow()
    {
        if (! std::exchange (grows, true) && ! hasTurned)
            setLength (mostFrames);

        return longestIn (mostFrames);
    }

    void write (Quad x)
    {
        if (newest == length)
            endRound();

        put (x, frames[(size_t) ++newest]);
    }

    /** 0 is the newest frame; the delays are held within the lines. */
    Quad read (Quad delays) const
    {
        delays = clamped (delays, 0, longest);

        auto const whole = __builtin_convertvector(delays, Indices);
        Indices const places = placesOf (newest - whole);
        auto const gather = [&] (size_t back)
        { return quadOf ([&] (size_t lane) { return frames[(size_t) places[lane] - back][lane]; }); };

        Quad const newer = gather (0), older = gather (1);
        return newer + (older - newer) * (delays - __builtin_convertvector(whole, Quad));
    }

    /** While the delays stay, places only move on. Calls run (stretch, offset, frames) for each part of a piece in
       which none of them comes to the end of the ring. */
    template <class Run>
    void forEachStretch (Quad delays, LoopOrder order, int offset, int numFrames, Run run)
    {
        for (int count = 0; numFrames > 0; offset += count, numFrames -= count)
        {
            if (newest == length)
                endRound();

            Quad const held = clamped (delays, 0, longest);
            auto const whole = __builtin_convertvector(held, Indices);
            Indices const places = newest + (order == LoopOrder::writeThenRead ? 1 : 0) - whole;
            count = std::min ({ numFrames, length - newest, silentFrames - 1 });

            for (size_t lane = 0; lane < numLanes; ++lane)
                if (places[lane] <= 0)
                    count = std::min (count, 1 - places[lane]);

            Stretch stretch (&frames[(size_t) newest + 1], frames.data(), placesOf (places),
                             held - __builtin_convertvector(whole, Quad));
            run (stretch, offset, count);
            newest += count;
        }
    }

private:
    using Indices = int __attribute__ ((vector_size (sizeof (Quad))));

    static constexpr int silentFrames = 129; // for a whole piece, and the neighbour of its first frame

    static void put (Quad x, Frame& frame)
    {
        x = soundOrZero (x);
        std::memcpy (&frame, &x, sizeof (Frame));
    }

    template <class SampleOf>
    static Quad quadOf (SampleOf sampleOf)
    {
        auto const at = [&] (size_t lane) { return lane < numLanes ? sampleOf (lane) : 0; };
        return Quad { at (0), at (1), at (2), at (3) };
    }

    /** Of places that may lie before the start of the ring. */
    Indices placesOf (Indices places) const { return places > 0 ? places : (places & roundBefore) + endOfRoundBefore; }

    static float longestIn (int frames)
    {
        auto const longest = (float) (frames - 1);
        return (int) longest < frames ? longest : std::nextafter (longest, 0.0f); // it may have been rounded up
    }

    void setLength (int newLength)
    {
        length = newLength;
        longest = longestIn (length);
        roundBefore = 0;
        endOfRoundBefore = mostFrames + 2;
    }

    void endRound()
    {
        if (grows && length < mostFrames)
            return setLength (mostFrames);

        frames[0] = frames[(size_t) length];
        newest = 0;
        hasTurned = true;
        roundBefore = ~0;
        endOfRoundBefore = length;
    }

    // The ring from 1 on; 0 repeats its last frame, so that neighbours never wrap. Silence ends it.
    ZeroedArray<Frame> frames;
    int usualLength = 0, length = 0, mostFrames = 0;
    int newest = 0;
    bool grows = false, hasTurned = false; // at least once, at whatever length

    // What is older than the ring's start stands at its end. Where that was not written yet, all of it is silent.
    int roundBefore = 0, endOfRoundBefore = 0;
    float longest = 0;
};

/** Takes one write and one read for each frame. */
template <size_t numLanes>
class DelayLines<numLanes>::Stretch
{
public:
    void write (Quad x) { put (x, *next++); }

    Quad read()
    {
        Quad const older = std::exchange (newer, gather());
        return newer + (older - newer) * towardsOlder;
    }

private:
    friend class DelayLines;

    Stretch (Frame* next, Frame const* frames, Indices places, Quad towardsOlder)
        : next (next), towardsOlder (towardsOlder)
    {
        for (size_t lane = 0; lane < numLanes; ++lane)
            lanes[lane] = frames[places[lane] - 1].data() + lane;

        newer = gather();
    }

    Quad gather()
    {
        Quad const x = quadOf ([this] (size_t lane) { return lanes[lane][position]; });
        position += numLanes;
        return x;
    }

    Frame* next;
    std::array<float const*, numLanes> lanes;
    size_t position = 0;
    Quad towardsOlder, newer;
};

/** In prepare() only. For times of up to `frames`, or of any division while they follow the tempo. */
template <size_t numLanes>
void prepareLines (VtoPlugin::VtoVoice const& voice, DelayLines<numLanes>& lines, int frames)
{
    constexpr float slowestTempo = 20; // of the common hosts

    auto& plugin = *voice.getPlugin();
    float beats = 0;

    for (auto const& division : plugin.getTempoDivisions().entries)
        beats = std::max (beats, division.beats);

    float const seconds = std::min (beats * 60 / slowestTempo, longestLineMs * 0.001f);
    prepareRing (voice, lines, frames, (int) (seconds * plugin.getSampleRate()) + 2);
}

/** The frames of a time parameter, as far as the lines hold them. */
template <size_t numLanes>
float framesAt (VtoPlugin& plugin, DelayLines<numLanes>& lines, float v, PowerLaw ms)
{
    float const longest = plugin.tempoSyncOn ? lines.grow() : lines.longestDelay();
    return std::min (longest, plugin.getSampleRate() * secondsAt (plugin, v, ms));
}

/** In frames. They glide, which bends the pitch of the echoes while a time moves. */
template <size_t numLanes>
class DelayTimes
{
public:
    /** The next times hold from the start: a voice has forgotten the note before. */
    void settle (float glideMs, float rate)
    {
        constexpr float longest = 1 << 30, controlPeriod = 128;

        float const frames = glideMs * 0.001f * rate, toSetOut = std::min (controlPeriod, frames / 2);
        departure = std::exp (-2 * pi / toSetOut);
        coefficient = std::exp (-2 * pi / (frames - toSetOut));
        glideFrames = (int) std::clamp (3 * frames, 0.0f, longest); // by then no leap is left, however long the way
        isNew = true;
        fade = {};
    }

    /** Before each piece. Where the times leap, as a switch has no way between its own, the new ones hold at once and
        the echoes at the old ones fade out. False: the last leap is not over, and this one has to wait. */
    bool aimAt (Quad newTargets, bool leaps = false)
    {
        float way = 0; // the longest

        for (size_t lane = 0; lane < numLanes; ++lane)
            way = std::max (way, std::abs (newTargets[lane] - targets[lane]));

        // So long a way in so short a time would be a chirp.
        if (leaps || way > 2 * (float) glideFrames)
        {
            if (fade.remaining > 0)
                return false;

            if (! isNew)
                crossfade();
        }

        rest += targets - newTargets;
        lead += targets - newTargets;
        targets = newTargets;

        if (std::exchange (isNew, false))
            arrive();
        else if (way > 0)
            remaining = std::max (glideFrames, fade.remaining);

        return true;
    }

    /** Calls run (moving, offset, frames) for each part of a piece. There, every frame takes one moving.write (x) and
        one moving.read(), which are those of the lines at the present times. */
    template <class Run>
    void duringPiece (DelayLines<numLanes>& lines, LoopOrder order, int offset, int frames, Run run)
    {
        if (int const gliding = std::min (frames, remaining); gliding > 0)
        {
            GlidingRead moving { lines, targets, rest, lead, coefficient, departure, left, fade };
            run (moving, offset, gliding);
            rest = moving.rest;
            lead = moving.lead;
            fade = moving.fade;
            remaining -= gliding;
            offset += gliding;
            frames -= gliding;
        }

        if (remaining == 0)
            arrive();

        lines.forEachStretch (targets, order, offset, frames, run);
    }

private:
    struct GlidingRead
    {
        void write (Quad x) { lines.write (x); }

        Quad read()
        {
            lead *= departure;
            rest = lead + (rest - lead) * coefficient;
            Quad const echo = lines.read (targets + rest);
            return fade.remaining > 0 ? echo + (lines.read (left) - echo) * fade.next() : echo;
        }

        DelayLines<numLanes>& lines;
        Quad targets, rest, lead;
        float coefficient, departure;
        Quad left;
        LinearRamp fade;
    };

    void crossfade()
    {
        constexpr int frames = 4 * 128; // whole control ticks, however the blocks are cut

        left = targets + rest;
        fade.value = 1;
        fade.start (0, frames);
        isNew = true;
    }

    void arrive()
    {
        rest = lead = Quad {};
        remaining = fade.remaining;
    }

    Quad targets {}, rest {}; // the way to go is kept by itself: next to a long time, its end would be rounded away
    Quad lead {};             // runs ahead of the rest, which so sets out without a jerk
    float coefficient = 0, departure = 0;
    int glideFrames = 0, remaining = 0;
    bool isNew = true;
    Quad left {}; // the times that fade out
    LinearRamp fade;
};

} // namespace Vto
