// How the tape moves. Every motion is a change of the distance between the record head and the play head. Where it
// grows by 1 with each frame the play head stands still on the tape; by less, it plays slow; by more, backwards; where
// it shrinks, fast.
#include "engine/effects/tape/TapeStop.h"

#include "engine/effects/tape/StopAndStart.h"
#include "engine/effects/tape/Wind.h"
#include "engine/instrument/StereoBuffers.h"

namespace Vto
{

/** Carries out the motions. One that is wanted begins with the next piece; one that ends hands its last frame and the
    rest of the piece to the next one. */
class VtoTapeStop::Voice : public DryWetRampVoice
{
public:
    explicit Voice (VtoTapeStop* e) : DryWetRampVoice (e), effect (*e) {}

    void prepare() override { tape.resize (effect.secondsAt (1), effect.getSampleRate()); }

    void clearState() override
    {
        effect.windingIsInUse = false;
        takeFreshTape();
        effect.values[effect.speedValue] = isOn (active) ? 0.0f : 1.0f; // is shown until the first block
    }

    // What a note's modulation switches on acts on the fresh tape.
    void finishStart() override
    {
        DryWetRampVoice::finishStart();

        for (int index : { active, rewind, fastForward })
            if (isModulated (index))
                handleParameterChange (index, paramValue (index));
    }

    void beginSong()
    {
        takeFreshTape();
        wet().start (paramValue (dryWet), 0);

        if (hostKnowsSong())
        {
            skipBrake();
            framesOfBeginning = (int) (0.05f * effect.getSampleRate());
        }
    }

    /** The track may go on, so what was heard fades. Only then is the tape erased. */
    void endSong()
    {
        wet().start (paramValue (dryWet), 0);
        jumpToBeginning();
        eraseIsPending = ! tape.isBlank();
    }

    void controlTick() override
    {
        DryWetRampVoice::controlTick();

        if (eraseIsPending && ! formerHeads.areFading())
        {
            tape.erase();
            tape.addLeader (input);
            eraseIsPending = false;
        }
    }

    void forgetSound() override {} // a tape keeps what is on it
    void settle() override {}      // and a switch that was moved acts

    void noteOff (uint8_t, uint8_t, uint8_t) override {} // nor is it released

    void handleParameterChange (int index, float) override
    {
        switch (index)
        {
            case active:
                motions.turnStop (isOn (active));
                effect.stopIsOver = false;
                break;
            case rewind:
                motions.turnRewind (isOn (rewind));
                takeIntoUse (rewind);
                break;
            case fastForward:
                motions.turnFastForward (isOn (fastForward));
                takeIntoUse (fastForward);
                break;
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

        if (tape.isBlank())
            beginTape (Stereo (in[0][offset], in[1][offset]));

        if (framesOfBeginning > 0)
        {
            if (motions.getWanted() != motions.getPresent())
                jumpToBeginning();

            framesOfBeginning -= frames;
        }

        do
        {
            // A tape that is about to be erased is not played anymore.
            if (motions.getWanted() != motions.getPresent() && ! eraseIsPending)
                beginMotion();

            render (piece);
        } while (piece.frame < piece.end);

        if (! isWind (motions.getWanted()))
            releaseSwitches();

        publish();
        return true;
    }

private:
    bool isOn (int parameter) const { return paramValue (parameter) > 0.5f; }
    bool belongsToNote() const { return effect.processingLevel == 0; }

    /** A wave editor knows none: it applies the effect to a mere sound, which is to slow down from its first frame. */
    bool hostKnowsSong() const { return hostTells (kVstPpqPosValid); }
    bool hostStands() const { return hostKnowsSong() && ! hostTells (kVstTransportPlaying); }

    bool hostTells (int32_t flag) const
    {
        auto const time = effect.getPresentHostTime();
        return time && (time->flags & flag) != 0;
    }

    // Beginnings

    void takeFreshTape()
    {
        tape.erase();
        eraseIsPending = false;
        formerHeads.clear();
        input = Stereo (0);
        motions.turnStop (isOn (active));
        effect.stopIsOver = false;
        beginAnew();
    }

    void beginAnew()
    {
        head = {};
        motions.beginAnew();

        // A stop that is on is asked for once more, as no host sends a value twice. But a note begins running.
        if (! belongsToNote())
            motions.turnStop (motions.isStopOn());
    }

    /** There is nothing to slow down while the host stands, nor when a song begins: that would only let through a burst
        of live sound. */
    void skipBrake()
    {
        if (motions.getWanted() == Motion::stopping)
            comeToRest();
    }

    /** What the switches ask for when a song begins, with a fade from what was heard. */
    void jumpToBeginning()
    {
        Head const before = head;
        beginAnew();
        skipBrake();
        fadeFrom (before);
    }

    void beginTape (Stereo first)
    {
        input = first;
        tape.addLeader (input);

        if (! belongsToNote() && hostStands())
            skipBrake();

        beginMotion();
        formerHeads.clear(); // nothing was heard yet that could fade
    }

    /** The one that is wanted. Times and accelerations are taken here, once. */
    void beginMotion()
    {
        Head const before = head;
        Motion const previous = motions.getPresent();
        motions.beginWanted();

        switch (motions.getPresent())
        {
            case Motion::playthrough: head = {}; break;
            case Motion::stopped:
            case Motion::waitingAtEnd: head.stand(); break;
            case Motion::playingDelayed: head.run(); break;
            case Motion::stopping: beginRamp (stopCurve(), stopTime, previous); break;
            case Motion::starting:
                if (isSilent (previous))
                    head.distance = 0;

                beginRamp (startCurve(), startTime, previous);
                break;
            case Motion::rewinding: wind.begin (accelerationAt (paramValue (rewindAcceleration)), head); break;
            case Motion::fastForwarding:
                wind.begin (-accelerationAt (paramValue (fastForwardAcceleration)), head);
                break;
        }

        if (motions.getPresent() != Motion::playthrough)
            head.wet = wet().value;

        fadeFrom (before);
    }

    template <class Curve>
    void beginRamp (Curve curve, int timeParameter, Motion previous)
    {
        int const frames = (int) (effect.secondsAt (paramValue (timeParameter)) * effect.getSampleRate());
        speedRamp.begin (curve, std::max (frames, 1), isStopOrStart (previous), head, tape);
    }

    StopCurve stopCurve() const { return { isOn (linearMode) }; }
    StartCurve startCurve() const { return { isOn (linearMode) }; }

    void fadeFrom (Head const& before) { formerHeads.fade (before, head, tape, input); }

    // One frame of each motion in which the tape is heard; false when the motion has ended instead

    bool slowDown()
    {
        if (speedRamp.move (stopCurve(), head, tape))
            return true;

        comeToRest();
        return false;
    }

    bool runUp()
    {
        if (speedRamp.move (startCurve(), head, tape))
            return true;

        formerHeads.beginEcho (head);
        head = {};
        motions.jumpTo (Motion::playthrough);
        return false;
    }

    bool windBack()
    {
        if (wind.moveBack (effect.settings.rewindSpeeds().at (paramValue (maxRewindSpeed)), head, tape))
            return true;

        return endWind (rewindEndings, onRewindEnd, tape.reach(), 0);
    }

    bool windOn()
    {
        if (wind.moveOn (effect.settings.forwardSpeeds().at (paramValue (maxFastForwardSpeed)), head, tape))
            return true;

        return endWind (fastForwardEndings, onFastForwardEnd, Head::live, tape.reach());
    }

    bool keepDistance() { return true; }

    void comeToRest()
    {
        head.distance = 0;
        head.stand();
        motions.jumpTo (Motion::stopped);
    }

    /** Answers whether the same wind goes on, from the other end of the tape. */
    template <size_t count>
    bool endWind (Ending const (&endings)[count], int parameter, double end, double otherEnd)
    {
        Ending const& ending = endings[choose (paramValue (parameter), (int) count)];
        Head const before = head;
        head.distance = ending.comesRound ? otherEnd : end;
        fadeFrom (before);
        motions.endWind (ending);
        return motions.getWanted() == motions.getPresent();
    }

    // Rendering

    /** The frames that are still to be rendered. */
    struct Piece
    {
        float **in, **out;
        int frame, end;
    };

    void render (Piece& piece)
    {
        switch (motions.getPresent())
        {
            case Motion::playthrough: return renderPlaythrough (piece);
            case Motion::stopped:
            case Motion::waitingAtEnd: return renderRest (piece, [] (Stereo) { return Stereo (0); });
            case Motion::stopping: return renderMoving<&Voice::slowDown> (piece);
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
        if (formerHeads.areFading() || formerHeads.isEchoAudible())
            return renderRest (piece, [&] (Stereo x) { return formerHeads.blendEcho (tape, x); });

        int const frames = piece.end - piece.frame;
        input = Stereo (piece.in[0][piece.end - 1], piece.in[1][piece.end - 1]);
        tape.record (piece.in, piece.frame, frames);
        copyStereo (StereoAt (piece.in, piece.frame), StereoAt (piece.out, piece.frame), frames);
        piece.frame = piece.end;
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

    // What others see

    /** A switch that modulation holds is not put out in the end. */
    void takeIntoUse (int windingSwitch)
    {
        if (isOn (windingSwitch))
            effect.windingIsInUse = ! isModulated (windingSwitch);
    }

    void releaseSwitches()
    {
        motions.releaseSwitches();

        if (effect.windingIsInUse)
        {
            effect.windingIsInUse = false;
            effect.stopIsOver = isOn (active) && ! motions.isStopOn();
            effect.switchReleaser.trigger (100);
        }
    }

    void publish()
    {
        // A stop and a start say how far they are, whatever their curve.
        double const speed = 1 - (isStopOrStart (motions.getPresent()) ? speedRamp.getBrake() : head.fall);
        double const position = head.distance / tape.reach();
        effect.values[effect.speedValue] = (float) std::clamp (speed, 0.0, 1.0);
        effect.values[effect.positionValue] = (float) std::clamp (position, 0.0, 1.0);
    }

    VtoTapeStop& effect;
    Tape tape;

    // Qtractor moves the first switches of an export up to 2048 frames late. So while these frames last the tape is at
    // once as the switches say, like in the first one: without a brake, a run-up or a wind.
    int framesOfBeginning = 0;

    bool eraseIsPending = false; // as soon as nothing fades anymore that is on the tape
    Motions motions;
    Head head;
    FormerHeads formerHeads;
    SpeedRamp speedRamp;
    Wind wind;
    Stereo input; // the last frame
};

Ostrak::IVoiceManager* VtoTapeStop::createVoiceManager() { return makeVoices<Voice> (this); }

void VtoTapeStop::transportStarted() { letGoOfThePast (&Voice::beginSong); }
void VtoTapeStop::transportStopped() { letGoOfThePast (&Voice::endSong); }

void VtoTapeStop::letGoOfThePast (void (Voice::*letGo)())
{
    if (! clearsOnTransportStart() && ! clearsOnTransportStop())
        return;

    // The host may have moved knobs and switches while it sent no audio.
    for (int index = dryWet; index < getNumParameters(); ++index)
        parameterChanged (index, getParameter (index));

    forEachVoice ([=] (VtoVoice& voice) { (static_cast<Voice&> (voice).*letGo)(); });
}

// A wind is over: its switch goes out, so that the next one takes a single click. So does "Active" where the wind has
// ended the stop. But notes share their switches, and in an export these follow the song's automation alone.
void VtoTapeStop::putOutSwitches()
{
    if (windingIsInUse || processingLevel == 0 || instrument->rendersOffline)
        return;

    // One that was just pressed would go out, too, before the tape has heard of it.
    if (changedParameters[0] != 0)
        return switchReleaser.trigger (100);

    for (int index : { rewind, fastForward, active })
        if (getParameter (index) > 0.5f && (index != active || stopIsOver))
            hub()->setParameterRequested.fire (getUid(), index, 0);
}

VtoEffect* newTapeStop (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoTapeStop (instrument, name, info);
}

} // namespace Vto
