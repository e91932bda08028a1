/*
 * Tests the loop reader by itself and then the oscillator "@MSAMP", which plays one sample from
 * memory. The samples are built so that the output tells where the reader is: a ramp gives the
 * frame number, and sines give pitch and aliasing. Most cases restore a saved state, set
 * parameters and play a note. A change of sample also needs its deferred work to run before the
 * result can be checked, which select() takes care of. The last test makes such changes while
 * another thread plays.
 */
#include "engine/oscillators/sample/ContentRig.h"
#include "engine/oscillators/sample/SampleLoopReader.h"

using namespace Vto;

namespace
{
std::string playing (std::string const& name, std::string const& settings = "{}")
{
    // Returns bare members without the outer braces, so that callers can append more of them or
    // add the braces for a whole state.
    return fmt::format (R"("sample":"samples/{}.vtos","pluginSettings":{})", name, settings);
}

ContentRig::Files samples()
{
    ContentRig::Files files;
    // The wave is at 446 Hz, near key 69, while its metadata names key 57; tests can thus tell a
    // detected pitch from a stated one.
    addSample (files, "samples/a", flacOf ({ sine (446.0 / 44100, 16384, 0.9f) }, 44100), R"({"k":57})");
    // The loop starts at frame 100, lasts 200 frames and runs back and forth.
    addSample (files, "samples/b", wavOf ({ generate (1064, [] (int i) { return i / 1000.0; }), constant (1, 1064) }),
               R"({"k":69,"l":[{"s":100,"n":200,"x":0,"m":1}]})");
    return files;
}

/** Of sample b, whose left side tells the frame. */
Signal framesPlayed (ContentRig& rig, int count)
{
    // At key 69 the sample runs at its own speed, and the left side holds the frame number over
    // 1000.
    auto const sound = rig.play (69, count);
    return generate (count, [&] (int i) { return std::round (sound[(size_t) i] * 1000); });
}

void select (ContentRig& rig, float value)
{
    rig.set ("Sample", value);
    rig.idle();
}
} // namespace

TEST (SampleLoopReader, PlaysEveryKindOfLoop)
{
    SampleMetaData metadata;
    metadata.frames = 20;
    InMemorySampleData ramp;
    ramp.metadata = &metadata;
    ramp.samples = frameNumbers (0, 24);

    struct Case
    {
        int mode, crossfade;
        SampleLoopReader::Fade fade;
        float from, step;
        Signal expected;
    };

    auto const linear = SampleLoopReader::linearFade, power = SampleLoopReader::powerFade;

    // Frames 2 to 15 make a loop of 14, both ends included. At 15.5 the reader mixes frame 15 with
    // frame 2, giving 8.5, and a step of 14001 counts as 1. With a fade of 4, frame 12 is three
    // parts of 12 and one of 3, 9.75, and the loop goes on from frame 6. The power fade at 13
    // gives 12.0251, close to (13 + 4) * sqrt (0.5). A step of -500 must still stay within frames
    // 0 to 19.
    for (auto const& c :
         std::vector<Case> { { LoopDefinition::forward, 0, linear, 14.5f, 1, { 14.5f, 8.5f, 2.5f } },
                             { LoopDefinition::forward, 0, linear, 3, -1, { 3, 2, 14, 13 } },
                             { LoopDefinition::forward, 0, linear, 3, 14001, { 3, 4, 5 } },
                             { LoopDefinition::forward, 4, linear, 10, 1, { 10, 11, 9.75f, 8.5f, 7.25f, 6, 6, 7 } },
                             { LoopDefinition::forward, 4, linear, 6, -1, { 6, 7.25f, 8.5f, 9.75f, 11, 10 } },
                             { LoopDefinition::forward, 4, power, 11, 2, { 11, 12.0251f } },
                             { LoopDefinition::pingPong, 0, linear, 14, 1, { 14, 15, 16, 15, 14 } },
                             { LoopDefinition::pingPong, 0, linear, 4, -500, { 4, 0, 4, 19, 4 } },
                             { LoopDefinition::none, 0, linear, 15, 1, { 15, 16, 17, 0 } },
                             { LoopDefinition::none, 0, linear, 3, -1, { 3, 2, 0 } } })
    {
        SampleLoopReader reader;
        reader.setSample (ramp);
        reader.setLoop (2, 15, c.crossfade);
        // The step has no sign here; `backward` alone gives the direction.
        reader.setIncrement (std::abs (c.step));
        reader.position = c.from;
        reader.backward = c.step < 0;

        Signal heard (c.expected.size());
        // Without a loop the result is false, since those cases run out before the buffer is full.
        EXPECT_EQ (
            reader.render (c.mode, c.fade, (int) heard.size(), [&] (int i, Stereo x) { heard[(size_t) i] = x[1]; }),
            c.mode != LoopDefinition::none);
        EXPECT_THAT (heard, isCloseTo (c.expected));
    }
}

TEST (MemorySampler, TunesBySampleOrByItsOwnBaseKey)
{
    // By default the key of the sample, 57, replaces the saved 69, so key 69 sounds an octave up,
    // at 892 Hz. When it is kept, base key 68 and 100 cents of fine tuning cancel out at key 69.
    for (auto const& [members, hz] :
         { std::pair { playing ("a") + R"(,"basekey":69)", 892.0 },
           { playing ("a", R"({"replaceCustomBaseKeyWhenLoadingSamples":false})") + R"(,"basekey":68,"finetune":100)",
             446.0 } })
    {
        ContentRig rig ("@MSAMP", members, samples());
        rig.set ("Play Start Range", 0);
        EXPECT_NEAR (frequencyOf (rig.play (69, 4800)) * 48000, hz, 0.05);
    }
}

TEST (MemorySampler, OctaveCopiesKeepThePitchAndDropWhatWouldAlias)
{
    ContentRig::Files files;
    addSample (files, "samples/a", wavOf ({ difference (sine (0.01, 32768, 0.5f), sine (0.3, 32768, 0.5f)) }));
    ContentRig rig ("@MSAMP", playing ("a", R"({"octaveSamples":true})"), files);

    // Two sines of amplitude 0.5 have an RMS of 0.5 together; a single one has 0.354.
    EXPECT_NEAR (rmsOf (rig.play (72, 2000)), 0.5, 0.01);
    auto const high = slice (rig.play (96, 2000), 100);
    // Key 96 plays eight times as fast, which moves 0.01 to 0.08 cycles per frame. The sine at 0.3
    // would pass half the sample rate and must be gone.
    EXPECT_NEAR (levelAt (high, 0.08), 0.5, 0.01);
    EXPECT_NEAR (rmsOf (high), 0.5 * M_SQRT1_2, 0.01);
}

TEST (MemorySampler, ALegatoLeapGoesOnInTheOctaveCopyOfItsNewKey)
{
    ContentRig::Files files;
    addSample (files, "samples/a", wavOf ({ difference (sine (0.01, 32768, 0.5f), sine (0.3, 32768, 0.5f)) }));
    ContentRig rig ("@MSAMP", playing ("a"), files);
    rig.restoreAsLegatoLine (playing ("a", R"({"octaveSamples":true})"));
    rig.set ("Loop Mode", 0);

    // Eight times as fast, the high sine would fold back to 0.4 cycles.
    for (auto const& [key, high, isHeard] : { std::tuple (60, 0.3, true), { 96, 0.4, false } })
    {
        // 60 + 96 is 156, so the line comes to either key from the other one.
        rig.play (156 - key, 2000);
        rig.press (key);
        auto const sound = slice (rig.hear (2000), 200);
        EXPECT_EQ (levelAt (sound, high) > 0.1, isHeard) << key;
        EXPECT_NEAR (levelAt (sound, key == 60 ? 0.01 : 0.08), 0.5, 0.05) << key;
    }
}

TEST (MemorySampler, ParametersSetStartDirectionAndLoop)
{
    ContentRig rig ("@MSAMP", playing ("b"), samples());
    // Playing ends after frame 1061 of 1064, just as the reader above ends after 17 of 20.
    EXPECT_THAT (slice (framesPlayed (rig, 1064), 1060), isCloseTo ({ 1060, 1061, 0, 0 }, 1));
    EXPECT_EQ (rig.numSounding(), 0);

    rig.set ("Reverse", 1);
    EXPECT_THAT (framesPlayed (rig, 2), isCloseTo ({ 531.5f, 530.5f }, 0.6f));

    rig.set ("Reverse", 0);
    rig.set ("Loop Mode", 0);
    rig.set ("Loop Start", 0.125f);
    rig.set ("Loop End", 0.25f);
    EXPECT_EQ (textOf (rig.plugin(), "Loop End", 0.25f), "312");
    EXPECT_THAT (slice (framesPlayed (rig, 314), 311), isCloseTo ({ 311, 312, 125 }, 1));
    // Frame 125 was the last one heard, so the position is already that of the next, 126.
    EXPECT_NEAR (dynamic_cast<Ostrak::ISampleDataProviderInterface&> (rig.plugin()).getPlayPosition(), 126 / 1064.0,
                 1e-3);
    // The right side is 1 and the left 0.125, so both have jumped together.
    EXPECT_NEAR (rig.right.back() / rig.left.back(), 8, 0.01);

    rig.set ("Loop Crossfade", 1);
    auto const faded = framesPlayed (rig, 1000);
    // Without the fade, the jump from 312 to 125 would show as 187.
    EXPECT_LT (peakOf (difference (slice (faded, 1), faded)), 2.5);
}

TEST (MemorySampler, TheSampleParameterLoadsDetectsThePitchAndTakesTheLoop)
{
    ContentRig rig ("@MSAMP", playing ("b", R"({"sampleParameterSelection":true,"applyLoopPointsFromSample":true})"),
                    samples());
    auto const shown = rig.shownWave();
    rig.set ("Loop Mode", 0);
    rig.play (69, 100);

    // The pitch is detected here: metadata key 57 would give 892 Hz, and base key 69 without fine
    // tuning 446.
    select (rig, 0);
    EXPECT_NEAR (frequencyOf (rig.hear (4800)) * 48000, 440, 0.5); // also under a note that sounds
    EXPECT_EQ (rig.savedSample(), "samples/a.vtos");
    EXPECT_EQ (stateOf (rig.plugin()).get ("basekey").to_str(), "69");
    shown->refresh();
    EXPECT_EQ (shown->getNumPoints(), 16384u);

    select (rig, 1);
    EXPECT_FLOAT_EQ (rig.plugin().getParameter (indexOf (rig.plugin(), "Loop End")), 0.238f);
    // The turn at 301 shows that the loop's mode was taken over along with its ends.
    EXPECT_THAT (slice (framesPlayed (rig, 304), 300), isCloseTo ({ 300, 301, 300, 299 }, 0.6f));
}

TEST (MemorySampler, ANoteOffMayFadeItsLastValue)
{
    ContentRig rig ("@MSAMP", playing ("b", R"({"noteOffFadeMs":2})"), samples());
    rig.play (69, 512);
    rig.plugin().noteOff (0, 69, 64);
    // 2 ms are 96 frames. Halfway, the last value, 0.511 of frame 511, is down to a half to the
    // fourth power.
    EXPECT_NEAR (rig.hear (128)[47], 0.511 / 16, 1e-3);
    EXPECT_EQ (rig.numSounding(), 0);
}

TEST (MemorySampler, TinySamplesPlayInEveryModeAndSave)
{
    for (int const frames : { 1, 2, 7, 40, 64 })
    {
        ContentRig::Files files;
        // The loop reaches far beyond the sample, so its points must be brought into range.
        addSample (files, "samples/a", wavOf ({ noise (frames) }), R"({"l":[{"s":1,"n":999,"x":999}]})");

        for (auto const* fromSample : { "true", "false" })
        {
            ContentRig rig (
                "@MSAMP",
                playing ("a", fmt::format (R"({{"sampleParameterSelection":true,"applyLoopPointsFromSample":{}}})",
                                           fromSample)),
                files);
            select (rig, 0);

            // The 24 combinations of mode, direction, fade and loop start are run at nine keys
            // from 0 to 127.
            for (int n = 0; n < 24 * 9; ++n)
            {
                rig.set ("Loop Mode", (float) (n % 3) / 2);
                rig.set ("Reverse", (float) (n / 3 % 2));
                rig.set ("Loop Crossfade", (float) (n / 6 % 2));
                rig.set ("Loop Start", (float) (n / 12 % 2));
                ASSERT_LE (peakOf (rig.play (std::min (n / 24 * 16, 127), 128)), 1.001) << frames << " " << n;
            }

            EXPECT_TRUE (rig.reload());
        }
    }
}

TEST (MemorySampler, AMissingSampleIsStillSaved)
{
    ContentRig rig ("@MSAMP", playing ("gone"), samples());
    EXPECT_EQ (peakOf (rig.play (69, 128)), 0);
    EXPECT_EQ (rig.savedSample(), "samples/gone.vtos");
    EXPECT_EQ (rig.shownWave()->getNumPoints(), 0u);

    rig.restore (playing ("a"));
    // A state that names a missing sample leaves the old one playing, yet the new name is what
    // gets saved.
    rig.plugin().setProgramState (json ("{" + playing ("gone") + "}"), false);
    rig.plugin().finishLoading (0);
    EXPECT_GT (peakOf (rig.play (69, 128)), 0.5);
    EXPECT_EQ (rig.savedSample(), "samples/gone.vtos");

    // Here there is no content to select from, and moving the parameter must not wipe the saved
    // name.
    ContentRig bare ("@MSAMP", playing ("gone", R"({"sampleParameterSelection":true})"));
    select (bare, 1);
    EXPECT_EQ (bare.savedSample(), "samples/gone.vtos");
}

TEST (MemorySampler, TakesNewSamplesWhileOtherThreadsPlay)
{
    ContentRig rig ("@MSAMP", playing ("a", R"({"sampleParameterSelection":true,"octaveSamples":true})"), samples());
    auto& osc = rig.plugin();
    rig.set ("Loop Mode", 0);

    rig.playWhile (20,
                   [&] (int i)
                   {
                       osc.setParameter (indexOf (osc, "Sample"), (float) (i % 2));
                       // The deferred work runs on this thread; the playing thread must not
                       // allocate, lock or wait meanwhile.
                       osc.runDeferredTask();
                   });
}
