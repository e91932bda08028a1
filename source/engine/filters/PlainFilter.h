// The base of filters without glides or variants: one kernel, tuned the same way for the sound and for the curve.
#pragma once

#include "engine/plugins/Filter.h"

namespace Vto
{

/** A change is heard from the next piece on. */
template <class Kernel>
class PlainFilter : public VtoFilter
{
public:
    using VtoFilter::VtoFilter;

    /** From the values of all parameters, a voice's or the plug-in's. Runs on the rendering thread. */
    virtual void tune (Kernel& kernel, std::vector<float> const& values) = 0;

    void computeImpulseResponse (std::vector<float>& samples) override
    {
        Kernel kernel;
        tune (kernel, parameterValues());
        strikeKernel (kernel, samples);
    }

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    struct Voice : DryWetRampVoice
    {
        explicit Voice (PlainFilter* f) : DryWetRampVoice (f), filter (*f) {}

        void noteOff (uint8_t, uint8_t, uint8_t) override {} // a filter ends with its note's other voices
        void handleParameterChange (int index, float) override { stale |= index >= cutoff; }

        void clearState() override
        {
            DryWetRampVoice::clearState();
            kernel.clear();
            stale = true;
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            if (std::exchange (stale, false))
                filter.tune (kernel, values);

            filterFrames (kernel, in, out, offset, frames, wet());
            return true;
        }

        PlainFilter& filter;
        Kernel kernel;
        bool stale = true;
    };
};

} // namespace Vto
