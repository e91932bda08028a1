// "@RingMod": multiplies the signal by a shaped sine.
#include "engine/dsp/HalfBand.h"
#include "engine/dsp/ShapedSine.h"
#include "engine/dsp/Transitions.h"
#include "engine/effects/modulation/TunedEffect.h"
#include "engine/plugins/Curve.h"

namespace Vto
{
namespace
{

struct RingModSettings : TunedSettings
{
    float frequencySmoothingTimeMs = 0;

    RingModSettings() { add ("frequencySmoothingTimeMs", frequencySmoothingTimeMs); }

    void afterReading (picojson::value const& json) override
    {
        frequencySmoothingTimeMs = Ostrak::getMemberOr (json, "_frequencySmoothingTimeMs", frequencySmoothingTimeMs);
    }
};

class RingModEffect : public TunedEffect, public DrawnCurve
{
public:
    enum
    {
        brightness = firstOwnParameter,
        shape,
        pulseWidth,
        firstPitchRow
    };

    RingModEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : TunedEffect (instrument, name, info), DrawnCurve (*this, 2)
    {
        useSettings (settings);

        addParameter (brightness, "Brightness").drawn = true;
        addParameter (shape, "Shape").drawn = true;
        addParameter (pulseWidth, "Pulse Width").drawn = true;
        addPitchParameters (firstPitchRow);

        // This type's text counts whole tones.
        parameters[firstPitchRow + coarse].text = [] (float v) { return std::to_string (nearest (24 * v) - 12); };
    }

    static constexpr float fastest = 0.5f; // the increment of a quarter of the sample rate
    static constexpr PowerLaw feedbackLaw { 0.001f, 0.5f, 4 };

    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        ShapedSineOscillator carrier;
        carrier.increment = carrier.targetIncrement = std::min (2 * (float) numCycles / (float) points.size(), fastest);
        carrier.feedbackAmount = feedbackLaw.at (0.89f * getParameter (brightness)); // a little less than is heard
        carrier.feedbackShape = getParameter (shape);
        carrier.shape = getParameter (pulseWidth);

        // The first pass lets the feedback settle.
        for (int pass = 0; pass < 2; ++pass)
            for (auto& point : points)
                point = carrier.tick();
    }

    struct Voice : TunedVoice
    {
        explicit Voice (RingModEffect* e) : TunedVoice (e, e->settings), effect (*e) {}

        void handleParameterChange (int index, float value) override
        {
            if (index == brightness)
                carrier.feedbackAmount = feedbackLaw.at (0.93f * value);
            else if (index == shape)
                carrier.feedbackShape = value;
            else if (index == pulseWidth)
                width.set (value);
        }

        void clearState() override
        {
            Smoother glide;
            glide.setTime (effect.settings.frequencySmoothingTimeMs, effect.getSampleRate());
            carrier.smoothing = glide.coefficient;
            width.settle();
            oversampler = {};
            hasPitch = false;
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            // A cycle is 2 long, so the carrier sounds an octave below its note.
            carrier.targetIncrement = std::min (fastest, frequency() * effect.getInverseSampleRate());

            if (! std::exchange (hasPitch, true))
                carrier.increment = carrier.targetIncrement;

            // Patches count on the oversampled product being twice as loud.
            auto const oversampled = [&] (Stereo x)
            { return oversampler.process (x, [gain = 2 * carrier.tick()] (Stereo s) { return s * gain; }); };

            width.duringPiece (offset, frames,
                               [&] (float now, int from, int count)
                               {
                                   carrier.shape = now;

                                   if (effect.settings.oversample)
                                       mixFrames (in, out, from, count, wet(), oversampled);
                                   else
                                       mixFrames (in, out, from, count, wet(),
                                                  [&] (Stereo x) { return x * carrier.tick(); });
                               });
            return true;
        }

        RingModEffect& effect;
        ShapedSineOscillator carrier; // runs on from note to note
        Gliding<float> width;
        Oversampler<Stereo, 3> oversampler;
        bool hasPitch = false; // one to glide from
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    RingModSettings settings;
};

} // namespace

VtoEffect* newRingMod (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new RingModEffect (instrument, name, info);
}

} // namespace Vto
