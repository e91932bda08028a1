// The only place where the wrapper calls into the editor's libraries.
#pragma once

#include "wrapper/Analytics.h"
#include "wrapper/Paths.h"
#include "wrapper/PluginWrapper.h"
#include "wrapper/UpdateChecker.h"

class PageDescription;

// The product's page, read once for all editors of an instance.
struct LoadedPage
{
    std::shared_ptr<const PageDescription> description; // null without a page file
    float scale = 1.0f;
};

LoadedPage LoadPage (const PageFile&);

// What an editor is made from. All of it outlives the editor.
struct EditorContext
{
    PluginWrapper& wrapper;
    ThreadQueues& queues;
    const LoadedPage& page;
    PluginWrapperUpdateChecker& updateChecker;
    juce::ApplicationProperties& settings;
    Analytics::Session& analytics;
    bool hasForeignContent;
};

std::unique_ptr<juce::AudioProcessorEditor> CreateEditor (const EditorContext&);
