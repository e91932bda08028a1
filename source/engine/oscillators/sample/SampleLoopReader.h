// Plays a sample in memory at any rate: once, round a loop, or back and forth, with a crossfade over the seam.
#pragma once

#include "engine/dsp/Frames.h"
#include "engine/dsp/Values.h"
#include "engine/sampler/SampleMemory.h"

#include <algorithm>

namespace Vto
{
class SampleLoopReader
{
public:
    enum Fade
    {
        noFade,
        linearFade,
        powerFade
    };

    /** Interleaved data, which is not owned. The loop becomes the whole sample. */
    void setSample (InMemorySampleData const& sample)
    {
        data = sample.samples.data();
        stereo = sample.metadata->channels == 2;
        frameCount = sample.metadata->frames;
        setLoop (0, frameCount - 1, 0);
    }

    /** The end is the loop's last frame. All three are held within what the sample has room for. */
    void setLoop (int start, int end, int crossfade)
    {
        loopEnd = std::clamp (end, 0, frameCount - 1);
        loopStart = std::clamp (start, 0, loopEnd);
        crossfadeLength = std::clamp (crossfade, 0, loopEnd - loopStart);
        inverseCrossfadeLength = crossfadeLength > 0 ? 1 / (float) crossfadeLength : 1;
    }

    /** Rounded to a float, so that a note at the sample's own pitch and rate takes exactly its frames. */
    void setIncrement (double frames) { increment = frames > 0 ? (float) std::min (frames, 1e6) : 0; }

    int getFrameCount() const { return frameCount; }
    int getLoopStart() const { return loopStart; }
    int getLoopEnd() const { return loopEnd; }

    /** Calls output (i, frame) for each of the frames. The mode is a LoopDefinition::Type. False when a sample without
        a loop has reached its edge. */
    template <class Output>
    bool render (int mode, Fade fade, int frames, Output&& output)
    {
        SampleLoopReader copy = *this; // stays in registers
        bool const goesOn = stereo ? copy.renderMode<true> (mode, fade, frames, output)
                                   : copy.renderMode<false> (mode, fade, frames, output);
        position = copy.position;
        backward = copy.backward;
        return goesOn;
    }

    double position = 0, increment = 1; // frames
    bool backward = false;

private:
    template <bool isStereo, class Output>
    bool renderMode (int mode, Fade fade, int frames, Output& output)
    {
        if (mode == LoopDefinition::forward)
            renderFade<isStereo, false> (fade, frames, output);
        else if (mode == LoopDefinition::pingPong)
            renderFade<isStereo, true> (fade, frames, output);
        else
            return renderOneShot<isStereo> (frames, output);

        return true;
    }

    template <bool isStereo, bool pingPong, class Output>
    void renderFade (Fade fade, int frames, Output& output)
    {
        if (crossfadeLength == 0)
            renderLoop<isStereo, pingPong, noFade> (frames, output);
        else if (fade == powerFade)
            renderLoop<isStereo, pingPong, powerFade> (frames, output);
        else
            renderLoop<isStereo, pingPong, linearFade> (frames, output);
    }

    template <bool isStereo, class Output>
    bool renderOneShot (int frames, Output& output)
    {
        for (int i = 0; i < frames; ++i)
        {
            double const here = std::exchange (position, backward ? position - increment : position + increment);

            if (backward ? position <= 0 : position >= frameCount - 1)
                return false;

            output (i, valueAt<isStereo> (here, loopEnd + 1));
        }
        return true;
    }

    template <bool isStereo, bool pingPong, Fade fade, class Output>
    void renderLoop (int frames, Output& output)
    {
        int const afterEnd = pingPong ? std::max (loopEnd - 1, 0) : loopStart;

        for (int i = 0; i < frames; ++i)
        {
            Stereo value = valueAt<isStereo> (position, afterEnd);

            // Nearing the seam, the loop fades into what lies at its other end.
            if constexpr (fade != noFade)
            {
                double const depth =
                    backward ? loopStart - position + crossfadeLength : position - (loopEnd - crossfadeLength);

                if (depth >= 0 && depth <= crossfadeLength)
                    value = blend<fade> (value,
                                         valueAt<isStereo> (backward ? loopEnd - depth : loopStart + depth, afterEnd),
                                         (float) (inverseCrossfadeLength * depth));
            }

            output (i, value);
            pingPong ? stepAndTurn() : stepAndWrap();
        }
    }

    // A turn keeps its overshoot, which for high notes reaches far beyond the sample.
    void stepAndTurn()
    {
        position += backward ? -increment : increment;
        backward = backward ? position >= loopStart : position > loopEnd;
    }

    // The jump skips what the crossfade has played already. Backwards it is one frame shorter.
    void stepAndWrap()
    {
        position += backward ? -increment : increment;

        if (backward && position < loopStart)
        {
            double const jump = std::max (loopEnd - loopStart - crossfadeLength, 1);
            position += jump * std::ceil ((loopStart - position) / jump);
        }
        else if (! backward && position >= loopEnd + 1)
        {
            double const jump = loopEnd - loopStart - crossfadeLength + 1;
            position -= jump * (std::floor ((position - (loopEnd + 1)) / jump) + 1);
        }
    }

    /** Between two frames; the loop's last one leans towards `afterEnd`, the sample's towards its guard. */
    template <bool isStereo>
    Stereo valueAt (double at, int afterEnd) const
    {
        at = std::max (at, 0.0);
        auto const whole = (int64_t) at;
        auto const fraction = (float) (at - (double) whole);
        int64_t const here = std::min<int64_t> (whole, frameCount - 1), next = here == loopEnd ? afterEnd : here + 1;

        if constexpr (isStereo)
        {
            Stereo const from { data[2 * here], data[2 * here + 1] }, to { data[2 * next], data[2 * next + 1] };
            return from + (to - from) * fraction;
        }
        else
        {
            return data[here] + (data[next] - data[here]) * fraction;
        }
    }

    template <Fade fade>
    static Stereo blend (Stereo from, Stereo to, float share)
    {
        if constexpr (fade == linearFade)
            return from + (to - from) * share;

        // The first terms of the series of cosine and sine.
        float const angle = share * (pi / 2), square = angle * angle;
        return from * (1 - 0.5f * square * (1 - square / 12)) + to * (angle * (1 - square / 6 * (1 - 0.05f * square)));
    }

    float const* data = nullptr;
    bool stereo = false;
    int frameCount = 1, loopStart = 0, loopEnd = 0, crossfadeLength = 0;
    float inverseCrossfadeLength = 1;
};
} // namespace Vto
