/*
 * Paints JUCE's standard components in the touch style: JUCE calls these overrides when a
 * component is painted or laid out. Each one works from its arguments and the constants in
 * TouchColours, and leaves nothing behind for the next call. Components find the look through
 * GetFor, which falls back on one shared object that is made on first use and forgotten again by
 * its own destructor. Colour, font and clip region live in the Graphics, so within a method the
 * order of setting and drawing matters.
 */
#include "ui/touch/TouchLookAndFeel.h"

using juce::Graphics;
using juce::Justification;

// Other objects of this class may exist beside the shared one, and the end of one of those must
// leave the shared pointer alone. Once the shared one is gone, the null pointer makes
// GetSharedInstance build a new object instead of returning a dead one.
TouchLookAndFeel::~TouchLookAndFeel()
{
    if (sharedInstance == this)
        sharedInstance = nullptr;
}

TouchLookAndFeel& TouchLookAndFeel::GetSharedInstance()
{
    // The test takes no lock, so it relies on calls from a single thread, as JUCE's painting makes
    // them.
    if (sharedInstance == nullptr)
        sharedInstance = new TouchLookAndFeel; // JUCE deletes it at shutdown
    return *sharedInstance;
}

TouchLookAndFeel& TouchLookAndFeel::GetFor (const juce::Component& component)
{
    // getLookAndFeel searches the component, then its parents, then JUCE's default, so a touch
    // look set on a window also serves the controls inside it. For a look of another class the
    // cast gives null.
    auto* own = dynamic_cast<TouchLookAndFeel*> (&component.getLookAndFeel());
    return own != nullptr ? *own : GetSharedInstance();
}

void TouchLookAndFeel::drawScrollbar (Graphics& g, juce::ScrollBar&, int x, int y, int width, int height, bool vertical,
                                      int thumbStart, int thumbSize, bool, bool)
{
    DrawShadedScrollbar (g, { x, y, width, height }, vertical, thumbStart, thumbSize);
}

void TouchLookAndFeel::drawButtonBackground (Graphics& g, juce::Button& button, const juce::Colour&, bool, bool down)
{
    const auto bounds = button.getLocalBounds().toFloat();
    g.setColour (down ? TouchColours::ButtonDownFill : TouchColours::ButtonOutline);
    // The stroke is 5 wide and centred on the edge of the button. Its outer half falls outside the
    // component and is clipped, so about 2.5 remain visible.
    if (down)
        g.fillRoundedRectangle (bounds, corner);
    else
        g.drawRoundedRectangle (bounds, corner, 5);
}

void TouchLookAndFeel::drawButtonText (Graphics& g, juce::TextButton& button, bool, bool down)
{
    const auto font = getTextButtonFont (button, button.getHeight());
    g.setColour (down ? TouchColours::ButtonDownText : TouchColours::ButtonText);
    g.setFont (font);
    // The y given here is the baseline. With a height of 60 and an ascent of 20 it is 40, which
    // leaves 20 above the letters and 20 below; descenders are not counted. The text is neither
    // wrapped nor shortened.
    g.drawSingleLineText (button.getButtonText(), button.getWidth() / 2,
                          (button.getHeight() + int (font.getAscent())) / 2, Justification::horizontallyCentred);
}

void TouchLookAndFeel::drawProgressBar (Graphics& g, juce::ProgressBar&, int width, int height, double progress,
                                        const juce::String& text)
{
    const Area bounds (width, height);
    const auto bar = bounds.toFloat().reduced (0.5f);
    const Graphics::ScopedSaveState state (g);

    juce::Path outline;
    outline.addRoundedRectangle (bar, corner);
    // Clipping to the rounded outline lets the square-ended fills below keep round corners. The
    // saved state above undoes the clip on return.
    g.reduceClipRegion (outline);
    g.fillAll (GetProgressBackgroundColour());
    g.setColour (GetProgressBarColour());

    // From 0 up to, but not including, 1 the bar shows an amount: 0.25 at a width of 200 fills a
    // quarter of 199, or 49.75. Other values, 1 among them, get the moving stripes and no text.
    if (progress >= 0 && progress < 1)
    {
        g.fillRect (bar.withWidth (bar.getWidth() * float (progress)));
        SetText (g, GetProgressTextColour(), FontStyle::thin, 0.85f * float (height));
        g.drawText (text, bounds.withX (int (0.021 * width)), Justification::left, false);
    }
    else
    {
        g.reduceClipRegion (bounds.reduced (1));
        // Changes just the alpha of the colour set above, so it has to come after setColour.
        g.setOpacity (0.85f);
        g.fillPath (MakeMovingStripes (width, height));
    }
}

void TouchLookAndFeel::drawTreeviewPlusMinusBox (Graphics& g, const FloatArea& area, juce::Colour, bool open, bool)
{
    g.setColour (TouchColours::TreeViewIcon);
    DrawPictureCentred (g, GetPicture (open ? "tree-open" : "tree-closed"), area.toNearestInt(), true);
}

void TouchLookAndFeel::fillTextEditorBackground (Graphics& g, int width, int height, juce::TextEditor&)
{
    // The background colour set on the editor itself is not asked for, so it has no effect under
    // this look.
    g.setColour (TouchColours::TextEditorBackground);
    g.fillRect (0, 0, width, height);
}

juce::CaretComponent* TouchLookAndFeel::createCaretComponent (juce::Component* keyFocusOwner)
{
    auto* caret = LookAndFeel_V3::createCaretComponent (keyFocusOwner);
    // A colour set on the caret itself takes precedence over one set on the editor around it. The
    // caller owns the returned caret.
    caret->setColour (juce::CaretComponent::caretColourId, TouchColours::Caret);
    return caret;
}

void TouchLookAndFeel::drawBubble (Graphics& g, juce::BubbleComponent&, const juce::Point<float>&, const FloatArea&)
{
    g.fillAll (TouchColours::BubbleBackground);
}

void TouchLookAndFeel::drawPopupMenuBackground (Graphics& g, int width, int height)
{
    g.setColour (TouchColours::MenuBackground);
    g.fillRect (0, 0, width, height);
}

void TouchLookAndFeel::drawPopupMenuItem (Graphics& g, const Area& area, bool separator, bool, bool highlighted, bool,
                                          bool subMenu, const juce::String& text, const juce::String&,
                                          const juce::Drawable* icon, const juce::Colour*)
{
    if (separator)
    {
        g.setColour (TouchColours::MenuSeparator);
        return g.fillRect (area);
    }

    const auto width = area.getWidth(), height = area.getHeight();
    // x is where the next piece starts. At a width of 300 the icon stands at 10 and is 30 wide,
    // and the text follows at 10 + 30 + 20 = 60; without an icon the text starts at 10.
    auto x = width / 30;
    if (icon != nullptr)
    {
        icon->drawWithin (g, Area (x, height / 4, width / 10, width / 10).toFloat(),
                          juce::RectanglePlacement::stretchToFit, 1);
        x += width / 10 + width / 15;
    }

    const auto font = getPopupMenuFont();
    g.setFont (font);
    g.setColour (highlighted ? TouchColours::MenuHighlightText : TouchColours::MenuText);
    g.drawSingleLineText (text, x, (height + int (font.getAscent())) / 2);

    if (subMenu)
    {
        // With an ascent of 24 the size is 14.4: the triangle is 14.4 high and 8.64 wide, and
        // starts 14 from the right edge, which leaves a gap of about 5 behind it.
        const auto size = 0.6f * font.getAscent();
        const auto left = area.getRight() - std::min (int (size), width);
        DrawRightTriangle (g, { float (left), float (area.getCentreY()) - size / 2, 0.6f * size, size }, true);
    }
}

void TouchLookAndFeel::drawPopupMenuUpDownArrow (Graphics& g, int width, int height, bool up)
{
    g.setColour (TouchColours::MenuText);
    g.fillRect (0, 0, width, height);

    const auto centre = float (width) / 2, fifth = float (height) / 5;
    // y grows downwards, so an arrow that points up has its base at the larger y. At a height of
    // 25 the base is at 20 and the tip at 5, and the triangle is 30 wide.
    const auto base = up ? 4 * fifth : fifth, tip = up ? fifth : 4 * fifth;
    g.setColour (TouchColours::MenuBackground);
    FillTriangle (g, { centre - 3 * fifth, base }, { centre + 3 * fifth, base }, { centre, tip });
}

void TouchLookAndFeel::getIdealPopupMenuItemSize (const juce::String& text, bool separator, int standardHeight,
                                                  int& width, int& height)
{
    // Measured in the font that drawPopupMenuItem draws with; the two have to stay the same for
    // the texts to fit.
    width = getPopupMenuFont().getStringWidth (text + "87"); // two figures of spare room
    height = separator ? 1 : standardHeight;
}

void TouchLookAndFeel::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    // The label may cover the whole box because drawComboBox paints no arrow that needs room.
    label.setBounds (box.getLocalBounds());
    label.setFont (getComboBoxFont (box));
}

void TouchLookAndFeel::drawTableHeaderBackground (Graphics& g, juce::TableHeaderComponent& header)
{
    auto bounds = header.getLocalBounds();
    g.setColour (TouchColours::TableHeaderBackground);
    g.fillRect (bounds);
    g.setColour (juce::Colours::black);
    g.fillRect (bounds.removeFromBottom (1));
}

void TouchLookAndFeel::drawTableHeaderColumn (Graphics& g, juce::TableHeaderComponent& header, const juce::String& name,
                                              int id, int width, int height, bool, bool, int flags)
{
    // The column is told by its id, not by its place: the one with id 1 gets no line at its left
    // edge, even after the columns are reordered.
    if (id != 1 && name.isNotEmpty())
    {
        g.setColour (TouchColours::TableHeaderSeparator);
        g.drawVerticalLine (0, 12, float (height - 12));
    }

    // A sort column id of 0 means that the table is unsorted, and then no header is dimmed. darker
    // (0.5f) divides by 1.5, so a grey of 106 becomes about 70; darker (0) changes nothing.
    const auto sortedByAnother = header.getSortColumnId() > 0 && header.getSortColumnId() != id;
    SetText (g, TouchColours::TableHeaderText.darker (sortedByAnother ? 0.5f : 0), FontStyle::semiBold, 28);

    const auto forwards = (flags & juce::TableHeaderComponent::sortedForwards) != 0;
    if (forwards || (flags & juce::TableHeaderComponent::sortedBackwards) != 0)
    {
        juce::Path arrow;
        // y grows downwards, so -0.8 makes the arrow point up for a forward sort. The path is
        // about one unit in size; the transform below scales it to its place and keeps its
        // proportions.
        arrow.addTriangle (0, 0, 0.5f, forwards ? -0.8f : 0.8f, 1, 0);
        const Area place (width - height / 3, 2, height / 3 - 4, height - 4);
        g.fillPath (arrow, arrow.getTransformToScaleToFit (place.toFloat(), true));
    }
    g.drawText (name, 24, 0, width - 28, height, Justification::centredLeft);
}
