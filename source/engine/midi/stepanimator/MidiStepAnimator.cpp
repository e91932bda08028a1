/*
 * Keeps a pattern of steps, each of which is edited through a small plug-in of its own, and saves
 * and restores it with the program. Construction fills the pattern with default steps; loading a
 * program throws them away and builds new ones from the stored state. The steps refer to the
 * shared Q-mod table, so the table is brought up to date before they are made. Step uids derive
 * from the player's uid and are renewed when that changes. Control ticks are passed on to the
 * steps, while playing is left to the Stepper voices.
 */
#include "engine/midi/stepanimator/MidiStepAnimator.h"

#include "engine/midi/stepanimator/Stepper.h"

namespace Vto
{
namespace StepAnimator
{

MidiStepAnimator::MidiStepAnimator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
    : NoteListPlayer (instrument, name, info)
{
    useSettings (settings);
    addParameters();

    while ((int64_t) steps.size() < settings.numSteps)
        addStep ({});
}

void MidiStepAnimator::addParameters()
{
    // Cuts the table of lengths after its thirteenth entry, so "1/48" and "1/96" are not offered
    // here.
    constexpr int numBeatDivisions = 13; // the step lengths down to "1/32"

    parameters[tempo].defaultValue = 0.25f;
    // The capture copies the inherited text function before the assignment replaces it, so the new
    // one can still call it. The order `last` shows no name.
    parameters[playOrder].text = [named = parameters[playOrder].text] (float v)
    { return choose (v, ArpNoteListManager::numPlayOrders) == ArpNoteListManager::last ? "" : named (v); };

    addShiftParameters (firstShift);
    addSwitch (latch, "Latch");
    addSwitch (freeze, "Freeze");
    addSwitch (random, "Random");
    addSwitch (reverse, "Reverse Direction");
    addSwitch (variation, "Variation");
    addSwitch (stutter, "Stutter");
    addParameter (unused3, "Unused");
    addParameter (beatsPerMeasure, "Beats Per Measure", 0.04f, numberText (1, 64));
    addParameter (beatDivision, "Beat Division", 0.3333f,
                  [] (float v) { return lengthName (choose (v, numBeatDivisions)); });
    addParameter (tempoRatio, "Tempo Ratio", 0.5f, numberText (0, 200));
    addSwitch (userVelocity, "User Velocity");
    addParameter (velocityToVolume, "Velocity To Volume", 1);
    addParameter (randomVelocityRange, "Random Velocity Range");
    // The text is built at each call, because the number of steps changes when a program is
    // loaded.
    addParameter (numPlaybackSteps, "Num Playback Steps", 0.0258f,
                  [this] (float v) { return numberText (1, (int) steps.size()) (v); });
    addParameter (swing, "Swing Percent");
    addParameter (octaveShiftRange, "Octave Shift Range", 0.5f,
                  [] (float v) { return std::to_string (octavesAt (v)); });
    addSwitch (modVelocity, "Mod Velocity");
    addSwitch (modLength, "Mod Length");
    addSwitch (modDuration, "Mod Duration");
    addSwitch (modStutterRate, "Mod Stutter Rate");
    addSwitch (modQmod, "Mod Qmod");
    addParameter (targetVelocity, "Target Velocity", 1);
    addParameter (targetLength, "Target Length", 1);
    addParameter (targetDuration, "Target Duration", 1);
    addParameter (targetStutterRate, "Target Stutter Rate", 1);
    addParameter (targetQmod, "Target Qmod", 1);
    addSwitch (useTranspose, "Use Transpose", 1);
}

// The uid is taken from the size before the step is added, so the first step ends in "-step1".
// Each step's plug-in keeps a reference to its Step, which is why the container must not move its
// elements: a deque grows at the end without doing so.
void MidiStepAnimator::addStep (StepEntry entry)
{
    steps.emplace_back (instrument, uidOfStep (steps.size()), std::move (entry), qmodTable);
}

void MidiStepAnimator::start()
{
    NoteListPlayer::start();

    // The next load names the steps after the new uid, so the links to them must follow now.
    add (hub()->pluginUidChanged,
         [this] (Uid, Uid newUid)
         {
             // Changes of other plug-ins' uids are ignored. By the time this runs getUid() must
             // already give the new uid, since uidOfStep() builds on it.
             for (size_t i = 0; newUid == getUid() && i < steps.size(); ++i)
                 steps[i].changeUid (uidOfStep (i));
         });
}

void MidiStepAnimator::getProgramState (picojson::value& out, bool full)
{
    NoteListPlayer::getProgramState (out, full);
    picojson::array stepStates;

    for (auto const& step : steps)
        stepStates.push_back (step.getState());

    Ostrak::makeObject (out)["qmod_table"] = qmodTable.getState();
    Ostrak::makeObject (out)["steps"] = picojson::value (std::move (stepStates));
}

bool MidiStepAnimator::setProgramState (picojson::value const& in, bool full)
{
    // Held until the method returns, because the steps that rendering reads are destroyed and
    // rebuilt below.
    RenderHold const hold (instrument);

    // A failure here leaves the present steps and table untouched.
    if (! NoteListPlayer::setProgramState (in, full))
        return false;

    // The old steps go first, since the new ones take the same uids. The table follows, because a
    // new step asks it for the names of its Q-mods. A state without steps leaves the pattern
    // empty.
    steps.clear();
    qmodTable.setState (Ostrak::getMember (in, "qmod_table"));

    for (auto const& state : Ostrak::getElements (Ostrak::getMember (in, "steps")))
        addStep (StepEntry (state));

    return true;
}

void MidiStepAnimator::processControlTick()
{
    NoteListPlayer::processControlTick();

    for (auto& step : steps)
        step.processControlTick();
}

Ostrak::IVoiceManager* MidiStepAnimator::createVoiceManager() { return makeVoices<Stepper> (this); }

int MidiStepAnimator::playbackStepsAt (float v) const
{
    constexpr int64_t mostSteps = 65535;

    // The setting is clamped before it is narrowed to int. With 128 in the setting, the default
    // 0.0258 gives 4 positions; a value of 1 asks for 128 but gives 16 if the pattern has 16. An
    // empty pattern gives 0.
    return std::min (choose (v, (int) std::clamp<int64_t> (settings.numSteps, 1, mostSteps)) + 1, (int) steps.size());
}

void MidiStepAnimator::setOctaveShiftRange (int octaves)
{
    constexpr float octave = 12;

    // The sign alone sets the direction, one octave per shift, and the limit carries the distance.
    // For 2 octaves the shift is 12 semitones and the limit 24; for -2 the shift is -12 with the
    // same limit. A value of 0.5 means no shift.
    setParameter (firstShift + noteShift, 0.5f + (float) std::clamp (octaves, -1, 1) * octave / (2 * widestNoteShift));
    setParameter (firstShift + shiftLimit, (float) std::abs (octaves) * octave / widestShiftLimit);
    // An option's index over the last index gives its parameter value.
    setParameter (firstShift + limitOption, (float) ArpShift::restart / (ArpShift::numLimitOptions - 1));
}

} // namespace StepAnimator

VtoMidiPlayer* newMidiStepAnimator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new StepAnimator::MidiStepAnimator (instrument, name, info);
}

} // namespace Vto
