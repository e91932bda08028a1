/*
 * Converts decibels to the position of a fader and picks the law that goes with a scale type.
 */
#include "ui/touch/knobs/FaderLaws.h"

#include "wrapper/Decibels.h"

float FaderLaw::GetPosition (float decibels) const
{
    // For 0 dB under `plus6dB` the gain is 1, and (1 / 1.995) ^ (1 / 2) gives about 0.708.
    const auto gain = decibels <= -100 ? 0.0 : std::pow (10.0, decibels / 20.0);
    return float (std::pow (gain / topGain, 1.0 / power));
}

const FaderLaw* GetFaderLaw (TouchSliderTypes::ScaleTypes type)
{
    // The exponents are decibels over 20, so 6 dB gives 0.3.
    static const FaderLaw plus6dB { std::pow (10.0, 0.3), 2, FormatFaderGain6dB };
    static const FaderLaw plus24dB { std::pow (10.0, 1.2), 4, FormatFaderGain24dB };
    static const FaderLaw attenuating { 1, 2, FormatSquaredGain };
    static const FaderLaw linearGain { 1, 1, FormatLinearGain };

    using Type = TouchSliderTypes::ScaleTypes;
    switch (type)
    {
        case Type::SquareLaw: return &plus6dB;
        case Type::SquareLaw24dB: return &plus24dB;
        case Type::SquareLawAttenuating: return &attenuating;
        case Type::LinearDB: return &linearGain;
        case Type::Linear: break;
    }
    return nullptr;
}
