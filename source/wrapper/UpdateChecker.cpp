#include "wrapper/UpdateChecker.h"

#include "wrapper/Paths.h"
#include "wrapper/Product.h"
#include "wrapper/Settings.h"
#include "wrapper/UntrustedXml.h"
#include "wrapper/WebClient.h"

namespace CheckForUpdates
{
namespace
{
constexpr int mostTags = 10000;

// Number by number between the dots, a missing number being 0.
bool IsHigher (const juce::String& version, const juce::String& other)
{
    const auto ours = juce::StringArray::fromTokens (version, ".", {});
    const auto theirs = juce::StringArray::fromTokens (other, ".", {});

    for (int i = 0; i < std::max (ours.size(), theirs.size()); ++i)
        if (const auto a = ours[i].getLargeIntValue(), b = theirs[i].getLargeIntValue(); a != b)
            return a > b;

    return false;
}

std::optional<UpdateInfo> ReadItem (const juce::XmlElement& item)
{
    const auto* enclosure = item.getChildByName ("enclosure");

    if (enclosure == nullptr || enclosure->getStringAttribute ("sparkle:os", "linux") != "linux")
        return {};

    const auto element = [&] (const char* name) { return item.getChildElementAllSubText (name, {}).trim(); };
    const auto either = [&] (const char* name) { return enclosure->getStringAttribute (name, element (name)); };

    UpdateInfo info { element ("title"),
                      either ("sparkle:version"),
                      either ("sparkle:shortVersionString"),
                      CleanWebAddress (enclosure->getStringAttribute ("url")),
                      CleanWebAddress (element ("sparkle:releaseNotesLink")),
                      element ("description"),
                      element ("pubDate") };

    if (info.displayVersion.isEmpty())
        info.displayVersion = info.version;

    return info.downloadUrl.isNotEmpty() ? std::optional (info) : std::nullopt;
}

auto FieldsOf (const UpdateInfo& info)
{
    return std::tie (info.title, info.version, info.displayVersion, info.downloadUrl, info.releaseNotesLink,
                     info.description, info.publicationDate);
}
} // namespace

bool operator== (const UpdateInfo& a, const UpdateInfo& b) { return FieldsOf (a) == FieldsOf (b); }

juce::String DescribeUpdateError (Delegate::UpdateError error)
{
    switch (error)
    {
        case Delegate::UpdateError::Server: return "There was an error contacting the update server.";
        case Delegate::UpdateError::Parse: return "There was an error reading update information.";
        case Delegate::UpdateError::Cancelled: return "Update check was cancelled.";
        case Delegate::UpdateError::NoAddress:
            return juce::String ("This build of ") + Product::name + " has no address for its updates.";
    }

    return "There was an error checking update information.";
}

void ReadFeed (const juce::String& xml, const juce::String& ownVersion, Delegate& delegate)
{
    const auto root = ParseUntrustedXml (xml, mostTags);
    const auto* channel = root != nullptr && root->hasTagName ("rss") ? root->getChildByName ("channel") : nullptr;

    if (channel == nullptr)
        return delegate.OnUpdateError (Delegate::UpdateError::Parse);

    std::optional<UpdateInfo> newest;

    for (const auto* item : channel->getChildWithTagNameIterator ("item"))
        if (const auto info = ReadItem (*item); info && IsHigher (info->version, newest ? newest->version : ownVersion))
            newest = info;

    if (newest)
        delegate.OnUpdateAvailable (*newest);
    else
        delegate.OnNoUpdateAvailable();
}
} // namespace CheckForUpdates

namespace
{
constexpr auto lastCheckKey = "lastUpdateCheck";
constexpr int daysBetweenChecks = 7;
constexpr int requestTimeoutMs = 10000;
constexpr long httpOk = 200;
} // namespace

PluginWrapperUpdateChecker::PluginWrapperUpdateChecker (ThreadQueues& queuesToUse,
                                                        juce::ApplicationProperties& settingsToUse,
                                                        const juce::String& version, const juce::String& address)
    : ThreadEnqueuer (queuesToUse), settings (settingsToUse), ownVersion (version), feedAddress (address)
{
}

PluginWrapperUpdateChecker::~PluginWrapperUpdateChecker()
{
    FinishCheck();
    CancelPendingItems();
}

void PluginWrapperUpdateChecker::TriggerUpdateCheck (bool manual)
{
    if (client != nullptr || ! (manual || IsCheckDue()))
        return;

    if (feedAddress.isNotEmpty())
    {
        client = std::make_unique<WebClient>();
        thread = std::thread ([this] { Check(); });
    }
    else if (manual)
    {
        OnUpdateError (UpdateError::NoAddress);
    }
}

void PluginWrapperUpdateChecker::SetLastUpdateCheckDate()
{
    StoreSetting (*settings.getUserSettings(), lastCheckKey, juce::String (juce::Time::currentTimeMillis()));
}

bool PluginWrapperUpdateChecker::IsCheckDue() const
{
    const juce::Time lastCheck (settings.getUserSettings()->getValue (lastCheckKey).getLargeIntValue());
    return lastCheck < juce::Time::getCurrentTime() - juce::RelativeTime::days (daysBetweenChecks);
}

void PluginWrapperUpdateChecker::Check()
{
    juce::Thread::setCurrentThreadName ("Check for updates");
    const auto answer = client->Get (feedAddress, requestTimeoutMs);

    if (answer.status != httpOk)
        return OnUpdateError (UpdateError::Server);

    const auto feed = juce::String::createStringFromData (answer.body.data(), static_cast<int> (answer.body.size()));
    CheckForUpdates::ReadFeed (feed, ownVersion, *this);
}

void PluginWrapperUpdateChecker::FinishCheck()
{
    if (client == nullptr)
        return;

    client->Cancel();
    thread.join();
    client.reset();
}

void PluginWrapperUpdateChecker::OnUpdateAvailable (const CheckForUpdates::UpdateInfo& info)
{
    PostToMessageThread (
        [this, info]
        {
            FinishCheck();
            updateInfo.Set (info);
        });
}

void PluginWrapperUpdateChecker::OnNoUpdateAvailable()
{
    PostToMessageThread (
        [this]
        {
            FinishCheck();
            SetLastUpdateCheckDate();
            noUpdateAvailable.Emit (std::nullopt);
        });
}

void PluginWrapperUpdateChecker::OnUpdateError (UpdateError error)
{
    PostToMessageThread (
        [this, error]
        {
            FinishCheck();
            noUpdateAvailable.Emit (error);
        });
}
