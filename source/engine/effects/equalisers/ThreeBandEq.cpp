// "@3BEQ": a tone control with a gain for lows, mids and highs. Two first-order shelves make up its one section.
#include "engine/dsp/Quad.h"
#include "engine/effects/equalisers/Equalisers.h"

namespace Vto
{
namespace
{

struct ThreeBandEqSettings : Settings
{
    int64_t accuracy = 0; // anything else: without the exact tangent
    FrequencyLaw low { 50, 750 }, high { 2000, 15000 };
    GainLaw gain { -48, -21, 6 };

    ThreeBandEqSettings()
    {
        add ("accuracy", accuracy);
        add ("minLowFreq", low.min);
        add ("maxLowFreq", low.max);
        add ("minHiFreq", high.min);
        add ("maxHiFreq", high.max);
        add ("minBandGain", gain.min);
        add ("centerBandGain", gain.center);
        add ("maxBandGain", gain.max);
    }
};

/** (s + zero) / (s + pole): this gain at 0 Hz, none at the top, half of it at the frequency. */
template <class F>
struct LowShelf
{
    LowShelf (F cycles, float db, bool approximate)
    {
        F const gain = decibelsToRatio (db);
        pole = tangent (cycles, approximate) / std::sqrt (gain);
        zero = gain * pole;
    }

    F zero, pole;
};

class ThreeBandsEqEffect : public Equaliser
{
public:
    enum
    {
        lowFrequency = firstOwnParameter,
        hiFrequency,
        lowGain,
        midGain,
        hiGain
    };

    ThreeBandsEqEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : Equaliser (instrument, name, info)
    {
        constexpr float flat = 8.0f / 9;

        useSettings (settings);
        addKnob (lowFrequency, "Low Frequency", 0.5f, settings.low);
        addKnob (hiFrequency, "Hi Frequency", 0.5f, settings.high);
        addKnob (lowGain, "Low Gain", flat, settings.gain);
        addKnob (midGain, "Mid Gain", flat, settings.gain);
        addKnob (hiGain, "Hi Gain", flat, settings.gain);
    }

    /** From the values of a voice, or from those of the plug-in. */
    template <class F, class Values>
    BiquadResponse<F> design (Values valueOf, float rate) const
    {
        auto const db = [&] (int index) { return settings.gain.at (valueOf (index)); };
        bool const approximate = settings.accuracy != 0;

        LowShelf<F> const low (settings.low.cyclesAt (valueOf (lowFrequency), rate), db (lowGain) - db (midGain),
                               approximate);
        LowShelf<F> const high (settings.high.cyclesAt (valueOf (hiFrequency), rate), db (midGain) - db (hiGain),
                                approximate);

        F const top = decibelsToRatio (db (hiGain));
        return { { top, top * (low.zero + high.zero), top * low.zero * high.zero },
                 { 1, low.pole + high.pole, low.pole * high.pole } };
    }

    void drawCurve (std::vector<float>& points, int) override
    {
        std::fill (points.begin(), points.end(), 0.0f);
        addResponse (design<double> ([this] (int index) { return getParameter (index); }, curveRate), points);
    }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (ThreeBandsEqEffect* e) : DryWetRampVoice (e), effect (*e) {}

        void handleParameterChange (int index, float) override { stale |= index >= firstOwnParameter; }
        void settingsApplied() override { clearState(); }

        void clearState() override
        {
            section = {};
            design();
            section.settle();
        }

        void design()
        {
            stale = false;
            section.setTarget (
                effect.design<float> ([this] (int i) { return paramValue (i); }, effect.getSampleRate()));
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            if (stale)
                design();

            section.duringPiece (offset, frames,
                                 [&] (auto process, int from, int count)
                                 {
                                     mixFrames (in, out, from, count, wet(),
                                                [&] (Stereo x) -> Stereo
                                                {
                                                    Quad const y = process (Quad { x[0], x[1] });
                                                    return { y[0], y[1] };
                                                });
                                 });

            if (! std::isfinite (section.state.band[0] + section.state.band[1]))
                clearState();

            return true;
        }

        ThreeBandsEqEffect& effect;
        GlidingBiquad<Quad> section; // left, right
        bool stale = false;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    ThreeBandEqSettings settings;
};

} // namespace

VtoEffect* newThreeBandEq (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ThreeBandsEqEffect (instrument, name, info);
}

} // namespace Vto
