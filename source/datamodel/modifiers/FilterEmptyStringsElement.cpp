/*
 * Presents an inner element's steps with the textless ones left out. Callers see positions that
 * index a list of kept step numbers; ToStep turns a position into an inner step for texts and
 * writes, and ToPosition turns an inner value into a position. With the texts "A", "" and "B" the
 * list is 0, 2, so position 1 means step 2. The list is built on first use and dropped when the
 * choices change.
 */
#include "datamodel/modifiers/FilterEmptyStringsElement.h"

#include "datamodel/Choices.h"
#include "datamodel/Positions.h"

FilterEmptyStringsElement::FilterEmptyStringsElement (const ElementHandle& element)
    : FixedDelegatingElement (element), steps (element,
                                               [this] (int changes)
                                               {
                                                   // A mere change of value leaves the list alone,
                                                   // since it depends on the texts only.
                                                   if (changes & choicesChange)
                                                       keptSteps.reset();
                                               })
{
}

ElementRange FilterEmptyStringsElement::GetValueRange()
{
    return HasPositions() ? GetIndexRange (GetKeptSteps().size()) : inner->GetValueRange();
}

juce::String FilterEmptyStringsElement::GetTextForValue (double position)
{
    const auto step = ToStep (position);
    return step ? steps->GetTextForIndex (*step) : inner->GetTextForValue (position);
}

juce::StringArray FilterEmptyStringsElement::GetHierarchicalTextForValue (double position)
{
    const auto step = ToStep (position);
    return step ? steps->GetHierarchicalTextForIndex (*step) : inner->GetHierarchicalTextForValue (position);
}

void FilterEmptyStringsElement::SetValue (double position)
{
    if (const auto step = ToStep (position))
        steps->SetIndex (*step);
}

const std::vector<unsigned>& FilterEmptyStringsElement::GetKeptSteps()
{
    if (! keptSteps)
    {
        keptSteps.emplace();
        const auto numSteps = unsigned (GetNumChoices (*steps));

        for (unsigned step = 0; step < numSteps; ++step)
            if (steps->GetTextForIndex (step).isNotEmpty())
                keptSteps->push_back (step);
    }

    return *keptSteps;
}

/** A step without a text counts as the kept one below it. */
double FilterEmptyStringsElement::ToPosition (double innerValue)
{
    const auto& kept = GetKeptSteps();

    if (kept.empty())
        return innerValue;

    // Searching from the second entry keeps the result at 0 or more, and needs the check for an
    // empty list above. With steps 1 and 4 kept, step 0 and step 3 both give position 0, and step
    // 4 gives 1.
    const auto above = std::upper_bound (kept.begin() + 1, kept.end(), steps->ValueToIndex (innerValue));
    return double (above - kept.begin() - 1);
}

std::optional<unsigned> FilterEmptyStringsElement::ToStep (double position)
{
    const auto& kept = GetKeptSteps();
    // The bounds are tested before the cast, which is undefined for a negative number; NaN fails
    // the test too.
    return position >= 0 && position < double (kept.size()) ? std::optional (kept[size_t (position)]) : std::nullopt;
}
