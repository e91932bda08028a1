#include "engine/instrument/LayerVoice.h"

#include "engine/instrument/Instrument.h"
#include "engine/instrument/StereoBuffers.h"

#include <algorithm>
#include <cmath>

namespace Vto
{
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
    isTapped = false;
    isNew = true;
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
    finishStart();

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

    if (! isEndedByEnvelope())
        endWithoutEnvelope();
}

// A patch may name any modulator as the main envelope, but most would hold a released note for ever, as would one that
// has been switched off, frozen or replaced since the note began.
bool LayerVoice::isEndedByEnvelope() const
{
    if (envelope == nullptr || envelope->getPlugin() != layer.mainEnvelope || envelope->isFrozen())
        return false;

    auto& modulator = static_cast<VtoModulator&> (*envelope->getPlugin());
    return modulator.canBeMainEnvelope() && ! modulator.bypassed.isComplete();
}

void LayerVoice::endWithoutEnvelope()
{
    if (settings.noEnvFadeoutTimeMs > 0)
        startFadeOut (fadeStepFor (settings.noEnvFadeoutTimeMs));
}

void LayerVoice::childDetached (Ostrak::IVoice* child)
{
    if (child == envelope)
    {
        envelope = nullptr;

        if (isEnding())
            endWithoutEnvelope();
    }

    if (child == pitchVoice)
        setPitchOffsets ({});

    MacroVoice::childDetached (child);
}

// A chord may bring a monophonic line many notes at once: if each sounded on its way out, they would add up to a thump.
void LayerVoice::steal()
{
    if (! isFadingOut())
        startFadeOut (isNew ? 0 : defaultFadeStep);
}

void LayerVoice::startFadeOut (float step)
{
    if (envelopeGain.value == 0) // nothing is heard, so nothing needs to fade
        step = 0;

    // The layer's residual would not be heard where the note is tapped.
    if (! settings.fastVoiceStealing || isTapped)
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
    lastLeft = lastRight = 0;                   // it may have to go again before anything is heard of it
    envelopeGain.start (getEnvelopeValue(), 0); // whether or not the voice ran on in silence once it had ended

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
    if (isEnding() && ! isEndedByEnvelope())
        endWithoutEnvelope();

    // An envelope moves at control ticks, and its gain on the way to the next one, wherever pieces are cut. A note that
    // lost it as it ended fades from where it was.
    if (finished)
        envelopeGain.start (0, 0);
    else if (float const target = getEnvelopeValue();
             target != envelopeGain.target && (envelope != nullptr || isDown()))
        envelopeGain.start (target, layer.getControlRate());

    pieceStart = pieceFrame;
    pieceLength = frames;
    isTapped = false;
    ScopedValue<NoteGains*, NoteGains*> const rendered (present, this);

    float** sum = layer.instrument->scratch.channels.data();
    clearStereo (sum, frames);
    addOscillators (sum, frames);

    for (auto* effect : effectVoices)
        effect->play (sum, sum, frames);

    float const lastGain = mixInto (out, sum, frames);
    lastLeft = sum[0][frames - 1] * lastGain;
    lastRight = sum[1][frames - 1] * lastGain;

    if (envelope != nullptr && envelope->isFinished() && envelopeGain.remaining == 0)
        finished = true;
}

// Most notes only have a gain that moves evenly, which takes no buffer.
float LayerVoice::mixInto (float** out, float** sum, int frames)
{
    if (isTapped || isFading())
    {
        if (! isTapped)
            writeGains();

        float const* gains = layer.instrument->noteGains.data() + pieceStart;
        addStereo (sum, out, frames, gains, 1);
        return gains[frames - 1];
    }

    float lastGain = 0;

    envelopeGain.forEachStretch (frames,
                                 [&] (int first, int count, float gain, float step)
                                 {
                                     addStereo (StereoAt (sum, first), StereoAt (out, first), count, gain, step);
                                     lastGain = gain + step * (float) count;
                                 });
    return lastGain;
}

float const* LayerVoice::getForTap()
{
    if (! std::exchange (isTapped, true))
        writeGains();

    return layer.instrument->noteGains.data();
}

void LayerVoice::writeGains()
{
    float* const gains = layer.instrument->noteGains.data() + pieceStart;

    envelopeGain.forEachStretch (pieceLength,
                                 [=] (int first, int count, float from, float step)
                                 {
                                     for (int i = 0; i < count; ++i)
                                         gains[first + i] = from + step * (float) (i + 1);
                                 });

    if (bool const fading = fadeStep != 0; fading || fadeIn.remaining > 0)
        for (int i = 0; i < pieceLength; ++i)
            gains[i] = gains[i] * fadeIn.next() * (fading ? nextFadeGain() : 1.0f);
}

// For what concerns this oscillator and no other: its hosted effect, and the fade of its bypass.
bool LayerVoice::addAlone (VtoOsc::OscVoice& voice, float** sum, int frames)
{
    auto const& bypass = voice.getPlugin()->bypassed;

    if (bypass.isComplete())
        return true;

    float** single = layer.instrument->scratch.channels.data() + 2;
    clearStereo (single, frames);
    bool const sounding = voice.process (single, single, 0, frames);

    if (voice.feedbackVoice != nullptr)
        voice.feedbackVoice->play (single, single, frames);

    for (int i = 0; i < frames && ! bypass.isOver(); ++i)
        for (int c = 0; c < 2; ++c)
            single[c][i] *= bypass.heardAt (layer.getFrame() + i);

    addStereo (single, sum, frames);
    return sounding;
}
} // namespace Vto
