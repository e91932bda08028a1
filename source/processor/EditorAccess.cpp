/*
 * Loads the page description and picks the editor that suits it. LoadPage yields a null
 * description when there is no page file, and CreateEditor reads that as a request for the generic
 * editor.
 */
#include "processor/EditorAccess.h"

#include "ui/editor/Editors.h"
#include "ui/editor/GenericEditor.h"
#include "ui/pages/PageLoader.h"

LoadedPage LoadPage (const PageFile& page)
{
    if (page.file == juce::File())
        return {};

    return { std::make_shared<PageDescription> (PageDataHolder::LoadPageDescription (page.file, 1)), page.scale };
}

std::unique_ptr<juce::AudioProcessorEditor> CreateEditor (const EditorContext& context)
{
    const auto& description = context.page.description;

    // Comes first, so foreign content gets this editor whatever the state of the page.
    if (context.hasForeignContent)
        return std::make_unique<BrokenAudioProcessorEditor> (context.wrapper);

    if (description == nullptr)
        return std::make_unique<ZunGenericAudioProcessorEditor> (&context.wrapper);

    // A page with a mistake still gives a usable generic editor, which is handed the mistake.
    if (! description->IsValid())
        return std::make_unique<ZunGenericAudioProcessorEditor> (&context.wrapper, description->GetMistake());

    return std::make_unique<PluginWrapperScriptedUIEditor> (context.wrapper, context.queues, *description,
                                                            context.updateChecker, context.settings, context.page.scale,
                                                            context.analytics);
}
