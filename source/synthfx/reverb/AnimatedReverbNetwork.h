#pragma once

#include "synthfx/dsp/Followers.h"
#include "synthfx/reverb/AllpassChains.h"
#include "synthfx/reverb/Switching.h"

namespace Belvik::Qz4M
{
/** Eight allpass chains whose lengths can be swept. The first four ring by themselves and drive the others. */
class AnimatedReverbNetwork
{
public:
    AnimatedReverbNetwork();

    void prepare (float sampleRate);
    /** Puts all settings in force at once. */
    void settle();
    bool isSettled() const { return fade.isSettled(); }

    /** Takes effect behind a fade, or with `settle`. */
    void setSpace (float newSize, float newDiffusion);
    /** From the taps in the middle of the chains (0) to their ends (1). */
    void setTapBalance (float balance) { gainTargets = Stereo { fadeOutLaw (balance), fadeOutLaw (1.0f - balance) }; }
    void setDecay (float time, float lowTilt, float highTilt);
    /** Rows 0 to 7 sweep that many lines and one more; row 8 sweeps half of them the other way. */
    void setModulationRouting (int row);
    /** Takes effect when the sweep next turns. */
    void setModulation (float hertz, float depth);

    void process (Stereo* frames, int count);
    void endControlPeriod();

private:
    /** Rises and falls on S-shaped ramps, so that the pitch bends evenly. */
    struct Sweep
    {
        struct Course
        {
            float excursion = 0.0f, increment = 0.0f;
        };

        void turn();
        /** The offset, and its mirror image. */
        Stereo next();

        Course course, pending;
        float phase = 0.0f, offset = 0.0f, slope = 0.0f, mirror = 0.0f, limit = 0.0f;
    };

    struct Bank
    {
        explicit Bank (const AllpassChains::Lengths&);

        AllpassChains lines;
        BandDecay decay;
        Quad swept {}, mirrored {}; ///< 1 for the lines that are
    };

    void applySpace();
    Quad run (Bank&, Quad input, Quad feedback, Stereo offsets, float level);

    std::array<Bank, 2> banks;
    Sweep sweep;
    SwitchFade fade { 1.0e-5f };
    OnePole<Stereo> gains; ///< of the taps and of the ends
    Stereo gainTargets {};
    float rate = lowestNetworkRate, size = 1.0f, diffusion = 1.0f;
};
} // namespace Belvik::Qz4M
