/*
 * Runs the strip above the plug-in's page: its menu, the box and arrows for presets, and the
 * dialogs that load and save preset files. What the user picks goes to the wrapper, and the preset
 * box is then filled again from what the wrapper reports. Changes that start in the plug-in come
 * back through the wrapper's listener and its state signal. Menus, choosers and questions answer
 * later, so each has its own guard against a toolbar that is gone by then.
 */
#include "ui/editor/Toolbar.h"

#include "ui/editor/Dialogs.h"
#include "wrapper/Presets.h"
#include "wrapper/Product.h"
#include "wrapper/Settings.h"

namespace
{
using Toolbar = PluginWrapperEditorToolbar;
using Browser = juce::FileBrowserComponent;

constexpr auto presetExtension = ".xpl";

// Null unless the plug-in has the interface and its note mapping is set. The menu and
// ShowNoteMapEditor() both ask here, so they agree on when there is something to edit.
MidiNoteMapOwner* FindNoteMapOwner (PluginWrapper& wrapper)
{
    auto* owner = dynamic_cast<MidiNoteMapOwner*> (wrapper.GetPlugin().get());
    return owner != nullptr && owner->noteMapping ? owner : nullptr;
}
} // namespace

Toolbar::PluginWrapperEditorToolbar (PluginWrapper& pluginWrapper, ThreadQueues& threadQueues,
                                     PluginWrapperUpdateChecker& updateChecker)
    : ThreadEnqueuer (threadQueues), wrapper (pluginWrapper),
      showsPresets (IsNotBrasmoorSynthPlugin (wrapper.GetPluginDescription())),
      updateOffer (*this, updateChecker, wrapper.GetPluginDescription().name)
{
    // Without presets the selector is never made visible, and nothing is connected to the wrapper.
    if (showsPresets)
        AddPresetSelector();

    SetButtonPicture (menuButton, "menu");
    menuButton.setName ("Menu");
    // The menu is made anew at each click, so its ticks and entries fit the present state.
    menuButton.onClick = [this]
    { CreateMenu().showMenuAsync (juce::PopupMenu::Options().withTargetComponent (menuButton)); };
    addAndMakeVisible (menuButton);
}

Toolbar::~PluginWrapperEditorToolbar()
{
    // The sources of new work go first and the waiting work last. In the other order, a state
    // change on another thread could still post a call to this toolbar after the queue was
    // emptied.
    wrapper.RemoveListener (this);
    wrapper.pluginStateChanged.DisconnectListener (*this);
    CancelPendingItems();
}

void Toolbar::AddPresetSelector()
{
    constexpr auto noPresets = "(no presets available)";
    // The base is private, so the conversion to it has to be made inside the class.
    TypedSignalListener<void>& owner = *this;

    auto& combo = presetSelector.combo;
    combo.setTextWhenNoChoicesAvailable (noPresets);
    combo.setTextWhenNothingSelected (noPresets);
    combo.onChange = [this, &combo]
    {
        // JUCE uses id 0 for no selection, so ids are one above the preset's index: id 5 loads
        // preset 4.
        if (combo.getSelectedId() != 0)
            LoadPresetWithId (combo.getSelectedId() - 1);
    };

    combo.onStep = [this] (int direction) { StepPreset (direction); };

    // Some hosts keep one editor for ever, and other instances save presets, too.
    combo.beforeListOpens = [this]
    {
        if (auto* presets = FindPresets (wrapper))
            presets->RefreshPresetList();
        UpdatePresetComponent();
    };

    presetSelector.upDown.upPressed.Connect (owner, [this] { StepPreset (-1); });
    presetSelector.upDown.downPressed.Connect (owner, [this] { StepPreset (1); });
    wrapper.pluginStateChanged.Connect (&Toolbar::OnPluginStateHasChanged, this);
    wrapper.AddListener (this);

    addAndMakeVisible (presetSelector);
    UpdatePresetComponent();
}

void Toolbar::resized()
{
    constexpr int gap = 6, selectorWidth = 300;

    // At a height of 35 the button is a square of 23 that ends at x 29, so the selector can start
    // at 35 at the earliest. A toolbar 800 wide centres the selector at 250 with its full 300. One
    // 320 wide puts it at 35 and narrows it to 279.
    menuButton.setBounds (juce::Rectangle (getHeight(), getHeight()).reduced (gap));

    const auto x = std::max (menuButton.getRight() + gap, (getWidth() - selectorWidth) / 2);
    presetSelector.setBounds (x, 3, std::min (selectorWidth, getWidth() - gap - x), 30);
}

juce::PopupMenu Toolbar::CreateMenu()
{
    // The menu is shown asynchronously and can outlive the toolbar. The safe pointer turns null
    // with the toolbar, and is tested before the action touches the `this` that it captured.
    const auto whileAlive = [alive = SafePointer<Toolbar> (this)] (std::function<void()> action)
    {
        return [alive, action]
        {
            if (alive != nullptr)
                action();
        };
    };

    juce::PopupMenu menu, scaleMenu;
    const auto add = [&] (const char* text, std::function<void()> action) { menu.addItem (text, whileAlive (action)); };

    // The tick needs an exact match, which holds for a scale that was picked from this same table.
    // The initial 0 ticks nothing.
    for (const auto entry : scales)
        scaleMenu.addItem (juce::String (juce::roundToInt (entry * 100)) + "%", true, entry == scale.Get(),
                           whileAlive ([this, entry] { scale.Set (entry); }));

    menu.addItem (Product::name, false, false, nullptr);
    menu.addSubMenu ("Scale", scaleMenu);

    if (showsPresets)
    {
        constexpr int saveMode = Browser::saveMode | Browser::warnAboutOverwriting;
        add ("Load Preset...", [this] { ChoosePresetFile ("Load Preset", Browser::openMode, &Toolbar::LoadPreset); });
        add ("Save Preset...", [this] { ChoosePresetFile ("Save Preset", saveMode, &Toolbar::SavePreset); });
    }

    if (FindNoteMapOwner (wrapper) != nullptr)
        add ("Note Mapping...", [this] { ShowNoteMapEditor(); });

    add ("Open User Guide...", [this] { OpenUserGuide (Product::guidesAddress); });
    add ("About...", [this] { aboutChosen.Emit(); });
    add ("Check For Updates...", [this] { updateOffer.CheckForUpdates(); });
    return menu;
}

/** Any thread. */
void Toolbar::OnPluginStateHasChanged()
{
    // The value is read when the posted call runs, not when the signal came, so after several
    // quick changes the star shows the latest state.
    PostToMessageThread ([this] { presetSelector.SetModified (wrapper.pluginStateChanged.Get()); });
}

void Toolbar::StepPreset (int direction)
{
    // Stepping stops at both ends and does not wrap round: of 10 presets, 9 + 1 gives 10 and 0 - 1
    // gives -1, and both are ignored. So is each step when there are no presets.
    const auto index = wrapper.GetPluginCurrentProgram() + direction;

    if (juce::isPositiveAndBelow (index, wrapper.GetPluginNumPrograms()))
        LoadPresetWithId (index);
}

void Toolbar::LoadPresetWithId (int index)
{
    auto* presets = FindPresets (wrapper);
    if (presets == nullptr)
        return;

    // The list can be older than the folder, so the file is looked for before the plug-in is told
    // to change. A missing one refreshes the list and leaves the plug-in's preset as it is.
    if (presets->PresetFileExists (index))
    {
        wrapper.SetPluginCurrentPreset (index);
        ShowLoadPresetErrorIfRequired (presets->GetPresetShortName (index));
    }
    else
    {
        presets->RefreshPresetList();
        ShowWarning ("Load Error", "Preset file no longer exists.");
    }

    // Needed after a failure, too: the box already shows the entry that the user picked, and has
    // to go back to the current preset.
    UpdatePresetComponent();
}

void Toolbar::ChoosePresetFile (const juce::String& title, int chooserFlags, FileAction action)
{
    const auto plugin = wrapper.GetPluginDescription();
    const auto folder =
        Paths::User::PluginPresets (PluginPresetTypeFor (plugin), Paths::PluginPresetLocation::User,
                                    plugin.manufacturerName, plugin.name, plugin.pluginFormatName, true);

    // The framework starts the desktop's chooser from inside the folder, and leaves the whole host there.
    const auto hostsWorkingFolder = juce::File::getCurrentWorkingDirectory();

    // The chooser ends with the toolbar, and never calls back then.
    chooser = std::make_unique<juce::FileChooser> (title, folder, juce::String ("*") + presetExtension);
    chooser->launchAsync (chooserFlags | Browser::canSelectFiles,
                          [this, action] (const juce::FileChooser& finished)
                          {
                              // An empty file means that the user cancelled.
                              if (finished.getResult() != juce::File())
                                  (this->*action) (finished.getResult());
                          });
    hostsWorkingFolder.setAsCurrentWorkingDirectory();
}

void Toolbar::LoadPreset (const juce::File& file)
{
    auto* presets = FindPresets (wrapper);
    if (presets == nullptr)
        return;

    // The result has to be stored first, as the error message reads it back from there. Only a
    // valid load clears the modified mark, so a failed one does not hide unsaved changes.
    presets->SetLastLoadResult (PluginPresetFile::LoadInto (file, presets));
    ShowLoadPresetErrorIfRequired (file.getFileNameWithoutExtension());

    if (presets->GetLastLoadResult() == PresetLoadResult::valid)
        wrapper.pluginStateChanged.Set (false);
}

void Toolbar::SavePreset (const juce::File& chosen)
{
    // The list finds only this spelling of the extension.
    const auto hasExtension = chosen.getFileName().endsWith (presetExtension);
    const auto file = hasExtension ? chosen : juce::File (chosen.getFullPathName() + presetExtension);

    // For a name that came with its extension the chooser has already asked about replacing. It
    // never saw a name that was completed here, so an existing file of that name needs a question
    // of its own.
    if (hasExtension || ! file.exists())
        return WritePreset (file);

    const auto question = juce::MessageBoxOptions()
                              .withIconType (juce::MessageBoxIconType::WarningIcon)
                              .withTitle ("Save Preset")
                              .withMessage (file.getFileName().quoted() + " already exists. Do you want to replace it?")
                              .withButton ("Replace")
                              .withButton ("Cancel")
                              .withAssociatedComponent (getParentComponent());

    juce::AlertWindow::showAsync (question,
                                  [toolbar = SafePointer<Toolbar> (this), file] (int replace)
                                  {
                                      // Zero stands for no replacement. The toolbar may have gone
                                      // while the question was open, and then nothing is written
                                      // either.
                                      if (replace != 0 && toolbar != nullptr)
                                          toolbar.getComponent()->WritePreset (file);
                                  });
}

void Toolbar::WritePreset (const juce::File& file)
{
    juce::MemoryBlock state;
    wrapper.GetPlugin()->getStateInformation (state);

    const auto name = file.getFileNameWithoutExtension();
    const auto written = PluginPresetFile::Write (file, state, wrapper.GetPluginDescription(), name);
    // A failed write returns before the list, the current name and the modified mark are touched,
    // so the preset still counts as unsaved.
    if (written.code != 0)
        return ShowWarning ("Save Error", written.error);

    if (auto* presets = FindPresets (wrapper))
    {
        // The list is read again before the name becomes the current one, as the file may be new
        // to it.
        presets->RefreshPresetList (name);
        presets->SetCurrentPresetName (name);
    }

    wrapper.pluginStateChanged.Set (false);
    UpdatePresetComponent();
}

void Toolbar::ShowLoadPresetErrorIfRequired (const juce::String& presetName)
{
    // The plug-in must have presets here. Both callers have returned already if it has none.
    if (const auto result = FindPresets (wrapper)->GetLastLoadResult(); result != PresetLoadResult::valid)
        ShowWarning ("Load Error", "Unable to load preset " + presetName + "\nError: " + PresetLoadResultText (result));
}

void Toolbar::ShowWarning (const juce::String& title, const juce::String& text)
{
    ShowMessage (*this, juce::MessageBoxIconType::WarningIcon, title, text);
}

void Toolbar::OpenUserGuide (const juce::String& folderAddress)
{
    if (folderAddress.isEmpty())
        return ShowWarning ("User Guide",
                            juce::String ("This build of ") + Product::name + " has no address for its user guide.");

    // A product called "Some Synth" would give "somesynth.pdf". Slashes at the end of the folder
    // are trimmed, so exactly one stands before the file name.
    const auto fileName = juce::String (Product::name).toLowerCase().removeCharacters (" ") + ".pdf";
    OpenWebAddress (*this, folderAddress.trimCharactersAtEnd ("/") + "/" + fileName);
}

void Toolbar::ShowNoteMapEditor()
{
    // Looked up again, since the plug-in's state may have changed while the menu was open.
    auto* owner = FindNoteMapOwner (wrapper);
    auto* noteMapEditor = owner != nullptr ? owner->CreateNoteMapEditor() : nullptr;
    auto* editor = getParentComponent();
    if (noteMapEditor == nullptr || editor == nullptr)
        return;

    // The note map editor goes into the toolbar's parent and covers all of it, toolbar included.
    noteMapEditor->setBounds (editor->getLocalBounds());
    editor->addAndMakeVisible (noteMapEditor);
    noteMapEditor->toFront (true);
}
