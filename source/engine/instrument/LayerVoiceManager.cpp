#include "engine/instrument/LayerVoiceManager.h"

#include "engine/instrument/Layer.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace Vto
{
LayerVoiceManager::LayerVoiceManager (Layer* layer, size_t numVoices)
    : VoiceManager (2, numVoices, layer), layer (*layer), wantedLimit (numVoices), limit (numVoices)
{
    parked.reserve (numVoices);
    heldNotes.reserve (16 * 128); // a key stands in it once at most for each channel
}

LayerVoiceManager::~LayerVoiceManager() { forgetLine(); }

// As the base does it, but with all that the voices have in common worked out once.
[[gnu::flatten]] bool LayerVoiceManager::process (float** in, float** out, int offset, int frames)
{
    if (frames <= 0 || frames > layer.instrument->scratch.size)
        return VoiceManager::process (in, out, offset, frames);

    float* piece[] { out[0] + offset, out[1] + offset };
    bool rendered = false;

    IVoiceManager::forEachActiveVoice (
        [&] (Ostrak::IVoice& active)
        {
            auto& voice = static_cast<LayerVoice&> (active);

            if (voice.killed || (voice.finished && ! voice.hasRunOut)) // by an event
                return removeVoice (&voice);

            rendered = true;
            voice.addTo (piece, frames);
            hasEndedVoices |= voice.hasRunOut;
        });

    return rendered;
}

void LayerVoiceManager::settle()
{
    if (std::exchange (hasEndedVoices, false))
        releaseFinishedVoices();
}

void LayerVoiceManager::setMode (size_t polyphony, bool keep, bool legato)
{
    wantedLimit = std::min (polyphony, getNumVoices());
    wantedKeep = keep;
    wantedLegato = legato;
}

void LayerVoiceManager::takeMode()
{
    const size_t newLimit = wantedLimit;
    bool const legato = wantedLegato;

    if (newLimit != limit || legato != trueLegato)
        forgetLine();

    if (newLimit != limit)
        current = nullptr;

    limit = newLimit;
    trueLegato = legato;
    keepHeldVoices = wantedKeep;
}

void LayerVoiceManager::fadeOutAll()
{
    forEachActiveVoice ([] (LayerVoice& voice) { voice.steal(); });
    current = nullptr; // the end of its key brings no other back
}

void LayerVoiceManager::dropEndingNotes()
{
    IVoiceManager::forEachActiveVoice (
        [this] (Ostrak::IVoice& active)
        {
            auto& voice = static_cast<LayerVoice&> (active);

            if (! voice.isDown() || voice.isFadingOut())
            {
                voice.finished = true; // a held one is parked
                removeVoice (&voice);
            }
        });
}

void LayerVoiceManager::voiceLimitReached (Ostrak::IVoice* newVoice)
{
    // Released notes go before held ones; among either the repeated key goes first, then the oldest.
    auto rank = [newVoice] (LayerVoice const& voice)
    {
        const auto stamp = (uint32_t) (voice.isDown() ? voice.startStamp : voice.releaseStamp);
        return std::tuple (voice.isDown(), voice.key != newVoice->key, voice.key != newVoice->key ? stamp : 0u);
    };

    LayerVoice* victim = nullptr;
    size_t numSounding = 0; // a voice that fades out has already made room

    forEachActiveVoice (
        [&] (LayerVoice& voice)
        {
            if (voice.isFadingOut() || voice.finished)
                return;

            ++numSounding;

            if (victim == nullptr || rank (voice) < rank (*victim))
                victim = &voice;
        });

    if (victim != nullptr && numSounding >= limit)
        victim->steal();
}

// None is free: the key that has been parked longest gives way, else at once the voice that has faded out the furthest.
Ostrak::IVoice* LayerVoiceManager::stealVoice (uint8_t, int8_t, uint8_t, Ostrak::IVoice*)
{
    releaseFinishedVoices(); // in a chord, those of the earlier keys end before they are heard

    if (auto* ended = pool.pop())
        return ended;

    LayerVoice* victim = parked.empty() ? nullptr : parked.front();

    if (victim == nullptr)
        forEachActiveVoice (
            [&] (LayerVoice& voice)
            {
                if (voice.isFadingOut() && (victim == nullptr || voice.fadeGain < victim->fadeGain))
                    victim = &voice;
            });

    if (victim == nullptr)
        return nullptr;

    if (isMono() && ! trueLegato && keepHeldVoices && victim->held)
        hold ({ victim->key, (uint8_t) victim->velocity, victim->channel, victim->startStamp });

    releaseParkedIf ([=] (LayerVoice const& voice) { return &voice == victim; });
    removeVoice (victim);
    return pool.pop();
}

Ostrak::IVoice* LayerVoiceManager::noteOn (uint8_t key, int8_t velocity, uint8_t channel, Ostrak::IVoice* parent)
{
    takeMode();
    releaseFinishedVoices();

    if (! isMono())
        return VoiceManager::noteOn (key, velocity, channel, parent);

    if (trueLegato)
    {
        HeldNote const note { key, (uint8_t) velocity, channel };
        hold (note);

        if (current != nullptr && current->held && ! current->isFadingOut())
        {
            moveLine (note, false);
            return current;
        }

        // From now on the new voice has all keys, and what it replaces would not hear of their ends.
        forEachActiveVoice ([] (LayerVoice& voice) { voice.held = false; });
    }

    return startLine ({ key, (uint8_t) velocity, channel }, parent);
}

Ostrak::IVoice* LayerVoiceManager::startLine (HeldNote note, Ostrak::IVoice* parent)
{
    fadeOutAll();
    auto* voice = VoiceManager::noteOn (note.key, (int8_t) note.velocity, note.channel, parent);
    return current = static_cast<LayerVoice*> (voice);
}

void LayerVoiceManager::noteOff (uint8_t key, uint8_t velocity, uint8_t channel)
{
    takeMode();

    if (isMono() && trueLegato)
        return legatoNoteOff ({ key, velocity, channel });

    if (isMono())
        releaseFinishedVoices(); // and parks those of keys that are still held

    VoiceManager::noteOff (key, velocity, channel);

    auto playsThisNote = [=] (LayerVoice const& voice) { return voice.channel == channel && voice.key == key; };
    releaseParkedIf (playsThisNote);
    forgetHeldNote ({ key, velocity, channel });

    if (current != nullptr && playsThisNote (*current))
        returnToHeldKey();
}

void LayerVoiceManager::legatoNoteOff (HeldNote released)
{
    forgetHeldNote (released);

    // A voice from before the line was legato may still be on its way out. If it stayed held, it would come back once
    // the line retriggers again.
    if (current == nullptr || current->key != released.key || current->channel != released.channel)
        return VoiceManager::noteOff (released.key, released.velocity, released.channel);

    if (! heldNotes.empty())
        return moveLine (heldNotes.back(), true);

    current = nullptr;
    VoiceManager::noteOff (released.key, released.velocity, released.channel);
}

// The line takes the channel of each key along: its bend, its pedal, and the note-off that it will wait for.
void LayerVoiceManager::moveLine (HeldNote note, bool restored)
{
    current->setChannel (note.channel);
    current->setNote (note.key, note.velocity, restored);
}

// The key that was pressed last comes back, whether its voice is parked, still on its way out or lost to a later key.
void LayerVoiceManager::returnToHeldKey()
{
    auto* leaving = std::exchange (current, nullptr);

    auto const consider = [this] (LayerVoice* voice)
    {
        if (current == nullptr || voice->startStamp > current->startStamp)
            current = voice;
    };

    std::for_each (parked.begin(), parked.end(), consider);

    if (keepHeldVoices)
        forEachActiveVoice (
            [&] (LayerVoice& voice)
            {
                if (voice.held && voice.isFadingOut())
                    consider (&voice);
            });

    auto const isOlder = [] (HeldNote a, HeldNote b) { return a.startStamp < b.startStamp; };

    if (auto const stolen = std::max_element (heldNotes.begin(), heldNotes.end(), isOlder);
        stolen != heldNotes.end() && (current == nullptr || stolen->startStamp > current->startStamp))
    {
        auto const note = *stolen;
        heldNotes.erase (stolen);
        startLine (note, nullptr);
        return;
    }

    if (current == nullptr)
        return;

    if (auto const place = std::find (parked.begin(), parked.end(), current); place != parked.end())
    {
        parked.erase (place);
        current->resetFade();
        addActiveVoice (current, false);
    }
    else
    {
        current->fadeStep = -current->fadeStep;
    }

    leaving->startFadeOut (current->isFadingIn() ? -current->fadeStep : 0);
}

void LayerVoiceManager::releaseVoice (Ostrak::IVoice* voice)
{
    auto* layerVoice = static_cast<LayerVoice*> (voice);

    if (voice == current)
        current = nullptr;

    if (isMono() && ! trueLegato && keepHeldVoices && layerVoice->isFinishedFlag() && voice->held)
        parked.push_back (layerVoice);
    else
        VoiceManager::releaseVoice (voice);
}

void LayerVoiceManager::releaseSustainedNotes (uint8_t channel)
{
    VoiceManager::releaseSustainedNotes (channel);
    releaseParkedIf ([=] (LayerVoice const& voice) { return voice.channel == channel && voice.sustainRelease != 0; });
}

void LayerVoiceManager::allNotesOff (int channel)
{
    VoiceManager::allNotesOff (channel);
    forgetLine();
}

void LayerVoiceManager::killAllVoices (bool markOnly)
{
    if (markOnly)
        fadeOutAll();
    else
        VoiceManager::killAllVoices (false);

    forgetLine();
    current = nullptr;
}

void LayerVoiceManager::suspend()
{
    VoiceManager::suspend();

    for (auto* voice : parked)
        voice->suspend();
}

void LayerVoiceManager::hold (HeldNote note)
{
    forgetHeldNote (note);
    heldNotes.push_back (note);
}

void LayerVoiceManager::forgetHeldNote (HeldNote note)
{
    auto isIt = [note] (HeldNote other) { return other.isSameKey (note); };
    heldNotes.erase (std::remove_if (heldNotes.begin(), heldNotes.end(), isIt), heldNotes.end());
}

void LayerVoiceManager::forgetLine()
{
    heldNotes.clear();
    releaseParkedIf ([] (LayerVoice const&) { return true; });
}

template <class Predicate>
void LayerVoiceManager::releaseParkedIf (Predicate matches)
{
    for (size_t i = parked.size(); i-- > 0;)
    {
        if (matches (*parked[i]))
        {
            VoiceManager::releaseVoice (parked[i]);
            parked.erase (parked.begin() + (ptrdiff_t) i);
        }
    }
}
} // namespace Vto
