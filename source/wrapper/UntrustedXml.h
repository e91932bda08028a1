#pragma once

#include <juce_core/juce_core.h>

#include <algorithm>

// Null for what is no XML. The framework's parser recurses without a limit, into elements and into entities, so a
// text with more tags than its kind ever has, or with entities of its own, is refused unread.
inline std::unique_ptr<juce::XmlElement> ParseUntrustedXml (const juce::String& text, int mostTags)
{
    const auto* bytes = text.toRawUTF8();

    if (std::count (bytes, bytes + text.getNumBytesAsUTF8(), '<') > mostTags || text.containsIgnoreCase ("<!ENTITY"))
        return {};

    // For a text that ends inside its first tag the parser answers an element, and notes no error.
    return text.trimEnd().endsWithChar ('>') ? juce::parseXML (text) : nullptr;
}
