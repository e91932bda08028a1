#pragma once

#include "ui/editor/EditorLook.h"
#include "ui/editor/PresetSelector.h"
#include "ui/editor/UpdateOffer.h"

/** The strip at the top of an editor: the menu of all that is not part of the page, and the presets. */
class PluginWrapperEditorToolbar : public juce::Component,
                                   private PluginWrapperListener,
                                   private TypedSignalListener<void>,
                                   private ThreadEnqueuer
{
public:
    static constexpr int height = 35;
    static constexpr std::array scales { 0.5f, 0.6f, 0.7f, 0.8f, 0.9f, 1.0f, 1.2f, 1.4f, 1.6f, 1.8f, 2.0f };

    PluginWrapperEditorToolbar (PluginWrapper&, ThreadQueues&, PluginWrapperUpdateChecker&);
    ~PluginWrapperEditorToolbar() override;

    ConstProperty<float> scale { 0 };
    Signal<void> aboutChosen;

    /** Its actions do nothing once the toolbar is gone. */
    juce::PopupMenu CreateMenu();

    // Each tells the user when it fails.
    void LoadPresetWithId (int index);
    void LoadPreset (const juce::File&);
    void OpenUserGuide (const juce::String& folderAddress);

    /** For a file that the user chose. Adds a missing ".xpl", and asks before that makes it replace another. */
    void SavePreset (const juce::File&);

    void resized() override;

private:
    using FileAction = void (PluginWrapperEditorToolbar::*) (const juce::File&);

    void AddPresetSelector();
    void StepPreset (int direction);
    void ChoosePresetFile (const juce::String& title, int chooserFlags, FileAction);
    void WritePreset (const juce::File&);
    void ShowLoadPresetErrorIfRequired (const juce::String& presetName);
    void ShowWarning (const juce::String& title, const juce::String& text);
    void ShowNoteMapEditor();
    void UpdatePresetComponent() { UpdatePresetCombo (presetSelector.combo, &wrapper); }
    void OnPluginStateHasChanged();
    void PluginStateChangedOnUIThread (PluginWrapper*) override { UpdatePresetComponent(); }

    PluginWrapper& wrapper;
    const bool showsPresets;
    juce::SharedResourcePointer<DefaultEditorLook> look;
    PluginPresetComponent presetSelector;
    ImageTextButton menuButton;
    UpdateOffer updateOffer;
    std::unique_ptr<juce::FileChooser> chooser;
};
