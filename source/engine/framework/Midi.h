// MIDI messages: decoded into calls, scheduled for later, and remembered as the state of a keyboard.

#pragma once

#include "engine/framework/Vst2.h"

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

namespace Ostrak
{
void initVstMidiEvent (VstMidiEvent& event, uint8_t const* bytes, int numBytes = 3);

/** An override of processMidiEvent or controlChange that does not call it gets none of the calls it decodes. */
class MidiEventsProcessor
{
public:
    virtual ~MidiEventsProcessor() = default;
    virtual void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) {}
    virtual void noteOff (uint8_t channel, uint8_t key, uint8_t velocity) {}
    virtual void allNotesOff (int channel) {} // -1: every channel
    virtual void programChange (uint8_t channel, uint8_t program) {}
    virtual void modWheel (uint8_t channel, float value) {}
    virtual void sustainPedal (uint8_t channel, bool down) {}
    virtual void volume (uint8_t channel, float value) {}
    virtual void pan (uint8_t channel, float value) {}
    virtual void pitchBend (uint8_t channel, float value) {} // 0..1, centre 0.5
    virtual void polyAftertouch (uint8_t channel, uint8_t key, uint8_t value) {}
    virtual void channelAftertouch (uint8_t channel, uint8_t value) {}
    virtual void processMidiEvent (uint8_t* bytes); // three bytes, may be rewritten in place
    virtual void controlChange (uint8_t channel, uint8_t controller, uint8_t value);
};

class IMidiEventsGenerator
{
public:
    virtual ~IMidiEventsGenerator() = default;
    virtual bool scheduleEvent (uint8_t status, uint8_t data1, uint8_t data2, uint8_t data3, int sampleOffset) = 0;
    virtual bool hasPendingEvents() = 0;
};

/** Up to 64 events in the order of their offsets. Rendering thread only. */
class MidiEventsScheduler : public IMidiEventsGenerator
{
public:
    MidiEventsScheduler() : events (64) {}
    bool scheduleEvent (uint8_t status, uint8_t data1, uint8_t data2, uint8_t data3, int sampleOffset) override;
    bool hasPendingEvents() override { return count != 0; }
    VstMidiEvent* peekEvent(); // the earliest, null when there is none
    void popEvent();
    void advance (int frames);
    void clearEvents() { readIndex = count = 0; }

protected:
    /** A power of two, set before anything waits. */
    void makeRoomFor (size_t numEvents)
    {
        capacity = numEvents;
        mask = numEvents - 1;
        events.resize (numEvents);
    }

    VstMidiEvent& waiting (size_t place) { return events[(readIndex + place) & mask]; }

    std::vector<VstMidiEvent> events;
    size_t capacity = 64, mask = 63, readIndex = 0, count = 0;
};

class KeyboardStateManager
{
public:
    virtual ~KeyboardStateManager() = default;
    void clearKeys();         // no key held, every velocity 0, changed
    uint8_t changed = 1;      // set here, cleared by whoever reads the state
    uint32_t heldNotes[4] {}; // bit n % 32 of word n / 32
    uint8_t velocities[128] {}, lastNote = 0;
    float modWheelValue = 0, pitchBendValue = 0.5f, aftertouchValue = 0;

protected:
    void setKey (uint8_t key, uint8_t velocity); // velocity 0 lets go of it
};

/** T, with a note taken of the keys and wheels that reach it. */
template <class T>
class KeyboardStateMidiProcessor : public T, public KeyboardStateManager
{
public:
    template <class... Args>
    explicit KeyboardStateMidiProcessor (Args&&... args) : T (std::forward<Args> (args)...)
    {
    }

    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override
    {
        setKey (key, velocity);
        T::noteOn (channel, key, velocity);
    }
    void noteOff (uint8_t channel, uint8_t key, uint8_t velocity) override
    {
        setKey (key, 0);
        T::noteOff (channel, key, velocity);
    }
    void allNotesOff (int channel) override
    {
        clearKeys();
        T::allNotesOff (channel);
    }

    void pitchBend (uint8_t, float value) override { pitchBendValue = value; }
    void modWheel (uint8_t, float value) override { modWheelValue = value; }
    void sustainPedal (uint8_t, bool) override {}
    void channelAftertouch (uint8_t, uint8_t value) override
    {
        aftertouchValue = value / 127.0f;
        changed = 1;
    }
};
} // namespace Ostrak
