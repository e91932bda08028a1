#pragma once

// Biquads, the allpass crossover, the state-variable cascade and the filters made of them.

#include "synthfx/dsp/Followers.h"

#include <array>
#include <utility>

namespace Belvik::Qz4M
{
/** Divided by a0. In single precision a glide stops short enough of its target to make a low filter unstable. */
struct BiquadCoefficients
{
    double b0 = 1.0, b1 = 0.0, b2 = 0.0, a1 = 0.0, a2 = 0.0;
};

/** The same in both lanes, so that a sample loop need not spread each of them anew. */
struct BiquadLanes
{
    StereoDouble b0 { 1.0, 1.0 }, b1 {}, b2 {}, a1 {}, a2 {};

    static BiquadLanes of (const BiquadCoefficients& c)
    {
        constexpr StereoDouble ones { 1.0, 1.0 };
        return { c.b0 * ones, c.b1 * ones, c.b2 * ones, c.a1 * ones, c.a2 * ones };
    }

    BiquadLanes towards (const BiquadLanes& to, double amount) const
    {
        return { b0 + (to.b0 - b0) * amount, b1 + (to.b1 - b1) * amount, b2 + (to.b2 - b2) * amount,
                 a1 + (to.a1 - a1) * amount, a2 + (to.a2 - a2) * amount };
    }
};

/** Direct form I: the inner state of form II is so large at low cutoffs that a quick sweep lets it out as a thump. */
struct BiquadState
{
    StereoDouble x1 {}, x2 {}, y1 {}, y2 {};

    StereoDouble process (const BiquadLanes& c, StereoDouble x)
    {
        const StereoDouble y = c.b1 * x1 + c.b2 * x2 - c.a2 * y2 + c.b0 * x - c.a1 * y1;
        x2 = x1;
        x1 = x;
        y2 = y1;
        y1 = y;
        return y;
    }
};

/** A stereo biquad whose coefficients glide. A new one passes the signal; frequencies end at 0.45 of the rate.

    `reset` puts a setting in force at once and clears the state. `amplitude` is the root of the band's gain.
*/
class SmoothedBiquad
{
public:
    void setLowPass (bool reset, float frequency, float q, float gain, float rate);
    void setHighPass (bool reset, float frequency, float q, float gain, float rate);
    void setPeaking (bool reset, float frequency, float amplitude, float q, float gain, float rate);
    void setHighShelf (bool reset, float frequency, float amplitude, float slope, float gain, float rate);
    void setLowShelf (bool reset, float frequency, float amplitude, float slope, float gain, float rate);

    void resetForSampleRate (float rate);
    void copyCoefficients (const SmoothedBiquad& other, bool reset);
    /** Makes it two mono filters for `processFixed`: the left side keeps its setting, the right takes the other's. */
    void copyRightSide (const SmoothedBiquad& other);

    StereoDouble process (StereoDouble x)
    {
        if (glideFrames > 0)
            current = --glideFrames > 0 ? current.towards (target, smoothing) : target;

        return state.process (current, x);
    }

    Stereo process (Stereo x) { return toFloat (process (toDouble (x))); }

    /** Without the glide. */
    StereoDouble processFixed (StereoDouble x) { return state.process (target, x); }
    Stereo processFixed (Stereo x) { return toFloat (processFixed (toDouble (x))); }
    float processSample (float x) { return processFixed (Stereo { x, 0.0f })[0]; }

    void processStereo (float* outL, float* outR, float l, float r) { unpack (process (Stereo { l, r }), outL, outR); }
    void processStereoFixed (float* outL, float* outR, float l, float r)
    {
        unpack (processFixed (Stereo { l, r }), outL, outR);
    }

    /** Runs biquads in series, each over all frames. Those that change nothing cost nothing. */
    static void processSeries (SmoothedBiquad* biquads, int count, StereoDouble* frames, int length);

private:
    template <size_t number>
    static void processTogether (SmoothedBiquad* biquads, StereoDouble* frames, int length);

    bool isIdle() const;
    void skip (const StereoDouble* frames, int length);
    void setTarget (bool reset, const BiquadCoefficients& raw, double a0, float gain, float rate);
    void setShelf (double direction, bool reset, float frequency, float amplitude, float slope, float gain, float rate);
    void startGlide (bool reset);

    BiquadLanes target, current;
    BiquadState state;
    double smoothing = 1.0;
    int glideFrames = 0;
};

/** Runs biquads in series without leaving double precision between them. */
template <typename Biquads>
Stereo processSeries (Biquads& biquads, Stereo x)
{
    StereoDouble y = toDouble (x);

    for (auto& biquad : biquads)
        y = biquad.process (y);

    return toFloat (y);
}

/** The same for a block. What comes out of the last one passes `finish`. */
template <int count, typename Function>
[[gnu::always_inline]] inline void processSeries (SmoothedBiquad (&biquads)[count], const Block& block,
                                                  Function&& finish)
{
    constexpr int longest = 128;
    StereoDouble frames[longest];

    for (int start = 0, length = 0; start < block.frames; start += length)
    {
        length = std::min (longest, block.frames - start);

        for (int i = 0; i < length; ++i)
            frames[i] = toDouble (block.read (start + i));

        SmoothedBiquad::processSeries (biquads, count, frames, length);

        for (int i = 0; i < length; ++i)
            block.write (start + i, finish (toFloat (frames[i])));
    }
}

/** A stereo one-pole low-pass or high-pass whose cutoff can glide. */
class OnePoleFilter
{
public:
    void setLowPass (bool reset, float frequency, float rate) { set (false, reset, frequency, rate); }
    void setHighPass (bool reset, float frequency, float rate) { set (true, reset, frequency, rate); }

    Stereo process (Stereo x) { return filter (x, target); }
    Stereo processSmoothed (Stereo x) { return filter (x, current += (target - current) * smoothing); }
    float processSample (float x) { return process (Stereo { x, 0.0f })[0]; }

    void processStereo (float* outL, float* outR, float l, float r) { unpack (process (Stereo { l, r }), outL, outR); }
    void processStereoSmoothed (float* outL, float* outR, float l, float r)
    {
        unpack (processSmoothed (Stereo { l, r }), outL, outR);
    }

private:
    void set (bool highPass, bool reset, float frequency, float rate);

    Stereo filter (Stereo x, float coefficient)
    {
        state += (x - state) * coefficient;
        return isHighPass ? x - state : state;
    }

    float target = 1.0f, current = 1.0f, smoothing = 1.0f;
    bool isHighPass = false;
    Stereo state {};
};

/** A stereo low-pass or high-pass that takes a new setting in a straight line over 11 ms. */
class BiquadUnit
{
public:
    enum Type
    {
        lowPass = 2,
        highPass = 3,
        none = 7
    };

    void prepare (float rate);
    /** The frequency is a fraction of Nyquist, q the inverse of the usual Q. These types use no flag and no gain. */
    void setParameters (int type, int flag, float frequency, float q, float gainDb);
    void processStereo (float* left, float* right, int64_t frames);

    Stereo process (Stereo x)
    {
        if (position < 1.0)
            current = start.towards (target, position = std::min (1.0, position + glideRate));

        return toFloat (state.process (current, toDouble (x)));
    }

    bool glide = true;

private:
    BiquadLanes start, current, target;
    BiquadState state;
    double position = 1.0, glideRate = 1.0;
};

/** A fifth-order crossover of two allpass branches, for double or StereoDouble. Low plus high is an allpass. */
template <typename Sample>
class BasicAllpassCrossover
{
public:
    void reset() { *this = {}; }

    /** As a fraction of Nyquist. */
    void setFrequency (double frequency)
    {
        const double theta = std::clamp (frequency, 0.0004, 0.999) * pi / 2.0;
        c = (std::cos (theta) - std::sin (theta)) / (std::cos (theta) + std::sin (theta));
        warp (prototypeA, pA, qA);
        warp (prototypeB, pB, qB);
    }

    /** Answers the low band. */
    Sample process (Sample input, Sample* high = nullptr)
    {
        const Sample x = 0.5 * input + offset;
        const Sample yA = x2 + qA * (a2s - x) + pA * (a1s - x1);
        const Sample yB = x2 + qB * (b2s - x) + pB * (b1s - x1);
        const Sample yC = b1s + c * (c1s - yB);
        x2 = std::exchange (x1, x);
        a2s = std::exchange (a1s, yA);
        b2s = std::exchange (b1s, yB);
        c1s = yC;

        if (high != nullptr)
            *high = yA - yC;

        return yA + yC;
    }

private:
    static constexpr double offset = -1.0e-10, prototypeA = 0.1489, prototypeB = 0.6017;

    void warp (double g, double& p, double& q) const
    {
        p = 2.0 * c * (1.0 + g) / (1.0 + g * c * c);
        q = -(g + c * c) / (1.0 + g * c * c);
    }

    Sample x1 {}, x2 {}, a1s {}, a2s {}, b1s {}, b2s {}, c1s {};
    double c = 0.0, pA = 0.0, qA = -prototypeA, pB = 0.0, qB = -prototypeB;
};

using AllpassCrossover = BasicAllpassCrossover<double>;
using StereoCrossover = BasicAllpassCrossover<StereoDouble>;

/** Eight state-variable stages with common coefficients. */
class MultiPoleFilter
{
public:
    static constexpr int32_t lowPassMode = 1, highPassMode = 6;

    void reset();

    /** The stages resonate at x times Nyquist. At high resonance call it regularly: it also damps a ringing stage. */
    void setCutoffAndResonance (float x, float resonance);

    float processStage (int32_t stage, float input)
    {
        auto& s = stages[size_t (stage)];
        const float h = input + s.x1 - s.low - e * s.band;
        s.band += g * h;
        s.low += g2 * s.band;
        s.high += (h - s.high) * (1.9f - gmin);
        s.x1 = input + 1.0e-8f; // marks the stage as one in use
        return 0.5f * (mode == highPassMode ? s.high : s.low);
    }

    /** Left and right through two neighbouring stages. */
    Stereo processPair (int32_t firstStage, Stereo x)
    {
        return Stereo { processStage (firstStage, x[0]), processStage (firstStage + 1, x[1]) };
    }

    int32_t mode = lowPassMode;
    float energy = 1.0e-8f;
    float g = 0.0f, g2 = 0.0f; ///< gains of the band and the low integrator
    float e = 1.5f;            ///< damping
    float gmin = 0.0f;

private:
    struct Stage
    {
        float x1 = 0.0f, low = 0.0f, band = 0.0f, high = 0.0f;
    };

    void trackEnergy();

    std::array<Stage, 8> stages;
};

/** Halves the rate with two allpass branches. */
struct VintageFilterStage
{
    VintageFilterStage() { reset(); }

    void reset();

    /** Takes two successive samples. */
    float process (float a, float b)
    {
        w[0] = w[1] * (a - w[3]) + w[2];
        w[2] = a;
        w[3] = w[0];
        const float previous = w[8];
        w[4] = w[5] * (b - w[7]) + w[6];
        w[6] = b;
        w[7] = w[8] = w[4];
        return 0.5f * (w[0] + previous);
    }

    float w[9] {}; ///< of each branch its output, coefficient, last input and last output; then the second one's delay
};

/** The one-knob filter of a DJ mixer: a low-pass to one side, a high-pass to the other. */
class DJFilter
{
public:
    DJFilter() { prepare (44100.0f); }

    void prepare (float rate);
    void reset() { *this = {}; }

    void setResonance (float v);
    /** Positions run from 0 (20 Hz) to 0.992. */
    void setHighPassPosition (float position) { select (highPass, position); }
    void setLowPassPosition (float position) { select (lowPass, position); }
    void setCentre() { setBypass (true); }
    void setBypass (bool bypass) { wet.moveTo (bypass ? 0.0f : 1.0f, glideLength); }
    /** Keeps the filters running while they are not heard. */
    void setForceActive (bool force) { forceActive = force; }

    void process (float* const* in, float* const* out, int64_t frames);
    Stereo process (Stereo x) { return forceActive || wet.isMoving() || wet.get() > 0.0f ? filter (x) : x; }

private:
    struct Section
    {
        LinearRamp position;
        SmoothedBiquad biquad;
    };

    void select (Section& section, float position);
    void updateCoefficients();
    Stereo filter (Stereo x);

    Section lowPass { LinearRamp (0.992f), {} }, highPass { LinearRamp (0.0f), {} };
    LinearRamp wet, highPassShare;
    float sampleRate = 0.0f, q = 0.0f;
    int glideLength = 0, framesToUpdate = 0;
    bool forceActive = false, isStale = false;
};
} // namespace Belvik::Qz4M
