// What follows the host's tempo and its place in the song.

#include "host/Hosted.h"

using namespace signals;

namespace
{
constexpr int second = int (Track::rate);

double FramesPerQuarter (const Track& track) { return second * 60 / track.player.transport.tempo; }

/** The frames at which a sound begins after a rest. */
std::vector<int> FindOnsets (const Signal& sound)
{
    constexpr int shortestRest = 500;
    std::vector<int> onsets;

    for (int frame = 0, lastHeard = -shortestRest; frame < int (sound.size()); ++frame)
        if (std::abs (sound[size_t (frame)]) > 1e-3 && frame - std::exchange (lastHeard, frame) >= shortestRest)
            onsets.push_back (frame);

    return onsets;
}
} // namespace

TEST (Tempo, TheBeatClockMovesTheTapeThroughEveryBarAlsoAfterReloading)
{
    const struct
    {
        double tempo;
        int numerator, denominator;
        double jumpTo, barAfterASecond;
    } songs[] { { 120, 4, 4, 0, 0.5 },    { 60, 4, 4, 0, 0.25 },   { 60, 3, 4, 0, 1 / 3.0 },
                { 60, 7, 8, 7, 2 / 7.0 }, { 60, 4, 4, 402, 0.75 }, { 90, 4, 4, 3.5, 0.25 } };

    Track track, reloaded;
    track.Add ("mods", R"({ "path": "bClk", "uid": "Clock", "links": [ { "uid": "Tape", "p": 3, "s": 4 } ] })");
    RestoreState (*reloaded.plugin, SaveState (*track.plugin));

    for (auto* played : { &track, &reloaded })
    {
        auto& transport = played->player.transport;
        transport.playing = true;
        played->Play (0.1, 0); // a song begins without a wind
        KeepRewinding (*played);

        for (const auto& song : songs)
        {
            transport.tempo = song.tempo;
            transport.signature = { song.numerator, song.denominator };
            transport.quarters = song.jumpTo;
            EXPECT_NEAR (MeasureWet (*played, 1), song.barAfterASecond, 0.015) << "song " << &song - songs;
        }
    }
}

TEST (Tempo, TheArpeggiatorKeepsTimeWhateverTheBlockSize)
{
    constexpr int chord[] { 69, 73, 76 };
    constexpr int piece = 128; // the engine plays no more at once, and steps fall between two

    for (const auto& [blockSize, varies] : { std::pair (512, false), { 33, false }, { 4096, false }, { 1000, true } })
    {
        Track track (bundle, blockSize);
        track.player.variesBlockSize = varies;
        track.Add ("layers", R"({ "path": "@VtoLayer", "uid": "Keys", "oscs": [ { "path": "@4SINE", "uid": "Sines" } ],
                                  "midiPlayers": [ { "path": "@MidiArpeggiator", "uid": "Eighths", "beatDivMax": 16, "noteShiftMax": 48,
                                                     "parameters": [ 1, 1, 0, 0, 0, 1, 0.5, 0, 1, 0, 0, 0.4 ] } ] })");

        for (const auto tempo : { 120.0, 173.0 })
        {
            SCOPED_TRACE (testing::Message() << tempo << " bpm in blocks of " << blockSize);
            track.player.transport.tempo = tempo;
            const auto eighth = FramesPerQuarter (track) / 2;

            for (const auto key : chord)
                track.player.midi.addEvent (juce::MidiMessage::noteOn (1, key, juce::uint8 (100)), 0);

            const auto sound = track.Render (silence (int (39.75 * eighth)));
            const auto onsets = FindOnsets (sound);
            ASSERT_EQ (onsets.size(), 40u);

            // The chord falls between two ticks of the clock, and the first step, to its second note, waits for one.
            const auto tick = FramesPerQuarter (track) / 96;
            EXPECT_LT (onsets[0], tick + piece);
            EXPECT_NEAR (onsets[1], eighth, tick + piece);

            for (size_t step = 1; step < onsets.size(); ++step)
            {
                EXPECT_NEAR (onsets[step], onsets[1] + double (step - 1) * eighth, piece + 1) << step;
                EXPECT_NEAR (frequencyOf (slice (sound, onsets[step], onsets[step] + 3000)) * second,
                             juce::MidiMessage::getMidiNoteInHertz (chord[(step + 1) % 3]), 2);
            }

            for (const auto key : chord)
                track.player.midi.addEvent (juce::MidiMessage::noteOff (1, key), 0);
            EXPECT_EQ (peakOf (slice (track.Render (silence (second)), second / 4)), 0);
        }
    }
}

TEST (Tempo, ASyncedDelayEchoesAQuarterLaterAlsoAcrossAJump)
{
    Track track;
    track.Add ("fxs", R"({ "path": "@Qz4Delay", "uid": "Echo", "parameters": [ 1, 0, 0, 1, 0, "-", 1, "-", 0 ] })");
    auto& transport = track.player.transport;
    transport.playing = true;

    for (const auto tempo : { 120.0, 75.0, 200.0 })
    {
        transport.tempo = tempo;
        track.Render (silence (2 * second));
        track.Render (impulse (1000));
        transport.quarters += 13.3;
        EXPECT_NEAR (1000 + loudestFrame (track.Render (silence (second))), FramesPerQuarter (track), 4) << tempo;
    }
}

TEST (Tempo, ASyncedTremoloKeepsItsPlaceInTheBeatAlsoAfterAJump)
{
    // A sine of one cycle for each quarter.
    Track track;
    track.Add ("fxs", R"({ "path": "@Qz4VintageTremolo", "uid": "Tremolo",
                           "parameters": [ 1, 0, 0, 1, 0, 0.75, 1, 0.6, 0 ] })");
    auto& transport = track.player.transport;
    transport.playing = true;

    // Where in a beat it is loudest, a few beats after the jump.
    const auto findCrest = [&] (double tempo, double jumpTo)
    {
        transport.tempo = tempo;
        transport.quarters = jumpTo;
        const auto quarter = FramesPerQuarter (track);
        track.Render (constant (0.5f, int ((std::ceil (jumpTo) + 3 - jumpTo) * quarter)));

        const auto beat = track.Render (constant (0.5f, int (quarter)));
        EXPECT_LT (*std::min_element (beat.begin(), beat.end()), peakOf (beat) / 2);
        return loudestFrame (beat) / quarter;
    };

    const auto crest = findCrest (120, 0);
    for (const auto& [tempo, jumpTo] : { std::pair (120.0, 16.4), { 75.0, 2.7 }, { 160.0, 1000.25 }, { 120.0, -3.5 } })
        EXPECT_NEAR (findCrest (tempo, jumpTo), crest, 0.01) << tempo << " bpm from " << jumpTo;
}
