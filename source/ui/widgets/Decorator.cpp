/*
 * Shows a fixed arrow in two colours, filling the widget. The colours are read from the record and
 * handed over once, at construction.
 */
#include "ui/touch/Images.h"
#include "ui/widgets/Widget.h"

/** An ornament: the arrow of a drop-down list. Its element only decides whether it shows. */
class ConnectableDecorator : public ConnectableComponent
{
public:
    struct Data : OneHandleData<>
    {
        enum class DecoratorType
        {
            DownArrow
        };
        friend auto Names (DecoratorType) { return std::array { "Down Arrow" }; }

        DecoratorType type {};
        juce::Colour foregroundColour, backgroundColour;

        void Load (const Node& node)
        {
            // Only a version 2 record names an element; otherwise `handleName` stays as it was.
            if (node.ReadVersion (2) == 2)
                node.Read ("handleName", handleName);
            node.Read ("type", type);
            node.Read ("foregroundColour", foregroundColour);
            node.Read ("backgroundColour", backgroundColour);
        }
    };

    // The arrow takes the background colour first, the reverse of the order in `Data`. Both have
    // the same type, so a swap would still compile.
    ConnectableDecorator (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), arrow (data.backgroundColour, data.foregroundColour)
    {
        AddFullSize (arrow);
    }

private:
    TouchDownArrowImageComponent arrow;
};

WidgetType DecoratorType() { return DescribeWidget<ConnectableDecorator> ("Decorator"); }
