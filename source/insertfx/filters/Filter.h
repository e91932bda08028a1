// A filter record as the effects use it, with its channel count fixed by the type of its samples.
#pragma once

#include "insertfx/dsp/Block.h"
#include "insertfx/filters/Y47Filter.h"

#include <type_traits>

namespace InsertFx
{
template <typename Sample>
class Filter
{
public:
    void reset (int type, int order, float cutoff = 0.0f, float resonance = 0.0f, float shelfGain = 0.0f)
    {
        Y47FilterInitialize (&record, type, order, std::is_same_v<Sample, Frame>, cutoff, resonance, shelfGain);
    }

    void setCutoff (float fraction) { Y47FilterChangeCutoff (&record, fraction); }
    void setResonance (float resonance) { Y47FilterChangeResonance (&record, resonance); }
    void setShelfGain (float gain) { Y47FilterChangeShelfGain (&record, gain); }

    void process (std::array<Sample, blockSize>& block) { Y47FilterAudioBatch (&record, samplesOf (block)); }

    /** For a cutoff that moves within the block. */
    Sample processAt (float cutoff, Sample sample)
    {
        record.cutoff = cutoff;
        record.coefficientFunction (&record);
        record.sampleFunction (&record, reinterpret_cast<float*> (&sample));
        return sample;
    }

private:
    Y47Filter record {};
};

using MonoFilter = Filter<float>;
using StereoFilter = Filter<Frame>;

/** The cutoff fraction of a position on the logarithmic way from 20 Hz to 20 kHz. */
inline float audibleCutoff (float position)
{
    constexpr float twentyHertz = 0.49649322f;
    return twentyHertz + twentyHertz * position;
}
} // namespace InsertFx
