// Pitch and frequency shifters, the spectral gate, the vocoder and the talk box.

#include "synthfx/spectral/Vowels.h"
#include "tools/support/ModuleBench.h"

#include <gtest/gtest.h>

using namespace Belvik::Qz4M;
using namespace bench;

namespace
{
/** Harmonics of 100 Hz, all equally strong. */
Channel buzz (int frames)
{
    auto samples = silence (frames);

    // One pulse of height 1 every hundredth of a second. Such an even train holds each multiple of
    // 100 Hz at the same level, so a peak in the output of a filter comes from the filter and not
    // from the source.
    for (size_t i = 0; i < samples.size(); i += second / 100)
        samples[i] = 1.0f;

    return samples;
}

// Steps through the range by 100 Hz, the spacing of buzz(), so from has to be a multiple of 100. A
// later harmonic must be strictly louder to win, which leaves the lowest one standing on a tie.
double findStrongestHarmonic (const Channel& samples, double from, double to)
{
    double strongest = from;

    for (double hertz = from; hertz <= to; hertz += 100.0)
        strongest = levelAt (samples, hertz) > levelAt (samples, strongest) ? hertz : strongest;

    return strongest;
}
} // namespace

TEST (SpectralEffects, FrequencyShifterKeepsTheChosenSidebands)
{
    const struct
    {
        const char* mode;
        // Expected amplitudes: 900 Hz on the left, then 1100 Hz on the left and on the right. The
        // tone is at 1000 Hz and the knob is set for a shift of 100 Hz.
        double leftBelow, leftAbove, rightAbove;
    } cases[] { { "Down", 1.002, 0.0, 0.0 },
                { "Up & Down", 1.002, 1.002, 1.002 },
                { "Stereo", 1.002, 0.0, 1.002 },
                { "Up", 0.0, 1.002, 1.002 } };

    Rig rig ("FrequencyShifter", { { "Freq", 2.0f / 3 } });

    for (const auto& [mode, leftBelow, leftAbove, rightAbove] : cases)
    {
        rig.type ("Mode", mode);
        // This output is thrown away, so that what remains of the previous mode has died down
        // before the measured second. The tone makes 1000 whole cycles in a second and therefore
        // joins the next run without a jump.
        rig.run (sine (1000.0, second));
        const auto output = rig.run (sine (1000.0, second));
        EXPECT_NEAR (levelAt (output.left, 900.0), leftBelow, 0.001) << mode;
        EXPECT_NEAR (levelAt (output.left, 1100.0), leftAbove, 0.001) << mode;
        EXPECT_NEAR (levelAt (output.right, 1100.0), rightAbove, 0.001) << mode;
        // The unshifted tone must be gone in each mode, otherwise the effect would be ring
        // modulation with dry sound mixed in.
        EXPECT_LT (levelAt (output.left, 1000.0), 0.001) << mode;
    }
}

TEST (SpectralEffects, PitchShiftMovesByOctaves)
{
    // The knob spans an octave to each side of its centre: 0.5 leaves 440 Hz where it is, 1
    // doubles it and 0 halves it.
    for (const auto& [shift, hertz] : { std::pair { 1.0f, 880.0 }, { 0.5f, 440.0 }, { 0.0f, 220.0 } })
    {
        const auto output =
            slice (Rig ("PitchShift", { { "Shift", shift } }).run (sine (440.0, second, 0.1f)).right, second / 2);
        EXPECT_GT (levelAt (output, hertz), 0.1) << hertz;
        // A lone sine has an amplitude of √2 times its RMS. Reaching 0.95 of that means that about
        // 90 % of the power (0.95² = 0.9025) sits at the expected pitch.
        EXPECT_GT (levelAt (output, hertz), 0.95 * std::sqrt (2.0) * rmsOf (output)) << hertz;
    }
}

TEST (SpectralEffects, PitchShiftKeepsHarmonicsInTune)
{
    constexpr double fundamental = 220.0;
    constexpr int harmonics = 10;
    const auto tone = signals::generate (4 * second,
                                         [] (int i)
                                         {
                                             double x = 0.0;

                                             for (int h = 1; h <= harmonics; ++h)
                                                 x += 0.05 / h * std::sin (h * fundamental * 2.0 * pi * i / rate);

                                             return x;
                                         });

    for (const float semitones : { -12.0f, -5.0f, 0.0f, 3.0f, 7.0f, 12.0f })
    {
        // The knob covers 24 semitones around 0.5, so -12 becomes 0, 7 becomes about 0.79 and 12
        // becomes 1.
        Rig rig ("PitchShift", { { "Shift", 0.5f + semitones / 24.0f } });
        const auto output = slice (rig.run (tone).left, 2 * second);
        double power = 0.0; // within a hertz of where each harmonic belongs

        // A sine of amplitude a has the power a² / 2. At 7 semitones the ratio is 2^(7/12), about
        // 1.498, and the fundamental is looked for near 329.6 Hz.
        for (int h = 1; h <= harmonics; ++h)
            power += 0.5 * square (levelAt (output, h * fundamental * std::exp2 (semitones / 12.0)));

        // Compared with the power of the whole output, so harmonics that are out of tune count
        // against the limit just as noise does.
        EXPECT_GT (power, 0.98 * square (rmsOf (output))) << semitones;
    }
}

TEST (SpectralEffects, PitchShiftKeepsAnAttackSharp)
{
    constexpr int hit = second / 2, latency = 2048;
    auto drum = noise (second, 0.5f);

    // Silence up to the hit, then noise that falls to 1/e within 25 ms.
    for (int i = 0; i < second; ++i)
        drum[size_t (i)] *= i < hit ? 0.0f : std::exp (-40.0f * float (i - hit) / rate);

    const auto output = Rig ("PitchShift").run (drum).left;
    // With the delay taken off, this part of the output lies before the hit. Energy found here is
    // smear ahead of the attack, and it may be 2 % of the total at most.
    const auto ahead = slice (output, 0, hit + latency);
    EXPECT_LT (dot (ahead, ahead), 0.02 * dot (output, output));
}

TEST (SpectralEffects, OpenGateIsAsLateAsItReports)
{
    Rig rig ("Spectral");
    // The pulse goes in at frame 5000 and must peak at 7048.
    EXPECT_EQ (loudestFrame (rig.run (impulse (second, 5000, 0.1f)).left), 5000 + 2048);
    // An amplitude of 0.05 comes out as 0.05625, a gain of 1.125 or about 1.02 dB.
    EXPECT_NEAR (rig.responseAt (1000.0, 0.05f), toDecibels (0.05625 / 0.05), 0.08);

    int64_t size = 0;
    // The figure given to the host must equal the delay just measured, or the host would line up
    // the track wrongly.
    EXPECT_EQ (*static_cast<const int32_t*> (rig.module->getData (fourCC ("ltcy"), &size)), 2048);
}

TEST (SpectralEffects, GateClosesByFrequencyLevelChanceAndHarmony)
{
    // With MinFreq above MaxFreq the band turns inside out: 1000 Hz is then blocked and 4000 Hz
    // passes. Each case needs at least one setting, because the first one labels a failure.
    const struct
    {
        Rig::Settings settings;
        double hertz;
        float level;
        bool passes;
    } cases[] {
        { { { "MinFreq", 0.5f }, { "MaxFreq", 0.7f } }, 1000.0, 0.02f, true },
        { { { "MinFreq", 0.5f }, { "MaxFreq", 0.7f } }, 4000.0, 0.02f, false },
        { { { "MinFreq", 0.7f }, { "MaxFreq", 0.5f } }, 1000.0, 0.02f, false },
        { { { "MinFreq", 0.7f }, { "MaxFreq", 0.5f } }, 4000.0, 0.02f, true },
        { { { "MinLev", 0.7f } }, 1000.0, 0.02f, true },
        { { { "MinLev", 0.7f } }, 1000.0, 0.001f, false },
        { { { "Dissolve", 1.0f } }, 1000.0, 0.02f, false },
        { { { "HarmOn", 1.0f }, { "Harm", 0.6f } }, 1760.0, 0.02f, true },
        { { { "HarmOn", 1.0f }, { "Harm", 0.6f } }, 1320.0, 0.02f, false },
    };

    for (const auto& [settings, hertz, level, passes] : cases)
    {
        Rig rig ("Spectral", settings);
        // Note 69 is the A at 440 Hz. With Harm at 0.6 its fourth harmonic, 1760 Hz, has to pass
        // and its third, 1320 Hz, has to go.
        const uint8_t noteOn[] { 0x93, 69, 100 };
        EXPECT_TRUE (rig.module->handleMidiEvent (noteOn));
        const double response = rig.responseAt (hertz, level);
        // Anything between -15 and -1 dB fails either way, so a gate that is half open satisfies
        // no case.
        EXPECT_TRUE (passes ? response > -1.0 : response < -15.0) << settings[0].first << hertz << ": " << response;
    }
}

TEST (SpectralEffects, GateHoldsLoudSoundsAtItsMaximumLevel)
{
    Rig rig ("Spectral", { { "MaxLev", 0.9f } });
    // The response is relative to the input. Ten times the input at the same output level reads 20
    // dB lower, hence the subtraction.
    const double soft = rig.responseAt (1000.0, 0.1f) - 20.0;
    EXPECT_NEAR (rig.responseAt (1000.0, 1.0f), soft, 1.0);
}

TEST (SpectralEffects, GateHoldsWhatComesIntoItsBand)
{
    // The slow attack gives a sound that enters the band without a known level plenty of time to
    // overshoot.
    const Rig::Settings slow { { "MaxLev", 0.7f }, { "Attack", 1.0f }, { "Release", 0.5f } };
    const auto loud = noise (second / 2, 0.5f);
    Rig open ("Spectral", slow), opened ("Spectral", slow);
    opened.set ("MinFreq", 1.0f);

    // Both rigs hear the same noise, but one of them has MinFreq at the top meanwhile. Its levels
    // must be followed even where nothing is let through.
    for (auto* rig : { &open, &opened })
        rig->run (loud);

    opened.set ("MinFreq", 0.0f);
    EXPECT_LT (peakOf (opened.run (loud).left), 1.5f * peakOf (open.run (loud).left));
}

TEST (SpectralEffects, VocoderShapesTheCarrierLikeTheModulator)
{
    for (const float mode : { 0.0f, 1.0f })
    {
        for (const auto& [formant, hertz] : { std::pair { 0.5f, 1000.0 }, { 1.0f, 2000.0 }, { 0.0f, 500.0 } })
        {
            Rig rig ("Vocoder", { { "Mode", mode }, { "Formant", formant }, { "Bands", 1.0f } });
            // The left channel is the modulator and the right one the carrier. The first half
            // second is left out as settling time.
            const auto spoken = slice (rig.run ({ sine (1000.0, second, 0.1f), buzz (second) }).left, second / 2);
            // The tolerance grows with the pitch: 55 Hz around 500 admits no other harmonic, 110
            // Hz around 1000 admits one on either side.
            EXPECT_NEAR (findStrongestHarmonic (spoken, 100.0, 5000.0), hertz, 0.11 * hertz) << mode;

            // The same rig goes on, so this also shows that the modulator's last level fades
            // within half a second.
            const auto unspoken = slice (rig.run ({ silence (second), buzz (second) }).left, second / 2);
            EXPECT_LT (rmsOf (unspoken), 0.001 * rmsOf (spoken)) << mode;
        }
    }
}

TEST (SpectralEffects, VocoderBringsNoOldSoundBackWithAnEngine)
{
    for (const float mode : { 0.0f, 1.0f })
    {
        Rig rig ("Vocoder", { { "Mode", mode }, { "Release", 1.0f }, { "VocHigh", 0.0f } });
        rig.run (noise (second / 2, 0.1f));

        // For mode 0 the course is 0, 1, 0: the engine that heard the noise is left and entered
        // again. The long release would keep its old levels alive if they were not dealt with.
        for (const float engine : { mode, 1.0f - mode, mode })
        {
            rig.set ("Mode", engine);
            rig.run (silence (second / 10));
        }

        EXPECT_LT (peakOf (rig.run ({ silence (second), buzz (second) }).left), 1.0e-3f) << mode;
    }
}

TEST (SpectralEffects, StereoDelinkPartsTheSidesAboveItsFrequency)
{
    for (const auto& [hertz, isParted] : { std::pair { 300.0, false }, { 5000.0, true } })
    {
        const auto output =
            Rig ("Spectral", { { "Stereo", 1.0f }, { "StereoLP", 0.6f } }).run (sine (hertz, second, 0.02f));
        // The sides count as parted when their difference exceeds a tenth of the left side's RMS.
        EXPECT_EQ (rmsOf (difference (output.left, output.right)) > 0.1 * rmsOf (output.left), isParted) << hertz;
    }
}

TEST (SpectralEffects, VowelsAreStableAndCloseToTheirNeighbours)
{
    const auto& vowels = getVowels();

    for (size_t i = 0; i < vowels.size(); ++i)
    {
        // A filter built from reflection coefficients is stable as long as each stays below 1 in
        // magnitude.
        const Channel own (vowels[i].reflection.begin(), vowels[i].reflection.end());
        // The index wraps, so the last vowel is also compared with the first.
        const auto& next = vowels[(i + 1) % vowels.size()].reflection;
        EXPECT_LT (peakOf (own), 0.99f) << i;
        EXPECT_LT (peakOf (difference (own, { next.begin(), next.end() })), 0.5f) << i;
    }
}

TEST (SpectralEffects, TalkBoxSpeaksTheVowelItShows)
{
    const std::tuple<float, const char*, double> cases[] { { 0.0f, "OO ", 200.0 },
                                                           { 0.27f, "AH ", 800.0 },
                                                           { 0.58f, "EE ", 300.0 } };

    for (const auto& [place, name, firstFormant] : cases)
    {
        Rig rig ("TalkBox", { { "Vowel", place } });
        EXPECT_EQ (rig.text ("Vowel"), name);
        const auto output = slice (rig.run (buzz (second)).left, second / 2);
        // The harmonics lie 100 Hz apart, so the peak may miss the formant by one of them: 700 to
        // 900 Hz for "AH ". The search ends at 1000 Hz to keep higher formants out.
        EXPECT_NEAR (findStrongestHarmonic (output, 100.0, 1000.0), firstFormant, 100.0) << name;
    }
}

TEST (SpectralEffects, TalkBoxSpeaksAllVowelsOfASawAboutEquallyLoud)
{
    const auto saw = signals::generate (second / 2, [] (int i) { return 0.2 * (fraction (110.0 * i / rate) - 0.5); });
    std::vector<double> levels;

    // A new rig for each place keeps one vowel from ringing into the next measurement.
    for (float place = 0.0f; place < 1.0f; place += 0.05f)
        levels.push_back (toDecibels (rmsOf (slice (Rig ("TalkBox", { { "Vowel", place } }).run (saw).left, second / 4))
                                      / rmsOf (saw)));

    const auto [quietest, loudest] = std::minmax_element (levels.begin(), levels.end());
    EXPECT_LT (*loudest - *quietest, 11.0); // the open vowels stand at the highest gain that a record may have
}

TEST (SpectralEffects, TalkBoxVowelFollowsTheBeatAndTheInput)
{
    const auto getPlace = [] (Rig& rig)
    {
        int64_t size = 0;
        return *static_cast<const float*> (rig.module->getData (12, &size));
    };

    // Neither rig sets Vowel, so both start from its default of 0.3, and a full swing adds 0.5.
    Rig swept ("TalkBox", { { "LfoSync", 1.0f }, { "LfoRate", 0.2f }, { "LfoWave", 0.4f }, { "LfoDepth", 1.0f } });
    swept.context.songPosition = 1.0;
    swept.run (silence (second / 2));
    EXPECT_NEAR (getPlace (swept), 0.3f + 0.5f, 0.01f);

    Rig played ("TalkBox", { { "EnvDepth", 1.0f }, { "EnvAttack", 0.0f }, { "EnvRelease", 0.0f } });
    played.run (silence (second));
    // The envelope works downwards here: silence leaves the vowel at 0.8 and loud noise brings it
    // back to 0.3.
    EXPECT_NEAR (getPlace (played), 0.3f + 0.5f, 0.01f);
    played.run (noise (second));
    EXPECT_NEAR (getPlace (played), 0.3f, 0.01f);
}
