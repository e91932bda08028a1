#pragma once

// The grammar of the paths by which page files name elements: one parser for each form, which answers nothing for a
// path of another form. Inner paths are whole paths again, so forms nest. Everything is case-sensitive.

#include "datamodel/Indices.h"

#include <juce_core/juce_core.h>

#include <optional>

/** Only a number that prints as the same text again: "7" and "-3", but not "07", "+7" or "7 ". */
std::optional<int> ParseExactInteger (const juce::String& text);

/** The digits at the end of a text, negative behind a "-"; 0 without any. Stops at the limits of the type. */
int GetTrailingInteger (const juce::String& text);

std::optional<juce::String> StripPathPrefix (const juce::String& prefix, const juce::String& path);
std::optional<int> ParseNumberAfterPrefix (const juce::String& prefix, const juce::String& path);

/** The parser of a form that is a prefix and any text. */
inline auto AfterPrefix (const juce::String& prefix)
{
    return [prefix] (const juce::String& path) { return StripPathPrefix (prefix, path); };
}

/** "Automation Parameter 4099" */
std::optional<AutomationParameter> ParseAutomationParameterPath (const juce::String& path);

/** "Parameter 3" */
std::optional<AutomationParameter> ParsePluginParameterPath (const juce::String& path);

/** The prefix, then "page,group,slot" or "page,slot", counted from 1. */
std::optional<ParameterIndex> ParseParameterIndexPath (const juce::String& prefix, const juce::String& path);

/** "CommandGroup12[name]/path" */
struct GroupingDataModelIndexType
{
    juce::String path;
    unsigned id;
    juce::String name;
    auto GetFields() const { return std::tie (path, id, name); }
};
std::optional<GroupingDataModelIndexType> ParseCommandGroupPath (const juce::String& path);

/** "WithName[name]/path" */
struct ParameterStringReplacingDataModelIndexType
{
    juce::String path, name;
    auto GetFields() const { return std::tie (path, name); }
};
std::optional<ParameterStringReplacingDataModelIndexType> ParseWithNamePath (const juce::String& path);

/** "Max[first, second]" and "Min[first, second]" */
struct MaxMinHandles
{
    juce::String first, second;
    bool isMax;
    auto GetFields() const { return std::tie (first, second, isMax); }
};
std::optional<MaxMinHandles> ParseMaxMinPath (const juce::String& path);

/** "RangedEnabling/first/last/count/path", and "IndexedEnabling/index/count/path" as a range of one position. */
struct RangedEnablingDataModelIndexType
{
    juce::String path;
    unsigned first, last, count;
    auto GetFields() const { return std::tie (path, first, last, count); }
};
std::optional<RangedEnablingDataModelIndexType> ParseRangedEnablingPath (const juce::String& path);
std::optional<RangedEnablingDataModelIndexType> ParseIndexedEnablingPath (const juce::String& path);

/** "TabLimited/tab/subTab/value/path"; a negative sub-tab becomes -1, which is any. */
struct TabLimitedDataModelIndexType
{
    juce::String path;
    int tab, subTab, value;
    auto GetFields() const { return std::tie (path, tab, subTab, value); }
};
std::optional<TabLimitedDataModelIndexType> ParseTabLimitedPath (const juce::String& path);

/** "Local/count/name" */
struct LocalDataModelIndex
{
    juce::String name;
    int count;
    auto GetFields() const { return std::tie (name, count); }
};
std::optional<LocalDataModelIndex> ParseLocalPath (const juce::String& path);

/** "ModulatedParameter[parameter,amount,shape,startFraction,endFraction]"; the last three may be left out. */
struct ModulatedParameterHandles
{
    juce::String parameter, amount, shape, startFraction, endFraction;
    auto GetFields() const { return std::tie (parameter, amount, shape, startFraction, endFraction); }
};
std::optional<ModulatedParameterHandles> ParseModulatedParameterPath (const juce::String& path);

/** "WithPrefix[text]/path" and "WithSuffix[text]/path" */
struct PrefixSuffixDataModelIndexType
{
    juce::String path;
    bool isPrefix;
    juce::String text;
    auto GetFields() const { return std::tie (path, isPrefix, text); }
};
std::optional<PrefixSuffixDataModelIndexType> ParsePrefixSuffixPath (const juce::String& path);

/** "AffineMap[scale,offset]/path" */
struct AffineMapDataModelIndexType
{
    juce::String path;
    double scale, offset;
    auto GetFields() const { return std::tie (path, scale, offset); }
};
std::optional<AffineMapDataModelIndexType> ParseAffineMapPath (const juce::String& path);

/** "DisplayValue[format]/path" */
struct DisplayValueDataModelIndexType
{
    juce::String path, format;
    auto GetFields() const { return std::tie (path, format); }
};
std::optional<DisplayValueDataModelIndexType> ParseDisplayValuePath (const juce::String& path);

/** Models keep their elements by these records, which sort field by field. */
template <class Record>
auto operator<(const Record& a, const Record& b) -> decltype (a.GetFields() < b.GetFields())
{
    return a.GetFields() < b.GetFields();
}
