/*
 * Provides two number controls: a label that is dragged, typed into or reset, and a framed bar
 * slider. In EditNumberSlider each of these ways ends in SetValue, which limits the number,
 * rewrites the text and tells the listeners if asked to. SliderWithOutline leaves dragging to
 * juce::Slider, but passes on only gestures that began with a plain press without Alt.
 */
#include "ui/controls/NumberLabel.h"

#include "ui/controls/Colours.h"
#include "ui/controls/Fonts.h"
#include "ui/controls/MouseActions.h"

#include <iomanip>
#include <sstream>

namespace
{
/** Unlike `std::clamp`, this bears a range whose ends are the wrong way round. */
float Limit (float value, float low, float high) { return value < low ? low : std::min (value, high); }
} // namespace

EditNumberSlider::EditNumberSlider (const juce::String& name) : juce::Label (name)
{
    // A click opens the editor, and losing the focus discards what was typed, so only the return
    // key commits it.
    setEditable (true, true, true);
    setFont (GetRobotoFontForStyleFlags (juce::Font::bold, 13));
    setRepaintsOnMouseActivity (true);
    EditNumberSlider::UpdateText();
    EditNumberSlider::enablementChanged();
}

void EditNumberSlider::SetRange (float newMinimum, float newMaximum, float newSensitivity)
{
    // The drag limits are reset as well, so a narrower drag range has to be set after this call.
    minimum = dragMinimum = newMinimum;
    maximum = dragMaximum = newMaximum;
    sensitivity = newSensitivity;
    // Brings the current value into the new range without telling the listeners.
    SetValue (false, value);
}

void EditNumberSlider::SetValue (bool notify, float newValue)
{
    // The comparison uses the limited value: at a maximum of 100, a request for 120 changes
    // nothing and sends no notice.
    const auto previous = std::exchange (value, Limit (newValue, minimum, maximum));
    UpdateText();
    if (notify && value != previous)
        Notify (&EditNumberSliderListener::OnEditNumberSliderValueChanged, this);
}

void EditNumberSlider::UpdateText()
{
    setText (formatter ? formatter (value) : FormatValue(), juce::dontSendNotification);
}

juce::String EditNumberSlider::FormatValue() const
{
    auto shown = value / float (displayDivisor);
    // The value is then an exponent of two: 3 is shown as 8.
    if (logarithmic)
        shown = std::exp2 (shown);

    std::ostringstream stream;
    // Keeps the decimal point a point whatever the global locale, as zeroText expects.
    stream.imbue (std::locale::classic());
    // Truncation comes before rounding: without decimals, 2.9 reads 2 with integerDisplay and 3
    // without it.
    stream << std::fixed << std::setprecision (decimals) << (integerDisplay ? std::trunc (shown) : shown);

    const juce::String text (stream.str());
    // Compares text, not the number: with one decimal, 0.04 also reads 0.0 and is replaced. With
    // two decimals zero reads 0.00, which the default zeroText does not match.
    return text == zeroText ? zeroReplacementText : text;
}

juce::TextEditor* EditNumberSlider::createEditorComponent()
{
    auto* textEditor = juce::Label::createEditorComponent();
    setBufferedToImage (false); // asked for a font, the look buffers the label: a scaled editor would blur its number
    textEditor->setInputRestrictions (maxTextLength, decimals > 0 ? "-0123456789." : "-0123456789");
    textEditor->applyFontToAllText (getFont());
    return textEditor;
}

void EditNumberSlider::textEditorReturnKeyPressed (juce::TextEditor& textEditor)
{
    // Read before the base class closes the editor. Text that is no number counts as 0, whose
    // logarithm is minus infinity and ends up at the minimum.
    auto typed = float (displayDivisor) * textEditor.getText().getFloatValue();
    if (logarithmic)
        typed = std::log2 (typed);

    juce::Label::textEditorReturnKeyPressed (textEditor);
    // Comes after the base class has put the raw text into the label, so that the formatted number
    // replaces it.
    SetValue (true, std::isnan (typed) ? value : typed); // a negative number has no logarithm
}

void EditNumberSlider::mouseDown (const juce::MouseEvent& event)
{
    if (! isEnabled() || ! IsPlainPress (event))
        return;

    if (event.mods.isAltDown())
        SetValue (true, defaultValue);

    // Taken after the reset by Alt, so a drag that follows starts from the default value.
    dragStartValue = value;
    dragging = true;
    event.source.enableUnboundedMouseMovement (true);
}

void EditNumberSlider::mouseDrag (const juce::MouseEvent& event)
{
    if (! dragging)
        return;

    // Up means a smaller y: from 50, a drag of 20 pixels up at a sensitivity of 0.5 gives 60.
    // Counting from the start of the drag, not from the last event, lets the pointer retrace its
    // way after overshooting a limit.
    const auto dragged = dragStartValue - float (event.getDistanceFromDragStartY()) * sensitivity;
    SetValue (true, Limit (Limit (dragged, minimum, maximum), dragMinimum, dragMaximum));
}

void EditNumberSlider::mouseUp (const juce::MouseEvent& event)
{
    dragging = false;
    // The label would open its editor on this release, which a click with Alt must not do.
    if (! event.mods.isAltDown())
        juce::Label::mouseUp (event);
}

void EditNumberSlider::enablementChanged()
{
    setMouseCursor (isEnabled() ? juce::MouseCursor::UpDownResizeCursor : juce::MouseCursor::NormalCursor);
    repaint();
}

void EditNumberSlider::resized()
{
    if (auto* textEditor = getCurrentTextEditor())
        textEditor->setBounds (editorInsets.subtractedFrom (getLocalBounds()));
}

void EditNumberSlider::paint (juce::Graphics& g)
{
    if (drawOutline)
    {
        g.setColour (outlineColour);
        g.drawRect (getLocalBounds().toFloat().reduced (0.5f), 2);
    }

    juce::Label::paint (g);
    if (isMouseOver() && isEnabled())
        PaintPlusAndMinus (g);
}

void EditNumberSlider::PaintPlusAndMinus (juce::Graphics& g) const
{
    constexpr int size = 6, stroke = 2;
    const auto inner = std::max (getHeight() - 2, 0), half = inner / 2;
    // Rounded down to an even number, so that the crossbar sits in the middle. At a height of 20
    // the plus covers y from 4 to 10, and the minus starts at 12.
    const auto upright = std::min (half, size) / 2 * 2;
    const auto left = getWidth() - 2 - size, top = 1 + half - upright;

    g.setColour (markerColour.darker (0.5f));
    g.fillRect (left, top + upright / 2 - 1, size, stroke);
    g.fillRect (left + 2, top, stroke, upright);
    g.fillRect (left, half + std::min (inner - half, size) / 2, size, stroke);
}

SliderWithOutline::SliderWithOutline (SliderStyle sliderStyle, TextEntryBoxPosition textBoxPosition)
    : juce::Slider (sliderStyle, textBoxPosition)
{
    const auto red = GetColour (ZunColours::SliderFill);
    setColour (backgroundColourId, juce::Colours::transparentBlack);
    setColour (trackColourId, red);
    setColour (thumbColourId, red.brighter (0.4f));
}

juce::String SliderWithOutline::getTextFromValue (double number)
{
    return textConverter ? textConverter->GetTextForValue (number) : juce::Slider::getTextFromValue (number);
}

double SliderWithOutline::getValueFromText (const juce::String& text)
{
    return textConverter ? textConverter->GetValueForText (text) : juce::Slider::getValueFromText (text);
}

void SliderWithOutline::mouseDown (const juce::MouseEvent& event)
{
    // Remembered for the whole gesture, so that mouseDrag and mouseUp know whether the base class
    // saw the press.
    dragging = IsPlainPress (event) && ! event.mods.isAltDown();
    if (dragging)
        juce::Slider::mouseDown (event);
    else if (IsPlainPress (event) && isEnabled())
        setValue (getDoubleClickReturnValue(), juce::sendNotificationAsync);
}

void SliderWithOutline::mouseDrag (const juce::MouseEvent& event)
{
    // After a press that the slider never saw, it would carry on with its previous drag.
    if (dragging)
        juce::Slider::mouseDrag (event);
}

void SliderWithOutline::mouseUp (const juce::MouseEvent& event)
{
    if (dragging)
        juce::Slider::mouseUp (event);
    else
        hideTextBox (true); // that of a bar, which covers it, has just opened for typing
}

void SliderWithOutline::paint (juce::Graphics& g)
{
    // The frame leaves out the text box at the right, if there is one.
    const auto textWidth = getTextBoxPosition() == NoTextBox ? 0 : getTextBoxWidth();
    const auto frame = getLocalBounds().withTrimmedRight (textWidth);

    if (isEnabled())
    {
        const auto bar = frame.reduced (1);
        // An empty range would mean a division by zero, so its bar is drawn at 0.
        const auto proportion = getMaximum() > getMinimum() ? valueToProportionOfLength (getValue()) : 0.0;
        getLookAndFeel().drawLinearSlider (g, 1, 1, bar.getWidth(), bar.getHeight(),
                                           float (proportion * bar.getWidth()), 1, float (getWidth() - 2 + textWidth),
                                           getSliderStyle(), *this);
    }

    g.setColour (GetColour (ZunColours::SliderOutline));
    g.drawRect (frame);
}
