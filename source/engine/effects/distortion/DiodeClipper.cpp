// "@DiodeClipper": a drive into a soft clip with a knee of its own for each half-wave.
#include "engine/dsp/HalfBand.h"
#include "engine/dsp/Shapers.h"
#include "engine/dsp/Transitions.h"
#include "engine/plugins/Curve.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Plot.h"

namespace Vto
{
namespace
{

struct DiodeClipperSettings : Settings
{
    bool oversample = false;

    DiodeClipperSettings() { add ("oversample", oversample); }
};

class DiodeClipperEffect : public VtoEffect, public DrawnCurve
{
public:
    enum
    {
        drive = firstOwnParameter,
        upperShape,
        lowerShape
    };

    DiodeClipperEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info), DrawnCurve (*this, 2)
    {
        useSettings (settings);

        addParameter (drive, "Drive", 0.5f, [] (float v) { return gainToDecibelText (driveGain (v)); }).drawn = true;
        addParameter (upperShape, "Shape+", 0.5f).drawn = true;
        addParameter (lowerShape, "Shape-", 0.5f).drawn = true;
    }

    static auto curveAt (float upperValue, float lowerValue)
    {
        constexpr PowerLaw knee { 0.5f, 0.999f, 2 };
        return [upper = knee.at (upperValue), lower = -knee.at (lowerValue)] (float x)
        { return softKnee (x, upper, lower); };
    }

    void drawCurve (std::vector<float>& points, int) override
    {
        float const gain = driveGain (getParameter (drive));
        plot (points, -gain, gain, curveAt (getParameter (upperShape), getParameter (lowerShape)));
    }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (DiodeClipperEffect* e) : DryWetRampVoice (e), effect (*e) {}

        void handleParameterChange (int index, float value) override
        {
            if (index == drive)
                gainGlide.set (driveGain (value));
            else if (index > drive)
                shapes.set ({ paramValue (upperShape), paramValue (lowerShape) });
        }

        void clearState() override
        {
            gainGlide.settle();
            shapes.settle();
            oversampler = {};
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            shapes.duringPiece (offset, frames,
                                [&] (Stereo now, int from, int count)
                                { render (in, out, from, count, curveAt (now[0], now[1])); });
            return true;
        }

        template <class Curve>
        void render (float** in, float** out, int offset, int frames, Curve curve)
        {
            auto const bend = [=] (Stereo x) { return each (x, curve); };

            gainGlide.duringPiece (offset, frames,
                                   [&] (auto gain, int from, int count)
                                   {
                                       mixFrames (in, out, from, count, wet(),
                                                  [&] (Stereo x)
                                                  {
                                                      x = x * gain();
                                                      return effect.settings.oversample ? oversampler.process (x, bend)
                                                                                        : bend (x);
                                                  });
                                   });
        }

        DiodeClipperEffect& effect;
        Gliding<float> gainGlide;
        Gliding<Stereo> shapes; // upper, lower
        Oversampler<Stereo, 3> oversampler;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    DiodeClipperSettings settings;
};

} // namespace

VtoEffect* newDiodeClipper (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new DiodeClipperEffect (instrument, name, info);
}

} // namespace Vto
