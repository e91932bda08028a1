/*
 * Holds what touch sliders and overlays share. SliderBinding takes changes of an element through
 * Refresh to the control, and the user's changes through Write to the element.
 * TouchConnectableOverlay gathers the actions for lost focus and runs them when a signal or a
 * titlebar press closes it.
 */
#include "ui/widgets/TouchWidget.h"

SliderBinding::SliderBinding (TouchSliderBase& control, const ElementHandle& handle,
                              std::function<void (int changes)> after)
    : slider (control), afterRefresh (std::move (after)), element (handle, [this] (int changes) { Refresh (changes); })
{
    slider.valueChangedByUser.Connect (&SliderBinding::Write, this);
    slider.gestureActive.Connect (*this, [this] (bool begin) { element->SetGestureActive (begin); });
}

void SliderBinding::Refresh (int changes)
{
    // The range goes first, so that the value below is set against the new limits.
    if (changes & (rangeChange | enabledChange))
        TakeRange();

    // Only a change of the name alone skips the value; a name change together with others does
    // not.
    if (changes != nameChange)
    {
        slider.SetValue (element->GetValue(), Notification::None);
        slider.SetValueLabelText (element->GetDisplayString());
    }

    if (afterRefresh)
        afterRefresh (changes);
}

void SliderBinding::Write (double value)
{
    // Pages also use knobs as needles, which a hand must not bend.
    if (element->IsEditable())
        element->SetValue (value);
    else
        Refresh (valueChange);
}

void SliderBinding::TakeRange()
{
    slider.SetIncrement (element->GetIncrement (true));
    slider.SetFineIncrement (element->GetIncrement (false));

    if (const auto range = element->GetValueRange(); range != ElementRange { slider.minimum, slider.maximum })
    {
        slider.minimum = range.min;
        slider.maximum = range.max;
        slider.OnRangeChanged();
        slider.repaint(); // the same value now stands at another place
    }

    // Stores the new range and compares the old one. The optional starts empty, so the first call
    // always tells the slider.
    if (const auto range = element->GetDisplayRange(); std::exchange (displayRange, range) != range)
    {
        slider.SetDisplayMinimum (range.min);
        slider.SetDisplayMaximum (range.max);
    }
}

void PlainOverlayData::Load (const Node& node)
{
    node.RequireVersion (1);
    node.Read ("actions", actions);
    node.Read ("handleName", handleName);
}

TouchConnectableOverlay::TouchConnectableOverlay (const juce::String& name, const WidgetContext& context)
    : ConnectableComponent (name, context),
      focusLostActions (context.GetActions (int (TouchOverlayData::Actions::FocusLost)))
{
    setInterceptsMouseClicks (false, true);
}

void TouchConnectableOverlay::FireFocusLostActions()
{
    // Still true while the actions run, so a nested call returns at once.
    if (std::exchange (running, true))
        return;

    // False means that an action deleted this overlay, so its member must not be touched any more.
    if (RunActions (focusLostActions, nullptr))
        running = false;
}

void TouchConnectableOverlay::CloseOnPress (juce::Component& titlebar)
{
    titlebar.setInterceptsMouseClicks (true, true);
    titlebarPresses.emplace (titlebar).down = [this] { FireFocusLostActions(); };
}
