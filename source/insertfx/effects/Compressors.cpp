// The feed-forward compressors, with both channels linked, and the transient shaper.
#include "insertfx/FxSoftClip.h"
#include "insertfx/effects/kit/Envelope.h"
#include "insertfx/effects/kit/LoFi.h"
#include "insertfx/effects/kit/Shell.h"

using namespace InsertFx;

namespace
{
/** A step of "Thresh" or "Knee" is 0.8 dB. */
float toLogUnits (float control) { return 4.0f * control; }

/** Even "Ratio" 1 compresses a little. */
float toSlope (float control) { return 1.0f / (100.0f * control + 0.5f); }

// Works in base-10 logarithms: a level of 0.1 enters the curve as -1, and a result of -0.3 comes
// back as a gain of about 0.5. The envelope is a copy that is overwritten with the gains.
MonoBlock gainsFor (MonoBlock envelope, const CompressorUtilEnvelope& record, const CompressionCurve& curve)
{
    for (float& value : envelope)
    {
        // The logarithm of 0 is minus infinity, so silence gets a very low but finite level that
        // the curve can calculate with.
        const float level = value > 0.0f ? std::log10 (value) : -1000.0f;
        value = float (std::pow (10.0, double (CompressorUtilGainCurve (record, curve, level))));
    }

    return envelope;
}

/** Holds peaks, and follows them at a speed that depends on the programme. */
struct Opto
{
    static constexpr auto& speeds = AtkRelFilterEPTypeAF;
    static constexpr double sideChainHz = 50.0;
    static constexpr bool clean = false;

    void reset()
    {
        detector.reset (cutoffFraction (2390.0));
        smoother.reset (Y47_LOWPASS, 0, cutoffFraction (5000.0));
    }

    // The low-pass comes after the detector to round off the steps that held peaks leave in the
    // envelope, before they turn into gain.
    void detect (CompressorUtilEnvelope& record, MonoBlock& levels, float attack, float release)
    {
        detector.process (record, levels, attack, release);
        smoother.process (levels);
    }

    OptoDetector detector;
    MonoFilter smoother;
};

/** The deeper the last block was compressed, the faster the attack. */
template <typename Model>
struct GainDependent
{
    // Nothing to clear: the envelope and the last gain live in the record, which the compressor's
    // own reset initializes.
    void reset() {}

    void detect (CompressorUtilEnvelope& record, MonoBlock& levels, float attack, float release)
    {
        // The gain comes from the end of the previous block, because this block's gains are only
        // worked out from the envelope found here. A gain of 1 leaves the attack as it is; a gain
        // of 0.5 has a power of 0.25 and takes 0.003 off the coefficient.
        const float power = record.lastGain * record.lastGain;
        attack -= 0.004f * (1.0f - power);
        // Model is the struct that derives from this one, so its release rule is picked at compile
        // time without a virtual call.
        release -= Model::releaseSpeedUp (power);

        for (float& level : levels)
            level = follow (record.env, level, attack, release);
    }
};

struct Vca : GainDependent<Vca>
{
    static constexpr auto& speeds = AtkRelFilterEPTypeSucky;
    static constexpr double sideChainHz = 40.0;
    static constexpr bool clean = true;

    static float releaseSpeedUp (float power) { return 0.0005f * power; }
};

// The reverse of the VCA: the release is shortened more the deeper the compression, by nothing at
// a gain of 1 and by 0.000225 at 0.5.
struct Vintage : GainDependent<Vintage>
{
    static constexpr auto& speeds = AtkRelFilterEPType2;
    static constexpr double sideChainHz = 30.0;
    static constexpr bool clean = false;

    static float releaseSpeedUp (float power) { return 0.0003f * (1.0f - power); }
};

// Input gain and high-pass make a side chain, its linked level becomes one envelope, and the curve
// turns that into one gain per frame. Both channels share this gain, so the stereo image does not
// shift. Model supplies the speeds, the detection, the side-chain cutoff and the choice between
// clean and coloured output.
template <typename Model>
struct Compressor : Effect
{
    enum
    {
        dryWet,
        input,
        attack,
        release,
        threshold,
        slope,
        knee,
        output,
        numParams
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            case attack: value = attackCoefficient (Model::speeds, value); break;
            case release: value = releaseCoefficient (Model::speeds, value); break;
            case threshold:
            case knee: value = toLogUnits (value); break;
            // "Ratio" 1 arrives as 0.01 and gives 1 / 1.5, about 0.67; 20 gives 1 / 20.5, about
            // 0.05.
            case slope: value = toSlope (value); break;
        }
    }

    void apply (int index, float)
    {
        const auto& now = params.smoothed;

        // The knee's coefficients depend on all three values together, so a change to one
        // recalculates them from the current state of all.
        if (index == threshold || index == slope || index == knee)
            CompressorUtilSoftKneeCoefs (&record, now[threshold], now[slope], now[knee]);
    }

    void reset()
    {
        CompressorUtilEnvelopeInit (&record);
        highpass.reset (Y47_HIGHPASS, 1, cutoffFraction (Model::sideChainHz));
        model.reset();
    }

    void process (StereoBlock& block)
    {
        const auto& now = params.smoothed;
        StereoBlock sideChain = scaled (block, now[input]);
        // Takes the lowest bass out of the detection, so that it does not pull the whole signal
        // down. The clean model still plays the unfiltered block.
        highpass.process (sideChain);

        MonoBlock envelope = linkedLevel (sideChain);
        model.detect (record, envelope, now[attack], now[release]);
        const MonoBlock gains = gainsFor (envelope, record, { now[threshold], now[slope], now[knee] });
        // Stored only after detection, which needs the previous block's value; GainDependent reads
        // it next time.
        record.lastGain = gains.back();

        // The coloured models play their side chain, and so apply the input gain twice. The mix, too, acts on both
        // sides of their clipper. Both are part of their sound.
        StereoBlock wet;

        for (int n = 0; n < blockSize; ++n)
            wet[n] = Model::clean ? block[n] * gains[n] * now[input] * now[output]
                                  : FxSoftClip (sideChain[n] * gains[n] * now[input] * now[output] * now[dryWet]);

        mix (block, wet, now[dryWet]);
    }

    CompressorUtilEnvelope record {};
    StereoFilter highpass;
    Model model;
    Parameters<numParams> params;
};

// Has no input gain, side-chain filter or knee control: the level is taken straight from the
// block.
struct BusCompressor : Effect
{
    enum
    {
        dryWet,
        attack,
        release,
        threshold,
        slope,
        oldskool,
        output,
        numParams
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            case attack: value = attackCoefficient (AtkRelFilterEPType1, value); break;
            case release: value = releaseCoefficient (AtkRelFilterEPType1, value); break;
            case threshold: value = toLogUnits (value); break;
            case slope: value = toSlope (value); break;
        }
    }

    void reset()
    {
        CompressorUtilEnvelopeInit (&record);
        hold.reset();
        // Halving a rate of 44100 Hz leaves room for nothing above 11025 Hz, so the low-pass
        // removes the images that holding frames puts there.
        lowpass.reset (Y47_LOWPASS, 1, cutoffFraction (11025.0));
    }

    void process (StereoBlock& block)
    {
        const auto& now = params.smoothed;
        MonoBlock envelope = linkedLevel (block);

        for (float& level : envelope)
            level = follow (record.env, level, now[attack], now[release]);

        // The knee is fixed at 0, so the curve has a hard corner at the threshold.
        const MonoBlock gains = gainsFor (envelope, record, { now[threshold], now[slope], 0.0f });
        StereoBlock wet = block;

        // A switch, read without smoothing, so it flips between blocks. The envelope has been
        // taken by now, so ageing does not alter the compression.
        if (params.converted[oldskool] >= 0.5f)
            age (wet);

        for (int n = 0; n < blockSize; ++n)
            wet[n] = wet[n] * gains[n] * now[output];

        mix (block, wet, now[dryWet]);
    }

    /** A 12-bit converter at half the sample rate. */
    void age (StereoBlock& block)
    {
        // Bits go first and the low-pass follows the hold, so it can soften the steps of both. The
        // clipper sees the level before gain reduction.
        truncateToBits (block, 12);
        hold.process (block, 0.5f);
        lowpass.process (block);
        block = softClipped (block);
    }

    CompressorUtilEnvelope record {};
    SampleAndHold hold;
    StereoFilter lowpass;
    Parameters<numParams> params;
};

// Raises or lowers attacks and tails by a gain derived from the signal itself, with no threshold.
struct TransientShaper : Effect
{
    enum
    {
        dryWet,
        attack,
        release,
        output,
        numParams
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            case attack: value *= 24.0f; break;
            case release: value *= 16.0f; break;
            // Runs from 0.125 to 1, so the lowest setting is quiet but not silent; 50 percent
            // gives 0.5625.
            case output: value = 0.875f * value + 0.125f; break;
        }
    }

    void reset()
    {
        transients.reset();
        // A fixed fraction stands for the same frequency at 44100 Hz and above, where the cutoff
        // range no longer grows with the rate.
        highpass.reset (Y47_HIGHPASS, 2, 0.44667342f); // 10 Hz
    }

    void process (StereoBlock& block)
    {
        const auto& now = params.smoothed;
        StereoBlock wet = block;
        highpass.process (wet);

        // The gains are both derived from and applied to the high-passed signal, so rumble and
        // offset neither trigger the detector nor reach the clipper.
        const MonoBlock gains = transients.gainsFor (linkedLevel (wet), now[attack], now[release]);

        // The output gain sits in front of the clipper: turning it up adds saturation as well as
        // level, and boosted attacks are rounded off.
        for (int n = 0; n < blockSize; ++n)
            wet[n] = FxSoftClip (wet[n] * gains[n] * now[output]);

        mix (block, wet, now[dryWet]);
    }

    TransientDetector transients;
    StereoFilter highpass;
    Parameters<numParams> params;
};

// The rows follow the order of the enum in Compressor. "Input" and "Output" have no case in
// convert because process multiplies by them as they come.
constexpr FXPARAM compressorTable[] = {
    Row::dryWet (100, 1),
    Row::gain ("Input", 18, 2),
    Row::percent ("Attack", 50, 3),
    Row::percent ("Rels", 50, 4),
    Row::ranged ("Thresh", 0, -50, 0, 5),
    Row::ranged ("Ratio", 1, 1, 20, 6),
    Row::ranged ("Knee", 1, 1, 100, 7),
    Row::gain ("Output", 24, 8),
};

// Rows in the order of BusCompressor's enum, which has no input or knee.
constexpr FXPARAM busTable[] = {
    Row::dryWet (100, 1),
    Row::percent ("Attack", 50, 3),
    Row::percent ("Rels", 50, 4),
    Row::ranged ("Thresh", 0, -50, 0, 5),
    Row::ranged ("Ratio", 1, 1, 20, 6),
    Row::onOff ("Oldskool", 6),
    Row::gain ("Output", 24, 8),
};

constexpr FXPARAM shaperTable[] = {
    Row::dryWet (100),
    Row::percent ("Attack", 50),
    Row::percent ("Release", 50),
    Row::percent ("Output", 50),
};
} // namespace

// The three share one table and differ only in their model.
constexpr FXBASE Compressor1 = describe<Compressor<Opto>, compressorTable> ("Compressor Opto");
constexpr FXBASE Compressor2 = describe<Compressor<Vca>, compressorTable> ("Compressor VCA");
constexpr FXBASE Compressor3 = describe<Compressor<Vintage>, compressorTable> ("Compressor Vintage");
constexpr FXBASE CompressorMstr = describe<BusCompressor, busTable> ("Bus Compressor");
constexpr FXBASE Dynamics = describe<TransientShaper, shaperTable> ("Transient Shaper");
