#include "ui/editor/ParameterListLook.h"

#include "ui/controls/Drawing.h"
#include "ui/controls/Fonts.h"

namespace
{
/** Titles and names start here, behind the triangle that opens a section. */
constexpr int textStart = 26;
} // namespace

juce::Font ParameterListLook::GetTextFont() { return FontsCache::GetRobotoFont (FontStyle::regular, 14.5f); }

void ParameterListLook::drawPropertyPanelSectionHeader (juce::Graphics& g, const juce::String& title, bool open,
                                                        int width, int height)
{
    const auto band = juce::Rectangle (width, height).reduced (0, 1);
    g.setColour (ZunColours::ButtonBackground);
    g.fillRect (band);

    const auto centre = juce::Point (margin + 4, band.getCentreY()).toFloat();
    const auto corner = [&] (float along, float across)
    { return centre + (open ? juce::Point (across, along) : juce::Point (along, across)); };

    g.setColour (juce::Colours::white);
    FillTriangle (g, corner (-2.5f, -4), corner (-2.5f, 4), corner (2.5f, 0));
    g.setFont (FontsCache::GetRobotoFont (FontStyle::bold, GetTextFont().getHeight()));
    g.drawText (title, band.withTrimmedLeft (textStart), juce::Justification::centredLeft);
}

juce::Rectangle<int> ParameterListLook::getPropertyComponentContentPosition (juce::PropertyComponent& row)
{
    return row.getLocalBounds().withTrimmedLeft (row.getWidth() / 2 + margin).withTrimmedRight (margin).reduced (0, 2);
}

void ParameterListLook::drawPropertyComponentLabel (juce::Graphics& g, int, int, juce::PropertyComponent& row)
{
    const auto control = getPropertyComponentContentPosition (row);
    g.setColour (ZunColours::ButtonOnBackground);
    g.setFont (GetTextFont());
    g.drawFittedText (row.getName(), control.withRight (control.getX() - margin / 2).withLeft (textStart),
                      juce::Justification::centredLeft, 1);
}

/** Flush with the sliders, and filled in their colour. */
void ParameterListLook::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool over, bool)
{
    const auto box = button.getLocalBounds().reduced (0, 2).withWidth (button.getHeight() - 4).toFloat();

    if (button.getToggleState())
    {
        const auto tick = getTickShape (1);
        g.setColour (GetColour (ZunColours::SliderFill));
        g.fillRoundedRectangle (box, 2);
        g.setColour (juce::Colours::white);
        g.fillPath (tick, tick.getTransformToScaleToFit (box.reduced (3), true));
    }

    g.setColour (juce::Colours::white.withAlpha (over ? 0.7f : 0.4f));
    DrawPixelOutline (g, box, 2);
}

juce::Label* ParameterListLook::createSliderTextBox (juce::Slider& slider)
{
    auto* label = KR27LookAndFeel::createSliderTextBox (slider);
    label->setFont (GetTextFont());
    label->setJustificationType (juce::Justification::centred);
    return label;
}
