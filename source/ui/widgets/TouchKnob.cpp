/*
 * Builds a touch knob from a page record and keeps it in step with one element. The record's knob
 * type decides which fields are loaded, which painter draws the control and whether a value text
 * is laid over it. After construction the SliderBinding does the work: it carries the user's drags
 * to the element and the element's changes to the control. The painters differ only in looks,
 * while drag orientation and polarity are set on the control itself.
 */
#include "ui/widgets/Label.h"
#include "ui/widgets/TouchWidget.h"

/** A touch knob: a ring, a film strip, a picture that turns, or the bare text of its value. */
class TouchConnectableKnob : public ConnectableComponent
{
public:
    struct Data : OneHandleData<>
    {
        enum class KnobType
        {
            UnknownKnob,
            FilmStrip,
            ValueSlider,
            GenericLegacy,
            GenericNoLabel,
            RotatingImage
        };
        friend auto Names (KnobType)
        {
            // In the order of the enumerators, as are the other name lists here; a new value needs
            // its name at the same place.
            return std::array { "UnknownKnob",   "FilmStrip",      "ValueSlider",
                                "GenericLegacy", "GenericNoLabel", "RotatingImage" };
        }

        enum class Polarity
        {
            UniPolar,
            BiPolar
        };
        friend auto Names (Polarity) { return std::array { "UniPolar", "BiPolar" }; }

        enum class DragOrientation
        {
            Horizontal,
            Vertical,
            AbsoluteRotaryKnob
        };
        friend auto Names (DragOrientation) { return std::array { "Horizontal", "Vertical", "AbsoluteRotaryKnob" }; }

        KnobType knobType = KnobType::UnknownKnob;
        juce::String filmStrip, backgroundImage, foregroundImage;
        int numFrames = 0;
        bool invert = false;
        DragOrientation dragOrientation = DragOrientation::Vertical;
        TextStyleData textStyle;
        float imageScale = 1;
        Polarity polarity = Polarity::UniPolar;

        void Load (const Node& node)
        {
            const auto version = node.ReadVersion (5);
            // The type has to be read first, as LoadFace and the version 3 test below depend on
            // it.
            node.Read ("knobType", knobType);
            LoadFace (node, version);
            // In version 3 only film strips carry an orientation. Older records, and other types
            // in version 3, keep Vertical.
            if (version >= 4 || (version == 3 && knobType == KnobType::FilmStrip))
                node.Read ("dragOrientation", dragOrientation);
            node.Read ("handleName", handleName);
        }

        // Reads only what belongs to the type, so the other fields keep their defaults. A version
        // 1 film strip, for example, is never inverted.
        void LoadFace (const Node& node, unsigned version)
        {
            if (knobType == KnobType::FilmStrip)
            {
                node.Read ("filmStrip", filmStrip);
                node.Read ("numFrames", numFrames);
                if (version >= 2)
                    node.Read ("invert", invert);
            }
            else if (knobType == KnobType::ValueSlider)
            {
                node.Read ("textStyle", textStyle);
            }
            else if (knobType == KnobType::RotatingImage)
            {
                node.Read ("foregroundImage", foregroundImage);
                node.Read ("backgroundImage", backgroundImage);
                node.Read ("imageScale", imageScale);
            }
            else if (knobType != KnobType::UnknownKnob && version == 5)
            {
                // This is reached by the two generic types only; before version 5 they stay
                // unipolar.
                node.Read ("polarity", polarity);
            }
        }

        void PreloadAssets (PageAssets& assets, const juce::File& folder) const override
        {
            assets.PreloadImage (backgroundImage, folder);
            assets.PreloadImage (foregroundImage, folder);
            // A negative count becomes 0 before the cast, as -1 would turn into 4294967295 frames.
            assets.PreloadFilmStrip (unsigned (std::max (numFrames, 0)), filmStrip, folder);
        }
    };

    TouchConnectableKnob (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), control (context.overlays, {}, GetSetup (data)),
          binding (control, context.GetElement (data.handleName))
    {
        using Orientation = TouchSliderBase::Orientation;
        // Indexed by the value of DragOrientation, so both must keep the same order:
        // AbsoluteRotaryKnob is 2 and picks AbsoluteRotary.
        constexpr Orientation orientations[] { Orientation::Horizontal, Orientation::Vertical,
                                               Orientation::AbsoluteRotary };
        const auto hasLabel = data.knobType == Data::KnobType::GenericLegacy;

        control.overlayEnabled = false;
        control.SetOrientation (orientations[size_t (data.dragOrientation)]);
        control.SetPainter (MakePainter (data, context.assets));
        control.SetShowValueText (hasLabel);
        control.valueLabel.setVisible (hasLabel);
        // The binding refreshes nothing when it is built, so the first values are fetched here.
        // With a disabled element the control keeps its own until a change is reported.
        if (binding->IsEnabled())
            binding.Refresh();

        AddFullSize (control);
        new FollowingTouchTarget (&control, this, {}); // deletes itself with this widget

        // Comes after the control has been added, so that the text lies in front of it.
        if (data.knobType == Data::KnobType::ValueSlider)
            AddValueText (data, context);
    }

private:
    static bool IsBipolar (const Data& data) { return data.polarity == Data::Polarity::BiPolar; }

    static SliderSetup GetSetup (const Data& data)
    {
        SliderSetup setup;
        if (IsBipolar (data))
            setup.polarity = TouchSliderTypes::PolarityTypes::Bipolar;
        return setup;
    }

    // Not static, since the film strip painter is given the address of this widget's shown
    // property. The unknown type ends at the ring, together with the two generic ones.
    std::unique_ptr<SliderPainter> MakePainter (const Data& data, const PageAssets& assets)
    {
        if (data.knobType == Data::KnobType::FilmStrip)
            return std::make_unique<TouchSliderFilmstripPainter> (assets.GetFilmStrip (data.filmStrip), data.invert,
                                                                  &shown);
        if (data.knobType == Data::KnobType::RotatingImage)
            return std::make_unique<TouchKnobRotatingImagePainter> (assets.GetImage (data.backgroundImage),
                                                                    assets.GetImage (data.foregroundImage), knobArc,
                                                                    juce::jlimit (-100.0f, 100.0f, data.imageScale));
        if (data.knobType == Data::KnobType::ValueSlider)
            return std::make_unique<TouchSliderNullPainter>();
        return std::make_unique<TouchKnobRingValuePainter> (IsBipolar (data), knobArc);
    }

    // Takes the context by value because it changes the bounds. Those are reset first, so that the
    // knob's own transform and visibility rule are not handed on to the child as well.
    void AddValueText (const Data& data, WidgetContext context)
    {
        TouchConnectableLabel::Data label;
        label.type = TouchConnectableLabel::Data::LabelType::Value;
        label.textStyle = data.textStyle;
        label.handleName = data.handleName;

        // It fills the knob, and shows whenever that does.
        context.bounds = {};
        // Proportional bounds are multiplied by the parent's size, so 1 by 1 in a knob of 90 by 60
        // gives 90 by 60.
        context.bounds.boundsType = BoundsData::BoundsType::Proportional;
        context.bounds.bounds = { 1.0f, 1.0f };
        addAndMakeVisible (valueTextLabel.emplace (label, context));
    }

    TouchKnobWithoutHeader control;
    // Holds a reference to the control, so it must be declared after it.
    SliderBinding binding;
    std::optional<TouchConnectableLabel> valueTextLabel;
};

WidgetType TouchKnobType() { return DescribeWidget<TouchConnectableKnob> ("Knob"); }
