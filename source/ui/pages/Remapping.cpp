/*
 * Translates handle names from the inside of nested components to the outermost level.
 * `MakeChildRemapping` folds the remapping of a child into that of its parent, with values already
 * translated, so `RemapHandleName` needs a single lookup however deep the nesting is. Both rest on
 * `Translate`, which tries the patterns before the plain map.
 */
#include "ui/pages/Remapping.h"

#include "ui/widgets/Node.h"

#include <optional>

namespace
{
constexpr auto wildcard = "*";
constexpr auto incrementOpening = "{Increment:";

// A key of several stars multiplies the length of a name at every level of nesting.
constexpr juce::int64 longestName = 4096;

using NameMap = std::map<juce::String, juce::String>;

// With the key "Osc*" and the entry "Pitch" to "Tune", "OscPitch" loses "Osc", "Pitch" becomes
// "Tune", and the result is "OscTune". The first key in sorted order whose remainder is in the map
// wins. A key of stars alone looks up the whole name.
juce::String Translate (const std::set<juce::String>& wildcardKeys, const NameMap& map, const juce::String& name)
{
    for (const auto& key : wildcardKeys)
    {
        const auto fixed = key.removeCharacters (wildcard);
        if (! name.contains (fixed))
            continue;

        const auto entry = map.find (fixed.isEmpty() ? name : name.replace (fixed, ""));
        const juce::int64 numStars = key.length() - fixed.length();
        if (entry != map.end() && numStars * entry->second.length() <= longestName)
            return key.replace (wildcard, entry->second);
    }

    const auto entry = map.find (name);
    return entry != map.end() ? entry->second : name;
}

/** The digits at the end of what stands between the keyword and the next comma. They wrap around at 32 bits. */
std::optional<juce::uint32> ReadArgument (const juce::String& arguments, const char* keyword)
{
    if (! arguments.containsIgnoreCase (keyword))
        return {};

    const auto text = arguments.fromFirstOccurrenceOf (keyword, false, true).upToFirstOccurrenceOf (",", false, false);
    const auto head = text.trim().trimCharactersAtEnd ("0123456789");

    juce::uint32 value = 0;
    for (const auto digit : text.trim().substring (head.length()))
        value = value * 10 + juce::uint32 (digit - '0');
    // "Step-2" gives 2 to the power of 32 less 2, which acts as -2 in the wrapping sum. Without
    // digits the value is 0, unlike a missing keyword, which gives nothing.
    return head.endsWithChar ('-') ? 0 - value : value;
}

// "Part{Increment:Base1,Step2,Offset0}" at repeat 3 becomes "Part7", from 1 + 2 * 3 + 0. Several
// such groups may stand in one text.
juce::String ExpandIncrements (const juce::String& written, int repeatIndex)
{
    juce::String expanded, rest = written;

    while (rest.containsIgnoreCase (incrementOpening))
    {
        expanded += rest.upToFirstOccurrenceOf (incrementOpening, false, true);
        rest = rest.fromFirstOccurrenceOf (incrementOpening, false, true);
        const auto arguments = rest.upToFirstOccurrenceOf ("}", false, false);
        rest = rest.fromFirstOccurrenceOf ("}", false, false);

        const auto base = ReadArgument (arguments, "Base");
        // A group without a base leaves the whole text as written, including groups before it that
        // were already expanded.
        if (! base)
            return written;

        const auto step = ReadArgument (arguments, "Step").value_or (1);
        const auto offset = ReadArgument (arguments, "Offset").value_or (0);
        // Added up unsigned so that overflow is defined; a negative sum becomes 0.
        expanded << std::max (0, int (*base + step * juce::uint32 (repeatIndex) + offset));
    }
    return expanded + rest;
}
} // namespace

void ParameterRemapping::Load (const Node& node)
{
    NameMap entries;
    node.RequireVersion (1);
    node.Read ("map", entries);

    // A key with the value "*" is a pattern. It goes to the set and has no entry in the map.
    for (const auto& [key, value] : entries)
        if (value == wildcard)
            wildcardKeys.insert (key);
        else
            map.emplace (key, value);
}

juce::String RemapHandleName (const ParameterRemapping& remapping, const juce::String& name)
{
    return Translate (remapping.wildcardKeys, remapping.map, name);
}

ParameterRemapping MakeChildRemapping (const ParameterRemapping& parent, const ParameterRemapping& child,
                                       int repeatIndex)
{
    auto result = parent;
    result.wildcardKeys.insert (child.wildcardKeys.begin(), child.wildcardKeys.end());

    // A name that the child passes on loses its outer meaning inside it. All go first, so that two names can swap.
    for (const auto& entry : child.map)
        result.map.erase (entry.second);

    // Values are looked up in the parent's map, as `result.map` is changing meanwhile. If the
    // parent maps "X" to "Osc1" and the child "Value" to "X", "Value" leads straight to "Osc1".
    for (const auto& [key, value] : child.map)
        if (key != value)
            result.map[key] = Translate (result.wildcardKeys, parent.map, ExpandIncrements (value, repeatIndex));

    return result;
}
