// The delays that are heard as a pitch, not as an echo.
#include "engine/effects/EffectCases.h"

namespace
{
constexpr int rate = 48000;

TEST (Slowdown, KeepsItsPitchFarIntoTheRingAndLetsGoWithoutAClick)
{
    constexpr int cycle = rate / 1000;
    TypeBench bench (rate);
    auto& slowdown = EffectSetup { "@Slowdown", "", { { "Speed", 0.4f } } }.addTo (bench);
    auto const before = sine (1000.0 / rate, 12 * rate), second = slice (before, 0, rate);
    EXPECT_TRUE (bench.render (before) == before);

    bench.set (slowdown, "Engaged", 1);
    EXPECT_NEAR (frequencyOf (bench.render (second)) * rate, 550, 0.05);
    auto output = bench.render (slice (second, 0, 5 * cycle)); // or it would be in phase with the input by luck
    bench.set (slowdown, "Engaged", 0);
    auto const after = bench.render (second);
    output.insert (output.end(), after.begin(), after.end());
    EXPECT_LT (clickIn (output), 1.2f * clickIn (second));
    EXPECT_TRUE (slice (after, rate / 50) == slice (second, rate / 50));
}

TEST (Slowdown, IsAtTheNewestSoundAgainAfterFallingAWholeRingBehind)
{
    EffectSetup const setup { "@Slowdown",
                              R"({"maxLengthSeconds":0.01,"minPlaybackpeed":0.5})",
                              { { "Speed", 0 }, { "Engaged", 1 } } };
    constexpr float unit = 1024; // the ring holds 442 frames, but no sound as loud as their numbers
    auto const output = setup.render (generate (1000, [] (int i) { return (float) i / unit; }));

    EXPECT_EQ (output[801] * unit, 400.5f);
    EXPECT_EQ (output[900] * unit, 450.0f + 442);
}

TEST (Slowdown, ReturnsToTheNewestSoundWithoutAClick)
{
    EffectSetup const setup { "@Slowdown", R"({"maxLengthSeconds":0.5})", { { "Speed", 0 }, { "Engaged", 1 } } };
    EXPECT_LT (clickIn (setup.render (sine (0.0026, 2 * 44100, 0.5f))), 0.005);
}

TEST (Waveguide, RingsAnOctaveBelowItsPitchAndTheLongerTheMoreItIsCoupled)
{
    auto const tailAt = [] (float coupling)
    {
        TypeBench bench (rate);
        EffectSetup {
            "@Waveguide",
            "",
            { { "Pitch", 69.0f / 127 }, { "Feedback", 0.5f }, { "Damping", 0.1f }, { "Coupling", coupling } }
        }.addTo (bench);
        return slice (bench.render (impulse (rate / 4)), rate / 8);
    };

    double const loopFrames = 2.0 * rate / 440 + 1 + 9.2; // the last is the low-pass's delay
    EXPECT_NEAR (1 / frequencyOf (tailAt (1)), loopFrames, 0.5);
    EXPECT_GT (rmsOf (tailAt (1)), 10 * rmsOf (tailAt (0)));
}

TEST (GranularShifter, PlaysAnOctaveUpAtAboutTheSameLevel)
{
    for (float const fourTaps : { 0.0f, 1.0f })
    {
        TypeBench bench (rate);
        EffectSetup {
            "@GranularShifter", "", { { "4 Taps", fourTaps }, { "Delay Size", 0 }, { "Fade Range", 0.982f } }
        }.addTo (bench);

        // Four periods fill the loop, so all taps are in phase.
        auto const output = slice (bench.render (sine (400.0 / rate, rate / 2)), rate / 10);
        EXPECT_NEAR (levelAt (output, 800.0 / rate), 1, 0.01);
        EXPECT_LT (levelAt (output, 400.0 / rate), 0.01);
    }
}

TEST (PitchedDelays, Texts)
{
    expectTexts ({ { { "@Slowdown" }, "Speed", 0.4f, "x0.55" },
                   { { "@Waveguide" }, "Damping", 0, "10 Hz" },
                   { { "@Waveguide" }, "Scaling", 0, "-12.0 dB" },
                   { { "@Waveguide" }, "Feedback", 0, "-100 %" },
                   { { "@Waveguide", R"({"minFeedback":0})" }, "Feedback", 0, "0 %" },
                   { { "@GranularShifter" }, "Delay Size", 0.5f, "505 ms" } });
}
} // namespace
