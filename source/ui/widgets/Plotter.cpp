/*
 * Draws the plot data of an element as a curve with an optional fill, and can keep earlier sets of
 * data as a scrolling picture behind it. The binding calls ShowElement, which rebuilds the line,
 * feeds the history and asks for a repaint if either changed. paint computes no points from the
 * data; it draws background, history, line and fill from stored state. resized sets up the area
 * and the fills that the others rely on, and starts an empty history.
 */
#include "ui/widgets/Widget.h"

namespace
{
// The order matters: Names lists its words in it, and Scroll uses the value as an index into its
// steps.
enum class Direction
{
    Up,
    Down,
    Left,
    Right
};
auto Names (Direction) { return std::array { "Up", "Down", "Left", "Right" }; }

bool IsVertical (Direction direction) { return direction == Direction::Up || direction == Direction::Down; }

/** Past plot data as a picture that scrolls: each set of data is a stripe whose opacity follows the values. */
class History
{
public:
    struct Settings
    {
        Direction direction = Direction::Right;
        juce::Colour colour1 { 0xffff0000 }, colour2 { 0xff0000ff };
        // Seconds in which the picture moves by the length of the side that Add measures. Zero or
        // less turns the history off.
        float time = 10;
        // The number of counted updates between two stripes. An update counts only once a whole
        // pixel is due.
        int skipFrames = 5;
    };

    History (const Settings& wanted, juce::Rectangle<int> size) : settings (wanted), area (size) {}

    /** True when the picture has changed. */
    bool Add (ElementPlotData plot, const juce::Component& owner)
    {
        constexpr float secondsPerUpdate = 0.02f;
        constexpr int longestSide = 4096;
        if (settings.time <= 0 || area.isEmpty() || std::max (area.getWidth(), area.getHeight()) > longestSide)
            return false;

        // The speed follows the side across the movement. Pages are timed to that.
        const auto side = float (IsVertical (settings.direction) ? owner.getWidth() : owner.getHeight());
        // Each call stands for 0.02 s, whatever time has really passed. With a side of 200 and a
        // time of 10, a call adds 0.4 pixels: the third reaches 1.2 and is the first to count, and
        // with skipFrames at 5 the seventh draws a stripe of 2 pixels out of 2.8.
        duePixels = LimitCoordinate (duePixels + secondsPerUpdate / (settings.time / side));
        if (duePixels < 1 || ++countedUpdates < settings.skipFrames)
            return false;

        const auto pixels = int (duePixels);
        // The fraction stays for the next stripe; dropping it would slow the movement down.
        duePixels -= float (pixels);
        countedUpdates = 0;
        AddStripe (plot, Scroll (pixels));
        return true;
    }

    void Paint (juce::Graphics& g) const
    {
        // Images are drawn with the opacity of the current colour, and a translucent background
        // colour set before would fade the picture.
        g.setOpacity (1);
        g.drawImageAt (image, 0, 0);
    }

private:
    /** Answers the stripe that has become free. */
    juce::Rectangle<int> Scroll (int pixels)
    {
        if (image.isNull())
            image = juce::Image (juce::Image::ARGB, area.getWidth(), area.getHeight(), true);

        const juce::Point<int> steps[] { { 0, -1 }, { 0, 1 }, { -1, 0 }, { 1, 0 } };
        const auto shift = steps[size_t (settings.direction)] * pixels;
        // For Right, 3 pixels and an area of 100 by 50, kept is 97 wide from x = 3. It is copied
        // from x = 0, and the stripe is the 3 columns at the left.
        const auto kept = area.getIntersection (area + shift);
        image.moveImageSection (kept.getX(), kept.getY(), kept.getX() - shift.x, kept.getY() - shift.y, kept.getWidth(),
                                kept.getHeight());

        juce::RectangleList<int> stripe (area);
        stripe.subtract (kept);
        // The move leaves the old pixels standing here, and the translucent gradient would blend
        // with them.
        image.clear (stripe.getBounds());
        return stripe.getBounds();
    }

    void AddStripe (ElementPlotData plot, juce::Rectangle<int> stripe)
    {
        const auto all = area.toFloat();
        juce::ColourGradient gradient;
        gradient.isRadial = false;
        // The gradient runs across the movement. For Down and Right the swap puts the first value
        // at the far corner: the right end for Down, the bottom for Right.
        gradient.point2 = IsVertical (settings.direction) ? all.getTopRight() : all.getBottomLeft();
        if (settings.direction == Direction::Down || settings.direction == Direction::Right)
            std::swap (gradient.point1, gradient.point2);

        juce::Colour colour;
        for (size_t i = 0; i < plot.size; ++i)
        {
            const auto share = float (i) / float (plot.size);
            colour = settings.colour1.interpolatedWith (settings.colour2, share).withAlpha (LimitToUnit (plot.data[i]));
            gradient.addColour (share, colour);
        }
        // The shares stop short of 1, at 0.75 for four values, so the last colour is repeated at
        // the end.
        gradient.addColour (1, colour);

        juce::Graphics g (image);
        g.setGradientFill (std::move (gradient));
        g.fillRect (stripe);
    }

    Settings settings;
    juce::Rectangle<int> area;
    juce::Image image;
    float duePixels = 0;
    int countedUpdates = 0;
};
} // namespace

/** A curve through the plot data of an element, over a history of the curves before it. */
class ConnectablePlotter : public ConnectableComponent
{
public:
    struct Data : ComponentDataBase
    {
        struct Gradient
        {
            juce::Colour start, end;
            bool horizontal = true;
        };

        juce::String dataHandle = "Data";
        float dataMin = 0, dataMax = 1, lineWidth = 1, fillZero = 0;
        juce::Colour backgroundColour;
        bool drawLine = true, tightClip = true, drawHistory = false;
        Direction lineDirection = Direction::Up;
        Gradient line { juce::Colour (0xff0000ff), juce::Colour (0xff0000ff) }, fill;
        History::Settings history;

        void Load (const Node& node)
        {
            const auto version = node.ReadVersion (2);
            if (version == 0)
                return;

            node.Read ("backgroundColour", backgroundColour);
            node.Read ("lineColourStart", line.start);
            node.Read ("lineColourEnd", line.end);
            node.Read ("horizLineGradient", line.horizontal);
            node.Read ("lineWidth", lineWidth);
            node.Read ("fillColourStart", fill.start);
            node.Read ("fillColourEnd", fill.end);
            node.Read ("horizFillGradient", fill.horizontal);
            node.Read ("fillZero", fillZero);
            node.Read ("dataHandle", dataHandle);
            node.Try ("dataMin", dataMin);
            node.Try ("dataMax", dataMax);
            if (version == 1)
                return;

            node.Try ("drawLine", drawLine);
            node.Try ("lineDirection", lineDirection);
            node.Try ("tightClip", tightClip);
            node.Try ("drawHistory", drawHistory);
            node.Try ("historyDirection", history.direction);
            node.Try ("historyColour1", history.colour1);
            node.Try ("historyColour2", history.colour2);
            node.Try ("historyTime", history.time);
            node.Try ("historySkipFrames", history.skipFrames);
        }

        std::vector<juce::String> GetHandleNames() const override { return { dataHandle }; }
    };

    ConnectablePlotter (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), look (data),
          lineWidth (std::max (0.0f, LimitCoordinate (data.lineWidth))),
          element (context.GetElement (data.dataHandle), [this] (int changes) { ShowElement (changes); })
    {
    }

    void resized() override
    {
        area = getLocalBounds().toFloat();
        lineFill = MakeFill (look.line);
        areaFill = MakeFill (look.fill);
        history = { look.history, getLocalBounds() };
        // The line is stored in pixels, so a new size needs new points even when the data is the
        // same.
        if (look.drawLine)
            TakeLine (element->GetPlotData());
    }

    void paint (juce::Graphics& g) override
    {
        g.setColour (look.backgroundColour);
        g.fillRect (area);
        history.Paint (g);
        // With drawLine off the line is never taken, so the fill is left out along with it.
        if (line.isEmpty())
            return;

        if (look.tightClip)
            ClipToLine (g);

        g.setFillType (lineFill);
        g.strokePath (line, { lineWidth, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });
        if (! areaFill.isInvisible())
        {
            g.setFillType (areaFill);
            g.fillPath (CloseAtZero (line));
        }
    }

private:
    juce::FillType MakeFill (const Data::Gradient& colours) const
    {
        // An area of 100 by 50 and a line width of 1.5 give (98, 48): a horizontal gradient ends
        // at (98, 0), a vertical one at (0, 48).
        const auto inner = area.getBottomRight() - juce::Point (2.0f, 2.0f) * std::trunc (lineWidth);
        const auto end = colours.horizontal ? inner.withY (0) : inner.withX (0);
        // Between equal colours, or over no distance, a plain colour does the same work.
        if (colours.start == colours.end || end.isOrigin())
            return colours.start;
        return juce::ColourGradient (colours.start, {}, colours.end, end, false);
    }

    void ShowElement (int changes)
    {
        if ((changes & (plotDataChange | enabledChange)) == 0)
            return;

        const auto plot = element->GetPlotData();
        // Without data the last curve stays on view.
        if (plot.data == nullptr || plot.size == 0)
            return;

        // Two statements, since joining the calls with || would leave the history without its data
        // whenever the line moved.
        const auto lineMoved = look.drawLine && TakeLine (plot);
        const auto historyMoved = look.drawHistory && history.Add (plot, *this);
        if (lineMoved || historyMoved)
            RequestRepaint();
    }

    /** Shares of the width and the height, for a share along the data and one of the data's range. */
    juce::Point<float> Orient (float along, float level) const
    {
        // y grows downwards, so Up has to turn the level round: along 0.25 and level 0.75 give
        // (0.25, 0.25), while Down gives (0.25, 0.75).
        const auto turned = look.lineDirection == Direction::Up || look.lineDirection == Direction::Left;
        const auto across = turned ? 1 - level : level;
        return IsVertical (look.lineDirection) ? juce::Point (along, across) : juce::Point (across, along);
    }

    /** True when the line is another one than before. */
    bool TakeLine (ElementPlotData plot)
    {
        // Room for half the line width on each side: at 100 pixels and a width of 2, shares from 0
        // to 1 fall between 1 and 99.
        const auto size = area.getBottomRight().translated (-lineWidth, -lineWidth);
        line.swapWithPath (previousLine); // two paths in turn keep their memory
        line.clear();

        auto begun = false;
        for (size_t i = 0; i < plot.size; ++i)
        {
            const auto level = (plot.data[i] - look.dataMin) / (look.dataMax - look.dataMin);
            const auto point =
                (Orient (float (i) / float (plot.size), level) * size).translated (lineWidth / 2, lineWidth / 2);
            // Catches bad values and also a range with dataMin equal to dataMax, which divides by
            // zero. The line then runs straight from the last good point to the next, and stays
            // empty if there is none.
            if (! point.isFinite())
                continue;

            const juce::Point limited (LimitCoordinate (point.x), LimitCoordinate (point.y));
            if (std::exchange (begun, true))
                line.lineTo (limited);
            else
                line.startNewSubPath (limited);
        }
        return line != previousLine;
    }

    void ClipToLine (juce::Graphics& g) const
    {
        // Cuts only along the data, so that the rounded ends of the stroke do not reach past the
        // first and last points. Across it the clip stays as it was.
        const auto extent = line.getBounds();
        const auto clip = g.getClipBounds();
        g.reduceClipRegion (IsVertical (look.lineDirection)
                                ? clip.withX (int (extent.getX())).withWidth (int (extent.getWidth()))
                                : clip.withY (int (extent.getY())).withHeight (int (extent.getHeight())));
    }

    juce::Path CloseAtZero (juce::Path path) const
    {
        // fillZero is a share of the component's side, not a value of the data: for Up and a
        // height of 50, 0 lies at y = 50 and 1 at y = 0.
        const auto share = Orient (0, look.fillZero);
        const juce::Point zero (LimitCoordinate (share.x * float (getWidth())),
                                LimitCoordinate (share.y * float (getHeight())));

        // Both ends are worked out before the loop adds to the path, so the bounds are still those
        // of the curve. The outline drops from the last point to the zero level, runs back below
        // the start, and is then closed.
        for (const auto end : { path.getCurrentPosition(), path.getBounds().getTopLeft() })
            path.lineTo (IsVertical (look.lineDirection) ? end.withY (zero.y) : end.withX (zero.x));
        path.closeSubPath();
        return path;
    }

    Data look;
    float lineWidth;
    juce::Rectangle<float> area;
    juce::FillType lineFill, areaFill;
    juce::Path line, previousLine;
    History history { look.history, {} };
    // Declared last, so it is destroyed before the paths and the history that its callback
    // changes.
    Binding<> element;
};

WidgetType PlotterType() { return DescribeWidget<ConnectablePlotter> ("Plotter"); }
