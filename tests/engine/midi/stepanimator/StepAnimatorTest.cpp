/*
 * Drives the step animator with held keys and checks the notes, controllers and published values
 * of its steps. step() and ladder() write patterns as JSON; Animator ties the clock to the host at
 * 120 BPM, where a sixteenth is 24 ticks or 6000 frames, and loads the pattern. Keys are then
 * pressed, ticks pass and what was heard is taken. The last tests use a whole instrument, where a
 * step is a plugin with its own uid that can be edited and modulated, even while another thread
 * renders.
 */
#include "engine/instrument/Patches.h"
#include "engine/midi/PlayerBench.h"

#include <thread>

using namespace Vto;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
using Timed = std::vector<std::array<int, 3>>;
constexpr int on = 0x90, off = 0x80;

// The order counts: step() writes a type as a fraction of the last one, so `note` becomes 2 / 6 =
// 0.33 and `alternating` 1.
enum NoteType
{
    rest,
    mods,
    note,
    stutter,
    glide,
    freeplay,
    alternating
};

/** A sixteenth in the order "Played", unless `more` says otherwise. */
std::string step (NoteType type, std::string const& more = {})
{
    // `more` is put in as it stands, so it has to begin with a comma.
    return fmt::format (R"({{"arpTypeMax":11,"arpType":0.4,"noteType":{}{}}})", (int) type / 6.0, more);
}

/** Notes that rise by a semitone from step to step. */
std::string ladder (int count)
{
    std::string steps;

    // 36 / 72 is the middle and leaves the key as it is; each further 1 / 72 adds a semitone. With
    // key 0 held, the notes heard are therefore the indices of the steps.
    for (int i = 0; i < count; ++i)
        steps += (i > 0 ? "," : "") + step (note, fmt::format (R"(,"transpose":{})", (36 + i) / 72.0));

    return R"("steps":[)" + steps + "]";
}

struct Animator : PlayerBench
{
    explicit Animator (std::string const& program, Values const& values = {})
        : PlayerBench ("@MidiStepAnimator", values)
    {
        set ({ { "Tempo sync", 1 } });
        load (program);
    }

    Numbers sixteenths (int count)
    {
        runTicks (24 * count);
        return take (on);
    }

    VtoPlugin* stepPlugin (int number)
    {
        return instrument.findPlugin (player.getUid() + "-step" + std::to_string (number));
    }
};

// A sixteenth at 90 BPM is 60 / 90 / 4 s, or 8000 frames. The channel and velocity of the pressed
// key do not reach the output.
TEST (MidiStepAnimator, PlaysSixteenthsAtNinetyByDefault)
{
    PlayerBench bench ("@MidiStepAnimator");
    bench.send (0x94, 60, 1);
    bench.run (9000);

    ASSERT_EQ (bench.heard.size(), 3u);
    EXPECT_NEAR (bench.heard[2].frame - bench.heard[0].frame, 8000, 128);
    EXPECT_EQ (bench.take(), (Messages { { on, 60, 100 }, { off, 60, 0 }, { on, 60, 100 } }));
}

TEST (MidiStepAnimator, PlaysEachKindOfStep)
{
    std::string const chord1 = R"(,"arpType":0.8)", chord2 = R"(,"arpType":0.9)";
    Values const octaveUp { { "Octave Shift Range", 0.67f } };

    // By default a note lasts half its sixteenth, 12 of 24 ticks, and a stutter strikes twice.
    // Full transposition adds 36 to key 64, unless Use Transpose is off. The octave range lifts
    // the second half of an alternating chord by 12 for the first kind of chord, but not for the
    // second.
    struct
    {
        std::string step;
        Timed played;
        Values values = {};
    } const cases[] {
        { step (rest), {} },
        { step (mods), {} },
        { step (note), { { 0, on, 64 }, { 12, off, 64 } } },
        { step (note, R"(,"duration":1,"transpose":1)"), { { 0, on, 100 }, { 48, off, 100 } } },
        { step (note, R"(,"transpose":1)"), { { 0, on, 64 }, { 12, off, 64 } }, { { "Use Transpose", 0 } } },
        { step (note), { { 0, on, 64 }, { 18, off, 64 } }, { { "Swing Percent", 1 } } },
        { step (note), { { 0, on, 64 }, { 8, off, 64 } }, { { "Mod Length", 1 }, { "Mod Duration", 1 } } },
        { step (note, chord1), { { 0, on, 60 }, { 0, on, 64 }, { 12, off, 60 }, { 12, off, 64 } } },
        { step (stutter), { { 0, on, 64 }, { 6, off, 64 }, { 12, on, 64 }, { 18, off, 64 } } },
        { step (stutter),
          { { 0, on, 64 }, { 12, off, 64 } },
          { { "Mod Stutter Rate", 1 }, { "Target Stutter Rate", 0 } } },
        { step (stutter, R"(,"length":0.86,"stutterRate":0)"), {} },
        { step (glide), { { 0, on, 64 }, { 1, on, 60 }, { 23, off, 64 }, { 23, off, 60 } } },
        { step (alternating), { { 0, on, 64 }, { 6, off, 64 }, { 12, on, 60 }, { 18, off, 60 } } },
        { step (alternating, chord1),
          { { 0, on, 60 },
            { 0, on, 64 },
            { 6, off, 60 },
            { 6, off, 64 },
            { 12, on, 72 },
            { 12, on, 76 },
            { 18, off, 72 },
            { 18, off, 76 } },
          octaveUp },
        { step (alternating, chord2),
          { { 0, on, 60 },
            { 0, on, 64 },
            { 6, off, 60 },
            { 6, off, 64 },
            { 12, on, 60 },
            { 12, on, 64 },
            { 18, off, 60 },
            { 18, off, 64 } },
          octaveUp },
    };

    // Switched off within its first step, it still plays that one to its last note-off.
    for (auto const& c : cases)
    {
        Animator bench (R"("steps":[)" + c.step + "]", c.values);
        bench.press ({ 60, 64 });
        bench.runTicks (2);
        bench.set ({ { "OnOff", 0 } });
        bench.runTicks (100);
        EXPECT_EQ (bench.takeTimed(), c.played) << "case " << &c - cases;
    }
}

TEST (MidiStepAnimator, SoundsEveryStrikeOfALongStutter)
{
    Animator bench (R"("steps":[)" + step (stutter, R"(,"length":0.07,"stutterRate":1,"arpType":0.9)") + "]");
    bench.press ({ 60, 64, 67 });
    bench.runTicks (192);
    bench.run (1); // the last tick plays where it ends
    // Three keys, each on and off, for 192 / 2 = 96 strikes.
    EXPECT_EQ (bench.take().size(), 3u * 2 * 96);
}

TEST (MidiStepAnimator, WalksThePatternByItsSwitches)
{
    // Four of the five steps are played unless Num Playback Steps says otherwise: at 1 all five,
    // at 0 one. Variation swaps neighbours, so the fifth, which has none, stays in its place.
    std::pair<Values, Numbers> const cases[] {
        { {}, { 0, 1, 2, 3, 0 } },
        { { { "Reverse Direction", 1 } }, { 3, 2, 1, 0, 3 } },
        { { { "Variation", 1 }, { "Num Playback Steps", 1 } }, { 1, 0, 3, 2, 4, 1 } },
        { { { "Freeze", 1 } }, { 0, 0, 0 } },
        { { { "Num Playback Steps", 0 } }, { 0, 0, 0 } },
        { { { "Random", 1 }, { "Mod Velocity", 1 } }, { 0, 1, 2, 3, 0, 2, 1, 2 } },
        { { { "Stutter", 1 } }, { 0, 0, 1, 1 } },
    };

    for (auto const& [values, positions] : cases)
    {
        Animator bench (ladder (5), values);
        // The random order depends on this seed, which is set after the bench is built so that
        // building it cannot use up numbers.
        Ostrak::globalRandomState = 568731;
        bench.press ({ 0 });

        auto played = bench.sixteenths (8);
        played.resize (positions.size());
        EXPECT_EQ (played, positions);
    }
}

TEST (MidiStepAnimator, FollowsThePatternThatIsLoadedWhileItPlays)
{
    Animator bench (ladder (2), { { "Num Playback Steps", 1 } });
    bench.press ({ 0 });
    bench.load (ladder (8));
    EXPECT_THAT (bench.sixteenths (6), ElementsAre (0, 1, 2, 3, 4, 5));

    // Step 6 would be next but no longer exists, so the pattern goes on from its beginning. The
    // plugins of the dropped steps go too.
    bench.load (ladder (2));
    EXPECT_THAT (bench.sixteenths (3), ElementsAre (0, 1, 0));
    EXPECT_EQ (bench.stepPlugin (3), nullptr);

    bench.load ("");
    EXPECT_THAT (bench.sixteenths (3), IsEmpty());
}

TEST (MidiStepAnimator, TakesItsVelocityFromStepKeyOrTarget)
{
    // 0.5 * 127 = 63.5 is cut to 63. A target of 0 still gives velocity 1, as a note-on of 0 would
    // end the note instead.
    std::pair<Values, int> const cases[] {
        { {}, 63 },
        { { { "User Velocity", 1 } }, 100 },
        { { { "Velocity To Volume", 0 } }, 127 },
        { { { "Mod Velocity", 1 }, { "Target Velocity", 0 } }, 1 },
        { { { "Random Velocity Range", 0.5f } }, 82 },
    };

    for (auto const& [values, velocity] : cases)
    {
        Animator bench (R"("steps":[)" + step (note, R"(,"velocity":0.5)") + "]", values);
        Ostrak::globalRandomState = 568731;
        bench.press ({ 60 });
        bench.runTicks (2);
        EXPECT_THAT (bench.take (on, &TypeBench::Heard::data2), ElementsAre (velocity));
    }
}

// Released keys go on playing until a key is struck anew, which replaces the chord instead of
// joining it. Switching the latch off with no key down ends the notes.
TEST (MidiStepAnimator, LatchHoldsAChordUntilTheNext)
{
    Animator bench (ladder (1), { { "Latch", 1 } });
    bench.press ({ 60, 64 });
    bench.runTicks (24);
    bench.release ({ 60, 64 });
    EXPECT_THAT (bench.sixteenths (2), ElementsAre (64, 60, 64));

    bench.press ({ 50 });
    bench.release ({ 50 });
    EXPECT_THAT (bench.sixteenths (2), ElementsAre (50, 50));

    bench.set ({ { "Latch", 0 } });
    EXPECT_THAT (bench.sixteenths (2), IsEmpty());
}

TEST (MidiStepAnimator, FreeplayLetsKeysThroughUntilAStepThatPlays)
{
    Animator bench (R"("steps":[)" + step (freeplay) + "," + step (rest) + "," + step (mods) + "," + step (rest) + "]");

    // The keys come at ticks 0, 23, 46 and 69: two in the freeplay step, one in the rest and one
    // in the step of mods. The rest leaves the way open; mods closes it, so 63 is heard neither
    // down nor up.
    for (int const key : { 60, 61, 62, 63 })
    {
        bench.press ({ key });
        bench.runTicks (23);
    }

    bench.release ({ 60, 63 });
    EXPECT_EQ (bench.take(), (Messages { { on, 60, 100 }, { on, 61, 100 }, { on, 62, 100 }, { off, 60, 0 } }));
}

TEST (MidiStepAnimator, AGlideWhoseKeysAreGoneLeavesNoStrayNote)
{
    Animator bench (R"("steps":[)" + step (glide) + "," + step (note) + "]");
    bench.press ({ 60 });
    bench.sixteenths (1);
    bench.release ({ 60 });
    EXPECT_THAT (bench.sixteenths (3), IsEmpty());
}

TEST (MidiStepAnimator, PublishesAndSendsTheStepsValues)
{
    Animator bench (R"("qmod_table":[{"name":"Cut","value":0.25,"ccEnabled":true,"ccnum":74},
                                     {"name":"Pan","bipolar":true,"ccEnabled":true,"ccNumber":10}],
                       "steps":[)"
                    + step (mods, R"(,"qmods":[1,0.5,0])") + "]");

    ASSERT_TRUE (bench.player.setState (stateOf (bench.player)));
    // No key is pressed, yet the pattern runs and sends its values. Pan's 0.5 goes out as 63, and
    // the third value of the step has no entry in the table and is ignored.
    bench.runTicks (24);
    EXPECT_EQ (bench.take(), (Messages { { 0xb0, 74, 127 }, { 0xb0, 10, 63 } }));
    EXPECT_THAT (bench.published(), ElementsAre (1, 0.5));

    auto& first = *bench.stepPlugin (1);
    EXPECT_EQ (textOf (first, "Pan", 0.25f), "-50");
    EXPECT_EQ (first.getParameterName (12), "*** Invalid QMOD ***");

    bench.TypeBench::set (first, "Pan", 1);
    bench.set ({ { "Mod Qmod", 1 }, { "Target Qmod", 0.75f } });
    bench.runTicks (2);
    EXPECT_THAT (bench.published(), ElementsAre (0.75, 1));

    // Without a playing step the values fall back to those of the table: 0.25 for Cut, and 0 for
    // Pan, which has none there.
    bench.set ({ { "Bypass", 0 } });
    EXPECT_THAT (bench.published(), ElementsAre (0.25, 0));

    bench.set ({ { "Bypass", 1 } });
    bench.runTicks (24);
    EXPECT_THAT (bench.published(), ElementsAre (0.75, 1));

    bench.set ({ { "OnOff", 0 } });
    bench.runTicks (24);
    EXPECT_THAT (bench.published(), ElementsAre (0.25, 0));
}

// A length of 37 stops at the end of its scale, a velocity of 0 becomes 1, and an entry that is no
// object gives a step with default values.
TEST (MidiStepAnimator, ReadsOldAndOddSteps)
{
    Animator bench (R"("steps":[{"arpType":1,"length":37,"velocity":0},7])");
    auto const shown = [&] (int number, char const* name)
    {
        auto& plugin = *bench.stepPlugin (number);
        return textOf (plugin, name, plugin.getParameter (indexOf (plugin, name)));
    };

    EXPECT_EQ (shown (1, "Arp Type"), "Chord2");
    EXPECT_EQ (shown (1, "Length"), "1/96");
    EXPECT_EQ (shown (1, "Velocity"), "1");
    EXPECT_EQ (shown (2, "Note Type"), "----");
    EXPECT_EQ (shown (2, "Length"), "1/16");
}

TEST (MidiStepAnimator, OnlyAMoveOfTheOctaveRangeSetsTheShift)
{
    Animator bench (ladder (1), { { "Octave Shift Range", 0.17f } });
    auto const shift = [&]
    {
        std::string texts;

        for (auto const* name : { "Note Shift", "Shift Limit", "Limit Option" })
            texts += textOf (bench.player, name, bench.player.getParameter (indexOf (bench.player, name))) + " ";

        return texts;
    };
    EXPECT_EQ (shift(), "-12 24 Reset ");

    bench.set ({ { "Note Shift", 1 } });
    auto const saved = stateOf (bench.player);
    bench.set ({ { "Octave Shift Range", 1 } });
    // Loading the saved state brings the range back from 1 to 0.17. That must not count as a move,
    // or the saved shift of 48 would be replaced by the -12 that belongs to the range.
    bench.player.setState (saved);
    bench.tick();
    bench.player.finishLoading (0);
    EXPECT_EQ (shift(), "48 24 Reset ");
}

/** An animator "A" of one step, whose transposition a modulator halves: from its middle to 18 semitones down. */
struct ModulatedStep : InstrumentRig
{
    static constexpr int transpose = 8;

    ModulatedStep()
    {
        load (R"("midiPlayers":[)" + stateOf ("@MidiStepAnimator", "A", "," + ladder (1)) + R"(],"mods":[)"
              + constant ("M", 0.5f, linkTo ("A-step1", transpose)) + R"(],"layers":[)" + sineLayer ("L") + "]");
    }

    int keyPlayedFor (int key)
    {
        press (key);
        render (rate / 2);
        release (key);
        render (rate / 4);
        return instrument.lastNote;
    }
};

// The whole value spans 72 semitones around the middle. Halved, 0.5 is 0.25, or 18 - 36 = -18, so
// 60 plays 42; 0.75 is 0.375, or -9, so it plays 51. Loading the state, renaming and reloading
// must keep the link, which 52 and 53 show.
TEST (StepEntry, IsEditedAndModulatedAndKeepsItsLink)
{
    ModulatedStep rig;
    EXPECT_EQ (rig.keyPlayedFor (60), 42);

    rig.find ("A-step1")->setParameter (rig.transpose, 0.75f);
    EXPECT_EQ (rig.keyPlayedFor (60), 51);

    rig.find ("A")->setState (stateOf (*rig.find ("A")));
    EXPECT_EQ (rig.keyPlayedFor (61), 52);

    rig.find ("A")->changeUid ("B");
    ASSERT_TRUE (rig.reload());
    EXPECT_EQ (rig.keyPlayedFor (62), 53);

    // Without the modulator 0.75 counts in full: 54 - 36 = 18 up, from 60 to 78.
    rig.instrument.deletePlugin ("M");
    EXPECT_EQ (rig.keyPlayedFor (60), 78);

    // Deleting the plugin of a step does not silence the step; 61 still goes up by 18.
    rig.instrument.deletePlugin ("B-step1");
    EXPECT_EQ (rig.keyPlayedFor (61), 79);
    ASSERT_TRUE (rig.reload());
}

// The sound is not checked; the point is that loading, editing and reading state get along with
// rendering in another thread. An ASSERT may stand before that thread starts but not between its
// start and join(), as the early return would destroy a joinable std::thread, which ends the
// program.
TEST (MidiPlayerThreads, StatesAreLoadedWhileTheyPlay)
{
    ModulatedStep rig;
    auto patch = json (rig.instrument.getState (false));

    for (auto const& state : { stateOf ("@MidiSequencer", "S",
                                        R"(,"parameters":[1,0,0,0,0,1],"midifile":")" SPINDRA_SOURCE_DIR
                                        R"(/tests/engine/midi/TwoVoices.mid")"),
                               stateOf ("@MidiStringArticulation", "N"), stateOf ("@MidiNoteFilter", "K"),
                               stateOf ("@MidiLayerGroupFilter", "G", R"(,"layerGroupSource":"N","filterValue":"G")") })
        patch.get ("midiPlayers").get<picojson::array>().push_back (json (state));

    ASSERT_TRUE (rig.instrument.setState (patch));
    std::atomic<int> blocks { 0 };
    std::atomic<bool> done { false };

    std::thread audio (
        [&]
        {
            for (; ! done; ++blocks)
            {
                blocks % 2 == 0 ? rig.press (66) : rig.release (66);
                rig.render (2048);
            }
        });

    for (int round = 0; round < 30; ++round)
    {
        rig.find ("A")->setProgramState (json (R"({"qmod_table":[{"name":"Q"}],)" + ladder (1 + round % 5) + "}"),
                                         false);

        // The first count may come from a block that was already under way, so waiting for two
        // means that at least one whole block is rendered during these edits.
        for (int const until = blocks + 2; blocks < until;)
        {
            rig.find ("A-step1")->setParameter (rig.transpose, (float) round / 30);
            stateOf (*rig.find ("A"));
        }

        for (auto const* uid : { "A", "S", "N", "K", "G" })
            rig.find (uid)->setState (stateOf (*rig.find (uid)));

        if (round % 10 == 9)
            rig.reload();
    }

    done = true;
    audio.join();
}
} // namespace
