#pragma once

#include "synthfx/dsp/Filters.h"

namespace Belvik::Qz4M
{
/** One stage of `ProfiledDistortion`: a curve between two gains, then a DC blocker and a low-pass. */
class TubeStage
{
public:
    enum Curve
    {
        biTube,
        sine,
        vinyl,
        integrate,
        differentiate,
        uniTube,
        wrapped,
        diodes
    };

    struct Settings
    {
        bool isOn = false;
        bool isFiltered = false;
        bool sidesDiffer = false; ///< of the sine and the wrapped curve
        Curve curve = biTube;
        float drive = 0.0f, softness = 0.0f, bias = 0.0f, volume = 1.0f;
        float compensationThreshold = 1.0f, compensationExponent = 1.0f;
        float leak = 1.0f, differenceCoefficient = 0.0f; ///< of the curves that integrate and differentiate
    };

    void configure (const Settings&);
    const Settings& getSettings() const { return settings; }
    float getBias() const { return bias; }

    /** Takes this stage's share of the master drive. */
    void aimGains (float share);
    void snapGains();
    void glideBias (float coefficient);

    void glideGains (float coefficient)
    {
        inputGain = lerp (inputGain, wantedInputGain, coefficient);
        outputGain = lerp (outputGain, wantedOutputGain, coefficient);
    }

    /** The diode curve takes its levels from `diodeEnvelope`. */
    Stereo shape (Stereo x, float masterDrive);
    Stereo filter (Stereo x) { return settings.isFiltered ? lowPass.processFixed (x) : x; }

    OnePole<Stereo> dcBlocker;
    SmoothedBiquad lowPass;
    Stereo diodeEnvelope {};

private:
    Stereo clipSoftly (Stereo x) const;
    Stereo foldOnSine (Stereo x) const;
    Stereo rectify (Stereo x) const;
    Stereo saturateIntegral (Stereo x, float drive);
    Stereo saturateSlope (Stereo x, float drive);
    Stereo saturateUpperHalf (Stereo x, float drive) const;
    Stereo wrap (Stereo x) const;

    Settings settings;
    Stereo inputGain {}, wantedInputGain {}; ///< the right one serves the sine curve only
    float outputGain = 0.0f, wantedOutputGain = 0.0f;
    float bias = 0.0f, biasNormaliser = 1.0f, knee = 0.0f, kneeCurvature = 0.0f;
    Stereo integral {}, previous {};
    OnePole<Stereo> slopeInput, slopeOutput;
};
} // namespace Belvik::Qz4M
