#include "engine/midi/stepanimator/Stepper.h"

#include "engine/midi/stepanimator/StepProcessor.h"

namespace Vto::StepAnimator
{

using Animator = MidiStepAnimator;

// Parameters

void Stepper::start()
{
    takeOctavesAsTheyAre();
    NoteListVoice::start();
}

void Stepper::programStateApplied()
{
    takeOctavesAsTheyAre();
    NoteListVoice::programStateApplied();
}

// Only a move of "Octave Shift Range" sets the shift parameters; a loaded value leaves those that came with it.
void Stepper::takeOctavesAsTheyAre()
{
    octaves = Animator::octavesAt (animator.getParameter (Animator::octaveShiftRange));
}

void Stepper::handleParameterChange (int index, float value)
{
    if (index == Animator::latch)
        noteList.setHold (isOn (index));
    else if (index != Animator::octaveShiftRange)
        NoteListVoice::handleParameterChange (index, value);
    else if (int const wanted = Animator::octavesAt (value); std::exchange (octaves, wanted) != wanted)
        animator.setOctaveShiftRange (wanted);
}

void Stepper::setRunning (bool on)
{
    running = on;

    if (! on)
        return noteList.releaseLatched(); // the step in progress plays to its end

    restart = true;
    noteList.reset();
    noteList.setHold (isOn (Animator::latch));
}

void Stepper::bypassChanged (bool)
{
    queue.clear();
    animator.qmodTable.publishRestingValues();
}

void Stepper::firstNoteArrived()
{
    restart = true;

    if (auto const* entry = getPlaybackEntry(); entry != nullptr && entry->getNoteType() == NoteType::freeplay)
        noteList.passThrough = true;
}

// The walk

bool Stepper::process (float**, float**, int, int frames)
{
    for (auto ticks = ticksIn (frames); ticks > 0; --ticks)
        tick();

    return true;
}

void Stepper::tick()
{
    if (running && (restart || ticksLeft == 0))
        beginStep();

    queue.tick (animator);

    if (ticksLeft > 0 && --ticksLeft == 0 && running)
        moveOn();

    if (ticksLeft == 0 && ! running)
        animator.qmodTable.publishRestingValues();
}

void Stepper::beginStep()
{
    bool const startsOver = std::exchange (restart, false) && ! isOn (Animator::freeze);

    if (startsOver || getPlaybackEntry() == nullptr) // a shorter pattern may have been loaded
    {
        position = isOn (Animator::reverse) ? std::max (playbackSteps() - 1, 0) : 0;
        firstPass = true;
    }

    auto const* entry = getPlaybackEntry();
    ticksLeft = entry != nullptr ? StepProcessor (*this, *entry).beginStep() : 0;
}

void Stepper::moveOn()
{
    if (isOn (Animator::freeze))
        return;

    if (isOn (Animator::random) && ! firstPass)
    {
        position = randomIndex (playbackSteps());
        return;
    }

    bool const backwards = isOn (Animator::reverse);
    position += backwards ? -1 : 1;

    if (backwards ? position < 0 : position >= playbackSteps())
    {
        position = backwards ? std::max (playbackSteps() - 1, 0) : 0;
        firstPass = false;
    }
}

// "Variation" swaps the steps of each pair; an odd last one stays.
StepEntry const* Stepper::getPlaybackEntry() const
{
    auto const& steps = animator.steps;
    auto const index = (size_t) position, partner = index ^ 1;

    if (index >= steps.size())
        return nullptr;

    return &steps[isOn (Animator::variation) && partner < steps.size() ? partner : index].playing();
}

} // namespace Vto::StepAnimator
