// The plug-in base's voices: how they are made and replaced, how notes and audio reach them, and their own base.
#include "engine/plugins/Plugin.h"

#include <utility>

namespace Vto
{

std::unique_ptr<Ostrak::IVoiceManager> VtoPlugin::createPreparedVoices()
{
    std::unique_ptr<Ostrak::IVoiceManager> manager (createVoiceManager());

    if (manager != nullptr)
        manager->forEachVoice ([] (Ostrak::IVoice* voice) { static_cast<VtoVoice*> (voice)->prepare(); });

    return manager;
}

// The slow part comes before the hold, so that the sound stops for as short a time as can be.
void VtoPlugin::recreateVoiceManager()
{
    auto fresh = createPreparedVoices();
    RenderHold const hold (instrument);

    if (auto playing = voices.read(); playing && fresh != nullptr)
        fresh->takeOver (*playing);

    voices.publish (std::move (fresh));
}

void VtoPlugin::rebuildVoices (bool notify, bool startGlobal)
{
    auto fresh = createPreparedVoices();
    RenderHold const hold (instrument);
    voices.publish (std::move (fresh));
    followBypass (true);

    if (feedbackPlugin != nullptr)
        feedbackPlugin->rebuildVoices (notify, startGlobal);

    // A plug-in inside another gets its voices started by the voices of that one.
    if (startGlobal && parentPlugin == nullptr)
        startGlobalVoice();

    // Hosted effects once more: only now do they have a voice that links can end at.
    if (notify)
        for (auto* rebuilt = this; rebuilt != nullptr; rebuilt = rebuilt->feedbackPlugin)
            rebuilt->voicesRebuilt();
}

void VtoPlugin::rebuildRootVoices()
{
    auto* root = this;

    while (root->parentPlugin != nullptr)
        root = root->parentPlugin;

    RenderHold const hold (instrument);
    root->rebuildVoices (false, false);
    root->startGlobalVoice();

    // The links from modulators went with the old voices.
    for (auto* rebuilt = this; rebuilt != nullptr; rebuilt = rebuilt->parentPlugin)
        rebuilt->voicesRebuilt();
}

void VtoPlugin::startGlobalVoice()
{
    constexpr uint8_t noKey = 255;
    constexpr int8_t fullVelocity = 127;

    if (processingLevel == 0)
        return;

    RenderHold const hold (instrument);

    if (auto manager = voices.read(); manager && manager->getNumActiveVoices() == 0)
        if (auto* voice = manager->noteOn (noKey, fullVelocity, 0, nullptr))
            static_cast<VtoVoice*> (voice)->finishStart();
}

Ostrak::IVoice* VtoPlugin::startVoice (uint8_t key, int8_t velocity, uint8_t channel, Ostrak::IVoice* parent)
{
    auto manager = voices.read();
    return manager ? manager->noteOn (key, velocity, channel, parent) : nullptr;
}

void VtoPlugin::noteOn (uint8_t channel, uint8_t key, uint8_t velocity)
{
    if (auto manager = voices.read())
        manager->noteOn (key, (int8_t) velocity, channel, nullptr);
}

void VtoPlugin::noteOff (uint8_t channel, uint8_t key, uint8_t velocity)
{
    if (auto manager = voices.read())
        manager->noteOff (key, velocity, channel);
}

void VtoPlugin::allNotesOff (int channel)
{
    if (auto manager = voices.read())
        manager->allNotesOff (channel);
}

void VtoPlugin::pitchBend (uint8_t channel, float value)
{
    if (auto manager = voices.read())
        manager->pitchBend (channel, value);
}

void VtoPlugin::sustainPedal (uint8_t channel, bool down)
{
    if (auto manager = voices.read())
        manager->sustainPedal (channel, down);
}

void VtoPlugin::killAllVoices (bool markOnly)
{
    if (auto manager = voices.read())
        manager->killAllVoices (markOnly);
}

void VtoPlugin::suspend()
{
    if (auto manager = voices.read())
        manager->suspend();
}

void VtoPlugin::resume()
{
    if (auto manager = voices.read())
        manager->resume();
}

void VtoPlugin::setSampleRate (float rate)
{
    RenderHold const hold (instrument);
    forEachVoice ([rate] (VtoVoice& voice) { voice.setSampleRate (rate); });
}

void VtoPlugin::clearAllVoices()
{
    forEachVoice ([] (VtoVoice& voice) { voice.clear(); });
}

bool VtoPlugin::processRange (float** in, float** out, int offset, int frames)
{
    auto manager = voices.read();
    return manager && manager->process (in, out, offset, frames);
}

bool VtoPlugin::processReplacingRange (float** in, float** out, int offset, int frames)
{
    auto manager = voices.read();
    return manager && manager->processReplacing (in, out, offset, frames);
}

[[gnu::flatten]] void VtoPlugin::tickVoices()
{
    auto manager = voices.read();

    if (! manager)
        return;

    if (voicesWereLinked)
        for (auto* voice : manager->getActiveVoices())
            static_cast<VtoVoice*> (voice)->gatherLinks();

    manager->controlTick();
}

int64_t VtoPlugin::getFrame() const { return instrument->frame + VtoVoice::pieceFrame; }

std::optional<VstTimeInfo> VtoPlugin::getPresentHostTime() const
{
    auto time = getHostTime();

    if (! time || (time->flags & kVstTransportPlaying) == 0)
        return time;

    double const seconds = (double) (getFrame() - instrument->hostFrame) / getSampleRate();
    time->samplePosition += seconds * time->sampleRate; // the host's, as the engine may oversample
    time->ppqPos += seconds * getTempo() / 60;

    // A song position is a sum of fractions, and may lie a hair before the bar that it has reached.
    constexpr double hair = 1e-6;
    double const bar = 4.0 * time->timeSigNumerator / time->timeSigDenominator;

    if (double const bars = std::floor ((time->ppqPos - time->barStartPos) / bar + hair);
        bars > 0 && std::isfinite (bars * bar))
        time->barStartPos += bars * bar;

    return time;
}

// The voice

VtoPlugin::VtoVoice::VtoVoice (VtoPlugin* plugin)
    : IVoiceWithFadeout (plugin), ModulationTarget ((size_t) plugin->getNumParameters())
{
}

void VtoPlugin::VtoVoice::start()
{
    // All values first: the reaction to one parameter may read the others.
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = plugin->getParameter ((int) i);

    IVoiceWithFadeout::start();
    startFeedbackVoice();
    announceParameters (true);

    if (isNewest())
        getPlugin()->showUnmodulatedValues();

    clear();
}

void VtoPlugin::VtoVoice::clear()
{
    clearState();
    firstFrame = getPlugin()->getFrame();
    hasNews = false;
}

void VtoPlugin::VtoVoice::takeNews()
{
    VtoVoice::applyModulation();

    if (std::exchange (hasNews, false))
        settle();
}

void VtoPlugin::VtoVoice::setSampleRate (float)
{
    prepare();
    clearState();
    announceParameters (false);
    clear();
}

void VtoPlugin::VtoVoice::announceParameters (bool starts)
{
    for (size_t i = 0; i < values.size(); ++i)
        if (auto const* row = starts ? nullptr : getPlugin()->findRow ((int) i); row == nullptr || ! row->acts)
            handleParameterChange ((int) i, values[i]);
}

void VtoPlugin::VtoVoice::finishStart()
{
    VtoVoice::applyModulation();

    if ((modulated[0] | modulated[1]) != 0)
        clear();

    if (feedbackVoice != nullptr)
        feedbackVoice->finishStart();
}

void VtoPlugin::VtoVoice::addLink (Ostrak::ModulationLink* link)
{
    getPlugin()->voicesWereLinked = true;
    ModulationTarget::addLink (link);
}

void VtoPlugin::VtoVoice::detachFromParent()
{
    removeAllLinks();
    IVoiceWithFadeout::detachFromParent();
    releaseFeedbackVoice();
}

void VtoPlugin::VtoVoice::childDetached (IVoice* child)
{
    if (child == feedbackVoice)
        feedbackVoice = nullptr;
}

void VtoPlugin::VtoVoice::bypassChanged (bool complete)
{
    if (complete && feedbackVoice != nullptr)
        feedbackVoice->forgetSound();
}

void VtoPlugin::VtoVoice::forgetSound()
{
    clear();

    if (feedbackVoice != nullptr)
        feedbackVoice->forgetSound();
}

bool VtoPlugin::VtoVoice::crossfade (float** in, float** out, int frames, float passing)
{
    constexpr int mostAtOnce = 32;

    auto& effect = *getPlugin();
    auto const& bypass = effect.bypassed;
    bool const listens = effect.processesWhenBypassed(); // and must not miss any of its input
    effect.followBypass();

    // Beyond the end of its fade it would go on to wherever the host ends the piece.
    int const running = bypass.getRunningFrames (effect.getFrame(), frames);
    float fed[2][mostAtOnce];
    float* channels[] { fed[0], fed[1] };

    for (int done = 0, count; done < running; done += count)
    {
        ScopedValue const position (pieceFrame, pieceFrame + done);
        int64_t const first = effect.getFrame();
        count = std::min (running - done, mostAtOnce);

        for (int c = 0; c < 2; ++c)
            for (int i = 0; i < count; ++i)
                fed[c][i] = in[c][done + i] * (listens ? 1 : bypass.inputGainAt (first + i));

        process (channels, channels, 0, count);

        for (int c = 0; c < 2; ++c)
            for (int i = 0; i < count; ++i)
                out[c][done + i] = mix (in[c][done + i] * passing, fed[c][i], bypass.heardAt (first + i));
    }

    if (listens && running < frames)
    {
        ScopedValue const position (pieceFrame, pieceFrame + running);
        float* rest[] { in[0] + running, in[1] + running };
        renderBypassed (rest, 0, frames - running);
    }

    for (int c = 0; c < 2; ++c)
        for (int i = running; i < frames; ++i)
            out[c][i] = in[c][i] * passing;

    return true;
}

VtoPlugin::VtoVoice* VtoPlugin::VtoVoice::findVoiceOfPlugin (uint64_t serial)
{
    if (plugin->serialNumber == serial)
        return this;

    return feedbackVoice != nullptr ? feedbackVoice->findVoiceOfPlugin (serial) : nullptr;
}

void VtoPlugin::VtoVoice::startFeedbackVoice()
{
    releaseFeedbackVoice();

    if (auto* effect = getPlugin()->feedbackPlugin)
        feedbackVoice = static_cast<VtoVoice*> (effect->startVoice (key, velocity, channel, this));
}

void VtoPlugin::VtoVoice::releaseFeedbackVoice()
{
    if (auto* voice = std::exchange (feedbackVoice, nullptr))
        voice->removeFromManager();
}

void VtoPlugin::VtoVoice::processFeedback (Stereo& frame, int position)
{
    if (feedbackVoice == nullptr)
        return;

    ScopedValue const atFrame (pieceFrame, pieceFrame + position);
    float* channels[] { &frame[0], &frame[1] };
    feedbackVoice->play (channels, channels, 1);
}

} // namespace Vto
