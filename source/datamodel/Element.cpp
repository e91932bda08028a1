#include "datamodel/Element.h"

void ElementListener::OnElementChanged (ElementPointer element)
{
    OnRangeChanged (element);
    OnValueChanged (element);
    OnTextChanged (element);
    OnNameChanged (element);
    OnEnabledChanged (element);
    OnStringListChanged (element);
    OnPlotDataChanged (element);
}

NumericDataModelElement::~NumericDataModelElement() { active.Set (false); }

void NumericDataModelElement::AddListener (ElementListener* listener)
{
    Notifier::AddListener (listener);
    StartTracking (listener);
    active.Set (true);
}

void NumericDataModelElement::RemoveListener (ElementListener* listener)
{
    Notifier::RemoveListener (listener);
    StopTracking (listener);
    active.Set (IsTrackingAny());
}

void NumericDataModelElement::OnTrackableDestroyed (Trackable*) { active.Set (IsTrackingAny()); }

bool ElementHandle::IsSameElement (const ElementHandle& other, ResolveMode mode) const
{
    if (element == other.element)
        return true;

    return element && other.element && element->Resolve (mode)->Equals (other->Resolve (mode), mode);
}
