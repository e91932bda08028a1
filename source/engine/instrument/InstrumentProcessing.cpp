// The instrument on the rendering thread: blocks, control ticks and MIDI.

#include "engine/framework/Shell.h"
#include "engine/instrument/Instrument.h"
#include "engine/instrument/StereoBuffers.h"
#include "engine/plugins/MidiMessage.h"

#include <array>
#include <utility>

namespace Vto
{
void Instrument::process (VstEvents const* midi, float** in, float** out, int frames)
{
    RenderGate::Block const block (gate);

    if (uint32_t const numTold = events->hostTime.getNumTold(); std::exchange (hostTimesSeen, numTold) != numTold)
        hostFrame = frame;

    uint64_t const serial = presetSerial;
    bool const isNewPreset = std::exchange (presetSeen, serial) != serial;

    if (isNewPreset && project.savePresetsAsParameters)
    {
        silenceLeft = (int64_t) (project.silentDelayMsAfterPresetChanges * (double) getSampleRate() / 1000);
        notesToKill = true;
    }

    silenceLeft = std::max<int64_t> (silenceLeft - frames, 0);

    // Neither the way into a hold nor the way out of it may click, nor an edit that fitted between two blocks.
    uint32_t const numHolds = gate.getNumHolds();
    bool const wasEdited = std::exchange (holdsSeen, numHolds) != numHolds;

    if (std::exchange (wasHeld, ! block) || ! block || (wasEdited && ! output.isSilent()))
        output.declick.holdLastSample();

    if (! block)
        keepMissed (midi);
    else if (isStarted())
        renderBlock (midi, in, out, frames);

    output.declick.process (out, frames);
}

void Instrument::renderBlock (VstEvents const* midi, float** in, float** out, int frames)
{
    if (std::exchange (notesToKill, false))
        for (auto* layer : layers.members())
            layer->killNotes();

    if (silenceLeft > 0)
        return keepMissed (midi);

    for (VstMidiEvent event; missed.take (event);)
        processMidiEvent (event.midiData);

    InternalPlugin::process (midi, in, out, frames);
}

void Instrument::keepMissed (VstEvents const* midi)
{
    for (int i = 0; midi != nullptr && i < midi->numEvents; ++i)
        if (midi->events[i]->type == kVstMidiType)
            missed.add (midi->events[i]->midiData);
}

void Instrument::processReplacing (VstEvents const* midi, float** in, float** out, int frames)
{
    process (midi, in, out, frames);
}

bool Instrument::processRange (float** in, float** out, int offset, int frames)
{
    if (forceLayerTicks)
        processControlTick();

    nextTick = frame + controlCountdown;

    midiPlayers.process (
        StereoAt (out, offset), frames,
        [&] (int from, int length)
        {
            for (int const end = from + length; from < end;)
                from += renderPiece (StereoAt (in, offset + from), StereoAt (out, offset + from), end - from);
        },
        [this] (VstMidiEvent& event) { dispatchMidiEvent (event.midiData); });

    bool const fading = ! primary && (noLayerTicked || someLayerActive);
    output.process (StereoAt (options.isSynth ? nullptr : in, offset), StereoAt (out, offset), frames, fading);
    return true;
}

// A note of a layer's own player silences the other layers of its zone, so it begins a piece for all of them.
int Instrument::playDueNotesOfZones (Layers const& playing, int frames)
{
    for (auto* layer : playing)
        if (layer->getExclusiveZone() != 0 && isRendered (*layer))
            frames = std::min (frames, layer->playDueNotes());

    return frames;
}

int Instrument::renderPiece (float** in, float** out, int frames)
{
    Layers const playing = layers.members();
    frames = playDueNotesOfZones (playing, frames);
    ScopedValue const published (outputs, out);

    if (options.copyInputsFirst && in != nullptr)
        copyStereo (in, out, frames);

    for (auto* bus : busPlugins)
        bus->prepareBus (frames);

    for (auto* modulator : modulators.members())
        if (! modulator->bypassed)
            modulator->processRange (out, out, 0, frames);

    // Without a layer that plays, an effect product works on its input, under the echoes that the layers left.
    if (! renderLayers (playing, in, out, frames) && ! options.isSynth && ! options.copyInputsFirst && in != nullptr)
        addStereo (in, out, frames);

    for (auto* effect : effects.members())
        renderEffect (*effect, out, frames);

    frame += frames;
    return frames;
}

bool Instrument::renderLayers (Layers const& playing, float** in, float** out, int frames)
{
    bool played = false;

    for (auto* layer : playing)
    {
        float** const single = layerOutput.channels.data();

        if (isRendered (*layer))
            played |= layer->processReplacingRange (in, single, 0, frames) || options.renderIdleLayers;
        else if (! layer->skip (single, frames))
            continue;

        if (! layer->settings.dontMixIntoOutput)
            addStereo (single, out, frames);
    }

    return played;
}

bool Instrument::isRendered (Layer& layer) const
{
    auto const role = roleOf (layer);
    bool const idle = ! layer.active && ! layer.settings.alwaysPlaying;

    return role != LayerRole::off && (role != LayerRole::resting || options.renderBypassedLayers)
           && (! idle || options.renderIdleLayers);
}

Instrument::LayerRole Instrument::roleOf (Layer& layer) const
{
    Layer const* const only = soloedLayer;

    if (layer.isOff || (only != nullptr && only != &layer))
        return LayerRole::off;

    bool const isMuted = layer.bypassed || (numSoloed != 0 && ! layer.isSolo());
    return isMuted ? LayerRole::resting : LayerRole::playing;
}

// Control ticks

void Instrument::processControlTick()
{
    if (parameters != nullptr)
        parameters->deliverAutomation (frame - hostFrame);

    output.controlTick();
    takeParameterChanges();

    auto tick = [] (VtoPlugin& member) { member.processControlTick(); };
    forEachMember (tick, modulators, midiPlayers, utilities);
    tickLayers (forceLayerTicks && forceLayerTicks.exchange (false));
    forEachMember (tick, effects);

    if (events->shell != nullptr && events->shell->tempoChanged)
        events->shell->tempoChanged = false;

    if (parameters != nullptr)
        parameters->controlTick();
}

// Automation acts at ticks, so these lie alike in every rendering of a song.
void Instrument::restartControlTicks()
{
    controlCountdown = controlPeriod;
    forceLayerTicks = true;
}

void Instrument::takeParameterChanges()
{
    const uint64_t changed = changedParameters[0] != 0 ? changedParameters[0].exchange (0) : 0;

    for (int index = 0; changed != 0 && index < getNumParameters(); ++index)
        if ((changed >> index & 1) != 0)
            parameterChanged (index, getParameter (index));
}

void Instrument::tickLayers (bool everyLayer)
{
    noLayerTicked = true;
    someLayerActive = false;

    for (auto* layer : layers.members())
    {
        auto const role = roleOf (*layer);

        if (role == LayerRole::off)
            continue;

        layer->settle();
        bool const isIdle = ! layer->active && ! layer->hasActiveVoices();
        bool const waits =
            (role == LayerRole::resting && ! options.tickBypassedLayers) || (isIdle && ! options.tickIdleLayers);

        if (waits && ! everyLayer && ! layer->fullTickPending)
        {
            layer->globalControlTick();
            continue;
        }

        layer->processControlTick();
        noLayerTicked = false;
        someLayerActive = someLayerActive || layer->hasActiveVoices();
    }
}

// The shell reports the transport before the block, so these pass the gate on their own.

void Instrument::transportStarted()
{
    restartControlTicks();

    if (RenderGate::Block const block (gate); block)
    {
        if (parameters != nullptr)
            parameters->transportStarted();

        // A song begins as loud as it says, without a glide from its end.
        takeParameterChanges();
        output.settle (getSampleRate());

        forEachPlugin (
            [] (VtoPlugin& member)
            {
                if (member.wantsTransport)
                    member.transportStarted();
            });
    }
}

void Instrument::transportStopped()
{
    if (RenderGate::Block const block (gate); block)
        forEachPlugin (
            [] (VtoPlugin& member)
            {
                if (member.wantsTransport)
                    member.transportStopped();
            });
}

// MIDI

void Instrument::processMidiEvent (uint8_t* bytes)
{
    const MidiMessage message { bytes };

    // An instrument that has stepped back only lets go of what it holds.
    if (! primary && (message.isNoteOn() || (message.isController() && ! message.endsNotes())))
        return;

    if (message.isNoteOff() && bytes[0] >= 0x90) // a note-on without velocity
    {
        bytes[0] = 0x80 | message.channel();
        bytes[2] = 127;
    }

    if (message.isNoteOn())
        keysDown.addNoteOffFor (bytes);
    else if (message.isNoteOff())
        keysDown.removeNoteOffFor (bytes);

    VstMidiEvent event;
    Ostrak::initVstMidiEvent (event, bytes);

    if (midiPlayers.processMidiEvent (event))
        dispatchMidiEvent (event.midiData);
}

void Instrument::dispatchMidiEvent (uint8_t const* bytes)
{
    using Bytes = std::array<uint8_t, 3>; // a copy for each receiver, which may rewrite it
    const Bytes original { bytes[0], bytes[1], bytes[2] };
    const MidiMessage message { bytes };

    InternalPlugin::processMidiEvent (Bytes (original).data());

    for (auto* layer : layers.members())
        if (! message.isNoteOn() || roleOf (*layer) == LayerRole::playing)
            layer->processMidiEvent (Bytes (original).data());

    bool const isNote = message.isNoteOn() || message.isNoteOff();

    auto send = [&] (VtoPlugin& member)
    {
        if (hears (member, message) && ! (isNote && runsPerVoice (member))) // whose voices the notes start and end
            member.processMidiEvent (Bytes (original).data());
    };

    forEachMember (send, effects, modulators);
}

void Instrument::noteOn (uint8_t, uint8_t, uint8_t)
{
    ++notes.held;
    ++notes.started;
}

void Instrument::noteOff (uint8_t, uint8_t, uint8_t)
{
    if (notes.held > 0)
        --notes.held;
}

void Instrument::allNotesOff (int) { notes.held = 0; }
} // namespace Vto
