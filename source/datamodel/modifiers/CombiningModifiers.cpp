/*
 * Derives a value or a range from several elements that a lookup finds by their paths. While an
 * element is listened to, it listens to its sources, and their changes run through one update:
 * validity first, then the result, then the announcements. One kind switches its inner element to
 * the winning source; the other keeps the amount inside and replaces the ranges. The models at the
 * end create nothing when a required source is missing.
 */
#include "datamodel/modifiers/CombiningModifiers.h"

#include "datamodel/DelegatingElements.h"

namespace
{
/** Listens to all its sources while it is listened to, and computes its result anew with each of their changes. */
class CombiningElement : public ReadOnlyDelegatingElement
{
public:
    // False until the first update while listened to, so an element without listeners counts as
    // disabled even if its sources are usable.
    bool IsEnabled() override { return valid; }
    bool CanSetName() override { return false; }
    NameSetterPointer GetNameSetterData() override { return nullptr; }
    void SetName (juce::String) override {}
    const juce::StringArray* GetStringList() override { return nullptr; }
    ElementPlotData GetPlotData() override { return {}; }

protected:
    CombiningElement (const ElementHandle& shown, std::vector<ElementHandle> all)
        : ReadOnlyDelegatingElement (shown), sources (std::move (all))
    {
    }

    virtual bool AreSourcesUsable() = 0;
    /** Announces the result when it changed and is valid. */
    virtual void Recompute() = 0;

    /** Follows the sources, then passes on what they announced. */
    template <class... Callbacks>
    void Update (Callbacks... passedOn)
    {
        // Keeps this element alive to the end of the update, since a listener may let go of the
        // last other handle to it.
        const auto self = shared_from_this();
        // Must come before Recompute, which reads the new state through IsEnabled. The sources are
        // not examined while nobody listens.
        const auto wasValid = std::exchange (valid, active.Get() && AreSourcesUsable());
        const auto validityChanged = valid != wasValid;
        Recompute();

        if (validityChanged)
            Announce (&ElementListener::OnEnabledChanged);

        (Announce (passedOn), ...);
    }

private:
    void OnActiveChanged (bool isActive) override
    {
        // Optional sources that were left out pass through here as empty handles.
        for (const auto& source : sources)
            ListenTo (source, isActive);

        // Changes went unheard while the element was inactive, so the result has to be computed
        // anew.
        Update();
    }

    // Passed on even if the combined validity stays the same, as when the other source is still
    // disabled.
    void OnEnabledChanged (ElementPointer) override { Update (&ElementListener::OnEnabledChanged); }
    void OnElementChanged (ElementPointer) override { Update (&ElementListener::OnElementChanged); }

    const std::vector<ElementHandle> sources;
    bool valid = false;
};

/** Its inner element is the one that holds the result. */
class MaxMinElement final : public CombiningElement
{
public:
    // Starts without an inner element; Recompute puts in the winner once the sources are usable.
    MaxMinElement (const ElementHandle& a, const ElementHandle& b, bool takesLarger)
        : CombiningElement ({}, { a, b }), first (a), second (b), isMax (takesLarger)
    {
    }

    double GetValue() override { return value; }
    // Both sources must agree, because either may become the inner element with the next change.
    bool HasTextForValue() override { return first->HasTextForValue() && second->HasTextForValue(); }
    bool HasValueForText() override { return first->HasValueForText() && second->HasValueForText(); }
    // Answers itself in every mode, so that callers do not get hold of the source that happens to
    // win at the moment.
    NumericDataModelElement* Resolve (ResolveMode) override { return this; }

private:
    // Ranges, increment and default value must match exactly, so switching between the sources
    // leaves them as they are. Ranges of 0 to 1 and 0 to 2 make the element disabled.
    bool AreSourcesUsable() override
    {
        return first->IsEnabled() && second->IsEnabled() && first->GetDisplayRange() == second->GetDisplayRange()
               && first->GetValueRange() == second->GetValueRange()
               && first->GetIncrement (false) == second->GetIncrement (false)
               && first->GetDefaultValue() == second->GetDefaultValue();
    }

    void Recompute() override
    {
        if (! IsEnabled())
        {
            // The reset to 0 is not announced as a change of value; listeners learn of it through
            // OnEnabledChanged.
            inner = {};
            value = 0;
            return;
        }

        // Equal values keep the first source, as the comparison is strict. For 0.3 and 0.7, the
        // maximum takes the second and the minimum the first.
        const auto secondWins = isMax ? second->GetValue() > first->GetValue() : second->GetValue() < first->GetValue();
        inner = secondWins ? second : first;
        // The winner is already in place here, so a listener that asks back during the
        // announcement reaches the right source.
        StoreAndAnnounce (value, inner->GetValue(), &ElementListener::OnValueChanged);
    }

    // Nothing is passed on, because Recompute announces the value itself. A losing source that
    // moves without overtaking the winner stays silent.
    void OnValueChanged (ElementPointer) override { Update(); }
    void OnRangeChanged (ElementPointer) override { Update (&ElementListener::OnRangeChanged); }
    void OnStringListChanged (ElementPointer) override {}
    void OnPlotDataChanged (ElementPointer) override {}

    const ElementHandle first, second;
    const bool isMax;
    double value = 0;
};

/** Where a modulation of that amount and shape takes a value. Neither limited nor sorted. */
ElementRange GetModulationExtent (double value, double amount, double shape)
{
    // The shape selects one of four bands, and a limit belongs to the band above it: 0.25 is
    // already the second. For a value of 0.8 and an amount of 0.5 the bands give 0.4 to 0.8, 0.3
    // to 1.3, 0.5 to 0.65 and 1 to 0.9.
    if (shape < 0.25)
        return { (1 - amount) * value, value }; // up to the value

    if (shape < 0.5)
        return { value - amount, value + amount }; // around it

    if (shape < 0.75)
        return { 0.5, 0.5 + (value - 0.5) * amount }; // from the middle towards it

    return { 1, 1 - (1 - value) * amount }; // from the top towards it
}

/** Its inner element is the amount. */
class ModulatedParameterElement final : public CombiningElement
{
public:
    /** The last three may be empty. */
    struct Sources
    {
        ElementHandle parameter, amount, shape, startFraction, endFraction;
    };

    explicit ModulatedParameterElement (const Sources& all)
        : CombiningElement (all.amount, { all.parameter, all.amount, all.shape, all.startFraction, all.endFraction }),
          source (all)
    {
    }

    // Both ranges hold the extent while the value remains the amount, so the value need not lie
    // within them.
    ElementRange GetDisplayRange() override { return extent; }
    ElementRange GetValueRange() override { return extent; }
    bool HasTextForValue() override { return false; }
    bool HasValueForText() override { return false; }
    NumericInputPointer GetNumericInputDisplayData() override { return nullptr; }

private:
    static double GetValueOr (const ElementHandle& element, double absent)
    {
        return element ? element->GetValue() : absent;
    }

    // Only these two are sure to exist. Shape and fractions are read even when they are disabled.
    bool AreSourcesUsable() override { return source.parameter->IsEnabled() && source.amount->IsEnabled(); }

    void Recompute() override
    {
        if (! IsEnabled())
        {
            extent = {};
            return;
        }

        const auto whole = GetModulationExtent (source.parameter->GetValue(), GetValue(), GetValueOr (source.shape, 0));
        // Cuts a part out of the extent. From 0.4 to 0.8, a start fraction of 0.25 without an end
        // fraction leaves 0.5 to 0.8.
        const ElementRange part { whole.min + whole.GetLength() * GetValueOr (source.startFraction, 0),
                                  whole.min + whole.GetLength() * GetValueOr (source.endFraction, 1) };
        StoreAndAnnounce (extent, part, &ElementListener::OnRangeChanged);
    }

    // Passed on for each source, so listeners also hear of a new value when only the parameter
    // moved and the amount did not.
    void OnValueChanged (ElementPointer) override { Update (&ElementListener::OnValueChanged); }
    void OnRangeChanged (ElementPointer) override { Update(); }

    const Sources source;
    ElementRange extent;
};
} // namespace

ElementPointer MaxMinDataModel::CreateElement (const MaxMinHandles& paths)
{
    const auto first = lookup.GetElement (paths.first);
    const auto second = lookup.GetElement (paths.second);
    return first && second ? std::make_shared<MaxMinElement> (first, second, paths.isMax) : nullptr;
}

ElementPointer ModulatedParameterDataModel::CreateElement (const ModulatedParameterHandles& paths)
{
    // An empty path gives an empty handle without a lookup. A shape or fraction that is named but
    // not found ends up the same way and takes its default.
    const auto find = [this] (const juce::String& path)
    { return path.isEmpty() ? ElementHandle() : lookup.GetElement (path); };

    const ModulatedParameterElement::Sources sources { find (paths.parameter), find (paths.amount), find (paths.shape),
                                                       find (paths.startFraction), find (paths.endFraction) };
    return sources.parameter && sources.amount ? std::make_shared<ModulatedParameterElement> (sources) : nullptr;
}
