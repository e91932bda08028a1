// "lSTEP": a loop of up to sixteen levels that glide into one another, and an output for each step.
#include "engine/dsp/SegmentEnvelope.h"
#include "engine/modulators/ModulatorType.h"
#include "engine/modulators/SongGrid.h"

namespace Vto
{
namespace
{

// Plays a loop of levels as a control signal, in free time or in step with the song. Parameter
// changes go into the voice's segment envelope, while the length of a step comes from
// followTempo(), which measures it in ticks and, with tempo sync, in beats. On each update,
// updateModulation() first fits the running step to the song's grid and only then advances the
// envelope, whose level getModulationValue() hands to the outputs. Once the gate is off, the steps
// no longer keep to the song.
constexpr int fewestSteps = 2, mostSteps = 16;

/** A line at 0, the quintic smootherstep at 0.5, and from there ever closer to a jump in the middle. */
float stepShape (float x, float smooth)
{
    // Steepness stays at 1 up to a smooth of 0.5, where the mix below is complete, and then climbs
    // to 6. At 6 the whole glide fits between x = 5/12 and x = 7/12, with h clamped flat on either
    // side.
    float const steepness = std::max (10 * smooth - 4, 1.0f);
    float const h = std::clamp ((2 * x - 1) * steepness, -1.0f, 1.0f), squared = h * h;
    float const eased = 0.5f + 0.5f * h * (1.875f - squared * (1.25f - 0.375f * squared));
    return mix (x, eased, std::min (2 * smooth, 1.0f));
}

struct StepperSettings : Settings
{
    PowerLaw milliseconds { 50, 2000, 2 }; // of a step; "Speed" runs through it backwards

    StepperSettings()
    {
        add ("minTimeMs", milliseconds.min);
        add ("maxTimeMs", milliseconds.max);
    }
};

class VtoStepModulator : public ModulatorType
{
public:
    // The sixteen levels must stay one block directly before retrigger, as handleParameterChange()
    // finds a step by its distance from firstLevel.
    enum
    {
        speed = firstOwnParameter,
        smooth,
        numSteps,
        firstLevel,
        retrigger = firstLevel + mostSteps
    };

    VtoStepModulator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info, numbered ("Step ", 1, mostSteps, { "Seq" }))
    {
        useSettings (settings);

        addParameter (speed, "Speed", 0,
                      [this] (float v) { return secondsText (*this, 1 - v, settings.milliseconds); });
        addParameter (smooth, "Smooth");
        addParameter (numSteps, "NumSteps", 0, [] (float v) { return std::to_string (numStepsAt (v)); });

        // Levels count from 0 and outputs from 1, so "Level0" is what "Step 1" puts out.
        for (int step = 0; step < mostSteps; ++step)
            addParameter (firstLevel + step, "Level" + std::to_string (step));

        addParameter (retrigger, "Retrigger", 0, Ostrak::formatOnOff).acts = true;

        // A function, because the settings can move both ends, while the range of "NumSteps" below
        // is fixed.
        parameters[speed].range = [this] { return std::pair (settings.milliseconds.min, settings.milliseconds.max); };
        parameters[speed].fromDisplay = [this] (float shown)
        { return 1 - std::min (settings.milliseconds.valueOf (shown), 1.0f); };
        parameters[numSteps].range = std::pair ((float) fewestSteps, (float) mostSteps);
        // Fractions are dropped: 8.7 is taken as 8 and gives 6/14, which numStepsAt() turns back
        // into 8.
        parameters[numSteps].fromDisplay = [] (float shown)
        { return (std::trunc (shown) - fewestSteps) / (mostSteps - fewestSteps); };
    }

    static int numStepsAt (float v) { return fewestSteps + nearest (v * (mostSteps - fewestSteps)); }

    bool canBeMainEnvelope() override { return true; }

    struct Voice : TempoVoiceOf<VtoStepModulator>
    {
        using TempoVoiceOf::TempoVoiceOf;

        void start() override
        {
            sequence.ticksPerLongTick = modulator.ticksPerLongTick();
            TempoVoiceOf::start();
            restart();
        }

        // Round its loop, the steps would hold a released note for ever.
        void noteOff (uint8_t noteChannel, uint8_t noteKey, uint8_t releaseVelocity) override
        {
            TempoVoiceOf::noteOff (noteChannel, noteKey, releaseVelocity);

            // Only the main envelope has to end with the note; in any other role the loop runs on.
            // The gate check keeps a second note-off from releasing again.
            if (modulator.isMainEnvelope() && sequence.isGateOn())
                sequence.release();
        }

        // The running step was measured in other ticks.
        void setSampleRate (float rate) override
        {
            TempoVoiceOf::setSampleRate (rate);

            if (sequence.isGateOn())
                restart();
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == speed)
                followTempo();
            else if (index == smooth)
                sequence.curves.fill (value);
            else if (index == numSteps)
                sequence.loopEnd = numStepsAt (value);
            else if (index >= firstLevel && index < retrigger)
                sequence.setSegmentLevel (index - firstLevel, value);
            else if (index == retrigger)
                setGate (sequence, value > 0.5f, [this] { restart(); });
        }

        // Other ends of the time range give the same "Speed" another step length.
        void settingsApplied() override { followTempo(); }

        // Setting even the same length again would draw out the end of the running step.
        void followTempo() override
        {
            float const seconds = secondsAt (modulator, 1 - paramValue (speed), modulator.settings.milliseconds);
            int const ticks = modulator.ticksIn (seconds);
            // Half a second at 120 beats a minute is one beat. Without tempo sync the 0 stands for
            // free time.
            float const beats = modulator.tempoSyncOn ? seconds * modulator.getTempo() / 60 : 0;
            bool const keptToSong = std::exchange (stepBeats, beats) > 0;

            // A voice already in time with the song leaves the change to updateModulation(). One
            // that has just joined the song ends its running step on the grid. In free time, all
            // segments share one length, so lengths[0] speaks for the rest.
            if (keepsToSong() && keptToSong)
                hasNewLength = true; // its place in the song is known only from the tick on
            else if (keepsToSong())
                sequence.endSegmentIn (beginOnGrid());
            else if (ticks != sequence.lengths[0])
                for (int segment = 0; segment < (int) sequence.lengths.size(); ++segment)
                    sequence.setSegmentLength (segment, ticks);
        }

        void updateModulation() override
        {
            bool hasMoved = std::exchange (hasNewLength, false);

            // Depends on stepBeats alone, so the grid is ticked even after the gate has closed.
            if (stepBeats > 0)
                hasMoved |= grid.tick (modulator);

            if (keepsToSong())
            {
                // Asked before tick(), so that the new length is in place when the envelope moves
                // on to the next step. A change in mid-step only shifts the end of the running
                // one.
                if (sequence.isSegmentEnding())
                    sequence.lengths.fill (grid.nextStep (stepBeats));
                else if (hasMoved)
                    sequence.endSegmentIn (1 + grid.restOfStep (stepBeats)); // this tick counts as well
            }

            level = sequence.tick();
        }

        float getModulationValue (int output) override
        {
            // In the third step, segment 2, outputs 0 and 3 carry the level and the others give 0.
            // The bound keeps the release segment from counting as a step.
            return output == 0 || (output <= mostSteps && output == sequence.currentSegment() + 1) ? level : 0;
        }

        bool isFinished() override { return sequence.isFinished(); }

        bool keepsToSong() const { return stepBeats > 0 && sequence.isGateOn(); }

        void restart()
        {
            level = 0;

            // The lengths must be there before trigger() begins the first step. In free time those
            // set by followTempo() still hold.
            if (stepBeats > 0)
                sequence.lengths.fill (beginOnGrid());

            sequence.trigger();
        }

        // Begins the grid anew, so it is meant for a fresh start or for joining the song, not for
        // a change of length while in time.
        int beginOnGrid()
        {
            grid.begin (modulator);
            return grid.nextStep (stepBeats);
        }

        SegmentEnvelope<mostSteps + 1, stepShape> sequence; // the steps and a release
        SongGrid grid;
        float level = 0, stepBeats = 0; // 0: the steps don't follow the song
        bool hasNewLength = false;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    StepperSettings settings;
};

} // namespace

VtoModulator* newStepper (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoStepModulator (instrument, name, info);
}

} // namespace Vto
