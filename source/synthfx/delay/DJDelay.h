#pragma once

#include "synthfx/delay/SliceRepeater.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/dynamics/Compressor.h"

namespace Belvik::Qz4M
{
/** A performance echo: seventeen kinds of echoes, rolls and fills on the host's beats, with a DJ filter on them.

    The On switch engages a mode, at once or on the next beat. In the "TR" modes it only arms the fader, and pulling
    that down engages them.
*/
class DJDelay final : public StereoEffect
{
public:
    enum Mode
    {
        echo,
        timeSweep,
        duckingEcho,
        echoOut,
        fillOut,
        spiral,
        duckDown,
        scaleDown,
        scaleRide,
        helix,
        helixOut,
        roll,
        trEcho,
        trHighPassEcho,
        trDuckDown,
        trTimeSweep,
        trHelix
    };

    DJDelay (qvDSP_Parent*, HostContext*);

    void contextChanged (int32_t, double = 0.0) override { update(); }

private:
    enum Slot
    {
        modeSlot,
        onSlot,
        depthSlot,
        firstSlot,
        secondSlot,
        filterSlot,
        resonanceSlot,
        faderSlot
    };
    enum class State
    {
        idle,
        awaitingFader,
        awaitingBeat,
        engaged
    };

    /** The gains that a mode asks for. */
    struct Levels
    {
        float send, wet, dry, feedback;
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;
    bool isBusy() const override { return true; }

    // Control, in DJDelay.cpp
    void selectMode (Mode);
    void switchOn (bool on);
    void moveFader (float position);
    void trigger();
    void engage();
    void disengage (State next);
    void update();
    void updateTimes();
    void updateRepeater();
    void updateModeLevels();
    Levels getEngagedLevels() const;
    float getDecayFeedback (float gain, float seconds) const;
    int getStepIndex() const;

    // Sound, in DJDelayEngine.cpp
    void updateFilters (bool initial);
    void adoptSelectedMode();
    bool cycleBegins (double beats, int frame);
    void followBeat (int frame);
    void advanceSweeps (int frame);
    Stereo readEcho();
    Stereo runEcho (Stereo x);
    Stereo runSpiral (Stereo x);
    Stereo runHelix (Stereo x);
    Stereo runMode (Stereo x);

    Mode mode = echo, selectedMode = echo; // a new mode waits until the running one is disengaged
    State state = State::idle;
    LongRing<Stereo> line;
    SliceRepeater repeater;
    DJFilter filter;
    Compressor compressor;
    Glide send, wet, dry, feedback, fader;
    float wantedDry = 1.0f;

    double cycleBeats = 1.0, beatsToCapture = 0.0;
    bool wasLateInCycle = false, depthMovedWhileRolling = false;

    int wantedDelay = 0, delay = 0, previousDelay = 0;
    float delayFade = 0.0f;

    float sweepCounter = 0.0f, echoBeats = 1.0f;
    float highPassPosition = 0.0f, tunedHighPassPosition = 0.0f;
    SmoothedBiquad highPass;

    OnePoleFilter spiralLowPass, spiralHighPass;
    OnePole<float> boost;
    float wantedBoost = 0.0f;
    int quietFrames = 0;

    double helixDelay = 1.0, wantedHelixDelay = 1.0;
    bool helixRingsOut = false;
};
} // namespace Belvik::Qz4M
