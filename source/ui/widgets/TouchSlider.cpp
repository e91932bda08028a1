/*
 * Builds a touch slider from a page record and keeps it in step with one element. The slider type
 * and direction choose first the control and then the painter that draws it. From then on the
 * SliderBinding carries drags to the element and changes back. At the end of each refresh it calls
 * OnElementShown, which puts this widget's own drag steps over those the binding has just set and
 * keeps the header up to date.
 */
#include "ui/touch/knobs/BarSliders.h"
#include "ui/widgets/TouchWidget.h"

/** A touch slider: a coloured bar, or a thumb that may run on a track or uncover a picture. */
class TouchConnectableSlider : public ConnectableComponent
{
public:
    struct Data : OneHandleData<>
    {
        enum class SliderType
        {
            UnknownSlider,
            GenericLegacy,
            ColourBar,
            TrackAndThumb
        };
        friend auto Names (SliderType)
        {
            return std::array { "UnknownSlider", "GenericLegacy", "ColourBar", "TrackAndThumb" };
        }

        enum class Direction
        {
            Vertical,
            Horizontal
        };
        friend auto Names (Direction) { return std::array { "Vertical", "Horizontal" }; }

        juce::String thumbImage, revealedImage;
        SliderType sliderType = SliderType::GenericLegacy;
        Direction direction = Direction::Horizontal;
        SliderColours colours = TouchLookAndFeel::GetDefaultSliderColours();
        bool isBipolar = false, thumbTrackVisible = true;
        TouchLookAndFeel::RevealType revealType = TouchLookAndFeel::RevealType::Normal;

        void Load (const Node& node)
        {
            const auto version = node.ReadVersion (4);
            // A version 1 record names no type and stays GenericLegacy.
            if (version >= 2)
                node.Read ("sliderType", sliderType);
            // A legacy slider has no direction in its record and so stays horizontal.
            if (sliderType != SliderType::GenericLegacy)
                node.Read ("direction", direction);
            if (sliderType == SliderType::ColourBar)
                LoadBar (node);
            if (sliderType == SliderType::TrackAndThumb)
                LoadThumb (node, version);
            node.Read ("handleName", handleName);
        }

        void LoadBar (const Node& node)
        {
            node.Read ("backgroundColour", colours.background);
            node.Read ("outlineColour", colours.outline);
            node.Read ("valueColour", colours.value);
            node.Read ("isBipolar", isBipolar);
        }

        void LoadThumb (const Node& node, unsigned version)
        {
            node.Read ("thumbImage", thumbImage);
            // Version 2 thumbs keep the defaults: a visible track and no revealed picture.
            if (version >= 3)
            {
                node.Read ("thumbTrackVisible", thumbTrackVisible);
                node.Read ("revealedImage", revealedImage);
            }
            if (version >= 4)
                node.Read ("revealType", revealType);
        }

        // Both names are passed on whatever the type, though only TrackAndThumb loads them.
        void PreloadAssets (PageAssets& assets, const juce::File& folder) const override
        {
            assets.PreloadImage (thumbImage, folder);
            assets.PreloadImage (revealedImage, folder);
        }
    };

    TouchConnectableSlider (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), slider (MakeSlider (data, context.overlays)),
          binding (*slider, context.GetElement (data.handleName), [this] (int changes) { OnElementShown (changes); })
    {
        slider->overlayEnabled = false;
        slider->SetShowValueText (false); // the label shows the element's own text
        slider->valueLabel.setVisible (data.sliderType == Data::SliderType::GenericLegacy);
        // Only UnknownSlider gets no painter here.
        if (auto painter = MakePainter (data, context.assets))
            slider->SetPainter (std::move (painter));
        // The first refresh reports every kind of change, so OnElementShown also sets steps and
        // header here. For a disabled element this waits until the binding reports a change.
        if (binding->IsEnabled())
            binding.Refresh();

        AddFullSize (*slider);
        new FollowingTouchTarget (slider.get(), this, {}); // deletes itself with this widget
    }

private:
    // The legacy type is tested first, so direction counts for the other types only. A vertical
    // slider of any of those is a knob control that is drawn as a slider by its painter.
    static std::unique_ptr<TouchSliderWithOverlay> MakeSlider (const Data& data, OverlaySupport& overlays)
    {
        if (data.sliderType == Data::SliderType::GenericLegacy)
            return std::make_unique<TouchHorizontalBarSlider> (overlays, "", SliderSetup());
        if (data.direction == Data::Direction::Horizontal)
            return std::make_unique<TouchHorizontalBarMixerPadSlider> (overlays, "", SliderSetup());
        return std::make_unique<TouchKnobWithoutHeader> (overlays, "", SliderSetup());
    }

    /** Null where the control keeps its own. */
    static std::unique_ptr<SliderPainter> MakePainter (const Data& data, const PageAssets& assets)
    {
        const auto vertical = data.direction == Data::Direction::Vertical;
        const auto thumb = assets.GetImage (data.thumbImage), revealed = assets.GetImage (data.revealedImage);
        switch (data.sliderType)
        {
            case Data::SliderType::GenericLegacy:
                return std::make_unique<TouchSliderBarPainter> (false, false, 0.5f, data.colours);
            case Data::SliderType::ColourBar:
                // Unlike the legacy bar, this one follows the record's direction and polarity.
                return std::make_unique<TouchSliderBarPainter> (vertical, data.isBipolar, 1.0f, data.colours);
            case Data::SliderType::TrackAndThumb:
                // A revealed picture wins over thumbTrackVisible, which is looked at only when no
                // picture is named. The test is on the name, not on whether the image was loaded.
                if (data.revealedImage.isNotEmpty())
                    return std::make_unique<TouchSliderRevealAndThumbPainter> (thumb, revealed, vertical,
                                                                               data.revealType);
                if (data.thumbTrackVisible)
                    return std::make_unique<TouchSliderTrackAndThumbPainter> (thumb, vertical);
                return std::make_unique<TouchSliderThumbOnlyPainter> (thumb, vertical);
            case Data::SliderType::UnknownSlider: break;
        }
        return nullptr;
    }

    void OnElementShown (int changes)
    {
        // Drags here take a tenth of the fine step; pages are tuned to it.
        if (changes & (rangeChange | enabledChange))
        {
            // TakeRange sets the normal and the fine step on these same two changes. This runs
            // after it and replaces both: the fine step becomes the normal one, and the fine one
            // becomes 0. Set once in the constructor, they would be lost at the next change of
            // range.
            slider->SetIncrement (binding->GetIncrement (false));
            slider->SetFineIncrement (0);
        }

        // Not every control that MakeSlider returns need have a header; the cast gives null for
        // one without.
        if (auto* header = dynamic_cast<ControlWithHeader*> (slider.get()); header && (changes & nameChange))
            header->SetHeaderText (binding->GetName().toUpperCase());
    }

    // Declared before the binding, which keeps a reference to the control and has to be destroyed
    // first.
    std::unique_ptr<TouchSliderWithOverlay> slider;
    SliderBinding binding;
};

WidgetType TouchSliderType() { return DescribeWidget<TouchConnectableSlider> ("Slider"); }
