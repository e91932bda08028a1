#pragma once

#include "datamodel/Bindings.h"
#include "datamodel/Modifiers.h"

/** "RangedEnabling/" and "IndexedEnabling/": enabled only while the value is at certain positions out of a number
    of evenly spaced ones. It stays editable all the same. */
class RangedEnablingElement final : public FixedDelegatingElement
{
public:
    RangedEnablingElement (const ElementHandle& element, const RangedEnablingDataModelIndexType& index)
        : FixedDelegatingElement (element), first (index.first), last (index.last),
          // This listens before the base does, so the flag is right when the change that caused it is passed on.
          positions (
              element, [this] (int) { Update(); }, index.count)
    {
        Update();
    }

    bool IsEnabled() override { return enabled; }

private:
    void Update()
    {
        const auto position = positions->GetIndex();
        StoreAndAnnounce (enabled, inner->IsEnabled() && first <= position && position <= last,
                          &ElementListener::OnEnabledChanged);
    }

    const unsigned first, last;
    bool enabled = false;
    Binding<DataModelElementAlternativeIndexAccessor> positions;
};

/** "TabLimited/": lets writes through on one tab, and holds the inner element at a fixed value on all others. */
class TabLimitedElement final : public FixedDelegatingElement
{
public:
    TabLimitedElement (const ElementHandle& element, const TabLimitedDataModelIndexType& index)
        : FixedDelegatingElement (element), ownTab (index.tab, index.subTab), valueElsewhere (index.value)
    {
        currentTab.Connect (&TabLimitedElement::OnCurrentTabChanged, this);
    }

    void SetValue (double value) override { FixedDelegatingElement::SetValue (IsOnOwnTab() ? value : valueElsewhere); }

    ConstProperty<TabIndex> currentTab;

private:
    bool IsOnOwnTab() const
    {
        const auto shown = currentTab.Get();
        return shown.tab == ownTab.tab && (ownTab.subTab == -1 || shown.subTab == ownTab.subTab);
    }

    void OnCurrentTabChanged()
    {
        if (IsOnOwnTab())
            return;

        const auto self = shared_from_this();
        SetGestureActive (true);
        SetValue (valueElsewhere);
        SetGestureActive (false);
    }

    const TabIndex ownTab;
    const double valueElsewhere;
};

class TabLimitedDataModel : public WrappingModel<TabLimitedDataModelIndexType, TabLimitedElement>
{
public:
    using WrappingModel::WrappingModel;

    ConstProperty<TabIndex> currentTab;

private:
    void Prepare (TabLimitedElement& element) override { Follow (element.currentTab, currentTab); }
};
