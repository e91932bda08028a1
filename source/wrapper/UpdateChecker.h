// Looks for a newer version in an RSS feed. It offers a link and downloads nothing.
#pragma once

#include "wrapper/threading/Signals.h"
#include "wrapper/threading/ThreadQueues.h"

#include <juce_data_structures/juce_data_structures.h>

#include <optional>

class WebClient;

namespace CheckForUpdates
{
struct UpdateInfo
{
    juce::String title, version, displayVersion, downloadUrl, releaseNotesLink, description, publicationDate;
};

bool operator== (const UpdateInfo&, const UpdateInfo&);

inline bool operator!= (const UpdateInfo& a, const UpdateInfo& b) { return ! (a == b); }

class Delegate
{
public:
    enum class UpdateError
    {
        Server = 0,
        Parse = 1,
        Cancelled = 2,
        NoAddress = 3
    };

    virtual ~Delegate() = default;
    virtual void OnUpdateAvailable (const UpdateInfo&) = 0;
    virtual void OnNoUpdateAvailable() = 0;
    virtual void OnUpdateError (UpdateError) = 0;
};

juce::String DescribeUpdateError (Delegate::UpdateError);

// Calls exactly one operation of the delegate.
void ReadFeed (const juce::String& xml, const juce::String& ownVersion, Delegate&);
} // namespace CheckForUpdates

class PluginWrapperUpdateChecker : private CheckForUpdates::Delegate, private ThreadEnqueuer
{
public:
    PluginWrapperUpdateChecker (ThreadQueues&, juce::ApplicationProperties&, const juce::String& ownVersion,
                                const juce::String& feedAddress);
    ~PluginWrapperUpdateChecker() override;

    ConstProperty<std::optional<CheckForUpdates::UpdateInfo>> updateInfo;
    Signal<std::optional<CheckForUpdates::Delegate::UpdateError>> noUpdateAvailable; // empty: no error

    // A check that is not manual happens once a week. One that is running serves the new request too.
    void TriggerUpdateCheck (bool manual);
    void Reset() { updateInfo.Set (std::nullopt); }

    // After finding an update this is left to the user's answer, so that an unanswered offer comes again.
    void SetLastUpdateCheckDate();

private:
    void OnUpdateAvailable (const CheckForUpdates::UpdateInfo&) override;
    void OnNoUpdateAvailable() override;
    void OnUpdateError (UpdateError) override;

    bool IsCheckDue() const;
    void Check();
    void FinishCheck();

    juce::ApplicationProperties& settings;
    const juce::String ownVersion, feedAddress;
    std::unique_ptr<WebClient> client; // while a check runs
    std::thread thread;
};
