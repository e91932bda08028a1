// "@XTRHPS": publishes the note of its input once for each block, and keeps it through blocks that have none.
#include "engine/dsp/Pitch.h"
#include "engine/effects/analysis/Listening.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

struct PitchDetectionSettings : SourceSettings
{
    int64_t latency = 4096; // frames; a block is the power of two below

    PitchDetectionSettings() { add ("latency", latency); }

    // Keeps the length within 32 to 65536 frames, whatever was read, since prepare sizes its
    // buffers by it.
    void afterReading (picojson::value const&) override { latency = usableBlockLength (latency); }
};

class PitchDetectionEffect : public VtoEffect, public VtoQmodSource
{
public:
    PitchDetectionEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);
        addQmodValue ("Pitch");
        addParameter (firstOwnParameter, "Unused");
    }

    struct Voice : BlockListeningVoice
    {
        explicit Voice (PitchDetectionEffect* e) : BlockListeningVoice (e), effect (*e) {}

        // The block length is set first and then asked for again, because it may be shorter than
        // the latency: 5000 frames give a block of 4096. The buffer and the detector have to fit
        // the block that listen receives.
        void prepare() override
        {
            setBlockLength ((int) effect.settings.latency);
            samples.resize ((size_t) getBlockLength());
            detector.prepare (getBlockLength());
        }

        // Drops the held note, which listen by itself would keep through any number of blocks
        // without one.
        void clearState() override
        {
            BlockListeningVoice::clearState();
            effect.values[0] = 0;
        }

        void listen (float** in, int frames) override
        {
            constexpr float highestNote = 127;
            effect.settings.select (in, samples.data(), frames);

            // Without a frequency above 0 the last value stays. Note 69 is published as 69 / 127,
            // about 0.54, and notes beyond either end are held to 0 or 1.
            if (float const hz = detector.detect (samples.data(), frames, effect.getSampleRate()); hz > 0)
                effect.values[0] =
                    std::clamp (Ostrak::defaultTuningScale().frequencyToNote (hz) / highestNote, 0.0f, 1.0f);
        }

        PitchDetectionEffect& effect;
        std::vector<float> samples;
        PitchDetector detector;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    PitchDetectionSettings settings;
};

} // namespace

VtoEffect* newPitchDetection (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new PitchDetectionEffect (instrument, name, info);
}

} // namespace Vto
