#include "datamodel/ElementPaths.h"

#include <charconv>
#include <cmath>

namespace
{
constexpr auto digits = "0123456789";

juce::String UpTo (const juce::String& text, juce::StringRef mark)
{
    return text.upToFirstOccurrenceOf (mark, false, false);
}

juce::String After (const juce::String& text, juce::StringRef mark)
{
    return text.fromFirstOccurrenceOf (mark, false, false);
}

/** Empty pieces count. */
juce::StringArray SplitAtCommas (const juce::String& text) { return juce::StringArray::fromTokens (text, ",", {}); }

/** Nothing without a digit at the start, and for a number that the type cannot hold. */
template <class Number>
std::optional<Number> ReadDecimal (const juce::String& text)
{
    const auto* const start = text.toRawUTF8();
    Number number {};

    if (std::from_chars (start, start + text.getNumBytesAsUTF8(), number).ec != std::errc())
        return std::nullopt;

    return number;
}

/** Takes "number/" off the front of a text. */
int TakeNumber (juce::String& text)
{
    const auto number = GetTrailingInteger (UpTo (text, "/"));
    text = After (text, "/");
    return number;
}

/** Of "word[argument]/path". */
juce::String GetArgument (const juce::String& path) { return UpTo (After (path, "["), "]/"); }

juce::String GetPathBehindArgument (const juce::String& path) { return After (path, "]/"); }

/** Of "word[list]". */
std::optional<juce::String> GetList (const juce::String& word, const juce::String& path)
{
    const auto rest = StripPathPrefix (word + "[", path);
    return rest && rest->endsWithChar (']') ? std::optional (rest->dropLastCharacters (1)) : std::nullopt;
}

std::optional<RangedEnablingDataModelIndexType> ParseEnabling (const char* prefix, const juce::String& path,
                                                               bool isRange)
{
    auto rest = StripPathPrefix (prefix, path);

    if (! rest)
        return std::nullopt;

    const auto first = TakeNumber (*rest);
    const auto last = isRange ? TakeNumber (*rest) : first;
    const auto count = TakeNumber (*rest);

    if (rest->isEmpty() || first < 0 || (isRange && last <= first) || last >= count || count < 2)
        return std::nullopt;

    return { { *rest, unsigned (first), unsigned (last), unsigned (count) } };
}
} // namespace

std::optional<int> ParseExactInteger (const juce::String& text)
{
    const auto number = ReadDecimal<int> (text);
    return number && text == juce::String (std::to_string (*number)) ? number : std::nullopt;
}

int GetTrailingInteger (const juce::String& text)
{
    const auto head = text.trimCharactersAtEnd (digits);
    const auto tail = text.substring (head.length());
    const auto magnitude = tail.isEmpty() ? 0 : ReadDecimal<int> (tail).value_or (std::numeric_limits<int>::max());
    return head.endsWithChar ('-') ? -magnitude : magnitude;
}

std::optional<juce::String> StripPathPrefix (const juce::String& prefix, const juce::String& path)
{
    return path.startsWith (prefix) ? std::optional (path.substring (prefix.length())) : std::nullopt;
}

std::optional<int> ParseNumberAfterPrefix (const juce::String& prefix, const juce::String& path)
{
    const auto rest = StripPathPrefix (prefix, path);
    return rest ? ParseExactInteger (*rest) : std::nullopt;
}

std::optional<AutomationParameter> ParseAutomationParameterPath (const juce::String& path)
{
    const auto id = ParseNumberAfterPrefix ("Automation Parameter ", path);
    return id ? std::optional (AutomationParameter { *id }) : std::nullopt;
}

std::optional<AutomationParameter> ParsePluginParameterPath (const juce::String& path)
{
    const auto index = ParseNumberAfterPrefix ("Parameter ", path);

    if (! index)
        return std::nullopt;

    const auto hasId = *index >= 0 && *index <= AutomationParameter::numPluginIds;
    return { { hasId ? AutomationParameter::firstPluginId + *index : AutomationParameter::none } };
}

std::optional<ParameterIndex> ParseParameterIndexPath (const juce::String& prefix, const juce::String& path)
{
    const auto rest = StripPathPrefix (prefix, path).value_or (juce::String());
    auto numbers = SplitAtCommas (rest.retainCharacters (juce::String (digits) + ","));

    if (numbers.size() == 2)
        numbers.insert (1, "1");

    if (numbers.size() != 3)
        return std::nullopt;

    // 0 wraps round, so it ends at the limit like any number that is too large: an index, but not a valid one.
    const auto read = [&] (int field, unsigned limit)
    { return std::min (unsigned (GetTrailingInteger (numbers[field])) - 1, limit); };

    return ParameterIndex (read (0, ParameterIndex::numPages), read (1, ParameterIndex::numGroups),
                           read (2, ParameterIndex::numSlots));
}

std::optional<GroupingDataModelIndexType> ParseCommandGroupPath (const juce::String& path)
{
    if (path.startsWith ("CommandGroup"))
        if (const auto id = ReadDecimal<std::uint64_t> (UpTo (path, "[").retainCharacters (digits)))
            return { { GetPathBehindArgument (path), unsigned (*id), GetArgument (path) } };

    return std::nullopt;
}

std::optional<ParameterStringReplacingDataModelIndexType> ParseWithNamePath (const juce::String& path)
{
    if (! path.startsWith ("WithName"))
        return std::nullopt;

    return { { GetPathBehindArgument (path), GetArgument (path) } };
}

std::optional<MaxMinHandles> ParseMaxMinPath (const juce::String& path)
{
    constexpr auto separator = ", ";
    const auto isMax = path.startsWith ("Max");
    const auto list = GetList (isMax ? "Max" : "Min", path);

    if (! list || ! list->contains (separator) || After (*list, separator).contains (separator))
        return std::nullopt;

    return { { UpTo (*list, separator), After (*list, separator), isMax } };
}

std::optional<RangedEnablingDataModelIndexType> ParseRangedEnablingPath (const juce::String& path)
{
    return ParseEnabling ("RangedEnabling/", path, true);
}

std::optional<RangedEnablingDataModelIndexType> ParseIndexedEnablingPath (const juce::String& path)
{
    return ParseEnabling ("IndexedEnabling/", path, false);
}

std::optional<TabLimitedDataModelIndexType> ParseTabLimitedPath (const juce::String& path)
{
    auto rest = StripPathPrefix ("TabLimited/", path).value_or (juce::String());
    const auto tab = TakeNumber (rest);
    const auto subTab = TakeNumber (rest);
    const auto value = TakeNumber (rest);

    if (rest.isEmpty())
        return std::nullopt;

    return { { rest, tab, std::max (subTab, -1), value } };
}

std::optional<LocalDataModelIndex> ParseLocalPath (const juce::String& path)
{
    auto rest = StripPathPrefix ("Local/", path).value_or (juce::String());
    const auto count = TakeNumber (rest);

    if (count <= 0 || rest.isEmpty())
        return std::nullopt;

    return { { rest, count } };
}

std::optional<ModulatedParameterHandles> ParseModulatedParameterPath (const juce::String& path)
{
    const auto paths = SplitAtCommas (GetList ("ModulatedParameter", path).value_or (juce::String()));

    if (paths.size() < 2 || paths.size() > 5)
        return std::nullopt;

    return { { paths[0], paths[1], paths[2], paths[3], paths[4] } };
}

std::optional<PrefixSuffixDataModelIndexType> ParsePrefixSuffixPath (const juce::String& path)
{
    const auto isPrefix = path.startsWith ("WithPrefix[");

    if (! isPrefix && ! path.startsWith ("WithSuffix["))
        return std::nullopt;

    return { { GetPathBehindArgument (path), isPrefix, GetArgument (path) } };
}

std::optional<AffineMapDataModelIndexType> ParseAffineMapPath (const juce::String& path)
{
    if (! path.startsWith ("AffineMap["))
        return std::nullopt;

    const auto numbers = SplitAtCommas (GetArgument (path));
    const auto scale = numbers[0].getDoubleValue();
    const auto offset = numbers[1].getDoubleValue();

    if (numbers.size() != 2 || ! std::isfinite (scale) || ! std::isfinite (offset))
        return std::nullopt;

    return { { GetPathBehindArgument (path), scale, offset } };
}

std::optional<DisplayValueDataModelIndexType> ParseDisplayValuePath (const juce::String& path)
{
    if (! path.startsWith ("DisplayValue["))
        return std::nullopt;

    return { { GetPathBehindArgument (path), GetArgument (path) } };
}
