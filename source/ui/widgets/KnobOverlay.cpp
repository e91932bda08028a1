#include "ui/touch/knobs/BarSliders.h"
#include "ui/touch/knobs/Faders.h"
#include "ui/widgets/TouchWidget.h"

/** A large knob, bar or fader in the middle of the screen. */
class TouchConnectableKnobOverlay : public TouchConnectableOverlay
{
public:
    struct Data : OneHandleData<TouchOverlayData>
    {
        enum class OverlayType
        {
            KnobWithHeader,
            Slider,
            HorizontalBarSlider,
            FaderCapGeneric,
            FaderCapMidi,
            FaderCapVolume,
            FaderThresholdArrow,
            FaderCapMinimal
        };
        friend auto Names (OverlayType)
        {
            return std::array { "Knob With Header", "Slider",         "HorizontalBarSlider", "FaderCapGeneric",
                                "FaderCapMidi",     "FaderCapVolume", "FaderThresholdArrow", "FaderCapMinimal" };
        }

        OverlayType overlayType = OverlayType::KnobWithHeader;
        SliderSetup setup;

        void Load (const Node& node)
        {
            const auto version = node.ReadVersion (2);
            node.Read ("actions", actions);
            if (version == 2)
            {
                node.Read ("overlayType", overlayType);
                node.Read ("scaleType", setup.scale);
                if (overlayType < OverlayType::FaderCapGeneric)
                {
                    node.Read ("polarityType", setup.polarity);
                    node.Read ("showMinusSign", setup.showMinusSign);
                }
            }
            node.Read ("handleName", handleName);
        }
    };

    TouchConnectableKnobOverlay (const Data& data, const WidgetContext& context)
        : TouchConnectableOverlay (data.name, context), control (MakeControl (data)),
          binding (*control, context.GetElement (data.handleName), [this] (int changes) { ShowName (changes); })
    {
        constexpr int size = 496;
        control->setBounds (juce::Rectangle (screenWidth, screenHeight).withSizeKeepingCentre (size, size));
        control->SetShowValueText (false); // the label shows the element's own text
        binding.Refresh();
        addAndMakeVisible (*control);
        CloseOn (control->closeRequested);
    }

private:
    static std::unique_ptr<TouchSliderOverlay> MakeControl (const Data& data)
    {
        using Type = Data::OverlayType;
        const auto& setup = data.setup;
        switch (data.overlayType)
        {
            case Type::KnobWithHeader: return std::make_unique<TouchKnobWithHeaderOverlay> ("", setup);
            case Type::HorizontalBarSlider: return std::make_unique<TouchHorizontalBarSliderOverlay> ("", setup);
            case Type::FaderCapGeneric: return std::make_unique<TouchFaderCapGenericOverlay> (setup);
            case Type::FaderCapMidi: return std::make_unique<TouchFaderCapMidiOverlay> (setup);
            case Type::FaderCapVolume: return std::make_unique<TouchFaderCapVolumeOverlay> (setup);
            case Type::FaderThresholdArrow: return std::make_unique<TouchFaderThresholdArrowOverlay> (setup);
            case Type::FaderCapMinimal: return std::make_unique<TouchFaderCapMinimalOverlay> (setup);
            case Type::Slider: break;
        }
        return std::make_unique<TouchSliderOverlay> (setup);
    }

    // A new name alone waits for the next change.
    void ShowName (int changes)
    {
        if (auto* header = dynamic_cast<ControlWithHeader*> (control.get()); header && changes != nameChange)
            header->SetHeaderText (binding->GetName());
    }

    std::unique_ptr<TouchSliderOverlay> control;
    SliderBinding binding;
};

WidgetType KnobOverlayType() { return DescribeWidget<TouchConnectableKnobOverlay> ("KnobOverlay"); }
