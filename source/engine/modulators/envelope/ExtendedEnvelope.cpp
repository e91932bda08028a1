// "@ADSRxt": an envelope with two decays, a curve for each stage, and a length that can be scaled or follow the tempo.
#include "engine/dsp/VoiceState.h"
#include "engine/dsp/WholeNumbers.h"
#include "engine/modulators/SongGrid.h"
#include "engine/modulators/envelope/EnvelopeType.h"

namespace Vto
{
namespace
{

struct ExtendedSettings : EnvelopeSettings
{
    PowerLaw decay1 { 1, 25000, 3 }, decay2 { 1, 25000, 3 }; // ms

    ExtendedSettings()
    {
        addTimes ("Decay1", decay1);
        addTimes ("Decay2", decay2);
    }
};

class VtoExtendedEnvelope : public EnvelopeType
{
public:
    enum
    {
        delay = firstOwnParameter,
        attack,
        decay1,
        decay2,
        decay1Level,
        sustain,
        release,
        attackCurve,
        decay1Curve,
        decay2Curve,
        releaseCurve,
        timeScale,
        retrigger,
        mode,
        sync,
        legatoRetrigger
    };

    /** A stage with a length, and its place in the voice's record, whose hold stage carries the first decay. */
    struct Stage
    {
        int time, curve;
        PowerLaw ExtendedSettings::*milliseconds;
        DadsrEnvelope::Stage place;
        float DadsrEnvelope::*stepRatio;
    };

    static constexpr Stage stages[] {
        { delay, -1, &ExtendedSettings::delay, DadsrEnvelope::delayStage, nullptr },
        { attack, attackCurve, &ExtendedSettings::attack, DadsrEnvelope::attackStage, &DadsrEnvelope::attackRatio },
        { decay1, decay1Curve, &ExtendedSettings::decay1, DadsrEnvelope::holdStage, &DadsrEnvelope::holdRatio },
        { decay2, decay2Curve, &ExtendedSettings::decay2, DadsrEnvelope::decayStage, &DadsrEnvelope::decayRatio },
        { release, releaseCurve, &ExtendedSettings::release, DadsrEnvelope::releaseStage,
          &DadsrEnvelope::releaseRatio },
    };

    VtoExtendedEnvelope (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : EnvelopeType (instrument, name, info, settings, retrigger)
    {
        useSettings (settings);
        useDivisionsWithOff();

        addTime (delay, "Delay", 0.1f, settings.delay);
        addTime (attack, "Attack", 0.5f, settings.attack);
        addTime (decay1, "Decay1", 0.5f, settings.decay1);
        addTime (decay2, "Decay2", 0.5f, settings.decay2);
        addParameter (decay1Level, "Decay1 Level", 0.75f).drawn = true;
        addParameter (sustain, "Sustain", 0.5f).drawn = true;
        addTime (release, "Release", 0.1f, settings.release);
        addParameter (attackCurve, "Attack Curve", 0.5f).drawn = true;
        addParameter (decay1Curve, "Decay1 curve", 0.5f).drawn = true;
        addParameter (decay2Curve, "Decay2 curve", 0.5f).drawn = true;
        addParameter (releaseCurve, "Release curve", 0.5f).drawn = true;
        addParameter (timeScale, "Timescale", 0.5f,
                      [] (float v) { return std::to_string (wholeNumber (timeScaleAt (v) * 100)) + " %"; });
        addParameter (retrigger, "Retrigger", 0, Ostrak::formatOnOff).acts = true;
        addParameter (mode, "Mode", 0, choiceText ({ "ADSR", "Loop", "One-Shot" }));
        addParameter (sync, "Sync", 0,
                      [this] (float v) { return getTempoDivisionText (project().flipTempoSyncDelays ? 1 - v : v); });
        addParameter (legatoRetrigger, "TrueLegato Retrigger", 0, LegatoRetrigger::text());
    }

    /** A quarter to four times. */
    static float timeScaleAt (float v) { return std::exp2 (4 * v - 2); }

    void useDivisionsWithOff()
    {
        useOwnTempoDivisions ([] (auto& list) { list.addDivision (TempoSyncDivisionsManager::offMarker); });
    }

    bool setProgramState (picojson::value const& in, bool full) override
    {
        useDivisionsWithOff();
        return EnvelopeType::setProgramState (in, full);
    }

    struct Outline : Ostrak::EnvelopeSampleProvider
    {
        Outline (VtoExtendedEnvelope& owner, int numPoints)
            : EnvelopeSampleProvider (numPoints, owner.changeCounter), type (owner)
        {
            updateStageFractions();
        }

        float shape (int stage, float x) override
        {
            float const bend = -8 * type.getParameter (stage == releaseStage ? releaseCurve : attackCurve + stage);
            return bend != 0 && stage != sustainStage ? std::expm1 (bend * x) / std::expm1 (bend) : x;
        }

        StageTimes getStageTimes() override
        {
            auto const seconds = [this] (int i)
            { return type.drawnSeconds (stages[i].time, type.settings.*stages[i].milliseconds); };

            return { seconds (0), seconds (1), seconds (2), seconds (3), -1, seconds (4) };
        }

        float getSustainLevel() override { return type.getParameter (sustain); }
        float getPeakLevel() override { return type.getParameter (decay1Level); }

        VtoExtendedEnvelope& type;
    };

    Ostrak::SampleProvider* getWaveformProvider (int, int numPoints, int) override
    {
        return new Outline (*this, numPoints);
    }

    struct Voice : TempoVoiceOf<VtoExtendedEnvelope>
    {
        using TempoVoiceOf::TempoVoiceOf;

        void start() override
        {
            envelope = {};
            output = 0;
            TempoVoiceOf::start();
        }

        void finishStart() override
        {
            TempoVoiceOf::finishStart();
            settingsApplied();

            if (modulator.processingLevel == 0)
                trigger();
        }

        void noteOff (uint8_t noteChannel, uint8_t noteKey, uint8_t releaseVelocity) override
        {
            TempoVoiceOf::noteOff (noteChannel, noteKey, releaseVelocity);

            if (modulator.processingLevel == 0)
                envelope.release();
        }

        void setNote (uint8_t newKey, uint8_t newVelocity, bool restored) override
        {
            TempoVoiceOf::setNote (newKey, newVelocity, restored);

            if (LegatoRetrigger::applies (paramValue (legatoRetrigger), restored))
                trigger();
        }

        void handleParameterChange (int index, float value) override
        {
            switch (index)
            {
                case decay1Level: envelope.holdLevel = value; return;
                case sustain: envelope.sustainLevel = value; return;
                case mode: envelope.mode = choose (value, 3); return;
                case retrigger: return setGate (value > 0.5f);
                case sync: followTempo(); break;
                default: break;
            }

            for (auto const& stage : stages)
            {
                if (index == stage.time || index == timeScale || index == sync)
                    updateLength (stage);
                else if (index == stage.curve)
                    updateStepRatio (stage);

                if (index == stage.time && modulator.tempoSyncOn)
                    followTempo();
            }
        }

        // A knob that stayed where it was may now mean another time.
        void settingsApplied() override { handleParameterChange (sync, paramValue (sync)); }

        // The stages together last as long as the division. A length takes this up when it is next worked out.
        void followTempo() override
        {
            float const division = modulator.getTempoSyncedSeconds (paramValue (sync));
            float total = 0;

            for (auto const& stage : stages)
                total += secondsOf (stage);

            bool const isSynced = division > 0 && total > 0;
            syncFactor = isSynced ? division / total : 1;
            loopBeats = isSynced ? division * modulator.getTempo() / 60 : 0;
        }

        void setGate (bool on)
        {
            if (! on)
                envelope.release();
            else if (! isEndingNote())
                trigger();
        }

        void trigger()
        {
            grid.begin (modulator);
            fitLoop();
            envelope.trigger();
        }

        // A loop in time with the song has whole ticks as well.
        void fitLoop()
        {
            if (! loopsWithSong())
                return;

            updateLengths();
            fitStages (DadsrEnvelope::delayStage, grid.nextStep (beatsOfLoop()),
                       &envelope.length[DadsrEnvelope::attackStage]);
        }

        // The tempo has changed or the song has jumped: the running stage and those to come end elsewhere.
        void refitLoop()
        {
            auto& rest = envelope.remaining;
            int64_t const planned = rest, lengthBefore = envelope.length[envelope.stage];
            updateLengths();
            rest = rest * envelope.length[envelope.stage] / std::max<int64_t> (lengthBefore, 1);
            fitStages (envelope.stage + 1, grid.restOfStep (beatsOfLoop()) - 1 - rest, &rest);
            envelope.step *= (float) planned / (float) std::max<int64_t> (rest, 1);
        }

        // From the first of these stages on there are so many ticks. What the lengths lack or have too much goes to the
        // longest, which may be one that has begun: a short one would be gone.
        void fitStages (int first, int64_t ticks, int64_t* longest)
        {
            for (auto const& stage : stages)
            {
                auto& length = envelope.length[stage.place];

                if (stage.place < first || (stage.time == delay && length == 0)) // which alone can be left out
                    continue;

                ticks -= length + 1;

                if (length > *longest)
                    longest = &length;
            }

            *longest = std::max<int64_t> (*longest + ticks, 0);
        }

        void updateLengths()
        {
            for (auto const& stage : stages)
                updateLength (stage);
        }

        float beatsOfLoop() const { return loopBeats * timeScaleAt (paramValue (timeScale)); }
        bool loopsWithSong() const { return envelope.mode == DadsrEnvelope::loopMode && beatsOfLoop() > 0; }

        // A stage of L long ticks takes L + 1: the first gives the value it started from.
        void updateModulation() override
        {
            bool hasMoved = loopBeats > 0 && grid.tick (modulator) && loopsWithSong();

            if (hasMoved) // and a loop keeps to the song whether or not "Tempo sync" is on
                followTempo();

            if (envelope.remaining < 0)
            {
                if (envelope.stage == DadsrEnvelope::releaseStage && envelope.gate)
                {
                    fitLoop();
                    hasMoved = false;
                }

                envelope.nextStage();
            }

            if (hasMoved && envelope.gate)
                refitLoop();

            if (envelope.stage == DadsrEnvelope::sustainStage)
            {
                output = envelope.value = envelope.sustainLevel;
                return;
            }

            output = envelope.value = envelope.target - (float) envelope.remaining * envelope.step;
            envelope.step *= envelope.stepRatio;
            --envelope.remaining;
        }

        float getModulationValue (int index) override { return outputAt (index, output, envelope.stage); }

        bool isFinished() override
        {
            bool const isReleased = ! envelope.gate && envelope.stage == DadsrEnvelope::releaseStage && output == 0;
            return TempoVoiceOf::isFinished() || isReleased;
        }

        float secondsOf (Stage const& stage) const
        {
            return (modulator.settings.*stage.milliseconds).at (paramValue (stage.time)) * 0.001f;
        }

        void updateLength (Stage const& stage)
        {
            int const ticks = modulator.ticksIn (secondsOf (stage) * timeScaleAt (paramValue (timeScale)) * syncFactor);
            envelope.length[stage.place] = ticks > 0 ? ticks + modulator.ticksPerLongTick() - 1 : 0;
            updateStepRatio (stage);
        }

        // The step shrinks by this at every tick; over a long stage by e^-25 in all, at the full curve.
        void updateStepRatio (Stage const& stage)
        {
            if (stage.stepRatio == nullptr)
                return;

            int const perLongTick = modulator.ticksPerLongTick();
            auto const longTicks = std::max<int64_t> (envelope.length[stage.place] / perLongTick, 100);
            float const ratio = 1 - 25 * paramValue (stage.curve) / (float) longTicks;
            envelope.*stage.stepRatio = perLongTick > 1 ? std::pow (ratio, 1 / (float) perLongTick) : ratio;
        }

        DadsrEnvelope envelope;
        SongGrid grid;
        float output = 0, syncFactor = 1, loopBeats = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    ExtendedSettings settings;
};

} // namespace

VtoModulator* newExtendedEnvelope (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoExtendedEnvelope (instrument, name, info);
}

} // namespace Vto
