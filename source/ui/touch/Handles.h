#pragma once

#include "ui/controls/ValueControl.h"
#include "ui/touch/Input.h"

/** Bends the relation between a handle's place and its value. */
class HandleValueMapper
{
public:
    virtual ~HandleValueMapper() = default;

    // Places are fractions of the travel. A handle on one axis passes the ends of its range, one on two axes its first
    // and last pixel.
    virtual float ValueToPosition (float normalisedValue, float lower, float upper) = 0;
    virtual float PositionToValue (float fraction, float lower, float upper) = 0;
};

/** A small component that a finger moves about inside a range. */
class TouchDraggable : public juce::Component, public TouchGesturesListener
{
public:
    /** The limits of the top left corner during a drag. */
    struct DragRange
    {
        int minX = 0, maxX = 0, minY = 0, maxY = 0;
        bool operator== (const DragRange& o) const
        {
            return minX == o.minX && maxX == o.maxX && minY == o.minY && maxY == o.maxY;
        }
    };

    enum Direction
    {
        Normal, // the value grows to the right and upwards
        Reversed
    };

    TouchDraggable()
    {
        gestures.IgnoreLongPress();
        gestures.AddListener (this);
    }

    /** In the parent's coordinates. Its size less the handle's own is the travel that stands for the value. */
    void SetValueArea (const juce::Rectangle<int>& area) { valueArea = area; }
    void SetValueArea (int x, int y, int width, int height) { valueArea = { x, y, width, height }; }
    void SetDragRange (int minX, int maxX, int minY, int maxY) { dragRange.Set ({ minX, maxX, minY, maxY }); }

    void OnTouchUp (const juce::MouseEvent&) override { dragStart.reset(); }
    void OnDrag (const TouchDragData&) override;

    ConstProperty<DragRange> dragRange;
    juce::Rectangle<int> valueArea;
    TouchGesturesProcessor gestures { this, TouchGestureFlags::All };

protected:
    /** The pixels that the top left corner can take on one axis. */
    struct Travel
    {
        int start, end;
        bool fromEnd; // the fraction 0 stands there

        float GetFraction (int position) const;
        int GetPosition (double fraction) const;
    };

    Travel GetTravelX (bool reversed) const
    {
        return { valueArea.getX(), valueArea.getRight() - getWidth(), reversed };
    }
    Travel GetTravelY (bool reversed) const
    {
        return { valueArea.getY(), valueArea.getBottom() - getHeight(), ! reversed };
    }

private:
    std::optional<juce::Point<int>> dragStart;
};

/** A handle whose place along one axis stands for a value from 0 to 1. */
class TouchDraggableHandle : public TouchDraggable, public RangedUIControl<float>
{
public:
    enum Axis
    {
        Horizontal,
        Vertical
    };

    /** The mapper may be null; it is not owned. */
    TouchDraggableHandle (Axis, Direction, HandleValueMapper*);

    virtual void UpdatePositionFromValue();

    void OnValueChanged() override { UpdatePositionFromValue(); }
    void OnTouchDown (const juce::MouseEvent&) override { pressed.Emit(); }
    void OnTouchUp (const juce::MouseEvent&) override;
    void OnDrag (const TouchDragData&) override;

    Signal<void> moved, pressed;
    Axis axis;
    Direction direction;
    HandleValueMapper* mapper;

private:
    Travel GetTravel() const
    {
        return axis == Horizontal ? GetTravelX (direction == Reversed) : GetTravelY (direction == Reversed);
    }
};

/** A handle whose place stands for two values from 0 to 1. */
class TouchDraggableXYHandle : public TouchDraggable, public RangedUIControl<juce::Point<float>>
{
public:
    TouchDraggableXYHandle (Direction x, Direction y, HandleValueMapper* xMapper, HandleValueMapper* yMapper);

    virtual void UpdatePositionFromValue();

    void OnValueChanged() override { UpdatePositionFromValue(); }
    void OnTouchUp (const juce::MouseEvent&) override;
    void OnDrag (const TouchDragData&) override;

    Signal<void> moved;

    /** A change mirrors the value, so that the handle stays where it is. */
    ConstProperty<bool> invertX, invertY;
    ConstProperty<HandleValueMapper*> xMapper, yMapper;
};
