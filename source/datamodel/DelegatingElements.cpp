#include "datamodel/DelegatingElements.h"

FixedDelegatingElement::FixedDelegatingElement (const ElementHandle& element) : inner (element)
{
    active.Connect (&FixedDelegatingElement::OnActiveChanged, this);
}

juce::String FixedDelegatingElement::GetTextForValue (double value)
{
    return inner ? inner->GetTextForValue (value) : juce::String();
}

juce::StringArray FixedDelegatingElement::GetHierarchicalTextForValue (double value)
{
    return inner ? inner->GetHierarchicalTextForValue (value) : juce::StringArray();
}

ElementInterface::NumericInputPointer FixedDelegatingElement::GetNumericInputDisplayData()
{
    return inner ? inner->GetNumericInputDisplayData() : nullptr;
}

// Writes go through a copy of the handle: a listener may release this element or exchange its inner one.

void FixedDelegatingElement::SetValue (double value)
{
    if (const auto element = inner)
        element->SetValue (value);
}

void FixedDelegatingElement::SetGestureActive (bool begin)
{
    if (const auto element = inner)
        element->SetGestureActive (begin);
}

void FixedDelegatingElement::SetName (juce::String name)
{
    if (const auto element = inner)
        element->SetName (name);
}

NumericDataModelElement* FixedDelegatingElement::Resolve (ResolveMode mode)
{
    return inner && mode != ResolveMode::Self ? inner->Resolve (mode) : this;
}

void FixedDelegatingElement::ListenTo (const ElementHandle& element, bool listen)
{
    if (element && listen)
        element->AddListener (this);
    else if (element)
        element->RemoveListener (this);
}

DelegatingElement::DelegatingElement (const ElementPointer& initial)
    : FixedDelegatingElement (initial), target (initial)
{
    target.Connect (&DelegatingElement::OnTargetChanged, this);
}

void DelegatingElement::OnTargetChanged (ElementPointer element)
{
    ListenTo (inner, false);
    inner = element;
    ListenTo (inner, active.Get());
    Announce (&ElementListener::OnElementChanged);
}
