// "@QRDRV": a drive into a rational tanh that keeps the loudness about level.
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

struct QuorvelDriveSettings : Settings
{
    int64_t oversample = 0; // doublings of the rate, 0 to 3; counts when the voices are built

    QuorvelDriveSettings() { add ("oversample", oversample); }
};

class TanhDrive
{
public:
    explicit TanhDrive (float value = 0) : drive (mix (1, 10, value)), level (driveLevel (drive) / rationalTanh (drive))
    {
    }

    /** The very bottom of the range switches the effect off. */
    bool isOff() const { return drive < 1.05; }

    template <class T>
    T operator() (T x) const
    {
        return rationalTanh (x * drive) * level;
    }

private:
    float drive, level;
};

class QuorvelDriveEffect : public VtoEffect, public DrawnCurve
{
public:
    enum
    {
        drive = firstOwnParameter
    };

    QuorvelDriveEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info), DrawnCurve (*this, 2)
    {
        useSettings (settings);
        addParameter (drive, "Drive", 0.5f).drawn = true;
    }

    void drawCurve (std::vector<float>& points, int) override
    {
        TanhDrive const curve (getParameter (drive));
        plot (points, -1, 1, [&] (float x) { return curve.isOff() ? x : curve (x); });
    }

    template <int doublings>
    struct Voice : DryWetRampVoice
    {
        using DryWetRampVoice::DryWetRampVoice;

        void handleParameterChange (int index, float value) override
        {
            if (index == drive)
                curve.set (TanhDrive (value));
        }

        void clearState() override
        {
            curve.settle (plugin->getSampleRate());
            oversampler = {};
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            if (TanhDrive const present = curve.present(); ! curve.isSettled())
                curve.duringPiece ([&] (auto& heard) { fade (in, out, offset, frames, heard); });
            else if (present.isOff())
                forEachFrame (in, out, offset, frames, [] (Stereo x) { return x; });
            else
                mixFrames (in, out, offset, frames, wet(), [&] (Stereo x) { return oversampler.process (x, present); });

            return true;
        }

        template <class Heard>
        void fade (float** in, float** out, int offset, int frames, Heard& heard)
        {
            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           heard.nextFrame();
                           return oversampler.process (
                               x, [&] (Stereo y)
                               { return heard ([y] (TanhDrive const& c) { return c.isOff() ? y : c (y); }); });
                       });
        }

        Crossfade<TanhDrive> curve;
        Oversampler<Stereo, doublings> oversampler;
    };

    Ostrak::IVoiceManager* createVoiceManager() override
    {
        switch (settings.oversample)
        {
            case 1: return makeVoices<Voice<1>> (this);
            case 2: return makeVoices<Voice<2>> (this);
            case 3: return makeVoices<Voice<3>> (this);
            default: return makeVoices<Voice<0>> (this);
        }
    }

    QuorvelDriveSettings settings;
};

} // namespace

VtoEffect* newQuorvelDrive (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new QuorvelDriveEffect (instrument, name, info);
}

} // namespace Vto
