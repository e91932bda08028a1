// Two saturating state-variable sections in series; the band-pass of the second is fed back into the first.
#pragma once

#include "engine/dsp/OnePole.h"
#include "engine/dsp/Shapers.h"
#include "engine/filters/kernels/SvfSection.h"

namespace Vto
{

template <int steps, bool approximate>
class DualSvfWithFeedback
{
public:
    enum Response
    {
        low,
        high,
        band,
        numResponses
    };

    static constexpr int numModes = 4 * numResponses;
    int mode = 0;

    /** At 12 dB the first section is heard; the second still makes the feedback. */
    void select (int response, bool twelveDb, float rate)
    {
        feedback.setRate (rate);
        mode = 4 * response + (twelveDb ? 1 : 0) + (feedback.hasHighRate() ? 2 : 0);
    }

    void clear()
    {
        first = second = {};
        feedback.clear();
    }

    void set (float cycles, float resonance)
    {
        constexpr float highestStable = 0.35f; // only the band-pass states saturate; above this the others run away
        coefficients.template set<approximate> (std::min (cycles / (float) feedback.getStepsPerFrame(), highestStable),
                                                resonance);
    }

    template <int selected>
    Stereo tick (Stereo x)
    {
        constexpr int response = selected / 4;
        constexpr bool highRate = selected / 2 % 2;
        Stereo twoPoles, fourPoles;

        for (int i = 0; i < feedback.template stepsPerFrame<highRate>; ++i)
        {
            Stereo& late = feedback.template next<highRate>();
            twoPoles = pick<response> (x, step<highRate> (first, x + late));
            auto const taps = step<highRate> (second, twoPoles);
            fourPoles = pick<response> (twoPoles, taps);
            late = taps.band;
        }
        return selected % 2 == 1 ? twoPoles : fourPoles;
    }

private:
    template <bool highRate>
    SvfSection::Taps step (SvfSection& section, Stereo x) const
    {
        auto const taps = section.step (x, coefficients);
        auto& state = section.bandState;

        if constexpr (highRate) // a share of the clipping would not hold what rises fast
            state = limitedTo (1.25f, state);

        Stereo const clipped = each (state, [] (float side) { return windowClip (side, 0.25f); });
        state = highRate ? state + (clipped - state) * feedback.shareOfStep() : clipped;
        return taps;
    }

    /** The high-pass is taken from the input without the feedback. */
    template <int response>
    Stereo pick (Stereo x, SvfSection::Taps const& taps) const
    {
        return response == low    ? taps.low
               : response == band ? taps.band
                                  : x - taps.band * coefficients.damping - taps.low;
    }

    SvfSection::Coefficients coefficients;
    SvfSection first, second;
    LateFeedback<steps> feedback;
};

} // namespace Vto
