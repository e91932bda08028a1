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
        page = LoadPage (FindPageDescriptionFile (skins));
        return CreateEditor ({ processor->GetWrapper(), processor->GetQueues(), page, checker, *settings, analytics,
                               hasForeignContent });
    }

    TestContent content;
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
    EXPECT_EQ (FindAll<juce::TextEditor> (*editor).at (0)->getText(),
               "The page " + file.getFullPathName().quoted()
                   + R"( was not loaded: "pageData": "componentDefinitions": missing)");
}

TEST_F (EditorChoice, APageOpensAtTheScaleOfItsFileUnlessTheContentIsForeign)
{
    content.Write ("TUI.json", PageJson::Page (PageJson::Block ({})).dump());

    EXPECT_EQ (Open()->getWidth(), 228);
    EXPECT_EQ (FindAll<juce::Label> (*Open (true)).at (0)->getText(),
               "This Spindra II installation is corrupted.\n Please re-install.");
}
