// "@Crossover2", "@Crossover" and "@Crossover4": two, three or four frequency bands, each with a group of its own.
#include "engine/effects/routing/BandedEffect.h"
#include "engine/effects/routing/Splitters.h"
#include "engine/instrument/StereoBuffers.h"

#include <array>

namespace Vto
{
namespace
{

/** Where two bands meet: a parameter, and the settings that give its range. */
struct Point
{
    char const* name;
    // A parameter value, not a frequency: hz.at turns it into one.
    float defaultValue;
    char const *minKey, *maxKey;
    PowerLaw hz;
};

struct CrossoverSettings : Settings
{
    // The parameter texts keep references to these elements, so the vector must not be resized or
    // replaced once the effect is built.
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

/** Precision 0 and 1 take a cubic and a quartic in place of the tangent. */
float tangent (float x, int64_t precision)
{
    // x is in cycles per frame. At x = 0.25, w is 0.7854 and both polynomials give a divisor of
    // about 0.7854, so the result is 1, as the true tangent is.
    auto const w = (float) (piAs<double> * x);

    // The divisor nears 0 as x nears 0.5: at 0.49 it is about 0.046. The clamp in placeOf stops
    // there, which keeps the result finite and positive.
    if (precision == 0)
        return w / (1 - ((2.7219f * x + 2.5249f) * x + 0.057052f) * x);

    return precision == 1 ? w / ((((-5.42423f * x + 2.01731f) * x - 3.70625f) * x + 0.0268275f) * x + 1) : std::tan (w);
}

/** Its parameters are the points from low to high, then the solo. */
class Crossover : public BandedEffect
{
public:
    Crossover (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info,
               std::vector<Band> ownBands, std::vector<Point> points)
        : BandedEffect (instrument, name, info, std::move (ownBands)), settings (std::move (points))
    {
        useSettings (settings);

        // Each text reads hz when it is asked for, so it follows a range that changes later.
        for (auto const& point : settings.points)
            addParameter (getNumParameters(), point.name, point.defaultValue,
                          [&point] (float v) { return Ostrak::formatFrequency (std::max (point.hz.at (v), 0.0f)); });

        // Choice 0 is no solo and choice n is band n - 1, which is how process reads it.
        std::vector<std::string> solos { "OFF" };

        for (auto const& band : bands)
            solos.push_back (band.name);

        addParameter (soloedBand(), "Soloed Band", 0, choiceText (solos));
    }

protected:
    // The points take the first places, so with three of them the solo is at firstOwnParameter +
    // 3.
    int soloedBand() const { return firstOwnParameter + (int) settings.points.size(); }

    /** The tangent of half a frame's angle at a frequency, as exact as the settings ask for. */
    virtual float tangentOf (float cycles) const = 0;

    /** The filters are a Type::Tree. Its tunings follow from its points, and by them it splits a frame into the bands:
        two to a Quad, from low to high. */
    template <class Type>
    struct Voice : BandedEffect::Voice
    {
        explicit Voice (Type* e) : BandedEffect::Voice (e), effect (*e) {}

        void handleParameterChange (int index, float) override
        {
            // Only the points glide in the tree. The solo is read afresh by process, and playBand
            // does its fades.
            if (index >= firstOwnParameter && index < effect.soloedBand())
                tree.points[index - firstOwnParameter].moveTo (placeOf (index - firstOwnParameter));
        }

        void clearState() override
        {
            // A fresh tree has lost its points along with its filters, so each point is put in
            // place again, at once and without a glide.
            tree = {};
            isNew = true;

            for (int point = 0; point < (int) effect.settings.points.size(); ++point)
                tree.points[point].jumpTo (placeOf (point));
        }

        void forgetSound() override
        {
            BandedEffect::Voice::forgetSound();
            clearState();
        }

        float placeOf (int point)
        {
            // At a sample rate of 48000 the clamp allows 4.8 to 23520 Hz, so no range in the
            // settings can reach the tangent's pole at half the sample rate.
            float const hz = effect.settings.points[(size_t) point].hz.at (paramValue (firstOwnParameter + point));
            return effect.tangentOf (std::clamp (hz / effect.getSampleRate(), 0.0001f, 0.49f));
        }

        // The input is split into the buffers, which start at frame 0 while in and out start at
        // offset. Each band is played in place there, those not silenced are summed, and the sum
        // is mixed with the input. No more frames are rendered than the buffers hold.
        bool process (float** in, float** out, int offset, int frames) override
        {
            frames = std::min (frames, effect.buffers.size);
            split (StereoAt (in, offset), frames);

            auto const solo = (size_t) choose (paramValue (effect.soloedBand()), numBands + 1);
            float** sum = nullptr;

            for (size_t band = 0; band < numBands; ++band)
            {
                if (! playBand (band, frames, solo == 0 || solo == band + 1))
                    continue;

                // The first band played lends its buffer to the sum. Its group has run by then, so
                // its own signal is no longer needed.
                if (sum == nullptr)
                    sum = channelsOf (band);
                else
                    addStereo (channelsOf (band), sum, frames);
            }

            // Cleared only after the loop, as playBand reads it for each band.
            isNew = false;
            mixStereo (StereoAt (in, offset), sum, StereoAt (out, offset), frames, wet());
            return true;
        }

        void split (float** in, int frames)
        {
            auto running = tree; // a copy that stays in registers
            std::array<float*, 2 * numBands> out;
            std::copy_n (channelsOf (0), out.size(), out.begin());

            for (int i = 0; i < frames;)
            {
                bool moves = false;

                // |= asks every point, so each takes its step even when an earlier one has moved.
                for (auto& point : running.points)
                    moves |= point.next();

                auto const tunings = running.tunings();

                // While a point moves, the tunings are worked out for each frame; once all stand
                // still, one set serves the rest. If the first 10 of 64 frames move, there are ten
                // runs of one frame and then one of 54.
                for (int const end = moves ? i + 1 : frames; i < end; ++i)
                {
                    auto const bands = running.split (Quad { in[0][i], in[1][i], in[0][i], in[1][i] }, tunings);

                    // A Quad holds two bands: with three bands, channel 5 is bands[1][1], the
                    // right side of "Hi".
                    for (size_t c = 0; c < out.size(); ++c)
                        out[c][i] = bands[c / 4][c % 4];
                }
            }

            tree = running;
            float last = 0;

            // One sum tests all channels, since an infinity or a NaN in any of them makes it
            // non-finite. The check on frames keeps an empty call from reading index -1.
            for (size_t c = 0; c < out.size() && frames > 0; ++c)
                last += out[c][frames - 1];

            if (! std::isfinite (last)) // it would stay in the filters for ever
                clearState();
        }

        /** The solo of another band switches this one off as a bypass does an effect: it fades, and comes back without
            its old sound. False: it is silent. */
        bool playBand (size_t band, int frames, bool isHeard)
        {
            auto& off = soloedAway[band];
            auto const now = effect.getFrame();
            off = ! isHeard;

            // A new voice passes a fade of 0 and so takes up its solo state at once.
            if ((isNew || ! off.isAsWanted()) && off.follow (now, isNew ? 0 : effect.getBypassFade()))
                if (auto* group = groupOf (band))
                    group->forgetSound();

            // The group of a silent band is not run, and process leaves the band out of the sum.
            if (off.isComplete())
                return false;

            // During a fade the band is scaled twice, before its group and after it, so both what
            // goes into the group and what is heard of it follow the fade.
            if (! off.isOver())
                scaleBand (band, frames, [&] (int i) { return off.inputGainAt (now + i); });

            processBand (band, off.getRunningFrames (now, frames));

            if (! off.isOver())
                scaleBand (band, frames, [&] (int i) { return off.heardAt (now + i); });

            return true;
        }

        template <class Gain>
        void scaleBand (size_t band, int frames, Gain gain)
        {
            // i lives in the callable and steps once per frame, with one gain for both channels.
            forEachFrame (channelsOf (band), channelsOf (band), 0, frames,
                          [&, i = 0] (Stereo x) mutable { return x * gain (i++); });
        }

        // One more than the points: three points give four bands. The band and point lists given
        // to the constructor must match this count, since buffers, groups and parameters are
        // indexed by it.
        static constexpr size_t numBands = std::tuple_size_v<decltype (Type::Tree::points)> + 1;

        Type& effect;
        typename Type::Tree tree;
        std::array<Bypass, numBands> soloedAway;
        bool isNew = true; // a voice begins without fades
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
        std::array<SplitTuning, 1> tunings() const { return { SplitTuning (points[0], points[0]) }; }

        std::array<Quad, 1> split (Quad x, std::array<SplitTuning, 1> const& at)
        {
            // low and high each carry the stereo frame twice, so the first pair of each is enough:
            // "Low" left and right, then "Hi" left and right.
            auto const [low, high] = splitter.split (x, at[0]);
            return { firstOfEach (low, high) };
        }

        std::array<SplitPoint, 1> points;
        Splitter splitter;
    };

    float tangentOf (float cycles) const override { return tangent (cycles, precision); }
    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice<Crossover2BandsEffect>> (this); }

    int64_t precision = 0;
};

// The default ranges, 100 to 2000 and 2500 to 5000 Hz, keep "Low" under "Hi". Nothing here sorts
// the points, so other ranges need to keep that order.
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
        std::array<SplitTuning, 2> tunings() const
        {
            return { SplitTuning (points[0], points[0]), SplitTuning (points[1], points[1]) };
        }

        // The lows are split at the upper point, too, and put together again: that turns their phase as it turns the
        // others', or the bands would not add up flat.
        std::array<Quad, 2> split (Quad x, std::array<SplitTuning, 2> const& at)
        {
            auto const [low, rest] = lower.split (x, at[0]);
            // One splitter serves two signals: the lows in the first pair, the rest in the second.
            auto const [below, above] = upper.split (firstOfEach (low, rest), at[1]);
            // In the first pair, below + above is the lows made whole. In the second, below is
            // "Mid" and above is "Hi". "Hi" fills both pairs of the last Quad, but with six
            // channels only the first is read.
            return { firstOfEach (below + above, secondOfEach (below, below)), secondOfEach (above, above) };
        }

        std::array<SplitPoint, 2> points;
        Splitter lower, upper;
    };

    float tangentOf (float cycles) const override
    {
        auto const sine = [this] (double turns)
        {
            auto const y = (float) (piAs<double> * turns);
            // The sine's power series up to the fifth power. Its error grows with y and is about
            // 0.0045 near pi / 2.
            return approximateCutoff ? y - (1 - y * y / 20) * (y * y * y / 6) : std::sin (y);
        };

        // Sine over cosine, the cosine being the sine of what is left to a quarter turn. At 0.25
        // cycles both are the same value, so the tangent is 1. The clamp in placeOf keeps the
        // divisor above 0.
        return sine (cycles) / sine (0.5 - cycles);
    }

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice<Crossover3BandsEffect>> (this); }

    bool approximateCutoff = false;
};

struct Crossover4BandsEffect : Crossover
{
    // The second string of each band is its key in saved states, capitals included, so respelling
    // one changes the format.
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
        std::array<SplitTuning, 3> tunings() const
        {
            // A tuning takes one point for the first pair of lanes, here the lows, and one for the
            // second, the highs. So atOther gets "Hi" and "Low", and atOwn gets "Low" and "Hi".
            return { SplitTuning (points[1], points[1]), SplitTuning (points[2], points[0]),
                     SplitTuning (points[0], points[2]) };
        }

        // Each half turns its phase at the other half's point, too, or the bands would not add up flat.
        std::array<Quad, 2> split (Quad x, std::array<SplitTuning, 3> const& at)
        {
            // With points at 200, 1500 and 6000 Hz, the frame is split at 1500 first. The lows are
            // then turned at 6000 and split at 200, the highs turned at 200 and split at 6000.
            auto const [lows, highs] = middle.split (x, at[0]);
            auto const turned = atOther.allPass (firstOfEach (lows, highs), at[1]);
            auto const [below, above] = atOwn.split (turned, at[2]);
            // The first pairs are the two parts of the lows, "Low" and "Mid1"; the second pairs
            // are those of the highs, "Mid2" and "Hi".
            return { firstOfEach (below, above), secondOfEach (below, above) };
        }

        std::array<SplitPoint, 3> points;
        Splitter middle, atOwn;
        SplitFilter atOther;
    };

    float tangentOf (float cycles) const override { return tangent (cycles, precision); }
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
