// "@TapeStop": a loop of tape that records all the time, and a play head that can fall behind the record head.
//
// Every motion is a change of the distance between the two heads. Where it grows by 1 with each frame the play head
// stands still on the tape; by less, it plays slow; by more, backwards; where it shrinks, fast.
#include "engine/dsp/DelayLine.h"
#include "engine/dsp/Shapers.h"
#include "engine/dsp/Transitions.h"
#include "engine/framework/Eights.h"
#include "engine/instrument/StereoBuffers.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Links.h"

#include <array>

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

/** What the record head leaves on the tape of the sound that was there and the one that comes in. */
struct Recording
{
    enum Mode
    {
        off,
        overdub,
        overwrite
    };

    float operator() (float old, float x) const
    {
        if (mode == off)
            return old;

        float const y = mode == overdub ? old + x : mix (x, old, hysteresis);

        if (! std::isfinite (y)) // it would go round the loop for ever
            return 0;

        return saturate ? softClip (y) : mode == overdub ? magnetise (y) : y;
    }

    bool replacesAll() const { return mode == overwrite && hysteresis == 0 && ! saturate; }

    Mode mode = overwrite;
    float hysteresis = 0; // the share of the old sound that survives overwriting
    bool saturate = false;

private:
    /** Any tape is full some day: straight up to full scale, and never beyond twice that. */
    static float magnetise (float y) { return 2 * softKnee (0.5f * y, 0.5f, -0.5f); }
};

/** Two tracks under a record head that passes one sample with every frame, whatever the play head does.

    Wherever the head ends to record, begins again or does it in another way, the new sound fades into the old. The loop
    comes round, and would click there with every round. */
class Tape
{
public:
    void resize (int frames)
    {
        left.resize (frames);
        right.resize (frames);
    }

    void erase (float rate)
    {
        left.clear();
        right.clear();
        fading.settle (rate);
        blank = true;
    }

    bool isBlank() const { return blank; }

    /** Ahead of the first frame: a leader on which that fades in, for a head that comes back there. There is no sound
       yet from which a new way to record could fade. */
    void addLeader (Stereo next, float seconds, float rate)
    {
        fading.settle (rate);
        blank = false;

        Stereo const first = onTape (next, recording);
        int const frames = (int) (seconds * rate);

        for (int i = 1; i < frames; ++i)
            write (first * ((float) i / (float) frames));
    }

    void setRecording (Recording const& value) { fading.set (recording = value); }

    /** How far the play head can fall behind. */
    double reach() const { return left.size() - 1; }

    /** Calls render with a function that records a frame. */
    template <class Render>
    void duringPiece (Render render)
    {
        bool const isSettled = fading.isSettled();

        if (isSettled && recording.replacesAll())
            render ([this] (Stereo x) { write (each (x, Ostrak::finiteOrZero<float>)); });
        else
            render ([this, isSettled, by = recording] (Stereo x) { write (isSettled ? onTape (x, by) : faded (x)); });
    }

    void record (float** in, int offset, int frames)
    {
        if (fading.isSettled() && recording.replacesAll())
        {
            replace (left, in[0] + offset, frames);
            replace (right, in[1] + offset, frames);
            return;
        }

        duringPiece (
            [=] (auto record)
            {
                for (int i = offset; i < offset + frames; ++i)
                    record (Stereo (in[0][i], in[1][i]));
            });
    }

    /** At no distance the play head sits right behind the record head, which is 1 ahead of it. */
    Stereo play (double distance) const { return { left.read (distance + 1), right.read (distance + 1) }; }

private:
    /** What is left of both sounds in this frame. */
    Stereo onTape (Stereo x, Recording const& by) const
    {
        return { by (left.oldest(), x[0]), by (right.oldest(), x[1]) };
    }

    Stereo faded (Stereo x)
    {
        Stereo y;
        fading.duringPiece (
            [&] (auto& blend)
            {
                blend.nextFrame();
                y = blend ([&] (Recording const& by) { return onTape (x, by); });
            });
        return y;
    }

    void write (Stereo x)
    {
        left.write (x[0]);
        right.write (x[1]);
    }

    /** What a recording does that replaces all. */
    static void replace (DelayLine& track, float const* samples, int frames)
    {
        track.write (frames,
                     [=] (float* place, int first, int count) { Ostrak::copyFinite (samples + first, place, count); });
    }

    DelayLine left, right;
    Recording recording;
    Crossfade<Recording> fading;
    bool blank = true;
};

/** What plays the tape: where it is, how it moves, and what is heard of it. At first it is with the live signal. */
struct Head
{
    static constexpr double live = -1; // the distance of the frame that is just being recorded

    // Doubles: eight seconds at 192 kHz are more steps than a float can count in fractions.
    double distance = live; // frames to the record head
    double fall = 0;        // by how many that grows in a frame: 0 at normal speed, 1 standing, negative when fast
    float wet = 0;          // the share of the tape; the rest is the live signal
    float level = 1;        // of both, since a standstill is silent

    void move (Tape const& tape) { distance = std::clamp (distance + fall, live, tape.reach()); }
    Stereo play (Tape const& tape, Stereo x) const { return (x + (tape.play (distance) - x) * wet) * level; }
};

/** Wherever the tape jumps, the head that was heard plays on as it went, and fades. All that it loses goes to the new
    one. So together they are never louder than the loudest of them, however many jumps follow each other. */
class FormerHeads
{
public:
    void clear() { *this = {}; }
    bool isEmpty() const { return presentWeight == 1; }

    /** Begins to fade a head that had this part of what is heard of the present one. */
    void add (Head const& head, float part, int frames)
    {
        auto const isFainter = [] (Former const& a, Former const& b) { return a.weight.value < b.weight.value; };
        auto& former = *std::min_element (all.begin(), all.end(), isFainter);
        former.head = head;
        former.weight.value = part * presentWeight;
        presentWeight -= former.weight.value;
        former.weight.start (0, frames);
    }

    /** What is heard in a frame in which the present head plays y and the input is x. */
    Stereo blend (Stereo y, Tape const& tape, Stereo x) { return isEmpty() ? y : blendAll (y, tape, x); }

private:
    struct Former
    {
        Head head;
        LinearRamp weight;
    };

    [[gnu::noinline]] Stereo blendAll (Stereo y, Tape const& tape, Stereo x)
    {
        Stereo sum (0);
        presentWeight = 1;

        for (auto& former : all)
        {
            if (former.weight.remaining == 0)
                continue;

            former.head.move (tape);
            sum += former.head.play (tape, x) * former.weight.next();
            presentWeight -= former.weight.value;
        }
        return sum + y * presentWeight;
    }

    std::array<Former, 8> all; // at 192 kHz a fade lasts for as many control ticks
    float presentWeight = 1;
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

    void transportStarted() override { letGoOfThePast (false); }
    void transportStopped() override { letGoOfThePast (true); }

    float secondsAt (float v) const { return settings.milliseconds().at (v) * 0.001f; }
    static float accelerationAt (float v) { return mix (0.01f, 1, v); }

    Ostrak::IVoiceManager* createVoiceManager() override;

    TapeStopSettings settings;
    size_t const speedValue = addQmodValue ("Speed", 1), positionValue = addQmodValue ("Position", 0);
    std::atomic<bool> windingIsInUse { false };  // one of its two switches was moved, and the tape still follows it
    std::atomic<bool> stopIsWoundOver { false }; // "Active" is still on, but the live signal is heard again
    ThrottledAction windingHasEnded { *this, [this] { putOutSwitches(); } };

private:
    void letGoOfThePast (bool fades);
    void putOutSwitches();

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
        tape.erase (effect.getSampleRate());
        eraseIsPending = false;
        formerHeads.clear();
        input = Stereo (0);
        stopIsHeld = isOn (active);
        effect.windingIsInUse = effect.stopIsWoundOver = false;
        beginAnew();
    }

    void beginAnew()
    {
        motion = requested = Motion::playthrough;
        head = {};
        lag = 0;
        crossfade = 0;
        rewindIsHeld = fastForwardIsHeld = false;

        // A host sends no value twice, so a switch that is on must stop the fresh tape too. A note begins running.
        stopIsPending = stopIsHeld && ! belongsToNote();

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

    /** Live at once, or standing without a brake: there is nothing to slow down while the host stands, nor when it
        begins to play. */
    void letGoOfThePast (bool fades)
    {
        bool const wasInUse = effect.windingIsInUse;
        leaveEcho();
        Head const before = head;

        if (fades)
            beginAnew();
        else
            clearState();

        effect.windingIsInUse = wasInUse;
        wet().start (paramValue (dryWet), 0);

        if (stopIsPending)
            stand();

        if (fades)
            fadeFrom (before);

        eraseIsPending = fades && ! tape.isBlank();
    }

    void controlTick() override
    {
        DryWetRampVoice::controlTick();

        if (eraseIsPending && formerHeads.isEmpty())
        {
            tape.erase (effect.getSampleRate());
            tape.addLeader (input, fadeSeconds, effect.getSampleRate());
            eraseIsPending = false;
        }
    }

    void forgetSound() override {} // a tape keeps what is on it

    void noteOff (uint8_t, uint8_t, uint8_t) override {} // nor is it released

    void handleParameterChange (int index, float) override
    {
        switch (index)
        {
            case active: followStopSwitch(); break;
            case rewind:
            case fastForward: followWindingSwitch (index); break;
            case hysteresis:
            case recordMode:
            case saturate:
                tape.setRecording ({ (Recording::Mode) choose (paramValue (recordMode), 3), paramValue (hysteresis),
                                     isOn (saturate) });
                break;
            default: break;
        }
    }

    bool process (float** in, float** out, int offset, int frames) override
    {
        Piece piece { in, out, offset, offset + frames };
        stopIsPending = false;

        if (tape.isBlank())
        {
            input = Stereo (in[0][offset], in[1][offset]);
            tape.addLeader (input, fadeSeconds, effect.getSampleRate());

            // While the host stands, a brake would only let through a burst of live sound.
            if (requested == Motion::stopping && ! belongsToNote() && hostStands())
                stand();

            begin (requested);
            formerHeads.clear(); // nothing was heard yet that could fade
        }

        do
        {
            if (requested != motion && ! eraseIsPending) // else it would play what is about to go
                begin (requested);

            render (piece);
        } while (piece.frame < piece.end);

        if (! winds (requested))
            releaseSwitches();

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
        waitingAtEnd, // of the tape, until the rewind is let go
        fastForwarding,
        playingDelayed
    };

    /** The frames that are still to be rendered. */
    struct Piece
    {
        float **in, **out;
        int frame, end;
    };

    bool belongsToNote() const { return effect.processingLevel == 0; }

    /** False when it says nothing of its transport. */
    bool hostStands() const
    {
        auto const time = effect.getPresentHostTime();
        return time && (time->flags & kVstTransportPlaying) == 0;
    }

    bool isOn (int parameter) const { return paramValue (parameter) > 0.5f; }
    int framesIn (float seconds) const { return (int) (seconds * effect.getSampleRate()); }

    // What the switches ask for

    void followStopSwitch()
    {
        bool const wasHeld = std::exchange (stopIsHeld, isOn (active));
        stopIsPending = stopIsHeld;
        effect.stopIsWoundOver = false;

        if (stopIsHeld || wasHeld)
            requested = stopIsHeld ? motionOnStop() : motionOnStart();
    }

    // Where a wind ends on the bar line on which a stop begins, the stop is what was meant.
    void followWindingSwitch (int index)
    {
        bool const wasHeld = std::exchange (index == rewind ? rewindIsHeld : fastForwardIsHeld, isOn (index));
        stopIsPending = stopIsPending && ! isOn (index);

        if (stopIsPending)
            return;

        if (isOn (index))
        {
            requested = motionOnWinding (index);
            effect.windingIsInUse = ! isModulated (index);
        }
        else if (wasHeld && winds (requested))
        {
            requested = motionOnRelease();
        }
    }

    /** A switch whose work is done counts as off until it moves, whether or not somebody puts it out. */
    void releaseSwitches()
    {
        rewindIsHeld = fastForwardIsHeld = false;
        stopIsHeld = stopIsHeld && requested != Motion::playthrough;

        if (effect.windingIsInUse)
        {
            effect.windingIsInUse = false;
            effect.stopIsWoundOver = isOn (active) && ! stopIsHeld;
            effect.windingHasEnded.trigger (100);
        }
    }

    Motion motionOnStop() const { return isSilent (motion) ? Motion::stopped : Motion::stopping; }

    Motion motionOnStart() const
    {
        switch (motion)
        {
            case Motion::stopped:
            case Motion::waitingAtEnd:
            case Motion::stopping:
            case Motion::starting: return Motion::starting;
            case Motion::rewinding: return Motion::playingDelayed;
            default: return Motion::playthrough;
        }
    }

    Motion motionOnWinding (int index) const
    {
        if (index == rewind || (requested == Motion::rewinding && rewindIsHeld))
            return Motion::rewinding;

        // The live signal cannot be overtaken.
        return requested == Motion::playthrough ? Motion::playthrough : Motion::fastForwarding;
    }

    Motion motionOnRelease() const
    {
        return rewindIsHeld        ? Motion::rewinding
               : fastForwardIsHeld ? Motion::fastForwarding
               : winds (motion)    ? Motion::playingDelayed
                                   : motion; // nothing has moved yet
    }

    static bool winds (Motion m)
    {
        return m == Motion::rewinding || m == Motion::waitingAtEnd || m == Motion::fastForwarding;
    }

    static bool isSilent (Motion m) { return m == Motion::stopped || m == Motion::waitingAtEnd; }

    // Beginning a motion. Times and accelerations are taken here, once.

    void begin (Motion next)
    {
        leaveEcho();
        Head const before = head;

        switch (next)
        {
            case Motion::playthrough:
                head = {};
                lag = 0;
                break;
            case Motion::stopped:
            case Motion::waitingAtEnd:
                head.fall = 1;
                head.level = 0;
                lag = 0;
                break;
            case Motion::playingDelayed:
                head.fall = lag = 0;
                head.level = 1;
                break;
            case Motion::stopping: beginStop(); break;
            case Motion::starting: beginStart(); break;
            case Motion::rewinding: beginWinding (accelerationAt (paramValue (rewindAcceleration))); break;
            case Motion::fastForwarding: beginWinding (-accelerationAt (paramValue (fastForwardAcceleration))); break;
        }

        if (next != Motion::playthrough)
            head.wet = wet().value;

        motion = next;
        fadeFrom (before);
    }

    /** At once. */
    void stand()
    {
        motion = requested = Motion::stopped;
        head.distance = lag = 0;
        head.fall = 1;
        head.level = 0;
    }

    // The tape can be caught half-way: a stop and a start take over from each other at the speed and the level that it
    // has. Each seeks the lag at which its own curve misses as much speed, and sums up what that will still miss.

    void beginStop()
    {
        // Out of a fast forward it brakes from normal speed, out of a rewind at once.
        double const missing = head.fall = std::clamp (head.fall, 0.0, 1.0);
        lag = isOn (linearMode) ? missing : std::cbrt (missing);

        if (motion != Motion::starting)
            dimming = lag;

        moveLagTo (1, stopTime);
        makeRoomFor (isOn (linearMode) ? (1 - square (lag)) / 2 : (1 - square (square (lag))) / 4);
    }

    void beginStart()
    {
        double const missing = head.fall;
        lag = isOn (linearMode) ? missing : 1 - std::cbrt (1 - missing);

        if (isSilent (motion))
        {
            head.distance = 0;
            dimming = lag;
        }

        moveLagTo (0, startTime);
        makeRoomFor (isOn (linearMode) ? square (lag) / 2 : lag - (1 - square (square (1 - lag))) / 4);
    }

    void moveLagTo (double end, int timeParameter)
    {
        double const step = 1.0 / std::max (framesIn (effect.secondsAt (paramValue (timeParameter))), 1);
        lagStep = dimmingStep = end > 0 ? step : -step;

        // Where little is left of the way, the level still takes the time of a fade.
        if (dimming != lag)
            dimmingStep = (end - dimming) / std::max ((end - lag) / lagStep, (double) framesIn (fadeSeconds));

        dim();
    }

    /** A standing tape induces nothing in the head. The eighth power keeps the level up until shortly before. */
    void dim()
    {
        double const second = dimming * dimming, fourth = second * second;
        head.level = (float) (1 - fourth * fourth);
    }

    /** At its end the tape would push the head on at normal speed. So one that is too far behind jumps ahead first. */
    void makeRoomFor (double steps)
    {
        head.distance = std::clamp (tape.reach() - steps / std::abs (lagStep), Head::live, head.distance);
    }

    void beginWinding (double acceleration)
    {
        head.level = 1;
        head.fall = lag = 1;
        lagStep = acceleration;
    }

    // Wherever the head or its motion jumps, what it played fades into what it plays now

    [[gnu::noinline]] void fadeFrom (Head const& before) // seldom, and else in the way of the loops
    {
        Stereo const was = before.play (tape, input), is = head.play (tape, input);
        bool const breaksOff = std::abs (before.fall - head.fall) > 1; // more than between playing and standing

        if (was[0] != is[0] || was[1] != is[1] || breaksOff)
            formerHeads.add (before, 1, framesIn (fadeSeconds));
    }

    /** What still sounds after a start fades faster when something else begins. */
    void leaveEcho()
    {
        if (crossfade > 0)
            formerHeads.add ({ echoDistance, 0, 1, 1 }, crossfade, framesIn (fadeSeconds));

        crossfade = 0;
    }

    // Rendering

    void render (Piece& piece)
    {
        switch (motion)
        {
            case Motion::playthrough: return renderPlaythrough (piece);
            case Motion::stopped:
            case Motion::waitingAtEnd: return renderRest (piece, [] (Stereo) { return Stereo (0); });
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
        tape.duringPiece (
            [&] (auto record)
            {
                forEachFrame (piece.in, piece.out, piece.frame, piece.end - piece.frame,
                              [&] (Stereo x)
                              {
                                  record (input = x);
                                  return formerHeads.blend (output (x), tape, x);
                              });
            });
        piece.frame = piece.end;
    }

    [[gnu::flatten]] void renderPlaythrough (Piece& piece)
    {
        constexpr float decayPerFrame = 0.999f, inaudible = 1e-16f;

        if (crossfade <= inaudible && formerHeads.isEmpty())
        {
            int const frames = piece.end - piece.frame;
            input = Stereo (piece.in[0][piece.end - 1], piece.in[1][piece.end - 1]);
            tape.record (piece.in, piece.frame, frames);
            copyStereo (StereoAt (piece.in, piece.frame), StereoAt (piece.out, piece.frame), frames);
            piece.frame = piece.end;
            return;
        }

        // A start leaves the play head behind the live signal, so the output fades from the one to the other.
        renderRest (piece,
                    [&] (Stereo x)
                    {
                        Stereo const y = x * (1 - crossfade) + tape.play (echoDistance) * crossfade;
                        crossfade = crossfade > inaudible ? crossfade * decayPerFrame : 0;
                        return y;
                    });
    }

    /** Plays the tape for as long as the step, which moves the head by one frame, answers true. */
    template <bool (Voice::*step)()>
    void renderMoving (Piece& piece)
    {
        LinearRamp& share = wet();

        tape.duringPiece (
            [&] (auto record)
            {
                for (int& i = piece.frame; i < piece.end && (this->*step)(); ++i)
                {
                    record (input = Stereo (piece.in[0][i], piece.in[1][i]));
                    head.wet = share.next();
                    Stereo const y = formerHeads.blend (head.play (tape, input), tape, input);
                    piece.out[0][i] = y[0];
                    piece.out[1][i] = y[1];
                }
            });
    }

    // One frame of each motion; false when the motion has ended instead

    bool brake()
    {
        lag = std::min (lag + lagStep, 1.0);
        fallBehind (isOn (linearMode) ? lag : cube (lag));

        if (lag < 1 || dimming < 1)
            return true;

        stand();
        return false;
    }

    bool runUp()
    {
        lag = std::max (lag + lagStep, 0.0);
        fallBehind (isOn (linearMode) ? lag : 1 - cube (1 - lag));

        if (lag > 0 || dimming > 0)
            return true;

        echoDistance = head.distance;
        crossfade = wet().value;
        head = {};
        motion = requested = Motion::playthrough;
        return false;
    }

    void fallBehind (double frames)
    {
        head.fall = frames;
        head.move (tape);
        dimming = std::clamp (dimming + dimmingStep, 0.0, 1.0);
        dim();
    }

    bool windBack()
    {
        static constexpr Motion endings[] { Motion::waitingAtEnd, Motion::fastForwarding, Motion::rewinding,
                                            Motion::playingDelayed };

        lag += lagStep;

        if (double const topLag = 1 + effect.settings.rewindSpeeds().at (paramValue (maxRewindSpeed)); lag >= topLag)
            cruiseAt (topLag);

        head.fall = lag;

        if (head.distance + wayOfFade() < tape.reach())
        {
            head.move (tape);
            return true;
        }

        requested = endings[choose (paramValue (onRewindEnd), (int) std::size (endings))];
        bool const staysAtEnd = requested == Motion::waitingAtEnd || requested == Motion::fastForwarding;
        jumpTo (staysAtEnd ? tape.reach() : 0);
        return requested == motion;
    }

    bool windOn()
    {
        static constexpr Motion endings[] { Motion::playthrough, Motion::rewinding, Motion::fastForwarding };

        lag += lagStep;

        if (double const topLag = 1 - effect.settings.forwardSpeeds().at (paramValue (maxFastForwardSpeed));
            lag <= topLag)
            cruiseAt (topLag);

        head.fall = lag;

        if (head.distance + wayOfFade() > 0)
        {
            head.move (tape);
            return true;
        }

        requested = endings[choose (paramValue (onFastForwardEnd), (int) std::size (endings))];
        jumpTo (requested == Motion::fastForwarding ? tape.reach() : Head::live);
        return requested == motion;
    }

    bool keepDistance() { return true; }

    /** How far the head comes while it fades. A wind ends so much before the tape does, where it would break off. */
    double wayOfFade() const
    {
        double const most = tape.reach() / 8; // or a short tape would hardly be wound
        return std::clamp (head.fall * framesIn (fadeSeconds), -most, most);
    }

    void jumpTo (double distance)
    {
        Head const before = head;
        head.distance = distance;
        fadeFrom (before);
    }

    void cruiseAt (double topLag)
    {
        lag = topLag;
        lagStep = 0;
    }

    static double square (double x) { return x * x; }
    static double cube (double x) { return x * x * x; }

    // What modulators and the editor see

    void publish()
    {
        double const speed = isSilent (motion) ? 0 : 1 - lag;
        double const position = head.distance / tape.reach();
        effect.values[effect.speedValue] = (float) std::clamp (speed, 0.0, 1.0);
        effect.values[effect.positionValue] = (float) std::clamp (position, 0.0, 1.0);
    }

    static constexpr float fadeSeconds = 0.005f;

    VtoTapeStop& effect;
    Tape tape;
    Motion motion = Motion::playthrough, requested = Motion::playthrough;
    bool stopIsPending = false; // "Active" has asked for a stop since the last piece
    bool stopIsHeld = false, rewindIsHeld = false, fastForwardIsHeld = false; // the switches that count as on
    bool eraseIsPending = false; // as soon as nothing fades anymore that is on the tape

    Head head;
    FormerHeads formerHeads;
    double lag = 0, lagStep = 0; // 0 at normal speed, 1 standing, 2 at normal speed backwards, negative when fast
    double dimming = 0, dimmingStep = 0; // the same for the level of a stop or a start
    double echoDistance = 0;             // of what still sounds after a start
    float crossfade = 0;                 // its share of the output
    Stereo input;                        // the last frame
};

Ostrak::IVoiceManager* VtoTapeStop::createVoiceManager() { return makeVoices<Voice> (this); }

// The tape does something else by now, so the next use takes one click. Notes share their switches, and while the host
// bounces they are the song's.
void VtoTapeStop::putOutSwitches()
{
    if (windingIsInUse || processingLevel == 0 || instrument->rendersOffline)
        return;

    // One that was just pressed would go out, too, before the tape has heard of it.
    if (changedParameters[0] != 0)
        return windingHasEnded.trigger (100);

    for (int index : { rewind, fastForward, active })
        if (getParameter (index) > 0.5f && (index != active || stopIsWoundOver))
            hub()->setParameterRequested.fire (getUid(), index, 0);
}

// A host may have moved knobs and switches while it sent no audio.
void VtoTapeStop::letGoOfThePast (bool fades)
{
    if (! clearsOnTransportStart() && ! clearsOnTransportStop())
        return;

    for (int index = dryWet; index < getNumParameters(); ++index)
        parameterChanged (index, getParameter (index));

    forEachVoice ([=] (VtoVoice& voice) { static_cast<Voice&> (voice).letGoOfThePast (fades); });
}

} // namespace

VtoEffect* newTapeStop (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoTapeStop (instrument, name, info);
}

} // namespace Vto
