#include "datamodel/CachingElement.h"

CachingElement::CachingElement (const ElementHandle& element) : FixedDelegatingElement (element) { Refresh(); }

const CachingElement::Ranges& CachingElement::GetRanges()
{
    if (! ranges)
        ranges = Ranges { inner->GetDisplayRange(), inner->GetValueRange(), inner->GetIncrement (false),
                          inner->GetIncrement (true), inner->GetDefaultValue() };

    return *ranges;
}

juce::String CachingElement::GetDisplayString()
{
    if (! displayString)
        displayString = inner->GetDisplayString();

    return *displayString;
}

ElementInterface::NumericInputPointer CachingElement::GetNumericInputDisplayData()
{
    if (! numericInput)
        numericInput = inner->GetNumericInputDisplayData();

    return *numericInput;
}

ElementInterface::NameSetterPointer CachingElement::GetNameSetterData()
{
    if (! nameSetter)
        nameSetter = inner->GetNameSetterData();

    return *nameSetter;
}

void CachingElement::SetValue (double newValue)
{
    if (! enabled || ! editable || newValue == value)
        return;

    const auto self = shared_from_this();
    inner->SetValue (newValue);
    OnValueChanged (self); // without listeners it has not heard its own write
}

void CachingElement::SetGestureActive (bool begin)
{
    if (enabled)
        FixedDelegatingElement::SetGestureActive (begin);
}

void CachingElement::SetName (juce::String newName)
{
    if (enabled && canSetName && newName != name)
        FixedDelegatingElement::SetName (newName);
}

void CachingElement::Refresh()
{
    ranges.reset();
    nameSetter.reset();
    name = inner->GetName();
    value = inner->GetValue();
    enabled = inner->IsEnabled();
    editable = inner->IsEditable();
    canSetName = inner->CanSetName();
    RefreshTexts();
}

void CachingElement::RefreshTexts()
{
    displayString.reset();
    numericInput.reset();
    hasTextForValue = inner->HasTextForValue();
    hasValueForText = inner->HasValueForText();
}

void CachingElement::OnActiveChanged (bool isActive)
{
    ListenTo (inner, isActive);

    if (isActive)
        Refresh();
}

void CachingElement::OnValueChanged (ElementPointer)
{
    displayString.reset();
    StoreAndAnnounce (value, inner->GetValue(), &ElementListener::OnValueChanged);
}

void CachingElement::OnRangeChanged (ElementPointer)
{
    numericInput.reset();

    if (std::exchange (ranges, std::nullopt))
        Announce (&ElementListener::OnRangeChanged);
}

void CachingElement::OnTextChanged (ElementPointer)
{
    RefreshTexts();
    Announce (&ElementListener::OnTextChanged);
}

void CachingElement::OnNameChanged (ElementPointer)
{
    StoreAndAnnounce (name, inner->GetName(), &ElementListener::OnNameChanged);
}

void CachingElement::OnEnabledChanged (ElementPointer)
{
    displayString.reset();
    const auto wasEnabled = std::exchange (enabled, inner->IsEnabled());
    const auto wasEditable = std::exchange (editable, inner->IsEditable());

    if (enabled != wasEnabled || editable != wasEditable)
        Announce (&ElementListener::OnEnabledChanged);
}

void CachingElement::OnElementChanged (ElementPointer)
{
    Refresh();
    Announce (&ElementListener::OnElementChanged);
}
