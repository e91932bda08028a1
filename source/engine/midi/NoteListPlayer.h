// What the arpeggiator and the step animator share: they take keys into a note list and play it on a clock.
#pragma once

#include "engine/midi/ArpNoteListManager.h"
#include "engine/midi/Keys.h"
#include "engine/midi/TickClock.h"

namespace Vto
{

class NoteListPlayer : public VtoMidiPlayer
{
public:
    class NoteListVoice;

    enum
    {
        onOff = VtoMidiPlayer::firstOwnParameter,
        tempo,
        lowKey,
        highKey,
        latchMode,
        playOrder,
        firstOwnParameter
    };

    /** A second run of parameters, counted from where the type has it. */
    enum
    {
        noteShift,
        shiftLimit,
        limitOption,
        glissando,
        latch1,
        latch2,
        numShiftParameters
    };

    static constexpr int widestNoteShift = 48, widestShiftLimit = 88; // semitones

    NoteListPlayer (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info);

    void quantizeParameter (int index, float& value) override;

    /** Keeps a layer awake whose voices rest between two steps. */
    bool hasPendingEvents() override;

    static bool isOn (float v) { return v >= 0.5f; }

protected:
    void addSwitch (int index, std::string const& name, float defaultValue = 0);
    void addShiftParameters (int first);

private:
    int firstShiftParameter = 0;
};

class NoteListPlayer::NoteListVoice : public MidiPlayerVoice
{
public:
    explicit NoteListVoice (NoteListPlayer* player) : MidiPlayerVoice (player), player (*player) {}

    /** An override passes on what it does not know. */
    void handleParameterChange (int index, float value) override;
    bool handleMidiEvent (VstMidiEvent& event) override;
    void noteOffWhileBypassed (VstMidiEvent const& event) override { handleNoteOff (event); }

    int framesToNextEvent() const override { return clock.framesUntil (ticksToNextEvent(), framesPerTick()); }

    virtual bool isBusy() const { return ! noteList.getNotes().empty(); }

protected:
    /** Every delivery of "OnOff", also one that changes nothing. */
    virtual void setRunning (bool on) = 0;
    virtual void firstNoteArrived() = 0;

    /** At 96 ticks a beat. */
    int64_t ticksIn (int frames) { return clock.advance (frames, framesPerTick()); }

    virtual float getTempoRatio() const { return 1; }
    virtual int ticksToNextEvent() const { return 1; }

    NoteListPlayer& player;
    ArpNoteListManager noteList;
    bool running = false;

private:
    float framesPerTick() const;
    void handleShiftParameter (int which, float value);
    bool handleNoteOn (VstMidiEvent const& event);
    bool handleNoteOff (VstMidiEvent const& event);

    TickClock clock;
};

} // namespace Vto
