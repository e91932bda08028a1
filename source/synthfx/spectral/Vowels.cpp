/*
 * Builds a ring of vowel filters on the first call and hands it out by reference. The two ends are
 * fixed records; each filter between them blends formant frequencies, multiplies its poles out
 * into one polynomial and turns that into reflection coefficients. Its gain comes last, from the
 * level of a test sawtooth. Two single poles and nine resonances of two poles each must add up to
 * the 20 of `Vowel::order`.
 */
#include "synthfx/spectral/Vowels.h"

#include "synthfx/core/Laws.h"

#include <complex>
#include <utility>
#include <vector>

namespace Belvik::Qz4M
{
namespace
{
// The gain, then the reflection coefficients from the first stage up. Each lies between -1 and 1,
// which keeps the recursive filter stable.
constexpr Vowel firstVowel { 0.10159f, { -0.66004f, -0.90697f, 0.12079f,  0.41039f,  0.10769f,  0.33594f, 0.00478f,
                                         -0.05353f, -0.21519f, -0.03929f, -0.05744f, 0.16955f,  0.06318f, 0.18846f,
                                         0.20501f,  0.01306f,  0.055f,    0.0252f,   -0.09682f, -0.05824f } };
constexpr Vowel lastVowel { 0.11489f, { -0.52087f, -0.85017f, -0.22658f, 0.67031f,  0.2975f,   -0.07133f, 0.07749f,
                                        -0.02838f, -0.28492f, -0.04291f, -0.22858f, -0.0163f,  0.19971f,  0.17771f,
                                        0.29767f,  0.11061f,  -0.12119f, 0.0753f,   -0.09704f, -0.00114f } };

constexpr double tractRate = 14700.0;

/** The first three formants of the thirteen named vowels, in Hz; the two ends are those of the records above. */
constexpr float formants[][3] {
    { 213, 897, 2294 },  { 380, 950, 2300 },  { 570, 900, 2410 },  { 730, 1090, 2440 }, { 760, 1400, 2450 },
    { 660, 1720, 2410 }, { 420, 2000, 2600 }, { 280, 2250, 2850 }, { 530, 1840, 2480 }, { 490, 1350, 1750 },
    { 600, 1190, 2390 }, { 450, 850, 2400 },  { 248, 766, 2445 },
};
constexpr double formantWidths[] { 140.0, 180.0, 400.0 };

/** The upper resonances of the first record, frequency and width: the same throat speaks all vowels. */
constexpr double throat[][2] {
    { 3051, 593 }, { 3696, 523 }, { 4645, 421 }, { 5768, 534 }, { 6387, 1784 }, { 6934, 224 }
};

// The radius of a pole for a bandwidth in Hz. Positive widths stay below 1, hence stable: 140 Hz
// gives exp (-0.0299), about 0.97.
double getRadius (double width) { return std::exp (-pi * width / tractRate); }

void multiplyBy (std::vector<double>& polynomial, double first, double second)
{
    polynomial.resize (polynomial.size() + 2);

    // Runs from the top down, so that the lower coefficients it reads are still the old ones. The
    // new places start at zero: { 1 } becomes { 1, first, second }.
    for (size_t i = polynomial.size() - 1; i > 0; --i)
        polynomial[i] += first * polynomial[i - 1] + (i > 1 ? second * polynomial[i - 2] : 0.0);
}

void addResonance (std::vector<double>& polynomial, double hertz, double width)
{
    multiplyBy (polynomial, -2.0 * getRadius (width) * std::cos (2.0 * pi * hertz / tractRate),
                square (getRadius (width)));
}

/** Steps the order down. */
Vowel toLattice (std::vector<double> polynomial)
{
    Vowel vowel { 1.0f, {} };

    for (size_t order = Vowel::order; order > 0; --order)
    {
        const auto higher = polynomial;
        // The last coefficient is the reflection coefficient of this stage; taking it out leaves a
        // polynomial one order lower. The division needs k between -1 and 1, which holds while the
        // poles lie inside the unit circle.
        const double k = higher[order];
        vowel.reflection[order - 1] = float (k);

        for (size_t i = 1; i < order; ++i)
            polynomial[i] = (higher[i] - k * higher[order - i]) / (1.0 - k * k);
    }

    return vowel;
}

/** How loud a sawtooth at the pitch of a low voice comes out. Voices and synths are strongest in the bass, where the
    vowels differ most, so noise would be a poor measure. */
double getLevelOfSaw (const Vowel& vowel)
{
    constexpr double hertz = 110.0;
    double power = 0.0;

    for (int harmonic = 1; harmonic * hertz < tractRate / 2; ++harmonic)
    {
        const auto delay = std::polar (1.0, -2.0 * pi * harmonic * hertz / tractRate);
        std::complex<double> forward = 1.0, backward = 1.0;

        // The backward wave needs the forward one from before this stage, which the exchange
        // returns as it stores the new one.
        for (const double k : vowel.reflection)
            backward = k * std::exchange (forward, forward + k * delay * backward) + delay * backward;

        // A sawtooth's harmonic n has the amplitude 1 / n, and the filter divides by the forward
        // polynomial. 66 harmonics fit below 7350 Hz.
        power += 1.0 / (square (harmonic) * std::norm (forward));
    }

    return vowel.gain * std::sqrt (power);
}

Vowel makeVowel (int index)
{
    // Index 21 gives 5.95, so rows 5 and 6 are blended. The upper limit keeps `before + 1` within
    // the 13 rows.
    const float place =
        std::clamp (12.9f * float (index) / vowelCount - 0.5f, 0.0f, 11.99f); // mid-way through each name
    const auto before = size_t (place);
    const double bassRadius = getRadius (1362.0), trebleRadius = getRadius (1872.0);

    std::vector<double> polynomial { 1.0 };
    // One real pole at 0 Hz and one at half the rate: (1 - bass z^-1)(1 + treble z^-1), multiplied
    // out.
    multiplyBy (polynomial, trebleRadius - bassRadius, -trebleRadius * bassRadius);

    for (size_t i = 0; i < std::size (formantWidths); ++i)
        addResonance (polynomial, lerp (formants[before][i], formants[before + 1][i], fraction (place)),
                      formantWidths[i]);

    for (const auto& [hertz, width] : throat)
        addResonance (polynomial, hertz, width);

    constexpr double lowestGain = 0.1, highestGain = 0.81;
    const double wanted = std::sqrt (getLevelOfSaw (firstVowel) * getLevelOfSaw (lastVowel));
    auto vowel = toLattice (polynomial);
    // The lattice still has a gain of 1 here, so the quotient is the gain that reaches the
    // geometric mean of the two ends' levels, unless a limit cuts in.
    vowel.gain = float (std::clamp (wanted / getLevelOfSaw (vowel), lowestGain, highestGain));
    return vowel;
}
} // namespace

const std::array<Vowel, vowelCount>& getVowels()
{
    static const auto vowels = []
    {
        std::array<Vowel, vowelCount> ring { firstVowel };
        ring.back() = lastVowel;

        for (int index = 1; index < vowelCount - 1; ++index)
            ring[size_t (index)] = makeVowel (index);

        return ring;
    }();

    return vowels;
}
} // namespace Belvik::Qz4M
