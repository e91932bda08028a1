/*
 * Shows an element as a picture button and writes to it on a click. A click goes through the
 * binding to the element. The change callback returns to `ShowElement`, whose toggle state picks
 * the picture.
 */
#include "ui/controls/ImageTextButton.h"
#include "ui/controls/Pictures.h"
#include "ui/widgets/ButtonBinding.h"

/** A button of two pictures, lit while its element stands at the button's position. */
class ConnectableButton : public ConnectableComponent
{
public:
    using Data = ButtonData;

    ConnectableButton (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context),
          button (context.assets.GetImage (data.onImage), context.assets.GetImage (data.offImage)),
          binding (data, context, [this] (int) { ShowElement(); })
    {
        // The button never toggles itself, so it cannot show a state that the element has refused.
        button.onClick = [this] { binding.Switch (! button.getToggleState()); };
        button.addMouseListener (this, false);
        AddFullSize (button);
        ShowElement();
    }

private:
    struct Pictures : ImageTextButton
    {
        Pictures (const juce::Image& on, const juce::Image& off) : ImageTextButton (0, &on, &off, {}) {}

        void paintButton (juce::Graphics& g, bool, bool down) override
        {
            // A pressed button already looks lit; on release the toggle state decides again.
            const auto image = down || getToggleState() ? getDownImage() : getNormalImage();
            g.setOpacity (isEnabled() ? 1.0f : 0.3f);
            DrawPictureCentred (g, image, getLocalBounds());
        }
    };

    void mouseDown (const juce::MouseEvent& event) override
    {
        if (IsPlainPress (event))
            binding.SetHeld (true);
    }

    void mouseUp (const juce::MouseEvent& event) override
    {
        // JUCE runs the button's own `mouseUp`, and with it `onClick`, before its listeners, so
        // the write of a "Hold" button still falls inside the gesture that ends here.
        if (IsPlainPress (event))
            binding.SetHeld (false);
    }

    // Without a notification, or showing the element would count as a click and write to it.
    void ShowElement() { button.setToggleState (binding.IsLit(), juce::dontSendNotification); }

    // Declared before the binding, whose callback uses it.
    Pictures button;
    ButtonBinding binding;
};

WidgetType ButtonType() { return DescribeWidget<ConnectableButton> ("GuiButton"); }
