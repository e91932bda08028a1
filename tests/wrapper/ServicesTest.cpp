#include "FakeEngine.h"
#include "support/MessageLoop.h"
#include "wrapper/Decibels.h"

#include <nlohmann/json.hpp>

using testing::ElementsAre;

namespace
{
// An HTTP server on the loopback interface. With status 0 it never answers.
class LocalServer
{
public:
    explicit LocalServer (int firstStatus, std::string answer = {}) : status (firstStatus), body (std::move (answer))
    {
        setenv ("no_proxy", "127.0.0.1", 1);
        listener.createListener (0, "127.0.0.1");
        address = "http://127.0.0.1:" + juce::String (listener.getBoundPort()) + "/";
        thread = std::thread ([this] { Serve(); });
    }

    ~LocalServer()
    {
        ending = true;
        thread.join();
    }

    // The bodies.
    std::vector<std::string> GetRequests()
    {
        const std::lock_guard lock (mutex);
        return requests;
    }

    std::vector<std::string> GetEvents()
    {
        auto events = GetRequests();

        for (auto& event : events)
            event = nlohmann::json::parse (event)["event"];

        return events;
    }

    bool WaitForRequests (size_t count)
    {
        return RunMessagesUntil ([&] { return GetRequests().size() >= count; });
    }

    juce::String address;
    std::atomic<int> status;

private:
    void Serve()
    {
        juce::OwnedArray<juce::StreamingSocket> connections;

        while (! ending)
            if (listener.waitUntilReady (true, 10) == 1)
                Answer (*connections.add (listener.waitForNextConnection()));
    }

    void Answer (juce::StreamingSocket& client)
    {
        juce::String head;

        for (char byte = 0; ! head.endsWith ("\r\n\r\n") && client.read (&byte, 1, true) == 1;)
            head += byte;

        std::string request (size_t (head.fromFirstOccurrenceOf ("Content-Length:", false, true).getIntValue()), ' ');
        client.read (request.data(), int (request.size()), true);
        EXPECT_TRUE (request.empty() || head.contains ("Content-Type: application/json"));

        const auto code = status.load();
        {
            const std::lock_guard lock (mutex);
            requests.push_back (request);
        }

        const auto answer = "HTTP/1.1 " + std::to_string (code) + " X\r\nConnection: close\r\nContent-Length: "
                            + std::to_string (body.size()) + "\r\n\r\n" + body;
        if (code != 0)
            client.write (answer.data(), int (answer.size()));
    }

    const std::string body;
    juce::StreamingSocket listener;
    std::mutex mutex;
    std::vector<std::string> requests;
    std::atomic<bool> ending { false };
    std::thread thread;
};

std::string Item (const std::string& version, const std::string& attributes = "url='https://a.org/$(x)'")
{
    return "<item><title>T</title><enclosure sparkle:version='" + version + "' " + attributes + "/></item>";
}

std::string Feed (const std::string& items) { return "<rss><channel>" + items + "</channel></rss>"; }

struct Services : InstalledProduct
{
    std::shared_ptr<juce::ApplicationProperties> settings = OpenSettings ("Spindra II");
    juce::PropertiesFile& values = *settings->getUserSettings();
};

struct UpdateCheckThreads : Services
{
    // The version on offer, or what the user is told instead.
    std::string Check (const juce::String& address)
    {
        PluginWrapperUpdateChecker checker (queues, *settings, "1.0.0.27", address);
        juce::String result;
        checker.updateInfo.Connect (owner,
                                    [&] (auto info) { result = info->displayVersion + " " + info->downloadUrl; });
        checker.noUpdateAvailable.Connect (owner, [&] (auto error)
                                           { result = error ? "error " + juce::String (int (*error)) : "none"; });
        checker.TriggerUpdateCheck (true);
        checker.TriggerUpdateCheck (false);
        RunMessagesUntil ([&] { return result.isNotEmpty(); });
        return result.toStdString();
    }

    ThreadQueues queues;
    QueueRunner runner { queues };
    Trackable owner;
};

using AnalyticsThreads = Services;
} // namespace

TEST (Decibels, AreFormatted)
{
    const std::pair<juce::String, const char*> cases[] = {
        { FormatDecibels (-3.456f), "-3.46dB" },       { FormatDecibels (12.34f), "+12.3dB" },
        { FormatDecibels (true, 12.34f), "+12.34dB" }, { FormatDecibels (-0.004f), "0.00dB" },
        { FormatDecibels (-96.0f), "-INF dB" },        { FormatDecibels (NAN), "-INF dB" },
        { FormatFaderGain6dB (0.5f), "-6.04dB" },      { FormatFaderGain24dB (1.0f), "+24.0dB" },
        { FormatSquaredGain (0.5f), "-12.0dB" },       { FormatLinearGain (-1.0f), "-INF dB" },
    };

    for (const auto& [text, expected] : cases)
        EXPECT_EQ (text.toStdString(), expected);
}

TEST (WebAddress, IsMadeSafeForAShell)
{
    const std::pair<const char*, const char*> cases[] = {
        { "https://a.org/x$(id)\"y z", "https://a.org/x%24(id)%22y%20z" },
        { "http://a.org/`\\\xc3\xa4\n", "http://a.org/%60%5C%C3%A4%0A" },
        { "file:///etc/passwd", "" },
    };

    for (const auto& [address, expected] : cases)
        EXPECT_EQ (CleanWebAddress (juce::String::fromUTF8 (address)).toStdString(), expected);
}

// The first editor asks one for the desktop's settings. Another thread's new file may have got the pipe's number.
TEST (ChildProcess, ClosesItsPipeOnce)
{
    {
        juce::ChildProcess program;
        ASSERT_TRUE (program.start ("true"));
        program.readAllProcessOutput();
        errno = 0;
    }
    EXPECT_EQ (errno, 0);
}

TEST_F (Services, ContentAndPagesAreFoundInTheirOrder)
{
    const auto product = GetProductDescription();
    const juce::File extra ("~/Extra");
    const auto find = [&]
    {
        SynthContentLocations locations;
        locations.AddContentRoot (extra);
        return locations.GetContent (product);
    };

    EXPECT_TRUE (find() == content);
    extra.getChildFile ("Spindra II/Content").createDirectory();
    EXPECT_TRUE (find() == extra.getChildFile ("Spindra II/Content"));
    content.getSiblingFile ("Sounds.big").create();
    EXPECT_TRUE (find() == content.getParentDirectory());

    EXPECT_TRUE (FindPageDescriptionFile (content).file == juce::File());
    content.getChildFile ("TUI.json").create();
    EXPECT_EQ (FindPageDescriptionFile (content).scale, 0.57f);
    content.getChildFile ("GUI-Popout.json").create();
    EXPECT_EQ (FindPageDescriptionFile (content).scale, 1.0f);
}

TEST_F (Services, ResourcesAreReadOnceAndOnlyFromTheirFolders)
{
    const auto file = Paths::User::Resources().getChildFile ("Icons/Reel.svg");
    file.create();
    file.replaceWithText ("reel");
    Paths::User::Resources().getSiblingFile ("Secret").replaceWithText ("secret");

    ResourceIO resources;
    const auto& bytes = resources.GetResource ("Icons/Reel.svg");
    file.deleteFile();
    EXPECT_EQ (&resources.GetResource ("Icons/Reel.svg"), &bytes);
    EXPECT_EQ (bytes.toString(), juce::String ("reel"));

    for (const auto* name : { "Icons/None.svg", "../Secret", "Icons/../../Secret", "/etc/passwd" })
        EXPECT_THROW (resources.GetResource (name), ResourceMissing) << name;
}

TEST_F (Services, TheNoteMapLoadsWholeOrNotAtAll)
{
    MidiNoteMap saved, loaded;
    saved.SetNote (60, 61);
    saved.Save (values);
    loaded.Load (values);
    EXPECT_EQ (loaded.GetNote (60), 61);

    values.setValue ("Note Map", values.getValue ("Note Map").replace ("127", "128"));
    loaded.Load (values);
    EXPECT_EQ (loaded.GetNote (60), 60);
}

TEST_F (Services, OneInstanceDoesNotUndoTheSettingsOfAnother)
{
    auto first = Create(), second = Create();
    Analytics::Session::GetCurrent()->enabled.Set (false);
    Analytics::StoreEnabledSetting (*Analytics::Session::GetCurrent(), values);
    second.reset();
    EXPECT_FALSE (Analytics::Session::GetCurrent()->enabled.Get()) << "the opt-out holds for the first one too";
    OpenSettings ("Spindra II")->getUserSettings()->setValue ("GUI Scale", 1.5);
    first.reset();

    const juce::PropertiesFile file (juce::File ("~/.config/Corvane/Spindra II.settings"), {});
    EXPECT_FALSE (file.getBoolValue ("AnalyticsSettings.enabled", true));
    EXPECT_EQ (file.getDoubleValue ("GUI Scale"), 1.5);
}

TEST_F (Services, WhatAnotherHostHasStoredMeanwhileIsKept)
{
    juce::PropertiesFile another (values.getFile(), {});
    StoreSetting (values, "GUI Scale", 1.5);
    StoreSetting (another, "AnalyticsSettings.enabled", false);
    StoreSetting (values, "GUI Scale", 2);

    const juce::PropertiesFile file (values.getFile(), {});
    EXPECT_FALSE (file.getBoolValue ("AnalyticsSettings.enabled", true));
    EXPECT_EQ (file.getDoubleValue ("GUI Scale"), 2);
}

TEST_F (AnalyticsThreads, NothingFollowsTheOptOut)
{
    LocalServer server (200);
    values.setValue ("AnalyticsSettings.url", server.address);
    values.setValue ("AnalyticsSettings.key", "K");
    {
        const auto plugin = Create();
        Analytics::ScopedEvent ("", "nameless");
        Analytics::ScopedEvent ("analytics", "opted_out");
        Analytics::Session::GetCurrent()->enabled.Set (false);
        Analytics::StoreEnabledSetting (*Analytics::Session::GetCurrent(), values);
        Analytics::ScopedEvent ("too", "late");
        ASSERT_TRUE (server.WaitForRequests (2));
    }
    Create();

    EXPECT_THAT (server.GetEvents(), ElementsAre ("session.started", "analytics.opted_out"));
    const auto body = nlohmann::json::parse (server.GetRequests()[0]);
    EXPECT_EQ (body["api_key"], "K");
    EXPECT_EQ (body["properties"], nlohmann::json ({ { "product", "Spindra II" }, { "version", "1.0.0.27" } }));
}

TEST_F (AnalyticsThreads, AnEventIsSentAgainAndASilentServerIsLeft)
{
    LocalServer server (503);
    Analytics::Session session ("P", "1", server.address, "K");
    session.enabled.Set (true);
    session.Track ("a");
    ASSERT_TRUE (server.WaitForRequests (1));

    server.status = 0;
    session.Track ("b");
    ASSERT_TRUE (server.WaitForRequests (2));
    session.End();
    EXPECT_THAT (server.GetEvents(), ElementsAre ("a", "a")) << "waiting out the request would have led to a third";
}

TEST_F (UpdateCheckThreads, OffersTheHighestVersionForThisSystem)
{
    const auto mixed = Item ("1.0.1", "url='https://a.org' sparkle:os='macos'") + Item ("1.0.0.28") + Item ("1.0.0.9")
                       + Item ("2", "url='file:///bin/sh'");
    const std::tuple<int, std::string, const char*> cases[] = {
        { 200, Feed (mixed), "1.0.0.28 https://a.org/%24(x)" },
        { 200, "not xml", "error 1" },
        { 404, Feed (mixed), "error 0" },
        { 200, Feed (Item ("1.0.0.27.0")), "none" },
    };

    EXPECT_EQ (Check (""), "error 3");

    for (const auto& [status, feed, expected] : cases)
    {
        LocalServer server (status, feed);
        EXPECT_FALSE (values.containsKey ("lastUpdateCheck"));
        EXPECT_EQ (Check (server.address), expected);
        EXPECT_EQ (server.GetRequests().size(), 1u);
    }

    EXPECT_TRUE (values.containsKey ("lastUpdateCheck"));
}

TEST_F (UpdateCheckThreads, HappensWeeklyAndEndsSilently)
{
    LocalServer server (0);

    for (const auto& [days, requests] : { std::pair (6, 0u), { 8, 1u } })
    {
        const auto lastCheck = juce::Time::getCurrentTime() - juce::RelativeTime::days (days);
        values.setValue ("lastUpdateCheck", juce::String (lastCheck.toMilliseconds()));
        PluginWrapperUpdateChecker checker (queues, *settings, "1", server.address);
        checker.noUpdateAvailable.Connect (owner, [] { ADD_FAILURE(); });
        checker.TriggerUpdateCheck (false);
        RunMessagesFor (100);
        server.WaitForRequests (requests);
        EXPECT_EQ (server.GetRequests().size(), requests);
    }

    queues.RunQueues();
}
