// Delay lines side by side, one in each lane of a vector, and the times at which they are read.
#pragma once

#include "engine/dsp/ZeroedArray.h"
#include "engine/effects/delay/FeedbackLoop.h"
#include "engine/plugins/Tempo.h"

#include <array>

namespace Vto
{

/** Each is as late as a DelayLine. They are not built of those because here a whole loop stays in one register: the
    samples lie interleaved, and all lanes are written, wrapped and interpolated at once. Also, what is no sound is
    written as 0. */
template <size_t numLanes>
class DelayLines
{
public:
    /** In prepare() only. At least 2 frames, silent afterwards. The lines may grow up to the second length. */
    void resize (int newLength, int longestLength = 0)
    {
        usualLength = std::max (newLength, 2);
        mostFrames = std::max (usualLength, longestLength);

        if (auto const size = (size_t) mostFrames + 3; size != frames.size())
            frames.resize (size);

        clear();
    }

    void makeResident() { frames.makeResident ((size_t) usualLength + 1); }

    /** However long the lines are, this takes no time: what they held is not read again. */
    void clear()
    {
        if (std::exchange (hasTurned, false))
            frames.clear (1);

        newest = wantedLength = 0;
        setLength (usualLength);
    }

    /** While they have not grown. */
    float longestDelay() const { return longestIn (usualLength); }

    /** Answers as much of a delay as the lines can hold once they have grown. A ring can only grow where its round
       ends, but that is before any sound from now on is too old for it. */
    float reach (float delay)
    {
        delay = std::min (delay, longestIn (mostFrames));
        wantedLength = std::max (wantedLength, (int) std::ceil (delay) + 1);

        if (! hasTurned && wantedLength > length)
            setLength (wantedLength);

        return delay;
    }

    void write (Quad x)
    {
        if (newest == length)
            endRound();

        x = soundOrZero (x);
        std::memcpy (&frames[(size_t) ++newest], &x, sizeof (Frame));
    }

    /** 0 is the newest frame; the delays are held within the lines. */
    Quad read (Quad delays) const
    {
        delays = clamped (delays, 0, longest);

        auto const whole = __builtin_convertvector(delays, Indices);
        Indices places = newest - whole;
        places = places > 0 ? places : (places & roundBefore) + endOfRoundBefore;

        Quad const newer = gather (places, 0), older = gather (places, 1);
        return newer + (older - newer) * (delays - __builtin_convertvector(whole, Quad));
    }

private:
    using Frame = std::array<float, numLanes>;
    using Indices = int __attribute__ ((vector_size (sizeof (Quad))));

    Quad gather (Indices places, size_t back) const
    {
        auto const at = [&] (size_t lane) { return lane < numLanes ? frames[(size_t) places[lane] - back][lane] : 0; };
        return Quad { at (0), at (1), at (2), at (3) };
    }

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
        if (wantedLength > length)
            return setLength (wantedLength);

        frames[0] = frames[(size_t) length];
        newest = 0;
        hasTurned = true;
        roundBefore = ~0;
        endOfRoundBefore = length;
    }

    // The ring from 1 on; 0 repeats its last frame, so that neighbours never wrap. Two frames of silence end it.
    ZeroedArray<Frame> frames;
    int usualLength = 0, wantedLength = 0, length = 0, mostFrames = 0;
    int newest = 0;
    bool hasTurned = false; // at least once, at whatever length

    // What is older than the ring's start stands at its end. Where that was not written yet, all of it is silent.
    int roundBefore = 0, endOfRoundBefore = 0;
    float longest = 0;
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
    float const frames = plugin.getSampleRate() * secondsAt (plugin, v, ms);
    return plugin.tempoSyncOn ? lines.reach (frames) : std::min (lines.longestDelay(), frames);
}

/** In frames. They glide, which bends the pitch of the echoes while a time moves. */
template <size_t numLanes>
class DelayTimes
{
public:
    /** Ends the glides that are under way. */
    void settle (float glideMs, float rate)
    {
        for (auto& glide : glides)
        {
            glide.setTime (glideMs, rate);
            glide.snap();
        }
    }

    void aimAt (Quad targets)
    {
        for (size_t i = 0; i < numLanes; ++i)
            if (targets[i] != glides[i].target)
                glides[i].setTarget (targets[i]);
    }

    /** Calls render with a function that gives the times of the next frame: a constant one while nothing glides. */
    template <class Render>
    void duringPiece (Render render)
    {
        if (std::all_of (glides.begin(), glides.end(), [] (Smoother const& glide) { return glide.settled; }))
            return render ([times = next()] { return times; });

        render ([this] { return next(); });

        for (auto& glide : glides)
            glide.endBlock();
    }

private:
    Quad next()
    {
        Quad times {};

        for (size_t i = 0; i < numLanes; ++i)
            times[i] = glides[i].next();

        return times;
    }

    std::array<Smoother, numLanes> glides;
};

} // namespace Vto
