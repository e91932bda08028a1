/*
 * Turns the update checker's answers into windows over the editor. An offer needs both an update
 * and a visible toolbar, so either of the two changing tries again. A flag remembers whether the
 * user asked, which decides if an answer without an update is shown at all. Every answered offer
 * and every reported result ends in the same reset.
 */
#include "ui/editor/UpdateOffer.h"

#include "ui/editor/Dialogs.h"
#include "wrapper/Product.h"

UpdateOffer::UpdateOffer (juce::Component& owner, PluginWrapperUpdateChecker& updateChecker, const juce::String& name)
    : toolbar (owner), checker (updateChecker), pluginName (name)
{
    onScreen.watchedComponent.Set (&toolbar);
    onScreen.showing.Connect (&UpdateOffer::OfferUpdate, this);
    checker.updateInfo.Connect (&UpdateOffer::OfferUpdate, this);
    checker.noUpdateAvailable.Connect (&UpdateOffer::ReportNoUpdate, this);
}

void UpdateOffer::CheckForUpdates()
{
    userAsked = true;
    checker.TriggerUpdateCheck (true);
}

void UpdateOffer::OfferUpdate()
{
    // A window that was just answered may still wait for its deletion. Finishing that now keeps it
    // from blocking a new offer below.
    handleUpdateNowIfNeeded();

    const auto update = checker.updateInfo.Get();
    if (! update || ! onScreen.showing.Get() || window != nullptr)
        return;

    const auto message = "An update is available for " + pluginName + ".\n\nVersion " + update->displayVersion
                         + " can be downloaded now.";
    window = std::make_unique<AlertWindowWhoseStuffYouCanGetAt> (pluginName, message,
                                                                 juce::MessageBoxIconType::InfoIcon, &toolbar);

    const auto addAnswer = [this] (const char* text, int returnValue, std::function<void()> action)
    {
        window->addButton (text, returnValue);
        // The return value serves only to find the button again; the answer is given by this click
        // handler.
        window->GetButton (returnValue)->onClick = [this, action]
        {
            action();
            StopCheckForUpdate();
        };
    };

    addAnswer ("Download update", 0, [this, address = update->downloadUrl] { OpenWebAddress (toolbar, address); });
    addAnswer ("Remind me later", 1, [this] { checker.SetLastUpdateCheckDate(); });

    window->setAlwaysOnTop (true);
    window->centreAroundComponent (toolbar.getParentComponent(), window->getWidth(), window->getHeight());
    window->setVisible (true);
}

void UpdateOffer::ReportNoUpdate (std::optional<CheckForUpdates::Delegate::UpdateError> error)
{
    using Icon = juce::MessageBoxIconType;
    constexpr auto title = "Check For Updates";

    // Checks that the user did not ask for end silently, failed ones included.
    if (! userAsked)
        return;

    // Clears the flag, so that the next check is silent again unless the user asks anew.
    StopCheckForUpdate();

    if (! error)
        ShowMessage (toolbar, Icon::InfoIcon, title,
                     juce::String ("You are running the latest version of ") + Product::name + ".");
    else if (*error == CheckForUpdates::Delegate::UpdateError::Parse)
        ShowMessage (toolbar, Icon::WarningIcon, title, "Could not check for updates.");
    else
        ShowMessage (toolbar, Icon::WarningIcon, title, CheckForUpdates::DescribeUpdateError (*error));
}

void UpdateOffer::StopCheckForUpdate()
{
    userAsked = false;
    checker.Reset();

    // Hidden at once and deleted later, as this may run inside a click on the window's own button.
    if (window != nullptr)
    {
        window->setVisible (false);
        triggerAsyncUpdate();
    }
}
