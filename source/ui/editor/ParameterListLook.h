#pragma once

#include "ui/editor/EditorLook.h"

/** The look of the generic editor: names and values in one font, half of each row for either. */
class ParameterListLook : public KR27LookAndFeel
{
public:
    static constexpr int margin = 10;

    static juce::Font GetTextFont();

    int getPropertyPanelSectionHeaderHeight (const juce::String& title) override { return title.isEmpty() ? 0 : 28; }
    void drawPropertyPanelSectionHeader (juce::Graphics&, const juce::String& title, bool open, int width,
                                         int height) override;
    juce::Rectangle<int> getPropertyComponentContentPosition (juce::PropertyComponent&) override;
    void drawPropertyComponentLabel (juce::Graphics&, int width, int height, juce::PropertyComponent&) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool over, bool down) override;
    juce::Label* createSliderTextBox (juce::Slider&) override;
};
