/*
 * Drives whole plug-in editors, with their bar, preset list, menu, message boxes and page, against
 * a small plug-in that has real preset files and settings. An Instance gathers what an editor is
 * built from and lets a test open it and choose menu entries by their text; the Editors fixture
 * holds one Instance, its settings and the preset folder. Edits and automation pass through queues
 * between threads, so a test calls Settle or runs messages before it looks at the result. Presets
 * and settings lie on disk, and the fixture clears them after each test.
 */
#include "ui/editor/Editors.h"
#include "datamodel/FakePlugin.h"
#include "ui/Hand.h"
#include "ui/PageFiles.h"
#include "ui/Pixels.h"
#include "ui/editor/EditorParts.h"
#include "ui/editor/PresetCompareButton.h"
#include "wrapper/Presets.h"
#include "wrapper/Product.h"
#include "wrapper/Settings.h"

#include <gtest/gtest.h>

using namespace PageJson;

namespace
{
/** A plug-in with real preset files, whose whole sound is one parameter. */
struct PresetPlugin : AudioPluginInstanceWithPresets, AudioPluginInstanceWithPresetsWrapper, MidiNoteMapOwner
{
    PresetPlugin() : AudioPluginInstanceWithPresets (GetProductDescription(), {})
    {
        auto parameter = std::make_unique<FakePlugin::Parameter> (bookkeeper, 0);
        // The raw pointer is taken before addHostedParameter receives the ownership; from then on
        // the processor keeps the parameter alive.
        level = parameter.get();
        addHostedParameter (std::move (parameter));
    }

    AudioPluginInstanceWithPresets* GetAudioPluginInstanceWithPresets() override { return this; }
    juce::Component* CreateNoteMapEditor() override { return &noteMapEditor; }

    juce::MemoryBlock SaveChunk() override
    {
        const auto value = level->value.load();
        return { &value, sizeof (value) };
    }

    // Read unaligned because a chunk may begin at any address inside a larger block of state.
    void RestoreChunk (const void* data, size_t) override { level->value = juce::readUnaligned<float> (data); }

    void prepareToPlay (double, int) override {}
    void releaseResources() override {}
    void processBlock (juce::AudioBuffer<float>&, juce::MidiBuffer&) override {}
    double getTailLengthSeconds() const override { return 0; }
    bool acceptsMidi() const override { return false; }
    bool producesMidi() const override { return false; }
    bool hasEditor() const override { return false; }
    juce::AudioProcessorEditor* createEditor() override { return nullptr; }

    FakePlugin bookkeeper { 0 };
    FakePlugin::Parameter* level;
    juce::Component noteMapEditor;
};

/** A red switch for the parameter, in the corner. */
Json MakePage (const char* size)
{
    // The switch fills the upper left 100 by 100 of the page. The bar takes the top 35 pixels of
    // the editor, so the tests' click at (50, 80) lands on the switch, 45 pixels down the page.
    const auto main = Definition ({ Child ("Level", "Switch", "0 0 100 100", { { "Data", "Parameter 0" } }) });
    return Page (Block ({ { "Main", main }, { "Switch", Pressable() } }), std::vector<Json> (1, Tab (size)));
}

/** All that the processor gives an editor. */
struct Instance
{
    explicit Instance (const PageDescription& loaded) : description (loaded) {}

    PluginWrapperScriptedUIEditor& Open (float pageScale = 1)
    {
        editor.reset();
        return editor.emplace (wrapper, queues, description, checker, *settings, pageScale, analytics);
    }

    void ProcessBlock()
    {
        const PerThreadQueues::ScopedThread audioThread (queues);
        queues.RunAudioQueues();
    }

    // Makes one round trip: a block on a thread of its own, joined before anything else, then the
    // queues on the calling thread, then the posted messages. This order lets what the block has
    // sent arrive within the same call.
    void Settle()
    {
        std::thread ([this] { ProcessBlock(); }).join();
        // Three passes, since handling one message can queue another.
        for (int echo = 0; echo < 3; ++echo)
            queues.RunQueues();
        RunPendingMessages();
    }

    juce::ComboBox& GetCombo() { return FindAll<PluginPresetComponent> (*editor).at (0)->combo; }

    // Runs the entry's action directly, without showing the menu. The iterator also enters
    // submenus, which is how "60%" is found under Scale. FAIL returns only from this method, so
    // the test itself goes on after a text that is not there.
    void Choose (const juce::String& text)
    {
        const auto menu = editor->toolbar.CreateMenu();
        for (juce::PopupMenu::MenuItemIterator items (menu, true); items.next();)
            if (items.getItem().text == text)
                return items.getItem().action();
        FAIL() << text;
    }

    // The order of these members matters: the wrapper refers to the plug-in and the queues, the
    // checker to the queues and the settings, and the editor to nearly all of them. Being last,
    // the editor is destroyed first.
    const PageDescription description;
    PresetPlugin plugin;
    ThreadQueues queues;
    SimplePluginWrapper wrapper { plugin, queues };
    const std::shared_ptr<juce::ApplicationProperties> settings = OpenSettings (Product::name);
    PluginWrapperUpdateChecker checker { queues, *settings, Product::version, {} };
    Analytics::Session analytics { Product::name, Product::version, {}, {} };
    std::optional<PluginWrapperScriptedUIEditor> editor;
};

/** Answers the open message box, and tells what it said; empty when there is none. */
juce::String AnswerBox (int button = 0)
{
    // A box may still be waiting in a posted message, so messages run before the search, and again
    // after the answer so that its consequences have happened on return. The text is read before
    // the answer because the box may be gone afterwards.
    RunPendingMessages();
    auto* box = juce::Component::getCurrentlyModalComponent();
    if (box == nullptr)
        return {};

    const auto text = FindAll<juce::Label> (*box).at (0)->getText();
    box->exitModalState (button);
    RunPendingMessages();
    return text;
}

// Looks through the desktop's own windows and not at the modal component, so it also finds an
// alert window that blocks nothing. Null when there is none.
juce::AlertWindow* FindOffer()
{
    for (int i = 0; i < juce::Desktop::getInstance().getNumComponents(); ++i)
        if (auto* window = dynamic_cast<juce::AlertWindow*> (juce::Desktop::getInstance().getComponent (i)))
            return window;
    return nullptr;
}

/** A shell script in place of one of the desktop's programs. */
struct DesktopProgram
{
    explicit DesktopProgram (const juce::File& script) : file (script)
    {
        file.setExecutePermission (true);
        // PATH now holds this one folder, so the machine's real programs are not found through it,
        // and a script can use only what the shell has built in.
        setenv ("PATH", file.getParentDirectory().getFullPathName().toRawUTF8(), 1);
    }

    ~DesktopProgram() { setenv ("PATH", realPath.c_str(), 1); }

    const juce::File file;
    // Initialised before the constructor's body runs, so it keeps the PATH from before the change.
    const std::string realPath = getenv ("PATH");
};

struct Editors : testing::Test
{
    // The body runs while the fixture's Instance is still alive, which the reference to its
    // settings needs. Without the clearing, presets and a stored scale would carry over into the
    // next test.
    ~Editors() override
    {
        presetFolder.deleteRecursively();
        settings.clear();
    }

    // Leaves the editor open and three presets on disk, numbered 0 to 2 in this order, with Plain
    // as the current one. A missing .xpl is added to the file name, and each dash in a name opens
    // a submenu.
    void SavePresets()
    {
        auto& toolbar = one.Open().toolbar;
        for (const auto& [name, level] :
             { std::pair ("Bass-Deep", 0.25f), { "Bass-Sub-Low", 0.5f }, { "Plain.xpl", 0.75f } })
        {
            one.plugin.level->value = level;
            toolbar.SavePreset (presetFolder.getChildFile (name));
        }
    }

    TestContent content;
    Instance one { content.Load (MakePage ("0 0 500 400")) };
    juce::PropertySet& settings = *one.settings->getUserSettings();
    const juce::File presetFolder =
        Paths::User::PluginPresets (PluginPresetTypeFor (GetProductDescription()), Paths::PluginPresetLocation::User,
                                    Product::manufacturer, Product::name, {}, true);
};
} // namespace

TEST_F (Editors, TheScaleIsChosenInTheMenuAndKept)
{
    auto& editor = one.Open();
    EXPECT_EQ (editor.getBounds().toString(), "0 0 500 435");
    EXPECT_EQ (one.GetCombo().getParentComponent()->getBounds().toString(), "100 3 300 30");

    one.Choose ("60%");
    // Only the page is scaled and the bar keeps its 35 pixels: 400 * 0.6 + 35 is 275.
    EXPECT_EQ (editor.getBounds().toString(), "0 0 300 275");
    EXPECT_EQ (one.GetCombo().getParentComponent()->getBounds().toString(), "35 3 259 30");
    const auto picture = editor.createComponentSnapshot (editor.getLocalBounds());
    // The switch is now 60 pixels wide and begins below the bar, so it ends at x = 60 and y = 95.
    // The first pixel is just inside its right edge and the second just outside.
    EXPECT_EQ (PixelAt (picture, 57, 92) + PixelAt (picture, 63, 92), "ffff0000"
                                                                      "ff000000");

    // The stored scale and the page's own scale multiply: 500 * 0.6 * 0.5 is 150.
    EXPECT_EQ (one.Open (0.5f).getWidth(), 150);
    // The reference from the first Open still serves here, because std::optional builds the new
    // editor in the storage of the old one.
    EXPECT_EQ (Describe (editor.toolbar.CreateMenu()),
               "Spindra II, Scale (50%, +60%, 70%, 80%, 90%, 100%, 120%, 140%, 160%, 180%, 200%), Load Preset..., "
               "Save Preset..., Open User Guide..., About..., Check For Updates...");

    for (const auto* nonsense : { "0", "-1", "nan", "1e9", "big" })
    {
        // Text that is not a number, or a number that makes no usable scale, opens the editor at
        // its full width as 100% would.
        settings.setValue ("GUI Scale", nonsense);
        EXPECT_EQ (one.Open().getWidth(), 500);
    }
}

TEST_F (Editors, OpeningOneKeepsTheScaleThatAnotherHostHasStored)
{
    auto& values = *one.settings->getUserSettings();
    one.Open().toolbar.scale.Set (0.5f);
    // A second file object has its own copy of the values, as another process would. The 0.5 held
    // by the first object is out of date from here on, and reopening must not write it over the 2.
    juce::PropertiesFile another (values.getFile(), {});
    StoreSetting (another, "GUI Scale", 2);

    one.Open();
    EXPECT_EQ (juce::PropertiesFile (values.getFile(), {}).getDoubleValue ("GUI Scale"), 2);
}

TEST_F (Editors, APageTallerThanTheScreenScrollsBesideItsBar)
{
    Instance tall (content.Load (MakePage ("0 0 500 9000")));
    auto& editor = tall.Open();
    const auto screen = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay()->userArea;

    for (const auto hostsScale : { 1, 2 })
    {
        editor.setScaleFactor (float (hostsScale));
        // The screen is divided by the host's scale before the margin of 100 comes off: a height
        // of 1000 would give 900 and then 400.
        EXPECT_EQ (editor.getHeight(), screen.getHeight() / hostsScale - 100);
        EXPECT_EQ (FindAll<juce::Viewport> (editor).at (0)->getMaximumVisibleWidth(), 500);
    }
}

TEST_F (Editors, PresetsAreSavedListedAndSteppedThrough)
{
    SavePresets();
    Hand hand (*one.editor);
    const auto shows = [&]
    {
        one.Settle();
        return std::pair (one.GetCombo().getText().toStdString(), one.plugin.level->value.load());
    };
    using Shown = decltype (shows());

    EXPECT_EQ (Describe (*one.GetCombo().getRootMenu()), "User (Bass (Deep, Sub (Low)), Plain)");
    // Plain is the last preset, so a step forward stays on it and does not wrap round to the
    // first.
    hand.Click (*FindByName (*one.editor, "Next preset"));
    EXPECT_EQ (shows(), Shown ("Plain", 0.75f));
    hand.Click (*FindByName (*one.editor, "Previous preset"));
    EXPECT_EQ (shows(), Shown ("Bass-Sub-Low", 0.5f));

    hand.Click (50, 80);
    EXPECT_EQ (shows(), Shown ("Bass-Sub-Low *", 1));

    one.GetCombo().keyPressed (juce::KeyPress (juce::KeyPress::downKey));
    EXPECT_EQ (shows(), Shown ("Plain", 0.75f));
    one.GetCombo().keyPressed (juce::KeyPress (juce::KeyPress::upKey));
    EXPECT_EQ (shows(), Shown ("Bass-Sub-Low", 0.5f));

    // The menu opens at the current preset, so the second list of keys chooses the same again.
    using Key = juce::KeyPress;
    for (const auto& keys : { std::vector { Key::downKey, Key::rightKey, Key::downKey, Key::returnKey },
                              { Key::downKey, Key::rightKey, Key::returnKey } })
    {
        // Moves the level away from the 0.75 of the preset. In the second round Plain is already
        // current, and only a real reload brings the value back.
        one.plugin.level->value = 1;
        hand.Click (one.GetCombo());
        ASSERT_TRUE (hand.WaitUntil ([] { return juce::Component::getCurrentlyModalComponent() != nullptr; }));
        for (const auto key : keys)
            hand.Type (Key (key));
        ASSERT_TRUE (hand.WaitUntil ([&] { return ! one.GetCombo().isPopupActive(); }));
        EXPECT_EQ (shows(), Shown ("Plain", 0.75f));
    }

    Instance two (content.Load (MakePage ("0 0 500 400")));
    two.Open();
    // The host chooses by the preset's place in the list, so 2 is Plain. The editor has no part in
    // the call and must follow the change by itself.
    two.plugin.setCurrentProgram (2);
    EXPECT_TRUE (RunMessagesUntil ([&] { return two.Settle(), two.GetCombo().getText() == "Plain"; }));
    EXPECT_EQ (AnswerBox(), "");
}

TEST_F (Editors, ThePresetListIsReadWhenItOpensAndAnEditIsMarkedInTheNextEditorToo)
{
    SavePresets();
    Hand hand (*one.editor);
    hand.Click (50, 80);
    one.Settle();

    // Adds a preset without telling the editor. It sorts to the front and moves Plain from place 2
    // to 3, yet Plain must remain current with its star.
    presetFolder.getChildFile ("Plain.xpl").copyFileTo (presetFolder.getChildFile ("Another.xpl"));
    hand.Click (one.GetCombo());
    ASSERT_TRUE (hand.WaitUntil ([] { return juce::Component::getCurrentlyModalComponent() != nullptr; }));
    EXPECT_EQ (Describe (*one.GetCombo().getRootMenu()), "User (Another, Bass (Deep, Sub (Low)), Plain)");
    hand.Type (juce::KeyPress (juce::KeyPress::escapeKey));
    ASSERT_TRUE (hand.WaitUntil ([&] { return ! one.GetCombo().isPopupActive(); }));
    EXPECT_EQ (one.GetCombo().getText(), "Plain *");

    juce::MemoryBlock project;
    one.plugin.getStateInformation (project);
    // Another preset is selected in between, so "Plain *" can only come from the saved state,
    // which therefore carries the edit mark as well.
    one.plugin.SelectPreset (1);
    one.plugin.setStateInformation (project.getData(), int (project.getSize()));
    one.Open();
    EXPECT_EQ (one.GetCombo().getText(), "Plain *");
}

TEST_F (Editors, FailuresWithPresetsAreToldAndLoseNothing)
{
    SavePresets();
    auto& toolbar = one.editor->toolbar;
    const auto plain = presetFolder.getChildFile ("Plain.xpl");
    const auto saved = plain.loadFileAsString();
    // The level now differs from the file. The star then shows whether a failed load has lost the
    // edit, and a replaced file can be told from the saved text.
    one.plugin.level->Automate (0.1f);

    toolbar.LoadPreset (content.Write ("Damaged.xpl", "<"));
    EXPECT_TRUE (AnswerBox().contains ("Unable to load preset Damaged\nError: "));
    one.Settle();
    EXPECT_EQ (one.GetCombo().getText(), "Plain *");

    toolbar.SavePreset (plain.getChildFile ("below a file.xpl"));
    EXPECT_TRUE (AnswerBox().contains ("Save Error"));

    for (const auto replace : { 0, 1 })
    {
        // Plain without its extension does not exist, so the question shows that the check is made
        // on the completed name. Answer 0 leaves the file alone and 1 overwrites it.
        toolbar.SavePreset (plain.withFileExtension (""));
        EXPECT_TRUE (AnswerBox (replace).contains ("already exists"));
        EXPECT_EQ (plain.loadFileAsString() == saved, replace == 0);
    }

    // The list still counts this preset as number 0. The failed load makes the list read the
    // folder again, which leaves two entries, and Plain has no star because the replacement above
    // has saved the edit.
    presetFolder.getChildFile ("Bass-Deep.xpl").deleteFile();
    toolbar.LoadPresetWithId (0);
    EXPECT_TRUE (AnswerBox().contains ("Preset file no longer exists."));
    EXPECT_EQ (one.GetCombo().getNumItems(), 2);
    EXPECT_EQ (one.GetCombo().getText(), "Plain");

    // The host may close the editor under an open menu or question.
    Hand (*one.editor).Click (*FindByName (*one.editor, "Menu"));
    ASSERT_TRUE (RunMessagesUntil ([] { return juce::Component::getCurrentlyModalComponent() != nullptr; }));
    one.editor.reset();
    RunPendingMessages();
    EXPECT_EQ (juce::Component::getCurrentlyModalComponent(), nullptr) << "a menu without its editor would stay";

    auto& reopened = one.Open().toolbar;
    const auto menu = reopened.CreateMenu();
    reopened.SavePreset (plain.withFileExtension (""));
    one.editor.reset();
    EXPECT_EQ (AnswerBox (1), "") << "a box without its editor would block all others";
    EXPECT_EQ (FindOffer(), nullptr);
    // This menu has outlived its editor, so its actions have to cope with an editor that is gone.
    // Entries without an action are skipped, since calling an empty std::function throws.
    for (juce::PopupMenu::MenuItemIterator items (menu, true); items.next();)
        if (const auto& action = items.getItem().action)
            action();
}

TEST_F (Editors, TheAboutBoxStoresTheRefusalAndStaysInside)
{
    Hand hand (one.Open());
    one.Choose ("About...");
    auto& box = *FindAll<AboutWindow> (*one.editor).at (0);
    EXPECT_EQ (box.getBounds().toString(), "95 57 310 320");

    hand.Click (*FindAll<juce::ToggleButton> (box).at (0));
    // The setting is loaded again from the store, so the check covers what the click has written
    // there.
    Analytics::LoadEnabledSetting (one.analytics, settings);
    EXPECT_FALSE (one.analytics.enabled.Get());

    // The hand takes hold 5 pixels right and 13 down from the corner of the box. Following it to
    // (0, 0) would put the box at (-5, -13), so it has to stop at the edge.
    hand.Press (100, 70);
    hand.Drag (0, 0);
    hand.Release();
    EXPECT_TRUE (box.getPosition().isOrigin());

    // Escape has to work with the focus inside the box and outside it. The box object survives its
    // closing, so the reference stays good, and having no parent means that it is closed.
    for (auto* focused : std::vector<juce::Component*> { FindByName (box, "OK"), FindByName (*one.editor, "Menu") })
    {
        one.Choose ("About...");
        focused->grabKeyboardFocus();
        hand.Type (juce::KeyPress (juce::KeyPress::escapeKey));
        EXPECT_EQ (box.getParentComponent(), nullptr);
    }

    // At 50% the editor measures 250 by 235, less than the box, and OK must still be within reach.
    one.Choose ("50%");
    one.Choose ("About...");
    hand.Click (*FindByName (box, "OK"));
    EXPECT_EQ (box.getParentComponent(), nullptr);
}

TEST_F (Editors, AnUpdateIsOfferedOnScreenAndOnlyAQuestionGetsOtherAnswers)
{
    using Error = CheckForUpdates::Delegate::UpdateError;

    one.checker.updateInfo.Set (CheckForUpdates::UpdateInfo { {}, "2", "2.0", "https://127.0.0.1/", {}, {}, {} });
    one.Open();
    EXPECT_EQ (FindOffer(), nullptr);

    Hand hand (*one.editor);
    ASSERT_TRUE (RunMessagesUntil (FindOffer));
    EXPECT_TRUE (FindAll<juce::Label> (*FindOffer()).at (0)->getText().contains ("Version 2.0 can be downloaded now."));
    FindOffer()->triggerButtonClick ("Remind me later");
    EXPECT_TRUE (RunMessagesUntil ([] { return FindOffer() == nullptr; }));
    EXPECT_TRUE (settings.containsKey ("lastUpdateCheck"));

    const std::pair<std::optional<Error>, const char*> cases[] {
        { std::nullopt, "You are running the latest version of Spindra II." },
        { Error::Parse, "Could not check for updates." },
        { Error::Server, "There was an error contacting the update server." },
        { Error::NoAddress, "This build of Spindra II has no address for its updates." },
    };

    for (const auto& [error, text] : cases)
    {
        // A result that nobody asked for stays silent, while the same result after the menu entry
        // is told. Beginning each round unasked also shows that the question before it is no
        // longer open.
        one.checker.noUpdateAvailable.Emit (error);
        EXPECT_EQ (AnswerBox(), "");

        one.Choose ("Check For Updates...");
        one.checker.noUpdateAvailable.Emit (error);
        EXPECT_TRUE (AnswerBox().contains (text));
    }
}

TEST_F (Editors, TheUserGuideGoesToTheBrowserOrTheUserLearnsWhyNot)
{
    auto& toolbar = one.Open().toolbar;
    // The script writes a bar after each argument it gets. One bar at the very end therefore
    // proves that the address came as a single argument, despite its space and semicolon.
    const DesktopProgram opener (content.Write ("bin/xdg-open", "#!/bin/sh\nprintf '%s|' \"$@\" > \"$0.arguments\"\n"));

    toolbar.OpenUserGuide ("");
    EXPECT_TRUE (AnswerBox().contains ("has no address for its user guide"));
    toolbar.OpenUserGuide ("file:///guides");
    EXPECT_TRUE (AnswerBox().contains ("could not be opened"));

    toolbar.OpenUserGuide ("https://127.0.0.1/a b;c");
    EXPECT_EQ (AnswerBox(), "");
    const auto arguments = opener.file.withFileExtension ("arguments");
    // The opener is a process of its own, so its file appears later; the closing bar tells that it
    // is complete.
    EXPECT_TRUE (RunMessagesUntil ([&] { return arguments.loadFileAsString().endsWith ("|"); }));
    EXPECT_EQ (arguments.loadFileAsString(), "https://127.0.0.1/a%20b;c/spindraii.pdf|");

    // With the script gone PATH leads to no opener at all, and the message has to give the address
    // instead. This base already ends in a slash, so no second one is added.
    opener.file.deleteFile();
    toolbar.OpenUserGuide ("https://127.0.0.1/guides/");
    EXPECT_TRUE (AnswerBox().contains ("could not be opened:\nhttps://127.0.0.1/guides/spindraii.pdf"));
}

TEST_F (Editors, TheDesktopsChooserStartsAmongThePresetsAndLeavesTheHostWhereItWas)
{
    // Succeeds for zenity alone, so that JUCE, which asks which for the choosers it knows, settles
    // on that one.
    content.Write ("bin/which", "#!/bin/sh\ntest $1 = zenity\n").setExecutePermission (true);
    // The answer names a file in the folder where the script was started, so the place of
    // Chosen.xpl tells where the chooser began.
    const DesktopProgram chooser (content.Write ("bin/zenity", "#!/bin/sh\necho \"$(pwd)/Chosen\"\n"));
    const auto workingFolder = juce::File::getCurrentWorkingDirectory();

    one.Open();
    one.Choose ("Save Preset...");
    EXPECT_TRUE (RunMessagesUntil ([&] { return presetFolder.getChildFile ("Chosen.xpl").exists(); }));
    EXPECT_TRUE (juce::File::getCurrentWorkingDirectory() == workingFolder);
}

TEST_F (Editors, APluginThatMapsNotesCoversTheEditorWithItsMap)
{
    one.plugin.noteMapping = true;
    const auto& editor = one.Open();
    one.Choose ("Note Mapping...");

    EXPECT_EQ (editor.getChildren().getLast(), &one.plugin.noteMapEditor);
    EXPECT_TRUE (one.plugin.noteMapEditor.isVisible()
                 && one.plugin.noteMapEditor.getBounds() == editor.getLocalBounds());
}

TEST_F (Editors, TwoInstancesKeepTheirOwnStateAndOutliveEachOther)
{
    SavePresets();
    Instance two (content.Load (MakePage ("0 0 500 400")));
    two.Open().toolbar.LoadPresetWithId (0);

    Hand (*two.editor).Click (50, 80);
    // Both are settled, so that a change leaking from one instance into the other would show.
    two.Settle();
    one.Settle();
    EXPECT_EQ (two.GetCombo().getText(), "Bass-Deep *");
    EXPECT_EQ (one.GetCombo().getText(), "Plain");
    EXPECT_EQ (one.plugin.level->value, 0.75f);

    two.editor.reset();
    // Closing one editor must not take away the look and feel that the other still uses.
    EXPECT_NE (dynamic_cast<KR27LookAndFeel*> (&one.editor->getLookAndFeel()), nullptr);
}

TEST_F (Editors, AHostedEditorGivesItsSizeToTheWindow)
{
    struct Native : juce::AudioProcessorEditor
    {
        explicit Native (juce::AudioProcessor& plugin) : AudioProcessorEditor (plugin) { setSize (200, 100); }
    };

    const PluginWrapperWrappedNativeEditor editor (one.wrapper, one.queues, std::make_unique<Native> (one.plugin),
                                                   one.checker, *one.settings, one.analytics);
    EXPECT_EQ (editor.getBounds().toString(), "0 0 200 135");
    FindAll<Native> (editor).at (0)->setSize (320, 240);
    EXPECT_EQ (editor.getBounds().toString(), "0 0 320 275");
}

TEST (PresetCompareButton, SwitchesOnlyWhileThereIsSomethingToCompare)
{
    PluginPresetCompare compare;
    PresetCompareButton button (compare);
    button.setSize (20, 20);
    Hand hand (button);

    // Had this early click switched, the next one would switch back, so the check at the end
    // covers both.
    hand.Click (button);
    compare.available.Set (true);
    hand.Click (button);
    EXPECT_TRUE (compare.comparing.Get());
    EXPECT_EQ (button.getTooltip(), "Restore the edited plugin state");
}

TEST_F (Editors, OpenAndCloseAHundredTimesWhileOtherThreadsAutomateAndLoadPresets)
{
    SavePresets();
    Instance two (content.Load (MakePage ("0 0 500 400")));
    std::atomic<bool> running { true }, hostIsDone { false };

    std::thread audio (
        [&]
        {
            for (int block = 0; running; ++block, juce::Thread::sleep (1))
            {
                two.plugin.level->Automate (float (block % 100) / 100);
                two.ProcessBlock();
            }
        });
    std::thread host (
        [&]
        {
            for (int load = 0; running; ++load)
                two.plugin.setCurrentProgram (load % 3);
            hostIsDone = true;
        });

    for (int opening = 0; opening < 100; ++opening)
    {
        two.Open().toolbar.scale.Set (opening % 2 == 0 ? 0.5f : 2.0f);
        two.queues.RunQueues();
        RunPendingMessages();
    }

    running = false;
    // Messages keep running until the host thread has left its loop. If a load were still waiting
    // for the message thread, joining at once would hang.
    RunMessagesUntil ([&] { return hostIsDone.load(); });
    host.join();
    audio.join();

    // The outcome can be foretold only now that both threads have ended. A star may still follow
    // the name.
    two.editor->toolbar.LoadPresetWithId (2);
    two.Settle();
    EXPECT_TRUE (two.GetCombo().getText().startsWith ("Plain"));
}
