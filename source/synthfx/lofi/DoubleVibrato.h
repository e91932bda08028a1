#pragma once

#include "synthfx/dsp/Ring.h"
#include "synthfx/dynamics/Compressor.h"
#include "synthfx/lofi/Wear.h"

namespace Belvik::Qz4M
{
/** The unsteady pitch of tape and vinyl: wow and flutter on one delay line. */
class DoubleVibrato final : public StereoEffect
{
public:
    enum Slot
    {
        depthSlot,
        varySlot,
        flutterRateSlot,
        driftSlot,
        stereoSlot,
        wowRateSlot,
        crossSlot,
        crossTypeSlot,
        mixSlot,
        balanceSlot,
        depthOffsetSlot
    };

    DoubleVibrato (qvDSP_Parent*, HostContext*);

    /** "exfr" gives the flutter rate a squared law from 0.2 Hz, from its next write on. */
    bool handleMessage (uint32_t code, void* data, int64_t size) override;

private:
    /** Starts and arrives slowly: the speed of a delay is its pitch, which must not jump. */
    struct EasedValue
    {
        float value = 0.0f, step = 0.0f, inverseLength = 0.0f;
        int remaining = 0;

        void moveTo (float target, int ticks)
        {
            remaining = ticks;
            inverseLength = 1.0f / float (ticks);
            step = (target - value) * inverseLength;
        }

        float next() { return value += step * (2.0f - std::abs (4.0f * float (remaining--) * inverseLength - 2.0f)); }
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;
    void rest (int) override { settle(); }

    Stereo nextDelays();
    Stereo crossModulate (Stereo dry, Stereo wet);

    Compressor compressor;
    Ring<Stereo> line;
    WowAndFlutter drive;
    Dice dice;
    ControlClock clock;
    StereoRamp taps;
    EasedValue depth, variation;
    OnePole<Stereo> productLowCut;
    Glide bypass, mix, productGain, wetGain;
    float wantedDepth = 0.0f, tickRate = 1.0f;
    bool usesDifference = false, hasSquaredRate = false;
};
} // namespace Belvik::Qz4M
