#pragma once

#include "engine/framework/Displays.h"
#include "engine/instrument/LayerVoiceManager.h"
#include "engine/instrument/Members.h"
#include "engine/instrument/OutputStage.h"
#include "engine/instrument/PitchControls.h"
#include "engine/plugins/Layer.h"
#include "engine/plugins/MidiPlayer.h"

#include <atomic>
#include <bitset>
#include <string>

namespace Vto
{
class Instrument;

/** One playable stack of oscillators, effects, modulators and MIDI players.

    The processing level of a member says where it runs: 0 in every voice, 1 once for the layer before its level and
    pan, 2 after them.
*/
class Layer : public VtoLayer, public Ostrak::VuMeterProviderInterface
{
public:
    enum
    {
        fadeIn = contextual,
        level,
        pan,
        solo,
        polyphony,
        trueLegato,
        exclusiveZone = 15
    };

    Layer (VtoInstrument* instrument, std::string const& uid);

    Rack<VtoOsc> oscs;
    Rack<VtoEffect> effects;
    Rack<VtoModulator> modulators;
    MidiPlayerRack midiPlayers;
    PitchControls* pitchControls = nullptr; // owned
    Ostrak::VuMeterProvider meter { 2 };

    // Members
    template <class Kind>
    Kind* addTo (Rack<Kind>& rack, std::string const& type, std::string const& uid = {})
    {
        RenderHold hold (instrument);
        Kind* member = rack.addPlugin (type, uid);

        if (member != nullptr)
            memberAdded (*member);

        return member;
    }

    VtoPlugin* addEffect (std::string const& type, std::string const& uid) override;
    /** Takes a member of any kind out; does not destroy it. */
    void removeEffect (VtoPlugin* member) override;
    VtoPlugin* clonePlugin (VtoPlugin* member) override;
    /** Announces and destroys every member. */
    void removeAllPlugins();

    template <class F>
    void forEachPlugin (F call)
    {
        if (pitchControls != nullptr)
            call (static_cast<VtoPlugin&> (*pitchControls));

        forEachMember (call, modulators, midiPlayers, oscs, effects);
    }

    // What the instrument asks to schedule the layer
    bool isSolo() { return getParameter (solo) > 0.5f; }
    bool hasActiveVoices();
    void fadeOutAllVoices();
    /** Ends every note at once; global members play on. */
    void killNotes() { VtoLayer::killAllVoices (false); }
    /** 0 for none. */
    uint32_t getExclusiveZone();
    void applySettings();
    Ostrak::VuMeterProvider* getVuMeterProvider() override { return &meter; }

    Instrument* const owner; // null in an instrument that does not play
    std::atomic<bool> isOff { false }, fullTickPending { false };
    bool active = false; // it sounds, an echo may still come, or MIDI came since; it comes to rest at ticks only

    /** The last output of the voices that fast stealing cut off, on its way to silence. */
    struct Residual
    {
        float left = 0, right = 0, gain = 0, step = 0;
        float share() const { return gain * gain * gain; } // that is heard of it
    } residual;

    void handleMidiEvent (VstMidiEvent& event, bool throughPlayers);
    /** At every tick, ahead of the rest of it: comes to rest when nothing has sounded since the last one. What its
        members do until then must not depend on where the host cuts its blocks. */
    void settle();
    /** In place of processControlTick while the layer is skipped. */
    void globalControlTick();
    /** In place of processReplacingRange. What rang or faded then is gone when the layer comes back. False: nothing is
        left to hear of it. */
    bool skip (float** out, int frames);
    void skip();

    std::string getPath() override { return "@VtoLayer"; }
    std::string getName() override { return "VtoLayer"; }
    int getNumOutputs() override { return 2; }
    void start() override;
    void stop() override;
    void suspend() override;
    void resume() override;
    void dispose() override;
    void setSampleRate (float rate) override;
    void setSealed (bool on) override;
    void setProcessingLevel (uint8_t) override { VtoLayer::setProcessingLevel (0); }
    void finishLoading (int pass) override;
    void setParameter (int index, float value) override;
    void parameterChanged (int index, float value) override;
    void getProgramState (picojson::value& out, bool full) override;
    bool setProgramState (picojson::value const& in, bool full) override;
    Ostrak::IVoiceManager* createVoiceManager() override;
    void killAllVoices (bool markOnly) override;
    void rebuildVoices (bool notify, bool startGlobal) override;
    void voicesRebuilt() override;

    /** True when notes have sounded since the last tick or are about to, not for the echoes that they leave. */
    bool processReplacingRange (float** in, float** out, int offset, int frames) override;

    /** Its players begin and end the notes that are due at the next frame. Answers from when on there may be others. */
    int playDueNotes();

    void processControlTick() override;
    void processMidiEvent (uint8_t* bytes) override;
    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override;
    void pitchBend (uint8_t channel, float value) override;
    void controlChange (uint8_t channel, uint8_t controller, uint8_t value) override;
    void polyAftertouch (uint8_t channel, uint8_t key, uint8_t value) override;
    void channelAftertouch (uint8_t channel, uint8_t value) override;

private:
    template <class F>
    void withVoices (F call)
    {
        if (auto manager = voices.read())
            call (static_cast<LayerVoiceManager&> (*manager));
    }

    // Layer.cpp
    void memberAdded (VtoPlugin& member);
    void createPitchControls (picojson::value const& state);
    void destroyMembers();
    bool readState (picojson::value const& in, bool full);
    void readMembers (picojson::value const& in);
    int64_t getVoiceLimit();
    bool isTrueLegato();
    void applyVoiceMode (LayerVoiceManager& manager);
    void polyphonyChanged();

    // LayerProcessing.cpp
    template <class F>
    void forEachMidiListener (F call);
    void wakeUp();
    void countNotes (uint8_t const* bytes);
    void forgetKeys();
    void endBendGlide (uint8_t channel);
    void announceBend (uint8_t channel);
    void triggerAutomaticNote();
    void playOwnNote (VstMidiEvent& event);
    bool renderPiece (float** in, float** out, int frames);
    bool addResidual (float** out, int frames);
    bool hasRingingEffects();
    void tickVoices() override;
    void aimGains();
    void resetGains();
    void clearMeterWhenSilent();

    Smoother left, right;
    Declick declick;
    std::bitset<128> keysDown[16]; // that it has heard
    int framesToEcho = 0;          // for which its effects may be silent and yet sound again
    bool wasSkipped = false;
    bool notesWait = false; // for their next piece, or for their player

    // Since the last tick
    bool hasPlayed = false, wasHeard = false, hasRendered = false;
};

template <>
Layer* Rack<Layer>::createPlugin (std::string const& type, std::string const& uid);
} // namespace Vto
