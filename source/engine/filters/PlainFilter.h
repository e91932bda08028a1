// The base of filters that are one kernel, tuned the same way for the sound and for the curve.
#pragma once

#include "engine/plugins/Filter.h"

#include <climits>

namespace Vto
{

/** Turned knobs are followed in strides, with a tuning for each. A choice takes all values at once, while the kernel as
    it was fades out. */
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
    /** After all knobs. */
    void addChoice (int index, std::string const& name, std::function<std::string (float)> text)
    {
        addShape (index, name, 0, std::move (text));
        firstChoice = std::min (firstChoice, index);
    }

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

            if (filter.glidesByItself)
                change.settle (filter.getSampleRate());
            else if (index < filter.firstChoice)
                way.start();
            else
                change.request();
        }

        void clearState() override
        {
            kernel.clear();
            change.settle (filter.getSampleRate());
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            if (change.begin (kernel))
            {
                way.end();
                heard = values;
                filter.tune (kernel, heard);
            }

            way.duringPiece (
                offset, frames, [&] (float share) { follow (share); },
                [&] (int from, int count) { filterFrames (kernel, change, in, out, from, count, wet()); });

            return true;
        }

        void follow (float share)
        {
            auto const numKnobs = std::min (values.size(), (size_t) filter.firstChoice);

            for (size_t i = cutoff; i < numKnobs; ++i)
                approach (heard[i], values[i], share);

            filter.tune (kernel, heard);
        }

        PlainFilter& filter;
        Kernel kernel;
        KernelSwitch<Kernel> change;
        Strides way;
        std::vector<float> heard = values; // that the kernel is tuned to
    };

    int firstChoice = INT_MAX;
};

} // namespace Vto
