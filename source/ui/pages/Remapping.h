// How the handle names inside a custom component become those of the level around it.
#pragma once

#include <juce_core/juce_core.h>

#include <map>
#include <set>

class Node;

struct ParameterRemapping
{
    /** Patterns whose "*" stands for a part of a name; that part is translated by the map. */
    std::set<juce::String> wildcardKeys;
    std::map<juce::String, juce::String> map;

    void Load (const Node&);
};

/** A name that nothing matches stays as it is. */
juce::String RemapHandleName (const ParameterRemapping&, const juce::String& name);

/** The remapping in force inside a child. "{Increment:Base1,Step2,Offset0}" in its values counts with the repeats. */
ParameterRemapping MakeChildRemapping (const ParameterRemapping& parent, const ParameterRemapping& child,
                                       int repeatIndex);
