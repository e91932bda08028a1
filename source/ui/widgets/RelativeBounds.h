#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Places a component by four expressions that may name its parent and its siblings, and keeps it there when those
   move. Where they cannot be read, or only ever chase the component itself, it stays as it is, and the page's author is
   told with the origin in front. */
void PlaceByExpressions (juce::Component&, const juce::String& expressions, const juce::String& origin);
