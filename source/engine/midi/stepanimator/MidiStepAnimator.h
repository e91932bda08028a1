// "@MidiStepAnimator": plays a pattern of steps over the held notes, and publishes modulation values with each step.
#pragma once

#include "engine/midi/NoteListPlayer.h"
#include "engine/midi/stepanimator/Step.h"

#include <deque>

namespace Vto::StepAnimator
{

/** Holds the pattern; its voice, the Stepper, walks through it. */
class MidiStepAnimator : public NoteListPlayer, public VtoQmodSource
{
public:
    enum
    {
        firstShift = firstOwnParameter,
        latch = firstShift + numShiftParameters,
        freeze,
        random,
        reverse,
        variation,
        stutter,
        unused3,
        beatsPerMeasure, // this and the next are only shown
        beatDivision,
        tempoRatio,
        userVelocity,
        velocityToVolume,
        randomVelocityRange,
        numPlaybackSteps,
        swing,
        octaveShiftRange,
        modVelocity, // each of these five puts its target in the place of the steps' own value
        modLength,
        modDuration,
        modStutterRate,
        modQmod,
        targetVelocity,
        targetLength,
        targetDuration,
        targetStutterRate,
        targetQmod,
        useTranspose
    };

    MidiStepAnimator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info);

    void start() override;
    void getProgramState (picojson::value& out, bool full) override;
    bool setProgramState (picojson::value const& in, bool full) override;
    void processControlTick() override;
    Ostrak::IVoiceManager* createVoiceManager() override;

    /** The positions that "Num Playback Steps" asks for, as far as the pattern has them. */
    int playbackStepsAt (float v) const;

    static int octavesAt (float v) { return choose (v, 7) - 3; }

    /** Sets the three shift parameters to climb or fall by that many octaves. */
    void setOctaveShiftRange (int octaves);

    StepperQmodList qmodTable { *this };
    std::deque<Step> steps;

private:
    struct MidiStepAnimatorSettings : Settings
    {
        int64_t numSteps = 128; // the range of "Num Playback Steps"

        MidiStepAnimatorSettings() { add ("numSteps", numSteps); }
    };

    void addParameters();
    void addStep (StepEntry entry);
    std::string uidOfStep (size_t index) const { return getUid() + "-step" + std::to_string (index + 1); }

    MidiStepAnimatorSettings settings;
};

} // namespace Vto::StepAnimator
