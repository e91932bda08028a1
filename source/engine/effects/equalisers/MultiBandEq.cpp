// "@MBEQ": a parametric equaliser, one biquad for each band.
#include "common/StaggeredSections.h"
#include "engine/dsp/Quad.h"
#include "engine/effects/equalisers/Equalisers.h"
#include "engine/instrument/StereoBuffers.h"

#include <bitset>

namespace Vto
{
namespace
{

struct QLaw : PowerLaw
{
    std::pair<float, float> range() const { return { min, max }; }
    static std::string text (float q) { return Ostrak::formatTwoDecimals (q); }
};

struct BandSettings
{
    FrequencyLaw frequency { 25, 12000 };
    QLaw q { { 0.1f, 10, 4 } };
    GainLaw gain { -48, 0, 12 };

    std::array<std::pair<char const*, float*>, 7> keys()
    {
        return { { { "minFreq", &frequency.min },
                   { "maxFreq", &frequency.max },
                   { "minQ", &q.min },
                   { "maxQ", &q.max },
                   { "minGain", &gain.min },
                   { "centerGain", &gain.center },
                   { "maxGain", &gain.max } } };
    }
};

/** Each key of a band holds a list with a number for every band, or one number for all. */
struct MultiBandEqSettings : Settings
{
    int64_t numBands = 5;
    int64_t accuracy = 0;               // anything else: without the exact tangent
    bool monoInput = false;             // the left input goes to both sides,
    bool vectorProcessing = false;      // unless this is on
    std::array<BandSettings, 64> bands; // those beyond numBands have the defaults

    MultiBandEqSettings()
    {
        add ("numBands", numBands);
        add ("accuracy", accuracy);
        add ("vectorProcessing", vectorProcessing);
        add ("monoInput", monoInput);
    }

    void getState (picojson::value& out) override
    {
        Settings::getState (out);
        auto& members = Ostrak::makeObject (out);

        for (auto const& entry : bands[0].keys())
            members[entry.first] = picojson::value (picojson::array());

        for (size_t band = 0; band < (size_t) numBands; ++band)
            for (auto const& [key, value] : bands[band].keys())
                members[key].get<picojson::array>().emplace_back ((double) *value);
    }

    void afterReading (picojson::value const& json) override
    {
        numBands = std::clamp<int64_t> (numBands, 0, (int64_t) bands.size());
        std::fill (bands.begin() + numBands, bands.end(), BandSettings());

        for (size_t band = 0; band < (size_t) numBands; ++band)
        {
            for (auto const& [key, value] : bands[band].keys())
                read (Ostrak::getMember (json, key), band, *value);

            if (auto& gain = bands[band].gain; ! json.contains ("centerGain")) // older states have a straight range
                gain.center = gain.min / 2 + gain.max / 2;
        }
    }

    // The one number for all bands has never counted when written without a fraction, and patches rely on that.
    static void read (picojson::value const& stored, size_t band, float& value)
    {
        if (Ostrak::isReal (stored))
            value = Ostrak::toFloat (stored);
        else if (auto const& list = Ostrak::getElements (stored); band < list.size() && Ostrak::isNumber (list[band]))
            value = Ostrak::toFloat (list[band]);
    }

    /** A program without settings leaves the bands as they are. */
    void reset() override
    {
        ScopedValue const kept (numBands, numBands);
        Settings::reset();
    }
};

class MultiBandsEqEffect : public Equaliser
{
public:
    /** The parameters of one band. */
    enum
    {
        frequency,
        gain,
        q,
        type,
        enabled,
        parametersPerBand
    };

    static constexpr size_t maxBands = 13;

    static int indexOf (size_t band, int parameter)
    {
        return firstOwnParameter + (int) band * parametersPerBand + parameter;
    }

    MultiBandsEqEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : Equaliser (instrument, name, info)
    {
        constexpr float lowShelfType = 0, peakType = 0.84f, highShelfType = 1;
        constexpr float defaults[maxBands + 1][parametersPerBand] { { 0, 0.5f, 0.3f, lowShelfType, 1 },
                                                                    { 0.2f, 0.5f, 0.3f, peakType, 1 },
                                                                    { 0.4f, 0.5f, 0.3f, peakType, 1 },
                                                                    { 0.6f, 0.5f, 0.3f, peakType, 1 },
                                                                    { 0.8f, 0.5f, 0.3f, highShelfType, 1 } };
        useSettings (settings);

        for (size_t band = 0; band <= maxBands; ++band)
            addBand (band, defaults[band]);

        parameters.pop_back(); // patches hold the values of one band more, all but its switch
    }

    void addBand (size_t band, float const* defaults)
    {
        auto const name = "Band" + std::to_string (band + 1);
        auto const& laws = settings.bands[band];

        addKnob (indexOf (band, frequency), name + " Freq", defaults[frequency], laws.frequency);
        addKnob (indexOf (band, gain), name + " Gain", defaults[gain], laws.gain);
        addKnob (indexOf (band, q), name + " Q", defaults[q], laws.q);

        auto const typeText =
            choiceText ({ "LowShelf", "LowPass", "HighPass", "BandPass", "Notch", "Peak", "HighShelf" });
        addParameter (indexOf (band, type), name + " Type", defaults[type], typeText).drawn = true;

        auto& onOff = addParameter (indexOf (band, enabled), name + " Enabled", defaults[enabled], Ostrak::formatOnOff);
        onOff.range = std::pair (0.0f, 1.0f);
        onOff.drawn = true;
    }

    size_t getNumBands() const { return std::min ((size_t) settings.numBands, maxBands); }

    /** From the values of a voice, or from those of the plug-in. The type is never modulated. */
    template <class F, class Values>
    BiquadResponse<F> design (size_t band, Values valueOf, float rate)
    {
        auto const& laws = settings.bands[band];

        return designBiquad<F> (choose (getParameter (indexOf (band, type)), noBiquad),
                                laws.frequency.cyclesAt (valueOf (indexOf (band, frequency)), rate),
                                laws.q.at (valueOf (indexOf (band, q))), laws.gain.at (valueOf (indexOf (band, gain))),
                                settings.accuracy != 0);
    }

    void drawCurve (std::vector<float>& points, int) override
    {
        std::fill (points.begin(), points.end(), 0.0f);

        for (size_t band = 0; band < getNumBands(); ++band)
            if (getParameter (indexOf (band, enabled)) > 0.5f)
                addResponse (design<double> (
                                 band, [this] (int i) { return getParameter (i); }, curveRate),
                             points);
    }

    /** Has room for every band, so the settings may change their number while it plays. */
    struct Voice : DryWetRampVoice
    {
        explicit Voice (MultiBandsEqEffect* e) : DryWetRampVoice (e), effect (*e) {}

        void handleParameterChange (int index, float) override
        {
            if (index >= indexOf (0, 0) && index < indexOf (maxBands, 0))
                stale[(size_t) (index - indexOf (0, 0)) / parametersPerBand] = true;
        }

        void settingsApplied() override { stale.set(); }

        void clearState() override
        {
            bands = {};
            stale.set();
            update();

            for (auto& band : bands)
                band.settle();

            chooseRunning();
        }

        void update()
        {
            for (size_t band = 0; band < maxBands; ++band)
            {
                isOn[band] = band < effect.getNumBands() && paramValue (indexOf (band, enabled)) > 0.5f;

                if (! isOn[band])
                    bands[band].setTarget (bands[band].getTarget().unheard());
                else if (stale[band])
                    bands[band].tune (effect.design<float> (
                        band, [this] (int i) { return paramValue (i); }, effect.getSampleRate()));
            }

            stale.reset();
            chooseRunning();
        }

        void chooseRunning()
        {
            numRunning = 0;
            isGliding = false;

            for (auto& band : bands)
            {
                if (band.isHeard())
                    running[(size_t) numRunning++] = &band;

                isGliding = isGliding || band.isMoving();
            }
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            if (stale.any())
                update();

            render (in, out, offset, frames);
            return true;
        }

        void render (float** in, float** out, int offset, int frames)
        {
            constexpr int mostAtOnce = 128;

            bool const mono = isOn.any() && effect.settings.monoInput && ! effect.settings.vectorProcessing;
            float left[mostAtOnce], right[mostAtOnce];
            float *equalised[] { left, right }, *dry[] { in[0], in[mono ? 0 : 1] };

            for (int const end = offset + frames; offset < end; offset += frames)
            {
                frames = std::min (end - offset, mostAtOnce);
                copyStereo (StereoAt (dry, offset), equalised, frames);

                auto const read = [&] (int i) { return Quad { left[i], right[i] }; };
                auto const write = [&] (int i, Quad y)
                {
                    left[i] = y[0];
                    right[i] = y[1];
                };

                if (isGliding)
                    glide (frames, read, write);
                else
                    SecondOrder::processSeries (running.data(), numRunning, frames, read, write);

                mixFrames (dry, out, offset, frames, wet(),
                           [l = left, r = right] (Stereo) mutable { return Stereo (*l++, *r++); });

                // Boost upon boost can overflow.
                if (! std::isfinite (left[frames - 1] + right[frames - 1]))
                {
                    clearState();
                    clearStereo (StereoAt (out, offset), frames);
                }
            }
        }

        template <class Read, class Write>
        void glide (int frames, Read read, Write write)
        {
            for (auto& band : bands)
                if (band.isHeard())
                    band.duringPiece (0, frames,
                                      [&] (auto process, int from, int count)
                                      {
                                          for (int i = from; i < from + count; ++i)
                                              write (i, process (read (i)));
                                      });

            chooseRunning();
        }

        /** It rests while it changes nothing, and begins anew. */
        struct Band : GlidingBiquad<Quad> // left, right
        {
            bool isHeard() const { return isMoving() || ! c.passesAll(); }

            void tune (Tuning const& tuning)
            {
                if (! isHeard())
                {
                    setTarget (tuning.unheard());
                    settle();
                    state = {};
                }

                setTarget (tuning);
            }
        };

        MultiBandsEqEffect& effect;
        std::array<Band, maxBands> bands;
        std::array<Biquad<float, Quad>*, maxBands> running {};
        int numRunning = 0;
        bool isGliding = false;
        std::bitset<maxBands> stale, isOn;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    MultiBandEqSettings settings;
};

} // namespace

VtoEffect* newMultiBandEq (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MultiBandsEqEffect (instrument, name, info);
}

} // namespace Vto
