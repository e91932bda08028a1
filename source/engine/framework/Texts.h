// The texts of values, and the way back from a typed text; none of it follows the process locale.

#pragma once

#include <string>

namespace Ostrak
{
std::string formatTime (float seconds);
std::string formatFrequency (float hz);
std::string formatDecibels (float db);
std::string formatTwoDecimals (float value);
std::string formatOnOff (float value);
std::string formatPercent (float share);
std::string formatBalance (float value);
std::string getMidiControllerName (int controller);

/** Reads the number that the text begins with; false when there is none or it is not finite. */
bool parseNumber (std::string const& text, float& out);
} // namespace Ostrak
