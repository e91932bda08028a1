/*
 * Lets a widget choose a group of a program-edit page and keeps that choice in step with the
 * editor's tab. Each page element wraps a list of group names with an index. A change of tab or
 * map refills the names, a change of tab also sets the index, and a chosen index is written back
 * to the tab as long as the page is shown.
 */
#include "datamodel/plugin/ProgramEditPageDataModel.h"

#include "datamodel/Bindings.h"
#include "datamodel/DelegatingElements.h"
#include "datamodel/Positions.h"

#include <cmath>

namespace
{
/** A list of texts and the chosen one. Disabled while the index lies outside the list. */
class SimplePropertyBasedElement final : public SimpleBaseNumericDataModelElement
{
public:
    SimplePropertyBasedElement()
    {
        strings.Connect (strings, [this] { Announce (&ElementListener::OnElementChanged); });
        index.ConnectOldNew (index, [this] (size_t previous, size_t) { OnIndexChanged (previous); });
    }

    ElementRange GetValueRange() override { return IsEnabled() ? GetIndexRange (GetSize()) : ElementRange(); }
    // While disabled this is the raw index, which lies outside the list.
    double GetValue() override { return double (index.Get()); }
    void SetGestureActive (bool) override {}
    bool IsEnabled() override { return index.Get() < GetSize(); }
    bool HasTextForValue() override { return GetSize() > 0; }

    juce::String GetTextForValue (double value) override
    {
        // 1.6 gives position 2. NaN fails the comparison with 0 and so gives an empty text.
        const auto position = std::round (value);
        return position >= 0 && position < double (GetSize()) ? strings.Get()[size_t (position)] : juce::String();
    }

    void SetValue (double value) override
    {
        if (GetSize() > 0)
            index.Set (ClampToIndex (std::round (value), GetSize()));
    }

    ConstProperty<std::vector<juce::String>> strings;
    ConstProperty<size_t> index;

private:
    size_t GetSize() const { return strings.Get().size(); }

    void OnIndexChanged (size_t previous)
    {
        // Crossing the end of the list in either direction changes the enabled state; a move
        // inside it changes the value. If both positions lie outside, listeners hear nothing.
        if ((previous < GetSize()) != IsEnabled())
            Announce (&ElementListener::OnEnabledChanged);
        else if (IsEnabled())
            Announce (&ElementListener::OnValueChanged);
    }
};

class ProgramEditPageElement final : public FixedDelegatingElement, private ProgramEditParameterMapListener
{
public:
    explicit ProgramEditPageElement (int pageNumber)
        : FixedDelegatingElement (std::make_shared<SimplePropertyBasedElement>()), page (pageNumber)
    {
        tab.Connect (&ProgramEditPageElement::OnTabChanged, this);
        groups.index.Connect (&ProgramEditPageElement::OnGroupChosen, this);
        ListenToPointee<ProgramEditParameterMapListener> (parameterMap, *this, [this] { Update(); });
    }

    ConstProperty<TabIndex> tab;
    ConstProperty<ProgramEditParameterMap*> parameterMap;

private:
    // For currentPage this follows the tab, so IsShown holds for that element on whichever page is
    // shown.
    int GetPage() const { return page == ProgramEditPageDataModel::currentPage ? tab.Get().tab : page; }
    bool IsShown() const { return GetPage() == tab.Get().tab; }

    void Update()
    {
        // Setting the names runs listeners, and one of them may drop the last reference to this
        // element. self keeps it alive until the end.
        const auto self = shared_from_this();
        const auto* const map = parameterMap.Get();
        // A negative page becomes a huge unsigned number, for which the map reports 0 groups.
        const auto numGroups = map != nullptr ? map->GetGroupCount (unsigned (GetPage())) : 0;
        std::vector<juce::String> names;

        for (int group = 0; group < numGroups; ++group)
            names.push_back (map->GetGroupName ({ GetPage(), group }));

        groups.strings.Set (names);
    }

    void OnTabChanged()
    {
        const auto self = shared_from_this();
        // The names come first, so that the new index is measured against the list of the new
        // page.
        Update();
        // For a hidden page -1 turns into the largest unsigned number. That lies beyond the list
        // and disables the element.
        groups.index.Set (unsigned (IsShown() ? tab.Get().subTab : -1));
    }

    void OnGroupChosen (size_t group)
    {
        // The index of a hidden page also arrives here when OnTabChanged moves it out of the list.
        // Without the check that would overwrite the editor's tab.
        if (IsShown())
            tab.Set ({ GetPage(), int (group) });
    }

    void OnSlotAssigned (ProgramEditParameterMap*, ParameterIndex, int) override { Update(); }

    SimplePropertyBasedElement& groups = static_cast<SimplePropertyBasedElement&> (*inner);
    const int page;
};
} // namespace

ElementPointer ProgramEditPageDataModel::CreateElement (const int& page)
{
    const auto element = std::make_shared<ProgramEditPageElement> (page);
    // Changes to these properties lead to shared_from_this, which needs an element that a
    // shared_ptr already owns. Hence they are connected here and not in the constructor.
    BindBothWays (tab, element->tab);
    Follow (element->parameterMap, parameterMap);
    return element;
}
