// The players without a clock: they pass, change, swallow or repeat what they are given.
#include "engine/midi/PlayerBench.h"
#include "engine/plugins/LayerGroupSource.h"

using namespace Vto;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
// The cast is to a reference, so a player that is no group source throws std::bad_cast instead of
// giving a null pointer.
std::string groupOf (VtoPlugin& source)
{
    return std::string (dynamic_cast<MidiLayerGroupSource&> (source).currentGroup());
}

// Each row has a bench of its own, and an empty `out` means that nothing comes out at once. Values
// run from 0 to 1: at 0.5 the controller filter stops 0.5 * 127 = 63.5, cut to 63, and lets 64
// pass.
TEST (NoteTools, PassChangeOrSwallow)
{
    // The range 36 to 48 is moved by 60 - 36 = 24, so its ends come out as 60 and 72. Both ends
    // belong to it; 35 and 49 are dropped.
    std::string const movedRange = R"({"hasAutoNoteBase":true,"autoNoteBase":60})";
    Values const octave { { "Note min", 36 / 127.0f }, { "Note max", 48 / 127.0f } };

    // A note-on of velocity 0 keeps its 0 whatever the minimum, since in MIDI it ends a note and
    // would sound if it were raised. Transposed keys stop at the end of the keyboard: 120 at full
    // amount becomes 127.
    struct
    {
        std::string type;
        Values values;
        Message in;
        Messages out;
        std::string settings = {};
    } const cases[] {
        { "@MidiCCFilter", { { "CC", 0.5f } }, { 0xb3, 63, 9 }, {} },
        { "@MidiCCFilter", { { "CC", 0.5f } }, { 0xb3, 64, 9 }, { { 0xb3, 64, 9 } } },
        { "@MidiCCFilter", { { "CC", 0.5f } }, { 0x90, 63, 9 }, { { 0x90, 63, 9 } } },
        { "@MidiChannelFilter", { { "Ch10", 0 } }, { 0x99, 60, 9 }, {} },
        { "@MidiChannelFilter", { { "Ch10", 0 } }, { 0x98, 60, 9 }, { { 0x98, 60, 9 } } },
        { "@MidiNoteFilter", octave, { 0x90, 36, 9 }, { { 0x90, 60, 9 } }, movedRange },
        { "@MidiNoteFilter", octave, { 0x80, 48, 9 }, { { 0x80, 72, 9 } }, movedRange },
        { "@MidiNoteFilter", octave, { 0x90, 35, 9 }, {}, movedRange },
        { "@MidiNoteFilter", octave, { 0xa0, 49, 9 }, {}, movedRange },
        { "@MidiNoteFilter", { { "Note max", 0 }, { "Note off", 0 } }, { 0x90, 49, 0 }, { { 0x90, 49, 0 } } },
        { "@MidiTransposer", { { "Amount", 0.75f } }, { 0x80, 60, 9 }, { { 0x80, 72, 9 } } },
        { "@MidiTransposer", { { "Amount", 1 } }, { 0x90, 120, 9 }, { { 0x90, 127, 9 } } },
        { "@MidiTransposer", { { "Amount", 0 } }, { 0x90, 60, 9 }, { { 0x90, 55, 9 } }, R"({"maxTranspose":5})" },
        { "@MidiTransposer", { { "Amount", 0 } }, { 0xa0, 60, 9 }, { { 0xa0, 60, 9 } } },
        { "@MidiScaleTransposer", { { "Step 1", 0 } }, { 0x90, 60, 9 }, { { 0x90, 49, 9 } } },
        { "@MidiScaleTransposer", { { "Step 1", 0 } }, { 0x80, 60, 9 }, { { 0x80, 60, 9 } } },
        { "@MidiVelocityScaler", { { "Shape", 0.75f } }, { 0x90, 60, 64 }, { { 0x90, 60, 92 } } },
        { "@MidiVelocityScaler", { { "Shape", 0.75f } }, { 0x90, 60, 32 }, { { 0x90, 60, 60 } } },
        { "@MidiVelocityScaler", { { "Shape", 0.25f } }, { 0x90, 60, 64 }, { { 0x90, 60, 36 } } },
        { "@MidiVelocityScaler",
          { { "Min", 0.2f }, { "Max", 0.8f }, { "Shape", 0.6f } },
          { 0x90, 60, 100 },
          { { 0x90, 60, 89 } } },
        { "@MidiVelocityScaler", { { "Min", 0.5f } }, { 0x90, 60, 0 }, { { 0x90, 60, 0 } } },
        { "@MidiPadPlayer", { { "Filter Enabled", 1 } }, { 0x90, 65, 9 }, {} },
        { "@MidiPadPlayer", { { "Filter Enabled", 1 } }, { 0x80, 65, 9 }, { { 0x80, 65, 9 } } },
        { "@MidiPadPlayer", { { "Remap Enabled", 1 }, { "Output Note", 0 } }, { 0xa0, 64, 9 }, { { 0xa0, 0, 9 } } },
        { "@MidiNoteDelay", {}, { 0x90, 60, 9 }, {}, R"({"passthrough":false})" },
        { "@MidiNoteDelay", {}, { 0xe0, 60, 9 }, { { 0xe0, 60, 9 } }, R"({"passthrough":false})" },
    };

    for (auto const& c : cases)
        EXPECT_EQ (PlayerBench (c.type, c.values, c.settings).through (c.in), c.out) << "case " << &c - cases;
}

TEST (NoteTools, ANoteEndsWithItsKeyThoughAValueHasMovedMeanwhile)
{
    Message const on { 0x90, 60, 9 }, off { 0x80, 60, 9 }, pedalDown { 0xb0, 64, 127 }, pedalUp { 0xb0, 64, 0 };

    struct
    {
        std::string type;
        Values before, after;
        Message press, release;
        Messages heard;
    } const cases[] {
        { "@MidiChannelFilter", {}, { { "Ch1", 0 } }, on, off, { on, off } },
        { "@MidiChannelFilter", {}, { { "Ch1", 0 } }, pedalDown, pedalUp, { pedalDown, pedalUp } },
        { "@MidiCCFilter", {}, { { "CC", 0.505f } }, pedalDown, pedalUp, { pedalDown, pedalUp } },
        { "@MidiNoteFilter", {}, { { "Note max", 0 } }, on, off, { on, off } },
        { "@MidiNoteFilter", { { "Note on", 0 }, { "Note max", 0 } }, {}, on, off, { on } }, // set to let notes ring
        { "@MidiTransposer",
          { { "Amount", 0.75f } },
          { { "Amount", 0.5f } },
          on,
          off,
          { { 0x90, 72, 9 }, { 0x80, 72, 9 } } },
    };

    for (auto const& c : cases)
    {
        PlayerBench bench (c.type, c.before);
        bench.send (c.press[0], c.press[1], c.press[2]);
        bench.set (c.after);
        bench.send (c.release[0], c.release[1], c.release[2]);
        bench.run (1);
        EXPECT_EQ (bench.take(), c.heard) << "case " << &c - cases;
    }
}

// Some values are cut rather than rounded: 0.06 * 127 = 7.62 reads as controller 7, and a chord
// shift just below its middle reads 0, without a minus sign.
TEST (NoteTools, ShowTheirValues)
{
    struct
    {
        char const *type, *parameter;
        float value;
        char const* text;
    } const cases[] {
        { "@MidiCCFilter", "CC", 0, "000" },
        { "@MidiCCFilter", "CC", 0.06f, "7 - Volume" },
        { "@MidiChord", "Delay8", 1, "500 ms" },
        { "@MidiChord", "Shift1", 0.49f, "0" },
        { "@MidiScaleTransposer", "Step 12", 0, "-11" },
        { "@MidiSequencer", "Bypass", 1, "100 %" },
        { "@MidiArpeggiator", "Tempo", 1, "300" },
        { "@MidiArpeggiator", "Beat Division", 1, "1/128 Trip" },
        { "@MidiArpeggiator", "Play Order", 1, "Last" },
        { "@MidiStepAnimator", "Play Order", 1, "" },
        { "@MidiStepAnimator", "Num Playback Steps", 0.0258f, "4" },
    };

    for (auto const& c : cases)
        EXPECT_EQ (textOf (PlayerBench (c.type).player, c.parameter, c.value), c.text) << c.parameter;
}

// A millisecond is 48 frames at 48 kHz. The channel in the low half of the status goes along with
// the repeats, for note-offs as for note-ons.
TEST (MidiChord, RepeatsAKeyEightTimesAMillisecondLater)
{
    PlayerBench bench ("@MidiChord");

    for (int const status : { 0x92, 0x82 })
    {
        int const start = bench.now;
        EXPECT_THAT (bench.through ({ status, 60, 0x40 }), ElementsAre (Message { status, 60, 0x40 }));
        bench.run (128);
        // Round brackets make a vector of eight equal numbers; braces would make one of two.
        EXPECT_EQ (bench.take (status, &TypeBench::Heard::frame), Numbers (8, start + 48));
    }
}

// The first added note is 3 semitones up and the second 7, but the first has the longer delay, so
// 107 comes before 103. Velocity 64 is just too soft for the second note, 65 is enough.
TEST (MidiChord, AddsTheNotesThatAreLoudEnoughAndOnTheKeyboard)
{
    PlayerBench bench ("@MidiChord",
                       { { "Shift1", 0.555f }, { "Shift2", 0.6f }, { "Vel2", 0.247f }, { "Delay1", 0.01f } });

    // From key 100 the full shift leads beyond 127, so these six notes must not be sent at all.
    for (int i = 3; i <= 8; ++i)
        bench.set ({ { "Shift" + std::to_string (i), 1 } });

    for (auto const& [velocity, keys] :
         { std::pair (64, Numbers { 100, 103 }), std::pair (65, Numbers { 100, 107, 103 }) })
    {
        bench.press ({ 100 }, velocity);
        bench.run (1000);
        EXPECT_EQ (bench.take (0x90), keys);
    }
}

// Two chords in a row delay by 48 frames each, so the last note starts at frame 96. 48 is no
// multiple of 7, so the note falls inside a piece and the second chord must count from there, not
// from where the piece begins.
TEST (MidiChord, CountsItsDelayFromTheNoteWhereverPiecesAreCut)
{
    for (int const longestPiece : { 128, 7 })
    {
        PlayerBench bench ("@MidiChord");
        bench.add<VtoMidiPlayer> ("@MidiChord");
        bench.press ({ 60 });
        bench.render (signals::constant (0, 256), longestPiece);
        EXPECT_EQ (bench.take (0x90, &TypeBench::Heard::frame).back(), 96) << longestPiece;
    }
}

// No added note has begun, yet the release could still be repeated a millisecond later, when the
// key is down again. Such a late note-off would cut the new note, so the second press has to be
// the last message.
TEST (MidiChord, LeavesAKeyAloneThatIsStruckAgainAtOnce)
{
    PlayerBench bench ("@MidiChord");

    for (int i = 1; i <= 8; ++i)
        bench.set ({ { "Vel" + std::to_string (i), 0 } }); // never loud enough

    bench.press ({ 60 });
    bench.run (1000);
    bench.release ({ 60 });
    bench.press ({ 60 });
    bench.run (1000);
    EXPECT_EQ (bench.take().back(), (Message { 0x90, 60, 100 }));
}

// Each key gives itself and eight added notes, so two keys send 18, and the second chord has to
// add 18 * 8 = 144 late ones, even though the keys are released before those are due.
TEST (MidiChord, PlaysAllNotesOfAnotherChordBeforeIt)
{
    PlayerBench bench ("@MidiChord", { { "Shift1", 0.555f } });
    auto& second = bench.add<VtoMidiPlayer> ("@MidiChord");

    for (int i = 1; i <= 8; ++i)
        bench.TypeBench::set (second, "Delay" + std::to_string (i), 0.2f);

    bench.press ({ 60, 61 });
    bench.run (1000); // the keys are up again before the second chord begins
    bench.release ({ 60, 61 });
    bench.run (2000);
    bench.take();
    bench.run (3000);
    EXPECT_EQ (bench.take (0x90).size(), 2 * 9 * 8u);
}

// The default delay is 12024 frames, or 250.5 ms. With tempo sync the division "1" is one beat,
// 24000 frames at 120 BPM, so the key struck at 20000 returns at 44000.
TEST (MidiNoteDelay, EchoesAfterItsTimeOrATempoDivision)
{
    PlayerBench bench ("@MidiNoteDelay");
    bench.press ({ 60 });
    bench.run (20000);
    EXPECT_THAT (bench.take (0x90, &TypeBench::Heard::frame), ElementsAre (0, 12024));

    bench.set ({ { "Tempo sync", 1 }, { "Delay", bench.player.tempoDivisionTextToValue ("1") } });
    bench.press ({ 62 });
    bench.run (30000);
    EXPECT_THAT (bench.take (0x90, &TypeBench::Heard::frame), ElementsAre (20000, 44000));
}

// Of the 65 new keys 64 fit and the last is lost, so the two releases find no room. They are sent
// at once rather than dropped, as 127 is sounding and would hang. Key 0 has not begun yet; its
// waiting note-on is discarded, which leaves 64 - 1 = 63 notes.
TEST (MidiNoteDelay, HoldsSixtyFourEventsAndStillEndsItsNotes)
{
    PlayerBench bench ("@MidiNoteDelay", {}, R"({"passthrough":false})");
    bench.press ({ 127 });
    bench.run (20000);
    bench.take();

    for (int key = 0; key < 65; ++key)
        bench.press ({ key });

    bench.release ({ 127, 0 });
    bench.run (128);
    EXPECT_THAT (bench.take (0x80), ElementsAre (0, 127));

    bench.run (20000);
    EXPECT_EQ (bench.take (0x90).size(), 63u); // nor does the note begin whose end came early
}

// With excludeRange the keys strictly between the bounds are swallowed and choose a group: 24
// takes the first name and 27 the fourth. 28 has no name and leaves the group as it was, while the
// bounds 23 and 30 pass as plain notes.
TEST (MidiNoteFilter, KeySwitchesChooseTheGroupThatAGroupFilterWaitsFor)
{
    PlayerBench bench ("@MidiNoteFilter", { { "Note min", 23 / 127.0f }, { "Note max", 30 / 127.0f } },
                       R"({"excludeRange":true,"articulation":["a","b","c","d"],"defaultArticulation":"b"})");
    EXPECT_EQ (groupOf (bench.player), "b");

    for (auto const& [key, group] : { std::pair (24, "a"), { 27, "d" }, { 28, "d" }, { 23, "d" }, { 30, "d" } })
    {
        EXPECT_EQ (bench.through ({ 0x90, key, 1 }).size(), key == 23 || key == 30 ? 1u : 0u);
        EXPECT_EQ (groupOf (bench.player), group);
    }

    auto const source = bench.player.getUid();
    auto& filter = bench.add<VtoMidiPlayer> ("@MidiLayerGroupFilter");
    filter.setProgramState (json (R"({"filterValue":"a","layerGroupSource":")" + source + "\"}"), false);
    // The group becomes "a" at 24 and "b" at 25, so 61 is the one key that gets through. Its
    // release comes under "b" and must still pass, or the note would hang.
    bench.press ({ 60, 24, 61, 25, 62 });
    bench.release ({ 61 });
    EXPECT_EQ (bench.take(), (Messages { { 0x90, 61, 100 }, { 0x80, 61, 0 } }));

    bench.player.changeUid ("Switches");
    EXPECT_EQ (stateOf (filter).get ("layerGroupSource").to_str(), "Switches");

    bench.instrument.deletePlugin ("Switches");
    EXPECT_EQ (bench.through ({ 0x90, 63, 1 }).size(), 1u);
    EXPECT_FALSE (stateOf (filter).contains ("filterValue"));
}

// The first key, 50, becomes the lower bound and is heard itself. Loading a program ends the
// learning, so 49 does not lower the bound but is swallowed as being under it.
TEST (MidiNoteFilter, LearnsABoundUntilAProgramIsLoaded)
{
    PlayerBench bench ("@MidiNoteFilter", { { "Learn min", 1 } });
    std::vector<std::string> learners;
    bench.subscriptions.add (bench.hub.filterMinLearned, [&] (Uid name) { learners.push_back (name); });

    bench.press ({ 50 });
    EXPECT_THAT (learners, ElementsAre (bench.player.instanceName));

    bench.load ("");
    bench.tick();
    bench.press ({ 49, 70, 50 });
    EXPECT_THAT (bench.take (0x90), ElementsAre (50, 70, 50));
}

// The choice depends on the notes before: 40 is played on E at first, but on D once 31 has moved
// the hand.
TEST (MidiStringArticulation, TakesTheStringNearestToTheHand)
{
    PlayerBench bench ("@MidiStringArticulation");

    for (auto const& [key, string] : { std::pair (40, "E"), { 45, "A" }, { 31, "E" }, { 40, "D" }, { 66, "G" } })
    {
        EXPECT_EQ (bench.through ({ 0x90, key, 1 }).size(), 1u);
        EXPECT_EQ (groupOf (bench.player), string) << key;
    }

    bench.press ({ 27, 67 });
    EXPECT_THAT (bench.take(), IsEmpty());

    bench.load (R"("pluginSettings":{"notes":[30,"x",40],"articulation":["low","odd","high"],"resetMs":1})");
    EXPECT_EQ (groupOf (bench.player), "G");

    // 42 is 12 above the low string and 2 above the high one, so a hand left 1 above the low
    // string by key 31 takes the high one. After 49000 frames, just over a second, that position
    // is forgotten and the low string is taken.
    for (auto const& [pause, string] : { std::pair (47000, "high"), { 49000, "low" } })
    {
        bench.press ({ 31 });
        bench.run (pause);
        bench.press ({ 42 });
        EXPECT_EQ (groupOf (bench.player), string);
    }
}

// 64 belongs to step 5, as 64 % 12 = 4 counts from 0. The release has to use the shift of 12 from
// the press, not the step's new value.
TEST (MidiScaleTransposer, ANoteOffFollowsItsNoteOn)
{
    PlayerBench bench ("@MidiScaleTransposer", { { "Step 5", 1 } });
    bench.press ({ 64 });
    bench.set ({ { "Step 5", 0 } });
    bench.release ({ 64 });
    EXPECT_EQ (bench.take(), (Messages { { 0x90, 76, 100 }, { 0x80, 76, 0 } }));
}

TEST (MidiVelocityScaler, PublishesTheVelocityAsPlayed)
{
    PlayerBench bench ("@MidiVelocityScaler", { { "Max", 0.1f } });
    bench.press ({ 60 }, 127);
    EXPECT_THAT (bench.published(), ElementsAre (1));
}

// The first value is 1 while the pad is held, the second flips with each press, and the third
// keeps the last pressure, 127 / 127 = 1, even after the release. The note-off of 65 belongs to
// another key and changes nothing.
TEST (MidiPadPlayer, PublishesHowItsNoteIsPlayed)
{
    PlayerBench bench ("@MidiPadPlayer");

    for (auto const& [message, values] :
         std::vector<std::pair<Message, std::vector<float>>> { { { 0x90, 64, 9 }, { 1, 1, 0 } },
                                                               { { 0xa0, 64, 127 }, { 1, 1, 1 } },
                                                               { { 0x80, 65, 0 }, { 1, 1, 1 } },
                                                               { { 0x80, 64, 0 }, { 0, 1, 1 } },
                                                               { { 0x90, 64, 9 }, { 1, 0, 1 } } })
    {
        EXPECT_THAT (bench.through (message), ElementsAre (message));
        EXPECT_EQ (bench.published(), values);
    }

    bench.set ({ { "Bypass", 0 } }); // it would not hear of the release
    EXPECT_THAT (bench.published(), Each (0));
}

TEST (MidiPadPlayer, LearnsItsNotesAndAnswersForThem)
{
    PlayerBench bench ("@MidiPadPlayer", { { "Learn", 1 }, { "Remap Learn", 1 }, { "Remap Enabled", 1 } });
    std::string learner, owner;
    bench.subscriptions.add (bench.hub.padLearned, [&] (Uid name) { learner = name; });

    bench.press ({ 48 });
    bench.release ({ 48 });
    // Learning the input stops before 72 is played, so that 72 becomes the output alone and 48
    // remains the key the pad answers to.
    bench.set ({ { "Learn", 0 } });
    bench.press ({ 72 });
    bench.tick();
    bench.press ({ 48 });
    EXPECT_THAT (bench.take (0x90), ElementsAre (48, 72, 72));

    bench.hub.padQuery.fire (48, owner);
    EXPECT_THAT ((std::array { learner, owner }), Each (bench.player.instanceName));
}

// Mode 1 sends the trigger along the player's own output; 0 and 0.5 send it to the hub, with and
// without the host. The release stays on the road of its press: the first trigger still ends as
// key 64 on the output, although both mode and note have been set to 0.
TEST (MidiPadPlayer, ItsTriggerTakesTheRoadOfItsModeAndIsReleasedThere)
{
    PlayerBench bench ("@MidiPadPlayer", { { "Mode", 1 }, { "Trigger", 1 } });
    Messages atTop; // note, velocity, whether the host hears it
    bench.subscriptions.add (bench.hub.note,
                             [&] (uint8_t note, uint8_t velocity, uint8_t, bool toHost) {
                                 atTop.push_back ({ note, velocity, toHost });
                             });

    bench.set (
        { { "Mode", 0 }, { "Note", 0 }, { "Trigger", 0 }, { "Trigger", 1 }, { "Mode", 0.5f }, { "Trigger", 0.5f } });
    bench.run (128);
    EXPECT_EQ (bench.take(), (Messages { { 0x90, 64, 127 }, { 0x90, 64, 0 } }));
    EXPECT_THAT (bench.published(), Each (0));

    // Removing the players ends the trigger that is still down, which gives the closing message of
    // velocity 0.
    bench.players.clear();
    EXPECT_EQ (atTop, (Messages { { 0, 127, 1 }, { 0, 0, 1 }, { 0, 64, 0 }, { 0, 0, 0 } }));
}
} // namespace
