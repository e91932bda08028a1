/*
 * Stores slot assignments, parameter names and group names in ordered maps, and derives the number
 * of groups from them. Changed assignments and parameter names are stored before listeners are
 * notified, so a listener that reads back sees the new state; group names change without a report.
 */
#include "datamodel/plugin/ProgramEditParameterMap.h"

void ProgramEditParameterMap::SetParameter (ParameterIndex index, int parameter)
{
    // GetParameter gives none for an unknown slot too. The count tells the two apart, so a first
    // assignment of none is still stored and reported.
    if (! index.IsValid() || (assignments.count (index) != 0 && GetParameter (index) == parameter))
        return;

    assignments[index] = parameter;
    Notify (&ProgramEditParameterMapListener::OnSlotAssigned, this, index, parameter);
}

int ProgramEditParameterMap::GetParameter (ParameterIndex index) const
{
    const auto entry = assignments.find (index);
    return entry != assignments.end() ? entry->second : AutomationParameter::none;
}

void ProgramEditParameterMap::SetParameterName (int parameter, const juce::String& name)
{
    // A parameter not seen before starts with an empty name, so giving it an empty one adds the
    // entry but notifies nobody.
    if (std::exchange (parameterNames[parameter], name) != name)
        Notify (&ProgramEditParameterMapListener::OnParameterNameChanged, this, parameter, name);
}

juce::String ProgramEditParameterMap::GetGroupName (TabIndex group) const
{
    const auto entry = groupNames.find (group);
    return entry != groupNames.end() ? entry->second : juce::String();
}

int ProgramEditParameterMap::GetGroupCount (unsigned page) const
{
    if (page >= ParameterIndex::numPages)
        return 0;

    // Gaps count as groups: if only group 3 is in use, the result is 4.
    int lastGroup = 0;

    for (const auto& [index, parameter] : assignments)
        if (index.page == page && parameter != AutomationParameter::none)
            lastGroup = std::max (lastGroup, int (index.group));

    for (const auto& [group, name] : groupNames)
        if (group.tab == int (page))
            lastGroup = std::max (lastGroup, group.subTab);

    return lastGroup + 1;
}

std::pair<juce::String, juce::String> SplitParameterName (const juce::String& name)
{
    const auto open = name.indexOfChar ('(');
    const auto close = name.indexOfChar (')');

    // This catches a missing bracket, a reversed pair and "()". In "CC 7 (Volume)" the brackets
    // are at 5 and 12, which gives characters 0 to 3 and 6 to 11; the character before the bracket
    // is dropped.
    if (open < 0 || close < open + 2)
        return { name, name };

    return { name.substring (0, open - 1), name.substring (open + 1, close) };
}

juce::String MakeCcParameterName (int controller, const juce::String& name)
{
    const auto label = "CC " + juce::String (controller);
    // A name that already equals the label stays as it is, so "CC 7" does not become "CC 7 (CC
    // 7)".
    return controller < 1 || controller > 127 || name == label ? name : label + " (" + name + ")";
}
