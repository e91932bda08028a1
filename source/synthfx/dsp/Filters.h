#pragma once

// Biquads, the allpass crossover, the state-variable cascade and the filters made of them.

#include "common/SecondOrder.h"
#include "synthfx/core/Quad.h"
#include "synthfx/dsp/Followers.h"

#include <array>
#include <utility>

namespace Belvik::Qz4M
{
/** The same in both lanes, so that a sample loop need not spread each of them anew. */
struct BiquadLanes : SecondOrder::Coefficients<Stereo>
{
    BiquadLanes() = default;
    BiquadLanes (const SecondOrder::Coefficients<Stereo>& lanes) : Coefficients (lanes) {}

    BiquadLanes (const SecondOrder::Coefficients<double>& c)
    {
        setLane (0, c);
        setLane (1, c);
    }
};

using BiquadState = SecondOrder::State<Stereo>;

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

    Stereo process (Stereo x)
    {
        if (glideFrames > 0)
        {
            if (glideFrames % glideStride == 0)
                step = section.c.stepTowards (target, smoothing);

            section.c = --glideFrames > 0 ? section.c + step : target;
        }

        return section.state.process (section.c, x);
    }

    /** Without the glide. */
    Stereo processFixed (Stereo x) { return section.state.process (target, x); }
    float processSample (float x) { return processFixed (Stereo { x, 0.0f })[0]; }

    void processStereo (float* outL, float* outR, float l, float r) { unpack (process (Stereo { l, r }), outL, outR); }
    void processStereoFixed (float* outL, float* outR, float l, float r)
    {
        unpack (processFixed (Stereo { l, r }), outL, outR);
    }

    static constexpr int longestSeries = 16;

    /** Runs biquads in series, each over all frames. Those that change nothing cost nothing. */
    static void processSeries (SmoothedBiquad* const* biquads, int count, Stereo* frames, int length);

    /** It passes the signal, and will begin anew. */
    bool isIdle() const { return passesAll && glideFrames == 0; }
    void clear() { section.state = {}; }

private:
    void setTarget (bool reset, const SecondOrder::Response<double>& response, float gain, float rate);
    void setTarget (bool reset, const BiquadLanes& wanted, bool wantedPassesAll);
    template <size_t number>
    static void processTogether (SmoothedBiquad* const* biquads, Stereo* frames, int length);

    struct Section
    {
        BiquadLanes c;
        BiquadState state;
    };

    static constexpr int glideStride = 16; ///< so many frames go along a straight line, which takes less time

    BiquadLanes target, step;
    Section section;
    float smoothing = 1.0f / glideStride;
    int glideFrames = 0;
    bool passesAll = true; ///< once it has glided to its target
};

/** Runs biquads in series. */
template <typename Biquads>
Stereo processSeries (Biquads& biquads, Stereo x)
{
    for (auto& biquad : biquads)
        if (! biquad.isIdle())
            x = biquad.process (x);

    return x;
}

/** A few frames that pass one step after the other: short loops keep a processor busier than one long chain. */
struct FrameRun
{
    static constexpr int longest = 128;

    /** As many frames of the block as there are from `start`, and no more than `most`. */
    FrameRun (const Block& block, int start, int most = longest) : length (std::min (block.frames - start, most))
    {
        for (int i = 0; i < length; ++i)
            frames[i] = block.read (start + i);
    }

    template <typename Function>
    void transform (Function&& function)
    {
        for (int i = 0; i < length; ++i)
            frames[i] = function (frames[i]);
    }

    /** Runs them in series. */
    template <typename... Biquads>
    void filter (Biquads&... biquads)
    {
        SmoothedBiquad* const series[] { &biquads... };
        SmoothedBiquad::processSeries (series, sizeof...(biquads), frames, length);
    }

    Stereo frames[longest];
    int length;
};

/** Runs biquads in series over a block. What comes out of the last one passes `finish`. */
template <int count, typename Function>
[[gnu::always_inline]] inline void processSeries (SmoothedBiquad (&biquads)[count], const Block& block,
                                                  Function&& finish)
{
    static_assert (count <= SmoothedBiquad::longestSeries);
    SmoothedBiquad* series[count];
    std::transform (biquads, biquads + count, series, [] (auto& biquad) { return &biquad; });

    for (int start = 0; start < block.frames; start += FrameRun::longest)
    {
        FrameRun run (block, start);
        SmoothedBiquad::processSeries (series, count, run.frames, run.length);

        for (int i = 0; i < run.length; ++i)
            block.write (start + i, finish (run.frames[i]));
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
        if (position < 1.0f)
            current = start.towards (target, position = std::min (1.0f, position + glideRate));

        return state.process (current, x);
    }

    bool glide = true;

private:
    BiquadLanes start, current, target;
    BiquadState state;
    float position = 1.0f, glideRate = 1.0f;
};

/** A fifth-order crossover of two allpass branches, for float or Stereo. Low plus high is an allpass. */
template <typename Sample>
class BasicAllpassCrossover
{
    static constexpr bool isMono = std::is_same_v<Sample, float>;
    static constexpr int sides = isMono ? 1 : 2;
    using Branches = std::conditional_t<isMono, Stereo, Quad>;

public:
    /** Of one frequency. The ones on a way between two serve, too. */
    struct Tuning
    {
        Tuning operator+ (const Tuning& other) const { return { allpasses + other.allpasses, turn + other.turn }; }
        Tuning operator- (const Tuning& other) const { return { allpasses - other.allpasses, turn - other.turn }; }
        Tuning operator* (float factor) const { return { allpasses * factor, turn * factor }; }
        bool operator== (const Tuning& other) const { return turn == other.turn; }

        SecondOrder::Coefficients<Branches> allpasses;
        float turn = 0.0f;
    };

    /** As a fraction of Nyquist. */
    static Tuning tuningAt (double frequency)
    {
        const double tangent = std::tan (std::clamp (frequency, 0.0004, 0.999) * pi / 2.0);
        Tuning tuned;

        for (const int branch : { 0, 1 })
        {
            const double prototype = branch == 0 ? 0.1489 : 0.6017;
            const double band = 2.0 * (1.0 - prototype) / (1.0 + prototype) * tangent, low = tangent * tangent;
            const SecondOrder::Coefficients<double> allpass ({ { 1.0, -band, low }, { 1.0, band, low } });

            for (int side = 0; side < sides; ++side)
                tuned.allpasses.setLane (branch * sides + side, allpass);
        }

        tuned.turn = float ((tangent - 1.0) / (tangent + 1.0));
        return tuned;
    }

    BasicAllpassCrossover() { setFrequency (0.5); }
    void reset() { *this = {}; }

    void setFrequency (double frequency) { tuning = tuningAt (frequency); }

    /** Answers the low band. */
    Sample process (Sample input, Sample* high = nullptr)
    {
        const auto [first, second] = split (branches.process (tuning.allpasses, toBoth (0.5f * input)));
        const Sample rest = second - last, turned = last + tuning.turn * rest;
        last += (tuning.turn + 1.0f) * rest;

        if (high != nullptr)
            *high = first - turned;

        return first + turned;
    }

    Tuning tuning;

private:
    static Branches toBoth (Sample x)
    {
        if constexpr (isMono)
            return both (x);
        else
            return Quad { x[0], x[1], x[0], x[1] };
    }

    static std::pair<Sample, Sample> split (Branches y)
    {
        if constexpr (isMono)
            return { y[0], y[1] };
        else
            return { Stereo { y[0], y[1] }, Stereo { y[2], y[3] } };
    }

    SecondOrder::State<Branches> branches;
    Sample last {}; ///< of the first-order allpass that ends the second branch
};

using AllpassCrossover = BasicAllpassCrossover<float>;
using StereoCrossover = BasicAllpassCrossover<Stereo>;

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

    /** Of two that go out of use. What they hold would go on damping the others, and ring once they are back. */
    void clearPair (int32_t firstStage) { stages[size_t (firstStage)] = stages[size_t (firstStage + 1)] = {}; }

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
