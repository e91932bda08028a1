#pragma once

#include "synthfx/core/TimeTypes.h"
#include "synthfx/delay/StereoEcho.h"
#include "synthfx/dsp/Followers.h"

namespace Belvik::Qz4M
{
/** A compact echo that alternates between the sides: of the mono sum in ping-pong mode, else of each input. */
class TessenDelay final : public StereoEcho
{
public:
    using ParameterInfoDelayTime = qvParameterTypeMilliseconds;

    static constexpr uint32_t clearMessage = 8;

    TessenDelay (qvDSP_Parent*, HostContext*);

    bool handleMessage (uint32_t code, void* data, int64_t size) override;
    bool handleMidiEvent (const uint8_t* message) override;
    void contextChanged (int32_t flags, double value = 0.0) override;
    bool isTempoSynced (int64_t slot) override { return slot == timeSlot; }

private:
    enum Slot
    {
        modeSlot,
        syncSlot,
        timeSlot,
        feedbackSlot,
        lowCutSlot,
        highCutSlot,
        mixSlot
    };
    enum Mode
    {
        straight,
        pingPong
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;

    BandLimiter<Stereo> filter;
    Glide dry, wet, feedback, narrowing;
};
} // namespace Belvik::Qz4M
