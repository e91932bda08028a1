/*
 * Turns named events into JSON and posts them to a server from a background thread. Track
 * describes the event on the caller's thread and hands it to the session's Reporter, whose thread
 * sends the queue in order and keeps what failed for another try. End takes the Reporter away from
 * the session and waits a limited time for the rest. A list of living sessions lets a ScopedEvent
 * find the youngest and lets a stored setting reach them all. Where locks nest, the list's comes
 * first, then the session's, then the Reporter's.
 */
#include "wrapper/Analytics.h"

#include "wrapper/Settings.h"
#include "wrapper/WebClient.h"

#include <nlohmann/json.hpp>

#include <condition_variable>
#include <ctime>
#include <deque>

namespace Analytics
{
namespace
{
using namespace std::chrono_literals;

constexpr auto enabledKey = "AnalyticsSettings.enabled";
constexpr size_t mostWaitingEvents = 100;
constexpr auto retryPeriod = 10s;
constexpr auto timeToFinish = 1000ms;
constexpr int requestTimeoutMs = 5000;

// Recursive because ~ScopedEvent holds it while GetCurrent locks it again.
std::recursive_mutex sessionsMutex;
std::vector<Session*> sessions;

std::string GetUtcTimestamp()
{
    const auto now = std::time (nullptr);
    // `gmtime_r` fills this local struct, so threads do not share a buffer as they would with
    // `gmtime`.
    std::tm utc {};
    char text[32] {};
    std::strftime (text, sizeof (text), "%Y-%m-%dT%H:%M:%SZ", gmtime_r (&now, &utc));
    return text;
}

// The server took the event, or never will.
bool IsFinal (long status) { return status / 100 == 2 || status / 100 == 4; }
} // namespace

// The thread that sends events, in their order.
class Session::Reporter
{
public:
    explicit Reporter (const juce::String& serverAddress) : address (serverAddress), thread ([this] { Run(); }) {}

    ~Reporter()
    {
        {
            std::unique_lock lock (mutex);
            ending = woken = true;
            changed.notify_all();
            // The wait gives up the mutex, so the thread can do its last round. It notifies the
            // same condition when finished, which is why both sides use `notify_all`.
            changed.wait_for (lock, timeToFinish, [this] { return finished; });
        }

        // Only after the wait, so that a request under way gets its second. The join must follow
        // before the members that the thread uses are destroyed.
        client.Cancel();
        thread.join();
    }

    void Add (std::string event)
    {
        const std::lock_guard lock (mutex);
        waiting.push_back (std::move (event));
        DropOldest();
        woken = true;
        changed.notify_all();
    }

private:
    void Run()
    {
        juce::Thread::setCurrentThreadName ("PHReporting");
        std::unique_lock lock (mutex);

        while (! finished)
        {
            // Returns at once if `woken` was set during the last round, so an event added
            // meanwhile does not wait for the next period. Without news it runs out after ten
            // seconds, which is what retries failed events.
            changed.wait_for (lock, retryPeriod, [this] { return woken; });
            woken = false;
            // Read before sending: an end that comes during the round has set `woken` too, and so
            // gets a round of its own.
            const auto isLastRound = ending;
            SendWaiting (lock);
            finished = isLastRound;
        }

        changed.notify_all();
    }

    void SendWaiting (std::unique_lock<std::mutex>& lock)
    {
        while (! waiting.empty())
        {
            auto event = std::move (waiting.front());
            // Taken out before the mutex is released, so that DropOldest cannot remove it during
            // the request. Without the release, Add would block its caller for as long as the
            // request takes.
            waiting.pop_front();

            lock.unlock();
            const auto answer = client.PostJson (address, event, requestTimeoutMs);
            lock.lock();

            if (! IsFinal (answer.status))
            {
                // Back to the front, to keep the order. If 100 others have gathered meanwhile,
                // this one is the 101st and the oldest, so it is the one dropped. The return
                // leaves the rest for the next round.
                waiting.push_front (std::move (event));
                return DropOldest();
            }
        }
    }

    void DropOldest()
    {
        if (waiting.size() > mostWaitingEvents)
            waiting.pop_front();
    }

    const juce::String address;
    WebClient client;
    std::mutex mutex;
    std::condition_variable changed;
    std::deque<std::string> waiting;
    bool woken = false, ending = false, finished = false;
    // Last, because the thread starts in the constructor and uses the members above.
    std::thread thread;
};

Session::Session (const juce::String& productName, const juce::String& productVersion,
                  const juce::String& serverAddress, const juce::String& projectKey)
    : product (productName), version (productVersion), address (serverAddress), key (projectKey)
{
    const std::lock_guard lock (sessionsMutex);
    sessions.push_back (this);
}

Session::~Session()
{
    {
        // Off the list first, so that no ScopedEvent can still find this session. The lock is
        // released before End, which may take a second and would hold up the other sessions.
        const std::lock_guard lock (sessionsMutex);
        sessions.erase (std::find (sessions.begin(), sessions.end(), this));
    }

    End();
}

Session* Session::GetCurrent()
{
    const std::lock_guard lock (sessionsMutex);
    return sessions.empty() ? nullptr : sessions.back();
}

void Session::Start()
{
    if (! std::exchange (started, true))
        Track ("session.started");
}

void Session::End()
{
    if (started)
        Track ("session.ended");

    std::unique_ptr<Reporter> finishing; // outside the lock, since it takes its time
    const std::lock_guard lock (mutex);
    // Set under the lock that Track takes, so no later event can make a new Reporter. The local
    // pointer is declared ahead of the lock and therefore destroyed after the lock is released.
    ended = true;
    finishing = std::move (reporter);
}

void Session::Track (const juce::String& event)
{
    if (! enabled.Get() || address.isEmpty() || key.isEmpty())
        return;

    const std::lock_guard lock (mutex);

    if (ended)
        return;

    // The thread starts with the first event that passes the checks; a disabled session never has
    // one.
    if (reporter == nullptr)
        reporter = std::make_unique<Reporter> (address);

    reporter->Add (Describe (event));
}

std::string Session::Describe (const juce::String& event) const
{
    const nlohmann::json body {
        { "api_key", key.toStdString() },
        { "event", event.toStdString() },
        { "distinct_id", distinctId.toStdString() },
        { "timestamp", GetUtcTimestamp() },
        { "properties", { { "product", product.toStdString() }, { "version", version.toStdString() } } },
    };

    // Compact, on one line. Invalid UTF-8 is replaced, where the default handler would throw.
    return body.dump (-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

void LoadEnabledSetting (Session& session, juce::PropertySet& settings)
{
    session.enabled.Set (settings.getBoolValue (enabledKey, true));
}

void StoreEnabledSetting (Session& session, juce::PropertiesFile& settings)
{
    const auto enabled = session.enabled.Get();
    StoreSetting (settings, enabledKey, enabled);

    // The choice is the user's and not one instance's; an event may well go to the session of another.
    const std::lock_guard lock (sessionsMutex);

    for (auto* other : sessions)
        other->enabled.Set (enabled);
}

ScopedEvent::~ScopedEvent()
{
    // An empty category or name leaves a dot at one end, as in "page.", and such an event is not
    // tracked.
    if (event.startsWithChar ('.') || event.endsWithChar ('.'))
        return;

    const std::lock_guard keepsTheSessionAlive (sessionsMutex);

    if (auto* session = Session::GetCurrent())
        session->Track (event);
}
} // namespace Analytics
