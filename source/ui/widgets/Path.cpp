/*
 * Strokes an outline whose text is either fixed by the record or taken from the bound element.
 * ShowElement, run by the constructor and handed to the binding as its callback, parses the text,
 * empties an outline with unusable coordinates and asks for a repaint when the shape differs.
 * paint only strokes the stored path.
 */
#include "ui/widgets/Widget.h"

/** An outline in JUCE's text form for paths, from the record or from the text of an element. Its units are half
    pixels. */
class ConnectablePath : public ConnectableComponent
{
public:
    struct Data : OneHandleData<>
    {
        juce::String path;
        // When false, the record's own path is ignored and the element's display string is parsed
        // instead.
        bool drawPath = false;
        juce::Colour colour;
        float opacity = 1;

        void Load (const Node& node)
        {
            node.RequireVersion (1);
            node.Read ("handleName", handleName);
            node.Read ("path", path);
            node.Read ("drawPath", drawPath);
            node.Read ("colour", colour);
            node.Read ("opacity", opacity);
        }
    };

    ConnectablePath (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context),
          fixedText (data.drawPath ? std::optional (data.path) : std::nullopt),
          colour (data.colour.withAlpha (LimitToUnit (data.opacity))),
          element (context.GetElement (data.handleName), [this] (int) { ShowElement(); })
    {
        setInterceptsMouseClicks (false, false);
        ShowElement();
    }

    void paint (juce::Graphics& g) override
    {
        g.setColour (colour);
        // The scale covers the stroke too: a width of 1 comes out as half a pixel, and (200, 100)
        // lands at (100, 50).
        g.addTransform (juce::AffineTransform::scale (0.5f));
        g.strokePath (path, juce::PathStrokeType (1));
    }

private:
    static bool IsDrawable (const juce::Path& outline)
    {
        // A NaN fails as well, since it compares unequal to everything.
        for (juce::Path::Iterator step (outline); step.next();)
            for (const auto coordinate : { step.x1, step.y1, step.x2, step.y2, step.x3, step.y3 })
                if (LimitCoordinate (coordinate) != coordinate)
                    return false;
        return true;
    }

    void ShowElement()
    {
        if (! element->IsEnabled())
            return;

        juce::Path now;
        now.restoreFromString (fixedText ? *fixedText : element->GetDisplayString());
        if (! IsDrawable (now))
            now.clear();

        if (now != path)
            repaint();
        path = std::move (now);
    }

    std::optional<juce::String> fixedText;
    juce::Colour colour;
    juce::Path path;
    // Declared last, so it is destroyed first, before the members that its callback uses.
    Binding<> element;
};

WidgetType PathType() { return DescribeWidget<ConnectablePath> ("Path"); }
