// Knobs that are turned while a sound plays.
#include "engine/effects/EffectCases.h"

namespace
{
constexpr int rate = 48000, step = rate / 50; // 20 ms

/** The largest leap of a sound: a third difference, which a low tone leaves alone. */
double clickIn (Signal const& x)
{
    double largest = 0;

    for (size_t i = 3; i < x.size(); ++i)
        largest = std::max (largest, std::abs (x[i] - 3.0 * x[i - 1] + 3.0 * x[i - 2] - x[i - 3]) / 2);

    return largest;
}

TEST (MovingKnobs, DoNotClick)
{
    std::pair<EffectSetup, std::vector<char const*>> const cases[] {
        { { "@PeakLimiter" }, { "Attack", "Threshold" } },
        { { "@GranularShifter" }, { "Delay Size", "Dry/Wet" } },
        { { "@GranularShifter", "", { { "Delay Size", 1 } } }, { "Fade Range" } },
        { { "@MVERB", "", { { "Dry/Wet", 1 } } }, { "Pre-Delay", "Decay Time", "Treble EQ", "Dry/Wet" } },
        { { "@WDLVB" }, { "Density", "PreDelay", "Size", "HiCut", "Dry/Wet" } },
        { { "@FracDelay" }, { "Depth" } },
        { { "@DriveShaper", "", { { "Drive", 0.2f } } }, { "Bias" } },
        { { "@3BEQ" }, { "Low Gain", "Mid Gain", "Hi Gain" } },
        { { "@MBEQ" }, { "Band1 Gain", "Band3 Gain", "Band5 Gain" } },
        { { "@Limiter" }, { "PreGain", "PostGain" } },
        { { "@NLLimiter" }, { "PreGain", "PostGain" } },
        { { "@QRDRV" }, { "Drive" } },
        { { "@QRLMT" }, { "Threshold" } },
        { { "@Allpass" }, { "Feedback" } },
        { { "@Formant" }, { "End" } },
        { { "@Chorus" }, { "Intensity" } },
        { { "@Phaser" }, { "Depth", "Dirt" } },
        { { "@Ensemble" }, { "Dry/Wet" } },
        { { "@ModDelay" }, { "Dry/Wet" } },
        { { "@RotarySpeaker" }, { "Dry/Wet" } },
        { { "@Crossover" }, { "Dry/Wet" } },
        { { "@CustomShaper" }, { "Dry/Wet" } },
        { { "@NamedInMixer" }, { "Dry/Wet" } },
        { { "@DIOD" }, { "Rez" } },
        { { "@TRANSFLT" }, { "Rez" } },
        { { "@Wah" }, { "Low Mix" } },
        { { "@SoftClipper" }, { "Drive" } },
        { { "@DiodeClipper" }, { "Drive" } },
        { { "@Compressor" }, { "Threshold" } },
        { { "@Pan" }, { "Pan" } },
        { { "@SineShaper" }, { "Offset" } },
        { { "@Waveguide" }, { "Pitch" } },
        { { "@DualDelay" }, { "Feedback" } },
        { { "@Delay", R"({"hasFilter":false})" }, { "Feedback (L)" } },
        { { "@Delay", R"({"hasFilter":false,"maxDelayTime":20})" }, { "Left delay" } },
        { { "@Delay" }, { "Filter Type" } },
        { { "@DualDelay" }, { "Filter Type" } },
    };

    auto const tone = sine (110.0 / rate, rate + 100 * step, 0.5f);

    for (auto const& [setup, knobs] : cases)
    {
        for (auto const* knob : knobs)
        {
            TypeBench bench (rate);
            auto& effect = setup.addTo (bench);
            Signal output;

            bench.set (effect, knob, 0);
            bench.render (slice (tone, 0, rate));

            for (int at = rate, percent = 1; percent <= 100; ++percent, at += step)
            {
                effect.setParameter (indexOf (effect, knob), (float) percent / 100);
                auto const moved = bench.render (slice (tone, at, at + step));
                output.insert (output.end(), moved.begin(), moved.end());
            }

            EXPECT_LT (toDecibels (clickIn (output) / 0.5), -40) << setup.type << " " << knob;
        }
    }
}

TEST (MovingKnobs, DoNotClickWhenTheyJump)
{
    std::pair<EffectSetup, std::vector<char const*>> const cases[] {
        { { "@Delay", R"({"hasFilter":false,"maxDelayTime":2000})" },
          { "Process Mode", "Left Enabled", "Tempo sync" } },
        { { "@Delay" }, { "Post-Fb filter" } },
        { { "@Waveguide" }, { "Scaling", "Damping" } },
        { { "@GranularShifter" }, { "4 Taps" } },
        { { "@Mono" }, { "Mode" } },
        { { "@MVERB", "", { { "Dry/Wet", 1 } } }, { "Diffusion" } },
        { { "@DiodeClipper" }, { "Shape+", "Shape-" } },
        { { "@DualDelay" }, { "Tempo sync", "Left delay" } },
        { { "@Compressor" }, { "Upwards" } },
        { { "@Limiter" }, { "Oversample" } },
        { { "@WaveFolder", "", { { "Scale", 0 } } }, { "Smooth" } },
    };

    auto const tone = sine (110.3 / rate, 8 * rate, 0.5f);

    for (auto const& [setup, knobs] : cases)
    {
        for (auto const* knob : knobs)
        {
            TypeBench bench (rate);
            auto& effect = setup.addTo (bench);
            Signal output;

            for (int at = 0; at < 8 * rate; at += 2 * rate)
            {
                bench.set (effect, knob, std::array { 0.0f, 1.0f, 0.7f, 0.0f }[(size_t) (at / rate / 2)]);
                auto const moved = bench.render (slice (tone, at, at + 2 * rate));
                output.insert (output.end(), moved.begin(), moved.end());
            }

            EXPECT_LT (clickIn (slice (output, rate)), 0.03) << setup.type << " " << knob;
        }
    }
}

TEST (MovingKnobs, HoldAtOnceWhereNothingHasSoundedYet)
{
    std::pair<char const*, char const*> const cases[] {
        { "@Limiter", "Oversample" }, { "@Compressor", "Upwards" },   { "@WaveFolder", "Smooth" },  { "@Mono", "Mode" },
        { "@Delay", "Process Mode" }, { "@DualDelay", "Tempo sync" }, { "@PeakLimiter", "Attack" }, { "@Gain", "Gain" },
        { "@SVF", "Cutoff" },         { "@Qz4Distortion", "Drive" },
    };

    for (auto const& [type, knob] : cases)
    {
        auto const render = [type = type, knob = knob] (bool startsAnew)
        {
            TypeBench bench (rate);
            auto& effect = EffectSetup { type, "", { { "Dry/Wet", 1 } } }.addTo (bench);
            bench.set (effect, knob, 1);

            if (startsAnew)
                effect.clearAllVoices();

            return bench.render (noise (rate));
        };

        EXPECT_EQ (render (false), render (true)) << type << " " << knob;
    }
}

TEST (MovingKnobs, HoldAtOnceWhereAnEffectComesBackFromABypass)
{
    auto const render = [] (float before, float whileOff)
    {
        TypeBench bench (rate);
        auto& gain = bench.add ("@Gain");
        bench.set (gain, "Gain", before);
        bench.render (noise (step));
        gain.setBypassed (true);
        bench.render (noise (2 * step));
        bench.set (gain, "Gain", whileOff);
        gain.setParameter (indexOf (gain, "Gain"), 0.2f); // in the same tick as the switch
        gain.setBypassed (false);
        return bench.render (noise (step));
    };

    auto const expected = render (0.2f, 0.2f);
    EXPECT_EQ (render (1, 0.2f), expected);
    EXPECT_EQ (render (1, 1), expected);
}

TEST (MovingKnobs, SoundTheSameInPiecesOfAnyLength)
{
    std::pair<char const*, char const*> const cases[] {
        { "@DriveShaper", "Drive" },          { "@PeakLimiter", "Attack" }, { "@Delay", "Filter Type" },
        { "@GranularShifter", "Delay Size" }, { "@MVERB", "Pre-Delay" },    { "@WDLVB", "Size" },
        { "@GranularShifter", "4 Taps" },     { "@MVERB", "Diffusion" },    { "@WDLVB", "Density" },
        { "@Delay", "Process Mode" },         { "@Delay", "Left Enabled" }, { "@Waveguide", "Scaling" },
        { "@RingMod", "Pulse Width" },        { "@Delay", "Left delay" },   { "@DualDelay", "Feedback" },
        { "@DualDelay", "Tempo sync" },       { "@Limiter", "Oversample" }, { "@Compressor", "Upwards" },
        { "@FracDelay", "Feedback" },         { "@WaveFolder", "Smooth" },  { "@Ensemble", "Lfo Ratio" }
    };

    for (auto const& [type, knob] : cases)
    {
        auto const inPiecesOf = [type = type, knob = knob] (int frames)
        {
            TypeBench bench (rate);
            auto& effect = EffectSetup { type, "", { { "Dry/Wet", 1 } } }.addTo (bench);
            Signal output;

            for (int tick = 0; tick < 200; ++tick)
            {
                effect.setParameter (indexOf (effect, knob), (float) (tick * 7 % 50) / 50);
                auto const moved = bench.render (noise (128), frames);
                output.insert (output.end(), moved.begin(), moved.end());
            }
            return output;
        };

        EXPECT_LT (peakOf (difference (inPiecesOf (50), inPiecesOf (128))), 1e-5) << type << " " << knob;
    }
}

// The bend while a delay glides is wanted, so this listens from when most of the way is gone.
TEST (MovingKnobs, LeadDelaysToTheirNewTimeWithoutALeap)
{
    std::pair<char const*, char const*> const cases[] { { "@Chorus", "Depth" },         { "@Chorus", "Intensity" },
                                                        { "@ModDelay", "Depth" },       { "@FracDelay", "Depth" },
                                                        { "@DualDelay", "Left ratio" }, { "@COMB", "Cutoff" },
                                                        { "@Allpass", "Cutoff" } };

    auto const tone = sine (110.0 / rate, 2 * rate, 0.5f);

    for (auto const& [type, knob] : cases)
    {
        TypeBench bench (rate);
        auto& effect = EffectSetup { type, "", { { "Dry/Wet", 1 }, { knob, 0.3f } } }.addTo (bench);
        bench.render (slice (tone, 0, rate));
        bench.set (effect, knob, 0.9f);
        auto const after = slice (bench.render (slice (tone, rate)), rate / 20);
        EXPECT_LT (toDecibels (clickIn (after) / 0.5), -60) << type << " " << knob;
    }
}
} // namespace
