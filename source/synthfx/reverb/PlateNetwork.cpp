/*
 * Lays out the memory and gains of the plate; the per-frame work is done by feed and circulate.
 * prepare stacks the elements of the tank one behind the other, both halves sharing a start, and
 * derives from those starts the swept ends and the output taps. It has to run before a frame is
 * processed.
 */
#include "synthfx/reverb/PlateNetwork.h"

namespace Belvik::Qz4M
{
namespace
{
// Lengths in frames at the rate of the paper.
constexpr float referenceRate = 29761.0f;
constexpr float diffuserLengths[] { 142, 107, 379, 277 };
constexpr float tankLengths[][2] { { 672, 908 }, { 4453, 4217 }, { 1800, 2656 }, { 3720, 3163 } };
constexpr float leftTapPlaces[] { 266, 2974, 1913, 1996, 1990, 187, 1066 };
constexpr float rightTapPlaces[] { 353, 3627, 1228, 2673, 2111, 335, 121 };
} // namespace

void PlateNetwork::prepare (float rate)
{
    const auto scaled = [rate] (float length) { return int (length * rate / referenceRate); };

    for (size_t i = 0; i < std::size (diffuserLengths); ++i)
        diffuserBorders[i + 1] = diffuserBorders[i] + scaled (diffuserLengths[i]);

    int place = 0;

    for (int element = 0; element < elements; ++element)
    {
        starts[element] = place;

        for (const int half : { 0, 1 })
            ends[element][half] = place + scaled (tankLengths[element][half]) - 1;

        // The longer half sets where the next element begins. At the reference rate the first
        // allpass starts at 0 and ends at 671 and 907, so the first delay starts at 908.
        place = std::max (ends[element][0], ends[element][1]) + 1;
    }

    const int first = starts[firstAllpass], second = starts[secondAllpass];
    allpassEnds =
        QuadInt { ends[firstAllpass][0], ends[firstAllpass][1], ends[secondAllpass][0], ends[secondAllpass][1] };
    allpassLengths = toFloat (allpassEnds - QuadInt { first, first, second, second });

    constexpr Element tapped[] { firstDelay, firstDelay,    secondAllpass, secondDelay,
                                 firstDelay, secondAllpass, secondDelay };

    for (size_t i = 0; i < std::size (tapped); ++i)
    {
        leftTaps[i] = starts[tapped[i]] + scaled (leftTapPlaces[i]) - 1;
        rightTaps[i] = starts[tapped[i]] + scaled (rightTapPlaces[i]) - 1;
    }

    // The last diffuser reads at the last border itself, hence one place more.
    diffusers.resize (diffuserBorders.back() + 1);
    tank.resize (place);
    // Resets the cutoffs as well, so they must be set again afterwards.
    inputBand = {};
    damping = {};
}

void PlateNetwork::setDiffusion (float v)
{
    // All gains stay below one in size for v from 0 to 1: the largest goes from 0.66 to 0.86.
    const float change = v - 0.5f;
    diffuserGains[0] = -(0.76f + 0.2f * change);
    diffuserGains[1] = -(0.666f + 0.2f * change);
    firstGain = 0.707f + 0.1f * change;
    secondGain = 0.571f + 0.1f * change;
}
} // namespace Belvik::Qz4M
