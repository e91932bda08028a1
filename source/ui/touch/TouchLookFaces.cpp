#include "ui/touch/Images.h"
#include "ui/touch/TouchLookAndFeel.h"

using juce::Colour;
using juce::Graphics;
using juce::Justification;
using Area = TouchLookAndFeel::Area;
using FloatArea = TouchLookAndFeel::FloatArea;

namespace
{
constexpr float listFontHeight = 34.98307f, keyFontHeight = 83.66f, commandFontHeight = 60.84f;

enum Corners
{
    topLeft = 1,
    topRight = 2,
    bottomLeft = 4,
    bottomRight = 8
};

void FillWithCorners (Graphics& g, FloatArea box, int corners)
{
    juce::Path shape;
    shape.addRoundedRectangle (0, 0, box.getWidth(), box.getHeight(), TouchLookAndFeel::corner,
                               TouchLookAndFeel::corner, corners & topLeft, corners & topRight, corners & bottomLeft,
                               corners & bottomRight);
    g.fillPath (shape);
}

Colour GetTextColour (const juce::Label& label) { return label.findColour (juce::Label::textColourId); }

void DrawAsLabel (Graphics& g, const juce::Label& label, Area area)
{
    g.setFont (label.getFont());
    g.setColour (GetTextColour (label));
    g.drawText (label.getText(), area, label.getJustificationType());
}

std::pair<Area, Area> GetHeaderAndValueAreas (Area whole, int headerPosition, float headerShare, float valueShare)
{
    const auto width = float (whole.getWidth()), height = float (whole.getHeight());
    const auto headerRow = whole.withHeight (int (height * headerShare)),
               valueRow = whole.withHeight (int (height * valueShare));
    const auto headerColumn = whole.withWidth (int (width * headerShare));

    switch (headerPosition)
    {
        case NumericHeaderPosition::above: return { headerRow, valueRow.withBottomY (whole.getBottom()) };
        case NumericHeaderPosition::below: return { headerRow.withBottomY (whole.getBottom() - 1), valueRow };
        case NumericHeaderPosition::left:
            return { headerColumn, whole.withX (headerColumn.getRight()).withWidth (int (width * valueShare)) };
        default: return { whole, whole };
    }
}

/** Background and foreground. */
std::pair<Colour, Colour> GetListRowColours (bool selected)
{
    using namespace TouchColours;
    return selected ? std::pair (SwitchColour3, SwitchColour4) : std::pair (SwitchColour2, SwitchColour5);
}

void DrawKeyFace (Graphics& g, FloatArea key, Colour fill, Colour outline)
{
    g.setColour (fill);
    g.fillRoundedRectangle (key.reduced (0.5f), TouchLookAndFeel::corner);
    g.setColour (outline);
    DrawPixelOutline (g, key, TouchLookAndFeel::corner);
}

void DrawCommandKeyFace (Graphics& g, FloatArea key, bool pressed)
{
    using namespace TouchColours;
    DrawKeyFace (g, key, pressed ? KeycapPressedFill : KeycapFill, pressed ? KeycapOutline : KeycapPressedFill);
}

Colour GetKeyTextColour (bool enabled) { return enabled ? TouchColours::KeycapLabel : TouchColours::KeycapLabelDark; }
} // namespace

// ---- Faces

void TouchLookAndFeel::DrawImageBackground (Graphics& g, int shape, Area bounds, Colour background, Colour foreground)
{
    const auto box = bounds.toFloat();
    const auto width = box.getWidth(), height = box.getHeight();
    const auto strokeEdge = [&] (float y, float thickness, int side)
    {
        return StrokeRoundedEdge (g, foreground, { 0, y }, { width, y }, thickness, corner, corner, side,
                                  RoundedEnds::both);
    };
    const auto fillBand = [&] (float y)
    {
        auto band = strokeEdge (y, 0, EdgeSide::down);
        band.lineTo (0, band.getCurrentPosition().y);
        g.fillPath (band);
    };
    const auto fillStripe = [&] (FloatArea stripe)
    {
        g.setColour (foreground);
        g.fillRect (stripe);
    };

    if (shape != BackgroundShape::none)
        g.setColour (background);

    switch (shape)
    {
        // Outlines
        case 1: return g.drawRect (bounds);
        case 2: return g.drawEllipse (box.reduced (0.5f), 1);
        case BackgroundShape::roundedOutline:
        case 8: return DrawPixelOutline (g, box, corner);
        case 4: return g.drawRoundedRectangle (box.reduced (1), corner, 2);
        case 5: return DrawPixelOutline (g, box.reduced (10), corner);
        case 6: DrawRoundedOutline (g, box, foreground, 1, corner); return fillBand (0);
        case 7:
        {
            auto cup = strokeEdge (height - corner, 2, EdgeSide::up);
            cup.lineTo (width, 0);
            cup.lineTo (0, 0);
            cup.closeSubPath();
            return g.strokePath (cup, juce::PathStrokeType (2));
        }

        // Fills
        case BackgroundShape::filled: return g.fillAll();
        case 10: return g.fillEllipse (box);
        case BackgroundShape::rounded:
        case 14: return g.fillRoundedRectangle (box, corner);
        case 12: return FillWithCorners (g, box, topRight | bottomRight);
        case 13: return FillWithCorners (g, box, topLeft | bottomLeft);
        case 15: return g.fillRoundedRectangle (box.reduced (10.5f), corner);
        case 16: return FillWithCorners (g, box, topLeft);
        case 17: return FillWithCorners (g, box, topRight);
        case 18: return FillWithCorners (g, box, bottomLeft | bottomRight);

        // With a stripe, a shadow or a rim
        case 19: g.fillRoundedRectangle (box.reduced (0.5f), corner); return fillStripe ({ 5, 5, width - 10, 5 });
        case 20: g.fillRect (bounds); return fillStripe ({ width, 3 });
        case 21: return fillBand (height - corner);
        case 22: return fillStripe ({ 0, height - 4, width, 4 });
        case 23: return g.fillRect (0.0f, height - 4, width, 4.0f);
        case 24:
            g.setColour (juce::Colours::black);
            g.fillRoundedRectangle (box.withTrimmedTop (2), corner);
            g.setColour (background);
            return g.fillRoundedRectangle (box.withTrimmedBottom (2), corner);
        case 25: g.fillRoundedRectangle (box, corner); return DrawRoundedOutline (g, box, foreground, 1, corner);
        default: return;
    }
}

void TouchLookAndFeel::DrawSwitchFace (Graphics& g, const Area& bounds, bool on)
{
    auto face = bounds.withZeroOrigin().toFloat();
    g.setColour (on ? TouchColours::LevelMeterColour2 : TouchColours::LevelMeterColour1);
    g.fillRoundedRectangle (face, 4);
    if (on)
    {
        g.setColour (TouchColours::LevelMeterColour3);
        g.fillRoundedRectangle (face.removeFromBottom (8), 4);
    }
}

void TouchLookAndFeel::DrawPieIndicator (Graphics& g, const Area& area, bool hideSlash, bool enlarged,
                                         float innerProportion)
{
    const auto width = area.getWidth(), height = area.getHeight(), side = std::min (width, height);
    const auto square = area.withSizeKeepingCentre (side, side);
    const auto pie =
        enlarged ? (square * 2).translated (-juce::roundToInt (0.5 * width), -juce::roundToInt (0.25 * (height - side)))
                 : square.translated (0, juce::roundToInt (0.25 * side));

    const auto fillWedge = [&] (Colour colour, float hole)
    {
        juce::Path wedge;
        wedge.addPieSegment (pie.toFloat(), -0.7f, 0.7f, hole);
        g.setColour (colour);
        g.fillPath (wedge);
    };
    fillWedge (TouchColours::LevelMeterColour4, 0);
    fillWedge (TouchColours::LevelMeterColour5, innerProportion);
    if (! hideSlash)
        DrawSlash (g, area);
}

void TouchLookAndFeel::DrawSlash (Graphics& g, const Area& area)
{
    const auto width = float (area.getWidth()), height = float (area.getHeight());
    g.setColour (TouchColours::LevelMeterColour6);
    g.drawLine (0.15f * width, 0, 0.75f * width, 0.9f * height, std::round (std::min (width, height) / 15));
}

// ---- Value texts

void TouchLookAndFeel::DrawComboBoxValueText (Graphics& g, int width, int height, bool compact, bool indented,
                                              const juce::String& text, const Colour& colour, const juce::Font& font,
                                              Justification justification)
{
    const auto noValue = text == juce::String (std::numeric_limits<int>::max());
    const auto textHeight = compact ? height * 695 / 1000 : height;
    g.setFont (font);
    g.setColour (colour);
    g.drawText (noValue ? "-" : text, indented ? 1 : 0, height - textHeight + 2, width / 2, textHeight - 4,
                justification);
}

void TouchLookAndFeel::DrawNumericEditorValue (Graphics& g, const Area& bounds, const juce::Label& header,
                                               const juce::Label& value, float headerProportion, float boxInset,
                                               float valueProportion, const juce::String& reservedText, int valueLayout,
                                               int headerPosition, Colour background, bool focused)
{
    const auto [headerArea, valueArea] =
        GetHeaderAndValueAreas (bounds.withZeroOrigin(), headerPosition, headerProportion, valueProportion);
    const auto hasHeader = headerPosition != NumericHeaderPosition::none;

    if (valueLayout == NumericValueLayout::plain)
    {
        g.fillAll (background);
        const auto reserved =
            header.getJustificationType() == Justification::right ? value.getFont().getStringWidth (reservedText) : 0;
        if (hasHeader)
            DrawAsLabel (g, header, headerArea.withTrimmedRight (reserved));
        DrawAsLabel (g, value, valueArea.withTrimmedBottom (-1));
    }
    else if (valueLayout == NumericValueLayout::splitAtPoint)
    {
        const auto text = value.getText();
        const auto point = text.indexOfChar ('.');
        const auto half = valueArea.withWidth (valueArea.getWidth() / 2);
        SetText (g, GetTextColour (value), FontStyle::regular, 60.840122f);
        g.drawText (text.substring (0, point), half, Justification::centredRight);
        SetText (g, GetTextColour (header), FontStyle::regular, 48.6721f);
        g.drawText (text.substring (point + 1, point + 3), half.withX (half.getWidth()), Justification::bottomLeft);
    }
    else if (valueLayout == NumericValueLayout::boxed)
    {
        DrawValueBox (g, header.getText(), value.getText(), bounds, headerArea, valueArea, GetTextColour (header),
                      GetTextColour (value), background, hasHeader, focused, header.getJustificationType(),
                      value.getJustificationType(), boxInset);
    }
}

void TouchLookAndFeel::DrawValueBox (Graphics& g, const juce::String& headerText, const juce::String& valueText,
                                     const Area& bounds, const Area& headerArea, const Area& valueArea,
                                     Colour headerColour, Colour valueColour, Colour background, bool drawHeader,
                                     bool inset, Justification headerJustification, Justification valueJustification,
                                     float insetAmount)
{
    g.setColour (background);
    g.fillRoundedRectangle (bounds.toFloat().reduced (inset ? insetAmount : 0), corner);
    SetText (g, headerColour, FontStyle::regular, 27.378056f);
    if (drawHeader)
        g.drawText (headerText, headerArea, headerJustification);
    g.setColour (valueColour);
    g.drawText (valueText, valueArea, valueJustification);
}

// ---- List rows

int TouchLookAndFeel::GetListRowWidth (const juce::String& text, const juce::Image& icon) const
{
    return std::max (250,
                     icon.getWidth() + FontsCache::GetDefaultFont (FontStyle::regular, 36).getStringWidth (text) + 90);
}

void TouchLookAndFeel::DrawListRowUnderline (Graphics& g, const juce::Component& row)
{
    g.setColour (TouchColours::SwitchColour1);
    g.fillRect (row.getBounds().removeFromBottom (2));
}

void TouchLookAndFeel::DrawListRow (Graphics& g, const TouchImageComponent& row, const juce::Image& icon, bool selected)
{
    const auto [background, foreground] = GetListRowColours (selected);
    g.setColour (background);
    g.fillRect (row.getBounds());

    SetText (g, foreground, FontStyle::regular, listFontHeight);
    g.drawImageWithin (icon, 30, 0, 40, GetListRowHeight(),
                       juce::RectanglePlacement::centred | juce::RectanglePlacement::onlyReduceInSize, true);
    g.drawText (row.GetText(), 100, 0, row.getWidth() - 100, GetListRowHeight(), Justification::centredLeft, false);
}

void TouchLookAndFeel::DrawListRowLines (Graphics& g, const TouchImageComponent& row, bool selected)
{
    const auto [background, foreground] = GetListRowColours (selected);
    g.fillAll (background);
    SetText (g, foreground, FontStyle::regular, listFontHeight);
    DrawTextLines (g, row.GetText(), row.getLocalBounds(), 0.31, Justification::centred);
}

// ---- Keyboards

void TouchLookAndFeel::DrawAlphaNumericKeyboardBackground (const FloatArea& keyboard, Graphics& g)
{
    g.setColour (TouchColours::KeyboardBackground);
    g.fillRect (keyboard);
}

void TouchLookAndFeel::DrawKeycapBackground (const FloatArea& key, Graphics& g, bool pressed, KeycapKind kind)
{
    using namespace TouchColours;
    if (kind == KeycapKind::Space)
        DrawKeyFace (g, key, pressed ? KeycapKind1PressedFill : KeycapKind1Fill, pressed ? KeycapOutline : KeycapFill);
    else if (pressed || kind == KeycapKind::DoIt)
        DrawCommandKeyFace (g, key, pressed);

    if (kind == KeycapKind::Backspace)
        DrawNumericKeyboardButtonImage (key, g, GetPicture ("backspace-wide"));
}

void TouchLookAndFeel::DrawKeycapText (const FloatArea& key, Graphics& g, const juce::String& text, bool enabled,
                                       KeycapKind kind)
{
    const auto colour = GetKeyTextColour (enabled);
    switch (kind)
    {
        case KeycapKind::AlphaNumeric: SetText (g, colour, FontStyle::light, keyFontHeight); break;
        case KeycapKind::Shift: SetText (g, colour, FontStyle::light, 73); break;
        case KeycapKind::Alt: SetText (g, colour, FontStyle::light, 60); break;
        case KeycapKind::DoIt: SetText (g, TouchColours::KeycapAccentText, FontStyle::regular, 60); break;
        case KeycapKind::Space:
        case KeycapKind::Backspace: return;
    }
    g.drawText (text, key, Justification::centred, false);
}

void TouchLookAndFeel::DrawShiftKeycapSymbol (const FloatArea& key, Graphics& g, bool enabled, bool active, bool locked)
{
    const auto width = key.getWidth(), height = key.getHeight();
    auto arrow = juce::Drawable::parseSVGPath ("M.4 .5L.5 .33L.6 .5H.55V.65H.45V.5z");
    arrow.applyTransform (juce::AffineTransform::scale (width, height));

    g.setColour (GetKeyTextColour (enabled));
    if (! active)
        return g.strokePath (arrow, juce::PathStrokeType (1));

    g.fillPath (arrow);
    if (locked)
        g.drawHorizontalLine (int (height) * 8 / 10, 0.4f * width, 0.6f * width);
}

void TouchLookAndFeel::DrawNumericKeyboardBackground (const FloatArea& keyboard, Graphics& g)
{
    DrawAlphaNumericKeyboardBackground (keyboard, g);
}

void TouchLookAndFeel::DrawNumericKeyboardButtonBackground (const FloatArea& key, Graphics& g, bool pressed)
{
    DrawKeycapBackground (key, g, pressed, KeycapKind::AlphaNumeric);
}

void TouchLookAndFeel::DrawNumericKeyboardButtonText (const FloatArea& key, Graphics& g, const juce::String& text)
{
    DrawKeycapText (key, g, text, true, KeycapKind::AlphaNumeric);
}

void TouchLookAndFeel::DrawNumericKeyboardButtonImage (const FloatArea& key, Graphics& g, const juce::Image& image)
{
    g.setOpacity (1);
    DrawPictureCentred (g, image, key.toNearestInt());
}

void TouchLookAndFeel::DrawNumericKeyboardApplyButton (const FloatArea& key, Graphics& g, const juce::String& text,
                                                       bool pressed)
{
    DrawCommandKeyFace (g, key, pressed);
    SetText (g, TouchColours::KeycapLabel, FontStyle::regular, commandFontHeight);
    g.drawText (text, key, Justification::centred, false);
}

void TouchLookAndFeel::DrawNumericKeyboardDoItButton (const FloatArea& key, Graphics& g, const juce::String& text,
                                                      bool pressed)
{
    DrawCommandKeyFace (g, key, pressed);
    SetText (g, TouchColours::KeycapAccentText, FontStyle::regular, commandFontHeight);

    auto area = key.toNearestInt();
    DrawPictureCentred (g, GetPicture ("do-it"), area.removeFromLeft (area.getWidth() * 4 / 10), true);
    g.drawText (text, area, Justification::left, false);
}
