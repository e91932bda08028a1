// What sets the filters apart from each other.
#include "engine/dsp/OnePole.h"
#include "engine/filters/PlainFilter.h"
#include "engine/filters/kernels/DualSvfWithFeedback.h"
#include "tests/engine/filters/FilterBench.h"

namespace
{
TEST (Filters, HaveTheirParametersInOrder)
{
    std::pair<char const*, char const*> const types[] {
        { "@TEVF", "Cutoff=641 Hz,Rez=50 %,Drive=0 %," },
        { "@TRF0", "Cutoff=641 Hz,Rez=50 %,HP=OFF," },
        { "@TRANSFLT", "Cutoff=641 Hz,Rez=50 %," },
        { "@OTAF", "Cutoff=641 Hz,Rez=50 %,12dB=OFF,Mode=LP," },
        { "@SH101F", "Cutoff=641 Hz,Rez=50 %,12dB=0 %," },
        { "@SVF2", "Cutoff=2.22 kHz,Rez=50 %,Mode=LowPass,Low=100 %,Band=-100 %,High=-100 %," },
        { "@QRLFVA1", "Cutoff=320 Hz,Output=LPF1," },
        { "@QRLFSVF", "Cutoff=320 Hz,Rez=0 %,SEM=OFF,Output=LPF2," },
        { "@QRLFKorg35", "Cutoff=320 Hz,Rez=0 %,Output=LPF2," },
        { "@QRLFDiode", "Cutoff=320 Hz,Rez=0 %,Bass Comp=0 %,Output=LPF1," },
        { "@XPANDF", "Cutoff=392 Hz,Rez=50 %,Mode=LP1,=LP1,=0 %," },
        { "@DIOD", "Cutoff=641 Hz,Rez=50 %,=50 %," },
        { "@1PLP", "Cutoff=641 Hz,=LowPass," },
        { "@RCSMPL", "Cutoff=561 Hz,=LowPass," },
        { "@2PLP", "Cutoff=561 Hz,=0," },
        { "@COMB", "Cutoff=320 Hz,Feedback=0,Stereo Spread=0 %," },
        { "@Formant", "Start=Bass A,End=Soprano U,Morph=100 %," },
        { "@Wah", "Frequency=1.70 kHz,Low Mix=0 %,Low Freq=350 Hz,Hi Freq=1.70 kHz,Rez=50 %," },
    };

    for (auto const& [id, expected] : types)
    {
        TypeBench bench;
        auto& filter = bench.add (id);
        std::string shown;

        for (int i = Vto::VtoFilter::cutoff; i < filter.getNumParameters(); ++i)
            shown += filter.getParameterName (i) + "=" + filter.getParameterDisplay (i, filter.getParameter (i)) + ",";

        EXPECT_EQ (shown, expected) << id;
    }
}

TEST (Filters, ShowTheirValuesAtTheEdges)
{
    std::tuple<char const*, int, float, char const*> const cases[] {
        { "@XPANDF", 5, 0, "8 Hz" },          { "@XPANDF", 5, 1, "18.00 kHz" },    { "@XPANDF", 7, 0.045f, "LP1" },
        { "@XPANDF", 7, 0.046f, "LP2" },      { "@XPANDF", 8, 37, "Phaser" },      { "@1PLP", 6, 0.99f, "LowPass" },
        { "@1PLP", 6, 1, "HiPass" },          { "@RCSMPL", 6, 0.75f, "Bandpass" }, { "@Formant", 5, 0.0208f, "Bass A" },
        { "@Formant", 5, 0.0209f, "Bass E" }, { "@Formant", 6, 37, "Soprano U" },  { "@Allpass", 6, 0.525f, "5" },
    };

    for (auto const& [id, index, value, text] : cases)
        EXPECT_EQ (TypeBench().add (id).getParameterDisplay (index, value), text) << id;

    EXPECT_NEAR (TypeBench().add ("@XPANDF").getParameterValueFromText (5, "392"), 0.5f, 1e-4);
    EXPECT_NEAR (TypeBench().add ("@COMB").getNormalizedParameterValue (6, 5.9f), 0.525f, 1e-6);
}

TEST (Filters, OldPatchesKeepTheirTuning)
{
    std::tuple<char const*, char const*, char const*> const types[] {
        // with empty settings, and without any
        { "@TEVF", "561 Hz", "641 Hz" }, { "@TRF", "641 Hz", "561 Hz" },  { "@TRANSFLT", "641 Hz", "561 Hz" },
        { "@OTAF", "641 Hz", "641 Hz" }, { "@DIOD", "641 Hz", "793 Hz" }, { "@1PLP", "641 Hz", "561 Hz" },
    };

    for (auto const& [id, whenEmpty, whenMissing] : types)
    {
        TypeBench bench;
        auto& filter = bench.add (id, "{}");
        EXPECT_EQ (textOf (filter, "Cutoff", 0.5f), whenEmpty) << id;
        EXPECT_NEAR (filter.getParameterValueFromText (Vto::VtoFilter::cutoff, whenEmpty), 0.5f, 1e-3) << id;

        filter.setProgramState (json ("{}"), false);
        EXPECT_EQ (textOf (filter, "Cutoff", 0.5f), whenMissing) << id;
    }
}

TEST (Filters, SaveTheirSettings)
{
    std::pair<char const*, char const*> const types[] {
        { "@OTAF", R"({"cutoffApproximation":true,"cutoffOffset":12.0,"cutoffSmoothingTimeMs":50.0,"monoInput":false,
                       "oversample":1,"rezSmoothingTimeMs":20.0})" },
        { "@TEVF", R"({"cutoffApproximation":false,"cutoffOffset":12.0,"cutoffSmoothingTimeMs":50.0,"maxDrive":1.0,
                       "midiTuning":true,"monoInput":false,"oversample":2,"rezSmoothingTimeMs":20.0})" },
        { "@SH101F", R"({"cutoffApproximation":true,"cutoffOffset":12.0,"cutoffSmoothingTimeMs":50.0,"oversample":1,
                         "rezSmoothingTimeMs":20.0,"xfadeSmoothingTimeMs":20.0})" },
        { "@SVF", R"({"accuracy":0,"cutoffDezipperTime":20.0,"internalClipping":true,"manualMode":false,
                      "modeDezipperTime":100.0,"rezDezipperTime":20.0})" },
        { "@XPANDF", R"({"cutoffApproximationMode":0,"cutoffSmoothingTimeMs":50.0,"distortionModel":0,"oversample":1,
                         "dryWetSmoothingTimeMs":20.0,"morphSmoothingTimeMs":20.0,"rezSmoothingTimeMs":20.0})" },
        { "@Allpass", R"({"delayTimeDezipper":100.0,"maxStereoSpread":23.0})" },
        { "@Formant", R"({"accuracy":0,"useTwoStages":false})" },
        { "@RCSMPL", R"({"cutoffSmoothingTimeMs":0.0,"monoInput":false})" },
        { "@Wah", R"({"dryWetDezipperTime":50.0})" },
    };

    for (auto const& [id, settings] : types)
        EXPECT_EQ (stateOf (TypeBench().add (id)).get ("pluginSettings"), json (settings)) << id;
}

TEST (Filters, SaturateEachInItsOwnWay)
{
    // The levels follow from each filter's clippers and feedback: "@SVF2", for one, sends 0.5 through x (3 - x * x) / 2
    // twice. Patches are balanced with them, so another level is a regression, unless a change of the sound was meant.
    struct
    {
        char const* id;
        Knobs knobs;
        float in, out;
    } const cases[] {
        { "@SVF", {}, 0.5f, 0.6875f },
        { "@SVF2", {}, 0.5f, 0.868774f },
        { "@TRF0", { { "Rez", 1 } }, 0.5f, 0.568f },
        { "@TRF0", { { "Rez", 1 }, { "Dry/Wet", 0 } }, 0.5f, 0.4f },
        { "@TEVF", { { "Rez", 0 } }, 0.5f, 0.32654f },
        { "@TEVF", {}, 0.5f, 0.19113f },
        { "@OTAF", {}, 0.5f, 0.5f },
        { "@SH101F", {}, 0.1f, 0.1f },
        { "@TRANSFLT", {}, 0.1f, 0.0697f },
        { "@QRLFKesh", { { "Rez", 0.5f } }, 0.3f, 0.1f },
        { "@QRLFKesh", { { "Rez", 0.5f }, { "Bass Comp", 1 } }, 0.3f, 0.3f },
        { "@DIOD", {}, 0.5f, 0.54359f },
        { "@DIOD", { { "Rez", 0 } }, 0.5f, 0.66667f },
        { "@2PLP", {}, 0.5f, 0.48148f },
    };

    for (auto const& [id, knobs, in, out] : cases)
        EXPECT_NEAR (FilterBench (id, knobs).settledAt (in), out, 1e-4) << id;
}

TEST (Filters, DrawTheirResponse)
{
    struct
    {
        char const* id;
        Knobs knobs;
        std::vector<std::pair<size_t, float>> decibels;
    } const cases[] {
        { "@QRLFVA1", {}, { { 0, -0.01f }, { 127, -3.07f }, { 191, -16.40f }, { 255, -35.68f } } },
        { "@QRLFVA1", { { "Cutoff", 1 }, { "Output", 0.5f } }, { { 0, 0 }, { 127, 0 }, { 255, 0 } } },
        { "@TEVF", {}, { { 0, -10.88f }, { 127, -7.96f }, { 160, -16.38f } } },
        { "@SVF", {}, { { 0, 3.50f }, { 165, 8.47f }, { 255, -46.30f } } },
        { "@TRF", { { "Rez", 0 } }, { { 0, 0 }, { 150, -5.81f } } },
        { "@OTAF", { { "Rez", 0 } }, { { 0, 0 } } },
        { "@SH101F", { { "Rez", 0 } }, { { 0, 0 } } },
    };

    for (auto const& [id, knobs, decibels] : cases)
    {
        auto const curve = FilterBench (id, knobs).curve();
        ASSERT_EQ (curve.size(), 256u);

        for (auto const& [point, expected] : decibels)
            EXPECT_NEAR (curve[point], expected, 0.05) << id << " at " << point;
    }
}

TEST (Filters, TheSimpleOnesDrawWhatTheyPlay)
{
    std::pair<char const*, Knobs> const cases[] { { "@1PLP", { { "#6", 1 } } },
                                                  { "@RCSMPL", { { "#6", 1 } } },
                                                  { "@2ZHP", { { "#6", 0.9f } } },
                                                  { "@Formant", {} } };

    for (auto const& [id, knobs] : cases)
    {
        FilterBench bench (id, knobs);
        constexpr size_t point = 170;
        double const hz = Ostrak::defaultTuningScale().noteToFrequency (point * 128 / 255.0f);
        EXPECT_NEAR (bench.curve()[point], toDecibels (bench.gainAt (hz)), 0.1) << id;
    }
}

TEST (Filters, BeginTheirImpulseResponses)
{
    std::tuple<char const*, Knobs, Signal> const cases[] {
        { "@1PLP", {}, { 0.04368f } },
        { "@TRANSFLT", { { "Cutoff", 0.9f } }, { 0.01766f, 0.09337f, 0.21557f, 0.29044f, 0.24859f, 0.11596f } },
        { "@DIOD", { { "Cutoff", 0.9f } }, { 0.07699f, 0.52673f, 0.59682f, 0.08188f, -0.27973f, -0.16406f } },
        { "@RCSMPL", {}, { 0.03627f, 0.03496f } },
        { "@2PLP", { { "#6", 0.5f } }, { 0.42509f, 0.59719f } },
        { "@2ZHP", { { "#6", 0.5f } }, { 1, -0.99618f, 0.25f, 0 } },
    };

    for (auto const& [id, knobs, expected] : cases)
        EXPECT_THAT (FilterBench (id, knobs).render (impulse ((int) expected.size())), isNear (expected)) << id;
}

TEST (Filters, RedrawForTheirOwnParametersOnly)
{
    FilterBench bench ("@SVF");
    int const before = bench.drawn().changeCounter;

    bench.set (bench.filter, "Dry/Wet", 0.5f);
    EXPECT_EQ (bench.drawn().changeCounter, before);
    bench.set (bench.filter, "Band", 0.5f);
    EXPECT_NE (bench.drawn().changeCounter, before);
}

TEST (Filters, StayInTuneAtAnotherSampleRate)
{
    for (auto id :
         { "@QRLFVA1", "@QRLFKesh", "@TRF", "@TRANSFLT", "@OTAF", "@XPANDF", "@DIOD", "@RCSMPL", "@Wah", "@Formant" })
    {
        FilterBench bench (id);
        double const before = bench.gainAt (320);
        bench.setSampleRate (96000);
        EXPECT_NEAR (toDecibels (bench.gainAt (320) / before), 0, 0.5) << id;
    }
}

TEST (Filters, SoundAtHighRatesAsTheyDoAt48kHz)
{
    std::pair<char const*, Knobs> const cases[] {
        { "@SVF", { { "Rez", 0.9f } } },
        { "@SVF2", { { "Rez", 0.9f }, { "Mode", 0.5f } } },
        { "@SVF", { { "Cutoff", 0.7f }, { "Mode", 0.25f } } },
        { "@QRLFSVF", { { "Cutoff", 0.66f }, { "Rez", 1 } } },
        { "@QRLFKesh", { { "Cutoff", 0.66f }, { "Rez", 0.95f }, { "Output", 1 } } },
        { "@2PLP", { { "#6", 0.8f } } },
        { "@2ZHP", { { "#6", 1 } } },
        { "@TRANSFLT", { { "Cutoff", 0.1f }, { "Rez", 0.9f } } },
        { "@TRANSFLT", { { "Rez", 0.9f } } },
        { "@TRF", { { "Cutoff", 0 }, { "Rez", 0.9f } } },
    };

    for (auto const& [id, knobs] : cases)
    {
        FilterBench usual (id, knobs, {}, 48000);

        for (float const rate : { 96000.0f, 192000.0f })
        {
            FilterBench fast (id, knobs, {}, rate);

            for (double const hz : { 8.2, 16.0, 100.0, 500.0, 900.0, 1000.0, 1100.0, 2000.0, 8000.0 })
                if (double const gain = usual.gainAt (hz); gain > 0.05)
                {
                    EXPECT_NEAR (toDecibels (fast.gainAt (hz) / gain), 0, 0.8)
                        << id << testing::PrintToString (knobs) << " at " << rate << ", " << hz << " Hz";
                }
        }
    }
}

TEST (Filters, GlideInPiecesOfAnyLengthAlike)
{
    std::tuple<char const*, char const*, float> const cases[] {
        { "@SVF", "Cutoff", 48000 }, { "@SVF", "Cutoff", 96000 },   { "@SVF", "Cutoff", 192000 },
        { "@TRF", "Cutoff", 48000 }, { "@DIOD", "Cutoff", 192000 }, { "@SVF2", "Mode", 48000 },
        { "@OTAF", "Mode", 96000 },  { "@XPANDF", "Mode", 48000 },  { "@QRLFKesh", "Output", 96000 },
    };

    for (auto const& [id, knob, rate] : cases)
    {
        auto const inPiecesOf = [id = id, knob = knob, rate = rate] (int frames)
        {
            FilterBench bench (id, { { "Rez", 0.9f } }, {}, rate);
            Signal output;

            for (int jump = 0; jump < 8; ++jump)
            {
                bench.filter.setParameter (indexOf (bench.filter, knob), jump % 2 == 0 ? 0.8f : 0.4f);

                for (int length : { 1001, 90 * 128 })
                {
                    auto const moved = bench.render (noise (length, 0.1f), frames);
                    output.insert (output.end(), moved.begin(), moved.end());
                    bench.tick(); // early, as where a host starts to play
                }
            }
            return output;
        };

        EXPECT_EQ (inPiecesOf (50), inPiecesOf (128)) << id << " " << knob << " at " << rate;
    }
}

TEST (Filters, GlideOnWhileAKnobMovesWithinOneChoice)
{
    for (auto const& [id, glides, choice] :
         { std::tuple ("@OTAF", "Rez", "12dB"), { "@QRLFSVF", "Rez", "SEM" }, { "@1PLP", "Cutoff", "#6" } })
    {
        auto const gliding = [id = id, glides = glides, choice = choice] (float moved)
        {
            FilterBench bench (id);
            bench.filter.setParameter (indexOf (bench.filter, glides), 1);
            turn (bench, bench.filter, choice, moved);
            return bench.render (noise (512, 0.1f));
        };

        EXPECT_EQ (gliding (0.4f), gliding (0)) << id;
    }
}

TEST (Filters, ForgetAChoiceThatIsTakenBackBeforeItIsHeard)
{
    auto const afterwards = [] (float slope)
    {
        FilterBench bench ("@OTAF", { { "Rez", 0.3f } });
        turn (bench, bench.filter, "12dB", slope);
        turn (bench, bench.filter, "Rez", 1);
        turn (bench, bench.filter, "12dB", 0);
        return bench.render (noise (4410, 0.1f));
    };

    EXPECT_EQ (afterwards (1), afterwards (0));
}

TEST (Filters, BeginWithWhatIsSetBeforeTheySound)
{
    std::pair<char const*, char const*> const cases[] {
        { "@OTAF", "Mode" }, { "@XPANDF", "Mode" }, { "@RCSMPL", "#6" },  { "@QRLFKesh", "Output" },
        { "@DIOD", "Rez" },  { "@SVF", "Mode" },    { "@TEVF", "Drive" }, { "@Wah", "Low Mix" },
    };

    for (auto const& [id, knob] : cases)
    {
        TypeBench bench;
        auto& filter = bench.add (id);
        turn (bench, filter, knob, 1);

        auto const first = bench.render (noise (512));
        filter.clearAllVoices();
        EXPECT_EQ (bench.render (noise (512)), first) << id;
    }
}

TEST (Filters, MayHaveNothingButACutoff)
{
    struct Kernel : Vto::OnePole<Vto::Stereo>
    {
        Vto::Stereo tick (Vto::Stereo x) { return lowPass (x); }
    };

    struct LowPass : Vto::PlainFilter<Kernel>
    {
        explicit LowPass (Vto::VtoInstrument& instrument) : PlainFilter (&instrument, "It", Vto::typeInfo ("@1PLP"))
        {
            addCutoff();
            setProcessingLevel (1);
            rebuildVoices (true, true);
        }

        void tune (Kernel& kernel, std::vector<float> const& values) override
        {
            kernel.setCutoff (cyclesAt (values.at (cutoff)));
        }
    };

    TypeBench bench;
    LowPass filter (bench.instrument);
    auto left = constant (0.5f, 44100), right = left;
    float* channels[] { left.data(), right.data() };
    filter.processControlTick();
    filter.processRange (channels, channels, 0, 44100);
    EXPECT_NEAR (left.back(), 0.5f, 1e-4);
}

TEST (Filters, GlideForTheirSmoothingTime)
{
    auto const input = noise (8192, 0.1f);
    auto const steady = FilterBench ("@OTAF", { { "Cutoff", 0.8f } }).render (input);

    auto const errorAfterJump = [&] (std::string const& ms)
    {
        FilterBench bench ("@OTAF", { { "Cutoff", 0.3f } }, R"({"cutoffSmoothingTimeMs":)" + ms + "}");
        bench.set (bench.filter, "Cutoff", 0.8f);
        return difference (bench.render (input), steady);
    };

    auto const gliding = errorAfterJump ("50");
    EXPECT_GT (peakOf (slice (gliding, 1800, 2100)), 1e-5);
    EXPECT_LT (peakOf (slice (gliding, 2600)), 1e-6);

    EXPECT_LT (peakOf (errorAfterJump ("0")), 1e-6);
    EXPECT_LT (peakOf (errorAfterJump ("-50")), 1e-6);
}

TEST (Filters, TakeSenselessSettings)
{
    FilterBench kinds ("@OTAF", { { "Cutoff", 37 }, { "Rez", -5 } },
                       R"({"cutoffOffset":0,"oversample":1.0,"monoInput":3})");
    EXPECT_EQ (textOf (kinds.filter, "Cutoff", 0), "8 Hz");
    EXPECT_NEAR (kinds.settledAt (0.5f), 0.5f, 1e-4);

    for (auto id : { "@TEVF", "@TRF", "@TRANSFLT", "@OTAF", "@SH101F", "@DIOD", "@1PLP" })
        for (auto settings : { R"({"cutoffOffset":1e12,"oversample":0})", R"({"cutoffOffset":-1e12})" })
            EXPECT_LT (peakOf (FilterBench (id, {}, settings).render (noise (4096))), 100) << id << settings;

    // An unknown variant has no voices.
    EXPECT_EQ (FilterBench ("@TEVF", {}, R"({"oversample":3})").render (noise (64)), noise (64));
    EXPECT_EQ (FilterBench ("@SVF", {}, R"({"accuracy":-1})").render (noise (64)), noise (64));
}

TEST (Filters, AMonoInputFeedsBothSides)
{
    for (auto id : { "@TEVF", "@OTAF", "@RCSMPL" })
    {
        Signal left = noise (256), right = noise (256, 1, 2);
        FilterBench (id, { { "Dry/Wet", 0.5f } }, R"({"monoInput":true})").render (left, right);
        EXPECT_EQ (left, right) << id;
    }
}

TEST (Filters, AToneAtTheResonanceStaysBounded)
{
    std::tuple<char const*, double, float> const types[] {
        { "@TRF0", 640.75, 1.01f }, { "@TRF", 640.75, 1.01f }, { "@QRLFKorg35", 320.4, 60 }, { "@QRLFKesh", 320.4, 60 }
    };

    for (auto const& [id, hz, ceiling] : types)
        EXPECT_LT (peakOf (FilterBench (id, { { "Rez", 1 } }).render (sine (hz / 44100, 88200))), ceiling) << id;
}

TEST (Filters, TheMatchedLaddersFallSilentAtTheTop)
{
    struct
    {
        float rate, rez, bassComp, ceiling;
    } const cases[] { { 44100, 1, 0, 12 }, { 44100, 0.8f, 1, 200 }, { 48000, 1, 1, 200 } };

    for (auto id : { "@QRLFKesh", "@QRLFDiode" })
    {
        for (auto const& [rate, rez, bassComp, ceiling] : cases)
        {
            for (float const output : { 4 / 7.0f, 1.0f })
            {
                FilterBench bench (
                    id, { { "Cutoff", 1 }, { "Rez", rez }, { "Bass Comp", bassComp }, { "Output", output } }, {}, rate);
                EXPECT_LT (peakOf (bench.render (noise (44100))), ceiling) << id;
                bench.render (silence (4410));
                EXPECT_LT (peakOf (bench.render (silence (441))), 1e-4) << id << " at " << rate << ", Rez " << rez;
            }
        }
    }
}

TEST (Filters, TheMatchedLaddersKeepTheirTrebleWhereTheyResonateLittle)
{
    std::tuple<char const*, float, double> const cases[] {
        { "@QRLFKesh", 0, -11.1 }, { "@QRLFKesh", 0.5f, -7.3 }, { "@QRLFDiode", 0, -16.3 }, { "@QRLFDiode", 0.5f, -2.5 }
    };

    for (auto const& [id, rez, decibels] : cases)
    {
        FilterBench bench (id, { { "Cutoff", 1 }, { "Rez", rez }, { "Output", 1 } });
        EXPECT_NEAR (toDecibels (bench.gainAt (15000)), decibels, 0.1) << id << " " << rez;
    }
}

TEST (Filters, TheLaddersSingInSilenceAtFullResonance)
{
    for (auto id : { "@TEVF", "@DIOD" })
    {
        FilterBench bench (id, { { "Cutoff", 0.7f }, { "Rez", 1 } });
        bench.render (silence (44100));
        EXPECT_GT (peakOf (bench.render (silence (512))), 0.01) << id;
    }
}

TEST (Butterworth, GlidesAllTheWayToALowCutoff)
{
    FilterBench bench ("@TRF0", { { "Rez", 0 }, { "Cutoff", 0.1f } }, {}, 192000);
    EXPECT_NEAR (toDecibels (bench.gainAt (bench.drawn().cutoffLaw().at (0.1f))), -3.01, 0.05);
}

TEST (Ota, HoldsEachSampleForItsSteps)
{
    auto const twoSamples = [] (auto kernel)
    {
        kernel.set (0.1f, 0);
        return Signal { kernel.template tick<1> (1)[0], kernel.template tick<1> (1)[0] }; // low-pass, 12 dB
    };
    auto const near = [] (Signal const& expected) { return isNear (expected, 1e-6f); };

    EXPECT_THAT (twoSamples (Vto::DualSvfWithFeedback<2, true>()), near ({ 0.08329999f, 0.3027533f }));
    EXPECT_THAT (twoSamples (Vto::DualSvfWithFeedback<4, true>()), near ({ 0.1059794f, 0.3331099f }));
}

TEST (Ota, TheSlopeChangesTheResonanceAtOnce)
{
    FilterBench switched ("@OTAF");
    switched.set (switched.filter, "12dB", 1);
    EXPECT_NEAR (switched.gainAt (640), FilterBench ("@OTAF", { { "12dB", 1 }, { "Cutoff", 0.50001f } }).gainAt (640),
                 0.01);
}

TEST (Sh101, OscillatesByItselfAtFullResonance)
{
    FilterBench bench ("@SH101F", { { "Rez", 1 } });
    EXPECT_NEAR (peakOf (bench.render (silence (22050))), 0.49, 0.05);

    bench.set (bench.filter, "Rez", 0);
    bench.render (silence (44100));
    EXPECT_LT (peakOf (bench.render (silence (256))), 1e-30);
}

TEST (Svf, ManualWeightsReplaceTheModeAsSoonAsTheyAreSwitchedOn)
{
    FilterBench bench ("@SVF", { { "Low", 0.25f } }, R"({"internalClipping":false})");
    EXPECT_NEAR (bench.settledAt (0.5f), 0.5f, 1e-4);

    auto state = stateOf (bench.filter);
    state.get ("pluginSettings").get ("manualMode") = picojson::value (true);
    bench.filter.setProgramState (state, false);
    bench.set (bench.filter, "Mode", 0.25f);
    EXPECT_NEAR (bench.settledAt (0.5f), -0.25f, 1e-4);
}

TEST (Rc, StaysStableAtALowSampleRate)
{
    EXPECT_LE (peakOf (FilterBench ("@RCSMPL", { { "Cutoff", 1 } }, {}, 8000).render (noise (512))), 1);
}

TEST (Wah, ThePedalMovesAndWidensThePeak)
{
    EXPECT_NEAR (FilterBench ("@Wah").gainAt (1701), 3.160, 2e-3);
    EXPECT_NEAR (FilterBench ("@Wah", { { "Frequency", 0 } }).gainAt (351), 16, 0.01);
    EXPECT_NEAR (FilterBench ("@Wah", { { "Low Mix", 0.5f } }).settledAt (0.5f), 0.25f, 1e-4);
}

TEST (Formant, MorphsBetweenItsVowels)
{
    // The first formant: 30 dB less 12. With two banks, 30 dB less 30, and then 30 again.
    std::tuple<float, char const*, double, double> const cases[] {
        { 0, "{}", 600, 18 },
        { 0.5f, "{}", 462.5, 18 },
        { 1, "{}", 325, 18 },
        { 1, R"({"useTwoStages":true})", 325, 30 },
    };

    for (auto const& [morph, settings, hz, decibels] : cases)
    {
        FilterBench bench ("@Formant", { { "Morph", morph } }, settings);
        EXPECT_NEAR (toDecibels (bench.gainAt (hz)), decibels, 1.5) << hz;
        EXPECT_GT (bench.gainAt (hz), 1.3 * std::max (bench.gainAt (hz * 0.9), bench.gainAt (hz * 1.1))) << hz;
    }
}

TEST (Formant, StillGlidesBetweenItsVowelsAfterABrokenSample)
{
    FilterBench bench ("@Formant");
    auto const tone = sine (110.0 / 44100, 44100, 0.5f);

    bench.render ({ NAN });
    float const before = bench.render (slice (tone, 0, 22050)).back();
    bench.set (bench.filter, "End", 0);
    EXPECT_NEAR (bench.render (slice (tone, 22050)).front(), before, 0.01);
}
} // namespace
