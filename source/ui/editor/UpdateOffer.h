#pragma once

#include "ui/controls/Alerts.h"
#include "ui/controls/Motion.h"
#include "wrapper/UpdateChecker.h"

/** Tells the user what an update check found: a new version always, anything else only when they asked. */
class UpdateOffer : public TypedSignalListener<void>, private juce::AsyncUpdater
{
public:
    /** An offer waits until the toolbar is on screen, and stands over the middle of its parent. */
    UpdateOffer (juce::Component& toolbar, PluginWrapperUpdateChecker&, const juce::String& pluginName);

    void CheckForUpdates();

private:
    void OfferUpdate();
    void ReportNoUpdate (std::optional<CheckForUpdates::Delegate::UpdateError>);
    void StopCheckForUpdate();

    // A button cannot delete its window from inside its own click.
    void handleAsyncUpdate() override { window.reset(); }

    juce::Component& toolbar;
    PluginWrapperUpdateChecker& checker;
    const juce::String pluginName;
    ComponentShowingListener onScreen;
    std::unique_ptr<AlertWindowWhoseStuffYouCanGetAt> window;
    bool userAsked = false;
};
