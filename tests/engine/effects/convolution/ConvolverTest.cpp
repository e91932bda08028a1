#include "engine/effects/EffectCases.h"
#include "engine/effects/convolution/ConvolverBank.h"
#include "support/RealtimeProbe.h"
#include "tools/support/SampleBytes.h"
#include "tools/support/TypeRig.h"

#include <filesystem>

using namespace Vto;
using testing::ElementsAre;

namespace
{
constexpr int rate = 48000, latency = 128;

Signal convolved (Signal const& input, Signal const& response, int delay = 0, double gain = 1)
{
    return generate ((int) input.size(),
                     [&] (int i)
                     {
                         double sum = 0;

                         for (int k = 0; k <= i - delay && k < (int) response.size(); ++k)
                             sum += response[(size_t) k] * input[(size_t) (i - delay - k)];

                         return sum * gain;
                     });
}

PlayedEngine::Files impulses (PlayedEngine::Files const& audioByName)
{
    PlayedEngine::Files files;

    for (auto const& [name, audio] : audioByName)
    {
        files["impulses/" + name + ".vtos"] = "{}";
        files["impulses/" + name + ".vtor"] = audio;
    }
    return files;
}

/** A convolver that has loaded a program, and with it the first of the impulses unless the program names others. */
struct ConvolverBench : TypeBench
{
    ConvolverBench (Files const& audioByName, std::string const& settings = "{}")
        : TypeBench (rate, "{}", impulses (audioByName)), effect (add ("@Convolver", settings))
    {
    }

    void loadWith (std::string const& key, std::string const& name)
    {
        auto state = stateOf (effect);
        Ostrak::makeObject (state)[key] = picojson::value (name);
        effect.setProgramState (state, false);
    }

    void edit (std::string const& parameter, float value)
    {
        effect.beginEdit (indexOf (effect, parameter));
        set (effect, parameter, value);
        effect.endEdit (indexOf (effect, parameter));
    }

    void letSelectorsAct()
    {
        std::this_thread::sleep_for (std::chrono::milliseconds (110));
        idle();
    }

    Signal curve (int index, int numPoints = 0) { return drawnCurveOf (effect, numPoints, index); }

    Signal response (int frames) { return slice (render (impulse (latency + frames)), latency); }
    std::string saved (std::string const& key) { return stateOf (effect).get (key).to_str(); }

    VtoEffect& effect;
    Ostrak::ISampleDataProviderInterface& curves = dynamic_cast<Ostrak::ISampleDataProviderInterface&> (effect);
};

TEST (ConvolverBankThreads, EqualsDirectConvolutionInEveryLayoutAndCuttingAndForgetsWhenCleared)
{
    auto const response = noise (3 * 512 + 256, 0.1f, 2), input = noise (4000), expected = convolved (input, response);

    for (ConvolutionLayout const& layout : std::vector<ConvolutionLayout> { { 64, 512 },
                                                                            { 512, 60 },
                                                                            { 64, 1024 },
                                                                            { -1, 0 },
                                                                            { 64, 256, true, true },
                                                                            { 100, 0, false },
                                                                            { 1, 0, false, true } })
    {
        for (int const cut : { 1, 37, 1000 })
        {
            SCOPED_TRACE (fmt::format ("blocks of {} and {}, calls of {}", layout.shortBlock, layout.longBlock, cut));

            auto const play = [&] (bool useWorker)
            {
                ConvolverBank bank ({ "", { response }, { 1, 1 } }, layout, useWorker, 2);
                auto output = silence (4000), other = output;

                bank.process (1, 0, input.data(), other.data(), 2051, 1);
                bank.clear (1);

                for (int at = 0; at < 4000; at += cut)
                {
                    bank.process (1, 0, &input[(size_t) at], &output[(size_t) at], std::min (cut, 4000 - at), 1);
                    bank.process (0, 0, &expected[(size_t) at], &other[(size_t) at], std::min (cut, 4000 - at), 1);
                }
                return output;
            };

            auto const alone = play (false);
            EXPECT_LT (peakOf (difference (alone, expected)), 1e-4);
            EXPECT_TRUE (play (true) == alone);
        }
    }
}

TEST (ConvolverBankThreads, VoicesThatComeAndGoOnOneWorkerDoNotHearEachOther)
{
    constexpr size_t numVoices = 24;
    constexpr int block = 32, length = 150 * block;
    auto const response = noise (1500, 0.1f, 2);

    auto const play = [&] (bool useWorker)
    {
        ConvolverBank bank ({ "", { response }, { 1, 1 } }, { block, 128 }, useWorker, numVoices);
        auto const input = noise (length + (int) numVoices);
        std::vector outputs (numVoices, silence (length));

        for (size_t at = 0; at < length; at += block)
        {
            bank.clear (at / block * 7 % (3 * numVoices));

            for (size_t voice = 0; voice < numVoices; ++voice)
                bank.process (voice, voice % 2, &input[at + voice], &outputs[voice][at], block, 1);
        }
        return outputs;
    };

    EXPECT_TRUE (play (true) == play (false));
}

TEST (ConvolverBank, CutsALongResponseIntoNoMorePartitionsThanItCanPlay)
{
    for (bool const twoStages : { true, false })
    {
        TwoStageResponse const response (constant (1, 1 << 20), { 0, 0, twoStages });
        EXPECT_LT (response.head->numPartitions + response.nearTail->numPartitions, 100u);
        EXPECT_LE (response.farTail->numPartitions, 2048u);
    }
}

TEST (Convolver, PlaysWavAndFlacAsDirectConvolutionWithItsWorkerAndWithout)
{
    constexpr int length = 20000;
    auto const left = noise (length, 0.1f, 1), right = noise (length, 0.05f, 2), input = noise (length + 8000, 0.5f, 3);
    auto const expectedLeft = convolved (input, left, latency, 6 / dot (left, left)),
               expectedRight = convolved (input, right, latency, 6 / dot (right, right));

    for (auto const& [file, settings] : { std::pair (wavOf ({ left, right }), "{}"),
                                          { flacOf ({ left, right }), R"({"useBackgroundThread":false})" },
                                          { flacOf ({ left, right }), R"({"useDirectConvolver":true})" } })
    {
        ConvolverBench bench ({ { "Hall", file } }, settings);
        auto outLeft = input, outRight = silence ((int) input.size());
        bench.render (outLeft, outRight, 100);
        EXPECT_LT (peakOf (difference (outLeft, expectedLeft)), 1e-4) << settings;
        EXPECT_LT (peakOf (difference (outRight, expectedRight)), 1e-4) << settings;
    }
}

TEST (Convolver, RoutesItsInputsThroughBothImpulses)
{
    // Each side of each impulse is a click at a frame of its own, which normalising brings to 6.
    auto const clicks = [] (int first) { return wavOf ({ impulse (4, first), impulse (4, first + 1) }); };
    constexpr float l = 6, r = 0.6f, m = (l + r) / 2;

    struct Case
    {
        char const* settings;
        bool dual;
        Signal left, right;
    };

    for (auto const& c : { Case { "{}", false, { l, 0, 0, 0 }, { 0, l, 0, 0 } },
                           { "{}", true, { l, 0, r, 0 }, { 0, l, 0, r } },
                           { R"({"preserveStereo":true})", false, { l, 0, 0, 0 }, { 0, r, 0, 0 } },
                           { R"({"preserveStereo":true})", true, { l, 0, 0, l }, { 0, r, r, 0 } },
                           { R"({"forceMonoProcessing":true})", true, { m, 0, 0, 0 }, { m, 0, 0, 0 } } })
    {
        ConvolverBench bench ({ { "a", clicks (0) }, { "b", clicks (2) } }, c.settings);
        bench.set (bench.effect, "Format", 1);
        bench.loadWith ("impulse2", "impulses/b.vtos");
        bench.set (bench.effect, "Format", c.dual ? 1 : 0.4f);

        auto left = impulse (latency + 4), right = impulse (latency + 4, 0, 0.1f);
        bench.render (left, right);
        EXPECT_THAT (slice (left, latency), isNear (c.left)) << c.settings << c.dual;
        EXPECT_THAT (slice (right, latency), isNear (c.right)) << c.settings << c.dual;
    }
}

TEST (Convolver, DelaysTheDrySignalWithTheWetWhenAskedTo)
{
    ConvolverBench bench ({ { "a", wavOf ({ { 1 } }) } }, R"({"shortFFtSize":100,"alsoDelayDrySignal":true})");
    bench.set (bench.effect, "Dry/Wet", 0.5f);
    bench.set (bench.effect, "Gain", 1);
    EXPECT_THAT (bench.render (impulse (300), 37), isNear (impulse (300, 64, (1 + 12) / 2.0f)));
}

TEST (Convolver, PreparesItsImpulse)
{
    struct Case
    {
        Signal file;
        std::string settings;
        std::vector<std::pair<char const*, float>> edits;
        Signal response;
    };

    std::string const envelope = R"({"useEnvelope":true,"rmsNormalization":false,"normalizeMode":)";
    auto const flat = constant (0.5f, 8);
    float const quarter = 0.25f;
    decltype (Case::edits) const halvingDecay {
        { "Decay Time", quarter }, { "Sustain", 0.5f }, { "Sustain Time", quarter }, { "Release Time", 0.5f }
    };

    for (auto const& c : std::vector<Case> {
             { { 1, 1, 1 }, "{}", {}, { 2, 2, 2, 0 } },
             { { 0.5f, 0.25f }, R"({"rmsNormalization":false})", {}, { 1, 0.5f, 0 } },
             { { 0.1f }, "{}", {}, { 0 } }, // too faint to be brought to level
             { { 1, 0.01f, 0.2f, 0.05f },
               R"({"rmsNormalization":false,"trimValueDB":-20})",
               {},
               { 1, 0.01f, 0.2f, 0 } },
             { { 1, 0, 0, 0, 0.5f, 0, 0, 0 }, R"({"rmsNormalization":false})", { { "Stretch", 0 } }, { 4, 2, 0 } },
             { flat, envelope + "0}", halvingDecay, { 0.375f, 0.25f, 0.25f, 0.25f, 0.1875f, 0.125f, 0.0625f, 0 } },
             { flat, envelope + "1}", halvingDecay, { 0.75f, 0.5f } },
             { flat, envelope + R"(1,"gainBeforeEnvelope":true})", halvingDecay, { 1, 2 / 3.0f } } })
    {
        ConvolverBench bench ({ { "a", wavOf ({ c.file }) } }, c.settings);

        for (auto const& [parameter, value] : c.edits)
            bench.edit (parameter, value);

        EXPECT_THAT (bench.response ((int) c.response.size()), isNear (c.response)) << c.settings;
    }
}

TEST (Convolver, StretchesAndFollowsTheRateWithOrWithoutThePitch)
{
    for (auto const& [settings, hz] : { std::pair ("{}", 500), { R"({"pitchPreservingStretch":true})", 1000 } })
    {
        ConvolverBench bench ({ { "a", wavOf ({ sine (1000 / 24000.0, 8000) }, 24000) } }, settings);
        bench.edit ("Stretch", 0.75f);
        EXPECT_EQ (bench.curve (3).size(), 32000u);
        EXPECT_NEAR (frequencyOf (slice (bench.curve (3), 12000, 28000)) * rate, hz, 2) << settings;

        bench.setSampleRate (2 * rate);
        EXPECT_EQ (bench.curve (3).size(), 64000u);
    }
}

TEST (Convolver, IsAsLoudAtEveryRateAndStretch)
{
    auto const levelWith = [] (float engineRate, float stretch)
    {
        ConvolverBench bench ({ { "a", wavOf ({ generate (4800, [] (int i) { return std::exp (-i / 500.0); }) }) } });
        bench.edit ("Stretch", stretch);
        bench.setSampleRate (engineRate);
        return levelAt (slice (bench.render (constant (0.1f, (int) engineRate)), (int) engineRate / 2), 0);
    };

    double const usual = levelWith (rate, 0.5f);

    for (auto const& [engineRate, stretch] :
         { std::pair (44100.0f, 0.5f), { 96000, 0.5f }, { 192000, 0.5f }, { rate, 0 }, { rate, 1 } })
        EXPECT_NEAR (toDecibels (levelWith (engineRate, stretch) / usual), 0, 0.2) << engineRate << " " << stretch;
}

TEST (Convolver, PreparesOnlyAtTheEndOfAGestureOrABurstOrOnRequest)
{
    ConvolverBench bench ({ { "01-a", wavOf ({ noise (100) }) }, { "02-Halls/b", wavOf ({ noise (200) }) } });
    auto const length = [&] { return bench.curve (3).size(); };

    bench.set (bench.effect, "Stretch", 1);
    bench.set (bench.effect, "Reload Impulse", 0.999f);
    EXPECT_EQ (length(), 100u);
    bench.set (bench.effect, "Reload Impulse", 1);
    EXPECT_EQ (length(), 400u);

    int const countBefore = bench.curves.changeCounter;

    for (float const v : { 1.0f, 0.0f, 0.6f })
        bench.set (bench.effect, "Impulse1", v);

    EXPECT_EQ (length(), 400u);
    EXPECT_EQ (bench.saved ("impulse1"), "impulses/02-Halls/b.vtos");
    bench.letSelectorsAct();
    EXPECT_EQ (length(), 800u);
    EXPECT_EQ (bench.curves.changeCounter, countBefore + 1);

    EXPECT_EQ (textOf (bench.effect, "Impulse1", 1), "Halls/b");
    EXPECT_EQ (textOf (bench.effect, "Impulse1", 0.5f), "a"); // ties go to the even entry

    bench.loadWith ("impulse1", "impulses/01-a.vtos");
    EXPECT_EQ (bench.effect.getParameter (indexOf (bench.effect, "Impulse1")), 0);
    EXPECT_FALSE (bench.effect.setProgramState (json ("[]"), false));
    EXPECT_EQ (length(), 400u);
}

TEST (Convolver, FollowsAPatchOfParametersAtOnceAndKeepsAMissingImpulseThatItLeavesAlone)
{
    ConvolverBench bench ({ { "a", wavOf ({ noise (100) }) }, { "b", wavOf ({ noise (200) }) } });

    auto const applyPatchWith = [&] (std::string const& parameter, float value)
    {
        ScopedValue const applying (bench.instrument.applyingState, true);
        bench.set (bench.effect, parameter, value);
        bench.effect.programStateApplied();
        return std::pair (bench.curve (3).size(), bench.curve (4).size());
    };

    EXPECT_THAT (applyPatchWith ("Impulse1", 1), testing::Pair (200u, 0u));
    EXPECT_THAT (applyPatchWith ("Stretch", 1), testing::Pair (800u, 0u));
    EXPECT_THAT (applyPatchWith ("Format", 1), testing::Pair (800u, 400u));

    bench.loadWith ("impulse1", "impulses/missing.vtos");
    applyPatchWith ("Impulse1", 1);
    EXPECT_EQ (bench.saved ("impulse1"), "impulses/missing.vtos");
    EXPECT_THAT (applyPatchWith ("Impulse1", 0), testing::Pair (400u, 400u));
}

TEST (Convolver, HasASecondImpulseWheneverItIsDualAndKeepsThatWhenReopened)
{
    ConvolverBench bench ({ { "a", wavOf ({ noise (100) }) }, { "b", wavOf ({ noise (200) }) } });

    for (auto const& [parameter, value, length] :
         { std::tuple ("Impulse2", 1.0f, 0u), { "Format", 1, 200 }, { "Impulse2", 0, 100 }, { "Format", 0, 0 } })
    {
        bench.set (bench.effect, parameter, value);
        bench.letSelectorsAct();
        EXPECT_EQ (bench.curve (4).size(), length) << parameter;

        bench.effect.setProgramState (stateOf (bench.effect), false);
        EXPECT_EQ (bench.curve (4).size(), length) << parameter << ", reopened";
    }
}

TEST (Convolver, ShowsItsValuesAndCurves)
{
    expectTexts ({ { { "@Convolver" }, "Gain", 0, "-6.0 dB" },
                   { { "@Convolver" }, "Stretch", 0, "25 %" },
                   { { "@Convolver", R"({"linearStretch":true})" }, "Stretch", 0.5f, "250 %" },
                   { { "@Convolver" }, "Attack Time", 0.05f, "500 ms" },
                   { { "@Convolver" }, "Impulse2", 1, "---" } });

    ConvolverBench bench ({ { "a", wavOf ({ { 1, 0.5f }, { -1, 0.25f } }) } });
    bench.set (bench.effect, "Attack Time", 1);
    EXPECT_THAT (bench.curve (0, 7), isNear ({ 0, 0.5f, 1, 1, 1, 0.5f, 0 }));
    EXPECT_THAT (bench.curve (1), ElementsAre (1, 0.5f));
    EXPECT_THAT (bench.curve (3), ElementsAre (1, -1, 0.5f, 0.25f));
    EXPECT_TRUE (bench.curve (2).empty() && bench.curve (4).empty());
    EXPECT_EQ (bench.curves.getWaveformName (3), "impulses/a.vtos (+env)");
    EXPECT_EQ (bench.curves.getWaveformName (4), "");
}

TEST (Convolver, IsSilentWithAnImpulseThatItCannotOrMayNotReadAndKeepsItsName)
{
    auto const sound = wavOf ({ noise (1000) });
    ConvolverBench bench ({ { "a", sound },
                            { "empty", "" },
                            { "text", "no sound at all" },
                            { "silent", wavOf ({ silence (9) }) },
                            { "header", sound.substr (0, 30) },
                            { "cut", sound.substr (0, 2000) },
                            { "wild", wavOf ({ { 1, NAN, INFINITY, 1 } }) },
                            { "slow", wavOf ({ noise (1000) }, 1) } },
                          R"({"useEnvelope":true,"trimValueDB":-60})");
    bench.folder.Write ("outside.wav", sound);

    for (std::string const name : { "impulses/missing.vtos", "impulses/empty.vtos", "impulses/text.vtos",
                                    "impulses/silent.vtos", "impulses/header.vtos", "impulses/../../outside.wav", "" })
    {
        auto const path = name.empty() ? bench.folder.GetPath() + "/outside.wav" : name;
        bench.loadWith ("impulse1", path);
        EXPECT_EQ (peakOf (bench.render (noise (1000))), 0) << path;
        EXPECT_EQ (bench.saved ("impulse1"), path);
    }

    // None of those has shrunk the envelope to nothing.
    bench.folder.Write ("data.vtoz/samples/own.wav", sound);

    for (std::string const name : { "impulses/a.vtos", "impulses/wild.vtos", "own.wav" })
    {
        bench.loadWith ("impulse1", name);
        EXPECT_GT (peakOf (bench.render (noise (1000))), 0.01) << name;
    }

    for (std::string const name : { "cut", "slow" })
    {
        bench.loadWith ("impulse1", "impulses/" + name + ".vtos");
        EXPECT_TRUE (isFinite (bench.render (noise (1000)))) << name;
    }
}

TEST (Convolver, SoundsTheSameAtAnyFftSizesAndSurvivesAnyTimesAndInput)
{
    PlayedEngine::Files const files { { "a", wavOf ({ noise (3000) }) } };
    auto const expected = ConvolverBench (files).response (3000);

    for (auto const& [size, delay] : { std::pair ("-5", 1), { "0", 1 }, { "7", 4 }, { "1e30", 16384 } })
    {
        ConvolverBench sized (files, fmt::format (R"({{"shortFFtSize":{0},"longFFtSize":{0}}})", size));
        sized.render (constant (NAN, 2 * delay));
        EXPECT_THAT (slice (sized.render (impulse (delay + 3000)), delay), isNear (expected)) << size;

        ConvolverBench timed (files, fmt::format (R"({{"useEnvelope":true,"autofitEnvelope":{1},"maxStretch":{0},
            "sustainMaxTime":{0},"releaseMaxTime":{0},"trimValueDB":{0}}})",
                                                  size, delay == 1));
        timed.edit ("Stretch", 1);
        EXPECT_TRUE (isFinite (timed.render (noise (1000))) && isFinite (timed.curve (0, 9))) << size;
    }
}

int countThreads() { return (int) std::distance (std::filesystem::directory_iterator ("/proc/self/task"), {}); }

TEST (Convolver, AllVoicesShareOneWorkerThatCostsTheRenderingThreadNoLock)
{
    TypeRig rig (
        "@Convolver",
        TypeRig::Setup {
            {}, true, 64, impulses ({ { "a", wavOf ({ noise (100) }) }, { "b", wavOf ({ noise (20000, 0.1f) }) } }) });
    int const withoutTail = countThreads();
    auto& effect = rig.plugin();

    effect.setProgramState (json (R"({"impulse1":"impulses/b.vtos"})"), false);
    EXPECT_EQ (countThreads(), withoutTail + 1);

    std::thread (
        [&]
        {
            RealtimeProbe const probe;
            rig.press (60);
            rig.press (67);
            effect.setParameter (indexOf (effect, "Reload Impulse"), 1);
            EXPECT_GT (peakOf (rig.render (12000)), 0.01); // up to the second hand-over nothing is waited for
            EXPECT_EQ (probe.GetAllocations() + probe.GetLocks() + probe.GetWaits(), 0);
        })
        .join();
}

TEST (ConvolverThreads, ImpulsesChangeWhileItSoundsAndItGoesWithWorkPending)
{
    ConvolverBench bench ({ { "a", wavOf ({ noise (3000) }) }, { "b", wavOf ({ noise (2000), noise (2000) }) } },
                          R"({"longFFtSize":256})");
    auto& effect = bench.effect;
    int const reload = indexOf (effect, "Reload Impulse"), selector = indexOf (effect, "Impulse1");
    std::atomic<bool> done { false };

    std::thread audio (
        [&]
        {
            while (! done)
                EXPECT_TRUE (isFinite (bench.render (noise (512))));

            effect.setParameter (reload, 1);
            effect.setParameter (selector, 1);
            bench.render (noise (512));
        });

    for (int round = 0; round < 30; ++round)
    {
        bench.loadWith ("impulse1", round % 2 == 0 ? "impulses/a.vtos" : "impulses/b.vtos");
        effect.setParameter (reload, 1);
        effect.rebuildVoices (false, true);
        effect.setParameter (reload, 1);
        bench.curve (3);
    }

    effect.setParameter (selector, 0);
    bench.letSelectorsAct();
    done = true;
    audio.join();
    bench.effects.clear();
    bench.letSelectorsAct();
}
} // namespace
