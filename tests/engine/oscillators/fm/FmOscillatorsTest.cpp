/*
 * Plays the oscillators "@FM4" and "@MODFM" through an OscRig and compares what is heard with
 * formulas and levels worked out here. A test sets parameters, plays a key and measures the signal
 * itself, its level at one frequency, its pitch or the number of voices that still sound. Some
 * parameters are changed while a note is held, so the order of set, play, hear and release is part
 * of what is tested. Frame counts assume 48000 Hz, except in the test that sets 44100.
 */
#include "engine/oscillators/OscRig.h"
#include "engine/oscillators/fm/Tx81Wavetables.h"

namespace
{
// Leaves the first operator as a bare sine, so that pitch and envelope can be read straight from
// the sound.
OscRig::Values const firstAlone { { "Attack1", 0 }, { "Level2", 0 }, { "Level3", 0 }, { "Level4", 0 } };

/** The operators that each of the first three hears, and the carriers. */
std::array<std::string, 4> const routings[] {
    { "2", "3", "4", "1" },   { "2", "34", "", "1" },  { "24", "3", "", "1" }, { "23", "", "4", "1" },
    { "23", "4", "4", "1" },  { "234", "", "", "1" },  { "2", "4", "", "13" }, { "2", "3", "", "14" },
    { "3", "3", "4", "12" },  { "24", "", "", "13" },  { "23", "", "", "14" }, { "2", "", "4", "13" },
    { "4", "4", "4", "123" }, { "", "4", "4", "123" }, { "", "", "4", "123" }, { "", "", "", "1234" },
};
} // namespace

TEST (FmOsc, EveryAlgorithmFollowsItsRoutingInBothQualities)
{
    for (int algorithm = 0; algorithm < 16; ++algorithm)
    {
        // Different divisors mix the options: algorithm 7 runs in high quality, with bipolar
        // feedback (7 % 3 is 1) from the second operator (7 / 4 is 1).
        bool const highQuality = algorithm % 2 == 1, bipolarFeedback = algorithm % 3 == 1;
        int const source = algorithm / 4;
        OscRig rig ("@FM4",
                    { { "Algorithm", (float) algorithm / 15 },
                      { "FM Amount", 0.25f },
                      { "Feedback", 0.2f },
                      { "Feedback Source", (float) source / 3 } },
                    fmt::format (R"({{"highQuality":{},"legacyFeedback":{}}})", highQuality, ! bipolarFeedback));

        // A sustain of 1 holds the level at 0.5, the factor in the formula below. A step of 0.125
        // in Coarse doubles the frequency, so key 69 gives 110, 220, 440 and 880 Hz, written below
        // as 110 << op.
        for (int op = 0; op < 4; ++op)
            for (auto const& [name, value] : OscRig::Values {
                     { "Attack", 0 }, { "Sustain", 1 }, { "Level", 0.5f }, { "Coarse", 0.25f + 0.125f * (float) op } })
                rig.set (name + std::to_string (op + 1), value);

        rig.reload();

        double outputs[4] {};
        auto const sum = [&] (std::string const& ops) {
            return std::accumulate (ops.begin(), ops.end(), 0.0,
                                    [&] (double s, char op) { return s + outputs[op - '1']; });
        };
        auto const expected = generate (
            1000,
            [&] (int i)
            {
                // The order matters: the first three hear only operators with higher numbers, not
                // yet updated in this frame, so modulation comes one frame late. The fourth hears
                // its source from this frame, unless it is its own source.
                for (int op = 0; op < 4; ++op)
                {
                    // Feedback 0.2 counts as its square, 0.04, or when bipolar as (2 * 0.2 - 1)
                    // cubed, which is -0.216.
                    double const input = op < 3 ? sum (routings[algorithm][(size_t) op])
                                                : outputs[source] * (bipolarFeedback ? -0.216 : 0.04);
                    outputs[op] =
                        0.5 * std::sin (2 * Vto::piAs<double> * ((i + 1) * (110 << op) / 48000.0 + 0.25 * input));
                }
                return sum (routings[algorithm][3]);
            });

        // The first 500 frames are left out, as the attack lies there.
        EXPECT_LT (peakOf (slice (difference (rig.play (69, 1000), expected), 500)), 0.002) << algorithm;
    }
}

TEST (FmOsc, TablesAreMadeOfSineAndHump)
{
    auto const& tables = Vto::Tx81Wavetables::get();
    // s is the sine of 45 degrees and h is 1 - s.
    constexpr float s = 0.707107f, h = 0.292893f;

    // In the middle of each quarter.
    float const expected[][4] { { s, s, -s, -s }, { h, h, -h, -h }, { s, s, 0, 0 },   { h, h, 0, 0 },
                                { 1, -1, 0, 0 },  { 1, -1, 0, 0 },  { 1, 1, 0, 0 },   { 1, 1, 0, 0 },
                                { 1, 1, -s, -s }, { 1, 1, -s, -s }, { 1, 1, -h, -h }, { 1, 1, -h, -h },
                                { 1, 0, -1, 0 },  { 1, 0, -1, 0 },  { 1, 0, 0, 0 },   { 1, 0, 0, 0 } };

    for (int i = 0; i < 16; ++i)
    {
        auto const& table = tables[i];
        EXPECT_THAT ((Signal { table[512], table[1536], table[2560], table[3584] }),
                     testing::Pointwise (testing::FloatNear (1e-5f), expected[i]))
            << i;
        // From the fourth pair of rows back to the third, and on to the last, sine and hump agree
        // at the four points above; only this point, at 45 degrees of their doubled speed, tells
        // them apart.
        EXPECT_NEAR (table[i < 4 ? 512 : 256], i % 2 == 0 ? s : h, 1e-5) << i;
    }
}

TEST (FmOsc, PitchFollowsLegatoUnlessFixed)
{
    OscRig rig ("@FM4", firstAlone);
    rig.setSampleRate (44100);
    // The quotient, 0.374, is sin (2 pi * 440 * 44 / 44100), a sine at full level.
    EXPECT_NEAR (rig.play (69, 44)[43], 0.13227 / 0.35371, 0.001); // the end of the shortest attack

    rig.plugin().forEachActiveVoice ([] (auto& voice) { voice.setNote (81, 100, false); });
    EXPECT_NEAR (frequencyOf (rig.hear (4410)) * 44100, 880, 0.1);

    rig.set ("Fixed1", 1);
    EXPECT_NEAR (frequencyOf (rig.hear (4410)) * 44100, 130.81, 0.05);
}

TEST (FmOsc, EnvelopeModesDecideWhenTheVoiceEnds)
{
    // Only mode 1 lets a held note run out within the second that is played.
    for (auto const& [mode, endsWhileHeld] : { std::pair (0.0f, false), { 0.5f, false }, { 1.0f, true } })
    {
        OscRig rig ("@FM4", { { "Env1 Mode", mode } });
        rig.play (69, 48000);
        EXPECT_EQ (rig.numSounding(), endsWhileHeld ? 0 : 1) << mode;

        rig.set ("Env1 Mode", 1); // for the next note
        rig.release (69);
        rig.hear (12000);
        EXPECT_EQ (rig.numSounding(), 0) << mode;
    }
}

TEST (FmOsc, ASyncedLoopLastsItsDivision)
{
    OscRig rig ("@FM4", firstAlone);
    rig.set ("Env1 Mode", 0.5f);

    auto const repeatsAfter = [&] (int frames)
    {
        // 2400 frames hold 22 whole cycles of 440 Hz, so the RMS does not depend on where in a
        // cycle the slice begins.
        auto const sound = rig.play (69, 72000);
        return std::abs (rmsOf (slice (sound, frames, frames + 2400)) / rmsOf (slice (sound, 0, 2400)) - 1) < 0.01;
    };

    EXPECT_TRUE (repeatsAfter (48 + 2 * 9647 + 1));

    // Stops at the first step that lasts at least half a second, which is 24000 frames.
    for (float v = 0; rig.plugin().getTempoSyncedSeconds (v) < 0.5f && v < 1;)
        rig.set ("Env1 Sync", v += 0.01f);

    EXPECT_TRUE (repeatsAfter (24000));
}

TEST (FmOsc, PunchDeepensTheModulationOnlyAndFilterAndMuteLessenIt)
{
    auto const sound = [] (OscRig::Values const& values)
    {
        OscRig rig ("@FM4", { { "Level2", 0.05f }, { "Level3", 0 }, { "Coarse2", 0.875f } });

        for (auto const& [parameter, value] : values)
            rig.set (parameter, value);

        return rig.steady();
    };
    // Coarse2 at 0.875 puts the modulator at eight times the carrier, so their sum is the ninth
    // harmonic.
    auto const sideBand = [&] (OscRig::Values const& values) { return levelAtHz (sound (values), 9 * 440); };

    EXPECT_NEAR (sideBand ({ { "Punch", 1 } }) / sideBand ({}), 3.05, 0.05);
    // Deeper modulation moves the phase only, so the peak stays.
    EXPECT_NEAR (peakOf (sound ({ { "Punch", 1 } })), 0.5, 0.005);
    EXPECT_NEAR (sideBand ({ { "FmFlt1", 1 } }) / sideBand ({}), 0.21, 0.02);
    EXPECT_LT (sideBand ({ { "Mute2", 1 } }), 1e-4);
}

TEST (FmOsc, ProgramsOfEightShapesAndAlgorithmsKeepTheirSound)
{
    OscRig rig ("@FM4", { { "Algorithm", 4.0f / 7 }, { "Shape2", 1 } });
    auto& fm = rig.plugin();
    auto const text = [&] (char const* name) { return textOf (fm, name, fm.getParameter (indexOf (fm, name))); };

    picojson::value program { picojson::object() };
    fm.getProgramState (program, false);
    // Without the two counts, the values are read as choices among eight: 4/7 is then the fifth
    // algorithm, now called ALG12, and 1 is the eighth shape instead of the sixteenth.
    program.get<picojson::object>().erase ("numWaveforms");
    program.get<picojson::object>().erase ("numAlgorithms");

    EXPECT_FALSE (fm.setProgramState (json ("[]"), false));
    EXPECT_EQ (text ("Shape2"), "Shape16");

    fm.setProgramState (program, false);
    EXPECT_EQ (text ("Algorithm") + text ("Shape2"), "ALG12Shape8");
}

TEST (ModFmOsc, SideBandsLieAtTheRatioAndGlideWithIt)
{
    OscRig rig ("@MODFM", { { "Ratio", 0.25f } });
    auto const sound = rig.steady (45);

    // Bessel functions of the index 0.71875, times exp (-index).
    EXPECT_NEAR (levelAtHz (sound, 110), 0.5524, 0.005);
    EXPECT_NEAR (levelAtHz (sound, 550), 0.1867, 0.005);

    rig.set ("Ratio", 0.5f);
    // Before the glide, 990 Hz already holds the second side band, 110 + 2 * 440, at about 0.033;
    // hence a limit of 0.06 and not silence.
    EXPECT_LT (levelAtHz (rig.hear (2400), 990), 0.06);
    rig.hear (24000);
    EXPECT_NEAR (levelAtHz (rig.hear (12000), 990), 0.1867, 0.005);
}

TEST (FmOsc, ANoteEndsWithItsReleaseAlsoWhileTheAlgorithmMoves)
{
    OscRig rig ("@FM4");
    rig.restore (R"("pluginSettings":{})", R"({"noEnvFadeoutTimeMs":0})"); // the oscillator ends it
    rig.play (69, 1000);
    rig.release (69);

    for (int i = 0; i < 1000; ++i)
    {
        rig.set ("Algorithm", (float) (i % 2));
        rig.render (TypeRig::tick);
    }

    EXPECT_EQ (rig.numSounding(), 0);
}
