// What concerns several kinds of modulator at once.
#include "engine/framework/Singletons.h"
#include "engine/modulators/ModulatorBench.h"
#include "tools/support/TypeRig.h"

#include <random>

using namespace Vto;

namespace
{
// Each type is added without settings, so the counts are those of a type as it comes. Links name
// parameters by number, as the "p" entries in the patches below do, so a changed count is a change
// that patches can feel.
TEST (Modulators, HaveTheParametersAndOutputsThatPatchesCountOn)
{
    std::tuple<char const*, int, int> const types[] {
        { "lLFO", 14, 1 },          { "lLFX", 19, 1 },
        { "lFSLFO", 13, 2 },        { "@FlipFlop", 10, 1 },
        { "bClk", 8, 5 },           { "@ADSR", 19, 3 },
        { "@ADSRxt", 23, 3 },       { "@Ramp", 12, 1 },
        { "lSTEP", 27, 17 },        { "lFreeDrawStepper", 16, 2 },
        { "lInterp", 24, 1 },       { "lSNAP", 20, 8 },
        { "lXY", 26, 4 },           { "nAft", 10, 1 },
        { "nBend", 11, 1 },         { "nCC", 12, 1 },
        { "nPAft", 10, 1 },         { "nPos", 10, 8 },
        { "nVel", 10, 1 },          { "nOffVel", 10, 1 },
        { "nQMod", 7, 0 },          { "nCnt", 7, 4 },
        { "nICnt", 8, 1 },          { "nAdder", 12, 1 },
        { "nComparator", 9, 5 },    { "nDifferentiator", 9, 2 },
        { "nInverter", 8, 1 },      { "nMerger", 11, 1 },
        { "nMultiplier", 9, 1 },    { "nVPulse", 8, 1 },
        { "nQuant", 9, 1 },         { "nS&H", 9, 1 },
        { "nVSelector", 8, 4 },     { "nShap", 12, 1 },
        { "nBitOperator", 11, 20 }, { "nValueMapper", 8, 1 },
        { "LorenzLfo", 13, 2 },     { "RosslerLfo", 13, 3 },
        { "lRAND", 10, 4 },         { "@LAG", 9, 1 },
        { "@SMO", 9, 1 },           { "lMAC", 11, 4 },
    };
    TypeBench bench;

    for (auto const& [id, numParameters, numOutputs] : types)
    {
        auto& modulator = bench.add<VtoModulator> (id);
        EXPECT_EQ (modulator.getNumParameters(), numParameters) << id;
        EXPECT_EQ (modulator.getNumModulationOutputs(), numOutputs) << id;

        // A link may name any output.
        modulator.forEachActiveVoice (
            [id = id] (VtoPlugin::VtoVoice& voice)
            {
                // The longest row above has 20 outputs, so each of these numbers lies outside the
                // range of all the types. The voice has to answer with a finite number even then.
                for (int output : { -1, 99, INT_MAX })
                    EXPECT_TRUE (
                        std::isfinite (static_cast<VtoModulator::ModulatorVoice&> (voice).getModulationValue (output)))
                        << id;
            });
    }
}

TEST (Modulators, ShowTheirValuesInTheirOwnUnits)
{
    // The third column is a knob position from 0 to 1. The controller knobs count differently: lXY
    // goes in steps of 1/128 and ends in OFF, so 2/128 reads as controller 2, while nCC goes in
    // steps of 1/127, so 3/127 reads as 003.
    std::tuple<char const*, char const*, float, char const*> const texts[] {
        { "lLFX", "FadeIn", 0.04f, "16.0 ms" },
        { "lLFX", "TrueLegato Retrig", 1, "Note On/Restore" },
        { "lLFX", "Shape", 1, "RND2" },
        { "lRAND", "Change speed", 0, "0.00 Hz" },
        { "lRAND", "Change speed", 1, "20.00 Hz" },
        { "@FlipFlop", "Time", 0.1f, "110 ms" },
        { "bClk", "Scale", 0.5f, "5" },
        { "@ADSR", "Attack", 0, "0.0 ms" },
        { "@ADSR", "Delay", 1, "5.00 s" },
        { "@ADSRxt", "Release", 0.1f, "26 ms" },
        { "@ADSRxt", "Timescale", 0, "25 %" },
        { "@ADSRxt", "Mode", 0.3f, "Loop" },
        { "@Ramp", "Time", 0.5f, "2.51 s" },
        { "lSTEP", "Speed", 1, "50 ms" },
        { "lSTEP", "NumSteps", 0.5f, "9" },
        { "lFreeDrawStepper", "Time", 1, "10.00 s" },
        { "lFreeDrawStepper", "Loop", 0.17f, "Playthrough" },
        { "lSNAP", "X", 0.6f, "2" },
        { "lXY", "CC-X", 1, "OFF" },
        { "lXY", "CC-Y", 2 / 128.0f, "2 - Breath Control" },
        { "nCC", "CC", 3 / 127.0f, "003" },
        { "nICnt", "Steps", 0, "2" },
        { "nAdder", "Value1", 0.125f, "12" },
        { "@LAG", "Time", 0.5f, "126 ms" },
    };

    for (auto const& [id, parameter, value, text] : texts)
        EXPECT_EQ (ModulatorBench (id).text (parameter, value), text) << id;

    // The way back, from typed text to a position; a bare number counts as milliseconds for the
    // times. The Speed of lSTEP runs backwards: 1 reads 50 ms, and 5000 is found at 0.
    std::tuple<char const*, char const*, char const*, float> const typed[] {
        { "@ADSR", "Attack", "1000", 0.4054f },
        { "@Ramp", "Time", "1000", 0.3148f },
        { "lSTEP", "Speed", "5000", 0 },
        { "lSTEP", "NumSteps", "9", 0.5f },
    };

    for (auto const& [id, parameter, text, value] : typed)
    {
        ModulatorBench bench (id);
        EXPECT_NEAR (bench.it->getParameterValueFromText (indexOf (*bench.it, parameter), text), value, 1e-4) << id;
    }
}

TEST (Modulators, NeitherStopNorForgetWhenTheRateChanges)
{
    for (auto const& type : allTypes())
    {
        if (TypeRig::rackOf (type.id) != "mods" || ! type.has (TypeFlag::global))
            continue;

        // The two plays of a seed differ only in the call that repeats the rate. A type that stops
        // on it would rest where the other play moves, and one that forgets its state would rest
        // elsewhere.
        for (unsigned seed = 0; seed < 8; ++seed)
        {
            // The knobs move twice, and then the host says its rate, which is what it was.
            auto const play = [&, id = std::string (type.id)] (bool hearsRate)
            {
                // Both random sources start again from the seed in each play. Otherwise the second
                // play would turn other knobs or draw other values, and the two could not be
                // compared.
                Ostrak::globalRandomState = seed;
                ModulatorBench bench (id);
                std::minstd_rand random (seed);

                for (int round = 0; round < 2; ++round)
                {
                    // About half of the knobs move, each to 0, 0.25, 0.5, 0.75 or 1, so both ends
                    // of the range occur.
                    for (int index = VtoModulator::firstOwnParameter; index < bench.it->getNumParameters(); ++index)
                        if (random() % 2 == 0)
                            bench.it->setParameter (index, (float) (random() % 5) / 4);

                    bench.tick (20);
                }

                if (hearsRate)
                    bench.setSampleRate (51200);

                // What each output comes to rest at, or -1 for one that moves.
                bench.tick (50);
                auto const first = bench.outputs();
                Signal rests = first;

                // Once an output has differed from its first value it stays at -1, even if it
                // comes back. The watch lasts 1000 ticks, which are 2.5 s at this rate.
                for (int tick = 0; tick < 1000; ++tick, bench.tick())
                    for (size_t i = 0; i < rests.size(); ++i)
                        rests[i] = bench.output ((int) i) == first[i] ? rests[i] : -1;

                return rests;
            };

            EXPECT_THAT (play (true), isAbout (play (false))) << type.id << seed;
        }
    }
}

TEST (Modulators, MoveAlikeAt48kHzAndAbove)
{
    std::pair<char const*, ModulatorBench::Values> const types[] {
        { "@ADSR", { { "Attack", 0.15f }, { "Hold", 0.15f }, { "Decay", 0.15f }, { "Retrigger", 1 } } },
        { "@ADSRxt",
          { { "Attack", 0.15f }, { "Decay1", 0.15f }, { "Decay2", 0.15f }, { "Sustain", 0.2f }, { "Retrigger", 1 } } },
        { "@FlipFlop", { { "Time", 0 }, { "Loop", 1 }, { "Retrigger", 1 } } },
        { "@Ramp", { { "Time", 0 }, { "Retrigger", 1 } } },
    };

    for (auto const& [id, values] : types)
    {
        // A tick is a fixed number of samples, so at 96 kHz it lasts half as long as at 48 kHz.
        // Two ticks for each value there, and four at 192 kHz, put all the runs on the same time
        // axis.
        auto const play = [&, id = id, &values = values] (int ticksPerSample)
        {
            ModulatorBench bench (id, {}, 48000.0f * (float) ticksPerSample);

            for (auto const& [name, value] : values)
                bench.it->setParameter (indexOf (*bench.it, name), value);

            return generate (200,
                             [&] (int)
                             {
                                 bench.tick (ticksPerSample);
                                 return bench.output();
                             });
        };

        for (int const times : { 2, 4 })
            EXPECT_LT (rmsOf (difference (play (times), play (1))), 0.02) << id << times;
    }
}

TEST (Modulators, InACircleKeepTicking)
{
    TypeBench bench;
    // The ring runs from A through B, C and D back to A, and A, C and D also feed themselves.
    // Following the links until they end would not return.
    bench.load (json ("[]"), json (R"([{"path":"nInverter","uid":"A","links":[{"uid":"B","p":7},{"uid":"A","p":3}]},
                                       {"path":"nShap","uid":"B","parameters":[1,0,0,1,0,0,0,0,1,0.5],"links":[{"uid":"C","p":7}]},
                                       {"path":"lXY","uid":"C","links":[{"uid":"D","p":7},{"uid":"C","p":8}]},
                                       {"path":"lSNAP","uid":"D","links":[{"uid":"A","p":7},{"uid":"D","p":8}]}])"));
    bench.tick (100);

    for (auto* modulator : bench.modulators.members())
    {
        // The links must survive loading, or there would be no circle left to test.
        EXPECT_GT (modulator->links.size(), 0u);
        // This is the range from 0 to 1. NaN fails as well, because no comparison with it holds.
        EXPECT_NEAR (modulator->getOutputValue (0), 0.5, 0.5);
    }
}

TEST (Modulators, BorrowTheTextOfTheirTargetAndEndACircleInPerCent)
{
    std::tuple<char const*, char const*, int> const borrowers[] {
        { "lMAC", R"("dt1":true)", 7 },
        { "lSNAP", R"("dt1":true)", 12 },
        { "lInterp", R"("dt":true)", 7 },
        { "nShap", R"("dt":true)", 10 },
        { "@SMO", R"("displayFromTarget":true)", 8 },
    };

    for (auto const& [id, settings, index] : borrowers)
    {
        TypeBench bench;
        auto &a = bench.add<VtoModulator> (id, "{" + std::string (settings) + "}"),
             &b = bench.add<VtoModulator> (id, "{" + std::string (settings) + "}"),
             &lag = bench.add<VtoModulator> ("@LAG");

        // The lag's knob stands at 1, so the text has to come from the 0.5 that is asked for, at
        // which its Time reads 126 ms.
        lag.setParameter (7, 1);
        a.addModulationLink (&lag, 7, 0);
        EXPECT_EQ (a.getParameterDisplay (index, 0.5f), "126 ms") << id;

        // Now each of the two asks the other for its text, and the request has to end in a plain
        // percentage.
        a.removeAllLinks();
        a.addModulationLink (&b, index, 0);
        b.addModulationLink (&a, index, 0);
        EXPECT_THAT (a.getParameterDisplay (index, 0.5f), testing::EndsWith (" %")) << id;
    }

    TypeBench bench;
    // V1 names itself, parameter 7, and falls back to 25 %. V2 names parameter 4 of the same
    // macro, which has a text of its own, so a target in the same plugin is still allowed.
    bench.load (json ("[]"),
                json (R"([{"path":"lMAC","uid":"M","pluginSettings":{"dtu1":"M","dtp1":7,"dtu2":"M","dtp2":4}}])"));
    EXPECT_EQ (textOf (*bench.instrument.findPlugin ("M"), "V1", 0.25f), "25 %");
    EXPECT_EQ (textOf (*bench.instrument.findPlugin ("M"), "V2", 1), "ON");
}

TEST (Lag, ArrivesInAStraightLineAndTheSmootherInACurve)
{
    // Equal limits fix the time wherever the knob stands. 11 ms are 4.4 ticks of 2.5 ms, and the
    // lag takes four steps of 0.25; set() has already run the first.
    ModulatorBench lag ("@LAG", R"({"minSmoothTime":11,"maxSmoothTime":11})");
    lag.set ({ { "Amount", 1 } });
    EXPECT_THAT (lag.run (5), isAbout ({ 0.25f, 0.5f, 0.75f, 1, 1 }));

    ModulatorBench smoother ("@SMO", R"({"minDelayTime":25,"maxDelayTime":25})");
    smoother.set ({ { "Amount", 1 } });
    auto const glide = smoother.run (11);
    // 25 ms are ten ticks, and the curve is 1 - exp (-2 pi t) over that time. glide[4] is the
    // value after five ticks, half the time, hence exp (-pi). The curve itself would not reach 1,
    // so the eleventh tick sets it.
    EXPECT_NEAR (glide[4], 1 - std::exp (-3.14159), 1e-4);
    EXPECT_LT (glide[9], 1);
    EXPECT_EQ (glide[10], 1);
}

TEST (Macro, LabelsSnapsAndSmoothsItsKnobs)
{
    ModulatorBench bench ("lMAC", R"({"d1":"[\"a\",\"b\",7,0.5,\"e\"]","k2":1,"k3":3,"t4":25})");
    // V1 has five labels: 0.125 falls on the first, 0.5 on the third and 0.75 on the fourth, the
    // fraction 0.5, where the knob shows its percentage instead. With k3 at 3, V3 reads from -100
    // %.
    EXPECT_THAT ((std::array { bench.text ("V1", 0.125f), bench.text ("V1", 0.5f), bench.text ("V1", 0.75f),
                               bench.text ("V3", 0) }),
                 testing::ElementsAre ("a", "7", "75 %", "-100 %"));

    bench.set ({ { "V1", 0.3f }, { "V2", 0.6f }, { "V4", 1 } });
    // V2 snaps from 0.6 to 1. V4 is one tick into a glide of 25 ms, a tenth of it: 1 - exp (-0.2
    // pi) = 0.466512, the smoother's curve.
    EXPECT_THAT (bench.outputs(), isAbout ({ 0.3f, 1, 0, 0.466512f }));

    auto state = stateOf (*bench.it);
    Ostrak::makeObject (state)["customOutputs"] = json (R"(["","Drive"])");
    bench.it->setState (state);
    // The names are given to outputs, but the knobs take them too: the second entry renames
    // parameter 8.
    EXPECT_EQ (bench.it->getParameterName (7), "V1");
    EXPECT_EQ (bench.it->getParameterName (8), "Drive");
}

TEST (Macro, TiesTheThirdKnobToTheSecondWhileTheFirstIsOn)
{
    ModulatorBench bench ("lMAC", R"({"linkedMode":true})");
    // The moves build on one another. While V1 is on, the third output follows V2, so moving V3 to
    // 0.8 has no effect and 0.4 comes out; with V1 off again, V3 counts once more.
    std::pair<ModulatorBench::Values, float> const moves[] { { { { "V2", 0.2f }, { "V3", 0.9f } }, 0.9f },
                                                             { { { "V1", 1 } }, 0.2f },
                                                             { { { "V2", 0.4f }, { "V3", 0.8f } }, 0.4f },
                                                             { { { "V1", 0 }, { "V3", 0.7f } }, 0.7f } };
    for (auto const& [values, third] : moves)
    {
        bench.set (values);
        EXPECT_EQ (bench.output (2), third);
    }
}
} // namespace
