#pragma once

#include "wrapper/threading/Signals.h"

#include <juce_graphics/juce_graphics.h>

#include <algorithm>
#include <cmath>

enum class Notification
{
    None,
    UserChange
};

/** The value of a control, and what tells the user's edits from changes that come from outside. */
template <class T>
class UIControl : public TypedSignalListener<void>
{
public:
    explicit UIControl (T initial) : value (initial)
    {
        value.Connect (*this, [this] (const T&) { OnValueChanged(); });
    }
    virtual ~UIControl() = default;

    virtual T ConstrainValue (const T& v) { return v; }

    /** Runs with every change of `value`, from wherever it comes. */
    virtual void OnValueChanged() = 0;

    /** Works in the middle of a gesture too. */
    void SetValue (const T& v, Notification notification)
    {
        value.Set (ConstrainValue (v));
        if (notification == Notification::UserChange)
            valueChangedByUser.Emit (value.Get());
    }

    /** For values from outside, which never move a control under the user's finger. */
    void SetValue (const T& v)
    {
        if (! gestureActive.Get())
            SetValue (v, Notification::None);
    }

    ConstSignal<T> valueChangedByUser;
    ConstProperty<T> value;
    ConstProperty<bool> gestureActive { false };
};

/** A control whose value stays in a range and, where `step` is not 0, on a grid. */
template <class T>
class RangedUIControl : public UIControl<T>
{
public:
    RangedUIControl (T initial, T lowest, T highest) : UIControl<T> (initial), minimum (lowest), maximum (highest) {}

    T ConstrainValue (const T& v) override { return Constrain (v, minimum, maximum, step); }
    void OnValueChanged() override {}

    /** Owners call this after they have changed `minimum` or `maximum`. */
    virtual void OnRangeChanged() {}

    T minimum, maximum, step {};

private:
    template <class N>
    static N Constrain (N v, N low, N high, N grid)
    {
        if (grid > 0)
            v = static_cast<N> (std::floor (double ((v - low) / grid))) * grid + low;
        return v < low ? low : std::min (high, v);
    }

    template <class N>
    static juce::Point<N> Constrain (juce::Point<N> v, juce::Point<N> low, juce::Point<N> high, juce::Point<N> grid)
    {
        return { Constrain (v.x, low.x, high.x, grid.x), Constrain (v.y, low.y, high.y, grid.y) };
    }
};

/** How far a value lies from one end of a range to the other; 1 for an empty range. */
inline double GetNormalisedValue (double value, double minimum, double maximum)
{
    return maximum == minimum ? 1.0 : (value - minimum) / (maximum - minimum);
}

inline double GetNormalisedValue (const RangedUIControl<double>& control)
{
    return GetNormalisedValue (control.value.Get(), control.minimum, control.maximum);
}

struct Unchanged
{
    template <class T>
    T operator() (T v) const
    {
        return v;
    }
};

/** The control takes the property's value at once; from then on each follows the other, until either goes. */
template <class P, class T, class ToControl = Unchanged, class ToProperty = Unchanged>
void LinkControl (ConstProperty<P>& property, UIControl<T>& control, ToControl toControl = {},
                  ToProperty toProperty = {})
{
    const auto shown = [&property, toControl] { return static_cast<T> (toControl (property.Get())); };
    control.SetValue (shown());
    property.Connect (control, [&control, shown] { control.SetValue (shown()); });

    // A coarse control that only shows the property must not write its rounding back.
    control.value.Connect (property,
                           [&property, shown, toProperty] (const T& v)
                           {
                               if (! (v == shown()))
                                   property.Set (static_cast<P> (toProperty (v)));
                           });
}

/** The second control takes the value of the first; from then on each follows the other unless it is being held. */
template <class T>
void LinkControls (UIControl<T>& first, UIControl<T>& second)
{
    first.value.Connect (second, [&second] (const T& v) { second.SetValue (v); });
    second.value.Connect (first, [&first] (const T& v) { first.SetValue (v); });
    second.SetValue (first.value.Get());
}
