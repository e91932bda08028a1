#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Crossfade.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/LongRing.h"
#include "synthfx/dsp/TwoPole.h"

namespace Belvik::Qz4M
{
/** Eight taps, each with its own swept filter, behind a vibrato or a pitch shifter that the feedback passes too. */
class FilterTapDelay final : public StereoEffect
{
public:
    using qvParameterTypeFbkDel = qvParameterTypeExpWithWord;

    FilterTapDelay (qvDSP_Parent*, HostContext*);

    bool handleMessage (uint32_t code, void* data, int64_t size) override;
    void contextChanged (int32_t flags, double value = 0.0) override;
    bool isTempoSynced (int64_t slot) override
    {
        return slot == timeSlot || slot == feedbackTimeSlot || slot == modDepthSlot;
    }

private:
    enum Slot
    {
        syncSlot,
        timeSlot,
        feedbackSlot,
        feedbackTimeSlot,
        lowCutSlot,
        highCutSlot,
        modModeSlot,
        modRateSlot,
        modDepthSlot,
        cutoffSlot,
        cutoffRateSlot,
        cutoffDepthSlot,
        resonanceSlot,
        mixSlot,
        firstTapSlot
    };
    enum SlotOfTap
    {
        tapOn,
        tapDelay,
        tapLevel,
        tapPhase,
        tapPan,
        tapFilter,
        tapCutoff,
        tapResonance,
        slotsPerTap
    };

    static constexpr int tapCount = 8;

    static int slotOf (int tap, SlotOfTap which) { return firstTapSlot + tap * slotsPerTap + which; }

    /** A read point that eases over to a new delay. */
    struct Reader
    {
        void snap();
        void beginControlPeriod (float controlStep, int frames);
        float read (const LongRing<float>& line);

        int wanted = 0, current = 0, previous = 0;
        Glide share { 1.0f };
    };

    struct FilterTap
    {
        enum Mode
        {
            off,
            lowPass,
            bandPass,
            highPass
        };

        void restart();
        void beginControlPeriod (float controlStep, int frames, float sweep);
        /** The sweep is a factor on the cutoffs of all taps. */
        void follow (float sweep);
        float filter (float x);
        Stereo next (const LongRing<float>& line);

        Reader reader;
        Glide level, pan;
        int wantedMode = off, mode = off;
        float wantedLevel = 0.0f, frequency = 0.0f, wantedDamping = 1.0f;
        float sweptFrequency = 0.0f, damping = 1.0f; ///< in use
        TwoPole<float> poles;
        float previousInput = 0.0f;
        bool isSilent = false;
    };

    /** A delay of up to a second that an LFO moves. */
    struct Modulator
    {
        enum Mode
        {
            off,
            sine,
            square,
            sampleAndHold,
            saw,
            pitch
        };

        void movePhase();
        float getWave (int ofMode) const;
        float shiftPitch();
        float process (float x, float fedBack);

        LongRing<float> line;
        Glide depth;
        Crossfade<int> mode;
        float phase = 0.0f, increment = 0.0f, previousRandom = 0.0f, nextRandom = 0.0f;
        float speed = 1.0f, pitchOffset = 0.0f, halfWindow = 1.0f;
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;
    void updateTimes();
    void updateTap (int index);

    Modulator modulator;
    LongRing<float> line;
    BandLimiter<float> filter;
    Reader feedbackReader;
    FilterTap taps[tapCount];
    Glide dry, feedback, fadeIn { 1.0f };
    float time = 0.0f, sweepPhase = 0.0f, sweepDepth = 0.0f;
};
} // namespace Belvik::Qz4M
