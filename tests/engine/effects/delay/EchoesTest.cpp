// The delays with a feedback loop: when their echoes come, and what happens to them on the way round.
#include "engine/effects/EffectCases.h"
#include "tools/support/TypeRig.h"

#include <thread>

using namespace Vto;

namespace
{
// The expected frame numbers hold at this rate only: 12024 frames are 250.5 ms here, and a change
// would move nearly all of them. Tests that need long lines use 8000 instead.
constexpr int rate = 48000;
using Echoes = std::map<int, float>; // levels by frame

// Keeps the frames whose level reaches 0.002, keyed by position. The comparison is negated so that
// a NaN, which is never less than anything, counts as an echo instead of passing for silence.
Echoes echoesIn (Signal const& samples)
{
    Echoes echoes;

    for (size_t i = 0; i < samples.size(); ++i)
        if (! (std::abs (samples[i]) < 2e-3f))
            echoes[(int) i] = samples[i];

    return echoes;
}

// Matches the complete list: an echo too many fails as surely as one missing, and an empty
// expectation demands silence. Both maps run in ascending frames, so the pairs line up one to one.
// Frames must match exactly, levels within 0.003.
void expectEchoes (Signal const& samples, Echoes const& expected)
{
    std::vector<testing::Matcher<Echoes::value_type>> each;

    for (auto const& [frame, level] : expected)
        each.push_back (testing::Pair (frame, testing::FloatNear (level, 3e-3f)));

    EXPECT_THAT (echoesIn (samples), testing::ElementsAreArray (each));
}

/** "@Delay" with echoes after 49 frames on both sides, and no filter. */
EffectSetup shortDelay (std::string const& settings, decltype (EffectSetup::values) values)
{
    values.insert (values.begin(), { { "Left delay", 0 }, { "Right delay", 0 } });
    // The extra settings are spliced in behind the last member of the object, so they must be
    // empty or begin with a comma.
    return { "@Delay", R"({"hasFilter":false,"feedbackLimit":1)" + settings + "}", values };
}

// Feeds one impulse to the left side and nothing to the right, so whatever the right side returns
// has crossed over. A time between two frames splits an echo in proportion: 1439.5 frames give two
// halves at 1439 and 1440, and 720.25 frames give 0.75 at 720 and 0.25 at 721.
TEST (Echoes, OfAnImpulseOnTheLeft)
{
    // Left ratio 0.5 stands for 0.5625, and 12024 * 0.5625 = 6763.5, hence the two halves at 6763
    // and 6764. At ratio 1 both echoes fall on frame 12024 and add up to 2. In the cross-mixed
    // cases each crossing multiplies by the feedback of one side: -0.5 * -0.5 = 0.25 at frame 147
    // by default, but -0.5 * 1 = -0.5 once "linkFeedback" is false and the right side has its own
    // value. A clipping level of -20 dB is 10^(-20/20) = 0.1.
    struct Case
    {
        EffectSetup setup;
        // Length of the rendering. Echoes beyond it are not looked for: 60 frames of a short delay
        // show the one at 49 but not the next at 98.
        int frames;
        // Left out, the right side has to stay silent.
        Echoes left, right = {};
    };

    // clang-format off
    std::vector<Case> const cases {
        { { "@ModDelay" }, 5000, { { 1439, 0.5f }, { 1440, 0.5f } } },
        { { "@ModDelay", "", { { "Left Mod", 0 } } }, 5000, { { 720, 0.75f }, { 721, 0.25f } } },
        { { "@ModDelay", "", { { "Depth", 0 }, { "Feedback", 0 }, { "Stereo Spread", 1 } } }, 6,
          { { 1, 1 }, { 5, 0.98f } }, { { 3, -0.99f } } },
        { { "@FracDelay", "", { { "Depth", 0 }, { "Feedback", 0 } } }, 6, { { 1, 1 }, { 3, -0.99f }, { 5, 0.98f } } },
        { { "@DualDelay" }, 12100, { { 6763, 0.5f }, { 6764, 0.5f }, { 12024, 1 } } },
        { { "@DualDelay", "", { { "Left ratio", 1 } } }, 12100, { { 12024, 2 } } },
        { { "@DualDelay", R"({"maxDelayTime":9000})", { { "Left ratio", 0 }, { "Feedback", 0.5f } } }, 150000,
          { { 18000, 1 }, { 144000, 1 } } },
        { { "@Delay", R"({"hasFilter":false})" }, 25000, { { 12025, 1 }, { 24050, -0.49f } } },
        { { "@Delay", "", { { "Post-Fb filter", 0.1f } } }, 13000, { { 12025, 1 } } },
        { shortDelay ("", { { "Left Enabled", 0 } }), 3, { { 1, 1 }, { 2, -0.5f } } },
        { shortDelay ("", { { "Cross-mix", 1 }, { "Feedback (R)", 1 } }), 150,
          { { 49, 1 }, { 147, 0.25f } }, { { 98, -0.5f } } },
        { shortDelay (R"(,"linkFeedback":false)", { { "Cross-mix", 1 }, { "Feedback (R)", 1 } }), 150,
          { { 49, 1 }, { 147, -0.5f } }, { { 98, -0.5f } } },
        { shortDelay (R"(,"feedbackMode":2,"linkFeedback":true)",
                      { { "Feedback (L)", 0.5f }, { "Feedback (R)", 0.5f }, { "Feedback(L>R)", 1 } }), 150,
          { { 49, 1 }, { 147, -0.5f } }, { { 98, 1 } } },
        { shortDelay (R"(,"clippingValueDB":-20)", {}), 60, { { 49, 0.1f } } },
        { shortDelay ("", { { "Input Balance", 0 }, { "Dry/Wet", 0 } }), 60, { { 0, 0.5f } } },
        { shortDelay ("", { { "Input Balance", 1 } }), 60, {}, { { 49, 0.5f } } },
    };
    // clang-format on

    for (auto const& c : cases)
    {
        SCOPED_TRACE (c.setup.describe());
        TypeBench bench (rate);
        c.setup.addTo (bench);
        auto left = impulse (c.frames), right = silence (c.frames);
        bench.render (left, right);
        expectEchoes (left, c.left);
        expectEchoes (right, c.right);
    }
}

// Finds the delay time from the last echo and compares it with the beats the effect reports. One
// beat would be 60 / 120 * 48000 = 24000 frames at 120 bpm and 19200 at 150.
TEST (Echoes, FollowTheTempo)
{
    for (auto const* type : { "@Delay", "@DualDelay" })
    {
        TypeBench bench (rate);
        auto& delay = bench.add (type, R"({"maxDelayTime":3000,"hasFilter":false})");
        // Feedback runs from -100 % to 100 %, so 0.5 is none at all. Without repeats the last echo
        // marks the full delay time, also in "@DualDelay", whose other echo comes earlier or
        // together with it. The parameter has a different name in each type.
        bench.set (delay, "Feedback" + std::string (type == std::string ("@Delay") ? " (L)" : ""), 0.5f);
        bench.set (delay, "Tempo sync", 1);
        EXPECT_EQ (textOf (delay, "Left delay", 0.5f), delay.getTempoDivisionText (0.5f));

        for (double const bpm : { 120, 150 })
        {
            bench.setTempo (bpm);
            // The new time needs a while to settle, and the line has to be empty of the previous
            // round, before an impulse can be measured.
            bench.render (silence (3 * rate));
            auto const echoes = echoesIn (bench.render (impulse (3 * rate)));
            ASSERT_FALSE (echoes.empty());
            EXPECT_NEAR (echoes.rbegin()->first, delay.getTempoSyncedBeats (0.5f) * 60 / bpm * rate, 2) << type;
        }
    }
}

// The longest division is 8 beats. At 20 bpm a beat lasts 3 s, so the echo is due after 24 s, or
// 192000 frames, and the line must be able to hold that much.
TEST (Echoes, PlayTheLongestDivisionAtTheSlowestTempo)
{
    for (auto const* type : { "@Delay", "@DualDelay" })
    {
        TypeBench bench (8000); // the line is as long in seconds at every rate
        auto& delay = bench.add (type, R"({"hasFilter":false})");
        bench.setTempo (20);
        bench.render (noise (10000)); // the switch comes in the middle of a round
        bench.set (delay, "Feedback" + std::string (type == std::string ("@Delay") ? " (L)" : ""), 0.5f);
        bench.set (delay, "Left delay", 1);
        bench.set (delay, "Tempo sync", 1);
        EXPECT_EQ (textOf (delay, "Left delay", 1), "8");

        // Longer than the 24 s of the line, so that none of the noise is left to be taken for an
        // echo.
        bench.render (silence (30 * 8000));
        auto const echoes = echoesIn (bench.render (impulse (30 * 8000)));
        ASSERT_FALSE (echoes.empty());
        EXPECT_NEAR (echoes.rbegin()->first, 24 * 8000, 2) << type;
    }
}

// With a constant input the whole line holds one value, and the output stays level wherever it is
// read. A dip therefore means that a growing delay reached a place where nothing had been
// recorded.
TEST (Echoes, DoNotDropOutWhileTheyGetLater)
{
    constexpr int second = 8000; // the line is as long in seconds at every rate

    for (auto const* type : { "@Delay", "@DualDelay" })
    {
        TypeBench bench (second);
        auto& delay = bench.add (type, R"({"hasFilter":false})");
        bench.set (delay, "Feedback" + std::string (type == std::string ("@Delay") ? " (L)" : ""), 0.5f);
        bench.setTempo (120);
        bench.set (delay, "Tempo sync", 1);
        // Ten seconds fill the line beyond the longest time needed below, which is 8 beats at 60.5
        // bpm, or about 7.9 s. The final level is the measure for the rest, as the types may
        // differ in gain.
        float const steady = bench.render (constant (0.5f, 10 * second)).back();
        // Renders on from where the last call stopped and returns the lowest output relative to
        // the steady level, so 1 means no dip.
        auto const quietest = [&] (int frames)
        {
            auto const output = bench.render (constant (0.5f, frames));
            return *std::min_element (output.begin(), output.end()) / steady;
        };

        // One jump to 8 beats, 4 s at 120 bpm, watched for 5 s.
        bench.set (delay, "Left delay", 1);
        EXPECT_GT (quietest (5 * second), 0.99f) << type;

        // 120 small steps of 0.1 s each, in which the delay grows from 4 s to nearly 8 s. Each
        // step is checked by itself, so a failure names its tempo.
        for (double bpm = 120; bpm > 60; bpm -= 0.5)
        {
            bench.setTempo (bpm);
            EXPECT_GT (quietest (second / 10), 0.99f) << type << " at " << bpm;
        }
    }
}

TEST (Echoes, HaveNoFeedbackWhereAPatchLeavesItToTheDefault)
{
    for (auto const* type : { "@FracDelay", "@Waveguide" })
    {
        TypeBench bench (rate);
        auto& delay = bench.add (type);
        // Full feedback first, so that the patch has to replace it. If the "-" entries left the
        // old value in place, the impulse would still be going round in the fourth second.
        bench.set (delay, "Feedback", 1);
        delay.setProgramState (json (R"({"parameters":["-","-","-","-","-","-","-","-","-","-"]})"), false);
        EXPECT_LT (peakOf (slice (bench.render (impulse (4 * rate, 0, 1e-3f)), 3 * rate)), 1e-6) << type;
    }
}

// The input counts its own frames, so the newest number minus the output is the current delay in
// frames, read off without searching for echoes.
TEST (Echoes, ATimeGlidesAndLeavesTheOtherSideAlone)
{
    constexpr float unit = 65536; // no line holds a sound as loud as a frame's plain number
    auto const numbers = [] (int first, int count)
    { return generate (count, [=] (int i) { return (float) (first + i) / unit; }); };

    TypeBench bench (rate);
    auto& delay = bench.add ("@ModDelay");
    bench.render (numbers (0, rate));
    bench.set (delay, "Left Mod", 0);

    // 100 ms are 4800 frames, and 4800 / (2 * pi) is about 764. After one time constant 1/e of the
    // way remains: from 1439.5 down to 720.25 the way is 719.25, so the left delay should be about
    // 720.25 + 264.6 = 984.8 frames.
    int const timeConstant = 764; // of 100 ms
    // The count goes on at the number where the first rendering ended. A gap would show up as an
    // error in the measured delay.
    auto left = numbers (rate, timeConstant), right = left;
    float const newest = left.back();
    bench.render (left, right);
    EXPECT_NEAR ((newest - left.back()) * unit, 720.25 + 719.25 / M_E, 1);
    EXPECT_NEAR ((newest - right.back()) * unit, 1439.5, 0.01);
}

TEST (Echoes, AnEffectThatAmplifiesTheirFeedbackStaysBearable)
{
    for (auto const* type : { "@FracDelay", "@ModDelay" })
    {
        TypeBench bench (rate);
        auto& delay = bench.add (type);
        bench.set (*delay.addEffect ("@Gain", {}), "Gain", 1);
        bench.set (delay, "Feedback", 1);
        EXPECT_LT (peakOf (bench.render (noise (2 * rate, 0.5f))), 200) << type;
    }
}

// A single raised frame rides on a constant offset that sets the delay: -2 gives the shortest
// time, 2 the longest, and 0 the middle, 720 of 1440 frames. The first second lets the effect
// settle; taking the offset away afterwards leaves the raised frame as the loudest.
TEST (Echoes, TheFractalDelayIsAsLongAsItsInputIsHigh)
{
    for (auto const& [offset, frames] : { std::pair { -2.0f, 1 }, { 0.0f, 720 }, { 2.0f, 1440 } })
    {
        auto input = constant (offset, 2 * rate);
        input[rate] += 0.5f;

        TypeBench bench (rate);
        EffectSetup { "@FracDelay", "", { { "Cutoff", 0.5f }, { "Feedback", 0.5f } } }.addTo (bench);
        auto const output = difference (slice (bench.render (input), rate), constant (offset, rate));
        EXPECT_NEAR (loudestFrame (output), frames, 1) << offset;
    }
}

// The captured noise is exactly one loop of 49 frames long, so round 100 starts at frame 99 * 49
// and can be compared with it frame by frame. Different noise is fed in meanwhile and must not get
// into the loop.
TEST (Echoes, CapturedSoundPassesAndThenLoopsFrozen)
{
    TypeBench bench (rate);
    auto& delay = shortDelay ("", { { "Process Mode", 0.5f } }).addTo (bench);
    auto const captured = noise (49, 5); // beyond the clipping level
    EXPECT_EQ (bench.render (captured), captured);

    bench.set (delay, "Process Mode", 1);
    EXPECT_THAT (slice (bench.render (noise (100 * 49, 1, 2)), 99 * 49), isNear (captured, 1e-2f));
}

TEST (Echoes, AreDampedByFourPoles)
{
    struct Case
    {
        float type, damping;
        double cutoff, gainThere;
    };

    // Type 0 lets the lows pass and type 1 the highs, so the frequencies for the untouched and the
    // blocked range change places below.
    for (auto const& c : { Case { 0, 0.5f, 4174, 0.0874 }, { 0, 1, 12544, 0.3192 }, { 1, 1, 73.85, 0.6375 } })
    {
        TypeBench bench (rate);
        EffectSetup {
            "@Delay", "", { { "Feedback (L)", 0.5f }, { "Filter Type", c.type }, { "Damping", c.damping } }
        }.addTo (bench);
        // Skips the first half second, in which the echo has yet to arrive and the filter to
        // settle, then divides by the level of the sine.
        auto const gainAt = [&] (double hz)
        { return levelAt (slice (bench.render (sine (hz / rate, rate, 0.2f)), rate / 2), hz / rate) / 0.2; };

        EXPECT_NEAR (gainAt (c.type == 0 ? 50 : 10000), 1, 0.01);
        EXPECT_LT (gainAt (c.type == 0 ? 23000 : 10), 0.01);
        EXPECT_NEAR (gainAt (c.cutoff), c.gainThere, 0.002) << c.cutoff;
    }
}

// Starting must leave the echoes alone, and only stopping removes them. Half a second of silence
// is longer than the 12025 frames of "@Delay", so a remnant in the line would come out.
TEST (Echoes, TheTransportClearsThemWhenAskedTo)
{
    for (auto const* type : { "@Delay", "@DualDelay", "@ModDelay", "@FracDelay" })
    {
        TypeBench bench (rate);
        bench.add (type, R"({"clearOnTransportStop":true})");
        bench.render (noise (rate / 2));
        bench.startTransport();
        EXPECT_GT (peakOf (bench.render (silence (100))), 0.1) << type;
        bench.stopTransport();
        EXPECT_EQ (peakOf (bench.render (silence (rate / 2))), 0) << type;
    }
}

// The impulse enters during the bypass and 100 frames pass before the effect returns. If the line
// went on recording, the echo due at 1439.5 comes at 1339.5 of the next rendering; otherwise
// nothing comes. "Bypass" at 0 means bypassed, at 1 active.
TEST (Echoes, ABypassedModulatedDelayKeepsRecordingWhenAskedTo)
{
    for (bool const keeps : { false, true })
    {
        TypeRig rig ("@ModDelay", fmt::format (R"({{"renderWhenBypassed":{}}})", keeps));
        rig.setSampleRate (rate);
        rig.render (rate);
        rig.set ("Bypass", 0);
        rig.render (rate / 10); // it fades out
        EXPECT_EQ (rig.render (impulse (100)), impulse (100));
        rig.set ("Bypass", 1);
        expectEchoes (rig.render (2000), keeps ? Echoes { { 1339, 0.5f }, { 1340, 0.5f } } : Echoes {});
    }
}

// The hosted gain inverts, so the sign of an echo tells how often it went through. Normally the
// first echo has passed once, giving -1, and the second twice, giving -0.5 as before. With
// "Post-Fb filter" at 1 only the way back leads through it: the first echo stays 1 and the second
// becomes -0.5 * -1 = 0.5.
TEST (Echoes, PassTheHostedEffectOnEachRoundUnlessItIsBypassed)
{
    struct Case
    {
        EffectSetup setup;
        Echoes plain, inverted;
    };

    // clang-format off
    std::vector<Case> const cases {
        { shortDelay ("", {}), { { 49, 1 }, { 98, -0.5f } }, { { 49, -1 }, { 98, -0.5f } } },
        { shortDelay ("", { { "Post-Fb filter", 1 } }), { { 49, 1 }, { 98, -0.5f } }, { { 49, 1 }, { 98, 0.5f } } },
        { { "@ModDelay", "", { { "Depth", 0 }, { "Feedback", 1 } } }, { { 1, 1 }, { 3, 0.99f } }, { { 1, 1 }, { 3, -0.99f } } },
        { { "@FracDelay", "", { { "Depth", 0 }, { "Feedback", 0 } } }, { { 1, 1 }, { 3, -0.99f } }, { { 1, 1 }, { 3, 0.99f } } },
    };
    // clang-format on

    for (auto const& c : cases)
    {
        SCOPED_TRACE (c.setup.describe());
        TypeBench bench (rate);
        c.setup.addTo (bench)
            .addEffect ("@Gain", {})
            ->setProgramState (json (R"({"pluginSettings":{"invert":true,"centerGain":0}})"), false);
        bench.reload();
        bench.render (silence (rate));

        // Looked up after the reload, so that no reference from before it is used.
        auto* delay = *bench.effects.members().begin();
        int const frames = c.plain.rbegin()->first + 1;
        expectEchoes (bench.render (impulse (frames)), c.inverted);

        bench.set (*delay->feedbackPlugin, "Bypass", 0);
        bench.render (silence (rate));
        // Empties the line, so that the plain echoes are measured without remains of the inverted
        // ones.
        delay->clearAllVoices();
        expectEchoes (bench.render (impulse (frames)), c.plain);
    }
}

TEST (Echoes, ALoopThatAmplifiesStaysWithinBounds)
{
    for (auto const* type : { "@ModDelay", "@FracDelay", "@COMB", "@Allpass" })
    {
        TypeBench bench (rate);
        auto& delay = bench.add (type);
        bench.set (delay, "Feedback", 1);
        bench.set (*delay.addEffect ("@Gain", {}), "Gain", 1);
        EXPECT_LT (peakOf (bench.render (noise (5 * rate))), 1e7f) << type;
    }
}

// One thread plays notes without pause while the other adds, replaces, deletes and reloads hosted
// effects. The output must stay finite throughout, with and without separate voices.
TEST (EchoesThreads, HostedEffectsAreExchangedWhileNotesSound)
{
    for (auto const* type : { "@Delay", "@ModDelay", "@FracDelay", "@Granulator" })
    {
        for (bool const perVoice : { false, true })
        {
            TypeRig rig (type, TypeRig::Setup { R"({"saveFrozenBuffer":true,"maxDelayTime":100})", perVoice, 2 });
            std::atomic<bool> done { false }, finite { true };
            std::atomic<int> blocks { 0 };

            std::thread audio (
                [&]
                {
                    for (; ! done; ++blocks)
                    {
                        // Even blocks press and odd blocks release. As 5 is odd, a key pressed in
                        // block n is released in block n + 5: 60 goes down in block 0 and up in
                        // block 5.
                        blocks % 2 == 0 ? rig.press (60 + blocks % 5) : rig.release (60 + blocks % 5);
                        // Once false, this stays false and no further block is rendered, but the
                        // count goes on, so the waiting loop below still ends.
                        finite = finite && isFinite (rig.render (100, 0.5f));
                    }
                });

            for (int edit = 0; edit < 36; ++edit)
            {
                // Fetched anew for each edit, because the last of every six reloads the rig.
                auto& host = rig.plugin();
                picojson::value program;

                // Six rounds of six edits, whose order matters: the deletion in case 3 needs the
                // hosted effect that the cases before it have put in place.
                switch (edit % 6)
                {
                    case 0: host.addEffect ("@Gain", {}); break;
                    case 1: host.addEffect ("@ModDelay", {})->addEffect ("@Delay", {}); break;
                    case 2:
                        for (int index = VtoEffect::firstOwnParameter; index < host.getNumParameters(); ++index)
                            host.setParameter (index, edit % 12 == 2 ? 1.0f : 0.25f);

                        host.getProgramState (program, false);
                        host.setProgramState (program, false);
                        break;
                    case 3: rig.instrument.deletePlugin (host.feedbackPlugin->getUid()); break;
                    case 4: host.addEffect ("@Granulator", {}); break;
                    default: EXPECT_TRUE (rig.reload());
                }

                // Edits in a row would keep the gate closed, and nothing would sound between them.
                for (int const before = blocks; blocks < before + 3;)
                    std::this_thread::yield();
            }

            rig.instrument.deletePlugin ("It");
            // Must come before the join, as the audio thread runs until it sees this. The result
            // is read only when that thread has ended.
            done = true;
            audio.join();
            EXPECT_TRUE (finite) << type;
        }
    }
}

TEST (Echoes, Texts)
{
    // Feedback shows 2 * 0.25 - 1 = -50 %, and the ratio lies halfway between 0.125 and 1. A
    // minimum time of 0 still reads 0.1 ms.
    expectTexts ({ { { "@Delay" }, "Left delay", 0.25f, "126 ms" },
                   { { "@Delay", R"({"maxDelayTime":2000})" }, "Right delay", 1, "2.00 s" },
                   { { "@Delay" }, "Input Balance", 0.75f, "25:75" },
                   { { "@Delay" }, "Process Mode", 0.3f, "Capture Only" },
                   { { "@Delay" }, "Feedback(L>R)", 0.25f, "-50 %" },
                   { { "@DualDelay", R"({"minDelayTime":0})" }, "Left delay", 0, "0.1 ms" },
                   { { "@DualDelay" }, "Left ratio", 0.5f, "0.562500" },
                   { { "@DualDelay" }, "Filter Type", 1, "HiPass" },
                   { { "@ModDelay" }, "Depth", 0, "1.0 ms" } });
}
} // namespace
