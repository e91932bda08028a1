// Whatever happens to a player while it is played, every note that got past it ends.
#include "engine/midi/PlayerBench.h"

#include <random>

using namespace Vto;

namespace
{
struct Player
{
    std::string type, program = {};

    /** Some treat a note-off by the setting of its own moment, which stored patches may count on. These are played
        with fixed values, and do not come back from a bypass while keys are down. */
    Values fixed = {};
};

Player const players[] {
    { "@MidiChord" },
    { "@MidiNoteDelay" },
    { "@MidiNoteDelay", R"("pluginSettings":{"passthrough":false})" },
    { "@MidiLayerGroupFilter" },
    { "@MidiCCFilter" },
    { "@MidiPadPlayer" },
    { "@MidiStringArticulation" },
    { "@MidiScaleTransposer" },
    { "@MidiVelocityScaler" },
    { "@MidiArpeggiator" },
    { "@MidiSequencer", R"("midifile":")" SPINDRA_SOURCE_DIR R"(/tests/engine/midi/TwoVoices.mid")" },
    { "@MidiStepAnimator", R"("steps":[{"noteType":0.33,"duration":1},{"noteType":0.83},{"noteType":0.5,"arpType":0.8},
                                       {"noteType":0.67},{},{"noteType":1,"arpType":0.8,"stutterRate":1}])" },
    { "@MidiChannelFilter", {}, { { "Ch2", 0 } } },
    { "@MidiNoteFilter", R"("pluginSettings":{"hasAutoNoteBase":true})", { { "Note min", 0.5f } } },
    { "@MidiTransposer", {}, { { "Amount", 0.6f } } },
};

class Session : public PlayerBench
{
public:
    Session (Player const& played, unsigned seed)
        : PlayerBench (played.type, played.fixed), isFixed (! played.fixed.empty()), random (seed)
    {
        load (played.program);
    }

    void doSomething()
    {
        int const pedals[] { 64, 118, 119 };
        int const choice = below (100);

        if (choice < 45)
            toggleKey ({ below (2), 58 + below (10) });
        else if (choice < 50)
            send (0xb0, pedals[below (3)], 127 * below (2));
        else if (choice < 75)
            run (below (3000));
        else if (choice < 77)
            reloadPlayer();
        else if (choice < 79)
            player.setParameter (VtoPlugin::bypass, ! isFixed && below (4) != 0 ? 1 : 0);
        else if (! isFixed)
            player.setParameter (1 + below (player.getNumParameters() - 1), (float) below (9) / 8);
    }

    void letGo()
    {
        while (! keysDown.empty())
            toggleKey (*keysDown.begin());

        for (int const pedal : { 64, 118, 119 })
            send (0xb0, pedal, 0);
    }

    /** Ends the latches, but not by "OnOff", which would empty the note list of what is stuck in it. */
    void comeToRest()
    {
        for (int index = 1; index < player.getNumParameters() && ! isFixed; ++index)
        {
            auto const name = player.getParameterName (index);

            if (name == "Latch Mode")
                set ({ { name, 1 } });

            if (name != "OnOff")
                set ({ { name, player.getParameterDefault (index) } });
        }

        int seconds = 9; // the longest step, swung, with the longest gate

        do
            run (rate);
        while (player.hasPendingEvents() && --seconds > 0);

        while (player.peekEvent() != nullptr && ! player.bypassed)
            run (rate);
    }

    using Key = std::pair<int, int>; // channel, number

    std::set<Key> sounding() const
    {
        std::set<Key> keys;

        for (auto const& [frame, status, number, velocity] : heard)
        {
            if (status >> 4 == 9 && velocity > 0)
                keys.insert ({ status & 15, number });
            else if (status < 0xa0)
                keys.erase ({ status & 15, number });
        }
        return keys;
    }

private:
    int below (int limit) { return (int) (random() % (unsigned) limit); }

    void toggleKey (Key key)
    {
        bool const goesDown = keysDown.erase (key) == 0 && keysDown.insert (key).second;
        send ((goesDown ? 0x90 : 0x80) | key.first, key.second, 1 + below (127));
    }

    void reloadPlayer()
    {
        player.setState (stateOf (player));

        if (below (2) == 0)
            player.finishLoading (0); // with a new voice
    }

    bool const isFixed;
    std::mt19937 random;
    std::set<Key> keysDown;
};

TEST (MidiPlayers, LeaveNoNoteHanging)
{
    for (auto const& played : players)
    {
        for (unsigned seed = 0; seed < 40; ++seed)
        {
            SCOPED_TRACE (played.type + ", seed " + std::to_string (seed));
            Session session (played, seed);

            for (int i = 0; i < 200; ++i)
                session.doSomething();

            bool const isRemoved = seed % 4 == 0;

            if (isRemoved)
                session.instrument.deletePlugin (session.player.getUid());

            session.letGo();
            isRemoved ? session.run (128) : session.comeToRest();

            ASSERT_THAT (session.sounding(), testing::IsEmpty());

            session.take();
            session.run (session.rate / 2);
            ASSERT_THAT (session.take(), testing::IsEmpty()); // nor does an arpeggio go on
        }
    }
}
} // namespace
