#pragma once

#include "wrapper/threading/Tracking.h"

/** The arguments of `HWFocusable::ProcessCursorKey`. */
namespace CursorKey
{
constexpr int back = 0, forward = 1, up = 2, down = 3;
}

/** The arguments of `HWFocusable::ProcessKeypadKey`, beside the digits 0 to 9. */
namespace KeypadKey
{
constexpr int sign = 10, enter = 11;
constexpr bool IsDigit (int key) { return key >= 0 && key <= 9; }
} // namespace KeypadKey

/** Something that can be the one target of a controller's data wheel, keypad and cursor keys. */
class HWFocusable : public Trackable
{
public:
    virtual ~HWFocusable()
    {
        if (HasHWFocus())
            holder = nullptr;
    }

    virtual void OnHWFocusGained() {}
    virtual void OnHWFocusLost() {}
    virtual bool ProcessCursorKey (int /*key*/, bool /*flag*/) { return false; }
    virtual void ProcessKeypadKey (int /*key*/) {}
    virtual void ProcessDataWheelIncrement (bool fine) { ProcessDataWheelRotation (1, fine); }
    virtual void ProcessDataWheelDecrement (bool fine) { ProcessDataWheelRotation (-1, fine); }
    virtual void ProcessDataWheelRotation (signed char /*steps*/, bool /*fine*/) {}

    void GrabHWFocus()
    {
        if (HasHWFocus() || ! acceptsHWFocus)
            return;

        auto* previous = holder;
        holder = this;
        if (previous != nullptr)
            previous->OnHWFocusLost();
        if (holder != nullptr) // the loser may have passed the focus on
            holder->OnHWFocusGained();
    }

    bool HasHWFocus() const { return holder == this; }
    static HWFocusable* GetHWFocused() { return holder; }

    bool acceptsHWFocus = true;

private:
    static inline HWFocusable* holder = nullptr;
};

/** A group of focusable things. The highlight is painted by the nearest one above the focused item. */
class HWFocusablesContainer
{
public:
    virtual ~HWFocusablesContainer() = default;
    virtual HWFocusable* GetFocusedItem() { return nullptr; }
};
