/*
 * Measures the pitch of a ring modulator's carrier and the clock of a sample-and-hold, both set by
 * the same kind of tuning values. A constant input of ones makes the ring modulator put out its
 * bare carrier, whose frequency is then compared in semitones or in hertz. Ramps of frame numbers
 * show at which frame the sample-and-hold took each value. The remaining tests cover note
 * tracking, pitch bend, gliding, the shape of the carrier and oversampling.
 */
#include "engine/effects/EffectCases.h"
#include "tools/support/TypeRig.h"

namespace
{
constexpr double defaultCarrier = 160.19; // Hz

/** Once the carrier's feedback has settled. */
double carrierOf (TypeBench& bench) { return 44100 * frequencyOf (slice (bench.render (constant (1, 22050)), 6000)); }

TEST (TunedEffects, ShowTheirValues)
{
    expectTexts ({
        { { "@RingMod" }, "Sub", 1, "-3" },
        { { "@RingMod" }, "Coarse", 1, "12" },
        { { "@SampleAndHoldFX" }, "Coarse", 1, "24" },
        { { "@SampleAndHoldFX" }, "Fine", 0, "-50" },
        { { "@SampleAndHoldFX" }, "Shift", 0.25f, "-12.000000" },
    });
}

TEST (RingMod, IsTunedByItsParametersAndTheBend)
{
    struct Case
    {
        EffectSetup setup;
        double semitones;
    };

    // The semitones count from the default, where the carrier already lies an octave below its
    // note. Taking "Sub" from -1 to -3 octaves is -24, and "Coarse" adds 12, which leaves -12.
    // "Fine" and "Shift" give 0.5 + 4.8 = 5.3, and a base of 75.5 lies 12 above the middle of 127.
    for (auto const& c : {
             Case { { "@RingMod" }, 0 },
             Case { { "@RingMod", "", { { "Sub", 1 }, { "Coarse", 1 } } }, -12 },
             Case { { "@RingMod", "", { { "Fine", 1 }, { "Shift", 0.6f } } }, 5.3 },
             Case { { "@RingMod", "", { { "Base", 75.5f / 127 } } }, 12 },
             Case { { "@RingMod", R"({"followPitchBend":true,"oversample":true})" }, -3 },
         })
    {
        TypeBench bench;
        c.setup.addTo (bench);
        // The wheel goes fully down in all the cases, but only the one with "followPitchBend" may
        // move.
        bench.send (0xe0, 0, 0);
        EXPECT_NEAR (12 * std::log2 (carrierOf (bench) / defaultCarrier), c.semitones, 0.01) << c.setup.describe();
    }
}

TEST (RingMod, FollowsKeysOnTheInstrumentsScale)
{
    TypeBench bench;
    bench.instrument.tuning.setBaseFrequency (400);
    auto& ringMod = bench.add ("@RingMod", R"({"followNotesPitch":true,"useGlobalTuningScale":true})");
    ringMod.setProcessingLevel (0);
    ringMod.rebuildVoices (false, false);

    auto* voice = ringMod.startVoice (69, 100, 0, nullptr);
    // Key 69 has the base frequency of 400 Hz, and the carrier sounds an octave below it. Key 81
    // then doubles that.
    EXPECT_NEAR (carrierOf (bench), 200, 0.05);
    voice->setNote (81, 100, false);
    EXPECT_NEAR (carrierOf (bench), 400, 0.05);
}

TEST (RingMod, BendsWithTheOscillatorsOfItsLayer)
{
    TypeRig rig ("@RingMod", TypeRig::Setup { R"({"followNotesPitch":true,"followPitchBend":true})", true });
    rig.instrument.bendDown = 3;
    rig.press (72);
    rig.send (0xe0, 0, 0);
    // The first half second lets the bend settle, and the second is the one measured.
    rig.render (TypeRig::rate / 2);
    rig.render (TypeRig::rate / 2);

    // Three semitones down the note is 440 Hz and the carrier 220.
    EXPECT_GT (rig.amplitudeAt (660), 0.5 * rmsOf (rig.left));
    // Ring modulation leaves the sum and the difference, 440 + 220 = 660 and 440 - 220 = 220 Hz.
    // If only the note were bent, the carrier would stay at 261.6 Hz and the two would lie near
    // 702 and 178 Hz.
    EXPECT_GT (rig.amplitudeAt (220), 0.5 * rmsOf (rig.left));
}

TEST (RingMod, GlidesBetweenPitchesButNotToItsFirstAndKeepsTheTime)
{
    TypeBench bench;
    auto const uid = bench.add ("@RingMod", R"({"_frequencySmoothingTimeMs":2000})").getUid();
    bench.reload();
    EXPECT_NEAR (carrierOf (bench), defaultCarrier, 0.05);

    // The effect is looked up again by its uid, because a reference from before the reload may no
    // longer be valid.
    bench.set (*bench.instrument.findPlugin (uid), "Coarse", 0.75f);
    // The carrier is measured from about 0.14 to 0.5 s after the change. The glide of 2000 ms set
    // before the reload still has to apply here.
    EXPECT_NEAR (carrierOf (bench), 1.62 * defaultCarrier, 5);
}

TEST (RingMod, DrawsAndPlaysAShapedCarrier)
{
    auto const secondHarmonic = [] (Signal const& wave, double cycles)
    { return levelAt (wave, 2 * cycles) / levelAt (wave, cycles); };
    auto const ones = constant (1, 8192);
    double const cycles = defaultCarrier / 44100;
    double const plain = secondHarmonic (EffectSetup { "@RingMod" }.render (ones), cycles);

    EXPECT_GT (secondHarmonic (EffectSetup { "@RingMod", "", { { "Pulse Width", 1 } } }.render (ones), cycles),
               2 * plain);
    EXPECT_NEAR (peakOf (EffectSetup { "@RingMod", R"({"oversample":true})" }.render (ones)), 2, 0.01);

    TypeBench bench;
    EXPECT_THAT (drawnCurveOf (bench.add ("@RingMod"), 4), isNear ({ 0.974f, 0, -0.974f, 0 }, 0.01f));
}

TEST (SampleAndHold, SamplesAtTheFrequencyOfItsNote)
{
    TypeBench bench (48000);
    bench.add ("@SampleAndHoldFX");
    auto steps = bench.render (frameNumbers (0, 700));
    // The ramp never repeats a value, so dropping equal neighbours leaves one entry for each hold.
    steps.erase (std::unique (steps.begin(), steps.end()), steps.end());
    // The clock runs at about 320.4 Hz, twice the ring modulator's default carrier. That is 149.8
    // frames at 48000, and its multiples cut down to whole frames are 149, 299, 449 and 599.
    EXPECT_EQ (steps, (Signal { 0, 149, 299, 449, 599 }));
}

TEST (SampleAndHold, HoldsAtOnceAfterPeriodsShorterThanAFrame)
{
    TypeBench bench;
    auto& effect =
        EffectSetup { "@SampleAndHoldFX", "", { { "Base", 1 }, { "Coarse", 1 }, { "Shift", 1 } } }.addTo (bench);
    auto const ramp = frameNumbers (0, 44100);
    // The clock is at 12543.85 Hz raised by four octaves, about 200 kHz, so a new value is taken
    // at each frame and the input passes unchanged.
    EXPECT_EQ (bench.render (ramp), ramp);

    bench.set (effect, "Base", 0);
    // With the base at 0 a period lasts about 337 frames. The first sample has to be held for all
    // 100, with no periods left over from the fast clock.
    EXPECT_EQ (bench.render (frameNumbers (1, 100)), constant (1, 100));
}

TEST (SampleAndHold, DoesNotWaitForTheEndOfALongPeriodOnceItIsShorter)
{
    TypeBench bench;
    auto& effect = bench.add ("@SampleAndHoldFX");
    auto const ramp = frameNumbers (0, 2000);

    for (char const* parameter : { "Base", "Shift" })
        bench.set (effect, parameter, 0);

    // The clock is now near 2 Hz, a period of some 21600 frames. After 44100 frames most of the
    // third period is still to come, far more than the 2000 frames of the ramp. Waiting for its
    // end would leave the output at -1.
    bench.render (constant (-1, 44100));

    for (char const* parameter : { "Base", "Shift" })
        bench.set (effect, parameter, 0.5f);

    EXPECT_GT (bench.render (ramp).back(), 1500);
}

TEST (SampleAndHold, AliasesLessWhenOversampled)
{
    // The image of the tone at three times the clock is mirrored at half the sample rate.
    double const clock = 12543.85 / 44100, tone = 0.02, alias = 1 - (3 * clock + tone);
    auto const render = [&] (char const* settings) {
        return EffectSetup { "@SampleAndHoldFX", settings, { { "Base", 1 } } }.render (sine (tone, 8192));
    };
    auto const plain = render (""), oversampled = render (R"({"oversample":true})");

    EXPECT_NEAR (levelAt (oversampled, tone), levelAt (plain, tone), 0.01);
    EXPECT_LT (levelAt (oversampled, alias), levelAt (plain, alias) * 0.6);
}
} // namespace
