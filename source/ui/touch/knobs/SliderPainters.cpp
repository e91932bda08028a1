/*
 * Paints the faces of knobs and sliders from a value between 0 and 1. The painters keep no slider
 * state: the caller passes bounds and value each time, and most of the drawing is left to the
 * shared look and feel. The rotating image does its own placing, and also reports where its
 * pointer lies so that a caller can repaint just that part.
 */
#include "ui/touch/knobs/SliderPainters.h"

#include "ui/controls/Arcs.h"

using juce::Graphics;
using Area = juce::Rectangle<int>;

void TouchKnobRingValuePainter::Paint (Graphics& g, Area bounds, double value)
{
    const auto size = float (std::min (bounds.getWidth(), bounds.getHeight()));
    const auto centre = bounds.getCentre().toFloat();
    const auto outer = 0.41f * size, inner = 0.31f * size, hub = 0.275f * size;
    const auto arc = GetRotaryArcAngles (bipolar, value, arcDegrees);

    auto& look = TouchLookAndFeel::GetSharedInstance();
    look.DrawKnobRing (g, centre, outer, inner, hub);
    look.FillRingSegment (g, centre, TouchColours::KnobValue, outer - 2, inner, arc.start, arc.end);
}

float TouchKnobRotatingImagePainter::GetAngle (double value) const
{
    return GetRotaryArcAngles (false, value, arcDegrees).end;
}

// Moves the image's centre to the origin, turns and scales it there, then moves it to the centre
// of the bounds; in another order it would swing around a corner. The 1 x 1 area in the union
// keeps the division valid for empty images. Images of 200 x 200 in bounds of 100 x 50 get a fit
// of min (0.5, 0.25) = 0.25.
juce::AffineTransform TouchKnobRotatingImagePainter::Place (const juce::Image& image, Area bounds, float angle) const
{
    // One factor fits both images, so that they keep their proportions to each other.
    const auto extent = background.getBounds().getUnion (pointer.getBounds()).getUnion ({ 1, 1 }).toFloat();
    const auto fit =
        std::min (float (bounds.getWidth()) / extent.getWidth(), float (bounds.getHeight()) / extent.getHeight());

    return juce::AffineTransform::translation (-image.getBounds().getCentre())
        .rotated (angle)
        .scaled (imageScale * fit)
        .translated (bounds.getCentre());
}

std::optional<Area> TouchKnobRotatingImagePainter::GetValueArea (Area bounds, double value) const
{
    // The box around the turned ink gets two pixels more on each side for smoothed edges.
    const auto ink = pointerInk.toFloat().transformedBy (Place (pointer, bounds, GetAngle (value)));
    return ink.getSmallestIntegerContainer().expanded (2);
}

void TouchKnobRotatingImagePainter::Paint (Graphics& g, Area bounds, double value)
{
    if (bounds.isEmpty())
        return;

    const auto draw = [&] (const juce::Image& image, float angle)
    {
        const Graphics::ScopedSaveState state (g);
        g.addTransform (Place (image, bounds, angle));
        DrawPicture (g, image, {});
    };

    const Graphics::ScopedSaveState state (g);
    g.setOpacity (1);
    draw (background, 0);
    // Clip only after the background is drawn, or the background would be cut to the pointer's
    // area too.
    g.reduceClipRegion (*GetValueArea (bounds, value));
    draw (pointer, GetAngle (value));
}

void TouchSliderBarPainter::Paint (Graphics& g, Area bounds, double value)
{
    // Half of the unused length goes to each end: a share of 0.5 on 200 pixels gives an inset of
    // 50 and a bar of 100, which matches `GetDragLength`.
    const auto inset = int ((1 - lengthFraction) * 0.5f * float (vertical ? bounds.getHeight() : bounds.getWidth()));
    TouchLookAndFeel::GetSharedInstance().DrawSliderBar (
        g, vertical ? bounds.reduced (0, inset) : bounds.reduced (inset, 0), vertical, bipolar, value,
        colours.background, colours.outline, colours.value);
}

void TouchSliderFilmstripPainter::Paint (Graphics& g, Area bounds, double value)
{
    const auto nearest = GetNearestFrame (float (value), numFrames);
    const auto frame = invert ? numFrames - 1 - nearest : nearest;
    // With an empty strip `numFrames` is 0, so this returns for whatever frame was computed.
    if (frame < 0 || frame >= numFrames)
        return;

    shownFrame.frame.Set (frame);
    filmStrip.Paint (g, bounds.withSize (filmStrip.GetWidth(), filmStrip.GetFrameHeight()), unsigned (frame));
}

void TouchSliderThumbOnlyPainter::Paint (Graphics& g, Area bounds, double value)
{
    TouchLookAndFeel::GetSharedInstance().DrawSliderThumb (g, bounds, thumb, vertical, value);
}

void TouchSliderTrackAndThumbPainter::Paint (Graphics& g, Area bounds, double value)
{
    TouchLookAndFeel::GetSharedInstance().DrawSliderTrackAndThumb (g, bounds, thumb, vertical, value);
}

void TouchSliderRevealAndThumbPainter::Paint (Graphics& g, Area bounds, double value)
{
    TouchLookAndFeel::GetSharedInstance().DrawSliderReveal (g, bounds, thumb, revealed, value, vertical, revealType);
    // The thumb is drawn last so that it lies over the picture.
    TouchSliderThumbOnlyPainter::Paint (g, bounds, value);
}
