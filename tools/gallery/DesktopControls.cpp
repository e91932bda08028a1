/*
 * Fills a section of a sheet with the desktop controls, each under a caption and many in several
 * states, and draws the knob strip that the film-strip controls show. AddDesktopControls makes the
 * look and installs it as the default before any control exists, then adds buttons, values and
 * panels in that order. The sheet owns the controls, and it also keeps the looks, models and
 * values that controls merely refer to. States such as hovered, down or ticked are set by hand, so
 * they show without anyone using the control.
 */
#include "Sheet.h"
#include "ui/controls/Alerts.h"
#include "ui/controls/Arcs.h"
#include "ui/controls/Colours.h"
#include "ui/controls/ComboBoxes.h"
#include "ui/controls/FilmStrips.h"
#include "ui/controls/ImageTextButton.h"
#include "ui/controls/LookAndFeel.h"
#include "ui/controls/NumberLabel.h"

namespace
{
// Two columns include the gap between them, so a wide item lines up with two cells side by side.
constexpr int columnWidth = 136, twoColumns = 2 * columnWidth + Sheet::gap, rowHeight = 24;

/** A piece of a look that no component of its own shows. */
struct Drawing : juce::Component
{
    explicit Drawing (std::function<void (juce::Graphics&)> painter) : draw (std::move (painter)) {}
    void paint (juce::Graphics& g) override { draw (g); }

    // Runs at each repaint, so whatever it captures by reference has to live as long as the
    // component.
    std::function<void (juce::Graphics&)> draw;
};

/** The rows of a table. */
struct Presets : juce::TableListBoxModel
{
    // Columns 1 to 3 show the texts at index 0 to 2. The margin's id lies beyond them, and
    // paintCell must skip it or it would read past the end of the row.
    static constexpr int marginColumn = 4;
    static constexpr const char* cells[][3] { { "Slow brake", "Stops", "2 bars" },
                                              { "Power cut", "Stops", "1 bar" },
                                              { "Spin up", "Starts", "1/2 bar" },
                                              { "Hiccup", "Fills", "1/8 bar" } };

    int getNumRows() override { return int (std::size (cells)); }

    void paintRowBackground (juce::Graphics& g, int, int, int, bool selected) override
    {
        if (selected)
            g.fillAll (ZunColours::DarkBackground);
    }

    void paintCell (juce::Graphics& g, int row, int column, int width, int height, bool) override
    {
        g.setColour (ZunColours::ButtonOnBackground);
        g.setFont (GetRobotoFontForStyleFlags (juce::Font::plain, 14));
        if (column != marginColumn)
            g.drawText (cells[row][column - 1], 1, 0, width, height, juce::Justification::left);
    }
};

// Adds a control of the common cell size and returns it, so that the caller can go on to set its
// state.
template <class T, class... Arguments>
T& AddCell (Sheet& sheet, const juce::String& caption, Arguments&&... arguments)
{
    return sheet.Add<T> (caption, columnWidth, rowHeight, std::forward<Arguments> (arguments)...);
}

juce::Image DrawPlate (juce::Colour colour)
{
    return DrawArtwork (columnWidth, rowHeight, [=] (juce::Graphics& g) { g.fillAll (colour); });
}

/** Labels take their colours and font from the page that they stand on. */
void GiveField (juce::Label& label)
{
    label.setColour (juce::Label::textColourId, juce::Colours::white);
    label.setColour (juce::Label::backgroundColourId, ZunColours::PanelBackground);
    label.setFont (GetRobotoFontForStyleFlags (juce::Font::bold, 13));
    label.setJustificationType (juce::Justification::centred);
}

void AddButtons (Sheet& sheet)
{
    AddCell<juce::TextButton> (sheet, "Button", "Save");
    AddCell<juce::TextButton> (sheet, "under the pointer", "Save").setState (juce::Button::buttonOver);
    AddCell<juce::TextButton> (sheet, "down", "Save").setState (juce::Button::buttonDown);
    AddCell<juce::TextButton> (sheet, "on", "Save").setToggleState (true, juce::dontSendNotification);
    AddCell<juce::TextButton> (sheet, "disabled", "Save").setEnabled (false);
    AddCell<juce::ToggleButton> (sheet, "Toggle", "Sync");
    AddCell<juce::ToggleButton> (sheet, "on", "Sync").setToggleState (true, juce::dontSendNotification);
    AddCell<juce::ToggleButton> (sheet, "disabled", "Sync").setEnabled (false);

    const auto down = DrawPlate (ZunColours::ButtonOnBackground), up = DrawPlate (ZunColours::ButtonBackground);
    // The first pass shows the button off under the general caption, the second shows it on.
    for (const auto on : { false, true })
    {
        auto& button = AddCell<ImageTextButton> (sheet, on ? "on" : "Image button", "Reverse", 0, &down, &up, "");
        // The down plate is filled with the colour of the off text, so the text needs another
        // colour to stay readable when on.
        button.onTextColour = ZunColours::DarkBackground;
        button.offTextColour = ZunColours::ButtonOnBackground;
        button.setClickingTogglesState (true);
        button.setToggleState (on, juce::dontSendNotification);
    }

    GiveField (AddCell<EditLabel> (sheet, "Editable label", "label", "Slow brake", 0, ""));
    auto& editor = AddCell<juce::TextEditor> (sheet, "Text editor");
    editor.setFont (GetRobotoFontForStyleFlags (juce::Font::plain, 14));
    editor.setText ("Slow brake");
}

void AddValues (Sheet& sheet)
{
    using Style = ExtendedComboBox::Style;
    // Returns a reference, so that calls chained to it change the box on the sheet.
    const auto addComboBox = [&](const juce::String& caption, Style style) -> auto&
    {
        auto& box = AddCell<ExtendedComboBox> (sheet, caption, "box", style, juce::Colours::white,
                                               GetRobotoFontForStyleFlags (juce::Font::bold, 13));
        // The list gets the ids 1, 2 and 3, and the entry of the sub-menu goes on with 4, as ids
        // must differ within a box. Selecting id 2 therefore shows "1/2 bar".
        box.addItemList ({ "1/4 bar", "1/2 bar", "1 bar" }, 1);
        box.AddItemToSubMenu ("Triplets", "1/3 bar", 4);
        box.setSelectedId (2, juce::dontSendNotification);
        return box;
    };
    addComboBox ("Combo box", Style::standard);
    addComboBox ("simple", Style::simple);
    addComboBox ("outlined", Style::outlined).setColour (juce::Label::outlineColourId, juce::Colours::grey);
    addComboBox ("disabled", Style::standard).setEnabled (false);

    for (const auto enabled : { true, false })
    {
        auto& number = AddCell<EditNumberSlider> (sheet, enabled ? "Number" : "disabled", "number");
        GiveField (number);
        number.SetValue (false, 42.5f);
        number.setEnabled (enabled);
    }

    // Takes and returns the base class, so it serves each kind of slider here, but only members of
    // juce::Slider can be chained to it.
    const auto setUp = [](juce::Slider & slider) -> auto&
    {
        slider.setRange (0, 100, 1);
        slider.setValue (60);
        return slider;
    };
    setUp (AddCell<SliderWithOutline> (sheet, "Bar slider", juce::Slider::LinearBar, juce::Slider::TextBoxLeft))
        .setTextBoxStyle (juce::Slider::TextBoxLeft, false, 32, rowHeight);
    setUp (AddCell<juce::Slider> (sheet, "Slider", juce::Slider::LinearHorizontal, juce::Slider::NoTextBox))
        .setColour (juce::Slider::backgroundColourId, ZunColours::PanelBackground);

    // Kept by the sheet because the slider doesn't own its look, and the level meter below
    // captures it by reference.
    auto& squared = sheet.Keep<SquaredScrollbarLookAndFeel>();
    setUp (AddCell<juce::Slider> (sheet, "Slider of a page", juce::Slider::LinearHorizontal, juce::Slider::NoTextBox))
        .setLookAndFeel (&squared);
    // A horizontal bar as high as the look's default thickness. The range is a start and a size:
    // in the default limits of 0 to 1, the thumb covers 0.2 to 0.6.
    sheet.Add<juce::ScrollBar> ("Scroll bar", columnWidth, squared.getDefaultScrollbarWidth(), false)
        .setCurrentRange (0.2, 0.4);
    AddCell<Drawing> (sheet, "Level meter",
                      [&squared] (auto& g) { squared.drawLevelMeter (g, columnWidth, rowHeight, 0.6f); });
    sheet.Add<TooltipComponent> ("Value tooltip", columnWidth, 18).SetText ("-6.0 dB");
}

// Paints a menu through the look's own methods, as a real one would open in a window of its own.
// The area is expected to start at 0, 0, since only its size is used for the background.
void DrawMenu (juce::Graphics& g, ZunLookAndFeel& look, juce::Rectangle<int> area)
{
    const struct
    {
        const char* text;
        bool enabled, highlighted, ticked, hasSubMenu;
    } items[] {
        { "1/8 bar", true, false, false, false }, { "1/4 bar", true, false, false, false },
        { "1/2 bar", true, false, true, false },  { "1 bar", true, true, false, false },
        { "2 bars", false, false, false, false }, { "Triplets", true, false, false, true },
        { "Dotted", true, false, false, true },
    };

    look.drawPopupMenuBackground (g, area.getWidth(), area.getHeight());
    // Centres the rows: seven of them take 7 * 24 = 168 pixels, so an area 200 high leaves 16
    // above. In a lower area the start is negative and the rows stick out equally at both ends.
    g.setOrigin (0, (area.getHeight() - int (std::size (items)) * rowHeight) / 2);
    for (const auto& item : items)
    {
        // The first false says that the item is no separator; the empty text and the null pointers
        // stand for no shortcut, icon or special text colour.
        look.drawPopupMenuItem (g, area.withHeight (rowHeight), false, item.enabled, item.highlighted, item.ticked,
                                item.hasSubMenu, item.text, {}, nullptr, nullptr);
        // Origins add up, so each item is drawn at the same coordinates, one row further down.
        g.setOrigin (0, rowHeight);
    }
}

void AddFilmStrips (Sheet& sheet)
{
    // An odd number gives the strip a middle frame: 16 of 0 to 32. Frame 8, chosen for the image
    // below, is a quarter of the way.
    constexpr int numFrames = 33;
    const FilmStripPainter strip (
        std::make_shared<FilmStripMemoryPainter> (DrawKnobStrip (columnWidth, numFrames), numFrames));
    auto& knob = sheet.Add<FilmStripKnobWithReset> ("Film-strip knob", columnWidth, columnWidth, 0, strip, nullptr);
    knob.SetValueAndText ("70 %", 0.7f);
    // Rewrites the text whenever the value changes, so 0.256 reads "26 %". The function belongs to
    // the knob, so its reference to the knob can't outlive it.
    knob.onValueChange = [&knob]
    { knob.SetValueAndText (juce::String (juce::roundToInt (100 * knob.getValue())) + " %", float (knob.getValue())); };
    sheet.Add<FilmStripImage> ("Film-strip image", columnWidth, columnWidth, strip, juce::Colour(), nullptr, false)
        .frame.Set (8);
}

void AddTable (Sheet& sheet, int width, int height)
{
    // The table only points to its model, so the sheet keeps that.
    auto& table = sheet.Add<juce::TableListBox> ("Table", width, height, "", &sheet.Keep<Presets>());
    table.setColour (juce::ListBox::backgroundColourId, ZunColours::PanelBackground);
    table.setRowHeight (rowHeight + 2);

    constexpr int indent = 10;
    // Equal width, minimum and maximum fix this column, which indents the texts. It stands first
    // despite having the highest id, as columns appear in the order of adding.
    table.getHeader().addColumn ("", Presets::marginColumn, indent, indent, indent);
    // Whole-number division may leave up to two pixels free: a width of 312 gives three columns of
    // 100.
    for (const auto& [name, id] : { std::pair ("Name", 1), { "Category", 2 }, { "Length", 3 } })
        table.getHeader().addColumn (name, id, (width - indent) / 3);
}

void AddPanels (Sheet& sheet, ZunLookAndFeel& look)
{
    // Made first, because its height sets that of the menu and the table, and its width decides
    // what room the table gets; it is placed last.
    auto& alert = sheet.Keep<AlertWindowWhoseStuffYouCanGetAt> ("Save preset", "Give the preset a name and a category.",
                                                                juce::MessageBoxIconType::NoIcon);
    alert.AddTwoTextEditors ("name", "category", "Name", "Category")[0]->setText ("Slow brake");
    alert.addButton ("Save", 1);
    alert.addButton ("Cancel", 0);

    const juce::Rectangle menu (twoColumns, alert.getHeight());
    // The look is captured by reference, as the sheet keeps it, but the local rectangle by value,
    // because painting happens after this function has returned.
    sheet.Add<Drawing> ("Menu: plain, ticked, highlighted, disabled, sub-menu", menu.getWidth(), menu.getHeight(),
                        [&look, menu] (juce::Graphics& g) { DrawMenu (g, look, menu); });
    AddFilmStrips (sheet);
    // A progress bar reads its value through a reference, so the number has to be kept too.
    sheet.Add<juce::ProgressBar> ("Progress bar", twoColumns, rowHeight, sheet.Keep<double> (0.6));
    // Takes what is left of the row after the gap and the alert, so that the alert still fits
    // beside it. The room has to be asked for after the items above were added.
    AddTable (sheet, sheet.GetRoomInRow() - Sheet::gap - alert.getWidth(), alert.getHeight());

    sheet.Place (alert, "Alert");
    alert.setDropShadowEnabled (false);
}
} // namespace

// Draws the frames of a turning knob from top to bottom in one picture, each a square of the given
// size, with the pointer going from one end of the arc to the other.
juce::Image DrawKnobStrip (int size, int numFrames)
{
    const auto drawFrames = [=] (juce::Graphics& g)
    {
        for (int frame = 0; frame < numFrames; ++frame)
        {
            // Leaves a margin of 9 % on each side, so that a knob keeps clear of the frames above
            // and below: at size 136, the body is about 111.5 wide.
            const auto body = juce::Rectangle (0, frame * size, size, size).toFloat().reduced (0.09f * float (size));
            // The last frame has to reach 1, hence the division by one less than the number: with
            // 33 frames, frame 16 gives 0.5. A single frame shows the middle instead of dividing
            // by zero.
            const auto angle = GetRotaryArcAngles (false, numFrames > 1 ? frame / (numFrames - 1.0) : 0.5, knobArc).end;
            // A point on the pointer's line, at a share of the body's radius from its centre.
            const auto atRadius = [&] (float share)
            { return body.getCentre().getPointOnCircumference (share * body.getWidth() / 2, angle); };
            g.setColour (ZunColours::ButtonBackground);
            g.fillEllipse (body);
            g.setColour (ZunColours::ButtonOnBackground);
            g.drawLine ({ atRadius (0.4f), atRadius (0.9f) }, 3);
        }
    };
    return DrawArtwork (size, size * numFrames, drawFrames);
}

void AddDesktopControls (Sheet& sheet)
{
    auto& look = sheet.Keep<ZunLookAndFeel>();
    // Comes before the controls, as the alert is built outside the sheet and can find this look
    // only as the default. It stays the default after this function, so the sheet has to keep it.
    juce::LookAndFeel::setDefaultLookAndFeel (&look); // as in the editor
    sheet.StartSection ("Desktop", look);
    AddButtons (sheet);
    AddValues (sheet);
    AddPanels (sheet, look);
}
