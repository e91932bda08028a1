// "@MidiSequencer": plays a Standard MIDI File once, at the file's tempo or the host's.
#include "engine/midi/Keys.h"
#include "engine/midi/MidiFile.h"
#include "engine/midi/TickClock.h"
#include "engine/plugins/Links.h"
#include "engine/plugins/PlaysFiles.h"

#include <cstdio>

namespace Vto
{
namespace
{

/** A file with the events of all tracks in the order in which they play, and the place in it. */
struct Sequence
{
    Sequence() = default;

    explicit Sequence (std::string const& path)
        : path (path), file (MidiFile::read (path).value_or (MidiFile())), enabledNoteOn (file.numTracks, true)
    {
        // The first step plays ticks 0 and 1 together, track after track.
        for (auto& event : file.events)
            event.tick = std::max<int64_t> (event.tick, 1);

        std::stable_sort (file.events.begin(), file.events.end(), [] (auto& a, auto& b) { return a.tick < b.tick; });
    }

    bool isOver() const { return currentTick > 0 && currentTick >= file.lastTick && nextEvent == file.events.size(); }

    std::string path;
    MidiFile file;
    std::vector<bool> enabledNoteOn; // for each track
    float fileTempo = 120;
    int64_t currentTick = 0;
    size_t nextEvent = 0;
};

class MidiSequencer : public VtoMidiPlayer, public PlaysFiles
{
public:
    enum
    {
        playPause = firstOwnParameter
    };

    MidiSequencer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiPlayer (instrument, name, info)
    {
        addParameter (playPause, "PlayPause");

        for (auto& row : parameters)
            row.text = {};
    }

    bool hasPendingEvents() override { return false; }

    void getProgramState (picojson::value& out, bool full) override
    {
        VtoMidiPlayer::getProgramState (out, full);
        picojson::array tracks;

        for (bool const enabled : sequence.enabledNoteOn)
            tracks.emplace_back (picojson::object { { "enabledNoteOn", picojson::value (enabled) } });

        Ostrak::makeObject (out)["midifile"] = picojson::value (sequence.path);
        Ostrak::makeObject (out)["tracks"] = picojson::value (std::move (tracks));
    }

    bool setProgramState (picojson::value const& in, bool full) override
    {
        auto const& path = Ostrak::getMember (in, "midifile");

        if (! path.is<std::string>())
            return VtoMidiPlayer::setProgramState (in, full);

        Sequence loaded (path.get<std::string>());
        auto const& tracks = Ostrak::getElements (Ostrak::getMember (in, "tracks"));

        for (size_t i = 0; i < std::min (tracks.size(), loaded.enabledNoteOn.size()); ++i)
            loaded.enabledNoteOn[i] = Ostrak::getMemberOr (tracks[i], "enabledNoteOn", true);

        RenderHold const hold (instrument);
        pause();
        std::swap (sequence, loaded);
        return VtoMidiPlayer::setProgramState (in, full);
    }

    std::string findFileProblem (std::string const& path) override
    {
        return MidiFile::read (path) ? "" : "there is no MIDI file \"" + path + "\", which takes its full path";
    }

    struct Voice : MidiPlayerVoice
    {
        explicit Voice (MidiSequencer* s) : MidiPlayerVoice (s), sequencer (*s) {}

        void handleParameterChange (int index, float value) override
        {
            if (index == playPause)
                value >= 0.5f ? sequencer.play() : sequencer.pause();
        }

        int framesToNextEvent() const override { return sequencer.framesToNextEvent(); }

        bool process (float**, float**, int, int frames) override
        {
            // Not in the range that reached the end: its events have yet to leave.
            if (sequencer.playing && sequencer.sequence.isOver())
            {
                moveOwnParameter<playPause> (sequencer, 0);
                sequencer.returnToZero();
                setTargetValue (playPause, 0);
            }

            sequencer.runClock (frames);
            return true;
        }

        bool handleMidiEvent (VstMidiEvent&) override { return true; }

        MidiSequencer& sequencer;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    // These three also say in the terminal what they do, for whoever follows the song there.

    void play()
    {
        if (! std::exchange (playing, true))
            callOnUiThread ([] (VtoPlugin&) { std::puts ("sequencer start"); });
    }

    void pause()
    {
        if (! std::exchange (playing, false))
            return;

        callOnUiThread ([] (VtoPlugin&) { std::puts ("sequencer stop"); });
        releaseNotes();
    }

    void returnToZero()
    {
        callOnUiThread ([] (VtoPlugin&) { std::puts ("sequencer rtz"); });
        sequence.currentTick = 0;
        sequence.nextEvent = 0;
    }

    float framesPerTick() const
    {
        float const tempo = tempoSyncOn ? getTempo() : sequence.fileTempo;
        return getSampleRate() * 60 / tempo / (float) sequence.file.ticksPerQuarter;
    }

    int framesToNextEvent() const
    {
        if (! playing)
            return never;

        auto const& [events, next] = std::tie (sequence.file.events, sequence.nextEvent);
        int64_t const tick = next < events.size() ? events[next].tick : sequence.file.lastTick;
        return clock.framesUntil (tick - sequence.currentTick, framesPerTick());
    }

    void runClock (int frames)
    {
        auto const ticks = clock.advance (frames, framesPerTick());

        if (! playing)
            return;

        auto const& all = sequence.file.events;
        auto& next = sequence.nextEvent;
        sequence.currentTick += ticks;

        // What finds the scheduler full comes with the next range.
        while (next < all.size() && all[next].tick <= sequence.currentTick && count < capacity)
            playEvent (all[next++]);
    }

    void playEvent (MidiFile::Event const& event)
    {
        auto const* bytes = event.bytes;

        if (event.tempo > 0)
            sequence.fileTempo = event.tempo;
        else if (MidiMessage { bytes }.isNoteOn() ? sequence.enabledNoteOn[event.track]
                                                  : (bytes[0] & 0xf0) != MidiKind::programChange)
            scheduleEvent (bytes[0], bytes[1], bytes[2], 0, 0);
    }

    Sequence sequence; // not in the voice, which a patch makes only after the state is read
    TickClock clock;
    bool playing = false;
};

} // namespace

VtoMidiPlayer* newMidiSequencer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiSequencer (instrument, name, info);
}

} // namespace Vto
