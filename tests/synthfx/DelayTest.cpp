#include "synthfx/delay/DJDelay.h"
#include "synthfx/delay/MultiTapDelay.h"
#include "synthfx/delay/SpareTypes.h"
#include "tools/support/ModuleBench.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

using namespace Belvik::Qz4M;
using namespace bench;

namespace
{
constexpr int beat = second / 2;

/** The answer to a click, once the lines have faded in. */
Sound click (Rig& rig, int frames, bool leftOnly = false)
{
    rig.run (silence (second));
    return rig.run ({ impulse (frames), leftOnly ? silence (frames) : impulse (frames) });
}

/** Where the clicks of an answer lie. */
std::vector<int> findEchoes (const Channel& samples, float threshold = 0.02f)
{
    constexpr int width = 100;
    std::vector<int> echoes;

    for (int i = 0; i + width < int (samples.size()); ++i)
    {
        if (std::abs (samples[size_t (i)]) > threshold)
        {
            echoes.push_back (i + loudestFrame (slice (samples, i, i + width)));
            i += width;
        }
    }

    return echoes;
}

void expectEchoes (const Channel& samples, const std::vector<int>& expected, int tolerance = 0)
{
    const auto found = findEchoes (samples);
    ASSERT_EQ (found.size(), expected.size()) << testing::PrintToString (found);

    for (size_t i = 0; i < found.size(); ++i)
        EXPECT_NEAR (found[i], expected[i], tolerance);
}

float largestStep (const Channel& samples) { return peakOf (difference (slice (samples, 1), samples)); }

double similarity (const Channel& a, int startOfA, const Channel& b, int startOfB, int frames)
{
    return correlation (slice (a, startOfA, startOfA + frames), slice (b, startOfB, startOfB + frames));
}

long countPageFaults()
{
    rusage usage {};
    getrusage (RUSAGE_THREAD, &usage);
    return usage.ru_minflt;
}

constexpr float modeValue (DJDelay::Mode mode) { return float (mode) / 16.0f; }
} // namespace

TEST (Delays, EchoesArriveOnTimeAndOnTheirSide)
{
    const float oneSecond = std::sqrt (999.0f / 3999.0f);
    const struct
    {
        const char* name;
        Rig::Settings settings;
        bool leftOnly;
        std::vector<int> left, right;
        int tolerance = 0;
        double tempo = 120.0;
    } cases[] {
        { "Delay", {}, true, { 24000, 48000, 72000 }, { 24000, 48000, 72000 } },
        { "Delay", { { "Mode", 1.0f } }, true, { 48000 }, { 24000, 72000 } },
        { "Delay",
          { { "Mode", 0.5f }, { "Sync", 0.0f }, { "Time", oneSecond }, { "Ratio", 0.0f } },
          false,
          { 24000, 48000, 72000 },
          { 48000 },
          3 },
        { "DynamicDelay", {}, false, { 24000, 48000, 72000 }, { 24000, 48000, 72000 } },
        { "FinalDelay", {}, true, { 35999, 71998 }, { 17999, 53998 } },
        { "FinalDelay",
          { { "Ratio", 0.0f }, { "Feedback", 0.0f }, { "Width", 0.0f } },
          false,
          { 9000, 18000 },
          { 9000, 18000 } },
        { "TessenDelay", {}, true, { 36000, 72000 }, { 18000, 54000 } },
        { "TessenDelay", { { "Mode", 0.0f }, { "HighCut", 1.0f } }, true, { 35999, 71998 }, { 17999, 53998 } },
        { "DiffusorDelayMKII",
          { { "Delay", 1.0f }, { "Diffusion", 0.0f }, { "HiDamp", 1.0f } },
          false,
          { 47998 },
          { 47998 } },
        { "TapeDelay", { { "Flutter", 0.0f }, { "Feedback", 0.0f } }, false, { 12045 }, { 12045 }, 6 },
        { "TapeDelay",
          { { "Flutter", 0.0f }, { "Feedback", 0.0f }, { "Speed", 0.5f } },
          false,
          { 24090 },
          { 24090 },
          12 },
        { "TapeDelay",
          { { "Flutter", 0.0f }, { "Sync", 1.0f }, { "Time", 1.0f } },
          false,
          { 60000 },
          { 60000 },
          6,
          384.0 },
        { "MultiTapDelay",
          { { "Feedback", 0.0f } },
          false,
          { 9000, 13500, 22500, 36000 },
          { 9000, 13500, 27000, 36000 } },
        { "MultiTapDelay",
          { { "To", 0.8f }, { "Tap2", 0.0f }, { "Feedback", 0.25f } },
          false,
          { 9000, 22500, 36000, 45000, 54000 },
          { 9000, 27000, 36000, 45000, 54000 } },
        { "DJDelay",
          { { "On", 1.0f }, { "Depth", 0.5f }, { "Param1", 7.0f / 11.0f } },
          true,
          { 0, 24000, 48000, 72000 },
          {} },
    };

    for (const auto& [name, settings, leftOnly, left, right, tolerance, tempo] : cases)
    {
        SCOPED_TRACE (name + testing::PrintToString (left));
        Rig rig (name, settings, tempo);

        if (rig.module->findParameter ("Mix", 0) >= 0)
            rig.set ("Mix", 1.0f);

        const auto answer = click (rig, 75000, leftOnly);
        expectEchoes (answer.left, left, tolerance);
        expectEchoes (answer.right, right, tolerance);
    }
}

TEST (Delays, ShowTheUnitOfTheirOwnSettings)
{
    const std::tuple<const char*, Rig::Settings, const char*, const char*> cases[] {
        { "Delay", {}, "Time", "4 " },
        { "Delay", { { "Sync", 0.0f } }, "Time", "500 ms" },
        { "Delay", { { "Ratio", 0.25f } }, "Ratio", "75:100 " },
        { "FinalDelay", { { "Sync", 0.0f } }, "Time", "388 ms" },
        { "TessenDelay", { { "Sync", 0.0f } }, "Time", "1.16 s" },
        { "TessenDelay", {}, "Time", "8D " },
        { "TapeDelay", {}, "Input", "0.0 dB" },
        { "FilterTapDelay", { { "Sync", 0.0f } }, "FeedbackDelay", "Linked " },
        { "FilterTapDelay", { { "ModMode", 1.0f }, { "ModDepth", 1.0f } }, "ModDepth", "+12.00 " },
        { "MultiTapDelay", { { "Sync", 0.0f } }, "Delay", "1.00  s" },
        { "HalfSpeed", {}, "LPF", "Off " },
        { "Stutter", { { "Sync", 0.5f } }, "IntervalLength", "258 ms" },
        { "DJDelay", { { "Mode", modeValue (DJDelay::trEcho) } }, "Depth", "-- " },
        { "DJDelay", { { "Mode", modeValue (DJDelay::helix) }, { "Param1", 7.0f / 11.0f } }, "Param2", "500 ms " },
    };

    for (const auto& [name, settings, id, expected] : cases)
        EXPECT_EQ (Rig (name, settings).text (id), expected) << name;
}

TEST (Delays, ChangesOfTimeAndTempoDoNotClickAndTheLastOneWins)
{
    for (const auto& [name, id] : { std::pair { "Delay", "Time" },
                                    { "FinalDelay", "Time" },
                                    { "TessenDelay", "Time" },
                                    { "MultiTapDelay", "Delay" },
                                    { "FilterTapDelay", "MasterDelay" } })
    {
        SCOPED_TRACE (name);
        Rig rig (name, { { "Mix", 1.0f }, { "Feedback", 0.0f } }),
            untouched (name, { { "Mix", 1.0f }, { "Feedback", 0.0f }, { id, 0.1f } }, 131.0);
        const auto input = sine (53.0, 4 * second, 0.2f);
        Sound sound (input);

        for (int block = 0; block < 4 * second / blockSize; ++block)
        {
            if (block == 800 || block == 803)
                rig.set (id, block == 800 ? 0.3f : 0.1f);

            if (block == 806)
                rig.setTempo (131.0);

            rig.process (sound, block * blockSize, blockSize);
        }

        EXPECT_LT (largestStep (slice (sound.left, 2 * second)), 0.02f * peakOf (sound.left));
        EXPECT_LT (peakOf (slice (difference (sound.left, untouched.run (input).left), 7 * beat)), 1.0e-3f);
    }
}

TEST (LongRing, TouchesOnlyWhatItRecordsAndForgetsItWhenCleared)
{
    LongRing<Stereo> large; // 8000 pages
    large.resize (1 << 22);
    const long faults = countPageFaults();
    large.write (both (1.0f));
    large.resize (1 << 22);
    EXPECT_EQ (large.at (1 << 21)[0], 0.0f);
    EXPECT_LT (countPageFaults() - faults, 100);

    LongRing<float> line;
    line.resize (5);
    const auto contents = [&] { return Channel { line.at (0), line.at (1), line.at (2), line.at (3), line.at (4) }; };

    for (int i = 1; i <= 7; ++i)
        line.write (float (i));

    EXPECT_EQ (contents(), (Channel { 7, 6, 5, 4, 3 }));
    line.clear();
    line.write (8.0f);
    EXPECT_EQ (line.read (0.25f), 6.0f);
    line.add (3, 1.0f);
    EXPECT_EQ (contents(), (Channel { 8, 0, 0, 1, 0 }));
}

TEST (Delays, PrepareLeavesNoEcho)
{
    for (const char* name :
         { "Delay", "DynamicDelay", "FinalDelay", "TessenDelay", "DiffuserDelay", "DiffusorDelayMKII", "TapeDelay",
           "FilterTapDelay", "MultiTapDelay", "GrainCloud", "HalfSpeed", "Stutter" })
    {
        Rig rig (name, { { "Mix", 1.0f } });
        rig.run (noise (second));
        rig.module->prepare (nullptr);
        EXPECT_LT (peakOf (rig.run (silence (second)).left), 1.0e-4f) << name;
    }
}

TEST (Delay, RepeatsFallByTheFeedbackAndBothSidesDieTogether)
{
    Rig rig ("Delay", { { "Mode", 0.5f }, { "Ratio", 0.0f }, { "Feedback", 1.0f }, { "Mix", 1.0f } });
    const auto answer = click (rig, second + 1);
    EXPECT_NEAR (answer.right[2 * beat] / answer.right[beat], 0.95f, 0.005f);
    EXPECT_NEAR (answer.left[2 * beat] / answer.left[beat], 0.95f, 0.01f);
}

TEST (DynamicDelay, DucksItsEchoesUnderTheInput)
{
    Rig rig ("DynamicDelay", { { "Mix", 1.0f }, { "EnvRate", 0.0f } });
    EXPECT_EQ (peakOf (rig.run (noise (2 * second, 0.5f)).left), 0.0f);
    EXPECT_GT (rmsOf (rig.run (silence (beat)).left), 0.2);
}

TEST (FinalDelay, LimitsItsLoopAndEmptiesOnAllSoundOff)
{
    Rig rig ("FinalDelay", { { "Mix", 1.0f }, { "Feedback", 1.0f } });
    EXPECT_NEAR (peakOf (slice (rig.run (sine (1000.0, 4 * second, 2.0f)).left, 3 * second)), 0.75f, 0.07f);
    const uint8_t allSoundOff[] { 0xB0, 120, 0 };
    rig.module->handleMidiEvent (allSoundOff);
    EXPECT_LT (peakOf (slice (rig.run (silence (second)).left, second / 4)), 0.05f);
}

TEST (FinalDelay, RatioCrossesTheMiddleWithoutAClick)
{
    Rig rig ("FinalDelay", { { "Ratio", 0.4f } });
    const auto tone = sine (110.0, 3 * second, 0.5f);
    Sound sound (tone);

    for (int block = 0; block < 3 * second / blockSize; ++block)
    {
        if (block > second / blockSize) // from the left to the right in 0.4 s
            rig.set ("Ratio", std::min (0.4f + 0.01f * float ((block - second / blockSize) / 8), 0.6f));

        rig.process (sound, block * blockSize, blockSize);
    }

    for (auto side : { sound.left, sound.right })
    {
        for (int order = 0; order < 4; ++order) // what a low tone leaves is next to nothing
            side = difference (slice (side, 1), side);

        EXPECT_LT (peakOf (slice (side, second)), 0.003f);
    }
}

TEST (DiffuserDelay, SmearsThroughFourAllpassesAndStartsAfreshAtANewTime)
{
    Rig rig ("DiffuserDelay", { { "Mix", 1.0f }, { "Fdbk", 0.0f }, { "HiDamp", 1.0f }, { "Diffusion", 0.0f } });
    const auto answer = click (rig, beat);
    const Channel expected { 0.0f, 0.0625f, -0.375f, 0.65625f, -0.09375f, -0.36328f };
    EXPECT_LT (peakOf (difference (expected, slice (answer.left, 8995))), 1.0e-5f);
    EXPECT_EQ (answer.left, answer.right);

    rig.run (noise (beat));
    rig.set ("Diffusion", 0.4f);
    EXPECT_EQ (peakOf (slice (rig.run (silence (beat)).left, second / 30)), 0.0f);

    const auto spread = click (rig, beat);
    EXPECT_EQ (loudestFrame (spread.left) - loudestFrame (spread.right), 9307 - 8693);
}

TEST (DiffuserDelay, EchoesWhileTheTempoFalls)
{
    for (const auto* name : { "DiffuserDelay", "DiffusorDelayMKII" })
    {
        constexpr int length = beat / 4;
        Rig rig (name, { { "Mix", 1.0f } });
        int numEchoes = 0;

        for (double tempo = 120.0; tempo > 80.0;)
        {
            rig.run (noise (length));
            Channel pause;

            for (const double end = tempo - 1.0; tempo > end; tempo -= 0.1)
            {
                rig.setTempo (tempo);
                const auto piece = rig.run (silence (length / 10)).left;
                pause.insert (pause.end(), piece.begin(), piece.end());
            }

            numEchoes += rmsOf (pause) > 0.1;
        }

        EXPECT_GT (numEchoes, 35) << name; // of 40: at first it begins anew
    }
}

TEST (TapeDelay, RunsItsTapeAtHalfOfAHighRateAndOffersItsPresets)
{
    Rig rig ("TapeDelay", { { "Mix", 1.0f }, { "Flutter", 0.0f }, { "Preset", 0.25f } });
    rig.context.setSampleRate (2.0f * rate);
    rig.module->prepare (&rig.context);
    EXPECT_NEAR (loudestFrame (click (rig, second).left), 24090, 12);

    int64_t size = 0;
    const auto* swing = static_cast<const float*> (rig.module->getData (33, &size));
    ASSERT_EQ (size, 80);
    EXPECT_EQ (swing[6], 0.67f);
}

TEST (FilterTapDelay, EachTapPassesItsOwnBandAtItsOwnTime)
{
    for (const auto& [tap, hertz] : { std::pair { 2, 241.4 }, { 6, 2651.6 } })
    {
        Rig rig ("FilterTapDelay", { { "Mix", 1.0f }, { "Feedback", 0.0f } });
        const auto answer = slice (click (rig, 2 * second).right, tap * 6000 - 3000, tap * 6000 + 3000);
        EXPECT_NEAR (loudestFrame (answer), 3000, 10);
        EXPECT_GT (levelAt (answer, hertz),
                   2.0 * std::max (levelAt (answer, 0.5 * hertz), levelAt (answer, 2.0 * hertz)));
    }
}

TEST (FilterTapDelay, FollowsEachChangeOfTimeAtHighRates)
{
    constexpr int times = 4;
    Rig moved ("FilterTapDelay"), fresh ("FilterTapDelay");
    moved.context.setSampleRate (times * rate);
    moved.module->prepare (&moved.context);

    for (const float time : { 0.3f, 0.5f, 0.1f })
    {
        for (auto* rig : { &moved, &fresh })
            rig->set ("MasterDelay", time);

        fresh.module->prepare (&moved.context);
        moved.run (silence (16 * times * second));
        fresh.run (silence (times * second));
        const auto input = impulse (2 * times * second);
        EXPECT_LT (peakOf (difference (moved.run (input).left, fresh.run (input).left)), 1.0e-4f) << time;
    }
}

TEST (FilterTapDelay, ShiftsByAnOctaveInPitchMode)
{
    Rig rig ("FilterTapDelay",
             { { "Mix", 1.0f }, { "Feedback", 0.0f }, { "ModMode", 1.0f }, { "ModRate", 0.0f }, { "ModDepth", 1.0f } });
    const double hertz = 15.0 * rate / 1584.0; // whole periods between the two heads
    const auto output = slice (rig.run (sine (hertz, 3 * second, 0.1f)).left, 2 * second);
    EXPECT_GT (levelAt (output, 2.0 * hertz), 100.0 * levelAt (output, hertz));
}

TEST (FilterTapDelay, StaysStableWheneverItsKnobsMove)
{
    Rig rig ("FilterTapDelay", { { "MasterCutoff", 0.7f }, { "Mix", 1.0f } });
    Sound sound (noise (4 * second, 0.5f));

    for (int at = 0, calls = 0; at < 4 * second; ++calls)
    {
        rig.set ("MasterReso", calls % 2 == 0 ? 0.9f : 0.7f);
        const int frames = rig.context.beginCall (100); // every other time within a control period
        rig.process (sound, at, std::min (frames, 4 * second - at));
        at += frames;
    }

    EXPECT_LT (peakOf (sound.left), 4.0f);
}

TEST (MultiTapDelay, ReportsItsRoutingAndShowsAbsoluteTimesWithoutDivisions)
{
    int64_t size = 0;
    Rig plain ("MultiTapDelay"), odd ("MultiTapDelay", { { "To", 1.0f }, { "Delay", 1.0f } }, 60.0);

    for (const uint32_t query : { MultiTapDelay::recirculatesQuery, MultiTapDelay::timeFitsQuery })
    {
        EXPECT_NE (plain.module->getData (query, &size), nullptr);
        EXPECT_EQ (odd.module->getData (query, &size), nullptr);
    }

    MultiTapDelay synced (nullptr, nullptr, false), free (nullptr, nullptr, false);
    free.setParameter (0, 0.0f);
    Text text;
    synced.getDescriptor (9)->type->valueToDisplayText (text, 0.25f);
    EXPECT_STREQ (text, "2.00 /16th");
    free.getDescriptor (9)->type->valueToDisplayText (text, 0.25f);
    EXPECT_STREQ (text, "250  ms");
}

TEST (GrainCloud, PlaysAtItsPitchInEitherDirection)
{
    for (const auto& [pitch, direction, hertz] :
         { std::tuple { 0.5f, 0.0f, 400.0 }, { 1.0f, 0.0f, 800.0 }, { 0.0f, 0.33f, 200.0 } })
    {
        Rig rig ("GrainCloud", { { "Pitch", pitch }, { "Direction", direction } });
        EXPECT_NEAR (levelAt (slice (rig.run (sine (400.0, 2 * second, 0.5f)).left, second), hertz), 0.5, 0.05)
            << hertz;
    }
}

TEST (GrainCloud, FeedsBackAfterItsFeedbackDelay)
{
    Rig rig ("GrainCloud", { { "Feedback", 0.5f }, { "FeedbackDelay", 0.25f } });
    expectEchoes (click (rig, 30000).left, { 1, 12004, 24007 }, 2);
}

TEST (GrainCloud, OldSoundDoesNotReturnWhenTheFeedbackDelayGrows)
{
    for (const int pause : { 14 * second, 2 * second })
    {
        Rig rig ("GrainCloud", { { "Feedback", 0.5f } });
        rig.run (noise (2 * second));
        rig.run (silence (pause));
        rig.set ("FeedbackDelay", 1.0f);
        EXPECT_LT (peakOf (rig.run (silence (2 * second)).left), 1.0e-6f) << pause;
    }
}

TEST (GrainCloud, FullFeedbackStaysWithinBounds)
{
    for (const float attack : { 0.0f, 0.25f, 0.5f, 1.0f })
    {
        Rig rig ("GrainCloud", { { "Feedback", 1.0f }, { "Attack", attack } });
        EXPECT_LT (peakOf (rig.run (noise (4 * second, 0.1f)).left), 4.0f) << attack;
    }
}

TEST (HalfSpeed, StartsALoopThatDoesNotFitAnewWithEachBar)
{
    Rig rig ("HalfSpeed", {}, 131.0);
    rig.type ("LoopLength", "1/4D");
    rig.context.hasBars = true;
    const int bar = int (4.0 * rig.context.samplesPerBeat), frames = bar + second / 4;
    Sound sound (impulse (frames, bar + 1000));

    for (int at = 0, count = 0; at < frames; at += count)
        rig.process (sound, at, count = rig.context.beginCall (std::min (blockSize, frames - at)));

    expectEchoes (sound.left, { bar + 2000 }, 2);
}

TEST (HalfSpeed, DropsAnOctaveAndCatchesUpAtEachLoop)
{
    const auto output = slice (Rig ("HalfSpeed").run (sine (440.0, second)).left, beat);
    EXPECT_NEAR (levelAt (output, 220.0), 1.0, 0.01);

    // A click 1000 frames into a loop is heard 2000 frames into it. Below 50 BPM loops are halved.
    for (const auto& [tempo, loop, frames] :
         { std::tuple { 120.0, "1 Bar", 96000 }, { 40.0, "1/4", 36000 }, { 120.0, "2 Bars", 192000 } })
    {
        Rig rig ("HalfSpeed", {}, tempo);
        rig.type ("LoopLength", loop);
        Sound sound (impulse (3 * frames, frames + 1000));

        for (int offset = 0; offset + blockSize <= 3 * frames; offset += blockSize)
        {
            rig.context.barPosition = 4.0 * std::floor (rig.context.songPosition / 4.0);
            rig.process (sound, offset, blockSize);
        }

        expectEchoes (sound.left, { frames + 2000 }, 2);
    }
}

TEST (HalfSpeed, KeepsTheInputOutsideItsBandAndWhileOff)
{
    EXPECT_NEAR (Rig ("HalfSpeed", { { "HPF", 0.6f } }).responseAt (100.0), -6.0, 0.1);
    EXPECT_LT (Rig ("HalfSpeed", { { "HPF", 0.6f }, { "Band", 1.0f } }).responseAt (100.0), -60.0);
    EXPECT_EQ (Rig ("HalfSpeed", { { "On", 0.0f } }).run (noise (1000)).left, noise (1000));
}

TEST (Stutter, RepeatsTheFirstStepOfEachInterval)
{
    const auto output = Rig ("Stutter", { { "IntervalLength", 1.0f }, { "NumSteps", 0.0f } }).run (noise (second)).left;
    EXPECT_GT (similarity (output, 12500, output, 500, 11000), 0.99);
    EXPECT_GT (similarity (output, 36500, output, 24500, 11000), 0.99);
    EXPECT_LT (similarity (output, 24500, output, 500, 11000), 0.1);
}

TEST (Stutter, FindsTheGridAlsoWhereItsIntervalIsHalved)
{
    for (const auto& [tempo, start, interval] :
         { std::tuple { 50.0, 0.5, 28800 }, { 28.0, 0.5, 25714 }, { 120.0, 0.25, 24000 } })
    {
        Rig rig ("Stutter", { { "IntervalLength", 1.0f }, { "NumSteps", 0.0f } }, tempo);
        rig.context.songPosition = start;
        const int onGrid = int ((2.0 - start) * rig.context.samplesPerBeat) + 1000;
        expectEchoes (rig.run (impulse (onGrid + second, onGrid)).left, { onGrid, onGrid + interval / 2 }, 2);
    }
}

TEST (Stutter, RepeatsWithoutAClick)
{
    for (double tempo :
         { 91.0, 92.0, 104.0, 120.0 }) // at some, the rounding of an interval and that of its steps differ
        EXPECT_LT (signals::clickIn (Rig ("Stutter", {}, tempo).run (sine (55.0, 6 * second, 0.5f)).left), 0.02f)
            << tempo;

    Rig rig ("Stutter", { { "Freeze", 1.0f }, { "NumSteps", 0.0f } });
    rig.type ("IntervalLength", "1/8");
    Sound sound (sine (55.25, 4 * second, 0.5f));

    for (int offset = 0; offset < 4 * second; offset += blockSize)
    {
        if (offset == 375 * blockSize)
            rig.set ("Freeze", 0.0f);
        else if (offset == 400 * blockSize)
            rig.set ("Freeze", 1.0f);
        else if (offset == 420 * blockSize)
            rig.setTempo (90.0);

        rig.process (sound, offset, blockSize);
    }

    EXPECT_LT (signals::clickIn (sound.left), 0.02f) << "frozen for longer than it has played since the last freeze";
}

TEST (Stutter, FreezeHoldsTheLastIntervalAndLetsItDecay)
{
    Rig rig ("Stutter");
    rig.type ("Decay", "1");
    rig.run (sine (1000.0, second));
    rig.set ("Freeze", 1.0f);
    const auto output = rig.run (silence (2 * second)).left;
    EXPECT_NEAR (toDecibels (rmsOf (slice (output, 12000, 18000)) / rmsOf (slice (output, 60000, 66000))), 40.0, 0.5);
}

TEST (DJDelay, EveryModeWaitsToBeEngagedAndThenOutlastsItsInput)
{
    for (int mode = DJDelay::echo; mode <= DJDelay::trHelix; ++mode)
    {
        SCOPED_TRACE (mode);
        Rig rig ("DJDelay", { { "Mode", modeValue (DJDelay::Mode (mode)) }, { "Depth", 0.7f }, { "Param2", 0.8f } });
        const auto input = noise (second, 0.3f);
        EXPECT_EQ (rig.run (input).left, input);

        rig.set ("On", 1.0f);
        rig.run (input);
        rig.set ("Fader", mode >= DJDelay::trEcho || mode == DJDelay::duckingEcho ? 0.0f : 1.0f);
        rig.run (noise (beat, 0.3f));
        EXPECT_GT (rmsOf (rig.run (silence (beat)).left), 0.002);

        rig.set ("On", 0.0f);
        rig.set ("Depth", 0.0f);
        rig.set ("Fader", 1.0f);
        rig.run (silence (2 * second));
        EXPECT_EQ (rig.run (input).left, input);
    }
}

TEST (DJDelay, RollCapturesAWholeCycleAndLoopsItFromTheGrid)
{
    Rig rig ("DJDelay", { { "Mode", modeValue (DJDelay::roll) }, { "Depth", 1.0f } });
    rig.type ("Param1", "Time 1/2");
    const auto input = noise (3 * second);
    rig.run (slice (input, 0, 6400));
    rig.set ("On", 1.0f);
    const auto output = rig.run (slice (input, 6400)).left;
    EXPECT_GT (similarity (output, 0, input, 6400, beat - 6400), 0.9999);
    EXPECT_GT (similarity (output, 5 * beat - 6400 + 500, input, 12500, 11000), 0.9999);
}

TEST (DJDelay, RepeatsMoveInPitch)
{
    const struct
    {
        DJDelay::Mode mode;
        const char* time;
        int start; // of the repeat, in beats after the effect has engaged
        double ratio;
    } cases[] { { DJDelay::scaleDown, "Time 1", 1, 0.943874 * 0.890899 },
                { DJDelay::duckDown, "Time 1", 0, 0.943874 },
                { DJDelay::helixOut, "Time 1", 2, 4.0 } };

    for (const auto& [mode, time, start, ratio] : cases)
    {
        Rig rig ("DJDelay", { { "Mode", modeValue (mode) }, { "Depth", 0.5f }, { "On", 1.0f } });
        rig.type ("Param1", time);
        const auto output =
            slice (rig.run (sine (1000.0, 3 * second)).left, (start + 1) * beat + 13000, (start + 1) * beat + 15000);
        EXPECT_GT (levelAt (output, 1000.0 * ratio), 1.2 * rmsOf (output)) << mode;
    }
}

TEST (DJDelay, ANewModeSwitchesOffAndTakesOverAtTheNextBlock)
{
    Rig rig ("DJDelay", { { "On", 1.0f } });
    rig.set ("Mode", modeValue (DJDelay::spiral));
    rig.set ("On", 1.0f);
    EXPECT_EQ (rig.text ("On"), "Off ");
    rig.run (silence (blockSize));
    rig.set ("On", 1.0f);
    EXPECT_EQ (rig.text ("On"), "On ");
}

TEST (DJDelay, TheFaderModesSetDepthToTheMiddle)
{
    Rig rig ("DJDelay", { { "Depth", 1.0f }, { "Mode", modeValue (DJDelay::trEcho) } });
    rig.set ("Mode", modeValue (DJDelay::echo));
    EXPECT_EQ (rig.text ("Depth"), "50 %");
}

TEST (SpareTypes, ChangeTheirUnit)
{
    const std::tuple<const qvParameterType*, float, const char*> cases[] {
        { &spare::lfoRate, 0.0f, "10 mHz" },
        { &spare::lfoRate, 1.0f, "5.00 Hz" },
        { &spare::limiterThreshold, 0.495f, "0.0 dB" },
        { &spare::limiterThreshold, 0.99f, "Off " },
        { &spare::delayTime, 0.0f, "1.0 ms" },
        { &spare::delayTime, 1.0f, "4.00 s" },
        { &spare::surroundTime, 0.25f, "250 ms" },
        { &spare::fallingAmount, 0.0f, "10.0 " },
        { &spare::fallingAmount, 1.0f, "100 m" },
    };

    for (const auto& [type, value, expected] : cases)
    {
        Text text;
        type->valueToDisplayText (text, value);
        EXPECT_STREQ (text, expected);
    }
}
