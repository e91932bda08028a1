#include "host/Hosted.h"

namespace
{
struct Session
{
    double rate;
    int blockSize;
    bool variesBlockSize;
    int numChannels;
    bool offline;
};

struct Tape : testing::TestWithParam<Session>
{
    Tape()
    {
        plugin->setNonRealtime (GetParam().offline);
        player.variesBlockSize = GetParam().variesBlockSize;
    }

    const double rate = GetParam().rate;
    const std::unique_ptr<juce::AudioPluginInstance> plugin = LoadVst3 (bundle);
    Player player { *plugin, rate, GetParam().blockSize, GetParam().numChannels };
};

INSTANTIATE_TEST_SUITE_P (
    Sessions, Tape,
    testing::Values (Session { 44100, 1, false, 2, false }, Session { 48000, 512, false, 2, false },
                     Session { 48000, 32, false, 1, false }, Session { 96000, 700, true, 1, true },
                     Session { 192000, 8192, false, 2, true }, Session { 192000, 8192, true, 2, false }));
} // namespace

TEST_P (Tape, SinksToSilenceAndRunsUpAgain)
{
    player["Stop Time"].setValue (TapeTime (1.0));
    player["Start Time"].setValue (TapeTime (0.5));

    Performance tone (player, MakeSine (GetParam().numChannels, rate, 3.5), rate);
    tone.PlayUntil (0.5);
    player["Active"].setValue (1);
    tone.PlayUntil (2.0);
    player["Active"].setValue (0);
    tone.PlayUntil (3.5);

    EXPECT_LT (tone.GetChange (0, 0.5), 1e-6);
    for (const auto progress : { 0.25, 0.5, 0.75 })
    {
        EXPECT_NEAR (tone.GetPitch (0.5 + progress), 440 * (1 - progress), 5);
        EXPECT_NEAR (tone.GetPitch (2.0 + 0.5 * progress), 440 * progress, 10);
    }
    EXPECT_EQ (tone.GetPeak (1.51, 2.0), 0);
    EXPECT_LT (tone.GetChange (3.0, 3.5), 1e-6);
}

// The input's pitch rises steadily, so the pitch that comes out tells where on the tape the head is, and how fast.
TEST_P (Tape, RewindsAndCatchesUp)
{
    const auto recordedAt = [] (double seconds) { return 300 + 100 * seconds; };
    ASSERT_EQ (player["Max Rewind Speed"].getCurrentValueAsText(), "x2.00");
    ASSERT_EQ (player["Max Fast Forward Speed"].getCurrentValueAsText(), "x2.00");

    Performance glide (player, MakeGlide (GetParam().numChannels, rate, 5.5, recordedAt), rate);
    glide.PlayUntil (2.0);
    player["Rewind"].setValue (1);
    glide.PlayUntil (2.5);
    player["Rewind"].setValue (0);
    glide.PlayUntil (3.0);
    player["Fast Forward"].setValue (1);
    glide.PlayUntil (5.5);

    EXPECT_NEAR (glide.GetPitch (2.25), 2 * recordedAt (1.5), 5);
    EXPECT_NEAR (glide.GetPitch (2.75), recordedAt (1.25), 5);
    EXPECT_NEAR (glide.GetPitch (3.5), 2 * recordedAt (2.5), 5);
    EXPECT_LT (glide.GetChange (4.6, 5.5), 1e-6);
}

// An export begins at the first bar with an empty tape, so playing does, too.
TEST (TapeAtTheFirstBar, IsLiveOrStandsWhateverWasPlayedBefore)
{
    enum class Begins
    {
        afterAPause,
        asExport,
        asExportAtOnce,
        afterAPauseWithoutAudio
    };

    for (const auto active : { 0.0f, 1.0f })
    {
        Track track;
        auto& playing = track.player.transport.playing;
        playing = true;
        track.Play (1);
        for (const auto on : { 1.0f, 0.0f })
        {
            track.player["Rewind"].setValue (on);
            track.Play (0.3);
        }
        EXPECT_GT (track.Play (0.1).GetChange (0, 0.1), 0.1);

        for (const auto begins :
             { Begins::afterAPause, Begins::asExport, Begins::asExportAtOnce, Begins::afterAPauseWithoutAudio })
        {
            // The song has the switch the other way at its end.
            track.player["Active"].setValue (1 - active);
            track.Play (0.1);

            playing = begins >= Begins::asExportAtOnce;
            for (const auto on : { 0.0f, 1.0f })
            {
                track.player["Rewind"].setValue (on);
                track.Play (0.1);
            }

            if (begins == Begins::afterAPauseWithoutAudio)
            {
                juce::Thread::sleep (600);
                track.player.transport.ReturnToStart();
            }
            else if (begins != Begins::afterAPause)
            {
                track.plugin->releaseResources();
                track.plugin->prepareToPlay (Track::rate, 512);
            }

            track.player["Active"].setValue (active);
            playing = true;
            const auto song = track.Play (0.5);
            EXPECT_EQ (active > 0 ? song.GetPeak (0, 0.5) : song.GetChange (0, 0.5), 0) << int (begins);
        }
    }
}

TEST (TapeSwitches, GoOutWhenTheirWindHasEnded)
{
    Track track;
    auto& forward = track.player["Fast Forward"];
    track.Play (1);

    for (const auto on : { 1.0f, 0.0f })
    {
        track.player["Rewind"].setValue (on);
        track.Play (0.3);
    }

    forward.setValue (1);
    track.Play (0.1);
    RunMessagesFor (200);
    EXPECT_EQ (forward.getValue(), 1);

    track.Play (2);
    RunMessagesFor (200);
    EXPECT_EQ (forward.getValue(), 0);
}

// A lane may leave them on. While the host plays they go out by themselves, and in an export they don't.
TEST (TapeSwitches, CountAsOffOnceTheirWindHasEnded)
{
    const auto perform = [] (bool offline)
    {
        Track track;
        track.plugin->setNonRealtime (offline);
        signals::Signal heard;

        for (const auto& [parameter, value] :
             { std::pair ("Active", 1.0f), { "Fast Forward", 1 }, { "Rewind", 1 }, { "Active", 0 }, { "Rewind", 0 } })
        {
            track.player[parameter].setValue (value);
            const auto part = track.Render (signals::noise (int (Track::rate)));
            heard.insert (heard.end(), part.begin(), part.end());
            RunMessagesFor (200);
        }

        EXPECT_EQ (track.player["Fast Forward"].getValue(), offline);
        return heard;
    };

    EXPECT_TRUE (perform (false) == perform (true));
}
