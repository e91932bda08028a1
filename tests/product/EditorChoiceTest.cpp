/*
 * Checks which editor is opened for what lies in the skins folder: the plain parameter list, the
 * page, one of these with a notice about mistakes, or a message about a corrupted installation. A
 * test writes its page file first and then calls Open, which searches the folder, loads the page
 * and passes it to CreateEditor, so the content of the folder at that moment decides.
 */
#include "product/Linked.h"
#include "ui/PageFiles.h"
#include "ui/editor/EditorParts.h"
#include "ui/editor/Editors.h"
#include "ui/editor/GenericEditor.h"

#include <gtest/gtest.h>

namespace
{
struct EditorChoice : testing::Test
{
    /** What the processor would open over these skins. */
    std::unique_ptr<juce::AudioProcessorEditor> Open (bool hasForeignContent = false)
    {
        // The page is kept in the fixture, so it outlives the editor that the test receives.
        page = LoadPage (FindPageDescriptionFile (skins));
        return CreateEditor ({ processor->GetWrapper(), processor->GetQueues(), page, checker, *settings, analytics,
                               hasForeignContent });
    }

    static juce::TextEditor& GetNotice (const juce::AudioProcessorEditor& editor)
    {
        // Without a notice, at throws and the test fails there instead of reading past the end.
        return *FindAll<EditorNotice> (editor).at (0);
    }

    TestContent content;
    // The file is not taken for a page. Writing it creates the folder and gives its path.
    const juce::File skins = content.Write ("other.json", "").getParentDirectory();
    const std::unique_ptr<Processor> processor = CreateProcessor();
    const std::shared_ptr<juce::ApplicationProperties> settings = OpenSettings (Product::name);
    PluginWrapperUpdateChecker checker { processor->GetQueues(), *settings, Product::version, {} };
    Analytics::Session analytics { Product::name, Product::version, {}, {} };
    LoadedPage page;
};
} // namespace

TEST_F (EditorChoice, WithoutAPageTheParametersAreListed)
{
    const auto editor = Open();
    EXPECT_NE (dynamic_cast<ZunGenericAudioProcessorEditor*> (editor.get()), nullptr);
    EXPECT_TRUE (FindAll<juce::TextEditor> (*editor).empty());
}

TEST_F (EditorChoice, AMistakeInThePageIsShownAboveTheList)
{
    const auto file = content.Write ("GUI-Popout.json", R"({ "pageData": { "version": 1 } })");
    const auto editor = Open();

    EXPECT_NE (dynamic_cast<ZunGenericAudioProcessorEditor*> (editor.get()), nullptr);
    EXPECT_EQ (GetNotice (*editor).getText(), "The page " + file.getFullPathName().quoted()
                                                  + R"( was not loaded: "pageData": "componentDefinitions": missing)");
}

TEST_F (EditorChoice, WhatAPageCannotFollowIsShownAboveIt)
{
    using namespace PageJson;
    const Json picture { { "version", 1 }, { "imageType", "Regular" }, { "colour", "0" }, { "image", "No.png" } };
    // Together with the picture this makes four mistakes: an unknown type, an image that is not
    // there, a parameter name that does not exist and a colour that is not accepted.
    const auto main =
        Definition ({ Child ("Lost", "Nothing", "0 0 9 9"), Child ("Picture", "Image", "0 0 9 9", {}, picture),
                      Child ("Typo", "Key", "0 0 9 9", { { "Data", "Parameter/Named/Stop Tim" } }) },
                    "#102030");
    content.Write ("GUI-Popout.json", Page (Block ({ { "Main", main }, { "Key", Pressable() } })).dump());

    // The second opening shows that the mistakes are reported again, not just the first time.
    for (int opening = 0; opening < 2; ++opening)
    {
        const auto editor = Open();
        const auto text = GetNotice (*editor).getText();
        for (const auto* mistake : { "Nothing", "No.png", "Stop Tim", "#102030" })
            EXPECT_TRUE (text.contains (mistake)) << text;
        EXPECT_GT (editor->getHeight(), 235);
    }
}

TEST_F (EditorChoice, APageOpensAtTheScaleOfItsFileUnlessTheContentIsForeign)
{
    content.Write ("TUI.json", PageJson::Page (PageJson::Block ({})).dump());

    EXPECT_EQ (Open()->getWidth(), 228);
    // The page file is still there, but with foreign content the message is shown.
    EXPECT_EQ (FindAll<juce::Label> (*Open (true)).at (0)->getText(),
               "This Spindra II installation is corrupted.\n Please re-install.");
}
