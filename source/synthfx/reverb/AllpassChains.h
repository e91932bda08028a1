#pragma once

// The parts that the room reverb and the animated reverb build their networks from.

#include "synthfx/reverb/SegmentedLine.h"

#include <array>

namespace Belvik::Qz4M
{
/** The networks are tuned for no lower rate than this. */
inline constexpr float lowestNetworkRate = 32000.0f;

/** A one-pole filter with a zero at Nyquist, for Stereo or Quad. */
template <typename Sample>
class BilinearPole
{
public:
    /** As a fraction of Nyquist. */
    void setFrequency (float frequency)
    {
        const float angle = std::clamp (frequency, 0.0004f, 0.999f) * float (pi / 2.0);
        pole = (std::cos (angle) - std::sin (angle)) / (std::cos (angle) + std::sin (angle));
        gain = 0.5f * (1.0f - pole);
    }

    void clear() { lastInput = state = Sample {}; }

    Sample lowPass (Sample x)
    {
        state = pole * state + gain * (x + lastInput);
        lastInput = x;
        return state;
    }

    Sample highPass (Sample x) { return x - lowPass (x); }

private:
    Sample lastInput {}, state {};
    float pole = 0.0f, gain = 0.5f;
};

/** The feedback gain of four lines in three bands. Bass and treble are neutral at 0.5, gone at 0 and endless at 1. */
class BandDecay
{
public:
    void setTime (float v) { update (time = v, lowTime, highTime); }
    void setTimeLow (float v) { update (time, lowTime = v, highTime); }
    void setTimeHigh (float v) { update (time, lowTime, highTime = v); }
    void setLowCrossover (float frequency) { low.setFrequency (frequency); }
    void setHighCrossover (float frequency) { high.setFrequency (frequency); }

    void clear()
    {
        low.clear();
        high.clear();
    }

    Quad process (Quad x) { return midGain * x + lowGain * low.lowPass (x) + highGain * high.highPass (x); }

private:
    void update (float middle, float bass, float treble)
    {
        constexpr float longest = 0.7f; // the mixing matrices gain the root of 2
        const auto tilt = [=] (float v) { return longest * bipolar (v) * (v > 0.5f ? 1.0f - middle : middle); };
        midGain = longest * middle;
        lowGain = tilt (bass);
        highGain = tilt (treble);
    }

    BilinearPole<Quad> low, high;
    float time = 0.5f, lowTime = 0.5f, highTime = 0.5f;
    float midGain = 0.35f, lowGain = 0.0f, highGain = 0.0f;
};

/** Four lines, each of six allpass sections in series. */
class AllpassChains
{
public:
    static constexpr size_t sections = 6;
    using Lengths = std::array<Quad, sections>; ///< in frames at 48 kHz and full size; the last lane is the longest
    using Gains = std::array<float, sections>;

    AllpassChains (const Lengths& fullLengths, const Gains& fullGains) : lengths (fullLengths), baseGains (fullGains) {}

    /** Leaves room for every section to be swept by up to `sweepFrames`. */
    void prepare (float rate, int sweepFrames = 0)
    {
        rateScale = rate / 48000.0f;
        int place = 0;

        for (size_t i = 0; i < sections; ++i)
        {
            starts[i] = place;
            place += int (lengths[i][3] * rateScale) + sweepFrames + 3;
        }

        memory.resize (place);
        output = tap = Quad {};
    }

    void clear()
    {
        memory.clear();
        output = tap = Quad {};
    }

    void setShape (float size, float density)
    {
        for (size_t i = 0; i < sections; ++i)
        {
            ends[i] = starts[i] + toWhole (lengths[i] * ((0.99f * size + 0.01f) * rateScale)) + 1;
            gains[i] = density * baseGains[i];
        }
    }

    /** `level` scales the input and all that comes out of the memory, so it fades the tail for good. */
    void process (Quad x, float level)
    {
        run (x, level, [this] (QuadInt end) { return memory.gather (end); });
    }

    /** With every section of a line longer by that line's sweep. */
    void process (Quad x, float level, Quad sweep)
    {
        const QuadInt whole = toWhole (sweep);
        const Quad part = sweep - toFloat (whole);

        run (x, level,
             [&] (QuadInt end)
             {
                 const Quad nearer = memory.gather (end + whole);
                 return nearer + (memory.gather (end + whole + 1) - nearer) * part;
             });
    }

    Quad output {};
    Quad tap {}; ///< from the middle of the chains: earlier and sparser

private:
    template <typename Read>
    void run (Quad x, float level, Read&& read)
    {
        x *= level;

        for (size_t i = 0; i < sections; ++i)
        {
            x = memory.allpass (starts[i], read (ends[i]) * level, x, gains[i]);

            if (i == 2)
                tap = x;
        }

        output = x;
        memory.advance();
    }

    const Lengths lengths;
    const Gains baseGains;
    SegmentedLine<Quad> memory;
    std::array<int, sections> starts {};
    std::array<QuadInt, sections> ends {};
    Gains gains {};
    float rateScale = 1.0f;
};

/** What each of four lines is fed with: sums and differences of their outputs. */
inline Quad crossFeed (Quad o) { return Quad { o[0], o[2], -o[2], o[0] } + Quad { -o[1], -o[3], -o[3], o[1] }; }
} // namespace Belvik::Qz4M
