/*
 * Turns notes into sound from a map of samples, and lets the map be replaced while notes sound.
 * loadSample() builds a map and publishes a pointer to it; a voice takes that pointer in noteOn()
 * and counts as a use of the map until letGo(). A replaced map is retired, and runDeferredTask()
 * deletes it once its uses are down to zero. Each voice has two sounds, which process() adds up: a
 * legato leap out of the zone swaps them and crossfades from one to the other.
 */
#include "engine/oscillators/sample/Sampler.h"

#include "engine/oscillators/sample/ZonePlayer.h"
#include "engine/sampler/SampleProviders.h"

namespace Vto::Sampler
{
/** True legato moves a voice from key to key. When it leaves its zone, the sample of the new key takes over. */
class Engine::Voice : public OscVoice
{
public:
    explicit Voice (Engine* engine) : OscVoice (engine), owner (*engine) {}
    ~Voice() override { letGo(); }

    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override
    {
        OscVoice::noteOn (channel, key, velocity);
        letGo();

        // `current` is the published pointer here, not the member of that name. The use is counted
        // while it is held, because a retired map without uses may be deleted.
        if (auto const current = owner.published.read())
        {
            map = *current;
            ++map->uses;
            startZoneOfKey();
        }
    }

    void setNote (uint8_t key, uint8_t velocity, bool restored) override
    {
        OscVoice::setNote (key, velocity, restored);
        // Only noted here; process() acts on it once the previous sound is silent.
        hasLeapt = true;
    }

    void clearState() override { pitchDirty = true; }

    void detachFromParent() override
    {
        OscVoice::detachFromParent();
        letGo();
    }

    // The sample that a leap has left fades out at its old pitch.
    void updateFrequency (float keyNote) override
    {
        // Kept for startZoneOfKey(), which must give a newly started player its pitch.
        hz = noteFrequency (keyNote);
        current->player.setPitch (hz, owner.getSampleRate());
    }

    [[gnu::flatten]] bool process (float**, float** out, int offset, int frames) override
    {
        if (hasLeapt && previous->player.getZone() == nullptr)
            followLeap();

        bool goesOn = true;

        outputGains().forEachStretch (frames,
                                      [&] (int first, int count, Stereo gain, Stereo step)
                                      {
                                          float* to[] { out[0] + offset + first, out[1] + offset + first };

                                          // The end of the previous sound does not end the voice.
                                          // A false from the current one has to stick across
                                          // stretches, since its player is then stopped and add()
                                          // answers true for it.
                                          for (auto* sound : { previous, current })
                                              goesOn &= add (*sound, to, count, gain, step) || sound == previous;

                                          // Moved on once for both sounds, which each run through
                                          // a copy of it in add().
                                          fadeInRamp.advance (count);
                                      });

        // The takeover is complete. Stopping the player gives back its stream and lets the next
        // leap go ahead.
        if (previous->share.value == 0)
            previous->player.stop();
        if (! goesOn)
            letGo();

        return goesOn;
    }

private:
    static constexpr float takeoverSeconds = 0.005f;

    struct Sound
    {
        ZonePlayer player;
        LinearRamp share; // moves while one sample takes over from another
    };

    void startZoneOfKey()
    {
        auto const& zones = map->zones;
        auto const found =
            std::find_if (zones.begin(), zones.end(), [this] (auto& zone) { return zone.holds (key, velocity); });

        hasLeapt = false;
        current->share = { 1, 0, 1 };

        // The player is already stopped at this point, so a key without a zone is silent. The
        // voice goes on all the same, and a later leap may find a zone.
        if (found == zones.end())
            return;

        current->player.start (*map, *found, getTuningScale().noteToFrequency (found->rootNote),
                               owner.instrument->rendersOffline);
        // Has to follow start(), which resets the reader and works out the frames per root cycle.
        // For a streamed sample with a root of 440 Hz, at the output's own rate, 880 Hz gives an
        // increment of 2.
        current->player.setPitch (hz, owner.getSampleRate());
    }

    // A leap that comes while another is still heard waits for its turn.
    void followLeap()
    {
        hasLeapt = false;
        auto const* zone = current->player.getZone();

        // Only the key range counts, not the velocity: in a zone from 48 to 59, a leap from 50 to
        // 57 plays on, and one to 60 starts anew.
        if (map == nullptr || (zone != nullptr && key >= zone->lowKey && key <= zone->highKey))
            return;

        int const frames = (int) (takeoverSeconds * owner.getSampleRate());
        // Swapped first, because startZoneOfKey() works on `current`. It also sets a full share,
        // so the ramp from silence is set up after it.
        std::swap (current, previous);
        startZoneOfKey();
        current->share = {};
        current->share.start (1, frames);
        previous->share.start (0, frames);
    }

    /** False when the sample has ended. */
    bool add (Sound& sound, float** out, int frames, Stereo gain, Stereo step)
    {
        auto const* zone = sound.player.getZone();

        if (zone == nullptr)
            return true;

        gain *= zone->gain;
        step *= zone->gain;

        // Copied before the advance below, so that rendering begins at the share this stretch
        // starts with.
        LinearRamp fadeIn = fadeInRamp, share = sound.share;
        bool const isFading = fadeIn.remaining > 0 || share.remaining > 0 || share.value != 1;
        sound.share.advance (frames);

        auto const loopFade =
            owner.settings.equalPowerLoops ? SampleLoopReader::powerFade : SampleLoopReader::linearFade;

        auto const render = [&] (auto gainAt)
        {
            return sound.player.render (frames, loopFade, owner.instrument->rendersOffline,
                                        [&, left = out[0], right = out[1]] (int i, Stereo frame)
                                        {
                                            frame *= gainAt (i);
                                            left[i] += frame[0];
                                            right[i] += frame[1];
                                        });
        };

        // At rest the gain is a constant to the compiler, and saves a tenth.
        auto const steady = [=] (int) { return gain; };
        // The first frame is already one step in, and the last reaches gain + step * frames.
        auto const moving = [=] (int i) { return gain + step * (float) (i + 1); };
        auto const fading = [&] (int i)
        {
            // Each call moves both ramps, so this must be called once per frame and in order,
            // whereas the other two depend on i at most.
            float const now = fadeIn.value * share.next();
            fadeIn.next();
            return moving (i) * now;
        };

        bool const moves = step[0] != 0 || step[1] != 0;
        return isFading ? render (fading) : moves ? render (moving) : render (steady);
    }

    // The map holds the data for as long as it is used, so nothing is freed here.
    void letGo()
    {
        // Players point into the map's zones, so they stop before the use is given up. A stream
        // holds a use of its own until the thread has closed it.
        for (auto& sound : sounds)
            sound.player.stop();

        if (map != nullptr)
            --std::exchange (map, nullptr)->uses;
    }

    Engine& owner;
    // Not null exactly while this voice counts as a use.
    MultiSample* map = nullptr;
    Sound sounds[2], *current = &sounds[0], *previous = &sounds[1];
    float hz = 0;
    bool hasLeapt = false;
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
    // An empty path moves the current map to the retired ones, so that the loop below waits for it
    // too.
    loadSample ({});

    if (numStreams > 0)
        SampleStreamerThread::require().release (numStreams);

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
        // 18 bits are 262144 bytes, or 32768 stereo frames, about 0.74 seconds at 44100 Hz.
        int const ringBits = project().description.getInt ("samplerVoiceStreamingBufferBits", 18);
        map = MultiSample::load (*this, path, SampleStreamerThread::ringLengthFor (ringBits));

        if (map == nullptr)
            return;
        if (numStreams == 0 && std::any_of (map->zones.begin(), map->zones.end(), std::mem_fn (&Zone::isStreamed)))
        {
            // One for each voice, also for those that fade out, and some that the thread has yet to close.
            numStreams = (size_t) (getMaxVoices() + getPolyphony());
            // Done before the map is published, because ZonePlayer::start() relies on the thread
            // being there as soon as a note meets a streamed zone.
            SampleStreamerThread::require().reserve (numStreams, ringBits);
        }
    }

    // The map stays at its address when its owner is moved below, so the published pointer remains
    // valid. New notes get the new map before the old one is retired.
    published.publish (map != nullptr ? std::make_unique<MultiSample*> (map.get()) : nullptr);
    ++changeCounter;

    if (auto old = std::exchange (currentMap, std::move (map)))
        retiredMaps.push_back (std::move (old));
}

void Engine::runDeferredTask()
{
    // While a load holds the lock this does nothing, and the retired maps are left for another
    // call.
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

    // Only the path is stored here; finishLoading() loads the sample in pass 0.
    std::lock_guard const guard (loading);
    samplePath = Ostrak::getMemberOr<std::string> (in, "sample", {});
    return true;
}

void Engine::finishLoading (int pass)
{
    // loadSample() locks again, which the recursive mutex allows, and assigns the path to itself,
    // which changes nothing.
    if (std::lock_guard const guard (loading); pass == 0)
        loadSample (samplePath);

    VtoOsc::finishLoading (pass);
}

Ostrak::IVoiceManager* Engine::createVoiceManager() { return makeVoices<Voice> (this); }

Ostrak::SampleProvider* Engine::getWaveformProvider (int, int, int)
{
    // Looks up the map whenever it is called, under the lock, and shows only the first zone.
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
