#pragma once

#include "engine/instrument/MacroVoice.h"

namespace Vto
{
/** One note of a layer: its oscillators through its per-voice effects, shaped by the main envelope and the fades. */
class LayerVoice : public MacroVoice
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
    PitchOffsets getPitchOffsets() override;

    /** Fades out in the layer's stealing time, unless the voice is on its way out already. */
    void steal();

protected:
    Layer* getLayer() override { return &layer; }

private:
    float fadeStepFor (float ms) const;
    bool isFading() const { return fadeStep != 0 || fadeIn.remaining > 0; }
    void addUnshaped (float** out, int frames);
    void addShaped (float** out, int frames, float gainStep); // by way of the instrument's scratch buffers
    void addOscillators (float** sum, int frames);
    void mixInto (float* left, float* right, int frames, float gainStep);
    void handOverToResidual (float step);

    Layer& layer;
    VtoModulator::ModulatorVoice* envelope = nullptr;
    LinearRamp fadeIn;
    float envelopeGain = 0, lastLeft = 0, lastRight = 0;
};
} // namespace Vto
