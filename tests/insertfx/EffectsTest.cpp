// The sound of the effects, family by family.
#include "insertfx/EffectHost.h"
#include "insertfx/FxSoftClip.h"
#include "insertfx/effects/kit/Envelope.h"
#include "insertfx/effects/kit/LoFi.h"

#include <gtest/gtest.h>

namespace
{
using Settings = EffectHost::Settings;

// Checks what the effects do to constants, tones, noise and impulses, each in a freshly prepared
// EffectHost. Most expected numbers follow from a level, a time or a frequency; where there is no
// short formula, recorded samples stand in. Tests that need a history keep one host and call
// process several times, while the others use a temporary host for a single run. A setting changed
// after construction may glide, so some tests call sync or play silence before they measure.
TEST (Effects, SettleOnAConstantInput)
{
    const struct
    {
        const FXBASE& fx;
        Settings settings;
        // A case with three numbers expects the same value on both sides. The numbers can be
        // worked out: a shelf Gain of 60 is 6 dB, so 0.25 becomes 0.498816, and BitReduc 5 cuts
        // 0.35 towards zero to a multiple of 1/16, which is 0.3125.
        float input, left, right = left;
    } cases[] = {
        { Chorus1, { { "Feedback", 0 }, { "Amount", 0 } }, 0.5f, 0.7f },
        { Chorus2, { { "Feedback", 0 }, { "Amount", 0 } }, 0.5f, 0.6f },
        { FrequencyShifter, {}, 0.2f, 0.375f, -0.375f },
        { MultiTapDelay, { { "DryWet", 100 }, { "Feedbk", 0 }, { "Pan 1", 0 } }, 1.0f, 0.4751f, 0.23755f },
        { DistortionSoft4, {}, 1.0f, 0.14125f },
        { DistortionSoft4, {}, -1.0f, -0.14125f },
        { Decimator, {}, 1.0f, 1.0f },
        { Decimator, { { "BitReduc", 4 } }, -0.3f, -0.25f },
        { Decimator, { { "BitReduc", 5 } }, 0.35f, 0.3125f },
        { Resampler, {}, 0.3f, 0.3f },
        { SP1200Emulator, {}, 0.5f, 11456.0f / 32767.0f },
        { CompressorMstr,
          { { "Thresh", -25 }, { "Ratio", 2 }, { "Attack", 0 } },
          1.0f,
          0.251189f }, // 20 dB over, 2.5 : 1
        { CompressorMstr, { { "Oldskool", 1 } }, 0.0011f, 2.0f / 2048.0f },
        { Compressor2, { { "Input", 6 } }, 0.25f, 0.498816f },
        { LPShelvingFilter, { { "Gain", 60 } }, 0.25f, 0.498816f },
        { HPShelvingFilter, { { "Gain", 60 } }, 0.25f, 0.25f },
    };

    for (const auto& c : cases)
    {
        // The 400 blocks last 0.58 s at 44100 Hz, and only the final frame counts, when smoothing
        // and filters have settled.
        const Audio out = EffectHost (c.fx, c.settings).process (Audio (400, c.input));
        EXPECT_NEAR (out.left (out.numFrames() - 1), c.left, 2e-4f * std::abs (c.left)) << c.fx.name;
        EXPECT_NEAR (out.right (out.numFrames() - 1), c.right, 2e-4f * std::abs (c.left)) << c.fx.name;
    }
}

TEST (Effects, HaveTheirGainAtAFrequency)
{
    // The tone sits on the threshold, where a knee of 20 dB to each side takes a twelfth of that at 1.5 : 1.
    const Settings softKnee { { "Thresh", -50 }, { "Knee", 25 }, { "Attack", 0 }, { "Rels", 100 } };

    // The soft knee cases lose 20 / 12 = 1.67 dB, which is a gain of 0.825.
    const struct
    {
        const FXBASE& fx;
        Settings settings;
        double hz, gain;
    } cases[] = {
        { ParametricEq4Bands, { { "Gain1", 120 } }, 220.0, 3.61 },
        { ParametricEqWithShelves, { { "Gain1", 120 } }, 820.0, 2.49 },
        { HPFilter, { { "Res", 100 } }, 1500.0, 8.0 },
        { LPFilter, {}, 1500.0, 0.5 },
        { LPFilterSweep, { { "DryWet", 100 }, { "LowFreq", 50 }, { "HiFreq", 50 }, { "Res", 100 } }, 632.5, 6.8 },
        { AutoWah, { { "Center", 100 }, { "Sens", 0 } }, 785.0, 5.0 },
        { Resampler, {}, 1000.0, 1.73 },
        { Compressor1, { { "Input", 6 } }, 2000.0, 3.98 },
        { Compressor3, { { "DryWet", 50 } }, 2000.0, 0.75 },
        { Compressor1, softKnee, 2000.0, 0.825 },
        { Compressor2, softKnee, 2000.0, 0.825 },
        { Compressor3, softKnee, 2000.0, 0.825 },
        { Dynamics, { { "Attack", 0 }, { "Release", 0 } }, 1000.0, 0.5625 },
    };

    for (const auto& c : cases)
    {
        // The host comes first because it sets the sample rate from which the tone is made.
        EffectHost host (c.fx, c.settings);
        const double gain = host.process (Audio::sine (600, c.hz, 0.01f)).levelAt (c.hz) / 0.01;
        EXPECT_NEAR (gain, c.gain, 0.01 * c.gain) << c.fx.name;
    }
}

// For the effects whose sound has no short formula. The last frame depends on all their taps, filters and curves.
TEST (Effects, KeepTheirRecordedSound)
{
    // These are outputs of the effects at their default settings, so an intended change of sound
    // needs new numbers here.
    const struct
    {
        const FXBASE& fx;
        float left, right;
    } cases[] = {
        { LPStereoDelay, -0.23944f, -0.26205f },   { TapeDelayBeatSync, -0.27832f, -0.13623f },
        { Chorus1, -0.51455f, -0.33345f },         { Chorus2, -0.47147f, -0.49757f },
        { Flanger1, -0.36839f, -0.08459f },        { FlangerBeatsync, -0.80128f, -0.66481f },
        { Phaser1, -0.30617f, -0.41502f },         { PhaserBeatSync1, -0.58075f, -0.57061f },
        { Dynamics, -0.61204f, -0.59597f },        { DistortionSoft, -0.35636f, -0.35631f },
        { DistortionSoft2, 0.42099f, 0.42124f },   { DistortionSoft3, 0.11332f, 0.11068f },
        { DistortionSoft5, -0.05409f, -0.32218f }, { LPFilterSweepBeatSync, 0.02729f, -0.10772f },
        { AutoWah, 0.05775f, 0.45560f },           { ReverbLarge, -0.33385f, -0.28208f },
        { ReverbMedium, -0.23313f, -0.25567f },    { ReverbSmall, -0.14553f, -0.19905f },
        { ReverbLarge2, -0.14420f, -0.17423f },    { ReverbEnvMod, -0.37058f, -0.30727f },
    };

    for (const auto& c : cases)
    {
        const Audio out = EffectHost (c.fx).process (Audio::noise (400, 0.5f));
        EXPECT_NEAR (out.left (out.numFrames() - 1), c.left, 1e-4f) << c.fx.name;
        EXPECT_NEAR (out.right (out.numFrames() - 1), c.right, 1e-4f) << c.fx.name;
    }
}

TEST (Delays, RepeatOneSampleShortOfTheirTime)
{
    const Settings settings { { "DryWet", 100 }, { "Feedbk", 50 } };
    // 100 ms are 4410 frames, and each pass takes one less, so the repeats land at 4409, 8818 and
    // 13227. Each pass through the feedback multiplies by 0.495, and 0.495 squared is 0.245025.
    const Audio out = EffectHost (SingleMonoDelay, settings).process (Audio::impulse (210));
    EXPECT_FLOAT_EQ (out.left (4409), 1.0f);
    EXPECT_FLOAT_EQ (out.right (8818), 0.495f);
    EXPECT_FLOAT_EQ (out.left (13227), 0.245025f);

    // At 96000 Hz the same 100 ms are 9600 frames, again less one.
    EXPECT_EQ (EffectHost (SingleMonoDelay, settings, 96000.0f).process (Audio::impulse (160)).loudestFrame(), 9599);
}

TEST (Delays, PutTheirFirstEchoInItsPlace)
{
    const struct
    {
        const FXBASE& fx;
        Settings settings;
        // The ping-pong echo crosses to the right after the left time and then the right time,
        // 4410 - 1 plus 13230 - 1 frames. At 120 BPM a beat has 22050 frames, hence 22049 for one
        // beat and 11024 for half a beat. filterLag allows for a filter in the path that moves the
        // peak a little.
        int channel, frame, filterLag;
    } cases[] = {
        { PingPongDelay, { { "Time R", 300 } }, 1, 4409 + 13229, 0 },
        { SingleStereoDelayBeatSync, { { "Time", 11 } }, 0, 11024, 0 },
        { HPStereoDelay, {}, 0, 4410, 0 },
        { AnalogDelay, {}, 0, 4410, 3 },
        { AnalogDelayBeatSync, { { "Ramp", 100 } }, 0, 22049, 3 },
        { TapeDelayBeatSync, { { "Head1", 0 }, { "Head2", 100 }, { "WowFlut", 0 }, { "Feedbk", 0 } }, 0, 13781, 3 },
    };

    for (const auto& c : cases)
    {
        Settings settings = c.settings;
        // Without the dry signal, the impulse itself cannot be taken for the loudest frame.
        settings.push_back ({ "DryWet", 100 });
        EffectHost host (c.fx, settings);
        host.process (Audio (1000)); // a time in milliseconds crossfades, even through a sync
        // Only the left side gets the impulse, so an echo on the right must have crossed over.
        const Audio out = host.process (Audio::impulse (400, 0, 0.5f, 0.0f));
        EXPECT_NEAR (out.loudestFrame (c.channel), c.frame, c.filterLag) << c.fx.name;
    }
}

TEST (Delays, TheTapeSaturatesWithoutClicksWhenAllHeadsAddUp)
{
    EffectHost host (TapeDelayBeatSync, { { "Head1", 100 }, { "Head2", 100 }, { "Head3", 100 }, { "Head4", 100 } });
    const Audio out = host.process (Audio::sine (6000, 110.0, 0.55f));
    float largestStep = 0.0f;

    for (int n = 1; n < out.numFrames(); ++n)
        largestStep = std::max (largestStep, std::abs (out.left (n) - out.left (n - 1)));

    // A smooth 110 Hz wave moves by at most 0.0157 times its amplitude per frame, so even four
    // heads at 0.55 together stay near 0.035. A step of 0.2 can only be a break in the curve.
    EXPECT_LT (largestStep, 0.2f);
}

TEST (Delays, FollowANewTimeWithoutAClick)
{
    const std::pair<const FXBASE*, Settings> cases[] = {
        { &SingleStereoDelayBeatSync, {} },
        { &AnalogDelayBeatSync, { { "Ramp", 96 } } },
        { &AnalogDelayBeatSync, { { "Ramp", 97 } } },
    };

    for (const auto& [fx, settings] : cases)
    {
        EffectHost host (*fx, settings);
        host.set ("DryWet", 100);
        host.set ("Feedbk", 0);
        // The constructor's sync ran before these two settings were made.
        fx->sync (host.state());

        // The two times lie half a period of the tone apart.
        Audio audio = Audio::sine (2500, 202.0, 0.5f);

        for (int n = 0; n < audio.numFrames(); n += framesPerBlock)
        {
            // After 32000 frames the delay has long been filled with the tone. The change is a
            // quarter of a second, 50.5 periods at 202 Hz, so old and new signal meet in opposite
            // phase and a hard switch would show most.
            if (n == 500 * framesPerBlock)
                host.set ("Time", 11);

            host.processBlock (&audio.samples[2 * n]);
        }

        // The tone itself moves by up to 0.0144 per frame, which leaves some room for the
        // transition but none for a jump.
        for (int n = 1; n < audio.numFrames(); ++n)
            ASSERT_LT (std::abs (audio.left (n) - audio.left (n - 1)), 0.04f) << fx->name << " at " << n;

        // The silence empties the delay of the tone, and the impulse then shows that the new time
        // has really been reached.
        host.process (Audio (400));
        EXPECT_NEAR (host.process (Audio::impulse (400)).loudestFrame(), 11025, 3) << fx->name;
    }
}

TEST (Delays, ATapeHeadCloserThanABlockStillPlaysEveryFrame)
{
    const Settings closestHead { { "DryWet", 100 }, { "Time", 14 },  { "Spread", 0 }, { "Head1", 0 },
                                 { "Head4", 100 },  { "Feedbk", 0 }, { "WowFlut", 0 } };

    // The first and the last frame of a block, whose echoes come out near the start of the second
    // and of the third block.
    for (const int frame : { 0, 63 })
    {
        EffectHost host (TapeDelayBeatSync, closestHead);
        // A beat lasts only 1102.5 frames at this tempo, which brings the head this close. The
        // tempo changes after construction, so a sync has to follow.
        MetronomeSetBPM (TapeDelayBeatSync.getMetronome (host.state()), 2400, 44100.0f);
        TapeDelayBeatSync.sync (host.state());
        EXPECT_NEAR (host.process (Audio::impulse (4, frame)).loudestFrame(), frame + 65, 3);
    }
}

TEST (Flangers, NeverPlayWhatTheMemoryHeldBefore)
{
    // The last pair combines the highest delay setting with the highest rate, which reaches
    // furthest back in the delay memory.
    const std::pair<int, float> delaysAndRates[] = { { 0, 44100.0f }, { 5, 44100.0f }, { 100, 192000.0f } };

    for (const auto* fx : { &Flanger1, &Flanger2, &FlangerBeatsync })
    {
        for (const auto& [delay, rate] : delaysAndRates)
        {
            EffectHost host (*fx, { { "Delay", delay }, { "Width", 100 }, { "Feedbk", 50 } }, rate);
            // The state began as garbage that reads as NaN, and peak turns a NaN into infinity, so
            // exact silence shows that none of it was played. Feedback would keep a leftover going
            // round.
            EXPECT_EQ (host.process (Audio (100)).peak(), 0.0f) << fx->name << delay;
            host.process (Audio::noise (100, 1.0f));
            // After the noise the memory holds real audio, which reset has to make just as
            // inaudible.
            fx->reset (host.state());
            EXPECT_EQ (host.process (Audio (100)).peak(), 0.0f) << fx->name << delay;
        }
    }
}

TEST (Flangers, ThePureCombIsTransparentWithoutFeedback)
{
    const Audio noise = Audio::noise (20, 1.0f);
    // Compares bit for bit, so even a rounding error in the path would fail.
    EXPECT_EQ (EffectHost (Flanger2).process (noise).samples, noise.samples);
}

TEST (Shifter, SendsOneSidebandToEachSide)
{
    EffectHost host (FrequencyShifter, { { "Frequency", 1000 } });
    const Audio out = host.process (Audio::sine (400, 1000.0, 0.25f));
    // The setting of 1000 shifts by 2756.25 Hz. The 1000 Hz tone gives the sum 3756.25 on the left
    // and the difference 1756.25 on the right, and the unwanted one must be at least 26 dB lower.
    EXPECT_GT (out.levelAt (3756.25, 0), 20.0 * out.levelAt (1756.25, 0));
    EXPECT_GT (out.levelAt (1756.25, 1), 20.0 * out.levelAt (3756.25, 1));
}

TEST (Shifter, ComesBackIntoQuadratureAfterAsync)
{
    EffectHost host (FrequencyShifter, { { "Frequency", 500 }, { "Async", 100 } });
    // Lets Async pull the oscillators apart for 12800 frames before it is turned off.
    host.process (Audio (200));
    host.set ("Async", 0);

    const Audio out = host.process (Audio::sine (400, 1000.0, 0.25f));
    // A setting of 500 shifts by 183.75 Hz, so the sidebands lie at 1183.75 and 816.25. If the
    // oscillators were still out of step, the lower one would leak into the left side.
    EXPECT_GT (out.levelAt (1183.75), 20.0 * out.levelAt (816.25));
}

TEST (Tremolos, FadeInAfterAReset)
{
    // With a constant input of 1 the output is the gain itself. It closes 5 % of the remaining
    // distance per frame: 0.05 at first, and 1 - 0.95^100 = 0.994 after 100 frames. The tremolo
    // does the same towards 0.5, which gives 0.025 and, after 64 frames, 0.481238.
    const Audio pan = EffectHost (Autopan).process (Audio (2, 1.0f));
    EXPECT_NEAR (pan.left (0) + pan.right (0), 0.05f, 1e-6f);
    EXPECT_NEAR (pan.left (99) + pan.right (99), 0.994f, 1e-3f);

    const Audio tremolo = EffectHost (Tremolo).process (Audio (1, 1.0f));
    EXPECT_NEAR (tremolo.left (0), 0.025f, 1e-6f);
    EXPECT_NEAR (tremolo.right (63), 0.481238f, 1e-6f);
}

TEST (Tremolos, FollowTheTempoClock)
{
    // 344 blocks are 22016 frames, just under the 22050 of one beat at 120 BPM, so each side peaks
    // once: left after a quarter of the beat, right after three quarters.
    const Audio out = EffectHost (AutopanBeatSync).process (Audio (344, 1.0f));
    EXPECT_NEAR (out.loudestFrame (0), 22050 / 4, 100);
    EXPECT_NEAR (out.loudestFrame (1), 3 * 22050 / 4, 100);
}

TEST (Compressors, PeakHoldMakesAStaircase)
{
    CompressorUtilEnvelope record {};
    InsertFx::MonoBlock levels { 0.1f, 0.5f, 0.3f, 0.2f, 0.6f, 0.4f, 0.0f, 0.0f, 0.2f, 0.1f };
    InsertFx::CompressorUtilPeakHold (record, levels);
    // A peak is known only when the level falls after it. The 0.5 of frame 1 therefore appears at
    // frame 2 and holds until the 0.6 of frame 4 takes over at frame 5.
    EXPECT_EQ (std::vector (levels.begin(), levels.begin() + 10),
               (std::vector { 0.0f, 0.0f, 0.5f, 0.5f, 0.5f, 0.6f, 0.6f, 0.6f, 0.6f, 0.2f }));

    // The same record goes on into this block, so the 0.2 held at the end of the list above must
    // have run out by now.
    InsertFx::MonoBlock silence {};
    InsertFx::CompressorUtilPeakHold (record, silence);
    EXPECT_EQ (silence, InsertFx::MonoBlock {});
}

TEST (LoFi, ClipperAndWordLengths)
{
    // Twelve bits of a 16-bit word leave multiples of 16, and masking rounds down: 16383 becomes
    // 16368, but -16383 becomes -16384. The results for 1 and -1 differ by more than that, so the
    // clipper's curve is not symmetric.
    const std::pair<float, int> clippedTo12Bits[] = { { 0.5f, 16368 },   { -0.5f, -16384 }, { 1.0f, 30192 },
                                                      { -1.0f, -29424 }, { 2.0f, 31120 },   { -2.0f, -31136 } };

    for (const auto& [input, word] : clippedTo12Bits)
        EXPECT_EQ (InsertFx::maskToBits (InsertFx::FxSoftClip (input), 12), float (word) / 32767.0f) << input;
}

TEST (LoFi, DecimatorStartsAtZeroAndHolds)
{
    EXPECT_EQ (EffectHost (Decimator).process (Audio (1, 1.0f)).left (0), 0.0f);

    const Audio out = EffectHost (Decimator, { { "Decim", 100 } }).process (Audio::noise (100, 1.0f));
    std::vector<int> changes;

    for (int n = 1; n < out.numFrames(); ++n)
        if (out.left (n) != out.left (n - 1))
            changes.push_back (n);

    // Stops here on a wrong count, because changes[9] is read next. 6400 frames with holds of 625
    // have room for ten changes.
    ASSERT_EQ (changes.size(), 10u);
    EXPECT_NEAR (changes[9] - changes[0], 9 * 625, 1);
}

TEST (LoFi, DecimatorIsTransparentAgainWhenTurnedBackToZero)
{
    const Audio noise = Audio::noise (10, 0.5f);
    EffectHost host (Decimator, { { "Decim", 100 } });
    // Leaves the decimator holding an old sample, which must not show up even in the first frame
    // after the change.
    host.process (noise);
    host.set ("Decim", 0);

    const Audio out = host.process (noise);

    for (int n = 0; n < noise.numFrames(); ++n)
        ASSERT_NEAR (out.left (n), noise.left (n), 1e-6f) << n;
}

TEST (Wah, RecoversFromABadSample)
{
    for (const auto& [left, right] : { std::pair { NAN, 0.0f }, { 0.0f, NAN }, { INFINITY, 0.0f } })
    {
        EffectHost host (AutoWah);
        // The rest of the block is silent, and by its end the bad sample must have left no trace:
        // the noise has to come out bit for bit as from a fresh host.
        host.process (Audio::impulse (1, 10, left, right));

        const Audio noise = Audio::noise (10, 0.5f);
        EXPECT_EQ (host.process (noise).samples, EffectHost (AutoWah).process (noise).samples);
    }
}

TEST (Reverbs, StartAfterTheirPreDelay)
{
    const struct
    {
        const FXBASE& fx;
        int setting, frame;
    } cases[] = {
        { ReverbLarge, 1, 104 },    { ReverbLarge, 100, 4095 }, { ReverbMedium, 50, 543 },
        { ReverbSmall, 100, 2047 }, { ReverbLarge2, 1, 208 },   { ReverbLargeOutGated, 100, 8190 },
    };

    for (const auto& c : cases)
    {
        const auto out =
            EffectHost (c.fx, { { "DryWet", 100 }, { "PreDel", c.setting } }).process (Audio::impulse (130)).samples;
        // Compares with exact zero, so even the faintest sound ahead of the pre-delay counts.
        const auto first = std::find_if (out.begin(), out.end(), [] (float sample) { return sample != 0.0f; });
        // Two samples make a frame. If nothing sounds at all, this gives 8320, which matches no
        // case.
        EXPECT_EQ ((first - out.begin()) / 2, c.frame) << c.fx.name;
    }
}

TEST (Reverbs, GatesStayOpenUpToTwoThirdsAndThenClose)
{
    const Audio noise = Audio::noise (1000, 0.3f);
    const Audio ungated = EffectHost (ReverbLarge2, { { "DryWet", 100 } }).process (noise);

    for (const auto& [fx, gate] : { std::pair { &ReverbLargeInGated, "InGate" }, { &ReverbLargeOutGated, "OutGate" } })
    {
        const Audio open = EffectHost (*fx, { { "DryWet", 100 }, { gate, 66 } }).process (noise);

        // At 66 the gate must not touch the sound, so the output follows the reverb without a
        // gate.
        for (int n = 0; n < noise.numFrames(); ++n)
            ASSERT_NEAR (open.left (n), ungated.left (n), 1e-4f) << gate;

        EffectHost closing (*fx, { { "DryWet", 100 }, { gate, 100 } });
        // The first pass gives the gate time to close; only the second is measured, on the same
        // state.
        closing.process (noise);
        EXPECT_LT (closing.process (noise).peak(), 0.05f * ungated.peak()) << gate;
    }
}

TEST (Reverbs, SpacyCopiesAtShortPreDelaysInEveryFrameOfABlock)
{
    // Opposite channels leave the level envelope alone, so the reverb is linear.
    for (const auto& [setting, lateness] : { std::pair { 0, 0 }, { 1, 40 } })
    {
        // With a lateness of 40, the copy of frame 23 falls on 63, the last of its block, and that
        // of frame 24 on the first of the next.
        for (const int frame : { 0, 23, 24, 63 })
        {
            const Audio once = Audio::impulse (4, frame, 1.0f, -1.0f);
            Audio twice = once;
            // Adds instead of assigning, because at lateness 0 the copy lands on the impulse and
            // doubles it.
            twice.samples[2 * (frame + lateness)] += 1.0f;
            twice.samples[2 * (frame + lateness) + 1] -= 1.0f;

            EXPECT_EQ (EffectHost (ReverbEnvMod, { { "DryWet", 100 }, { "PreDel", setting }, { "Early", 100 } })
                           .process (once)
                           .samples,
                       EffectHost (ReverbEnvMod, { { "DryWet", 100 }, { "Early", 0 } }).process (twice).samples);
        }
    }
}
} // namespace
