#include "engine/oscillators/sample/ContentRig.h"

namespace
{
constexpr int numRows = 16, rowLength = 512;

/** Row r is a sine at harmonic first + r. */
Signal risingHarmonics (int first, int rows = numRows)
{
    return generate (rows * rowLength, [=] (int i)
                     { return 0.5 * std::sin (2 * Vto::piAs<double> * (first + i / rowLength) * i / rowLength); });
}

ContentRig::Files tables()
{
    ContentRig::Files files;
    addSample (files, "wavetables/a", wavOf ({ risingHarmonics (1) }));
    addSample (files, "wavetables/b", flacOf ({ risingHarmonics (2) }));
    addSample (files, "wavetables/c", wavOf ({ risingHarmonics (3) }));
    addSample (files, "other/short", wavOf ({ risingHarmonics (1, 15) }));
    addSample (files, "other/stereo", wavOf ({ risingHarmonics (1), risingHarmonics (1) }));
    addSample (files, "other/flips",
               wavOf ({ generate (numRows * rowLength,
                                  [] (int i) {
                                      return std::cos (2 * Vto::piAs<double> * i / rowLength
                                                       + Vto::piAs<double> * (i / rowLength));
                                  }) }));
    return files;
}

std::string playing (std::string const& name, std::string const& moreSettings = "")
{
    return fmt::format (R"("sample":"{}.vtos","pluginSettings":{{"numWavetablesIdx":0,"wavetableLengthIdx":0{}}})",
                        name, moreSettings);
}

void loadProgram (ContentRig& rig, std::string const& members)
{
    rig.plugin().setProgramState (json ("{" + members + "}"), false);
}

double harmonicOf (ContentRig& rig)
{
    return std::round (frequencyOf (slice (rig.hear (4800), 2400)) * 48000 / 11) / 10;
}
} // namespace

TEST (WavetableOsc, EveryKernelPlaysAPureSineAtPitch)
{
    for (int interpolation : { 0, 1, 2 })
        for (int doublings : { 0, 1, 2 })
        {
            auto const quality = fmt::format (R"(,"interpolation":{},"oversampleAmount":{})", interpolation, doublings);
            ContentRig rig ("@WTOSC", playing ("wavetables/a", quality), tables());
            auto const sound = slice (rig.play (69, 9600), 4800);
            double const level = levelAt (sound, 440.0 / 48000);

            EXPECT_NEAR (level, 0.25 * M_SQRT1_2, 0.001) << quality; // one lane of four, in the middle
            EXPECT_NEAR (rmsOf (sound) * M_SQRT2 / level, 1, 1e-4) << quality;

            rig.set ("Pitch Shift", 1);
            EXPECT_LT (peakOf (rig.play (120, 9600)), 0.3);
        }
}

TEST (WavetableOsc, LanesHaveTheirOwnDetunePanAndPhase)
{
    ContentRig rig ("@WTOSC", playing ("wavetables/a"), tables());
    rig.set ("Volume2", 1);
    rig.set ("Pan2", 1);
    rig.play (93, 48000);
    double const second = 0.9875782 * 1760 / 48000;
    EXPECT_LT (levelAt (rig.left, second), 1e-4);
    EXPECT_NEAR (levelAt (rig.right, second) / levelAt (rig.left, 1760.0 / rig.rate), M_SQRT2, 0.01);

    rig.set ("Pan2", 0.5f);
    rig.set ("Detune2", 0.5f);
    rig.set ("Phase2", 0.5f);
    EXPECT_LT (peakOf (slice (rig.play (69, 4800), 2400)), 1e-4);
}

TEST (WavetableOsc, RowsCrossfadeOneAfterTheOther)
{
    // Neighbouring rows are opposites, and the key is so low that the wave stands nearly still at its crest.
    ContentRig rig ("@WTOSC", playing ("other/flips"), tables());
    rig.set ("Pitch Shift", 0);
    rig.set ("Pitch", 0);

    // A voice's first note and first crossfade glide down from a pitch of their own.
    rig.play (0, 128);
    rig.set ("Index", 1);
    rig.hear (1280);
    rig.set ("Index", 0);
    float const crest = rig.play (0, 1280).back();
    EXPECT_GT (crest, 0.15);

    rig.set ("Index", 1 / 15.0f);
    EXPECT_NEAR (rig.hear (240).back(), 0, 0.001);

    rig.set ("Index", 5 / 15.0f);
    rig.set ("Index", 2 / 15.0f);
    auto const sound = rig.hear (1000);
    EXPECT_THAT ((Signal { sound[239], sound[479], sound[719], sound[999] }),
                 isCloseTo ({ -crest, 0, crest, crest }, 0.004f));
}

TEST (WavetableOsc, ALegatoLeapTakesTheTableOfItsNewKey)
{
    auto files = tables();
    addSample (files, "other/rich",
               wavOf ({ generate (numRows * rowLength, [] (int i) { return i % rowLength * 2.0 / rowLength - 1; }) }));
    ContentRig rig ("@WTOSC", playing ("other/rich"), files);
    rig.restoreAsLegatoLine (playing ("other/rich"));

    for (int const key : { 36, 96 })
    {
        auto const fresh = slice (rig.play (key, 9600), 4800);
        rig.play (132 - key, 4800);
        rig.press (key);
        auto const leapt = slice (rig.hear (9600), 4800);

        for (int const harmonic : { 1, 5, 15, 40 })
        {
            double const partial = harmonic * rig.hzOfKey ((float) key) / rig.rate;
            double const folded = std::abs (partial - std::round (partial));
            EXPECT_NEAR (levelAt (leapt, folded), levelAt (fresh, folded), 1e-3) << key << " " << harmonic;
        }

        EXPECT_EQ (rig.numSounding(), 1);
    }
}

TEST (WavetableOsc, TheSavedNameLoadsAtOnceAndTheKnobAfterItRests)
{
    ContentRig rig ("@WTOSC", playing ("wavetables/b"), tables());
    EXPECT_EQ (rig.plugin().getParameter (indexOf (rig.plugin(), "WavetableSelect")), 0.5f);
    EXPECT_EQ (textOf (rig.plugin(), "WavetableSelect", 1), "c");
    rig.set ("Index", 0.3f);
    rig.press (45);
    EXPECT_EQ (harmonicOf (rig), 7);
    EXPECT_NEAR (rig.shownWave()->getValue (18), 1, 0.01);

    auto& changes = dynamic_cast<Ostrak::ISampleDataProviderInterface&> (rig.plugin()).changeCounter;
    int const before = changes;

    for (int move = 0; move <= 10; ++move)
        rig.set ("WavetableSelect", (float) move / 10);

    EXPECT_EQ (harmonicOf (rig), 7);
    std::this_thread::sleep_for (std::chrono::milliseconds (110));
    rig.idle();
    EXPECT_EQ (harmonicOf (rig), 8);
    EXPECT_EQ (changes, before + 1);
    EXPECT_EQ (rig.savedSample(), "wavetables/c.vtos");
}

TEST (WavetableOsc, AFileThatDoesNotFitLeavesTheOldSoundAndIsSaved)
{
    ContentRig rig ("@WTOSC", playing ("wavetables/b"), tables());
    rig.press (45);

    for (std::string const name :
         { "other/short", "other/stereo", "wavetables/missing", "../data.vtoz/wavetables/a", "<" })
    {
        loadProgram (rig, playing (name));
        EXPECT_EQ (harmonicOf (rig), 2) << name;
        EXPECT_EQ (rig.savedSample(), name + ".vtos");
    }
}

TEST (WavetableOsc, SharesASetThatWasBuiltForOtherSettings)
{
    ContentRig rig ("@WTOSC", playing ("wavetables/a"), tables());
    rig.load (R"("layers":[{"path":"@VtoLayer","uid":"Layer","oscs":[{"path":"@WTOSC","uid":"First","parameters":[0],)"
              + playing ("wavetables/a") + R"(},{"path":"@WTOSC","uid":"It","sample":"wavetables/a.vtos"}]}])");
    rig.set ("Index", 1);
    rig.press (45);
    EXPECT_EQ (harmonicOf (rig), numRows);
    EXPECT_LE (std::abs (rig.shownWave()->getValue (2047)), 1);
}

TEST (WavetableOsc, TakesNewSetsWhileOtherThreadsPlay)
{
    ContentRig rig ("@WTOSC", playing ("wavetables/a", R"(,"tablesPerOctave":0,"fixedTableSize":false)"), tables());
    auto& osc = rig.plugin();

    rig.playWhile (24,
                   [&] (int i)
                   {
                       osc.setBypassed (i % 8 >= 5); // skipped voices miss three sets in a row
                       osc.setParameter (indexOf (osc, "Index"), (float) (i % 5) / 5);

                       Vto::ScopedValue const atOnce (rig.instrument.applyingState, true);
                       osc.setParameter (indexOf (osc, "WavetableSelect"), (float) (i % 3) / 2);
                   });

    EXPECT_EQ (rig.savedSample(), "wavetables/c.vtos");
}
