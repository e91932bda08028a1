#pragma once

#include "synthfx/core/Module.h"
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
        bool oversamples = false;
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
    /** Brings the bias and the stage's own drive on by a share of their way. */
    void glide (float coefficient);

    /** Runs the curve and the DC blocker. The diodes are no curve but a circuit of their own, which the owner runs. */
    void shape (FrameRun&, Glide masterDrive);
    void filter (FrameRun&);

    OnePole<Stereo> dcBlocker;
    SmoothedBiquad lowPass;
    float gainGlide = 1.0f;

private:
    template <typename Shaper>
    void shapeWith (FrameRun&, Glide masterDrive, Shaper&&);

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
    float ownDrive = 0.0f, bias = 0.0f, biasNormaliser = 1.0f, knee = 0.0f, kneeCurvature = 0.0f;
    Stereo integral {}, previous {}, previousInput {};
    OnePole<Stereo> slopeInput, slopeOutput;
};
} // namespace Belvik::Qz4M
