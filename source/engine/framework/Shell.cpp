#include "engine/framework/Shell.h"

#include "engine/framework/Eights.h"
#include "engine/framework/Finite.h"
#include "engine/framework/Singletons.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <algorithm>
#include <cmath>
#include <set>

namespace Ostrak
{
namespace
{
constexpr char const* emptyChunk = "EMPTY-ENGINE-STATE";
constexpr size_t maxNameLength = 1023;
constexpr float lowestSampleRate = 44100, tailSampleRate = 44100;
constexpr int defaultBlockSize = 512, maxChannels = 64;
constexpr unsigned configurationSavePeriodMs = 1000;

std::set<VstPlugin*>& livingShells()
{
    static std::set<VstPlugin*> shells;
    return shells;
}

int32_t fourCharacterCode (std::string const& text)
{
    uint32_t code = 0;
    for (size_t i = 0; i < 4 && text.size() >= 4; ++i)
        code = code << 8 | (uint8_t) text[i];
    return (int32_t) code;
}

int limitChannels (int count) { return std::clamp (count, 0, maxChannels); }

/** Of a block that is not rendered, all but the note-ons comes late rather than never, or notes would hang. */
void postpone (VstEvents const* midi, MidiEventsScheduler& queue)
{
    for (int i = 0; midi != nullptr && i < midi->numEvents; ++i)
    {
        auto const* bytes = midi->events[i]->midiData;
        bool const beginsNote = (bytes[0] & 0xf0) == 0x90 && bytes[2] != 0;

        if (midi->events[i]->type == kVstMidiType && ! beginsNote)
            queue.scheduleEvent (bytes[0], bytes[1], bytes[2], 0, 0);
    }
}
} // namespace

void runWithoutDenormals (std::function<void()> const& work)
{
    juce::ScopedNoDenormals const noDenormals;
    work();
}

void VstInstancesTracker::add (VstPlugin* shell)
{
    std::lock_guard const guard (IExecutionner::getMutex());
    livingShells().insert (shell);
}

size_t VstInstancesTracker::remove (VstPlugin* shell)
{
    std::lock_guard const guard (IExecutionner::getMutex());
    livingShells().erase (shell);
    return livingShells().size();
}

// The root always finds a stereo pair, whatever the host is given.
VstPlugin::Side::Side (int numHostChannels)
    : buffers (std::max (numHostChannels, 2), 0), converters (buffers.channels.size()), meter (numHostChannels)
{
}

VstPlugin::VstPlugin (audioMasterCallback host, LocalEvents* hub, PluginDescription* description,
                      ParametersDescription* parameters, InternalPlugin* root)
    : AudioEffectX (host, description->getNumPrograms(), parameters != nullptr ? parameters->getNumParameters() : 0),
      events (hub), description (description), parameters (parameters), root (root),
      input (limitChannels (description->getNumInputs())), output (limitChannels (description->getNumOutputs()))
{
    effect.uniqueID = fourCharacterCode (description->getVstId());
    effect.numInputs = limitChannels (description->getNumInputs());
    effect.numOutputs = limitChannels (description->getNumOutputs());
    effect.isSynth = description->isSynth();
    effect.noTail = description->getTailSize() < 2;
    effect.initialDelay = description->getInitialDelay();
    numMidiOutputChannels = description->hasMidiOut() ? 16 : 0;
    oversampling = 1 << std::clamp (description->getNumDecimators(), 0, RateConverter::maxDoublings);
    processingRate = defaultSampleRate * (float) oversampling;

    for (auto* side : { &input, &output })
    {
        side->meter.setLogarithmic (description->getVuMeterDbMode());
        side->meter.setRange (description->getVuMeterDbMin(), description->getVuMeterDbMax());
    }

    resizeBuffers (defaultBlockSize);

    events->shell = this;
    add (events->folderQuery, [this] (std::string& folder) { folder = getApplicationSupportFolder(); });
    add (events->note, [this] (uint8_t note, uint8_t velocity, uint8_t channel, bool toHost)
         { postNote (note, velocity, channel, toHost); });
    askForTimeInfo();
    VstInstancesTracker::add (this);
}

VstPlugin::~VstPlugin()
{
    clearCallbacks();
    if (configuration != nullptr)
        configuration->saveIfChanged();
    delete events;

    // Under one lock, or a shell that another thread makes just now would lose the singletons it has begun to use.
    std::lock_guard const guard (IExecutionner::getMutex());
    if (VstInstancesTracker::remove (this) == 0)
        IExecutionner::destroyExecutionners (0);
}

void VstPlugin::askForTimeInfo() { timeInfoOffered = canHostDo ("sendVstTimeInfo") == 1; }

void VstPlugin::open() { askForTimeInfo(); }

void VstPlugin::close()
{
    closing = true;
    std::lock_guard const waitForBlock (processing);
}

void VstPlugin::suspend()
{
    std::lock_guard const guard (processing);
    suspended = true;
    transportPlaying = false; // what plays after this begins anew, as an export does
    if (root != nullptr)
        root->suspend();
}

void VstPlugin::resume()
{
    askForTimeInfo();

    std::lock_guard const guard (processing);
    suspended = false;
    if (root != nullptr)
        root->resume();
}

void VstPlugin::setSampleRate (float rate)
{
    std::lock_guard const guard (processing);
    if (rate == sampleRate)
        return;

    sampleRate = rate;
    if (! std::isfinite (rate) || rate < 1)
        return;

    processingRate = rate * (float) oversampling;
    if (root != nullptr)
        root->setSampleRate (processingRate);
}

void VstPlugin::setBlockSize (int32_t frames)
{
    std::lock_guard const guard (processing);
    blockSize = frames;
    resizeBuffers (frames > 0 ? frames : defaultBlockSize);
}

void VstPlugin::resizeBuffers (int frames)
{
    input.buffers.setBlockSize (frames * oversampling);
    output.buffers.setBlockSize (frames * oversampling);
}

int VstPlugin::getTailSamples() const
{
    return (int) std::clamp (description->getTailSize() * (double) sampleRate / tailSampleRate, 0.0,
                             (double) INT32_MAX);
}

int32_t VstPlugin::processEvents (VstEvents* list)
{
    hostEvents = list;
    return 1;
}

void VstPlugin::processReplacing (float** in, float** out, int32_t frames)
{
    // Taken only while the host changes rate or size, or closes the shell; such a block is silent instead of late.
    std::unique_lock const lock (processing, std::try_to_lock);
    auto const* const midi = std::exchange (hostEvents, nullptr);
    int done = 0;

    // Inputs and outputs may be the same arrays, so nothing is cleared ahead: only what was not rendered in the end.
    auto const silenceTheRest = [&]
    {
        for (int channel = 0; channel < effect.numOutputs && done < frames; ++channel)
            std::fill (out[channel] + done, out[channel] + frames, 0.0f);
    };

    if (! lock.owns_lock())
    {
        postpone (midi, inputNotes);
        return silenceTheRest();
    }

    juce::ScopedNoDenormals const noDenormals;

    try
    {
        audioCalls.run();
        followHostTime();

        if (closing || root == nullptr || ! (sampleRate >= lowestSampleRate))
            return silenceTheRest();

        int const numEvents = midi != nullptr ? std::min (midi->numEvents, maxEvents) : 0;
        int nextEvent = 0;
        takeWaitingNotes (maxEvents - numEvents);

        do
        {
            int const length = std::clamp (frames - done, 0, output.buffers.size / oversampling);
            bool const isLast = done + length >= frames;

            for (; nextEvent < numEvents && (isLast || midi->events[nextEvent]->deltaFrames < done + length);
                 ++nextEvent)
                addToPiece (*midi->events[nextEvent],
                            std::clamp (midi->events[nextEvent]->deltaFrames, done, done + length) - done);

            renderPiece (in, out, done, length);
            done += length;
        } while (done < frames);
    }
    catch (...)
    {
        silenceTheRest();
        throw;
    }
}

void VstPlugin::followHostTime()
{
    constexpr int32_t wanted = kVstTempoValid | kVstPpqPosValid | kVstBarsValid | kVstTimeSigValid;
    auto const* const time = timeInfoOffered ? getTimeInfo (wanted) : nullptr;
    events->hostTime.set (time);

    if (time == nullptr)
        return;

    auto const hostTempo = (float) time->tempo;
    bool const isValid = (time->flags & kVstTempoValid) != 0 && std::isnormal (hostTempo) && hostTempo > 0;

    if (isValid && (hostTempo != tempo || ! tempoKnown))
    {
        tempo = hostTempo;
        inverseTempo = 1 / hostTempo;
        tempoKnown = tempoChanged = true;
    }

    auto const follow = [this] (bool playing)
    {
        if (closing || root == nullptr || std::exchange (transportPlaying, playing) == playing)
            return;

        if (playing)
            root->transportStarted();
        else
            root->transportStopped();
    };

    // Some hosts stand without sending a block.
    if ((time->flags & kVstTransportChanged) != 0)
        follow (false);

    follow ((time->flags & kVstTransportPlaying) != 0);
}

void VstPlugin::postNote (uint8_t note, uint8_t velocity, uint8_t channel, bool toHost)
{
    // The message travels in the place of a pointer, so that nothing is allocated.
    auto const status = 0x90u | (channel == 255 ? 0u : channel & 0x0fu);
    uintptr_t const message = status | (unsigned) note << 8 | (unsigned) velocity << 16;

    auto const schedule = [] (void* scheduler, void* packed)
    {
        auto const bytes = reinterpret_cast<uintptr_t> (packed);
        static_cast<MidiEventsScheduler*> (scheduler)->scheduleEvent ((uint8_t) bytes, (uint8_t) (bytes >> 8),
                                                                      (uint8_t) (bytes >> 16), 0, 0);
    };

    callOnAudioThread (schedule, toHost ? &hostNotes : &inputNotes, reinterpret_cast<void*> (message));
}

void VstPlugin::takeWaitingNotes (int room)
{
    auto const take = [&] (MidiEventsScheduler& notes)
    {
        for (; notes.hasPendingEvents() && pieceEvents.numEvents < room; notes.popEvent())
            addToPiece (*notes.peekEvent(), 0);
    };

    pieceEvents.numEvents = 0;
    take (hostNotes);
    if (pieceEvents.numEvents > 0)
        sendVstEventsToHost (&pieceEvents);
    take (inputNotes);
}

void VstPlugin::addToPiece (VstMidiEvent const& event, int offset)
{
    auto& record = pieceRecords[(size_t) pieceEvents.numEvents];
    record = event;
    record.deltaFrames = offset * oversampling;
    pieceEvents.events[pieceEvents.numEvents++] = &record;
}

void VstPlugin::renderPiece (float** in, float** out, int offset, int frames)
{
    using Samples = juce::FloatVectorOperations;
    auto& inputs = input.buffers.channels;
    auto& outputs = output.buffers.channels;
    bool const hasInput = in != nullptr && effect.numInputs > 0;

    if (hasInput)
    {
        for (size_t i = 0; i < inputs.size(); ++i)
            Samples::copyWithMultiply (inputs[i], in[i % (size_t) effect.numInputs] + offset, inputGain, frames);

        input.meter.process (inputs.data(), 0, frames, sampleRate);

        for (size_t i = 0; i < inputs.size(); ++i)
            input.converters[i].raise (inputs[i], frames, oversampling);
    }

    for (auto* channel : outputs)
        Samples::clear (channel, frames * oversampling);

    if (frames > 0 || pieceEvents.numEvents > 0)
        root->process (&pieceEvents, hasInput ? inputs.data() : nullptr, outputs.data(), frames * oversampling);

    pieceEvents.numEvents = 0;

    float* rendered[maxChannels];
    std::copy (outputs.begin(), outputs.end(), rendered);

    for (size_t i = 0; i < (size_t) effect.numOutputs; ++i)
    {
        output.converters[i].lower (outputs[i], frames, oversampling);

        // One sample that is not finite would silence the rest of the host's mix for good.
        rendered[i] = out[i] + offset;
        copyFinite (outputs[i], rendered[i], frames, outputGain);
    }

    output.meter.process (rendered, 0, frames, sampleRate);
}

void VstPlugin::setParameter (int32_t index, float value)
{
    if (! closing && root != nullptr)
        setInternalParameter (index, value);
}

void VstPlugin::setParameterAutomated (int32_t index, float value)
{
    setParameter (index, value);
    if (canParameterBeAutomated (index))
        automate (index, value);
}

void VstPlugin::getParameterName (int32_t index, char* text)
{
    auto const name = parameters != nullptr ? parameters->getParameterName (index) : std::string();
    text[name.copy (text, maxNameLength)] = 0;
}

bool VstPlugin::beginEdit (int32_t index)
{
    if (root != nullptr)
        root->beginEdit (index);
    return AudioEffectX::beginEdit (index);
}

bool VstPlugin::endEdit (int32_t index)
{
    if (root != nullptr)
        root->endEdit (index);
    return AudioEffectX::endEdit (index);
}

int32_t VstPlugin::canDo (char const* text)
{
    auto const abilities = description->getCanDos();
    return std::find (abilities.begin(), abilities.end(), text) != abilities.end() ? 1 : 0;
}

// The first byte or two of a real state are not empty: they must not reset the sound.
bool VstPlugin::isEmptyChunk (std::string const& text) { return text.empty() || text == "{}" || text == emptyChunk; }

std::string VstPlugin::readChunk()
{
    return root != nullptr ? root->getState (description->useCompression()) : std::string();
}

int32_t VstPlugin::getChunk (void** data, bool)
{
    std::lock_guard const guard (stateMutex);

    // A host that saves right after restoring gets what it restored.
    chunk = parkedChunk ? *parkedChunk : readChunk();
    if (isEmptyChunk (chunk))
        chunk = emptyChunk;

    *data = chunk.data();
    return (int32_t) chunk.size();
}

std::string VstPlugin::chunkToText (void const* data, int32_t size)
{
    auto text =
        data != nullptr && size > 0 ? std::string (static_cast<char const*> (data), (size_t) size) : std::string();

    // Hosts may add a terminator; the last byte of a compressed state is part of its checksum, and may be 0 as well.
    if (! text.empty() && text.back() == '\0' && ! isCompressedState (text))
        text.pop_back();

    return text;
}

int32_t VstPlugin::setChunk (void const* data, int32_t size, bool)
{
    auto text = chunkToText (data, size);
    std::lock_guard const guard (stateMutex);

    if (events->getUiThreadChecker()->isUiThread())
    {
        parkedChunk.reset();
        return applyChunk (text);
    }

    parkedChunk = std::move (text);
    return 1;
}

void VstPlugin::applyPendingChunk()
{
    std::lock_guard const guard (stateMutex);
    if (auto const text = std::exchange (parkedChunk, std::nullopt))
        applyChunk (*text);
}

int VstPlugin::applyChunk (std::string const& text)
{
    if (isEmptyChunk (text))
        return onEmptyChunk() ? 1 : 0;
    return root != nullptr && root->setState (text) ? 1 : 0;
}

void VstPlugin::flushDisplayUpdate()
{
    if (displayUpdatePending.exchange (false))
        updateDisplay();
}

std::string VstPlugin::getApplicationSupportFolder() { return description->getFolder(); }

std::string VstPlugin::getApplicationSupportPath (std::string const& relativePath)
{
    auto folder = getApplicationSupportFolder();
    folder.erase (folder.find_last_not_of ('/') + 1);
    return folder + "/" + relativePath.substr (std::min (relativePath.find_first_not_of ('/'), relativePath.size()));
}

Configuration* VstPlugin::getConfiguration()
{
    if (configuration == nullptr)
    {
        auto const save = [this] (void*&)
        {
            configuration->saveIfChanged();
            return true;
        };

        configuration = std::make_unique<Configuration> (getApplicationSupportPath ("config.json"));
        configurationSaver = events->getMainTimer()->scheduleCall (save, configurationSavePeriodMs, "configuration");
    }

    return configuration.get();
}
} // namespace Ostrak
