#pragma once

#include "engine/instrument/MacroVoice.h"
#include "engine/plugins/Layer.h"
#include "engine/plugins/NoteGains.h"

#include <utility>

namespace Vto
{
/** One note of a layer: its oscillators through its per-voice effects, shaped by the main envelope and the fades. */
class LayerVoice : public MacroVoice, private NoteGains
{
public:
    explicit LayerVoice (Layer* layer);

    bool process (float** in, float** out, int offset, int frames) override;
    void start() override;
    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override;
    void noteOff (uint8_t channel, uint8_t key, uint8_t velocity) override;
    void childDetached (Ostrak::IVoice* child) override;
    void startFadeOut (float step) override;
    void resetFade() override;
    void clearState() override;
    bool isFinished() override { return finished || oscillatorVoices.empty(); }

    /** For no more frames than the scratch buffers hold. A voice that has ended runs on in silence up to the next tick,
        so that the next note finds the clocks inside its effects where they are at any other block size. */
    void addTo (float** out, int frames);

    /** It ended while it was rendered. */
    bool hasRunOut = false;

    /** Fades out in the layer's stealing time, unless the voice is on its way out already or has yet to be heard. */
    void steal();

protected:
    Layer* getLayer() override { return &layer; }

private:
    float fadeStepFor (float ms) const;
    float getEnvelopeValue() const { return envelope != nullptr ? envelope->getModulationValue (0) : 1; }
    bool isEndedByEnvelope() const;
    bool isEnding() const { return ! isDown() && ! isFadingOut() && ! finished; } // but nothing fades it out yet
    void endWithoutEnvelope();
    bool isFading() const { return fadeStep != 0 || fadeIn.remaining > 0; }
    bool needsOwnMix() const;
    void addShaped (float** out, int frames); // by way of the instrument's scratch buffers
    void addOscillators (float** sum, int frames);
    bool addOscillator (VtoOsc::OscVoice& voice, float** sum, int frames); // false: it has ended
    bool addAlone (VtoOsc::OscVoice& voice, float** sum, int frames);
    float mixInto (float** out, float** sum, int frames); // the last frame's gain
    float const* getForTap() override;
    void writeGains();
    void handOverToResidual (float step);

    Layer& layer;
    LayerSettings const& settings;
    VtoModulator::ModulatorVoice* envelope = nullptr;
    LinearRamp fadeIn, envelopeGain;
    int pieceStart = 0, pieceLength = 0; // the gains lie where the piece does within the instrument's
    bool isTapped = false;               // by one of its effects, in the present piece or in the last one
    bool isNew = true;                   // nothing of it has been heard
    float lastLeft = 0, lastRight = 0;
};

// These are compiled into the manager's loop over the voices.

inline void LayerVoice::addTo (float** out, int frames)
{
    isNew = false;

    if (needsOwnMix())
        addShaped (out, frames);
    else
        addOscillators (out, frames);

    hasRunOut = isFinished();
}

// Oscillators add to what the buffers hold, which is enough unless the voice shapes them or must know its last sample.
inline bool LayerVoice::needsOwnMix() const
{
    return envelope != nullptr || envelopeGain.value != 1 || isFading() || ! effectVoices.empty()
           || settings.fastVoiceStealing || finished;
}

inline void LayerVoice::addOscillators (float** sum, int frames)
{
    for (auto place = oscillatorVoices.begin(); place != oscillatorVoices.end();)
    {
        auto& voice = **place;

        if (voice.isResting() || addOscillator (voice, sum, frames))
        {
            ++place;
            continue;
        }

        place = oscillatorVoices.erase (place);
        voice.removeFromManager();
    }
}

inline bool LayerVoice::addOscillator (VtoOsc::OscVoice& voice, float** sum, int frames)
{
    if (std::exchange (voice.pitchDirty, false))
        voice.updateFrequency (voice.computeKeytrack (voice.key));

    auto* const hosted = voice.feedbackVoice;
    bool const isHosting = hosted != nullptr && ! hosted->getPlugin()->bypassed.isComplete();

    if (isHosting || ! voice.getPlugin()->bypassed.isOver())
        return addAlone (voice, sum, frames);

    return voice.process (sum, sum, 0, frames);
}
} // namespace Vto
