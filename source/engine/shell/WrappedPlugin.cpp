/*
 * Drives the engine on behalf of a plug-in wrapper and answers the questions the engine sends
 * back. Most calls go straight down; MIDI events are collected first and handed over together when
 * the next block is processed. The engine's own requests come up through one static callback,
 * which finds the object in the effect's user field and asks the host, or gives fixed answers when
 * there is none. While the engine has no instrument, audio is passed through and instrument
 * settings are ignored.
 */
#include "engine/shell/WrappedPlugin.h"

#include "engine/content/ContentFiles.h"

#include <algorithm>
#include <cmath>

namespace Vto
{
namespace
{
constexpr int numWrapperChannels = 2, protocolVersion = 2400, blockSizeWithoutHost = 64;
}

std::unique_ptr<PluginInterface> PluginInterface::create (HostInterface* host, std::string const& contentFolder,
                                                          std::string const& archiveName)
{
    return std::make_unique<WrappedPlugin> (host, contentFolder, archiveName);
}

// Only a query: what is wrong with the content is told by the engine that opens it.
std::string loadPluginDescription (std::string const& archive)
{
    // Unreadable content, a faulty description and an exception all end as an empty text, so the
    // caller learns only that there is no usable description.
    try
    {
        Ostrak::PluginDescription description;
        auto const files = newFileSystem (archive);
        return files != nullptr && readDescription (description, *files, archive).empty()
                   ? Ostrak::toJsonText (description.json)
                   : "";
    }
    catch (std::exception const&)
    {
        return {};
    }
}

WrappedPlugin::WrappedPlugin (HostInterface* host, std::string const& contentFolder, std::string const& archiveName)
    : content (contentFolder, archiveName), host (host)
{
    // The list points into this object's own records and is linked just once, so the object must
    // not be copied or moved.
    for (size_t i = 0; i < midiRecords.size(); ++i)
        midi.events[i] = &midiRecords[i];

    // The wrapper hands over a stereo pair, whatever the description claims.
    auto& effect = *engine.getAeffect();
    effect.numInputs = std::min (effect.numInputs, numWrapperChannels);
    effect.numOutputs = std::min (effect.numOutputs, numWrapperChannels);
    // Has to come before open: until user is set, hostCallback answers 0 to whatever the engine
    // asks.
    effect.user = this;

    engine.open();
}

// Rate and block size change only between suspend and resume, so the engine starts again with both
// new values in place.
void WrappedPlugin::prepare (double sampleRate, int maximumBlockSize)
{
    engine.suspend();
    engine.setSampleRate ((float) sampleRate);
    engine.setBlockSize (maximumBlockSize);
    engine.resume();
}

// Returns whether there is room for another event, not whether this one was stored. The event that
// takes the last slot is kept and already gives false; later ones are dropped until process
// empties the list.
bool WrappedPlugin::addMidiEvent (uint8_t const* bytes, int length, int sampleOffset)
{
    if ((size_t) midi.numEvents < midiRecords.size())
    {
        auto& record = midiRecords[(size_t) midi.numEvents++];
        Ostrak::initVstMidiEvent (record, bytes, length);
        record.deltaFrames = sampleOffset;
        record.flags = 0;
    }

    return (size_t) midi.numEvents < midiRecords.size();
}

void WrappedPlugin::automate (int index, float value, int sampleOffset)
{
    // The engine counts in oversampled frames: offset 10 at fourfold oversampling becomes 40.
    if (engine.instrument != nullptr)
        engine.router.automate (index, value, sampleOffset * engine.oversampling);
}

void WrappedPlugin::process (float** in, float** out, int frames)
{
    if (engine.instrument != nullptr)
    {
        // Events go in ahead of the audio, since their offsets count from the start of this same
        // block.
        engine.processEvents (&midi);
        engine.processReplacing (in, out, frames);
    }
    else if (in != nullptr)
    {
        // Broken content must not silence the track.
        for (int channel = 0; channel < numWrapperChannels; ++channel)
            if (in[channel] != out[channel])
                std::copy_n (in[channel], frames, out[channel]);
    }

    // Done without an instrument too, or events sent to broken content would fill the list.
    midi.numEvents = 0;
}

void WrappedPlugin::setOffline (bool isOffline)
{
    if (engine.instrument != nullptr && engine.instrument->rendersOffline != isOffline)
        engine.instrument->rendersOffline = isOffline;
}

void WrappedPlugin::idle()
{
    if (engine.isSuspended())
        return;

    engine.idle();
    displays.update();
}

// The oversampling is divided out first: a processing rate of 192000 at factor 4 gives 48000, so
// 96000 tail samples last 2 seconds.
double WrappedPlugin::getTailSeconds()
{
    double const rate = engine.processingRate / (float) engine.oversampling;
    return engine.getTailSamples() / rate;
}

void WrappedPlugin::setBendUp (int semitones)
{
    if (engine.instrument != nullptr)
        engine.instrument->setBendUp (semitones);
}

void WrappedPlugin::setBendDown (int semitones)
{
    if (engine.instrument != nullptr)
        engine.instrument->setBendDown (semitones);
}

void WrappedPlugin::setBendLocked (bool locked)
{
    if (engine.instrument != nullptr)
        engine.instrument->setBendLocked (locked);
}

// Values and curves share one index range, values first: with 5 values, index 7 means curve 2.
int WrappedPlugin::getDisplayValueStamp (int index)
{
    return index < getNumDisplayValues() ? valueAt (index).stamp : curveAt (index - getNumDisplayValues()).stamp;
}

std::string WrappedPlugin::getDisplayValueText (int index)
{
    auto const& entry = valueAt (index);
    return entry.text ? entry.text (entry.value) : std::string();
}

intptr_t WrappedPlugin::hostCallback (AEffect* effect, int32_t opcode, int32_t index, intptr_t, void* data,
                                      float option)
{
    auto* const self = static_cast<WrappedPlugin*> (effect->user);
    if (self == nullptr)
        return 0; // the shell is still being constructed

    return self->host != nullptr ? self->askHost (opcode, index, data, option) : self->answerWithoutHost (opcode);
}

// Only sample rate and block size return from the switch. All other requests end in
// answerWithoutHost, which for audioMasterGetTime gives the address of the time just filled in.
intptr_t WrappedPlugin::askHost (int32_t opcode, int32_t index, void* data, float option)
{
    switch (opcode)
    {
        case audioMasterGetSampleRate: return host->getSampleRate();
        case audioMasterGetBlockSize: return host->getBlockSize();
        case audioMasterGetTime: readHostTime(); break;
        case audioMasterAutomate: host->parameterAutomated (index, option); break;
        case audioMasterUpdateDisplay: host->updateDisplay(); break;

        case audioMasterProcessEvents:
        {
            auto const& list = *static_cast<VstEvents const*> (data);
            for (int i = 0; i < list.numEvents; ++i)
                host->midiOut (list.events[i]->midiData, list.events[i]->deltaFrames);
            break;
        }

        default: break;
    }

    return answerWithoutHost (opcode);
}

intptr_t WrappedPlugin::answerWithoutHost (int32_t opcode)
{
    switch (opcode)
    {
        case audioMasterVersion: return protocolVersion;
        case audioMasterGetSampleRate: return (intptr_t) EngineVst::defaultSampleRate;
        case audioMasterGetBlockSize: return blockSizeWithoutHost;
        case audioMasterGetTime: return reinterpret_cast<intptr_t> (&time);
        default: return 1;
    }
}

void WrappedPlugin::readHostTime()
{
    time.sampleRate = host->getSampleRate();
    time.samplePosition = host->getTimeInSamples();
    time.ppqPos = host->getPpqPosition();
    time.barStartPos = host->getPpqPositionOfLastBarStart();
    host->getTimeSignature (time.timeSigNumerator, time.timeSigDenominator);

    // A tempo of 0 would make every synced time infinite; the last real one stays.
    if (float const tempo = host->getTempo(); std::isnormal (tempo) && tempo > 0)
        time.tempo = tempo;

    // Assigned rather than added to, so that no playing or changed mark survives from the last
    // request.
    time.flags = kVstTimeSigValid | kVstTempoValid;
    if (host->hasPpqPosition())
        time.flags |= kVstPpqPosValid | kVstBarsValid;
    if (host->isPlaying())
        time.flags |= kVstTransportPlaying;
    if (host->takeStop())
        time.flags |= kVstTransportChanged;
}
} // namespace Vto
