/*
 * Puts one large slider control in the middle of the screen and binds it to an element. The record
 * picks the kind of control, MakeControl builds it, and the binding then links it to the element
 * and reports changes to ShowName, which keeps the header up to date. The controls are wrapped so
 * that the keypad can close the overlay but not enter a value.
 */
#include "ui/touch/knobs/BarSliders.h"
#include "ui/touch/knobs/Faders.h"
#include "ui/widgets/TouchWidget.h"

namespace
{
/** The control does not know the unit of the element whose text it shows, so it takes no typed number. */
template <class Overlay>
class MostKeyPressSwallower : public Overlay
{
public:
    using Overlay::Overlay;

    // Enter asks the overlay to close. Other keys end here and don't reach the base class.
    void ProcessKeypadKey (int key) override
    {
        if (key == KeypadKey::enter)
            this->closeRequested.Emit();
    }
};

template <class Overlay, class... Arguments>
std::unique_ptr<TouchSliderOverlay> Make (const Arguments&... arguments)
{
    return std::make_unique<MostKeyPressSwallower<Overlay>> (arguments...);
}
} // namespace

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
            // Version 1 names no type, so it gets the knob with a header and the default setup.
            const auto version = node.ReadVersion (2);
            node.Read ("actions", actions);
            if (version == 2)
            {
                node.Read ("overlayType", overlayType);
                node.Read ("scaleType", setup.scale);
                // This relies on the order of the enumerators: the three before FaderCapGeneric
                // have a polarity and a minus sign, the faders don't. A new type must be placed on
                // the proper side.
                if (overlayType < OverlayType::FaderCapGeneric)
                {
                    node.Read ("polarityType", setup.polarity);
                    node.Read ("showMinusSign", setup.showMinusSign);
                }
            }
            node.Read ("handleName", handleName);
        }
    };

    // The control is limited to a centred square of 496 and is fully set up before Refresh brings
    // in the state of the element.
    TouchConnectableKnobOverlay (const Data& data, const WidgetContext& context)
        : TouchConnectableOverlay (data.name, context), control (MakeControl (data)),
          binding (*control, context.GetElement (data.handleName), [this] (int changes) { ShowName (changes); })
    {
        constexpr int size = 496;
        control->setBounds (juce::Rectangle (screenWidth, screenHeight).withSizeKeepingCentre (size, size));
        control->SetShowValueText (false); // the label shows the element's own text
        if (data.overlayType == Data::OverlayType::Slider)
        {
            // It has no other face than its text.
            control->valueLabel.setBounds (control->getLocalBounds());
            SetFontHeight (control->valueLabel, 60);
        }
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
            // The header starts empty, as ShowName later fills it with the element's name.
            case Type::KnobWithHeader: return Make<TouchKnobWithHeaderOverlay> ("", setup);
            case Type::HorizontalBarSlider: return Make<TouchHorizontalBarSliderOverlay> ("", setup);
            case Type::FaderCapGeneric: return Make<TouchFaderCapGenericOverlay> (setup);
            case Type::FaderCapMidi: return Make<TouchFaderCapMidiOverlay> (setup);
            case Type::FaderCapVolume: return Make<TouchFaderCapVolumeOverlay> (setup);
            case Type::FaderThresholdArrow: return Make<TouchFaderThresholdArrowOverlay> (setup);
            case Type::FaderCapMinimal: return Make<TouchFaderCapMinimalOverlay> (setup);
            // The plain slider shares the return below the switch, which also gives a result for a
            // value outside the enumeration.
            case Type::Slider: break;
        }
        return Make<TouchSliderOverlay> (setup);
    }

    // A new name alone waits for the next change.
    void ShowName (int changes)
    {
        // Only some controls have a header, and for the others the cast gives null and nothing
        // happens. The comparison is with the whole of changes, so a new name that arrives
        // together with another change is shown at once.
        if (auto* header = dynamic_cast<ControlWithHeader*> (control.get()); header && changes != nameChange)
            header->SetHeaderText (binding->GetName());
    }

    // Must stay above the binding, which is constructed with a reference to the control and has to
    // be destroyed before it.
    std::unique_ptr<TouchSliderOverlay> control;
    SliderBinding binding;
};

WidgetType KnobOverlayType() { return DescribeWidget<TouchConnectableKnobOverlay> ("KnobOverlay"); }
