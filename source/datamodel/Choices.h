#pragma once

#include "datamodel/Bindings.h"

/** An element as a list shows it: one entry for each fine step. */
using ChoiceBinding = Binding<DataModelElementIndexAccessor>;

/** What makes a list fill itself anew. A mere value does not. */
constexpr int choicesChange = rangeChange | textChange | enabledChange;

/** None for an element without texts, or with more steps than any list could show. */
inline int GetNumChoices (const DataModelElementIndexAccessor& element)
{
    constexpr unsigned mostChoices = 65536;
    return element.HasTextForValue() && element.GetMaxIndex() < mostChoices ? int (element.GetMaxIndex()) + 1 : 0;
}

/** False when the texts are what they were. Automation arrives as "anything may have changed", and must not make a list
    fill itself again. */
inline bool UpdateChoices (juce::StringArray& texts, const DataModelElementIndexAccessor& element)
{
    juce::StringArray now;
    for (int position = 0, count = GetNumChoices (element); position < count; ++position)
        now.add (element.GetTextForIndex (unsigned (position)));

    texts.swapWith (now);
    return texts != now;
}
