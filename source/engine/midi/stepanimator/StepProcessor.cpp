#include "engine/midi/stepanimator/StepProcessor.h"

#include "engine/dsp/Noise.h"
#include "engine/dsp/WholeNumbers.h"

namespace Vto::StepAnimator
{
namespace
{
using Animator = MidiStepAnimator;

uint8_t toMidiVelocity (float x) { return (uint8_t) std::clamp (wholeNumber (x * 127), 1, 127); }
} // namespace

StepProcessor::StepProcessor (Stepper& stepper, StepEntry const& entry)
    : stepper (stepper), noteList (stepper.noteList), entry (entry), length (swungLength()),
      velocity (stepper.isOn (Animator::modVelocity) ? toMidiVelocity (stepper.paramValue (Animator::targetVelocity))
                                                     : computeVelocity (entry.values[StepEntry::velocity]))
{
}

int StepProcessor::beginStep()
{
    auto const type = stepper.isOn (Animator::stutter) ? NoteType::stutter : entry.getNoteType();
    bool const hadNotes = ! noteList.getNotes().empty();

    noteList.reapplyHold();
    noteList.removeReleased();
    noteList.playOrder = entry.getPlayOrder();

    if (type == NoteType::none)
        return length;

    noteList.passThrough = type == NoteType::freeplay;
    sendQmods();

    if (hadNotes)
        playNotes (type);

    return length;
}

// Values

float StepProcessor::valueOf (int modSwitch, float own) const
{
    int const target = modSwitch - Animator::modVelocity + Animator::targetVelocity;
    return stepper.isOn (modSwitch) ? stepper.paramValue (target) : own;
}

int StepProcessor::swungLength() const
{
    int const straight = lengthTicksAt (valueOf (Animator::modLength, entry.values[StepEntry::length]));
    int const swing = (int) ((float) straight * stepper.paramValue (Animator::swing) * 0.5f);
    return stepper.position % 2 == 0 ? straight + swing : straight - swing;
}

StepProcessor::Strikes StepProcessor::strikesEvery (int ticks) const
{
    float const durationFactor = 2 * valueOf (Animator::modDuration, entry.values[StepEntry::duration]);
    return { length / ticks, ticks, (int) ((float) ticks * durationFactor) };
}

uint8_t StepProcessor::computeVelocity (float played) const
{
    double const sensitivity = stepper.paramValue (Animator::velocityToVolume);
    float const scattered = played + randomBipolar() * stepper.paramValue (Animator::randomVelocityRange);
    return toMidiVelocity ((float) (1 - sensitivity + sensitivity * scattered));
}

// Messages

void StepProcessor::sendQmods()
{
    auto& table = stepper.animator.qmodTable;

    for (size_t i = 0; i < table.getEntries().size(); ++i)
    {
        float const value = i == 0 ? valueOf (Animator::modQmod, entry.qmodValue (i)) : entry.qmodValue (i);
        table.publish (i, value);

        if (auto const& qmod = table.getEntries()[i]; qmod.ccEnabled)
            stepper.queue.addController (qmod.ccNumber, (uint8_t) wholeNumber (value * 127));
    }
}

void StepProcessor::playNotes (NoteType type)
{
    int const stutterTicks = stutterTicksAt (valueOf (Animator::modStutterRate, entry.values[StepEntry::stutterRate]));

    switch (type)
    {
        case NoteType::note: return playNext (strikesEvery (length));
        case NoteType::stutter: return playNext (strikesEvery (stutterTicks));
        case NoteType::stutterAlternating: return playAlternating (strikesEvery (stutterTicks));
        case NoteType::glide: return playGlide();
        default: return;
    }
}

// The next note of the arpeggio, or all at once.
void StepProcessor::playNext (Strikes strikes, int delay)
{
    if (! entry.playsChord())
        return play (noteList.step(), strikes, delay);

    for (auto const& note : noteList.getNotes())
        play (&note, strikes, delay);
}

void StepProcessor::playAlternating (Strikes strikes)
{
    if (entry.shiftsChord())
        noteList.applyShiftToAll();

    for (int i = 0; i < strikes.count; ++i)
    {
        playNext ({ 1, 0, strikes.gate }, i * strikes.spacing);

        if (entry.shiftsChord())
        {
            noteList.applyShiftLimit();
            noteList.applyShiftToAll();
        }
    }
}

// The second note overlaps the first, so that a monophonic layer slides to it; the next step begins on it.
void StepProcessor::playGlide()
{
    int const end = (int) (length * 0.99);

    for (int const delay : { 0, 1 })
        play (noteList.step(), { 1, 0, end - delay }, delay);

    noteList.repeatOnce = true;
}

void StepProcessor::play (ArpNote const* note, Strikes strikes, int delay)
{
    if (note == nullptr || note->velocity == 0)
        return;

    int const pitch = note->outNote + (stepper.isOn (Animator::useTranspose) ? entry.transposeSemitones() : 0);

    if (! isKey (pitch))
        return;

    auto const strength =
        stepper.isOn (Animator::userVelocity) ? computeVelocity (valueOfDataByte (note->velocity)) : velocity;

    for (int i = 0; i < strikes.count; ++i, delay += strikes.spacing)
        stepper.queue.addNote ((uint8_t) pitch, strength, delay, delay + strikes.gate);
}

} // namespace Vto::StepAnimator
