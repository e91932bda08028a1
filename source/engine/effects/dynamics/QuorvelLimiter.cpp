// "@QRLMT": a peak limiter without look-ahead, steered by the mean of both channels.
#include "engine/dsp/Transitions.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

/** Climbs by a fixed step while the signal is above it, and always loses a share of itself. */
struct LinPeakDetector
{
    float rise = 0, fall = 0, envelope = 0, smoothed = 0;

    float process (float x)
    {
        constexpr float smoothing = 0.8f; // at any sample rate

        smoothed = smoothing * smoothed + (1 - smoothing) * envelope;
        envelope = envelope + (std::abs (x) > envelope ? rise : 0) - fall * envelope;
        return smoothed;
    }
};

class QuorvelLimiterEffect : public VtoEffect
{
public:
    enum
    {
        attack = firstOwnParameter,
        release,
        threshold
    };

    QuorvelLimiterEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        addParameter (attack, "Attack", 1, [] (float v) { return Ostrak::formatTime (attackAt (v)); });
        addParameter (release, "Release", 1, [] (float v) { return Ostrak::formatTime (releaseAt (v)); });
        addParameter (threshold, "Threshold", 0.9375f,
                      [] (float v) { return Ostrak::formatDecibels (thresholdAt (v)); });
    }

    static float attackAt (float v) { return mix (1, 10, v) * 0.001f; }
    static float releaseAt (float v) { return mix (5, 100, v) * 0.001f; }
    static float thresholdAt (float v) { return mix (-24, 0, v); }

    struct Voice : DryWetRampVoice
    {
        using DryWetRampVoice::DryWetRampVoice;

        void handleParameterChange (int index, float value) override
        {
            // The times count from 10 % to 90 %, which takes 2.2 time constants.
            auto const stepFor = [this] (float seconds)
            { return 1 - std::exp (-2.2f / (seconds * plugin->getSampleRate())); };

            if (index == attack)
                detector.rise = stepFor (attackAt (value));
            else if (index == release)
                detector.fall = stepFor (releaseAt (value));
            else if (index == threshold)
                ceilingGlide.set (decibelsToRatio (thresholdAt (value)));
        }

        void clearState() override { ceilingGlide.settle(); }

        bool process (float** in, float** out, int offset, int frames) override
        {
            ceilingGlide.duringPiece (
                offset, frames,
                [&] (auto ceiling, int from, int count)
                {
                    mixFrames (in, out, from, count, wet(),
                               [&] (Stereo x)
                               {
                                   float const top = ceiling();
                                   return x * (top / std::max (top, detector.process ((x[0] + x[1]) / 2)));
                               });
                });
            return true;
        }

        LinPeakDetector detector; // goes on from one start to the next
        Gliding<float> ceilingGlide;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoEffect* newQuorvelLimiter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new QuorvelLimiterEffect (instrument, name, info);
}

} // namespace Vto
