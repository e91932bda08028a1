#pragma once

#include "datamodel/Indices.h"
#include "wrapper/threading/Signals.h"

#include <juce_core/juce_core.h>

#include <map>

class ProgramEditParameterMap;

class ProgramEditParameterMapListener : public Trackable
{
public:
    virtual ~ProgramEditParameterMapListener() = default;
    virtual void OnSlotAssigned (ProgramEditParameterMap*, ParameterIndex, int parameter) = 0;
    virtual void OnParameterNameChanged (ProgramEditParameterMap*, int /*parameter*/, juce::String /*name*/) {}
};

/** Which parameter, as an automation id, sits in each slot of the program-edit pages, and what things are called. */
class ProgramEditParameterMap : public Notifier<ProgramEditParameterMapListener, LockingPolicies::SpinLockLocking>,
                                public Trackable
{
public:
    /** Ignores an index that is not valid. */
    void SetParameter (ParameterIndex, int parameter);
    /** AutomationParameter::none for an empty slot. */
    int GetParameter (ParameterIndex) const;

    void SetParameterName (int parameter, const juce::String& name);
    const std::map<int, juce::String>& GetParameterNames() const { return parameterNames; }

    /** A group is named by its page and its number there. */
    void SetGroupName (TabIndex group, const juce::String& name) { groupNames[group] = name; }
    juce::String GetGroupName (TabIndex group) const;
    /** Up to the last group that has a parameter or a name; at least 1 on every page that exists. */
    int GetGroupCount (unsigned page) const;

private:
    std::map<ParameterIndex, int> assignments;
    std::map<int, juce::String> parameterNames;
    std::map<TabIndex, juce::String> groupNames;
};

/** "CC 7 (Volume)" gives "CC 7" and "Volume"; a name without such a bracket gives itself twice. */
std::pair<juce::String, juce::String> SplitParameterName (const juce::String& name);

/** "CC 7 (Volume)" for the controllers 1 to 127, else the name alone. */
juce::String MakeCcParameterName (int controller, const juce::String& name);
