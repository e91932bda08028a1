// One MIDI player at 48 kHz under a host at 120 BPM, and the messages that get past it.
#pragma once

#include "engine/TypeBench.h"
#include "engine/plugins/Links.h"

using Message = std::array<int, 3>;
using Messages = std::vector<Message>;
using Numbers = std::vector<int>;
using Values = std::vector<std::pair<std::string, float>>; // of parameters, by name

class PlayerBench : public TypeBench
{
public:
    static constexpr int rate = 48000;
    static constexpr int framesPerTick = 250; // of a clock with 96 ticks a beat that follows the host

    explicit PlayerBench (std::string const& type, Values const& values = {}, std::string const& settings = {})
        : TypeBench (rate), player (add<Vto::VtoMidiPlayer> (type, settings))
    {
        setTempo (120);
        set (values);
    }

    void set (Values const& values)
    {
        for (auto const& [name, value] : values)
            TypeBench::set (player, name, value);
    }

    /** A program with these members, which leaves the parameters alone. */
    void load (std::string const& members) { EXPECT_TRUE (player.setProgramState (json ("{" + members + "}"), false)); }

    void press (Numbers const& keys, int velocity = 100)
    {
        for (int const key : keys)
            send (0x90, key, velocity);
    }

    void release (Numbers const& keys)
    {
        for (int const key : keys)
            send (0x80, key, 0);
    }

    void run (int frames) { render (constant (0, frames)); }
    void runTicks (int ticks) { run (ticks * framesPerTick); }

    /** What was heard since the last time. */
    Messages take()
    {
        Messages messages;

        for (auto const& message : std::exchange (heard, {}))
            messages.push_back ({ message.status, message.data1, message.data2 });

        return messages;
    }

    /** The same, but one field of the messages with one status. */
    Numbers take (int status, int Heard::*field = &Heard::data1)
    {
        Numbers numbers;

        for (auto const& message : std::exchange (heard, {}))
            if (message.status == status)
                numbers.push_back (message.*field);

        return numbers;
    }

    /** The same with the clock tick of each message, counted from the first. */
    std::vector<std::array<int, 3>> takeTimed()
    {
        std::vector<std::array<int, 3>> timed; // tick, status, first data byte

        for (auto const& message : heard)
            timed.push_back ({ (message.frame - heard[0].frame + framesPerTick / 2) / framesPerTick, message.status,
                               message.data1 });

        heard.clear();
        return timed;
    }

    /** What comes out at once for this message. */
    Messages through (Message message)
    {
        heard.clear();
        send (message[0], message[1], message[2]);
        return take();
    }

    std::vector<float> published()
    {
        auto const& values = dynamic_cast<Vto::VtoQmodSource&> (player).values;
        return { values.begin(), values.end() };
    }

    Vto::VtoMidiPlayer& player;
};
