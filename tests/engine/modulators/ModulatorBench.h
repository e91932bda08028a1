#pragma once

#include "engine/TypeBench.h"

/** One global modulator, at a rate that makes a control tick 1/400 s unless another is given. */
struct ModulatorBench : TypeBench
{
    using Values = std::vector<std::pair<std::string, float>>;

    explicit ModulatorBench (std::string const& type, std::string const& settings = {}, float rate = 51200)
        : TypeBench (rate), it (&add<Vto::VtoModulator> (type, settings))
    {
    }

    /** All of them, and then one tick. */
    void set (Values const& values)
    {
        for (auto const& [name, value] : values)
            it->setParameter (indexOf (*it, name), value);

        tick();
    }

    float get (std::string const& parameter) { return it->getParameter (indexOf (*it, parameter)); }
    std::string text (std::string const& parameter, float value) { return textOf (*it, parameter, value); }
    float output (int index = 0) { return it->getOutputValue (index); }

    Signal outputs()
    {
        return generate (it->getNumModulationOutputs(), [this] (int index) { return output (index); });
    }

    /** One output as it stands now and after each further tick. */
    Signal run (int length, int index = 0)
    {
        Signal values;

        for (; (int) values.size() < length; tick())
            values.push_back (output (index));

        return values;
    }

    /** Saved and loaded as part of a patch. */
    void reload()
    {
        auto const uid = it->getUid();
        TypeBench::reload();
        it = dynamic_cast<Vto::VtoModulator*> (instrument.findPlugin (uid));
    }

    Signal curve (int numPoints) { return drawnCurveOf (*it, numPoints); }

    Vto::VtoModulator* it;
};

inline auto isAbout (Signal const& expected, float tolerance = 1e-5f) { return isNear (expected, tolerance); }
