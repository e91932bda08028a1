// "@DriveShaper": a biased saturator, scaled so that silence stays silence and full scale stays full scale.
#include "engine/dsp/Transitions.h"
#include "engine/plugins/Curve.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Plot.h"

namespace Vto
{
namespace
{

class BiasedSaturator
{
public:
    /** Both from 0 to 1; there is no bias at 0.5. */
    BiasedSaturator (float driveValue = 0, float biasValue = 0.5f)
        : drive (PowerLaw { 1, 100, 2 }.at (driveValue)), bias (PowerLaw { 0, 4, 3 }.at (biasValue - 0.5f)),
          rest (saturate (0)), gain (1 / std::max (saturate (1) - rest, rest - saturate (-1)))
    {
    }

    float operator() (float x) const { return (saturate (x) - rest) * gain; }

private:
    float saturate (float x) const
    {
        float const driven = (x + bias) * drive;
        return driven / (std::abs (driven) + 1);
    }

    float drive, bias, rest, gain;
};

class DriveShaperEffect : public VtoEffect, public DrawnCurve
{
public:
    enum
    {
        drive = firstOwnParameter,
        bias
    };

    DriveShaperEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info), DrawnCurve (*this, 2)
    {
        addParameter (drive, "Drive", 0.5f).drawn = true;
        addParameter (bias, "Bias", 0.5f).drawn = true;
        parameters[bias].bipolar = true;
    }

    /** One cycle of a sine, shaped. */
    void drawCurve (std::vector<float>& points, int) override
    {
        BiasedSaturator const curve (getParameter (drive), getParameter (bias));
        plot (points, 0, 4, [&] (float quarters) { return curve (sineOfQuarters<0> (quarters)); });
    }

    struct Voice : DryWetRampVoice
    {
        using DryWetRampVoice::DryWetRampVoice;

        void handleParameterChange (int index, float) override
        {
            if (index >= drive)
                curve.set ({ paramValue (drive), paramValue (bias) });
        }

        void clearState() override { curve.settle (plugin->getSampleRate()); }

        bool process (float** in, float** out, int offset, int frames) override
        {
            curve.duringPiece (
                [&] (auto& shaped)
                {
                    mixFrames (in, out, offset, frames, wet(),
                               [&] (Stereo x)
                               {
                                   shaped.nextFrame();
                                   return shaped ([x] (BiasedSaturator const& c) { return each (x, c); });
                               });
                });
            return true;
        }

        Crossfade<BiasedSaturator> curve;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoEffect* newDriveShaper (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new DriveShaperEffect (instrument, name, info);
}

} // namespace Vto
