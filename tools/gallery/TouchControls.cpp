#include "Sheet.h"
#include "ui/touch/BarSliders.h"
#include "ui/touch/ComboBox.h"
#include "ui/touch/EnvelopeOverlay.h"
#include "ui/touch/Faders.h"
#include "ui/touch/MenuOverlay.h"
#include "ui/touch/TextField.h"

namespace
{
using TouchSliderTypes::ScaleTypes;
using Member = EnvelopeMember;

constexpr int narrow = 136, wide = 304; // one and two columns of the sheet

const SliderSetup percent { ScaleTypes::Linear, TouchSliderTypes::PolarityTypes::Unipolar, true, 0, 1, 0, 100 };
const SliderSetup bipolar { ScaleTypes::Linear, TouchSliderTypes::PolarityTypes::Bipolar, true, 0, 1, -50, 50 };

/** A whole page at half its size, which shows the pop-ups that are opened on it. */
struct Screen : juce::Component, OverlaySupport
{
    Screen()
    {
        page.setBounds (touchPageBounds);
        page.setTransform (juce::AffineTransform::scale (0.5f));
        addAndMakeVisible (page);
    }

    void ShowOverlay (juce::Component& overlay, juce::Rectangle<int> bounds, bool = true) override
    {
        overlay.setBounds (bounds);
        page.addAndMakeVisible (overlay);
    }

    void HideOverlay (juce::Component& overlay) override { page.removeChildComponent (&overlay); }
    void paint (juce::Graphics& g) override { g.fillAll (juce::Colours::black); }

    juce::Component page;
};

Screen& AddScreen (Sheet& sheet, const juce::String& caption)
{
    return sheet.Add<Screen> (caption, touchPageBounds.getWidth() / 2, touchPageBounds.getHeight() / 2);
}

template <class T>
T& AddSlider (Sheet& sheet, const juce::String& caption, int width, int height, const SliderSetup& setup, double value)
{
    auto& slider = sheet.Add<T> (caption, width, height, GetNullOverlaySupport(), "MIX", setup);
    slider.SetValue (value);
    return slider;
}

juce::Image DrawBlock (int width, int height, juce::Colour colour)
{
    juce::Image block (juce::Image::ARGB, width, height, true);
    juce::Graphics g (block);
    g.setColour (colour);
    g.fillRoundedRectangle (block.getBounds().toFloat(), 3);
    return block;
}

void AddButtons (Sheet& sheet)
{
    constexpr int height = 64;
    const auto addButton = [&](const char* caption) -> auto&
    {
        return sheet.Add<TouchDrawableButton> (caption, narrow, height, "tick", GetPicture ("tick"),
                                               TouchLookAndFeel::centredAtOwnSize, nullptr);
    };
    addButton ("Button");
    addButton ("down").SetDown (true);
    addButton ("disabled").setEnabled (false);

    const auto addToggle = [&](const char* caption) -> auto&
    {
        return sheet.Add<TouchDrawableToggleButton> (caption, narrow, height, "SYNC", nullptr, false);
    };
    addToggle ("Toggle");
    addToggle ("on").SetValue (true);
    addToggle ("disabled").setEnabled (false);

    for (const auto enabled : { true, false })
    {
        auto& radio = sheet.Add<TouchRadioButton<int>> (enabled ? "Radio button" : "disabled", wide, height, 0,
                                                        RadioHeaderStyle::Lines, "", TouchColours::ButtonOutline);
        for (const auto& [text, place] : { std::pair ("Low", 0), { "Mid", 1 }, { "High", 2 } })
            radio.AddTextButton (text, place, place);
        radio.setEnabled (enabled);
    }

    auto& number = sheet.Add<TouchNumericEditorWithOverlay<int>> (
        "Numeric row", narrow, height, GetNullOverlaySupport(), 0, 127, "ATTACK", NumericHeaderPosition::above,
        NumericSnap::none, NumericFormat::number);
    number.SetValue (64);
}

void AddChoices (Sheet& sheet)
{
    using Style = TouchComboBoxBase::Style;
    constexpr int height = 112;
    const auto addComboBox = [&](const char* caption, Style style) -> auto&
    {
        TouchComboBoxBase::Options options;
        options.style = style;
        auto& box = sheet.Add<TouchComboBox<int>> (caption, wide, height, nullptr, "LENGTH", options);
        for (const auto& [text, index] : { std::pair ("1/2 bar", 0), { "1 bar", 1 }, { "2 bars", 2 } })
            box.AddItem (index, text);
        box.SetValue (1);
        return box;
    };

    sheet.StartRow();
    addComboBox ("Combo box", Style::HeaderUnderlineArrow);
    addComboBox ("on a background", Style::HeaderBackground);
    addComboBox ("header beside", Style::HeaderBeside);
    addComboBox ("without header", Style::UnderlineArrow);
    addComboBox ("disabled", Style::HeaderUnderlineArrow).setEnabled (false);
    sheet
        .Add<TouchNumericEditorSimpleOverlay<float>> ("Numeric editor", wide, height, 0.0f, 10.0f, "TIME",
                                                      NumericFormat::number)
        .SetValue (2.5f);
}

void AddKnobs (Sheet& sheet)
{
    constexpr int height = 160, numFrames = 33;
    const auto addKnob = [&](const char* caption, const SliderSetup& setup, double value) -> auto&
    {
        return AddSlider<TouchKnobWithoutHeader> (sheet, caption, narrow, height, setup, value);
    };

    addKnob ("Knob at its minimum", percent, 0);
    addKnob ("turned up", percent, 0.7);
    addKnob ("bipolar", bipolar, 0.25);
    addKnob ("as a level", { ScaleTypes::SquareLaw }, 0.5);
    addKnob ("while typing", percent, 0.7).ProcessKeypadKey (4);
    auto& focused = addKnob ("focused", percent, 0.7);
    focused.SetHighlightMargins (6, 6, 6, 6);
    sheet.focused = &focused;
    addKnob ("disabled", percent, 0.7).setEnabled (false);
    addKnob ("rotating image", percent, 0.7)
        .SetPainter (
            std::make_unique<TouchKnobRotatingImagePainter> (juce::Image(), DrawKnobStrip (narrow, 1), knobArc, 1.0f));

    const FilmStripPainter strip (
        std::make_shared<FilmStripMemoryPainter> (DrawKnobStrip (narrow, numFrames), numFrames));
    addKnob ("film strip", percent, 0.7)
        .SetPainter (std::make_unique<TouchSliderFilmstripPainter> (strip, false, nullptr));

    const auto thumb = DrawBlock (40, 16, TouchColours::LabelTextLight),
               revealed = DrawBlock (6, 133, TouchColours::SliderValue);
    addKnob ("Track and thumb", percent, 0.7)
        .SetPainter (std::make_unique<TouchSliderTrackAndThumbPainter> (thumb, true));
    addKnob ("thumb only", percent, 0.7).SetPainter (std::make_unique<TouchSliderThumbOnlyPainter> (thumb, true));
    addKnob ("revealing", percent, 0.7)
        .SetPainter (std::make_unique<TouchSliderRevealAndThumbPainter> (thumb, revealed, true,
                                                                         TouchLookAndFeel::RevealType::Normal));
}

void AddBars (Sheet& sheet)
{
    constexpr int height = 104;
    AddSlider<TouchHorizontalBarSlider> (sheet, "Bar slider", wide, height, percent, 0.7);
    AddSlider<TouchHorizontalBarSlider> (sheet, "bipolar", wide, height, bipolar, 0.25);
    AddSlider<TouchHorizontalBarSlider> (sheet, "disabled", wide, height, percent, 0.7).setEnabled (false);
    AddSlider<TouchHorizontalBarMixerPadSlider> (sheet, "Compact bar", wide, height, percent, 0.7);
    AddSlider<TouchHorizontalBarMixerPadSlider> (sheet, "bipolar", wide, height, bipolar, 0.75);
    AddSlider<TouchHorizontalBarMixerPadSlider> (sheet, "disabled", wide, height, percent, 0.7).setEnabled (false);
}

void AddLargeControls (Sheet& sheet)
{
    constexpr int height = 496, width = 216;
    sheet.Add<TouchKnobWithHeaderOverlay> ("Large knob", height, height, "MIX", percent).SetValue (0.7);
    sheet.Add<TouchFaderCapGenericOverlay> ("Fader", width, height, percent).SetValue (0.5);
    sheet.Add<TouchFaderCapMidiOverlay> ("MIDI fader", width, height, percent).SetValue (1);
    sheet.Add<TouchFaderCapVolumeOverlay> ("Volume fader at 0 dB", width, height, SliderSetup { ScaleTypes::SquareLaw })
        .OnDoubleTap();
    sheet
        .Add<TouchFaderThresholdArrowOverlay> ("Threshold", width, height,
                                               SliderSetup { ScaleTypes::SquareLawAttenuating })
        .SetValue (0.5);
    sheet.Add<TouchFaderCapMinimalOverlay> ("Minimal fader", width, height, percent).SetValue (0.5);
    sheet.Add<TouchFaderCapMinimalOverlay> ("as a level, closed", width, height, SliderSetup { ScaleTypes::SquareLaw });

    sheet.Add<TouchHorizontalBarSliderOverlay> ("Large bar", 640, 210, "MIX", percent).SetValue (0.7);
    sheet.Add<TouchHorizontalBarSliderOverlay> ("bipolar", 640, 210, "BALANCE", bipolar).SetValue (0.25);
    sheet.Add<TouchHorizontalBarSliderOverlay> ("filled to its end", 640, 210, "LOW CUT", percent, true).SetValue (0.3);
}

EnvelopeValues& KeepEnvelopeValues (Sheet& sheet)
{
    auto& values = sheet.Keep<EnvelopeValues>();
    for (auto& value : values)
        value.Set (0.7f);
    for (const auto member :
         { Member::sustain, Member::fade, Member::pitchLevel1, Member::pitchLevel3, Member::pitchLevel5 })
        values[member].Set (0.35f);
    values[Member::pitchLevel2].Set (0.95f);
    return values;
}

/** The colours that a page would give it. */
void Dress (TouchEnvelope& envelope)
{
    envelope.fillColour = envelope.highlightColour = envelope.lineColour.withAlpha (0.15f);
    envelope.SetHandleFillColour (TouchColours::ButtonDownFill);
    envelope.SetHandleTextColour (TouchColours::ButtonDownText);
}

void AddEnvelopes (Sheet& sheet)
{
    const auto names = Names (EnvelopeType());
    for (size_t type = 0; type < names.size(); ++type)
    {
        auto& envelope = sheet.Add<TouchEnvelope> (names[type], 371, 200, EnvelopeType (type),
                                                   TouchEnvelope::Style::WithoutHeader, "", 0.0f, 10.0f);
        envelope.SetHandleWidth (36);
        envelope.SetHandleHeight (22);
        Dress (envelope);
        envelope.ConnectValues (KeepEnvelopeValues (sheet));
    }
}

void AddEnvelopeDetails (Sheet& sheet)
{
    constexpr int height = 240;
    auto& envelope = sheet.Add<TouchEnvelope> ("With a header", 774, height, EnvelopeType::ADSR,
                                               TouchEnvelope::Style::WithHeader, "FILTER", 0.0f, 18.0f);
    Dress (envelope);
    envelope.ConnectValues (KeepEnvelopeValues (sheet));

    using Face = TouchEnvelopeHandleImageComponent;
    for (const auto shape : { Face::circular, Face::square })
    {
        auto& face = sheet.Add<TouchEnvelopeHandleHighlightImageComponent> (
            shape == Face::square ? "square" : "A handle under the finger", 371, height, "D1", 32.0f);
        face.shape = shape;
        face.setBounds (face.getBounds().withSizeKeepingCentre (narrow, narrow));
    }
}

void AddPages (Sheet& sheet)
{
    for (const auto type : { EnvelopeType::AD, EnvelopeType::DADDSR, EnvelopeType::Pitch })
    {
        auto& screen = AddScreen (sheet, juce::String ("Envelope overlay, ") + Names (type)[size_t (type)]);
        auto& overlay = sheet.Keep<TouchEnvelopeOverlay> (screen, "Amp Envelope", type, 0.0f);
        Dress (overlay.envelope);
        overlay.BindValues (KeepEnvelopeValues (sheet));
        overlay.SetTypeSelectorVisible (type == EnvelopeType::AD);
        screen.ShowOverlay (overlay, touchPageBounds);
    }

    auto& row = sheet.Keep<TouchNumericEditorWithOverlay<int>> (AddScreen (sheet, "Typing a number"), 0, 127, "Attack",
                                                                NumericHeaderPosition::above, NumericSnap::none,
                                                                NumericFormat::number);
    row.ProcessKeypadKey (6);
    row.ProcessKeypadKey (4);

    auto& typing = AddScreen (sheet, "Typing a name");
    auto& keyboard = sheet.Keep<TouchAlphaNumericKeyboard>();
    auto& field = sheet.Keep<TextEditField> (keyboard);
    typing.ShowOverlay (sheet.Keep<TouchOverlayTitlebar> ("Rename"), { 1280, TouchOverlay::titlebarHeight });
    typing.ShowOverlay (field, { 26, 200, 1228, 90 });
    typing.ShowOverlay (keyboard, { 0, 380, 1280, 420 });
    field.setText ("Slow brake");

    const auto menu = std::make_shared<Menu> ("Length");
    for (const auto& [text, id] : { std::pair ("1/4 bar", 1), { "1/2 bar", 2 }, { "1 bar", 3 }, { "2 bars", 4 } })
        menu->root->AddItem (id, text, id != 4);
    menu->root->AddSubMenu ("Triplets", true)->AddItem (5, "1/3 bar", true);
    menu->selectedId.Set (2);

    auto& choosing = AddScreen (sheet, "Menu");
    auto& overlay = sheet.Keep<TouchMenuOverlay>();
    overlay.SetMenu (menu);
    choosing.ShowOverlay (overlay, touchPageBounds);
}
} // namespace

void AddTouchControls (Sheet& sheet)
{
    auto& look = TouchLookAndFeel::GetSharedInstance();
    sheet.StartSection ("Touch: buttons and choices", look);
    AddButtons (sheet);
    AddChoices (sheet);
    sheet.StartSection ("Touch: knobs and sliders", look);
    AddKnobs (sheet);
    AddBars (sheet);
    sheet.StartSection ("Touch: controls of pop-ups", look);
    AddLargeControls (sheet);
    sheet.StartSection ("Touch: envelopes", look);
    AddEnvelopes (sheet);
    AddEnvelopeDetails (sheet);
    sheet.StartSection ("Touch: whole pages, at half their size", look);
    AddPages (sheet);
}
