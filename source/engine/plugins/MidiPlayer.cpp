#include "engine/plugins/MidiPlayer.h"

namespace Vto
{

VtoMidiPlayer::VtoMidiPlayer (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info)
    : VtoPlugin (instrument, uid, info)
{
    addParameter (unused1, "unused");
    addParameter (unused2, "unused");
    processingLevel = 1;
}

bool VtoMidiPlayer::handleMidiEvent (VstMidiEvent& event)
{
    followBypass(); // or the answers to this event would go with the stale ones

    auto const manager = voices.read();
    auto* voice = manager ? static_cast<MidiPlayerVoice*> (manager->getActiveVoice (0)) : nullptr;
    return voice == nullptr || voice->handleMidiEvent (event);
}

void VtoMidiPlayer::bypassChanged()
{
    if (! bypassed)
        queueIsStale = true;
}

void VtoMidiPlayer::followBypass()
{
    if (queueIsStale && queueIsStale.exchange (false))
        clearEvents();
}

VtoMidiPlayer::MidiPlayerVoice::MidiPlayerVoice (VtoMidiPlayer* player) : VtoVoice (player) {}

bool MidiPlayerRack::processMidiEvent (VstMidiEvent& event, size_t first)
{
    auto const players = members();

    return std::all_of (players.begin() + std::min (first, players.size()), players.end(),
                        [&] (VtoMidiPlayer* player) { return player->bypassed || player->handleMidiEvent (event); });
}

bool MidiPlayerRack::hasPendingEvents() const
{
    auto const players = members();

    return std::any_of (players.begin(), players.end(),
                        [] (VtoMidiPlayer* player) { return ! player->bypassed && player->hasPendingEvents(); });
}

std::optional<size_t> MidiPlayerRack::takeScheduledEvent (VstMidiEvent& event, int frames)
{
    auto const players = members();
    std::optional<size_t> source;

    for (size_t i = 0; i < players.size(); ++i)
    {
        auto* player = players.begin()[i];
        auto const* next = player->bypassed ? nullptr : player->peekEvent();

        if (next != nullptr && next->deltaFrames < (source ? event.deltaFrames : frames))
        {
            event = *next;
            source = i;
        }
    }

    if (source)
        players.begin()[*source]->popEvent();

    return source;
}

VtoUtility::VtoUtility (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info)
    : VtoPlugin (instrument, uid, info)
{
    processingLevel = 1;
}

} // namespace Vto
