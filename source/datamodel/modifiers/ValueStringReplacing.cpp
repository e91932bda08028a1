#include "datamodel/modifiers/ValueStringReplacing.h"

#include "datamodel/Positions.h"

#include <cmath>

void AlternativeValueStringReplacingElement::SetReplacementStrings (const std::vector<juce::String>& list)
{
    StoreAndAnnounce (strings, list, &ElementListener::OnElementChanged);
}

ElementRange AlternativeValueStringReplacingElement::GetValueRange()
{
    return strings.empty() ? inner->GetValueRange() : GetIndexRange (strings.size());
}

juce::String AlternativeValueStringReplacingElement::GetDisplayString()
{
    return strings.empty() ? inner->GetDisplayString() : GetTextForValue (GetValue());
}

juce::String AlternativeValueStringReplacingElement::GetTextForValue (double value)
{
    return strings.empty() ? inner->GetTextForValue (value) : strings[ClampToIndex (value, strings.size())];
}

/** A text that is none of the list's is left to the inner element. */
double AlternativeValueStringReplacingElement::GetValueForText (juce::String text)
{
    if (const auto entry = std::find (strings.begin(), strings.end(), text); entry != strings.end())
        return double (entry - strings.begin());

    const auto value = inner->GetValueForText (text);
    return strings.empty() ? value : ElementValueToIndex (*inner, unsigned (strings.size()), value);
}

juce::StringArray AlternativeValueStringReplacingElement::GetHierarchicalTextForValue (double value)
{
    return strings.empty() ? inner->GetHierarchicalTextForValue (value) : juce::StringArray (GetTextForValue (value));
}

double AlternativeValueStringReplacingElement::GetValue()
{
    const auto value = inner->GetValue();
    return strings.empty() ? value : ElementValueToIndex (*inner, unsigned (strings.size()), value);
}

void AlternativeValueStringReplacingElement::SetValue (double value)
{
    if (! strings.empty() && std::isfinite (value))
        value =
            ElementIndexToValue (*inner, unsigned (ClampToIndex (value, strings.size())), unsigned (strings.size()));

    FixedDelegatingElement::SetValue (value);
}

bool AlternativeValueStringReplacingElement::Equals (const NumericDataModelElement* other, ResolveMode mode)
{
    const auto* const alike = dynamic_cast<const AlternativeValueStringReplacingElement*> (other);

    if (alike == nullptr || mode == ResolveMode::Self)
        return other == this;

    return strings == alike->strings && inner.IsSameElement (alike->inner, mode);
}

NumericDataModelElement* AlternativeValueStringReplacingElement::Resolve (ResolveMode mode)
{
    return mode == ResolveMode::ThroughModifiers && ! strings.empty() ? this : FixedDelegatingElement::Resolve (mode);
}

void ValueStringReplacingDataModel::SetReplacementStrings (const juce::String& path,
                                                           const std::vector<juce::String>& list)
{
    replacementLists[path] = list;

    if (const auto element = FindLiveElement<Element> (path))
        element->SetReplacementStrings (list);
}

void ValueStringReplacingDataModel::ClearAllReplacementStrings()
{
    replacementLists.clear();

    for (const auto& [path, element] : GetLiveElements<Element>())
        element->SetReplacementStrings ({});
}

void ValueStringReplacingDataModel::Prepare (Element& element)
{
    if (const auto entry = replacementLists.find (element.path); entry != replacementLists.end())
        element.SetReplacementStrings (entry->second);
}
