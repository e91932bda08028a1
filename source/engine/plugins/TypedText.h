// What a user types for a parameter, understood by the parameter's own texts.
#pragma once

#include <functional>
#include <string>

namespace Vto
{

/** The text of each value from 0 to 1. */
using ValueTexts = std::function<std::string (float v)>;

/** The value whose text says the same as the typed one. Choices are found by their words, numbers with their unit:
    "1,5 s" is "1500 ms", and what lies outside the range is its nearer end. `own` is the answer to all else, a number
    without a unit for texts that have none included; and it stays wherever its text is the typed one. */
float valueFromTypedText (std::string const& typed, ValueTexts const& textOf, int steps, float own);

} // namespace Vto
