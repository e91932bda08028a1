// The layer on the rendering thread: MIDI, control ticks and audio.

#include "engine/instrument/Layer.h"
#include "engine/instrument/OutputStage.h"
#include "engine/instrument/StereoBuffers.h"
#include "engine/plugins/MidiMessage.h"

namespace Vto
{
namespace
{
bool runsBeforeLevel (VtoPlugin const& effect) { return effect.processingLevel == 1; }
bool runsAfterLevel (VtoPlugin const& effect) { return effect.processingLevel > 1; }

template <class Place>
void renderEffects (Rack<VtoEffect> const& rack, Place runsHere, float** out, int frames)
{
    for (auto* effect : rack.members())
        if (runsHere (*effect))
            renderEffect (*effect, out, frames);
}

template <class Kind>
void passToGlobalMembers (Rack<Kind> const& rack, uint8_t* bytes)
{
    for (auto* member : rack.members())
        if (runsOnce (*member) && hears (*member, { bytes }))
            member->processMidiEvent (bytes);
}

bool isAudible (float* const* channels, int frames)
{
    auto const isLoud = [] (float x) { return std::abs (x) > 1e-6f; };
    return std::any_of (channels[0], channels[0] + frames, isLoud)
           || std::any_of (channels[1], channels[1] + frames, isLoud);
}
} // namespace

bool Layer::hasActiveVoices()
{
    auto const manager = voices.read();
    return manager && manager->getNumActiveVoices() > 0;
}

void Layer::fadeOutAllVoices()
{
    withVoices ([] (LayerVoiceManager& manager) { manager.fadeOutAll(); });
}

// MIDI

void Layer::processMidiEvent (uint8_t* bytes)
{
    VstMidiEvent event;
    Ostrak::initVstMidiEvent (event, bytes);
    handleMidiEvent (event, true);
}

void Layer::handleMidiEvent (VstMidiEvent& event, bool throughPlayers)
{
    if (MidiMessage { event.midiData }.isNoteOn())
        wakeUp();

    if (throughPlayers && ! midiPlayers.processMidiEvent (event))
    {
        notesWait = notesWait || midiPlayers.hasPendingEvents();
        active = active || notesWait;
        return clearMeterWhenSilent();
    }

    countNotes (event.midiData);
    active = true;

    if (settings.passMidiToGlobalEffects)
        passToGlobalMembers (effects, event.midiData);

    if (settings.passMidiToGlobalModulators)
        passToGlobalMembers (modulators, event.midiData);

    VtoLayer::processMidiEvent (event.midiData);
}

// Before anything new sounds: what was cut off when the layer was skipped does not go on, however long ago that was.
void Layer::wakeUp()
{
    if (! std::exchange (wasSkipped, false))
        return;

    residual = {};
    framesToEcho = 0;
    withVoices ([] (LayerVoiceManager& manager) { manager.dropEndingNotes(); });

    if (hasActiveVoices()) // held notes fade in, while a new one begins as ever
        declick.holdLastSample();
    else
        declick = {};

    for (auto* effect : effects.members())
        if (runsOnce (*effect))
            effect->forgetSound();

    for (auto* player : midiPlayers.members())
        player->suspend();

    for (uint8_t channel = 0; channel < 16; ++channel)
        endBendGlide (channel);
}

// It may hear the end of a key that went down while it was skipped.
void Layer::countNotes (uint8_t const* bytes)
{
    const MidiMessage message { bytes };
    auto& keys = keysDown[message.channel()];

    if (message.isNoteOn())
    {
        ++notes.started;

        // A new phrase does not inherit the end of the last one's bend.
        if (notes.held == 0)
            endBendGlide (message.channel());

        keys.set (bytes[1] & 0x7f);
    }
    else if (message.isNoteOff())
    {
        keys.reset (bytes[1] & 0x7f);
    }
    else if (message.isAllNotesOff())
    {
        keys.reset();
    }

    notes.held = 0;

    for (auto const& down : keysDown)
        notes.held += (uint32_t) down.count();
}

void Layer::forgetKeys()
{
    for (auto& keys : keysDown)
        keys.reset();

    notes.held = 0;
}

void Layer::endBendGlide (uint8_t channel)
{
    if (auto& bend = channelBend[channel]; bend.remaining > 0)
    {
        bend.start (bend.target, 0);
        announceBend (channel);
    }
}

void Layer::noteOn (uint8_t channel, uint8_t key, uint8_t velocity)
{
    if (settings.stealRepeatedVoices)
        forEachActiveVoice (
            [key] (VtoVoice& voice)
            {
                if (voice.key == key)
                    static_cast<LayerVoice&> (voice).steal();
            });

    VtoLayer::noteOn (channel, key, velocity);
}

template <class F>
void Layer::forEachMidiListener (F call)
{
    auto callIfListening = [&call] (VtoPlugin& member)
    {
        if (member.wantsMidi)
            call (member);
    };

    forEachMember (callIfListening, modulators, effects);
}

void Layer::pitchBend (uint8_t channel, float value)
{
    int const range = value > 0.5f ? instrument->bendUp : instrument->bendDown;
    auto& bend = channelBend[channel % 16];
    bend.start ((float) range * (2 * value - 1), instrument->bendSteps);

    if (bend.remaining == 0)
        announceBend (channel % 16);

    forEachMidiListener ([=] (VtoPlugin& member) { member.pitchBend (channel, value); });
}

void Layer::announceBend (uint8_t channel)
{
    forEachActiveVoice (
        [&] (VtoVoice& voice)
        {
            if (voice.channel == channel)
                voice.pitchBendChanged (channelBend[channel].value);
        });
}

void Layer::controlChange (uint8_t channel, uint8_t controller, uint8_t value)
{
    VtoLayer::controlChange (channel, controller, value);
    forEachMidiListener ([=] (VtoPlugin& member) { member.controlChange (channel, controller, value); });
}

void Layer::polyAftertouch (uint8_t channel, uint8_t key, uint8_t value)
{
    forEachMidiListener ([=] (VtoPlugin& member) { member.polyAftertouch (channel, key, value); });
}

void Layer::channelAftertouch (uint8_t channel, uint8_t value)
{
    forEachMidiListener ([=] (VtoPlugin& member) { member.channelAftertouch (channel, value); });
}

// Control ticks

void Layer::processControlTick()
{
    fullTickPending = false;
    left.endBlock();
    right.endBlock();

    if (pitchControls != nullptr)
        pitchControls->processControlTick();

    for (uint8_t channel = 0; channel < 16; ++channel)
    {
        if (channelBend[channel].remaining > 0)
        {
            channelBend[channel].next();
            announceBend (channel);
        }
    }

    // Sources before their targets: what runs once may steer what runs in the voices.
    tickMembers (modulators, runsOnce);
    tickMembers (effects, runsBeforeLevel);
    tickMembers (effects, runsAfterLevel);
    tickMembers (midiPlayers, runsAnywhere);
    tickMembers (modulators, runsPerVoice);
    tickMembers (oscs, runsAnywhere);
    tickMembers (effects, runsPerVoice);
    VtoLayer::processControlTick();
}

// A note's own tick only catches up on links to its modulators and pitch controls, and most layers have none.
void Layer::tickVoices()
{
    auto const wasLinked = [] (VtoPlugin const* plugin) { return plugin != nullptr && plugin->voicesWereLinked; };
    auto const members = modulators.members();

    if (feedbackPlugin != nullptr || wasLinked (this) || wasLinked (pitchControls)
        || std::any_of (members.begin(), members.end(), wasLinked))
        VtoLayer::tickVoices();
}

void Layer::settle()
{
    if (! std::exchange (hasRendered, false))
        return;

    withVoices ([] (LayerVoiceManager& manager) { manager.settle(); });

    // No effect says how long it pauses between two echoes, so this is longer than any common delay.
    constexpr float longestPause = 30; // seconds
    framesToEcho = std::exchange (wasHeard, false) ? (int) (longestPause * getSampleRate())
                                                   : std::max (framesToEcho - getControlRate(), 0);

    // A patch ticks by itself between two blocks, when notes may wait for their first piece.
    notesWait = hasActiveVoices() || midiPlayers.hasPendingEvents();
    active = std::exchange (hasPlayed, false) || notesWait || (framesToEcho > 0 && hasRingingEffects());
    clearMeterWhenSilent();
}

void Layer::globalControlTick()
{
    if (pitchControls != nullptr)
        pitchControls->processControlTick();

    processor.applyModulation();
}

// Audio

bool Layer::processReplacingRange (float** in, float** out, int offset, int frames)
{
    wakeUp();

    if (! std::exchange (hasRendered, true))
        triggerAutomaticNote();

    hasPlayed |= settings.alwaysPlaying;

    midiPlayers.process (
        StereoAt (out, offset), frames,
        [&] (int from, int length)
        {
            // Sends and tap points count from the start of the instrument's piece.
            ScopedValue const position (VtoVoice::pieceFrame, VtoVoice::pieceFrame + from);
            hasPlayed |= renderPiece (StereoAt (in, offset + from), StereoAt (out, offset + from), length);
        },
        [this] (VstMidiEvent& event) { playOwnNote (event); });

    declick.process (StereoAt (out, offset), frames);
    meter.process (out, offset, frames, getSampleRate());
    return hasPlayed || notesWait;
}

void Layer::skip()
{
    if (! std::exchange (wasSkipped, true))
        declick.holdLastSample();
}

bool Layer::skip (float** out, int frames)
{
    skip();

    if (declick.isSilent())
        return false;

    clearStereo (out, frames);
    declick.process (out, frames);
    return true;
}

int Layer::playDueNotes()
{
    wakeUp();
    return midiPlayers.deliverDue (midiPlayers.members(), [this] (VstMidiEvent& event) { playOwnNote (event); });
}

void Layer::playOwnNote (VstMidiEvent& event)
{
    handleMidiEvent (event, false);
    hasPlayed = true;
}

void Layer::triggerAutomaticNote()
{
    if (settings.autoTriggerNoteNum < 0 || ! voices.read() || hasActiveVoices())
        return;

    const uint8_t bytes[] { (uint8_t) (0x90 | (settings.autoTriggerNoteNumChannel & 0x0f)),
                            (uint8_t) (settings.autoTriggerNoteNum & 0x7f), 127 };
    VstMidiEvent event;
    Ostrak::initVstMidiEvent (event, bytes);
    handleMidiEvent (event, ! settings.autoTriggerNoteNumSkipMidiPlayers);
}

bool Layer::renderPiece (float** in, float** out, int frames)
{
    clearStereo (out, frames);

    for (auto* modulator : modulators.members())
        if (runsOnce (*modulator) && ! modulator->bypassed)
            modulator->processRange (out, out, 0, frames);

    bool const voicesSounded = processRange (in, out, 0, frames);
    bool const notesSound = addResidual (out, frames) || voicesSounded;
    renderEffects (effects, runsBeforeLevel, out, frames);
    bool isHeard = notesSound || isAudible (out, frames);

    if (isHeard)
    {
        aimGains();
        applyGain (left, out[0], frames);
        applyGain (right, out[1], frames);
    }

    renderEffects (effects, runsAfterLevel, out, frames);
    wasHeard = wasHeard || isHeard || isAudible (out, frames);
    return notesSound;
}

bool Layer::hasRingingEffects()
{
    auto const all = effects.members();

    return std::any_of (all.begin(), all.end(),
                        [] (VtoEffect* effect)
                        { return runsOnce (*effect) && (! effect->bypassed || effect->processesWhenBypassed()); });
}

bool Layer::addResidual (float** out, int frames)
{
    bool const sounds = residual.gain > 0;

    for (int i = 0; i < frames && residual.gain > 0; ++i, residual.gain += residual.step)
    {
        out[0][i] += residual.left * residual.share();
        out[1][i] += residual.right * residual.share();
    }

    if (residual.gain <= 0)
        residual = {};

    return sounds;
}

void Layer::aimGains()
{
    float leftPan, rightPan;
    computePanGains (leftPan, rightPan, processor.paramValue (pan));
    left.setTarget (leftPan * processor.paramValue (level));
    right.setTarget (rightPan * processor.paramValue (level));
}

void Layer::resetGains()
{
    aimGains();

    for (auto* gain : { &left, &right })
    {
        gain->setTime (settings.levelDezipperTimeMs, getSampleRate());
        gain->snap();
    }
}

void Layer::clearMeterWhenSilent()
{
    if (! active && ! settings.alwaysPlaying)
        meter.reset (true);
}
} // namespace Vto
