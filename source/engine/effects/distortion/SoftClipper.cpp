// "@SoftClipper": a drive into a cubic clip.
#include "engine/dsp/Shapers.h"
#include "engine/plugins/Curve.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Plot.h"

namespace Vto
{
namespace
{

struct SoftClipperSettings : Settings
{
    float driveSmoothingTimeMs = 0;

    SoftClipperSettings() { add ("driveSmoothingTimeMs", driveSmoothingTimeMs); }
};

class SoftClipperEffect : public VtoEffect, public DrawnCurve
{
public:
    enum
    {
        drive = firstOwnParameter
    };

    SoftClipperEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info), DrawnCurve (*this, 2)
    {
        useSettings (settings);
        addParameter (drive, "Drive", 0, [] (float v) { return gainToDecibelText (driveGain (v)); }).drawn = true;
    }

    void drawCurve (std::vector<float>& points, int) override
    {
        float const gain = driveGain (getParameter (drive));
        plot (points, -gain, gain, softClip);
    }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (SoftClipperEffect* e) : DryWetRampVoice (e), effect (*e) {}

        void handleParameterChange (int index, float value) override
        {
            if (index == drive)
                gain.setTarget (driveGain (value));
        }

        void clearState() override
        {
            gain.setTime (effect.glideMs (effect.settings.driveSmoothingTimeMs), effect.getSampleRate());
            gain.snap();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            Smoother::Block now (gain);
            mixFrames (in, out, offset, frames, wet(), [&] (Stereo x) { return each (x * now.next(), softClip); });
            return true;
        }

        SoftClipperEffect& effect;
        Smoother gain;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    SoftClipperSettings settings;
};

} // namespace

VtoEffect* newSoftClipper (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SoftClipperEffect (instrument, name, info);
}

} // namespace Vto
