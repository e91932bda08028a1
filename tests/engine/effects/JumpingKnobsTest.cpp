// Knobs that jump to another value under a bass tone, as a square LFO moves them.
#include "engine/effects/EffectCases.h"

namespace
{
TEST (JumpingKnobs, DoNotTickInTheBass)
{
    std::pair<char const*, char const*> const cases[] {
        { "@Limiter", "PreGain" },    { "@NLLimiter", "PostGain" }, { "@PeakLimiter", "Threshold" },
        { "@Phaser", "Depth" },       { "@Phaser", "Dirt" },        { "@Chorus", "Cross-mix" },
        { "@Ensemble", "Feedback" },  { "@Tube", "Input Gain" },    { "@Tube", "Drive" },
        { "@Wah", "Low Mix" },        { "@COMB", "Feedback" },      { "@Allpass", "Feedback" },
        { "@Chorus", "Tone Q" },      { "@Waveguide", "Pitch" },    { "@Delay", "Left delay" },
        { "@DualDelay", "Feedback" }, { "@FracDelay", "Feedback" }, { "@Ensemble", "Lfo Ratio" },
    };

    constexpr int rate = 48000, length = rate / 20;
    auto const tone = sine (55.0 / rate, 2 * rate, 0.5f);

    for (auto const& [type, knob] : cases)
    {
        TypeBench bench (rate);
        auto& effect = bench.add (type);
        bench.render (slice (tone, 0, rate));
        float sharpest = 0;

        for (int at = rate, jump = 0; at < 2 * rate; at += length, ++jump)
        {
            effect.setParameter (indexOf (effect, knob), jump % 2 == 0 ? 0.4f : 0.6f);
            sharpest = std::max (sharpest, clickIn (bench.render (slice (tone, at, at + length))));
        }

        EXPECT_LT (sharpest, 0.001f) << type << " " << knob;
    }
}
} // namespace
