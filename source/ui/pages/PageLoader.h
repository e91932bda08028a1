#pragma once

#include "ui/pages/PageDescription.h"

namespace PageDataHolder
{
/** Reads a page file with all that it imports, and starts decoding its pictures in the background.

    A mistake in any of these files gives a description that is not valid and names the mistake, which is also told
    on the error stream: without one of its imports a page would open with its controls missing. Message thread only.
*/
PageDescription LoadPageDescription (const juce::File& pageFile, float scale);
} // namespace PageDataHolder
