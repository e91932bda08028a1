// The messages that the steps have planned, each waiting for its tick.
#pragma once

#include "engine/midi/Keys.h"

namespace Vto::StepAnimator
{

class StepEventQueue
{
public:
    StepEventQueue() { pending.reserve (capacity); }

    /** Delays count from the tick in progress. A note is planned whole or not at all. */
    void addNote (uint8_t note, uint8_t velocity, int onDelay, int offDelay)
    {
        if (pending.size() + 2 > capacity)
            return;

        add ({ now + onDelay, MidiKind::noteOn, note, velocity });
        add ({ now + offDelay, MidiKind::noteOff, note, 0 });
    }

    void addController (uint8_t number, uint8_t value)
    {
        if (pending.size() < capacity)
            add ({ now, MidiKind::controller, number, value });
    }

    /** Hands over what is due, in the order in which it was planned, and ends the tick. */
    void tick (Ostrak::MidiEventsScheduler& scheduler)
    {
        auto next = pending.begin();

        for (; next != pending.end() && next->due <= now; ++next)
            scheduler.scheduleEvent (next->status, next->data1, next->data2, 0, 0);

        pending.erase (pending.begin(), next);
        ++now;
    }

    bool isEmpty() const { return pending.empty(); }
    void clear() { pending.clear(); }

private:
    struct Message
    {
        int64_t due;
        uint8_t status, data1, data2;
    };

    static constexpr size_t capacity = 4096; // ten keys, stuttered at the fastest rate through the longest step

    void add (Message message)
    {
        auto const isEarlier = [] (Message const& a, Message const& b) { return a.due < b.due; };
        pending.insert (std::upper_bound (pending.begin(), pending.end(), message, isEarlier), message);
    }

    std::vector<Message> pending; // earliest first
    int64_t now = 0;
};

} // namespace Vto::StepAnimator
