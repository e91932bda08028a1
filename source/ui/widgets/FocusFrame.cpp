/*
 * Paints a filled rounded rectangle, pulled in by an inset, and then an outline around the whole
 * component. Colours and sizes come from the page record, and nothing here reacts to an element or
 * the mouse.
 */
#include "ui/controls/Drawing.h"
#include "ui/widgets/Widget.h"

/** A rounded frame with a veil inside. Its bounds record says when it shows: usually while its parent is focussed. */
class TouchConnectableFocusComponent : public ConnectableComponent
{
public:
    struct Data : ComponentDataBase
    {
        juce::Colour backgroundColour, outlineColour;
        float backgroundInset = 4, outlineThickness = 1;

        void Load (const Node& node)
        {
            node.RequireVersion (1);
            node.Read ("backgroundColour", backgroundColour);
            node.Read ("outlineColour", outlineColour);
            node.Read ("backgroundInset", backgroundInset);
            node.Read ("outlineThickness", outlineThickness);
        }
    };

    TouchConnectableFocusComponent (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), look (data)
    {
    }

    void paint (juce::Graphics& g) override
    {
        const auto area = getLocalBounds().toFloat();
        g.setColour (look.backgroundColour);
        // An inset of 4 turns an area of 100 by 60 into a veil of 92 by 52. The outline is drawn
        // afterwards, so it stays on top if a small inset makes them overlap.
        g.fillRoundedRectangle (area.reduced (LimitCoordinate (look.backgroundInset)), 4);
        g.setColour (look.outlineColour);
        DrawPixelOutline (g, area, 5, LimitCoordinate (look.outlineThickness));
    }

private:
    // A copy, because paint still needs it after the constructor's reference is gone.
    Data look;
};

WidgetType FocusFrameType() { return DescribeWidget<TouchConnectableFocusComponent> ("Focus"); }
