/*
 * Draws the standard JUCE controls in one flat style: buttons, alerts, progress bars, menus, text
 * fields, sliders, tooltips and table headers. JUCE calls the overridden methods while a component
 * paints or needs a font, label or window, and nearly all of them work just from their arguments.
 * The constructor sets default colours under JUCE's colour ids, and the drawing code asks for them
 * again through findColour, so a component can replace its own. Other colours come from GetColour
 * or from named constants. Order matters inside the methods, since setting a colour discards an
 * opacity set before it.
 */
#include "ui/controls/SimpleLookAndFeel.h"

#include "ui/controls/Alerts.h"
#include "ui/controls/Colours.h"
#include "ui/controls/ComboBoxes.h"
#include "ui/controls/Drawing.h"
#include "ui/controls/Fonts.h"

using juce::Colour;
using juce::Graphics;
using juce::Justification;
using juce::Rectangle;
namespace Colours = juce::Colours;
using namespace ZunColours;

namespace
{
// Shared by tooltips and bubbles, so that the two match.
const Colour paper { 0xfffcf9eb };

void DrawAlertIcon (Graphics& g, juce::MessageBoxIconType type, Rectangle<float> area)
{
    const auto side = area.getWidth();
    // The margin is also the width of the outline. A side of 67 gives a margin of 6 and a box of
    // 55.
    const auto margin = side <= 20 ? 2.0f : side <= 40 ? 3.0f : 6.0f;
    const auto box = area.reduced (margin);
    const auto warning = type == juce::MessageBoxIconType::WarningIcon,
               info = type == juce::MessageBoxIconType::InfoIcon;

    juce::Path shape;
    if (warning)
    {
        shape.addTriangle ({ box.getCentreX(), box.getY() }, box.getBottomRight(), box.getBottomLeft());
        shape = shape.createPathWithRoundedCorners (std::min (margin, 5.0f));
    }
    else
    {
        shape.addEllipse (box);
    }
    // The outline is centred on the shape's edge, so half of it lies outside, within the margin.
    // The filling comes second and covers the inner half.
    g.setColour (Colours::black.withAlpha (0.8f));
    g.strokePath (shape, juce::PathStrokeType (margin));
    g.setColour (Colour (warning ? 0xffff5959 : info ? 0xff6ab2c9 : 0xffffa800));
    g.fillPath (shape);

    // A triangle has its room in the lower part.
    const auto glyphBox = warning ? box.withTrimmedTop (box.getHeight() / 5) : box;
    const auto* glyph = warning ? "!" : info ? "i" : "?";
    // The letter follows the room that is left: a box of 55 loses 11 at the top for a triangle,
    // and 0.9 of the remaining 44 gives a font of 39.6.
    g.setFont (FontsCache::GetRobotoFont (FontStyle::bold, 0.9f * glyphBox.getHeight()));
    if (side < 20)
    {
        // On tiny icons a black copy one pixel higher sets the thin white letter off from the
        // colour.
        g.setColour (Colours::black);
        g.drawText (glyph, glyphBox.translated (0, -1), Justification::centred, false);
    }
    g.setColour (Colours::white);
    g.drawText (glyph, glyphBox, Justification::centred, false);
}

/** A box that is open at the top right, where the tick leaves it. */
juce::Path MakeOpenBox (Rectangle<float> box, float corner)
{
    juce::Path path;
    // The line runs from the middle of the right side down and round to just short of the top
    // right corner. A box of 10 with a corner of 2 leaves the gap between (8, 0) and (10, 5). The
    // path is not closed, as that would draw a line across the gap.
    path.startNewSubPath (box.getRight(), box.getCentreY());
    for (const auto point : { box.getBottomRight(), box.getBottomLeft(), box.getTopLeft() })
        path.lineTo (point);
    path.lineTo (box.getRight() - corner, box.getY());
    return path.createPathWithRoundedCorners (corner);
}

/** The bar between two thumbs, with an arrow above its start and one below its end. */
void DrawRangeThumbs (Graphics& g, Rectangle<float> area, float minPosition, float maxPosition)
{
    // A base 18 long with the tip at its middle. A tip below the base points down, one above it
    // points up.
    const auto drawArrow = [&] (float left, float base, float tip)
    {
        g.drawLine (left, base, left + 18, base, 2);
        g.drawLine (left, base, left + 9, tip, 2);
        g.drawLine (left + 9, tip, left + 18, base, 2);
    };

    const auto centre = area.getCentreY();
    // Each arrow has 18 units of height, moved inwards if the area is too low. In an area from 0
    // to 40 the centre is 20, top is 2 and bottom is 20, so the tips lie at 11 and 27, on either
    // side of the bar.
    const auto top = std::max (centre - 18, 0.0f), bottom = std::min (centre, area.getBottom() - 18);
    g.setColour (Colours::lightblue);
    g.fillRect (int (minPosition), int (centre - 4.5f), int (maxPosition - minPosition), 9);
    // From a height of 22.5 on, the shift is 9, which puts the tip exactly on the start of the
    // range; lower areas shift the arrow less.
    drawArrow (minPosition - std::min (0.4f * area.getHeight(), 9.0f), top + 1, top + 9);
    drawArrow (maxPosition - 9, bottom + 15, bottom + 7);
}
} // namespace

ZunSimpleLookAndFeel::ZunSimpleLookAndFeel()
{
    // The transparent outlines mean that text fields and labels show no frame until somebody sets
    // a colour for one.
    const std::pair<int, Colour> defaults[] {
        { juce::TextButton::textColourOnId, Colours::lightgrey },
        { juce::TextButton::textColourOffId, Colours::lightgrey },
        { juce::TextButton::buttonColourId, ButtonBackground },
        { juce::TextButton::buttonOnColourId, ButtonOnBackground },
        { juce::ToggleButton::textColourId, Colours::lightgrey },
        { juce::CaretComponent::caretColourId, Colours::lightgrey },
        { juce::TextEditor::focusedOutlineColourId, Colours::transparentBlack },
        { juce::TextEditor::highlightedTextColourId, Colours::white },
        { juce::TextEditor::highlightColourId, Colours::grey },
        { juce::TextEditor::outlineColourId, Colours::transparentBlack },
        { juce::TextEditor::shadowColourId, Colours::transparentWhite },
        { juce::Label::outlineColourId, Colours::transparentBlack },
        { juce::ComboBox::textColourId, Colour (0xff202020) },
        { juce::Label::textColourId, Colour (0xff202020) },
        { juce::AlertWindow::textColourId, Colours::white },
        { juce::AlertWindow::backgroundColourId, PanelBackground },
    };
    for (const auto& [id, colour] : defaults)
        setColour (id, colour);

    SetDefaultTint();
}

Colour ZunSimpleLookAndFeel::GetTextColour (const juce::Button& button)
{
    return button.findColour (button.getToggleState() ? juce::TextButton::textColourOnId
                                                      : juce::TextButton::textColourOffId);
}

// The slider's value as a share of a length that starts at zero, whatever the slider's minimum.
// With a length of 120, a value of 30 gives 0.25, -5 gives 0 and 150 gives 1. A length of zero
// gives 0 instead of a division by zero.
float ZunSimpleLookAndFeel::GetShare (const juce::Slider& slider, double length)
{
    return length == 0 ? 0 : float (juce::jlimit (0.0, 1.0, slider.getValue() / length));
}

// ---- Scroll bars

void ZunSimpleLookAndFeel::drawScrollbarButton (Graphics& g, juce::ScrollBar&, int width, int height, int direction,
                                                bool, bool, bool down)
{
    g.setColour (GetColour (ControlDark));
    g.fillRect (0, 0, width, height);

    juce::Path upArrow;
    // Drawn in a unit square, so that it can be turned about the middle before it is stretched to
    // the button.
    upArrow.addTriangle (0.5f, 0.2f, 0.1f, 0.7f, 0.9f, 0.7f);
    // The direction counts quarter turns clockwise: at 1 the tip moves from (0.5, 0.2) to (0.8,
    // 0.5) and points right. Stretching first would skew the arrow on a button that is not square.
    const auto turn =
        juce::AffineTransform::rotation (float (direction) * juce::MathConstants<float>::halfPi, 0.5f, 0.5f);
    g.setColour (down ? GetColour (ControlLight).contrasting (0.2f) : GetColour (ControlLight));
    g.fillPath (upArrow, turn.scaled (float (width), float (height)));
}

void ZunSimpleLookAndFeel::drawScrollbar (Graphics& g, juce::ScrollBar&, int x, int y, int width, int height,
                                          bool vertical, int thumbStart, int thumbSize, bool, bool)
{
    // The states of the mouse are not passed on, so the bar looks the same when it is hovered or
    // dragged.
    DrawShadedScrollbar (g, { x, y, width, height }, vertical, thumbStart, thumbSize);
}

// ---- Buttons

juce::Font ZunSimpleLookAndFeel::getTextButtonFont (juce::TextButton&, int buttonHeight)
{
    // A button 20 high gets a font of 12; from 25 on it stays at 15.
    return GetRobotoFontForStyleFlags (juce::Font::plain, std::min (0.6f * float (buttonHeight), 15.0f));
}

// The colour that JUCE passes in is ignored in favour of the component's own, so hovering changes
// nothing and pressing only brightens the ground a little.
void ZunSimpleLookAndFeel::drawButtonBackground (Graphics& g, juce::Button& button, const Colour&, bool, bool down)
{
    const auto bounds = button.getLocalBounds().toFloat();
    const auto id = button.getToggleState() ? juce::TextButton::buttonOnColourId : juce::TextButton::buttonColourId;
    g.setColour (button.findColour (id).brighter (down ? 0.1f : 0));
    g.fillRoundedRectangle (bounds, 4);
    g.setColour (ButtonBackground);
    DrawPixelOutline (g, bounds, 3);
}

void ZunSimpleLookAndFeel::drawButtonText (Graphics& g, juce::TextButton& button, bool, bool)
{
    g.setColour (GetTextColour (button).darker (button.isEnabled() ? 0 : 0.4f));
    // Asked through the overridable method, so a derived class that changes the font changes the
    // drawing too.
    g.setFont (getTextButtonFont (button, button.getHeight()));
    g.drawText (button.getButtonText(), button.getLocalBounds(), Justification::centred);
}

void ZunSimpleLookAndFeel::drawToggleButton (Graphics& g, juce::ToggleButton& button, bool highlighted, bool down)
{
    const auto height = float (button.getHeight());
    // At a height of 20 the font is 15 and the tick 16.5, which leaves 1.75 above it. The text
    // then starts at 16 + 8 = 24, clear of the box that begins at 4.
    const auto fontSize = std::min (0.75f * height, 15.0f), tick = 1.1f * fontSize;
    drawTickBox (g, button, 4, (height - tick) / 2, tick, tick, button.getToggleState(), button.isEnabled(),
                 highlighted, down);

    g.setColour (button.findColour (juce::ToggleButton::textColourId));
    g.setFont (GetRobotoFontForStyleFlags (juce::Font::plain, fontSize));
    // After setColour, which would bring back full opacity.
    if (! button.isEnabled())
        g.setOpacity (0.5f);

    const auto textArea = button.getLocalBounds().withTrimmedLeft (int (tick) + 8).withTrimmedRight (2);
    g.drawFittedText (button.getButtonText(), textArea, Justification::centredLeft, 10);
}

void ZunSimpleLookAndFeel::drawTickBox (Graphics& g, juce::Component&, float x, float y, float width, float height,
                                        bool ticked, bool enabled, bool, bool)
{
    // The box is 3 smaller than the given size, which leaves room for the tick to stick out. Whole
    // numbers plus a half put the one-pixel lines on pixel centres, where they stay crisp; the
    // lower bound of 0 keeps tiny sizes from turning negative.
    const auto box = Rectangle (int (x), int (y), std::max (int (width) - 3, 0), std::max (int (height) - 3, 0))
                         .toFloat()
                         .translated (0.5f, 1.5f);
    g.setColour (Colours::grey.brighter (0.2f));
    if (! ticked)
        return g.drawRoundedRectangle (box, 2, 1);

    g.strokePath (MakeOpenBox (box, 2), juce::PathStrokeType (1));

    juce::Path tick;
    // The points lie in a unit square, on a grid of 19 steps down.
    tick.startNewSubPath (0, 9.0f / 19);
    tick.lineTo (0.5f, 11.5f / 19);
    tick.lineTo (1, 1.0f / 19);
    g.setColour (enabled ? Colours::red.darker (0.4f) : Colours::grey);
    // The transform moves the points before the line gets its width, so the tick stays 3 thick at
    // any size.
    g.strokePath (tick, juce::PathStrokeType (3), juce::AffineTransform::scale (width, height).translated (x - 1, y));
}

void ZunSimpleLookAndFeel::drawImageButton (Graphics& g, juce::Image* image, int x, int y, int width, int height,
                                            const Colour& overlay, float opacity, juce::ImageButton& button)
{
    // The area still comes from the button's own image, and the base class stretches whatever it
    // gets into it, so more pixels make the picture sharper but not larger. The local copy has to
    // live only through that call.
    auto sharp = GetSharpPicture (g, *image);
    LookAndFeel_V2::drawImageButton (g, &sharp, x, y, width, height, overlay, opacity, button);
}

// ---- Alerts

juce::AlertWindow* ZunSimpleLookAndFeel::createAlertWindow (const juce::String& title, const juce::String& message,
                                                            const juce::String& button1, const juce::String& button2,
                                                            const juce::String& button3, juce::MessageBoxIconType icon,
                                                            int numButtons, juce::Component* associated)
{
    // Handed out as a raw pointer, which passes the ownership to the caller, as JUCE expects of
    // this method.
    auto* alert = new YieldingAlertWindow (title, message, icon, associated);
    const juce::String names[] { button1, button2, button3 };
    // Keeps the loop inside the three names, and a negative number becomes no buttons.
    const auto count = juce::jlimit (0, int (std::size (names)), numButtons);

    // As everywhere in JUCE: Return takes the first button; Escape takes the last, which answers 0.
    for (int i = 0; i < count; ++i)
    {
        const auto last = i == count - 1;
        // Three buttons answer 1, 2 and 0, two answer 1 and 0. A single one answers 0 and takes
        // both keys. Key code 0 makes an invalid key press, which means no shortcut.
        alert->addButton (names[i], last ? 0 : i + 1, juce::KeyPress (i == 0 ? juce::KeyPress::returnKey : 0),
                          juce::KeyPress (last ? juce::KeyPress::escapeKey : 0));
    }
    return alert;
}

void ZunSimpleLookAndFeel::drawAlertBox (Graphics& g, juce::AlertWindow& alert, const Rectangle<int>& textArea,
                                         juce::TextLayout& layout)
{
    constexpr int buttonRow = 44, iconColumn = 90;
    const auto bounds = alert.getLocalBounds();
    g.fillAll (DarkBackground);
    g.setColour (PanelBackground);
    // With buttons, the lowest 44 units inside the frame stay dark and form a row of their own.
    g.fillRoundedRectangle (bounds.reduced (2).withTrimmedBottom (alert.getNumButtons() > 0 ? buttonRow : 0).toFloat(),
                            2);

    const auto hasIcon = alert.getAlertType() != juce::MessageBoxIconType::NoIcon;
    if (hasIcon)
    {
        // A window of at least 50 high gives an icon of 67. Where extra components or a third
        // button need the room, the text height plus 50 may make it smaller: text 10 high gives
        // 60.
        auto side = std::min (alert.getHeight(), 50) + 17;
        if (alert.containsAnyExtraComponents() || alert.getNumButtons() > 2)
            side = std::min (side, textArea.getHeight() + 50);
        DrawAlertIcon (g, alert.getAlertType(), Rectangle (16, 16, side, side).toFloat());
    }

    // The icon ends at 16 + 67 = 83 at most, so a shift of 90 keeps the text clear of it.
    layout.draw (g, textArea.withTrimmedLeft (hasIcon ? iconColumn : 0).toFloat());
    g.setColour (alert.findColour (juce::AlertWindow::outlineColourId));
    g.drawRect (bounds);
}

juce::Font ZunSimpleLookAndFeel::getAlertWindowTitleFont()
{
    return FontsCache::GetRobotoFont (FontStyle::bold, 21.5f);
}

juce::Font ZunSimpleLookAndFeel::getAlertWindowMessageFont()
{
    return FontsCache::GetRobotoFont (FontStyle::regular, 14.5f);
}

juce::Font ZunSimpleLookAndFeel::getAlertWindowFont() { return FontsCache::GetRobotoFont (FontStyle::regular, 11.5f); }

void ZunSimpleLookAndFeel::drawProgressBar (Graphics& g, juce::ProgressBar&, int width, int height, double progress,
                                            const juce::String& text)
{
    const Rectangle bounds (width, height);
    const auto bar = bounds.reduced (1);
    const Colour blue (0xff2288ff);
    auto gloss = juce::ColourGradient::vertical (blue.brighter (0.4f), 0, blue, float (height));
    // Two stops almost in the same place make a hard edge at half the height, which looks like a
    // reflection.
    gloss.addColour (0.5, blue.brighter (0.2f));
    gloss.addColour (0.501, blue);

    g.fillAll (GetColour (ProgressBackground));
    g.setGradientFill (gloss);
    // Values from 0 up to but not including 1 draw a bar: a width of 202 leaves 200 inside the
    // border, and 0.25 fills 50 of it. Anything else counts as work of unknown length and gets
    // stripes.
    if (progress >= 0 && progress < 1)
    {
        g.fillRect (bar.toFloat().withWidth (float (bar.getWidth() * progress)));
    }
    else
    {
        // Restores the clip region and the opacity at the end of the block, so that neither
        // touches the text below.
        const Graphics::ScopedSaveState state (g);
        g.reduceClipRegion (bar);
        g.setOpacity (0.85f);
        g.fillPath (MakeMovingStripes (width, height));
    }

    // Negative progress still shows its text; from 1 on there is none.
    if (progress < 1)
    {
        g.setColour (Colours::white);
        g.setFont (FontsCache::GetRobotoFont (FontStyle::bold, 0.6f * float (height)));
        g.drawText (text, bounds, Justification::centred, false);
    }
}

// ---- Menus

void ZunSimpleLookAndFeel::MenuItemLayout::DrawIcon (Graphics& g, const juce::Drawable& icon) const
{
    // Large icons shrink to the column, while small ones keep their size and are centred, as
    // enlarging could blur them.
    const auto placement = juce::RectanglePlacement::centred | juce::RectanglePlacement::onlyReduceInSize;
    icon.drawWithin (g, Rectangle (2, 1, indent - 4, height - 2).toFloat(), placement, 1);
}

void ZunSimpleLookAndFeel::MenuItemLayout::DrawText (Graphics& g, const juce::String& text,
                                                     const juce::Font& font) const
{
    g.setFont (font);
    // Text and shortcut share the same strip, one from the left and one from the right, so a very
    // long text can meet the shortcut. A text that is too wide is squeezed or shortened to one
    // line.
    g.drawFittedText (text, indent, 0, width - indent - 4, height, Justification::centredLeft, 1);
}

void ZunSimpleLookAndFeel::MenuItemLayout::DrawShortcut (Graphics& g, const juce::String& text,
                                                         const juce::Font& font) const
{
    g.setFont (font);
    g.drawText (text, indent, 0, width - indent - 8, height, Justification::centredRight);
}

// The arrow is sized by the font and not by the row, and it sits at the middle of the height. In a
// row 20 high it starts 12 from the right edge.
void ZunSimpleLookAndFeel::MenuItemLayout::DrawArrow (Graphics& g, const juce::Font& font) const
{
    const auto size = 0.6f * font.getAscent();
    DrawRightTriangle (g, { float (width) - 0.6f * float (height), (float (height) - size) / 2, 0.6f * size, size },
                       true);
}

void ZunSimpleLookAndFeel::preparePopupMenuWindow (juce::Component& menu)
{
    // Lives exactly as long as the menu window that it watches: nobody else holds it, so it frees
    // itself when that window goes.
    struct Watcher : juce::ComponentListener
    {
        void componentBeingDeleted (juce::Component& closing) override
        {
            // The window is still whole at this moment, so its place can be used. The listener has
            // to leave the window's list before it is deleted, and nothing may touch it
            // afterwards.
            RepaintBelow (closing);
            closing.removeComponentListener (this);
            delete this;
        }
    };
    menu.addComponentListener (new Watcher);
}

juce::Font ZunSimpleLookAndFeel::getPopupMenuFont() { return FontsCache::GetRobotoFont (FontStyle::bold, 14.5f); }

void ZunSimpleLookAndFeel::drawPopupMenuBackground (Graphics& g, int width, int height)
{
    g.setColour (findColour (juce::PopupMenu::backgroundColourId));
    g.fillRect (0, 0, width, height);
}

void ZunSimpleLookAndFeel::drawPopupMenuItem (Graphics& g, const Rectangle<int>& area, bool separator, bool active,
                                              bool highlighted, bool ticked, bool subMenu, const juce::String& text,
                                              const juce::String& shortcut, const juce::Drawable* icon,
                                              const Colour* textColour)
{
    // Only the size of the area is used. Everything is drawn from the origin, which the layout's
    // methods rely on.
    const MenuItemLayout item { area.getWidth(), area.getHeight() };
    const auto width = float (item.width), middle = float (item.height) / 2;
    if (separator)
    {
        // A dark line with a light one directly below it looks like a groove.
        g.setColour (Colour (0x33000000));
        g.drawLine (5.5f, middle, width - 5.5f, middle);
        g.setColour (Colour (0x66ffffff));
        return g.drawLine (5.5f, middle + 1, width - 5.5f, middle + 1);
    }

    if (highlighted)
    {
        g.setColour (GetColour (SimpleMenuHighlight));
        g.fillRect (area.withZeroOrigin().reduced (1));
    }

    const auto ownColour = textColour != nullptr ? *textColour : findColour (juce::PopupMenu::textColourId);
    g.setColour (highlighted ? findColour (juce::PopupMenu::highlightedTextColourId) : ownColour);
    if (! active)
        g.setOpacity (0.3f);

    auto font = getPopupMenuFont();
    // Low rows get a smaller font: 13 gives 10, and the full 14.5 needs a row of nearly 19.
    font.setHeight (std::min (font.getHeight(), float (item.height) / 1.3f));
    // Icon and tick share one column, and the icon wins: an item with both shows no tick.
    if (icon != nullptr)
    {
        item.DrawIcon (g, *icon);
    }
    else if (ticked)
    {
        const auto tick = getTickShape (1);
        // The tick is as high as the font's ascent and centred on the row, in line with the text.
        const auto size = font.getAscent();
        g.setColour (ownColour);
        g.fillPath (tick, tick.getTransformToScaleToFit (2, middle - size / 2, float (item.indent - 4), size, true));
    }

    item.DrawText (g, text, font);
    // Three quarters of the text's height, so 14.5 becomes about 10.9, and slightly narrowed,
    // which leaves more of the strip to the text.
    item.DrawShortcut (g, shortcut, font.withHeight (0.75f * font.getHeight()).withHorizontalScale (0.95f));
    if (subMenu)
        item.DrawArrow (g, font);
}

// The name sits at the bottom left, close to the items that it heads.
void ZunSimpleLookAndFeel::drawPopupMenuSectionHeader (Graphics& g, const Rectangle<int>& area,
                                                       const juce::String& name)
{
    g.setFont (getPopupMenuFont().withHeight (13));
    g.setColour (Colours::lightgrey);
    g.drawFittedText (name, area.withTrimmedLeft (4).withTrimmedRight (12), Justification::bottomLeft, 1);
}

void ZunSimpleLookAndFeel::drawMenuBarBackground (Graphics& g, int width, int height, bool, juce::MenuBarComponent&)
{
    g.setColour (GetColour (BarBackground));
    g.fillRect (0, 0, width, height);
}

void ZunSimpleLookAndFeel::drawMenuBarItem (Graphics& g, int width, int height, int, const juce::String& text,
                                            bool overItem, bool menuOpen, bool, juce::MenuBarComponent& bar)
{
    // Filled only while hovered or open; otherwise the ground from drawMenuBarBackground shows
    // through.
    if (bar.isEnabled() && (overItem || menuOpen))
        g.fillAll (GetColour (BarBackground).darker (0.15f));

    g.setColour (Colours::black.withAlpha (bar.isEnabled() ? 1.0f : 0.5f));
    g.setFont (FontsCache::GetRobotoFont (FontStyle::regular, 12.5f));
    g.drawFittedText (text, 0, 0, width, height, Justification::centred, 1);
}

// ---- Text

void ZunSimpleLookAndFeel::fillTextEditorBackground (Graphics& g, int, int, juce::TextEditor& editor)
{
    g.fillAll (editor.findColour (juce::TextEditor::backgroundColourId));
}

void ZunSimpleLookAndFeel::drawTextEditorOutline (Graphics& g, int width, int height, juce::TextEditor& editor)
{
    // A disabled field has no outline at all, not even the unfocused one.
    if (! editor.isEnabled())
        return;

    // Focus in a child component counts as well. A read-only field keeps the plain outline,
    // because nothing can be typed there.
    const auto typing = editor.hasKeyboardFocus (true) && ! editor.isReadOnly();
    g.setColour (
        editor.findColour (typing ? juce::TextEditor::focusedOutlineColourId : juce::TextEditor::outlineColourId));
    g.drawRect (0, 0, width, height);
}

juce::Font ZunSimpleLookAndFeel::getComboBoxFont (juce::ComboBox&)
{
    return FontsCache::GetRobotoFont (FontStyle::bold, 11.5f);
}

// The box takes ownership of the label. Boxes with restricted editing get one that carries their
// limit of length and their allowed characters; a plain juce::ComboBox fails the cast and gets an
// ordinary label.
juce::Label* ZunSimpleLookAndFeel::createComboBoxTextBox (juce::ComboBox& box)
{
    if (auto* extended = dynamic_cast<ExtendedComboBox*> (&box); extended != nullptr && extended->restrictedTextEditing)
        return new EditLabel ({}, {}, extended->maxTextLength, extended->allowedCharacters);
    return new juce::Label;
}

juce::Font ZunSimpleLookAndFeel::getLabelFont (juce::Label& label)
{
    // A side effect of asking for the font: the label is painted from a stored image from now on.
    // Repeating it for the same label changes nothing.
    label.setBufferedToImage (true);
    return FontsCache::GetRobotoFont (FontStyle::regular, 14.5f);
}

// ---- Sliders

void ZunSimpleLookAndFeel::drawLinearSliderBackground (Graphics& g, int x, int y, int width, int height, float, float,
                                                       float, juce::Slider::SliderStyle style, juce::Slider&)
{
    g.fillAll (Colours::black);
    g.setColour (GetColour (ControlDark));

    if (style == juce::Slider::LinearVertical)
    {
        // The wedge is widest at the top and runs out at the bottom right, so it widens with the
        // value. It reaches beyond the track at both ends, into the room that JUCE keeps for the
        // thumb.
        const auto wedge = Rectangle (x + 2, y - 4, width - 4, height + 15).toFloat();
        FillTriangle (g, wedge.getTopLeft(), wedge.getTopRight(), wedge.getBottomRight());
    }
    else if (style == juce::Slider::LinearHorizontal)
    {
        // The same lying down: it rises from the left to full height at the right.
        const auto wedge = Rectangle (x - 4, y + 2, width + 15, height - 4).toFloat();
        FillTriangle (g, wedge.getBottomLeft(), wedge.getTopRight(), wedge.getBottomRight());
    }
}

// For a single thumb, the position that JUCE computed is ignored in favour of the value's share of
// the maximum. The thumb therefore starts from a value of zero and not from the slider's minimum.
// Styles other than those tested here draw nothing.
void ZunSimpleLookAndFeel::drawLinearSliderThumb (Graphics& g, int x, int y, int width, int height, float,
                                                  float minPosition, float maxPosition, juce::Slider::SliderStyle style,
                                                  juce::Slider& slider)
{
    if (style == juce::Slider::TwoValueHorizontal || style == juce::Slider::ThreeValueHorizontal)
        return DrawRangeThumbs (g, Rectangle (x, y, width, height).toFloat(), minPosition, maxPosition);

    const auto share = GetShare (slider, slider.getMaximum());
    g.setColour (GetColour (ControlLight));
    if (style == juce::Slider::LinearVertical)
        DrawRightTriangle (g, { float (x + 1), float (slider.getHeight() - 9) * (1 - share), 7, 9 }, true);
    else if (style == juce::Slider::LinearHorizontal)
        DrawDownTriangle (g, { float (slider.getWidth() - 9) * share, float (y + 1), 9, 7 }, true);
}

// ---- Windows and tables

void ZunSimpleLookAndFeel::DrawTooltipText (Graphics& g, const juce::String& text, int width, int height)
{
    // The text takes the colour that is current, so a caller sets one first, as drawTooltip does.
    g.setFont (FontsCache::GetRobotoFont (FontStyle::regular, 0.7f * float (height)));
    g.drawFittedText (text, 0, 0, width, height, Justification::centred, 1);
}

void ZunSimpleLookAndFeel::drawTooltip (Graphics& g, const juce::String& text, int width, int height)
{
    g.setColour (paper);
    g.fillRect (0, 0, width, height);
    g.setColour (Colours::black.withAlpha (0.5f));
    g.drawRect (0, 0, width, height);
    g.setColour (Colours::black);
    DrawTooltipText (g, text, width, height);
}

// The position of the tip is ignored: the bubble is a plain rectangle without a pointer.
void ZunSimpleLookAndFeel::drawBubble (Graphics& g, juce::BubbleComponent&, const juce::Point<float>&,
                                       const Rectangle<float>& body)
{
    g.setColour (paper);
    g.fillRect (body);
    g.setColour (Colours::black);
    g.drawRect (body);
}

void ZunSimpleLookAndFeel::drawCornerResizer (Graphics& g, int width, int height, bool, bool)
{
    // The right angle lies at the bottom right. A corner of 20 by 20 gives the points (5, 18),
    // (18, 5) and (18, 18).
    const auto right = float (width - 2), bottom = float (height - 2);
    g.setColour (Colour (0xffa0a0a0));
    FillTriangle (g, { 5, bottom }, { right, 5 }, { right, bottom });
}

void ZunSimpleLookAndFeel::drawStretchableLayoutResizerBar (Graphics& g, int width, int, bool, bool over, bool dragging)
{
    g.fillAll (GetColour (ResizerBackground));
    // Dragging is tested separately, because a fast mouse can leave the narrow bar while it still
    // holds it.
    g.setColour (GetColour (over || dragging ? ResizerLitEdge : ResizerEdge));
    g.fillRect (0, 0, width, 2);
}

void ZunSimpleLookAndFeel::drawTableHeaderBackground (Graphics& g, juce::TableHeaderComponent& header)
{
    g.setColour (TableHeaderBackground);
    g.fillRect (header.getLocalBounds());
}

void ZunSimpleLookAndFeel::drawTableHeaderColumn (Graphics& g, juce::TableHeaderComponent&, const juce::String& name,
                                                  int, int width, int height, bool over, bool, int)
{
    // The ground is already there from drawTableHeaderBackground, so a column paints its own only
    // while the mouse is over it.
    if (over)
    {
        g.setColour (TableHeaderBackground.brighter (0.3f));
        g.fillRect (0, 0, width, height);
    }
    g.setColour (Colours::white);
    g.setFont (FontsCache::GetRobotoFont (FontStyle::bold, 12.5f));
    g.drawText (name, 1, 0, width, height, Justification::centredLeft);
}
