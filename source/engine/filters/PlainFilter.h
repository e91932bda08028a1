// The base of filters that are one kernel, tuned the same way for the sound and for the curve.
#pragma once

#include "engine/plugins/Filter.h"

namespace Vto
{

/** A turned knob tunes the kernel anew, and what it was fades out. */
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

protected:
    bool glidesByItself = false; // the kernel, to whatever it is tuned

private:
    struct Voice : DryWetRampVoice
    {
        explicit Voice (PlainFilter* f) : DryWetRampVoice (f), filter (*f) {}

        void noteOff (uint8_t, uint8_t, uint8_t) override {} // a filter ends with its note's other voices

        void handleParameterChange (int index, float) override
        {
            if (index < cutoff)
                return;

            stale = true;

            if (! filter.glidesByItself)
                change.request();
        }

        void clearState() override
        {
            kernel.clear();
            change.settle (filter.getSampleRate());
            stale = true;
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            change.begin (kernel);

            if (stale && ! change.isWaiting())
            {
                filter.tune (kernel, values);
                stale = false;
            }

            filterFrames (kernel, change, in, out, offset, frames, wet());
            return true;
        }

        PlainFilter& filter;
        Kernel kernel;
        KernelSwitch<Kernel> change;
        bool stale = true;
    };
};

} // namespace Vto
