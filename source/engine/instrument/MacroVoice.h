#pragma once

#include "engine/plugins/Effect.h"
#include "engine/plugins/Modulator.h"
#include "engine/plugins/Oscillator.h"
#include "engine/plugins/Rack.h"

#include <vector>

namespace Vto
{
class Layer;

/** A voice that plays one voice of each plug-in in its owner's racks.

    Its children are the members that run per voice, or all members when the owner itself is global. A note also has its
    own voice of each modulator in the instrument's rack that runs per voice. The other modulators around it, those of
    the layer and of the instrument included, only get their links connected.
    Children belong to the voice managers of their own plug-ins and go back there when this voice ends.
*/
class MacroVoice : public VtoPlugin::VtoVoice
{
public:
    /** A rack that the owner does not have is null. */
    MacroVoice (VtoPlugin* owner, Rack<VtoOsc>* oscillators, Rack<VtoEffect>* effects, Rack<VtoModulator>* modulators);

    std::vector<VtoOsc::OscVoice*> oscillatorVoices;
    std::vector<VtoPlugin::VtoVoice*> effectVoices;
    std::vector<VtoModulator::ModulatorVoice*> modulatorVoices;

    /** Makes room for a voice of every member, so that no note allocates. An override calls it. */
    void prepare() override;
    /** An override calls it. */
    void clearState() override;
    void forgetSound() override;

    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override;
    void noteOff (uint8_t channel, uint8_t key, uint8_t velocity) override;
    void setNote (uint8_t key, uint8_t velocity, bool restored) override;
    void setChannel (uint8_t newChannel) override;
    void sustainedNoteOff (uint8_t releaseVelocity) override;
    void pitchBend (uint8_t channel, float value) override;
    void pitchBendChanged (float semitones) override;
    void detachFromParent() override;
    void childDetached (Ostrak::IVoice* child) override;
    void resetFade() override;
    void finishStart() override;
    void controlTick() override;
    void removeAllLinks() override;
    void applyModulation() override;
    void renderBypassed (float** in, int offset, int frames) override;
    VtoVoice* findVoiceOfPlugin (uint64_t serial) override;

    /** After an edit of its owner's racks while it plays: begins anew with a voice of every member. Under a hold. */
    void restartChildren();

    /** Ends the starts of modulators: each after those that move it, wherever they stand. Empties the list. */
    static void finishStarts (std::vector<VtoModulator::ModulatorVoice*>& starting);

protected:
    template <class F>
    void forEachChild (F call)
    {
        for (auto* child : modulatorVoices)
            call (static_cast<VtoVoice&> (*child));

        for (auto* child : oscillatorVoices)
            call (static_cast<VtoVoice&> (*child));

        for (auto* child : effectVoices)
            call (*child);

        if (pitchVoice != nullptr)
            call (*pitchVoice);
    }

    /** The layer that the owner stands in, or null. */
    virtual Layer* getLayer();

    VtoVoice* pitchVoice = nullptr; // one more child of a layer's voice: its global pitch controls
    bool linksToOwner = false;      // links may end at this voice itself

private:
    void startChildren();
    template <class Kind, class Voice>
    void startChildren (Rack<Kind>* rack, std::vector<Voice*>& children);
    void releaseChildren();
    void connectModulators();
    void connectGlobalModulators (Rack<VtoModulator>* rack);
    bool isOfSameNote (Ostrak::IVoice const& voice) const;
    void connectLinks (VtoModulator::ModulatorVoice& source);

    std::vector<VtoModulator::ModulatorVoice*> startingModulators;
    Rack<VtoOsc>* oscillators;
    Rack<VtoEffect>* effects;
    Rack<VtoModulator>* modulators;
    Rack<VtoModulator>* instrumentModulators = nullptr;
};
} // namespace Vto
