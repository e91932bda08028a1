#include "engine/instrument/LayerVoice.h"

#include "engine/instrument/Instrument.h"
#include "engine/instrument/StereoBuffers.h"

#include <algorithm>
#include <cmath>

namespace Vto
{
namespace
{
void addWithGains (float const* __restrict from, float const* __restrict gains, float* __restrict to, int frames)
{
    for (int i = 0; i < frames; ++i)
        to[i] += from[i] * gains[i];
}
} // namespace

LayerVoice::LayerVoice (Layer* layer)
    : MacroVoice (layer, &layer->oscs, &layer->effects, &layer->modulators), layer (*layer), settings (layer->settings)
{
}

float LayerVoice::fadeStepFor (float ms) const { return ms > 0 ? 1000 / (layer.getSampleRate() * ms) : 0; }

void LayerVoice::clearState()
{
    MacroVoice::clearState();
    defaultFadeStep = fadeStepFor (settings.stealVoiceFadeOutTimeMs);
}

void LayerVoice::start()
{
    MacroVoice::start();
    envelopeGain = {};
    hasRunOut = false;
    lastLeft = lastRight = 0;
    setPitchOffsets ({});
}

void LayerVoice::noteOn (uint8_t channel, uint8_t key, uint8_t velocity)
{
    fadeIn = {};
    fadeIn.start (1, (int) (layer.getSampleRate() * fadeInSeconds (paramValue (Layer::fadeIn))));

    // First of all children: the oscillators ask for its offsets as they start.
    if (layer.pitchControls != nullptr)
        pitchVoice = static_cast<VtoVoice*> (layer.pitchControls->startVoice (key, (int8_t) velocity, channel, this));

    MacroVoice::noteOn (channel, key, velocity);

    envelope = nullptr;

    for (auto* child : modulatorVoices)
        if (child->getPlugin() == layer.mainEnvelope)
            envelope = child;

    if (envelope != nullptr)
        envelope->updateModulation();
    else
        envelopeGain.start (1, 0);

    if (layer.owner != nullptr && layer.getExclusiveZone() != 0 && ! oscillatorVoices.empty())
        layer.owner->releaseZoneLayers (&layer);
}

void LayerVoice::noteOff (uint8_t channel, uint8_t key, uint8_t velocity)
{
    MacroVoice::noteOff (channel, key, velocity);

    // A patch may name any modulator as the main envelope, but most would hold the note for ever.
    bool const endsByItself =
        envelope != nullptr && static_cast<VtoModulator*> (envelope->getPlugin())->canBeMainEnvelope();

    if (! endsByItself && settings.noEnvFadeoutTimeMs > 0)
        startFadeOut (fadeStepFor (settings.noEnvFadeoutTimeMs));
}

void LayerVoice::childDetached (Ostrak::IVoice* child)
{
    if (child == envelope)
        envelope = nullptr;

    if (child == pitchVoice)
        setPitchOffsets ({});

    MacroVoice::childDetached (child);
}

void LayerVoice::steal()
{
    if (! isFadingOut())
        startFadeOut (defaultFadeStep);
}

void LayerVoice::startFadeOut (float step)
{
    if (envelopeGain.value == 0) // nothing is heard, so nothing needs to fade
        step = 0;

    if (! settings.fastVoiceStealing)
        MacroVoice::startFadeOut (step);
    else if (! finished)
        handOverToResidual (step);
}

void LayerVoice::handOverToResidual (float step)
{
    finished = true;

    if (step == 0) // a residual without a step would never end
        return;

    auto& residual = layer.residual;
    float const share = residual.share();
    residual = { residual.left * share + lastLeft, residual.right * share + lastRight, 1, -step };
}

void LayerVoice::resetFade()
{
    MacroVoice::resetFade();

    if (settings.restoredVoiceFadeinTimeMs > 0)
        startFadeIn (fadeStepFor (settings.restoredVoiceFadeinTimeMs));
}

bool LayerVoice::process (float**, float** out, int offset, int frames)
{
    frames = std::min (frames, layer.instrument->scratch.size);

    if (! finished && frames > 0)
        addTo (StereoAt (out, offset), frames);

    return ! finished && ! hasRunOut;
}

void LayerVoice::addShaped (float** out, int frames)
{
    // The gains come first: a send among the effects passes on what is heard of the note.
    float* const gains = layer.instrument->noteGains.data() + pieceFrame;
    writeGains (gains, frames);
    ScopedValue const published (noteGains, (float const*) layer.instrument->noteGains.data());

    float** sum = layer.instrument->scratch.channels.data();
    clearStereo (sum, frames);
    addOscillators (sum, frames);

    for (auto* effect : effectVoices)
        effect->play (sum, sum, frames);

    addWithGains (sum[0], gains, out[0], frames);
    addWithGains (sum[1], gains, out[1], frames);
    lastLeft = sum[0][frames - 1] * gains[frames - 1];
    lastRight = sum[1][frames - 1] * gains[frames - 1];

    if (envelope != nullptr && envelope->isFinished() && envelopeGain.remaining == 0)
        finished = true;
}

void LayerVoice::writeGains (float* gains, int frames)
{
    if (finished)
    {
        std::fill_n (gains, frames, 0.0f);
        return;
    }

    // An envelope moves at control ticks, and its gain on the way to the next one, wherever pieces are cut.
    if (float const target = envelope != nullptr ? envelope->getModulationValue (0) : 1; target != envelopeGain.target)
        envelopeGain.start (target, layer.getControlRate());

    envelopeGain.forEachStretch (frames,
                                 [=] (int first, int count, float from, float step)
                                 {
                                     for (int i = 0; i < count; ++i)
                                         gains[first + i] = from + step * (float) (i + 1);
                                 });

    if (bool const fading = fadeStep != 0; fading || fadeIn.remaining > 0)
        for (int i = 0; i < frames; ++i)
            gains[i] = gains[i] * fadeIn.next() * (fading ? nextFadeGain() : 1.0f);
}

// The effect must hear this oscillator alone.
bool LayerVoice::addThroughHostedEffect (VtoOsc::OscVoice& voice, float** sum, int frames)
{
    float** single = layer.instrument->scratch.channels.data() + 2;
    clearStereo (single, frames);
    bool const sounding = voice.process (single, single, 0, frames);
    voice.feedbackVoice->play (single, single, frames);
    addStereo (single, sum, frames);
    return sounding;
}
} // namespace Vto
