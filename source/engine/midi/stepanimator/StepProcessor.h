// Plans all that one step plays, at the moment when it begins.
#pragma once

#include "engine/midi/stepanimator/Stepper.h"

namespace Vto::StepAnimator
{

class StepProcessor
{
public:
    StepProcessor (Stepper& stepper, StepEntry const& entry);

    /** Answers the step's length in ticks. Its note-offs may fall beyond. */
    int beginStep();

private:
    /** Repeats of a note; a plain note is a single one. */
    struct Strikes
    {
        int count, spacing, gate;
    };

    /** The step's own value, or the animator's target while the switch for it is on. */
    float valueOf (int modSwitch, float own) const;
    int swungLength() const;
    Strikes strikesEvery (int ticks) const;
    uint8_t computeVelocity (float played) const;

    void sendQmods();
    void playNotes (NoteType type);
    void playNext (Strikes strikes, int delay = 0);
    void playAlternating (Strikes strikes);
    void playGlide();
    void play (ArpNote const* note, Strikes strikes, int delay);

    Stepper& stepper;
    ArpNoteListManager& noteList;
    StepEntry const& entry;
    int const length;
    uint8_t const velocity;
};

} // namespace Vto::StepAnimator
