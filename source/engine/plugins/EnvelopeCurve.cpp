#include "engine/plugins/EnvelopeCurve.h"

#include "engine/dsp/Values.h"

namespace Ostrak
{

EnvelopeSampleProvider::EnvelopeSampleProvider (int numPoints, int changeCount)
    : numPoints ((size_t) std::max (numPoints, 0))
{
    lastChangeCount = changeCount;
}

void EnvelopeSampleProvider::updateStageFractions()
{
    auto const times = getStageTimes();
    float const attackEnd = times.delay + times.attack, holdEnd = attackEnd + times.hold,
                decayEnd = holdEnd + times.decay;
    float const sustain = times.sustain >= 0 ? times.sustain : 0.2f * (1 + decayEnd + times.release);
    float const total = decayEnd + times.release + sustain;

    stageEnds = { times.delay, attackEnd, holdEnd, decayEnd, total - times.release };

    for (float& end : stageEnds)
        end = total > 0 && std::isfinite (total) ? std::clamp (end / total, 0.0f, 1.0f) : 0;
}

float EnvelopeSampleProvider::getValue (size_t index)
{
    float const t = numPoints > 1 ? (float) std::min (index, numPoints - 1) / (float) (numPoints - 1) : 0;
    auto const [delayEnd, attackEnd, holdEnd, decayEnd, sustainEnd] = stageEnds;

    // A stage without width counts as ended.
    auto const progress = [&] (Stage stage, float from, float to)
    { return to > from ? shape (stage, (t - from) / (to - from)) : 1; };

    if (t < delayEnd)
        return 0;

    if (t < attackEnd)
        return progress (attackStage, delayEnd, attackEnd);

    if (t < holdEnd)
        return Vto::mix (1, getPeakLevel(), progress (holdStage, attackEnd, holdEnd));

    if (t < decayEnd)
        return Vto::mix (getPeakLevel(), getSustainLevel(), progress (decayStage, holdEnd, decayEnd));

    return t < sustainEnd ? getSustainLevel() : (1 - progress (releaseStage, sustainEnd, 1)) * getSustainLevel();
}

} // namespace Ostrak
