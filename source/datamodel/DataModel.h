#pragma once

// A data model hands out elements by an index: a path, a number, a slot of a page.

#include "datamodel/Element.h"

#include <functional>
#include <map>
#include <optional>
#include <vector>

template <class Index>
class NumericDataModel
{
public:
    virtual ~NumericDataModel() = default;

    /** Empty when the index names nothing. */
    virtual ElementHandle GetElement (const Index&) = 0;
};

/** Makes elements on demand and shares each for as long as somebody holds it. Elements may outlive their model. */
template <class Index>
class SimpleDataModel : public NumericDataModel<Index>, public TypedSignalListener<void>
{
public:
    ElementHandle GetElement (const Index& index) final
    {
        if (auto element = FindLiveElement (index))
            return element;

        auto element = CreateElement (index);

        if (element)
        {
            element->active.Connect (&SimpleDataModel::OnElementActiveChanged, this);
            cache[index] = element;
        }

        return element;
    }

    /** True while anybody listens to one of the elements. */
    ConstProperty<bool> active { false };

protected:
    /** May answer null. */
    virtual ElementPointer CreateElement (const Index&) = 0;

    template <class Element = NumericDataModelElement>
    std::shared_ptr<Element> FindLiveElement (const Index& index) const
    {
        const auto entry = cache.find (index);
        return entry == cache.end() ? nullptr : std::static_pointer_cast<Element> (entry->second.lock());
    }

    /** A copy to walk over, since the listeners of an element may release elements and ask for new ones. */
    template <class Element = NumericDataModelElement>
    std::vector<std::pair<Index, std::shared_ptr<Element>>> GetLiveElements() const
    {
        std::vector<std::pair<Index, std::shared_ptr<Element>>> live;

        for (const auto& [index, entry] : cache)
            if (const auto element = entry.lock())
                live.emplace_back (index, std::static_pointer_cast<Element> (element));

        return live;
    }

private:
    void OnElementActiveChanged (bool elementActive)
    {
        numActive += elementActive ? 1 : -1;
        active.Set (numActive != 0);
    }

    std::map<Index, std::weak_ptr<NumericDataModelElement>> cache;
    int numActive = 0;
};

/** Asks its models in turn. The first whose parser understands an index decides, even when it has no such element. */
template <class Index>
class CollatingDataModel : public NumericDataModel<Index>
{
public:
    /** The parser turns an index into an optional index of the model, which must outlive this one. */
    template <class ModelIndex, class Parser>
    void Add (NumericDataModel<ModelIndex>& model, Parser parse)
    {
        lookups.push_back (
            [&model, parse] (const Index& index) -> std::optional<ElementHandle>
            {
                if (const std::optional<ModelIndex> parsed = parse (index))
                    return model.GetElement (*parsed);

                return std::nullopt;
            });
    }

    ElementHandle GetElement (const Index& index) override
    {
        for (const auto& lookup : lookups)
            if (const auto handle = lookup (index))
                return *handle;

        return {};
    }

private:
    std::vector<std::function<std::optional<ElementHandle> (const Index&)>> lookups;
};
