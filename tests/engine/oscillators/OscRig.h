#pragma once

#include "engine/oscillators/sample/ContentRig.h"

/** An oscillator with settings and parameters, heard at the scale of its own wave. */
struct OscRig : ContentRig
{
    using Values = std::vector<std::pair<std::string, float>>;

    explicit OscRig (std::string const& id, Values const& values = {}, std::string const& settings = "{}")
        : ContentRig (id, R"("pluginSettings":)" + settings)
    {
        for (auto const& [parameter, value] : values)
            set (parameter, value);
    }

    /** Half a second of a note, once it has settled. */
    Signal steady (int key = 69) { return slice (play (key, rate), rate / 2); }

    Signal drawn (int index = 0, int numPoints = 512, int numCycles = 1)
    {
        return drawnCurveOf (plugin(), numPoints, index, numCycles);
    }
};

inline double levelAtHz (Signal const& sound, double hz) { return levelAt (sound, hz / OscRig::rate); }
inline double meanOf (Signal const& sound)
{
    return dot (sound, constant (1, (int) sound.size())) / (double) sound.size();
}

/** The share of the power that is not on the harmonics of a frequency, nor DC. */
inline double powerBesideHarmonics (Signal const& sound, double hz)
{
    double const total = std::pow (rmsOf (sound), 2) - std::pow (meanOf (sound), 2);
    double harmonic = 0;

    for (double partial = hz; partial < OscRig::rate / 2; partial += hz)
        harmonic += std::pow (levelAtHz (sound, partial), 2) / 2;

    return 1 - harmonic / total;
}
