#include "wrapper/EditorAccess.h"

// No editor library is linked yet, so there are no pages and the framework's list of sliders stands in.

LoadedPage LoadPage (const PageFile&) { return {}; }

std::unique_ptr<juce::AudioProcessorEditor> CreateEditor (const EditorContext& context)
{
    return std::make_unique<juce::GenericAudioProcessorEditor> (*context.wrapper.GetPlugin());
}
