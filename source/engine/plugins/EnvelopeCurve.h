// The outline of an envelope for the editor.
#pragma once

#include "engine/framework/Displays.h"

#include <array>

namespace Ostrak
{

/** Delay, attack to 1, hold to the peak level, decay to the sustain level, sustain, release. A derived class ends its
    constructor with updateStageFractions. */
class EnvelopeSampleProvider : public SampleProvider
{
public:
    enum Stage
    {
        attackStage,
        holdStage,
        decayStage,
        sustainStage,
        releaseStage
    };

    /** In any one unit. A negative sustain lasts until the note ends, and gets a fifth of the room of the others. */
    struct StageTimes
    {
        float delay = 0, attack = 0, hold = 0, decay = 0, sustain = -1, release = 0;
    };

    /** The count is the plug-in's present one. */
    EnvelopeSampleProvider (int numPoints, int changeCount);

    size_t getNumPoints() override { return numPoints; }
    float getValue (size_t index) override;
    int getPreferredPeakMode() override { return 0; }
    void refresh() override { updateStageFractions(); }

    /** How far a stage has come at x of its length, both 0 to 1. */
    virtual float shape (int stage, float x) = 0;
    virtual StageTimes getStageTimes() = 0;
    virtual float getSustainLevel() = 0;
    virtual float getPeakLevel() { return 1; }

    void updateStageFractions();

    std::array<float, 5> stageEnds {}; // of delay, attack, hold, decay and sustain; the release ends at 1

private:
    size_t const numPoints;
};

} // namespace Ostrak
