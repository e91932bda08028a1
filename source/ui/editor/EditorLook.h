#pragma once

#include "ui/controls/Colours.h"
#include "ui/controls/LookAndFeel.h"

/** What shows between and behind the parts of every editor. */
inline juce::Colour GetEditorBackground() { return GetColour (ZunColours::Background); }

/** The desktop look, with a drawn tick in its menus. */
class KR27LookAndFeel : public ZunLookAndFeel
{
public:
    void DrawPopupMenuTick (juce::Graphics& g, const juce::Font&, const juce::Rectangle<int>& item) override
    {
        const auto indent = std::min (item.getWidth() - 2, (item.getHeight() - 2) * 5 / 4);
        const auto area = item.withWidth (indent + 2).reduced (4).toFloat();
        const auto tick = getTickShape (1);
        g.fillPath (tick, tick.getTransformToScaleToFit (area, true));
    }
};

/** The look of message boxes and file choosers, for as long as any editor holds a shared pointer to it. */
struct DefaultEditorLook : KR27LookAndFeel
{
    DefaultEditorLook()
    {
        // On a desktop without a file chooser of its own, the framework's stands on our dark panel.
        setColour (juce::FileChooserDialogBox::titleTextColourId, juce::Colours::white);
        setColour (juce::ListBox::backgroundColourId, ZunColours::DarkBackground);
        setColour (juce::Label::textColourId, juce::Colours::white);
        setColour (juce::CaretComponent::caretColourId, juce::Colours::grey);
        setDefaultLookAndFeel (this);
    }

    ~DefaultEditorLook() override { setDefaultLookAndFeel (nullptr); }
};
