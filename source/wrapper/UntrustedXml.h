#pragma once

#include <juce_core/juce_core.h>

// Null for what is no XML, or has more tags than its kind ever has.
std::unique_ptr<juce::XmlElement> ParseUntrustedXml (const juce::String& text, int mostTags);
