#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/pitch/Splicing.h"

namespace Belvik::Qz4M
{
/** One more singer: always a little sharp or always a little flat, and late by a time that wanders. */
class DoublerVoice
{
public:
    /** What all voices listen to and go by. */
    struct Shared
    {
        Ring<float> history;
        ZeroCrossingDetector detector;
        float rate = 0.0f, spliceLength = 0.0f;
        float sharpest = 0.0f, flattest = 0.0f; ///< shifts
        float pitchSpeed = 0.0f;                ///< 0 to 1
        float latest = 0.0f;                    ///< in frames
    };

    void restart (const Shared&, bool singsSharp, bool fadesIn);
    void fadeOut (const Shared& shared) { fade.moveTo (0.0f, int (shared.spliceLength)); }
    bool isFading() const { return fade.isMoving(); }

    void beginControlPeriod (const Shared&, int frames);
    Stereo process (const Shared&);

    Stereo gainTarget {};

private:
    float getFullShift (const Shared& shared) const { return isSharp ? shared.sharpest : shared.flattest; }
    void startSplice (const Shared&);

    SplicingTaps taps;
    LinearRamp fade;
    OnePole<Stereo> gain { 0.1f };
    bool isSharp = false;
    float shift = 0.0f, targetShift = 0.0f, targetDelay = 0.0f;
    int framesToNewPitch = 0, framesToNewDelay = 0;
};

/** Thickens a voice with up to eight copies that drift in pitch and time. */
class VocalDoubler final : public StereoEffect
{
public:
    VocalDoubler (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        voicesSlot,
        pitchSlot,
        pitchSpeedSlot,
        delaySlot,
        spreadSlot,
        leadSlot,
        doublerSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override;
    void render (Block) override;
    void layoutVoices();
    void followVoiceCount();
    void startVoices (bool fadeIn);

    DoublerVoice::Shared shared;
    std::array<DoublerVoice, 8> voices;
    size_t wantedVoices = 1, soundingVoices = 0;
    size_t stayingVoices = 0; ///< fewer than are sounding while the others fade out
    OnePole<Stereo> leadBalance;
    Stereo leadBalanceTarget {};
    Glide lead, doubler;
};
} // namespace Belvik::Qz4M
