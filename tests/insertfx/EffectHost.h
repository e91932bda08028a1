// A host for one insert effect, and the list of all of them. The benchmarks use it too.
#pragma once

#include "insertfx/InsertFx.h"
#include "tools/support/Signals.h"

#include <sanitizer/asan_interface.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <stdexcept>
#include <string>
#include <vector>

// Collects the effects in one list, makes test signals and runs one effect on them block by block.
// An EffectHost owns the raw memory of the effect's state, sets it up in its constructor and ends
// it in its destructor. In between, process cuts an Audio into blocks, and the state carries over
// from one call to the next. The sample rate is shared by all hosts and Audio::sine reads it, so a
// tone has to be made after the host that sets its rate.
inline const FXBASE* const allEffects[] = {
    &SingleMonoDelay,
    &SingleStereoDelay,
    &PingPongDelay,
    &SingleMonoDelayBeatSync,
    &SingleStereoDelayBeatSync,
    &MultiTapDelay,
    &HPStereoDelay,
    &LPStereoDelay,
    &AnalogDelay,
    &AnalogDelayBeatSync,
    &TapeDelayBeatSync,
    &Chorus1,
    &Chorus2,
    &Flanger1,
    &Flanger2,
    &FlangerBeatsync,
    &Phaser1,
    &Phaser2,
    &PhaserBeatSync1,
    &FrequencyShifter,
    &Compressor1,
    &Compressor2,
    &Compressor3,
    &Dynamics,
    &CompressorMstr,
    &DistortionSoft,
    &DistortionSoft2,
    &DistortionSoft3,
    &DistortionSoft4,
    &DistortionSoft5,
    &Decimator,
    &SP120045Emulator,
    &Resampler,
    &SP1200Emulator,
    &TovaskEmulator,
    &FerlinEmulator,
    &HPFilter,
    &LPFilter,
    &HPShelvingFilter,
    &LPShelvingFilter,
    &HPFilterSweep,
    &LPFilterSweep,
    &HPFilterSweepBeatSync,
    &LPFilterSweepBeatSync,
    &ParametricEq4Bands,
    &ParametricEqWithShelves,
    &AutoWah,
    &Autopan,
    &AutopanBeatSync,
    &Tremolo,
    &TremoloBeatSync,
    &ReverbLarge,
    &ReverbMedium,
    &ReverbSmall,
    &ReverbLarge2,
    &ReverbLargeInGated,
    &ReverbLargeOutGated,
    &ReverbEnvMod,
};

static_assert (std::size (allEffects) == 58);

// processBlock takes no length, so its caller must hand over this many frames, which is 128
// interleaved floats.
constexpr int framesPerBlock = 64;

/** Interleaved stereo, a whole number of blocks long. */
struct Audio
{
    explicit Audio (int numBlocks, float value = 0.0f) : samples (size_t (2 * framesPerBlock * numBlocks), value) {}

    static Audio impulse (int numBlocks, int frame = 0, float left = 1.0f, float right = 1.0f)
    {
        Audio audio (numBlocks);
        audio.samples[2 * frame] = left;
        audio.samples[2 * frame + 1] = right;
        return audio;
    }

    static Audio sine (int numBlocks, double hz, float level)
    {
        Audio audio (numBlocks);
        const auto tone = signals::sine (hz / Y47SampleRate, audio.numFrames(), level);
        for (int n = 0; n < audio.numFrames(); ++n)
            audio.samples[2 * n] = audio.samples[2 * n + 1] = tone[n];
        return audio;
    }

    static Audio noise (int numBlocks, float level)
    {
        Audio audio (numBlocks);
        // The default seed gives the same noise on every call, so two runs can be compared, or one
        // run with recorded values.
        std::minstd_rand random;
        for (float& sample : audio.samples)
            sample = level * float (2.0 * double (random()) / std::minstd_rand::modulus - 1.0);
        return audio;
    }

    int numFrames() const { return int (samples.size() / 2); }
    float left (int frame) const { return samples[2 * frame]; }
    float right (int frame) const { return samples[2 * frame + 1]; }

    /** NaN counts as infinitely loud. */
    float peak() const
    {
        // std::max keeps its first argument when the second is NaN, so without the check below a
        // NaN would go unnoticed.
        float highest = 0.0f;
        for (const float sample : samples)
            highest = std::isnan (sample) ? INFINITY : std::max (highest, std::abs (sample));
        return highest;
    }

    // The first of equally loud frames wins, and silence gives 0.
    int loudestFrame (int channel = 0) const
    {
        int loudest = 0;
        for (int n = 0; n < numFrames(); ++n)
            if (std::abs (samples[2 * n + channel]) > std::abs (samples[2 * loudest + channel]))
                loudest = n;
        return loudest;
    }

    /** The amplitude of one frequency in the second half, where the start has died away. */
    double levelAt (double hz, int channel = 0) const
    {
        const int length = numFrames() / 2;
        const auto half = signals::generate (length, [&] (int n) { return samples[2 * (length + n) + channel]; });
        return signals::levelAt (half, hz / Y47SampleRate);
    }

    std::vector<float> samples;
};

/** Prepares an effect at 120 BPM in a state full of garbage, with a fence on both sides of it. */
class EffectHost
{
public:
    using Settings = std::vector<std::pair<std::string, int>>;

    // With the default fill, each float of the raw state reads as NaN, so using one before it is
    // set spoils the output. Members are initialized in the order of their declaration, and memory
    // needs fx and garbage before it.
    explicit EffectHost (const FXBASE& effect, const Settings& settings = {}, float rate = 44100.0f,
                         unsigned char fill = 0xff)
        : fx (effect), garbage (fill), memory (size_t (fx.stateSize + 2 * fenceSize), garbage)
    {
        // Under AddressSanitizer any access to a fence is reported at once; without it, only the
        // count in fencesAreIntact notices a write.
        for (const auto* fence : fences())
            ASAN_POISON_MEMORY_REGION (fence, fenceSize);

        Y47SetSampleRate (rate);
        fx.init (state());

        if (auto* clock = fx.getMetronome (state()))
            MetronomeInitialize (clock, rate);

        fx.reset (state());

        for (int i = 0; i < fx.numParams; ++i)
            fx.setParam (state(), i, fx.getParam (state(), i));

        for (const auto& [name, value] : settings)
            set (name, value);

        // Runs after the last setting so that it covers them all; a set made later needs its own
        // sync for that.
        fx.sync (state());
    }

    // A copy would hold the same state bytes and destroy them a second time.
    EffectHost (const EffectHost&) = delete;
    ~EffectHost() { fx.destroy (state()); }

    void* state() { return memory.data() + fenceSize; }

    void set (const std::string& name, int value)
    {
        for (int i = 0; i < fx.numParams; ++i)
            if (name == fx.params[i].name && fx.setParam (state(), i, value) == 0)
                return;

        // Also reached when the name exists but setParam does not return 0 for the value.
        throw std::invalid_argument (fx.name + (" has no parameter " + name));
    }

    void processBlock (float* frames)
    {
        if (auto* clock = fx.getMetronome (state()))
            MetronomeUpdate (clock, 0);

        fx.process (state(), 0, frames, 0);
    }

    Audio process (Audio audio)
    {
        for (int n = 0; n < audio.numFrames(); n += framesPerBlock)
            processBlock (&audio.samples[2 * n]);
        return audio;
    }

    bool fencesAreIntact() const
    {
        for (const auto* fence : fences())
        {
            // The count reads the fence, which must be unpoisoned for that and is not poisoned
            // again.
            ASAN_UNPOISON_MEMORY_REGION (fence, fenceSize);

            if (std::count (fence, fence + fenceSize, garbage) != fenceSize)
                return false;
        }

        return true;
    }

private:
    static constexpr int fenceSize = 256;

    std::array<const unsigned char*, 2> fences() const
    {
        // With a state of 1000 bytes, the fences start at 0 and 1256 and the state fills 256 to
        // 1255.
        return { memory.data(), memory.data() + fenceSize + fx.stateSize };
    }

    const FXBASE& fx;
    const unsigned char garbage;
    std::vector<unsigned char> memory;
};
