#include "engine/framework/Midi.h"

#include <algorithm>
#include <iterator>

namespace Ostrak
{
void initVstMidiEvent (VstMidiEvent& event, uint8_t const* bytes, int numBytes)
{
    VstMidiEvent fresh; // the bytes may be the event's own
    fresh.type = kVstMidiType;
    fresh.byteSize = sizeof (VstMidiEvent);
    fresh.flags = kVstMidiEventIsRealtime;
    std::copy_n (bytes, std::clamp (numBytes, 0, 4), fresh.midiData);
    event = fresh;
}

void MidiEventsProcessor::processMidiEvent (uint8_t* bytes)
{
    // Keys and controllers serve as indices, so they keep to their seven bits.
    uint8_t const channel = bytes[0] & 0x0f, first = bytes[1] & 0x7f, second = bytes[2] & 0x7f;

    switch (bytes[0] & 0xf0)
    {
        case 0x80: return noteOff (channel, first, second);
        case 0x90: return second == 0 ? noteOff (channel, first, 0) : noteOn (channel, first, second);
        case 0xa0: return polyAftertouch (channel, first, second);
        case 0xb0: return controlChange (channel, first, second);
        case 0xc0: return programChange (channel, first);
        case 0xd0: return channelAftertouch (channel, first);
        case 0xe0:
        {
            // Two divisors, so that both the centre and the top are exact.
            int const bend = second << 7 | first;
            return pitchBend (channel, (float) bend / (bend <= 8192 ? 16384.0f : 16383.0f));
        }
        default: return;
    }
}

void MidiEventsProcessor::controlChange (uint8_t channel, uint8_t controller, uint8_t value)
{
    switch (controller)
    {
        case 1: return modWheel (channel, value / 127.0f);
        case 7: return volume (channel, value / 127.0f);
        case 10: return pan (channel, value / 127.0f);
        case 64: return sustainPedal (channel, value > 63);
        case 120:
        case 123: return allNotesOff (channel);
        default: return;
    }
}

bool MidiEventsScheduler::scheduleEvent (uint8_t status, uint8_t data1, uint8_t data2, uint8_t data3, int sampleOffset)
{
    if (count == capacity)
        return false;

    auto place = count++;
    for (; place > 0 && waiting (place - 1).deltaFrames > sampleOffset; --place)
        waiting (place) = waiting (place - 1);

    uint8_t const bytes[] = { status, data1, data2, data3 };
    initVstMidiEvent (waiting (place), bytes, 4);
    waiting (place).deltaFrames = sampleOffset;
    return true;
}

VstMidiEvent* MidiEventsScheduler::peekEvent() { return count != 0 ? &waiting (0) : nullptr; }

void MidiEventsScheduler::popEvent()
{
    if (count == 0)
        return;

    readIndex = (readIndex + 1) & mask;
    --count;
}

void MidiEventsScheduler::advance (int frames)
{
    for (size_t i = 0; i < count; ++i)
        waiting (i).deltaFrames = std::max (waiting (i).deltaFrames, frames) - frames;
}

void KeyboardStateManager::clearKeys()
{
    std::fill (std::begin (heldNotes), std::end (heldNotes), 0);
    std::fill (std::begin (velocities), std::end (velocities), 0);
    changed = 1;
}

void KeyboardStateManager::setKey (uint8_t key, uint8_t velocity)
{
    if (key >= std::size (velocities))
        return;

    auto& word = heldNotes[key / 32];
    auto const bit = 1u << (key % 32);
    word = velocity != 0 ? word | bit : word & ~bit;
    velocities[key] = velocity;
    changed = 1;

    if (velocity != 0)
        lastNote = key;
}
} // namespace Ostrak
