/*
 * Plays MIDI files through the sequencer and checks what comes out, when, and whether it stops by
 * itself. The songs are a file of two voices or bytes that fileOf() wraps in a header; Sequencer
 * loads them as a program and starts them with PlayPause. A test opens a file, plays it and then
 * takes what was heard, which also clears it for the next round. Damaged tracks and cut files play
 * as far as they can be read.
 */
#include "engine/framework/Files.h"
#include "engine/midi/PlayerBench.h"

#include <sys/stat.h>

using namespace Vto;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
/** Format 1 at 480 ticks a quarter, written by abc2midi from these two voices:
        Q:1/4=120   V:1   C E | [Q:1/4=60] G c |   V:2   C,2 | G,2 |  */
std::string const twoVoices = SPINDRA_SOURCE_DIR "/tests/engine/midi/TwoVoices.mid";

/** Format 0 at 96 ticks a quarter. */
std::string fileOf (Numbers const& track)
{
    // The track's length is stored high byte first, and the conversion to char below keeps the low
    // eight bits of each number: 601 bytes become 601 >> 8 = 2 and 601 - 512 = 89. Two bytes of
    // length suffice up to 65535.
    Numbers bytes { 'M',
                    'T',
                    'h',
                    'd',
                    0,
                    0,
                    0,
                    6,
                    0,
                    0,
                    0,
                    1,
                    0,
                    96,
                    'M',
                    'T',
                    'r',
                    'k',
                    0,
                    0,
                    (int) track.size() >> 8,
                    (int) track.size() };
    bytes.insert (bytes.end(), track.begin(), track.end());
    return { bytes.begin(), bytes.end() };
}

struct Sequencer : PlayerBench
{
    Sequencer() : PlayerBench ("@MidiSequencer") {}

    void open (std::string const& path, std::string const& more = {}) { load (R"("midifile":")" + path + "\"" + more); }
    void openBytes (std::string const& bytes) { open (folder.Write ("song.mid", bytes)); }
    bool isPlaying() { return player.getParameter (indexOf (player, "PlayPause")) != 0; }

    void playFor (int frames)
    {
        set ({ { "PlayPause", 1 } });
        run (frames);
    }

    /** In tenths of a second from the first. */
    Numbers takeOnsets()
    {
        Numbers onsets;

        // Half a tenth, 2400 frames, is added so that the division rounds to the nearest.
        for (auto const& message : heard)
            if ((message.status & 0xf0) == 0x90)
                onsets.push_back ((message.frame - heard[0].frame + rate / 20) / (rate / 10));

        heard.clear();
        return onsets;
    }
};

// A quarter lasts 0.5 s in the first bar and 1 s in the second, hence 0, 5, 10 and 20. With tempo
// sync the file's tempos are ignored: at 300 BPM each quarter takes 0.2 s.
TEST (MidiSequencer, PlaysAFileOnceAtItsTemposOrTheHosts)
{
    Sequencer bench;
    bench.open (twoVoices);
    bench.playFor (6 * bench.rate);
    EXPECT_THAT (bench.takeOnsets(), ElementsAre (0, 0, 5, 10, 10, 20));
    EXPECT_FALSE (bench.isPlaying());

    bench.set ({ { "Tempo sync", 1 } });
    bench.setTempo (300);
    bench.playFor (2 * bench.rate);
    EXPECT_THAT (bench.takeOnsets(), ElementsAre (0, 0, 2, 4, 4, 6));
}

// The third key is due after 96 ticks, a quarter or 24000 frames, far beyond the first 1000.
// Pausing ends both sounding notes on their own channels, and resuming does not strike them again.
TEST (MidiSequencer, PausesAndResumes)
{
    Sequencer bench;
    bench.openBytes (fileOf ({ 0, 0x90, 60, 9, 0, 0x95, 62, 9, 96, 64, 9, 0, 64, 0 }));
    bench.playFor (1000);
    bench.take();
    bench.set ({ { "PlayPause", 0 } });
    bench.run (bench.rate);
    EXPECT_EQ (bench.take(), (Messages { { 0x80, 60, 0 }, { 0x85, 62, 0 } }));

    bench.playFor (bench.rate);
    EXPECT_EQ (bench.take(), (Messages { { 0x95, 64, 9 }, { 0x95, 64, 0 } }));
}

TEST (MidiSequencer, KeepsItsFileAndItsMutedTracksThroughAPatch)
{
    Sequencer bench;
    bench.open (twoVoices, R"(,"tracks":[7,{"enabledNoteOn":false}])");

    picojson::value saved;
    bench.players.getState (saved);
    bench.players.setState (saved);
    // bench.player refers to the player from before the state was loaded, so the new one is taken
    // from the list.
    auto& loaded = **bench.players.members().begin();
    loaded.finishLoading (0);
    bench.TypeBench::set (loaded, "PlayPause", 1);
    bench.run (4 * bench.rate);

    // The second track is muted, so its onsets at 5 and 20 are gone. The entry 7 is no object and
    // counts as enabled.
    EXPECT_THAT (bench.takeOnsets(), ElementsAre (0, 10));
    EXPECT_EQ (stateOf (loaded).get ("tracks").serialize(),
               R"([{"enabledNoteOn":true},{"enabledNoteOn":false},{"enabledNoteOn":true}])");
}

// A key still down where a track ends or breaks is released, which gives the `off` in many rows. A
// text event leaves the running status alone, 255 stands for the missing second byte of a channel
// pressure, and program changes and system exclusive messages are left out.
TEST (MidiSequencer, SendsWhatIsSoundInATrack)
{
    Message const on { 0x90, 60, 9 }, off { 0x80, 60, 0 };

    std::pair<Numbers, Messages> const cases[] {
        { { 0, 0x90, 60, 9, 0, 0xff, 1, 1, 'x', 0, 60, 0, 0, 0xd1, 5, 0, 6 },
          { on, { 0x90, 60, 0 }, { 0xd1, 5, 255 }, { 0xd1, 6, 255 } } },
        { { 0, 0xc0, 5, 0, 0xf0, 2, 1, 0xf7, 0, 0xe0, 1, 2 }, { { 0xe0, 1, 2 } } },
        { { 0, 0xff, 0x51, 3, 0, 0, 0, 9, 0x90, 60, 9 }, { on, off } },                        // a tempo of 0
        { { 0, 0xff, 0x51, 3, 0, 0, 1, 0xff, 0xff, 0xff, 0x7f, 0xff, 0x51, 3, 0, 0, 1 }, {} }, // ages at the fastest
        { { 0, 0x90, 200, 9, 0, 0x90, 61, 200, 0, 0x90, 60, 9 }, { on, off } },
        { { 0, 0x90, 60, 9, 0, 0xff, 1, 0xff, 0x7f, 0, 0x90, 61, 9 }, { on, off } }, // a length beyond the end
        { { 0, 0x90, 60, 9, 0x80, 0x80, 0x80, 0x80, 0, 0x90, 61, 9 }, { on, off } },
        { { 0, 0x90, 60, 9, 0, 0xff, 0x2f, 0, 0, 0x90, 61, 9 }, { on, off } },
        { { 0, 60, 9 }, {} },
    };

    for (auto const& c : cases)
    {
        Sequencer bench;
        bench.openBytes (fileOf (c.first));
        bench.playFor (3 * bench.rate);
        EXPECT_EQ (bench.take(), c.second) << "case " << &c - cases;
        EXPECT_FALSE (bench.isPlaying()) << "case " << &c - cases;
    }
}

TEST (MidiSequencer, LosesNothingOfACrowdedTick)
{
    Numbers track { 0, 0xb0, 1, 0 };

    for (int i = 1; i < 200; ++i)
        track.insert (track.end(), { 0, 1, i % 128 });

    Sequencer bench;
    bench.openBytes (fileOf (track));
    bench.playFor (2000);
    EXPECT_EQ (bench.take().size(), 200u);
}

// At 900 BPM a quarter is 3200 frames, so the four of the whole song fit into half a second. A
// longer beginning may not give fewer notes than a shorter one; exchange() hands back the last
// count while it stores the new one.
TEST (MidiSequencer, PlaysTheBeginningOfAFileThatIsCutAnywhere)
{
    auto const whole = Ostrak::readWholeFile (twoVoices).value();
    Sequencer bench;
    bench.set ({ { "Tempo sync", 1 } });
    bench.setTempo (900);
    size_t before = 0;

    for (size_t length = 0; length <= whole.size(); ++length)
    {
        bench.openBytes (whole.substr (0, length));
        bench.playFor (bench.rate / 2);
        ASSERT_FALSE (bench.isPlaying()) << length;

        auto const notes = bench.takeOnsets().size();
        ASSERT_GE (notes, std::exchange (before, notes)) << length;
    }
    EXPECT_EQ (before, 6u);
}

// Opening a pipe that nobody writes to would block and /dev/zero has no end, so the kind of file
// matters before anything is read.
TEST (MidiSequencer, OpensOnlyRegularFilesButRemembersThePath)
{
    Sequencer bench;
    auto const pipe = bench.folder.GetPath() + "/pipe";
    ASSERT_EQ (mkfifo (pipe.c_str(), 0600), 0);

    for (auto const& path : { pipe, pipe + ".missing", bench.folder.GetPath(), std::string ("/dev/zero") })
    {
        bench.open (path);
        bench.playFor (1000);
        EXPECT_THAT (bench.take(), IsEmpty());
        EXPECT_FALSE (bench.isPlaying());
        EXPECT_EQ (stateOf (bench.player).get ("midifile").to_str(), path);
    }
}
} // namespace
