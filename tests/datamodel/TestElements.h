#pragma once

#include "datamodel/Bindings.h"
#include "datamodel/DataModel.h"

#include <gtest/gtest.h>

/* GoogleTest finds this by argument type and prints a failed range as "0..1". */
inline void PrintTo (const ElementRange& range, std::ostream* stream) { *stream << range.min << ".." << range.max; }

/** An element whose every answer a test can set, and which notes what is written to it. */
struct TestElement : SimpleBaseNumericDataModelElement
{
    ElementRange GetValueRange() override { return range; }
    double GetIncrement (bool coarse) override { return coarse ? 10 * step : step; }
    double GetValueForText (juce::String text) override
    {
        /* A minus sign is not in the set, so "-3" gives -1 just as a word does. */
        return text.containsOnly ("0123456789.") ? text.getDoubleValue() : -1;
    }
    juce::String GetName() override { return name; }
    double GetValue() override { return value; }
    bool IsEnabled() override { return enabled; }
    bool IsEditable() override { return enabled && editable; }
    bool HasTextForValue() override { return true; }
    bool HasValueForText() override { return true; }
    void SetGestureActive (bool begin) override { writes.add (begin ? "begin" : "end"); }

    juce::String GetTextForValue (double v) override
    {
        /* With texts set, v / step is the index: 0.02 with a step of 0.01 picks texts[2]. An index
           outside the array gives an empty string. */
        return texts.isEmpty() ? juce::String (v, 2) : texts[juce::roundToInt (v / step)];
    }

    juce::StringArray GetHierarchicalTextForValue (double v) override
    {
        /* "A|B" becomes the two levels "A" and "B". */
        return juce::StringArray::fromTokens (GetTextForValue (v), "|", {});
    }

    void SetValue (double v) override
    {
        writes.add (juce::String (v, 2));
        Change (v);
    }

    /* Moves the value without noting a write, as a change from elsewhere would. The value is
       stored first, so listeners that read back get the new one. */
    void Change (double v)
    {
        value = v;
        Announce (&ElementListener::OnValueChanged);
    }

    void ChangeRange (ElementRange newRange)
    {
        range = newRange;
        Announce (&ElementListener::OnRangeChanged);
    }

    juce::String TakeWrites() { return std::exchange (writes, {}).joinIntoString (" "); }

    using NumericDataModelElement::Announce;

    ElementRange range { 0, 1 };
    double value = 0.25, step = 0.01;
    bool enabled = true, editable = true;
    juce::String name = "Inner";
    juce::StringArray texts, writes;
};

/** Holds an element as a widget does, and notes what it hears. */
template <class Accessor = DataModelElementAccessor>
class Heard : public Binding<Accessor>
{
public:
    template <class... Count>
    explicit Heard (const ElementHandle& element, Count... numPositions)
        : Binding<Accessor> (
            element, [this] (int changes) { heard.add (names.at (changes)); }, numPositions...)
    {
    }

    juce::String Take() { return std::exchange (heard, {}).joinIntoString (" "); }

private:
    /* Looked up with at(), which throws for a combination that is not listed. */
    static inline const std::map<int, const char*> names { { valueChange, "value" },     { rangeChange, "range" },
                                                           { textChange, "text" },       { nameChange, "name" },
                                                           { enabledChange, "enabled" }, { stringListChange, "list" },
                                                           { plotDataChange, "plot" },   { anyChange, "all" } };

    juce::StringArray heard;
};
