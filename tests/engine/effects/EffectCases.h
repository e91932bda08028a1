// Rows for tables of effects: what comes out of a steady input, what a parameter reads, what the editor draws.
#pragma once

#include "engine/TypeBench.h"

/** An effect with its settings and the parameters that differ from their defaults. */
struct EffectSetup
{
    std::string type, settings = {};
    std::vector<std::pair<std::string, float>> values = {};

    /** Without any glide towards the values. */
    Vto::VtoEffect& addTo (TypeBench& bench) const
    {
        auto& effect = bench.add (type, settings);

        for (auto const& [parameter, value] : values)
            bench.set (effect, parameter, value);

        effect.clearAllVoices();
        return effect;
    }

    Signal render (Signal const& input) const
    {
        TypeBench bench;
        addTo (bench);
        return bench.render (input);
    }

    std::string describe() const { return type + " " + settings + " " + testing::PrintToString (values); }
};

struct SteadyCase
{
    EffectSetup setup;
    float input, output;
};

inline void expectSteadyOutputs (std::vector<SteadyCase> const& cases, int frames)
{
    for (auto const& c : cases)
        EXPECT_NEAR (c.setup.render (constant (c.input, frames)).back(), c.output, 1e-4)
            << c.setup.describe() << " of " << c.input;
}

struct TextCase
{
    EffectSetup setup;
    std::string parameter;
    float value;
    std::string text;
};

inline void expectTexts (std::vector<TextCase> const& cases)
{
    for (auto const& c : cases)
    {
        TypeBench bench;
        EXPECT_EQ (textOf (c.setup.addTo (bench), c.parameter, c.value), c.text) << c.setup.describe();
    }
}

inline void expectCurves (std::vector<std::pair<EffectSetup, Signal>> const& cases)
{
    for (auto const& [setup, points] : cases)
    {
        TypeBench bench;
        EXPECT_THAT (drawnCurveOf (setup.addTo (bench), (int) points.size()), isNear (points)) << setup.describe();
    }
}
