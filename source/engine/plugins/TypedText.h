// What a user types for a parameter, understood by the parameter's own texts.
#pragma once

#include <functional>
#include <string>

namespace Vto
{

/** The text of each value from 0 to 1. */
using ValueTexts = std::function<std::string (float v)>;

/** The value whose text is the typed one: `own` if that is so, or if there is none. */
float valueFromShownText (std::string const& typed, ValueTexts const& textOf, int steps, float own);

/** The value whose text says the same as the typed one, at least: "1,5 s" is "1500 ms", and what lies outside the range
    is its nearer end. `own` is the answer to all else, a number without a unit for texts that have none included. */
float valueFromTypedText (std::string const& typed, ValueTexts const& textOf, int steps, float own);

} // namespace Vto
