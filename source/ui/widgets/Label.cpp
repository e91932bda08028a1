/*
 * Keeps a line of text in step with an element. The constructor styles a child label and fills it
 * once; after that the binding's callback runs ShowElement, which asks GetText for the current
 * string and applies the style's case before showing it.
 */
#include "ui/widgets/Label.h"

void TouchConnectableLabel::Data::Load (const Node& node)
{
    node.RequireVersion (1);
    node.Read ("textStyle", textStyle);
    node.Read ("type", type);
    // Read throws on a missing key, so the text is demanded only of the type that shows it.
    if (type == LabelType::Text)
        node.Read ("text", text);
    node.Read ("handleName", handleName);
}

TouchConnectableLabel::TouchConnectableLabel (const Data& data, const WidgetContext& context)
    : ConnectableComponent (data.name, context), record (data), element (context.GetElement (data.handleName),
                                                                         [this] (int changes)
                                                                         {
                                                                             // Compared as a whole, not bit by bit: a range
                                                                             // change that arrives together with another change
                                                                             // still refreshes the text.
                                                                             if (changes != rangeChange)
                                                                                 ShowElement();
                                                                         })
{
    data.textStyle.ApplyTo (label);
    label.setInterceptsMouseClicks (false, false);
    AddFullSize (label);
    ShowElement();
}

juce::String TouchConnectableLabel::GetText() const
{
    if (record.type == Data::LabelType::Name)
        return element->GetName();
    if (record.type == Data::LabelType::Value)
        return element->GetDisplayString();
    // UnknownType ends here too, and shows nothing because Load leaves its text empty.
    return element->IsEnabled() ? record.text : juce::String();
}

void TouchConnectableLabel::ShowElement()
{
    label.setText (record.textStyle.ApplyCase (GetText()), juce::dontSendNotification);
}

WidgetType LabelType() { return DescribeWidget<TouchConnectableLabel> ("Label"); }
