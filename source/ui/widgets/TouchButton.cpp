/*
 * Ties a full-size touch toggle to an element through a ButtonBinding. A user's press goes to the
 * binding, and the binding's callback leads to ShowElement, which sets the toggle from IsLit
 * without a notification, so that showing a state is not taken for another press.
 */
#include "ui/touch/Buttons.h"
#include "ui/widgets/ButtonBinding.h"

/** A touch toggle that shows its name, or the record's pictures. */
class TouchConnectableButton : public ConnectableComponent
{
public:
    using Data = ButtonData;

    TouchConnectableButton (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), toggle (data.name, nullptr, false),
          binding (data, context, [this] (int) { ShowElement(); })
    {
        // Each picture is optional by itself: an invalid image leaves the toggle's own face for
        // that state.
        if (const auto image = context.assets.GetImage (data.offImage); image.isValid())
            toggle.SetUpImage (MakeFace (image));
        if (const auto image = context.assets.GetImage (data.onImage); image.isValid())
            toggle.SetDownImage (MakeFace (image));

        toggle.SetPartOfGroup (binding.inGroup);
        toggle.valueChangedByUser.Connect (*this,
                                           [this] (bool on)
                                           {
                                               // The toggle has already moved under the finger, so
                                               // when Switch returns false it is set back to what
                                               // the binding says.
                                               if (! binding.Switch (on))
                                                   ShowElement();
                                           });
        toggle.gestureActive.Connect (*this, [this] (bool held) { binding.SetHeld (held); });
        AddFullSize (toggle);
        new FollowingTouchTarget (&toggle, this, {}); // deletes itself with this widget
        ShowElement();
    }

private:
    static std::unique_ptr<juce::Component> MakeFace (const juce::Image& image)
    {
        const juce::Colour none;
        return std::make_unique<TouchPNGImageComponent> (image, TouchLookAndFeel::centredAtOwnSize, none, none, none,
                                                         BackgroundShape::none);
    }

    void ShowElement() { toggle.SetValue (binding.IsLit(), Notification::None); }

    TouchDrawableToggleButton toggle;
    // Declared after the toggle, which its callback uses, and so destroyed before it.
    ButtonBinding binding;
};

WidgetType TouchButtonType() { return DescribeWidget<TouchConnectableButton> ("Button"); }
