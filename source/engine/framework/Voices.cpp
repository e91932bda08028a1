/*
 * Plays notes on a fixed set of voices that move between a pool and a list of active ones. A note
 * takes a free or stolen voice, links it to its parent, starts it and puts it at the end of the
 * list. Rendering walks the list and sends ended or killed voices back. A voice leaves the list
 * before it is detached from its parent and pushed to the pool, so it is never handed out while it
 * still plays. One counter in the manager stamps both starts and releases.
 */
#include "engine/framework/Voices.h"

#include "engine/framework/Plugin.h"

#include <algorithm>
#include <utility>

namespace Ostrak
{
// Derived parts are already destroyed here, so the parent may use the pointer to forget the child,
// but not as the derived class.
IVoice::~IVoice()
{
    if (parent != nullptr)
        parent->childDestroyed (this);
}

void IVoice::start()
{
    startStamp = manager != nullptr ? manager->nextStamp() : 0;
    // A mark left from an earlier note would make the next process remove the new one.
    killed = false;
}

void IVoice::removeFromManager()
{
    if (manager == nullptr)
        return;

    // The plug-in must keep its voice manager until the removal is done, so the two calls enclose
    // it.
    if (plugin != nullptr)
        plugin->enterVoices();
    manager->removeVoice (this);
    if (plugin != nullptr)
        plugin->leaveVoices();
}

void IVoice::noteOn (uint8_t newChannel, uint8_t newKey, uint8_t keyVelocity)
{
    held = true;
    key = newKey;
    velocity = (int8_t) keyVelocity;
    channel = newChannel;
    sustainRelease = 0;
}

void IVoice::noteOff (uint8_t, uint8_t, uint8_t)
{
    held = false;
    sustainRelease = 0;
    releaseStamp = manager != nullptr ? manager->nextStamp() : 0;
}

void IVoice::setNote (uint8_t newKey, uint8_t keyVelocity, bool)
{
    key = newKey;
    velocity = (int8_t) keyVelocity;
}

void IVoice::sustainedNoteOff (uint8_t releaseVelocity)
{
    held = false;
    // A release velocity of 0 is kept as 1, because 0 says that no release is waiting for the
    // pedal.
    sustainRelease = std::max<uint8_t> (releaseVelocity, 1);
}

void IVoice::detachFromParent()
{
    if (parent != nullptr)
        parent->childDetached (this);
    parent = nullptr;
}

void IVoiceWithFadeout::start()
{
    IVoice::start();
    // The qualified call sets the plain values even where a derived class overrides resetFade.
    IVoiceWithFadeout::resetFade();
}

void IVoiceWithFadeout::startFadeOut (float step)
{
    fadeStep = step;

    // A step of 0 would never move the gain, so it means an immediate end.
    if (step == 0)
    {
        finished = true;
        fadeGain = 0;
    }
}

// The step must be above 0: with 0 the gain stays at 0, and the next sample marks the voice as
// finished.
void IVoiceWithFadeout::startFadeIn (float step)
{
    fadeGain = 0;
    fadeStep = -step;
}

void IVoiceWithFadeout::resetFade()
{
    finished = false;
    fadeGain = 1;
    fadeStep = 0;
}

float IVoiceWithFadeout::nextFadeGain()
{
    // The clamp lands exactly on 0 or 1, which the comparisons below rely on.
    fadeGain = std::clamp (fadeGain - fadeStep, 0.0f, 1.0f);

    if (fadeGain == 0)
        finished = true;
    if (fadeGain == 0 || fadeGain == 1)
        fadeStep = 0;

    // The square bends the straight fade: with a step of 1/128, 64 samples bring the gain from 1
    // to 0.5, and the answer is 0.25.
    return fadeGain * fadeGain;
}

IVoiceManager::IVoiceManager (int numOutputChannels, size_t maxVoices)
    : numOutputChannels (numOutputChannels), pool (maxVoices)
{
    // The loop over active voices holds a pointer into this storage while voices may be appended,
    // so it must not move.
    activeVoices.reserve (maxVoices);
}

IVoiceManager::~IVoiceManager()
{
    // Active voices are detached from their parents first, so that deleting them below calls no
    // parent that is already gone.
    IVoiceManager::killAllVoices (false);

    for (auto* voice : pool.items)
        delete voice;
}

bool IVoiceManager::processReplacing (float** in, float** out, int offset, int frames)
{
    for (int channel = 0; out != nullptr && channel < numOutputChannels; ++channel)
        std::fill_n (out[channel] + offset, frames, 0.0f);

    return process (in, out, offset, frames);
}

bool IVoiceManager::process (float** in, float** out, int offset, int frames)
{
    bool rendered = false;
    int numGiven = 0;

    forEachActiveVoice (
        [&] (IVoice& voice)
        {
            if (voice.killed)
                return removeVoice (&voice);

            // Asked before rendering, so a voice that ends within this block still counts as
            // heard.
            rendered = rendered || ! voice.isFinished();

            if (numGiven < numOutputChannels)
                numGiven = std::max (numGiven, voice.getNumOutputChannels());

            if (! voice.process (in, out, offset, frames))
                removeVoice (&voice);
        });

    // Channels that no voice fills repeat the filled ones: with 1 given of 2, channel 1 copies
    // channel 0; with 2 of 4, channels 2 and 3 copy 0 and 1.
    if (numGiven > 0 && out != nullptr)
        for (int channel = numGiven; channel < numOutputChannels; ++channel)
            std::copy_n (out[channel % numGiven] + offset, frames, out[channel] + offset);

    return rendered;
}

void IVoiceManager::resetAllVoices()
{
    forEachVoice ([] (IVoice* voice) { voice->reset(); });
}

void IVoiceManager::handleParameterChange (int index, float value)
{
    forEachActiveVoice ([&] (IVoice& voice) { voice.handleParameterChange (index, value); });
}

IVoice* IVoiceManager::noteOn (uint8_t key, int8_t velocity, uint8_t channel, IVoice* parent)
{
    auto* voice = pool.pop();
    if (voice == nullptr)
        voice = stealVoice (key, velocity, channel, parent);
    if (voice == nullptr)
        return nullptr;

    voice->parent = parent;
    if (parent != nullptr)
        parent->childAttached (voice);

    // Key, velocity and channel are set ahead of start, so that an override can already read them.
    voice->key = key;
    voice->velocity = velocity;
    voice->channel = channel;
    voice->start();

    // A velocity below 1 starts the voice in its release.
    if (velocity < 1)
        voice->noteOff (channel, key, (uint8_t) -velocity);
    else
        voice->noteOn (channel, key, (uint8_t) velocity);

    addActiveVoice (voice, true);
    return voice;
}

void IVoiceManager::noteOff (uint8_t key, uint8_t velocity, uint8_t channel)
{
    forEachActiveVoice (
        [&] (IVoice& voice)
        {
            // A voice whose key is already up is passed over, so a second note off cannot replace
            // the velocity kept under the pedal.
            if (! voice.held || voice.key != key || voice.channel != channel)
                return;

            if (sustained[channel % 16])
                voice.sustainedNoteOff (velocity);
            else
                voice.noteOff (channel, key, velocity);
        });
}

void IVoiceManager::allNotesOff (int channel)
{
    forEachActiveVoice (
        [&] (IVoice& voice)
        {
            // Neither the pedal nor held is asked, so voices already in release get another note
            // off and a new stamp.
            if (channel == -1 || voice.channel == channel)
                voice.noteOff (voice.channel, voice.key, 127);
        });
}

void IVoiceManager::pitchBend (uint8_t channel, float value)
{
    forEachActiveVoice (
        [&] (IVoice& voice)
        {
            if (voice.channel == channel)
                voice.pitchBend (channel, value);
        });
}

void IVoiceManager::sustainPedal (uint8_t channel, bool down)
{
    sustained[channel % 16] = down;
    if (! down)
        releaseSustainedNotes (channel);
}

void IVoiceManager::releaseSustainedNotes (uint8_t channel)
{
    forEachActiveVoice (
        [&] (IVoice& voice)
        {
            if (voice.channel == channel && voice.sustainRelease != 0)
                voice.noteOff (channel, voice.key, voice.sustainRelease);
        });
}

void IVoiceManager::killAllVoices (bool markOnly)
{
    forEachActiveVoice (
        [&] (IVoice& voice)
        {
            if (markOnly)
                voice.killed = true;
            else if (takeOutOfActiveVoices (&voice))
                IVoiceManager::releaseVoice (&voice); // an override might start another
        });
}

void IVoiceManager::suspend()
{
    forEachActiveVoice ([] (IVoice& voice) { voice.suspend(); });
}

void IVoiceManager::resume()
{
    forEachActiveVoice ([] (IVoice& voice) { voice.resume(); });
}

void IVoiceManager::releaseVoice (IVoice* voice)
{
    // The voice must already be out of the active list, or it would be free and playing at once.
    voice->detachFromParent();
    pool.push (voice);
}

IVoice* IVoiceManager::getVoice (size_t i) const { return i < pool.items.size() ? pool.items[i] : nullptr; }

void IVoiceManager::releaseFinishedVoices()
{
    forEachActiveVoice (
        [&] (IVoice& voice)
        {
            if (voice.isFinished())
                removeVoice (&voice);
        });
}

void IVoiceManager::addActiveVoice (IVoice* voice, bool checkLimit)
{
    takeOutOfActiveVoices (voice); // a stolen voice is still in the list

    // The new voice is not counted yet: with a limit of 8, the hook is called when 8 others play.
    if (checkLimit && getNumActiveVoices() >= getVoiceLimit())
        voiceLimitReached (voice);

    activeVoices.push_back (voice);
    lastActiveVoice = voice;
}

// Each changes places with a free voice, as the managers own theirs.
void IVoiceManager::takeOver (IVoiceManager& former)
{
    // Goes from the oldest on, which keeps the order. Voices for which no free one is left stay
    // with the former manager.
    while (! former.activeVoices.empty() && pool.top > 0)
    {
        auto* const voice = former.activeVoices.front();
        auto* const spare = pool.pop();
        former.takeOutOfActiveVoices (voice);
        // Each destructor deletes all items of its pool, so the two voices trade slots and neither
        // is listed twice.
        std::replace (former.pool.items.begin(), former.pool.items.end(), voice, spare);
        pool.items[pool.top] = voice;
        std::swap (voice->manager, spare->manager);
        addActiveVoice (voice, false);
    }

    // Later stamps must be above those that the moved voices carry, or their order by age would
    // break.
    stampCounter = former.stampCounter;
    std::copy (std::begin (former.sustained), std::end (former.sustained), sustained);
}

// Out of the list first: a parent that hears of the release may ask for the removal again.
void IVoiceManager::removeVoice (IVoice* voice)
{
    if (takeOutOfActiveVoices (voice))
        releaseVoice (voice);
}

bool IVoiceManager::takeOutOfActiveVoices (IVoice* voice)
{
    auto const found = std::find (activeVoices.begin(), activeVoices.end(), voice);
    if (found == activeVoices.end())
        return false;

    // Later voices move up by one place, which forEachActiveVoice detects by comparing the place
    // with the voice it called.
    activeVoices.erase (found);
    lastActiveVoice = activeVoices.empty() ? nullptr : activeVoices.back();
    return true;
}
} // namespace Ostrak
