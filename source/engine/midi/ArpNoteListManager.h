// The notes that an arpeggio walks through: which keys and pedals put them there, and which one comes next.
// It has no clock and sends nothing.
#pragma once

#include "engine/midi/ArpShift.h"

#include <array>
#include <bitset>
#include <cstdint>
#include <vector>

namespace Vto
{

/** Below count, from the top byte of the engine's generator. */
int randomIndex (int count);

struct ArpNote
{
    /** The reasons for which a note stays after its key went up. */
    enum Hold : uint8_t
    {
        latched = 1,
        keyed = 2,
        sustained = 4,
        latchedBySecond = 8,
        held = 16,
        passed = 32
    };

    uint8_t key = 0;
    uint8_t outNote = 0;  // with shift or glissando; from 128 on it is silent
    uint8_t velocity = 0; // 0: released, and gone with the next step
    uint8_t holdFlags = 0;
    bool captured = false; // its key was down already when a pedal took it
    bool played = false;   // in this round of the shuffle
};

class ArpNoteListManager
{
public:
    enum LatchMode
    {
        keys,
        overplay,
        arpeg,
        add,
        automatic,
        pedals,
        numLatchModes
    };

    enum PlayOrder
    {
        played,
        up,
        down,
        upDown,
        upDownRepeat,
        random,
        shuffle,
        walk,
        last,
        numPlayOrders
    };

    ArpNoteListManager() { notes.reserve (capacity); }

    /** Forgets notes, pedals and shift; the settings stay. */
    void reset();

    // Keys and pedals. Keys are below 128.

    /** For every key, also those that the list is not given: a pedal may capture them. */
    void setKeyVelocity (uint8_t key, uint8_t velocity) { keyVelocities[key] = velocity; }

    bool takesKey (uint8_t key) const { return isInKeyRange (key) && notes.size() < keyVelocities.size(); }

    /** True when it is the first note of the list. */
    bool noteOn (uint8_t key, uint8_t velocity);
    bool passesNoteOn() const;

    /** True when the message is to go on. */
    bool noteOff (uint8_t key);

    void setLatchMode (LatchMode mode);
    void setLatch1Pedal (int value);
    void setLatch2Pedal (int value);
    void setHold (bool on);
    void reapplyHold();
    void releaseLatched();
    void removeReleased() { unplayedCount -= eraseReleased(); }

    // Playing

    /** Moves on and answers the note that is then current; null when there is none. */
    ArpNote const* step();

    /** The end of a cycle; at the limit "Stop" it empties the list. */
    void applyShiftLimit();
    void applyShiftToAll();

    std::vector<ArpNote> const& getNotes() const { return notes; } // in the order of arrival
    uint8_t getLastVelocity() const { return lastVelocity; }

    uint8_t lowKey = 0, highKey = 127;
    PlayOrder playOrder = played;
    bool glissando = false;
    bool passThrough = false; // in the mode "Keys", notes join the list and go on as well
    bool repeatOnce = false;  // the next step stays on its note
    ArpShift shift;

private:
    static constexpr size_t capacity = 256; // a full list, and all keys captured once more

    bool isInKeyRange (uint8_t key) const { return key >= lowKey && key <= highKey; }
    int size() const { return (int) notes.size(); }
    ArpNote& current() { return notes[(size_t) index]; }
    uint8_t holdFlagsOfNewNote() const;

    void addNote (uint8_t key, uint8_t velocity, uint8_t holdFlags, bool captured = false);
    void captureKeys (uint8_t holdFlags);
    void setFlag (uint8_t flag);
    void clearFlag (uint8_t flag); // and releases the notes that are left without any
    void releaseKey (uint8_t key);
    void resetShiftWhenKeysAreUp();
    int eraseReleased();

    template <class Test>
    void releaseIf (Test test);

    /** These answer true when they have completed a cycle. */
    bool advanceIndex (int removed);
    bool stepByPitch (bool upwards);
    bool stepUpAndDown();
    bool stepShuffled();

    bool moveToNeighbour (bool upwards);
    bool drawUnplayed();
    void beginShuffle();

    std::vector<ArpNote> notes;
    std::array<uint8_t, 128> keyVelocities {};
    std::bitset<128> heldKeys; // of those that the list was given
    LatchMode latchMode = keys;
    int index = 0, unplayedCount = 0;
    uint8_t lastVelocity = 0;
    bool goingUp = true;
    bool latch1Down = false, latch2Down = false, sustainDown = false;
    bool holdOn = false, holdApplied = false;
};

} // namespace Vto
