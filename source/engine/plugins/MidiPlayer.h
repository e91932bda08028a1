// The two kinds of plug-in without audio: MIDI players, with their rack, and utilities.
#pragma once

#include "engine/plugins/Plugin.h"
#include "engine/plugins/Rack.h"

namespace Vto
{

class VtoMidiPlayer : public VtoPlugin, public Ostrak::MidiEventsScheduler
{
public:
    class MidiPlayerVoice;

    enum
    {
        unused1 = VtoPlugin::firstOwnParameter,
        unused2,
        firstOwnParameter
    };

    VtoMidiPlayer (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info);

    /** True without a voice. */
    bool handleMidiEvent (VstMidiEvent& event);

    /** Any thread: only marks the queue for emptying. */
    void bypassChanged() override;

    bool processReplacingRange (float**, float**, int, int) override { return true; }
};

class VtoMidiPlayer::MidiPlayerVoice : public VtoVoice
{
public:
    explicit MidiPlayerVoice (VtoMidiPlayer* player);

    bool process (float**, float**, int, int) override { return true; }

    /** False keeps the event from the players that follow. */
    virtual bool handleMidiEvent (VstMidiEvent& event) = 0;
};

class MidiPlayerRack : public Rack<VtoMidiPlayer>
{
public:
    using Rack::Rack;

    /** False: a player kept it. */
    bool processMidiEvent (VstMidiEvent& event, size_t first = 0);
    bool hasPendingEvents() const;

    /** The piece loop of instrument and layer: the players' own work; then, for each event that they scheduled,
        renderPiece (from, frames) before it and deliver (event); the last piece; the ageing of the queues. */
    template <class Render, class Deliver>
    void process (float** out, int frames, Render renderPiece, Deliver deliver);
};

class VtoUtility : public VtoPlugin
{
public:
    class UtilityVoice;

    VtoUtility (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info);

    bool processReplacingRange (float**, float**, int, int) override { return true; }
};

class VtoUtility::UtilityVoice : public VtoVoice
{
public:
    explicit UtilityVoice (VtoUtility* utility) : VtoVoice (utility) {}

    bool process (float**, float**, int, int) override { return true; }
};

} // namespace Vto
