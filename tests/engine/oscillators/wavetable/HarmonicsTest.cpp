/*
 * Tests the band-limited tables of WavetableDefinition and the two oscillators that play its
 * harmonics, "@SCycle" and "@WGO". The first tests build tables directly and count, compare or
 * analyse them. The others restore a wave from its levels and phases, play it through a ContentRig
 * and measure pitch, level or shape. Edits are written into the definition and then announced
 * through its observer, which the last test does while another thread plays.
 */
#include "engine/oscillators/sample/ContentRig.h"
#include "engine/oscillators/wavetable/WavetableDefinition.h"

using namespace Vto;

namespace
{
// Entry 1 is the fundamental. Phases count in cycles of a cosine, so 0.75 makes it a sine that
// starts at 0.
std::string const sineWave = R"("levels":[0,1],"phases":[0.5,0.75])";

std::string withSettings (std::string const& settings) { return sineWave + R"(,"pluginSettings":)" + settings; }
} // namespace

TEST (WavetableDefinition, StartsATableWhereTheHarmonicsChange)
{
    struct Case
    {
        size_t length, harmonics;
        int perOctave;
        size_t tables;
    };

    // At 12 tables per octave, a doubling of the harmonics adds 12 tables: 128 need 52, and 1024,
    // three doublings on, need 88. A length of 512 has room for 256 harmonics only, hence 52 + 12.
    // Low counts need fewer than 12 per octave, because neighbours would round to the same number.
    for (auto const c : { Case { 2048, 128, 1, 8 }, Case { 2048, 128, 3, 19 }, Case { 2048, 128, 6, 32 },
                          Case { 2048, 128, 12, 52 }, Case { 2048, 1024, 12, 88 }, Case { 512, 1024, 12, 64 } })
    {
        WavetableDefinition wave (c.length, c.harmonics, nullptr);
        wave.setTableOptions (c.perOctave, false, true, true);
        wave.setBandLimited (true, true);
        EXPECT_EQ (wave.tables.size(), c.tables);
        EXPECT_EQ (wave.tableForKey (47)->length(), c.length);
        EXPECT_EQ (peakOf (wave.tableForKey (255)->samples), 0);
    }
}

TEST (WavetableDefinition, RebuildsTheWaveThatItAnalysed)
{
    auto const lopsided = generate (
        512, [] (int i) { return std::sin (i * piAs<double> / 256) + 0.5 * std::cos (i * piAs<double> / 128 + 1); });
    WavetableDefinition wave (512, 128, nullptr);
    wave.analyseWaveform (lopsided.data(), 512);
    wave.rebuildTables();

    // Without band limiting, a single table serves all keys.
    ASSERT_EQ (wave.tables.size(), 1u);
    EXPECT_NEAR (wave.levels[2], 0.5, 1e-5);
    // Correlation ignores scale, which matters because the rebuilt table is brought to a peak of
    // 1.
    EXPECT_NEAR (correlation (wave.tables[0].samples, lopsided), 1, 1e-5);
    EXPECT_EQ (peakOf (wave.tables[0].samples), 1);
}

TEST (WavetableDefinition, TapersTheUpperHalfOfWhatAKeyKeeps)
{
    WavetableDefinition wave (2048, 128, nullptr);
    wave.levels.assign (128, 1);
    wave.setTableOptions (12, true, true, true);
    wave.setBandLimited (true, true);

    // 8192 values are four turns of the table, whose index wraps.
    auto const cycles = generate (8192, [&] (int i) { return (*wave.tableForKey (108))[i]; }); // room for 5 harmonics
    // Dividing by the fundamental removes the scale that the table was given.
    auto const levelOf = [&] (int k) { return levelAt (cycles, k / 2048.0) / levelAt (cycles, 1 / 2048.0); };
    // Harmonics 1 and 2 stay whole; 3 and 4 follow 0.54 + 0.46 * cos at 90 and 180 degrees, and 5
    // is gone.
    EXPECT_THAT (generate (6, levelOf), isCloseTo ({ 0, 1, 1, 0.54f, 0.08f, 0 }));
}

TEST (SingleCycleOsc, PlaysItsHarmonicsInEveryQuality)
{
    for (auto const& [settings, error] : { std::pair { R"({"interpolationMode":0})", 4e-3f },
                                           { R"({"aa":true,"fixedTableSize":false,"hu":true})", 5e-4f },
                                           { R"({"interpolationMode":2})", 5e-4f },
                                           { R"({"highQuality":true})", 5e-4f } })
    {
        ContentRig rig ("@SCycle", withSettings (settings));
        // The first frame heard is already one step into the cycle, so the expected sine starts at
        // 1.
        EXPECT_THAT (rig.play (69, 400), isCloseTo (slice (sine (440.0 / 48000, 401), 1), error)) << settings;
        ASSERT_TRUE (rig.reload());
        rig.set ("Sub", 1);
        // Sub at 1 lowers the note by three octaves, from 440 to 55 Hz.
        EXPECT_NEAR (rig.hzOf (69), 55, 0.01);
    }
}

TEST (SingleCycleOsc, TheHighestKeysKeepTheirFundamental)
{
    ContentRig rig ("@SCycle", withSettings (R"({"aa":true})"));

    // At key 127, 12544 Hz, even the second harmonic lies above 24000 Hz, so the table in use must
    // still hold the fundamental.
    for (int const key : { 125, 126, 127 })
        EXPECT_NEAR (levelAt (rig.play (key, 4800), rig.hzOfKey ((float) key) / 48000), 1, 0.01) << key;
}

TEST (SingleCycleOsc, UnisonSpreadsFourLanesOverOctaves)
{
    ContentRig rig ("@SCycle", withSettings (R"({"hu":true})"));
    rig.set ("Unison mode", 1);
    rig.set ("Unison detune", 1);
    rig.press (93);
    auto const sound = rig.hear (48000);

    // The lanes lie 8.6 cents above and below the note, 26.7 above the octave below, and 26.7
    // below the one under that. One second of sound is enough to separate them, and each has a
    // quarter of the level.
    for (double const ratio : { 1.0049781, 1 / 1.0049781, 0.5 * 1.0155413, 0.25 / 1.0155413 })
        EXPECT_NEAR (levelAt (sound, ratio * 1760 / 48000), 0.25, 0.005) << ratio;
}

TEST (SingleCycleOsc, PhaseFeedbackAndFadeInShapeTheWave)
{
    ContentRig rig ("@SCycle", sineWave);
    rig.set ("Phase", 0.25f);
    // A quarter cycle on, the sine starts at its crest; key 21 is so low that one step hardly
    // leaves it.
    EXPECT_NEAR (rig.play (21, 1)[0], 1, 1e-3);

    rig.set ("Feedback", 0.5f);
    // A pure sine has nothing at 880 Hz, so this level comes from the feedback.
    EXPECT_GT (levelAt (rig.play (69, 4800), 880.0 / 48000), 0.2);

    rig.set ("Fadein", 1);
    // 2400 frames are half of the 4800 that the longest fade takes.
    EXPECT_NEAR (peakOf (rig.play (93, 2400)), 0.5, 0.02);
}

TEST (SingleCycleOsc, AnEditIsHeardShownAndSaved)
{
    ContentRig rig ("@SCycle", sineWave);
    auto const shown = rig.shownWave();
    rig.play (69, 100);

    auto* edited = dynamic_cast<WavetableProvider&> (rig.plugin()).getWavetableDefinition();
    // With the levels swapped, only the second harmonic remains, so key 69 sounds at 880 Hz.
    std::swap (edited->levels[1], edited->levels[2]);
    edited->observer->wavetableChanged (edited);

    EXPECT_NEAR (frequencyOf (rig.hear (4800)) * 48000, 880, 0.1);
    // This provider was made before the edit and shows it without a call to refresh().
    EXPECT_EQ (shown->getValue (0), 1);
    EXPECT_EQ (stateOf (rig.plugin()).get ("levels").get (2).get<double>(), 1);
}

TEST (WaveguideOsc, IsInTuneAtAnyDamping)
{
    ContentRig rig ("@WGO", sineWave);
    rig.set ("Coupling", 1);

    for (float const damping : { 0.02f, 0.1f, 0.3f, 1.0f })
        for (int key = 24; key <= 108; key += 12)
        {
            double const hz = rig.hzOfKey ((float) key), period = rig.rate / hz;

            // Damping 0.02, for example, gives 169.8 Hz, so key 48 at 130.8 Hz is tested and key
            // 60 is not.
            if (10 + 7990 * damping < hz) // it ends with the stroke
                continue;

            rig.set ("Damping", damping);
            auto const sound = rig.play (key, (int) (20 * period));

            // How far the fundamental has turned between two places, apart from its own cycles.
            auto const phasorAt = [&] (double cycle)
            {
                std::complex<double> sum;

                // Multiplies four cycles by a raised cosine, which keeps the other harmonics out
                // of the sum.
                for (double i = std::ceil (cycle * period); i < (cycle + 4) * period; ++i)
                    sum += sound[(size_t) i] * (1 - std::cos (M_PI / 2 * (i / period - cycle)))
                           * std::polar (1.0, -2 * M_PI * i / period);

                return sum;
            };

            // Over six cycles, a turn of 0.01 cycles is about 3 cents. The angle is unique only up
            // to half a turn, so a note more than about 139 cents off would be misread.
            double const turned = std::arg (phasorAt (12) / phasorAt (6)) / (2 * M_PI);
            EXPECT_NEAR (1200 * std::log2 (1 + turned / 6), 0, 3) << key << " " << damping;
        }
}

TEST (WaveguideOsc, ItsDefaultsSoundLikeAPluckedNote)
{
    ContentRig rig ("@WGO", sineWave);

    for (int const key : { 36, 60, 84 })
    {
        auto const sound = rig.play (key, 24000);
        // Starts after 2000 frames, so the stroke itself does not count.
        double const start = rmsOf (slice (sound, 2000, 4000));
        EXPECT_GT (rmsOf (slice (sound, 10000, 12000)), 0.05 * start) << key;
        EXPECT_LT (rmsOf (slice (sound, 22000)), 0.95 * start) << key;
    }
}

TEST (WaveguideOsc, RingsAsLongAsItsLoopAllows)
{
    ContentRig rig ("@WGO", sineWave);
    rig.set ("Damping", 0);
    rig.set ("Coupling", 0);
    // Plays a new note each time, so that the parameters set before it hold from its start.
    auto const levelAfterHalfASecond = [&] { return rmsOf (slice (rig.play (69, 28800), 24000)); };
    EXPECT_LT (levelAfterHalfASecond(), 1e-4);

    rig.set ("Damping", 1);
    rig.set ("Coupling", 1);
    rig.set ("Feedback", 1);
    EXPECT_GT (levelAfterHalfASecond(), 0.5);

    // Goes on hearing the note that the lambda above left sounding.
    auto const cents = [&] { return 1200 * std::log2 (frequencyOf (rig.hear (2400)) * 48000 / 440); };
    EXPECT_NEAR (cents(), 0, 3);

    // Applying a state must not put a sounding note out of tune.
    rig.plugin().programStateApplied();
    EXPECT_NEAR (cents(), 0, 3);
}

TEST (HarmonicOscillators, TakeNewWavesWhileOtherThreadsPlay)
{
    for (auto const* id : { "@SCycle", "@WGO" })
    {
        ContentRig rig (id, withSettings (R"({"aa":true,"fixedTableSize":false})"));
        rig.set ("Feedback", 1);
        auto& harmonics = dynamic_cast<WavetableProvider&> (rig.plugin());

        rig.playWhile (20,
                       [&] (int i)
                       {
                           auto* edited = harmonics.getWavetableDefinition();
                           // Writes into levels 0 to 19, so the definition must hold at least 20,
                           // more than the state lists.
                           edited->levels[(size_t) i] = 0.5f;
                           edited->observer->wavetableChanged (edited);
                       });
    }
}
