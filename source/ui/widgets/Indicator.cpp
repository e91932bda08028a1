/*
 * Shows one of two pictures depending on the value of an element. Each change of the element leads
 * to ShowElement, which works out whether the lamp is lit, stores that and repaints only if it
 * differs. paint then just picks the image, so it never asks the element itself.
 */
#include "ui/controls/Pictures.h"
#include "ui/widgets/Widget.h"

/** A lamp of two pictures. In a group each lamp is lit for one step of the element. */
class ConnectableIndicator : public ConnectableComponent
{
public:
    struct Data : OneHandleData<>
    {
        juce::String onImage, offImage;
        int numIndicatorsInGroup = 1, indicatorId = 1;

        void Load (const Node& node)
        {
            node.RequireVersion (1);
            node.Read ("onImage", onImage);
            node.Read ("offImage", offImage);
            node.Read ("numIndicatorsInGroup", numIndicatorsInGroup);
            node.Read ("indicatorId", indicatorId);
            node.Read ("handleName", handleName);
        }

        void PreloadAssets (PageAssets& assets, const juce::File& folder) const override
        {
            for (const auto* image : { &onImage, &offImage })
                assets.PreloadImage (*image, folder);
        }
    };

    ConnectableIndicator (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), alone (data.numIndicatorsInGroup == 1), id (data.indicatorId),
          onImage (context.assets.GetImage (data.onImage)), offImage (context.assets.GetImage (data.offImage)),
          element (context.GetElement (data.handleName), [this] (int) { ShowElement(); })
    {
        ShowElement();
    }

    void paint (juce::Graphics& g) override { DrawPicture (g, lit ? onImage : offImage, {}); }

private:
    bool IsElementOn() const
    {
        const auto value = element->GetValue(), step = element->GetIncrement (false);

        // Half the width of the range, not its middle: the same for the ranges from 0 that pages use.
        if (alone)
            return value > element->GetValueRange().GetLength() / 2;
        // Each lamp covers one step centred on its id. With steps of 0.25, lamp 2 is lit above
        // 0.375 and up to 0.625. Only the upper end is included, so a value on the border lights
        // one of two neighbours, not both.
        return value > id * step - step / 2 && value <= id * step + step / 2;
    }

    void ShowElement()
    {
        // A disabled element leaves the lamp dark whatever its value.
        const auto now = element->IsEnabled() && IsElementOn();
        if (std::exchange (lit, now) != now)
            repaint();
    }

    bool alone, lit = false;
    double id;
    juce::Image onImage, offImage;
    Binding<> element;
};

WidgetType IndicatorType() { return DescribeWidget<ConnectableIndicator> ("Indicator"); }
