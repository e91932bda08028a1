// The toolbar's list of presets, with buttons that step through it.
#pragma once

#include "ui/controls/ComboBoxes.h"
#include "ui/controls/ImageTextButton.h"
#include "wrapper/PluginWrapper.h"

/** Shows a built-in picture at its own size: as it is, lighter under the mouse, white when pressed. */
void SetButtonPicture (juce::ImageButton&, const juce::String& pictureName);

class UpDownButton : public juce::Component
{
public:
    UpDownButton();

    void resized() override;

    Signal<void> upPressed, downPressed;

private:
    ImageTextButton previous, next;
};

class PluginPresetComponent : public juce::Component
{
public:
    PluginPresetComponent();

    /** Puts a star behind the name, or takes it away. */
    void SetModified (bool);

    void paint (juce::Graphics&) override;
    void resized() override;

    UpDownButton upDown;
    ExtendedComboBox combo;
};

/** Null for a plug-in without a list of presets. */
AudioPluginInstanceWithPresets* FindPresets (PluginWrapper&);

/** Preset i has the id i + 1, in sub-menus by source, category and sub-category. */
juce::PopupMenu CreatePresetMenu (PluginWrapper*);

/** Refills the box and shows the current preset, marked when the box lies in a PluginPresetComponent. */
void UpdatePresetCombo (juce::ComboBox&, PluginWrapper*);
