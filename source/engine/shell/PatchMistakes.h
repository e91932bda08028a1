#pragma once

#include "engine/content/ParametersDefinition.h"
#include "engine/instrument/Instrument.h"

namespace Vto
{
/** What the patch says and the instrument, which has just loaded it, could not follow: a line for each, in the patch's
    own words. All of that loads without a sound, and whoever wrote the patch by hand would search for long. */
std::vector<std::string> findPatchMistakes (picojson::value const& patch, Instrument& instrument);

/** The same for the list of host parameters and the file that it was read from. Another patch may have what this one
    lacks, so a plug-in that is not there is no mistake. */
std::vector<std::string> findParameterMistakes (picojson::value const& file, ParametersDefinition const& parameters,
                                                Instrument& instrument);
} // namespace Vto
