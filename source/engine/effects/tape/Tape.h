// The loop of tape, and what its record head leaves on it.
#pragma once

#include "engine/dsp/DelayLine.h"
#include "engine/dsp/Frames.h"
#include "engine/dsp/Shapers.h"
#include "engine/dsp/Transitions.h"
#include "engine/dsp/Values.h"
#include "engine/framework/Eights.h"

namespace Vto
{

/** What the record head makes of the sound that was there and the one that comes in. */
struct Recording
{
    enum Mode
    {
        off,
        overdub,
        overwrite
    };

    float operator() (float old, float x) const
    {
        if (mode == off)
            return old;

        float const y = mode == overdub ? old + x : mix (x, old, hysteresis);

        if (! std::isfinite (y)) // it would go round the loop for ever
            return 0;

        return saturate ? softClip (y) : mode == overdub ? magnetise (y) : y;
    }

    bool replacesAll() const { return mode == overwrite && hysteresis == 0 && ! saturate; }

    bool operator== (Recording const& other) const
    {
        return mode == other.mode && hysteresis == other.hysteresis && saturate == other.saturate;
    }

    Mode mode = overwrite;
    float hysteresis = 0; // the share of the old sound that survives overwriting
    bool saturate = false;

private:
    /** Any tape is full some day: straight up to full scale, and never beyond twice that. */
    static float magnetise (float y) { return 2 * softKnee (0.5f * y, 0.5f, -0.5f); }
};

/** Two tracks under a record head that passes one sample with every frame, whatever the play head does.

    Wherever the head stops recording, begins again or does it in another way, the new sound fades into the old.
    The loop comes round, and would click there with every round. */
class Tape
{
public:
    void resize (float seconds, float newRate)
    {
        rate = newRate;
        tracks.resize ((int) (seconds * rate));
    }

    void erase()
    {
        tracks.clear();
        blank = true;
    }

    bool isBlank() const { return blank; }

    /** Before the first frame: a short rise to it, so that a head that comes back there doesn't click. The way of
        recording applies at once, as there is nothing to fade from. */
    void addLeader (Stereo next)
    {
        recording.settle (rate);
        blank = false;

        Stereo const first = onTape (next, recording.present());
        int const frames = framesOfFade();

        for (int i = 1; i < frames; ++i)
            tracks.write (first * ((float) i / (float) frames));
    }

    void setRecording (Recording const& value)
    {
        if (! (value == recording.wanted())) // else a knob has moved within one choice
            recording.set (value);
    }

    /** How far the play head can fall behind. */
    double reach() const { return tracks.size() - 1; }

    /** In which the play head's jumps fade. */
    int framesOfFade() const { return (int) (0.005f * rate); }

    /** Calls render with a function that records a frame. */
    template <class Render>
    void duringPiece (Render render)
    {
        if (replacesAll())
            render ([this] (Stereo x) { tracks.write (each (x, Ostrak::finiteOrZero<float>)); });
        else
            render ([this, isSettled = recording.isSettled(), by = recording.present()] (Stereo x)
                    { tracks.write (isSettled ? onTape (x, by) : faded (x)); });
    }

    void record (float** in, int offset, int frames)
    {
        if (replacesAll())
            return tracks.write (frames, [=] (Stereo* place, int first, int count)
                                 { replace (place, in[0] + offset + first, in[1] + offset + first, count); });

        duringPiece (
            [=] (auto record)
            {
                for (int i = offset; i < offset + frames; ++i)
                    record (Stereo (in[0][i], in[1][i]));
            });
    }

    /** At no distance the play head sits right behind the record head, which is 1 ahead of it. */
    Stereo play (double distance) const { return tracks.read (distance + 1); }

private:
    bool replacesAll() const { return recording.isSettled() && recording.present().replacesAll(); }

    /** What is left of both sounds in this frame. */
    Stereo onTape (Stereo x, Recording const& by) const { return Stereo::combine (tracks.oldest(), x, by); }

    Stereo faded (Stereo x)
    {
        Stereo y;
        recording.duringPiece (
            [&] (auto& blend)
            {
                blend.nextFrame();
                y = blend ([&] (Recording const& by) { return onTape (x, by); });
            });
        return y;
    }

    /** What a recording does that replaces all. */
    static void replace (Stereo* place, float const* left, float const* right, int frames)
    {
        Ostrak::forEachEight (frames,
                              [=] (int first, auto count)
                              {
                                  float finiteLeft[count.value], finiteRight[count.value];
                                  Ostrak::copyFinite (left + first, finiteLeft, count);
                                  Ostrak::copyFinite (right + first, finiteRight, count);

                                  for (int i = 0; i < count; ++i)
                                      place[first + i] = { finiteLeft[i], finiteRight[i] };
                              });
    }

    DelayLineOf<Stereo> tracks;
    Crossfade<Recording> recording;
    float rate = 0;
    bool blank = true;
};

} // namespace Vto
