/*
 * Fills the touch part of the sheet. AddTouchControls opens the sections and hands each to helpers
 * that add a specimen, then set its value and state, so the order of calls is the order on the
 * sheet. Combo boxes, numeric rows, small knobs and bars share one PopUps layer, while the
 * specimens of whole pages get a Screen each and show their pop-ups inside it. The sheet owns what
 * Add and Keep make; the helpers pass on references, which hold as long as the sheet does.
 */
#include "PopUps.h"
#include "Sheet.h"
#include "ui/touch/TextField.h"
#include "ui/touch/envelope/EnvelopeOverlay.h"
#include "ui/touch/knobs/BarSliders.h"
#include "ui/touch/knobs/Faders.h"

namespace
{
using TouchSliderTypes::ScaleTypes;
using Member = EnvelopeMember;

// Two narrow cells and the gap between them make a wide one: 2 * 136 + 32 = 304.
constexpr int narrow = 136, wide = 304; // one and two columns of the sheet
constexpr int tall = 136;               // room for a header above a value
// Five take 5 * 371 + 4 * 32 = 1983 of the 1984 pixels between the margins, so 372 would push the
// fifth to the next row.
constexpr int envelopeWidth = 371;      // five to a row

const SliderSetup percent { ScaleTypes::Linear, TouchSliderTypes::PolarityTypes::Unipolar, true, 0, 1, 0, 100 };
const SliderSetup bipolar { ScaleTypes::Linear, TouchSliderTypes::PolarityTypes::Bipolar, true, 0, 1, -50, 50 };

struct Black : juce::Component
{
    void paint (juce::Graphics& g) override { g.fillAll (juce::Colours::black); }
};

/** A whole page at half its size, which shows the pop-ups that are opened on it. */
struct Screen : juce::Component, OverlaySupport
{
    Screen()
    {
        page.setBounds (touchPageBounds);
        // Parts keep the coordinates of the full page and the transform halves them, so one that
        // is 1280 wide covers 640 here.
        page.setTransform (juce::AffineTransform::scale (0.5f));
        addAndMakeVisible (page);
    }

    void Put (juce::Component& part, juce::Rectangle<int> bounds)
    {
        part.setBounds (bounds);
        page.addAndMakeVisible (part);
    }

    void ShowOverlay (juce::Component& overlay, juce::Rectangle<int> bounds, bool) override
    {
        // The backdrop goes in first, to lie over the page's earlier parts and under the overlay.
        Put (backdrop, touchPageBounds);
        Put (overlay, bounds);
    }

    void HideOverlay (juce::Component& overlay) override
    {
        page.removeChildComponent (&overlay);
        page.removeChildComponent (&backdrop);
    }

    Black page, backdrop;
};

Screen& AddScreen (Sheet& sheet, const juce::String& caption)
{
    // Add takes the card's padding off this size, so a page needs cardPadding 0, which
    // StartSection sets, or its edges are cut off.
    return sheet.Add<Screen> (caption, touchPageBounds.getWidth() / 2, touchPageBounds.getHeight() / 2);
}

/** So that a drag moves it smoothly. */
template <class T>
T& SetUp (T& slider, double value)
{
    slider.SetIncrement (0.01);
    slider.SetValue (value);
    return slider;
}

// Works for controls whose constructor takes the pop-ups, a title and a setup in this order. The
// slider comes back by reference so that a caller can add a state, as in setEnabled (false).
template <class T>
T& AddSlider (Sheet& sheet, PopUps& popUps, const juce::String& caption, int width, int height,
              const SliderSetup& setup, double value)
{
    return SetUp (sheet.Add<T> (caption, width, height, popUps, "MIX", setup), value);
}

juce::Image DrawBlock (int width, int height, juce::Colour colour)
{
    // DrawArtwork calls the lambda twice and scales the graphics itself, so the drawing stays in
    // single-size units: a block of 40 by 16 also gets a twin of 80 by 32.
    return DrawArtwork (width, height,
                        [=] (juce::Graphics& g)
                        {
                            g.setColour (colour);
                            g.fillRoundedRectangle (juce::Rectangle (width, height).toFloat(), 3);
                        });
}

void AddButtons (Sheet& sheet)
{
    constexpr int height = 96;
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

    const auto addRadio = [&](const char* caption, RadioHeaderStyle style) -> auto&
    {
        auto& radio =
            sheet.Add<TouchRadioButton<int>> (caption, wide, height, 0, style, "", TouchColours::ButtonOutline);
        // The first entry names the pair type and the braces after it take it over; without
        // std::pair there the list would have no type.
        for (const auto& [text, place] : { std::pair ("Low", 0), { "Mid", 1 }, { "High", 2 } })
            radio.AddTextButton (text, place, place);
        return radio;
    };
    addRadio ("Radio button", RadioHeaderStyle::Lines);
    addRadio ("without lines", RadioHeaderStyle::Plain).SetValue (1);
    addRadio ("disabled", RadioHeaderStyle::Lines).setEnabled (false);
}

void AddComboBoxes (Sheet& sheet, PopUps& popUps)
{
    using Style = TouchComboBoxBase::Style;
    const auto addComboBox = [&](const char* caption, Style style, int height) -> auto&
    {
        TouchComboBoxBase::Options options;
        options.style = style;
        options.showsItemNumber = style == Style::Numbered;
        auto& box = sheet.Add<TouchComboBox<int>> (caption, wide, height, &popUps, "LENGTH", options);
        // The pair holds the text before the index, and AddItem takes them the other way round.
        // SetValue (1) then finds its item, "1 bar", already there.
        for (const auto& [text, index] : { std::pair ("1/2 bar", 0), { "1 bar", 1 }, { "2 bars", 2 } })
            box.AddItem (index, text);
        box.SetValue (1);
        return box;
    };

    addComboBox ("Combo box with a header", Style::Header, tall);
    addComboBox ("underlined", Style::HeaderUnderline, tall);
    addComboBox ("with line and arrow", Style::HeaderUnderlineArrow, tall);
    addComboBox ("with an arrow", Style::HeaderArrow, tall);
    addComboBox ("on a background", Style::HeaderBackground, tall);
    addComboBox ("header beside", Style::HeaderBeside, tall);

    constexpr int low = 96;
    addComboBox ("Combo box without a header", Style::Plain, low);
    addComboBox ("underlined", Style::Underline, low);
    addComboBox ("with line and arrow", Style::UnderlineArrow, low);
    addComboBox ("with an arrow", Style::Arrow, low);
    addComboBox ("on a background", Style::Background, low);
    addComboBox ("numbered", Style::Numbered, low);

    addComboBox ("Combo box, value only", Style::ValueOnly, tall);
    addComboBox ("while typing", Style::HeaderUnderlineArrow, tall).ProcessKeypadKey (3);
    addComboBox ("disabled", Style::HeaderUnderlineArrow, tall).setEnabled (false);
}

void AddNumbers (Sheet& sheet, PopUps& popUps)
{
    for (const auto enabled : { true, false })
    {
        auto& row = sheet.Add<TouchNumericEditorWithOverlay<int>> (
            enabled ? "Numeric row" : "disabled", narrow, tall, popUps, 0, 127, "ATTACK", NumericHeaderPosition::above,
            NumericSnap::none, NumericFormat::number);
        row.titleLabel.setJustificationType (juce::Justification::centred);
        row.valueLabel.setJustificationType (juce::Justification::centred);
        row.SetValue (64);
        row.setEnabled (enabled);
    }

    auto& editor = sheet.Add<TouchNumericEditorSimpleOverlay<float>> ("Numeric editor", 2 * wide + Sheet::gap, tall,
                                                                      0.0f, 10.0f, "TIME", NumericFormat::number);
    editor.suffix = " s";
    editor.SetValue (2.5f);
    editor.valueLabel.setJustificationType (juce::Justification::centred);
    editor.headerLabel.setJustificationType (juce::Justification::centred);
    // withLeft moves the left edge and keeps the right one, so the label grows to start at the
    // editor's edge and the text is centred over the wider area.
    editor.headerLabel.setBounds (editor.headerLabel.getBounds().withLeft (0));
}

void AddKnobs (Sheet& sheet, PopUps& popUps)
{
    constexpr int height = 160, numFrames = 33;
    const auto addKnob = [&](const char* caption, const SliderSetup& setup, double value) -> auto&
    {
        return AddSlider<TouchKnobWithoutHeader> (sheet, popUps, caption, narrow, height, setup, value);
    };

    addKnob ("Knob at its minimum", percent, 0);
    addKnob ("turned up", percent, 0.7);
    addKnob ("bipolar", bipolar, 0.25);
    addKnob ("as a level", { ScaleTypes::SquareLaw }, 0.5);
    addKnob ("while typing", percent, 0.7).ProcessKeypadKey (4);
    auto& focused = addKnob ("focused", percent, 0.7);
    focused.SetHighlightMargins (6, 6, 6, 6);
    // Gallery::OnSettled gives the focus to this specimen. The pointer starts as null and nothing
    // else here sets it, so this line has to run before the sheet settles.
    sheet.focused = &focused;
    addKnob ("disabled", percent, 0.7).setEnabled (false);
    addKnob ("rotating image", percent, 0.7)
        .SetPainter (
            std::make_unique<TouchKnobRotatingImagePainter> (juce::Image(), DrawKnobStrip (narrow, 1), knobArc, 1.0f));

    // The picture and its painter must agree on the number of frames, so both take numFrames.
    const FilmStripPainter strip (
        std::make_shared<FilmStripMemoryPainter> (DrawKnobStrip (narrow, numFrames), numFrames));
    addKnob ("film strip", percent, 0.7)
        .SetPainter (std::make_unique<TouchSliderFilmstripPainter> (strip, false, nullptr));

    const auto thumb = DrawBlock (40, 16, TouchColours::LabelTextLight),
               revealed = DrawBlock (6, 117, TouchColours::SliderValue);
    addKnob ("Track and thumb", percent, 0.7)
        .SetPainter (std::make_unique<TouchSliderTrackAndThumbPainter> (thumb, true));
    addKnob ("thumb only", percent, 0.7).SetPainter (std::make_unique<TouchSliderThumbOnlyPainter> (thumb, true));
    addKnob ("revealing", percent, 0.7)
        .SetPainter (std::make_unique<TouchSliderRevealAndThumbPainter> (thumb, revealed, true,
                                                                         TouchLookAndFeel::RevealType::Normal));
}

void AddBars (Sheet& sheet, PopUps& popUps)
{
    constexpr int height = 104;
    AddSlider<TouchHorizontalBarSlider> (sheet, popUps, "Bar slider", wide, height, percent, 0.7);
    AddSlider<TouchHorizontalBarSlider> (sheet, popUps, "bipolar", wide, height, bipolar, 0.25);
    AddSlider<TouchHorizontalBarSlider> (sheet, popUps, "disabled", wide, height, percent, 0.7).setEnabled (false);
    AddSlider<TouchHorizontalBarMixerPadSlider> (sheet, popUps, "Compact bar", wide, height, percent, 0.7);
    AddSlider<TouchHorizontalBarMixerPadSlider> (sheet, popUps, "bipolar", wide, height, bipolar, 0.75);
    AddSlider<TouchHorizontalBarMixerPadSlider> (sheet, popUps, "disabled", wide, height, percent, 0.7)
        .setEnabled (false);
}

void AddLargeControls (Sheet& sheet)
{
    // The knob and the six faders fill a row exactly: 496 + 6 * 216 + 6 * 32 = 1984. The three
    // bars below do so too, with 3 * 640 + 2 * 32. One pixel more and the last moves to the next
    // row.
    constexpr int size = 496, width = 216;
    SetUp (sheet.Add<TouchKnobWithHeaderOverlay> ("Large knob", size, size, "MIX", percent), 0.7);

    const SliderSetup level { ScaleTypes::SquareLaw }, threshold { ScaleTypes::SquareLawAttenuating };
    // The knob above stands without a card. From here the padding is part of the size given, so a
    // fader of 216 by 496 is itself 192 by 472.
    sheet.cardPadding = 12;
    SetUp (sheet.Add<TouchFaderCapGenericOverlay> ("Fader", width, size, percent), 0.5);
    SetUp (sheet.Add<TouchFaderCapMidiOverlay> ("MIDI fader", width, size, percent), 1);
    // SetUp leaves the fader at 0; the double tap then brings it to the level that the caption
    // names.
    SetUp (sheet.Add<TouchFaderCapVolumeOverlay> ("Volume fader at 0 dB", width, size, level), 0).OnDoubleTap();
    SetUp (sheet.Add<TouchFaderThresholdArrowOverlay> ("Threshold", width, size, threshold), 0.5);
    SetUp (sheet.Add<TouchFaderCapMinimalOverlay> ("Minimal fader", width, size, percent), 0.5);
    SetUp (sheet.Add<TouchFaderCapMinimalOverlay> ("as a level, closed", width, size, level), 0);

    using Bar = TouchHorizontalBarSliderOverlay;
    SetUp (sheet.Add<Bar> ("Large bar", 640, 234, "MIX", percent), 0.7);
    SetUp (sheet.Add<Bar> ("bipolar", 640, 234, "BALANCE", bipolar), 0.3);
    SetUp (sheet.Add<Bar> ("filled to its end", 640, 234, "LOW CUT", percent, true), 0.3);
}

EnvelopeValues& KeepEnvelopeValues (Sheet& sheet)
{
    // Each call makes a new set, so that dragging a handle of one envelope leaves the others
    // alone.
    auto& values = sheet.Keep<EnvelopeValues>();
    for (auto& value : values)
        value.Set (0.7f);
    // These exceptions must follow the loop, which would otherwise set them back to 0.7.
    for (const auto member :
         { Member::sustain, Member::fade, Member::pitchLevel1, Member::pitchLevel3, Member::pitchLevel5 })
        values[member].Set (0.35f);
    values[Member::pitchLevel2].Set (0.95f);
    return values;
}

/** The colours that a page would give it. */
void Dress (TouchEnvelope& envelope)
{
    // Both fills take the line's colour at 15 % opacity; lineColour itself stays as it is.
    envelope.fillColour = envelope.highlightColour = envelope.lineColour.withAlpha (0.15f);
    envelope.SetHandleFillColour (TouchColours::ButtonDownFill);
    envelope.SetHandleTextColour (TouchColours::ButtonDownText);
}

void AddEnvelopes (Sheet& sheet)
{
    // The argument just picks the overload. An index into the names is turned into a type below,
    // which needs the enumerators to count up from 0 without gaps.
    const auto names = Names (EnvelopeType());
    for (size_t type = 0; type < names.size(); ++type)
    {
        auto& envelope = sheet.Add<TouchEnvelope> (names[type], envelopeWidth, 200, EnvelopeType (type),
                                                   TouchEnvelope::Style::WithoutHeader, "", 0.0f, 10.0f);
        envelope.SetHandleWidth (36);
        envelope.SetHandleHeight (22);
        Dress (envelope);
        envelope.ConnectValues (KeepEnvelopeValues (sheet));
    }
}

void AddEnvelopeDetails (Sheet& sheet)
{
    constexpr int height = 280;
    auto& envelope =
        sheet.Add<TouchEnvelope> ("With a header", 2 * envelopeWidth + Sheet::gap, height, EnvelopeType::ADSR,
                                  TouchEnvelope::Style::WithHeader, "FILTER", 0.0f, 18.0f);
    Dress (envelope);
    envelope.ConnectValues (KeepEnvelopeValues (sheet));

    auto& squared = sheet.Add<TouchEnvelope> ("With square handles", envelopeWidth, height, EnvelopeType::ADSR,
                                              TouchEnvelope::Style::WithHeader, "AMP", 0.0f, 14.0f);
    Dress (squared);
    squared.SetHandleWidth (44);
    squared.SetHandleHeight (26);
    squared.SetHandleShape (TouchEnvelope::HandleShape::Square);
    squared.SetForceHideShapeHandles (true);
    squared.ConnectValues (KeepEnvelopeValues (sheet));

    using Face = TouchEnvelopeHandleImageComponent;
    sheet.cardPadding = 16;
    for (const auto shape : { Face::circular, Face::square })
    {
        auto& face = sheet.Add<TouchEnvelopeHandleHighlightImageComponent> (
            shape == Face::square ? "square" : "A handle under the finger", envelopeWidth, height, "D1", 32.0f);
        face.shape = shape;
        // Add has already laid out the card for the whole cell. The face shrinks around its centre
        // from 339 by 248 to 136 by 136, and Sheet::AlignRow, which reads the present height,
        // leaves it in the middle.
        face.setBounds (face.getBounds().withSizeKeepingCentre (narrow, narrow));
    }
}

void AddPages (Sheet& sheet)
{
    for (const auto type : { EnvelopeType::AD, EnvelopeType::DADDSR, EnvelopeType::Pitch })
    {
        auto& screen = AddScreen (sheet, juce::String ("Envelope overlay, ") + Names (type)[size_t (type)]);
        // The overlay is given its own screen for its pop-ups, so they open on this page at half
        // size and not over the sheet.
        auto& overlay = sheet.Keep<TouchEnvelopeOverlay> (screen, "Amp Envelope", type, 0.0f);
        Dress (overlay.envelope);
        overlay.BindValues (KeepEnvelopeValues (sheet));
        overlay.SetTypeSelectorVisible (type == EnvelopeType::AD);
        screen.Put (overlay, touchPageBounds);
    }

    auto& counting = AddScreen (sheet, "Typing a number");
    auto& row = sheet.Keep<TouchNumericEditorWithOverlay<int>> (
        counting, 0, 127, "Attack", NumericHeaderPosition::above, NumericSnap::none, NumericFormat::number);
    counting.Put (row, touchPageBounds.withSizeKeepingCentre (110, 79));
    row.ProcessKeypadKey (6);
    row.ProcessKeypadKey (4);

    auto& typing = AddScreen (sheet, "Typing a name");
    // The field refers to the keyboard, so the keyboard is kept first: the sheet destroys what it
    // keeps in reverse order.
    auto& keyboard = sheet.Keep<TouchAlphaNumericKeyboard>();
    auto& field = sheet.Keep<TextEditField> (keyboard);
    typing.Put (sheet.Keep<TouchOverlayTitlebar> ("Rename"), { 1280, TouchOverlay::titlebarHeight });
    typing.Put (field, { 26, 200, 1228, 90 });
    typing.Put (keyboard, { 0, 380, 1280, 420 });
    field.setText ("Slow brake");

    const auto menu = std::make_shared<Menu> ("Length");
    // id != 4 is false for "2 bars" alone, so that the menu shows one item in the other state.
    for (const auto& [text, id] : { std::pair ("1/4 bar", 1), { "1/2 bar", 2 }, { "1 bar", 3 }, { "2 bars", 4 } })
        menu->root->AddItem (id, text, id != 4);
    menu->root->AddSubMenu ("Triplets", true)->AddItem (5, "1/3 bar", true);
    menu->selectedId.Set (2);

    auto& choosing = AddScreen (sheet, "Menu");
    auto& overlay = sheet.Keep<TouchMenuOverlay>();
    // The menu goes straight into an overlay of this page rather than through PopUps::ShowMenu, so
    // it stays open on the sheet.
    overlay.SetMenu (menu);
    choosing.Put (overlay, touchPageBounds);
}
} // namespace

void AddTouchControls (Sheet& sheet)
{
    auto& look = TouchLookAndFeel::GetSharedInstance();
    // Kept before the controls that refer to it, and so destroyed after them. Its constructor
    // makes it a child of the sheet.
    auto& popUps = sheet.Keep<PopUps> (sheet);
    // Sheet::Place gives specimens their look, but this layer never goes through Place.
    popUps.setLookAndFeel (&look);

    sheet.StartSection ("Touch: buttons and choices", look);
    // Has to follow StartSection, which resets it to 0. A cell of 136 by 96 now holds a control of
    // 104 by 64.
    sheet.cardPadding = 16;
    AddButtons (sheet);
    AddComboBoxes (sheet, popUps);
    AddNumbers (sheet, popUps);
    sheet.StartSection ("Touch: knobs and sliders", look);
    AddKnobs (sheet, popUps);
    AddBars (sheet, popUps);
    sheet.StartSection ("Touch: controls of pop-ups", look);
    AddLargeControls (sheet);
    sheet.StartSection ("Touch: envelopes", look);
    AddEnvelopes (sheet);
    AddEnvelopeDetails (sheet);
    sheet.StartSection ("Touch: whole pages, at half their size", look);
    AddPages (sheet);
}
