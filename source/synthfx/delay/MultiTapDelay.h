#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Crossfade.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/LongRing.h"

namespace Belvik::Qz4M
{
/** Five taps on a mono line; the feedback leaves at one of them and enters again at another. */
class MultiTapDelay final : public StereoEffect
{
public:
    /** Shows seconds, or sixteenths when synced. The owner moves its range while another thread may read it. */
    class qvParameterTypeDelay : public qvParameterTypeFloat
    {
    public:
        explicit qvParameterTypeDelay (bool squaredWhenFree)
            : qvParameterTypeFloat (nullptr, nullptr, 0.0f, 0.0f), isSquared (squaredWhenFree)
        {
        }

        void setRange (float maximum, bool synced);
        void valueToText (Text& out, float v) const override;
        void getUnitText (Text& out, float v) const override;
        float textToValue (const char* text, float current) const override;
        float toDisplayValue (float v) const override { return longest * v; }

    private:
        float getSeconds (float v) const { return longest * (isSquared ? v * v : v); }

        const bool isSquared;
        std::atomic<float> longest { 4.0f };
        std::atomic<bool> isSynced { false };
    };

    /** Questions for `getData`. The preset answers the values for the slots of the taps; the others null for "no". */
    enum Query : uint32_t
    {
        presetQuery = 28,
        recirculatesQuery = 30,
        timeFitsQuery = 31
    };

    /** With `divisionSync` a synced time is a note from a list, without it any share of four beats. */
    MultiTapDelay (qvDSP_Parent*, HostContext*, bool divisionSync);

    const void* getData (uint32_t code, int64_t* size) override;
    void contextChanged (int32_t flags, double value = 0.0) override;
    bool isTempoSynced (int64_t slot) override;

private:
    enum Slot
    {
        syncSlot,
        timeSlot,
        feedbackSlot,
        fromSlot,
        toSlot,
        lowCutSlot,
        highCutSlot,
        mixSlot,
        firstTapSlot,
        presetSlot = 28
    };
    enum SlotOfTap
    {
        tapOn,
        tapDelay,
        tapLevel,
        tapPan,
        slotsPerTap
    };

    static constexpr int tapCount = 5;

    struct MultiTap
    {
        int delay = 0;
        Stereo gains {};
    };

    struct Routing
    {
        int source = 0, destination = 0;
    };

    static int slotOf (int tap, SlotOfTap which) { return firstTapSlot + tap * slotsPerTap + which; }

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;
    void rest (int) override { snapFades(); }

    void updateTypes();
    float getTime();
    void snapFades();
    void feedBack (bool isRerouting);

    const bool syncsToNotes;
    qvParameterTypeDelay timeType { true }, tapTimeType { false };
    LongRing<float> line;
    BandLimiter<float> inputFilter, feedbackFilter;
    Crossfade<Routing> routing;
    Crossfade<MultiTap> taps[tapCount];
    Glide dry, feedback, fadeIn { 1.0f };
    bool timeFits = true;
};
} // namespace Belvik::Qz4M
