// "@Formant": five peaks side by side that sing a vowel, and a morph from one vowel to another.
#include "engine/dsp/Biquad.h"
#include "engine/dsp/Quad.h"
#include "engine/filters/PlainFilter.h"
#include "engine/filters/Vowels.h"

namespace Vto
{
namespace
{

/** The second bank, if it runs, has the peaks of the first at equal levels. */
struct FormantBanks
{
    static constexpr int numModes = 2;

    int mode = 0;                                                // one bank, both
    Biquad<float, Quad> first[numFormants], second[numFormants]; // left, right
    float levels[numFormants] {};

    void clear()
    {
        for (int i = 0; i < numFormants; ++i)
            first[i].s1 = first[i].s2 = second[i].s1 = second[i].s2 = Quad {};
    }

    template <int both>
    Stereo tick (Stereo input)
    {
        Quad const x { input[0], input[1] };
        Quad once {}, twice {};

        for (int i = 0; i < numFormants; ++i)
            once += first[i].process (x) * levels[i];

        if constexpr (both)
            for (auto& section : second)
                twice += section.process (once);

        Quad const heard = both ? twice : once;
        return { heard[0], heard[1] };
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

            banks.first[i].c = banks.second[i].c =
                designBiquad (peak, cycles, mix (from.q(), to.q(), amount), peakDb, settings.accuracy != 0);
            banks.levels[i] = decibelsToRatio (mix (from.decibels, to.decibels, amount) + trimDb);
        }

        banks.mode = settings.useTwoStages;
    }

    FormantFilterSettings settings;
};

} // namespace

VtoEffect* newFormantFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new FormantFilterEffect (instrument, name, info);
}

} // namespace Vto
