// What a user types for a parameter, understood by the parameter's own texts.
#pragma once

#include <functional>
#include <string>

namespace Ostrak
{
/** What a parameter shows and reads. */
struct ParameterTexts
{
    std::function<std::string (float v)> show; // of each value from 0 to 1
    std::function<float (std::string const&)> read;
    int steps = 0;
    bool readsByItself = false; // names that are not complete, and numbers without a unit
};

/** The value whose text is the typed one, or says the same: "1,5 sec" is "1500 ms", and what lies outside the range is
   its nearer end. Where the parameter's own answer comes as near, it is finer than the rounded texts and stays. What
   cannot be understood gives the present value. */
float valueFromTypedText (std::string const& typed, ParameterTexts const& texts, float present);

/** The value whose text is the typed one to the letter, or `otherwise`. */
float valueFromShownText (std::string const& typed, std::function<std::string (float v)> const& show, int steps,
                          float otherwise);
} // namespace Ostrak
