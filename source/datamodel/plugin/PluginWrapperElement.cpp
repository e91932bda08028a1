/*
 * Shows one hosted parameter as a numeric element and keeps its last known value in a float.
 * SetValue clamps the number, passes it to the link and stores it at once; the link's later
 * reports arrive through OnChanged, OnWritten and OnWriteDone, which bring value and text up to
 * date and tell the listeners. Calls to the plug-in depend on IsEnabled, because the link can
 * disappear and another plug-in can have fewer parameters.
 */
#include "datamodel/plugin/PluginWrapperElement.h"

#include "datamodel/plugin/PluginNumericInputDisplayData.h"

#include <cmath>

// ReadValue already uses link and index, so both have to stay declared before value in the class.
PluginWrapperElement::PluginWrapperElement (ParameterLink* parameterLink, int parameterIndex)
    : link (parameterLink), index (parameterIndex), value (ReadValue())
{
}

PluginWrapperElement::~PluginWrapperElement() { EndOpenGesture(); }

// The flag makes a second call do nothing, so the destructor can follow an explicit call without
// ending the gesture twice.
void PluginWrapperElement::EndOpenGesture()
{
    if (gestureActive)
        SetGestureActive (false);
}

bool PluginWrapperElement::IsEnabled() { return link && index >= 0 && index < link->wrapper.GetPluginNumParameters(); }

ElementRange PluginWrapperElement::GetValueRange()
{
    if (! IsEnabled())
        return {};

    return { link->wrapper.GetPluginParameterMinimum (index), link->wrapper.GetPluginParameterMaximum (index) };
}

double PluginWrapperElement::GetIncrement (bool coarse)
{
    constexpr double continuousIncrement = 0.001;
    constexpr int mostStepsOfAChoice = 100; // up to here a coarse step skips nothing

    if (! IsEnabled())
        return 1;

    const auto steps = link->wrapper.GetPluginParameterNumSteps (index);
    const auto isStepped = steps >= 2 && steps != PluginWrapper::continuousSteps;
    // Five steps give 1 / 4 = 0.25, coarse or fine. 201 steps give 0.005, and 0.05 when coarse. A
    // count below 2 is treated as continuous, which also keeps the divisor above zero.
    const auto fine = isStepped ? 1.0 / (steps - 1) : continuousIncrement;
    return coarse && ! (isStepped && steps <= mostStepsOfAChoice) ? 10 * fine : fine;
}

double PluginWrapperElement::GetDefaultValue()
{
    return IsEnabled() ? link->wrapper.GetPluginParameterDefaultValue (index) : 0;
}

juce::String PluginWrapperElement::GetDisplayString()
{
    displayString = IsEnabled() ? std::optional (link->wrapper.GetPluginParameterText (index)) : std::nullopt;
    return displayString.value_or (juce::String());
}

juce::String PluginWrapperElement::GetTextForValue (double number)
{
    // The number is clamped first, so one beyond the range gets the text of the nearest limit. A
    // disabled element or a number that is not finite gives an empty text.
    const auto asked = ToPluginValue (number);
    return asked ? link->wrapper.GetPluginParameterTextForValue (index, *asked) : juce::String();
}

juce::StringArray PluginWrapperElement::GetHierarchicalTextForValue (double number)
{
    const auto asked = ToPluginValue (number);
    return asked ? link->wrapper.GetPluginParameterHierarchicalTextForValue (index, *asked) : juce::StringArray();
}

double PluginWrapperElement::GetValueForText (juce::String text)
{
    return IsEnabled() ? link->wrapper.GetPluginParameterValueForText (index, text) : 0;
}

juce::String PluginWrapperElement::GetName()
{
    return IsEnabled() ? link->wrapper.GetPluginParameterName (index) : juce::String();
}

double PluginWrapperElement::GetValue() { return IsEnabled() ? value : 0; }

bool PluginWrapperElement::HasTextForValue() { return IsEnabled() && link->wrapper.HasPluginParameterTextForValue(); }

bool PluginWrapperElement::HasValueForText() { return IsEnabled() && link->wrapper.HasPluginParameterValueForText(); }

ElementInterface::NumericInputPointer PluginWrapperElement::GetNumericInputDisplayData()
{
    return IsEnabled() ? std::make_shared<PluginNumericInputDisplayData> (*this) : nullptr;
}

void PluginWrapperElement::SetValue (double number)
{
    const auto written = ToPluginValue (number);

    // Past this check the element is enabled, so link may be dereferenced below.
    if (! written)
        return;

    // After a refused write the widget has to go back to what the plug-in has. To the cache in front of this element
    // that is no new value, so only the report that anything may have changed gets through.
    if (! link->Write (index, *written))
        return OnChanged (ReadValue());

    // displayString is left alone: the plug-in may not have the value yet, so the text is compared
    // later, in OnWritten.
    value = *written;
    Announce (&ElementListener::OnValueChanged);
}

void PluginWrapperElement::SetGestureActive (bool begin)
{
    // The flag changes even when the element is disabled. A link that vanishes in mid-drag
    // therefore leaves no gesture marked as open.
    gestureActive = begin;

    if (! IsEnabled())
        return;

    if (begin)
        link->wrapper.BeginPluginParameterChange (index);
    else
        link->wrapper.EndPluginParameterChange (index);
}

void PluginWrapperElement::Reload (ParameterLink* newLink)
{
    // The new link has to be in place before ReadValue, which reads through it and gives 0 if it
    // is null.
    link = TrackingPointer<ParameterLink> (newLink);
    OnChanged (ReadValue());
}

void PluginWrapperElement::OnChanged (float newValue)
{
    value = newValue;
    displayString.reset();
    Announce (&ElementListener::OnElementChanged);
}

void PluginWrapperElement::OnWritten (float newValue)
{
    StoreAndAnnounce (value, newValue, &ElementListener::OnValueChanged);

    // Different values can share one text, so listeners hear of a text change only if it differs
    // from the one handed out. After the reset nothing is compared until GetDisplayString fetches
    // a text again.
    if (displayString && IsEnabled() && *displayString != link->wrapper.GetPluginParameterText (index))
    {
        displayString.reset();
        Announce (&ElementListener::OnTextChanged);
    }
}

void PluginWrapperElement::OnWriteDone (bool overtaken)
{
    // Which of two values came last only the plug-in knows. While the user drags, the widget's own value counts.
    OnWritten (overtaken && ! gestureActive ? ReadValue() : value);
}

float PluginWrapperElement::ReadValue() { return IsEnabled() ? link->wrapper.GetPluginParameter (index) : 0; }

/** Plug-in and host get finite values within the range, whatever a modifier or a typed number made of them. */
std::optional<float> PluginWrapperElement::ToPluginValue (double number)
{
    // NaN and infinities are refused here and not clamped. With a range of 0 to 1, 1.7 becomes 1.
    if (! IsEnabled() || ! std::isfinite (number))
        return std::nullopt;

    return float (GetValueRange().Clamp (number));
}
