#pragma once

// A modifier is a prefix of a path. Its element stands in front of the element of the rest and changes one aspect.

#include "datamodel/DataModel.h"
#include "datamodel/DelegatingElements.h"
#include "datamodel/ElementPaths.h"

inline const juce::String& GetInnerPath (const juce::String& path) { return path; }

template <class Index>
const juce::String& GetInnerPath (const Index& index)
{
    return index.path;
}

/** The model of a modifier over one inner path. An element that needs the index takes it as second argument. */
template <class Index, class Element>
class WrappingModel : public SimpleDataModel<Index>
{
public:
    explicit WrappingModel (NumericDataModel<juce::String>& lookupModel) : lookup (lookupModel) {}

protected:
    /** Joins a new element to the model's properties. */
    virtual void Prepare (Element&) {}

private:
    ElementPointer CreateElement (const Index& index) override
    {
        const auto inner = lookup.GetElement (GetInnerPath (index));

        if (! inner)
            return nullptr;

        std::shared_ptr<Element> element;

        if constexpr (std::is_constructible_v<Element, ElementHandle, Index>)
            element = std::make_shared<Element> (inner, index);
        else
            element = std::make_shared<Element> (inner);

        Prepare (*element);
        return element;
    }

    NumericDataModel<juce::String>& lookup;
};
