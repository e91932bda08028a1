// "lFreeDrawStepper": plays a curve that was recorded from "Input", once, in a loop, or at the place "Phase" says.
#include "engine/modulators/ModulatorType.h"
#include "engine/modulators/steps/RecordedCurve.h"
#include "engine/plugins/Curve.h"
#include "engine/plugins/Links.h"

#include <chrono>

namespace Vto
{
namespace
{

// Records the movements of "Input" into a curve of 512 points and lets voices play it back.
// Recording runs through setParameter: "Record" arms it, the next "Input" starts at the first
// point, and later ones draw on by the time that has passed. The voices share that curve, but each
// has its own playhead, which moves at the speed of "Time" and "Speed x" or, as a slave, is placed
// by "Phase". Starts, stops and bypasses can jump to a value chosen in the settings.
struct FreedrawSettings : Settings
{
    /** What a start, a stop or a bypass jumps to. */
    enum Jump
    {
        nowhere,
        toZero,
        toOne,
        toFirstPoint,
        toLastPoint,
        toPointAtPhase,
        toPointAfterPhase
    };

    float minFreq = 0.1f, maxFreq = 20; // Hz with "Time" at 1 and 0
    int64_t startJump = nowhere, releaseJump = nowhere, bypassJump = nowhere;
    bool triggerAtStartup = true;

    FreedrawSettings()
    {
        add ("minFreq", minFreq);
        add ("maxFreq", maxFreq);
        add ("startJumpMode", startJump);
        add ("releaseJumpMode", releaseJump);
        add ("bypassJumpMode", bypassJump);
        add ("triggerAtStartup", triggerAtStartup);
    }

    // From the shortest cycle to the longest: with the default frequencies 1000 / 20 = 50 ms to
    // 1000 / 0.1 = 10000 ms. The lower limit on the frequency keeps a setting of 0 from dividing
    // by zero.
    PowerLaw milliseconds() const
    {
        constexpr float slowestHz = 1e-4f;
        return { 1000 / std::max (maxFreq, slowestHz), 1000 / std::max (minFreq, slowestHz), 2 };
    }
};

// The order must match the texts of the "Loop" parameter, since the knob's value is turned into
// one of these numbers.
enum LoopMode
{
    once,
    playThrough, // once, and "Retrigger" going off does not stop it
    forward,
    pingPong,
    numLoopModes
};

class VtoFreedrawCurve : public ModulatorType, public DrawnCurve
{
public:
    enum
    {
        time = firstOwnParameter,
        retrigger,
        record,
        input,
        loop,
        phase,
        speedMultiplier,
        unused,
        slaveMode
    };

    static constexpr int size = RecordedCurve::size, lastPoint = RecordedCurve::lastPoint;

    VtoFreedrawCurve (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info, { "Freedraw", "Playhead" }),
          DrawnCurve (static_cast<VtoPlugin&> (*this))
    {
        useSettings (settings);

        addParameter (time, "Time", 0.5f, [this] (float v) { return secondsText (*this, v, settings.milliseconds()); });
        addParameter (retrigger, "Retrigger").acts = true;
        addParameter (record, "Record");
        addParameter (input, "Input");
        addParameter (loop, "Loop", 0, choiceText ({ "OFF", "Playthrough", "Forward", "PingPong" }));
        addParameter (phase, "Phase");
        addParameter (speedMultiplier, "Speed x", 0.5f, speedFactorText);
        addParameter (unused, "Unused", 0.5f);
        addParameter (slaveMode, "Slave Mode");
    }

    // A preset is a curve: it leaves the knobs alone.
    bool saveParametersWithProgram() override { return false; }
    bool saveParametersWithState() override { return true; }

    void getProgramState (picojson::value& out, bool full) override
    {
        ModulatorType::getProgramState (out, full);
        Ostrak::makeObject (out)["steps"] = curve.points.toJson();
    }

    // The curve comes first, since voices jump to its points as they hear of the settings.
    bool setProgramState (picojson::value const& in, bool full) override
    {
        // Refused before anything is touched, so the present curve survives a state that is no
        // object.
        if (! in.is<picojson::object>())
            return false;

        RenderHold const hold (instrument);
        curve.points.fromJson (Ostrak::getMember (in, "steps"));

        loading = true;
        bool const accepted = ModulatorType::setProgramState (in, full);
        // This goes through setParameter below, which disarms as well, so a loaded program doesn't
        // go on recording.
        setParameter (record, 0);
        loading = false;
        return accepted;
    }

    void setParameter (int index, float value) override
    {
        // The base class must store the value first, because the checks below read it back with
        // getParameter.
        ModulatorType::setParameter (index, value);

        // Switching "Record" on only arms: the curve stays as it is until "Input" moves. Switching
        // it off disarms again.
        if (index == record)
            armed = getParameter (record) == 1;
        else if (index == input && getParameter (record) == 1 && ! loading)
            recordInput();
    }

    std::string getWaveformName (int) override { return getName(); }
    int getNumModes() override { return 3; }
    std::string getModeName (int index) override { return index == 1 ? "Sinc" : index == 2 ? "Clip" : "Pwm"; }
    int getSelectedMode() override { return selectedMode; }

    void selectMode (int index) override
    {
        if (index >= 0 && index < getNumModes())
            selectedMode = index;
    }

    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        // Spreads the cycles evenly over the points asked for: one cycle on 256 points takes every
        // second point of the curve. Places beyond the end are wrapped by curve.at, and an empty
        // vector never reaches the division.
        for (size_t i = 0; i < points.size(); ++i)
            points[i] =
                curve.at (getParameter (phase) * lastPoint + (double) i * size * numCycles / (double) points.size());
    }

    // Gives the value that a jump rule stands for. With nowhere, or a number that is no rule, the
    // caller gets back the value it passed in.
    float jump (int64_t rule, float from)
    {
        switch (rule)
        {
            case FreedrawSettings::toZero: return 0;
            case FreedrawSettings::toOne: return 1;
            case FreedrawSettings::toFirstPoint: return curve.at (0);
            case FreedrawSettings::toLastPoint: return curve.at (lastPoint);
            case FreedrawSettings::toPointAtPhase: return curve.at (getParameter (phase) * lastPoint);
            // With "Phase" at 1 this is point 511 + 1 = 512, which wraps to the first point.
            case FreedrawSettings::toPointAfterPhase: return curve.at (getParameter (phase) * lastPoint + 1);
            default: return from;
        }
    }

    struct Voice : TempoVoiceOf<VtoFreedrawCurve>
    {
        using TempoVoiceOf::TempoVoiceOf;

        void start() override
        {
            stopped = slave = false;
            // Also sets the direction: followTempo copies the sign of the old step, and that of 0
            // is forward.
            increment = 0;
            TempoVoiceOf::start();
            output = modulator.jump (modulator.settings.startJump, 0);
        }

        void noteOn (uint8_t, uint8_t, uint8_t) override { playOrStop(); }

        void settingsApplied() override
        {
            // The frequency limits may have changed, and with them what "Time" means.
            followTempo();
            playOrStop();
        }

        void bypassChanged (bool isBypassed) override
        {
            // Here the value jumped to, 0 to 1, is a place on the curve: toOne puts the playhead
            // at 512. Leaving the bypass moves nothing.
            if (isBypassed && modulator.settings.bypassJump != FreedrawSettings::nowhere)
                position = size * modulator.jump (modulator.settings.bypassJump, (float) position / size);

            TempoVoiceOf::bypassChanged (isBypassed);
        }

        void handleParameterChange (int index, float value) override
        {
            // "Phase" needs no case here, since advance and followPhase read it at each update.
            if (index == time || index == speedMultiplier)
                followTempo();
            else if (index == retrigger)
                setGate (value > 0.5f);
            else if (index == loop)
                setLoopMode (choose (value, numLoopModes));
            else if (index == slaveMode)
                setSlave (value > 0.5f);
        }

        void followTempo() override
        {
            float const seconds = secondsAt (modulator, paramValue (time), modulator.settings.milliseconds());
            float const cycles = modulator.cyclesPerTick (speedFactor (paramValue (speedMultiplier)) / seconds);
            // Keeps the ticks of one long tick from covering more than half the curve, 256 points.
            float const most = 0.5f / (float) modulator.ticksPerLongTick();
            // Keeps the direction, so that turning "Time" doesn't send a ping-pong on its way back
            // forward again.
            increment = std::copysign (size * std::clamp (cycles, 0.0f, most), increment);
        }

        void updateModulation() override
        {
            // Asked before stopped, because a slave is marked as stopped all the while.
            if (slave)
                followPhase();
            else if (! stopped)
                advance();
        }

        float getModulationValue (int index) override { return index == 0 ? output : (float) position / size; }

        bool loops() const { return loopMode == forward || loopMode == pingPong; }

        void play()
        {
            stopped = false;
            // With nowhere the output stays where it was. Either way it lasts until the next
            // update reads the curve.
            output = modulator.jump (modulator.settings.startJump, output);
            position = 0;
        }

        void stop()
        {
            stopped = true;
            // A stopped voice no longer advances, so this value stays until it is started again,
            // unless the voice is a slave. The playhead stays where it is.
            output = modulator.jump (modulator.settings.releaseJump, output);
        }

        // Without "triggerAtStartup" a note goes through stop, with its release jump, and then
        // waits for "Retrigger" or a loop.
        void playOrStop() { modulator.settings.triggerAtStartup ? play() : stop(); }

        // Playing through, the stop is put off until the next start.
        void setGate (bool on)
        {
            // In the other modes this stops when the gate goes off. When playing through it stops
            // as the gate goes on, just before play: with a release jump to 0 and no start jump,
            // the new start then begins from 0.
            if (on == (loopMode == playThrough))
                stop();

            if (on)
                play();
        }

        void setLoopMode (int mode)
        {
            // Hearing the same mode again must not set a stopped curve going.
            if (std::exchange (loopMode, mode) == mode)
                return;

            // A loop runs without a trigger, from wherever the playhead is. The other modes leave
            // a stopped curve stopped.
            if (loops())
                stopped = false;

            // Only a ping-pong runs backwards, and a mode chosen on its way back has to play
            // forward.
            increment = std::abs (increment);
        }

        void setSlave (bool on)
        {
            if (std::exchange (slave, on) == on)
                return;

            // Let go, a former slave runs on if a loop is chosen. Otherwise it keeps the stop that
            // followPhase has set.
            if (on || loops())
                stopped = on;

            increment = std::abs (increment);
        }

        void advance()
        {
            position += increment;

            // Only a loop joins the curve's end to its start: elsewhere a glimpse of the other end would click.
            double const place = loopMode == forward ? position : std::clamp<double> (position, 0, lastPoint);
            // "Phase" shifts the place that is read, not the playhead, and curve.at wraps the sum.
            // So the ends below are those of the playhead, whatever the phase.
            output = modulator.curve.at (place + paramValue (phase) * size);

            if (position > 0 && position < size)
                return;

            if (loopMode == forward)
            {
                // Keeps what lies beyond the end: 515 becomes 3, so the loop doesn't lose time.
                position = RecordedCurve::wrap (position);
            }
            else if (loopMode == pingPong)
            {
                increment = -increment;

                if (modulator.tempoSyncOn) // what lies beyond the end counts, or it would leave the beat
                    position = position > 0 ? 2 * size - position : -position;
                else
                    position = position > 0 ? lastPoint : 0;
            }
            else
            {
                // Played once, the curve ends on its last point whatever "Phase" is, and holds it,
                // while the playhead returns to the start.
                stopped = true;
                output = modulator.curve.at (lastPoint);
                position = 0;
            }
        }

        // Neither a trigger nor a loop sets a slave running.
        void followPhase()
        {
            // Set at each update, since a trigger or a loop may have cleared it in the meantime.
            stopped = true;

            // In tempo sync "Phase" is spread over the beats of "Time": 0.5 with 4 beats and a
            // speed factor of 1 is 0.5 / 4 * 512 = point 64. Where there are no beats, 1 avoids a
            // division by zero.
            float const beats = modulator.tempoSyncOn ? modulator.getTempoSyncedBeats (paramValue (time)) : 1;
            float const cycle = speedFactor (paramValue (speedMultiplier)) * (beats > 0 ? beats : 1);
            position = RecordedCurve::wrap ((double) paramValue (phase) / cycle * size);
            output = modulator.curve.at (position);
        }

        double position = 0, increment = 0; // in points; the sign of the step is the direction
        float output = 0;
        int loopMode = once;
        bool stopped = false, slave = false;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    using Clock = std::chrono::steady_clock;

    // The curve takes as long to record as to play.
    void recordInput()
    {
        auto const now = Clock::now();
        // The exchange hands over the time of the last input and stores this one for the next, in
        // a single step.
        std::chrono::duration<double> const elapsed = now - lastInputTime.exchange (now);

        float const seconds = secondsBySwitchAt (getParameter (time), settings.milliseconds());
        // At 5.11 seconds and a speed factor of 1 a point lasts 0.01 seconds, so an input that
        // comes 0.1 seconds after the last one draws 10 points further.
        double const secondsPerPoint = seconds / speedFactor (getParameter (speedMultiplier)) / lastPoint;

        // The first input after arming sets the first point. The time elapsed before it says
        // nothing about the stroke and is ignored.
        if (armed.exchange (false))
            curve.begin (getParameter (input));
        else if (! curve.drawOn (elapsed.count() / secondsPerPoint, getParameter (input)))
            moveOwnParameter<record> (*this, 0);

        ++changeCounter;
    }

    FreedrawSettings settings;
    RecordedCurve curve;
    std::atomic<Clock::time_point> lastInputTime { Clock::time_point() };
    std::atomic<bool> armed { false };
    std::atomic<bool> loading { false }; // a stored "Input" is no stroke, even where "Record" was stored as on
    int selectedMode = 0;
};

} // namespace

VtoModulator* newFreedraw (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoFreedrawCurve (instrument, name, info);
}

} // namespace Vto
