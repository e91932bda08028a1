// The step animator's voice: walks through the pattern, tick by tick.
#pragma once

#include "engine/midi/stepanimator/MidiStepAnimator.h"
#include "engine/midi/stepanimator/StepEventQueue.h"

namespace Vto::StepAnimator
{

class Stepper : public NoteListPlayer::NoteListVoice
{
public:
    explicit Stepper (MidiStepAnimator* animator) : NoteListVoice (animator), animator (*animator) {}

    void start() override;
    void programStateApplied() override;
    void handleParameterChange (int index, float value) override;
    bool process (float**, float**, int, int frames) override;
    void bypassChanged (bool) override;
    bool isBusy() const override { return NoteListVoice::isBusy() || ! queue.isEmpty(); }

    bool isOn (int parameter) const { return NoteListPlayer::isOn (paramValue (parameter)); }

private:
    friend class StepProcessor;

    void setRunning (bool on) override;
    void firstNoteArrived() override;
    float getTempoRatio() const override { return 2 * paramValue (MidiStepAnimator::tempoRatio); }
    void takeOctavesAsTheyAre();

    void tick();
    void beginStep();
    void moveOn();
    int playbackSteps() const { return animator.playbackStepsAt (paramValue (MidiStepAnimator::numPlaybackSteps)); }

    /** Null beyond the pattern. */
    StepEntry const* getPlaybackEntry() const;

    MidiStepAnimator& animator;
    StepEventQueue queue;
    int position = 0;
    int ticksLeft = 0; // of the step in progress
    int octaves = 0;   // "Octave Shift Range" as last seen
    bool restart = false;
    bool firstPass = false; // "Random" waits until the pattern has been played once
};

} // namespace Vto::StepAnimator
