#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/LongRing.h"

namespace Belvik::Qz4M
{
/** Base of the echoes whose one mono line begins with four allpasses, so that each repeat smears a little more.

    The allpasses cannot be moved while they hold sound: a new time fades out, empties the line and fades in again.
*/
class DiffusingEcho : public StereoEffect
{
public:
    void contextChanged (int32_t, double = 0.0) override { reapply (timeSlot); }

protected:
    enum Slot
    {
        mixSlot,
        timeSlot,
        feedbackSlot,
        dampSlot,
        diffusionSlot
    };

    DiffusingEcho (qvDSP_Parent*, HostContext*, float secondsOfLine, Stereo fadeWeights);

    /** In frames. */
    virtual float getTime() const;

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override;

    /** `place` turns the two taps, the longer one first, into left and right. */
    template <typename Place>
    void renderEchoes (Block, Place&& place);

private:
    enum class Fade
    {
        none,
        out,
        in
    };

    struct Layout
    {
        int longTap = 0, shortTap = 0;
        float diffusion = 0.0f;

        bool operator!= (const Layout& other) const
        {
            return longTap != other.longTap || shortTap != other.shortTap || diffusion != other.diffusion;
        }
    };

    void adoptLayout();
    void followLayout (int frames);
    void diffuse (float x);
    void advanceFade();

    const float lineSeconds;
    const Stereo weightsInFade;
    LongRing<float> line;
    Layout layout, wantedLayout, latestLayout;
    int framesToRestart = 0;
    int allpassEnds[4] {};
    OnePole<float> damping;
    Glide dry, wet, feedback;
    Fade fade = Fade::none;
    float fadedOut = 0.0f;
};

/** The diffusing echo, always on the host's tempo. */
class DiffuserDelay final : public DiffusingEcho
{
public:
    DiffuserDelay (qvDSP_Parent*, HostContext*);

private:
    void render (Block) override;
};

/** The diffusing echo with a free time, a low cut, width and pan. */
class DiffusorDelayMKII final : public DiffusingEcho
{
public:
    DiffusorDelayMKII (qvDSP_Parent*, HostContext*);

    bool isTempoSynced (int64_t slot) override { return slot == timeSlot; }

private:
    enum FurtherSlot
    {
        syncSlot = diffusionSlot + 1,
        lowCutSlot,
        panSlot,
        widthSlot
    };

    float getTime() const override { return isOn (syncSlot) ? DiffusingEcho::getTime() : framesOf (timeSlot); }
    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;

    OnePole<Stereo> lowCut;
    Glide leftGain, rightGain, width;
};
} // namespace Belvik::Qz4M
