#pragma once

#include "ui/touch/envelope/EnvelopeTypes.h"

#include <juce_graphics/juce_graphics.h>

namespace EnvelopeDrawingUtils
{
/** Continues a path with one stage of an envelope. The shape runs from 0 to 1. */
void AddCurveSegment (juce::Path&, CurveType, juce::Point<float> end, float shape);

/** One cycle of a ducking effect: the gain dips, stays down and recovers. All values run from 0 to 1. */
struct PumperCycle
{
    /** The editor's width, in lengths of the longest release. */
    static constexpr float widthInReleases = 1.4f;

    // The pixels that each stage takes in a drawing that ends at `right`.
    float GetAttackLength (int right) const;
    float GetHoldLength (int right) const;
    float GetReleaseLength (int right) const;

    /** The share of the release after which the eye sees it as over. */
    float GetVisibleRelease() const;

    /** Full gain lies at the top of the area, silence at its bottom. */
    juce::Path MakePath (juce::Rectangle<int> area) const;

    float attack = 1, depth = 1, hold = 1, release = 1, releaseShape = 0;
};
} // namespace EnvelopeDrawingUtils
