/*
 * Draws sliders, knob rings and faders from a proportion between 0 and 1, the space available and,
 * for some, pictures of the thumb or cap. Nothing is kept between calls: each works out its
 * geometry anew and paints back to front, so later shapes cover earlier ones. Sliders share one
 * idea of travel, the length of the slider less that of its thumb, which keeps track, thumb and
 * reveal in step. Helpers choose the axis, and vertical code turns the direction round because y
 * grows downwards while values grow upwards.
 */
#include "ui/touch/TouchLookAndFeel.h"

using juce::Colour;
using juce::Graphics;
using Area = TouchLookAndFeel::Area;
using FloatArea = TouchLookAndFeel::FloatArea;

namespace
{
// The empty track of a knob is a shade longer than the travel of its value.
constexpr float trackStart = 3.5594246f, trackEnd = 9.0069466f;

template <class Sized>
int GetLength (const Sized& sized, bool vertical)
{
    return vertical ? sized.getHeight() : sized.getWidth();
}

// The distance the thumb can move: 160 for a slider of 200 and a thumb of 40. It is negative when
// the thumb is longer than the slider.
int GetTravel (Area slider, const juce::Image& thumb, bool vertical)
{
    return GetLength (slider, vertical) - GetLength (thumb, vertical);
}

/** A stretch of an area, counted from its top or its left. */
Area GetSlice (Area area, bool vertical, int start, int length)
{
    return vertical ? area.withY (area.getY() + start).withHeight (length)
                    : area.withX (area.getX() + start).withWidth (length);
}

void DrawPlaced (Graphics& g, const juce::Image& image, Area area, int placement)
{
    // Pictures are drawn with the opacity of the current colour, so a translucent colour left from
    // earlier drawing would fade them.
    g.setOpacity (1);
    if (! area.isEmpty())
        g.drawImage (GetSharpPicture (g, image),
                     juce::RectanglePlacement (placement).appliedTo (image.getBounds().toFloat(), area.toFloat()));
}

FloatArea GetCircle (juce::Point<float> centre, float radius)
{
    return FloatArea (2 * radius, 2 * radius).withCentre (centre);
}

int GetCapTop (int height, const juce::Image& cap, double proportion)
{
    // Proportion 1 puts the cap at the top and 0 at the bottom. With a height of 300, a cap of 60
    // and a proportion of 0.25, the top is at 240 * 0.75 = 180.
    return int ((height - cap.getHeight()) * (1 - proportion));
}

/** A ruler of 48 steps with a long tick at every quarter. */
void DrawBarTicks (Graphics& g, Area box, int sliderHeight)
{
    constexpr int steps = 48;
    const auto bottom = float (box.getY()) + 0.87f * float (box.getHeight());
    // Starts at 1 and ends at 47, as the edges of the box already mark both ends.
    for (int step = 1; step < steps; ++step)
    {
        // Tick heights in thousandths of the slider height. For a height of 100 they come to 18, 5
        // and 2 pixels after integer division.
        const auto perMille = step % 12 == 0 ? 186 : step % 2 == 0 ? 57 : 24;
        g.drawVerticalLine (box.getX() + box.getWidth() * step / steps, bottom - float (sliderHeight * perMille / 1000),
                            bottom);
    }
}
} // namespace

// ---- Sliders

void TouchLookAndFeel::DrawSliderBar (Graphics& g, Area box, bool vertical, bool bipolar, double proportion,
                                      const Colour& background, const Colour& outline, const Colour& bar)
{
    g.setColour (background);
    g.fillRect (box);
    g.setColour (outline);
    g.drawRect (box);

    const auto inner = box.reduced (2);
    const auto length = GetLength (inner, vertical);
    const auto origin = bipolar ? length / 2 : 0, position = int (length * proportion);
    // At least two pixels long, so the bar stays visible at its origin. For a bipolar bar of
    // length 100, a proportion of 0.25 spans 25 to 50, and 0.5 spans 50 to 52.
    const auto low = std::min (origin, position), high = std::max ({ origin, position, low + 2 });
    g.setColour (bar);
    // Slices count from the top, so a vertical bar is mirrored: 25 to 50 of 100 starts at 50 from
    // the top.
    g.fillRect (GetSlice (inner, vertical, vertical ? length - high : low, high - low));
}

void TouchLookAndFeel::DrawSliderTrackAndThumb (Graphics& g, Area slider, const juce::Image& thumb, bool vertical,
                                                double proportion)
{
    DrawSliderTrack (g, slider, thumb, vertical);
    DrawSliderThumb (g, slider, thumb, vertical, proportion);
}

void TouchLookAndFeel::DrawSliderTrack (Graphics& g, Area slider, const juce::Image& thumb, bool vertical)
{
    constexpr int thickness = 6;
    // The track spans only the path of the thumb's centre, leaving half a thumb free at each end.
    // The limit stops a slider shorter than its thumb from giving a negative length.
    const auto length = std::max (GetTravel (slider, thumb, vertical), 0);
    const auto track = vertical ? Area (thickness, length) : Area (length, thickness);
    g.setColour (TouchColours::SliderThumbBlack);
    g.fillRoundedRectangle (track.withCentre (slider.getCentre()).toFloat(), thickness / 2);
}

void TouchLookAndFeel::DrawSliderThumb (Graphics& g, Area slider, const juce::Image& thumb, bool vertical,
                                        double proportion, int placement)
{
    const auto travel = GetTravel (slider, thumb, vertical);
    // Measured from the middle of the travel: with a travel of 160, proportions 0, 0.5 and 1 give
    // -80, 0 and 80.
    const auto offset = int (travel * proportion) - travel / 2;
    // The whole slider area is moved and the placement then sets the thumb within it. Both
    // directions add a shift of two pixels downwards.
    DrawPlaced (g, thumb, vertical ? slider.translated (0, 2 - offset) : slider.translated (offset, 2), placement);
}

void TouchLookAndFeel::DrawSliderReveal (Graphics& g, Area slider, const juce::Image& thumb, const juce::Image& reveal,
                                         double proportion, bool vertical, RevealType type, int placement)
{
    const auto travel = GetTravel (slider, thumb, vertical);
    // Reaches from the low end to the centre of the thumb. With a travel of 160, a thumb of 40 and
    // a proportion of 0.75, toThumb is 120 + 20 = 140 and fromMiddle is 40. An inverted reveal 200
    // long then shows the remaining 60.
    const auto toThumb = int (travel * proportion) + GetLength (thumb, vertical) / 2;
    const auto fromMiddle = int (travel * (proportion - 0.5));
    const auto length = type == RevealType::Bipolar    ? std::abs (fromMiddle)
                        : type == RevealType::Inverted ? GetLength (reveal, vertical) - toThumb
                                                       : toThumb;

    // The same stretch of the picture and of the slider, which need not be equally long.
    const auto getShownPart = [&] (Area whole)
    {
        const auto extent = GetLength (whole, vertical);
        // A positive value lies above the middle when vertical but right of it when horizontal,
        // which the comparison with vertical settles. For an extent of 200 and a length of 40, the
        // part starts at 60 in the first case and at 100 in the second.
        if (type == RevealType::Bipolar)
            return GetSlice (whole, vertical, extent / 2 - ((fromMiddle > 0) == vertical ? length : 0), length);
        // A normal reveal grows from the bottom or the left, an inverted one from the top or the
        // right.
        return GetSlice (whole, vertical, (type == RevealType::Normal) == vertical ? extent - length : 0, length);
    };

    // A bipolar reveal at exactly the middle has length 0 and draws nothing.
    if (reveal.isValid() && length > 0)
        DrawPlaced (g, reveal.getClippedImage (getShownPart (reveal.getBounds())), getShownPart (slider), placement);
}

void TouchLookAndFeel::DrawHorizontalBarSlider (Graphics& g, int width, int height, bool bipolar, bool inverted,
                                                double proportion)
{
    const auto boxWidth = width * 963 / 1000;
    const Area box ((width - boxWidth) / 2, height * 476 / 1000, boxWidth, height * 471 / 1000);

    g.fillAll (TouchColours::SliderBlack);
    g.setColour (TouchColours::SliderBackground);
    g.fillRect (box);
    g.setColour (TouchColours::SliderForeground);
    g.drawRect (box);
    DrawBarTicks (g, box, height);

    // Counted from the left of the box, with two pixels kept free at each end. For a box 204 wide,
    // a proportion of 0.25 gives 52; the origin is 101 if bipolar, 202 if inverted and 2
    // otherwise.
    const auto position = int ((boxWidth - 4) * proportion) + 2;
    const auto origin = bipolar ? (boxWidth - 2) / 2 : inverted ? boxWidth - 2 : 2;
    // Runs between origin and position, whichever comes first: in that example 52 to 101 if
    // bipolar and 52 to 202 if inverted. The limits keep its start inside a tiny slider and its
    // sides at least two pixels long.
    const Area bar (std::min (width - 2, box.getX() + std::min (origin, position)),
                    std::min (height - 2, box.getY() + 2), std::max (std::abs (position - origin), 2),
                    std::max (box.getHeight() - 4, 2));
    g.setColour (TouchColours::SliderValue);
    g.fillRect (bar);

    // The cursor marks the end of the bar at the value, not the one at the origin. That is the
    // left end when the bar grows leftwards.
    const auto cursorLeft = inverted || (bipolar && proportion < 0.5);
    g.setColour (TouchColours::SliderWhite);
    g.fillRect (bar.withX (cursorLeft ? bar.getX() : bar.getRight() - 2).withWidth (2));
}

// ---- Knobs

void TouchLookAndFeel::FillRingSegment (Graphics& g, const juce::Point<float>& centre, const Colour& colour,
                                        float outerRadius, float innerRadius, float fromAngle, float toAngle)
{
    // Segments of up to 0.9 degrees are skipped, so a value at its starting point leaves no
    // hairline.
    constexpr auto sliver = juce::MathConstants<float>::pi / 200;
    if (std::abs (fromAngle - toAngle) <= sliver)
        return;

    juce::Path segment;
    segment.addCentredArc (centre.x, centre.y, outerRadius, outerRadius, 0, fromAngle, toAngle, true);
    // Runs backwards and continues the same sub-path, so straight edges join the two arcs into a
    // closed band. Running it forwards would make those edges cross.
    segment.addCentredArc (centre.x, centre.y, innerRadius, innerRadius, 0, toAngle, fromAngle);
    segment.closeSubPath();
    g.setColour (colour);
    g.fillPath (segment);
}

void TouchLookAndFeel::DrawKnobRing (Graphics& g, const juce::Point<float>& centre, float outerRadius,
                                     float ringInnerRadius, float discRadius)
{
    g.setColour (TouchColours::KnobColour1);
    g.fillEllipse (GetCircle (centre, outerRadius));
    // Angles are in radians clockwise from the top. The end lies beyond a full turn so that the
    // sweep of about 312 degrees passes over the top and leaves the gap at the bottom. The disc
    // beneath shows through there and as a rim two pixels wide.
    FillRingSegment (g, centre, TouchColours::KnobColour3, outerRadius - 2, ringInnerRadius, trackStart, trackEnd);
    g.setColour (TouchColours::KnobColour2);
    g.fillEllipse (GetCircle (centre, discRadius));
}

void TouchLookAndFeel::DrawKnobDial (Graphics& g, int size, const juce::Point<float>& centre, float outerInset,
                                     float innerInset)
{
    const auto side = float (size);
    g.fillAll (TouchColours::OverlayColour1);
    // Painted from the largest disc to the smallest, so innerInset has to exceed outerInset for
    // the middle one to show. The discs are centred in the square, while the ring and ticks follow
    // centre, so that should be the middle of the square.
    for (const auto& [inset, colour] :
         { std::pair (0.0f, TouchColours::OverlayColour5), std::pair (outerInset, TouchColours::OverlayColour4),
           std::pair (innerInset, TouchColours::OverlayColour2) })
    {
        g.setColour (colour);
        g.fillEllipse (FloatArea (side, side).reduced (inset));
    }

    FillRingSegment (g, centre, TouchColours::SliderBackground, side / 2 - outerInset, side / 2 - innerInset,
                     trackStart, trackEnd);

    constexpr int steps = 64;
    g.setColour (TouchColours::OverlayColour3);
    // Includes both ends, giving 65 ticks about 4.9 degrees apart. For a size of 200 they run from
    // radius 93.8 in to 89.2.
    for (int step = 0; step <= steps; ++step)
    {
        const auto angle = juce::jmap (float (step) / steps, trackStart, trackEnd);
        g.drawLine ({ centre.getPointOnCircumference (0.469f * side, angle),
                      centre.getPointOnCircumference (0.446f * side, angle) });
    }
}

// ---- Faders

void TouchLookAndFeel::DrawFaderTrackAndCap (Graphics& g, int width, int height, int trackWidth, const juce::Image& cap,
                                             double proportion)
{
    DrawFaderTrack (g, width, height, trackWidth, cap, proportion);
    DrawFaderCap (g, width, height, cap, proportion);
}

void TouchLookAndFeel::DrawFaderTrack (Graphics& g, int width, int height, int trackWidth, const juce::Image& cap,
                                       double proportion)
{
    // Covers the path of the cap's centre: with a height of 300 and a cap of 60 it runs from 30 to
    // 271.
    const FloatArea track (float (width - trackWidth) / 2, float (cap.getHeight() / 2), float (trackWidth),
                           float (height - cap.getHeight() + 1));
    g.setColour (TouchColours::SliderThumbBlack);
    g.fillRoundedRectangle (track, 2);
    g.setColour (TouchColours::SliderThumbBlack.brighter (0.5f));
    g.drawRoundedRectangle (track, 2, 1);

    // Trimming by the top of the cap starts the fill at the cap's centre: at a proportion of 0.25
    // the cap top is 180, so the fill runs from 210 to 271.
    const auto belowCap =
        track.withY (float (cap.getHeight()) / 2).withTrimmedTop (float (GetCapTop (height, cap, proportion)));
    g.setColour (TouchColours::SliderValue);
    // A negative trim widens the fill by one pixel to the right.
    g.fillRoundedRectangle (belowCap.withTrimmedRight (-1), 2);
}

void TouchLookAndFeel::DrawFaderCap (Graphics& g, int width, int height, const juce::Image& cap, double proportion)
{
    g.setOpacity (1);
    // Two pixels lower than the computed place, but never past the bottom: with a height of 300
    // and a cap of 60, a proportion of 0 stays at 240 instead of 242.
    const auto top = std::min (GetCapTop (height, cap, proportion) + 2, height - cap.getHeight());
    DrawPicture (g, cap, { (width - cap.getWidth()) / 2, top });
}
