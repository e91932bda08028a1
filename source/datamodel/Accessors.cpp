/*
 * Lets a widget read and write an element either as plain values or as positions. The plain
 * accessor registers the widget's listener directly with the element, while the index accessors
 * register themselves and hand on what they hear. Positions go through the ValueToIndex and
 * IndexToValue of the derived class. Before a change of range, of the enabled state or of the
 * whole element is passed on, Refresh renews what is remembered, so a listener that asks back at
 * once gets the new answer.
 */
#include "datamodel/Accessors.h"

#include "datamodel/Positions.h"

// Writes go through a copy of the handle: a listener may delete the widget, and the accessor with it.

void ElementGesture::SetActive (const ElementHandle& handle, bool begin)
{
    // A gesture refused here leaves `held` empty, so the matching end reaches no element.
    if (begin)
        held = handle && handle->IsEditable() ? handle : ElementHandle();

    // `held` is emptied before the element hears of the end. If that call destroys the accessor,
    // the destructor finds nothing left to end. The end also goes out when the element has stopped
    // being editable in mid-drag, as only the begin asks for that.
    if (const auto element = begin ? held : std::exchange (held, {}))
        element->SetGestureActive (begin);
}

DataModelElementAccessor::DataModelElementAccessor (const ElementHandle& handle, ElementListener* elementListener)
    : element (handle), listener (elementListener)
{
    if (element && listener)
        element->AddListener (listener.Get());
}

DataModelElementAccessor::~DataModelElementAccessor()
{
    // The listener is checked again because it may have died before the accessor. Binding declares
    // its relay ahead of its accessor, so there it still exists at this point.
    if (element && listener)
        element->RemoveListener (listener.Get());
}

juce::String DataModelElementAccessor::GetTextForValue (double value) const
{
    return IsEnabled() && HasTextForValue() ? element->GetTextForValue (value) : juce::String();
}

double DataModelElementAccessor::GetValueForText (const juce::String& text) const
{
    // The 0 may also be a genuine result. A caller that must tell them apart asks IsEnabled and
    // HasValueForText first.
    return IsEnabled() && HasValueForText() ? element->GetValueForText (text) : 0;
}

ElementInterface::NumericInputPointer DataModelElementAccessor::GetNumericInputDisplayData() const
{
    return IsEnabled() ? element->GetNumericInputDisplayData() : nullptr;
}

ElementInterface::NameSetterPointer DataModelElementAccessor::GetNameSetterData() const
{
    return IsEnabled() ? element->GetNameSetterData() : nullptr;
}

void DataModelElementAccessor::SetValue (double value)
{
    // GetHandle returns a copy that lives until the statement ends, whereas `element` would go
    // with the accessor.
    if (IsEditable())
        GetHandle()->SetValue (value);
}

void DataModelElementAccessor::SetName (const juce::String& name)
{
    if (CanSetName())
        GetHandle()->SetName (name);
}

//==============================================================================
DataModelElementIndexAccessorBase::DataModelElementIndexAccessorBase (const ElementHandle& handle,
                                                                      ElementListener* downstream)
    : UnicastNotifier (downstream), element (handle)
{
}

DataModelElementIndexAccessorBase::~DataModelElementIndexAccessorBase()
{
    if (element)
        element->RemoveListener (this);
}

void DataModelElementIndexAccessorBase::StartListening()
{
    if (element)
        element->AddListener (this);

    // An element that stays silent on registration triggers no callback, so the first state has to
    // be fetched here.
    Refresh();
}

juce::String DataModelElementIndexAccessorBase::GetTextForIndex (unsigned index) const
{
    return HasTextForValue() ? element->GetTextForValue (IndexToValue (index)) : juce::String();
}

juce::StringArray DataModelElementIndexAccessorBase::GetHierarchicalTextForIndex (unsigned index) const
{
    return HasTextForValue() ? element->GetHierarchicalTextForValue (IndexToValue (index)) : juce::StringArray();
}

double DataModelElementIndexAccessorBase::GetValueForText (const juce::String& text) const
{
    return IsEnabled() && element->HasValueForText() ? element->GetValueForText (text) : 0;
}

void DataModelElementIndexAccessorBase::SetIndex (unsigned index)
{
    // The index is converted before SetValue is entered, so nothing of the accessor is needed once
    // listeners run.
    if (IsEditable())
        GetHandle()->SetValue (IndexToValue (index));
}

void DataModelElementIndexAccessorBase::OnValueChanged (ElementPointer changed)
{
    Notify (&ElementListener::OnValueChanged, changed);
}

void DataModelElementIndexAccessorBase::OnRangeChanged (ElementPointer changed)
{
    Refresh();
    // Each of the three calls may delete this accessor. The pointer is tested before every one, so
    // the loop then stops without touching a member.
    const TrackingPointer<ElementListener> self (this);

    // The index and the texts of all positions depend on the range.
    for (const auto callback :
         { &ElementListener::OnRangeChanged, &ElementListener::OnValueChanged, &ElementListener::OnTextChanged })
        if (self)
            Notify (callback, changed);
}

void DataModelElementIndexAccessorBase::OnTextChanged (ElementPointer changed)
{
    Notify (&ElementListener::OnTextChanged, changed);
}

void DataModelElementIndexAccessorBase::OnNameChanged (ElementPointer changed)
{
    Notify (&ElementListener::OnNameChanged, changed);
}

void DataModelElementIndexAccessorBase::OnEnabledChanged (ElementPointer changed)
{
    Refresh();
    Notify (&ElementListener::OnEnabledChanged, changed);
}

void DataModelElementIndexAccessorBase::OnStringListChanged (ElementPointer changed)
{
    Notify (&ElementListener::OnStringListChanged, changed);
}

void DataModelElementIndexAccessorBase::OnPlotDataChanged (ElementPointer changed)
{
    Notify (&ElementListener::OnPlotDataChanged, changed);
}

void DataModelElementIndexAccessorBase::OnElementChanged (ElementPointer changed)
{
    Refresh();
    Notify (&ElementListener::OnElementChanged, changed);
}

//==============================================================================
DataModelElementIndexAccessor::DataModelElementIndexAccessor (const ElementHandle& handle, ElementListener* downstream)
    : DataModelElementIndexAccessorBase (handle, downstream)
{
    StartListening();
}

unsigned DataModelElementIndexAccessor::ValueToIndex (double value) const
{
    return element ? ElementValueToIndex (*element, value) : 0;
}

double DataModelElementIndexAccessor::IndexToValue (unsigned index) const
{
    return element ? ElementIndexToValue (*element, index) : 0;
}

//==============================================================================
DataModelElementAlternativeIndexAccessor::DataModelElementAlternativeIndexAccessor (unsigned positions,
                                                                                    const ElementHandle& handle,
                                                                                    ElementListener* downstream)
    : DataModelElementIndexAccessorBase (handle, downstream), numPositions (positions)
{
    // This cannot move into the base constructor: there `numPositions` is not yet set and the
    // overrides are not yet in force.
    StartListening();
}

unsigned DataModelElementAlternativeIndexAccessor::ValueToIndex (double value) const
{
    return element ? ElementValueToIndex (*element, numPositions, value) : 0;
}

double DataModelElementAlternativeIndexAccessor::IndexToValue (unsigned index) const
{
    // The count follows the index here but precedes the value in ElementValueToIndex. Index and
    // count are both unsigned, so swapping them would still compile.
    return element ? ElementIndexToValue (*element, index, numPositions) : 0;
}

bool DataModelElementAlternativeIndexAccessor::IsElementUsable() const
{
    return element && element->IsEnabled() && element->GetValueRange().GetLength() != 0;
}

void DataModelElementAlternativeIndexAccessor::OnRangeChanged (ElementPointer changed)
{
    // `valid` still holds the state before the change. If an enabled element's range grows from
    // length 0 to 10, `valid` is false but the element is now usable, so the listener hears that
    // the accessor became enabled. From 10 to 20 both are true, and it hears of the range, value
    // and text.
    if (valid == IsElementUsable())
        DataModelElementIndexAccessorBase::OnRangeChanged (changed);
    else
        DataModelElementIndexAccessorBase::OnEnabledChanged (changed);
}

void DataModelElementAlternativeIndexAccessor::OnEnabledChanged (ElementPointer changed)
{
    // An element enabled while its range is empty stays unusable, so nothing is reported. The
    // comparison has to come before Refresh, which would make both sides equal.
    if (valid != IsElementUsable())
        DataModelElementIndexAccessorBase::OnEnabledChanged (changed);
}
