// The distortions: four that shape at four times the sample rate, and a fuzz that clips four bands apart.
#include "insertfx/FxSoftClip.h"
#include "insertfx/effects/kit/Envelope.h"
#include "insertfx/effects/kit/Oversampler.h"
#include "insertfx/effects/kit/Shell.h"

using namespace InsertFx;

namespace
{
/** All start with the same two parameters, and their drive follows its control ten times faster than the rest. */
struct Distortion : Effect
{
    enum
    {
        dryWet,
        drive,
        // Derived effects number their own parameters from here, so the first two keep their place
        // in each table.
        firstOwn
    };

    static float smoothing (int index) { return index == drive ? gFxParamSmoothFastCoeff : gFxParamSmoothCoeff; }
};

/** Three filters on one control. */
struct ToneFilters
{
    // The cutoffs given here are placeholders at 0. They become useful once set has run, which the
    // owners do from apply when the tone arrives.
    void reset (int ladderType, float ladderResonance)
    {
        toneBandPass.reset (Y47_BANDPASS, 1, 0.0f, 0.05f);
        toneHighPass.reset (Y47_HIGHPASS, 0);
        toneTopLowPass.reset (ladderType, 1, 0.0f, ladderResonance);
    }

    // One control raises all three filters together. The fractions are constants, so the
    // frequencies noted hold at sample rates of 44100 Hz and up; below that they land lower.
    void set (float tone)
    {
        toneBandPass.setCutoff (0.6911337f + 0.16549774f * tone);   // 300 Hz to 3 kHz
        toneHighPass.setCutoff (0.6911337f * tone);                 // up to 300 Hz
        toneTopLowPass.setCutoff (0.956271f + 0.036715467f * tone); // 12 to 20 kHz
    }

    StereoFilter toneBandPass, toneHighPass, toneTopLowPass;
};

/** One side of a clipper: the identity, a parabola, and a plateau that is almost flat. */
class Knee
{
public:
    /** The softness is half the knee's width as a share of the level, above 0 and below 1. */
    void set (float newLevel, float softness)
    {
        level = newLevel;
        // The softness is scaled by the level, so the knee keeps its proportions when the level
        // moves: level 0.25 with softness 0.05 bends between 0.2375 and 0.2625.
        CompressorUtilSoftKneeCoefs (&curve, level, plateauSlope, softness * level);
    }

    // Expects x at 0 or above. With level 0.25, an input of 1 comes out as 0.251: the slight slope
    // keeps the plateau rising instead of stopping dead.
    Frame shape (Frame x) const
    {
        // Worked out for both channels even where it is not used, as each channel picks its own
        // section below.
        const Frame bent = curve.kneeA * (x * x) + curve.kneeB * x + curve.kneeC;
        return x > curve.kneeEnd ? level + plateauSlope * x : (x > curve.kneeStart ? bent : x);
    }

private:
    static constexpr float plateauSlope = 0.001f;

    CompressorUtilEnvelope curve {};
    float level = 0.0f;
};

// The negative half is mirrored, shaped as a positive value and mirrored back. Two different knees
// make the curve lopsided, which adds even harmonics.
Frame DistortionUtilKneeClip (Frame x, const Knee& positive, const Knee& negative)
{
    return x < 0.0f ? -negative.shape (-x) : positive.shape (x);
}

struct Overdrive : Distortion
{
    enum
    {
        tone = firstOwn,
        output,
        numParams
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            // Drive never falls to 0: it runs from 0.25 to 64.25.
            case drive: value = 64.0f * value + 0.25f; break;
            case output: value *= 1.75f; break;
        }
    }

    void apply (int index, float value)
    {
        // Tone acts through the filters alone, so process does not look at it.
        if (index == tone)
            filters.set (value);
    }

    void reset()
    {
        oversampler.reset();
        filters.reset (Y47_LADDER_3_POLE, 0.1f);
    }

    void process (StereoBlock& block)
    {
        const auto& now = params.smoothed;
        StereoBlock wet = block;

        // The band-pass in front decides which frequencies are driven into the clipper; the two
        // filters behind it trim what the clipper has added.
        filters.toneBandPass.process (wet);
        DistortionUtilShape4x (wet, now[drive], oversampler, [] (Frame x) { return FxSoftClip (x); });
        filters.toneHighPass.process (wet);
        filters.toneTopLowPass.process (wet);

        // The output sags with the input, like a weak supply; on very loud peaks it even turns over.
        for (int n = 0; n < blockSize; ++n)
        {
            // Taken from the dry block, so it must be read before mix overwrites it. A load of 0.5
            // leaves a factor of 0.825, a load of 1 leaves 0.3, and the factor crosses 0 near 1.2.
            const float load = channelSum (block[n]);
            wet[n] *= (1.0f - 0.7f * (load * load)) * now[output];
        }

        mix (block, wet, now[dryWet]);
    }

    Oversampler oversampler;
    ToneFilters filters;
    Parameters<numParams> params;
};

struct Amp : Distortion
{
    enum
    {
        tone = firstOwn,
        dynamics,
        output,
        numParams
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            case drive: value = 32.0f * value + 0.25f; break;
            case dynamics: value *= 16.0f; break;
            case output: value *= 2.5f; break;
        }
    }

    void apply (int index, float value)
    {
        if (index == tone)
            filters.set (value);
    }

    void reset()
    {
        transients.reset();
        oversampler.reset();
        filters.reset (Y47_LADDER_4_POLE, 0.0f);
    }

    void process (StereoBlock& block)
    {
        const auto& now = params.smoothed;
        StereoBlock wet = block;

        // Unlike in the overdrive, both of these filters come before the clipper, and only the
        // ladder smooths its result.
        filters.toneHighPass.process (wet);
        filters.toneBandPass.process (wet);
        // A hard clipper with unequal limits, -0.35 and 0.15, so even harmonics appear as soon as
        // it is driven.
        DistortionUtilShape4x (wet, now[drive], oversampler,
                               [] (Frame x) { return x < -0.35f ? -0.35f : (x > 0.15f ? 0.15f : x); });
        filters.toneTopLowPass.process (wet);

        // Gives back the dynamics that the clipper took. Like an amplifier's one input, it listens to the left only.
        MonoBlock levels;

        for (int n = 0; n < blockSize; ++n)
            levels[n] = std::abs (block[n][0]);

        // Attacks are restored one and a half times as strongly as tails: the control at 50
        // percent gives 12 and 8.
        const MonoBlock gains = transients.gainsFor (levels, 1.5f * now[dynamics], now[dynamics]);

        for (int n = 0; n < blockSize; ++n)
            wet[n] = wet[n] * gains[n] * now[output];

        mix (block, wet, now[dryWet]);
    }

    TransientDetector transients;
    ToneFilters filters;
    Oversampler oversampler;
    Parameters<numParams> params;
};

/** Filters in series in front of a clipper with two knees. */
template <int numFilters>
struct KneeDistortion : Distortion
{
    // Only the drive is converted, to 0.5 up to 64.5. The derived effects use their other values
    // as they arrive.
    void convert (int index, float& value)
    {
        if (index == drive)
            value = 64.0f * value + 0.5f;
    }

    // Takes the block by value, so the caller's block stays dry for the mix that follows.
    StereoBlock distort (StereoBlock block, float driveGain, float outputGain)
    {
        for (auto& filter : filters)
            filter.process (block);

        // The clipper reads the knees on each sub-sample; they are set outside this function, by
        // apply in the derived effects.
        DistortionUtilShape4x (block, driveGain, oversampler,
                               [this] (Frame x) { return DistortionUtilKneeClip (x, kneePos, kneeNeg); });
        return scaled (block, outputGain);
    }

    Oversampler oversampler;
    Knee kneePos, kneeNeg;
    StereoFilter filters[numFilters];
};

// Both knees are open to the user, and three peak filters in front of them choose which range
// distorts most.
struct Custom : KneeDistortion<3>
{
    enum
    {
        // Starts at 4 because the table keeps two unused rows after the drive.
        positiveSoft = 4,
        positiveClip,
        negativeSoft,
        negativeClip,
        low,
        mid,
        high,
        output,
        numParams
    };

    void apply (int index, float value)
    {
        const auto& now = params.smoothed;

        // A knee needs its level and softness together, while the argument carries just the one
        // that moved, so both are read from the smoothed values.
        if (index == positiveSoft || index == positiveClip)
            kneePos.set (now[positiveClip], now[positiveSoft]);
        else if (index == negativeSoft || index == negativeClip)
            kneeNeg.set (now[negativeClip], now[negativeSoft]);
        else if (index >= low && index <= high)
            filters[index - low].setShelfGain (value);
    }

    void reset()
    {
        oversampler.reset();
        // Three peaks at 120, 400 and 3000 Hz; their gains come from apply.
        filters[0].reset (Y47_PEAK, 1, cutoffFraction (120.0), 0.2f);
        filters[1].reset (Y47_PEAK, 1, cutoffFraction (400.0), 0.1f);
        filters[2].reset (Y47_PEAK, 1, cutoffFraction (3000.0), 0.2f);
    }

    void process (StereoBlock& block)
    {
        mix (block, distort (block, params.smoothed[drive], params.smoothed[output]), params.smoothed[dryWet]);
    }

    Parameters<numParams> params;
};

/** "Grime" makes the knees harder and the curve more lopsided. */
struct Grimey : KneeDistortion<2>
{
    enum
    {
        grime = firstOwn,
        centre,
        width,
        resonance,
        output,
        numParams
    };
    enum
    {
        bandHighPass,
        bandLowPass
    };

    void apply (int index, float value)
    {
        const auto& now = params.smoothed;

        if (index == grime)
        {
            // Grime 0.5 gives levels of 0.5 and 0.4 with a softness of 0.5. The table limits grime
            // to between 1 and 99 percent, which keeps the softness above 0 and below 1 as Knee
            // requires.
            kneePos.set (0.5f, 1.0f - value);
            kneeNeg.set (0.5f - 0.2f * value, 1.0f - value);
        }
        else if (index == centre || index == width)
        {
            // The band reaches one width to either side of the centre, cut off at the ends of the
            // range: centre 0.9 with width 0.2 gives 0.7 and 1. The defaults, 0.5 and 0.5, leave
            // it fully open.
            filters[bandHighPass].setCutoff (audibleCutoff (std::max (0.0f, now[centre] - now[width])));
            filters[bandLowPass].setCutoff (audibleCutoff (std::min (1.0f, now[centre] + now[width])));
        }
        else if (index == resonance)
        {
            for (auto& filter : filters)
                filter.setResonance (value);
        }
    }

    void reset()
    {
        oversampler.reset();
        // No cutoffs here: they depend on centre and width together and are set in apply.
        filters[bandHighPass].reset (Y47_HIGHPASS, 1);
        filters[bandLowPass].reset (Y47_LOWPASS, 1);
    }

    void process (StereoBlock& block)
    {
        mix (block, distort (block, params.smoothed[drive], params.smoothed[output]), params.smoothed[dryWet]);
    }

    Parameters<numParams> params;
};

/** Each band clips on its own, so a loud bass does not pull the highs into its distortion. */
struct Fuzz : Distortion
{
    static constexpr int numBands = 4;

    enum
    {
        output = firstOwn,
        // Skips number 3, which is an unused row in the table, and convert leaves that value
        // alone.
        bandGains = 4,
        numParams = bandGains + numBands
    };

    void convert (int index, float& value)
    {
        if (index == drive)
            value = 4.0f * value + 0.125f;
        else if (index == output)
            value = value * value + 0.25f * value;
        else if (index >= bandGains)
            value *= 16.0f;
    }

    void reset()
    {
        bands[0].reset (Y47_BANDPASS, 1, cutoffFraction (50.0), 0.1f);
        bands[1].reset (Y47_BANDPASS, 1, cutoffFraction (180.0), 0.05f);
        bands[2].reset (Y47_BANDPASS, 1, cutoffFraction (3000.0), 0.075f);
        bands[3].reset (Y47_BANDPASS, 1, cutoffFraction (7000.0), 0.05f);
    }

    void process (StereoBlock& block)
    {
        const auto& now = params.smoothed;
        const StereoBlock driven = scaled (block, now[drive]);
        StereoBlock sum {};

        for (int i = 0; i < numBands; ++i)
        {
            // The band gain comes before the clipper, so it sets how hard a band distorts more
            // than how loud it is. With drive and band at 50 percent the gain is 2.125 * 8 = 17.
            StereoBlock band = scaled (driven, now[bandGains + i]);
            bands[i].process (band);

            for (int n = 0; n < blockSize; ++n)
                sum[n] += FxSoftClip (band[n]);
        }

        // Four clipped bands can add up to far more than one, so the sum is clipped again before
        // the output gain.
        mix (block, scaled (softClipped (sum), now[output]), now[dryWet]);
    }

    StereoFilter bands[numBands];
    Parameters<numParams> params;
};

constexpr FXPARAM overdriveTable[] = {
    Row::dryWet (100),
    Row::percent ("Drive", 50),
    Row::percent ("Tone", 50),
    Row::percent ("Output", 50),
};

constexpr FXPARAM ampTable[] = {
    Row::dryWet (100),           Row::percent ("Drive", 50), Row::percent ("Tone", 50), Row::percent ("Dynamics", 50),
    Row::percent ("Output", 50),
};

// The two softness defaults lie below their range: they read back as 2 and sound as 5.
constexpr FXPARAM customTable[] = {
    Row::dryWet (100),
    Row::percent ("Drive", 50),
    Row::unused (7),
    Row::unused (7),
    Row::ranged ("+Soft", 2, 5, 75),
    Row::ranged ("+Clip", 25, 5, 50),
    Row::ranged ("-Soft", 2, 5, 75),
    Row::ranged ("-Clip", 25, 5, 50),
    Row::shelfGain ("Low", 1, 1),
    Row::shelfGain ("Mid", 1, 1),
    Row::shelfGain ("High", 1, 1),
    Row::percent ("Output", 50),
};

// Rows in the order of Grimey's enum; "Grime" stops short of 0 and 100 for the sake of the knees.
constexpr FXPARAM grimeyTable[] = {
    Row::dryWet (100),           Row::percent ("Drive", 50), Row::ranged ("Grime", 50, 1, 99),
    Row::percent ("Center", 50), Row::percent ("Width", 50), Row::percent ("Res", 50),
    Row::percent ("Output", 50),
};

// The unused row holds place 3, so that the band gains start at 4 as the enum expects.
constexpr FXPARAM fuzzTable[] = {
    Row::dryWet (100),
    Row::percent ("Drive", 50, 1),
    Row::percent ("Output", 50, 9),
    Row::unused (8, 1, 1),
    Row::percent ("Low", 50, 4, 1),
    Row::percent ("Lo-Mid", 50, 5, 1),
    Row::percent ("High-Mid", 50, 6, 1),
    Row::percent ("High", 50, 7, 1),
};
} // namespace

// The identifiers do not tell the kind of effect; the struct in the template argument does.
constexpr FXBASE DistortionSoft = describe<Fuzz, fuzzTable> ("Distortion Fuzz");
constexpr FXBASE DistortionSoft2 = describe<Amp, ampTable> ("Distortion Amp");
constexpr FXBASE DistortionSoft3 = describe<Overdrive, overdriveTable> ("Distortion Overdrive");
constexpr FXBASE DistortionSoft4 = describe<Custom, customTable> ("Distortion Custom");
constexpr FXBASE DistortionSoft5 = describe<Grimey, grimeyTable> ("Distortion Grimey");
