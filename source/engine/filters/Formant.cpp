// "@Formant": five peaks side by side that sing a vowel, and a morph from one vowel to another.
#include "engine/dsp/Biquad.h"
#include "engine/dsp/Quad.h"
#include "engine/dsp/Transitions.h"
#include "engine/filters/PlainFilter.h"
#include "engine/filters/Vowels.h"

namespace Vto
{
namespace
{

/** The second bank, if it runs, has the peaks of the first at equal levels. */
struct FormantBanks
{
    static constexpr int numModes = 2, numPairs = (numFormants + 1) / 2;

    struct Tuning
    {
        BiquadCoefficients<Quad> c;
        Quad levels {};

        Tuning operator+ (Tuning const& step) const { return { c + step.c, levels + step.levels }; }
    };

    /** Left and right of one peak, then of the next. */
    struct Pair
    {
        Tuning now, step, target;
        Quad present {};
        SecondOrder::State<Quad> first, second;
    };

    int mode = 0; // one bank, both
    int framesToTarget = 0;
    Pair pairs[numPairs];

    void set (int formant, BiquadCoefficients<float> const& c, float level)
    {
        auto& pair = pairs[formant / 2];

        for (int lane = formant % 2 * 2, end = lane + 2; lane < end; ++lane)
        {
            pair.target.c.setLane (lane, c);
            pair.target.levels[lane] = level;
            pair.present[lane] = 1;
        }
    }

    void clear()
    {
        for (auto& pair : pairs)
            pair.first = pair.second = {};
    }

    /** To what has been set. Peaks that ring would click if they got there at once. */
    void glide()
    {
        framesToTarget = isSilent() ? 1 : Strides::length;
        float const share = 1 / (float) framesToTarget;

        for (auto& [now, step, target, present, first, second] : pairs)
            step = { now.c.stepTowards (target.c, share), (target.levels - now.levels) * share };
    }

    template <int both>
    Stereo tick (Stereo input)
    {
        if (framesToTarget > 0)
            step();

        Quad const x { input[0], input[1], input[0], input[1] };
        Quad once {}, twice {};

        for (auto& pair : pairs)
            once += pair.first.process (pair.now.c, x) * pair.now.levels;

        if constexpr (both)
        {
            Quad const sum = once + Quad { once[2], once[3], once[0], once[1] };

            for (auto& pair : pairs)
                twice += pair.second.process (pair.now.c, sum) * pair.present;
        }

        Quad const heard = both ? twice : once;
        return { heard[0] + heard[2], heard[1] + heard[3] };
    }

private:
    bool isSilent() const
    {
        Quad energy {};

        for (auto const& pair : pairs)
            energy += pair.first.band * pair.first.band + pair.first.low * pair.first.low;

        return sumOf (energy) == 0;
    }

    /** Apart, so that it costs the usual loop no registers. */
    [[gnu::noinline]] void step()
    {
        --framesToTarget;

        for (auto& pair : pairs)
            pair.now = framesToTarget > 0 ? pair.now + pair.step : pair.target;
    }
};

/** Rounds a hair lower than choose() does; stored values on the edge depend on it. */
Vowel const& vowelAt (float v)
{
    constexpr float last = std::size (vowels) - 1;
    return vowels[v > 0 ? (int) (std::min (v, 1.0f) * last + 0.4999f) : 0];
}

struct FormantFilterSettings : Settings
{
    int64_t accuracy = 0; // any other value: an approximate tangent
    bool useTwoStages = false;

    FormantFilterSettings()
    {
        add ("accuracy", accuracy);
        add ("useTwoStages", useTwoStages);
    }
};

class FormantFilterEffect : public PlainFilter<FormantBanks>
{
public:
    enum
    {
        startVowel = VtoEffect::firstOwnParameter,
        endVowel,
        morph
    };

    FormantFilterEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : PlainFilter (instrument, name, info)
    {
        auto const vowelName = [] (float v) { return vowelAt (v).name; };

        useSettings (settings);
        glidesByItself = true;
        addShape (startVowel, "Start", 0, vowelName);
        addShape (endVowel, "End", 1, vowelName);
        addShape (morph, "Morph", 1);
    }

    void tune (FormantBanks& banks, std::vector<float> const& values) override
    {
        constexpr float peakDb = 30;
        float const trimDb = settings.useTwoStages ? -30 : -12, amount = values[morph];

        for (int i = 0; i < numFormants; ++i)
        {
            auto const &from = vowelAt (values[startVowel]).formants[i], &to = vowelAt (values[endVowel]).formants[i];
            float const cycles = std::min (mix (from.hz, to.hz, amount) * getInverseSampleRate(), 0.499f);

            banks.set (i, designBiquad (peak, cycles, mix (from.q(), to.q(), amount), peakDb, settings.accuracy != 0),
                       decibelsToRatio (mix (from.decibels, to.decibels, amount) + trimDb));
        }

        banks.mode = settings.useTwoStages;
        banks.glide();
    }

    FormantFilterSettings settings;
};

} // namespace

VtoEffect* newFormantFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new FormantFilterEffect (instrument, name, info);
}

} // namespace Vto
