#pragma once

// What keeps properties, elements and widgets in step.

#include "datamodel/Accessors.h"

#include <functional>

/** The target takes the value of the source, now and with every change, until one of the two dies. */
template <class T>
void Follow (ConstProperty<T>& target, ConstProperty<T>& source)
{
    source.Connect (target, [&target] (const T& value) { target.Set (value); });
    target.Set (source.Get());
}

/** b takes the value of a, then each follows the other. */
template <class T>
void BindBothWays (ConstProperty<T>& a, ConstProperty<T>& b)
{
    Follow (b, a);
    Follow (a, b);
}

/** Keeps a listener registered with the notifier that a property points to, and reports every change of that. */
template <class L, class Source>
void ListenToPointee (ConstProperty<Source*>& pointer, L& listener, std::function<void()> onChange)
{
    const auto move = [&listener] (Source* previous, Source* now)
    {
        if (previous != nullptr)
            previous->RemoveListener (&listener);

        if (now != nullptr)
            now->AddListener (&listener);
    };

    move (nullptr, pointer.Get());
    pointer.ConnectOldNew (listener, move);
    pointer.Connect (listener, std::move (onChange));
}

/** Gesture on, value, gesture off. */
inline void WriteInGesture (DataModelElementAccessor& accessor, double value)
{
    // The gesture must end even when the write deletes the caller's accessor.
    DataModelElementAccessor own (accessor.GetHandle(), nullptr);
    own.SetGestureActive (true);
    own.SetValue (value);
    own.SetGestureActive (false);
}

inline void WriteInGesture (DataModelElementIndexAccessorBase& accessor, unsigned index)
{
    if (! accessor.IsEditable())
        return;

    DataModelElementAccessor byValue (accessor.GetHandle(), nullptr);
    WriteInGesture (byValue, accessor.IndexToValue (index));
}

enum ElementChange
{
    valueChange = 1,
    rangeChange = 2,
    textChange = 4,
    nameChange = 8,
    enabledChange = 16,
    stringListChange = 32,
    plotDataChange = 64,
    anyChange = 127
};

/** An element as a widget uses it: an accessor, and one function that is told what changed, as ElementChange bits.
    The constructor never calls that function: a widget shows its first state itself. */
template <class Accessor = DataModelElementAccessor>
class Binding
{
public:
    /** The alternative index accessor takes its number of positions. */
    template <class... Count>
    Binding (const ElementHandle& element, std::function<void (int changes)> onChange, Count... numPositions)
        : accessor (unsigned (numPositions)..., element, &relay)
    {
        // Only now, because some elements speak as soon as they have a listener.
        relay.onChange = std::move (onChange);
    }

    Binding (const Binding&) = delete;
    Binding& operator= (const Binding&) = delete;

    Accessor* operator->() { return &accessor; }
    const Accessor* operator->() const { return &accessor; }
    Accessor& operator*() { return accessor; }
    const Accessor& operator*() const { return accessor; }

private:
    struct Relay : ElementListener
    {
        void OnValueChanged (ElementPointer) override { Tell (valueChange); }
        void OnRangeChanged (ElementPointer) override { Tell (rangeChange); }
        void OnTextChanged (ElementPointer) override { Tell (textChange); }
        void OnNameChanged (ElementPointer) override { Tell (nameChange); }
        void OnEnabledChanged (ElementPointer) override { Tell (enabledChange); }
        void OnStringListChanged (ElementPointer) override { Tell (stringListChange); }
        void OnPlotDataChanged (ElementPointer) override { Tell (plotDataChange); }
        void OnElementChanged (ElementPointer) override { Tell (anyChange); }

        void Tell (int changes)
        {
            if (onChange)
                onChange (changes);
        }

        std::function<void (int changes)> onChange;
    };

    Relay relay;
    Accessor accessor;
};
