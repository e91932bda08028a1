/*
 * Implements touch editors for a number in four layers, each a template derived from the one
 * before or from the base. The base formats the value and steps it; the simple overlay adds
 * buttons and dragging; the advanced overlay adds typing, with the typed number kept in entry
 * while entryPending is set; the last is a row that opens a panel with an advanced editor linked
 * to its own value. User changes made in an editor go through Edit, which the lock can stop. Typed
 * digits reach the value only through ApplyEntry, and closing the panel drops what was not
 * applied.
 */
#include "ui/touch/NumericEditors.h"

#include "datamodel/Bindings.h"
#include "wrapper/Decibels.h"

#include <fmt/format.h>

namespace
{
// Shares of an editor's height, and the sizes of its two texts.
constexpr float headerProportion = 0.268f, valueProportion = 0.547f;
constexpr float headerFontSize = 20, valueFontSize = 34;

void StyleLabel (juce::Label& label, juce::Colour colour, int style, float height)
{
    label.setColour (juce::Label::textColourId, colour);
    label.setFont (FontsCache::GetDefaultFont (style, height));
    label.setBorderSize ({});
    label.setJustificationType (juce::Justification::left);
    // Touches pass through the text to the editor beneath, which handles the gestures.
    label.setInterceptsMouseClicks (false, false);
}

// The tolerance is absolute, about 0.00000012, so it absorbs float rounding only for numbers of
// modest size.
bool IsAt (double number, double mark) { return std::abs (number - mark) <= std::numeric_limits<float>::epsilon(); }
// Truncates before formatting, which would otherwise round: 99.7 counts as 99 and has two digits,
// not the three of 100. The sign is left out, and 0 has one digit.
int CountWholeDigits (double number) { return int (fmt::format ("{:.0f}", std::trunc (std::abs (number))).size()); }
} // namespace

// ---- The number and its steps

template <class T>
TouchNumericEditorBase<T>::TouchNumericEditorBase (T lowest, T highest, int snap, int format)
    : RangedUIControl<T> (lowest, lowest, highest), formatMode (format), snapMode (snap)
{
    StyleLabel (titleLabel, TouchColours::HeaderText, FontStyle::regular, headerFontSize);
    StyleLabel (valueLabel, TouchColours::ValueText, FontStyle::thin, valueFontSize);
    // The title label is not added as a child; paint hands it to the look-and-feel instead.
    addAndMakeVisible (valueLabel);
    setWantsKeyboardFocus (true);
    gestures.AddListener (this, true);
    // No change of value has happened yet, so the first text has to be set by hand.
    OnValueChanged();
}

template <class T>
void TouchNumericEditorBase<T>::SetDecimals (int places)
{
    decimalPlaces = std::max (places, 0);
    // Two places give a fine step of 0.01. In an int editor one place gives 0.1, which is cut to
    // 0, and GetStepped then falls back to the coarse step.
    SetFineStep (T (std::pow (10.0, -places)));
    OnValueChanged();
}

template <class T>
juce::String TouchNumericEditorBase<T>::FormatNumber (T number) const
{
    // Rounds halves away from zero, so 2.5 reads 3 and -2.5 reads -3.
    if (isWhole || decimalPlaces == 0)
        return juce::String (juce::int64 (std::llround (number)));
    return fmt::format ("{:.{}f}", double (number), decimalPlaces);
}

template <class T>
juce::String TouchNumericEditorBase<T>::FormatValue() const
{
    const auto number = this->value.Get();
    // The text of a custom function is final: it gets no padding and no suffix, and the special
    // texts are not tried.
    if (valueTextFunction)
        return valueTextFunction (number);

    // The first match wins, so in a range that starts at zero zeroText goes before minText. An
    // empty text means that the mark has none and the number is formatted as usual.
    for (const auto& [text, mark] :
         { std::pair (zeroText, T()), { minText, this->minimum }, { maxText, this->maximum } })
        if (text.isNotEmpty() && IsAt (number, mark))
            return text;

    if (formatMode == NumericFormat::decibels)
        return FormatDecibels (float (number)).removeCharacters ("+");
    // With a padWidth of 3 and the suffix " ms", 7 reads "007 ms". A format that is neither
    // decibels nor number shows a question mark.
    return formatMode == NumericFormat::number ? FormatNumber (number).paddedLeft ('0', padWidth) + suffix : "?";
}

template <class T>
void TouchNumericEditorBase<T>::OnValueChanged()
{
    valueLabel.setText (FormatValue(), juce::dontSendNotification);
    repaint();
}

// The gate for changes by the user: a locked editor drops them here, while code that calls
// SetValue directly is not held back.
template <class T>
void TouchNumericEditorBase<T>::Edit (T number)
{
    if (! locked)
        this->SetValue (number, Notification::UserChange);
}

template <class T>
T TouchNumericEditorBase<T>::GetStepped (T from, int steps, bool fine) const
{
    // A fine step of 0 counts as not set.
    const double size = fine && fineStep != 0 ? fineStep : coarseStep;
    const auto stepped = from + steps * size;
    // std::remainder measures the distance to the nearest multiple, so the result lands on the
    // grid even from a value beside it. With a size of 5, one step from 7 gives 12, whose
    // remainder is 2, so 10; from 8 it gives 13, with remainder -2, so 15. A size of 0 skips this,
    // as it has no multiples.
    return T (snapMode == NumericSnap::toStep && size != 0 ? stepped - std::remainder (stepped, size) : stepped);
}

template <class T>
void TouchNumericEditorBase<T>::StepValue (int steps, bool fine)
{
    Edit (GetStepped (this->value, steps, fine));
}

template <class T>
void TouchNumericEditorBase<T>::ToggleSign()
{
    if (SpansZero())
        Edit (-this->value.Get());
}

template <class T>
void TouchNumericEditorBase<T>::ProcessDataWheelRotation (signed char steps, bool fine)
{
    // Steps add up until the delayed call takes them, so turns of 1, 1 and 2 can arrive as one
    // step of 4. The exchange empties the sum, so no turn is counted twice.
    pendingSteps += steps;
    const auto apply = [this, fine] { StepValue (std::exchange (pendingSteps, 0), fine); };
    if (throttleDelay > 0)
        wheelThrottle.Enqueue (apply, throttleDelay);
    else
        apply();
}

template <class T>
void TouchNumericEditorBase<T>::focusGained (FocusChangeType)
{
    GrabHWFocus();
    onFocusGained.Emit();
}

template <class T>
void TouchNumericEditorBase<T>::paint (juce::Graphics& g)
{
    const auto hasHeader = headerPosition != NumericHeaderPosition::none;
    // Without a header the value takes the whole height.
    TouchLookAndFeel::GetFor (*this).DrawNumericEditorValue (
        g, getLocalBounds(), titleLabel, valueLabel, hasHeader ? headerProportion : 0, outlineThickness,
        hasHeader ? valueProportion : 1, suffix, NumericValueLayout::plain, headerPosition,
        TouchColours::NumericEditorValueBackground, HasHWFocus());
}

// ---- Buttons and dragging

template <class T>
TouchNumericEditorSimpleOverlay<T>::TouchNumericEditorSimpleOverlay (T lowest, T highest, const juce::String& title,
                                                                     int format)
    : TouchNumericEditorBase<T> (lowest, highest, NumericSnap::none, format),
      btnMinus ("btnMinus", GetPicture ("minus"), TouchLookAndFeel::centredAtOwnSize, [this] { OnStepButton (-1); }),
      btnPlus ("btnPlus", GetPicture ("plus"), TouchLookAndFeel::centredAtOwnSize, [this] { OnStepButton (1); }),
      headerLabel ("headerLabel", title)
{
    // The order matters: StyleLabel sets a font of its own, which the next line then adjusts.
    StyleLabel (headerLabel, TouchColours::HeaderText, FontStyle::semiBold, headerFontSize);
    headerLabel.setFont (WithCapHeight (headerLabel.getFont(), headerFontSize));
    this->valueLabel.setFont (WithCapHeight (this->valueLabel.getFont(), valueFontSize));
    this->addAndMakeVisible (headerLabel);
    this->addAndMakeVisible (btnMinus);
    this->addAndMakeVisible (btnPlus);
    this->suppressHighlight = true;
}

template <class T>
void TouchNumericEditorSimpleOverlay<T>::OnStepButton (int steps)
{
    // Brings the focus back from the button to the editor before the value changes. The test is
    // needed because JUCE expects a component to be showing when it grabs the focus.
    if (this->isShowing())
        this->grabKeyboardFocus();
    this->StepValue (steps, false);
}

template <class T>
void TouchNumericEditorSimpleOverlay<T>::ProcessKeypadKey (int key)
{
    // A digit key has the value of its digit, so the key itself can be passed on. This layer takes
    // no typed number; it leaves digits and enter to its listeners.
    if (KeypadKey::IsDigit (key))
        onDigit.Emit (unsigned (key));
    else if (key == KeypadKey::enter)
        onDone.Emit();
}

template <class T>
void TouchNumericEditorSimpleOverlay<T>::OnDoubleTap()
{
    if (! this->locked)
        onDoubleTap.Emit();
}

// Holding a finger on the editor counts as a double tap, unless the finger has slid off it.
template <class T>
void TouchNumericEditorSimpleOverlay<T>::OnLongPress (bool stillInside)
{
    if (stillInside)
        OnDoubleTap();
}

template <class T>
T TouchNumericEditorSimpleOverlay<T>::GetDragged (T current, const TouchDragData& drag)
{
    // The drag reports its total distance, so it must be added to the value at the start. Added to
    // the current value, earlier movement would count again with each event. OnTouchUp clears the
    // start for the next drag.
    if (! dragStartValue)
        dragStartValue = current;

    // A drag of twice the editor's height covers the whole range. At a height of 100 and a scale
    // of 1, 50 pixels up in a range of 0 to 127 add 127 * 50 / 200 = 31.75, which an int editor
    // cuts to 31. The lower limit of 1 avoids a division by zero before the editor has a size.
    const auto wholeRange =
        2.0 * std::max (this->getHeight(), 1) * juce::Component::getApproximateScaleFactorForComponent (this);
    // Screen coordinates grow downwards, hence the minus: dragging up raises the value.
    return *dragStartValue + T (double (this->maximum - this->minimum) * -drag.totalY / wholeRange);
}

template <class T>
void TouchNumericEditorSimpleOverlay<T>::OnDrag (const TouchDragData& drag)
{
    if (this->locked)
        return;

    // Raised before the edit, so that listeners to the value already see the gesture as active.
    this->gestureActive.Set (true);
    this->Edit (GetDragged (this->value, drag));
}

template <class T>
void TouchNumericEditorSimpleOverlay<T>::OnTouchUp (const juce::MouseEvent&)
{
    dragStartValue.reset();
    this->gestureActive.Set (false);
}

template <class T>
void TouchNumericEditorSimpleOverlay<T>::focusLost (juce::Component::FocusChangeType)
{
    // The focus is still within the editor or its children, so editing goes on.
    if (this->hasKeyboardFocus (true))
        return;

    // A button's touch target need not be a child of the editor, so the test above can miss it.
    // Focus that went there is taken back instead of ending the edit.
    for (const auto* target : { btnMinus.GetTouchTarget(), btnPlus.GetTouchTarget() })
        if (target != nullptr && target->hasKeyboardFocus (true))
            return this->grabKeyboardFocus();
    onDone.Emit();
}

template <class T>
void TouchNumericEditorSimpleOverlay<T>::resized()
{
    // At 300 by 100 the buttons are squares of 56 in the lower corners, and the value is 188 wide
    // and 55 high between them. The header is 26 high and starts to the right of the minus
    // button's column.
    const auto width = this->getWidth(), height = this->getHeight();
    const auto buttonTop = height * 44 / 100, side = height - buttonTop;
    const auto valueHeight = int (float (height) * valueProportion) + 1;
    headerLabel.setBounds (side, 0, width - side, int (float (height) * headerProportion));
    this->valueLabel.setBounds (side, height - valueHeight, width - 2 * side, valueHeight);
    btnMinus.setBounds (0, buttonTop, side, side);
    btnPlus.setBounds (width - side, buttonTop, side, side);
}

// ---- Typing

template <class T>
TouchNumericEditorAdvancedOverlay<T>::TouchNumericEditorAdvancedOverlay (T lowest, T highest, const juce::String& title,
                                                                         int format)
    : TouchNumericEditorSimpleOverlay<T> (lowest, highest, title, format)
{
    TouchLookAndFeel::GetFor (*this).StyleNumericEditorValueLabel (entryLabel);
    this->addChildComponent (entryLabel);
    this->valueLabel.setFont (entryLabel.getFont());
    this->valueLabel.setJustificationType (entryLabel.getJustificationType());

    // Only the number itself can be dragged; between the buttons, touches go to what lies below.
    this->setInterceptsMouseClicks (false, true);
    // The simple overlay treats a long press as a double tap, which is not wanted where a finger
    // may rest on the number before dragging.
    this->gestures.IgnoreLongPress();
    this->gestures.DetachFrom (this);
    for (auto* label : { &this->valueLabel, &entryLabel })
    {
        label->setInterceptsMouseClicks (true, false);
        this->gestures.AttachTo (label);
    }

    // The buttons and the keyboard leave the focus with the editor, so touching them does not look
    // like leaving it and keypad digits still arrive here.
    this->btnMinus.setWantsKeyboardFocus (false);
    this->btnPlus.setWantsKeyboardFocus (false);
    keyboard.setWantsKeyboardFocus (false);

    entryPending.Connect (&TouchNumericEditorAdvancedOverlay::OnEntryPendingChanged, this);
    entry.text.Connect (entry, [this] (const juce::String& text)
                        { entryLabel.setText (text + this->suffix, juce::dontSendNotification); });
    ConnectKeyboard();
    OnRangeChanged();
}

template <class T>
void TouchNumericEditorAdvancedOverlay<T>::ConnectKeyboard()
{
    // The apply key is thus enabled just while there is an entry to apply.
    BindBothWays (entryPending, keyboard.applyEnabled);
    // Turns the character into a keypad key: the character 7 becomes the number 7.
    keyboard.characterTyped.Connect (entry, [this] (wchar_t digit) { ProcessKeypadKey (digit - L'0'); });
    keyboard.toggleSignPressed.Connect (entry, [this] { ToggleSign(); });
    keyboard.multiplyByTwoPressed.Connect (entry, [this] { Scale (2); });
    keyboard.divideByTwoPressed.Connect (entry, [this] { Scale (0.5); });
    keyboard.applyPressed.Connect (entry, [this] { ApplyEntry(); });
    keyboard.doItPressed.Connect (entry, [this] { Finish(); });
    keyboard.backspacePressed.Connect (entry,
                                       [this]
                                       {
                                           // A first backspace starts an empty entry instead of
                                           // shortening the value shown, because beginning an
                                           // entry clears it.
                                           if (BeginEntry())
                                               entry.DeleteLastDigit();
                                       });
}

// Swaps the value's label for that of the entry, or back. The entry is cleared on both changes, so
// whoever needs the typed number must read it before ending the entry.
template <class T>
void TouchNumericEditorAdvancedOverlay<T>::OnEntryPendingChanged (bool pending)
{
    entry.Clear();
    this->valueLabel.setVisible (! pending);
    entryLabel.setVisible (pending);
}

/** False while the editor is locked. */
template <class T>
bool TouchNumericEditorAdvancedOverlay<T>::BeginEntry()
{
    if (! this->locked)
        entryPending.Set (true);
    return ! this->locked;
}

template <class T>
void TouchNumericEditorAdvancedOverlay<T>::ProcessKeypadKey (int key)
{
    if (key == KeypadKey::enter)
        Finish();
    else if (key == KeypadKey::sign)
        ToggleSign();
    else if (KeypadKey::IsDigit (key) && BeginEntry())
        entry.AppendDigit (unsigned (key));
}

template <class T>
void TouchNumericEditorAdvancedOverlay<T>::ToggleSign()
{
    if (BeginEntry())
        entry.ToggleSign();
}

// Ends the entry and makes its number the value; without an entry it does nothing.
template <class T>
void TouchNumericEditorAdvancedOverlay<T>::ApplyEntry()
{
    if (this->locked || ! entryPending)
        return;

    const auto number = GetEntryNumber();
    const auto whole = T (entry.text.Get().removeCharacters (".").getDoubleValue());
    // A number below the range may have been meant without its point. In a range of 20 to 200, 2.5
    // is too low but 25 fits, so 25 is taken if guessesWholeNumbers is set.
    const auto meansWhole = number < this->minimum && whole >= this->minimum && whole <= this->maximum;
    // Must come after the reads above, as it clears the entry, and before the edit, so that
    // listeners find the value's label shown again.
    entryPending.Set (false);
    this->Edit (guessesWholeNumbers && meansWhole ? whole : number);
}

template <class T>
void TouchNumericEditorAdvancedOverlay<T>::Finish()
{
    // Listeners to the new value may delete this editor. The pointer is therefore tested before
    // any member is read again. The signal is sent even when no entry was pending, so enter also
    // closes a panel in which nothing was typed.
    const juce::Component::SafePointer<juce::Component> self (this);
    ApplyEntry();
    if (self != nullptr && ! this->locked)
        onEntryDone.Emit();
}

// Puts a computed number into the entry as if it had been typed, within the limits of the range.
// The value itself stays as it is until the entry is applied.
template <class T>
void TouchNumericEditorAdvancedOverlay<T>::ShowPendingValue (T number)
{
    if (! this->locked)
        entry.text.Set (this->FormatNumber (this->ConstrainValue (number)));
}

// Works on the typed number while there is one, otherwise on the value. In an int editor the
// result is cut towards zero, so half of 7 is 3.
template <class T>
void TouchNumericEditorAdvancedOverlay<T>::Scale (double factor)
{
    if (entryPending)
        ShowPendingValue (T (GetEntryNumber() * factor));
    else
        this->Edit (T (this->value.Get() * factor));
}

template <class T>
void TouchNumericEditorAdvancedOverlay<T>::StepValue (int steps, bool fine)
{
    // The step starts from the number being typed, so the buttons and the wheel refine an entry
    // instead of discarding it.
    if (entryPending)
        ShowPendingValue (this->GetStepped (GetEntryNumber(), steps, fine));
    else
        TouchNumericEditorBase<T>::StepValue (steps, fine);
}

template <class T>
void TouchNumericEditorAdvancedOverlay<T>::OnDrag (const TouchDragData& drag)
{
    // While typing, a drag moves only the entry; the base version would change the value and mark
    // a gesture as active.
    if (entryPending)
        ShowPendingValue (this->GetDragged (GetEntryNumber(), drag));
    else
        TouchNumericEditorSimpleOverlay<T>::OnDrag (drag);
}

template <class T>
int TouchNumericEditorAdvancedOverlay<T>::GetMaxEntryDigits() const
{
    if (this->formatMode == NumericFormat::decibels)
        return 2;
    // The longer end of the range decides: -100 to 6 allows three digits, -60 to 12 two.
    return std::max (CountWholeDigits (this->minimum), CountWholeDigits (this->maximum));
}

template <class T>
void TouchNumericEditorAdvancedOverlay<T>::ResetEntryFormat()
{
    // A range that ends at zero, as that of a threshold does, needs the sign as much as one that spans it.
    const auto hasNegatives = this->minimum < 0;
    keyboard.toggleSignEnabled.Set (hasNegatives);
    // The number format decides how many digits the entry accepts, so this has to run again after
    // a change of range or of decimals.
    entry.SetFormat (unsigned (GetMaxEntryDigits()), unsigned (this->decimalPlaces),
                     hasNegatives ? NumberEntry::allowNegative : NumberEntry::forbidNegative);
}

template <class T>
void TouchNumericEditorAdvancedOverlay<T>::SetDecimals (int places)
{
    TouchNumericEditorBase<T>::SetDecimals (places);
    // What was typed under the old number of places is dropped before the new format applies.
    entry.Clear();
    ResetEntryFormat();
}

template <class T>
void TouchNumericEditorAdvancedOverlay<T>::OnRangeChanged()
{
    this->OnValueChanged();
    ResetEntryFormat();
}

// In the 698 by 500 that BuildPanel gives it, the value is 330 high, and both buttons are 184 by
// 91 at y 375, with minus at x 139 and plus at 369. Integer division cuts the fractions.
template <class T>
void TouchNumericEditorAdvancedOverlay<T>::resized()
{
    const auto width = this->getWidth(), height = this->getHeight();
    this->valueLabel.setBounds (0, 0, width, height * 66 / 100);
    entryLabel.setBounds (this->valueLabel.getBounds());

    const juce::Rectangle<int> button (0, height * 3 / 4, width * 264 / 1000, height * 182 / 1000);
    this->btnMinus.setBounds (button.withX (width / 5));
    this->btnPlus.setBounds (button.withX (width * 53 / 100));
}

// ---- The row and its panel

template <class T>
TouchNumericEditorWithOverlay<T>::TouchNumericEditorWithOverlay (OverlaySupport& support, T lowest, T highest,
                                                                 const juce::String& title, int header, int snap,
                                                                 int format)
    : TouchNumericEditorBase<T> (lowest, highest, snap, format),
      panelEditor (lowest, highest, title, NumericFormat::number), overlaySupport (support), panelTitlebar (title)
{
    this->headerPosition = header;
    if (header != NumericHeaderPosition::none)
        this->titleLabel.setText (title, juce::dontSendNotification);
    BuildPanel();

    // Links the row and the panel's editor. The user's changes in the panel are then sent on as
    // the row's own, so its listeners need not know of the panel.
    LinkControls<T> (*this, panelEditor);
    panelEditor.valueChangedByUser.Connect (this->value, [this] (T number) { this->valueChangedByUser.Emit (number); });
    panelEditor.onEntryDone.Connect (&TouchNumericEditorWithOverlay::CloseOverlay, this);
    // Either signal may come when the focus merely moves between parts of the panel, so the
    // handler looks at where it went before closing.
    for (auto* focusLeft : { &panelEditor.onDone, &panelEditor.keyboard.keyboardFocusLost })
        focusLeft->Connect (&TouchNumericEditorWithOverlay::CloseOverlayUnlessFocused, this);
    titlebarActions.down = [this] { CloseOverlay(); };
}

template <class T>
void TouchNumericEditorWithOverlay<T>::BuildPanel()
{
    // Later parts lie on top of earlier ones, so the order of the calls below counts: mouseEater
    // comes before the two button targets that overlap it, and the editor comes last, above its
    // targets.
    const auto place = [this] (juce::Component& part, juce::Rectangle<int> bounds)
    {
        part.setBounds (bounds);
        panel.addAndMakeVisible (part);
    };
    place (panelTitlebar, touchPageBounds.withHeight (TouchOverlay::titlebarHeight));
    place (panelEditor.keyboard, { 800, 0, 480, 800 });
    place (mouseEater, { 0, 530, 800, 270 });
    place (minusTarget, { 51, 530, 349, 170 });
    place (editorTarget, { 0, 110, 800, 420 });
    place (plusTarget, { 400, 530, 349, 170 });
    place (panelEditor, { 51, 200, 698, 500 });

    panelTitlebar.setInterceptsMouseClicks (true, true);
    // The targets are larger than the buttons they serve. The minus button lies at 190 to 374
    // across and 575 to 666 down on the panel, its target at 51 to 400 and 530 to 700.
    panelEditor.btnMinus.SetTouchTarget (&minusTarget);
    panelEditor.SetTouchTarget (&editorTarget);
    editorTarget.gestures.IgnoreLongPress();
    panelEditor.btnPlus.SetTouchTarget (&plusTarget);
}

template <class T>
void TouchNumericEditorWithOverlay<T>::OpenOverlay()
{
    panelTitlebar.title.Set (this->titleLabel.getText());
    panelOpen = true;
    overlaySupport.ShowOverlay (panel, touchPageBounds, true);
    if (panelEditor.isShowing())
        panelEditor.grabKeyboardFocus();
}

template <class T>
void TouchNumericEditorWithOverlay<T>::CloseOverlay()
{
    // Discards digits that were not applied. When Finish leads here, the entry has already become
    // the value.
    panelEditor.entryPending.Set (false);
    // Hiding the panel can take the focus from it and lead back here. The flag is cleared first,
    // so the second call does not hide it again.
    if (std::exchange (panelOpen, false))
        overlaySupport.HideOverlay (panel);
}

template <class T>
void TouchNumericEditorWithOverlay<T>::CloseOverlayUnlessFocused()
{
    if (! panel.hasKeyboardFocus (true))
        CloseOverlay();
}

template <class T>
void TouchNumericEditorWithOverlay<T>::OnLongPress (bool stillInside)
{
    if (stillInside)
        OpenOverlay();
}

template <class T>
void TouchNumericEditorWithOverlay<T>::ProcessKeypadKey (int key)
{
    // The sign acts on the row's value at once, without opening the panel.
    if (key == KeypadKey::sign)
        return this->ToggleSign();

    OpenOverlay();
    // The digit that opened the panel is also its first typed one, so it is not lost. Enter just
    // opens the panel.
    if (KeypadKey::IsDigit (key))
        panelEditor.ProcessKeypadKey (key);
}

// The panel's editor has its own places and steps, which are not covered by the shared value, so
// this and the two setters below pass each change on.
template <class T>
void TouchNumericEditorWithOverlay<T>::SetDecimals (int places)
{
    TouchNumericEditorBase<T>::SetDecimals (places);
    panelEditor.SetDecimals (places);
}

template <class T>
void TouchNumericEditorWithOverlay<T>::SetCoarseStep (T size)
{
    TouchNumericEditorBase<T>::SetCoarseStep (size);
    panelEditor.SetCoarseStep (size);
}

template <class T>
void TouchNumericEditorWithOverlay<T>::SetFineStep (T size)
{
    TouchNumericEditorBase<T>::SetFineStep (size);
    panelEditor.SetFineStep (size);
}

template <class T>
void TouchNumericEditorWithOverlay<T>::OnRangeChanged()
{
    // The limits are copied first, because the panel's OnRangeChanged derives its digits and its
    // sign key from them.
    panelEditor.minimum = this->minimum;
    panelEditor.maximum = this->maximum;
    panelEditor.OnRangeChanged();
    // Sets the panel's value again under the new limits, without a notification, so that a change
    // of range does not pass for an edit by the user.
    panelEditor.SetValue (panelEditor.value, Notification::None);
    this->OnValueChanged();
}

template <class T>
void TouchNumericEditorWithOverlay<T>::enablementChanged()
{
    ShowEnablement (*this, this->GetTouchTarget());
    // Mirrors the component's state in a property, which others can observe.
    this->enabled.Set (this->isEnabled());
}

// The bodies of these templates are in a source file, so other files can link only to the number
// types instantiated here. A new type needs a line of its own for its class and for each class it
// derives from.
template class TouchNumericEditorBase<int>;
template class TouchNumericEditorBase<float>;
template class TouchNumericEditorSimpleOverlay<int>;
template class TouchNumericEditorSimpleOverlay<float>;
template class TouchNumericEditorAdvancedOverlay<int>;
template class TouchNumericEditorAdvancedOverlay<float>;
template class TouchNumericEditorWithOverlay<int>;
