/*
 * Draws a separator in the record's colour by handing two end points to the touch look and feel.
 * The number in the record picks the edge, and the line follows the component's size at each
 * paint.
 */
#include "ui/touch/TouchLookAndFeel.h"
#include "ui/widgets/Widget.h"

/** A thin line along the top or the left edge. */
class TouchConnectableSeparatorComponent : public ConnectableComponent
{
public:
    struct Data : ComponentDataBase
    {
        static constexpr int vertical = 0, horizontal = 1; // files hold the number; any other draws nothing

        juce::Colour colour;
        int separatorType = vertical;

        void Load (const Node& node)
        {
            node.RequireVersion (1);
            node.Read ("colour", colour);
            node.Read ("separatorType", separatorType);
        }
    };

    TouchConnectableSeparatorComponent (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), colour (data.colour), type (data.separatorType)
    {
    }

    void paint (juce::Graphics& g) override
    {
        constexpr float thickness = 2, radius = 5;
        auto& look = TouchLookAndFeel::GetFor (*this);
        const auto area = getLocalBounds().toFloat();

        // Both lines start at the origin. In a component of 200 by 10 the horizontal one ends at
        // (200, 0) and the vertical one at (0, 10), so the other side does not affect its length.
        if (type == Data::horizontal)
            look.StrokeRoundedEdge (g, colour, {}, area.getTopRight(), thickness, radius, radius, 1, 3);
        else if (type == Data::vertical)
            look.StrokeRoundedVerticalEdge (g, colour, {}, area.getBottomLeft(), thickness, radius, radius, 3, 3);
    }

private:
    juce::Colour colour;
    int type;
};

WidgetType SeparatorType() { return DescribeWidget<TouchConnectableSeparatorComponent> ("Separator"); }
