// "@TapeStop": a loop of tape that records all the time, and a play head that can fall behind the record head.
//
// Every motion is a change of the distance between the two heads. Where it grows by 1 with each frame the play head
// stands still on the tape; by less, it plays slow; by more, backwards; where it shrinks, fast.
#include "engine/dsp/DelayLine.h"
#include "engine/dsp/Shapers.h"
#include "engine/framework/Eights.h"
#include "engine/instrument/StereoBuffers.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

struct TapeStopSettings : Settings
{
    float minDelayTime = 1, maxDelayTime = 60; // ms of a stop or start at 0 and 1; the tape is as long as the latter
    float maxRevSpeed = 10;                    // times normal speed
    float maxFFSpeed = 11;                     // on top of normal speed

    TapeStopSettings()
    {
        add ("minDelayTime", minDelayTime);
        add ("maxDelayTime", maxDelayTime);
        add ("maxRevSpeed", maxRevSpeed);
        add ("maxFFSpeed", maxFFSpeed);
        addTransportClearing();
    }

    PowerLaw milliseconds() const { return { minDelayTime, maxDelayTime }; }
    PowerLaw rewindSpeeds() const { return { 1, maxRevSpeed }; }
    PowerLaw forwardSpeeds() const { return { 1.25f, 1 + maxFFSpeed }; }

    void afterReading (picojson::value const&) override
    {
        constexpr float shortestMs = 0.1f, longestMs = 10 * 60 * 1000, fastest = 1e6f;

        minDelayTime = std::clamp (minDelayTime, shortestMs, longestMs);
        maxDelayTime = std::clamp (maxDelayTime, 0.0f, longestMs);
        maxRevSpeed = std::clamp (maxRevSpeed, 0.0f, fastest);
        maxFFSpeed = std::clamp (maxFFSpeed, 0.0f, fastest);
    }
};

/** Two tracks under a record head that passes one sample with every frame, whatever the play head does. */
class Tape
{
public:
    enum class RecordMode
    {
        off,
        overdub,
        overwrite
    };

    void resize (int frames)
    {
        left.resize (frames);
        right.resize (frames);
    }

    void erase()
    {
        left.clear();
        right.clear();
    }

    /** How far the play head can fall behind. */
    double reach() const { return left.size() - 1; }

    void record (Stereo x)
    {
        left.write (magnetise (left.oldest(), x[0]));
        right.write (magnetise (right.oldest(), x[1]));
    }

    void record (float** in, int offset, int frames)
    {
        if (recordMode == RecordMode::overwrite && hysteresis == 0 && ! saturate)
        {
            replace (left, in[0] + offset, frames);
            replace (right, in[1] + offset, frames);
            return;
        }

        for (int i = offset; i < offset + frames; ++i)
            record ({ in[0][i], in[1][i] });
    }

    /** At no distance the play head sits right behind the record head. */
    Stereo play (double distance) const { return { left.read (distance + 1), right.read (distance + 1) }; }

    RecordMode recordMode = RecordMode::overwrite;
    float hysteresis = 0; // the share of the old sound that survives overwriting
    bool saturate = false;

private:
    /** What `magnetise` does where nothing of the old sound survives. */
    static void replace (DelayLine& track, float const* samples, int frames)
    {
        track.write (frames,
                     [=] (float* place, int first, int count) { Ostrak::copyFinite (samples + first, place, count); });
    }

    float magnetise (float old, float x) const
    {
        if (recordMode == RecordMode::off)
            return old;

        float const y = recordMode == RecordMode::overdub ? old + x : mix (x, old, hysteresis);

        if (! std::isfinite (y)) // it would go round the loop for ever
            return 0;

        return saturate ? softClip (y) : y;
    }

    DelayLine left, right;
};

class VtoTapeStop : public VtoEffect, public VtoQmodSource
{
public:
    class Voice;

    enum
    {
        active = firstOwnParameter,
        stopTime,
        startTime,
        linearMode,
        rewind,
        rewindAcceleration,
        maxRewindSpeed,
        fastForward,
        fastForwardAcceleration,
        maxFastForwardSpeed,
        hysteresis,
        onRewindEnd,
        onFastForwardEnd,
        recordMode,
        saturate
    };

    VtoTapeStop (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (active, "Active", 0, Ostrak::formatOnOff);
        addTime (stopTime, "Stop Time");
        addTime (startTime, "Start Time");
        addParameter (linearMode, "Linear Mode", 1, Ostrak::formatOnOff);
        addParameter (rewind, "Rewind", 0, Ostrak::formatOnOff);
        addParameter (rewindAcceleration, "Rewind Acceleration", 1);
        addSpeed (maxRewindSpeed, "Max Rewind Speed", &TapeStopSettings::rewindSpeeds);
        addParameter (fastForward, "Fast Forward", 0, Ostrak::formatOnOff);
        addParameter (fastForwardAcceleration, "Fast Forward Acceleration", 1);
        addSpeed (maxFastForwardSpeed, "Max Fast Forward Speed", &TapeStopSettings::forwardSpeeds);
        addParameter (hysteresis, "Hysteresis");
        addParameter (onRewindEnd, "On Rewind End", 0,
                      choiceText ({ "Stop", "Fast Forward", "Keep Going", "Play Delayed" }));
        addParameter (onFastForwardEnd, "On Fast Forward End", 0,
                      choiceText ({ "Playthrough", "Rewind", "Keep Going" }));
        addParameter (recordMode, "Record Mode", 1, choiceText ({ "OFF", "Overdub", "Overwrite" }));
        addParameter (saturate, "Saturate", 0, Ostrak::formatOnOff);
    }

    void transportStarted() override
    {
        VtoEffect::transportStarted();
        finishStops();
    }
    void transportStopped() override
    {
        VtoEffect::transportStopped();
        finishStops();
    }

    float secondsAt (float v) const { return settings.milliseconds().at (v) * 0.001f; }
    static float accelerationAt (float v) { return mix (0.01f, 1, v); }

    Ostrak::IVoiceManager* createVoiceManager() override;

    TapeStopSettings settings;
    size_t const speedValue = addQmodValue ("Speed", 1), positionValue = addQmodValue ("Position", 0);

private:
    void finishStops();

    void addTime (int index, std::string const& name)
    {
        auto& time = addParameter (index, name, 1, [this] (float v) { return Ostrak::formatTime (secondsAt (v)); });
        time.fromText = [this] (std::string const& text) { return timeFromText (settings.milliseconds(), text); };
    }

    void addSpeed (int index, std::string const& name, PowerLaw (TapeStopSettings::*speeds)() const)
    {
        auto const law = [this, speeds] { return (settings.*speeds)(); };
        auto& speed =
            addParameter (index, name, 0, [law] (float v) { return "x" + Ostrak::formatTwoDecimals (law().at (v)); });
        speed.fromText = [law] (std::string const& text) { return law().valueOf (firstNumberIn (text)); };
    }
};

/** The transport. Switches request a motion, which begins with the next piece; a motion that ends hands its last frame
    and the rest of the piece to the next one. */
class VtoTapeStop::Voice : public DryWetRampVoice
{
public:
    explicit Voice (VtoTapeStop* e) : DryWetRampVoice (e), effect (*e) {}

    void prepare() override { tape.resize (framesIn (effect.secondsAt (1))); }

    void clearState() override
    {
        tape.erase();
        motion = requested = Motion::playthrough;
        distance = lag = 0;
        crossfade = 0;

        // A host sends no value twice, so a switch that is on must stop the fresh tape too. A note begins running.
        bool const belongsToNote = effect.processingLevel == 0;
        stopIsPending = isOn (active) && ! belongsToNote;

        if (stopIsPending)
            requested = Motion::stopping;
    }

    // What a note's modulation switches on acts on the fresh tape.
    void finishStart() override
    {
        DryWetRampVoice::finishStart();

        for (int index : { active, rewind, fastForward })
            if (isModulated (index))
                handleParameterChange (index, paramValue (index));
    }

    /** For a stop that nobody hears. */
    void finishStop()
    {
        if (requested != Motion::stopping)
            return;

        motion = requested = Motion::stopped;
        distance = lag = 0;
    }

    void forgetSound() override {} // a tape keeps what is on it

    void noteOff (uint8_t, uint8_t, uint8_t) override {} // nor is it released

    void handleParameterChange (int index, float value) override
    {
        switch (index)
        {
            case active: followStopSwitch(); break;
            case rewind:
            case fastForward: followWindingSwitch (index); break;
            case hysteresis: tape.hysteresis = value; break;
            case recordMode: tape.recordMode = (Tape::RecordMode) choose (value, 3); break;
            case saturate: tape.saturate = isOn (saturate); break;
            default: break;
        }
    }

    bool process (float** in, float** out, int offset, int frames) override
    {
        Piece piece { in, out, offset, offset + frames };
        stopIsPending = false;

        do
        {
            if (requested != motion)
                begin (requested);

            render (piece);
        } while (piece.frame < piece.end);

        publish();
        return true;
    }

private:
    enum class Motion
    {
        playthrough,
        stopped,
        stopping,
        starting,
        rewinding,
        fastForwarding,
        playingDelayed
    };

    /** The frames that are still to be rendered. */
    struct Piece
    {
        float **in, **out;
        int frame, end;
    };

    bool isOn (int parameter) const { return paramValue (parameter) > 0.5f; }
    int framesIn (float seconds) const { return (int) (seconds * effect.getSampleRate()); }

    // What the switches ask for

    void followStopSwitch()
    {
        stopIsPending = isOn (active);
        requested = stopIsPending ? motionOnStop() : motionOnStart();
    }

    // Where a wind ends on the bar line on which a stop begins, the stop is what was meant.
    void followWindingSwitch (int index)
    {
        stopIsPending = stopIsPending && ! isOn (index);

        if (! stopIsPending)
            requested = motionOnWinding();
    }

    Motion motionOnStop() const { return motion == Motion::stopped ? Motion::stopped : Motion::stopping; }

    Motion motionOnStart() const
    {
        switch (motion)
        {
            case Motion::stopped:
            case Motion::stopping:
            case Motion::starting: return Motion::starting;
            case Motion::rewinding: return Motion::playingDelayed;
            default: return Motion::playthrough;
        }
    }

    Motion motionOnWinding() const
    {
        return isOn (rewind) ? Motion::rewinding : isOn (fastForward) ? Motion::fastForwarding : Motion::playingDelayed;
    }

    // Beginning a motion. Times and accelerations are taken here, once.

    void begin (Motion next)
    {
        switch (next)
        {
            case Motion::playthrough: distance = lag = 0; break;
            case Motion::stopped:
            case Motion::playingDelayed: lag = 0; break;
            case Motion::stopping: beginStop(); break;
            case Motion::starting: beginStart(); break;
            case Motion::rewinding: beginWinding (accelerationAt (paramValue (rewindAcceleration))); break;
            case Motion::fastForwarding: beginWinding (-accelerationAt (paramValue (fastForwardAcceleration))); break;
        }
        motion = next;
    }

    // A stop and a start take over from each other where they stand, so the tape can be caught half-way.
    void beginStop()
    {
        if (motion == Motion::playthrough)
            distance = lag = 0;

        lag = std::max (lag, 0.0); // out of a fast forward it brakes from normal speed
        lagStep = stepToTake (stopTime);
    }

    void beginStart()
    {
        if (motion == Motion::stopped)
        {
            distance = 0;
            lag = 1;
        }
        lagStep = -stepToTake (startTime);
    }

    void beginWinding (float acceleration)
    {
        lag = 1;
        lagStep = acceleration;
    }

    double stepToTake (int timeParameter) const
    {
        return 1.0 / std::max (framesIn (effect.secondsAt (paramValue (timeParameter))), 1);
    }

    // Rendering

    void render (Piece& piece)
    {
        switch (motion)
        {
            case Motion::playthrough: return renderPlaythrough (piece);
            case Motion::stopped: return renderRest (piece, [] (Stereo) { return Stereo (0); });
            case Motion::stopping: return renderMoving<&Voice::brake> (piece);
            case Motion::starting: return renderMoving<&Voice::runUp> (piece);
            case Motion::rewinding: return renderMoving<&Voice::windBack> (piece);
            case Motion::fastForwarding: return renderMoving<&Voice::windOn> (piece);
            case Motion::playingDelayed: return renderMoving<&Voice::keepDistance> (piece);
        }
    }

    /** Records the rest of the piece, and puts out what the function makes of each frame. */
    template <class Output>
    void renderRest (Piece& piece, Output output)
    {
        forEachFrame (piece.in, piece.out, piece.frame, piece.end - piece.frame,
                      [&] (Stereo x)
                      {
                          tape.record (x);
                          return output (x);
                      });
        piece.frame = piece.end;
    }

    // A start leaves the play head behind the live signal, so the output fades from the one to the other.
    void renderPlaythrough (Piece& piece)
    {
        constexpr float decayPerFrame = 0.999f, inaudible = 1e-16f;

        if (crossfade <= inaudible)
        {
            distance = 0;
            int const frames = piece.end - piece.frame;
            tape.record (piece.in, piece.frame, frames);
            copyStereo (StereoAt (piece.in, piece.frame), StereoAt (piece.out, piece.frame), frames);
            piece.frame = piece.end;
            return;
        }

        renderRest (piece,
                    [&] (Stereo x)
                    {
                        Stereo const y = x * (1 - crossfade) + tape.play (distance) * crossfade;
                        crossfade = crossfade > inaudible ? crossfade * decayPerFrame : 0;
                        return y;
                    });
    }

    /** Plays the tape for as long as the step, which moves the head by one frame, answers true. */
    template <bool (Voice::*step)()>
    void renderMoving (Piece& piece)
    {
        LinearRamp& share = wet();
        bool const fadesWithSpeed = motion == Motion::stopping || motion == Motion::starting;

        for (int& i = piece.frame; i < piece.end && (this->*step)(); ++i)
        {
            Stereo const x (piece.in[0][i], piece.in[1][i]);
            tape.record (x);

            // The dry share fades with the tape, since a standstill is silent.
            Stereo const y = (x + (tape.play (distance) - x) * share.next()) * (fadesWithSpeed ? headLevel() : 1.0f);
            piece.out[0][i] = y[0];
            piece.out[1][i] = y[1];
        }
    }

    /** A standing tape induces nothing in the head. The eighth power keeps the level up until shortly before. */
    float headLevel() const
    {
        double const second = lag * lag, fourth = second * second;
        return (float) (1 - fourth * fourth);
    }

    // One frame of each motion; false when the motion has ended instead

    bool brake()
    {
        lag = std::min (lag + lagStep, 1.0);
        fallBehind (isOn (linearMode) ? lag : cube (lag));

        if (lag < 1)
            return true;

        distance = lag = 0;
        motion = requested = Motion::stopped;
        return false;
    }

    bool runUp()
    {
        lag = std::max (lag + lagStep, 0.0);
        fallBehind (isOn (linearMode) ? lag : 1 - cube (1 - lag));

        if (lag > 0)
            return true;

        crossfade = wet().value;
        motion = requested = Motion::playthrough;
        return false;
    }

    bool windBack()
    {
        static constexpr Motion endings[] { Motion::stopped, Motion::fastForwarding, Motion::rewinding,
                                            Motion::playingDelayed };

        lag += lagStep;

        if (double const topLag = 1 + effect.settings.rewindSpeeds().at (paramValue (maxRewindSpeed)); lag >= topLag)
            cruiseAt (topLag);

        distance += lag;

        if (distance < tape.reach())
            return true;

        requested = endings[choose (paramValue (onRewindEnd), (int) std::size (endings))];
        bool const staysAtEnd = requested == Motion::stopped || requested == Motion::fastForwarding;
        distance = staysAtEnd ? tape.reach() : std::fmod (distance, tape.reach());
        return requested == motion;
    }

    bool windOn()
    {
        static constexpr Motion endings[] { Motion::playthrough, Motion::rewinding, Motion::fastForwarding };

        lag += lagStep;

        if (double const topLag = 1 - effect.settings.forwardSpeeds().at (paramValue (maxFastForwardSpeed));
            lag <= topLag)
            cruiseAt (topLag);

        distance += lag;

        if (distance > 0)
            return true;

        requested = endings[choose (paramValue (onFastForwardEnd), (int) std::size (endings))];
        distance = requested == Motion::fastForwarding ? tape.reach() + std::fmod (distance, tape.reach()) : 0;
        return requested == motion;
    }

    bool keepDistance() { return true; }

    void fallBehind (double frames) { distance = std::min (distance + frames, tape.reach()); }

    void cruiseAt (double topLag)
    {
        lag = topLag;
        lagStep = 0;
    }

    static double cube (double x) { return x * x * x; }

    // What modulators and the editor see

    void publish()
    {
        double const speed = motion == Motion::stopped ? 0 : 1 - lag;
        double const position = motion == Motion::playthrough ? 0 : distance / tape.reach();
        effect.values[effect.speedValue] = (float) std::clamp (speed, 0.0, 1.0);
        effect.values[effect.positionValue] = (float) std::clamp (position, 0.0, 1.0);
    }

    VtoTapeStop& effect;
    Tape tape;
    Motion motion = Motion::playthrough, requested = Motion::playthrough;
    bool stopIsPending = false; // "Active" has asked for a stop since the last piece

    // Doubles: eight seconds at 192 kHz are more steps than a float can count in fractions.
    double distance = 0;         // frames from the play head to the record head
    double lag = 0, lagStep = 0; // 0 at normal speed, 1 standing, 2 at normal speed backwards, negative when fast
    float crossfade = 0;         // the tape's share of the output after a start
};

Ostrak::IVoiceManager* VtoTapeStop::createVoiceManager() { return makeVoices<Voice> (this); }

// While the host stands there is nothing to slow down, and no brake is heard when it plays on.
void VtoTapeStop::finishStops()
{
    if (clearsOnTransportStart() || clearsOnTransportStop())
        forEachVoice ([] (VtoVoice& voice) { static_cast<Voice&> (voice).finishStop(); });
}

} // namespace

VtoEffect* newTapeStop (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoTapeStop (instrument, name, info);
}

} // namespace Vto
