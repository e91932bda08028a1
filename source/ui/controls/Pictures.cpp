/*
 * Supplies pictures by name and draws them with as many pixels as the screen really has. Built-in
 * artwork is vector data: GetPicture renders it once at its own size and tags the image with its
 * index, and GetSharpPicture follows that tag back to render it again at another scale. Other
 * images may carry a function that yields a twin of double size. Tags and twins live in the
 * image's properties, which copies share, so callers just pass images around. DrawPicture joins
 * the two halves by placing the sharp pixels in the area of the plain picture.
 */
#include "ui/controls/Pictures.h"

#include "ui/controls/PictureDecoding.h"
#include "wrapper/Paths.h"
#include "wrapper/threading/Tracking.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace
{
struct Layer
{
    // Alpha, red, green and blue, from the highest byte down.
    juce::uint32 colour;
    float stroke;     // or `filled`
    const char* path; // as in SVG; a shape inside another cuts a hole
    // Radius by which the path's corners are rounded; zero leaves them sharp.
    float corner = 0;
};

struct Artwork
{
    const char* name;
    int width, height;
    // Painted in order, the first at the bottom. Layers left out have a null path, which ends the
    // drawing.
    Layer layers[3];
};

constexpr float filled = 0;
constexpr juce::uint32 white = 0xffffffff, light = 0xffc6ced1, grey = 0xff6a6a6c, dim = 0xff96989a, dark = 0xff242428,
                       sand = 0xffd2c9b8, red = 0xffcf1f3e;

constexpr Layer sheet { white, 1, "M2.5 .5h7l4 4v11h-11z", 1 };
constexpr auto folder = "M0 0h6l2 2h9v11h-17z";
constexpr auto closeCross = "M4 4l7 7M11 4l-7 7";
constexpr auto upArrow = "M9 14V4M4.5 8.5L9 4l4.5 4.5";

// clang-format off
constexpr Artwork artworks[] {
    // Toolbar and windows
    { "menu", 11, 10, { { sand, filled, "M0 0h11v2h-11zM0 4h11v2h-11zM0 8h11v2h-11z" } } },
    { "compare", 20, 20, { { white, 2, "M3 6h13M13 3l3 3l-3 3M17 14H4M7 11l-3 3l3 3" } } },
    { "compare-active", 20, 20, { { white, filled, "M2 2h16v16h-16z", 3 } } },
    { "preset-previous", 7, 4, { { dim, filled, "M-.5 4h8l-4 -4.3z" } } },
    { "preset-next", 7, 4, { { dim, filled, "M-.5 0h8l-4 4.3z" } } },
    { "close", 15, 15, { { dim, 1.5f, closeCross } } },
    { "close-down", 15, 15, { { white, 1.5f, closeCross } } },
    { "folder", 17, 13, { { light, filled, folder, 1.5f } } },
    { "shared/combo-check", 10, 8, { { white, 1.8f, "M1 4.2l2.8 2.8l5.2 -6" } } },

    // File browser
    { "filebrowser/file-folder", 17, 13, { { white, filled, folder, 1.5f } } },
    { "filebrowser/file-sample", 16, 16, { { white, 1.6f, "M2 7v2M5 4v8M8 1v14M11 5v6M14 7v2" } } },
    { "filebrowser/file-rex", 16, 16, { { white, filled, "M1 2l4 6l-4 6zM6 4l4 4l-4 4zM11 2l4 6l-4 6z" } } },
    { "filebrowser/file-program", 16, 16, { { white, filled, "M1 1h6v6h-6zM9 1h6v6h-6zM1 9h6v6h-6zM9 9h6v6h-6z", 1 } } },
    { "filebrowser/file-sequence", 16, 16, { { white, 2, "M2 3h5M9 8h5M4 13h6" } } },
    { "filebrowser/file-project", 16, 16, { sheet, { white, 1, "M5.5 7.5h5M5.5 10.5h5" } } },
    { "filebrowser/file-preset", 16, 16, { sheet, { white, filled, "M5 6h1v7h-1zM10 6h1v7h-1z" },
                                                  { white, filled, "M4 7h3v2h-3zM9 10h3v2h-3z" } } },
    { "filebrowser/file-fxrack", 16, 16, { { white, filled, "M1 2h14v5h-14zM3 4h2v1h-2zM1 9h14v5h-14zM3 11h2v1h-2z" } } },
    { "filebrowser/up-directory", 18, 18, { { dim, 2, upArrow } } },
    { "filebrowser/up-directory-hover", 18, 18, { { white, 2, upArrow } } },

    // Touch lists, title bars and fields
    { "tick", 24, 24, { { white, 3, "M2.5 13l6.5 6.5l12.5 -14.5" } } },
    { "arrow-right", 16, 16, { { white, 2, "M5 1.5l6.5 6.5l-6.5 6.5" } } },
    { "arrow-left", 32, 33, { { white, 3, "M30 16.5H2.5M16 3L2.5 16.5L16 30" } } },
    { "clear", 40, 40, { { grey, filled, "M0 20a20 20 0 0 1 40 0a20 20 0 0 1 -40 0z" },
                         { white, 3, "M13 13l14 14M27 13l-14 14" } } },
    { "minus", 184, 91, { { white, 3, "M70 45.5h44" } } },
    { "plus", 184, 91, { { white, 3, "M70.5 45.5h44M92.5 23.5v44" } } },
    { "check-box", 40, 40, { { light, 2, "M3 7h30v30h-30z", 5 } } },
    { "check-box-ticked", 40, 40, { { light, 2, "M26 7H3v30h30V22", 5 }, { red, 4, "M10 20l8 9L37 4" } } },
    { "tree-closed", 14, 14, { { white, filled, "M6 0h2v6h6v2h-6v6h-2v-6h-6v-2h6z" } } },
    { "tree-open", 24, 24, { { white, filled, "M1 0h22v1h1v22h-1v1h-22v-1h-1v-22h1zM5 11h14v2h-14z" } } },
    { "marker-play", 13, 16, { { dark, filled, "M0 0l13 8l-13 8z", 1 } } },
    { "marker-loop", 38, 17, { { dark, 2, "M25 4h6a6 6 0 0 1 0 12H7a6 6 0 0 1 0 -12h9" },
                               { dark, filled, "M15 0l7 4l-7 4z" } } },

    // Keyboards
    { "backspace", 55, 37, { { grey, filled, "M0 18.5L16 0h39v37h-39z", 4 },
                             { white, 2.5f, "M26 11.5l14 14M40 11.5l-14 14" } } },
    { "backspace-wide", 184, 91, { { grey, filled, "M64 45.5L80 27h39v37h-39z", 4 },
                                   { white, 2.5f, "M90 38.5l14 14M104 38.5l-14 14" } } },
    { "times-two", 55, 38, { { white, 2.5f, "M3 12l17 17M20 12L3 29" },
                             { white, 2.5f, "M31 10c1 -11 20 -11 20 0c0 7 -9 13 -20 26h22" } } },
    { "halve", 35, 39, { { white, 2.5f, "M11 2L2 37" },
                         { white, 2.5f, "M17 11c1 -11 16 -11 16 0c0 7 -7 13 -16 26h16.5" } } },
    { "sign", 63, 43, { { white, 2.5f, "M2 14h20M12 4v20M39 2L24 41M42 30h19" } } },
    { "do-it", 29, 28, { { white, 3, "M2 15l9 9L27 4" } } },

    // Fader caps
    { "fader-cap", 73, 77, { { light, filled, "M1 1h71v75h-71z", 5 }, { red, filled, "M1 37h71v3h-71z" },
                             { white, 2, "M1 1h71v75h-71z", 5 } } },
    { "fader-arrow", 106, 61, { { red, filled, "M1 1h75l29 29.5l-29 29.5h-75z", 4 },
                                { white, 2, "M1 1h75l29 29.5l-29 29.5h-75z", 4 } } },
    { "fader-line", 110, 18, { { white, filled, "M0 8h78l8 -8h24v18h-24l-8 -8h-78z" } } },
};
// clang-format on

/** The property by which an image is known as one of the artworks. */
constexpr auto artworkIndex = "artwork";

juce::Image Render (const Artwork& artwork, float scale)
{
    // At least one pixel, since a small scale could round a short side to nothing and make the
    // image null.
    const auto scaled = [scale] (int length) { return std::max (1, juce::roundToInt (float (length) * scale)); };
    juce::Image image (juce::Image::ARGB, scaled (artwork.width), scaled (artwork.height), true);
    juce::Graphics g (image);
    // The scale is taken from the rounded size, so the artwork fills the image to its edges: 15
    // units at 1.25 give 19 pixels, and are drawn at 19/15 rather than 1.25.
    g.addTransform (juce::AffineTransform::scale (float (image.getWidth()) / float (artwork.width),
                                                  float (image.getHeight()) / float (artwork.height)));

    for (const auto& layer : artwork.layers)
    {
        if (layer.path == nullptr)
            break;

        auto path = juce::Drawable::parseSVGPath (layer.path).createPathWithRoundedCorners (layer.corner);
        // Even-odd filling is what makes inner shapes into holes, whichever way they run. It is
        // set after the rounding, which may return a new path without this setting.
        path.setUsingNonZeroWinding (false);
        g.setColour (juce::Colour (layer.colour));
        // Comparing floats exactly is fine here, because the zero comes straight from the table.
        if (layer.stroke == filled)
            g.fillPath (path);
        else
            g.strokePath (path, { layer.stroke, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });
    }
    return image;
}

/** A picture at its own size, and at the last other scale that was asked for. */
struct Rendered
{
    juce::Image plain, scaled;
    // Zero is no real scale, so the first request always renders.
    float scale = 0;
};

// The entry that belongs to the artwork of the same index. The array is made on the first call,
// and again whenever the pointer is found empty; callers get a reference, so that what they render
// stays in it.
Rendered& GetRendered (int index)
{
    using Pictures = std::array<Rendered, std::size (artworks)>;
    static TrackingPointer<Pictures> pictures;
    if (! pictures)
        pictures = TrackingPointer<Pictures> (new SingletonDeletedAtShutdown<Pictures>);
    return (*pictures)[size_t (index)];
}
} // namespace

juce::Image GetPicture (const juce::String& name)
{
    for (int index = 0; index < int (std::size (artworks)); ++index)
        if (name == artworks[index].name)
        {
            // A reference into the store, so that the picture is rendered once only. The caller's
            // copy shares its pixels: painting into it would change the picture for everybody.
            auto& image = GetRendered (index).plain;
            if (image.isNull())
            {
                image = Render (artworks[index], 1);
                // Without this tag GetSharpPicture would take the picture for an ordinary image
                // and could not draw it again.
                image.getProperties()->set (artworkIndex, index);
            }
            return image;
        }
    return {};
}

juce::Image GetResourcePicture (const juce::String& name)
{
    try
    {
        const auto& bytes = ResourceIO::GetInstance().GetResource ("graphics/" + name + ".png");
        // The address of the bytes serves as the key, which saves hashing the name or the
        // contents.
        const auto key = juce::int64 (juce::pointer_sized_int (&bytes)); // resources stay where they are

        auto image = juce::ImageCache::getFromHashCode (key);
        if (image.isNull())
        {
            image = DecodePicture (bytes);
            juce::ImageCache::addImageToCache (image, key);
        }
        // A damaged resource leaves the image null and falls back on the artwork, as a missing one
        // does below.
        return image.isValid() ? image : GetPicture (name);
    }
    catch (const ResourceMissing&)
    {
        return GetPicture (name);
    }
}

namespace
{
constexpr auto doubleSize = "doubleSize";

// Image properties can hold reference-counted objects but not functions, so the function is
// wrapped in one. The property then keeps it alive as long as the image data.
struct Twin : juce::ReferenceCountedObject
{
    explicit Twin (std::function<juce::Image()> function) : get (std::move (function)) {}

    const std::function<juce::Image()> get;
};

// The image must not be null, as it is asked for its properties. Without a twin the empty bounds
// fail the comparison, and so does a twin of the wrong size: a 16 by 16 image accepts 32 by 32
// only. The function is called anew each time, and its answer is not kept here.
juce::Image GetTwinOrSelf (const juce::Image& image)
{
    const auto* twin = dynamic_cast<Twin*> ((*image.getProperties())[doubleSize].getObject());
    const auto doubled = twin != nullptr ? twin->get() : juce::Image();
    return doubled.getBounds() == image.getBounds() * 2 ? doubled : image;
}
} // namespace

void AttachDoubleSize (juce::Image& image, std::function<juce::Image()> getTwin)
{
    // A null image has no properties to write to. A later call replaces the earlier twin.
    if (image.isValid())
        image.getProperties()->set (doubleSize, new Twin (std::move (getTwin)));
}

juce::Image GetSharpPicture (juce::Graphics& g, const juce::Image& image)
{
    const auto scale = g.getInternalContext().getPhysicalPixelScaleFactor();
    // At scale 1 the image already has the right pixels.
    if (scale == 1 || image.isNull())
        return image;
    if (! image.getProperties()->contains (artworkIndex))
        return scale > 1.01f ? GetTwinOrSelf (image) : image; // a rotation leaves the scale a hair off 1

    const int index = (*image.getProperties())[artworkIndex];
    auto& rendered = GetRendered (index);
    // The exchange stores the new scale and compares the old one, so scales of 1.5, 1.5 and 2 in
    // turn render at the first and the third. Only one such scale is kept: alternating between two
    // renders every time. Scales below 1 are rendered too, unlike with twins.
    if (std::exchange (rendered.scale, scale) != scale)
        rendered.scaled = Render (artworks[index], scale);
    // This image carries no tag, so it is meant for drawing at once; keep the plain picture for
    // later calls.
    return rendered.scaled;
}

void DrawPicture (juce::Graphics& g, const juce::Image& image, juce::Point<int> topLeft, bool asMask)
{
    // The area comes from the image passed in, not from the sharp one, whose size differs. At
    // scale 2 a 20 by 20 picture becomes 40 by 40 pixels, squeezed into 20 by 20 units, which is
    // pixel for pixel.
    g.drawImage (GetSharpPicture (g, image), (image.getBounds() + topLeft).toFloat(),
                 juce::RectanglePlacement::stretchToFit, asMask);
}

void DrawPictureCentred (juce::Graphics& g, const juce::Image& image, juce::Rectangle<int> area, bool asMask)
{
    // An area smaller than the picture does not shrink it; the picture then sticks out evenly
    // around the centre.
    DrawPicture (g, image, area.withSizeKeepingCentre (image.getWidth(), image.getHeight()).getPosition(), asMask);
}

juce::Rectangle<int> GetInkBounds (const juce::Image& image)
{
    // Images without both colour and alpha count as ink all over; for a null image that is an
    // empty rectangle.
    if (! image.isARGB())
        return image.getBounds();

    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::readOnly);
    juce::Rectangle<int> ink;

    for (int y = 0; y < pixels.height; ++y)
        for (int x = 0; x < pixels.width; ++x)
            if (pixels.getPixelPointer (x, y)[juce::PixelARGB::indexA] != 0)
                ink = ink.getUnion ({ x, y, 1, 1 });

    return ink;
}
