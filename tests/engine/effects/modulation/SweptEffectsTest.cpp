/*
 * Drives a phaser, a chorus, an ensemble and a rotary speaker with signals that make their
 * modulation readable, and compares it with formulas. Steady sines show notches and the sway of
 * the level, ramps of frame numbers turn a delay into a plain difference, and clicks show single
 * echoes and feedback paths. Two helpers carry most of this: one renders both channels and hands
 * them back, the other reduces a signal to the movement of its level over time.
 */
#include "engine/effects/EffectCases.h"

namespace
{
/** Both outputs for a signal on the left and that signal times a factor on the right. */
std::pair<Signal, Signal> renderBoth (TypeBench& bench, Signal left, float toRight = 1)
{
    auto right = generate ((int) left.size(), [&] (int i) { return left[(size_t) i] * toRight; });
    bench.render (left, right);
    // The bench renders in place, so left and right now hold the output.
    return { left, right };
}

/** The level of each stretch of frames, less the mean of them all. */
Signal swayOf (Signal const& samples, int stretch)
{
    // Frames that do not fill a last stretch are dropped. There has to be at least one stretch, or
    // the mean below divides by zero.
    int const count = (int) samples.size() / stretch;
    auto const levels =
        generate (count, [&] (int i) { return rmsOf (slice (samples, i * stretch, (i + 1) * stretch)); });
    return difference (levels, constant ((float) (dot (levels, constant (1, count)) / count), count));
}

TEST (SweptEffects, ShowTheirValues)
{
    // The cutoff of 90000 Hz is shown as 22.05 kHz, half of a sample rate of 44100.
    expectTexts ({
        { { "@Phaser" }, "Speed", 0.5f, "0.63 Hz" },
        { { "@Chorus" }, "Speed", 1, "1.34 Hz" },
        { { "@Chorus", R"({"maxCutoff":90000})" }, "Tone", 1, "22.05 kHz" },
        { { "@Ensemble" }, "Lfo Ratio", 0.5f, "0 %" },
        { { "@RotarySpeaker" }, "Top Speed", 1, "400.0 RPM" },
        { { "@RotarySpeaker" }, "Split Frequency", 0.5f, "250 Hz" },
        { { "@RotarySpeaker" }, "Horn Frequency", 1, "1.70 kHz" },
    });
}

TEST (Phaser, HasItsNotchesAtTheSameFrequenciesAtAnyRate)
{
    // A section turns the phase by a quarter cycle here, so six of them cancel the dry signal.
    auto const notchOf = [] (double coefficient)
    { return 44100 / M_PI * std::atan ((1 + coefficient) / (1 - coefficient)); };

    for (float rate : { 44100.0f, 96000.0f })
    {
        // The two coefficients give notches near 738 and 4517 Hz. The left side cancels at the
        // first and the right side at the second, so each tone is also heard on the side that does
        // not cancel it.
        for (auto [hz, leftCancels] : { std::pair (notchOf (-0.9), true), { notchOf (-0.5), false } })
        {
            TypeBench bench (rate);
            // With the lowest LFO frequency at 0 and "Speed" at 0 the sweep stands still, so the
            // notches stay put while they are measured.
            EffectSetup {
                "@Phaser", R"({"minLfoFrequency":0})", { { "Speed", 0 }, { "Depth", 1 }, { "Feedback", 0 } }
            }.addTo (bench);
            auto const [left, right] = renderBoth (bench, sine (hz / rate, 8192, 0.1f));

            EXPECT_LT (levelAt (leftCancels ? left : right, hz / rate), 0.02) << hz << " Hz at " << rate;
            EXPECT_GT (levelAt (leftCancels ? right : left, hz / rate), 0.05) << hz << " Hz at " << rate;
        }
    }

    // A steady signal goes round the loop and through the dirt and the clip.
    expectSteadyOutputs ({ { { "@Phaser", "", { { "Depth", 0 } } }, 3, 2.75f },
                           { { "@Phaser" }, 0.01f, 0.045087f },
                           { { "@Phaser", "", { { "Feedback", 0 }, { "Dirt", 1 } } }, 2, 3.15898f } },
                         44100);
}

TEST (Phaser, SweepsOnceForEachDivisionOfTheTempo)
{
    TypeBench bench;
    bench.setTempo (120);
    auto& phaser = EffectSetup { "@Phaser", "", { { "Tempo sync", 1 }, { "Feedback", 0 } } }.addTo (bench);
    bench.set (phaser, "Speed", phaser.tempoDivisionTextToValue ("1"));
    // The tempo changes after the division is set, so the sweep has to follow it. At 120 a beat
    // would last 22050 frames, or 450 stretches, and the comparison below would fail.
    bench.setTempo (150);

    auto const sway = swayOf (bench.render (sine (0.02, 88200, 0.1f)), 49);
    // A beat at 150 lasts 0.4 s, which is 17640 frames or 360 stretches of 49. The first beat is
    // skipped as the onset.
    int const beat = 360; // stretches
    EXPECT_GT (correlation (slice (sway, beat, 2 * beat), slice (sway, 2 * beat, 3 * beat)), 0.99);
    // Half a beat later the sway must differ, which rules out a sweep that runs twice as fast and
    // would also repeat after a beat.
    EXPECT_LT (correlation (slice (sway, beat, 2 * beat), slice (sway, beat * 3 / 2, beat * 5 / 2)), 0.9);
}

TEST (Chorus, SweepsItsDelaysAgainstEachOther)
{
    TypeBench bench;
    EffectSetup {
        "@Chorus", R"({"minLfoSpeed":1,"maxLfoSpeed":1})", { { "Intensity", 1 }, { "Depth", 1 }, { "Cross-mix", 0 } }
    }.addTo (bench);
    // Each input sample is its own frame number, so the frame less the output is the delay in
    // frames.
    auto const [left, right] = renderBoth (bench, frameNumbers (0, 70000));
    float const reach = (2645.0f / 2 - 1) / 2;

    // The LFO runs at 1 Hz, so these frames lie 1, 1.25 and 1.5 s in. With a reach of 660.75 the
    // left delay goes from 661.75 to 1322.5 frames while the right goes from 661.75 down to 1.
    for (auto [frame, sweep] : { std::pair (44100, 0.0f), { 55125, 0.5f }, { 66150, 1 } })
    {
        EXPECT_NEAR ((float) frame - left[(size_t) frame], 1 + (1 + sweep) * reach, 2) << frame;
        EXPECT_NEAR ((float) frame - right[(size_t) frame], 1 + (1 - sweep) * reach, 2) << frame;
    }
}

TEST (Chorus, FeedsAcrossThroughTheHostedEffectAndTheNotch)
{
    TypeBench bench;
    auto& chorus = EffectSetup {
        "@Chorus", R"({"minCutoff":7350})", { { "Depth", 0 }, { "Cross-mix", 1 }, { "Tone", 0 } }
    }.addTo (bench);
    auto const across = [&]
    {
        auto const [left, right] = renderBoth (bench, impulse (5), 0);
        // The click goes into the left side only and has to leave it unchanged. What comes out on
        // the right has therefore crossed over.
        EXPECT_EQ (left, impulse (5, 1));
        return right;
    };

    EXPECT_THAT (across(), isNear ({ 0, -0.75f, 0, 0, 0 }));

    auto* hosted = chorus.addEffect ("@Clipper", "hosted");
    bench.set (*hosted, "Clip", 0.5f);
    hosted->clearAllVoices();
    EXPECT_THAT (across(), isNear ({ 0, -0.375f, 0, 0, 0 }));

    // "Bypass" works the other way round from its name: 0 takes the effect out and 1 puts it in.
    bench.set (*hosted, "Bypass", 0);
    bench.set (chorus, "Tone Q", 1);
    bench.render (silence (2000)); // it fades out
    EXPECT_THAT (across(), isNear ({ 0, -0.75f, 0.72222f, -0.75f, 0 }));
}

TEST (Ensemble, EchoesAtItsCentreAndForgetsWhileBypassed)
{
    TypeBench bench;
    auto& ensemble = EffectSetup { "@Ensemble", "", { { "Depth", 0 }, { "Feedback", 1 } } }.addTo (bench);
    auto const output = bench.render (impulse (1100));
    // A delay of 530.2 frames is split between two samples, 0.8 at frame 530 and 0.2 at 531. The
    // second echo starts at frame 1060 with 0.8 * 0.8 = 0.64, times the feedback of -0.82.
    EXPECT_THAT (slice (output, 529, 533), isNear ({ 0, 0.8f, 0.2f, 0 }));
    EXPECT_NEAR (output[1060], -0.82f * 0.64f, 1e-4);

    bench.set (ensemble, "Bypass", 0);
    // This input is longer than the delay, so anything stored during the bypass would be heard in
    // the silence that follows.
    bench.render (constant (1, 1000));
    bench.set (ensemble, "Bypass", 1);
    EXPECT_EQ (peakOf (bench.render (silence (1000))), 0);
}

TEST (Ensemble, SweepsItsTapsByBothSines)
{
    EffectSetup const setup { "@Ensemble", "", { { "Speed", 1 }, { "Depth", 1 } } };
    auto const ramp = frameNumbers (0, 20000), delays = difference (ramp, setup.render (ramp));
    // This comes to about 12 frames. The sines are weighted by 1/4 and 4, so the delay moves by at
    // most 51 frames around 530.2.
    double const reach = 0.3 * 44.1 * (1 + std::sqrt (3.0)) / 3; // of the three taps' mean

    // The first 1000 frames are skipped, since the longest delay of about 581 frames has to fill
    // first.
    for (int frame = 1000; frame < 20000; frame += 700)
    {
        double const slow = 2 * M_PI * 0.5 * (frame + 1) / 44100;
        EXPECT_NEAR (delays[(size_t) frame], 530.2 + reach * (std::sin (slow) / 4 + 4 * std::sin (16.5 * slow)), 0.1);
    }
}

TEST (RotarySpeaker, SwaysEachBandAtTheSpeedOfItsRotor)
{
    for (auto [hz, rpm] : { std::pair (60.0, 400.0), { 1500, 191 } })
    {
        TypeBench bench (48000);
        EffectSetup { "@RotarySpeaker", "", { { "Bottom Speed", 0.5f }, { "Top Speed", 1 } } }.addTo (bench);
        auto const sway = swayOf (bench.render (sine (hz / 48000, 192000)), 800);
        // The sway has 48000 / 800 = 60 values a second, so a speed in turns a minute becomes rpm
        // / 3600 cycles per value. 591 is the sum of the two speeds, which makes 591 - rpm the
        // speed of the other rotor.
        EXPECT_GT (levelAt (sway, rpm / 3600), 2 * levelAt (sway, (591 - rpm) / 3600)) << hz;
    }

    TypeBench bench;
    bench.add ("@RotarySpeaker");
    // The right input is the left one negated. Silence shows that the effect works on the sum of
    // both.
    EXPECT_LT (peakOf (renderBoth (bench, noise (4000), -1).first), 1e-6);
}
} // namespace
