/*
 * Implements the behaviour shared by touch sliders and knobs, and the pairing of a small control
 * with its pop-up twin. Drags, angles, the data wheel and typed numbers all end in `SetValue` as
 * user changes, while `OnValueChanged` refreshes the text and the painted area. A number being
 * typed lives in `typedText` and covers the normal label text until it is committed or dropped. A
 * control with an overlay owns it, mirrors value and settings into it, and shows it on a double
 * tap or a plain Enter.
 */
#include "ui/touch/knobs/Sliders.h"

#include <fmt/format.h>

namespace
{
constexpr int wheelGestureMs = 100; // steps of the wheel that follow sooner belong to one gesture

juce::String WithTwoDecimals (double number) { return fmt::format ("{:.2f}", number); }

// Maps linearly: 0.25 from 0..1 to -50..50 gives -25. Equal ranges return the number untouched, so
// no rounding creeps in.
double MapRange (double number, double fromLow, double fromHigh, double toLow, double toHigh)
{
    if (fromLow == toLow && fromHigh == toHigh)
        return number;
    return toLow + (toHigh - toLow) * GetNormalisedValue (number, fromLow, fromHigh);
}

/** Towards zero. A number that sits on a step but for its rounding must not drop to the one below. */
double Quantise (double number, double step)
{
    // A step of 0 means no grid, and must not reach the division.
    if (step == 0)
        return number;

    // With a step of 0.01, 0.29 may divide to 28.999999999999996; it lies within 0.001 of 29 and
    // stays 0.29. 0.298 gives 29.8 and is cut to 0.29, and -0.298 becomes -0.29.
    const auto steps = number / step, nearest = std::round (steps);
    return (std::abs (steps - nearest) < 0.001 ? nearest : std::trunc (steps)) * step + 0.0; // never a negative zero
}
} // namespace

// The value starts at the minimum. The label lets clicks through, so that a touch on the number
// still reaches the slider.
TouchSliderBase::TouchSliderBase (const SliderSetup& setup)
    : RangedUIControl (setup.minimum, setup.minimum, setup.maximum), scaleType (setup.scale), polarity (setup.polarity),
      displayMinimum (setup.displayMinimum), displayMaximum (setup.displayMaximum), showMinusSign (setup.showMinusSign)
{
    valueLabel.setColour (juce::Label::textColourId, TouchColours::ValueText);
    valueLabel.setFont (FontsCache::GetDefaultFont (FontStyle::light, 10));
    valueLabel.setInterceptsMouseClicks (false, false);
    valueLabel.setJustificationType (juce::Justification::centred);
    addAndMakeVisible (valueLabel);
    setWantsKeyboardFocus (true);
    gestures.IgnoreLongPress();
    gestures.AddListener (this, true);
}

void TouchSliderBase::AddHeader (juce::Label& header, const juce::String& text)
{
    header.setText (text, juce::dontSendNotification);
    header.setColour (juce::Label::textColourId, TouchColours::HeaderText);
    header.setFont (FontsCache::GetDefaultFont (FontStyle::semiBold, 10));
    header.setInterceptsMouseClicks (false, false);
    header.setJustificationType (juce::Justification::centred);
    addAndMakeVisible (header);
}

// ---- Showing the value

void TouchSliderBase::SetPolarity (TouchSliderTypes::PolarityTypes type)
{
    polarity = type;
    repaint();
}

// Null is allowed: the methods that use the painter check for it and then draw nothing or fall
// back to the whole control.
void TouchSliderBase::SetPainter (std::unique_ptr<SliderPainter> newPainter)
{
    painter = std::move (newPainter);
    repaint();
}

void TouchSliderBase::SetValueLabelText (const juce::String& text)
{
    // The text is kept even while a number is being typed; it appears once `SetTypedText` gets no
    // text.
    labelText = text;
    valueLabel.setText (typedText.value_or (labelText), juce::dontSendNotification);
}

void TouchSliderBase::SetValueTextFunction (std::function<juce::String (float)> function)
{
    // An empty function brings back the text from `GetValueText`.
    valueTextFunction = std::move (function);
    OnValueChanged();
}

double TouchSliderBase::ToDisplayNumber (double position) const
{
    return MapRange (position, minimum, maximum, displayMinimum, displayMaximum);
}

juce::String TouchSliderBase::GetValueText() const
{
    // With a law the raw value is taken as the fader's position, and the display range plays no
    // part.
    if (const auto* law = GetFaderLaw (scaleType))
        return law->getText (float (value.Get()), false);

    const auto number = ToDisplayNumber (value.Get());
    return WithTwoDecimals (showMinusSign ? number : std::abs (number));
}

void TouchSliderBase::OnValueChanged()
{
    // The qualified call skips the override in `TouchSliderWithOverlay`, which would also write
    // this text into the overlay. The overlay makes its own text when its own value changes.
    if (showValueText)
        TouchSliderBase::SetValueLabelText (valueTextFunction ? valueTextFunction (float (value.Get()))
                                                              : GetValueText());
    // Two areas need repainting: where the value was last painted, to erase it, and where it is
    // now. For a turning pointer these are two small boxes; for painters without a value area both
    // are the whole control.
    repaint (paintedValueArea);
    repaint (GetValueArea());
}

juce::Rectangle<int> TouchSliderBase::GetValueArea() const
{
    const auto part =
        painter != nullptr ? painter->GetValueArea (GetPaintBounds(), GetNormalisedValue (*this)) : std::nullopt;
    return part.value_or (getLocalBounds());
}

juce::Rectangle<int> TouchSliderBase::GetPaintBounds() const
{
    // Assumes that a visible value label sits at the bottom edge; its height is kept free of the
    // face.
    return getLocalBounds().withTrimmedBottom (valueLabel.isVisible() ? valueLabel.getHeight() : 0);
}

void TouchSliderBase::paint (juce::Graphics& g)
{
    // Remembered for the next `OnValueChanged`, which has to erase what is painted here.
    paintedValueArea = GetValueArea();

    if (painter != nullptr)
        painter->Paint (g, GetPaintBounds(), GetNormalisedValue (*this));
}

// ---- Touch

void TouchSliderBase::UpdateTouchTarget()
{
    if (auto* target = GetTouchTarget())
        target->gestures.IgnoreLongPress();
    UpdateTarget (GetTouchTarget(), *this);
}

void TouchSliderBase::OnTouchDown (const juce::MouseEvent& event)
{
    // The start of a drag is taken at its first movement, not here. The gesture must be active
    // before `FollowAngle`, so that the jump to the touched angle falls inside it.
    drag.reset();
    gestureActive.Set (true);
    FollowAngle (event);
}

void TouchSliderBase::OnTouchUp (const juce::MouseEvent&)
{
    drag.reset();
    gestureActive.Set (false);
}

int TouchSliderBase::GetDragLength() const
{
    const auto length = GetOrientation() == Orientation::Horizontal ? getWidth() : getHeight();
    // At least 1, because `OnDrag` divides by it, and a control may have no size yet or be no
    // longer than its thumb.
    return std::max (painter != nullptr ? painter->GetDragLength (length) : length, 1);
}

void TouchSliderBase::OnDrag (const TouchDragData& movement)
{
    if (! isEnabled())
        return;
    if (! hasKeyboardFocus (true))
        grabKeyboardFocus();
    // These knobs follow the finger's angle instead; a drag gives them the focus and nothing more
    // here.
    if (GetOrientation() == Orientation::AbsoluteRotary)
        return;
    // `start` stays fixed for the whole drag, while `last` holds the latest candidate.
    if (! drag)
        drag = Drag { value.Get(), value.Get() };

    // From the whole movement and in the page's pixels, so that a cap stays under the finger at every zoom.
    const auto pixels = GetOrientation() == Orientation::Horizontal ? movement.totalX : -movement.totalY;
    // Moving up by 100 pixels at scale 1, with a drag length of 200, is a share of 0.5; on a range
    // of 0 to 1 a start of 0.2 becomes 0.7.
    const auto share = float (pixels) / getApproximateScaleFactorForComponent (this) / float (GetDragLength());
    const auto candidate = Quantise (drag->start + (maximum - minimum) * share, GetFineStep());
    // Compared with the last candidate rather than the current value, so movements within one fine
    // step send nothing.
    if (std::exchange (drag->last, candidate) != candidate)
        SetValue (candidate, Notification::UserChange);
}

void TouchSliderBase::FollowAngle (const juce::MouseEvent& event)
{
    // Empty bounds must be turned away, since the width and height are divisors below.
    if (GetOrientation() != Orientation::AbsoluteRotary || ! isEnabled() || getBounds().isEmpty())
        return;

    // Near the middle the smallest movement would swing the angle about.
    const auto offset = (event.getEventRelativeTo (this).getPosition() - getLocalBounds().getCentre()).toDouble();
    // Measured as a share of the size: on a control of 100 x 100, touches less than 25 pixels from
    // the centre are ignored.
    if (std::hypot (offset.x / getWidth(), offset.y / getHeight()) < 0.25)
        return;

    // With x as the first argument, and y growing downwards, 0 degrees is straight below and 180
    // straight above. The next line shifts this by half a turn, so that straight above becomes 0.
    const auto fromBelow = juce::radiansToDegrees (std::atan2 (offset.x, offset.y));
    const auto fromTop = fromBelow > 0 ? fromBelow - 180 : fromBelow + 180;
    SetValue (RotaryAngleToValue (fromTop, knobArc, minimum, maximum), Notification::UserChange);
}

// ---- Data wheel and keypad

void TouchSliderBase::ProcessDataWheelRotation (signed char steps, bool fine)
{
    // Each step restarts the timer, so the gesture stays active until the wheel has rested for
    // `wheelGestureMs`. `steps` carries the direction: -2 with an increment of 0.05 lowers the
    // value by 0.1.
    startTimer (wheelGestureMs);
    gestureActive.Set (true);
    SetValue (value.Get() + (fine ? GetFineStep() : increment) * steps, Notification::UserChange);
}

void TouchSliderBase::timerCallback()
{
    // The timer would repeat otherwise; one call ends the gesture.
    stopTimer();
    gestureActive.Set (false);
}

void TouchSliderBase::ProcessKeypadKey (int key)
{
    // Enter does nothing here unless a number is being typed. Typing needs a visible label, where
    // the digits appear, and a sign also needs a display range that goes below zero.
    if (key == KeypadKey::enter && typedText)
        CommitTypedNumber();
    else if (KeypadKey::IsDigit (key) && valueLabel.isVisible())
        TypeDigit (key);
    else if (key == KeypadKey::sign && valueLabel.isVisible() && displayMinimum < 0)
        ToggleTypedSign();
}

// Passing no text ends the typing: the label gets back its usual colour and the latest
// `labelText`.
void TouchSliderBase::SetTypedText (std::optional<juce::String> text)
{
    typedText = std::move (text);
    valueLabel.setColour (juce::Label::textColourId,
                          typedText ? TouchColours::SelectionAccent : TouchColours::ValueText);
    valueLabel.setText (typedText.value_or (labelText), juce::dontSendNotification);
}

void TouchSliderBase::TypeDigit (int digit)
{
    const auto text = typedText.value_or ("");
    // The longest number at the end of the range being typed for sets the limit. For a maximum
    // shown as 127.00, six characters, up to five digits are taken and further ones are dropped.
    const auto longest = WithTwoDecimals (ToDisplayNumber (text.startsWithChar ('-') ? minimum : maximum));
    if (text.removeCharacters ("-").length() < longest.length() - 1)
        SetTypedText (text + juce::String (digit));
}

void TouchSliderBase::ToggleTypedSign()
{
    // With nothing typed yet this starts with a lone minus, which `CommitTypedNumber` ignores if
    // no digit follows.
    const auto text = typedText.value_or ("");
    SetTypedText (text.startsWithChar ('-') ? text.substring (1) : "-" + text);
}

// The way back from display to value. With a law the number is read as decibels; otherwise 25 on a
// display of 0 to 100 becomes 0.25 on a range of 0 to 1.
double TouchSliderBase::TypedNumberToValue (float number) const
{
    const auto* law = GetFaderLaw (scaleType);
    return law != nullptr ? law->GetPosition (number)
                          : MapRange (number, displayMinimum, displayMaximum, minimum, maximum);
}

void TouchSliderBase::CommitTypedNumber()
{
    // `typedText` must hold a value here, as `ProcessKeypadKey` checks. It is copied first because
    // the next line clears it.
    const auto text = *typedText;
    SetTypedText (std::nullopt);

    const auto typed = TypedNumberToValue (text.getFloatValue());
    // Constrained before comparing, so that typing a number beyond the end while already at that
    // end reports no change.
    if (text.containsAnyOf ("0123456789") && ConstrainValue (typed) != value.Get())
        SetValue (typed, Notification::UserChange);
}

void TouchSliderBase::focusGained (FocusChangeType)
{
    GrabHWFocus();
    keyboardFocusGained.Emit();
}

void TouchSliderBase::focusLost (FocusChangeType)
{
    // A number not yet committed is dropped, and the label shows the current value again.
    SetTypedText (std::nullopt);
    keyboardFocusLost.Emit();
}

// ---- Overlays

void TouchSliderOverlay::ProcessKeypadKey (int key)
{
    if (IsPlainEnter (key))
        closeRequested.Emit();
    else
        TouchSliderBase::ProcessKeypadKey (key);
}

// Without a default value a double tap does nothing.
void TouchSliderOverlay::OnDoubleTap()
{
    if (defaultValue)
        SetValue (*defaultValue, Notification::UserChange);
}

void TouchSliderOverlay::focusLost (FocusChangeType)
{
    // Focus that stays within the overlay, children included, changes nothing. If it went to the
    // touch target, the overlay takes it back. If it went elsewhere, the overlay drops a
    // half-typed number and asks to be closed.
    if (hasKeyboardFocus (true))
        return;
    if (auto* target = GetTouchTarget(); target != nullptr && target->hasKeyboardFocus (true))
        return grabKeyboardFocus();

    SetTypedText (std::nullopt);
    closeRequested.Emit();
}

TouchKnobWithHeaderOverlay::TouchKnobWithHeaderOverlay (const juce::String& headerText, const SliderSetup& setup)
    : TouchSliderOverlay (setup)
{
    AddHeader (headerLabel, headerText);
    // For a range of -1 to 1 this is 0. A unipolar knob gets no default here.
    if (IsBipolar())
        defaultValue = (minimum + maximum) / 2;
}

void TouchKnobWithHeaderOverlay::paint (juce::Graphics& g)
{
    // The insets count from the rim, while `FillRingSegment` takes radii: at a height of 400 they
    // are 34 and 72, so the segment runs between radii 166 and 128.
    const auto size = float (getHeight()), outerInset = 0.085f * size, innerInset = 0.18f * size;
    const auto centre = getLocalBounds().toFloat().getCentre();
    const auto arc = GetRotaryArcAngles (IsBipolar(), GetNormalisedValue (*this), knobArc);

    auto& look = TouchLookAndFeel::GetFor (*this);
    look.DrawKnobDial (g, getHeight(), centre, outerInset, innerInset);
    look.FillRingSegment (g, centre, TouchColours::KnobValue, size / 2 - outerInset, size / 2 - innerInset, arc.start,
                          arc.end);
}

void TouchKnobWithHeaderOverlay::resized()
{
    // Vertical positions are shares of the width as well, so the layout counts on a square
    // overlay.
    const auto perMille = [this] (int share) { return getWidth() * share / 1000; };
    headerLabel.setBounds (perMille (216), perMille (407), perMille (572), perMille (57));
    SetFontHeight (headerLabel, 38.03f);
    valueLabel.setBounds (perMille (250), perMille (468), perMille (500), perMille (120));
    SetFontHeight (valueLabel, 60.84f);
    valueLabel.setJustificationType (juce::Justification::centredTop);
    OnValueChanged();
}

// ---- Controls with an overlay

TouchSliderWithOverlay::TouchSliderWithOverlay (OverlaySupport& support, std::unique_ptr<TouchSliderOverlay> twin,
                                                const SliderSetup& setup)
    : TouchSliderBase (setup), overlaySupport (support), overlay (std::move (twin))
{
    // The twin must not be null. The touch target is added before it and so lies behind it.
    overlay->SetTouchTarget (&overlayTouchTarget);
    overlayHolder.addAndMakeVisible (overlayTouchTarget);
    overlayHolder.addAndMakeVisible (*overlay);

    // The two share their gestures, so each has to follow the other in the middle of one.
    overlay->SetValue (value.Get(), Notification::None);
    overlay->value.Connect (value, [this] (double now) { SetValue (now, Notification::None); });
    value.Connect (overlay->value, [this] (double now) { overlay->SetValue (now, Notification::None); });

    // The copies above pass `Notification::None`, so a change made by the user in the overlay is
    // reported to this control's listeners separately here.
    overlay->valueChangedByUser.Connect (value, [this] (double now) { valueChangedByUser.Emit (now); });
    overlay->gestureActive.Connect (value, [this] (bool active) { gestureActive.Set (active); });
    overlay->closeRequested.Connect (&TouchSliderWithOverlay::CloseOverlay, this);
    OnValueChanged();
}

void TouchSliderWithOverlay::OnDoubleTap()
{
    // The flag is set in the same test, so a further double tap while the overlay is shown does
    // nothing. A disabled overlay leaves the flag alone.
    if (! overlayEnabled || std::exchange (overlayShown, true))
        return;

    const auto border = GetOverlayBorder();
    // The face is shifted by the border so that the touch target around it starts at 0, 0. With a
    // border of 10 on each side, a face of 669 x 210 lies at 10, 10 in a target of 689 x 230.
    const juce::Rectangle<int> face (border.getLeft(), border.getTop(), GetOverlayWidth(), GetOverlayHeight());
    overlayTouchTarget.setBounds (border.addedTo (face));
    overlay->setBounds (face);
    overlay->OnValueChanged();
    overlaySupport.ShowOverlay (overlayHolder, overlayTouchTarget.getBounds().withCentre (touchPageBounds.getCentre()),
                                true);
}

void TouchSliderWithOverlay::CloseOverlay()
{
    // Cleared before hiding, so a second close request, such as one from the overlay losing its
    // focus, finds nothing left to do.
    if (std::exchange (overlayShown, false))
        overlaySupport.HideOverlay (overlayHolder);
}

void TouchSliderWithOverlay::ProcessKeypadKey (int key)
{
    if (IsPlainEnter (key))
        OnDoubleTap();
    else
        TouchSliderBase::ProcessKeypadKey (key);
}

void TouchSliderWithOverlay::enablementChanged()
{
    ShowEnablement (*this, GetTouchTarget());
    enabled.Set (isEnabled());
}

void TouchSliderWithOverlay::OnRangeChanged()
{
    // The limits are copied first, so that the overlay's own `OnRangeChanged` already sees them.
    overlay->minimum = minimum;
    overlay->maximum = maximum;
    overlay->OnRangeChanged();
    overlay->SetValue (overlay->value.Get(), Notification::None);
    OnValueChanged();
}

void TouchSliderWithOverlay::SetDisplayMinimum (double number)
{
    TouchSliderBase::SetDisplayMinimum (number);
    overlay->SetDisplayMinimum (number);
    // The value stays the same, but its text depends on the display range, so both labels are made
    // anew.
    OnRangeChanged();
}

void TouchSliderWithOverlay::SetDisplayMaximum (double number)
{
    TouchSliderBase::SetDisplayMaximum (number);
    overlay->SetDisplayMaximum (number);
    OnRangeChanged();
}

// The overlay holds its own copy of each setting, so this setter and those after it change both;
// otherwise the pop-up would behave differently from the control.
void TouchSliderWithOverlay::SetScaleType (TouchSliderTypes::ScaleTypes type)
{
    TouchSliderBase::SetScaleType (type);
    overlay->SetScaleType (type);
}

void TouchSliderWithOverlay::SetIncrement (double size)
{
    TouchSliderBase::SetIncrement (size);
    overlay->SetIncrement (size);
}

void TouchSliderWithOverlay::SetFineIncrement (double size)
{
    TouchSliderBase::SetFineIncrement (size);
    overlay->SetFineIncrement (size);
}

void TouchSliderWithOverlay::SetDefaultValue (double position)
{
    TouchSliderBase::SetDefaultValue (position);
    overlay->SetDefaultValue (position);
}

void TouchSliderWithOverlay::SetShowValueText (bool show)
{
    TouchSliderBase::SetShowValueText (show);
    overlay->SetShowValueText (show);
}

void TouchSliderWithOverlay::SetValueLabelText (const juce::String& text)
{
    TouchSliderBase::SetValueLabelText (text);
    overlay->SetValueLabelText (text);
}

void TouchSliderWithOverlay::SetValueTextFunction (std::function<juce::String (float)> function)
{
    // Passed on as a copy, because the overlay needs the function as well.
    TouchSliderBase::SetValueTextFunction (function);
    overlay->SetValueTextFunction (function);
}

// `headerText` is used only when no overlay is given and the default one is made.
TouchKnobWithoutHeader::TouchKnobWithoutHeader (OverlaySupport& support, const juce::String& headerText,
                                                const SliderSetup& setup, std::unique_ptr<TouchSliderOverlay> twin)
    : TouchSliderWithOverlay (
        support, twin != nullptr ? std::move (twin) : std::make_unique<TouchKnobWithHeaderOverlay> (headerText, setup),
        setup)
{
    SetPainter (std::make_unique<TouchKnobRingValuePainter> (IsBipolar(), knobArc));
}

void TouchKnobWithoutHeader::resized()
{
    // The lowest 17 percent belong to the label, and `GetPaintBounds` leaves the rest to the ring.
    valueLabel.setBoundsRelative (0, 0.83f, 1, 0.17f);
    // A label 10 pixels high gets a font height of 20; from 17 pixels on the limit of 33.46
    // applies.
    SetFontHeight (valueLabel, std::min (33.46f, 2.0f * float (valueLabel.getHeight())));
}
