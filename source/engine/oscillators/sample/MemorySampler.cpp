// Plays one sample from memory at the pitch of each note, with a loop that parameters can move.

#include "engine/dsp/Pitch.h"
#include "engine/oscillators/sample/SampleLoopReader.h"
#include "engine/plugins/Oscillator.h"
#include "engine/sampler/ContentSamples.h"
#include "engine/sampler/SampleProviders.h"

namespace Vto
{
namespace
{
// "Loop Start" stops this far before the sample's end, and "Loop End" begins nearly as far behind its start.
constexpr int loopMargin = 64, earliestLoopEnd = 62, shortestLoop = 8;

enum PitchMode : int64_t
{
    detectPitch,
    pitchOfFile,
    pitchOfLastSample
};

struct MemorySamplerSettings : Settings
{
    bool octaveSamples = false, sampleParameterSelection = false, applyLoopPointsFromSample = false;
    bool hasCustomBaseKey = true, replaceCustomBaseKeyWhenLoadingSamples = true;
    bool dragToImportSamples = true;                         // only saved
    int64_t noteOffFadeMs = 0, pitchDetection = detectPitch; // the latter for samples that the parameter selects
    float levelSmoothingTimeMs = 0;

    MemorySamplerSettings()
    {
        add ("octaveSamples", octaveSamples);
        add ("noteOffFadeMs", noteOffFadeMs);
        add ("pitchDetection", pitchDetection);
        add ("sampleParameterSelection", sampleParameterSelection);
        add ("hasCustomBaseKey", hasCustomBaseKey);
        add ("replaceCustomBaseKeyWhenLoadingSamples", replaceCustomBaseKeyWhenLoadingSamples);
        add ("applyLoopPointsFromSample", applyLoopPointsFromSample);
        add ("dragToImportSamples", dragToImportSamples);
        add ("levelSmoothingTimeMs", levelSmoothingTimeMs);
    }
};

/** A sample and its copies in higher octaves, with their roots as they were when it was loaded. */
struct SampleList
{
    struct Entry
    {
        std::shared_ptr<InMemorySampleData> data;
        int rootKey, fineTune;
    };

    void append (std::shared_ptr<InMemorySampleData> const& data)
    {
        entries.push_back ({ data, data->metadata->rootKey, data->metadata->fineTune });
    }

    void appendOctaves()
    {
        constexpr int shortestToHalve = 1025, highestRootToShift = 114;

        while (entries.back().data->metadata->frames >= shortestToHalve && entries.back().rootKey <= highestRootToShift)
            append (entries.back().data->octaveShift());
    }

    /** The highest entry whose root lies below the key. */
    Entry const& entryFor (int key) const
    {
        auto const isBelow = [key] (Entry const& entry) { return entry.rootKey < key; };
        return *(std::find_if_not (entries.begin() + 1, entries.end(), isBelow) - 1);
    }

    SampleMetaData const& original() const { return *entries[0].data->metadata; }

    std::vector<Entry> entries; // never empty
    uint32_t serial = 0;        // from 1
};

LoopDefinition const* firstLoopOf (SampleMetaData const& sample)
{
    auto const* loop = sample.getLoop (0);
    return loop != nullptr && loop->length > 0 ? loop : nullptr;
}

/** How far a loop point has moved from its earliest frame. */
int loopPointAt (float v, int frames) { return (int) (v * (float) (frames - loopMargin)); }

void detectRootKey (InMemorySampleData& data)
{
    auto& sample = *data.metadata;
    std::vector<float> mono ((size_t) sample.frames);
    auto const channels = (size_t) sample.channels;

    for (size_t i = 0; i < mono.size(); ++i)
        mono[i] = (data.samples[i * channels] + data.samples[i * channels + channels - 1]) * 0.5f;

    PitchDetector detector;
    detector.prepare (sample.frames);

    if (float const hz = detector.detect (mono.data(), sample.frames, (float) sample.sampleRate); hz > 0)
    {
        float const note = Ostrak::defaultTuningScale().frequencyToNote (hz);
        sample.setRoot ((int) note, (int) ((note - std::trunc (note)) * 100));
    }
}

class MemorySampler : public VtoOsc, public Ostrak::ISampleDataProviderInterface, public PlaysFiles
{
public:
    enum
    {
        sub = firstOwnParameter,
        playStartRange,
        playStart,
        loopStart,
        loopEnd,
        loopLocked, // this and zeroCrossing are for an editor; voices do not read them
        loopMode,
        reverse,
        zeroCrossing,
        loopCrossfade,
        sampleSelect
    };

    MemorySampler (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info)
    {
        useSettings (settings);
        addParameter (sub, "Sub", 0, choiceText ({ "0", "-1", "-2", "-3" }));
        addParameter (playStartRange, "Play Start Range", 0.5f);
        addParameter (playStart, "Play Start");
        addLoopPoint (loopStart, "Loop Start", 0);
        addLoopPoint (loopEnd, "Loop End", 1);
        addParameter (loopLocked, "Loop Locked", 0, Ostrak::formatOnOff);
        addParameter (loopMode, "Loop Mode", 1, choiceText ({ "Forward", "PingPong", "OFF" }));
        addParameter (reverse, "Reverse", 0, Ostrak::formatOnOff);
        addParameter (zeroCrossing, "Zero Crossing", 0, Ostrak::formatOnOff);
        addParameter (loopCrossfade, "Loop Crossfade", 0,
                      [] (float v) { return std::to_string (choose (v, 101)) + "%"; });
        addParameter (sampleSelect, "Sample", 0,
                      [this] (float v)
                      { return settings.sampleParameterSelection ? contentDisplayName (sampleAt (v)) : ""; });
    }

    void setParameter (int index, float value) override
    {
        VtoOsc::setParameter (index, value);

        if (index != sampleSelect || ! settings.sampleParameterSelection)
            return;

        selectionPending = true;

        if (mayLoadAtOnce (*this))
            runDeferredTask();
    }

    void runDeferredTask() override
    {
        if (! selectionPending)
            return;

        std::lock_guard const guard (loading);

        if (! selectionPending.exchange (false))
            return;

        // Content without samples has nothing to select, and the remembered path stays.
        auto const path = sampleAt (getParameter (sampleSelect));

        if (! path.empty() && loadSample (path, settings.pitchDetection) && settings.applyLoopPointsFromSample)
            applyLoopPoints (samples.read()->original());
    }

    void getProgramState (picojson::value& out, bool full) override
    {
        VtoOsc::getProgramState (out, full);
        std::lock_guard const guard (loading);

        // The path of a sample that is only missing is kept, also while an older one plays.
        auto const list = samples.read();
        bool const isMissing = ! list || (samplePath != loadedPath && hasExtension (samplePath, ".vtos"));

        auto& members = Ostrak::makeObject (out);
        members["sample"] = picojson::value (isMissing ? samplePath : list->original().getReferencePath (true));
        members["basekey"] = picojson::value ((int64_t) baseKey);
        members["finetune"] = picojson::value ((int64_t) fineTune);
    }

    bool setProgramState (picojson::value const& in, bool full) override
    {
        std::lock_guard const guard (loading);

        if (! VtoOsc::setProgramState (in, full))
            return false;

        if (instrument->applyingState) // on whichever thread: the saved path comes last
            runDeferredTask();

        samplePath = Ostrak::getMemberOr<std::string> (in, "sample", {});
        baseKey = std::clamp (Ostrak::getMemberOr (in, "basekey", 60), -farthestRootKey, farthestRootKey);
        fineTune = Ostrak::getMemberOr (in, "finetune", 0);
        return true;
    }

    void finishLoading (int pass) override
    {
        if (std::lock_guard const guard (loading); pass == 0)
            loadSample (samplePath, pitchOfFile);

        VtoOsc::finishLoading (pass);
    }

    std::string findFileProblem (std::string const& path) override
    {
        return findSampleProblem (*this, path, R"(".vtos")");
    }

    Ostrak::SampleProvider* getWaveformProvider (int, int, int) override
    {
        return newRefreshedProvider (
            [this] (RawSampleProvider& provider)
            {
                if (auto const list = samples.read())
                    provider.show (list->entries[0].data);
            });
    }

    std::string getWaveformName (int) override { return getProgramName(); }
    bool hasPlayPosition() override { return true; }
    float getPlayPosition() override { return playPosition.load (std::memory_order_relaxed); }

    class Voice;
    Ostrak::IVoiceManager* createVoiceManager() override;

private:
    void addLoopPoint (int index, std::string const& name, float defaultValue)
    {
        int const earliest = index == loopEnd ? earliestLoopEnd : 0;

        auto const text = [=] (float v) -> std::string
        {
            auto const list = samples.read();
            if (! list)
                return {};
            if (! settings.applyLoopPointsFromSample)
                return std::to_string (earliest + loopPointAt (v, list->original().frames));

            auto const* loop = firstLoopOf (list->original());
            return std::to_string (loop == nullptr ? 0 : loop->start + (index == loopEnd ? loop->length : 0));
        };

        addParameter (index, name, defaultValue, text).range = [=]
        {
            auto const list = samples.read();
            return std::pair ((float) earliest, (float) ((list ? list->original().frames : 0) - loopMargin + earliest));
        };
    }

    std::string sampleAt (float v) const
    {
        auto const* content = project().getMainExpansion();

        if (content == nullptr || content->samples.empty())
            return {};

        return content->samples[(size_t) choose (v, (int) content->samples.size())];
    }

    /** When it fails, the old sample plays on. */
    bool loadSample (std::string const& path, int64_t pitchMode)
    {
        samplePath = path;

        auto const file = hasExtension (path, ".vtos") ? findInContent (*this, path) : FileInContent {};
        auto const data = InMemorySampleDataRegistry::get (file.getMetaData(), file.getFiles());

        if (data == nullptr)
            return false;

        if (pitchMode == detectPitch)
            detectRootKey (*data);
        else if (auto const last = samples.read(); last && pitchMode == pitchOfLastSample)
            data->metadata->setRoot (last->entries[0].rootKey, last->entries[0].fineTune);

        auto list = std::make_unique<SampleList>();
        list->serial = samples.generation() + 1;
        list->append (data);

        if (settings.octaveSamples)
            list->appendOctaves();

        if (settings.replaceCustomBaseKeyWhenLoadingSamples)
        {
            baseKey = list->entries[0].rootKey;
            fineTune = list->entries[0].fineTune;
        }

        samples.publish (std::move (list));
        loadedPath = path;
        ++changeCounter;
        return true;
    }

    void applyLoopPoints (SampleMetaData const& sample)
    {
        setParameter (loopMode, 1);

        if (auto const* loop = firstLoopOf (sample))
        {
            auto const span = (float) (sample.frames - loopMargin);
            setParameter (loopStart, span > 0 ? (float) loop->start / span : 0);
            setParameter (loopEnd, span > 0 ? (float) (loop->start + loop->length - earliestLoopEnd) / span : 1);
            setParameter (loopMode, (float) loop->type * 0.5f);
            setParameter (loopCrossfade, 2 * (float) loop->crossfade / (float) loop->length);
        }
    }

    MemorySamplerSettings settings;
    Guarded<SampleList> samples;
    std::recursive_mutex loading;       // hosts restore states on threads of their choice
    std::string samplePath, loadedPath; // last asked for; last found
    std::atomic<int> baseKey { 64 }, fineTune { 0 };
    std::atomic<bool> selectionPending { false };
    std::atomic<float> playPosition { 0 }; // of the oldest voice, from 0 to 1
};

/** Its reader points into the list, and is used only after the list's serial has shown it to be the same one. */
class MemorySampler::Voice : public OscVoice
{
public:
    explicit Voice (MemorySampler* o) : OscVoice (o), owner (*o), settings (o->settings) {}

    void handleParameterChange (int index, float value) override
    {
        bool const followsLoopPoints = ! settings.applyLoopPointsFromSample;

        switch (index)
        {
            case sub: pitchDirty = true; break;
            case loopStart: startPending |= followsLoopPoints; break;
            case loopEnd: endPending |= followsLoopPoints; break;
            case loopCrossfade: crossfadePending |= followsLoopPoints; break;
            case loopMode: mode = choose (value, 3); break;
            case reverse: reader.backward = value > 0.5f; break;
            default: OscVoice::handleParameterChange (index, value);
        }
    }

    void start() override
    {
        knownSerial = 0;
        last = 0.0f;
        OscVoice::start();
    }

    void clearState() override
    {
        float const ms = settings.levelSmoothingTimeMs;
        smoothing = ms > 0 ? std::exp (-2 * pi / (owner.getSampleRate() * ms * 0.001f)) : 0;
        pitchDirty = true;
    }

    void settingsApplied() override { gains = 0.0f; }

    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override
    {
        OscVoice::noteOn (channel, key, velocity);

        if (auto const list = owner.samples.read())
            takeSampleFrom (*list);

        goToPlayStart();
    }

    void finishStart() override
    {
        OscVoice::finishStart();
        goToPlayStart();
    }

    // The octave copies are one sound: after a leap, that of the new key goes on from the same place.
    void setNote (uint8_t newKey, uint8_t keyVelocity, bool restored) override
    {
        OscVoice::setNote (newKey, keyVelocity, restored);

        auto const list = owner.samples.read();

        if (! list || list->serial != knownSerial || list->entries.size() == 1)
            return;

        double const share = reader.position / reader.getFrameCount();
        takeSampleFrom (*list);
        reader.position = share * reader.getFrameCount();
        startPending = endPending = crossfadePending = ! settings.applyLoopPointsFromSample;
    }

    void noteOff (uint8_t channel, uint8_t key, uint8_t velocity) override
    {
        OscVoice::noteOff (channel, key, velocity);

        if (settings.noteOffFadeMs > 0)
            startFadeOut (1000 / (owner.getSampleRate() * (float) settings.noteOffFadeMs));
    }

    void detachFromParent() override
    {
        OscVoice::detachFromParent();
        owner.playPosition.store (0, std::memory_order_relaxed);
    }

    void updateFrequency (float keyNote) override
    {
        cycles = noteFrequency (keyNote) * subOctave (paramValue (sub)) / (double) owner.getSampleRate();
        reader.setIncrement (cycles * framesPerRootCycle);
    }

    bool process (float**, float** out, int offset, int frames) override
    {
        auto const list = owner.samples.read();

        if (list && list->serial != knownSerial)
            takeSampleFrom (*list);
        if (! list || reader.getFrameCount() < 2)
            return true;

        followLoopPoints();

        float *left = out[0] + offset, *right = out[1] + offset;
        bool const sounding = isFadingOut() ? fadeOut (left, right, frames) : play (left, right, frames);

        if (manager->getActiveVoice (0) == this)
            owner.playPosition.store ((float) (reader.position / reader.getFrameCount()), std::memory_order_relaxed);

        return sounding;
    }

private:
    void takeSampleFrom (SampleList const& list)
    {
        int const transposition = settings.hasCustomBaseKey ? owner.baseKey - list.entries[0].rootKey : 0;
        auto const& entry = list.entryFor (key - transposition);
        auto const& sample = *entry.data->metadata;

        int const cents = settings.hasCustomBaseKey ? owner.fineTune.load() : entry.fineTune;
        float const root = (float) (entry.rootKey + transposition) + (float) cents * 0.01f;
        framesPerRootCycle = (double) sample.sampleRate / getTuningScale().noteToFrequency (root);

        knownSerial = list.serial;
        reader.setSample (*entry.data);
        reader.setIncrement (cycles * framesPerRootCycle);
        reader.position = paramValue (reverse) > 0.5f ? sample.frames - 1 : 0;

        if (auto const* loop = firstLoopOf (sample); loop != nullptr && settings.applyLoopPointsFromSample)
        {
            int const start = std::min (sample.frames - shortestLoop, loop->start);
            crossfadeAmount = 2 * (float) loop->crossfade / (float) loop->length;
            setLoop (start, std::max (loop->start + loop->length, start + shortestLoop));
            mode = loop->type;
        }
    }

    void goToPlayStart()
    {
        float const share = paramValue (reverse) > 0.5f ? 1 - paramValue (playStart) : paramValue (playStart);
        reader.position = (float) (reader.getFrameCount() - 1) * paramValue (playStartRange) * share;
        gains = outputGains().value;
    }

    /** The crossfade takes up to half of the loop. */
    void setLoop (int start, int end)
    {
        end = std::min (end, reader.getFrameCount() - 1);
        start = std::max (start, 0);
        reader.setLoop (start, end, (int) ((float) (end - start) * crossfadeAmount * 0.5f));
    }

    void followLoopPoints()
    {
        if (! (crossfadePending || startPending || endPending))
            return;

        auto const frameAt = [this] (int index) { return loopPointAt (paramValue (index), reader.getFrameCount()); };
        int start = reader.getLoopStart(), end = reader.getLoopEnd();

        if (std::exchange (crossfadePending, false))
            crossfadeAmount = paramValue (loopCrossfade);
        if (std::exchange (startPending, false))
            start = std::max (std::min (frameAt (loopStart), end - shortestLoop), 0);
        if (std::exchange (endPending, false))
            end = std::max (frameAt (loopEnd) + earliestLoopEnd, start + shortestLoop);

        setLoop (start, end);
    }

    [[gnu::flatten]] bool play (float* left, float* right, int frames)
    {
        // Local copies stay in registers.
        auto& ramp = outputGains();
        auto target = ramp;
        Stereo gain = gains, newest = last;
        float const keep = smoothing;

        bool const sounding = reader.render (mode, SampleLoopReader::linearFade, frames,
                                             [&] (int i, Stereo frame)
                                             {
                                                 Stereo const now = target.next();
                                                 gain = now + (gain - now) * keep;
                                                 newest = frame;
                                                 left[i] += frame[0] * gain[0];
                                                 right[i] += frame[1] * gain[1];
                                             });
        ramp = target;
        gains = gain;
        last = newest;
        return sounding;
    }

    /** The sample stops, and its last value sinks to 0. */
    bool fadeOut (float* left, float* right, int frames)
    {
        for (int i = 0; i < frames; ++i)
        {
            float const fade = nextFadeGain();
            left[i] += last[0] * gains[0] * fade * fade;
            right[i] += last[1] * gains[1] * fade * fade;
        }
        return ! finished;
    }

    MemorySampler& owner;
    MemorySamplerSettings const& settings;
    SampleLoopReader reader;
    uint32_t knownSerial = 0;
    int mode = LoopDefinition::forward;
    double cycles = 0, framesPerRootCycle = 0;
    float crossfadeAmount = 0, smoothing = 0;
    Stereo gains, last; // of the newest frame
    bool startPending = false, endPending = false, crossfadePending = false;
};

Ostrak::IVoiceManager* MemorySampler::createVoiceManager() { return makeVoices<Voice> (this); }
} // namespace

VtoOsc* newMemorySampler (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MemorySampler (instrument, name, info);
}
} // namespace Vto
