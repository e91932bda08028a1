#pragma once

#include "synthfx/reverb/SegmentedLine.h"
#include "synthfx/reverb/Switching.h"

#include <array>

namespace Belvik::Qz4M
{
/** The front of the room reverb: pre-delay, and eight reflections a side from a table of rooms. */
class StereoReverbEarly
{
public:
    struct Setting
    {
        float preDelay = 0.0f, reverbDelay = 0.0f; ///< shares of a quarter of a second
        int type = 0;                              ///< 0 has no reflections
        float length = 1.0f;
    };

    struct Output
    {
        Stereo toTail, reflections;
    };

    void setSampleRate (float newRate);
    void clear() { line.clear(); }

    /** Takes effect behind a fade, or with `settle`. */
    void set (const Setting& newSetting);
    void settle();
    bool isSettled() const { return fade.isSettled(); }

    Output process (Stereo x)
    {
        const float level = fade.next();
        Stereo reflections {};
        line.advance();
        line[0] = x;

        if (hasReflections)
            for (const auto& tap : taps)
                reflections += Stereo { line[tap.left][0], line[tap.right][1] } * tap.gain;

        return { line[tailDelay] * level, reflections * level };
    }

    void endControlPeriod();

private:
    struct Tap
    {
        int left, right;
        Stereo gain;
    };

    void placeTaps();

    SegmentedLine<Stereo> line;
    SwitchFade fade;
    Setting setting;
    std::array<Tap, 8> taps {};
    float rate = 0.0f;
    int tailDelay = 0;
    bool hasReflections = false;
};
} // namespace Belvik::Qz4M
