/*
 * Turns the controls of a performance echo into times, level targets and repeater settings, and
 * decides when the effect starts and stops. A parameter change enters through apply, which handles
 * the slot that moved and then calls update to derive the rest anew. A start goes through trigger,
 * either straight into engage or into a wait for a beat that the audio code counts; disengage ends
 * it. Two modes are held side by side: the selected one that the controls show and the running one
 * that the sound follows. They may differ until the next render adopts the selected one.
 */
#include "synthfx/delay/DJDelay.h"

namespace Belvik::Qz4M
{
namespace
{
// The place in this list is cast straight to Mode, so the order must match the enum and the rows
// of modeInfos.
const qvParameterTypeString modeNames {
    "Echo|Time Sweep|Ducking Echo|Echo Out|Fill Out|Spiral|Duck Down|Scale Down|Scale Ride|Helix|Helix "
    "Out|Roll|TR-Echo|TR-HPEcho|TR-DuckDown|TR-TimeSweep|TR-Helix"
};

// The numbers of these lists are the beats of a cycle.
const qvParameterTypeNumberList echoTimes {
    "Time 1/32|Time 1/16|Time 1/8|Time 1/4|Time 1/3|Time 1/2|Time 3/4|Time 1|Time 3/2|Time 2|Time 3|Time 4",
    { 0.03125f, 0.0625f, 0.125f, 0.25f, 1.0f / 3, 0.5f, 0.75f, 1.0f, 1.5f, 2.0f, 3.0f, 4.0f }
};
const qvParameterTypeNumberList trEchoTimes { "Time 1/4|Time 1/3|Time 1/2|Time 3/4|Time 1|Time 3/2|Time 2|Time 4",
                                              { 0.25f, 1.0f / 3, 0.5f, 0.75f, 1.0f, 1.5f, 2.0f, 4.0f } };
const qvParameterTypeNumberList sweepTimes {
    "Time 1/16|Time 1/8|Time 1/4|Time 1/3|Time 1/2|Time 3/4|Time 1|Time 3/2|Time 2|Time 3|Time 4",
    { 0.0625f, 0.125f, 0.25f, 1.0f / 3, 0.5f, 0.75f, 1.0f, 1.5f, 2.0f, 3.0f, 4.0f }
};
const qvParameterTypeNumberList stepTimes { "Time 1/16|Time 1/8|Time 1/4|Time 1/3|Time 1/2|Time 3/4|Time 1|Time 2",
                                            { 0.0625f, 0.125f, 0.25f, 1.0f / 3, 0.5f, 0.75f, 1.0f, 2.0f } };
const qvParameterTypeNumberList helixOutTimes { "Time 1/4|Time 1/2|Time 3/4|Time 1|Time 2",
                                                { 0.25f, 0.5f, 0.75f, 1.0f, 2.0f } };
const qvParameterTypeNumberList rollTimes { "Time 1/32|Time 1/16|Time 1/8|Time 1/4|Time 1/2|Time 1|Time 2",
                                            { 0.03125f, 0.0625f, 0.125f, 0.25f, 0.5f, 1.0f, 2.0f } };
const qvParameterTypeNumberList echoOutTimes {
    "Time 1/4|Time 1/3|Time 1/2|Time 3/4|Time 1|Time 3/2|Time 2|Time 3|Time 4",
    { 0.25f, 1.0f / 3, 0.5f, 0.75f, 1.0f, 1.5f, 2.0f, 3.0f, 4.0f }
};
const qvParameterTypeNumberList patterns {
    "Patt 1|Patt 2|Patt 3|Patt 4|Patt 5|Patt 6|Patt 7|Patt 8|Patt 9|Patt 10(T)|Patt 11(T)|Patt 12(T)|Patt 13(T)",
    { 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 2.0f / 3 }
};

// Nine places, as in the tables by length here and in the engine; a tenth name would index past
// their ends.
const qvParameterTypeString lengths {
    "Length 1|Length 2|Length 3|Length 4|Length 5|Length 6|Length 7|Length 8|Length 9"
};
const qvParameterTypeString bars { "1 Bar|2 Bars|3/4 Bars" };
// Not read back by name: updateFilters rounds the raw slot value to 0, 1 or 2 and moves the
// spiral's filters by that.
const qvParameterTypeString resonances { "Reso Low|Reso Mid|Reso High" };
const qvParameterTypeString fallingScales { "Scl Maj|Scl Min|Scl Whole|Scl Penta" };
const qvParameterTypeString ridingScales { "Scl Maj|Scl Min|Scl Oct1|Scl Oct2|Scl Penta" };
const qvParameterTypeString unused { "--" };
// The ratio of the two ends, 4000 / 2 = 2000, is also the base of the logarithm in apply, so
// change them together.
const qvParameterTypeExp helixTime { "", "%.0f ms", 2.0f, 4000.0f };
const qvParameterTypeFloat decay { "%.1f %%", nullptr, 0.0f, 9.0f };
const qvParameterTypeFloat filterPosition { "%.1f %%", nullptr, -100.0f, 100.0f };
const qvParameterTypeFloat filterResonance { "%.1f %%", nullptr, 0.7f, 3.0f };

// What trigger does with a start: engage in the same call, or leave the counting of beats to
// followBeat.
enum class Start
{
    atOnce,
    onBeat,
    // Lets about one cycle go by after the trigger, then engages at the next cycle start.
    afterWholeCycle
};

// One row per mode. The members are references, so the lists must live as long as the table; here
// they have static storage.
struct ModeInfo
{
    Start start;
    const qvParameterTypeNumberList& cycle; ///< what Param1 picks from
    const qvParameterType& shownFirst;
    const qvParameterType& shownSecond;
};

// Indexed by Mode without a range check, so a new mode needs its row at the same place as in the
// enum.
const ModeInfo modeInfos[] {
    { Start::atOnce, echoTimes, echoTimes, unused },
    { Start::onBeat, sweepTimes, sweepTimes, lengths },
    { Start::atOnce, echoTimes, echoTimes, unused },
    { Start::onBeat, echoOutTimes, echoOutTimes, unused },
    { Start::afterWholeCycle, patterns, patterns, bars },
    { Start::atOnce, echoTimes, echoTimes, resonances },
    { Start::afterWholeCycle, stepTimes, stepTimes, lengths },
    { Start::afterWholeCycle, stepTimes, stepTimes, fallingScales },
    { Start::afterWholeCycle, stepTimes, stepTimes, ridingScales },
    { Start::atOnce, echoTimes, echoTimes, helixTime },
    { Start::onBeat, helixOutTimes, helixOutTimes, lengths },
    { Start::afterWholeCycle, rollTimes, rollTimes, unused },
    { Start::atOnce, trEchoTimes, trEchoTimes, decay },
    { Start::onBeat, sweepTimes, echoTimes, lengths },
    { Start::atOnce, stepTimes, echoTimes, lengths },
    { Start::onBeat, sweepTimes, echoTimes, lengths },
    { Start::atOnce, patterns, patterns, bars },
};

// Pitch ratios of so many semitones down or up.
constexpr float down1 = 0.943874f, down2 = 0.890899f, down3 = 0.840896f, down5 = 0.749154f, down7 = 0.66742f;
constexpr float up1 = 1.059463f, up2 = 1.122462f, up3 = 1.189207f;

// The leading number of a row counts the ratios that follow it.
constexpr SliceRepeater::PitchRow chromaticRow { 1, { down1 } };
// Rows in the order of fallingScales. The steps of the first row add up to 1 + 2 + 2 + 2 + 1 + 2 +
// 2 = 12 semitones, one octave down.
constexpr SliceRepeater::PitchRow fallingRows[] {
    { 7, { down1, down2, down2, down2, down1, down2, down2 } },
    { 7, { down2, down2, down1, down2, down2, down1, down2 } },
    { 1, { down2 } },
    { 5, { down2, down3, down2, down2, down3 } },
};
// Rows in the order of ridingScales. The ratios of each row multiply to about 1, so a full pass
// returns to its starting pitch: in the fourth, 5 and 7 semitones down meet one octave up.
constexpr SliceRepeater::PitchRow ridingRows[] {
    { 6, { down1, down2, down2, up2, up2, up1 } },
    { 6, { down2, down2, down1, up1, up2, up2 } },
    { 2, { 0.5f, 2.0f } },
    { 3, { down5, down7, 2.0f } },
    { 4, { down2, down3, up3, up2 } },
};

// Parallel to stepTimes. From half a beat upwards a slice lasts a quarter beat: 0.75 / 3, 1 / 4
// and 2 / 8 all give 0.25.
constexpr int slicesByStepTime[] { 1, 1, 1, 2, 2, 3, 4, 8 };
// Gain from one slice to the next. With 0.5 the fourth step is down to 0.06 of the start, with
// 0.975 still at 0.90.
constexpr float sliceGainsByLength[] { 0.5f, 0.6f, 0.7f, 0.81f, 0.87f, 0.91f, 0.94f, 0.96f, 0.975f };
constexpr float approachFactorsByLength[] { 0.7f, 0.59f, 0.49f, 0.4f, 0.32f, 0.25f, 0.19f, 0.14f, 0.1f };

/** The times in beats that a sweep passes; it stays longer on the later ones. */
float getSweepBeats (int place)
{
    // Repeated entries hold a time for several places: the last four all give an eighth of a beat.
    constexpr int divisors[] { 256, 224, 192, 160, 128, 112, 96, 80, 64, 60, 56, 52, 48, 44, 40, 36, 32, 30,
                               28,  26,  24,  22,  20,  18,  16, 15, 14, 13, 12, 11, 10, 9,  8,  8,  8,  8 };

    // Needs a place of 0 or more, which holds because the sweep counter starts at 0 and only
    // grows.
    if (place < int (std::size (divisors)))
        return 1.0f / float (divisors[place]);

    // Places 36 to 51 give a quarter beat and 52 to 63 a half. From 64 on a beat is added every
    // eight places, 64 giving 1 and 72 giving 2, up to 4 beats.
    return place < 52 ? 0.25f : (place < 64 ? 0.5f : float (std::min (place / 8 - 7, 4)));
}

// Relies on the TR modes standing together at the end of the enum.
bool usesFader (DJDelay::Mode mode) { return mode >= DJDelay::trEcho; }

/** Depth works in two halves: the lower one brings the effect in, the upper one makes it stronger. */
float lowerHalf (float depth) { return std::min (1.0f, 2.0f * depth); }
// At a depth of 0.5 the lower half is already 1 and this one still 0; at 0.75 they are 1 and 0.5.
float upperHalf (float depth) { return std::max (0.0f, 2.0f * depth - 1.0f); }
} // namespace

DJDelay::DJDelay (qvDSP_Parent* parent, HostContext* hostContext)
    : StereoEffect (parent, hostContext), compressor (this, hostContext)
{
    // The types given for Param1 and Param2 are those of the first row of modeInfos, since Mode
    // starts at 0; selectMode swaps them later.
    static const ParameterDescriptor table[] {
        { modeSlot, "Mode", "Mode", &modeNames, 0.0f },
        { onSlot, "On", "On", &types::onOff, 0.0f },
        { depthSlot, "Depth", "Depth", &types::percent, 0.0f },
        { firstSlot, "Param1", "Param1", &echoTimes, 0.5f },
        { secondSlot, "Param2", "Param2", &unused, 0.0f },
        { filterSlot, "LPHP", "LP/HP", &filterPosition, 0.5f },
        { resonanceSlot, "FilterResonance", "Resonance", &filterResonance, 0.0f },
        { faderSlot, "Fader", "Fader", &types::percent, 1.0f },
    };

    setParameterTable (table);
    addGlides (send, wet, dry, feedback, fader);
    // Only the loop of the Echo mode runs through this compressor, where it holds the level when
    // the feedback nears 1.
    compressor.setParameter (Compressor::thresholdSlot, 1.0f);
    compressor.setParameter (Compressor::attackSlot, 0.0f);
    compressor.setParameter (Compressor::releaseSlot, 0.4f);
    compressor.setParameter (Compressor::ratioSlot, 0.7f);
}

// Slots without a case, such as Param2, take effect solely through the update at the end, which
// reads their stored values.
void DJDelay::apply (int slot, float v)
{
    switch (slot)
    {
        case modeSlot: selectMode (Mode (indexOf (slot))); break;
        case onSlot: switchOn (v > 0.5f); break;
        // A move of Depth while engaged switches Roll to a plain crossfade; engage clears the mark
        // for the next run.
        case depthSlot: depthMovedWhileRolling = state == State::engaged; break;
        case resonanceSlot: filter.setResonance (v); break;
        case faderSlot: moveFader (v); break;
        // The time is 2 ms * 2000^v, so v is log (ms / 2) / log (2000), and the half turns 60000
        // into 30000. One beat at 120 bpm is 500 ms: log (250) / log (2000) = 0.726.
        case firstSlot:
            // In Helix a note sets the time in ms, which can then be bent; preparing keeps the bent one.
            if (selectedMode == helix && ! isPreparing())
                qvDSP::setParameter (secondSlot, float (std::log (echoTimes.getNumber (v) * 30000.0 / host().tempo)
                                                        / std::log (2000.0)));
            break;
        case filterSlot:
            // A narrow band around the middle counts as centre, so the filter needn't be set to
            // exactly 0.5 to rest. Below it 0.25 becomes a low-pass position of 0.5.
            if (v > 0.505f)
                filter.setHighPassPosition (std::min (bipolar (v), 0.992f));
            else
                v < 0.495f ? filter.setLowPassPosition (2.0f * v) : filter.setCentre();
            break;
        default: break;
    }

    update();
}

// The labels change at once. The running mode follows at once only while preparing or before the
// line has a size; otherwise On is switched off and render makes the change.
void DJDelay::selectMode (Mode wanted)
{
    // False when the same mode is applied again, so a repeated call doesn't overwrite a bent Helix
    // time below.
    const bool isNew = std::exchange (selectedMode, wanted) != wanted;
    showAs (firstSlot, modeInfos[wanted].shownFirst);
    showAs (secondSlot, modeInfos[wanted].shownSecond);
    usesFader (wanted) ? showAs (depthSlot, unused) : showAs (depthSlot, types::percent);
    usesFader (wanted) ? showAs (filterSlot, unused) : showAs (filterSlot, filterPosition);

    if (isPreparing() || line.size() == 0)
        mode = wanted;
    else if (wanted != mode)
        setParameter (onSlot, 0.0f);

    // Needs selectedMode to be set already: in Helix this derives the time in ms from the note.
    if (isNew)
        reapply (firstSlot);
}

void DJDelay::switchOn (bool on)
{
    // A mode change is still pending, so On springs back and the old mode can't start again before
    // render has swapped it.
    if (selectedMode != mode)
        qvDSP::setParameter (onSlot, 0.0f);

    // On while already waiting or engaged changes nothing, so a repeated On doesn't restart the
    // effect.
    if (! on || selectedMode != mode)
        disengage (State::idle);
    else if (state == State::idle && usesFader (mode))
        state = State::awaitingFader;
    else if (state == State::idle)
        trigger();
}

// Acts when the fader slot is applied, not when On is: a fader that is already down when a TR mode
// is armed starts nothing until it is applied again. Raising it returns to the armed state, so the
// next pull starts the mode without touching On.
void DJDelay::moveFader (float position)
{
    const bool isDown = position < 0.01f;

    if (isDown && state == State::awaitingFader)
        trigger();
    else if (! isDown && usesFader (mode) && state != State::idle)
        disengage (State::awaitingFader);
}

void DJDelay::trigger()
{
    if (modeInfos[mode].start == Start::atOnce)
        return engage();

    state = State::awaitingBeat;
    // Forget the half of the cycle seen in an earlier run, or the first frame could pass for a
    // cycle start.
    wasLateInCycle = false;
    // The missing hundredth lets a start right after a beat take the very next cycle in spite of
    // rounding. With a cycle of 1 beat, a trigger 0.005 beats late still engages at the next beat,
    // but one 0.02 late waits for the beat after it.
    beatsToCapture = modeInfos[mode].start == Start::afterWholeCycle ? 0.99 * cycleBeats : 0.0;
}

// Reached from trigger or, in the middle of a block, from followBeat. The state and the counters
// must be set before update, which reads them, and the repeater starts last because update fills
// its settings.
void DJDelay::engage()
{
    state = State::engaged;
    clear (sweepCounter, wasLateInCycle, depthMovedWhileRolling, helixRingsOut);
    // Place 3 of the rising cutoffs, which is 140 Hz.
    highPassPosition = 3.0f;
    update();
    repeater.start (host().samplesPerBeat);

    // These modes are silent until now, so they need no gentle start.
    if (usesFader (mode) || modeInfos[mode].start != Start::atOnce)
    {
        // Both taps jump to the new time, so no crossfade from the old distance is heard.
        delay = previousDelay = wantedDelay;
        updateFilters (true);
    }
}

void DJDelay::disengage (State next)
{
    // Must be read before the state changes. A Helix that is already ringing out goes on doing so
    // if it is disengaged twice.
    helixRingsOut = mode == helix && (helixRingsOut || state == State::engaged);
    state = next;
}

// The times come first: the repeater settings read cycleBeats, and the levels read both cycleBeats
// and echoBeats.
void DJDelay::update()
{
    // At 0.5 the lower half is 1 and the upper 0, so the effect is fully in but without extra
    // strength.
    if (usesFader (selectedMode))
        qvDSP::setParameter (depthSlot, 0.5f); // these modes have no Depth

    updateTimes();
    updateRepeater();
    updateModeLevels();
    updateFilters (false);
}

// Gives 0 to 8 whatever list Param2 shows at the moment.
int DJDelay::getStepIndex() const { return lengths.valueToIndex (valueOf (secondSlot)); }

void DJDelay::updateTimes()
{
    const float choice = valueOf (firstSlot);
    cycleBeats = modeInfos[mode].cycle.getNumber (choice);
    // This mode alone picks its cycle and its echo from two different lists with the same control
    // value.
    echoBeats = mode == trHighPassEcho ? echoTimes.getNumber (choice) : float (cycleBeats);

    // The sweep lengthens the echo until it meets the chosen time. With 1 beat chosen, counter 40
    // gives 0.25, 52 gives 0.5 and 64 the full beat.
    if (mode == timeSweep || mode == trTimeSweep)
        echoBeats = std::min (echoBeats, getSweepBeats (int (sweepCounter)));

    // An echo that is longer than the line wraps around it.
    const double frames = std::min (double (echoBeats * getSamplesPerBeat()), 1.0e9);
    // The cap above keeps the cast within int. The inner maximum stops a negative delay, and the
    // outer one a division by zero while the line is still empty.
    wantedDelay = std::max (int (frames) - 1, 0) % std::max (line.size(), 1);
    wantedHelixDelay = helixTime.toDisplayValue (valueOf (secondSlot)) * 0.001 * sampleRate - 1.0;
}

void DJDelay::updateRepeater()
{
    using Plan = SliceRepeater::Plan;
    const float first = valueOf (firstSlot), second = valueOf (secondSlot);
    auto& settings = repeater.settings;

    // The settings are filled in for all modes, but only those that runMode sends to the repeater
    // use them.
    settings.plan = mode == roll
                        ? Plan::roll
                        : (mode == helixOut ? Plan::approach
                                            : (mode == fillOut || mode == trHelix ? Plan::pattern : Plan::pitchSteps));
    settings.cycleBeats = cycleBeats;
    settings.pattern = patterns.valueToIndex (first);
    settings.endMarker = bars.valueToIndex (second) + 1;
    // Stays 1 up to half depth, then falls to 0.5 at full depth.
    settings.openShare = 1.0f - 0.5f * upperHalf (valueOf (depthSlot));
    settings.slicesPerCycle = slicesByStepTime[stepTimes.valueToIndex (first)];
    // The rows have static storage, so the pointer stays valid after this call.
    settings.pitches = mode == scaleDown
                           ? &fallingRows[fallingScales.valueToIndex (second)]
                           : (mode == scaleRide ? &ridingRows[ridingScales.valueToIndex (second)] : &chromaticRow);
    settings.gainPerSlice = mode == scaleDown ? 0.94f : (mode == scaleRide ? 1.0f : sliceGainsByLength[getStepIndex()]);
    settings.lastLength = 0.25f - 0.1875f * upperHalf (valueOf (depthSlot));
    settings.approachFactor = approachFactorsByLength[getStepIndex()];
}

void DJDelay::updateModeLevels()
{
    // Set before getEngagedLevels, which reads this target. In TR modes the fader is a switch and
    // leaves the input at full gain; elsewhere 0.5 gives 0.25.
    fader.target = usesFader (selectedMode) ? 1.0f : square (valueOf (faderSlot));

    // runHelix moves wet and dry itself during the ring-out, so only the input to the line is
    // closed here.
    if (helixRingsOut)
    {
        send.target = 0.0f;
        return;
    }

    // These modes keep their wet and feedback levels after Off and just stop feeding the line, so
    // the echoes die away by themselves.
    const bool isEngaged = state == State::engaged, ringsOn = mode == echo || mode == duckingEcho || mode == spiral;
    const float restingFeedback = mode == timeSweep || mode == trTimeSweep ? 0.5f : 0.0f;
    // At rest the other modes keep recording the input unheard, so the line already holds sound
    // when they engage.
    const Levels levels = isEngaged || ringsOn ? getEngagedLevels() : Levels { 1.0f, 0.0f, 1.0f, restingFeedback };

    send.target = ringsOn && ! isEngaged ? 0.0f : levels.send;
    wet.target = levels.wet;
    // Kept apart from the glide because render derives the dry target from it again, with the fade
    // of Helix Out.
    dry.target = wantedDry = levels.dry;
    feedback.target = levels.feedback;
}

/** The feedback with which the echoes fall to the given gain in the given time. */
float DJDelay::getDecayFeedback (float gain, float seconds) const
{
    // One beat at 120 bpm lasts 0.5 s, so a fall to 0.025 in 1 s needs 0.025^0.5 = 0.158 per echo.
    return std::pow (gain, float (echoBeats * 60.0 / host().tempo) / seconds);
}

DJDelay::Levels DJDelay::getEngagedLevels() const
{
    const float depth = valueOf (depthSlot), full = lowerHalf (depth), ducked = 1.0f - full,
                strength = upperHalf (depth);
    // The echoes reach 0.7 at half depth and 1 at full; the repeats go from 0.7 to 1, where the
    // feedback alone no longer fades them.
    const float echoes = 0.7f * full + 0.3f * strength, repeats = 0.7f + 0.3f * strength;
    const float input = depth > 0.5f ? 0.0f : 1.0f;

    switch (mode)
    {
        case echo: return { 1.0f, echoes, 1.0f, repeats };
        case duckingEcho:
            // Silent until the fader is nearly closed; the echoes then fill the gap.
            return valueOf (faderSlot) > 0.05f ? Levels { 1.0f, 0.0f, 1.0f, 0.0f }
                                               : Levels { 1.0f, echoes, 1.0f, repeats };
        case echoOut: return { input, echoes, input, 0.7f + 0.15f * strength };
        // The fader scales only the input of the line, so the wet level takes it too, or echoes
        // already recorded would ignore it.
        case helix: return { 1.0f - strength, echoes * fader.target, 1.0f - strength, repeats };
        case spiral:
            // Both limits are met at a depth of 0.8: 0.875 * 0.8 = 0.7 and 1.0625 * 0.8 + 0.15 =
            // 1.
            return depth < 0.02f ? Levels { 1.0f, 0.0f, 1.0f, 0.0f }
                                 : Levels { 1.0f, std::min (0.7f, 0.875f * depth), 1.0f,
                                            std::min (1.0f, 1.0625f * depth + 0.15f) };
        case roll:
            // At a depth of 0.5 the untouched Roll has fully replaced the dry sound; once Depth
            // has moved, the same place is an even mix.
            return depthMovedWhileRolling ? Levels { 0.0f, depth * fader.target, 1.0f - depth, 0.0f }
                                          : Levels { 0.0f, full * fader.target, ducked, 0.0f };
        case trEcho:
            return { 0.0f, echoes, ducked,
                     getDecayFeedback (0.025f, 1.3f * decay.toDisplayValue (valueOf (secondSlot)) + 1.0f) };
        case trHighPassEcho:
            // The fall to 0.05 takes from 1 s at the first length to 15.4 s at the ninth.
            return { 0.0f, echoes, ducked, getDecayFeedback (0.05f, 1.8f * float (getStepIndex()) + 1.0f) };
        case timeSweep:
        case trTimeSweep:
            // While the time still grows, the input stays fully open up to a quarter beat and then
            // closes bit by bit: at half a beat the send is 1 - 0.5^2 = 0.75.
            if (echoBeats < cycleBeats)
                return { 1.0f - square (std::max (0.0f, 1.0f - 0.25f / echoBeats)), full * fader.target, ducked, 0.7f };

            // The exponent makes the loss per beat equal for any echo time: a depth of 0.5 gives
            // 0.5 at 1 beat and 0.25 at 2.
            return { 0.0f, full * fader.target, ducked, std::pow (std::max (depth, 0.5f), echoBeats) };
        default: return { 0.0f, full, ducked, 0.0f };
    }
}
} // namespace Belvik::Qz4M
