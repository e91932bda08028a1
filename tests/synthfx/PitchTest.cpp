/*
 * Feeds tones, noise, impulses and note numbers to the pitch effects and to the chord detector,
 * and checks pitch, level and timing against worked-out figures. Pitch checks hand the output of a
 * Rig to findPitch(), which answers zero when the tone is too weak, so silence cannot pass as a
 * match. Harmonizer tests that measure sound start from firstVoiceAlone() and then set what they
 * examine.
 */
#include "synthfx/pitch/CurrentOrLastTriad.h"
#include "tools/support/ModuleBench.h"

#include <gtest/gtest.h>

using namespace Belvik::Qz4M;
using namespace bench;

namespace
{
/** Eight harmonics, falling off as a voice's do. */
Channel sung (double hertz, int frames)
{
    Channel samples = silence (frames);

    // Each harmonic is subtracted, which only turns the sum upside down; the amplitudes run 0.3,
    // 0.15, 0.1 and so on to 0.0375.
    for (int harmonic = 1; harmonic <= 8; ++harmonic)
        samples = difference (samples, sine (hertz * harmonic, frames, 0.3f / float (harmonic)));

    return samples;
}

/** The frequency of the strongest partial within a fifth of the expected one, over the last quarter second. */
double findPitch (const Channel& samples, double expected)
{
    const auto end = slice (samples, int (samples.size()) - second / 4);
    double best = expected;

    // First a coarse search, then a fine one 3 Hz around the best. A quarter second through a Hann
    // window gives a peak about 16 Hz wide at its foot, so steps of 4 Hz cannot jump over it.
    for (const double step : { 4.0, 0.25 })
    {
        const double reach = step > 1.0 ? 0.2 * expected : 3.0, centre = best;
        double highest = 0.0;

        for (double hertz = centre - reach; hertz < centre + reach; hertz += step)
        {
            if (const double level = levelAt (end, hertz); level > highest)
            {
                highest = level;
                best = hertz;
            }
        }
    }

    return levelAt (end, best) > 0.02 ? best : 0.0;
}

std::string textOf (Rig& rig, uint32_t code)
{
    int64_t size = 0;
    return static_cast<const char*> (rig.module->getData (code, &size));
}

Rig::Settings firstVoiceAlone()
{
    return { { "LeadVol", 0.0f }, { "HarmVol", 1.0f },      { "On2", 0.0f },         { "On3", 0.0f },
             { "On4", 0.0f },     { "TimeHumanize", 0.0f }, { "TuneHumanize", 0.0f } };
}
} // namespace

TEST (PitchShifter, BarelyTouchesAnUnshiftedSound)
{
    // The two coefficients add up to one, so low tones keep their level and only the treble is
    // softened.
    EXPECT_EQ (Rig ("PitchShifter").run (impulse (4)).left, (Channel { 0.75f, 0.25f, 0.0f, 0.0f }));
}

TEST (PitchShifter, ShiftsInEveryModeAndBothWays)
{
    for (const float mode : { 0.0f, 0.25f, 0.5f, 0.75f, 1.0f })
    {
        Rig rig ("PitchShifter", { { "Mode", mode } });

        // The history of "Beats" is too short to splice an octave on whole periods.
        for (const float semitones : { mode == 0.5f ? 5.0f : 12.0f, -7.0f, 3.0f })
        {
            // The slot spans 48 semitones around its middle: an octave up is 0.75, seven down
            // about 0.354. The rig is kept between shifts, so the later ones are changes to a
            // running module.
            rig.set ("Shift", 0.5f + semitones / 48.0f);
            const double expected = 440.0 * std::exp2 (semitones / 12.0);
            const auto out = rig.run (sine (440.0, second, 0.5f)).right;
            EXPECT_NEAR (findPitch (out, expected), expected, 0.01 * expected) << "mode " << mode;
            EXPECT_NEAR (rmsOf (slice (out, second / 2)), 0.354, 0.04) << "mode " << mode << " by " << semitones;
        }
    }
}

TEST (PitchShifter, ChangesItsModeInAShortSilence)
{
    Rig rig ("PitchShifter");

    const auto play = [&]
    {
        Sound sound = constant (1.0f, second / 50);
        rig.process (sound, 0, second / 50);
        return sound.left;
    };

    play();
    rig.set ("Mode", 1.0f);
    const auto fading = play();
    // Frame 240 lies 5 ms in. One fade at its half would leave 0.5 of the constant; two multiplied
    // leave 0.25.
    EXPECT_NEAR (fading[second / 200], 0.25f, 0.01f) << "the history is faded too";
    EXPECT_NE (fading.back(), 0.0f) << "no gap is longer than the fades";
    EXPECT_FLOAT_EQ (play().back(), 1.0f);
}

TEST (AutoTune, PullsAVoiceOntoItsScale)
{
    struct Case
    {
        const char *key, *scale, *reference;
        double input, expected;
        const char* note;
    };

    // 282 Hz lies nearest to C#, which C major lacks; D is 0.7 semitones away and C 1.3, so D
    // wins. With only the root allowed, 220 Hz goes up three semitones to C rather than down nine.
    for (const auto& c :
         { Case { "A", "Chromatic", "440", 450.0, 440.0, "A" }, Case { "A", "Chromatic", "460", 450.0, 460.0, "A" },
           Case { "C", "Major", "440", 282.0, 293.66, "D" }, Case { "C", "Root", "440", 220.0, 261.63, "C" },
           Case { "A", "Chromatic", "440", 554.37, 554.37, "C#" } })
    {
        Rig rig ("AutoTune", { { "RetuneTime", 0.0f } });
        EXPECT_EQ (textOf (rig, fourCC ("note")), "-");
        rig.type ("Key", c.key);
        rig.type ("Scale", c.scale);
        rig.type ("Reference", c.reference);

        for (const auto& voice : { sine (c.input, second / 2, 0.5f), sung (c.input, second / 2) })
        {
            EXPECT_NEAR (findPitch (rig.run (voice).left, c.expected), c.expected, 1.5) << c.scale;
            EXPECT_EQ (textOf (rig, fourCC ("note")), c.note);
        }
    }
}

TEST (AutoTune, LetsNoiseThroughUntuned)
{
    Rig rig ("AutoTune");
    const auto input = noise (second / 2, 0.3f);
    EXPECT_NEAR (toDecibels (rmsOf (rig.run (input).left) / rmsOf (input)), 1.0, 3.0);
    EXPECT_EQ (textOf (rig, fourCC ("note")), "-");
}

TEST (VocalHarmonizer, SingsByScaleByIntervalOrAFixedNote)
{
    // In E minor the third above A is a minor one, the third above G a major one.
    const std::tuple<const char*, const char*, double, double> cases[] {
        { "Scale", "3rd+", 220.0, 261.63 }, { "Scale", "3rd+", 196.0, 246.94 }, { "Scale", "5th-", 220.0, 164.81 },
        { "Chroma", "+6", 220.0, 311.13 },  { "Fixed", "A3", 180.0, 220.0 },    { "Fixed", "A3", 300.0, 220.0 },
    };

    // From A at 220 Hz, "5th-" takes E, the fifth above, an octave lower: 329.63 / 2 is 164.81.
    // "+6" counts semitones, 220 x 2^(6/12) being 311.13. The fixed note is approached from both
    // sides, up from 180 Hz and down from 300 Hz.
    for (const auto& [mode, note, input, expected] : cases)
    {
        Rig rig ("VocalHarmonizer", firstVoiceAlone());
        rig.type ("Mode1", mode);
        rig.type ("Note1", note);
        const auto out = rig.run (sung (input, second));
        EXPECT_NEAR (findPitch (out.left, expected), expected, 0.015 * expected) << note << " of " << input;
        EXPECT_EQ (peakOf (out.right), 0.0f);
    }
}

TEST (VocalHarmonizer, EqualisesTheVoicesButNotTheLead)
{
    // Each band is put on one harmonic of the voice.
    const std::tuple<const char*, const char*, const char*, double> bands[] { { "EQLow", "EQLowF", "200", 200.0 },
                                                                              { "EQMid", "EQMidF", "800", 800.0 },
                                                                              { "EQHigh", "EQHighF", "1600", 1600.0 } };

    for (const auto& [gainId, frequencyId, frequency, hertz] : bands)
    {
        Rig rig ("VocalHarmonizer", firstVoiceAlone());
        rig.set ("LeadVol", 1.0f);
        rig.type ("Note1", "Unison");
        rig.type ("Scale", "Chromatic");
        rig.type (gainId, "9");
        rig.type (frequencyId, frequency);
        rig.run (silence (second));

        // A structured binding cannot be captured in C++17, hence the copy of hertz.
        const auto voiceLevel = [&, hertz = hertz]
        {
            const auto lead = sung (200.0, second);
            const auto out = rig.run (lead);
            EXPECT_EQ (out.right, lead);
            return toDecibels (levelAt (slice (difference (out.left, lead), second / 2), hertz));
        };

        const double bypassed = voiceLevel();
        rig.set ("EQOn", 1.0f);
        // Both levels are read at the same harmonic of the same rig, so the voice's own level
        // cancels out and the typed 9 dB remains.
        EXPECT_NEAR (voiceLevel() - bypassed, 9.0, 0.3) << gainId;
    }
}

TEST (VocalHarmonizer, KeepsTheVowelUnlessItsFormantIsMoved)
{
    // 125 pulses a second into one resonance, which must not follow the fourth that the voice sings above them.
    Channel vowel = silence (second);

    for (size_t i = 0; i < vowel.size(); ++i)
    {
        // 384 frames are 8 ms. Each pulse has sunk to exp (-5.6), about 0.4 % of its start, when
        // the next begins, so cutting it off there leaves hardly a step.
        const double time = double (i % 384) / rate;
        vowel[i] = float (0.5 * std::exp (-700.0 * time) * std::sin (2.0 * pi * 1500.0 * time));
    }

    for (const float semitones : { -7.0f, 0.0f, 7.0f })
    {
        Rig rig ("VocalHarmonizer", firstVoiceAlone());
        rig.type ("Range", "Low");
        rig.type ("Mode1", "Chroma");
        rig.type ("Note1", "+5");
        rig.set ("Formant1", 0.5f + semitones / 14.0f);
        const auto out = slice (rig.run (vowel).left, second / 2);
        // For a sine of frequency f, the RMS of the sample-to-sample difference over the RMS is
        // about 2 pi f / rate, so this gives the frequency about which the energy is centred. A
        // formant moved up by 7 semitones should take it from 1500 to about 2247 Hz.
        const double centre = rmsOf (difference (slice (out, 1), out)) / rmsOf (out) * rate / (2.0 * pi);
        EXPECT_NEAR (12.0 * std::log2 (centre / 1500.0), semitones, 1.0);
    }
}

TEST (VocalHarmonizer, DriftsInTuningAndTimeWhenHumanized)
{
    // The first voice drifts over two seconds: from 4 % flat to 4 % sharp, and from on time to 100 ms late.
    Rig tuned ("VocalHarmonizer", firstVoiceAlone());
    tuned.set ("TuneHumanize", 1.0f);
    tuned.type ("Mode1", "Chroma");
    tuned.type ("Note1", "0");
    const auto out = tuned.run (sine (300.0, 2 * second, 0.5f)).left;
    // findPitch() reads the last quarter second, here centred on 0.5 s: a quarter of the way from
    // -4 % to +4 % is -2 %, or 294 Hz. The next slice is centred on 1.5 s and gives +2 %.
    EXPECT_NEAR (findPitch (slice (out, 0, 5 * second / 8), 300.0), 294.0, 1.5);
    EXPECT_NEAR (findPitch (slice (out, 0, 13 * second / 8), 300.0), 306.0, 1.5);

    const auto latenessAt = [] (float amount)
    {
        Rig rig ("VocalHarmonizer", firstVoiceAlone());
        rig.set ("TimeHumanize", amount);
        rig.run (silence (3 * second / 2));
        return double (loudestFrame (rig.run (impulse (second / 4)).left)) / rate;
    };

    // The lateness without drift is subtracted as fixed latency. The impulse goes in at 1.5 s,
    // when the drift stands at 75 ms, and the drift grows while the impulse waits: at 1.579 s it
    // is 79 ms.
    EXPECT_NEAR (latenessAt (1.0f) - latenessAt (0.0f), 0.079, 0.007);
}

TEST (VocalHarmonizer, DelaysAVoiceByUpToThreeSecondsAndFollowsTheTempo)
{
    Rig rig ("VocalHarmonizer", firstVoiceAlone());
    rig.set ("Delay1", 1.0f);
    rig.setTempo (80.0);
    const auto out = rig.run (sine (220.0, 7 * second / 2, 0.5f)).left;
    // Three seconds hold four beats at 80 BPM. At 120 BPM four beats take only two, so a delay
    // that ignored the new tempo would break this silence.
    EXPECT_EQ (peakOf (slice (out, second / 10, 29 * second / 10)), 0.0f);
    EXPECT_GT (rmsOf (slice (out, 31 * second / 10)), 0.05);
}

TEST (VocalHarmonizer, NamesTheChordOfItsMidiInput)
{
    Rig rig ("VocalHarmonizer");
    const uint8_t messages[][3] { { 0x90, 60, 99 }, { 0x91, 64, 99 }, { 0x90, 67, 99 }, { 0xB0, 123, 0 } };

    // Three note-ons over two channels must be answered with true; controller 123, all notes off,
    // with false. The chord is still named after it.
    for (const auto& message : messages)
        EXPECT_EQ (rig.module->handleMidiEvent (message), message[2] > 0);

    EXPECT_EQ (textOf (rig, fourCC ("gTxt")), "C-Maj");
}

TEST (CurrentOrLastTriad, NamesChordsAndKeepsTheLastOne)
{
    // Negative notes are released.
    const std::pair<std::vector<int>, const char*> cases[] {
        { { 60 }, "A-Maj" },
        { { 60, 64, 67, -67, -64 }, "C-Maj" },
        { { 60, 64, 67, -60 }, "C-Maj" },
        { { 57, 60, 64 }, "A-min" },
        { { 65, 69, 72 }, "F-Maj" },
        { { 55, 60, 62 }, "G-sus4" },
        { { 60, 65, 67 }, "C-sus4" },
        { { 60, 63, 67, 70 }, "C-min" },
        { { 60, 64, 67, 71 }, "C-Maj" },
        { { 63, -63, 60, 67 }, "C-min" },
        { { 60, 61, 62, 63, 64, 65, 66, 67, -61, -62, -63, -65, -66 }, "C-Maj" },
    };

    // A new detector for each case, so no chord carries over from the one before. Where four held
    // notes contain two triads, the one on the lower root is expected: C E G B gives C-Maj, not
    // E-min. An E flat released before C and G arrive still completes C minor.
    for (const auto& [notes, expected] : cases)
    {
        CurrentOrLastTriad detector;

        for (const int note : notes)
            note > 0 ? detector.noteOn (note) : detector.noteOff (-note);

        CurrentOrLastTriad::Name name;
        detector.getName (&name);
        EXPECT_STREQ (name, expected) << testing::PrintToString (notes);
    }
}

TEST (VocalDoubler, PutsASingleVoiceOppositeTheLead)
{
    const Rig::Settings settings { { "VoiceNum", 0.0f }, { "Spread", 1.0f }, { "Pitch", 1.0f } };
    const auto input = sine (300.0, 2 * second, 0.5f);
    const auto out = Rig ("VocalDoubler", settings).run (input);
    EXPECT_LT (peakOf (difference (out.left, input)), 1.0e-4f);
    EXPECT_NEAR (rmsOf (slice (out.right, second)), 1.5 * rmsOf (input), 0.05);

    const auto late = slice (out.right, 3 * second / 2);
    EXPECT_LT (levelAt (late, 290.0), 0.02) << "the first voice sings sharp";
    EXPECT_LT (levelAt (late, 300.0), 0.6);
}

TEST (VocalDoubler, LosesNoVoiceWhenTheCountChangesDuringAFade)
{
    const Rig::Settings settings { { "VoiceNum", 1.0f }, { "Pitch", 0.0f }, { "Delay", 0.0f }, { "LeadVol", 0.0f } };

    for (const float last : { 1.0f, 0.75f })
    {
        Rig changed ("VocalDoubler", settings), untouched ("VocalDoubler", settings);
        untouched.set ("VoiceNum", last);
        changed.set ("VoiceNum", 0.5f);
        // About 5 ms, meant to leave the first change unfinished when the next one comes. The
        // other rig goes straight to the last count and serves as the reference.
        changed.run (noise (2 * blockSize));
        changed.set ("VoiceNum", last);

        const auto levelOf = [] (Rig& rig)
        { return toDecibels (rmsOf (slice (rig.run (noise (second)).left, second / 3))); };
        EXPECT_NEAR (levelOf (changed), levelOf (untouched), 1.5);
    }
}

TEST (VocalDoubler, StaysCloseBehindAfterAPause)
{
    Rig rig ("VocalDoubler", { { "LeadVol", 0.0f }, { "Delay", 0.1f } });

    for (int phrase = 0; phrase < 12; ++phrase)
    {
        // Phrases grow by 331 frames, so they stop at a different point each time; the longest
        // ends at frame 13241, or 276 ms. The check from 750 ms on leaves the voices at least 474
        // ms to fall silent.
        Channel input = sine (80.0, second / 5 + 331 * phrase, 0.5f);
        input.resize (input.size() + second);
        EXPECT_LT (peakOf (slice (rig.run (input).left, 3 * second / 4)), 1.0e-6f) << "phrase " << phrase;
    }
}
