#include "ui/widgets/Widget.h"

/** A knob drawn from a film strip. The strip covers the values 0 to 1. */
class ConnectableKnob : public ConnectableComponent
{
public:
    struct Data : OneHandleData<>
    {
        enum class SliderStyle
        {
            Horizontal,
            Vertical,
            HorizontalVertical,
            LinearVertical,
            LinearHorizontal
        };
        friend auto Names (SliderStyle)
        {
            return std::array { "Horizontal", "Vertical", "HorizontalVertical", "LinearVertical", "LinearHorizontal" };
        }

        juce::String filmStrip;
        SliderStyle sliderStyle = SliderStyle::Vertical;
        int numFrames = 0, sensitivityScale = 1;
        bool showsTooltip = false;

        void Load (const Node& node)
        {
            const auto version = node.ReadVersion (3);
            node.Read ("filmStrip", filmStrip);
            if (version >= 2)
                node.Read ("sliderStyle", sliderStyle);
            node.Read ("numFrames", numFrames);
            node.Read ("showsTooltip", showsTooltip);
            node.Read ("handleName", handleName);
            if (version == 3)
                node.Read ("sensitivityScale", sensitivityScale);
        }

        void PreloadAssets (PageAssets& assets, const juce::File& folder) const override
        {
            assets.PreloadFilmStrip (unsigned (std::max (numFrames, 0)), filmStrip, folder);
        }
    };

    ConnectableKnob (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), knob (0, context.assets.GetFilmStrip (data.filmStrip), &shown),
          element (context.GetElement (data.handleName), [this] (int) { ShowElement(); }),
          isGearedDown (data.sensitivityScale > 1)
    {
        using Slider = juce::Slider;
        constexpr Slider::SliderStyle styles[] { Slider::RotaryHorizontalDrag, Slider::RotaryVerticalDrag,
                                                 Slider::RotaryHorizontalVerticalDrag, Slider::LinearVertical,
                                                 Slider::LinearHorizontal };
        const auto pixelsPerSweep = ToPixels (double (knob.getMouseDragSensitivity()) * data.sensitivityScale);

        knob.showTooltip = data.showsTooltip;
        knob.setSliderStyle (styles[size_t (data.sliderStyle)]);
        knob.setMouseDragSensitivity (std::max (pixelsPerSweep, 1));
        knob.onDragStart = [this] { element->SetGestureActive (true); };
        knob.onDragEnd = [this] { EndGesture(); };
        knob.onValueChange = [this] { WriteValue(); };
        AddFullSize (knob);
        ShowElement();
    }

private:
    // The control leaves the wheel to its parent.
    void mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel) override
    {
        if (knob.isEnabled() && element->IsEditable())
            knob.juce::Slider::mouseWheelMove (event.getEventRelativeTo (&knob), isGearedDown ? Least (wheel) : wheel);
        else
            ConnectableComponent::mouseWheelMove (event, wheel);
    }

    // However little the wheel turns, the slider moves by one step.
    static juce::MouseWheelDetails Least (juce::MouseWheelDetails wheel)
    {
        constexpr auto nextToNothing = 1e-6f;
        wheel.deltaX *= nextToNothing;
        wheel.deltaY *= nextToNothing;
        return wheel;
    }

    // The knob moves in steps, and a default may lie between two. The nearest step stands for it.
    void WriteValue()
    {
        const auto defaultValue = element->GetDefaultValue();
        const auto isDefault = std::abs (knob.getValue() - defaultValue) < knob.getInterval() / 2;
        element->SetValue (isDefault ? defaultValue : knob.getValue());
    }

    // While it was held the knob did not follow its element, which may have gone elsewhere or refused.
    void EndGesture()
    {
        element->SetGestureActive (false);
        ShowElement();
    }

    void ShowElement()
    {
        TakeRange(); // or the value would be cut to the range and the steps that the knob had before
        knob.SetValueAndText (element->GetDisplayString(), float (element->GetValue()));
        knob.SetResetValue (element->GetDefaultValue());
    }

    void TakeRange()
    {
        if (const auto range = element->GetValueRange(); range.max > range.min)
            knob.setRange (range.min, range.max, std::max (element->GetIncrement (false), 0.0));
        else
            knob.setRange (0, 1, 1);
    }

    FilmStripKnobWithReset knob;
    Binding<> element;
    const bool isGearedDown; // for fine work, which the wheel must not spoil
};

WidgetType KnobType() { return DescribeWidget<ConnectableKnob> ("GuiKnob"); }
