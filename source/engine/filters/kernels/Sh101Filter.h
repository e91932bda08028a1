// Two linear state-variable sections in series; the band-pass of the second is saturated and fed back into the first.
#pragma once

#include "engine/dsp/OnePole.h"
#include "engine/dsp/Shapers.h"
#include "engine/filters/kernels/SvfSection.h"

namespace Vto
{

template <int steps, bool approximate>
class Sh101Filter
{
public:
    Smoother slope;       // from the two-pole output at 0 to the four-pole one at 1; the owner ends its blocks
    float noiseLevel = 0; // the hiss that starts the oscillation
    uint32_t noiseState = 0;

    static constexpr int numModes = 2;
    int mode = 0;

    void setRate (float rate)
    {
        feedback.setRate (rate);
        mode = feedback.hasHighRate();
    }

    void clear()
    {
        first = second = {};
        feedback.clear();
    }

    void set (float cycles, float resonance)
    {
        constexpr float highestStable = 0.49f;
        coefficients.template set<approximate> (std::min (cycles / (float) feedback.getStepsPerFrame(), highestStable),
                                                resonance);
    }

    template <int highRate>
    Stereo tick (Stereo input)
    {
        constexpr float level = 5.3f; // how hard a full-scale signal drives the saturator

        Stereo const x = input * level + nextNoise() * noiseLevel;
        Stereo twoPoles, fourPoles;

        for (int i = 0; i < feedback.template stepsPerFrame<highRate>; ++i)
        {
            Stereo& late = feedback.template next<highRate>();
            twoPoles = first.step (x + late, coefficients).low;
            auto const taps = second.step (twoPoles, coefficients);
            fourPoles = taps.low;
            late = each (limitedTo (1, taps.band), [] (float side) { return windowClip (side, 0.55f); });
        }
        return (twoPoles + (fourPoles - twoPoles) * slope.next()) * (1 / level);
    }

private:
    // The steps of the engine's shared generator, on a state that can stay in a register.
    float nextNoise()
    {
        noiseState = noiseState * 1664525 + 1013904223;
        return ((float) (noiseState >> 16) - 32768) / 32768;
    }

    SvfSection::Coefficients coefficients;
    SvfSection first, second;
    LateFeedback<steps> feedback;
};

} // namespace Vto
