#include "engine/framework/Singletons.h"
#include "engine/oscillators/OscRig.h"

using Vto::pi;

namespace
{
/** A low note while a knob jumps to and fro. */
Signal jumping (OscRig& rig, std::string const& knob, float from = 0.4f, float to = 0.6f)
{
    rig.set (knob, from);
    Signal sound = rig.steady (33);

    for (int i = 0; i < 80; ++i)
    {
        rig.set (knob, i % 2 == 0 ? to : from);
        auto const next = rig.hear (997);
        sound.insert (sound.end(), next.begin(), next.end());
    }

    return sound;
}
} // namespace

TEST (BasicOscillators, HaveTheHarmonicsOfTheirWaves)
{
    struct Case
    {
        char const* id;
        OscRig::Values values;
        double hz, first, second, third;
    };

    for (auto const& c : { Case { "@Saw", {}, 220, 2 / pi, 1 / pi, 2 / pi / 3 },
                           Case { "@Saw", { { "Sub", 0.34f }, { "Slave Pitch", 1 } }, 880, 2 / pi, 1 / pi, 2 / pi / 3 },
                           Case { "@Sqr", { { "PW", 0.5f } }, 220, 4 / pi, 0, 4 / pi / 3 },
                           Case { "@Sqr", { { "Sub", 0.34f } }, 110, 0.469, 0.436, 0.384 }, // low for 12 % of a cycle
                           Case { "@Tri", {}, 220, 8 / pi / pi, 0, 8 / pi / pi / 9 },
                           Case { "@Tri", { { "Shape", 1 } }, 220, 0.643, 0.321, 0.214 } })
    {
        auto const sound = OscRig (c.id, c.values).steady();
        EXPECT_THAT ((std::array { levelAtHz (sound, c.hz), levelAtHz (sound, 2 * c.hz), levelAtHz (sound, 3 * c.hz) }),
                     testing::Pointwise (testing::DoubleNear (0.005), { c.first, c.second, c.third }))
            << c.id;
        EXPECT_LT (powerBesideHarmonics (sound, c.hz), 0.005) << c.id;
    }
}

TEST (BasicOscillators, SyncLocksTheSlaveToTheMaster)
{
    for (auto const& [id, masterHz] : { std::pair ("@Saw", 110), { "@Sqr", 220 }, { "@Anlg", 220 }, { "@SAnlg", 220 } })
    {
        OscRig rig (id, { { "Slave Pitch", 0.41f } });
        EXPECT_GT (powerBesideHarmonics (rig.steady(), masterHz), 0.8) << id;

        rig.set ("Master Sync", 1);
        EXPECT_LT (powerBesideHarmonics (rig.steady(), masterHz), 0.02) << id;
    }
}

TEST (SawOsc, PhaseMovesTheWaveWithoutSpikes)
{
    OscRig rig ("@Saw", { { "Random Phase", 0 } });
    auto const plain = rig.steady();

    for (int i = 0; i < 200; ++i)
    {
        rig.set ("Phase", (float) (i % 2));
        ASSERT_LE (peakOf (rig.hear (37)), 1.01f);
    }

    OscRig turned ("@Saw", { { "Random Phase", 0 }, { "Invert", 1 } });
    EXPECT_LT (correlation (turned.steady(), plain), -0.999);

    OscRig lifted ("@Saw", { { "Phase", 0.25f }, { "DC Phase Link", 1 } });
    EXPECT_NEAR (meanOf (lifted.steady()), 0.25, 0.002);
}

TEST (SawOsc, LeapsOnlyAtItsEdgeWhileItsKnobsJump)
{
    // A "Phase" that leaps back may take the wave over its edge and forth again, 40 times here.
    for (auto const& [knob, mostMore] : { std::pair ("Phase", 80), { "Invert", 0 }, { "DC Phase Link", 0 } })
    {
        OscRig rig ("@Saw", { { "Random Phase", 0 }, { "Phase", 0.3f } });
        auto const sound = jumping (rig, knob, 0, 1);
        int numLeaps = 0;

        for (size_t i = 6; i < sound.size(); ++i)
            if (std::abs (sound[i] - sound[i - 1]) > 0.05f && std::abs (sound[i - 1] - sound[i - 6]) < 0.05f)
                ++numLeaps;

        EXPECT_LE (numLeaps, 27.5 * (double) sound.size() / OscRig::rate + 2 + mostMore) << knob;
    }
}

TEST (SawOsc, AnyRandomPhaseButZeroStartsElsewhere)
{
    for (float const value : { 0.0f, 0.3f })
    {
        OscRig rig ("@Saw", { { "Random Phase", value } });
        EXPECT_EQ (rig.play (69, 500) == rig.play (69, 500), value == 0);
    }
}

TEST (SquareOsc, DoesNotStickOnTheHighestNotes)
{
    OscRig rig ("@Sqr", { { "PW", 0.5f }, { "Pitch Shift", 1 } });
    EXPECT_NEAR (meanOf (rig.steady (127)), 0, 0.1);
}

TEST (FourVoicedOscillators, LevelsMoveWithoutSteps)
{
    for (auto const* id : { "@4SINE", "@TarselOsc" })
    {
        OscRig rig (id);
        Signal sound = rig.steady();

        for (int i = 0; i < 20; ++i)
        {
            rig.set ("Level1", (float) (i % 2));
            auto const next = rig.hear (137);
            sound.insert (sound.end(), next.begin(), next.end());
        }

        EXPECT_LT (peakOf (difference (slice (sound, 1), slice (sound, 0, (int) sound.size() - 1))), 0.12f) << id;
    }
}

TEST (Oscillators, KnobsJumpWithoutATickInTheBass)
{
    struct Knob
    {
        char const *id, *parameter;
        float from = 0.4f, to = 0.6f;
        OscRig::Values values = {};
    };

    OscRig::Values const sines { { "SQR Level1", 0 }, { "SIN Level1", 1 }, { "SAW Level2", 0 }, { "SIN Level2", 1 } };

    for (auto const& [id, parameter, from, to, values] : {
             Knob { "@4SINE", "Phase1" },
             { "@TarselOsc", "Phase1" },
             { "@TarselOsc", "Shape1", 0, 0.2f },
             { "@Anlg", "PW" },
             { "@Anlg", "Gap" },
             { "@SAnlg", "PW" },
             { "@SAnlg", "Gap" },
             { "@Velmora", "OSC1 Out", 0.4f, 0.6f, sines },
             { "@Velmora", "OSC2->OSC1 FM", 0.4f, 0.6f, sines },
             { "@Velmora", "Cutoff2", 0, 1, sines },
             { "@MODFM", "Mod Index" },
             { "@FM4", "Algorithm", 0, 1, { { "FM Amount", 0.1f } } },
             { "@FM4", "Feedback", 0, 0.3f, { { "Algorithm", 1 } } },
             { "@FM4", "Punch", 0.4f, 0.6f, { { "FM Amount", 0.1f } } },
             { "@FM4", "Sustain1", 0.4f, 0.6f, { { "FM Amount", 0.1f } } },
         })
    {
        OscRig rig (id, values);
        EXPECT_LT (clickIn (jumping (rig, parameter, from, to)), 0.03f) << id << " " << parameter;
    }
}

TEST (SilentOsc, LastsAsLongAsKeyOrPedal)
{
    OscRig rig ("@Silent");
    rig.send (0xB0, 64, 127);
    rig.play (60, 256);
    rig.release (60);
    rig.hear (4800);
    EXPECT_EQ (rig.numSounding(), 1);

    rig.send (0xB0, 64, 0);
    rig.hear (256);
    EXPECT_EQ (rig.numSounding(), 0);
}

TEST (NoiseOsc, DrawsOnceInEachCycleOfTheNote)
{
    OscRig rig ("@Noise");
    Ostrak::globalRandomState = 568731;
    auto const held = rig.play (33, 3500); // 873 frames for each value

    EXPECT_THAT ((Signal { held[800], held[1700], held[2600], held[3400] }),
                 isCloseTo ({ 0, 0.29798f, -0.35639f, 0.27966f }));

    rig.set ("Smooth", 1);
    Ostrak::globalRandomState = 568731;
    EXPECT_NEAR (rig.play (33, 3500)[2182], (0.29798 - 0.35639) / 2, 0.003);

    OscRig pink ("@Noise", { { "Type", 0.5f } }); // of four draws each
    Ostrak::globalRandomState = 568731;
    EXPECT_NEAR (pink.play (33, 3500)[2600], 0.18505, 0.001);
}

TEST (NoiseOsc, ColourAndCutoffTiltTheSpectrum)
{
    auto const tilt = [] (OscRig::Values values) // dB from 500 Hz to 4 kHz
    {
        values.push_back ({ "Pitch Shift", 1 });
        auto const sound = OscRig ("@Noise", values).steady (127);
        double low = 0, high = 0;

        for (int i = -50; i < 50; ++i)
        {
            low += std::pow (levelAtHz (sound, 500 + 3 * i), 2);
            high += std::pow (levelAtHz (sound, 4000 + 24 * i), 2);
        }
        return toDecibels (std::sqrt (high / low));
    };

    EXPECT_NEAR (tilt ({}), 0, 3);
    EXPECT_NEAR (tilt ({ { "Type", 0.75f } }), -9, 3);
    EXPECT_NEAR (tilt ({ { "Type", 1 } }), -18, 3);
    EXPECT_NEAR (tilt ({ { "Cutoff", 0 } }), -11.5, 3);
}

TEST (SuperSawOsc, HasSixSawsAroundTheNote)
{
    auto const sound = OscRig ("@SSAW", { { "Detune", 1 }, { "Mix", 1 } }).steady();
    auto const third = [&] (double ratio)
    { return levelAtHz (sound, 3 * 440 * ratio) * 3 * pi / 2 / 1.053; }; // less the filter

    EXPECT_NEAR (third (1), 0.2221, 0.01);

    for (double const ratio : { 1.10745242, 1.06216538, 1.01991221 })
    {
        EXPECT_NEAR (third (ratio), 0.2954, 0.01);
        EXPECT_NEAR (third (1 / ratio), 0.2954, 0.01);
    }
}

TEST (SuperSawOsc, DoesNotBurstOutAfterALeapFromTheTop)
{
    OscRig rig ("@SSAW", { { "Pitch Shift", 1 } });
    rig.play (127, 1024);
    rig.set ("Pitch Shift", 0);
    EXPECT_LT (peakOf (rig.hear (1024)), 3);
}
