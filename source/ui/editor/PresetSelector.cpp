#include "ui/editor/PresetSelector.h"

#include "ui/controls/Colours.h"
#include "wrapper/Presets.h"

namespace
{
juce::PopupMenu* GetOrAddSubMenu (juce::PopupMenu& menu, const juce::String& name)
{
    for (juce::PopupMenu::MenuItemIterator items (menu); items.next();)
        if (auto& item = items.getItem(); item.subMenu != nullptr && item.text == name)
            return item.subMenu.get();

    // Not with addSubMenu, which disables an empty one.
    juce::PopupMenu::Item item (name);
    item.itemID = 0;
    item.subMenu = std::make_unique<juce::PopupMenu>();
    auto* subMenu = item.subMenu.get();
    menu.addItem (std::move (item));
    return subMenu;
}
} // namespace

void SetButtonPicture (juce::ImageButton& button, const juce::String& pictureName)
{
    const auto picture = GetPicture (pictureName);
    button.setImages (false, false, true, picture, 1, {}, picture, 1, juce::Colours::lightgrey, picture, 1,
                      juce::Colours::white);
}

UpDownButton::UpDownButton()
{
    const auto setUp = [this] (juce::ImageButton& button, const char* picture, const char* tip, Signal<void>& pressed)
    {
        SetButtonPicture (button, picture);
        button.setName (tip);
        button.setButtonText ({});
        button.setTooltip (tip);
        button.onClick = [&pressed] { pressed.Emit(); };
        addAndMakeVisible (button);
    };

    setUp (previous, "preset-previous", "Previous preset", upPressed);
    setUp (next, "preset-next", "Next preset", downPressed);
}

void UpDownButton::resized()
{
    auto area = getLocalBounds();
    previous.setBounds (area.removeFromTop (getHeight() / 2));
    next.setBounds (area.removeFromTop (getHeight() / 2));
}

PluginPresetComponent::PluginPresetComponent()
    : combo ("presetCombo", ExtendedComboBox::Style::simple, juce::Colours::white,
             FontsCache::GetRobotoFont (FontStyle::regular, 15))
{
    combo.setColour (juce::ComboBox::backgroundColourId, ZunColours::DarkBackground);
    combo.textInset = 8;
    combo.tellsEveryChoice = true; // loading a preset again brings its values back
    addAndMakeVisible (upDown);
    addAndMakeVisible (combo);
}

void PluginPresetComponent::SetModified (bool modified)
{
    const juce::String mark (" *");

    if (const auto text = combo.getText(); modified != text.endsWith (mark))
        combo.setText (modified ? text + mark : text.dropLastCharacters (mark.length()), juce::dontSendNotification);
}

/** Round outside and square inside, so that the two read as one control. */
void PluginPresetComponent::paint (juce::Graphics& g)
{
    constexpr int roundPart = 10;

    g.setColour (ZunColours::DarkBackground);
    g.fillRoundedRectangle (upDown.getBounds().toFloat(), 2);
    g.fillRoundedRectangle (combo.getBounds().toFloat(), 2);
    g.fillRect (upDown.getBounds().withTrimmedLeft (roundPart));
    g.fillRect (combo.getBounds().withTrimmedRight (roundPart));
}

void PluginPresetComponent::resized()
{
    auto area = getLocalBounds();
    upDown.setBounds (area.removeFromLeft (18));
    combo.setBounds (area.withTrimmedLeft (1));
}

AudioPluginInstanceWithPresets* FindPresets (PluginWrapper& wrapper)
{
    auto* owner = dynamic_cast<AudioPluginInstanceWithPresetsWrapper*> (wrapper.GetPlugin().get());
    return owner != nullptr ? owner->GetAudioPluginInstanceWithPresets() : nullptr;
}

juce::PopupMenu CreatePresetMenu (PluginWrapper* wrapper)
{
    const auto* presets = FindPresets (*wrapper);
    juce::PopupMenu root;

    for (int index = 0; index < wrapper->GetPluginNumPrograms(); ++index)
    {
        if (presets == nullptr)
        {
            const auto name = wrapper->GetPluginProgramName (index);
            root.addItem (index + 1, name.isEmpty() ? "<?>" : name);
            continue;
        }

        auto* menu = &root;
        for (const auto& level : { presets->GetPresetSourceName (index), presets->GetPresetCategory (index),
                                   presets->GetPresetSubCategory (index) })
            if (level.isNotEmpty())
                menu = GetOrAddSubMenu (*menu, level);

        menu->addItem (index + 1, presets->GetPresetShortName (index));
    }
    return root;
}

void UpdatePresetCombo (juce::ComboBox& combo, PluginWrapper* wrapper)
{
    combo.clear (juce::dontSendNotification);
    if (! wrapper->HasPlugin())
        return;

    const auto current = wrapper->GetPluginCurrentProgram();
    *combo.getRootMenu() = CreatePresetMenu (wrapper);
    combo.setSelectedId (current + 1, juce::dontSendNotification);

    // Setting a text selects the first item that has it, which may be a namesake from another source.
    if (const auto name = wrapper->GetPluginProgramName (current); name != combo.getText())
        combo.setText (name, juce::dontSendNotification);

    if (auto* selector = combo.findParentComponentOfClass<PluginPresetComponent>())
        selector->SetModified (wrapper->pluginStateChanged.Get());
}
