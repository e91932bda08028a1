#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Crossfade.h"
#include "synthfx/dsp/LongRing.h"

namespace Belvik::Qz4M
{
/** Base of the echoes with one stereo line and one tap for each side, which crossfade to a new time. */
class StereoEcho : public StereoEffect
{
protected:
    /** Delays in frames. */
    struct Taps
    {
        int left = 1, right = 1;
        bool crossed = false; ///< each side hears the other's line
        int mode = 0;         ///< of an effect that has several

        /** A ratio of 0 halves the left time, one of 1 the right time. */
        static Taps fromRatio (float time, float ratio);
        static Taps crossing (int time) { return { time, time - 1, true }; }

        float pickLonger (Stereo x) const { return x[left > right && ! crossed ? 0 : 1]; }
        Stereo pickLongerOrBoth (Stereo x) const { return crossed ? x : both (x[left > right ? 0 : 1]); }
    };

    StereoEcho (qvDSP_Parent*, HostContext*, float secondsOfLine);

    void reset() override;
    void settle() override;
    bool isBusy() const override { return taps.isDue(); }

    /** Gains that arrive at their targets together with the taps. Call in the constructor. */
    void addFadeGlides (std::initializer_list<Glide*> added) { fadeGlides.assign (added); }
    /** Starts a crossfade, also to equal taps. */
    void setTaps (Taps);
    const Taps& getTaps() const { return taps.getWanted(); }
    float getSyncedTime (float beats) const { return halvedToFit (beats * getSamplesPerBeat(), float (line.size())); }
    void requestClear() { clearRequested = true; }
    static bool isAllSoundOff (const uint8_t* message) { return message[0] == 0xB0 && message[1] == 120; }

    /** The sample of the longer tap. Feeding back only that one keeps both sides in one rhythm. */
    float pickLonger (Stereo x) const { return lerp (taps.from.pickLonger (x), taps.to.pickLonger (x), fadePosition); }
    /** The same for taps that feed back both sides while they cross. */
    Stereo pickLongerOrBoth (Stereo x) const
    {
        return lerp (taps.from.pickLongerOrBoth (x), taps.to.pickLongerOrBoth (x), fadePosition);
    }

    void record (Stereo x) { line.write (x * fadeIn.next()); }

    /** Calls `echo (input, taps, byMode)` for each frame; it calls `record` and answers the output. `byMode (f)`
       answers f (mode). A new mode fades in with the taps, as a jump in the line clicks when it is heard. */
    template <typename Echo>
    void renderEchoes (Block block, Echo&& echo)
    {
        if (beginBlock (block))
            block.transform (
                [&] (Stereo x)
                {
                    fadePosition = taps.next();
                    return echo (x, lerp (read (taps.from), read (taps.to), fadePosition),
                                 [this] (auto f) { return lerp (f (taps.from.mode), f (taps.to.mode), fadePosition); });
                });
        else
            block.transform ([&, mode = taps.from.mode] (Stereo x)
                             { return echo (x, read (taps.from), [mode] (auto f) { return f (mode); }); });

        if (taps.end (block))
            snapFadeGlides();
    }

private:
    bool beginBlock (Block);
    void snapFadeGlides();

    Stereo read (const Taps& at) const
    {
        const Stereo forLeft = line.at (at.left - 1), forRight = line.at (at.right - 1);
        return at.crossed ? Stereo { forLeft[1], forRight[0] } : Stereo { forLeft[0], forRight[1] };
    }

    const float lineSeconds;
    LongRing<Stereo> line;
    Crossfade<Taps> taps;
    std::vector<Glide*> fadeGlides;
    Glide fadeIn { 1.0f };
    float fadePosition = 0.0f;
    bool clearRequested = false;
};
} // namespace Belvik::Qz4M
