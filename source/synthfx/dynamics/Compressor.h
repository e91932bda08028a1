#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"

#include <array>
#include <cstring>

namespace Belvik::Qz4M
{
/** A feed-forward compressor. Other effects own one and run it sample by sample. */
class Compressor final : public StereoEffect
{
public:
    enum Slot
    {
        modeSlot,
        kneeSlot,
        thresholdSlot,
        ratioSlot,
        attackSlot,
        releaseSlot,
        lowSensSlot,
        highSensSlot,
        outputSlot,
        punchSlot,
        adaptSlot,
        adaptRateSlot
    };

    Compressor (qvDSP_Parent*, HostContext*);

    Stereo compress (Stereo x) { return x * (detect (x) * output.target); }

    /** A prompt one serves an owner whose make-up gain would burst out with the first sound after a pause: it lags only
        as far behind its key as it does under a steady sound. */
    template <bool isPrompt = false>
    Stereo compressKeyed (Stereo x, Stereo key)
    {
        return x * (detect<isPrompt> (key) * (output.current += (output.target - output.current) * outputSmoothing));
    }

    void processStereoSample (float& left, float& right) { unpack (compress (Stereo { left, right }), &left, &right); }

    void processStereoSampleKeyed (float& left, float& right, float keyLeft, float keyRight)
    {
        unpack (compressKeyed (Stereo { left, right }, Stereo { keyLeft, keyRight }), &left, &right);
    }

    /** For an owner who turns the key's level up or down by this factor: what is remembered of it turns along. */
    void scaleKey (float factor) { envelope.state *= square (factor); }

    float deepestGain = 1.0f; ///< the lowest since `prepare`

private:
    enum Mode
    {
        normal,
        punch,
        adapt
    };

    static constexpr int unityEntry = 64;
    using Curve = std::array<float, 2 * unityEntry + 1>; ///< gains for powers from 2^-64 to 2^64

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override { output.snap(); }
    void render (Block) override;
    void buildCurve();

    /** A float is its own logarithm: the exponent picks the entry, the mantissa leads to the next one. */
    static float lookUp (const Curve& curve, float power)
    {
        uint32_t bits;
        std::memcpy (&bits, &power, sizeof (bits));
        const int entry = std::clamp (int (bits >> 23 & 0xFF) - 127 + unityEntry, 0, 2 * unityEntry - 1);
        return lerp (curve[entry], curve[entry + 1], float (bits & 0x7FFFFF) * 0x1p-23f);
    }

    template <bool isPrompt = false>
    float detect (Stereo key)
    {
        const float power = square (peak (key));
        envelope.follow (power);

        if constexpr (isPrompt)
            envelope.state = std::max (envelope.state, power / 8.0f);

        float wanted = lookUp (curve, envelope.state);

        if (oldShare.isMoving())
            wanted = lerp (wanted, lookUp (oldCurve, envelope.state), oldShare.next());

        if (adaptDepth > 0.0f)
            envelope.release = release / (1.0f + adaptDepth * activity.lowPass (wanted < 1.0f ? 1.0f : 0.0f));

        gain.lowPass (wanted);

        if constexpr (isPrompt)
            gain.state = std::min (gain.state, 1.5f * wanted);

        deepestGain = std::min (deepestGain, gain.state);
        return gain.state;
    }

    Curve curve {}, oldCurve {};
    LinearRamp oldShare;
    Follower envelope;
    OnePole<float> gain, activity;
    OnePole<Stereo> lowKey, highKey;
    Glide output;
    float release = 1.0f, adaptDepth = 0.0f, outputSmoothing = 1.0f;
};
} // namespace Belvik::Qz4M
