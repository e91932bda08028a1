#pragma once

#include "ui/pages/PageDescription.h"

namespace PageDataHolder
{
/** Reads a page file with all that it imports, and starts decoding its pictures in the background.

    A page file with a mistake gives a description that is not valid and names the mistake. An import with a mistake
    is left out. Both are told on the error stream. Message thread only.
*/
PageDescription LoadPageDescription (const juce::File& pageFile, float scale);
} // namespace PageDataHolder
