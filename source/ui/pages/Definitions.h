// Custom components: the named, reusable groups of widgets from which a page is put together.
#pragma once

#include "ui/pages/Remapping.h"
#include "ui/widgets/CustomComponent.h"
#include "ui/widgets/WidgetTypes.h"

struct CustomComponentDefinition
{
    struct Action
    {
        CustomComponent::Data::Actions onAction {};
        juce::String handler, handleName, additionalData;
        ParameterRemapping remapping;

        void Load (const Node&);
    };

    struct ChildComponentDefinition
    {
        ParameterRemapping remapping;
        ComponentData componentData;
        BoundsData bounds;

        void Load (const Node&);
    };

    std::vector<Action> actions;
    bool ignoreMousePresses = false, disableCoarseDataWheel = false, hideMorrelBounds = false;
    unsigned repeats = 1;
    CustomComponent::Backgrounds backgroundData;
    std::vector<ChildComponentDefinition> componentsData;
    juce::String origin; // its file and its key there, for messages

    void Load (const Node&);

    juce::String Locate (const ChildComponentDefinition& child) const
    {
        return origin + ": " + child.componentData.record->name.quoted();
    }

    /** How many copies of the children stand side by side. */
    unsigned GetNumCopies() const { return componentsData.empty() ? 1 : std::max (1u, repeats); }
};

/** The definitions of one file, and the files that it imports. */
struct ComponentDefinitions
{
    ComponentDefinitions() = default;

    /** Throws what is wrong with the file. */
    explicit ComponentDefinitions (const juce::File&);

    std::map<juce::String, CustomComponentDefinition> localComponentDefinitions;
    std::vector<juce::String> importFiles;
    juce::File folder;

    void Load (const Node&);
    std::vector<juce::File> GetImports() const;

private:
    bool importsFromSystem = false;
};

/** All definitions that a page can use, each with the folder in which its pictures lie. */
using ComponentDefinitionMap = std::map<juce::String, std::pair<CustomComponentDefinition, juce::File>>;

/** The bytes of a page file or a definitions file. Throws when it is none that could be read in a moment. */
std::string ReadPageText (const juce::File&);

/** Throws with line and column. */
nlohmann::json ParsePageText (const std::string&);

/** Complains of each colour that is not written as pages write them. It would be read as one that nobody can see. */
void CheckColours (const nlohmann::json&, const juce::File& origin);

/** The name with as many stars behind it as make it a new key of the map. */
template <class Map>
juce::String MakeUnusedName (juce::String name, const Map& taken)
{
    while (taken.count (name) != 0)
        name += "*";
    return name;
}
