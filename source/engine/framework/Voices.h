// Voices, and the managers that hand notes to them.

#pragma once

#include "engine/framework/Midi.h"
#include "engine/framework/Pools.h"

#include <cstdint>
#include <vector>

namespace Ostrak
{
class InternalSynth;
class IVoice;
class IVoiceManager;

class IVoiceProvider
{
public:
    virtual ~IVoiceProvider() = default;
    virtual IVoice* startVoice (uint8_t key, int8_t velocity, uint8_t channel, IVoice* parent) = 0; // null when none
    virtual void enterVoices() {} // between the two, the plug-in keeps its voice manager
    virtual void leaveVoices() {}
};

class IGenerator
{
public:
    virtual ~IGenerator() = default;
    virtual int getNumOutputChannels() = 0;
    virtual void controlTick() {}
    virtual bool process (float** in, float** out, int offset, int frames) = 0; // false ends the voice
};

/** One playing note of a plug-in, or its one global voice. The stamps order the voices of a manager by age. */
class IVoice : public IGenerator, public MidiEventsProcessor
{
public:
    explicit IVoice (InternalSynth* owner) : plugin (owner) {}
    ~IVoice() override; // tells the parent: childDestroyed (this)
    virtual void handleParameterChange (int index, float value) {}
    virtual void reset() {}
    virtual void start();
    virtual void suspend() {}
    virtual void resume() {}
    virtual void removeFromManager();
    virtual bool isFinished() { return false; }
    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override;
    void noteOff (uint8_t channel, uint8_t key, uint8_t velocity) override;
    virtual void setNote (uint8_t key, uint8_t velocity, bool restored);
    virtual void setChannel (uint8_t newChannel) { channel = newChannel; } // ahead of setNote
    virtual void sustainedNoteOff (uint8_t releaseVelocity);
    bool isDown() const { return held || sustainRelease != 0; } // by its key or by the pedal
    virtual void detachFromParent();
    virtual void childDestroyed (IVoice* child) {}
    virtual void childDetached (IVoice* child) {}
    virtual void childAttached (IVoice* child) {}

    uint8_t key = 0;
    int8_t velocity = 0;
    uint8_t channel = 0;
    bool held = false, killed = false;
    uint8_t sustainRelease = 0; // release velocity kept under the pedal, 0 none
    int releaseStamp = 0, startStamp = 0;
    IVoice* parent = nullptr;
    InternalSynth* plugin;
    IVoiceManager* manager = nullptr;
};

/** A voice whose gain can fade by a step for each sample; it is finished when the gain reaches 0. */
class IVoiceWithFadeout : public IVoice
{
public:
    using IVoice::IVoice;
    void start() override; // IVoice's, then resetFade's values
    bool isFinished() override { return finished; }
    virtual void startFadeOut (float step);
    virtual void startFadeIn (float step);
    virtual void resetFade();
    float nextFadeGain(); // one sample
    bool isFadingOut() const { return fadeStep > 0; }
    bool isFadingIn() const { return fadeStep < 0; }
    bool isFinishedFlag() const { return finished; } // whatever an override of isFinished answers

    bool finished = false;
    float fadeGain = 1, fadeStep = 0, defaultFadeStep = 1.0f / 128;
};

/** Owns all voices from the start, so that playing allocates nothing. Active voices keep the order of their start. */
class IVoiceManager
{
public:
    IVoiceManager (int numOutputChannels, size_t maxVoices);
    virtual ~IVoiceManager();

    // True when a voice has sounded. Voices that end, or were killed, return to the pool here.
    virtual bool processReplacing (float** in, float** out, int offset, int frames);
    virtual bool process (float** in, float** out, int offset, int frames);

    virtual void controlTick() = 0; // of every active voice, oldest first

    virtual IVoice* stealVoice (uint8_t key, int8_t velocity, uint8_t channel, IVoice* parent) { return nullptr; }
    virtual size_t getNumActiveVoices() const { return activeVoices.size(); }
    virtual size_t getVoiceLimit() const { return pool.items.size(); }
    virtual void voiceLimitReached (IVoice* newVoice) {}
    virtual void resetAllVoices();
    virtual void handleParameterChange (int index, float value);

    /** Null when no voice is free and none can be stolen. A velocity below 1 starts the voice in its release. */
    virtual IVoice* noteOn (uint8_t key, int8_t velocity, uint8_t channel, IVoice* parent);

    virtual void noteOff (uint8_t key, uint8_t velocity, uint8_t channel);
    virtual void allNotesOff (int channel);
    virtual void pitchBend (uint8_t channel, float value);
    virtual void sustainPedal (uint8_t channel, bool down);
    virtual void killAllVoices (bool markOnly); // marked voices go with the next process
    virtual void suspend();
    virtual void resume();
    virtual void releaseSustainedNotes (uint8_t channel);
    virtual void releaseVoice (IVoice* voice);

    IVoice* getActiveVoice (size_t i) const { return i < activeVoices.size() ? activeVoices[i] : nullptr; }
    std::vector<IVoice*> const& getActiveVoices() const { return activeVoices; }
    IVoice* getLastActiveVoice() const { return lastActiveVoice; }
    size_t getNumVoices() const { return pool.items.size(); }
    IVoice* getVoice (size_t i) const; // voice i of the pool, free or not; null outside

    /** Every one, playing or not. */
    template <class F>
    void forEachVoice (F call)
    {
        for (auto* voice : pool.items)
            call (voice);
    }

    void releaseFinishedVoices();
    void addActiveVoice (IVoice* voice, bool checkLimit);
    void removeVoice (IVoice* voice);

    /** What plays in another manager of this class goes on in this one. Off the rendering thread under a hold. */
    void takeOver (IVoiceManager& former);

    int nextStamp() { return ++stampCounter; }

protected:
    /** The call may take its voice out of the list, and may append others. */
    template <class F>
    void forEachActiveVoice (F call)
    {
        for (auto* place = activeVoices.data(); place < activeVoices.data() + activeVoices.size();)
        {
            auto* const voice = *place;
            call (*voice);

            if (place < activeVoices.data() + activeVoices.size() && *place == voice)
                ++place;
        }
    }

    int numOutputChannels, stampCounter = 0;
    std::vector<IVoice*> activeVoices; // capacity reserved, never grows beyond it
    LockFreePtrPool<IVoice, DummyMutex> pool;
    bool sustained[16] {};

private:
    bool takeOutOfActiveVoices (IVoice* voice);

    IVoice* lastActiveVoice = nullptr; // every modulated voice asks at every tick whether it is this one
};

template <class V>
class VoiceManager : public IVoiceManager
{
public:
    VoiceManager (int numOutputChannels, size_t maxVoices) : IVoiceManager (numOutputChannels, maxVoices) {}
    template <class Plugin>
    VoiceManager (int channels, size_t maxVoices, Plugin* owner) : VoiceManager (channels, maxVoices)
    {
        createVoices (owner);
    }
    template <class Plugin>
    void createVoices (Plugin* owner)
    {
        for (auto& slot : pool.items)
        {
            slot = new V (owner);
            slot->manager = this;
        }
        pool.top = pool.items.size();
    }

    // The voices' class is known here, so their tick is compiled into the loop. It must be public.
    [[gnu::flatten]] void controlTick() override
    {
        for (auto place = activeVoices.begin(); place < activeVoices.end(); ++place)
            static_cast<V*> (*place)->V::controlTick();
    }
};
} // namespace Ostrak
