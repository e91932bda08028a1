/*
 * Plays clicks, noise and tones into two reverbs and judges the tails by onset, level, decay,
 * correlation and clicks. Most tests build a bench at 48 kHz, set values by name and take the
 * response to a click, or change a knob between two renders while the tail still sounds. A new
 * room for the matrix reverb arrives later than the knob that asks for it, so those tests wait in
 * real time and let the bench idle before they listen. The model that computes the room is also
 * tested by itself, with random positions, and the last test changes rooms while another thread
 * renders.
 */
#include "engine/effects/EffectCases.h"
#include "engine/effects/reverb/RoomModel.h"

#include <set>
#include <thread>

using namespace Vto;

namespace
{
constexpr int rate = 48000;

/** Both sides' answer to a click, once the lines that a change has muted are open again. */
std::array<Signal, 2> responseOf (TypeBench& bench, int frames = rate)
{
    bench.render (silence (rate / 4));
    std::array sides { impulse (frames), impulse (frames) };
    bench.render (sides[0], sides[1]);
    return sides;
}

// Builds a bench of its own for each call, so no tail from an earlier response can leak in. Only
// the left side is returned.
Signal responseOf (EffectSetup const& setup, int frames = rate)
{
    TypeBench bench (rate);
    setup.addTo (bench);
    return responseOf (bench, frames)[0];
}

int onsetOf (Signal const& x)
{
    // Compares with exact zero, so even the faintest sample counts. For a silent signal the result
    // is its length.
    return (int) (std::find_if (x.begin(), x.end(), [] (float v) { return v != 0; }) - x.begin());
}

double decibelsLostInHalfASecond (Signal const& x)
{
    // Compares the second half second with the third, so x needs at least 1.5 * rate frames. A
    // decay of 60 dB in T seconds loses 30 / T dB here.
    return toDecibels (rmsOf (slice (x, rate / 2, rate)) / rmsOf (slice (x, rate, 3 * rate / 2)));
}

void letTheRoomFollow (TypeBench& bench)
{
    // This waits in real time, since rendering more frames does not make the clock go faster.
    std::this_thread::sleep_for (std::chrono::milliseconds (110));
    bench.idle();
}

TEST (WendleReverb, BeginsWithItsEarlyTapsBehindThePreDelay)
{
    // The early taps start after 20 ms and the pre-delay reaches 250 ms. At 48000 a value of 0.5
    // gives 960 + 6000 = 6960 frames, and at 64000 a value of 1 gives 1280 + 16000 = 17280.
    for (auto const& [sampleRate, preDelay, left] :
         { std::tuple (48000, 0.0f, 960), { 48000, 0.5f, 6960 }, { 64000, 1, 17280 } })
    {
        TypeBench bench ((float) sampleRate);
        EffectSetup { "@WDLVB", {}, { { "PreDelay", preDelay } } }.addTo (bench);
        EXPECT_EQ (onsetOf (responseOf (bench)[0]), left);
    }
}

TEST (WendleReverb, FallsBySixtyDecibelsInItsDecayTimeAndFasterAboveWhenDamped)
{
    auto const tail = [] (float seconds, float damping)
    {
        // The knob runs from 0.1 to 10 s, so the wanted time is turned back into its value: 5 s
        // becomes 4.9 / 9.9 = 0.495.
        return responseOf (
            { "@WDLVB", {}, { { "DecayTime", (seconds - 0.1f) / 9.9f }, { "Damping", damping }, { "HiCut", 1 } } },
            2 * rate);
    };

    EXPECT_NEAR (decibelsLostInHalfASecond (tail (1, 0)), 30, 2);
    // Five seconds for 60 dB is 6 dB in half a second, and one second is 30 dB.
    EXPECT_NEAR (decibelsLostInHalfASecond (tail (5, 0)), 6, 0.5);

    auto const bright = slice (tail (5, 0), rate), damped = slice (tail (5, 1), rate);
    // At 48 kHz 0.25 cycles per frame is 12 kHz, where damping has to take away nine tenths or
    // more. At 0.002, which is 96 Hz, it may change the level by 5 % at most.
    EXPECT_LT (levelAt (damped, 0.25), 0.1 * levelAt (bright, 0.25));
    EXPECT_NEAR (levelAt (damped, 0.002) / levelAt (bright, 0.002), 1, 0.05);
}

TEST (WendleReverb, HoldsNothingThatALongerDecayMakesLouder)
{
    TypeBench bench (rate);
    auto& reverb =
        EffectSetup { "@WDLVB", {}, { { "Dry/Wet", 1 }, { "DecayTime", 0 }, { "Density", 1 } } }.addTo (bench);
    float const loudest = peakOf (bench.render (noise (rate)));
    // The input stops as the decay goes from its shortest to its longest, so a peak above the
    // earlier one could only come from something stored inside.
    bench.set (reverb, "DecayTime", 1);
    EXPECT_LT (peakOf (bench.render (silence (rate))), loudest);
}

TEST (WendleReverb, KeepsItsTailWhenDensityRises)
{
    auto const tailWith = [] (float density)
    {
        TypeBench bench (rate);
        auto& reverb =
            EffectSetup { "@WDLVB", {}, { { "Dry/Wet", 1 }, { "DecayTime", 1 }, { "Density", 0 } } }.addTo (bench);
        bench.render (noise (rate));
        // With 0 this changes nothing, which makes that call the reference for the one with 1.
        bench.set (reverb, "Density", density);
        return toDecibels (rmsOf (slice (bench.render (silence (2 * rate)), rate)));
    };

    EXPECT_NEAR (tailWith (1), tailWith (0), 3);
}

TEST (Reverbs, AreWideAndFallSilentWithTheTransportWhenAskedTo)
{
    for (auto const* type : { "@WDLVB", "@MVERB" })
    {
        SCOPED_TRACE (type);
        TypeBench bench (rate);
        bench.add (type, R"({"clearOnTransportStop":true})");

        auto const [left, right] = responseOf (bench);
        // The first quarter second is left out, so only the later tail is compared between the
        // sides.
        EXPECT_LT (std::abs (correlation (slice (left, rate / 4), slice (right, rate / 4))), 0.7);

        bench.startTransport();
        // The tail has to be sounding still before the stop, or the exact silence after it would
        // prove nothing.
        EXPECT_GT (peakOf (bench.render (silence (1000))), 0);
        bench.stopTransport();
        EXPECT_EQ (peakOf (bench.render (silence (rate))), 0);
    }
}

TEST (Reverbs, NeverGrowUnderAnLfo)
{
    EffectSetup const matrix { "@MVERB", {}, { { "Dry/Wet", 1 }, { "Decay Time", 1 }, { "HF Damping", 0 } } };
    EffectSetup const wendle { "@WDLVB", {}, { { "Dry/Wet", 1 }, { "DecayTime", 1 }, { "Damping", 0 } } };

    // Each entry gives the number of 128-frame blocks between two flips of the knob. 7500 blocks
    // are 20 s, so a knob that adds a little energy at each flip has hundreds of flips to build it
    // up.
    for (auto const& [setup, knob, ticks] :
         { std::tuple (matrix, "Diffusion", 3), { matrix, "HF Damping", 21 }, { wendle, "Density", 13 } })
    {
        TypeBench bench (rate);
        auto& reverb = setup.addTo (bench);
        bench.render (noise (rate, 0.3f));
        Signal tail;

        for (int cycle = 0; cycle < 7500 / ticks; ++cycle)
        {
            bench.set (reverb, knob, (float) (cycle % 2));
            tail = bench.render (silence (128 * ticks));
        }
        // Only the last stretch is judged, after all the flips.
        EXPECT_LT (peakOf (tail), 2) << knob;
    }
}

TEST (Reverbs, ShowTheirValues)
{
    expectTexts ({ { { "@WDLVB" }, "PreDelay", 0.5f, "125 ms" },
                   { { "@WDLVB" }, "DecayTime", 1, "10.00 s" },
                   { { "@WDLVB" }, "LowCut", 0.5f, "52 Hz" },
                   { { "@WDLVB" }, "HiCut", 0.5f, "2.03 kHz" },
                   { { "@MVERB" }, "Mic D/U", 0.25f, "-50 %" } });
}

TEST (RoomModel, KeepsEveryTapInsideItsLineAndScattersByItsOwnGenerator)
{
    // The fixed seed gives the same 500 rooms in each run.
    std::mt19937 random (1);
    auto const axes = [&]
    {
        auto const draw = [&] { return (float) (random() % 5) / 4; }; // walls, middles and coincidences are frequent
        return std::array { draw(), draw(), draw() };
    };

    for (int i = 0; i < 500; ++i)
    {
        auto const room = computeRoom ({ axes()[0], axes(), axes(), axes() });
        std::set<std::array<float, 2>> directions;

        for (auto const& line : room.lines)
        {
            ASSERT_TRUE (std::isfinite (line.gain) && line.injectDelay >= 0 && line.tapOffset >= 1);
            // The taps need about 50 frames of room beyond them in the line, whatever the
            // positions.
            ASSERT_GE (line.length, line.injectDelay + line.tapOffset + 49.9f);
            ASSERT_LT (line.length, 1 << 17);
            directions.insert (line.arrival.delays);
        }
        // Positions that coincide must still give sixteen different pairs of arrival delays.
        ASSERT_EQ (directions.size(), 16u);
    }

    // The first line is as long as the room is wide, less one draw of the generator and plus the next.
    auto const room = computeRoom ({ 1, { 1, 1, 1 }, { 0.5f, 0.2f, 0.1f }, { 0.4f, 0.5f, 0.1f } });
    // The expected length is about 6036.72. The two draws are written out, so a different
    // generator, seed or order of draws fails here.
    EXPECT_NEAR (room.lines[0].length, 6000 + 50 * (62665 - 14539) / 65536.0, 0.01);
}

TEST (MatrixReverb, DryIsTheInputAndItsLevelsFollowOnlyDryWet)
{
    TypeBench bench (rate);
    auto& reverb = EffectSetup { "@MVERB", {}, { { "Dry/Wet", 0 } } }.addTo (bench);
    auto const [left, right] = responseOf (bench);
    EXPECT_EQ (left, impulse (rate));
    EXPECT_EQ (right, impulse (rate));

    bench.set (reverb, "Dry/Wet", 0.25f);
    // "Wet Level" is set last and still reads 0.25 below, because "Dry/Wet" decides both levels: 1
    // - 0.25 dry and 0.25 wet.
    bench.set (reverb, "Wet Level", 1);
    EXPECT_EQ (reverb.getParameter (indexOf (reverb, "Dry Level")), 0.75f);
    EXPECT_EQ (reverb.getParameter (indexOf (reverb, "Wet Level")), 0.25f);
}

TEST (MatrixReverb, StandsInTheMiddleAtAboutTheLevelOfItsInput)
{
    TypeBench bench (rate);
    bench.add ("@MVERB");
    Signal const input = noise (4 * rate, 0.25f);
    Signal left = input, right = input;
    bench.render (left, right);
    EXPECT_NEAR (toDecibels (rmsOf (left) / rmsOf (right)), 0, 1);
    EXPECT_NEAR (toDecibels (rmsOf (left) / rmsOf (input)), -3, 1);
}

TEST (MatrixReverb, DecaysAsItsKnobsSayAndNeverGrows)
{
    auto const tail = [] (float decay, float color, float diffusion = 1)
    {
        return responseOf ({ "@MVERB",
                             {},
                             { { "Dry/Wet", 1 },
                               { "HF Damping", 0 },
                               { "Decay Time", decay },
                               { "Color", color },
                               { "Diffusion", diffusion } } },
                           2 * rate);
    };

    // With no decay the wet signal is exactly silent. At full decay without damping or color it
    // must hold its level, also at half diffusion.
    EXPECT_EQ (peakOf (tail (0, 0)), 0);
    EXPECT_NEAR (decibelsLostInHalfASecond (tail (1, 0)), 0, 1.5);
    EXPECT_NEAR (decibelsLostInHalfASecond (tail (1, 0, 0.5f)), 0, 1.5);
    EXPECT_GT (decibelsLostInHalfASecond (tail (0.2f, 0)), 10);
    EXPECT_GT (decibelsLostInHalfASecond (tail (1, 1)), 1.5);

    // The many passes of a small room bring out the few signals that "Color" favours.
    TypeBench bench (rate);
    EffectSetup {
        "@MVERB", {}, { { "Room Size", 0.05f }, { "Decay Time", 1 }, { "Color", 0.5f }, { "HF Damping", 0 } }
    }.addTo (bench);
    // The small room has to be in place before the click, or the response would still be that of
    // the old one.
    letTheRoomFollow (bench);
    EXPECT_GT (decibelsLostInHalfASecond (responseOf (bench, 2 * rate)[0]), 0);
}

TEST (MatrixReverb, ShelvesReachHalfTheirGainAtTheirFrequencies)
{
    // This is the reference for the shelves. Dividing by it cancels the colour of the room itself
    // and leaves the gain of the shelf.
    auto const flat = responseOf ({ "@MVERB", {}, { { "Dry/Wet", 1 }, { "Decay Time", 0.01f } } }, 2 * rate);

    for (auto const& [knob, value, hz, decibels] :
         { std::tuple ("Bass EQ", 1.0f, 50.0, 9), { "Treble EQ", 1, 8000, 9 }, { "Treble EQ", 0, 8000, -24 } })
    {
        auto const shaped =
            responseOf ({ "@MVERB", {}, { { "Dry/Wet", 1 }, { "Decay Time", 0.01f }, { knob, value } } }, 2 * rate);
        auto const gainOf = [cycles = hz / rate] (Signal x)
        {
            // x is a copy, so the responses of the caller keep their length.
            x.insert (x.begin(), x.size(), 0.0f); // into the middle of the window
            return levelAt (x, cycles);
        };
        EXPECT_NEAR (toDecibels (gainOf (shaped) / gainOf (flat)), decibels, 0.5) << knob;
    }
}

TEST (MatrixReverb, SoundsAfterEditsAsItDoesAfterLoadingThem)
{
    TypeBench bench (rate);
    auto& reverb = EffectSetup { "@MVERB", {}, { { "Dry/Wet", 1 } } }.addTo (bench);
    auto const before = responseOf (bench)[0];

    reverb.loadFactoryPreset (8);
    EXPECT_EQ (reverb.getProgramName(), "Silo");
    EXPECT_EQ (reverb.getParameter (indexOf (reverb, "Room Size")), 0.9f);
    EXPECT_EQ (reverb.getParameter (indexOf (reverb, "Src F/B")), 0.79229999f);

    // The edit is made before the room of the preset has arrived, so neither change may undo the
    // other.
    bench.set (reverb, "Decay Time", 0.8f); // while the room is still on its way
    letTheRoomFollow (bench);
    // What still sounds from the old room is cleared, because the reloaded reverb starts empty as
    // well.
    reverb.clearAllVoices();
    auto const edited = responseOf (bench)[0];

    bench.reload();
    EXPECT_THAT (responseOf (bench)[0], isNear (edited, 1e-6f));
    // The preset must have changed the sound, or the comparison above would hold even if nothing
    // had been loaded.
    EXPECT_LT (std::abs (correlation (before, edited)), 0.2);
}

TEST (MatrixReverb, SoundsTheSameWhenSavedUntouched)
{
    TypeBench bench (rate);
    bench.add ("@MVERB");
    auto const fresh = responseOf (bench)[0];
    // The click itself passes at once with a level of 0.7, before anything of the room is heard.
    EXPECT_NEAR (fresh[0], 0.7, 1e-4);

    bench.reload();
    EXPECT_THAT (responseOf (bench)[0], isNear (fresh, 1e-6f));
}

TEST (MatrixReverb, LeavesNoOffsetBehindAtFullDamping)
{
    TypeBench bench (rate);
    auto& reverb = bench.add ("@MVERB");
    bench.render (constant (1, rate));
    bench.set (reverb, "HF Damping", 1);
    auto const tail = bench.render (silence (10 * rate));
    // A constant input leaves an offset in the lines. Nine seconds after the first reading less
    // than a twentieth of it may remain.
    EXPECT_LT (std::abs (tail.back()), 0.05 * std::abs (tail[rate]));
}

TEST (MatrixReverb, OpensItsDampingAtOnceWithoutAClick)
{
    TypeBench bench (rate);
    auto& reverb = EffectSetup { "@MVERB", {}, { { "Dry/Wet", 1 }, { "HF Damping", 1 } } }.addTo (bench);
    // 110 whole cycles fit into the second, so rendering the tone twice in a row leaves no seam in
    // the input.
    auto const tone = generate (rate, [] (int i) { return 0.5 * std::cos (2 * M_PI * 110 * i / rate); });
    bench.render (tone);
    bench.set (reverb, "HF Damping", 0);
    EXPECT_LT (clickIn (bench.render (tone)), 0.02);
}

TEST (MatrixReverb, MovesIntoAnotherRoomWithoutAClick)
{
    TypeBench bench (rate);
    auto& reverb = EffectSetup { "@MVERB", {}, { { "Dry/Wet", 1 } } }.addTo (bench);
    auto const tone = sine (110.0 / rate, 2 * rate, 0.5f);
    auto output = bench.render (slice (tone, 0, rate));

    bench.set (reverb, "Room Size", 0.6f);
    letTheRoomFollow (bench);
    auto const moved = bench.render (slice (tone, rate));
    // The two renders are joined so that a click at the very change is found too. The search
    // starts half a second in, past the onset of the tone.
    output.insert (output.end(), moved.begin(), moved.end());
    EXPECT_LT (clickIn (slice (output, rate / 2)), 0.01);
}

TEST (MatrixReverb, MovesIntoAnotherRoomWhileAHostTurnsItsLevels)
{
    TypeBench bench (rate);
    auto& reverb = EffectSetup { "@MVERB", {}, { { "Dry/Wet", 1 } } }.addTo (bench);
    bench.render (sine (110.0 / rate, rate, 0.5f));
    bench.set (reverb, "Room Size", 0.2f);
    letTheRoomFollow (bench);
    Signal output;

    // The level moves with each block of 16 frames for a whole second. If such a change held up or
    // restarted the move into the new room, the output would stay silent.
    for (int block = 0; block < rate / 16; ++block)
    {
        reverb.setParameter (indexOf (reverb, "Dry/Wet"), block % 2 == 0 ? 1 : 0.999f);
        // The input is a square wave of 512 frames, about 94 Hz.
        auto const heard = bench.render (constant (block % 32 < 16 ? 0.5f : -0.5f, 16));
        output.insert (output.end(), heard.begin(), heard.end());
    }

    EXPECT_GT (peakOf (slice (output, rate / 2)), 0.1f);
}

TEST (MatrixReverb, SoundsOnInARoomThatIsSetAgain)
{
    TypeBench bench (rate), untouched (rate);
    EffectSetup const setup { "@MVERB", {}, { { "Dry/Wet", 1 } } };
    auto& reverb = setup.addTo (bench);
    setup.addTo (untouched);
    auto const tone = sine (110.0 / rate, rate, 0.5f);

    for (auto* each : { &bench, &untouched })
        each->render (tone);

    // Only the first bench is told its room size again. The other gets the same input as the
    // reference, and one tick so that both go on in step.
    bench.set (reverb, "Room Size", 0.9f);
    letTheRoomFollow (bench);
    untouched.tick();
    EXPECT_THAT (bench.render (tone), isNear (untouched.render (tone)));
}

TEST (MatrixReverbThreads, RoomsChangeWhileItSoundsAndItGoesWithOnePending)
{
    TypeBench bench (rate);
    auto& reverb = bench.add ("@MVERB");
    // Shared by the two threads, hence atomic.
    std::atomic<bool> done { false };

    std::thread audio (
        [&]
        {
            while (! done)
                EXPECT_TRUE (isFinite (bench.render (noise (512))));
        });

    for (int preset = 0; preset < 4; ++preset)
    {
        reverb.loadFactoryPreset (preset);
        letTheRoomFollow (bench);
    }

    done = true;
    // The audio thread uses the bench and its effects, so it has to end before they are cleared.
    audio.join();
    reverb.loadFactoryPreset (4);
    // The preset just loaded has asked for a room, and the reverb goes before it arrives. The
    // reference to it is not valid after this line, and the wait below gives a late result time to
    // turn up.
    bench.effects.clear();
    letTheRoomFollow (bench);
}
} // namespace
