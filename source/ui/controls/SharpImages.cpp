/*
 * Draws images, or parts of them, under a transform and takes the pixels from a twin of double
 * size where the result is enlarged. AttachDoubleSize stores a function in the image's properties;
 * both forms of DrawSharpImage end in DrawPart, which asks FindTwin for that function's answer and
 * falls back on the image itself.
 */
#include "ui/controls/SharpImages.h"

namespace
{
constexpr auto twinKey = "doubleSize";

struct Twin : juce::ReferenceCountedObject
{
    explicit Twin (std::function<juce::Image()> function) : get (std::move (function)) {}

    const std::function<juce::Image()> get;
};

/** Null unless the image is drawn enlarged and has a twin of the right size. */
juce::Image FindTwin (juce::Graphics& g, const juce::Image& image, const juce::AffineTransform& transform)
{
    constexpr auto barelyEnlarged = 1.01f;
    const auto scale =
        g.getInternalContext().getPhysicalPixelScaleFactor() * std::sqrt (std::abs (transform.getDeterminant()));
    const auto* twin = dynamic_cast<Twin*> ((*image.getProperties())[twinKey].getObject());
    if (twin == nullptr || scale < barelyEnlarged)
        return {};

    // Asked last, so that the function does not run for images drawn at their own size or smaller.
    const auto doubled = twin->get();
    return doubled.getBounds() == image.getBounds() * 2 ? doubled : juce::Image();
}

// The part is cut out first, so that the interpolation takes nothing from its neighbours.
void DrawPart (juce::Graphics& g, const juce::Image& image, juce::Rectangle<int> part,
               const juce::AffineTransform& transform)
{
    // Also guards FindTwin, which needs an image with properties.
    if (image.isNull() || part.isEmpty() || transform.isSingularity())
        return;

    if (const auto twin = FindTwin (g, image, transform); twin.isValid())
        g.drawImageTransformed (twin.getClippedImage (part * 2),
                                juce::AffineTransform::scale (0.5f).followedBy (transform));
    else
        g.drawImageTransformed (image.getClippedImage (part), transform);
}
} // namespace

void AttachDoubleSize (juce::Image& image, std::function<juce::Image()> getTwin)
{
    // A null image has no properties and is left as it is.
    if (auto* properties = image.getProperties())
        properties->set (twinKey, new Twin (std::move (getTwin)));
}

void DrawSharpImage (juce::Graphics& g, const juce::Image& image, juce::Rectangle<int> part,
                     juce::Rectangle<float> area)
{
    const juce::RectanglePlacement stretch (juce::RectanglePlacement::stretchToFit);
    // The cut-out part begins at its own origin, so the transform is fitted from there and not
    // from the part's place in the image.
    DrawPart (g, image, part, stretch.getTransformToFit (part.withZeroOrigin().toFloat(), area));
}

void DrawSharpImage (juce::Graphics& g, const juce::Image& image, const juce::AffineTransform& transform)
{
    DrawPart (g, image, image.getBounds(), transform);
}
