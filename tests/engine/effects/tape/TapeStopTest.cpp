#include "engine/TypeBench.h"
#include "engine/plugins/Links.h"
#include "tools/support/TypeRig.h"

using testing::Each;

namespace
{
/** A tape stop that is fed its own frame numbers, so that the output says where the play head is. */
struct Deck
{
    static constexpr int fade = 320; // frames at 64 kHz, in which a jump of the head fades

    explicit Deck (float rate = 64000, std::string const& settings = "{}")
        : bench (rate), tape (bench.add ("@TapeStop", settings))
    {
        play (8000);
    }

    Signal play (int frames)
    {
        now += frames;
        return bench.render (frameNumbers (now - frames, frames));
    }

    /** Tape frames for each frame of time, after that many frames. */
    float speedAfter (int frames)
    {
        auto const output = play (frames);
        return output.back() - output[output.size() - 2];
    }

    float framesBehind() { return (float) now - play (1).back(); }
    void set (std::string const& parameter, float value) { bench.set (tape, parameter, value); }
    float published (size_t index) { return dynamic_cast<Vto::VtoQmodSource&> (tape).values[index]; }

    TypeBench bench;
    Vto::VtoEffect& tape;
    int now = 0;
};

constexpr size_t speed = 0, position = 1;

int cyclesIn (Signal const& signal, size_t from, size_t to)
{
    int count = 0;
    for (size_t i = from + 1; i < to; ++i)
        count += signal[i - 1] < 0 && signal[i] >= 0;
    return count;
}

TEST (TapeStop, ShowsItsRanges)
{
    Deck deck;
    EXPECT_EQ (deck.tape.getNumParameters(), 20);
    EXPECT_EQ (textOf (deck.tape, "Stop Time", 1), "60 ms");
    EXPECT_EQ (textOf (deck.tape, "Max Rewind Speed", 1), "x10.00");
    EXPECT_EQ (textOf (deck.tape, "Max Fast Forward Speed", 0), "x1.25");
    EXPECT_EQ (textOf (deck.tape, "On Rewind End", 0.7f), "Keep Going");
}

TEST (TapeStop, TakesTypedTimesAndSpeeds)
{
    Deck deck (44100, R"({"minDelayTime":20,"maxDelayTime":8000})");

    for (auto const& [parameter, typed, shown] : { std::tuple ("Stop Time", "350 ms", "350 ms"),
                                                   { "Stop Time", "1.5s", "1.50 s" },
                                                   { "Start Time", "350", "350 ms" },
                                                   { "Start Time", "2", "2.00 s" },
                                                   { "Max Rewind Speed", "x2.5", "x2.50" },
                                                   { "Max Fast Forward Speed", "4", "x4.00" },
                                                   { "Max Fast Forward Speed", "fast", "x1.25" } })
    {
        float const value = deck.tape.getParameterValueFromText (indexOf (deck.tape, parameter), typed);
        EXPECT_EQ (textOf (deck.tape, parameter, value), shown) << typed;
    }
}

TEST (TapeStop, FadesToExactSilence)
{
    Deck deck;
    deck.set ("Stop Time", 0); // 64 frames
    EXPECT_THAT (deck.bench.render (constant (1, 200)), Each (1));

    deck.set ("Active", 1);
    auto const output = deck.bench.render (constant (1, 200));
    EXPECT_NEAR (output[31], 0.996094, 1e-6);
    EXPECT_NEAR (output[62], 0.118374, 1e-6);
    EXPECT_THAT (Signal (output.begin() + 63, output.end()), Each (0));
    EXPECT_EQ (deck.published (speed), 0);
}

TEST (TapeStop, FallsBehindByItsCurve)
{
    for (auto const& [linear, behind] : { std::pair (1.0f, 31.5), std::pair (0.0f, 15.504) })
    {
        Deck deck;
        deck.set ("Stop Time", 0);
        deck.set ("Linear Mode", linear);
        deck.set ("Active", 1);
        double const playedFrame = deck.play (63).back() / 0.118374;
        EXPECT_NEAR (deck.now - 1 - playedFrame, behind, 0.05);
    }
}

// The longest stop of the product at every rate: where a float for the head's place would make the pitch wander.
TEST (TapeStop, ALongStopAndStartKeepTimeAndPitchAtEveryRate)
{
    for (int rate : { 44100, 96000, 192000 })
    {
        SCOPED_TRACE (rate);
        auto const second = (size_t) rate;
        Deck deck ((float) rate, R"({"maxDelayTime":8000})");

        deck.set ("Active", 1);
        auto const stop = deck.bench.render (sine (440.0 / rate, 9 * rate));
        deck.set ("Active", 0);
        auto const tone = sine (440.0 / rate, 10 * rate), start = deck.bench.render (tone);

        for (size_t s = 0; s < 8; ++s)
        {
            double const slowing = (s + 0.5) / 8;
            EXPECT_NEAR (cyclesIn (stop, s * second, (s + 1) * second), 440 * (1 - slowing), 1.5);
            EXPECT_NEAR (cyclesIn (start, s * second, (s + 1) * second), 440 * slowing, 1.5);
        }

        auto const lastSound = std::find_if (stop.rbegin(), stop.rend(), [] (float x) { return x != 0; });
        EXPECT_NEAR ((double) (stop.rend() - lastSound), 8.0 * rate, 3);
        EXPECT_TRUE (std::equal (tone.begin() + 9 * rate, tone.end(), start.begin() + 9 * rate));
    }
}

TEST (TapeStop, SoundsTheSameInPiecesOfAnyLengthAndNeverClicks)
{
    auto const perform = [] (int longestPiece, float wet = 1)
    {
        TypeBench bench;
        auto& tape = bench.add ("@TapeStop");
        bench.set (tape, "Dry/Wet", wet);
        auto const tone = sine (0.005, 16000);
        Signal output;

        // Caught half-way, let go again, stopped fully, started fully.
        int from = 0;
        for (int to : { 1050, 2500, 3000, 7050, 16000 })
        {
            auto const part = bench.render (Signal (tone.begin() + from, tone.begin() + to), longestPiece);
            output.insert (output.end(), part.begin(), part.end());
            bench.set (tape, "Active", 1 - tape.getParameter (indexOf (tape, "Active")));
            from = to;
        }
        return output;
    };

    auto const output = perform (128);
    EXPECT_EQ (perform (1), output);
    EXPECT_EQ (perform (37), output);

    for (float wet : { 1.0f, 0.5f, 0.0f })
    {
        auto const mixed = perform (128, wet);
        EXPECT_EQ (mixed[7000], 0);

        for (size_t i = 1; i < mixed.size(); ++i)
            ASSERT_LT (std::abs (mixed[i] - mixed[i - 1]), 0.04f) << wet << " at " << i;
    }
}

TEST (TapeStop, RewindsToTheEndAndWindsBackToTheLiveSignal)
{
    Deck deck; // 3840 frames of tape
    deck.set ("Max Rewind Speed", 1);
    deck.set ("Rewind", 1);
    EXPECT_NEAR (deck.speedAfter (100), -10, 1e-2);
    EXPECT_EQ (deck.published (speed), 0);

    EXPECT_EQ (deck.play (1000).back(), 0);
    EXPECT_EQ (deck.published (position), 1);

    deck.set ("Rewind", 0);
    EXPECT_NEAR (deck.speedAfter (Deck::fade + 2), 1, 1e-2);
    EXPECT_NEAR (deck.framesBehind(), 3839, 1);
    EXPECT_EQ (deck.published (speed), 1);

    deck.set ("Max Fast Forward Speed", 1);
    deck.set ("Fast Forward", 1);
    EXPECT_NEAR (deck.speedAfter (100), 12, 1e-2);

    deck.play (1000);
    EXPECT_EQ (deck.framesBehind(), 0);
    EXPECT_EQ (deck.published (position), 0);
}

TEST (TapeStop, PassesFromAnyMotionToAnyOtherWithoutAClick)
{
    using Move = std::pair<char const*, float>;
    Move const stop { "Active", 1 }, start { "Active", 0 }, rewind { "Rewind", 1 }, letGo { "Rewind", 0 },
        forward { "Fast Forward", 1 }, keepGoing { "On Rewind End", 0.67f }, playDelayed { "On Rewind End", 1 };

    for (auto const& moves : std::vector<std::vector<Move>> {
             { rewind, stop, start },
             { stop, rewind, letGo, start, rewind, forward },
             { stop, start, rewind, letGo, stop, start, forward },
             { keepGoing, rewind, rewind, playDelayed, rewind, forward },
             { { "Dry/Wet", 0.3f }, rewind, stop, rewind, start },
             { { "Hysteresis", 0.4f }, stop, start, { "Saturate", 1 }, keepGoing, rewind, rewind },
             { { "Record Mode", 0 }, stop, start, stop, { "Record Mode", 1 }, start, keepGoing, rewind, rewind },
             { { "Record Mode", 0.5f }, rewind, { "Record Mode", 0 }, letGo, rewind, letGo, stop } })
    {
        // Half a second of tape, which the tone does not fit.
        constexpr int frames = 5003, warmUp = 31 * 1009;
        TypeBench bench;
        auto& tape = bench.add ("@TapeStop", R"({"maxDelayTime":500,"maxRevSpeed":4})");
        auto const tone = sine (0.001, warmUp + frames * (int) moves.size(), 0.5f);
        bench.set (tape, "Stop Time", 0.1f);
        bench.set (tape, "Start Time", 0.1f);
        bench.set (tape, "Max Rewind Speed", 1);
        float before = bench.render (slice (tone, 0, warmUp)).back(), step = before - tone[warmUp - 2];

        int at = warmUp;

        for (auto const& [parameter, value] : moves)
        {
            bench.set (tape, parameter, value);

            for (float const now : bench.render (slice (tone, at, at + frames)))
            {
                float const stepBefore = std::exchange (step, now - std::exchange (before, now));
                ASSERT_TRUE (std::abs (step) < 0.04f && std::abs (step - stepBefore) < 0.01f)
                    << parameter << " as move " << (at - warmUp) / frames << " after " << moves.front().first;
            }

            at += frames;
        }
    }
}

// The head that was there plays on while it fades, so even bright music at full scale has no peak of its own making.
TEST (TapeStop, NoChangeOfMotionIsLouderThanTheMusic)
{
    using Move = std::pair<char const*, float>;
    std::vector<Move> const moves {
        { "Active", 1 },      { "Rewind", 1 },       { "Rewind", 0 },          { "Active", 0 },
        { "Record Mode", 0 }, { "Active", 1 },       { "Active", 0 },          { "On Rewind End", 0.67f },
        { "Rewind", 1 },      { "Fast Forward", 1 }, { "the host's halt", 0 }, { "Rewind", 0 },
        { "Rewind", 1 }
    };

    auto const perform = [&] (int framesForEach, int longestPiece)
    {
        constexpr int lengthOfTape = 22050;
        TypeBench bench;
        auto& tape = bench.add ("@TapeStop", R"({"maxDelayTime":500,"maxRevSpeed":4,"clearOnTransportStop":true})");
        auto const music = noise (lengthOfTape + framesForEach * (int) moves.size());
        auto heard = bench.render (slice (music, 0, lengthOfTape), longestPiece);

        for (auto const& [parameter, value] : moves)
        {
            if (parameter == std::string ("the host's halt"))
                bench.stopTransport();
            else
                tape.setParameter (indexOf (tape, parameter), value);

            auto const from = (int) heard.size();
            auto const next = bench.render (slice (music, from, from + framesForEach), longestPiece);
            heard.insert (heard.end(), next.begin(), next.end());
        }
        return heard;
    };

    for (int frames : { 22050, 5003, 150 }) // the last within a fade
    {
        auto const heard = perform (frames, 128);
        EXPECT_LE (peakOf (heard), 1.0001f) << frames;
        EXPECT_EQ (heard, perform (frames, 37)) << frames;
    }
}

TEST (TapeStop, ATapeThatIsFarBehindSlowsDownLikeAnyOther)
{
    constexpr int second = 44100;
    auto const tone = sine (1000.0 / second, 4 * second);

    for (int framesBack : { second * 3 / 8, 2 * second }) // 3/4 of the tape, and to its end
    {
        TypeBench bench;
        auto& tape = bench.add ("@TapeStop", R"({"maxDelayTime":1000})");
        bench.render (tone);
        bench.set (tape, "Rewind", 1);
        bench.render (slice (tone, 0, framesBack));
        bench.set (tape, "Rewind", 0);
        bench.render (slice (tone, 0, second / 10));
        bench.set (tape, "Active", 1);
        auto const stop = bench.render (slice (tone, 0, second));

        for (size_t quarter = 0; quarter < 4; ++quarter)
            EXPECT_NEAR (cyclesIn (stop, quarter * second / 4, (quarter + 1) * second / 4),
                         250 * (1 - (quarter + 0.5) / 4), 3)
                << quarter << " of " << framesBack;
    }
}

TEST (TapeStop, ATapeThatIsCaughtHalfWayGoesOnAtItsSpeed)
{
    constexpr int second = 44100, moment = second / 50;
    auto const tone = sine (2000.0 / second, 3 * second);

    for (bool starts : { false, true })
    {
        TypeBench bench;
        auto& tape = bench.add ("@TapeStop", R"({"maxDelayTime":1000})");
        bench.set (tape, "Linear Mode", 0);
        bench.render (tone);
        bench.set (tape, "Active", 1);

        if (starts)
        {
            bench.render (tone);
            bench.set (tape, "Active", 0);
        }

        auto const before = bench.render (slice (tone, 0, second / 2));
        bench.set (tape, "Active", starts);
        auto const after = bench.render (slice (tone, second / 2, second / 2 + moment));

        EXPECT_NEAR (cyclesIn (after, 0, moment), cyclesIn (before, before.size() - moment, before.size()), 3)
            << starts;
    }
}

// Where nothing erases the old sound, a tape that only seems live would play it.
TEST (TapeStop, StaysLiveOnceTheLiveSignalIsHeard)
{
    using Move = std::pair<char const*, float>;

    for (auto const& moves : std::vector<std::vector<Move>> {
             { { "Fast Forward", 1 }, { "Fast Forward", 0 } },
             { { "On Fast Forward End", 1 }, { "Fast Forward", 1 } },
             { { "Rewind", 1 }, { "Fast Forward", 1 } },
             { { "Active", 1 }, { "Rewind", 1 }, { "Active", 0 }, { "Rewind", 0 } },
             { { "Active", 1 }, { "Active", 0 }, { "Fast Forward", 1 }, { "Fast Forward", 0 } } })
    {
        Deck deck;
        deck.set ("Record Mode", 0);

        for (auto const& [parameter, value] : moves)
        {
            deck.set (parameter, value);
            deck.play (4000);
        }

        deck.play (40000); // what sounds on after a start
        EXPECT_EQ (deck.framesBehind(), 0) << moves.front().first << " of " << moves.size();
    }
}

// A frame that is heard twice, or left out, ticks in a bright sound.
TEST (TapeStop, LeavesTheLiveSignalWithTheNextFrameOrTheOneBefore)
{
    for (auto const& [parameter, behind] : { std::pair ("Active", 0.0f), { "Rewind", 2.0f } })
    {
        Deck deck;
        deck.set (parameter, 1);
        EXPECT_NEAR (deck.framesBehind(), behind, 0.01) << parameter;
    }
}

TEST (TapeStop, WindsFromTheLiveSignalRightAfterAStart)
{
    Deck deck;
    deck.set ("Active", 1);
    deck.play (4000);
    deck.set ("Active", 0);
    deck.play (4000);

    deck.set ("Rewind", 1);
    deck.play (100);
    deck.set ("Rewind", 0);
    deck.play (Deck::fade);
    EXPECT_NEAR (deck.framesBehind(), 200, 2);
}

TEST (TapeStop, AWindingSwitchGoesOutWhenItsWindHasEnded)
{
    struct Case
    {
        char const* parameter;
        float rewindEnd;
        bool stops, goesOut;
    };

    for (auto const& c : { Case { "Fast Forward", 0, false, true }, Case { "Rewind", 1, false, true },
                           Case { "Rewind", 0.33f, false, true }, Case { "Rewind", 0.67f, false, false },
                           Case { "Rewind", 0, false, false }, Case { "Rewind", 0, true, true } })
    {
        TypeRig rig ("@TapeStop");
        rig.set ("On Rewind End", c.rewindEnd);
        rig.set (c.parameter, 1);
        rig.render (rig.rate);
        rig.set ("Active", c.stops);
        rig.render (rig.rate);
        std::this_thread::sleep_for (std::chrono::milliseconds (110));
        rig.idle();
        EXPECT_EQ (rig.plugin().getParameter (indexOf (rig.plugin(), c.parameter)), ! c.goesOut)
            << c.parameter << " " << c.rewindEnd;
    }
}

TEST (TapeStop, TheStopSwitchGoesOutWhenAWindHasLedBackToTheLiveSignal)
{
    for (auto const& [wind, isLive] : { std::pair ("Fast Forward", true), { "Rewind", false } })
    {
        TypeRig rig ("@TapeStop");
        for (auto const* parameter : { "Active", wind })
        {
            rig.set (parameter, 1);
            rig.render (rig.rate);
        }

        std::this_thread::sleep_for (std::chrono::milliseconds (110));
        rig.idle();
        EXPECT_EQ (rig.plugin().getParameter (indexOf (rig.plugin(), "Active")), ! isLive) << wind;
        EXPECT_EQ (rig.settled (0.5f), isLive ? 0.5f : 0) << wind;
    }
}

TEST (TapeStop, ASwitchThatIsPressedAsOthersGoOutStaysOn)
{
    TypeRig rig ("@TapeStop");
    rig.set ("Fast Forward", 1);
    rig.render (rig.rate);
    std::this_thread::sleep_for (std::chrono::milliseconds (110));

    int const rewind = indexOf (rig.plugin(), "Rewind");
    rig.plugin().setParameter (rewind, 1); // the tape hears of it at the next tick
    rig.idle();
    EXPECT_EQ (rig.plugin().getParameter (rewind), 1);
}

TEST (TapeStop, EveryEndingGoesOnEvenWhenTheHeadOutrunsTheTape)
{
    for (auto const* settings : { R"({"maxDelayTime":0})", R"({"maxDelayTime":1,"maxRevSpeed":500,"maxFFSpeed":500})" })
    {
        for (int ending = 0; ending < 12; ++ending)
        {
            Deck deck (44100, settings);
            deck.set ("On Rewind End", (float) (ending % 4) / 3);
            deck.set ("On Fast Forward End", (float) (ending / 4) / 2);

            for (auto const* parameter : { "Max Rewind Speed", "Max Fast Forward Speed", "Fast Forward", "Rewind" })
            {
                deck.set (parameter, 1);
                float const output = deck.play (1000).back();
                EXPECT_TRUE (output == 0 || std::abs (output - (float) deck.now) <= 45) << settings << ending;
            }
        }
    }
}

TEST (TapeStop, AStopOutOfAFastForwardIsNoLouderThanTheTape)
{
    Deck deck;
    deck.set ("On Fast Forward End", 1);
    deck.set ("Max Fast Forward Speed", 1);
    deck.set ("Rewind", 1);
    deck.bench.render (constant (1, 100));
    deck.set ("Rewind", 0);
    deck.set ("Fast Forward", 1);
    deck.bench.render (constant (1, 8000));

    deck.set ("Active", 1);
    auto const output = deck.bench.render (constant (1, 3900));
    EXPECT_THAT (output, Each (testing::AllOf (testing::Ge (0), testing::Le (1))));
    EXPECT_EQ (output.back(), 0);
}

TEST (TapeStop, AStopOutlivesAWindThatEndsWithIt)
{
    // Under way, and standing at the end of the tape.
    for (auto const& [wind, frames] : { std::pair ("Rewind", 100), { "Rewind", 4000 }, { "Fast Forward", 100 } })
    {
        Deck deck;
        deck.set (wind, 1);
        deck.play (frames);

        deck.set ("Active", 1);
        deck.set (wind, 0);
        EXPECT_EQ (deck.play (4000).back(), 0) << wind << " " << frames;

        deck.set (wind, 1);
        deck.play (10);
        deck.set (wind, 0);
        EXPECT_NE (deck.play (10).back(), 0) << wind << " " << frames;
    }
}

TEST (TapeStop, LetsGoOfThePastWhenTheHostStopsOrStarts)
{
    Deck deck (64000, R"({"clearOnTransportStart":true,"clearOnTransportStop":true})");
    auto const stop = [&] { deck.bench.stopTransport(); };
    auto const start = [&] { deck.bench.startTransport(); };

    // What stands before the first frame of the song is not heard in it; when the host stops, the track may go on.
    for (auto const& [event, fade] : { std::pair<std::function<void()>, int> (stop, Deck::fade), { start, 0 } })
    {
        deck.set ("Rewind", 1);
        deck.play (1000);
        deck.set ("Rewind", 0);
        deck.play (200);
        EXPECT_GT (deck.framesBehind(), 500);

        event();
        deck.play (fade);
        EXPECT_EQ (deck.framesBehind(), 0);

        deck.set ("Active", 1);
        deck.play (200);
        event();
        deck.play (fade);
        EXPECT_THAT (deck.play (200), Each (0)); // without a brake

        deck.set ("Active", 0);
        deck.play (8000);
    }
}

// A song begins with what its automation says, not with a fade from what was set at its end.
TEST (TapeStop, AnEmptyTapeIsRecordedInANewWayFromItsFirstFrame)
{
    TypeBench bench;
    auto& tape = bench.add ("@TapeStop", R"({"clearOnTransportStart":true})");
    bench.render (constant (1, 1000));
    tape.transportStarted();
    bench.set (tape, "Record Mode", 0);
    bench.render (constant (1, 1000));

    bench.set (tape, "On Rewind End", 0.67f);
    bench.set (tape, "Rewind", 1);
    bench.render (constant (1, 500)); // a fade
    EXPECT_THAT (bench.render (constant (1, 8000)), Each (0));
}

// A host may say that its song stands right after the tape was activated.
TEST (TapeStop, AnEmptyTapeBeginsWithAFadeAlsoWhenTheHostStopsBefore)
{
    TypeBench bench;
    auto& tape = bench.add ("@TapeStop", R"({"clearOnTransportStop":true})");
    tape.transportStopped();
    bench.tick();
    bench.render (constant (1, 500));

    bench.set (tape, "Rewind", 1);
    float before = 1;
    for (float const now : bench.render (constant (1, 1000)))
        ASSERT_LT (std::abs (now - std::exchange (before, now)), 0.02f);
    EXPECT_EQ (before, 0);
}

// As for a note whose modulation holds the switch: it would begin with a burst.
TEST (TapeStop, AFreshTapeThatWindsAtOnceLetsNothingThrough)
{
    TypeBench bench;
    auto& tape = bench.add ("@TapeStop");
    bench.set (tape, "Rewind", 1);
    EXPECT_LT (peakOf (bench.render (slice (sine (0.01, 8000), 1))), 0.1);
}

TEST (TapeStop, ANoteBeginsRunningWhateverTheSwitchSays)
{
    TypeRig rig ("@TapeStop", TypeRig::Setup { {}, true });
    rig.set ("Active", 1);
    rig.press (69);
    rig.render (8000);
    EXPECT_THAT (rig.render (100), testing::Contains (testing::Ne (0)));
}

TEST (TapeStop, RecordsByItsMode)
{
    struct Case
    {
        float mode, hysteresis, saturate, input, onTape;
    };
    constexpr int loop = 3840;

    for (auto const& c : { Case { 1, 0, 0, 1, 1 }, Case { 1, 0.25f, 0, 1, 0.875f }, Case { 0.5f, 0, 0, 1, 4.0f / 3 },
                           Case { 0.5f, 0, 0, 0.5f, 1 }, Case { 0.5f, 0, 1, 2, 1 }, Case { 0, 0, 0, 1, 0.5f },
                           Case { 1, 0, 0, NAN, 0 } })
    {
        Deck deck;
        deck.bench.render (constant (0.5f, loop));
        deck.set ("Record Mode", c.mode);
        deck.set ("Hysteresis", c.hysteresis);
        deck.set ("Saturate", c.saturate);
        deck.bench.render (constant (c.input, loop));

        deck.set ("Rewind", 1);
        EXPECT_NEAR (deck.bench.render (constant (0, Deck::fade + 2)).back(), c.onTape, 1e-6)
            << c.mode << " " << c.input;
    }
}

TEST (TapeStop, OverdubbedForHoursTheTapeSaturates)
{
    Deck deck;
    deck.set ("Record Mode", 0.5f);
    deck.bench.render (constant (0.48f, 100 * 3840));
    deck.set ("Rewind", 1);
    auto const output = deck.bench.render (constant (0.48f, 1000));
    EXPECT_THAT (output, Each (testing::Le (2)));
    EXPECT_GT (output.back(), 1);
}

TEST (TapeStop, ANewRateBringsAnEmptyTapeOfTheSameDuration)
{
    Deck deck;
    deck.set ("Active", 1);
    deck.play (100);
    deck.set ("Active", 0);
    deck.bench.setSampleRate (128000);
    EXPECT_EQ (deck.framesBehind(), 0);

    deck.set ("Rewind", 1);
    EXPECT_EQ (deck.play (1920).back(), 0);
    EXPECT_NEAR (deck.published (position), 0.5, 1e-3);
}
} // namespace
