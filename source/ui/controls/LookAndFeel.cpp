/*
 * Paints and lays out JUCE widgets for two looks, through overrides that run whenever a widget is
 * painted, resized or created. The painting methods keep nothing between calls: sizes come from
 * the arguments or the widget, colours from the palette or the widget's colour ids, fonts mostly
 * from the shared cache. Several methods have to agree with each other, as the button background
 * with the button text, or the slider painter with the background and thumb methods it calls. The
 * second look inherits the first and replaces just its scroll bar and linear slider.
 */
#include "ui/controls/LookAndFeel.h"

#include "ui/controls/Colours.h"
#include "ui/controls/ComboBoxes.h"
#include "ui/controls/ImageTextButton.h"

using juce::Colour;
using juce::Graphics;
using juce::Justification;
using juce::Rectangle;
namespace Colours = juce::Colours;
using namespace ZunColours;

namespace
{
// Serves both as the text colour on a filled button and as the colour of the meter segments above
// the level.
const Colour unlit { 0xff555555 };

// Scales the opacity instead of setting it, so a translucent colour keeps its proportion: an alpha
// of 0.8 becomes 0.4 on a disabled component.
Colour DimWhenDisabled (Colour colour, const juce::Component& component)
{
    return colour.withMultipliedAlpha (component.isEnabled() ? 1.0f : 0.5f);
}

/** The ground of menus and tooltips. */
void DrawFloatingPanel (Graphics& g, int width, int height)
{
    // The fill leaves the corners outside the radius untouched, so whatever lies beneath shows
    // there. Callers with an opaque window have to paint that ground first.
    const auto bounds = Rectangle (width, height).toFloat();
    g.setColour (GetColour (Background));
    g.fillRoundedRectangle (bounds, 3);
    g.setColour (GetColour (MenuLine));
    DrawPixelOutline (g, bounds, 3);
}

// Picks a picture by kind, and returns a null image for an unknown extension, which the caller has
// to expect. Directories are tested first, so a folder called "loops.wav" still gets the folder
// picture.
juce::Image GetFileIcon (const juce::File& file, bool isDirectory)
{
    // Each first entry doubles as the end of a resource name: "drums.flac" matches "sample" and
    // loads "filebrowser/file-sample". The first matching row wins, so an extension should stand
    // in one row only. hasFileExtension takes the list split at semicolons and ignores case.
    static constexpr std::pair<const char*, const char*> kinds[] {
        { "sample", "wav;aiff;aif;snd;kqa;mp3;kqe;flac;ogg" },
        { "rex", "rx2;rex;rcy" },
        { "program", "vwa;vwe;vwi;kqo;kqu;prg;pgm;hjn" },
        { "sequence", "mid;midi;seq;hjw" },
        { "project", "prj;hjb" },
        { "preset", "xpl;fxp" },
        { "fxrack", "hjy" },
    };

    const juce::String prefix ("filebrowser/file-");
    if (isDirectory)
        return GetResourcePicture (prefix + "folder");
    for (const auto& [kind, extensions] : kinds)
        if (file.hasFileExtension (extensions))
            return GetResourcePicture (prefix + kind);
    return {};
}

// The flags differ in which corners are round. A Loop flag is rounded at both right corners and is
// 12 wide whatever the area's width, an End flag is rounded at the bottom left, and the others at
// the bottom right.
juce::Path MakeMarkerFlag (Rectangle<float> area, MarkerKind kind)
{
    constexpr float radius = 6;
    const auto loop = kind == MarkerKind::Loop, end = kind == MarkerKind::End;
    juce::Path flag;
    flag.addRoundedRectangle (area.getX(), area.getY(), loop ? 2 * radius : area.getWidth(), area.getHeight(), radius,
                              radius, false, loop, end, ! end);
    return flag;
}
} // namespace

ZunLookAndFeel::ZunLookAndFeel()
{
    // JUCE makes the menu window opaque if this colour is opaque, and then nothing could show
    // through the corners that DrawFloatingPanel leaves unpainted.
    setColour (juce::PopupMenu::backgroundColourId, Colours::transparentBlack); // see-through at the rounded corners
}

// ---- Scroll bars and buttons

void ZunLookAndFeel::drawScrollbar (Graphics& g, juce::ScrollBar&, int x, int y, int width, int height, bool vertical,
                                    int thumbStart, int thumbSize, bool, bool)
{
    // The larger inset is along the bar and the smaller across it. In a vertical bar 12 wide, a
    // thumb of 40 is drawn 8 wide and 32 long. A thumb shorter than 8 shrinks to nothing, since
    // reduced() stops at zero.
    const auto thumb = vertical ? Rectangle (x, thumbStart, width, thumbSize).reduced (2, 4)
                                : Rectangle (thumbStart, y, thumbSize, height).reduced (4, 2);
    g.setColour (GetColour (ControlDark));
    g.fillRoundedRectangle (thumb.toFloat(), 2);
}

// The colour handed in is ignored: the button's text colour serves for the outline, the hover wash
// and the solid fill of a pressed or toggled button.
void ZunLookAndFeel::drawButtonBackground (Graphics& g, juce::Button& button, const Colour&, bool highlighted,
                                           bool down)
{
    const auto bounds = button.getLocalBounds().toFloat();
    const auto colour = DimWhenDisabled (GetTextColour (button), button);
    g.setColour (colour);
    if (down || button.getToggleState())
        return g.fillRoundedRectangle (bounds, 3);

    // The inset is half the line thickness, which keeps the whole 1.5 pixel stroke inside the
    // button, where it would otherwise be clipped at the edges.
    g.drawRoundedRectangle (bounds.reduced (0.75f), 3, 1.5f);
    if (highlighted)
    {
        // The wash takes a tenth of the opacity already worked out, so it dims along with the
        // outline.
        g.setColour (colour.withMultipliedAlpha (0.1f));
        g.fillRoundedRectangle (bounds, 3);
    }
}

void ZunLookAndFeel::drawButtonText (Graphics& g, juce::TextButton& button, bool, bool down)
{
    // A filled button has its text colour for a ground.
    const auto filled = down || button.getToggleState();
    // The test for a filled button has to stay the same as in drawButtonBackground, or the text
    // would be painted in the very colour it lies on.
    g.setColour (DimWhenDisabled (filled ? unlit : GetTextColour (button), button));
    g.setFont (getTextButtonFont (button, button.getHeight()));
    g.drawFittedText (button.getButtonText(), button.getLocalBounds(), Justification::centred, 2);
}

// ---- File browser

const juce::Drawable* ZunLookAndFeel::getDefaultFolderImage()
{
    // The picture is loaded on first request and kept. The look stays its owner, so the returned
    // pointer is valid only as long as the look lives and must not be deleted.
    if (defaultFolderImage == nullptr)
        defaultFolderImage = std::make_unique<juce::DrawableImage> (GetPicture ("folder"));
    return defaultFolderImage.get();
}

juce::AttributedString ZunLookAndFeel::createFileChooserHeaderText (const juce::String& title,
                                                                    const juce::String& instructions)
{
    const auto colour = findColour (juce::FileChooserDialogBox::titleTextColourId);
    juce::AttributedString header;
    header.setJustification (Justification::centred);
    // The blank line belongs to the title's run and is added only when instructions follow, so a
    // title alone does not get empty space beneath it.
    header.append (instructions.isEmpty() ? title : title + "\n\n", FontsCache::GetRobotoFont (FontStyle::light, 18),
                   colour);
    if (instructions.isNotEmpty())
        header.append (instructions, FontsCache::GetRobotoFont (FontStyle::regular, 15), colour);
    return header;
}

// Works inwards from both edges: the icon fixes where the name starts, then the size text, if
// there is one, fixes where it must end. The image passed in is ignored in favour of the one from
// GetFileIcon.
void ZunLookAndFeel::drawFileBrowserRow (Graphics& g, int width, int height, const juce::File& file,
                                         const juce::String& name, juce::Image*, const juce::String& size,
                                         const juce::String&, bool isDirectory, bool selected, int,
                                         juce::DirectoryContentsDisplayComponent&)
{
    constexpr int margin = 16;
    const auto font = FontsCache::GetRobotoFont (FontStyle::regular, 12);
    const auto colour = GetColour (selected ? SelectedFileText : FileText);
    if (selected)
        g.fillAll (GetColour (SelectedFile));

    const auto icon = GetFileIcon (file, isDirectory);
    // A row without an icon reserves 10 pixels in its place. The name then starts at 42, and with
    // an icon 16 wide it starts at 48.
    const auto nameStart = (icon.isValid() ? icon.getWidth() : 10) + 2 * margin;
    auto nameEnd = width - margin;
    g.setColour (colour);
    DrawPicture (g, icon, { margin, (height - icon.getHeight()) / 2 }, true);

    if (! isDirectory)
    {
        // The size has to be measured before the name is drawn, as it moves nameEnd. In a row 300
        // wide, a size text of 40 starts at 244 and the name must end by 228.
        g.setFont (font.withPointHeight (9));
        g.setColour (selected ? colour : colour.darker (0.4f));
        const auto sizeStart = nameEnd - g.getCurrentFont().getStringWidth (size);
        // drawSingleLineText takes a baseline, not a box: in a row 24 high it lies at 16, which
        // puts the 9 point text near the middle.
        g.drawSingleLineText (size, sizeStart, (height + 9) / 2);
        nameEnd = sizeStart - margin;
    }

    g.setFont (font.withPointHeight (12));
    g.setColour (colour);
    // A name that is too long fades out instead of being cut short with dots. Its text box runs on
    // to the row's edge, but the gradient stays transparent past its end, so nothing is painted
    // over the size. With nameEnd at 228 the fade runs from 208 to 229.
    if (g.getCurrentFont().getStringWidth (name) > nameEnd - nameStart)
        g.setGradientFill (juce::ColourGradient::horizontal (colour, float (nameEnd - 20), {}, float (nameEnd + 1)));
    g.drawText (name, nameStart, 0, width - nameStart, height, Justification::centredLeft, false);

    if (! selected)
    {
        // A selected row skips the line, as its own fill already sets it apart. The line starts
        // under the name and leaves the icon column open.
        g.setColour (GetColour (FileSeparator));
        g.drawHorizontalLine (height - 1, float (nameStart), float (width - margin));
    }
}

juce::Button* ZunLookAndFeel::createFileBrowserGoUpButton()
{
    const auto normal = GetResourcePicture ("filebrowser/up-directory");
    const auto over = GetResourcePicture ("filebrowser/up-directory-hover");
    auto* button = new juce::ImageButton;
    // The first flag sizes the button to the normal picture, and layoutFileBrowserComponent relies
    // on that size. The second stops the pictures from being stretched later. The pressed state is
    // the hover picture under half-opaque white.
    button->setImages (true, false, true, normal, 1, {}, over, 1, {}, over, 1, Colour (0x7fffffff));
    return button;
}

void ZunLookAndFeel::layoutFileBrowserComponent (juce::FileBrowserComponent& browser,
                                                 juce::DirectoryContentsDisplayComponent* list,
                                                 juce::FilePreviewComponent* preview, juce::ComboBox* pathBox,
                                                 juce::TextEditor* filenameBox, juce::Button* upButton)
{
    // Each step cuts a strip off the area and leaves the rest to the next, so the order decides
    // who gets the space. A browser 608 wide leaves 600, of which a preview takes 200 and a gap 4,
    // and the remaining 396 go to the other parts.
    auto area = browser.getLocalBounds().reduced (4, 0);
    if (preview != nullptr)
    {
        preview->setBounds (area.removeFromRight (area.getWidth() / 3));
        area.removeFromRight (4);
    }

    auto pathRow = area.removeFromTop (30).reduced (0, 4);
    // The button must have its size by now, since its width is read here and never set from the
    // layout.
    const auto upArea = pathRow.removeFromRight (upButton->getWidth());
    upButton->setBounds (upArea.withSizeKeepingCentre (upButton->getWidth(), upButton->getHeight()));
    pathBox->setBounds (pathRow.withTrimmedRight (6));

    // Of the 27 pixels, 4 are a gap above, 21 the box and 2 a gap below. The 60 on the left leave
    // room for the label JUCE attaches beside the box.
    filenameBox->setBounds (area.removeFromBottom (27).withTrimmedLeft (60).withTrimmedTop (4).withHeight (21));
    // Taking the focus must not select the suggested name, or the first key typed would replace
    // it. The caret goes to its end instead.
    filenameBox->setSelectAllWhenFocused (false);
    filenameBox->moveCaretToEnd();

    // The window would take the keys itself, and leave none to the name before it is clicked.
    if (auto* window = browser.findParentComponentOfClass<juce::FileChooserDialogBox>())
    {
        window->setWantsKeyboardFocus (false);
        filenameBox->setExplicitFocusOrder (1);
        // The text editor receives Escape while it has the focus, so the window would not see it.
        // Hiding a modal window is enough for JUCE to end its modal state. The captured window is
        // a parent of the box.
        filenameBox->onEscapeKey = [window] { window->setVisible (false); };
    }

    // The display interface is not itself a Component, so the cast finds the widget behind it. A
    // null list fails the cast and is skipped.
    if (auto* files = dynamic_cast<juce::Component*> (list))
        files->setBounds (area);
}

// ---- Menus

juce::Font ZunLookAndFeel::getPopupMenuFont() { return FontsCache::GetRobotoFont (FontStyle::regular, 15); }

void ZunLookAndFeel::drawPopupMenuBackground (Graphics& g, int width, int height)
{
    // Without a compositor the window is opaque, and JUCE has filled it with white.
    if (! juce::Desktop::canUseSemiTransparentWindows())
        g.fillAll (GetColour (Background));
    DrawFloatingPanel (g, width, height);
}

// Paints in layers, from the highlight at the bottom to the submenu arrow on top. A separator ends
// early, so its other flags and its text have no effect. The custom text colour is ignored.
void ZunLookAndFeel::drawPopupMenuItem (Graphics& g, const Rectangle<int>& area, bool separator, bool active,
                                        bool highlighted, bool ticked, bool subMenu, const juce::String& text,
                                        const juce::String& shortcut, const juce::Drawable* icon, const Colour*)
{
    if (separator)
    {
        g.setColour (GetColour (MenuLine));
        return g.drawHorizontalLine (area.getCentreY(), 2, float (area.getRight() - 2));
    }

    if (highlighted)
    {
        g.setColour (GetColour (MenuHighlight));
        g.fillRect (area.reduced (2, 1));
    }

    // Only the size is passed on, not the origin, because JUCE paints an item in its own
    // coordinates, starting at zero.
    const MenuItemLayout item { area.getWidth(), area.getHeight() };
    const auto font = getPopupMenuFont();
    // An inactive item is drawn at 0.3 opacity even when highlighted; the highlight changes the
    // colour and leaves the fading as it is.
    const auto colour = (highlighted ? GetColour (MenuHighlightText) : Colours::white).withAlpha (active ? 1.0f : 0.3f);
    g.setColour (colour);
    if (icon != nullptr)
        item.DrawIcon (g, *icon);
    if (ticked)
        DrawPopupMenuTick (g, font, area);
    item.DrawText (g, text, font);

    if (shortcut.isNotEmpty())
    {
        g.setColour (colour.darker (0.4f));
        item.DrawShortcut (g, shortcut, font.withHeight (0.8f * font.getHeight()));
    }
    if (subMenu)
        item.DrawArrow (g, font);
}

void ZunLookAndFeel::DrawPopupMenuTick (Graphics& g, const juce::Font& font, const Rectangle<int>& area)
{
    // The left edge is the font's ascent, so the tick moves along with the text size. Vertically
    // it is centred: a tick 9 high in an item 25 high lies at 8.
    const auto tick = GetResourcePicture ("shared/combo-check");
    DrawPicture (g, tick, { int (font.getAscent()), (area.getHeight() - tick.getHeight()) / 2 }, true);
}

void ZunLookAndFeel::drawPopupMenuUpDownArrow (Graphics& g, int width, int height, bool up)
{
    g.setColour (GetColour (Background));
    g.fillRect (Rectangle (width, height).reduced (2));

    const auto centre = float (width) / 2, unit = 0.3f * float (height);
    // Only the roles of two heights are swapped to turn the arrow. At a height of 24 the unit is
    // 7.2: pointing up, the base lies at 14.4 and the tip at 7.2, and pointing down it is the
    // reverse.
    const auto base = up ? 2 * unit : unit, tip = up ? unit : 2 * unit;
    g.setColour (GetColour (MenuHighlight));
    FillTriangle (g, { centre - unit, base }, { centre + unit, base }, { centre, tip });
}

// ---- Combo boxes and labels

void ZunLookAndFeel::drawComboBox (Graphics& g, int width, int height, bool, int, int, int, int, juce::ComboBox& box)
{
    using Style = ExtendedComboBox::Style;
    const auto* extended = dynamic_cast<ExtendedComboBox*> (&box);
    // A plain JUCE box has no style of its own and counts as standard.
    const auto style = extended != nullptr ? extended->style : Style::standard;

    if (style == Style::outlined)
    {
        g.setColour (box.findColour (juce::Label::outlineColourId));
        g.drawRect (box.getLocalBounds());
    }
    else
    {
        g.setColour (box.findColour (juce::ComboBox::backgroundColourId));
        g.fillRoundedRectangle (box.getLocalBounds().toFloat(), 2);
    }

    const auto arrow = box.findColour (juce::ComboBox::arrowColourId);
    // The standard style replaces the colour's opacity with 1 or 0.3, whatever it held. The other
    // styles keep the opacity given, and do not fade their arrow when disabled.
    g.setColour (style == Style::standard ? arrow.withAlpha (box.isEnabled() ? 1.0f : 0.3f) : arrow);
    // The arrow is 7 by 5. In a box 100 wide it covers 90 to 97 and leaves 3 pixels at the right;
    // a box narrower than 35 leaves only 2.
    DrawDownTriangle (g, Rectangle (width - (width < 35 ? 9 : 10), (height - 5) / 2, 7, 5).toFloat(), true);
}

juce::Font ZunLookAndFeel::getComboBoxFont (juce::ComboBox&)
{
    // withPointHeight decides the final size, whatever height the font from the cache came with.
    return FontsCache::GetRobotoFont (FontStyle::regular, 13).withPointHeight (13);
}

void ZunLookAndFeel::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    // An arrow colour equal to the default Colour(), transparent black, marks a box without an
    // arrow, whose text may use the full width. The same goes for a box of 32 pixels or less,
    // where the text needs the space more.
    const auto roomForArrow = box.getWidth() > 32 && box.findColour (juce::ComboBox::arrowColourId) != Colour();
    auto area = box.getLocalBounds().withTrimmedRight (roomForArrow ? 9 : 0);

    const auto* extended = dynamic_cast<ExtendedComboBox*> (&box);
    // The label is a component with a font and colours of its own, so the box's values have to be
    // handed over to it here.
    label.setFont (extended != nullptr ? extended->font : getComboBoxFont (box));
    if (extended != nullptr)
    {
        label.setColour (juce::Label::textColourId, extended->textColour);
        if (extended->style != ExtendedComboBox::Style::outlined) // there it would cover the outline
            label.setColour (juce::Label::backgroundColourId, box.findColour (juce::ComboBox::backgroundColourId));
        // The inset applies on both sides and comes on top of the room for the arrow: with an
        // inset of 4, a box 100 wide leaves 91 and then 83 for the text.
        area.reduce (extended->textInset, 0);
    }
    label.setBounds (area);
}

juce::PopupMenu::Options ZunLookAndFeel::getOptionsForComboBoxPopupMenu (juce::ComboBox& box, juce::Label& label)
{
    // LookAndFeel_V2 takes the item height from the label, which would make the menu of a low box
    // cramped. The later call overrides it.
    return LookAndFeel_V2::getOptionsForComboBoxPopupMenu (box, label).withStandardItemHeight (25);
}

void ZunLookAndFeel::drawLabel (Graphics& g, juce::Label& label)
{
    const auto bounds = label.getLocalBounds();
    const auto outline = label.findColour (juce::Label::outlineColourId);
    g.setColour (label.findColour (juce::Label::backgroundColourId));
    g.fillRoundedRectangle (bounds.toFloat(), 2);
    g.setColour (outline);
    DrawPixelOutline (g, bounds.toFloat(), 2);
    // During editing the label's text editor shows the text, and painting it here as well would
    // show it twice.
    if (label.isBeingEdited())
        return;

    const auto border = label.getBorderSize();
    // The border compared with is the one JUCE gives every new label, so it is read as "none
    // chosen" and replaced by 2 pixels at either side. A label of 100 by 20 then has 96 by 20 for
    // text, while a chosen border of 3 all round leaves 94 by 14.
    const auto textArea =
        border == juce::BorderSize (1, 5, 1, 5) ? bounds.reduced (2, 0) : border.subtractedFrom (bounds);
    g.setColour (DimWhenDisabled (label.findColour (juce::Label::textColourId), label));
    DrawLabelText (g, label.getText(), textArea, label.getFont(), label.getJustificationType());

    if (label.isEditable())
    {
        // This square outline goes over the rounded one and, unlike it, fades when the label is
        // disabled.
        g.setColour (DimWhenDisabled (outline, label));
        g.drawRect (bounds);
    }
}

// ---- Sliders

void ZunLookAndFeel::drawLinearSlider (Graphics& g, int x, int y, int width, int height, float position,
                                       float minPosition, float maxPosition, juce::Slider::SliderStyle style,
                                       juce::Slider& slider)
{
    // Each layer covers part of the one before, so the order background, track, thumb has to stay.
    drawLinearSliderBackground (g, x, y, width, height, position, minPosition, maxPosition, style, slider);

    const auto area = Rectangle (x, y, width, height).toFloat();
    g.setColour (slider.findColour (juce::Slider::trackColourId));
    // The position is a pixel coordinate, not a value. In a horizontal area starting at 0, a
    // position of 40 fills the columns 1 to 38. A vertical track runs from the position down to
    // the bottom, as low values lie there.
    g.fillRect ((slider.isHorizontal() ? area.withWidth (position) : area.withTrimmedTop (position)).reduced (1));

    drawLinearSliderThumb (g, x, y, width, height, position, minPosition, maxPosition, style, slider);
}

void ZunLookAndFeel::drawLinearSliderBackground (Graphics& g, int x, int y, int width, int height, float, float, float,
                                                 juce::Slider::SliderStyle, juce::Slider& slider)
{
    g.setColour (slider.findColour (juce::Slider::backgroundColourId));
    g.fillRect (x, y, width, height);
}

void ZunLookAndFeel::drawLinearSliderThumb (Graphics& g, int, int, int width, int height, float position, float, float,
                                            juce::Slider::SliderStyle, juce::Slider& slider)
{
    g.setColour (slider.findColour (juce::Slider::thumbColourId));
    // The thumb is a line one pixel thick just before the position: at 40 a horizontal slider has
    // it in column 39, right after the end of the track.
    if (slider.isHorizontal())
        g.drawVerticalLine (int (position) - 1, 2, float (height));
    else
        g.drawHorizontalLine (int (position) - 1, 2, float (width));
}

juce::Label* ZunLookAndFeel::createSliderTextBox (juce::Slider&)
{
    auto* label = new juce::Label ("sliderLabel");
    label->setFont (FontsCache::GetRobotoFont (FontStyle::semiBold, 10).withPointHeight (10));
    label->setJustificationType (Justification::right);
    // Both grounds are transparent, so the slider shows through the number at rest and while it is
    // being typed.
    label->setColour (juce::Label::backgroundColourId, Colours::transparentBlack);
    label->setColour (juce::Label::backgroundWhenEditingColourId, Colours::transparentBlack);
    label->setColour (juce::Label::textColourId, Colours::white);
    label->setColour (juce::Label::textWhenEditingColourId, Colours::white);
    return label;
}

// ---- Windows, toolbars, property panels and meters

void ZunLookAndFeel::drawTooltip (Graphics& g, const juce::String& text, int width, int height)
{
    DrawFloatingPanel (g, width, height);
    g.setColour (GetColour (MenuLine).brighter (0.7f));
    DrawTooltipText (g, text, width, height);
}

void ZunLookAndFeel::drawDocumentWindowTitleBar (juce::DocumentWindow& window, Graphics& g, int width, int height,
                                                 int spaceX, int spaceWidth, const juce::Image* icon, bool onLeft)
{
    const auto active = window.isActiveWindow(), hasIcon = icon != nullptr && icon->isValid();
    const auto font = FontsCache::GetRobotoFont (FontStyle::bold, 0.65f * float (height));
    const auto iconHeight = int (font.getHeight());
    // The test for a valid icon also protects the division by its height. Multiplying first keeps
    // the integer result exact: at a height of 19, an icon of 32 by 32 becomes 19 wide, plus 4 for
    // spacing.
    const auto iconWidth = hasIcon ? iconHeight * icon->getWidth() / icon->getHeight() + 4 : 0;

    const auto titleWidth = std::min (font.getStringWidth (window.getName()) + iconWidth, spaceWidth);
    // The title is centred in the whole window and then pushed into the free space. In a window
    // 400 wide a title of 100 would start at 150, but if the space begins at 4 and is 120 wide, it
    // moves back to 24.
    const auto wantedX = onLeft ? spaceX : std::max (spaceX, (width - titleWidth) / 2);
    Rectangle title (std::min (wantedX, spaceX + spaceWidth - titleWidth), 0, titleWidth, height);

    if (hasIcon)
    {
        g.setOpacity (active ? 1.0f : 0.6f);
        // removeFromLeft also shortens the title's area, so the text below starts after the icon.
        // The 4 spare pixels end up split between both sides of the picture.
        g.drawImage (*icon, title.removeFromLeft (iconWidth).withSizeKeepingCentre (iconWidth, iconHeight).toFloat(),
                     juce::RectanglePlacement::centred);
    }

    constexpr auto id = juce::DocumentWindow::textColourId;
    g.setColour (window.isColourSpecified (id) ? findColour (id)
                                               : window.getBackgroundColour().contrasting (active ? 0.7f : 0.4f));
    g.setFont (font);
    g.drawText (window.getName(), title, Justification::centredLeft);
}

juce::Button* ZunLookAndFeel::createDocumentWindowButton (int type)
{
    if (type != juce::DocumentWindow::closeButton)
        return LookAndFeel_V2::createDocumentWindowButton (type);

    const auto down = GetPicture ("close-down"), up = GetPicture ("close");
    return new ImageTextButton (0, &down, &up, {});
}

void ZunLookAndFeel::positionDocumentWindowButtons (juce::DocumentWindow&, int x, int y, int width, int height,
                                                    juce::Button* minimise, juce::Button* maximise, juce::Button* close,
                                                    bool onLeft)
{
    constexpr int side = 15, gap = 3;
    // The close button is placed first, at the outer edge. For x 0 and width 200 on the right,
    // close lies at 182, maximise at 164 after an extra gap, and minimise at 149. On the left the
    // order is close, minimise, maximise, with no gap. A null button leaves no hole.
    auto left = onLeft ? x + 4 : x + width - side - gap;
    for (auto* button : { close, onLeft ? minimise : maximise, onLeft ? maximise : minimise })
        if (button != nullptr)
        {
            button->setBounds (left, y + (height - side) / 2, side, side);
            left += onLeft ? side : -side - (button == close ? gap : 0);
        }
}

void ZunLookAndFeel::paintToolbarBackground (Graphics& g, int, int, juce::Toolbar& toolbar)
{
    const auto own = toolbar.findColour (juce::Toolbar::backgroundColourId);
    // The default Colour() stands for "no colour of its own" and falls back to the palette's bar
    // colour.
    g.fillAll (own != Colour() ? own : GetColour (BarBackground));
}

void ZunLookAndFeel::drawPropertyPanelSectionHeader (Graphics& g, const juce::String& name, bool open, int width,
                                                     int height)
{
    const auto side = float (height);
    // At a height of 24 the box is 18 wide with 3 pixels around it, and the name runs from 26 to 4
    // pixels before the right edge.
    drawTreeviewPlusMinusBox (g, Rectangle (side, side).reduced (side / 8), Colours::white, open, false);
    g.setColour (Colours::white);
    g.setFont (FontsCache::GetRobotoFont (FontStyle::bold, 0.7f * side));
    g.drawText (name, height + 2, 0, width - height - 6, height, Justification::centredLeft);
}

void ZunLookAndFeel::drawPropertyComponentLabel (Graphics& g, int, int height, juce::PropertyComponent& component)
{
    const auto content = getPropertyComponentContentPosition (component);
    g.setColour (Colours::white.withAlpha (component.isEnabled() ? 1.0f : 0.6f));
    // The limit of 24 stops the text of tall components from growing with them: at a height of 60
    // the font is still 15.6 high.
    g.setFont (FontsCache::GetRobotoFont (FontStyle::regular, 0.65f * float (std::min (height, 24))));
    g.drawFittedText (component.getName(), content.withX (3).withWidth (content.getX() - 5), Justification::centredLeft,
                      2);
}

void ZunLookAndFeel::drawLevelMeter (Graphics& g, int width, int height, float level)
{
    g.setColour (Colours::black.withAlpha (0.2f));
    g.fillRoundedRectangle (Rectangle (width, height).reduced (1).toFloat(), 3);

    constexpr int segments = 14;
    const auto pitch = float (width - 6) / segments;
    // Levels run from 0 to 1, and 0.5 lights 7 of the 14 segments. Values outside the range do no
    // harm to the loop: they light all segments or none.
    const auto lit = juce::roundToInt (level * segments);
    for (int i = 0; i < segments; ++i)
    {
        g.setColour (i >= lit ? unlit : i == segments - 1 ? Colours::red : Colour (0xff32ff00));
        // Each segment fills the middle 80 percent of its pitch. At a width of 146 the pitch is
        // 10, and the first segment runs from 4 to 12.
        g.fillRect (3 + (float (i) + 0.1f) * pitch, 3.0f, 0.8f * pitch, float (height - 6));
    }
}

// ---- Markers

void ZunLookAndFeel::DrawMarker (Graphics& g, const MarkerComponent& marker, const Colour& colour,
                                 const Rectangle<float>& flagArea, int number)
{
    // Draws a full-height line in whatever colour is current, so the colour has to be set before
    // each use.
    const auto line = [&] (int x) { g.drawVerticalLine (x, 0, float (marker.getHeight())); };
    const auto kind = marker.GetKind();
    const auto x = marker.GetLineX();

    if (kind == MarkerKind::Play || kind == MarkerKind::Line)
    {
        g.setColour (Colours::black);
        line (x - 1);
        line (x + 1);
    }
    else
    {
        g.setColour (Colours::black.withAlpha (0.5f));
        // A flagged marker has a half-transparent shadow on one side only: left of the line for
        // End, right of it for Loop and the like. Start uses column 1 whatever its line position
        // is.
        line (kind == MarkerKind::Start ? 1 : kind == MarkerKind::End ? x - 1 : x + 1);
    }

    FillMarkerFlag (g, flagArea, number, colour, kind);
    // FillMarkerFlag leaves one of its darker shades set, so the colour is set again. The line
    // comes last to lie on top of the flag's edge and the shadows.
    g.setColour (colour);
    line (x);
}

void ZunLookAndFeel::FillMarkerFlag (Graphics& g, const Rectangle<float>& area, int number, const Colour& colour,
                                     MarkerKind kind)
{
    if (kind == MarkerKind::Play || kind == MarkerKind::Line)
        return;

    const auto flag = MakeMarkerFlag (area, kind);
    g.setColour (colour);
    g.fillPath (flag);
    g.setColour (colour.darker (0.2f));
    g.strokePath (flag, juce::PathStrokeType (1));
    if (kind == MarkerKind::Loop || number < 0)
        return;

    // Markers are counted from 0 and shown from 1. A negative number has already returned above
    // and stands for a flag without a number.
    const juce::String text (number + 1);
    // The box gives up one pixel at the right and bottom, so the copy shifted by one pixel still
    // fits the flag.
    const auto box = area.getSmallestIntegerContainer().withTrimmedRight (1).withTrimmedBottom (1);
    g.setFont (GetRobotoFontForStyleFlags (juce::Font::plain, area.getHeight() * 2 / 3));
    // This shifted copy uses the outline colour still set from the stroke, and gives the darker
    // number drawn over it a slight relief.
    g.drawText (text, box.translated (1, 1), Justification::centred, false);
    g.setColour (colour.darker (0.7f));
    g.drawText (text, box, Justification::centred, false);
}

// ---- The squared look

void SquaredScrollbarLookAndFeel::drawScrollbar (Graphics& g, juce::ScrollBar& bar, int, int, int width, int height,
                                                 bool vertical, int thumbStart, int thumbSize, bool, bool)
{
    const auto visible = bar.getLocalBounds().getIntersection ({ width, height });
    // Caps the inset at 4 and lowers it for thin bars, so that some thumb remains. A length of 12
    // or more gives 4, and a length of 9 gives 2.
    const auto inset = [] (int length) { return std::min ((length - 4) / 2, 4); };
    // One pixel less than the bar, with the thumb starting at 1, because the first column or row
    // belongs to the black edge line. A vertical bar 12 wide has a thickness of 11, and after the
    // insets the thumb covers 5 to 8.
    const auto thickness = std::min (visible.getWidth(), visible.getHeight()) - 1;
    const auto thumb =
        vertical ? Rectangle (1, thumbStart, thickness, thumbSize) : Rectangle (thumbStart, 1, thumbSize, thickness);

    g.fillAll (GetColour (ScrollBarTrack));
    g.setColour (GetColour (ControlDark));
    g.fillRoundedRectangle (thumb.reduced (inset (visible.getWidth()), inset (visible.getHeight())).toFloat(), 1);
    g.setColour (Colours::black);
    g.fillRect (vertical ? Rectangle (1, height) : Rectangle (width, 1));
}

void SquaredScrollbarLookAndFeel::drawLinearSlider (Graphics& g, int x, int y, int width, int height, float position,
                                                    float minPosition, float maxPosition,
                                                    juce::Slider::SliderStyle style, juce::Slider& slider)
{
    // Unlike the inherited version this paints no filled track between the two calls; the wedge in
    // the background takes its place.
    drawLinearSliderBackground (g, x, y, width, height, position, minPosition, maxPosition, style, slider);
    drawLinearSliderThumb (g, x, y, width, height, position, minPosition, maxPosition, style, slider);
}

void SquaredScrollbarLookAndFeel::drawLinearSliderBackground (Graphics& g, int x, int y, int width, int height, float,
                                                              float, float, juce::Slider::SliderStyle style,
                                                              juce::Slider& slider)
{
    g.fillAll (slider.findColour (juce::Slider::backgroundColourId));
    // Slider styles other than the two plain linear ones get just the ground, without wedge or
    // edges, and drawLinearSliderThumb adds nothing to them.
    const auto vertical = style == juce::Slider::LinearVertical;
    if (! vertical && style != juce::Slider::LinearHorizontal)
        return;

    const auto area = Rectangle (x, y, width, height).toFloat();
    // The one pixel trimmed keeps the wedge clear of the black edge line on that side.
    const auto wedge = (vertical ? area.withTrimmedLeft (1) : area.withTrimmedTop (1)).reduced (4);
    g.setColour (GetColour (ControlDark).darker (0.5f));
    // The wedge widens towards the high end: to the top of a vertical slider and to the right of a
    // horizontal one.
    FillTriangle (g, vertical ? wedge.getTopLeft() : wedge.getBottomLeft(), wedge.getTopRight(),
                  wedge.getBottomRight());

    g.setColour (Colours::black);
    g.fillRect (0, 0, 1, height);
    g.fillRect (0, 0, width, 1);
}

void SquaredScrollbarLookAndFeel::drawLinearSliderThumb (Graphics& g, int x, int y, int width, int height, float, float,
                                                         float, juce::Slider::SliderStyle style, juce::Slider& slider)
{
    // The thumb is placed by the slider's share of its range, and the position passed in is
    // ignored.
    const auto share = GetShare (slider, slider.getRange().getLength());
    g.setColour (slider.findColour (juce::Slider::backgroundColourId)); // the shadow

    if (style == juce::Slider::LinearVertical)
    {
        // The 9 pixels are the thumb's 8 and the edge line's 1, so the thumb never leaves the
        // slider for shares from 0 to 1. At a height of 109, share 1 puts it at 1 and share 0 at
        // 101, ending at 109.
        const Rectangle<float> thumb (float (x + 5), float (slider.getHeight() - 9) * (1 - share) + 1,
                                      float (width - 6), 8);
        DrawRightTriangle (g, thumb.translated (1, 0), true);
        g.drawVerticalLine (x + 2, thumb.getY(), thumb.getBottom());
        g.setColour (GetColour (ControlDark));
        DrawRightTriangle (g, thumb, true);
    }
    else if (style == juce::Slider::LinearHorizontal)
    {
        // Mirrors the vertical case without turning the share round, as high values lie at the
        // right: at a width of 109 the thumb goes from 1 to 101.
        const Rectangle<float> thumb (float (slider.getWidth() - 9) * share + 1, float (y + 5), 8, float (height - 6));
        DrawDownTriangle (g, thumb.translated (0, 1), true);
        g.drawHorizontalLine (y + 2, thumb.getX(), thumb.getRight());
        g.setColour (GetColour (ControlDark));
        DrawDownTriangle (g, thumb, true);
    }
}
