/*
 * Runs the reverbs on bursts, tones and impulses and checks how their tails decay, where their
 * echoes fall and how they bear changes while sounding. Bursts are padded with silence so that
 * decibelsIn() can compare stretches of the tail, given in seconds. Settings are joined with the
 * local operator+, and Rig applies them in order, so a later entry replaces an earlier one with
 * the same id.
 */
#include "tools/support/ModuleBench.h"

#include <gtest/gtest.h>

using namespace Belvik::Qz4M;
using namespace bench;

namespace
{
constexpr int millisecond = second / 1000;

double decibelsIn (const Channel& samples, double fromSeconds, double toSeconds)
{
    // The tiny addend makes silence read -400 dB rather than minus infinity, so differences
    // between two windows stay finite.
    return toDecibels (rmsOf (slice (samples, int (fromSeconds * second), int (toSeconds * second))) + 1.0e-20);
}

int firstSound (const Channel& samples, float above = 1.0e-7f)
{
    return int (std::find_if (samples.begin(), samples.end(), [=] (float x) { return std::abs (x) > above; })
                - samples.begin());
}

Channel burst (Channel samples, int frames)
{
    samples.resize (size_t (frames));
    return samples;
}

Rig::Settings operator+ (Rig::Settings settings, const Rig::Settings& more)
{
    // Appended, not merged: plainAnimated sets Mix to 1, and a test that adds Mix at 0 gets 0
    // because that entry is applied last.
    settings.insert (settings.end(), more.begin(), more.end());
    return settings;
}

/** Only the network is heard. */
const Rig::Settings plainAnimated { { "Mix", 1.0f },   { "PitchOn", 0.0f }, { "DelayOn", 0.0f },
                                    { "AniOn", 0.0f }, { "CompOn", 0.0f },  { "LFOOn", 0.0f } };
} // namespace

TEST (Reverbs, ShowTheirValues)
{
    const std::tuple<const char*, const char*, float, const char*> cases[] {
        { "StereoReverb", "RTimeMain", 0.5f, "1.9 s" },       { "StereoReverbSimplified", "RTimeMain", 1.0f, "+inf s" },
        { "EconomyReverb", "LowCut", 0.5f, "141 Hz" },        { "EconomyReverb", "HighCut", 0.75f, "9.46 kHz" },
        { "ModReverb", "GrainPitch", 0.75f, "+12 semis" },    { "ModReverb", "OctaveMix", 0.25f, "075/025 " },
        { "AnimatedReverb", "CompAttack", 1.0f, "20.00 ms" }, { "AnimatedReverb", "AniRate", 1.0f, "20.0 Hz" },
    };

    for (const auto& [name, id, value, text] : cases)
    {
        Rig rig (name, { { id, value } });
        EXPECT_EQ (rig.text (id), text);
        // The displayed text is rounded, so the typed value may differ a little from the first,
        // but it must show the same text.
        rig.type (id, text);
        EXPECT_EQ (rig.text (id), text) << "typed back";
    }
}

TEST (Reverbs, DecayAsLongAsAskedAndPassTheDrySignalAtNoMix)
{
    const std::tuple<const char*, const char*, Rig::Settings> cases[] {
        { "StereoReverb", "RTimeMain", {} },
        { "StereoReverbSimplified", "RTimeMain", { { "Mode", 0.0f } } },
        { "EconomyReverb", "RevTime", {} },
        { "SpringReverb", "RevTime", { { "Width", 1.0f } } },
        { "DattorroReverb", "Decay", {} },
        { "DattorroReverbSimplified", "Decay", { { "ModulationAmount", 1.0f }, { "ModulationSpeed", 0.3f } } },
        { "ModReverb", "Decay", { { "StereoWidth", 1.0f } } },
        { "AnimatedReverb", "SpaceTime", plainAnimated + Rig::Settings { { "RevModDepth", 1.0f } } },
    };

    const Channel input = burst (noise (second / 10, 0.5f), 3 * second);

    for (const auto& [name, timeId, settings] : cases)
    {
        SCOPED_TRACE (name);
        const auto brief = Rig (name, settings + Rig::Settings { { "Mix", 1.0f }, { timeId, 0.2f } }).run (input);
        const auto lasting = Rig (name, settings + Rig::Settings { { "Mix", 1.0f }, { timeId, 0.8f } }).run (input);
        // In the last half second the long setting must lie 10 dB above the short one, yet have
        // fallen at least 2 dB since the window from 0.5 to 1 s, so a tail that does not decay
        // fails too.
        EXPECT_GT (decibelsIn (lasting.left, 2.5, 3.0), decibelsIn (brief.left, 2.5, 3.0) + 10.0);
        EXPECT_LT (decibelsIn (lasting.left, 2.5, 3.0), decibelsIn (lasting.left, 0.5, 1.0) - 2.0);
        EXPECT_GT (decibelsIn (lasting.right, 0.5, 1.0), -50.0);
        EXPECT_LT (correlation (slice (lasting.left, second), slice (lasting.right, second)), 0.8);
        EXPECT_LT (
            peakOf (difference (Rig (name, settings + Rig::Settings { { "Mix", 0.0f } }).run (input).left, input)),
            1.0e-4f);
    }
}

TEST (Reverbs, TakeWhatIsSetBeforeTheFirstSoundAtOnce)
{
    for (const auto& [name, knob] : { std::pair { "EconomyReverb", "Size" },
                                      { "NonLinearReverb", "RevTime" },
                                      { "SpringReverb", "PreDelay" },
                                      { "StereoReverb", "RoomSize" } })
    {
        // One rig gets the value before it is prepared, the other after. Exact equality rules out
        // any glide from the default at the start.
        Rig expected (name, { { knob, 0.3f } }), rig (name);
        rig.set (knob, 0.3f);
        EXPECT_EQ (rig.run (noise (second)).left, expected.run (noise (second)).left) << name;
    }
}

TEST (Reverbs, MoveTheirTapsWithoutAClick)
{
    const std::tuple<const char*, const char*, float, Rig::Settings> cases[] {
        { "StereoReverb", "RoomSize", 0.4f, {} },
        { "StereoReverb", "PreDelay", 0.63f, { { "ERType", 0.2f } } },
        { "EconomyReverb", "Size", 0.3f, { { "RevTime", 0.1f } } },
        { "SpringReverb", "PreDelay", 0.63f, {} },
        { "NonLinearReverb", "RevTime", 0.6f, {} },
        { "NonLinearReverb", "DryDelay", 0.33f, { { "Mix", 0.0f } } },
        { "AnimatedReverb", "SpaceMode", 0.5f, plainAnimated },
        { "AnimatedReverb", "SpacePreDel", 0.63f, plainAnimated },
    };

    // The second difference leaves next to nothing of a low tone, and all of a step.
    const auto roughness = [] (const Channel& x)
    {
        const auto slope = [] (const Channel& y) { return difference (slice (y, 1), y); };
        // For the 200 Hz tone this gives (2 pi 200 / 48000)^2, about 0.0007, while a jump as high
        // as the peak gives 1. The limit of 0.03 therefore catches a step of some 3 % of the peak.
        return peakOf (slope (slope (x))) / peakOf (x);
    };

    Channel tone = sine (200.0, 5 * second, 0.5f);

    for (int i = 0; i < second / 2; ++i)
        tone[size_t (i)] *= smoothStep (2.0f * float (i) / second);

    for (const auto& [name, id, value, settings] : cases)
    {
        SCOPED_TRACE (std::string (name) + " " + id);
        // The case's own settings follow the common Mix, so the dry delay is tested at a Mix of 0.
        Rig changed (name, Rig::Settings { { "Mix", 1.0f } } + settings),
            left (name, Rig::Settings { { "Mix", 1.0f } } + settings);
        changed.run (slice (tone, 0, 3 * second));
        changed.set (id, value);
        const auto out = changed.run (slice (tone, 3 * second)).left;
        EXPECT_LT (roughness (out), 0.03f);
        // Guards against an empty pass: silence would be smooth as well.
        EXPECT_GT (decibelsIn (out, 1.5, 2.0), -50.0);
        // The second rig plays the whole tone unchanged; the two must still differ 1.5 s after the
        // change.
        EXPECT_GT (decibelsIn (difference (out, slice (left.run (tone).left, 3 * second)), 1.5, 2.0), -50.0)
            << "nothing changed";
    }
}

TEST (Reverbs, ForgetWhatTheirLongLinesHeldWhenPrepared)
{
    for (const auto& [name, delayId] :
         { std::pair { "NonLinearReverb", "DryDelay" }, { "AnimatedReverb", "DelayTime" } })
    {
        Rig rig (name, { { delayId, 0.8f } });
        rig.run (noise (5 * second));
        // Five seconds of noise have gone into the lines; preparing again must leave them empty,
        // for the output is checked against exact zero.
        rig.module->prepare (nullptr);
        EXPECT_EQ (peakOf (rig.run (silence (2 * second)).left), 0.0f) << name;
    }
}

TEST (Reverbs, TurnFullyWetAsASendForThatInstanceOnly)
{
    for (const char* name : { "StereoReverb", "NonLinearReverb", "SpringReverb" })
    {
        Rig rig (name);
        EXPECT_TRUE (rig.module->handleMessage (fourCC ("PTCC"), nullptr, 0));
        // The message is expected to move the default, which shows once the defaults are restored.
        // A new instance must still start at 50 %, so the change may not sit in shared data.
        rig.module->resetToDefaults();
        EXPECT_EQ (rig.text ("Mix"), "100 %");
        EXPECT_EQ (Rig (name).text ("Mix"), "50 %");
    }
}

TEST (StereoReverb, PlacesTheReflectionsOfItsRoom)
{
    Rig rig ("StereoReverb", { { "ERType", 14.0f / 15 }, { "ERGain", 0.0f }, { "HighCut", 1.0f }, { "Mix", 1.0f } });
    const auto out = rig.run (impulse (second / 4));
    const auto around = [] (const Channel& x, int ms)
    { return slice (x, (ms - 1) * millisecond, (ms + 1) * millisecond); };

    // Each window runs from 1 ms before the reflection to 1 ms after, so a peak on time lies at
    // its frame 48. For 34 ms that is frame 1632 of the output, give or take 2.
    for (const int ms : { 34, 48, 82, 94, 104 })
        EXPECT_NEAR (loudestFrame (around (out.left, ms)), millisecond, 2) << ms;

    for (const int ms : { 34, 66, 82, 90, 98 })
        EXPECT_NEAR (loudestFrame (around (out.right, ms)), millisecond, 2) << ms;

    EXPECT_NEAR (peakOf (around (out.left, 48)) / peakOf (around (out.left, 34)), 0.667, 0.005);
}

TEST (StereoReverb, DecaysBandByBand)
{
    const auto lateLevels = [] (float low, float high)
    {
        Rig rig ("StereoReverb",
                 { { "Mix", 1.0f }, { "RTimeLow", low }, { "RTimeHigh", high }, { "RTFreqHigh", 0.0f } });
        const Channel input = difference (sine (60.0, second / 5, 0.4f), sine (8000.0, second / 5, 0.4f));
        const auto late = slice (rig.run (burst (input, 3 * second)).left, 2 * second);
        return std::pair { toDecibels (levelAt (late, 60.0)), toDecibels (levelAt (late, 8000.0)) };
    };

    // Each tone is compared with itself under the opposite setting, so a difference in gain
    // between the bands cancels out.
    const auto dark = lateLevels (0.9f, 0.1f), bright = lateLevels (0.1f, 0.9f);
    EXPECT_GT (dark.first, bright.first + 15.0);
    EXPECT_GT (bright.second, dark.second + 15.0);
}

TEST (StereoReverb, KeepsNoOffsetWhenItsLowCutOpens)
{
    Rig rig ("StereoReverb", { { "Mix", 1.0f }, { "LowCut", 1.0f } });
    rig.run (sine (50.0, second, 0.5f));
    rig.set ("LowCut", 0.0f);
    const auto heard = slice (rig.run (sine (50.0, 3 * second, 0.5f)).left, 2 * second);
    // The stretch is one second and holds 50 whole periods, which sum to zero by themselves; what
    // the mean shows is offset.
    EXPECT_NEAR (std::accumulate (heard.begin(), heard.end(), 0.0) / second, 0.0, 0.01);
    EXPECT_GT (rmsOf (heard), 0.1);
}

TEST (StereoReverb, EndsAnEndlessTailOnRequestButNotForAnUnchangedSize)
{
    for (const uint32_t message : { 0u, 19u, fourCC ("Q4zz") })
    {
        Rig rig ("StereoReverb", { { "Mix", 1.0f }, { "RTimeMain", 1.0f } });
        rig.run (noise (second / 2, 0.5f));
        rig.set ("RoomSize", 1.0f);
        rig.module->handleMessage (message, nullptr, 0);
        // Compares two truths, so each message is checked one way: after 0 the tail must still
        // stand above -35 dB, after the other two it must not. With 0, setting the size is what
        // could have ended the tail.
        EXPECT_EQ (decibelsIn (rig.run (silence (5 * second)).left, 4.5, 5.0) > -35.0, message == 0) << message;
    }
}

TEST (StereoReverbSimplified, IsTheFullReverbWithAPreset)
{
    Rig simple ("StereoReverbSimplified", { { "Mode", 2.0f / 3 }, { "Setup", 1.0f / 9 }, { "Mix", 0.8f } });
    Rig full ("StereoReverb", { { "PreDelay", 0.06f },
                                { "RoomSize", 0.5f },
                                { "ERType", 8.0f / 15 },
                                { "RTimeHigh", 0.2f },
                                { "RTFreqHigh", 0.4f },
                                { "ERGain", 0.37f },
                                { "Mix", 0.8f } });
    EXPECT_EQ (simple.run (noise (second / 2)).right, full.run (noise (second / 2)).right);
    EXPECT_EQ (simple.module->getCount (0), 5);
}

TEST (PlateReverbs, AreOnePlate)
{
    const Rig::Settings common { { "Mix", 1.0f }, { "PreDelay", 0.0f }, { "PreHighCut", 1.0f } };
    const auto plain = Rig ("DattorroReverbSimplified", common).run (impulse (second));
    // Dattorro's plate gives its taps in frames at 29761 Hz, here scaled to 48000: 266 become 429
    // and 353 become 569 by whole division. One is taken off, as the first sound is expected a
    // frame earlier.
    EXPECT_EQ (firstSound (plain.left), 266 * second / 29761 - 1);
    EXPECT_EQ (firstSound (plain.right), 353 * second / 29761 - 1);

    Rig octaves ("DattorroReverb", common + Rig::Settings { { "OctaveMix", 0.0f } });
    octaves.module->handleMessage (fourCC ("gain"), nullptr, 0);
    EXPECT_EQ (octaves.run (impulse (second)).left, plain.left);

    Rig grains ("ModReverb", common + Rig::Settings { { "OctaveMix", 0.0f }, { "StereoWidth", 1.0f } });
    EXPECT_EQ (grains.run (impulse (second)).left, plain.left);
}

TEST (PlateReverbs, ShimmerOnceOrClimbOn)
{
    // Grains smear a tone, so a band around it is measured.
    const auto decibelsNear = [] (const Channel& x, double hertz)
    {
        double power = 0.0;

        // 17 readings 2 Hz apart cover 16 Hz either side. Their squares add up to power, which is
        // why the decibels are halved at the end.
        for (int step = -8; step <= 8; ++step)
            power += square (levelAt (x, hertz + 2.0 * step));

        return 0.5 * toDecibels (power);
    };

    for (const char* name : { "DattorroReverb", "ModReverb" })
    {
        for (const float mode : { 0.0f, 1.0f })
        {
            Rig rig (name, { { "Mix", 1.0f }, { "OctaveMix", 0.7f }, { "OctaveMode", mode }, { "Decay", 0.9f } });
            const auto out = slice (rig.run (sine (448.0, 4 * second, 0.2f)).left, 7 * second / 2);
            const double played = decibelsNear (out, 448.0);
            EXPECT_GT (decibelsNear (out, 896.0), played - 20.0) << name;
            // The second octave, 4 x 448 Hz, must be there in mode 1 and missing in mode 0;
            // comparing the two truths covers both.
            EXPECT_EQ (decibelsNear (out, 1792.0) > played - 35.0, mode > 0.5f) << name;
        }
    }
}

TEST (NonLinearReverb, HoldsAndStopsDeadOrSwells)
{
    // This time makes a gate of 6 x 2520 frames, 315 ms.
    Rig rig ("NonLinearReverb", { { "Mix", 1.0f }, { "RevTime", 0.3f } });
    rig.run (noise (second));
    rig.set ("RevTime", 0.7f);
    // A short burst and nearly three seconds of silence let the old tail go before the impulse is
    // measured.
    rig.run (burst (noise (second / 10), 3 * second));
    const auto gated = rig.run (impulse (second)).left;
    // The first gate would close at 315 ms, inside the second window, so an even level up to 350
    // ms shows that the longer time is in force.
    EXPECT_NEAR (decibelsIn (gated, 0.2, 0.25), decibelsIn (gated, 0.3, 0.35), 3.0);
    EXPECT_LT (decibelsIn (gated, 0.8, 1.0), decibelsIn (gated, 0.2, 0.35) - 50.0);

    const auto reverse = Rig ("NonLinearReverb", { { "Mix", 1.0f }, { "RevTime", 1.0f }, { "Shape", 1.0f } })
                             .run (impulse (second))
                             .left;
    EXPECT_GT (decibelsIn (reverse, 0.6, 0.8), decibelsIn (reverse, 0.0, 0.2) + 10.0);
}

TEST (NonLinearReverb, IsSoonBackInItsOtherShape)
{
    Rig rig ("NonLinearReverb", { { "Mix", 1.0f } });
    rig.run (noise (second));

    for (const auto& [shape, secondsToReturn] : { std::pair { 1.0f, 0.24 }, { 0.0f, 0.39 } })
    {
        rig.set ("Shape", shape);
        const auto out = rig.run (noise (2 * second)).left;
        // In the 50 ms from the given time the level must be no more than 6 dB under the settled
        // one: by 0.29 s for shape 1, by 0.44 s on the way back.
        EXPECT_GT (decibelsIn (out, secondsToReturn, secondsToReturn + 0.05), decibelsIn (out, 1.5, 2.0) - 6.0)
            << shape;
    }
}

TEST (SpringReverb, ChirpsAndIsMonoWithoutWidth)
{
    const auto out = Rig ("SpringReverb", { { "Mix", 1.0f }, { "PreDelay", 0.0f } }).run (impulse (second / 2));
    const auto early = slice (out.left, 0, 3 * millisecond), late = slice (out.left, 5 * millisecond, 8 * millisecond);
    // The low tone must lead and the high one follow some milliseconds later. Windows of 3 ms can
    // tell them apart: they blur a tone by about 670 Hz either side, and these lie 1600 Hz apart.
    EXPECT_GT (levelAt (early, 1200.0), 3.0 * levelAt (early, 2800.0));
    EXPECT_GT (levelAt (late, 2800.0), 2.0 * levelAt (late, 1200.0));
    EXPECT_LT (peakOf (difference (out.left, out.right)), 1.0e-6f);
}

TEST (AnimatedReverb, PutsItsDelayOnTheBeatAndPingPongs)
{
    Rig rig ("AnimatedReverb", { { "Mix", 0.0f },
                                 { "CompOn", 0.0f },
                                 { "DelayRouting", 1.0f },
                                 { "DelaySync", 1.0f },
                                 { "DelayTime", 9.0f / 19 },
                                 { "DelayMix", 0.5f },
                                 { "DelayCross", 1.0f } });
    rig.setTempo (240.0);
    rig.run (silence (second / 4));
    const auto out = rig.run (impulse (second, 0, 0.1f));
    // At 240 BPM a beat is 250 ms, or 12000 frames. The first echo falls on the left after one
    // beat, the second on the right after two. The slice steps over the dry impulse at frame 0,
    // and the 1 added puts the index right.
    EXPECT_EQ (loudestFrame (slice (out.left, 1)) + 1, 12000);
    EXPECT_EQ (loudestFrame (slice (out.right, 1)) + 1, 24000);
    EXPECT_NEAR (out.right[24000], 0.05f, 0.001f);
}

TEST (AnimatedReverb, NeitherDropsOutNorBurstsOutWhenItsCompressorIsSwitched)
{
    for (const float routing : { 0.0f, 0.5f, 1.0f })
    {
        Rig rig ("AnimatedReverb", { { "CompRouting", routing } });
        const auto input = noise (2 * second, 0.2f);
        const auto levelAtRest = [] (const Channel& sound) { return decibelsIn (sound, 1.8, 2.0); };
        double before = levelAtRest (rig.run (input).left);

        for (const float on : { 0.0f, 1.0f })
        {
            rig.set ("CompOn", on);
            const auto sound = rig.run (input).left;
            // The list form of minmax returns copies; the form with two arguments could leave a
            // reference to a temporary.
            const auto [quieter, louder] = std::minmax ({ before, levelAtRest (sound) });

            // Windows of 20 ms are held between the rest levels before and after the switch, with
            // 3 dB to spare, so a short gap or burst cannot hide in an average.
            for (double time = 0.0; time < 0.3; time += 0.02)
            {
                EXPECT_GT (decibelsIn (sound, time, time + 0.02), quieter - 3.0) << routing << " at " << time;
                EXPECT_LT (decibelsIn (sound, time, time + 0.02), louder + 3.0) << routing << " at " << time;
            }

            before = levelAtRest (sound);
        }
    }
}

TEST (AnimatedReverb, DampsItsTrebleAtHighRatesToo)
{
    Rig rig ("AnimatedReverb",
             plainAnimated + Rig::Settings { { "SpaceMode", 1.0f }, { "SpaceTime", 0.7f }, { "SpaceDamp", 0.8f } });

    for (const int times : { 1, 2, 4 })
    {
        rig.context.setSampleRate (rate * float (times));
        rig.module->prepare (&rig.context);
        // sine() reckons with 48000 Hz, so the tone is written lower by the same factor: 2000 Hz
        // played at 192000 is 8000 Hz again. The lengths grow alike and stay a quarter and half a
        // second.
        rig.run (sine (8000.0 / times, times * second / 4));
        const auto tail = rig.run (silence (times * second / 2)).left;
        EXPECT_LT (toDecibels (rmsOf (slice (tail, times * second / 4))), -30.0) << times;
    }
}

TEST (AnimatedReverb, GatesItsTailOnTheHostsBeats)
{
    // A square of one beat, with the coloured copy out of the balance; the bar is joined half a beat in.
    Rig rig ("AnimatedReverb", plainAnimated
                                   + Rig::Settings { { "AniOn", 1.0f },
                                                     { "LFOMode", 0.0f },
                                                     { "AniMode", 0.0f },
                                                     { "AniSync", 1.0f },
                                                     { "AniRate", 10.0f / 19 },
                                                     { "AniDepth", 1.0f },
                                                     { "AniBalance", 0.0f },
                                                     { "AniSmooth", 0.0f } });
    rig.context.songPosition = 0.5;
    const auto out = rig.run (noise (2 * second, 0.2f)).left;
    // A beat is 0.5 s and the start is half a beat in, so song position 3 is reached at 1.25 s.
    // The square is open for the first half of the beat, to 1.5 s, and shut for the rest; the
    // windows keep at least 10 ms clear of the edges.
    EXPECT_GT (decibelsIn (out, 1.26, 1.49), decibelsIn (out, 1.52, 1.74) + 60.0);
}

TEST (AnimatedReverb, ShiftsWhatItReverberatesAndRestartsItsEnvelopeOnOnsets)
{
    // The envelope takes the pitch depth from a pure octave down to nothing within half a second.
    Rig rig ("AnimatedReverb", plainAnimated
                                   + Rig::Settings { { "PitchOn", 1.0f },
                                                     { "PitchDepth", 0.5f },
                                                     { "LFOOn", 1.0f },
                                                     { "LFOTarget", 0.0f },
                                                     { "LFODepth", 0.71f },
                                                     { "LFORate", 1.0f },
                                                     { "SpaceMode", 1.0f },
                                                     { "SpaceTime", 0.0f } });
    const auto octaveShare = [] (const Channel& x) { return toDecibels (levelAt (x, 2000.0) / levelAt (x, 1000.0)); };
    // A second of quiet lets the envelope run out, so the octave heard after the onset has to come
    // from a restart.
    rig.run (silence (second));
    const auto out = rig.run (sine (1000.0, second, 0.5f)).left;
    EXPECT_GT (octaveShare (slice (out, second / 10, second / 4)), -10.0);
    EXPECT_LT (octaveShare (slice (out, 3 * second / 4)), -40.0);

    int64_t size = 0;
    EXPECT_EQ (*static_cast<const float*> (rig.module->getData (fourCC ("trig"), &size)), 1.0f);
}

TEST (AnimatedReverb, BendsItsPitchAlikeAtEveryBufferSizeWhileItsEchoesCross)
{
    const auto play = [] (int frames)
    {
        Rig rig ("AnimatedReverb", { { "Mix", 1.0f }, { "PitchMode", 1.0f } });
        Sound sound = sine (440.0, 128 * blockSize, 0.3f);

        for (int at = 0; at < 128 * blockSize; at += frames)
        {
            // The change falls at frame 8192, which both 32 and 128 divide, so both runs make it
            // at the same frame.
            if (at == 64 * blockSize)
            {
                rig.set ("PitchMode", 0.0f);
                rig.set ("DelayCross", 1.0f);
            }

            EXPECT_EQ (rig.context.beginCall (frames), frames);
            rig.process (sound, at, frames);
        }

        return sound.left;
    };

    EXPECT_LT (peakOf (difference (play (32), play (blockSize))), 1.0e-5f);
}

TEST (AnimatedReverb, ShapesTheToneOfItsTail)
{
    struct Case
    {
        const char *id, *text;
        double hertz, decibels;
    };

    const Rig::Settings brief = plainAnimated + Rig::Settings { { "SpaceMode", 1.0f }, { "SpaceTime", 0.0f } };

    // Low and High are expected to measure twice the typed gain, 6 giving 12 dB. A second-order
    // Butterworth high-pass at 1000 Hz passes 1 / sqrt (1 + 4^4) at 250 Hz, which is -24.1 dB; the
    // low-pass is read at its corner, hence -3 dB.
    for (const auto& c : { Case { "Low", "6", 60.0, 12.0 }, Case { "High", "-6", 20000.0, -12.0 },
                           Case { "HP", "1000", 250.0, -24.1 }, Case { "LP", "500", 500.0, -3.0 } })
    {
        Rig rig ("AnimatedReverb", brief);
        const double flat = rig.responseAt (c.hertz, 0.01f);
        rig.type (c.id, c.text);
        EXPECT_NEAR (rig.responseAt (c.hertz, 0.01f) - flat, c.decibels, 0.3) << c.id;
    }
}

TEST (AnimatedReverb, DucksUnderItsInput)
{
    const auto levelWith = [] (float depth)
    {
        Rig rig ("AnimatedReverb", plainAnimated
                                       + Rig::Settings { { "CompOn", 1.0f },
                                                         { "CompRouting", 0.5f },
                                                         { "CompDepth", depth },
                                                         { "CompRelease", 0.0f } });
        const auto out = rig.run (burst (noise (second, 0.3f), 2 * second)).left;
        // The level under the noise, less the level of the tail 0.8 to 1 s after it ended. Ducking
        // lowers the first, and taking the difference drops any gain common to both.
        return decibelsIn (out, 0.8, 1.0) - decibelsIn (out, 1.8, 2.0);
    };

    EXPECT_LT (levelWith (0.6f), levelWith (0.0f) - 15.0);
}

TEST (AnimatedReverb, DoesNotBurstAfterAPause)
{
    for (const float depth : { 0.6f, 1.0f })
    {
        for (const float attack : { 0.3f, 1.0f })
        {
            Rig rig ("AnimatedReverb", { { "CompDepth", depth }, { "CompAttack", attack } });
            EXPECT_LT (peakOf (rig.run (noise (second / 10, 0.5f)).left), 1.0f);
            rig.run (silence (5 * second));
            // The same noise as before the pause; it must stay below full scale after 5 s of quiet
            // as well.
            EXPECT_LT (peakOf (rig.run (noise (second / 10, 0.5f)).left), 1.0f);
        }
    }
}

TEST (AnimatedReverb, DoesNotBurstAfterItsCompressorIsSwitched)
{
    Rig rig ("AnimatedReverb", { { "CompDepth", 1.0f } });
    const auto hit = noise (second / 10, 0.5f);

    for (const float on : { 0.0f, 1.0f })
    {
        rig.run (silence (second));
        // Switched in silence right before the hit, so the change and the attack arrive together.
        rig.set ("CompOn", on);
        EXPECT_LT (peakOf (rig.run (hit).left), 1.0f) << on;
    }
}

TEST (AnimatedReverb, TakesNoLoudEchoesBehindItsCompressor)
{
    Rig rig ("AnimatedReverb", { { "CompDepth", 1.0f }, { "Low", 1.0f }, { "DelayFdbk", 0.97f }, { "Mix", 1.0f } });
    const auto sound = noise (3 * second, 0.9f);
    const float loudest = peakOf (rig.run (sound).left);
    rig.set ("DelayRouting", 1.0f);
    // The delay has been fed for three seconds with its feedback slot at 0.97 before it is moved;
    // what it still holds may not push the peak more than 6 dB above the earlier one.
    EXPECT_LT (peakOf (rig.run (sound).left), 2.0f * loudest);
}

TEST (AnimatedReverb, KeepsALowToneCleanUnderAStandingHighPass)
{
    Rig rig ("AnimatedReverb", plainAnimated + Rig::Settings { { "SpaceMode", 1.0f }, { "SpaceTime", 0.0f } });
    const auto out = slice (rig.run (sine (70.0, 2 * second, 0.2f)).left, second);
    // A pure sine has a peak of sqrt (2) times its RMS. Added harmonics raise the RMS but not the
    // level at 70 Hz, so the margin allows a residue of roughly 2.7 % of the tone.
    EXPECT_NEAR (levelAt (out, 70.0) / rmsOf (out), std::sqrt (2.0), 0.0005);
}
