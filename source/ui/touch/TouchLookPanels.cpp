#include "ui/touch/Input.h"
#include "ui/touch/TouchLookAndFeel.h"

using juce::Colour;
using juce::Graphics;
using juce::Justification;
using Area = TouchLookAndFeel::Area;
using FloatArea = TouchLookAndFeel::FloatArea;
using Point = juce::Point<float>;

namespace
{
constexpr float captionHeight = 30.420061f;

void StyleLabel (juce::Label& label, int style, float height, Colour colour, Justification justification)
{
    label.setFont (FontsCache::GetDefaultFont (style, height));
    label.setColour (juce::Label::textColourId, colour);
    label.setJustificationType (justification);
}

// Tabs and rows keep a tenth of their height free at the sides, and a little more above and below.
float GetSideInset (const Area& tab) { return 0.1f * float (tab.getHeight()); }
float GetTopInset (const Area& tab) { return 0.16f * float (tab.getHeight()); }
float GetUnderlineY (const Area& tab) { return float (tab.getHeight() * 83 / 1000); }

FloatArea GetTabBox (const Area& tab)
{
    const auto side = GetSideInset (tab), top = GetTopInset (tab);
    return tab.reduced (int (side), int (top)).toFloat().withPosition (side, top);
}

void DrawTabBox (Graphics& g, FloatArea box, bool highlighted)
{
    g.setColour (highlighted ? TouchColours::RowHighlightFill : TouchColours::RowBackground);
    g.fillRoundedRectangle (box, TouchLookAndFeel::corner);
    if (! highlighted)
    {
        g.setColour (TouchColours::RowOutline);
        DrawPixelOutline (g, box, TouchLookAndFeel::corner);
    }
    g.setColour (highlighted ? TouchColours::RowHighlightText : TouchColours::RowText);
}

/** One end of an edge. */
struct EdgeEnd
{
    Point point;
    float radius;
    bool hooked;
};

/** `along` points from the first end to the second, `across` to where the hooks turn. */
juce::Path StrokeEdge (Graphics& g, Colour colour, float thickness, EdgeEnd from, EdgeEnd to, Point along, Point across)
{
    constexpr float pull = 0.45f; // of a curve's control points
    juce::Path path;

    auto depth = across * (from.radius - 0.5f), reach = along * from.radius;
    path.startNewSubPath (from.hooked ? from.point + depth : from.point);
    if (from.hooked)
        path.cubicTo (from.point + depth * pull, from.point + reach * pull, from.point + reach);

    depth = across * (to.radius - 0.5f);
    reach = along * to.radius;
    path.lineTo (to.hooked ? to.point - reach : to.point);
    if (to.hooked)
        path.cubicTo (to.point - reach * pull, to.point + depth * pull, to.point + depth);

    g.setColour (colour);
    g.strokePath (path, juce::PathStrokeType (thickness));
    return path;
}

/** A tab in a corner of a frame, in the current font. The frame's corner and the one opposite are rounded. */
void DrawFrameTab (Graphics& g, FloatArea frame, int frameCorner, FloatArea tab, float radius, Colour colour,
                   const juce::String& text, Colour textColour)
{
    const auto right = frameCorner == 1 || frameCorner == 2, bottom = frameCorner >= 2, falling = right == bottom;
    tab.setPosition (right ? frame.getRight() - tab.getWidth() : frame.getX(),
                     bottom ? frame.getBottom() - tab.getHeight() : frame.getY());

    juce::Path shape;
    shape.addRoundedRectangle (tab.getX() + (falling ? 0.5f : -0.5f), tab.getY() + 0.5f, tab.getWidth(),
                               tab.getHeight(), radius, radius, falling, ! falling, ! falling, falling);
    g.setColour (colour);
    g.fillPath (shape);
    g.setColour (textColour);
    g.drawText (text, tab.translated (1, 1), Justification::centred, false);
}
} // namespace

// ---- Markers

void TouchLookAndFeel::DrawMarker (Graphics& g, const MarkerComponent& marker, const Colour& colour,
                                   const FloatArea& flagArea, int number)
{
    const auto kind = marker.GetKind();
    if (kind == MarkerKind::Line)
    {
        g.setColour (colour);
        return g.fillRect (0, 0, 2, marker.getHeight());
    }

    FillMarkerFlag (g, flagArea, number, colour.withAlpha (0.7f), kind);
    g.setColour (TouchColours::MarkerText);
    if (kind == MarkerKind::Play || kind == MarkerKind::Loop)
        return DrawPictureCentred (g, GetPicture (kind == MarkerKind::Play ? "marker-play" : "marker-loop"),
                                   marker.getLocalBounds());

    g.setFont (juce::Font (0.4f * float (marker.getHeight())));
    g.drawText (number >= 0                 ? juce::String (number + 1)
                : kind == MarkerKind::Start ? "S"
                                            : "E",
                marker.getLocalBounds(), Justification::centred, false);
}

void TouchLookAndFeel::FillMarkerFlag (Graphics& g, const FloatArea& area, int, const Colour& colour, MarkerKind kind)
{
    const auto left = kind == MarkerKind::End, right = ! left && kind != MarkerKind::Line;
    juce::Path flag;
    flag.addRoundedRectangle (0, 0, area.getWidth(), area.getHeight(), corner, corner, left, right, left, right);
    g.setColour (colour);
    g.fillPath (flag);
}

// ---- Labels

void TouchLookAndFeel::StyleSmallGreyLabel (juce::Label& label, Justification justification)
{
    StyleLabel (label, FontStyle::regular, 31.94f, TouchColours::LabelTextGrey, justification);
}

void TouchLookAndFeel::StyleMediumLightLabel (juce::Label& label, Justification justification)
{
    StyleLabel (label, FontStyle::regular, 41.07f, TouchColours::LabelTextLight, justification);
}

void TouchLookAndFeel::StyleLargeLightLabel (juce::Label& label, Justification justification)
{
    StyleLabel (label, FontStyle::semiBold, 56, TouchColours::LabelTextLight, justification);
}

void TouchLookAndFeel::StyleUnscaledLightLabel (juce::Label& label, Justification justification)
{
    StyleLabel (label, FontStyle::regular, 40, TouchColours::LabelTextLight, justification);
    label.setMinimumHorizontalScale (1);
}

void TouchLookAndFeel::StyleThinWhiteLabel (juce::Label& label)
{
    StyleLabel (label, FontStyle::thin, 42.588085f, TouchColours::MenuText, Justification::centred);
    label.setColour (juce::Label::backgroundColourId, juce::Colours::transparentBlack);
    label.setMinimumHorizontalScale (0.9f);
}

void TouchLookAndFeel::StyleSemiBoldLightLabel (juce::Label& label)
{
    StyleLabel (label, FontStyle::semiBold, 30.42f, TouchColours::LabelTextLight, Justification::centredLeft);
    label.setMinimumHorizontalScale (0.8f);
}

void TouchLookAndFeel::StyleDimBottomLabel (juce::Label& label)
{
    StyleLabel (label, FontStyle::regular, 24.336f, TouchColours::LabelTextDim, Justification::bottomLeft);
    label.setBorderSize ({ 0, 0, 8, 0 });
}

void TouchLookAndFeel::StyleNumericEditorValueLabel (juce::Label& label)
{
    StyleLabel (label, FontStyle::thin, 258.57f, TouchColours::SelectionAccent, Justification::centred);
    label.setColour (juce::Label::backgroundColourId, TouchColours::NumericEntryBackground);
}

// ---- Rows, tabs and segments

void TouchLookAndFeel::DrawRowBand (Graphics& g, const Area& row)
{
    g.setColour (TouchColours::RowBackground);
    g.fillRect (row.reduced (10));

    // Wider than the row, so that only its top and bottom show.
    const auto band = row.withZeroOrigin().toFloat().reduced (-0.1f * float (row.getWidth()), GetTopInset (row));
    DrawRoundedOutline (g, band, TouchColours::RowOutline, 1, corner);
}

void TouchLookAndFeel::DrawTabBackground (Graphics& g, const Area& tab, bool highlighted)
{
    DrawTabBox (g, GetTabBox (tab), highlighted);
}

void TouchLookAndFeel::DrawEdgeTabBackground (Graphics& g, const Area& tab, bool highlighted, bool insetLeft)
{
    const auto box = tab.withZeroOrigin().toFloat().reduced (0, GetTopInset (tab));
    DrawTabBox (g, box.withX (insetLeft ? GetSideInset (tab) : -GetSideInset (tab)), highlighted);
}

void TouchLookAndFeel::DrawTabHighlight (Graphics& g, const Area& tab, bool highlighted)
{
    if (highlighted)
        DrawTabBox (g, GetTabBox (tab), true);
    else
        g.setColour (TouchColours::RowText);
}

void TouchLookAndFeel::DrawTabUnderline (Graphics& g, const Area& tab, bool accent)
{
    const auto width = float (tab.getWidth()), inset = 0.076f * width, y = GetUnderlineY (tab);
    auto band =
        StrokeRoundedEdge (g, accent ? TouchColours::TabUnderlineAccent : TouchColours::TabUnderline, { inset, y },
                           { width - inset, y }, 1, corner, corner, EdgeSide::up, RoundedEnds::both);
    band.lineTo (inset, 0);
    g.fillPath (band);
    g.setColour (TouchColours::RowText);
}

void TouchLookAndFeel::DrawSegmentBackground (Graphics& g, const Area& segment, bool highlighted, int xOffset,
                                              int widthAdjust, bool drawSeparator, bool accent)
{
    const auto side = GetSideInset (segment), top = GetUnderlineY (segment) + 5;
    const FloatArea box (float (xOffset) + side + 0.5f, top, float (segment.getWidth() + widthAdjust) - 2 * side - 2,
                         float (segment.getHeight()) - top - GetTopInset (segment));

    g.setColour (! highlighted ? TouchColours::RowBackground
                 : accent      ? TouchColours::SegmentAccentFill
                               : TouchColours::SegmentHighlightFill);
    g.fillRoundedRectangle (box, corner);
    if (! highlighted)
    {
        g.setColour (TouchColours::SegmentOutline);
        g.drawRoundedRectangle (box, corner, 1);
        if (drawSeparator)
            g.drawVerticalLine (segment.getWidth() - 1, box.getY(), box.getBottom());
    }
    g.setColour (highlighted && ! accent ? TouchColours::SegmentHighlightText : TouchColours::SegmentText);
}

void TouchLookAndFeel::DrawCheckBox (Graphics& g, const Area& area, bool ticked)
{
    const auto box = GetPicture (ticked ? "check-box-ticked" : "check-box");
    DrawPicture (g, box, { area.getX(), area.getCentreY() - box.getHeight() / 2 });
    g.setColour (TouchColours::SegmentText);
}

void TouchLookAndFeel::DrawIconAndText (Graphics& g, Area area, const juce::Image& icon, const juce::String& text,
                                        float iconX, float textX)
{
    const auto width = float (area.getWidth());
    DrawPicture (g, icon, { int (iconX * width), area.getCentreY() - icon.getHeight() / 2 }, true);
    g.setFont (FontsCache::GetDefaultFont (FontStyle::regular, captionHeight));
    g.drawText (text.toUpperCase(), area.withLeft (int (textX * width)), Justification::centredLeft, false);
}

void TouchLookAndFeel::DrawCentredCapsText (Graphics& g, Area area, const juce::String& text)
{
    g.setFont (FontsCache::GetDefaultFont (FontStyle::regular, captionHeight));
    g.drawText (text.toUpperCase(), area, Justification::centred, false);
}

// ---- Titles and panels

void TouchLookAndFeel::FitFontToWidth (juce::Font& font, const juce::String& text, float height, float maxWidth)
{
    font.setHeight (height);
    while (maxWidth > 0 && font.getHeight() > 1 && float (font.getStringWidth (text)) > maxWidth)
        font.setHeight (std::max (font.getHeight() - 1, 1.0f));
}

void TouchLookAndFeel::DrawTitleBar (Graphics& g, const Area& bar, const juce::Image& icon, const juce::String& title,
                                     const juce::String& subtitle, int textWidth, bool hideTexts)
{
    const auto side = bar.getHeight();
    g.fillAll (TouchColours::TitleBarBackground);
    g.setOpacity (1);
    DrawPictureCentred (g, icon, { side, side });
    if (hideTexts)
        return;

    const auto drawLine = [&] (const juce::String& text, Colour colour, int style, float height, int y)
    {
        auto font = FontsCache::GetDefaultFont (style, height);
        FitFontToWidth (font, text, height, float (textWidth));
        g.setFont (font);
        g.setColour (colour);
        g.drawText (text, side, y, textWidth, side, Justification::left);
    };

    const auto shift = subtitle.isEmpty() ? 0 : 14;
    drawLine (subtitle, TouchColours::TitleBarSubtitle, FontStyle::semiBold, 24.34f, -shift);
    drawLine (title, TouchColours::TitleBarTitle, FontStyle::regular, 48.67f, shift);
}

void TouchLookAndFeel::DrawTitleStrip (Graphics& g, const Area& panel, int textX, int stripHeight,
                                       const juce::String& text)
{
    const Area strip (panel.getWidth(), stripHeight);
    g.setColour (TouchColours::TitleStripBackground);
    g.fillRect (strip);
    SetText (g, TouchColours::TitleStripText, FontStyle::regular, 33.462067f);
    g.drawText (text, strip.withTrimmedLeft (textX), Justification::centredLeft, false);
    g.setColour (TouchColours::TitleStripOutline);
    g.drawRect (panel);
}

void TouchLookAndFeel::FillPanelBackground (Graphics& g, const Area& panel)
{
    g.setColour (TouchColours::PanelBackground);
    g.fillRect (panel);
}

void TouchLookAndFeel::FillRoundedPanel (Graphics& g, const FloatArea& panel, const Colour& colour)
{
    g.setColour (colour);
    g.fillRoundedRectangle (panel, 8);
}

void TouchLookAndFeel::FillPanelWithHeader (Graphics& g, const FloatArea& panel, const Colour& panelColour,
                                            const Colour& headerColour, int headerHeight)
{
    const auto header = panel.withHeight (float (headerHeight));
    FillRoundedPanel (g, panel, panelColour);
    FillRoundedPanel (g, header, headerColour);
    g.fillRect (header.withTop (header.getCentreY())); // square at the bottom
}

void TouchLookAndFeel::FillAccentBackground (Graphics& g, int width, int height)
{
    g.setColour (TouchColours::FillAccent);
    g.fillRect (0, 0, width, height);
}

void TouchLookAndFeel::DrawCaptionPanel (const FloatArea& panel, Graphics& g, const juce::String& title,
                                         const juce::String& text)
{
    g.setGradientFill (juce::ColourGradient::vertical (juce::Colours::transparentBlack, Colour (0xe6000000), panel));
    g.fillRect (panel);

    auto inner = panel.reduced (40);
    SetText (g, juce::Colours::white, FontStyle::thin, 80);
    g.drawText (title, inner, Justification::bottomLeft);
    inner.removeFromLeft (g.getCurrentFont().getStringWidthFloat (title) + 10);
    SetText (g, juce::Colours::white, FontStyle::thin, 60);
    g.drawText (text, inner, Justification::bottomRight);
}

// ---- Outlines, edges and frames

void TouchLookAndFeel::DrawHWFocusHighlight (Graphics& g, const TouchHWFocusable& focusable, const Area& area,
                                             float fillInset, float outlineThickness)
{
    g.setColour (focusable.fillColour);
    g.fillRoundedRectangle (area.toFloat().reduced (fillInset), corner);
    DrawRoundedOutline (g, area.toFloat(), focusable.outlineColour, outlineThickness, corner);
}

void TouchLookAndFeel::DrawFocusOutline (Graphics& g, Area area)
{
    DrawRoundedOutline (g, area.toFloat(), TouchColours::FocusAccent, 1, corner);
}

void TouchLookAndFeel::DrawRoundedOutline (Graphics& g, const FloatArea& area, const Colour& colour, float thickness,
                                           float cornerSize)
{
    g.setColour (colour);
    DrawPixelOutline (g, area, cornerSize, thickness);
}

void TouchLookAndFeel::DrawComboBoxUnderline (Graphics& g, bool focused, const FloatArea& box,
                                              const Colour& normalColour)
{
    g.setColour (focused ? TouchColours::FocusAccent : normalColour);
    g.drawHorizontalLine (int (box.getBottom()) - 1, box.getX(), box.getRight());
}

juce::Path TouchLookAndFeel::StrokeRoundedEdge (Graphics& g, const Colour& colour, Point p1, Point p2, float thickness,
                                                float radius1, float radius2, int side, int roundedEnds)
{
    EdgeEnd left { p1, radius1, (roundedEnds & RoundedEnds::first) != 0 },
        right { p2, radius2, (roundedEnds & RoundedEnds::second) != 0 };
    if (p1.x > p2.x)
        std::swap (left, right);

    left.point.x += 0.5f;
    right.point.x -= 0.5f;
    return StrokeEdge (g, colour, thickness, left, right, { 1, 0 }, { 0, side == EdgeSide::up ? -1.0f : 1.0f });
}

juce::Path TouchLookAndFeel::StrokeRoundedVerticalEdge (Graphics& g, const Colour& colour, Point p1, Point p2,
                                                        float thickness, float radius1, float radius2, int side,
                                                        int roundedEnds)
{
    const Point half (0, 0.5f); // both ends move down, unlike those of the horizontal edge
    EdgeEnd top { p1 + half, radius1, (roundedEnds & RoundedEnds::first) != 0 },
        bottom { p2 + half, radius2, (roundedEnds & RoundedEnds::second) != 0 };
    if (p1.y > p2.y)
        std::swap (top, bottom);

    return StrokeEdge (g, colour, thickness, top, bottom, { 0, 1 }, { side == EdgeSide::left ? -1.0f : 1.0f, 0 });
}

void TouchLookAndFeel::DrawLabelledFrame (Graphics& g, const FloatArea& frame, int frameCorner,
                                          const juce::String& label, const Colour& outline, float tabSize,
                                          float thickness, float cornerSize, const Colour& tab, const Colour& text)
{
    if (label.isNotEmpty())
    {
        g.setFont (FontsCache::GetDefaultFont (FontStyle::semiBold, 30.42f));
        const auto width =
            std::max (tabSize, g.getCurrentFont().getStringWidthFloat (label + "W")); // a letter to spare
        DrawFrameTab (g, frame, frameCorner, { width, tabSize }, cornerSize, tab, label, text);
    }
    DrawRoundedOutline (g, frame, outline, thickness, cornerSize);
}

void TouchLookAndFeel::DrawNumberedFrame (Graphics& g, const FloatArea& frame, int firstNumber, int secondNumber,
                                          const Colour& outline, float tabSize, float thickness, float cornerSize,
                                          const Colour& tab, const Colour& text)
{
    if (firstNumber != 0)
        DrawNumberTab (g, frame, unsigned (firstNumber), 0, tab, tabSize, cornerSize, text);
    if (secondNumber != 0)
        DrawNumberTab (g, frame, unsigned (secondNumber), 1, tab, tabSize, cornerSize, text);
    DrawRoundedOutline (g, frame, outline, thickness, cornerSize);
}

void TouchLookAndFeel::DrawNumberTab (Graphics& g, const FloatArea& frame, unsigned number, int frameCorner,
                                      const Colour& tab, float tabSize, float cornerSize, const Colour& text)
{
    g.setFont (FontsCache::GetDefaultFont (FontStyle::light, 18.25f));
    DrawFrameTab (g, frame, frameCorner, { tabSize, tabSize }, cornerSize, tab, "M" + juce::String (number), text);
}
