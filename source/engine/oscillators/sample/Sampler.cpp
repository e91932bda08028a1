#include "engine/oscillators/sample/Sampler.h"

#include "engine/oscillators/sample/SampleLoopReader.h"
#include "engine/oscillators/sample/SampleStreamer.h"
#include "engine/sampler/SampleProviders.h"

namespace Vto::Sampler
{
class Engine::Voice : public OscVoice
{
public:
    explicit Voice (Engine* engine) : OscVoice (engine), owner (*engine) {}
    ~Voice() override { letGo(); }

    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override
    {
        OscVoice::noteOn (channel, key, velocity);
        letGo();

        if (auto const current = owner.published.read())
        {
            auto const& zones = (*current)->zones;
            auto const found =
                std::find_if (zones.begin(), zones.end(), [=] (auto& z) { return z.holds (key, velocity); });

            if (found != zones.end())
                take (**current, *found);
        }
    }

    void clearState() override { pitchDirty = true; }

    void detachFromParent() override
    {
        OscVoice::detachFromParent();
        letGo();
    }

    void updateFrequency (float keyNote) override
    {
        reader.setIncrement (noteFrequency (keyNote) * framesPerRootCycle / owner.getSampleRate());
    }

    [[gnu::flatten]] bool process (float**, float** out, int offset, int frames) override
    {
        if (zone == nullptr || frames <= 0)
            return true;

        Stereo const target = outputGains(), step = (target - gains) / (float) frames;
        Stereo gain = std::exchange (gains, target);
        float *left = out[0] + offset, *right = out[1] + offset;

        auto const output = [&] (int i, Stereo frame)
        {
            frame *= gain += step;

            if (fadeInRamp.remaining > 0)
            {
                frame *= fadeInRamp.value;
                fadeInRamp.next();
            }

            left[i] += frame[0];
            right[i] += frame[1];
        };

        if (zone->isStreamed() ? playStreamed (frames, output) : playFromMemory (frames, output))
            return true;

        letGo();
        return false;
    }

private:
    Stereo outputGains()
    {
        Stereo both;
        computeOutputGains (both[0], both[1]);
        return both * zone->gain;
    }

    void take (MultiSample& fromMap, Zone const& toPlay)
    {
        map = &fromMap;
        ++map->uses;
        zone = &toPlay;
        gains = outputGains();
        reader = {};
        framesPerRootCycle = (double) zone->metadata->sampleRate / getTuningScale().noteToFrequency (zone->rootNote);

        if (zone->isStreamed())
        {
            stream = SampleStreamerThread::get()->start (*map, *zone);
            return;
        }

        auto const* loop = zone->metadata->getPlayedLoop();
        source = { zone->data, loop != nullptr ? 0 : -1 };
        framesPerRootCycle *= source.data->speedFactor;
        reader.setSample (*source.data);

        if (loop != nullptr)
            reader.setLoop (loop->start, loop->start + loop->length - 1, loop->crossfade);
    }

    // The map holds the data for as long as it is used, so nothing is freed here.
    void letGo()
    {
        source = {};
        zone = nullptr;

        if (stream != nullptr)
            SampleStreamerThread::get()->end (std::exchange (stream, nullptr));
        if (map != nullptr)
            --std::exchange (map, nullptr)->uses;
    }

    template <class Output>
    bool playFromMemory (int frames, Output const& output)
    {
        auto const& sample = *zone->metadata;

        if (auto const* loop = sample.getLoop (source.loop))
            return reader.render (
                loop->type, owner.settings.equalPowerLoops ? SampleLoopReader::powerFade : SampleLoopReader::linearFade,
                frames, output);

        float const* data = source.data->samples.data();
        int64_t const channels = sample.channels;
        auto const frameAt = [=] (int64_t i) { return Stereo (data[i * channels], data[(i + 1) * channels - 1]); };

        playUpTo (sample.frames, frames, frameAt, output);
        return reader.position < sample.frames - 1;
    }

    /** Waits, silently, for frames that have not arrived. Without a stream there is only the head. */
    template <class Output>
    bool playStreamed (int frames, Output const& output)
    {
        int64_t const headLength = zone->headLength();
        int64_t const length = stream != nullptr ? zone->metadata->frames : headLength;
        int64_t const arrived = stream != nullptr ? stream->written.load() : headLength;

        auto const frameAt = [&] (int64_t i)
        {
            float const* frame = i < headLength ? &zone->head[(size_t) (2 * i)] : stream->frameAt (i);
            return Stereo (frame[0], frame[1]);
        };

        playUpTo (arrived, frames, frameAt, output);

        if (auto const played = (int64_t) reader.position; stream != nullptr && played >= headLength)
        {
            stream->consumed = played;

            if (arrived < length && arrived - played < stream->ringLength / 2)
                SampleStreamerThread::get()->wake();
        }

        return reader.position < (double) (length - 1);
    }

    /** Straight ahead, for as long as both frames around the position are among the available ones. */
    template <class FrameAt, class Output>
    void playUpTo (int64_t available, int frames, FrameAt const& frameAt, Output const& output)
    {
        for (int i = 0; i < frames && reader.position < (double) (available - 1); ++i)
        {
            auto const whole = (int64_t) reader.position;
            Stereo const here = frameAt (whole);
            output (i, here + (frameAt (whole + 1) - here) * (float) (reader.position - (double) whole));
            reader.position += reader.increment;
        }
    }

    Engine& owner;
    MultiSample* map = nullptr;
    Zone const* zone = nullptr;
    InMemoryDataSource source;
    SampleStream* stream = nullptr;
    SampleLoopReader reader; // its position and increment also serve samples without a loop
    double framesPerRootCycle = 0;
    Stereo gains; // at the end of the last block
};

Engine::Engine (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
    : VtoOsc (instrument, name, info)
{
    useSettings (settings);
}

// Streams outlive their voices by the moment that the thread needs to close them.
Engine::~Engine()
{
    voices.publish (nullptr);
    loadSample ({});

    for (auto const& map : retiredMaps)
        while (map->uses > 0)
            std::this_thread::sleep_for (std::chrono::milliseconds (1));
}

void Engine::loadSample (std::string const& path)
{
    std::lock_guard const guard (loading);
    samplePath = path;
    std::unique_ptr<MultiSample> map;

    if (! path.empty())
    {
        int const ringBits = project().description.getInt ("samplerVoiceStreamingBufferBits", 18);
        map = MultiSample::load (*this, path, SampleStreamerThread::ringLengthFor (ringBits));

        if (map == nullptr)
            return;
        if (std::any_of (map->zones.begin(), map->zones.end(), std::mem_fn (&Zone::isStreamed)))
            SampleStreamerThread::require().reserve ((size_t) getPolyphony(), ringBits);
    }

    published.publish (map != nullptr ? std::make_unique<MultiSample*> (map.get()) : nullptr);
    ++changeCounter;

    if (auto old = std::exchange (currentMap, std::move (map)))
        retiredMaps.push_back (std::move (old));
}

void Engine::runDeferredTask()
{
    if (std::unique_lock const guard (loading, std::try_to_lock); guard)
        retiredMaps.erase (
            std::remove_if (retiredMaps.begin(), retiredMaps.end(), [] (auto& map) { return map->uses == 0; }),
            retiredMaps.end());
}

size_t Engine::getNumMaps()
{
    std::lock_guard const guard (loading);
    return retiredMaps.size() + (currentMap != nullptr);
}

void Engine::getProgramState (picojson::value& out, bool full)
{
    VtoOsc::getProgramState (out, full);
    std::lock_guard const guard (loading);
    Ostrak::makeObject (out)["sample"] = picojson::value (samplePath);
}

bool Engine::setProgramState (picojson::value const& in, bool full)
{
    if (! VtoOsc::setProgramState (in, full))
        return false;

    std::lock_guard const guard (loading);
    samplePath = Ostrak::getMemberOr<std::string> (in, "sample", {});
    return true;
}

void Engine::finishLoading (int pass)
{
    if (std::lock_guard const guard (loading); pass == 0)
        loadSample (samplePath);

    VtoOsc::finishLoading (pass);
}

Ostrak::IVoiceManager* Engine::createVoiceManager() { return makeVoices<Voice> (this); }

Ostrak::SampleProvider* Engine::getWaveformProvider (int, int, int)
{
    return newRefreshedProvider (
        [this] (RawSampleProvider& provider)
        {
            std::lock_guard const guard (loading);

            if (currentMap == nullptr || currentMap->zones.empty())
                provider.show (nullptr);
            else
                provider.load (currentMap->zones[0].files, currentMap->zones[0].metadata);
        });
}
} // namespace Vto::Sampler

namespace Vto
{
VtoOsc* newSampler (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new Sampler::Engine (instrument, name, info);
}
} // namespace Vto
