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
constexpr int columnWidth = 136, rowHeight = 24;

/** A piece of a look that no component of its own shows. */
struct Drawing : juce::Component
{
    explicit Drawing (std::function<void (juce::Graphics&)> painter) : draw (std::move (painter)) {}
    void paint (juce::Graphics& g) override { draw (g); }

    std::function<void (juce::Graphics&)> draw;
};

template <class T, class... Arguments>
T& AddCell (Sheet& sheet, const juce::String& caption, Arguments&&... arguments)
{
    return sheet.Add<T> (caption, columnWidth, rowHeight, std::forward<Arguments> (arguments)...);
}

juce::Image DrawPlate (juce::Colour colour)
{
    juce::Image plate (juce::Image::ARGB, columnWidth, rowHeight, true);
    juce::Graphics g (plate);
    g.setColour (colour);
    g.fillRect (plate.getBounds());
    return plate;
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
    for (const auto on : { false, true })
    {
        auto& button = AddCell<ImageTextButton> (sheet, on ? "on" : "Image button", "Reverse", 0, &down, &up, "");
        button.onTextColour = ZunColours::DarkBackground;
        button.offTextColour = ZunColours::ButtonOnBackground;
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
    const auto addComboBox = [&](const juce::String& caption, Style style) -> auto&
    {
        auto& box = AddCell<ExtendedComboBox> (sheet, caption, "box", style, juce::Colours::white,
                                               GetRobotoFontForStyleFlags (juce::Font::bold, 13));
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

    auto& squared = sheet.Keep<SquaredScrollbarLookAndFeel>();
    setUp (AddCell<juce::Slider> (sheet, "Slider of a page", juce::Slider::LinearHorizontal, juce::Slider::NoTextBox))
        .setLookAndFeel (&squared);
    sheet.Add<juce::ScrollBar> ("Scroll bar", columnWidth, squared.getDefaultScrollbarWidth(), false)
        .setCurrentRange (0.2, 0.4);
    AddCell<Drawing> (sheet, "Level meter",
                      [&squared] (auto& g) { squared.drawLevelMeter (g, columnWidth, rowHeight, 0.6f); });
    sheet.Add<TooltipComponent> ("Value tooltip", columnWidth, 18).SetText ("-6.0 dB");
}

void AddPanels (Sheet& sheet, ZunLookAndFeel& look)
{
    constexpr int menuWidth = 2 * columnWidth + Sheet::gap, height = 5 * rowHeight;
    sheet.Add<Drawing> ("Menu: plain, ticked, highlighted, disabled, sub-menu", menuWidth, height,
                        [&look] (juce::Graphics& g)
                        {
                            look.drawPopupMenuBackground (g, menuWidth, height);
                            const char* texts[] { "1/4 bar", "1/2 bar", "1 bar", "2 bars", "Triplets" };
                            for (int row = 0; row < 5; ++row)
                            {
                                const juce::Graphics::ScopedSaveState state (g);
                                g.setOrigin (0, row * rowHeight);
                                g.reduceClipRegion (0, 0, menuWidth, rowHeight);
                                look.drawPopupMenuItem (g, { menuWidth, rowHeight }, false, row != 3, row == 2,
                                                        row == 1, row == 4, texts[row], {}, nullptr, nullptr);
                            }
                        });

    constexpr int numFrames = 33;
    const FilmStripPainter strip (
        std::make_shared<FilmStripMemoryPainter> (DrawKnobStrip (columnWidth, numFrames), numFrames));
    auto& knob = sheet.Add<FilmStripKnobWithReset> ("Film-strip knob", columnWidth, columnWidth, 0, strip, nullptr);
    knob.SetValueAndText ("70 %", 0.7f);
    sheet.Add<FilmStripImage> ("Film-strip image", columnWidth, columnWidth, strip, juce::Colour(), nullptr, false)
        .frame.Set (8);

    auto& alert = sheet.Keep<AlertWindowWhoseStuffYouCanGetAt> ("Save preset", "Give the preset a name and a category.",
                                                                juce::MessageBoxIconType::NoIcon);

    alert.AddTwoTextEditors ("name", "category", "Name", "Category")[0]->setText ("Slow brake");
    alert.addButton ("Save", 1);
    alert.addButton ("Cancel", 0);
    alert.setDropShadowEnabled (false);
    sheet.Place (alert, "Alert");
}
} // namespace

juce::Image DrawKnobStrip (int size, int numFrames)
{
    juce::Image strip (juce::Image::ARGB, size, size * numFrames, true);
    juce::Graphics g (strip);
    for (int frame = 0; frame < numFrames; ++frame)
    {
        const auto body = juce::Rectangle (0, frame * size, size, size).toFloat().reduced (0.1f * float (size));
        const auto angle = GetRotaryArcAngles (false, numFrames > 1 ? frame / (numFrames - 1.0) : 0.5, knobArc).end;
        const auto atRadius = [&] (float share)
        { return body.getCentre().getPointOnCircumference (share * body.getWidth() / 2, angle); };
        g.setColour (ZunColours::ButtonBackground);
        g.fillEllipse (body);
        g.setColour (ZunColours::ButtonOnBackground);
        g.drawLine ({ atRadius (0.4f), atRadius (0.9f) }, 3);
    }
    return strip;
}

void AddDesktopControls (Sheet& sheet)
{
    auto& look = sheet.Keep<ZunLookAndFeel>();
    juce::LookAndFeel::setDefaultLookAndFeel (&look); // as in the editor
    sheet.StartSection ("Desktop", look);
    AddButtons (sheet);
    AddValues (sheet);
    AddPanels (sheet, look);
}
