// "@Crossover2", "@Crossover" and "@Crossover4": two, three or four frequency bands, each with a group of its own.
#include "engine/effects/routing/BandedEffect.h"
#include "engine/effects/routing/Mixing.h"
#include "engine/effects/routing/Splitters.h"

namespace Vto
{
namespace
{

/** Where two bands meet: a parameter, and the settings that give its range. */
struct Point
{
    char const* name;
    float defaultValue;
    char const *minKey, *maxKey;
    PowerLaw hz;
};

struct CrossoverSettings : Settings
{
    std::vector<Point> points;

    explicit CrossoverSettings (std::vector<Point> defaults) : points (std::move (defaults))
    {
        for (auto& point : points)
        {
            add (point.minKey, point.hz.min);
            add (point.maxKey, point.hz.max);
        }
    }

    using Settings::add; // each type has one more, for its filters
};

/** Its parameters are the points from low to high, then the solo. */
class Crossover : public BandedEffect
{
public:
    Crossover (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info,
               std::vector<Band> ownBands, std::vector<Point> points)
        : BandedEffect (instrument, name, info, std::move (ownBands)), settings (std::move (points))
    {
        useSettings (settings);

        for (auto const& point : settings.points)
            addParameter (getNumParameters(), point.name, point.defaultValue,
                          [&point] (float v) { return Ostrak::formatFrequency (std::max (point.hz.at (v), 0.0f)); });

        std::vector<std::string> solos { "OFF" };

        for (auto const& band : bands)
            solos.push_back (band.name);

        addParameter (soloedBand(), "Soloed Band", 0, choiceText (solos));
    }

protected:
    int soloedBand() const { return firstOwnParameter + (int) settings.points.size(); }

    /** The filters are a Type::Tree, which is tuned point by point and splits the input into the bands. */
    template <class Type>
    struct Voice : BandedEffect::Voice
    {
        explicit Voice (Type* e) : BandedEffect::Voice (e), effect (*e) {}

        void handleParameterChange (int index, float) override
        {
            if (index >= firstOwnParameter && index < effect.soloedBand())
                tune (index - firstOwnParameter);
        }

        void clearState() override
        {
            tree = {};

            for (int point = 0; point < (int) effect.settings.points.size(); ++point)
                tune (point);
        }

        void tune (int point)
        {
            float const hz = effect.settings.points[(size_t) point].hz.at (paramValue (firstOwnParameter + point));
            tree.tune (point, hz / effect.getSampleRate(), effect);
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            frames = std::min (frames, effect.buffers.size);
            tree.process (StereoAt (in, offset), channelsOf (0), frames);

            auto const solo = (size_t) choose (paramValue (effect.soloedBand()), (int) effect.bands.size() + 1);
            float** sum = nullptr;

            for (size_t band = 0; band < effect.bands.size(); ++band)
            {
                if (solo != 0 && solo != band + 1)
                    continue;

                processBand (band, frames);

                if (sum == nullptr)
                    sum = channelsOf (band);
                else
                    addStereo (channelsOf (band), sum, frames);
            }

            mixStereo (StereoAt (in, offset), sum, StereoAt (out, offset), frames, paramValue (dryWet));
            return true;
        }

        Type& effect;
        typename Type::Tree tree;
    };

    CrossoverSettings settings;
};

struct Crossover2BandsEffect : Crossover
{
    Crossover2BandsEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : Crossover (instrument, name, info, { { "Low", "low" }, { "Hi", "hi" } },
                     { { "Frequency", 0.5f, "minFreq", "maxFreq", { 100, 7000 } } })
    {
        settings.add ("precision", precision);
    }

    struct Tree
    {
        void tune (int, float cycles, Crossover2BandsEffect const& effect)
        {
            splitter.setFrequency (cycles, effect.precision);
        }

        void process (float** in, float** bands, int frames) { split (splitter, in, bands, bands + 2, frames); }

        TwoBandSplitter splitter;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice<Crossover2BandsEffect>> (this); }

    int64_t precision = 0;
};

struct Crossover3BandsEffect : Crossover
{
    Crossover3BandsEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : Crossover (
            instrument, name, info, { { "Low", "low" }, { "Mid", "mid" }, { "Hi", "hi" } },
            { { "Low", 0, "minLow", "maxLow", { 100, 2000 } }, { "Hi", 0, "minHigh", "maxHigh", { 2500, 5000 } } })
    {
        settings.add ("approximateCutoff", approximateCutoff);
    }

    struct Tree
    {
        void tune (int point, float cycles, Crossover3BandsEffect const& effect)
        {
            (point == 0 ? lower : upper).setFrequency (cycles, effect.approximateCutoff);

            if (point == 1)
                allpass.setFrequency (cycles, effect.approximateCutoff);
        }

        void process (float** in, float** bands, int frames)
        {
            float **low = bands, **mid = bands + 2, **high = bands + 4;
            split (lower, in, low, mid, frames);

            // The low band's phase must turn as the others' does at the upper point, or they would not add up flat.
            split (allpass, low, low, high, frames);
            addStereo (high, low, frames);

            split (upper, mid, mid, high, frames);
        }

        LinkwitzRileySplitter lower, upper, allpass;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice<Crossover3BandsEffect>> (this); }

    bool approximateCutoff = false;
};

struct Crossover4BandsEffect : Crossover
{
    Crossover4BandsEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : Crossover (instrument, name, info,
                     { { "Low", "low" }, { "Mid1", "Mid1" }, { "Mid2", "Mid2" }, { "Hi", "hi" } },
                     { { "Low", 0.5f, "minLowFreq", "maxLowFreq", { 20, 500 } },
                       { "Mid", 0.5f, "minMidFreq", "maxMidFreq", { 700, 3500 } },
                       { "Hi", 0.5f, "minHiFreq", "maxHiFreq", { 4000, 8000 } } })
    {
        settings.add ("precision", precision);
    }

    struct Tree
    {
        void tune (int point, float cycles, Crossover4BandsEffect const& effect)
        {
            splitters[point].setFrequency (cycles, effect.precision);
        }

        void process (float** in, float** bands, int frames)
        {
            float **low = bands, **mid1 = bands + 2, **mid2 = bands + 4, **high = bands + 6;
            split (splitters[1], in, low, high, frames);
            split (splitters[0], low, low, mid1, frames);
            split (splitters[2], high, mid2, high, frames);
        }

        TwoBandSplitter splitters[3];
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice<Crossover4BandsEffect>> (this); }

    int64_t precision = 0;
};

} // namespace

VtoEffect* newCrossover2 (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new Crossover2BandsEffect (instrument, name, info);
}

VtoEffect* newCrossover3 (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new Crossover3BandsEffect (instrument, name, info);
}

VtoEffect* newCrossover4 (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new Crossover4BandsEffect (instrument, name, info);
}

} // namespace Vto
