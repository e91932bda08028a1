#include "ui/touch/Handles.h"

namespace
{
/** The low end wins where the two cross. */
int Limit (int position, int low, int high) { return position < low ? low : std::min (position, high); }
} // namespace

float TouchDraggable::Travel::GetFraction (int position) const
{
    return float (fromEnd ? end - position : position - start) / float (end == start ? 1 : end - start);
}

int TouchDraggable::Travel::GetPosition (double fraction) const
{
    // A float that was made from a pixel may lie a hair above it; rounded up, the handle would creep with every touch.
    constexpr double tolerance = 0.001;
    const auto offset = fraction > 0 ? int (std::ceil ((end - start) * std::min (fraction, 1.0) - tolerance)) : 0;
    return Limit (fromEnd ? end - offset : start + offset, start, end);
}

void TouchDraggable::OnDrag (const TouchDragData& drag)
{
    if (! dragStart)
        dragStart = getPosition();

    // From the whole movement, so that rounding never adds up; and in the page's pixels, so that it stays under the
    // finger.
    const auto total = juce::Point (drag.totalX, drag.totalY).toFloat() / getApproximateScaleFactorForComponent (this);
    const auto wanted = *dragStart + total.roundToInt();
    const auto range = dragRange.Get();
    setTopLeftPosition (Limit (wanted.x, range.minX, range.maxX), Limit (wanted.y, range.minY, range.maxY));
}

TouchDraggableHandle::TouchDraggableHandle (Axis along, Direction towards, HandleValueMapper* valueMapper)
    : RangedUIControl (0, 0, 1), axis (along), direction (towards), mapper (valueMapper)
{
    setWantsKeyboardFocus (true);
}

void TouchDraggableHandle::UpdatePositionFromValue()
{
    auto fraction = GetNormalisedValue (value.Get(), minimum, maximum);
    if (mapper != nullptr)
        fraction = mapper->ValueToPosition (float (fraction), minimum, maximum);

    const auto position = GetTravel().GetPosition (fraction);
    setTopLeftPosition (axis == Horizontal ? valueArea.getPosition().withX (position)
                                           : valueArea.getPosition().withY (position));
}

void TouchDraggableHandle::OnDrag (const TouchDragData& drag)
{
    gestureActive.Set (true);
    TouchDraggable::OnDrag (drag);

    const auto fraction = ConstrainValue (GetTravel().GetFraction (axis == Horizontal ? getX() : getY()));
    SetValue (mapper != nullptr ? mapper->PositionToValue (fraction, minimum, maximum) : fraction,
              Notification::UserChange);
    moved.Emit();
}

void TouchDraggableHandle::OnTouchUp (const juce::MouseEvent& event)
{
    TouchDraggable::OnTouchUp (event);
    gestureActive.Set (false);
}

TouchDraggableXYHandle::TouchDraggableXYHandle (Direction x, Direction y, HandleValueMapper* mapperOfX,
                                                HandleValueMapper* mapperOfY)
    : RangedUIControl ({}, {}, { 1, 1 }), invertX (x == Reversed), invertY (y == Reversed), xMapper (mapperOfX),
      yMapper (mapperOfY)
{
    invertX.Connect (value, [this] { SetValue (value.Get().withX (1 - value.Get().x), Notification::None); });
    invertY.Connect (value, [this] { SetValue (value.Get().withY (1 - value.Get().y), Notification::None); });
    xMapper.Connect (&TouchDraggableXYHandle::UpdatePositionFromValue, this);
    yMapper.Connect (&TouchDraggableXYHandle::UpdatePositionFromValue, this);
}

void TouchDraggableXYHandle::UpdatePositionFromValue()
{
    const auto place = [] (Travel travel, HandleValueMapper* mapper, double fraction)
    {
        if (mapper != nullptr && travel.start != travel.end)
            fraction = mapper->ValueToPosition (float (fraction), float (travel.start), float (travel.end));
        return travel.GetPosition (fraction);
    };

    const auto now = value.Get();
    setTopLeftPosition (place (GetTravelX (invertX), xMapper, GetNormalisedValue (now.x, minimum.x, maximum.x)),
                        place (GetTravelY (invertY), yMapper, GetNormalisedValue (now.y, minimum.y, maximum.y)));
}

void TouchDraggableXYHandle::OnDrag (const TouchDragData& drag)
{
    const auto read = [] (Travel travel, HandleValueMapper* mapper, int position)
    {
        if (travel.start == travel.end)
            return 0.0f;

        const auto fraction = travel.GetFraction (position);
        return mapper != nullptr ? mapper->PositionToValue (fraction, float (travel.start), float (travel.end))
                                 : fraction;
    };

    gestureActive.Set (true);
    TouchDraggable::OnDrag (drag);
    SetValue ({ read (GetTravelX (invertX), xMapper, getX()), read (GetTravelY (invertY), yMapper, getY()) },
              Notification::UserChange);
    moved.Emit();
}

void TouchDraggableXYHandle::OnTouchUp (const juce::MouseEvent& event)
{
    TouchDraggable::OnTouchUp (event);
    gestureActive.Set (false);
}
