#pragma once

#include <array>

namespace Belvik::Qz4M
{
/** A vocal tract as a `LatticeFilter` that runs at 14.7 kHz. */
struct Vowel
{
    static constexpr int order = 20;

    float gain;
    std::array<float, order> reflection;
};

inline constexpr int vowelCount = 42;

/** A ring from "OO" over "AH" and "EE" back to "OO". */
const std::array<Vowel, vowelCount>& getVowels();
} // namespace Belvik::Qz4M
