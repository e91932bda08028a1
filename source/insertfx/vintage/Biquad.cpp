/*
 * Turns filter specifications into biquad coefficients, scaled so that a0 is 1 and need not be
 * stored. The peak and the low-pass use closed formulas. The Chebyshev section places an analog
 * pole and zero, maps both to the z plane and expands each with its conjugate.
 */
#include "insertfx/vintage/Biquad.h"

#include "insertfx/dsp/Maths.h"

#include <complex>

namespace InsertFx
{
namespace
{
Biquad normalised (double b0, double b1, double b2, double a0, double a1, double a2)
{
    return { b0 / a0, b1 / a0, b2 / a0, a1 / a0, a2 / a0 };
}
} // namespace

Biquad Biquad::peak (double frequency, double gainDb, double octaves)
{
    const double angle = 2.0 * pi * frequency;
    // Half the decibels, because numerator and denominator each apply it once: 6 dB gives 1.41
    // here and 1.41 squared, about 2, at the centre.
    const double gain = std::pow (10.0, gainDb / 40.0);
    const double alpha = std::sin (angle) * std::sinh (0.5 * std::log (2.0) * octaves * angle / std::sin (angle));
    const double middle = -2.0 * std::cos (angle);

    return normalised (1.0 + alpha * gain, middle, 1.0 - alpha * gain, 1.0 + alpha / gain, middle, 1.0 - alpha / gain);
}

Biquad Biquad::lowpass (double frequency, double q)
{
    const double angle = 2.0 * pi * frequency;
    const double alpha = std::sin (angle) / (2.0 * q);
    const double outer = 0.5 * (1.0 - std::cos (angle));

    return normalised (outer, 2.0 * outer, outer, 1.0 + alpha, -2.0 * std::cos (angle), 1.0 - alpha);
}

Biquad Biquad::inverseChebyshevSection (int section, int order, double frequency, double stopBandDb)
{
    using Complex = std::complex<double>;

    // Prewarped so that analog frequency 1 lands exactly on the requested stop-band edge.
    const double warp = std::tan (pi * frequency);
    const auto bilinear = [warp] (Complex s) { return (1.0 + warp * s) / (1.0 - warp * s); };

    // The analog poles are the reciprocals of a type I filter's, which lie on an ellipse.
    const double ellipse = std::asinh (std::sqrt (std::pow (10.0, stopBandDb / 10.0) - 1.0)) / order;
    const double angle = pi * (2 * section + 1) / (2 * order);
    const Complex pole =
        bilinear (1.0 / Complex (-std::sinh (ellipse) * std::sin (angle), std::cosh (ellipse) * std::cos (angle)));
    // Lies on the imaginary axis at 1 or above, so it maps onto the unit circle and cancels a
    // frequency within the stop band.
    const Complex zero = bilinear (Complex (0.0, 1.0 / std::cos (angle)));

    const double unityAtDc = std::norm (1.0 - pole) / std::norm (1.0 - zero);
    return { unityAtDc, -2.0 * zero.real() * unityAtDc, unityAtDc, -2.0 * pole.real(), std::norm (pole) };
}
} // namespace InsertFx
