// The base of filters that are one kernel, tuned the same way for the sound and for the curve.
#pragma once

#include "engine/plugins/Filter.h"

namespace Vto
{

/** Turned knobs glide, with a tuning for each stride. A choice takes all values at once, while the kernel as it was
    fades out. */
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
    /** Comes after all knobs. */
    void addChoice (int index, std::string const& name, std::function<std::string (float)> text)
    {
        static_assert (hasModes<Kernel>, "a choice goes from one of the kernel's modes to another");
        addShape (index, name, 0, std::move (text));
        firstChoice = std::min (firstChoice, index);
    }

    bool glidesByItself = false; // the kernel, to whatever it is tuned

private:
    static constexpr int mostKnobs = 3;

    struct Voice : DryWetRampVoice
    {
        using Knobs = VSimd<float, mostKnobs>; // from "Cutoff" on

        explicit Voice (PlainFilter* f) : DryWetRampVoice (f), filter (*f) {}

        void noteOff (uint8_t, uint8_t, uint8_t) override {} // a filter ends with its note's other voices

        void handleParameterChange (int index, float value) override
        {
            if (index < cutoff)
                return;

            if (filter.glidesByItself)
                change.settle (filter.getSampleRate());
            else if (index >= filter.firstChoice)
                change.request (wantedMode());
            else
            {
                target[(size_t) (index - cutoff)] = value;
                glide.set (target);
            }
        }

        int wantedMode()
        {
            Kernel wanted;
            filter.tune (wanted, values);

            if constexpr (hasModes<Kernel>)
                return wanted.mode;

            return 0;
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
                glide.settle();
                heard = target;
                heardValues = values;
                filter.tune (kernel, heardValues);
            }

            glide.duringPiece (offset, frames,
                               [&] (Knobs const& now, int from, int count)
                               {
                                   if (! (now == heard))
                                       follow (now);

                                   filterFrames (kernel, change, in, out, from, count, wet());
                               });
            return true;
        }

        void follow (Knobs const& now)
        {
            auto const end = std::min (values.size(), (size_t) filter.firstChoice);
            std::copy_n (now.lane, end - cutoff, heardValues.begin() + cutoff);
            filter.tune (kernel, heardValues);
            heard = now;
        }

        PlainFilter& filter;
        Kernel kernel;
        KernelSwitch<Kernel> change;
        Gliding<Knobs> glide;
        Knobs target, heard;
        std::vector<float> heardValues = values; // a choice that waits is not yet among them
    };

    int firstChoice = cutoff + mostKnobs;
};

} // namespace Vto
