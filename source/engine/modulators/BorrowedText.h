// The text of a modulator's parameter in the units of another parameter, such as the one that it moves.
#pragma once

#include "engine/plugins/Modulator.h"

namespace Vto
{

/** The text that the parameter has of itself: per cent. */
std::string percentText (VtoPlugin& plugin, int index, float v);

/** What the first parameter linked to the output would show with the output at that value; empty without a link.
    Texts may be borrowed in a circle, which ends in per cent after a few turns. */
std::string textOfTarget (VtoModulator& modulator, int output, float value);

/** How one of several knobs shows its value, saved under keys that end in its number. */
class KnobDisplay : public Settings
{
public:
    void addDisplayRows (int number);

    /** The target's text or that of a named parameter, else an entry of the list, else per cent. */
    std::string text (VtoModulator& modulator, int index, int output, float v) const;

    void reset() override;

private:
    void afterReading (picojson::value const&) override;

    bool fromTarget = false;
    std::string pluginUid;
    int64_t pluginParameter = -1;
    std::string listText; // a JSON array of texts and whole numbers
    picojson::array list;
};

} // namespace Vto
