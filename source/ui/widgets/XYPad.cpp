/*
 * Shows a picture at the point given by two element values, and sets both values from the mouse. A
 * drag does not move the picture itself: it sets the values, and the callbacks of the two bindings
 * lead to MoveHandle, which places and repaints it. A change of size takes the same way, after the
 * travel has been worked out anew.
 */
#include "ui/controls/Pictures.h"
#include "ui/widgets/Widget.h"

/** A picture that is dragged across an area, and sets one element with each axis. */
class ConnectableXYPad : public ConnectableComponent
{
public:
    struct Data : ComponentDataBase
    {
        juce::String image, xPositionHandle, yPositionHandle;

        void Load (const Node& node)
        {
            node.RequireVersion (1);
            node.Read ("image", image);
            node.Read ("xPositionHandle", xPositionHandle);
            node.Read ("yPositionHandle", yPositionHandle);
        }

        std::vector<juce::String> GetHandleNames() const override { return { xPositionHandle, yPositionHandle }; }

        void PreloadAssets (PageAssets& assets, const juce::File& folder) const override
        {
            assets.PreloadImage (image, folder);
        }
    };

    ConnectableXYPad (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), handle (context.assets.GetImage (data.image)),
          x (context.GetElement (data.xPositionHandle), [this] (int) { MoveHandle(); }),
          y (context.GetElement (data.yPositionHandle), [this] (int) { MoveHandle(); })
    {
    }

    void resized() override
    {
        // Travel is the way open to the picture's top left corner: a pad 200 wide with a picture
        // 40 wide leaves 160. A picture larger than the pad gives 0, not a negative range.
        travelX = std::max (0.0f, float (getWidth()) - 2 * halfWidth);
        travelY = std::max (0.0f, float (getHeight()) - 2 * halfHeight);
        MoveHandle();
    }

    void paint (juce::Graphics& g) override { DrawPicture (g, handle, handleArea.getPosition()); }

    void mouseDown (const juce::MouseEvent& event) override
    {
        if (! IsPlainPress (event))
            return;

        // Both gestures begin before the first value is set, and mouseUp ends both. The call of
        // mouseDrag makes a mere click move the values too.
        x->SetGestureActive (true);
        y->SetGestureActive (true);
        mouseDrag (event);
    }

    void mouseDrag (const juce::MouseEvent& event) override
    {
        if (! IsPlainPress (event))
            return;

        // An image as large as the pad leaves nothing to drag along.
        if (travelX > 0)
            x->SetValue (juce::jlimit (0.0f, 1.0f, (float (event.x) - halfWidth) / travelX));
        // Pixels count downwards but the value grows upwards. With half a height of 20 and a
        // travel of 160, y = 20 gives 1, y = 100 gives 0.5 and y = 180 gives 0.
        if (travelY > 0)
            y->SetValue (juce::jlimit (0.0f, 1.0f, 1 - (float (event.y) - halfHeight) / travelY));
    }

    void mouseUp (const juce::MouseEvent& event) override
    {
        if (! IsPlainPress (event))
            return;

        x->SetGestureActive (false);
        y->SetGestureActive (false);
    }

private:
    void MoveHandle()
    {
        const auto area = handle.getBounds().withPosition (ToPixels (x->GetValue() * travelX),
                                                           ToPixels (travelY - y->GetValue() * travelY));
        // Small changes of a value can round to the same pixels, which need no new painting.
        if (area == handleArea)
            return;

        // Stores the new area and repaints the old one, else the picture would leave a copy
        // behind.
        repaint (std::exchange (handleArea, area));
        repaint (area);
    }

    juce::Image handle;
    juce::Rectangle<int> handleArea;
    // Whole pixels, rounded down: a width of 41 gives 20. These must stay below `handle`, since
    // members are initialised in the order of their declaration.
    float halfWidth = float (handle.getWidth() / 2), halfHeight = float (handle.getHeight() / 2);
    float travelX = 0, travelY = 0;
    // Last, so that the callbacks are gone before the members that MoveHandle uses.
    Binding<> x, y;
};

WidgetType XYPadType() { return DescribeWidget<ConnectableXYPad> ("XYPad"); }
