#include "synthfx/lofi/TubeStage.h"

#include "synthfx/core/Quad.h"

namespace Belvik::Qz4M
{
namespace
{
/** For values that are not negative. */
Stereo modulo (Stereo x, Stereo period)
{
    constexpr float largest = 1.0e6f;
    x = clip (x, largest);
    return x - period * toFloat (truncated (x / period));
}

/** A quarter wave that rises from 0 to 1 and stays there. */
Stereo bend (Stereo x)
{
    x = clip (x);
    const Stereo x2 = x * x;
    return x * (32.0f + x2 * (x2 - 12.0f)) * (1.0f / 21.0f);
}

/** The whole wave, close to a sine with a period of 4; for values that are not negative. */
Stereo wave (Stereo x)
{
    const Stereo centred = modulo (x + 2.0f, both (4.0f)) - 2.0f, u = magnitude (centred), y = 2.0f - u;
    const Stereo falling = y * (32.0f + y * (8.0f + y * (-28.0f + y * (10.0f - y)))) * (1.0f / 21.0f);
    return withSignOf (centred, u <= 1.0f ? bend (u) : falling);
}
} // namespace

void TubeStage::configure (const Settings& newSettings)
{
    if (newSettings.curve != settings.curve) // what one has gathered is nothing to another
        integral = previous = Stereo {};

    settings = newSettings;
    knee = settings.softness < 0.01f ? 0.0f : square (settings.softness);
    kneeCurvature = knee > 0.0f ? 0.25f / knee : 0.0f;
    slopeInput.coefficient = slopeOutput.coefficient = settings.differenceCoefficient;
}

void TubeStage::aimGains (float share)
{
    const float drive = settings.drive * share;
    const Stereo drives = Stereo { 1.0f, 1.05f } * drive;
    wantedInputGain = 1.0f + (settings.curve == wrapped ? both (50.0f * drive) : 1200.0f * drives * drives * drives);

    // The output follows the inverse of the gain down to the threshold, and more slowly below it.
    const float inverse = 1.0f / wantedInputGain[0], threshold = settings.compensationThreshold;
    wantedOutputGain =
        settings.volume
        * (inverse < threshold ? threshold * std::pow (inverse / threshold, 1.0f / settings.compensationExponent)
                               : inverse);
}

void TubeStage::snapGains()
{
    inputGain = wantedInputGain;
    outputGain = wantedOutputGain;
    ownDrive = settings.drive;
}

void TubeStage::glide (float coefficient)
{
    ownDrive = lerp (ownDrive, settings.drive, coefficient);
    bias = lerp (bias, settings.bias, coefficient);
    biasNormaliser = 1.0f / (1.0f + std::abs (bias));
}

/** Silence stays silence, or each move of the drive would thump until the DC blocker has followed. */
inline Stereo TubeStage::clipSoftly (Stereo x) const
{
    const Quad biased = Quad { x[0], x[1], 0.0f, 0.0f } + bias; // a frame beside a silent one
    const Quad level =
        atMost (magnitude (biased) * (biasNormaliser * inputGain[0] * (1.0f + 2.0f * knee)), 1.0f + knee);
    const Quad intoKnee = level - atMost (level, 1.0f - knee);
    const Quad y = withSignOf (biased, level - intoKnee * intoKnee * kneeCurvature) * outputGain;
    return Stereo { y[0] - y[2], y[1] - y[3] };
}

inline Stereo TubeStage::foldOnSine (Stereo x) const
{
    const Stereo gain = settings.sidesDiffer ? inputGain : both (inputGain[0]);
    return x + (withSignOf (x, wave (magnitude (gain * x))) * outputGain - x) * clip (gain - 1.0f);
}

inline Stereo TubeStage::rectify (Stereo x) const
{
    return clip (lerp (magnitude (x), 4.0f * x * x, 1.0f - square (settings.softness))) * settings.volume;
}

/** Like the core of a transformer, it saturates in the bass first. */
inline Stereo TubeStage::saturateIntegral (Stereo x, float drive)
{
    integral = (integral + x) * settings.leak;
    const float ceiling = 2.0f + 198.0f * square (square (1.0f - drive));
    const Stereo bent = bend (integral / ceiling), flux = ceiling * lerp (bent, bend (bent), settings.softness);
    return (flux - std::exchange (previous, flux)) * (std::max (1.0f, 2.0f * drive) * settings.volume);
}

/** Like a cone that cannot move fast enough, it saturates in the treble first. */
inline Stereo TubeStage::saturateSlope (Stereo x, float drive)
{
    const Stereo upper = slopeInput.highPass (x);
    const float ceiling = 0.001f + 0.999f * square (1.0f - drive);
    const Stereo slope = clip ((upper - std::exchange (previous, upper)) / ceiling);
    const Stereo moved = ceiling * lerp (bend (slope), slope, settings.softness) + integral;
    integral = moved * settings.leak;
    return (slopeInput.state + slopeOutput.highPass (moved)) * settings.volume;
}

/** Silence stays silence, as in `clipSoftly`. */
inline Stereo TubeStage::saturateUpperHalf (Stereo x, float drive) const
{
    constexpr float centre = 0.5f, bentCentre = 0.691964f;
    const float gain = 3.9f * drive * drive + 0.1f;
    const Stereo raised = 0.5f * gain * x + centre;
    return ((raised < 0.0f ? raised : bend (raised)) - bentCentre) * (2.0f * settings.volume / gain);
}

inline Stereo TubeStage::wrap (Stereo x) const
{
    const Stereo level = magnitude (inputGain[0] * x);
    const Stereo period { 2.0f, settings.sidesDiffer && level[1] > 1.0f ? 1.95f : 2.0f };
    return withSignOf (x, modulo (level + 1.0f, period) - 1.0f) * outputGain;
}

/** The shaper takes a frame, the drive of this stage, and the share by which a low master drive lets it in. */
template <typename Shaper>
void TubeStage::shapeWith (FrameRun& run, Glide masterDrive, Shaper&& shaper)
{
    run.transform (
        [&] (Stereo x)
        {
            // The output gain falls later than the input gain rises, so a jump of the drive swells for a moment.
            inputGain = lerp (inputGain, wantedInputGain, gainGlide);
            outputGain = lerp (outputGain, wantedOutputGain, gainGlide);
            const float drive = ownDrive * masterDrive.next(), presence = std::min (1.0f, 5.0f * masterDrive.current);

            if (! settings.oversamples)
                return dcBlocker.highPass (shaper (x, drive, presence));

            const Stereo between = shaper (0.5f * (x + std::exchange (previousInput, x)), drive, presence);
            return dcBlocker.highPass (0.5f * (between + shaper (x, drive, presence)));
        });
}

void TubeStage::shape (FrameRun& run, Glide masterDrive)
{
    const auto use = [&] (auto shaper) { shapeWith (run, masterDrive, shaper); };

    switch (settings.curve)
    {
        case biTube: return use ([this] (Stereo x, float, float share) { return lerp (x, clipSoftly (x), share); });
        case sine: return use ([this] (Stereo x, float, float) { return foldOnSine (x); });
        case vinyl: return use ([this] (Stereo x, float drive, float) { return lerp (x, rectify (x), drive); });
        case integrate:
            return use ([this] (Stereo x, float drive, float share)
                        { return lerp (x, saturateIntegral (x, drive), share); });
        case differentiate: return use ([this] (Stereo x, float drive, float) { return saturateSlope (x, drive); });
        case uniTube:
            return use ([this] (Stereo x, float drive, float share)
                        { return lerp (x, saturateUpperHalf (x, drive), share); });
        case wrapped: return use ([this] (Stereo x, float, float share) { return lerp (x, wrap (x), share); });
        case diodes: return;
    }
}

void TubeStage::filter (FrameRun& run)
{
    if (settings.isFiltered)
        run.filter (lowPass);
}
} // namespace Belvik::Qz4M
