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

    static constexpr int numChoices = 2 * numResponses; // each at 24 dB, then at 12
    static constexpr int numModes = 2 * numChoices;     // the second half is for high rates
    int mode = 0;

    void select (int choice, float rate)
    {
        feedback.setRate (rate);
        mode = choice + (feedback.hasHighRate() ? numChoices : 0);
    }

    bool hasTwoPoles() const { return mode % 2 == 1; }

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
        constexpr int response = selected % numChoices / 2;
        constexpr bool highRate = selected >= numChoices;
        Stereo twoPoles, fourPoles;

        for (int i = 0; i < feedback.template stepsPerFrame<highRate>; ++i)
        {
            Stereo& late = feedback.template next<highRate>();
            twoPoles = pick<response> (x, step<highRate> (first, x + late));
            auto const taps = step<highRate> (second, twoPoles);
            fourPoles = pick<response> (twoPoles, taps);
            late = taps.band;
        }
        return selected % 2 == 1 ? twoPoles : fourPoles; // the second section still makes the feedback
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
