// "@RotarySpeaker": the mono sum is split between a drum and a horn. Each turns, which sweeps its level and its
// distance (the Doppler effect) from two microphones, and the cabinet adds a reflection on either side.
#include "engine/dsp/DelayLine.h"
#include "engine/dsp/OnePole.h"
#include "engine/plugins/Effect.h"

#include <fmt/format.h>

namespace Vto
{
namespace
{

struct RotarySpeakerSettings : Settings
{
    float minLowSpeedRpm = 40, maxLowSpeedRpm = 342, minUpSpeedRpm = 48, maxUpSpeedRpm = 400;
    float minSplitFrequency = 100, maxSplitFrequency = 400, minHornFrequency = 500, maxHornFrequency = 1700; // Hz

    RotarySpeakerSettings()
    {
        add ("minLowSpeedRpm", minLowSpeedRpm);
        add ("maxLowSpeedRpm", maxLowSpeedRpm);
        add ("minUpSpeedRpm", minUpSpeedRpm);
        add ("maxUpSpeedRpm", maxUpSpeedRpm);
        add ("minSplitFrequency", minSplitFrequency);
        add ("maxSplitFrequency", maxSplitFrequency);
        add ("minHornFrequency", minHornFrequency);
        add ("maxHornFrequency", maxHornFrequency);
    }

    void afterReading (picojson::value const&) override
    {
        constexpr float highest = 1e6f;

        for (auto* hz : { &minSplitFrequency, &maxSplitFrequency, &minHornFrequency, &maxHornFrequency })
            *hz = std::clamp (*hz, -highest, highest);
    }
};

/** A triangle from 0 to 1 and back for each revolution. */
struct Sweep
{
    float position = 0, step = 0;

    void setSpeed (float revolutionsPerFrame)
    {
        step = std::copysign (std::min (std::abs (2 * revolutionsPerFrame), 1.0f), step);
    }

    float tick()
    {
        position += step;

        if (position > 1 || position < 0)
        {
            position = position > 1 ? 2 - position : -position;
            step = -step;
        }
        return position;
    }
};

/** What one side hears. */
struct Microphone
{
    Sweep hornSweep, drumSweep;
    DelayLine horn, drum, reflection;

    void prepare (int rate, int reflectionMs)
    {
        constexpr int farthestHornMs = 5, farthestDrumMs = 27;

        horn.resize (rate * farthestHornMs / 1000 + 2);
        drum.resize (rate * farthestDrumMs / 1000 + 2);
        reflection.resize (rate * reflectionMs / 1000);
    }

    void clear (float position)
    {
        hornSweep.position = drumSweep.position = position;

        for (auto* line : { &horn, &drum, &reflection })
            line->clear();
    }

    /** The delays are in frames. */
    float hear (float hornSound, float hornDelay, float drumSound, float drumDelay)
    {
        horn.write (hornSound);
        drum.write (drumSound);
        return 0.3f * hornSound + horn.read (hornDelay) + drum.read (drumDelay);
    }

    float reflect (float x)
    {
        float const y = reflection.oldest();
        reflection.write (x);
        return y;
    }
};

struct Cabinet
{
    ClampedSvf<float> split, hornFilter;
    Microphone left, right;
    float framesPerMs = 0;

    Stereo process (Stereo x)
    {
        float const mono = (x[0] + x[1]) * 0.1f; // far below where the filters clamp
        split.process (mono);
        hornFilter.process (mono - split.low);

        float const hornTurnL = 0.6f * left.hornSweep.tick(), drumTurnL = left.drumSweep.tick();
        float const hornTurnR = 0.6f * right.hornSweep.tick(), drumTurnR = right.drumSweep.tick();

        float const horn = hornFilter.low, drum = 0.375f * split.low;
        float const hornL = (2 - hornTurnL) * horn, drumL = (2 + 1.9f * (1 - drumTurnL)) * drum;
        float const hornR = (1 + hornTurnR) * horn, drumR = (2 + 1.9f * drumTurnR) * drum;

        float const sumL = left.hear (hornL, (4 - hornTurnL) * framesPerMs, drumL, (21 - drumTurnL) * framesPerMs)
                           + 1.5f * left.reflect (hornL + drumL - 0.5f * hornR);
        float const sumR = right.hear (hornR, (4 + hornTurnR) * framesPerMs, drumR, (25 + drumTurnR) * framesPerMs)
                           - 1.5f * right.reflect (hornR + drumR - 0.5f * hornL);

        return { 0.75f * sumL + sumR, 0.75f * sumR + sumL };
    }
};

class VtoRotarySpeaker : public VtoEffect
{
public:
    enum
    {
        bottomSpeed = firstOwnParameter,
        topSpeed,
        splitFrequency,
        splitResonance,
        hornFrequency,
        hornResonance
    };

    VtoRotarySpeaker (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        auto const rpm = [this] (int index)
        { return [this, index] (float v) { return fmt::format ("{:.1f} RPM", valueAt (index, v)); }; };
        auto const hz = [this] (int index)
        { return [this, index] (float v) { return Ostrak::formatFrequency (valueAt (index, v)); }; };

        addParameter (bottomSpeed, "Bottom Speed", 0, rpm (bottomSpeed));
        addParameter (topSpeed, "Top Speed", 0, rpm (topSpeed));
        addParameter (splitFrequency, "Split Frequency", 1, hz (splitFrequency));
        addParameter (splitResonance, "Split Rez", 0.25f);
        addParameter (hornFrequency, "Horn Frequency", 1, hz (hornFrequency));
        addParameter (hornResonance, "Horn Rez", 0.15f);
    }

    /** Revolutions per minute, hertz, or a filter's damping. */
    float valueAt (int index, float v) const
    {
        switch (index)
        {
            case bottomSpeed: return mix (settings.minLowSpeedRpm, settings.maxLowSpeedRpm, v);
            case topSpeed: return mix (settings.minUpSpeedRpm, settings.maxUpSpeedRpm, v);
            case splitFrequency: return mix (settings.minSplitFrequency, settings.maxSplitFrequency, v);
            case hornFrequency: return mix (settings.minHornFrequency, settings.maxHornFrequency, v);
            default: return std::max (PowerLaw { 0, 1, 4 }.at (1 - v), 0.001f); // with none it would never fall silent
        }
    }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (VtoRotarySpeaker* e) : DryWetRampVoice (e), effect (*e) {}

        void prepare() override
        {
            cabinet.left.prepare ((int) effect.getSampleRate(), 40);
            cabinet.right.prepare ((int) effect.getSampleRate(), 35);
        }

        void handleParameterChange (int index, float) override
        {
            if (index >= bottomSpeed)
                update();
        }

        void noteOff (uint8_t, uint8_t, uint8_t) override {}

        void update()
        {
            auto const valueOf = [this] (int index) { return effect.valueAt (index, paramValue (index)); };
            float const rate = effect.getSampleRate();

            // Despite their names: patches have always turned the horn by "Bottom Speed".
            for (auto* side : { &cabinet.left, &cabinet.right })
            {
                side->hornSweep.setSpeed (valueOf (bottomSpeed) / 60 / rate);
                side->drumSweep.setSpeed (valueOf (topSpeed) / 60 / rate);
            }

            cabinet.split.set (valueOf (splitFrequency) / rate, valueOf (splitResonance));
            cabinet.hornFilter.set (valueOf (hornFrequency) / rate, valueOf (hornResonance));
            cabinet.framesPerMs = rate * 0.001f;
        }

        void clearState() override
        {
            cabinet.left.clear (0);
            cabinet.right.clear (0.5f);
            cabinet.split = cabinet.hornFilter = {};
            update();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            mixFrames (in, out, offset, frames, wet(), [this] (Stereo x) { return cabinet.process (x); });

            if (! std::isfinite (cabinet.split.s2 + cabinet.hornFilter.s2))
                clearState();

            return true;
        }

        VtoRotarySpeaker& effect;
        Cabinet cabinet;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    RotarySpeakerSettings settings;
};

} // namespace

VtoEffect* newRotarySpeaker (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoRotarySpeaker (instrument, name, info);
}

} // namespace Vto
