#include "ui/touch/knobs/BarSliders.h"

namespace
{
constexpr float headerFontHeight = 30.420061f;
}

TouchHorizontalBarSliderOverlay::TouchHorizontalBarSliderOverlay (const juce::String& headerText,
                                                                  const SliderSetup& setup, bool fillsToEnd)
    : TouchSliderOverlay (setup), fillToEnd (fillsToEnd)
{
    AddHeader (headerLabel, headerText);
    headerLabel.setJustificationType (juce::Justification::left);
    SetFontHeight (headerLabel, headerFontHeight);
    valueLabel.setJustificationType (juce::Justification::right);
    valueLabel.setFont (FontsCache::GetDefaultFont (FontStyle::thin, 51.714104f));
    OnValueChanged();
}

void TouchHorizontalBarSliderOverlay::paint (juce::Graphics& g)
{
    TouchLookAndFeel::GetFor (*this).DrawHorizontalBarSlider (g, getWidth(), getHeight(), IsBipolar(), fillToEnd,
                                                              GetNormalisedValue (*this));
}

void TouchHorizontalBarSliderOverlay::resized()
{
    const juce::Rectangle<int> label (getWidth() * 4 / 10, getHeight() * 476 / 1000);
    headerLabel.setBounds (label.withX (getWidth() * 45 / 1000));
    valueLabel.setBounds (label.withX (getWidth() * 555 / 1000));
}

TouchHorizontalBarSliderBase::TouchHorizontalBarSliderBase (OverlaySupport& support, const juce::String& headerText,
                                                            const SliderSetup& setup,
                                                            std::unique_ptr<TouchSliderOverlay> twin,
                                                            const SliderColours& colours)
    : TouchSliderWithOverlay (support,
                              twin != nullptr ? std::move (twin)
                                              : std::make_unique<TouchHorizontalBarSliderOverlay> (headerText, setup),
                              setup)
{
    SetPainter (std::make_unique<TouchSliderBarPainter> (false, IsBipolar(), 1.0f, colours));
}

juce::BorderSize<int> TouchHorizontalBarSliderBase::GetOverlayBorder() const
{
    const auto above = GetOverlayWidth() / 8, beside = GetOverlayHeight() / 4;
    return { above, beside, above, beside };
}

TouchHorizontalBarMixerPadSlider::TouchHorizontalBarMixerPadSlider (OverlaySupport& support,
                                                                    const juce::String& headerText,
                                                                    const SliderSetup& setup,
                                                                    std::unique_ptr<TouchSliderOverlay> twin)
    : TouchHorizontalBarSliderBase (
        support, headerText, setup, std::move (twin),
        { TouchColours::ValueBarDark, TouchColours::ValueBarTrack, TouchColours::ValueBarFill })
{
    valueLabel.setJustificationType (juce::Justification::left);
    SetFontHeight (valueLabel, 40);
}

juce::Rectangle<int> TouchHorizontalBarMixerPadSlider::GetPaintBounds() const
{
    return { getWidth(), valueLabel.isVisible() ? getHeight() * 368 / 1000 : getHeight() };
}

void TouchHorizontalBarMixerPadSlider::resized() { valueLabel.setBoundsRelative (0, 0.5f, 1, 0.7f); }

TouchHorizontalBarSlider::TouchHorizontalBarSlider (OverlaySupport& support, const juce::String& headerText,
                                                    const SliderSetup& setup, std::unique_ptr<TouchSliderOverlay> twin,
                                                    bool showsHeader)
    : TouchHorizontalBarSliderBase (support, headerText, setup, std::move (twin),
                                    TouchLookAndFeel::GetDefaultSliderColours()),
      showHeader (showsHeader)
{
    AddHeader (headerLabel, headerText);
    SetFontHeight (headerLabel, headerFontHeight);
    SetFontHeight (valueLabel, 33.46f);
}

void TouchHorizontalBarSlider::SetHeaderText (const juce::String& text)
{
    ControlWithHeader::SetHeaderText (text);
    if (auto* twin = dynamic_cast<ControlWithHeader*> (&GetOverlay()))
        twin->SetHeaderText (text);
}

void TouchHorizontalBarSlider::resized()
{
    if (showHeader)
        headerLabel.setBoundsRelative (0, 0, 1, 0.211f);
    valueLabel.setBoundsRelative (0, 0.63f, 1, 0.37f);
}
