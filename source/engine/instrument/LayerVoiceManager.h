#pragma once

#include "engine/instrument/LayerVoice.h"

#include <atomic>
#include <vector>

namespace Vto
{
/** Decides which voice of a layer plays which note: polyphony with stealing, or a monophonic line.

    The line either retriggers, and parks the voices of keys that are still held to bring them back later, or it is
    truly legato and moves one voice from key to key. A parked voice is neither active nor free. A key that has lost its
    voice to later ones begins anew.
*/
class LayerVoiceManager : public Ostrak::VoiceManager<LayerVoice>
{
public:
    LayerVoiceManager (Layer* layer, size_t numVoices);
    ~LayerVoiceManager() override;

    /** Any thread; taken over at the next note. */
    void setMode (size_t polyphony, bool keepHeldVoices, bool trueLegato);

    /** Off the rendering thread only under a hold. */
    void fadeOutAll();

    /** At every tick: lets go of the voices that have ended since the last one. */
    void settle();

    /** Cuts what no key and no pedal holds. */
    void dropEndingNotes();

    template <class F>
    void forEachActiveVoice (F call)
    {
        for (auto* voice : activeVoices)
            call (*static_cast<LayerVoice*> (voice));
    }

    bool process (float** in, float** out, int offset, int frames) override;
    size_t getVoiceLimit() const override { return limit; }
    void voiceLimitReached (Ostrak::IVoice* newVoice) override;
    Ostrak::IVoice* stealVoice (uint8_t key, int8_t velocity, uint8_t channel, Ostrak::IVoice* parent) override;
    Ostrak::IVoice* noteOn (uint8_t key, int8_t velocity, uint8_t channel, Ostrak::IVoice* parent) override;
    void noteOff (uint8_t key, uint8_t velocity, uint8_t channel) override;
    void allNotesOff (int channel) override;
    void killAllVoices (bool markOnly) override;
    void suspend() override;
    void releaseSustainedNotes (uint8_t channel) override;
    void releaseVoice (Ostrak::IVoice* voice) override;

private:
    struct HeldNote
    {
        uint8_t key, velocity, channel;
        int startStamp = 0; // of its voice, which was stolen

        bool isSameKey (HeldNote other) const { return key == other.key && channel == other.channel; }
    };

    bool isMono() const { return limit == 1; }
    void takeMode();
    void legatoNoteOff (HeldNote released);
    void moveLine (HeldNote note, bool restored);
    Ostrak::IVoice* startLine (HeldNote note, Ostrak::IVoice* parent);
    void returnToHeldKey();
    void hold (HeldNote note);
    void forgetHeldNote (HeldNote note);
    void forgetLine();

    template <class Predicate>
    void releaseParkedIf (Predicate matches);

    Layer& layer;
    std::atomic<size_t> wantedLimit;
    std::atomic<bool> wantedKeep { true }, wantedLegato { false };
    size_t limit;
    bool keepHeldVoices = true, trueLegato = false, hasEndedVoices = false;

    LayerVoice* current = nullptr; // of the monophonic line
    std::vector<LayerVoice*> parked;
    std::vector<HeldNote> heldNotes; // oldest first; of a line that retriggers, only those whose voices were stolen
};
} // namespace Vto
