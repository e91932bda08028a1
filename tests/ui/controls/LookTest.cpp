/*
 * Checks the palette, the fonts, the pictures and the drawing of the look and feel classes by
 * painting into images and reading the pixels back. Most tests call a drawing method directly
 * through Paint, whose ground is transparent, so any pixel with some alpha was put there by the
 * code under test. FindPixels, BoundsOf and GetInk then turn the picture into a rectangle that can
 * be compared. The palette is global and changes when a look is created, so its first state has to
 * be read before any test runs.
 */
#include "ui/Pixels.h"
#include "ui/controls/Colours.h"
#include "ui/controls/Drawing.h"
#include "ui/controls/Fonts.h"
#include "ui/controls/LookAndFeel.h"

#include <gtest/gtest.h>

using juce::Graphics;

namespace
{
// Read while the program's globals are being set up, which is before the first test and so before
// any test creates a look.
const auto greyBeforeAnyLook = ZunColours::GetColour (5);
}

TEST (Palette, TakesItsTintFromTheFirstLook)
{
    EXPECT_EQ (greyBeforeAnyLook.getARGB(), 0xff808080);
    // Creating a look is enough to tint the palette; nothing has to be called on it. Id 5 goes
    // from the neutral 808080 to the bluish 767b80.
    const ZunLookAndFeel look;
    // Ids outside the palette, here 181 and -1, give a fully transparent colour and do not read
    // beyond its end. The first two digits are the alpha, so 22 and 23 are one orange at two
    // strengths.
    for (const auto& [id, argb] : { std::pair (5, 0xff767b80u),
                                    { 9, 0xff1b1d1f },
                                    { 22, 0x26ff9600 },
                                    { 23, 0x0cff9600 },
                                    { 180, 0xffffffff },
                                    { 181, 0 },
                                    { -1, 0 } })
        EXPECT_EQ (ZunColours::GetColour (id).getARGB(), argb) << id;
}

TEST (Fonts, AreFoundByNameAndMadeOnce)
{
    // Names are matched with their case. "bold" is unknown and gets 6, the index of "Medium", just
    // as an empty name does.
    for (const auto& [name, index] :
         { std::pair ("Bold", 1), { "BookItalic", 12 }, { "bold", 6 }, { "Medium", 6 }, { "", 6 } })
        EXPECT_EQ (FontsCache::GetStyleIndex (name), index);

    // Compares typeface pointers, which are equal only if the cache gave out the same object
    // twice. The height is no part of that: sizes 10 and 20 share one face.
    const auto faceOf = [] (const char* family, int style, float height)
    { return FontsCache::GetFont (family, style, height).getTypefacePtr(); };
    // Style 13 lies past "BookItalic", which is 12, and falls back to the regular one.
    EXPECT_EQ (faceOf ("Roboto", 13, 10), faceOf ("Roboto", FontStyle::regular, 20));
    // Families are matched with their case too, so "roboto" is unknown and gives the default
    // family.
    EXPECT_EQ (faceOf ("roboto", 1, 10), faceOf ("", 1, 10));
    EXPECT_NE (faceOf ("Roboto", 1, 10), faceOf ("", 1, 10));
}

TEST (Fonts, TheDefaultFamilyLeavesAirAroundItsCapitals)
{
    const auto ink =
        GetInk (Paint (100, 100,
                       [] (Graphics& g)
                       {
                           g.setFont (FontsCache::GetDefaultFont (FontStyle::regular, 10).withHeight (100));
                           g.drawText ("H", 0, 0, 100, 100, juce::Justification::centred);
                       }));
    // The capital fills only about 45 of the 100 pixels of the font's height, and it sits in the
    // middle of the line.
    EXPECT_NEAR (ink.getHeight(), 45, 2);
    EXPECT_NEAR (ink.getCentreY(), 50, 1);
}

TEST (Drawing, AbbreviatesInTheMiddle)
{
    const auto font = FontsCache::GetRobotoFont (FontStyle::regular, 14);
    const auto text = AbbreviateTextInMiddle ("Oscillator Two Coarse Tune", font, 80);
    // The start and the end of the text both survive and the dots go between them. The false makes
    // the comparison heed upper and lower case.
    EXPECT_TRUE (text.matchesWildcard ("Osc*.*une", false)) << text;
    EXPECT_LE (font.getStringWidth (text), 80);
    // A text that already fits is returned as it is, without dots.
    EXPECT_EQ (AbbreviateTextInMiddle ("Tune", font, 80), "Tune");
}

TEST (Pictures, StaySharpWhenScaled)
{
    const auto bars = Paint (44, 40,
                             [] (Graphics& g)
                             {
                                 g.addTransform (juce::AffineTransform::scale (4));
                                 DrawPicture (g, GetPicture ("menu"), {});
                             });
    // At four times the size, the edge at 2 units falls between rows 7 and 8. One row has the full
    // colour and the next has nothing, where an enlarged bitmap would have blended the two.
    EXPECT_EQ (PixelAt (bars, 20, 7), "ffd2c9b8");
    EXPECT_EQ (PixelAt (bars, 20, 8), "00000000");
    EXPECT_TRUE (GetResourcePicture ("no such picture").isNull());
}

TEST (DesktopLook, LeavesRoomForAComboBoxsArrowOnlyWhereThereIsSome)
{
    ZunLookAndFeel look;
    juce::ComboBox box;
    juce::Label label;
    // At a width of 33 the arrow takes 9 pixels and leaves 24 for the text. At 30 the box is too
    // narrow to share, and the text gets all of it.
    for (const auto& [width, textWidth] : { std::pair (30, 30), { 33, 24 } })
    {
        box.setSize (width, 20);
        look.positionComboBoxText (box, label);
        EXPECT_EQ (label.getWidth(), textWidth);
    }
}

TEST (DesktopLook, SizesATickByItsButton)
{
    struct Look : ZunLookAndFeel
    {
        // Keeps the rectangle it is given and draws nothing, so the layout can be checked apart
        // from the tick's shape.
        void drawTickBox (Graphics&, juce::Component&, float x, float y, float width, float height, bool, bool, bool,
                          bool) override
        {
            tick = { x, y, width, height };
        }
        juce::Rectangle<float> tick;
    } look;
    juce::ToggleButton button;
    button.setSize (60, 10);
    Paint (60, 10, [&] (Graphics& g) { look.drawToggleButton (g, button, false, false); });
    // The height of 10 gives a font of 7.5 and a tick of 7.5 * 1.1 = 8.25. Centred, that leaves
    // (10 - 8.25) / 2 = 0.875 above it.
    EXPECT_EQ (look.tick.toString(), "4 0.875 8.25 8.25");
}

TEST (DesktopLook, DrawsAWindowWithItsBarsAndATable)
{
    struct Menus : juce::MenuBarModel
    {
        juce::StringArray getMenuBarNames() override { return { "File", "Edit" }; }
        juce::PopupMenu getMenuForIndex (int, const juce::String&) override { return {}; }
        void menuItemSelected (int, int) override {}
    } menus;
    ZunLookAndFeel look;
    juce::TableHeaderComponent header;
    header.addColumn ("Name", 1, 100);
    juce::DocumentWindow window ("Title", juce::Colours::black, juce::DocumentWindow::allButtons, false);
    window.setLookAndFeel (&look);
    window.setMenuBar (&menus);
    window.setContentNonOwned (&header, false);
    window.setSize (300, 80);

    const auto bar = window.getTitleBarArea();
    // The numbers are distances from the bar's right edge to each button's left edge. With buttons
    // 15 wide, 18 leaves 3 pixels at the edge, 36 leaves 3 between the first two, and 51 puts the
    // last one right beside its neighbour.
    for (const auto& [button, fromRight] : { std::pair (window.getCloseButton(), 18),
                                             { window.getMaximiseButton(), 36 },
                                             { window.getMinimiseButton(), 51 } })
        EXPECT_EQ (button->getBounds().withY (0), juce::Rectangle (bar.getRight() - fromRight, 0, 15, 15));

    const auto picture = window.createComponentSnapshot (window.getLocalBounds());
    // Cutting off 60 pixels removes the buttons, which reach 51 pixels in, so that the only bright
    // pixels left are the title's. The title must be centred in the window's 300 pixels and not in
    // the space beside the buttons.
    const auto title = FindPixels (picture.getClippedImage (bar.withTrimmedRight (60)),
                                   [] (juce::Colour pixel) { return pixel.getBrightness() > 0.2f; });
    EXPECT_NEAR (bar.getX() + title.getCentreX(), 150, 3);
    EXPECT_EQ (picture.getPixelAt (200, window.getMenuBarComponent()->getY() + 5),
               GetColour (ZunColours::BarBackground));
    // The only column is 100 wide, so x = 200 meets the bare background of the header.
    EXPECT_EQ (picture.getPixelAt (200, header.getY() + 5), ZunColours::TableHeaderBackground);
}

TEST (DesktopLook, LightsAMeterBySegments)
{
    ZunLookAndFeel look;
    const auto meter = [&] (float level)
    { return Paint (146, 12, [&] (Graphics& g) { look.drawLevelMeter (g, 146, 12, level); }); };
    // The rectangle spans all lit segments of that exact colour, gaps included. At full level the
    // red ends at 134 + 8 = 142, which leaves the same 4 pixels on the right as on the left.
    EXPECT_EQ (BoundsOf (meter (0.5f), juce::Colour (0xff32ff00)), "4 3 68 6");
    EXPECT_EQ (BoundsOf (meter (1), juce::Colours::red), "134 3 8 6");
}

TEST (DesktopLook, FillsAButtonThatIsOnAndOutlinesOneThatIsNot)
{
    ZunLookAndFeel look;
    juce::TextButton button;
    button.setSize (40, 20);
    button.setColour (juce::TextButton::textColourOffId, juce::Colours::white);
    // Gives the alpha in the middle of the button, away from its outline. The background colour
    // passed in is transparent, so a fill found here was chosen by the look itself.
    const auto middle = [&] (bool over, bool down)
    {
        return Paint (40, 20, [&] (Graphics& g) { look.drawButtonBackground (g, button, {}, over, down); })
            .getPixelAt (20, 10)
            .getFloatAlpha();
    };

    // At rest there is only the outline, under the mouse a faint fill of a tenth, and when pressed
    // a solid one.
    EXPECT_EQ (middle (false, false), 0);
    EXPECT_NEAR (middle (true, false), 0.1, 0.01);
    EXPECT_EQ (middle (true, true), 1);
}

TEST (DesktopLook, DrawsItsSymbolsWithoutAnyResourceFile)
{
    ZunLookAndFeel look;
    juce::FileBrowserComponent browser (
        juce::FileBrowserComponent::openMode | juce::FileBrowserComponent::canSelectFiles, {}, nullptr, nullptr);
    // Paints a row of 300 pixels into a picture of 40, which keeps the place of the icon and cuts
    // off the columns further right. No icon is passed in, so any ink comes from a symbol that the
    // look draws itself.
    const auto iconOf = [&] (const char* name)
    {
        const auto row = [&] (Graphics& g)
        {
            look.drawFileBrowserRow (g, 300, 22, juce::File ("/").getChildFile (name), name, nullptr, "1 kB", {}, false,
                                     false, 0, *browser.getDisplayComponent());
        };
        return GetInk (Paint (40, 20, row));
    };
    // The ending is recognised in capitals too, while a file of another kind gets no symbol at
    // all.
    EXPECT_FALSE (iconOf ("Track.WAV").isEmpty());
    EXPECT_TRUE (iconOf ("notes.txt").isEmpty());

    const auto ticked = [&] (Graphics& g) {
        look.drawPopupMenuItem (g, { 200, 25 }, false, true, false, true, false, "A", {}, nullptr, nullptr);
    };
    EXPECT_FALSE (GetInk (Paint (30, 25, ticked)).isEmpty());
}

TEST (SquaredLook, InsetsItsThumbAndBearsAnEmptyRange)
{
    SquaredScrollbarLookAndFeel look;
    juce::ScrollBar bar (true);
    bar.setSize (8, 200);
    const auto scrolled =
        Paint (8, 200, [&] (Graphics& g) { look.drawScrollbar (g, bar, 0, 0, 8, 200, true, 50, 40, false, false); });
    // The thumb starts at 50 and is 40 long. An inset of 4 at either end makes it start at 54 with
    // a length of 32, and across the bar it takes 3 of the 8 pixels.
    EXPECT_EQ (BoundsOf (scrolled, GetColour (ZunColours::ControlDark)), "3 54 3 32");

    juce::Slider slider;
    slider.setSize (100, 20);
    // With equal ends, the place of the value within the range would be a division by zero. The
    // thumb must still be drawn, at the left end.
    slider.setRange (0, 0);
    const auto thumb =
        Paint (100, 20,
               [&] (Graphics& g)
               { look.drawLinearSliderThumb (g, 0, 0, 100, 20, 0, 0, 0, juce::Slider::LinearHorizontal, slider); });
    EXPECT_EQ (PixelAt (thumb, 5, 6), "ff525257");
}
