// A shoebox room by the image-source method, boiled down to sixteen delay lines. Distances are samples of travel.
#pragma once

#include <array>
#include <cstddef>

namespace Vto
{

/** All from 0 to 1, along the axes left/right, front/back and down/up. */
struct RoomShape
{
    float size;
    std::array<float, 3> proportions, source, microphone;
};

/** How the two ears hear what arrives from one of sixteen directions: left, right. */
struct Arrival
{
    std::array<float, 2> gains, delays, damping;
    bool isFromTheRight() const { return delays[0] > delays[1]; }
};

struct RoomData
{
    static constexpr size_t numLines = 16;

    /** Carries one of the sixteen nearest reflections, and stands for one of the room's edges or diagonals. */
    struct Line
    {
        float length;
        float injectDelay; // from the line's start to where the input enters
        float tapOffset;   // from there to where it is heard
        float gain;
        int order; // the number of walls that the reflection has met
        Arrival arrival;
    };

    std::array<Line, numLines> lines;
    float preDelayUnit; // from the direct sound to the first reflection
};

/** The same shape always gives the same room. Too slow for the rendering thread. */
RoomData computeRoom (RoomShape const& shape);

} // namespace Vto
