#include "synthfx/core/TimeTypes.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Belvik::Qz4M
{
namespace
{
constexpr float roundsToOneSecond = 999.5f;
constexpr float endlessAbove = 0.99f;
} // namespace

qvParameterTypeMilliseconds::qvParameterTypeMilliseconds (const char* printFormat, float minimum, float maximum,
                                                          float share)
    : qvParameterTypeSquared (printFormat, "ms", minimum, maximum), shownShare (share)
{
}

float qvParameterTypeMilliseconds::getShownTime (float v) const
{
    return std::max (min, shownShare * toDisplayValue (v));
}

void qvParameterTypeMilliseconds::valueToText (Text& out, float v) const
{
    const float time = getShownTime (v);
    time < roundsToOneSecond ? printText (out, format, time) : printText (out, "%.2f", time * 0.001f);
}

void qvParameterTypeMilliseconds::getUnitText (Text& out, float v) const
{
    writeText (out, getShownTime (v) < roundsToOneSecond ? unit : "s");
}

float qvParameterTypeMilliseconds::textToValue (const char* text, float current) const
{
    const float number = readNumber (text, NAN);

    if (std::isnan (number))
        return current;

    const bool isInSeconds = std::strpbrk (text, "sS") != nullptr && std::strpbrk (text, "mM") == nullptr;
    return fromDisplayValue (std::clamp (number * (isInSeconds ? 1000.0f : 1.0f) / shownShare, min, max));
}

void qvParameterTypeReverbDecay::valueToText (Text& out, float v) const
{
    v > endlessAbove ? writeText (out, "+inf") : printText (out, format, (min + v) / (1.0f - v));
}

float qvParameterTypeReverbDecay::textToValue (const char* text, float current) const
{
    const float seconds = readNumber (text, NAN);

    if (std::isnan (seconds))
        return current;

    return seconds < min ? 0.0f : (seconds > max ? 1.0f : (seconds - min) / (seconds + 1.0f));
}

qvParameterTypeCompressorTime::qvParameterTypeCompressorTime (const char* printFormat, float minimum, float maximum,
                                                              float firstTime, float logOfRatio)
    : qvParameterTypeFloat (printFormat, "ms", minimum, maximum), shortest (firstTime), logRatio (logOfRatio)
{
}

float qvParameterTypeCompressorTime::toDisplayValue (float v) const { return shortest * std::exp (logRatio * v); }

float qvParameterTypeCompressorTime::textToValue (const char* text, float current) const
{
    const float time = std::max (shortest, readNumber (text, toDisplayValue (current)));
    return std::min (1.0f, std::log (time / shortest) / logRatio);
}

qvParameterTypeCompAttackSM::qvParameterTypeCompAttackSM()
    : qvParameterTypeCompressorTime ("%.2f", 0.0f, 0.8f, 0.01f, 9.2103405f * 0.82525f)
{
}

qvParameterTypeCompReleaseSM::qvParameterTypeCompReleaseSM()
    : qvParameterTypeCompressorTime ("%.0f", 0.4f, 0.8f, 10.0f * std::exp (0.3335f * 6.9077554f), 0.4658f * 6.9077554f)
{
}
} // namespace Belvik::Qz4M
