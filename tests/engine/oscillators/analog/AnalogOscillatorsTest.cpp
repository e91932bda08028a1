#include "engine/oscillators/OscRig.h"

TEST (AnalogOscillators, EveryQualityHasTheSamePitchFromTheStart)
{
    for (auto const* id : { "@Anlg", "@SAnlg", "@Velmora" })
        for (int const doublings : { -1, 0, 1, 2, 9 })
            for (bool const hiq : { false, true })
            {
                auto const settings = fmt::format (
                    R"({{"oversampleAmount":{},"hiq":{},"frequencySmoothingTimeMs":2000}})", doublings, hiq);
                OscRig rig (id, {}, settings);
                EXPECT_NEAR (frequencyOf (slice (rig.play (69, 4800), 960)) * 48000, 220, 1) << id << settings;

                rig.set ("Pitch", 1); // within a note it glides
                EXPECT_THAT (frequencyOf (rig.hear (2400)) * 48000,
                             testing::AllOf (testing::Gt (225), testing::Lt (330)))
                    << id << settings;
            }
}

TEST (AnalogOscillators, ShapeGoesFromSawToSquare)
{
    for (auto const* id : { "@Anlg", "@SAnlg" })
    {
        auto const overtone = [id] (float brightness, float shape, int harmonic)
        {
            OscRig rig (id, { { "Brightness", brightness }, { "Shape", shape } });

            if (rig.id == "@Anlg")
                rig.set ("Unison detune", 0);

            auto const sound = rig.steady (45);
            return levelAtHz (sound, 55 * harmonic) / levelAtHz (sound, 55);
        };

        EXPECT_NEAR (overtone (1, 0, 2), 0.5, 0.15) << id;
        EXPECT_LT (overtone (1, 1, 2), overtone (1, 1, 3)) << id;
        EXPECT_LT (overtone (0, 0, 8), overtone (1, 0, 8) / 4) << id;
    }
}

TEST (AnalogOsc, UnisonSpreadsLanesOverDetuneAndOctaves)
{
    OscRig rig ("@Anlg", { { "Brightness", 0 }, { "Unison detune", 1 }, { "Unison mode", 1 } },
                R"({"legacyDetuning":false})");
    auto const sound = rig.steady (105);

    for (double const ratio : { 1.004978, 1 / 1.004978, 1.015541 / 2, 1 / 1.015541 / 4 })
        EXPECT_NEAR (levelAtHz (sound, 1760 * ratio), 0.25, 0.035) << ratio;
}

TEST (SimpleAnalogOsc, BlocksDcUnlessToldNotTo)
{
    OscRig::Values const lopsided { { "PW", 1 }, { "Brightness", 0 } };
    EXPECT_NEAR (meanOf (OscRig ("@SAnlg", lopsided).steady()), 0, 0.001);
    EXPECT_GT (std::abs (meanOf (OscRig ("@SAnlg", lopsided, R"({"dcblock":false})").steady())), 0.1);
}

TEST (VelmoraOsc, EachRouteReachesTheOutput)
{
    struct Route
    {
        OscRig::Values values;
        double hz, level;
    };

    // Both oscillators are sines, at 110 and 440 Hz; the first filter hears half of the mix.
    for (auto const& route : {
             Route { { { "PreFilterSine1", 1 } }, 110, 1 },
             Route { { { "PreFilterSine2", 0.5f } }, 440, 0.5 },
             Route { { { "PreFilterRingMod", 1 } }, 550, 0.5 },
             Route { { { "Lowpass2Out", 1 } }, 110, 1 },
             Route { { { "Lowpass2Out", 1 }, { "OSC2 Out", 1 } }, 440, 1 },
             Route { { { "Lowpass2Out", 1 }, { "RingMod Out", 1 } }, 550, 0.5 },
             Route { { { "Lowpass2Out", 1 }, { "Cutoff2", 45.0f / 127 } }, 110, 0.5 },
             Route { { { "Lowpass1Out", 1 } }, 110, 0.47 },
             Route { { { "Hipass1Out", 1 }, { "Cutoff1", 0 } }, 110, 0.5 },
             Route {
                 { { "Lowpass1Out", 1 }, { "Lowpass2Out", 1 }, { "Filter2 PreMix In", 0 }, { "Filter2 Notch In", 1 } },
                 110,
                 0.94 },
             Route { { { "Bandpass1Out", 1 }, { "Cutoff1", 45.0f / 127 }, { "OSC1 Out", 0.02f } }, 110, 0.007 },
         })
    {
        OscRig rig ("@Velmora", { { "SQR Level1", 0 },
                                  { "SIN Level1", 1 },
                                  { "SAW Level2", 0 },
                                  { "SIN Level2", 1 },
                                  { "Semitones2", 0.7f },
                                  { "Lowpass1Out", 0 },
                                  { "Lowpass2Out", 0 } });

        for (auto const& [parameter, value] : route.values)
            rig.set (parameter, value);

        EXPECT_NEAR (levelAtHz (rig.steady(), route.hz) / route.level, 1, 0.07) << route.values.back().first;
    }
}

TEST (VelmoraOsc, ModulatesPhaseOrFrequency)
{
    // Either way a modulation index of 0.5, whose first side bands are 0.242 of the carrier.
    float const phaseDepth = 0.5f / (Vto::pi * Vto::pi), perSample = 2 * Vto::pi * 880 / 48000;

    for (auto const& [linear, depth] : { std::pair (1.0f, phaseDepth), { 0.0f, phaseDepth * perSample } })
    {
        OscRig rig ("@Velmora", { { "Lowpass1Out", 0 },
                                  { "Lowpass2Out", 0 },
                                  { "PreFilterSine1", 1 },
                                  { "SAW Level2", 0 },
                                  { "SIN Level2", 1 },
                                  { "Semitones2", 0.8f },
                                  { "Linear FM", linear },
                                  { "OSC2->OSC1 FM", depth } });
        EXPECT_NEAR (levelAtHz (rig.steady(), 990), 0.242, 0.02) << linear;
    }
}

TEST (VelmoraOsc, FullResonanceStaysBounded)
{
    OscRig rig ("@Velmora", { { "Res1", 1 }, { "Res2", 1 }, { "Cutoff1", 57.0f / 127 }, { "Cutoff2", 57.0f / 127 } });
    EXPECT_LT (peakOf (rig.play (69, 5 * 48000)), 40);
}

TEST (TarselOsc, EachLaneHasItsOwnWaveAndTuning)
{
    constexpr double ramp = 2 / Vto::piAs<double>;
    double const harmonics[][3] { { 0.811, 0, 0.09 },           { 0.851, 0.02, 0.09 },
                                  { 0.604, 0.16, 0.12 },        { ramp, ramp / 2, ramp / 3 },
                                  { ramp, ramp / 2, ramp / 3 }, { 2 * ramp, 0, 2 * ramp / 3 } };

    for (int shape = 0; shape < 6; ++shape)
    {
        OscRig rig ("@TarselOsc",
                    { { "Level1", 0 }, { "Level3", 1 }, { "Shap3", (float) shape / 5 }, { "Transpose3", 0.75f } });
        auto const sound = rig.steady();

        EXPECT_THAT ((std::array { levelAtHz (sound, 880), levelAtHz (sound, 1760), levelAtHz (sound, 2640) }),
                     testing::Pointwise (testing::DoubleNear (0.01), harmonics[shape]))
            << shape;
        EXPECT_LT (powerBesideHarmonics (sound, 880), 0.001) << shape; // a naive saw has 0.02
    }
}

TEST (TarselOsc, PhasesAddUpAndSurviveAChangeOfWave)
{
    OscRig rig ("@TarselOsc", { { "Level2", 1 }, { "Phase2", 0 } });
    EXPECT_LT (peakOf (rig.steady()), 0.01); // opposite triangles

    rig.set ("Shape2", 0.8f);
    EXPECT_GT (peakOf (rig.hear (1000)), 0.5);

    rig.set ("Shape2", 0);
    rig.hear (TypeRig::tick); // one wave goes over to the other
    EXPECT_LT (peakOf (rig.hear (1000)), 0.01);
}

TEST (TarselOsc, AWholeCycleOfPhaseIsNotHeard)
{
    OscRig rig ("@TarselOsc", { { "Phase1", 1 } }), still ("@TarselOsc", { { "Phase1", 1 } });
    rig.steady();
    still.steady();

    rig.set ("Phase1", 0); // as the saw of an LFO leaps
    EXPECT_LT (peakOf (difference (rig.hear (1000), still.hear (1000))), 1e-4);
}
