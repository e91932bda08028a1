#include "wrapper/UntrustedXml.h"

#include <algorithm>
#include <string_view>

namespace
{
constexpr std::string_view whitespace = " \t\r\n";

// Reads a text as the framework's parser would, without its faults. That parser runs past the end of a text that stops
// inside a reference, and never gets past text that follows a processing instruction inside an element.
class XmlCheck
{
public:
    explicit XmlCheck (std::string_view text) : rest (text) {}

    // True for a text that the parser gets through, up to the end of its outer element.
    bool Passes()
    {
        auto isWhole = SkipSpace() && SkipDocumentType() && SkipSpace() && SkipTag();

        while (isWhole && depth > 0)
            isWhole = SkipContent();

        return isWhole;
    }

private:
    bool Skip (std::string_view mark)
    {
        const auto isHere = rest.substr (0, mark.size()) == mark;
        rest.remove_prefix (isHere ? mark.size() : 0);
        return isHere;
    }

    bool SkipPast (std::string_view mark)
    {
        const auto position = rest.find (mark);
        rest.remove_prefix (position != std::string_view::npos ? position + mark.size() : rest.size());
        return position != std::string_view::npos;
    }

    size_t SkipAny (std::string_view characters)
    {
        const auto count = std::min (rest.find_first_not_of (characters), rest.size());
        rest.remove_prefix (count);
        return count;
    }

    // Comments and processing instructions count as space. False when one of them has no end.
    bool SkipSpace()
    {
        for (;;)
        {
            SkipAny (whitespace);

            if (Skip ("<?"))
            {
                isBehindInstruction = true;

                if (! SkipPast ("?>"))
                    return false;
            }
            else if (! Skip ("<!--"))
                return true;
            else if (! SkipPast ("-->"))
                return false;
        }
    }

    bool SkipDocumentType()
    {
        if (! Skip ("<!DOCTYPE"))
            return true;

        for (int open = 1; open > 0; rest.remove_prefix (1))
        {
            if (rest.empty())
                return false;

            open += rest[0] == '<' ? 1 : rest[0] == '>' ? -1 : 0;
        }

        return true;
    }

    bool SkipName() { return SkipAny ("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_-:.") > 0; }

    bool SkipReference()
    {
        constexpr size_t mostDigits = 8;
        const auto skipDigits = [this] (std::string_view digits)
        {
            const auto count = SkipAny (digits);
            return count > 0 && count <= mostDigits;
        };

        const auto isFilled = Skip ("&#x") || Skip ("&#X") ? skipDigits ("0123456789abcdefABCDEF")
                              : Skip ("&#")                ? skipDigits ("0123456789")
                                                           : Skip ("&") && SkipName();
        return isFilled && Skip (";");
    }

    // False when a reference on the way has no end, or the text ends first.
    bool SkipTextUntil (char end)
    {
        const char stops[] = { end, '&' };

        for (;;)
        {
            rest.remove_prefix (std::min (rest.find_first_of ({ stops, 2 }), rest.size()));

            if (rest.empty() || rest[0] == end)
                return ! rest.empty();

            if (! SkipReference())
                return false;
        }
    }

    bool SkipAttribute()
    {
        if (! SkipName())
            return false;

        SkipAny (whitespace);
        const auto hasValue = Skip ("=");
        SkipAny (whitespace);

        for (const auto* quote : { "\"", "'" })
            if (hasValue && Skip (quote))
                return SkipTextUntil (*quote) && Skip (quote);

        return false;
    }

    bool SkipTag()
    {
        if (! Skip ("<") || ! SkipName())
            return false;

        for (;;)
        {
            SkipAny (whitespace);

            if (Skip ("/>"))
                return true;

            if (Skip (">"))
                return ++depth > 0;

            if (! SkipAttribute())
                return false;
        }
    }

    bool SkipContent()
    {
        isBehindInstruction = false;

        if (! SkipSpace())
            return false;

        if (Skip ("</"))
        {
            --depth;
            return SkipPast (">");
        }

        if (Skip ("<![CDATA["))
            return SkipPast ("]]>");

        if (rest.substr (0, 1) == "<")
            return SkipTag();

        return ! isBehindInstruction && SkipTextUntil ('<');
    }

    std::string_view rest;
    int depth = 0;
    bool isBehindInstruction = false;
};
} // namespace

std::unique_ptr<juce::XmlElement> ParseUntrustedXml (const juce::String& text, int mostTags)
{
    const std::string_view bytes (text.toRawUTF8(), text.getNumBytesAsUTF8());

    // The parser recurses without a limit, into elements and into entities.
    if (std::count (bytes.begin(), bytes.end(), '<') > mostTags || text.containsIgnoreCase ("<!ENTITY"))
        return {};

    // In a broken character it would lose its place.
    const auto isText = juce::CharPointer_UTF8::isValidString (bytes.data(), static_cast<int> (bytes.size()));
    return isText && XmlCheck (bytes).Passes() ? juce::parseXML (text) : nullptr;
}
