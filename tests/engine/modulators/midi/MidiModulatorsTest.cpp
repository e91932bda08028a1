/*
 * Sends MIDI messages to the modulators that follow them and checks what comes out, either from
 * the module as a whole or from every voice. The bench serves where one value is enough; the rig
 * plays notes, so that it shows which voices a message reaches. The last tests drive a clock from
 * the host's time: first at fixed positions, then over a running transport, then with the position
 * withheld. Status bytes are written in hex, with the channel in the lower digit.
 */
#include "engine/modulators/ModulatorBench.h"
#include "engine/plugins/LayerGroupSource.h"
#include "tools/support/TypeRig.h"

using namespace Vto;

namespace
{
/** The first output of each playing voice, oldest first, as MIDI values. */
Signal voiceValues (TypeRig& rig)
{
    Signal values;
    rig.render (TypeRig::tick);
    // The cast holds only for a plugin whose voices are modulator voices, so the rig must have
    // been made with a modulator type.
    rig.plugin().forEachActiveVoice (
        [&] (auto& voice)
        { values.push_back (127 * static_cast<VtoModulator::ModulatorVoice&> (voice).getModulationValue (0)); });
    return values;
}

TEST (MidiModulators, MapAValueThroughWindowCurveAndRange)
{
    struct Case
    {
        char const* window;
        ModulatorBench::Values parameters;
        int input;
        float output;
    };

    auto const* middle = R"({"min":32,"max":96})";

    // The window 32 to 96 puts 64 at 32 / 64 = 0.5, and 20 falls below it and gives 0. "Min" may
    // be above "Max", which turns the range round: an input past the window then gives 0.2. A
    // window without width acts as a switch, 0 at its edge and 1 above.
    for (auto const& row :
         { Case { middle, {}, 64, 0.5f }, Case { middle, {}, 20, 0 },
           Case { middle, { { "Shape", 0.75f } }, 64, 0.71875f }, Case { middle, { { "Shape", 0.25f } }, 64, 0.28125f },
           Case { middle, { { "Min", 1 }, { "Max", 0.2f } }, 100, 0.2f }, Case { R"({"min":64,"max":64})", {}, 64, 0 },
           Case { R"({"min":64,"max":10})", {}, 65, 1 } })
    {
        ModulatorBench bench ("nAft", row.window);
        bench.send (0xd5, row.input, 0);
        // The parameters change after the message came in, so the value already received has to be
        // mapped anew.
        bench.set (row.parameters);
        EXPECT_NEAR (bench.output(), row.output, 1e-5) << row.window << row.input;
    }
}

TEST (MidiModulators, ReachTheVoicesOfTheChannelOrKeyThatTheyFollow)
{
    struct Case
    {
        char const *id, *settings;
        std::array<int, 3> message;
        Signal values; // of key 60 on channel 0, and of 64 on channel 1
    };

    // Channel 7 has no note, yet its pressure reaches both voices of "nAft". "nPAft" wants key and
    // channel to match, so key 64 on channel 0 reaches nobody. The full bend on channel 1 leaves
    // the other voice at the centre, 63.5. The note-on for "nVel" adds a third voice, and the two
    // older ones keep the velocity they began with.
    for (auto const& row :
         { Case { "nAft", "{}", { 0xd7, 90, 0 }, { 90, 90 } }, Case { "nAft", "{}", { 0xa0, 60, 90 }, { 0, 0 } },
           Case { "nAft", R"({"mpoly":true})", { 0xa0, 60, 90 }, { 90, 90 } },
           Case { "nPAft", "{}", { 0xa1, 64, 90 }, { 0, 90 } }, Case { "nPAft", "{}", { 0xa0, 64, 90 }, { 0, 0 } },
           Case { "nPAft", R"({"mMono":true})", { 0xd7, 90, 0 }, { 90, 90 } },
           Case { "nBend", "{}", { 0xe1, 127, 127 }, { 63.5f, 127 } },
           Case { "nCC", "{}", { 0xb0, 127, 90 }, { 90, 0 } }, Case { "nPos", "{}", { 0xb0, 1, 1 }, { 60, 64 } },
           Case { "nVel", "{}", { 0x90, 70, 30 }, { 100, 100, 30 } },
           Case { "nOffVel", "{}", { 0x81, 64, 40 }, { 0, 40 } } })
    {
        TypeRig rig (row.id, TypeRig::Setup { row.settings, true });
        rig.press (60);
        rig.press (64, 1);
        rig.render (TypeRig::tick);
        rig.send (row.message[0], row.message[1], row.message[2]);
        EXPECT_THAT (voiceValues (rig), isAbout (row.values, 1e-3f)) << row.id << row.settings;
    }
}

TEST (MidiController, LearnsEveryNumberAndKeepsItThroughAReload)
{
    ModulatorBench bench ("nCC");

    for (int controller = 0; controller < 128; ++controller)
    {
        bench.set ({ { "Learn", 1 } });
        bench.send (0xb3, controller, 1);
        EXPECT_EQ (bench.get ("Learn"), 0);

        bench.set ({ { "Learn", 1 } }); // which a load forgets
        bench.reload();
        // Had the learning outlived the reload, this neighbour would be learned in place of the
        // right number.
        bench.send (0xb0, (controller + 1) % 128, 10);
        bench.send (0xb0, controller, 127);
        // The same controller on another channel must not overwrite the 127 just received.
        bench.send (0xb1, controller, 20);
        bench.tick();
        EXPECT_EQ (bench.output(), 1) << controller;
    }
}

TEST (NoteNumber, FollowsTheNewestNoteAtItsIntervals)
{
    ModulatorBench bench ("nPos");
    EXPECT_EQ (bench.output (7), 0);

    bench.send (0x90, 40, 100);
    bench.send (0x92, 110, 100);
    bench.send (0x82, 110, 0);
    bench.tick();
    // The newest note counts though it is already released. The outputs are 110 itself, then two
    // octaves and one octave down, one octave up at 122, and two up at 134, which is cut to 1. The
    // sixth is a fifth above, 117.
    EXPECT_THAT (bench.outputs(),
                 isAbout ({ 110 / 127.0f, 86 / 127.0f, 98 / 127.0f, 122 / 127.0f, 1, 117 / 127.0f, 1, 1 }));
}

TEST (NoteCount, TellsWhatIsHeldAndPulsesForATick)
{
    TypeRig rig ("nCnt");
    auto& count = dynamic_cast<VtoModulator&> (rig.plugin());
    rig.render (TypeRig::tick); // the first block after a load has two ticks

    // A negative key stands for its release. The outputs are a quarter for each held note, whether
    // one is held, whether two are, and a pulse that comes with a press but not with a release.
    std::pair<int, Signal> const moves[] {
        { 60, { 0.25f, 1, 0, 1 } }, { 64, { 0.5f, 1, 1, 1 } }, { -60, { 0.25f, 1, 0, 0 } }, { -64, { 0, 0, 0, 0 } }
    };
    for (auto const& [key, outputs] : moves)
    {
        key > 0 ? rig.press (key) : rig.release (-key);
        rig.render (TypeRig::tick);
        EXPECT_EQ (generate (4, [&] (int i) { return count.getOutputValue (i); }), outputs) << key;
    }
}

TEST (IncrementalCounter, StepsWithEachNoteAndPublishesItsStep)
{
    TypeRig rig ("nICnt");
    auto const group = [&rig] { return dynamic_cast<MidiLayerGroupSource&> (rig.plugin()).currentGroup(); };
    EXPECT_EQ (group(), "0"); // for the layers that hear the first note before it does
    rig.set ("Steps", 0.04f);

    // With "Steps" at 0.04 the counter has four places, 0 to 3. It moves before the note takes its
    // value, so the first note gets 1 and the fourth wraps to 0.
    for (int const step : { 1, 2, 3, 0, 1 })
    {
        rig.press (60);
        EXPECT_THAT (voiceValues (rig), isAbout ({ 127 * (float) step / 3 }, 1e-3f));
        EXPECT_EQ (group(), std::to_string (step));
    }
}

TEST (BeatClock, FindsItsPlaceInAGroupOfBars)
{
    struct Case
    {
        int numerator, denominator;
        double barStart, position;
        float scale, beatFraction, barFraction;
    };

    // In 6/8 a bar lasts three quarter notes, so 1.5 of them are half a bar. "Scale" at 1 spans
    // eight bars: (2 + 0.5) / 8 = 0.3125. At 0.15 it spans two, and bar -1 counts as the second:
    // (1 + 0.8125) / 2 = 0.90625. A signature of 0/0 must not lead to a division by zero.
    for (auto const& row : { Case { 6, 8, 3, 4.5, 0, 0.5f, 0.5f }, Case { 4, 4, 8, 10, 1, 0, 0.3125f },
                             Case { 4, 4, -4, -0.75, 0.15f, 0.25f, 0.90625f }, Case { 0, 0, 8, 10.25, 0, 0.25f, 0 } })
    {
        ModulatorBench bench ("bClk");
        bench.time.timeSigNumerator = row.numerator;
        bench.time.timeSigDenominator = row.denominator;
        bench.time.barStartPos = row.barStart;
        bench.time.ppqPos = row.position;
        bench.setTempo (120);
        bench.set ({ { "Scale", row.scale } });
        EXPECT_THAT (bench.outputs(), isAbout ({ 0, 1, 1, row.beatFraction, row.barFraction })) << row.position;
    }
}

TEST (BeatClock, PulsesOnceForEachBeatAndBarAtTheHostsTempo)
{
    ModulatorBench bench ("bClk");
    bench.time.timeSigNumerator = 3;
    bench.setTempo (150);
    bench.startTransport();
    bench.reload();
    Signal sums (3);

    for (int tick = 0; tick < 1000; ++tick) // 6.25 beats
    {
        bench.render (silence (128));
        std::transform (sums.begin(), sums.end(), bench.outputs().begin(), sums.begin(), std::plus());
    }
    // The transport ran for all 1000 ticks, bars began at beats 3 and 6, and beats at 1 to 6. The
    // start itself at 0 is not among them.
    EXPECT_EQ (sums, (Signal { 1000, 2, 6 }));

    bench.stopTransport();
    bench.tick();
    // The clock stops at beat 6.25, which is a quarter into a beat and 0.25 / 3 into a bar of
    // three.
    EXPECT_THAT (bench.outputs(), isAbout ({ 0, 0, 0, 0.25f, 0.25f / 3 }));
}

TEST (BeatClock, CountsByItselfWhereAHostPlaysWithoutTellingItsPlace)
{
    ModulatorBench bench ("bClk");
    bench.setTempo (150);
    bench.startTransport();
    // These flags tell a plugin that the host's position and bar start can be used. Without them
    // the tempo is what remains to count by.
    bench.time.flags &= ~(kVstPpqPosValid | kVstBarsValid);
    double numBeats = 0;

    for (int tick = 0; tick < 1000; ++tick) // 6.25 beats
    {
        bench.render (silence (128));
        numBeats += bench.output (2);
    }

    EXPECT_EQ (numBeats, 6);
    // Of 6.25 beats, 4 fill the first bar and 2.25 lie in the second.
    EXPECT_NEAR (bench.output (4), 2.25 / 4, 0.01);
}
} // namespace
