/*
 * Plays sines, noise and clicks through two equalisers and compares the result with what their
 * values promise. One small bench adds an effect, sets its values by name and reads the gain at a
 * frequency, either from rendered sound or from the curve that the effect draws. Both readings
 * have to meet the same expected decibels. Other tests turn values into text and back, or change
 * knobs, band counts and switches between stretches of one running tone, so that the filters carry
 * their memory across the change and a jump shows up as a click.
 */
#include "engine/TypeBench.h"
#include "engine/framework/Displays.h"

namespace
{
using Values = std::vector<std::pair<char const*, float>>;

struct Eq : TypeBench
{
    // The base is built before the reference member is bound, so add() may already be called in
    // the initialiser. The values are then set in list order, after the settings.
    Eq (std::string const& type, std::string const& settings = {}, Values const& values = {}, float rate = 44100)
        : TypeBench (rate), effect (add (type, settings))
    {
        for (auto const& [name, value] : values)
            set (effect, name, value);
    }

    double decibelsAt (double hz)
    {
        double const cycles = hz / effect.getSampleRate();
        // Only the second half of the 40000 frames is measured, which keeps the onset of the
        // filters out of the result.
        return toDecibels (levelAt (slice (render (sine (cycles, 40000)), 20000), cycles));
    }

    /** Its points run from 25 Hz to 20 kHz. */
    Signal curve() { return drawnCurveOf (effect, 512); }

    Vto::VtoEffect& effect;
};

TEST (Equalisers, AreFlatAtFirst)
{
    for (auto const* type : { "@MBEQ", "@3BEQ" })
    {
        Eq eq (type);
        // The noise is generated twice, so this relies on noise() giving the same samples for the
        // same length.
        EXPECT_LT (peakOf (difference (eq.render (noise (2000)), noise (2000))), 1e-4) << type;
        EXPECT_LT (peakOf (eq.curve()), 1e-3) << type;
    }
}

TEST (Equalisers, SoundAsTheyAreSetAndShowIt)
{
    struct Case
    {
        char const *type, *settings;
        Values values;
        double hz, decibels;
    };

    // Band6 takes the sixth entry, 1000 Hz. A second-order low-pass with a Q of 0.5 lets half the
    // amplitude through at its cutoff, and 20 log10 0.5 is the -6.02 dB expected below.
    auto const* sixBands = R"({"numBands":6,"minFreq":[1,1,1,1,1,1000],"minQ":0.5,"centerGain":0.0})";
    Values const lowPass { { "Band6 Type", 0.09f }, { "Band6 Enabled", 1 } };

    // With gains from -24 to 24 dB a value of 0.75 means -24 + 0.75 * 48 = 12 dB. The treble shelf
    // is expected to give 3 dB at 5477 Hz, about half of the 5.94 dB it reaches at 19000 Hz.
    for (auto const& c : {
             Case { "@MBEQ", "", { { "Band3 Gain", 1 } }, 295, 12 },
             Case { "@MBEQ", "", { { "Band3 Gain", 1 }, { "Band3 Enabled", 0 } }, 295, 0 },
             Case { "@MBEQ", "", { { "Band4 Gain", 0.25f } }, 1016, -19.5 },
             Case { "@MBEQ", R"({"accuracy":1,"centerGain":0.0})", { { "Band4 Gain", 0.25f } }, 970, -19.5 },
             Case { "@MBEQ", R"({"minGain":-24.0,"maxGain":24.0})", { { "Band4 Gain", 0.75f } }, 1016, 12 },
             Case { "@MBEQ", sixBands, lowPass, 1000, -6.02 },
             Case { "@MBEQ", "", lowPass, 1000, 0 },
             Case { "@3BEQ", "", { { "Low Gain", 1 } }, 194, 3 },
             Case { "@3BEQ", "", { { "Hi Gain", 1 } }, 5477, 3 },
             Case { "@3BEQ", "", { { "Hi Gain", 1 } }, 19000, 5.94 },
             Case { "@3BEQ", "", { { "Mid Gain", 1 } }, 1000, 5.57 },
         })
    {
        // The trace names the first value, so a case needs at least one.
        SCOPED_TRACE (testing::Message() << c.type << c.settings << " " << c.values[0].first << " at " << c.hz);

        for (float const rate : { 44100.0f, 48000.0f })
            EXPECT_NEAR (Eq (c.type, c.settings, c.values, rate).decibelsAt (c.hz), c.decibels, 0.1);

        // The curve is spaced logarithmically over a ratio of 20000 / 25 = 800. For 1000 Hz this
        // gives 512 * ln 40 / ln 800 = 282.5, cut down to point 282. A case at 20 kHz would give
        // 512, one past the last point.
        auto const point = (size_t) (512 * std::log (c.hz / 25) / std::log (800));
        EXPECT_NEAR (Eq (c.type, c.settings, c.values).curve()[point], c.decibels, 0.15);
    }
}

TEST (Equalisers, ShowAPeakThatLiesBetweenTwoPoints)
{
    Values const peak { { "Band3 Gain", 1 }, { "Band3 Q", 1 } };
    // Point 189 is where the formula above puts 295 Hz, the peak of Band3. Neighbouring points lie
    // about 4 Hz apart there, while a peak with a Q of 1000 is only about 0.3 Hz wide, so plain
    // sampling of the response could miss its top.
    EXPECT_NEAR (Eq ("@MBEQ", "", peak).curve()[189], 12, 0.01);
    EXPECT_NEAR (peakOf (Eq ("@MBEQ", R"({"maxQ":1000.0,"centerGain":0.0})", peak).curve()), 12, 0.01);
}

TEST (Equalisers, ShowTheirValuesAndTakeThemBack)
{
    // A setting has to be of the expected kind to count: 20.0 moves the lowest frequency, but the
    // integer 20 leaves it at 25 Hz. In a list, bands past its end keep 25 Hz too, as Band3 does
    // with two entries.
    std::tuple<char const*, char const*, char const*, float, char const*> const cases[] {
        { "@MBEQ", "", "Band1 Gain", 11 / 12.0f, "12.5 dB" },
        { "@MBEQ", "", "Band1 Gain", 5 / 6.0f, "12.0 dB" },
        { "@MBEQ", "", "Band14 Q", 1, "10.00" },
        { "@MBEQ", "", "Band2 Freq", 0.2f, "86 Hz" },
        { "@MBEQ", R"({"minFreq":20.0})", "Band1 Freq", 0, "20 Hz" },
        { "@MBEQ", R"({"minFreq":20})", "Band1 Freq", 0, "25 Hz" },
        { "@MBEQ", R"({"minFreq":[30.0,40.0]})", "Band2 Freq", 0, "40 Hz" },
        { "@MBEQ", R"({"minFreq":[30.0,40.0]})", "Band3 Freq", 0, "25 Hz" },
        { "@MBEQ", R"({"minGain":-20.1,"maxGain":9.9})", "Band1 Gain", 0.3f, "-11.1 dB" },
        { "@3BEQ", "", "Low Frequency", 0.5f, "194 Hz" },
        { "@3BEQ", "", "Mid Gain", 0.5f, "-21.0 dB" },
    };

    for (auto const& [type, settings, name, value, text] : cases)
    {
        Eq eq (type, settings);
        EXPECT_EQ (textOf (eq.effect, name, value), text);
        // The text is rounded, so the way back only has to come within a thousandth of the value.
        EXPECT_NEAR (eq.effect.getParameterValueFromText (indexOf (eq.effect, name), text), value, 1e-3) << text;
    }

    Eq multi ("@MBEQ"), three ("@3BEQ", R"({"minBandGain":-24.0,"maxBandGain":24.0})");
    EXPECT_EQ (multi.effect.getNumParameters(), 74);
    EXPECT_NEAR (multi.effect.getParameterValueFromText (indexOf (multi.effect, "Band1 Gain"), "20"), 11 / 12.0, 1e-6);
    EXPECT_NEAR (three.effect.getParameterRange (indexOf (three.effect, "Low Gain")).first, -27.86, 0.01);
}

TEST (ThreeBandEq, TurnsTheTrebleWithoutAClickInTheBass)
{
    for (float const gain : { 0.0f, 1.0f })
    {
        Eq eq ("@3BEQ");
        auto const tone = sine (60.0 / 44100, 44100);
        // Both stretches are cut from one tone, so the input has no seam where the treble changes.
        eq.render (slice (tone, 0, 22050));
        eq.set (eq.effect, "Hi Gain", gain);
        EXPECT_LT (clickIn (eq.render (slice (tone, 22050))), 0.02) << gain;
    }
}

TEST (Equalisers, JumpWithoutATickInTheBass)
{
    Values const loud { { "Band2 Freq", 0.15f }, { "Band2 Gain", 0.8f } };

    // The first entry spells out std::tuple because the type of the whole list is deduced from it;
    // the bare braces after it are converted to that type.
    for (auto const& [type, values, knob] : { std::tuple ("@MBEQ", Values(), "Band1 Gain"),
                                              { "@MBEQ", Values(), "Band2 Gain" },
                                              { "@MBEQ", loud, "Band2 Q" },
                                              { "@MBEQ", loud, "Band2 Freq" },
                                              { "@3BEQ", Values(), "Low Gain" },
                                              { "@3BEQ", Values(), "Mid Gain" } })
    {
        for (float const rate : { 44100.0f, 96000.0f })
        {
            Eq eq (type, "", values, rate);
            auto const tone = sine (55 / rate, (int) rate, 0.5f);
            float sharpest = 0;

            // The knob flips every twentieth of a second. Both rates divide evenly, into 2205 and
            // 4800 frames, so the last slice ends with the tone.
            for (int at = 0, jump = 0, length = (int) rate / 20; at < (int) rate; at += length, ++jump)
            {
                eq.effect.setParameter (indexOf (eq.effect, knob), jump % 2 == 0 ? 0.5f : 0.75f);
                auto const output = eq.render (slice (tone, at, at + length));
                // The first three stretches are left out, as they hold the start of the tone and
                // the first moves away from the initial value.
                sharpest = std::max (sharpest, jump > 2 ? clickIn (output) : 0);
            }

            EXPECT_LT (sharpest, 0.001f) << type << " " << knob << " at " << rate;
        }
    }
}

TEST (MultiBandEq, TakesAnyNumberOfBandsWhileItPlays)
{
    Eq eq ("@MBEQ", "", { { "Band3 Gain", 1 } });

    // Band3 is heard only if there are at least three bands. The counts are kept as text so that
    // one too large for an int can go into the JSON as it is.
    for (auto const& [numBands, decibels] :
         { std::pair ("2", 0), { "1000000000000", 12 }, { "-1", 0 }, { "3", 12 }, { "0", 0 } })
    {
        // The state holds settings alone. The 12 dB expected in later rounds depends on "Band3
        // Gain" keeping its value through it.
        ASSERT_TRUE (eq.effect.setProgramState (
            json (std::string (R"({"pluginSettings":{"centerGain":0.0,"numBands":)") + numBands + "}}"), true));
        EXPECT_NEAR (eq.decibelsAt (295), decibels, 0.01) << numBands;
    }
}

TEST (MultiBandEq, SoundsTheSameInPiecesOfAnyLength)
{
    auto const inPiecesOf = [] (int frames)
    {
        Eq eq ("@MBEQ", R"({"numBands":8})");

        for (int band = 0; band < 8; ++band)
        {
            auto const name = "Band" + std::to_string (band + 1);
            eq.set (eq.effect, name + " Enabled", 1);
            eq.set (eq.effect, name + " Freq", (float) band / 8);
            eq.set (eq.effect, name + " Gain", band % 2 == 0 ? 0.9f : 0.3f);
        }
        return eq.render (noise (500), frames);
    };

    // Equality is exact. Pieces of 7 do not divide the 500 frames, so a shorter last piece of 3 is
    // covered as well.
    for (int const frames : { 1, 4, 7 })
        EXPECT_EQ (inPiecesOf (frames), inPiecesOf (128)) << frames;
}

TEST (MultiBandEq, SwitchesItsBandsWithoutAClickAndBeginsThemAnew)
{
    Eq eq ("@MBEQ", "", { { "Band1 Gain", 1 }, { "Band1 Type", 0.4f }, { "Band1 Q", 1 }, { "Band5 Gain", 0 } });
    auto const tone = sine (100.0 / 44100, 44100, 0.5f);
    eq.render (slice (tone, 0, 22050));

    // The switches flip fifty times, every 441 frames, which is one whole cycle of the 100 Hz
    // tone.
    for (int at = 22050, on = 0; at < 44100; at += 441, on = 1 - on)
    {
        for (auto const* band : { "Band1 Enabled", "Band5 Enabled" })
            eq.set (eq.effect, band, (float) on);

        EXPECT_LT (clickIn (eq.render (slice (tone, at, at + 441))), 0.04) << at;
    }

    eq.set (eq.effect, "Band5 Enabled", 0);
    eq.set (eq.effect, "Band1 Enabled", 1);
    // Noise fills the memory of Band1, which is then switched off for 441 frames. Had it kept that
    // memory, it would ring into the silence once it is on again.
    eq.render (noise (4410));
    eq.set (eq.effect, "Band1 Enabled", 0);
    eq.render (silence (441));
    eq.set (eq.effect, "Band1 Enabled", 1);
    EXPECT_LT (peakOf (eq.render (silence (4410))), 1e-6);
}

TEST (MultiBandEq, MayTakeTheLeftInputForBothSides)
{
    // The left sample of 1 replaces the 0.5 on the right only in the first case. With
    // "vectorProcessing", or with no bands at all, the right side keeps its own input.
    for (auto const& [settings, expected] : { std::pair (R"("monoInput":true)", 1.0f),
                                              { R"("monoInput":true,"vectorProcessing":true)", 0.5f },
                                              { R"("monoInput":true,"numBands":0)", 0.5f } })
    {
        Signal left { 1 }, right { 0.5f };
        Eq ("@MBEQ", std::string (R"({"centerGain":0.0,)") + settings + "}").render (left, right);
        EXPECT_NEAR (right[0], expected, 1e-5) << settings;
    }
}
} // namespace
