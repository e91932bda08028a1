// What the tests of filters share.
#pragma once

#include "engine/plugins/Filter.h"
#include "tests/engine/TypeBench.h"

using Knobs = std::vector<std::pair<std::string, float>>;

/** A parameter that has no name goes by its index: "#6". */
inline int knobIndex (Vto::VtoEffect& filter, std::string const& knob)
{
    return knob[0] == '#' ? std::stoi (knob.substr (1)) : indexOf (filter, knob);
}

inline void turn (TypeBench& bench, Vto::VtoEffect& filter, std::string const& knob, float value)
{
    filter.setParameter (knobIndex (filter, knob), value);
    bench.tick();
}

/** One filter whose glides have ended. */
struct FilterBench : TypeBench
{
    explicit FilterBench (std::string const& id, Knobs const& knobs = {}, std::string const& settings = {},
                          float rate = 44100)
        : TypeBench (rate), filter (add (id, settings))
    {
        for (auto const& [name, value] : knobs)
            turn (*this, filter, name, value);

        render (silence ((int) rate / 4));
    }

    float settledAt (float level) { return render (constant (level, 44100)).back(); }

    double gainAt (double hz)
    {
        auto const rate = filter.getSampleRate();
        return levelAt (slice (render (sine (hz / rate, (int) rate, 0.01f)), (int) rate / 2), hz / rate) / 0.01;
    }

    Vto::VtoFilter& drawn() { return dynamic_cast<Vto::VtoFilter&> (filter); }

    Signal curve() { return drawnCurveOf (filter, 512); }

    Vto::VtoEffect& filter;
};
