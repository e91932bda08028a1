#include "engine/effects/equalisers/Equalisers.h"

namespace Vto
{
namespace
{
/** The law has no logarithm of 0 Hz or less to take. */
float logOf (float hz) { return std::log (std::max (hz, 0.001f)); }

struct CurvePoint
{
    CurvePoint (BiquadResponse<double> const& section, double cycles) : cycles (cycles)
    {
        double const s = tangent (cycles, false);
        auto const magnitude = [s] (auto const& p) { return std::hypot (p.low - p.high * s * s, p.band * s); };
        db = gainToDecibels ((float) (magnitude (section.numerator) / magnitude (section.denominator)));
    }

    bool exceeds (CurvePoint const& other) const { return std::abs (db) > std::abs (other.db); }

    double cycles; // per sample
    float db;
};

/** By bisection, always towards the end that deviates more. */
float largestDeviation (BiquadResponse<double> const& section, CurvePoint low, CurvePoint high)
{
    for (int step = 0; step < 16; ++step)
        (low.exceeds (high) ? high : low) = CurvePoint (section, (low.cycles + high.cycles) / 2);

    return low.exceeds (high) ? low.db : high.db;
}
} // namespace

float FrequencyLaw::at (float v) const { return std::exp (mix (logOf (min), logOf (max), v)); }

float FrequencyLaw::valueOf (float hz) const { return PowerLaw { logOf (min), logOf (max) }.valueOf (logOf (hz)); }

float GainLaw::at (float v) const
{
    constexpr float limit = 150; // dB; far beyond any use, but a section stays finite
    float const db = (squareTerm() * v + linearTerm()) * v + min;
    return db > -limit ? std::min (db, limit) : -limit;
}

// Of two values that give the same gain, this is the one on the rising side.
float GainLaw::valueOf (float db) const
{
    float const a = squareTerm(), b = linearTerm(), discriminant = b * b - 4 * a * (min - db);

    // Rounding leaves a straight range with a trace of a bend, far too small to divide by.
    if (std::abs (a) < 0.01f)
        return b != 0 ? (db - min) / b : 0;

    // A gain that the parabola never reaches gets the nearest that it does.
    return (std::sqrt (std::max (discriminant, 0.0f)) - b) / (2 * a);
}

std::pair<float, float> GainLaw::range() const
{
    float const vertex = squareTerm() != 0 ? -linearTerm() / (2 * squareTerm()) : 0;
    return std::minmax ({ at (0), at (std::clamp (vertex, 0.0f, 1.0f)), at (1) });
}

void Equaliser::addResponse (BiquadResponse<double> const& section, std::vector<float>& points)
{
    constexpr FrequencyLaw axis { 25, 20000 };

    auto const responseAt = [&] (size_t point)
    { return CurvePoint (section, axis.at ((float) point / (float) points.size()) / curveRate); };

    for (size_t i = 0; i < points.size(); ++i)
        points[i] +=
            i + 1 < points.size() ? largestDeviation (section, responseAt (i), responseAt (i + 1)) : responseAt (i).db;
}

} // namespace Vto
