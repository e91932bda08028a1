#include "engine/effects/dynamics/Compressors.h"

#include "engine/dsp/Transitions.h"
#include "engine/instrument/Members.h"

#include "engine/plugins/Plot.h"

#include <fmt/format.h>

namespace Vto
{
namespace
{
/** Where x lies, from 0 at the law's minimum to 1 at its maximum and on beyond both; 0 in an empty range. */
float positionIn (PowerLaw law, float x) { return law.max != law.min ? (x - law.min) / (law.max - law.min) : 0; }
} // namespace

CompressorSettings::CompressorSettings()
{
    add ("minAttack", minAttack);
    add ("maxAttack", maxAttack);
    add ("minRelease", minRelease);
    add ("maxRelease", maxRelease);
    add ("minWindow", minWindow);
    add ("maxWindow", maxWindow);
    add ("minRatio", minRatio);
    add ("maxRatio", maxRatio);
    add ("minMakeupGain", minMakeupGain);
    add ("maxMakeupGain", maxMakeupGain);
    add ("minThreshold", minThreshold);
    add ("gainScale", gainScale);
    add ("autogainDezipper", autogainDezipper);
    add ("ratioDezipper", ratioDezipper);
    add ("legacyRatio", legacyRatio).whenAbsent = 1;
    add ("minRange", minRange);
    add ("maxRange", maxRange);
    add ("maxKneeDb", maxKneeDb);
    add ("rmsQmodScale", rmsQmodScale);
    add ("uiLowRange", uiLowRange);
    add ("uiHighRange", uiHighRange);
}

void CompressorSettings::afterReading (picojson::value const&)
{
    for (auto* ratio : { &minRatio, &maxRatio })
        *ratio = std::clamp (*ratio, 0.01f, 1e6f);

    for (auto* decibels : { &minThreshold, &gainScale, &maxKneeDb })
        *decibels = std::clamp (*decibels, -loudestSettingDb, loudestSettingDb);
}

CompressorBase::CompressorBase (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
    : VtoEffect (instrument, name, info), DrawnCurve (*this, 0)
{
    useSettings (settings);

    auto const time = [this] (int index)
    { return [this, index] (float v) { return Ostrak::formatTime (lawOf (index).at (v) * 0.001f); }; };
    auto const decibels = [this] (int index)
    { return [this, index] (float v) { return Ostrak::formatDecibels (lawOf (index).at (v)); }; };

    addParameter (attack, "Attack", 0, time (attack));
    addParameter (release, "Release", 0.5f, time (release));
    addParameter (window, "Window", 0.5f, time (window));
    addParameter (threshold, "Threshold", 0.5f, decibels (threshold));
    addParameter (ratio, "Ratio", 0.5f,
                  [this] (float v) { return fmt::format ("{:.2f}:1", showsSlope() ? slopeAt (v) : 1 / slopeAt (v)); });
    addParameter (autogain, "Autogain", 1,
                  [] (float v) { return v == 0 ? "OFF" : fmt::format ("{} %", nearest (v * 100)); });
    addParameter (range, "Range", 0, decibels (range));
    addParameter (upwards, "Upwards", 0, [] (float v) { return v > 0.5f ? "Upwards" : "Downwards"; });
    addParameter (kneeWidth, "Knee Width", 0, [this] (float v) { return fmt::format ("{:.1f}", kneeAt (v)); });

    for (int index : { attack, release, window, range, kneeWidth })
        parameters[(size_t) index].range = [this, index] { return std::pair (lawOf (index).min, lawOf (index).max); };

    parameters[threshold].range = [this] { return std::pair (settings.minThreshold, 0.0f); };
    parameters[threshold].fromDisplay = [this] (float shown) { return positionIn (lawOf (threshold), shown); };
    parameters[ratio].fromDisplay = [this] (float shown) { return valueOfRatio (shown); };

    for (int index : { threshold, ratio, range, upwards, kneeWidth })
        parameters[(size_t) index].drawn = true;
}

PowerLaw CompressorBase::lawOf (int index) const
{
    switch (index)
    {
        case attack: return { settings.minAttack, settings.maxAttack };
        case release: return { settings.minRelease, settings.maxRelease };
        case window: return { settings.minWindow, settings.maxWindow };
        case threshold: return { 0, settings.minThreshold };
        case ratio: return { 1 / settings.maxRatio, 1 / settings.minRatio }; // the slope, from steep to gentle
        case range: return { settings.minRange, settings.maxRange };
        default: return { 0, settings.maxKneeDb };
    }
}

float CompressorBase::kneeAt (float v) const
{
    constexpr float narrowest = 0.05f; // dB; anything less is a hard knee

    float const width = lawOf (kneeWidth).at (v);
    return width < narrowest ? 0 : width;
}

float CompressorBase::valueOfRatio (float shown)
{
    float const slope = showsSlope() ? shown : shown != 0 ? 1 / shown : 1;
    return gentlenessAt (positionIn (lawOf (ratio), slope));
}

template <class F>
void CompressorBase::setCurve (CompressorDetector& detector, F valueOf) const
{
    detector.threshold = lawOf (threshold).at (valueOf (threshold));
    detector.slope = slopeAt (valueOf (ratio));
    detector.range = lawOf (range).at (valueOf (range));
    detector.downwards = valueOf (upwards) <= 0.5f;
    detector.knee = kneeAt (valueOf (kneeWidth));
}

void CompressorBase::drawCurve (std::vector<float>& points, int)
{
    CompressorDetector detector;
    setCurve (detector, [this] (int index) { return getParameter (index); });

    PowerLaw const axis { settings.uiLowRange, settings.uiHighRange };
    plot (points, axis.min, axis.max,
          [&] (float level)
          {
              float const change = detector.gainAt (level, detector.downwards);
              return std::clamp (positionIn (axis, level + change), 0.0f, 1.0f);
          });
}

class CompressorBase::DetectorVoice : public DryWetRampVoice
{
public:
    explicit DetectorVoice (CompressorBase* e) : DryWetRampVoice (e), effect (*e), settings (e->settings) {}

    void handleParameterChange (int index, float value) override
    {
        if (index >= attack)
            update();
        if (index == upwards)
            downwards.set (value <= 0.5f);
    }

    void clearState() override
    {
        update();
        detector.clearState();
        makeup.setTime (effect.glideMs (settings.autogainDezipper), effect.getSampleRate());
        slope.setTime (effect.glideMs (settings.ratioDezipper), effect.getSampleRate());
        bend.setTime (effect.glideMs (0), effect.getSampleRate());

        for (auto* glide : { &makeup, &slope, &bend })
            glide->snap();
        downwards.settle (effect.getSampleRate());

        publish (0, 0);
    }

protected:
    /** Writes apply (frame, gain) for each frame, then publishes what was measured. */
    template <class F>
    void compress (float** in, float** out, int offset, int frames, F apply)
    {
        Smoother::Block makeupNow (makeup), slopeNow (slope), bendNow (bend);
        auto running = detector;
        float lowestChange = 100000; // dB; without frames, no reduction

        downwards.duringPiece (
            [&] (auto& direction)
            {
                auto const gain = [&] (bool isDownwards) { return running.gainAt (running.level, isDownwards); };
                running.downwards = downwards.present();

                forEachFrame (in, out, offset, frames,
                              [&] (Stereo x)
                              {
                                  running.slope = slopeNow.next();
                                  running.threshold = bendNow.next();
                                  running.follow (x[0], x[1]);
                                  direction.nextFrame();
                                  float const change = std::min (direction (gain), loudestSettingDb);
                                  lowestChange = std::min (lowestChange, change);
                                  return apply (x, decibelsToRatio (change) * makeupNow.next());
                              });
            });

        detector = running;

        if (! detector.isFinite())
            detector.clearState();

        publish (detector.rms * settings.rmsQmodScale, lowestChange);
    }

private:
    void update()
    {
        auto const decayOf = [this] (int index)
        { return decayPerSample (effect.lawOf (index).at (paramValue (index)), effect.getSampleRate()); };

        detector.attack = decayOf (attack);
        detector.release = decayOf (release);
        detector.window = decayOf (window);
        effect.setCurve (detector, [this] (int index) { return paramValue (index); });

        float const share =
            mix (settings.minMakeupGain, settings.maxMakeupGain, effect.gentlenessAt (paramValue (ratio)));
        float const decibels = ((share - 1) * detector.threshold + settings.gainScale) * paramValue (autogain);

        if (float const gain = decibelsToRatio (std::min (loudestSettingDb, decibels)); gain != makeup.target)
            makeup.setTarget (gain);

        if (detector.slope != slope.target)
            slope.setTarget (detector.slope);

        if (detector.threshold != bend.target)
            bend.setTarget (detector.threshold);
    }

    void publish (float rms, float change)
    {
        effect.values[effect.rmsOutput] = std::clamp (rms, 0.0f, 1.0f);
        effect.values[effect.reductionOutput] = std::clamp (positionIn (effect.lawOf (range), change), 0.0f, 1.0f);
    }

    CompressorBase& effect;
    CompressorSettings const& settings;
    CompressorDetector detector;
    Smoother makeup, slope, bend; // the last is the threshold, where the curve bends
    Crossfade<bool> downwards;
};

// "@Compressor"

namespace
{
class CompressorEffect : public CompressorBase
{
public:
    CompressorEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : CompressorBase (instrument, name, info)
    {
    }

    struct Voice : DetectorVoice
    {
        using DetectorVoice::DetectorVoice;

        bool process (float** in, float** out, int offset, int frames) override
        {
            compress (in, out, offset, frames,
                      [&amount = wet()] (Stereo x, float gain) { return x + (x * gain - x) * amount.next(); });
            return true;
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};
} // namespace

VtoEffect* newCompressor (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new CompressorEffect (instrument, name, info);
}

// "@SidechainCompressor"

struct SidechainCompressorEffect::Voice : DetectorVoice
{
    explicit Voice (SidechainCompressorEffect* e) : DetectorVoice (e), bypass (e->bypassed), gains (e->gains) {}

    void forgetSound() override
    {
        DetectorVoice::forgetSound();
        gains.rest = 1;
    }

    bool process (float** in, float** out, int offset, int frames) override
    {
        compress (in, out, offset, frames,
                  [&, frame = getPlugin()->getFrame()] (Stereo x, float gain) mutable
                  {
                      gains.rest = bypass.isOver() ? gain : mix (1, gain, bypass.heardAt (frame));
                      gains.write (frame++, gains.rest);
                      return x;
                  });
        return true;
    }

    Bypass const& bypass;
    Tap<float>& gains;
};

SidechainCompressorEffect::SidechainCompressorEffect (VtoInstrument* instrument, std::string const& name,
                                                      VtoPluginInfo const& info)
    : CompressorBase (instrument, name, info), gains (getControlRate(), 1.0f), silence ((size_t) getControlRate())
{
    parameters[kneeWidth].text = [this] (float v) { return Ostrak::formatDecibels (kneeAt (v)); };
}

// Upwards it stays where it is: silence would get a boost of up to 99 dB.
void SidechainCompressorEffect::hearSilence (int frames)
{
    float* channels[] { silence.data(), silence.data() };

    if (gains.numWritten > 0 && (bypassed || ! isUpwards()))
        renderEffect (*this, channels, std::min (frames, (int) silence.size()));
}

Ostrak::IVoiceManager* SidechainCompressorEffect::createVoiceManager() { return makeVoices<Voice> (this); }

VtoEffect* newSidechainCompressor (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SidechainCompressorEffect (instrument, name, info);
}

} // namespace Vto
