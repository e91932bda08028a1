/*
 * Draws up to three levels of elements as clipped pictures and a coloured marker. A change of an
 * element or of the size runs ShowLevels, which turns each value into a share from 0 to 1, that
 * share into a rectangle, and asks for a repaint where the rectangle has changed. Painting then
 * uses just the stored rectangles and never reads the elements.
 */
#include "ui/controls/Pictures.h"
#include "ui/widgets/Widget.h"

/** A level meter: the pictures of a peak bar and an RMS bar, uncovered over a background, and a peak-hold marker. */
class ConnectableMeter : public ConnectableComponent
{
public:
    struct Data : ComponentDataBase
    {
        enum class Direction
        {
            Up,
            Down,
            Left,
            Right,
            UpDown,
            LeftRight
        };
        friend auto Names (Direction) { return std::array { "Up", "Down", "Left", "Right", "UpDown", "LeftRight" }; }

        // The default of rmsHandle survives only in files of version 1; for the others Read throws
        // when the key is missing.
        juce::String peakHandle, rmsHandle = "Invalid", peakHoldHandle;
        Direction direction = Direction::Up;
        bool invert = false;
        juce::String inactiveImage, peakImage, rmsImage;
        unsigned peakHoldSize = 10;
        juce::Colour peakHoldColour { 0xffff0000 };

        void Load (const Node& node)
        {
            const auto version = node.ReadVersion (3);
            // Read ahead of the branch, because LoadFirstVersion derives the inversion from the
            // direction.
            node.Read ("direction", direction);
            if (version == 1)
                return LoadFirstVersion (node);

            node.Read ("invert", invert);
            node.Read ("inactiveImage", inactiveImage);
            node.Read ("peakImage", peakImage);
            node.Read ("rmsImage", rmsImage);
            node.Read ("peakHandle", peakHandle);
            node.Read ("rmsHandle", rmsHandle);
            node.Read ("peakHoldHandle", peakHoldHandle);
            // Version 2 has no keys for the marker's look, so the defaults of the members stand.
            if (version != 2)
            {
                node.Read ("peakHoldSize", peakHoldSize);
                node.Read ("peakHoldColour", peakHoldColour);
            }
        }

        void LoadFirstVersion (const Node& node)
        {
            node.Read ("inactive", inactiveImage);
            node.Read ("active", peakImage);
            node.Read ("handleName", peakHandle);
            // Version 1 has no key for this: Down and Right imply it. A level of 0.75 then
            // uncovers just the first quarter, from the top or from the left.
            invert = direction == Direction::Down || direction == Direction::Right;
            // The hold handle is derived from the peak handle, so it must come after the line that
            // reads that one.
            peakHoldHandle = "Hold/" + peakHandle;
        }

        std::vector<juce::String> GetHandleNames() const override { return { peakHandle, rmsHandle, peakHoldHandle }; }

        // Has to run before the meter is constructed: the constructor looks the pictures up by
        // name, and a name that was not preloaded gives a null image.
        void PreloadAssets (PageAssets& assets, const juce::File& folder) const override
        {
            for (const auto* image : { &inactiveImage, &peakImage, &rmsImage })
                assets.PreloadImage (*image, folder);
        }
    };

    ConnectableMeter (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), direction (data.direction), invert (data.invert),
          holdSize (ToPixels (data.peakHoldSize)), holdColour (data.peakHoldColour),
          inactiveImage (context.assets.GetImage (data.inactiveImage)),
          peakImage (context.assets.GetImage (data.peakImage)), rmsImage (context.assets.GetImage (data.rmsImage)),
          peak (context.GetElement (data.peakHandle), [this] (int) { ShowLevels(); }),
          rms (context.GetElement (data.rmsHandle), [this] (int) { ShowLevels(); }),
          hold (context.GetElement (data.peakHoldHandle), [this] (int) { ShowLevels(); })
    {
    }

    // The rectangles are in pixels of the current size, so they are stale after a resize. The
    // constructor leaves them empty, and this gives them their first values once there is a size
    // to measure.
    void resized() override { ShowLevels(); }

    void paint (juce::Graphics& g) override
    {
        // The order sets what covers what: the RMS picture lies over the peak picture, and the
        // marker over both.
        DrawPicture (g, inactiveImage, {});
        Uncover (g, peakImage, peakArea);
        Uncover (g, rmsImage, rmsArea);
        g.setColour (holdColour);
        g.fillRect (holdArea);
    }

private:
    using Direction = Data::Direction;
    using Area = juce::Rectangle<int>;

    // The picture is drawn whole at a fixed place and just clipped, so its pixels stay put while
    // the bar's edge moves.
    static void Uncover (juce::Graphics& g, const juce::Image& image, Area area)
    {
        // Restores the clip region at the end. Without it the peak bar's clip would also cut the
        // RMS picture and the marker.
        const juce::Graphics::ScopedSaveState state (g);

        // On a scaled page even nothing may clip to a whole pixel.
        if (! area.isEmpty() && g.reduceClipRegion (area))
            DrawPicture (g, image, {});
    }

    // Recomputes all three whichever element changed; Move asks for no repaint where a rectangle
    // stays the same.
    void ShowLevels()
    {
        Move (peakArea, GetBar (GetLevel (*peak)));
        Move (rmsArea, GetBar (GetLevel (*rms)));
        Move (holdArea, GetMarker (GetLevel (*hold)));
    }

    /** Repaints only what the two rectangles do not share. */
    void Move (Area& area, Area now)
    {
        // The new area is stored before the repaint is requested, so paint finds it in place. If a
        // bar's top rises from row 50 to row 40 while its foot stays, union less intersection is
        // rows 40 to 50, and one pixel is added on each side. A marker that jumps also repaints
        // the gap it crossed, since one bounding rectangle is requested.
        const auto before = std::exchange (area, now);
        juce::RectangleList<int> changed (before.getUnion (now));
        changed.subtract (before.getIntersection (now));
        if (! changed.isEmpty())
            RequestRepaint (changed.getBounds().expanded (1));
    }

    double GetLevel (const DataModelElementAccessor& element) const
    {
        const auto range = element.GetDisplayRange();
        const auto length = range.GetLength();
        // A range of no length gives 0 instead of a division by zero. In a range from -60 to 0,
        // the value -15 gives 45 / 60 = 0.75; values outside the range are held at 0 or 1.
        const auto level = length == 0 ? 0 : LimitToUnit<double> ((element.GetValue() - range.min) / length);
        return invert ? 1 - level : level;
    }

    Area GetBar (double level) const
    {
        const auto all = getLocalBounds();
        const auto width = getWidth(), height = getHeight();
        // The covered share. Its pixels are rounded down, so the bar is rounded up: at a height of
        // 200 a level of 0.001 trims 199 rows and leaves one, while 0 trims all 200.
        const auto rest = 1 - level;

        // The two-way meters grow from the middle: these are the halves above and below it, or left and right of it.
        const auto top = all.withTrimmedBottom (height / 2), bottom = all.withTrimmedTop (height / 2);
        const auto left = all.withTrimmedRight (width / 2), right = all.withTrimmedLeft (width / 2);

        switch (direction)
        {
            // At a height of 200 and a level of 0.75 this trims 50 rows from the top and leaves
            // the lower 150.
            case Direction::Up: return all.withTrimmedTop (int (rest * height));
            case Direction::Down: return all.withTrimmedBottom (int (rest * height));
            case Direction::Left: return all.withTrimmedLeft (int (rest * width));
            case Direction::Right: return all.withTrimmedRight (int (rest * width));
            case Direction::UpDown:
                // Each half spans half of the range, hence the factor 2. With halves of 100 rows,
                // 0.75 trims the upper half by 50 and leaves the 50 rows above the middle; 0.25
                // leaves the 50 rows below it. At exactly 0.5 the lower half is trimmed away
                // entirely, so no bar shows.
                return level > 0.5 ? top.withTrimmedTop (int (2 * rest * top.getHeight()))
                                   : bottom.withTrimmedBottom (int (2 * level * bottom.getHeight()));
            case Direction::LeftRight:
                return level > 0.5 ? right.withTrimmedRight (int (2 * rest * right.getWidth()))
                                   : left.withTrimmedLeft (int (2 * level * left.getWidth()));
        }
        return {};
    }

    Area GetMarker (double level) const
    {
        const auto across = getLocalBounds().withHeight (holdSize), upright = getLocalBounds().withWidth (holdSize);
        // Centres the marker on the edge of a bar of the same level. Going up at 0.75, with a
        // height of 200 and a marker of 10, it starts at 50 - 5 = 45. At either end of the range
        // half of it lies outside the component.
        const auto start = [this] (double share, int length) { return int (share * length) - holdSize / 2; };

        switch (direction)
        {
            case Direction::Up: return across.withY (start (1 - level, getHeight()));
            case Direction::Down: return across.withY (start (level, getHeight()));
            case Direction::Left: return upright.withX (start (1 - level, getWidth()));
            case Direction::Right: return upright.withX (start (level, getWidth()));
            // Two-way meters get no marker: the empty rectangle below makes paint fill nothing.
            case Direction::UpDown:
            case Direction::LeftRight: break;
        }
        return {};
    }

    Direction direction;
    bool invert;
    int holdSize;
    juce::Colour holdColour;
    juce::Image inactiveImage, peakImage, rmsImage;
    Area peakArea, rmsArea, holdArea;
    // Declared last, since the callbacks use the areas and settings above, which must exist first
    // and go later.
    Binding<> peak, rms, hold;
};

WidgetType MeterType() { return DescribeWidget<ConnectableMeter> ("Meter"); }
