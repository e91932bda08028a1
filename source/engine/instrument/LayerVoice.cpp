#include "engine/instrument/LayerVoice.h"

#include "engine/instrument/Instrument.h"
#include "engine/instrument/StereoBuffers.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Vto
{
namespace
{
/** Adds both channels under one gain, which is asked once for each frame, in order. Answers the last one. */
template <class Gain>
float addWithGain (float const* __restrict fromLeft, float const* __restrict fromRight, float* __restrict left,
                   float* __restrict right, int frames, Gain gainAt)
{
    float gain = 0;

    for (int i = 0; i < frames; ++i)
    {
        gain = gainAt (i);
        left[i] += fromLeft[i] * gain;
        right[i] += fromRight[i] * gain;
    }

    return gain;
}
} // namespace

LayerVoice::LayerVoice (Layer* layer)
    : MacroVoice (layer, &layer->oscs, &layer->effects, &layer->modulators), layer (*layer)
{
}

float LayerVoice::fadeStepFor (float ms) const { return ms > 0 ? 1000 / (layer.getSampleRate() * ms) : 0; }

void LayerVoice::clearState()
{
    MacroVoice::clearState();
    defaultFadeStep = fadeStepFor (layer.settings.stealVoiceFadeOutTimeMs);
}

void LayerVoice::start()
{
    MacroVoice::start();
    envelopeGain = lastLeft = lastRight = 0;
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
    envelopeGain = 1;

    for (auto* child : modulatorVoices)
        if (child->getPlugin() == layer.mainEnvelope)
            envelope = child;

    if (envelope != nullptr)
    {
        envelopeGain = envelope->getModulationValue (0);
        envelope->updateModulation();
    }

    if (layer.owner != nullptr && layer.getExclusiveZone() != 0 && ! oscillatorVoices.empty())
        layer.owner->releaseZoneLayers (&layer);
}

void LayerVoice::noteOff (uint8_t channel, uint8_t key, uint8_t velocity)
{
    MacroVoice::noteOff (channel, key, velocity);

    if (envelope == nullptr && layer.settings.noEnvFadeoutTimeMs > 0)
        startFadeOut (fadeStepFor (layer.settings.noEnvFadeoutTimeMs));
}

void LayerVoice::childDetached (Ostrak::IVoice* child)
{
    if (child == envelope)
        envelope = nullptr;

    MacroVoice::childDetached (child);
}

void LayerVoice::steal()
{
    if (! isFadingOut())
        startFadeOut (defaultFadeStep);
}

void LayerVoice::startFadeOut (float step)
{
    if (envelopeGain == 0) // nothing is heard, so nothing needs to fade
        step = 0;

    if (! layer.settings.fastVoiceStealing)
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
    residual = { residual.left * residual.gain + lastLeft, residual.right * residual.gain + lastRight, 1, -step };
}

void LayerVoice::resetFade()
{
    MacroVoice::resetFade();

    if (layer.settings.restoredVoiceFadeinTimeMs > 0)
        startFadeIn (fadeStepFor (layer.settings.restoredVoiceFadeinTimeMs));
}

VtoPlugin::VtoVoice::PitchOffsets LayerVoice::getPitchOffsets()
{
    return pitchVoice != nullptr ? pitchVoice->getPitchOffsets() : PitchOffsets {};
}

bool LayerVoice::process (float**, float** out, int offset, int frames)
{
    if (finished)
        return false;

    frames = std::min (frames, layer.instrument->scratch.size);

    if (frames > 0)
    {
        float const target = envelope != nullptr ? envelope->getModulationValue (0) : 1;
        float const gainStep = (target - envelopeGain) / (float) frames;

        if (envelopeGain == 1 && target == 1 && ! isFading() && effectVoices.empty())
            addUnshaped (StereoAt (out, offset), frames);
        else
            addShaped (StereoAt (out, offset), frames, gainStep);

        envelopeGain = target;

        if (envelope != nullptr && envelope->isFinished() && std::abs (gainStep) < 1e-7f)
            finished = true;
    }

    return ! oscillatorVoices.empty() && ! finished;
}

// Oscillators add to what the buffers hold, so a voice that leaves them as they are needs no mix of its own.
void LayerVoice::addUnshaped (float** out, int frames)
{
    float const leftBefore = out[0][frames - 1], rightBefore = out[1][frames - 1];
    addOscillators (out, frames);
    lastLeft = out[0][frames - 1] - leftBefore;
    lastRight = out[1][frames - 1] - rightBefore;
}

void LayerVoice::addShaped (float** out, int frames, float gainStep)
{
    float** sum = layer.instrument->scratch.channels.data();
    clearStereo (sum, frames);
    addOscillators (sum, frames);

    for (auto* effect : effectVoices)
        if (! effect->getPlugin()->bypassed)
            effect->process (sum, sum, 0, frames);

    mixInto (out[0], out[1], frames, gainStep);
}

void LayerVoice::addOscillators (float** sum, int frames)
{
    for (size_t i = 0; i < oscillatorVoices.size();)
    {
        auto& voice = *oscillatorVoices[i];
        bool sounding = true;

        if (! voice.shouldSkipRendering())
        {
            if (std::exchange (voice.pitchDirty, false))
                voice.updateFrequency (voice.computeKeytrack (voice.key));

            if (voice.feedbackVoice == nullptr || voice.feedbackVoice->getPlugin()->bypassed)
            {
                sounding = voice.process (sum, sum, 0, frames);
            }
            else // the hosted effect must hear this oscillator alone
            {
                float** single = layer.instrument->scratch.channels.data() + 2;
                clearStereo (single, frames);
                sounding = voice.process (single, single, 0, frames);
                voice.feedbackVoice->process (single, single, 0, frames);
                addStereo (single, sum, frames);
            }
        }

        if (sounding)
        {
            ++i;
            continue;
        }

        childDetached (&voice);
        voice.removeFromManager();
    }
}

void LayerVoice::mixInto (float* left, float* right, int frames, float gainStep)
{
    float const *sumLeft = layer.instrument->scratch.channels[0], *sumRight = layer.instrument->scratch.channels[1];
    auto add = [=] (auto gainAt) { return addWithGain (sumLeft, sumRight, left, right, frames, gainAt); };

    auto const steady = [from = envelopeGain] (int) { return from; };
    auto const ramped = [from = envelopeGain, gainStep] (int i) { return from + gainStep * (float) (i + 1); };
    auto const faded = [&, fading = fadeStep != 0] (int i)
    { return ramped (i) * fadeIn.next() * (fading ? nextFadeGain() : 1.0f); };

    // The two that need no state from frame to frame run in vector registers.
    float const gain = isFading() ? add (faded) : gainStep != 0 ? add (ramped) : add (steady);

    lastLeft = sumLeft[frames - 1] * gain;
    lastRight = sumRight[frames - 1] * gain;
}
} // namespace Vto
