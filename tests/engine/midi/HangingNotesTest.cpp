// Whatever happens to a player while it is played, every note that got past it ends.
#include "engine/midi/PlayerBench.h"

#include <random>

using namespace Vto;

namespace
{
struct Player
{
    std::string type, program = {};
    std::set<std::string> fixed = {}; // parameters that do not move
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
    { "@MidiChannelFilter" },
    { "@MidiNoteFilter", R"("pluginSettings":{"hasAutoNoteBase":true})", { "Note on", "Note off" } }, // let notes ring
    { "@MidiTransposer" },
};

class Session : public PlayerBench
{
public:
    Session (Player const& played, unsigned seed) : PlayerBench (played.type), fixed (played.fixed), random (seed)
    {
        load (played.program);

        // A pad's own notes come back at the top, as they do through the shell.
        subscriptions.add (hub.note,
                           [this] (uint8_t note, uint8_t velocity, uint8_t, bool) {
                               posted.push_back ({ velocity > 0 ? 0x90 : 0x80, note, velocity });
                           });
    }

    void doSomething()
    {
        int const pedals[] { 64, 118, 119 };
        int const choice = below (100);
        sendPosted();

        if (choice < 45)
            toggleKey ({ below (2), 58 + below (10) });
        else if (choice < 50)
            send (0xb0, pedals[below (3)], 127 * below (2));
        else if (choice < 75)
            run (below (3000));
        else if (choice < 77)
            reloadPlayer();
        else if (choice < 79)
            player.setParameter (VtoPlugin::bypass, below (4) != 0 ? 1 : 0);
        else if (int const index = 1 + below (player.getNumParameters() - 1);
                 fixed.count (player.getParameterName (index)) == 0)
            player.setParameter (index, anyValue());
    }

    /** Key by key, or by a controller that ends all notes, with which some hosts stop. */
    void letGo (int controller)
    {
        for (int channel = 0; channel < 2 && controller != 0; ++channel)
            send (0xb0 | channel, controller, 0);

        while (! keysDown.empty() && controller == 0)
            toggleKey (*keysDown.begin());

        for (int const pedal : { 64, 118, 119 })
            send (0xb0, pedal, 0);

        sendPosted();
    }

    /** Ends the latches, but not by "OnOff", which would empty the note list of what is stuck in it. */
    void comeToRest()
    {
        for (int index = 1; index < player.getNumParameters(); ++index)
        {
            auto const name = player.getParameterName (index);

            if (name == "Latch Mode")
                set ({ { name, 1 } });

            if (name != "OnOff")
                set ({ { name, player.getParameterDefault (index) } });
        }

        sendPosted();
        int seconds = 9; // the longest step, swung, with the longest gate

        do
            run (rate);
        while (player.hasPendingEvents() && --seconds > 0);

        while (player.peekEvent() != nullptr && ! player.bypassed)
            run (rate);
    }

    using Key = std::pair<int, int>; // channel, number

    /** A pedal counts as one more key. */
    std::set<Key> sounding() const
    {
        std::set<Key> keys;

        for (auto const& [frame, status, number, value] : heard)
        {
            for (int key = 0; key < 128 && status >> 4 == 0xb && (number == 120 || number == 123); ++key)
                keys.erase ({ status & 15, key });

            bool const isPedal = status >> 4 == 0xb && number == 64;
            Key const key { status & 15, isPedal ? 128 : number };

            if (isPedal ? value >= 64 : status >> 4 == 9 && value > 0)
                keys.insert (key);
            else if (isPedal || status < 0xa0)
                keys.erase (key);
        }
        return keys;
    }

private:
    int below (int limit) { return (int) (random() % (unsigned) limit); }
    float anyValue() { return (float) below (9) / 8; }

    void sendPosted()
    {
        for (auto const& [status, note, velocity] : std::exchange (posted, {}))
            send (status, note, velocity);
    }

    void toggleKey (Key key)
    {
        bool const goesDown = keysDown.erase (key) == 0 && keysDown.insert (key).second;

        if (goesDown || below (2) == 0)
            send ((goesDown ? 0x90 : 0x80) | key.first, key.second, 1 + below (127));
        else
            send (0x90 | key.first, key.second, 0); // as a sequencer or a pad before it may end a note
    }

    void reloadPlayer()
    {
        player.setState (stateOf (player));

        if (below (2) == 0)
            player.finishLoading (0); // with a new voice
    }

    std::set<std::string> const fixed;
    std::mt19937 random;
    std::set<Key> keysDown;
    Messages posted;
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

            int const ends[] { 0, 120, 0, 123 };
            session.letGo (ends[seed / 4 % 4]);
            isRemoved ? session.run (128) : session.comeToRest();

            ASSERT_THAT (session.sounding(), testing::IsEmpty());

            session.take();
            session.run (session.rate / 2);
            ASSERT_THAT (session.take(), testing::IsEmpty()); // nor does an arpeggio go on
        }
    }
}
} // namespace
