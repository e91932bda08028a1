#include "ui/controls/NumberLabel.h"
#include "ui/widgets/Widget.h"

namespace
{
bool HasDigits (const juce::String& text) { return text.containsAnyOf ("0123456789"); }

/** Lets through what can still become a number that the element takes. */
class NumericDisplayDataInputFilter : public juce::TextEditor::InputFilter
{
public:
    explicit NumericDisplayDataInputFilter (ElementInterface::NumericInputPointer data) : limits (std::move (data)) {}

    juce::String filterNewText (juce::TextEditor& editor, const juce::String& newInput) override
    {
        const auto input = newInput.retainCharacters (limits->GetMinimum() < 0 ? "-0123456789." : "0123456789.");
        const auto selection = editor.getHighlightedRegion();
        const auto start = selection.isEmpty() ? editor.getCaretPosition() : selection.getStart();
        const auto candidate = editor.getText().replaceSection (start, selection.getLength(), input);
        const auto decimals = candidate.fromFirstOccurrenceOf (".", false, false);

        // Too small a number may still grow with the next digit; so may too large a one that is negative.
        const auto tooLarge = candidate.getDoubleValue() > std::max (limits->GetMaximum(), 0.0);
        const auto refused = tooLarge || decimals.containsChar ('.') || decimals.length() > limits->GetNumDecimals();
        return refused ? juce::String() : input;
    }

private:
    ElementInterface::NumericInputPointer limits;
};

/** The number label over an element, whose own text it shows. */
class SliderComponent : public EditNumberSlider, private EditNumberSliderListener
{
public:
    SliderComponent (const juce::String& name, const ElementHandle& handle, bool editable)
        : EditNumberSlider (name), element (handle, [this] (int) { ShowElement(); })
    {
        setEditable (false, editable, editable);
        ShowElement();
        AddListener (this);
    }

private:
    void ShowElement()
    {
        const auto range = element->IsEnabled() ? element->GetValueRange() : ElementRange { 0, 1 };
        SetRange (float (range.min), float (range.max), float (element->GetIncrement (false)));
        defaultValue = float (element->GetDefaultValue());
        SetValue (false, float (element->GetValue()));
    }

    // A new text would close the editor under the user's fingers.
    void UpdateText() override
    {
        if (! isBeingEdited())
            setText (element->GetDisplayString().trim(), juce::dontSendNotification);
    }

    void OnEditNumberSliderValueChanged (EditNumberSlider*) override
    {
        element->SetValue (value);
        UpdateText();
    }

    void mouseDown (const juce::MouseEvent& event) override
    {
        if (IsPlainPress (event))
            element->SetGestureActive (true);
        EditNumberSlider::mouseDown (event);
    }

    void mouseUp (const juce::MouseEvent& event) override
    {
        if (IsPlainPress (event))
            element->SetGestureActive (false);
        EditNumberSlider::mouseUp (event);
    }

    void editorShown (juce::TextEditor* textEditor) override
    {
        // The limits are guessed from the texts of the two ends. Those of "x1.00", "-oo" or a time in ms and s would
        // swallow keys that the element itself understands, and "1.5" would become 15.
        if (element->HasValueForText())
            textEditor->setInputFilter (nullptr, false);
        else if (auto limits = element->GetNumericInputDisplayData())
            textEditor->setInputFilter (new NumericDisplayDataInputFilter (std::move (limits)), true);

        textEditor->applyFontToAllText (getFont());
        textEditor->setJustification (getJustificationType());
        textEditor->setIndents (textEditor->getLeftIndent(), 0); // or the text would hop
    }

    void editorAboutToBeHidden (juce::TextEditor*) override { UpdateText(); }

    void textEditorReturnKeyPressed (juce::TextEditor& textEditor) override
    {
        // The text that was shown is rounded: writing it back would move the value.
        const auto text = SpellInfinity (textEditor.getText());
        if (text != getText() && NamesAValue (text))
            WriteInGesture (*element, element->GetValueRange().Clamp (ToValue (text)));

        hideEditor (true);
    }

    juce::String GetLowestText() const { return element->GetTextForValue (element->GetValueRange().min).trim(); }

    // The low end of a level has no digits: "-oo". Many write it "-inf" or "-inf dB".
    juce::String SpellInfinity (const juce::String& text) const
    {
        return text.trim().startsWithIgnoreCase ("-inf") && ! HasDigits (GetLowestText()) ? GetLowestText() : text;
    }

    bool NamesAValue (const juce::String& text) const
    {
        const auto lowest = GetLowestText();
        return HasDigits (text) || (element->HasValueForText() && lowest.isNotEmpty() && text.trim() == lowest);
    }

    double ToValue (const juce::String& text) const
    {
        if (element->HasValueForText())
            return element->GetValueForText (text);

        // Without a conversion the texts of the two ends tell what the user's numbers mean.
        const auto range = element->GetValueRange();
        const double typed = text.getFloatValue();
        const double low = element->GetTextForValue (range.min).getFloatValue();
        const double high = element->GetTextForValue (range.max).getFloatValue();
        return high == low ? typed : range.min + (typed - low) / (high - low) * range.GetLength();
    }

    Binding<> element;
};
} // namespace

/** A number that is dragged up and down or, after a double click, typed. */
class ConnectableEditNumberSlider : public ConnectableComponent
{
public:
    struct Data : OneHandleData<>
    {
        TextStyleData textStyle;
        bool editable = false;

        void Load (const Node& node)
        {
            const auto version = node.ReadVersion (2);
            node.Read ("textStyle", textStyle);
            if (version == 2)
                node.Read ("editable", editable);
            node.Read ("handleName", handleName);
        }
    };

    ConnectableEditNumberSlider (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context),
          slider (data.name, context.GetElement (data.handleName), data.editable)
    {
        data.textStyle.ApplyTo (slider);
        slider.setColour (juce::Label::textWhenEditingColourId, data.textStyle.colour);
        AddFullSize (slider);
    }

private:
    SliderComponent slider;
};

WidgetType EditNumberSliderType() { return DescribeWidget<ConnectableEditNumberSlider> ("EditNumberSlider"); }
