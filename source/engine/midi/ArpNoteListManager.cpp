#include "engine/midi/ArpNoteListManager.h"

#include "engine/framework/Singletons.h"

#include <algorithm>
#include <utility>

namespace Vto
{
namespace
{
bool isPedalDown (int value) { return value >= 64; }
bool byKey (ArpNote const& a, ArpNote const& b) { return a.key < b.key; }
} // namespace

int randomIndex (int count) { return (int) (Ostrak::nextRandom() >> 24) * count / 256; }

void ArpNoteListManager::reset()
{
    notes.clear();
    heldKeys.reset();
    resetShiftWhenKeysAreUp();
    index = unplayedCount = 0;
    latch1Down = latch2Down = sustainDown = holdOn = holdApplied = passThrough = repeatOnce = false;
}

// The list

template <class Test>
void ArpNoteListManager::releaseIf (Test test)
{
    for (auto& note : notes)
        if (test (note))
            note.velocity = 0;
}

void ArpNoteListManager::addNote (uint8_t key, uint8_t velocity, uint8_t holdFlags, bool captured)
{
    if (notes.size() == capacity)
        return;

    notes.push_back ({ key, key, velocity, holdFlags, captured });
    ++unplayedCount;
    lastVelocity = velocity;
}

void ArpNoteListManager::captureKeys (uint8_t holdFlags)
{
    for (uint8_t key = 0; key < keyVelocities.size(); ++key)
        if (isInKeyRange (key) && keyVelocities[key] != 0)
            addNote (key, keyVelocities[key], holdFlags, true);
}

void ArpNoteListManager::setFlag (uint8_t flag)
{
    for (auto& note : notes)
        note.holdFlags |= flag;
}

void ArpNoteListManager::clearFlag (uint8_t flag)
{
    releaseIf ([flag] (ArpNote& note) { return (note.holdFlags &= (uint8_t) ~flag) == 0; });
}

void ArpNoteListManager::releaseLatched()
{
    releaseIf ([] (ArpNote& note) { return note.holdFlags != 0; });
}

void ArpNoteListManager::releaseKey (uint8_t key)
{
    releaseIf ([key] (ArpNote& note) { return note.key == key; });
    resetShiftWhenKeysAreUp();
}

void ArpNoteListManager::resetShiftWhenKeysAreUp()
{
    if (heldKeys.any())
        return;

    goingUp = true;
    lastVelocity = 0;
    shift.reset();
}

int ArpNoteListManager::eraseReleased()
{
    int const before = size();
    notes.erase (std::remove_if (notes.begin(), notes.end(), [] (ArpNote& note) { return note.velocity == 0; }),
                 notes.end());
    return before - size();
}

// Keys

bool ArpNoteListManager::passesNoteOn() const
{
    switch (latchMode)
    {
        case keys: return passThrough;
        case arpeg:
        case add: return ! latch1Down;
        case automatic: return false;
        case pedals: return latch2Down && ! sustainDown;
        default: return true;
    }
}

bool ArpNoteListManager::noteOn (uint8_t key, uint8_t velocity)
{
    bool const replacesHeldChord = holdOn && heldKeys.none();
    bool const joins = latchMode == keys || ! passesNoteOn();
    heldKeys.set (key);

    if (replacesHeldChord)
        clearFlag (ArpNote::held);

    if (joins)
        addNote (key, velocity, holdFlagsOfNewNote());

    if (replacesHeldChord)
    {
        setFlag (ArpNote::held);
        holdApplied = true;
    }
    return joins && size() == 1;
}

uint8_t ArpNoteListManager::holdFlagsOfNewNote() const
{
    switch (latchMode)
    {
        case keys: return passThrough ? ArpNote::passed : 0;
        case add: return ArpNote::latched;
        case automatic: return ArpNote::keyed;
        case pedals: return ArpNote::keyed | (sustainDown ? ArpNote::sustained : 0);
        default: return 0;
    }
}

bool ArpNoteListManager::noteOff (uint8_t key)
{
    // A key that the list took is let go of also when the range has moved away from it.
    if (! isInKeyRange (key) && ! heldKeys[key])
        return true;

    heldKeys.reset (key);

    auto const first = std::find_if (notes.begin(), notes.end(), [key] (ArpNote& note) { return note.key == key; });
    bool const isUnknown = first == notes.end();

    switch (latchMode)
    {
        case keys:
        {
            bool const wasPassed = std::any_of (first, notes.end(),
                                                [key] (ArpNote& note)
                                                { return note.key == key && (note.holdFlags & ArpNote::passed) != 0; });

            if (! holdOn || wasPassed)
                releaseKey (key);

            return isUnknown || passThrough || wasPassed;
        }

        case arpeg:
            releaseIf ([key] (ArpNote& note) { return note.key == key && note.holdFlags == 0; });
            [[fallthrough]];
        case add: return isUnknown || ! latch1Down || first->captured;

        case automatic:
            if (heldKeys.none())
                releaseLatched();

            resetShiftWhenKeysAreUp();
            return isUnknown;

        case pedals:
            if (sustainDown || latch2Down)
                releaseIf ([key] (ArpNote& note)
                           { return note.key == key && (note.holdFlags &= (uint8_t) ~ArpNote::keyed) == 0; });
            else
                releaseKey (key);

            return isUnknown || latch2Down;

        default: return true;
    }
}

// Latches

void ArpNoteListManager::setLatchMode (LatchMode mode)
{
    latchMode = mode;

    if (mode == keys || mode == pedals)
        releaseLatched();
    else
        clearFlag (0);
}

void ArpNoteListManager::setLatch1Pedal (int value)
{
    bool const isDown = isPedalDown (value);

    if (latchMode == pedals)
    {
        sustainDown = isDown;
        return isDown ? setFlag (ArpNote::sustained) : clearFlag (ArpNote::sustained);
    }

    if (std::exchange (latch1Down, isDown) == isDown)
        return;

    if (! isDown)
        releaseLatched();
    else if (latchMode == overplay || latchMode == arpeg || latchMode == add)
        captureKeys (ArpNote::latched);
}

void ArpNoteListManager::setLatch2Pedal (int value)
{
    if (latchMode != pedals)
        return;

    latch2Down = isPedalDown (value);

    if (! latch2Down)
        clearFlag (ArpNote::latchedBySecond);
    else if (notes.empty())
        captureKeys (ArpNote::latchedBySecond);
    else
        setFlag (ArpNote::latchedBySecond);
}

void ArpNoteListManager::setHold (bool on)
{
    if (std::exchange (holdOn, on) == on)
        return;

    holdApplied = false;
    on ? setFlag (ArpNote::held) : clearFlag (ArpNote::held);
}

void ArpNoteListManager::reapplyHold()
{
    if (std::exchange (holdApplied, false))
        setFlag (ArpNote::held);
}

// Playing

ArpNote const* ArpNoteListManager::step()
{
    bool const hadNote = index < size();
    int const previous = hadNote ? current().outNote : 0;

    if (std::exchange (repeatOnce, false) && hadNote)
        return &current();

    if (int const removed = eraseReleased(); ! notes.empty() && advanceIndex (removed))
        applyShiftLimit();

    if (notes.empty())
    {
        index = 0;
        return nullptr;
    }

    auto& note = current();
    int const from = hadNote ? previous : note.key;
    note.outNote = (uint8_t) (glissando ? from + std::clamp (note.key - from, -1, 1) : note.key + shift.offset);
    return &note;
}

void ArpNoteListManager::applyShiftLimit()
{
    if (shift.advance())
        return;

    notes.clear();
    index = 0;
}

void ArpNoteListManager::applyShiftToAll()
{
    for (auto& note : notes)
        note.outNote = (uint8_t) (note.key + shift.offset);
}

bool ArpNoteListManager::advanceIndex (int removed)
{
    if (index >= size())
        index = index < removed ? size() - 1 : 0;

    if (unplayedCount < 0 || unplayedCount > size())
        beginShuffle();

    if (glissando && current().outNote != current().key) // still on its way
        return false;

    switch (playOrder)
    {
        case played: return (index = (index + 1) % size()) == 0;
        case up: return stepByPitch (true);
        case down: return stepByPitch (false);
        case upDown:
        case upDownRepeat: return stepUpAndDown();
        case shuffle: return stepShuffled();
        case random: index = randomIndex (size()); return false;
        case walk: index = (index + (Ostrak::nextRandom() >> 31 != 0 ? 1 : size() - 1)) % size(); return false;
        default: index = size() - 1; return false;
    }
}

// Of several notes with one key, only the first is ever found.
bool ArpNoteListManager::moveToNeighbour (bool upwards)
{
    int const from = current().key;
    int nearest = 0;

    for (int i = 0; i < size(); ++i)
    {
        int const distance = (notes[(size_t) i].key - from) * (upwards ? 1 : -1);

        if (distance > 0 && (nearest == 0 || distance < nearest))
        {
            nearest = distance;
            index = i;
        }
    }
    return nearest != 0;
}

bool ArpNoteListManager::stepByPitch (bool upwards)
{
    if (moveToNeighbour (upwards))
        return false;

    auto const start = upwards ? std::min_element (notes.begin(), notes.end(), byKey)
                               : std::max_element (notes.begin(), notes.end(), byKey);
    index = (int) (start - notes.begin());
    return true;
}

bool ArpNoteListManager::stepUpAndDown()
{
    if (moveToNeighbour (goingUp))
        return false;

    goingUp = ! goingUp;

    if (playOrder != upDownRepeat)
        moveToNeighbour (goingUp);

    return goingUp;
}

bool ArpNoteListManager::stepShuffled()
{
    if (! drawUnplayed())
    {
        beginShuffle();
        drawUnplayed();
    }

    current().played = true;

    if (--unplayedCount != 0)
        return false;

    beginShuffle();
    return true;
}

bool ArpNoteListManager::drawUnplayed()
{
    int toSkip = randomIndex (unplayedCount);

    for (index = 0; index < size(); ++index)
        if (! current().played && toSkip-- == 0)
            return true;

    return false;
}

void ArpNoteListManager::beginShuffle()
{
    for (auto& note : notes)
        note.played = false;

    unplayedCount = size();
}

} // namespace Vto
