// The base of filters that are one kernel, tuned the same way for the sound and for the curve.
#pragma once

#include "engine/dsp/Transitions.h"
#include "engine/plugins/Filter.h"
#include "engine/plugins/ScopedValue.h"

#include <climits>

namespace Vto
{

/** A change is heard from the next piece on, but a resonance may glide, and what comes after it may fade. */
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
    bool resonanceGlides = false; // of a kernel whose level goes with it
    int firstFading = INT_MAX;    // parameter that changes the sound too much to be taken up at once

private:
    struct Voice : DryWetRampVoice
    {
        explicit Voice (PlainFilter* f) : DryWetRampVoice (f), filter (*f) {}

        void noteOff (uint8_t, uint8_t, uint8_t) override {} // a filter ends with its note's other voices

        void handleParameterChange (int index, float value) override
        {
            stale |= index >= cutoff;

            if (index == resonance && filter.resonanceGlides)
                glide.set (value);

            if (index >= filter.firstFading)
                change.request();
        }

        void clearState() override
        {
            kernel.clear();
            glide.settle();
            change.settle (filter.getSampleRate());
            stale = true;
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            change.begin (kernel);
            glide.duringPiece (offset, frames,
                               [&] (float now, int from, int count)
                               {
                                   if ((stale && ! change.isWaiting()) || now != heard)
                                       tune (now);

                                   filterFrames (kernel, change, in, out, from, count, wet());
                               });
            return true;
        }

        void tune (float resonanceNow)
        {
            float none = 0; // a filter may have no resonance
            ScopedValue const present (filter.resonanceGlides ? values[resonance] : none, resonanceNow);
            filter.tune (kernel, values);
            heard = resonanceNow;
            stale = false;
        }

        PlainFilter& filter;
        Kernel kernel;
        KernelSwitch<Kernel> change;
        Gliding<float> glide;
        float heard = 0; // the resonance that the kernel is tuned to
        bool stale = true;
    };
};

} // namespace Vto
