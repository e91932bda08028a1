#pragma once

#include "ui/widgets/Widget.h"

/** A line of text: the name of an element, its value, or a fixed text. Empty while the element is disabled. */
class TouchConnectableLabel : public ConnectableComponent
{
public:
    struct Data : OneHandleData<>
    {
        enum class LabelType
        {
            UnknownType,
            Name,
            Value,
            Text
        };
        friend auto Names (LabelType) { return std::array { "UnknownType", "Name", "Value", "Text" }; }

        TextStyleData textStyle;
        LabelType type = LabelType::Name;
        juce::String text;

        void Load (const Node&);
    };

    TouchConnectableLabel (const Data&, const WidgetContext&);

private:
    juce::String GetText() const;
    void ShowElement();

    Data record;
    juce::Label label;
    Binding<> element;
};
