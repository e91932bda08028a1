// JUCE believes a FLAC file's header. With more channels in it than the frames have it reads wild memory, and a wrong
// length would have gigabytes of silence decoded.
#pragma once

#include <juce_core/juce_core.h>

namespace Vto
{
/** Whether the first and the last frame are there, with the channels that the header promises. */
bool flacMatchesItsHeader (juce::InputStream& file);
} // namespace Vto
