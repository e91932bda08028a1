#include "ui/widgets/Widget.h"

/** An arc or a line that shows the range of its element, such as the reach of a modulation, as a span of 0 to 1.
    A dot marks an end that had to be cut off. */
class ConnectableHaloDisplay : public ConnectableComponent
{
public:
    enum class DisplayStyle
    {
        Circular,
        Horizontal,
        Vertical
    };
    friend auto Names (DisplayStyle) { return std::array { "Circular", "Horizontal", "Vertical" }; }

    struct Data : OneHandleData<>
    {
        int lineWidth = 5;
        juce::Colour lineColour, clipColour;
        DisplayStyle style = DisplayStyle::Circular;
        float arcMin = -0.67f, arcMax = 0.67f; // in units of pi

        void Load (const Node& node)
        {
            node.RequireVersion (1);
            node.Read ("lineWidth", lineWidth);
            node.Read ("lineColour", lineColour);
            node.Read ("clipColour", clipColour);
            node.Read ("style", style);
            if (style == DisplayStyle::Circular)
            {
                node.Read ("arcMin", arcMin);
                node.Read ("arcMax", arcMax);
            }
            node.Read ("handleName", handleName);
        }
    };

    ConnectableHaloDisplay (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), look (data),
          element (context.GetElement (data.handleName), [this] (int) { ShowElement(); })
    {
        look.lineWidth = std::max (0, ToPixels (look.lineWidth));
        ShowElement();
    }

    void paint (juce::Graphics& g) override
    {
        const auto width = float (look.lineWidth);
        const auto path = MakePath (LimitToUnit (span.min), LimitToUnit (span.max));
        g.setColour (look.lineColour);
        g.strokePath (path, { width, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });

        const auto mark = [&] (float distance)
        {
            if (const auto point = path.getPointAlongPath (distance); point.isFinite())
                g.fillEllipse (juce::Rectangle (width, width).withCentre (point));
        };
        g.setColour (look.clipColour);
        if (span.min < 0)
            mark (0);
        if (span.max > 1)
            mark (path.getLength());
    }

private:
    void ShowElement()
    {
        if (std::exchange (span, element->GetValueRange()) != span)
            RequestRepaint();
    }

    juce::Path MakePath (float start, float end) const
    {
        // The box lies at the position in the parent, not at 0, 0. Pages are laid out to that.
        const auto box = getBounds().reduced (2 * look.lineWidth);
        const auto area = box.toFloat();

        juce::Path path;
        if (look.style == DisplayStyle::Circular)
        {
            path.addArc (area.getX(), area.getY(), area.getWidth(), area.getHeight(), GetAngle (start), GetAngle (end),
                         true);
            return path;
        }

        const auto pointAt = [&] (float position)
        {
            return look.style == DisplayStyle::Horizontal
                       ? juce::Point (area.getX() + position * area.getWidth(), float (box.getCentreY()))
                       : juce::Point (float (box.getCentreX()), area.getY() + (1 - position) * area.getHeight());
        };
        path.startNewSubPath (pointAt (start));
        path.lineTo (pointAt (end));
        return path;
    }

    float GetAngle (float position) const
    {
        // An arc is built in small steps, which would never end for an absurd angle.
        constexpr double mostHalfTurns = 8;
        const auto halfTurns = (double (look.arcMax) - look.arcMin) * position - look.arcMax;
        return float (juce::jlimit (-mostHalfTurns, mostHalfTurns, halfTurns)) * juce::MathConstants<float>::pi;
    }

    Data look;
    ElementRange span;
    Binding<> element;
};

WidgetType HaloDisplayType() { return DescribeWidget<ConnectableHaloDisplay> ("HaloDisplay"); }
