/*
 * Joins a keypad to an element in both directions. Changes of the element go through ShowElement,
 * which sets up the limits and then the number; entries go through OnEditorValue, which writes
 * them as a gesture. Where the element offers numeric display data, its display text and not its
 * raw value is the source of the number shown.
 */
#include "ui/touch/NumericEditors.h"
#include "ui/widgets/TouchWidget.h"

/** A full-screen keypad for the number of an element, in the unit that the user sees. */
class TouchConnectableNumericOverlay : public TouchConnectableOverlay
{
public:
    using Data = PlainOverlayData;

    TouchConnectableNumericOverlay (const Data& data, const WidgetContext& context)
        : TouchConnectableOverlay (data.name, context),
          element (context.GetElement (data.handleName), [this] (int changes) { ShowElement (changes); }),
          titlebar (element->GetName())
    {
        editor.guessesWholeNumbers = true;
        // Fills the editor before valueChangedByUser is connected below, so that this first value
        // cannot be written back to the element.
        ShowElement (anyChange);

        titlebar.setBounds (0, 0, screenWidth, TouchOverlay::titlebarHeight);
        editor.setBounds (51, 200, 698, 500);
        editor.keyboard.setBounds (800, 0, 480, screenHeight);
        addAndMakeVisible (titlebar);
        addAndMakeVisible (editor);
        addAndMakeVisible (editor.keyboard);

        editor.valueChangedByUser.Connect (&TouchConnectableNumericOverlay::OnEditorValue, this);
        CloseOn (editor.onEntryDone);
        CloseOnPress (titlebar);
    }

private:
    using Limits = ElementInterface::NumericInputDisplayDataInterface;

    void ShowElement (int changes)
    {
        // Skips only a name change that comes alone; combined with others it goes on.
        if (changes == nameChange)
            return;

        const auto limits = element->GetNumericInputDisplayData();
        // The limits come before the value, so that SetValue below meets the new range. Without
        // display data the editor keeps the range it was built with.
        if (limits && (changes & (rangeChange | enabledChange)))
            Configure (*limits);

        const auto text = element->GetDisplayString();
        // Sets the number without notification, as it comes from the element and is no entry of
        // the user.
        editor.SetValue (float (limits ? limits->GetValueForText (text) : element->GetValue()), Notification::None);

        // "-oo" lies below every number, and is shown as it is.
        editor.minText = limits && ! text.containsAnyOf ("0123456789") ? text : juce::String();
        // Needed after SetValue, because minText is assigned only after the number.
        editor.OnValueChanged();
    }

    void Configure (Limits& limits)
    {
        editor.SetDecimals (limits.GetNumDecimals());
        editor.suffix = limits.GetUnit();
        editor.minimum = float (limits.GetMinimum());
        editor.maximum = float (limits.GetMaximum());
        // Called once both ends are set, so that the editor never sees a new minimum with an old
        // maximum.
        editor.OnRangeChanged();
        editor.SetCoarseStep (float (limits.GetCoarseStep()));
        editor.SetFineStep (float (limits.GetFineStep()));
    }

    // The element knows its unit and its curve only by its texts.
    void OnEditorValue (float number)
    {
        // A pending entry is read from the label being typed into, a finished one from the value
        // label.
        const auto& label = editor.entryPending.Get() ? editor.entryLabel : editor.valueLabel;
        // Elements that cannot turn a text into a value get the editor's number as it is.
        WriteInGesture (*element, element->HasValueForText() ? element->GetValueForText (label.getText()) : number);
    }

    Binding<> element;
    TouchNumericEditorAdvancedOverlay<float> editor { 0, 100, {}, NumericFormat::number };
    TouchOverlayTitlebar titlebar;
};

WidgetType NumericOverlayType() { return DescribeWidget<TouchConnectableNumericOverlay> ("NumericOverlay"); }
