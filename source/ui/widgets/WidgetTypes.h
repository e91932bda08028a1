#pragma once

#include "ui/widgets/Widget.h"

/** One component of a page file: its row of the table of types, and its record. */
struct ComponentData
{
    const WidgetType* type = nullptr; // null: the record is a CustomComponent::Data
    std::shared_ptr<const ComponentDataBase> record;
    std::map<juce::String, juce::String> handleKeys; // the key under which the file has each name of the record

    void Load (const Node&);
};

/** Null for a name that is no built-in type. */
const WidgetType* FindWidgetType (const juce::String& name);

/** Asks `find`, which remaps the name and asks the model, for the record's names and then for those of the bounds. */
ComponentHandles ResolveHandles (const ComponentDataBase&, const BoundsData&,
                                 const std::function<ElementHandle (const juce::String& handleName)>& find);
