// "@ADSR": delay, attack, hold, decay, sustain and release. As a layer's main envelope it shapes and ends its notes.
#include "engine/dsp/SegmentEnvelope.h"
#include "engine/modulators/envelope/EnvelopeType.h"

namespace Vto
{
namespace
{

struct AdsrSettings : EnvelopeSettings
{
    PowerLaw hold { 0, 15000, 3 }, decay { 1, 25000, 3 }; // ms

    AdsrSettings()
    {
        addTimes ("Hold", hold);
        addTimes ("Decay", decay);
    }
};

enum Segment
{
    delaySegment,
    attackSegment,
    holdSegment,
    decaySegment,
    sustainSegment,
    releaseSegment,
    numSegments
};

class VtoADSR : public EnvelopeType
{
public:
    enum
    {
        attack = firstOwnParameter,
        hold,
        decay,
        sustain,
        release,
        attackCurve,
        fallCurve,
        retrigger,
        delay,
        oneShot,
        looped,
        legatoRetrigger
    };

    VtoADSR (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : EnvelopeType (instrument, name, info, settings, retrigger)
    {
        useSettings (settings);

        addTime (attack, "Attack", 0.1f, settings.attack);
        addTime (hold, "Hold", 0.5f, settings.hold);
        addTime (decay, "Decay", 0.5f, settings.decay);
        addParameter (sustain, "Sustain", 0.5f).drawn = true;
        addTime (release, "Release", 0.25f, settings.release);
        addParameter (attackCurve, "Curve1", 0.5f).drawn = true;
        addParameter (fallCurve, "Curve2", 0.5f).drawn = true;
        addParameter (retrigger, "Retrigger", 0, Ostrak::formatOnOff).acts = true;
        addTime (delay, "Delay", 0, settings.delay);
        addParameter (oneShot, "OneShot", 0, Ostrak::formatOnOff);
        addParameter (looped, "Looped", 0, Ostrak::formatOnOff);
        addParameter (legatoRetrigger, "TrueLegato Retrigger", 0, LegatoRetrigger::text());
    }

    struct Outline : Ostrak::EnvelopeSampleProvider
    {
        Outline (VtoADSR& owner, int numPoints) : EnvelopeSampleProvider (numPoints, owner.changeCounter), adsr (owner)
        {
            updateStageFractions();
        }

        float shape (int stage, float x) override
        {
            return segmentShape (x, adsr.getParameter (stage == attackStage ? attackCurve : fallCurve));
        }

        StageTimes getStageTimes() override
        {
            auto const& laws = adsr.settings;
            return { adsr.drawnSeconds (delay, laws.delay),
                     adsr.drawnSeconds (attack, laws.attack),
                     adsr.drawnSeconds (hold, laws.hold),
                     adsr.drawnSeconds (decay, laws.decay),
                     -1,
                     adsr.drawnSeconds (release, laws.release) };
        }

        float getSustainLevel() override { return adsr.getParameter (sustain); }

        VtoADSR& adsr;
    };

    Ostrak::SampleProvider* getWaveformProvider (int, int numPoints, int) override
    {
        return new Outline (*this, numPoints);
    }

    struct Voice : VoiceOf<VtoADSR>
    {
        using VoiceOf::VoiceOf;
        using Envelope = SegmentEnvelope<numSegments>;

        void start() override
        {
            envelope = {};
            envelope.ticksPerLongTick = modulator.ticksPerLongTick();
            envelope.levels[attackSegment] = envelope.levels[holdSegment] = 1;
            envelope.lengths[sustainSegment] = 1;

            followsChanges = true;
            VoiceOf::start();
        }

        // Only now have the links to its times and levels been applied.
        void finishStart() override
        {
            VoiceOf::finishStart();
            followsChanges = modulator.settings.realtimeTimeChanges;

            chooseSustain();
            output = firstLevel();

            if (! isGlobal())
                envelope.trigger();
        }

        void noteOff (uint8_t noteChannel, uint8_t noteKey, uint8_t releaseVelocity) override
        {
            VoiceOf::noteOff (noteChannel, noteKey, releaseVelocity);

            if (! isGlobal())
                paramValue (oneShot) > 0.5f ? envelope.closeGate() : envelope.release();
        }

        void setNote (uint8_t newKey, uint8_t newVelocity, bool restored) override
        {
            VoiceOf::setNote (newKey, newVelocity, restored);

            if (LegatoRetrigger::applies (paramValue (legatoRetrigger), restored))
                trigger();
        }

        void handleParameterChange (int index, float value) override
        {
            bool const on = value > 0.5f;

            if (index == retrigger)
                setGate (envelope, on, [this] { trigger(); });
            else if (index == looped)
                setLooped (on);
            else if (followsChanges)
                reshape (index, value);
        }

        // The global voice never starts again, and a knob that stayed where it was may now mean another time.
        void settingsApplied() override
        {
            followsChanges = modulator.settings.realtimeTimeChanges;

            if (isGlobal())
                for (int const time : { delay, attack, hold, decay, release })
                    handleParameterChange (time, paramValue (time));
        }

        void updateModulation() override { output = envelope.tick(); }
        float getModulationValue (int index) override { return outputAt (index, output, envelope.currentSegment()); }
        bool isFinished() override { return envelope.isFinished(); }

        bool isGlobal() const { return modulator.processingLevel != 0; }

        void reshape (int index, float value)
        {
            auto const& laws = modulator.settings;
            auto const setLength = [&] (Segment segment, PowerLaw const& milliseconds)
            { envelope.setSegmentLength (segment, modulator.ticksIn (milliseconds.at (value) * 0.001f)); };

            switch (index)
            {
                case delay: return setLength (delaySegment, laws.delay);
                case attack: return setLength (attackSegment, laws.attack);
                case hold: return setLength (holdSegment, laws.hold);
                case decay: return setLength (decaySegment, laws.decay);
                case release: return setLength (releaseSegment, laws.release);
                case attackCurve: envelope.curves[attackSegment] = value; return;
                case fallCurve: envelope.curves[decaySegment] = envelope.curves[releaseSegment] = value; return;
                case sustain:
                    envelope.setSegmentLevel (decaySegment, value);
                    return envelope.setSegmentLevel (sustainSegment, value);
                default: return;
            }
        }

        void setLooped (bool on)
        {
            envelope.loopEnd = on ? numSegments : Envelope::none;

            if (isGlobal())
                chooseSustain();
        }

        void chooseSustain()
        {
            bool const runsThrough = paramValue (oneShot) > 0.5f || paramValue (looped) > 0.5f;
            envelope.sustainSegment = runsThrough ? Envelope::none : sustainSegment;
        }

        void trigger()
        {
            output = firstLevel();
            envelope.trigger();
        }

        /** Where the stages without a length leave it before the first tick. */
        float firstLevel() const
        {
            float level = 0;

            for (int segment = 0; envelope.lengths[segment] == 0 && segment < sustainSegment; ++segment)
                level = envelope.levels[segment];

            return level;
        }

        Envelope envelope;
        float output = 0;
        bool followsChanges = true;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    AdsrSettings settings;
};

} // namespace

VtoModulator* newAdsr (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoADSR (instrument, name, info);
}

} // namespace Vto
