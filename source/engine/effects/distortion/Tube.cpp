// "@Tube": an asymmetric stage whose curve is two circular arcs, and two high-passes against the offset that it makes.
#include "engine/dsp/OnePole.h"
#include "engine/dsp/Transitions.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

/** In double: at little drive the circles are huge, and a sample is the small difference of two large numbers. */
class TubeCurve
{
public:
    TubeCurve() = default;

    /** Drive from 0.1 to 10, bias from -10 to 10. The bias bends only the negative half. */
    TubeCurve (double drive, double bias)
    {
        double const d = 12 / drive, root = std::sqrt (2 * d * d - 1), width = root + 1;
        double const slope = width / std::sqrt (2 * std::abs (root - d * d));
        double const depth = d / (10.5 - bias) * 780 / 33 / std::sqrt (slope * slope + 1);
        double const scale = 2 / (std::sqrt (4 * depth * (depth + slope) - 1) - 2 * depth + 1);

        arcs[0] = { width, width / 2 - 1, scale };
        arcs[1] = { 2 * slope * depth, depth, -scale };
    }

    float operator() (float x) const
    {
        auto const& arc = arcs[x < 0];
        double const size = std::abs (x);
        double const height = std::sqrt (std::max (0.0, (arc.width - size) * size + arc.depth * arc.depth));
        return (float) ((height - arc.depth) * arc.scale);
    }

private:
    /** Of a circle that crosses the axis at 0 and at `width`, with its centre `depth` below. */
    struct Arc
    {
        double width, depth, scale;
    };

    Arc arcs[2] {}; // positive, negative
};

class TubeEffect : public VtoEffect
{
public:
    enum
    {
        inputGain = firstOwnParameter,
        bias,
        drive
    };

    TubeEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        // The text starts from 0 dB; the stage itself always has some gain.
        addParameter (inputGain, "Input Gain", 0, [] (float v) { return gainToDecibelText (mix (1, 8, v)); });
        addParameter (bias, "Bias", 0.5f);
        addParameter (drive, "Drive", 0.5f);
    }

    struct Voice : DryWetRampVoice
    {
        using DryWetRampVoice::DryWetRampVoice;

        void handleParameterChange (int index, float value) override
        {
            if (index == inputGain)
                gain.set (mix (3, 10, value));
            else if (index == bias || index == drive)
                curve.set ({ mix (0.1f, 10, paramValue (drive)), mix (-10, 10, paramValue (bias)) });
        }

        void clearState() override
        {
            float const rate = plugin->getSampleRate();

            coupling = highPass = {};
            coupling.keep = rate / (rate + 10); // 1.6 Hz
            highPass.setCutoff (20, rate);
            gain.settle();
            curve.settle (rate);
        }

        [[gnu::flatten]] bool process (float** in, float** out, int offset, int frames) override
        {
            curve.duringPiece (
                [&] (auto& heard)
                {
                    gain.duringPiece (offset, frames,
                                      [&] (auto nextGain, int from, int count) {
                                          mixFrames (in, out, from, count, wet(),
                                                     [&] (Stereo x) { return stage (x, nextGain(), heard); });
                                      });
                });
            return true;
        }

        template <class Heard>
        Stereo stage (Stereo x, float before, Heard& heard)
        {
            heard.nextFrame();
            Stereo const bent =
                heard ([=] (TubeCurve const& c) { return each (x, [&] (float s) { return c (s * before); }); });
            return highPass.process (coupling.process (bent) * (1 / before));
        }

        Gliding<float> gain;
        Crossfade<TubeCurve> curve;
        DcBlocker<Stereo> coupling, highPass; // the curve is finite for any sample, so they stay so
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoEffect* newTube (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new TubeEffect (instrument, name, info);
}

} // namespace Vto
