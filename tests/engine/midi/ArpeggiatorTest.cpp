/*
 * Plays the arpeggiator through a bench that sends it MIDI, advances its clock in ticks and
 * collects what comes out. ArpShift, which computes the offsets of shifted notes, is tried alone
 * first. The tests of the player press keys, let ticks pass and compare the notes heard with the
 * expected ones. The last test puts the player into a sine layer instead and measures the onsets
 * in the rendered sound.
 */
#include "engine/instrument/Patches.h"
#include "engine/midi/ArpShift.h"
#include "engine/midi/PlayerBench.h"

using namespace Vto;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace
{
/** Plays quarter notes at the host's tempo. */
struct Arpeggio : PlayerBench
{
    explicit Arpeggio (Values const& values = {}) : PlayerBench ("@MidiArpeggiator", values)
    {
        set ({ { "Tempo sync", 1 } });
    }

    Numbers steps (int count)
    {
        heard.clear();
        // A quarter note has 96 ticks. Stopping one short leaves out the note that begins the next
        // step: 3 steps run 287 ticks, and the fourth would be due at 288.
        runTicks (96 * count - 1);
        return take (0x90);
    }
};

TEST (ArpShift, TurnsOrStartsOverAtItsLimit)
{
    struct
    {
        ArpShift::LimitOption option;
        int step;
        // With a step of 10 and a limit of 24, 20 + 10 passes the limit by 6. Unipolar then goes
        // on from the limit itself, 24 - 10 = 14; floatRestart keeps the excess, 30 - 24 = 6;
        // floatUnipolar reflects it, 24 - 6 = 18. The bipolar ones turn at -24 instead of at 0.
        Numbers offsets;
    } const cases[] {
        { ArpShift::restart, 12, { 12, 24, 0, 12, 24, 0 } },
        { ArpShift::floatRestart, 12, { 12, 24, 0, 12, 24, 0 } },
        { ArpShift::unipolar, 10, { 10, 20, 14, 4, 10, 20, 14, 4 } },
        { ArpShift::bipolar, 10, { 10, 20, 14, 4, -6, -16, -14, -4, 6, 16, 14, 4 } },
        { ArpShift::floatRestart, 10, { 10, 20, 6, 16, 2, 12, 22, 8 } },
        { ArpShift::floatUnipolar, 10, { 10, 20, 18, 8, 2, 12, 22, 16, 6, 4 } },
        { ArpShift::floatBipolar, 10, { 10, 20, 18, 8, -2, -12, -22, -16, -6, 4, 14, 24, 14, 4 } },
        { ArpShift::floatUnipolar, 48, { 0, 24, 0, 24 } }, // never beyond the limit
    };

    for (auto const& c : cases)
    {
        // Only the step changes its sign while the limit stays positive, and the offsets must be
        // the exact mirror image.
        for (int const sign : { 1, -1 })
        {
            ArpShift shift;
            shift.option = c.option;
            shift.step = sign * c.step;
            shift.limit = 24;

            for (int const offset : c.offsets)
            {
                shift.advance();
                ASSERT_EQ (shift.offset, sign * offset) << "case " << &c - cases;
            }
        }
    }
}

TEST (MidiArpeggiator, WalksInEachPlayOrder)
{
    // The random ones begin at a fixed state of the generator, whose top bytes are then 166, 82, 163.
    Numbers const orders[] { { 67, 64, 60, 67, 64 },
                             { 64, 67, 60, 64 },
                             { 67, 64, 60, 67 },
                             { 64, 67, 64, 60, 64 },
                             { 64, 67, 67, 64, 60, 60, 64 },
                             { 67, 60, 67 },
                             { 67, 60, 64 },
                             { 67, 60, 67 },
                             { 64, 64 } };

    for (auto const& order : orders)
    {
        Arpeggio arp ({ { "Play Order", (float) (&order - orders) / 8 } });
        // Set just before the keys go down, so that the random orders give the same notes whatever
        // drew from the generator earlier.
        Ostrak::globalRandomState = 568731;
        arp.press ({ 60, 67, 64 });
        EXPECT_EQ (arp.steps ((int) order.size()), order) << "order " << &order - orders;
    }
}

TEST (MidiArpeggiator, ShufflePlaysEachNoteOnceInARound)
{
    Arpeggio arp ({ { "Play Order", 0.75f } });
    arp.press ({ 1, 2, 3, 4, 5 });

    for (int round = 0; round < 5; ++round)
        EXPECT_THAT (arp.steps (5), UnorderedElementsAre (1, 2, 3, 4, 5));
}

TEST (MidiArpeggiator, ShiftsEachCycleAndSlides)
{
    // 110 sounds unshifted, the next cycle adds 12 (72, 122) and the one after it 24 (84). Then
    // 110 + 24 = 134 exceeds the highest key, 127, so nine steps give just four notes.
    Arpeggio climbing ({ { "Note Shift", 0.625f }, { "Limit Option", 0 } });
    climbing.press ({ 60, 110 });
    EXPECT_THAT (climbing.steps (9), ElementsAre (110, 72, 122, 84)); // 134 is no key, and then it stops

    Arpeggio sliding ({ { "Glissando", 1 } });
    sliding.press ({ 60, 63 });
    EXPECT_THAT (sliding.steps (6), ElementsAre (61, 62, 63, 62, 61, 60));
}

TEST (MidiArpeggiator, LatchesByModeAndPedal)
{
    enum
    {
        on = 0x90,
        off = 0x80,
        cc = 0xb0
    };

    Message const a { on, 60, 9 }, b { on, 64, 9 }, aUp { off, 60, 0 }, bUp { off, 64, 0 };
    Message const first { cc, 119, 127 }, firstUp { cc, 119, 0 }, second { cc, 118, 127 }, secondUp { cc, 118, 0 };

    struct
    {
        int mode;
        Messages played;
        // What goes straight through while the messages arrive; `arpeggiated` is what the steps
        // play afterwards. In mode 2, for example, 60 passes because it comes before the pedal,
        // and 64 does not.
        Numbers passed;
        std::set<int> arpeggiated;
    } const cases[] {
        { 0, { a, b, aUp }, {}, { 64 } },
        { 1, { a, first, aUp, b }, { 60, 64 }, { 60 } },
        { 2, { a, first, aUp, b }, { 60 }, { 60, 64 } },
        { 2, { a, first, aUp, b, bUp }, { 60 }, { 60 } },
        { 3, { a, first, aUp, b, bUp }, { 60 }, { 60, 64 } },
        { 3, { a, first, b, firstUp }, { 60 }, {} },
        { 4, { a, b, aUp }, {}, { 60, 64 } },
        { 4, { a, b, aUp, bUp }, {}, {} },
        { 5, { a, first, aUp, b, bUp }, {}, { 60, 64 } },
        { 5, { a, first, aUp, b, firstUp }, {}, { 64 } },
        { 5, { a, second, aUp, b }, { 64 }, { 60 } },
        { 5, { a, second, aUp, secondUp }, {}, {} },
    };

    for (auto const& c : cases)
    {
        SCOPED_TRACE (&c - cases);
        Arpeggio arp ({ { "Latch Mode", (float) c.mode / 5 } });

        for (auto const& [status, data1, data2] : c.played)
            arp.send (status, data1, data2);

        // Has to come before steps(), which empties what was heard.
        EXPECT_EQ (arp.take (on), c.passed);
        auto const keys = arp.steps (4);
        EXPECT_EQ (std::set<int> (keys.begin(), keys.end()), c.arpeggiated);
    }
}

TEST (MidiArpeggiator, TakesItsVelocityByMode)
{
    int mode = 0;

    // The place in the list is the mode. Mode 1 takes the 30 of key 61 itself, mode 3 the 40 of
    // the channel pressure, mode 4 the 50 of controller 117.
    for (int const velocity : { 96, 30, 20, 40, 50 })
    {
        Arpeggio arp ({ { "Velocity Mode", (float) mode++ / 4 }, { "Play Order", 0.25f } });
        arp.send (0x93, 62, 10);
        arp.send (0x93, 61, 30);
        arp.send (0x93, 60, 20);
        arp.send (0xd3, 40, 0);
        arp.send (0xb3, 117, 50);
        arp.take();
        arp.runTicks (2);
        EXPECT_THAT (arp.take(), ElementsAre (Message { 0x90, 61, velocity }));
    }
}

TEST (MidiArpeggiator, KeepsItsGateAndEndsTheNoteAfterARestart)
{
    using Timed = std::vector<std::array<int, 3>>;

    Arpeggio arp ({ { "Duration", 1 }, { "Beat Division", 8 / 15.0f } });
    arp.press ({ 60 });
    arp.runTicks (30);
    EXPECT_EQ (arp.takeTimed(),
               (Timed { { 0, 0x90, 60 }, { 22, 0x80, 60 }, { 23, 0x90, 60 } })); // it began a tick late

    // The note begun at tick 23 still sounds here. It has to keep its length and end once, without
    // another note after it.
    arp.set ({ { "OnOff", 0.9f } });
    arp.runTicks (2);
    EXPECT_THAT (arp.take(), IsEmpty());
    arp.runTicks (100);
    EXPECT_THAT (arp.take(), ElementsAre (Message { 0x80, 60, 0 }));
}

TEST (MidiArpeggiator, LetsGoOfKeysThatRiseOutOfItsSight)
{
    Arpeggio arp;
    arp.press ({ 40, 60, 64 });
    // From here 40 lies below the range when it is released, and 60 is released during a bypass.
    // Both must still be forgotten, or they would sound among the 64s.
    arp.set ({ { "Low Key", 0.4f } });
    arp.release ({ 40 });
    arp.set ({ { "Bypass", 0 } });
    arp.release ({ 60 });
    arp.set ({ { "Bypass", 1 } });
    EXPECT_THAT (arp.steps (3), ElementsAre (64, 64, 64));
}

TEST (MidiArpeggiator, ANoteThatWentOnEndsThoughItsKeyWasStruckTwice)
{
    // 0.2 is mode 1, where a key without a pedal passes through. The second strike falls in mode 0
    // and sounds no note, as no tick runs, yet its release has to end the first one.
    PlayerBench bench ("@MidiArpeggiator", { { "Latch Mode", 0.2f } });
    bench.press ({ 60 });
    bench.set ({ { "Latch Mode", 0 } });
    bench.press ({ 60 });
    bench.release ({ 60 });
    EXPECT_EQ (bench.take(), (Messages { { 0x90, 60, 100 }, { 0x80, 60, 0 } }));
}

TEST (MidiArpeggiator, ReadsTheRangesOfOlderStates)
{
    Arpeggio arp;
    auto const valueOf = [&] (char const* name) { return arp.player.getParameter (indexOf (arp.player, name)); };

    // The stored values do not scale evenly: 0 becomes 4/15 and 1 becomes 11/15, but 1/7 becomes
    // 6/15 rather than 5/15.
    for (auto const& [stored, today] : { std::pair (0.0, 4 / 15.0f), { 1 / 7.0, 0.4f }, { 1.0, 11 / 15.0f } })
    {
        arp.player.setProgramState (
            json (fmt::format (R"({{"bypassed":true,"parameters":[1,0,0,0,0,1,0,0,1,0,0.3,{},0,0,0,1]}})", stored)),
            true);
        EXPECT_FLOAT_EQ (valueOf ("Beat Division"), today);
        EXPECT_EQ (valueOf ("Note Shift"), 0.625f);
        EXPECT_EQ (valueOf ("Play Order"), 0.25f);
        EXPECT_TRUE (arp.player.bypassed);
    }
}

TEST (MidiArpeggiator, PlaysALayerInTimeWithTheHostWhateverTheBlockSize)
{
    constexpr double bpm = 133, framesPerStep = InstrumentRig::rate * 60 / bpm / 4;
    auto const arpeggiator =
        stateOf ("@MidiArpeggiator", "A", R"(,"beatDivMax":16,"parameters":[1,1,0,0,0,1,0,0,1,0,0,0.5333])");

    for (int const block : { 1, 37, 512, 4096 })
    {
        InstrumentRig rig;
        rig.load (R"("layers":[)" + sineLayer ("L", {}, R"(,"midiPlayers":[)" + arpeggiator + "]") + "]");
        rig.setTempo (bpm);
        rig.render (512);

        for (int const key : { 60, 64, 67 })
            rig.press (key);

        Signal sound;

        while (sound.size() < 40 * framesPerStep)
        {
            auto const& next = rig.render (block);
            sound.insert (sound.end(), next.begin(), next.end());
        }

        std::vector<double> onsets;

        // An onset is the first nonzero sample after at least 1000 zeros, so zero crossings of the
        // sine do not count. `silence` starts at 1000 to let a note at frame 0 count too.
        for (size_t i = 0, silence = 1000; i < sound.size(); silence = sound[i++] == 0 ? silence + 1 : 0)
            if (sound[i] != 0 && silence >= 1000)
                onsets.push_back ((double) i);

        ASSERT_GE (onsets.size(), 40u) << block;

        // The first note waits for a tick, which the second makes up for.
        for (size_t step = 1; step < 40; ++step)
            ASSERT_NEAR (onsets[step] - onsets[1], (double) (step - 1) * framesPerStep, InstrumentRig::tick) << block;
    }
}
} // namespace
