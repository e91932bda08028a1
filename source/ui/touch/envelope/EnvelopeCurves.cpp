/*
 * Turns envelope stages into JUCE paths. AddCurveSegment continues a path from its current point,
 * so stages must be added in order of time. PumperCycle draws its whole cycle from its own fields,
 * and its stage lengths also serve the editor's layout, which keeps the handles in line with the
 * curve.
 */
#include "ui/touch/envelope/EnvelopeCurves.h"

namespace EnvelopeDrawingUtils
{
namespace
{
constexpr int pumperPixelsPerStep = 2;
constexpr float pumperFloor = 0.01f; // where the exponential stages begin and end

/** The share of its change that a stage has made at the share `t` of its time. */
double GetProgress (CurveType type, double t, double shape)
{
    // Both forms run from 0 to 1 and are straight at shape 0. Halfway at shape 1, the exponential
    // has made 1 - 0.5^11, about 0.9995, and the other 1 - 0.5^6, about 0.98.
    const auto rest = 1 - t;
    return 1
           - (type == CurveType::Exponential ? std::pow (rest, 10 * shape + 1)
                                             : shape * std::pow (rest, 6) + (1 - shape) * rest);
}

float GetLongestRelease (int right)
{
    // Rounded down to whole steps first: 281 pixels count as 280 and give 200.
    return float (right / pumperPixelsPerStep * pumperPixelsPerStep) / PumperCycle::widthInReleases;
}
} // namespace

void AddCurveSegment (juce::Path& path, CurveType type, juce::Point<float> end, float shape)
{
    const auto start = path.getCurrentPosition(), change = end - start;
    // The shape slides the control point between two corners; at 0.5 it lies halfway and the line
    // is straight.
    if (type == CurveType::Quadratic)
        return path.quadraticTo ({ start.x + shape * change.x, end.y - shape * change.y }, end);

    // A stage at most one pixel wide skips the loop, so nothing is divided by zero.
    for (auto x = 1.0f; x < change.x; ++x)
        path.lineTo (start.x + x,
                     start.y + change.y * float (std::clamp (GetProgress (type, x / change.x, shape), 0.0, 1.0)));
    path.lineTo (end);
}

// The small addend keeps the length above zero, since MakePath divides by it.
float PumperCycle::GetAttackLength (int right) const { return (attack + 0.01f) * 0.2f * GetLongestRelease (right); }
float PumperCycle::GetHoldLength (int right) const { return (hold * hold + 0.001f) * 0.5f * GetLongestRelease (right); }
float PumperCycle::GetReleaseLength (int right) const
{
    return (release * release + 0.01f) * GetLongestRelease (right);
}

float PumperCycle::GetVisibleRelease() const
{
    constexpr auto nearlyFull = 0.999f;
    // Solves the release formula in MakePath for a share of 0.999: release shape 0 reaches it at
    // about 0.9998 of the stage, shape 1 at about 0.08.
    return 1 - std::pow (std::log (nearlyFull) / std::log (pumperFloor), std::pow (100.0f, -releaseShape));
}

juce::Path PumperCycle::MakePath (juce::Rectangle<int> area) const
{
    const auto lowest = (1 - depth) * (1 - depth), curvature = std::pow (100.0f, releaseShape);
    const auto aboveLowest = [=] (float share) { return lowest + (1 - lowest) * share; };

    juce::Path path;
    path.startNewSubPath (area.getPosition().toFloat());
    auto x = area.getX();
    const auto addStage = [&] (float length, auto getGain)
    {
        // The last step of a stage is the first that has reached its end.
        for (auto done = 0.0f; x <= area.getRight(); done += pumperPixelsPerStep / length)
        {
            path.lineTo (float (x), float (area.getBottom()) - getGain (done) * float (area.getHeight()));
            x += pumperPixelsPerStep;
            if (done >= 1)
                break;
        }
    };

    // Below 2 pixels the longest release would round down to 0, and the stage lengths with it.
    const auto right = std::max (area.getRight(), pumperPixelsPerStep);
    addStage (GetAttackLength (right), [&] (float done) { return aboveLowest (std::pow (pumperFloor, done)); });
    addStage (GetHoldLength (right), [&] (float) { return lowest + pumperFloor * depth; });
    // The last step may overshoot 1, and a negative base could give NaN here.
    addStage (GetReleaseLength (right), [&] (float done)
              { return aboveLowest (std::pow (pumperFloor, std::pow (std::max (1 - done, 0.0f), curvature))); });
    path.lineTo (area.getTopRight().toFloat());
    return path;
}
} // namespace EnvelopeDrawingUtils
