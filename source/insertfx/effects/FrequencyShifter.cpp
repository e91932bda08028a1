// The frequency shifter: two allpass chains 90 degrees apart, times two oscillators, give a sideband up (A) and a
// sideband down (B).
#include "insertfx/effects/kit/AllpassChain.h"
#include "insertfx/effects/kit/Shell.h"
#include "insertfx/effects/kit/Sweep.h"
#include "insertfx/filters/Filter.h"

using namespace InsertFx;

namespace
{
constexpr int numSections = 6;

// In radians per second.
constexpr float firstCorners[numSections] = { 60281.367f, 17563.03f, 5345.7114f, 1631.5994f, 491.68674f, 126.92355f };
constexpr float secondCorners[numSections] = { 32116.947f, 9678.524f, 2954.0447f, 899.13135f, 261.96295f, 37.75923f };

/** One of the two ways through the phase-difference network, and the oscillator that multiplies it. */
struct Arm
{
    void reset (const float (&corners)[numSections], float startPhase)
    {
        // At very low rates the top corner would pass half the rate, where its section turns unstable.
        constexpr float highestAngle = 3.05f;

        for (int i = 0; i < numSections; ++i)
        {
            const double angle = std::min (corners[i] / Y47SampleRate, highestAngle);
            coefficients[i] = (1.0f - float (std::sin (angle))) / float (std::cos (angle));
        }

        chain.reset();
        phase = startPhase;
        increment = 0.0f;
    }

    StereoBlock process (const StereoBlock& input, float targetIncrement)
    {
        StereoBlock block = chain.process (input, [this] (int i) { return coefficients[i]; });

        for (auto& frame : block)
        {
            frame *= float (std::sin (double (phase * float (2.0 * pi))));
            increment = approach (increment, targetIncrement, gFxParamSmoothHardCoeff);
            phase += increment;

            if (std::abs (phase) >= 1.0f)
                phase -= std::copysign (1.0f, phase);
        }

        return block;
    }

    AllpassChain<numSections> chain;
    float coefficients[numSections] {};
    float phase = 0.0f, increment = 0.0f;
};

struct Shifter : Effect
{
    enum
    {
        dryWet,
        frequency,
        async,
        panA = 5,
        panB,
        gainA = 9,
        gainB,
        numParams = 12
    };

    void convert (int index, float& value)
    {
        if (index != async)
            return;

        // Back into quadrature. A second oscillator that is still gliding would drift out of it again for good.
        if (value == 0.0f && detuned)
        {
            first.phase = 0.0f;
            second.phase = quadrature;
            second.increment = first.increment;
        }

        detuned = value != 0.0f;
    }

    void reset()
    {
        lowpass.reset (Y47_LOWPASS, 4, cutoffFraction (10000.0));
        first.reset (firstCorners, 0.0f);
        second.reset (secondCorners, quadrature);
    }

    void sync() { updateLevels(); }

    void process (StereoBlock& block)
    {
        StereoBlock wet = block;
        lowpass.process (wet);

        const float increment = shiftPerSample();
        const StereoBlock inPhase = first.process (wet, increment);
        const StereoBlock shifted = second.process (wet, increment * (1.0f - 0.05f * params.converted[async]));

        for (int n = 0; n < blockSize; ++n)
            wet[n] = 1.25f * (levelA * (inPhase[n] + shifted[n]) + levelB * (inPhase[n] - shifted[n]));

        mix (block, wet, params.smoothed[dryWet]);
        updateLevels();
    }

    /** Fine around zero, and a sixteenth of the sample rate at the ends. */
    float shiftPerSample() const
    {
        const float control = params.converted[frequency];
        return std::copysign (0.0625f, control) * lookup (gY47FunctionFXEnvelopeExponential, 0.01f * control * control);
    }

    /** For the next block: pans and gains are heard one block late. */
    void updateLevels()
    {
        const auto& now = params.smoothed;
        levelA = 2.0f * now[gainA] * Frame { 1.0f - now[panA], now[panA] };
        levelB = 2.0f * now[gainB] * Frame { 1.0f - now[panB], now[panB] };
    }

    StereoFilter lowpass;
    Arm first, second;
    Frame levelA {}, levelB {};
    bool detuned = false;
    Parameters<numParams> params;
};

constexpr FXPARAM table[] = {
    Row::dryWet (100),
    Row::ranged ("Frequency", 0, -1000, 1000, 3),
    Row::ranged ("Async", 0, 0, 1000, 3),
    Row::unused (7),
    Row::unused (7),
    Row::percent ("A Pan", 0, 2),
    Row::percent ("B Pan", 100, 2),
    Row::unused (7),
    Row::unused (7),
    Row::percent ("A Gain", 75, 2),
    Row::percent ("B Gain", 75, 2),
    Row::unused (7),
};
} // namespace

constexpr FXBASE FrequencyShifter = describe<Shifter, table, 816> ("Frequency Shifter");
