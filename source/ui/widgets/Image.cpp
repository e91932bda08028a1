/*
 * Shows a picture from the page's assets in one of two ways, chosen by the record. A still picture
 * always paints frame 0 and needs no element. A film strip binds to an element and turns each
 * change into a frame index. The outer component makes the right child once, in its constructor,
 * and gives it its own full size and its shown property.
 */
#include "ui/widgets/Widget.h"

namespace
{
/** A picture at its own size, on a rounded background. */
class StillImage : public juce::Component
{
public:
    StillImage (const FilmStripPainter& strip, juce::Colour background, ConstProperty<bool>& shown)
        : image (strip), colour (background), shownFrame (strip, &shown)
    {
        // Clicks pass through the picture to whatever lies beneath it.
        setInterceptsMouseClicks (false, false);
    }

    void paint (juce::Graphics& g) override
    {
        if (! colour.isTransparent())
        {
            const juce::Graphics::ScopedSaveState state (g); // else the picture takes on the colour's opacity
            g.setColour (colour);
            g.fillRoundedRectangle (getLocalBounds().toFloat(), 5);
        }
        // The target has the size of one frame, not of the component, so the picture is never
        // stretched, while the background fills the whole bounds.
        image.Paint (g, { image.GetWidth(), image.GetFrameHeight() }, 0);
    }

private:
    FilmStripPainter image;
    juce::Colour colour;
    ShownFrame shownFrame;
};

/** A film strip whose frames are spread evenly over the range of an element. */
class ConnectableFilmStripImage : public FilmStripImage
{
public:
    // The number of frames goes to the accessor, so the index that ShowElement reads is counted in
    // frames and not in the element's own steps. The call at the end sets the first frame without
    // waiting for a change.
    ConnectableFilmStripImage (const FilmStripPainter& strip, juce::Colour colour, ConstProperty<bool>& shown,
                               bool deferRepaint, const ElementHandle& handle)
        : FilmStripImage (strip, colour, &shown, deferRepaint),
          element (
              handle, [this] (int) { ShowElement(); }, strip.GetNumFrames())
    {
        ShowElement();
    }

private:
    void ShowElement() { frame.Set (element->GetIndex()); }

    Binding<DataModelElementAlternativeIndexAccessor> element;
};
} // namespace

/** A still picture, or a film strip that follows an element. */
class ConnectableImageComponent : public ConnectableComponent
{
public:
    struct Data : ComponentDataBase
    {
        enum class ImageType
        {
            Regular,
            FilmStrip
        };
        friend auto Names (ImageType) { return std::array { "Regular", "FilmStrip" }; }

        ImageType imageType = ImageType::Regular;
        juce::Colour colour;
        juce::String image, handleName;
        unsigned numFrames = 1;
        bool animated = false;

        void Load (const Node& node)
        {
            // Version 1 has no imageType. It stays Regular, so none of the film strip fields below
            // are read either.
            if (node.ReadVersion (2) != 1)
                node.Read ("imageType", imageType);
            node.Read ("colour", colour);
            node.Read ("image", image);

            if (IsStrip())
            {
                node.Read ("numFrames", numFrames);
                node.Try ("animated", animated);
                node.Read ("handleName", handleName);
            }
        }

        bool IsStrip() const { return imageType == ImageType::FilmStrip; }

        std::vector<juce::String> GetHandleNames() const override
        {
            // The count comes first: one copy of the name for a strip, an empty list for a still
            // picture.
            return std::vector<juce::String> (IsStrip() ? 1 : 0, handleName);
        }

        void PreloadAssets (PageAssets& assets, const juce::File& folder) const override
        {
            // This serves both kinds, since a still picture keeps the default of one frame.
            assets.PreloadFilmStrip (numFrames, image, folder);
        }
    };

    ConnectableImageComponent (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), child (MakeChild (data, context))
    {
        AddFullSize (*child);
    }

private:
    // Runs in the initialiser list, so it may use the base class, such as shown, but not child.
    std::unique_ptr<juce::Component> MakeChild (const Data& data, const WidgetContext& context)
    {
        const auto strip = context.assets.GetFilmStrip (data.image);
        if (! data.IsStrip())
            return std::make_unique<StillImage> (strip, data.colour, shown);

        auto moving = std::make_unique<ConnectableFilmStripImage> (strip, data.colour, shown, data.animated,
                                                                   context.GetElement (data.handleName));
        // The same flag told the strip to defer its repaint. The request is made here instead, by
        // the outer component, whenever the frame changes.
        if (data.animated)
            moving->frame.Connect (*this, [this] { RequestRepaint(); });
        return moving;
    }

    std::unique_ptr<juce::Component> child;
};

WidgetType ImageType() { return DescribeWidget<ConnectableImageComponent> ("Image"); }
