#pragma once

#include "synthfx/core/Quad.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/reverb/SlidingLine.h"

#include <array>

namespace Belvik::Qz4M
{
/** A plate after Dattorro's paper of 1997: four diffusers into a figure of eight, heard at seven taps a side.

    The halves of the figure run as two lanes. Each is an allpass, a delay, a damping filter, an allpass and a delay.
*/
class PlateNetwork
{
public:
    void prepare (float rate);
    void setDiffusion (float v);
    /** The sweeps of the four allpasses; in cycles per frame. */
    void setSweepRate (float frequency) { increments = 0.5f * frequency * Quad { 1.0f, 1.11f, 1.13f, 1.17f }; }

    /** What enters the halves next: the diffused input and what each hands to the other. */
    Stereo feed (float x)
    {
        diffusers.advance();
        tank.advance();
        x = inputBand.process (x);

        for (size_t i = 0; i < 4; ++i)
            x = diffuse (i, x);

        return x + decay * swapped (readEnds (secondDelay));
    }

    /** `depth` is the share by which the sweeps shorten the allpasses. */
    [[gnu::always_inline]] Stereo circulate (Stereo x, float depth)
    {
        const Quad delayed = readSwept (depth);
        x = allpass (firstAllpass, Stereo { delayed[0], delayed[1] }, x, -firstGain);
        tank[starts[firstDelay]] = x;
        x = damping.process (readEnds (firstDelay)) * decay;
        tank[starts[secondDelay]] = allpass (secondAllpass, Stereo { delayed[2], delayed[3] }, x, secondGain);
        return Stereo { readTaps (leftTaps, 1), readTaps (rightTaps, 0) };
    }

    BandLimiter<float> inputBand;
    BandLimiter<Stereo> damping;
    float decay = 0.0f;

private:
    enum Element
    {
        firstAllpass,
        firstDelay,
        secondAllpass,
        secondDelay,
        elements
    };

    using Taps = std::array<int, 7>;

    Stereo readEnds (Element element) { return Stereo { tank[ends[element][0]][0], tank[ends[element][1]][1] }; }

    /** Each writes where the one before it has just read. */
    float diffuse (size_t section, float x)
    {
        const float gain = diffuserGains[section / 2], y = diffusers[diffuserBorders[section + 1]] - gain * x;
        diffusers[diffuserBorders[section]] = x + gain * y;
        return y;
    }

    /** Taps listen to the inside of these sections, so unlike the diffusers they must have this very form. */
    Stereo allpass (Element element, Stereo delayed, Stereo x, float gain)
    {
        const Stereo stored = x - gain * delayed;
        tank[starts[element]] = stored;
        return delayed + gain * stored;
    }

    Quad readAllpasses (QuadInt at) { return Quad { tank[at[0]][0], tank[at[1]][1], tank[at[2]][0], tank[at[3]][1] }; }

    Quad readSwept (float depth)
    {
        phases += increments;
        phases = phases > 1.0f ? phases - 1.0f : phases;

        if (depth == 0.0f)
            return readAllpasses (allpassEnds);

        const Quad saw = 2.0f * phases - 1.0f;
        const Quad shortening = (saw > -saw ? saw : -saw) * depth * allpassLengths;
        const QuadInt whole = toWhole (shortening);
        const Quad further = readAllpasses (allpassEnds - whole);
        return further + (readAllpasses (allpassEnds - whole - 1) - further) * (shortening - toFloat (whole));
    }

    /** Four taps on one half and three on the other. */
    float readTaps (const Taps& at, int half)
    {
        return (tank[at[0]][half] + tank[at[1]][half] - tank[at[2]][half] + tank[at[3]][half])
               - (tank[at[4]][1 - half] + tank[at[5]][1 - half] + tank[at[6]][1 - half]);
    }

    SlidingLine<float> diffusers;
    SlidingLine<Stereo> tank;
    std::array<int, 5> diffuserBorders {};
    int starts[elements] {}, ends[elements][2] {};
    Taps leftTaps {}, rightTaps {};
    QuadInt allpassEnds {};
    Quad allpassLengths {}, phases { 0.0f, 0.32f, 0.71f, 0.9f }, increments {};
    float diffuserGains[2] {}, firstGain = 0.0f, secondGain = 0.0f;
};
} // namespace Belvik::Qz4M
