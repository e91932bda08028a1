#pragma once

#include "ui/widgets/Widget.h"

/** The element of a desktop or touch button. A lone button switches between the two ends of the range; in a group each
    button stands for one of as many evenly spread positions. */
class ButtonBinding
{
public:
    ButtonBinding (const ButtonData& data, const WidgetContext& context, std::function<void (int changes)> onChange)
        : inGroup (data.numButtonsInGroup > 1), holds (data.gestureBehaviour == ButtonGestureBehaviour::Hold),
          id (data.buttonId),
          element (context.GetElement (data.handleName), std::move (onChange), std::max (data.numButtonsInGroup, 2))
    {
    }

    bool IsLit() const { return element->IsEnabled() && id >= 0 && element->GetIndex() == unsigned (id); }

    /** False when the element takes no such write. */
    bool Switch (bool on)
    {
        const auto position = inGroup ? id : int (on);
        if (position < 0 || ! element->IsEditable())
            return false;

        if (holds)
            element->SetIndex (unsigned (position));
        else
            WriteInGesture (*element, unsigned (position));
        return true;
    }

    /** With the behaviour "Hold" the press is the gesture. */
    void SetHeld (bool held)
    {
        if (holds)
            element->SetGestureActive (held);
    }

    const bool inGroup;

private:
    const bool holds;
    const int id;
    Binding<DataModelElementAlternativeIndexAccessor> element;
};
