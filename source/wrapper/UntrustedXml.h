#pragma once

#include <juce_core/juce_core.h>

#include <algorithm>
#include <string>
#include <string_view>

// The text behind the declaration, the comments and the processing instructions with which it begins.
inline std::string_view SkipXmlProlog (std::string_view text)
{
    for (;;)
    {
        text.remove_prefix (std::min (text.find_first_not_of (" \t\r\n"), text.size()));
        const auto isComment = text.substr (0, 4) == "<!--";

        if (! isComment && text.substr (0, 2) != "<?")
            return text;

        const std::string_view endMark = isComment ? "-->" : "?>";
        const auto end = text.find (endMark, isComment ? 4 : 2);

        if (end == std::string_view::npos)
            return text;

        text.remove_prefix (end + endMark.size());
    }
}

// The framework's parser never gets past text that follows a processing instruction inside an element. Only it knows
// which "?>" ends one, so it is tried on a copy in which each that text may follow has a broken tag behind it: in
// a comment, a CDATA section or a value that does no harm.
inline bool WouldStallXmlParser (std::string_view text)
{
    const auto body = SkipXmlProlog (text);

    if (body.find ("<?") == std::string_view::npos)
        return false;

    std::string trial (text.substr (0, text.size() - body.size()));

    for (size_t i = 0; i < body.size(); ++i)
    {
        trial += body[i];

        if (i > 0 && body.substr (i - 1, 2) == "?>")
            if (const auto next = body.find_first_not_of (" \t\r\n", i + 1);
                next != std::string_view::npos && (body[next] != '<' || body.substr (next, 4) == "<!--"))
                trial += "<=>";
    }

    juce::XmlDocument document { juce::String (trial) };
    return document.getDocumentElement() == nullptr || document.getLastParseError().isNotEmpty();
}

// Null for what is no XML. The framework's parser recurses without a limit, into elements and into entities, so a
// text with more tags than its kind ever has, or with entities of its own, is refused unread.
inline std::unique_ptr<juce::XmlElement> ParseUntrustedXml (const juce::String& text, int mostTags)
{
    const auto* bytes = text.toRawUTF8();

    if (std::count (bytes, bytes + text.getNumBytesAsUTF8(), '<') > mostTags || text.containsIgnoreCase ("<!ENTITY"))
        return {};

    if (WouldStallXmlParser (bytes))
        return {};

    // For a text that ends inside its first tag the parser answers an element, and notes no error.
    return text.trimEnd().endsWithChar ('>') ? juce::parseXML (text) : nullptr;
}
