#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/dsp/Spectral.h"

#include <array>

namespace Belvik::Qz4M
{
/** One channel of `Spectral`: decides in each frame how much of each bin stays. */
class SpectralOverlapFFT final : public OverlapFFT
{
public:
    static constexpr int frameSize = 2048, overlaps = 3; ///< at 44.1 and 48 kHz
    static constexpr int longestFrame = 4 * frameSize;   ///< at 192 kHz, where it lasts as long

    /** Places count in floats of the spectrum, two to a bin; levels are powers; rates are per frame. */
    struct Settings
    {
        int lowest = 0, highest = 0; ///< crossed over, they leave a gap instead of a band
        float minimumLevel = 0.0f, maximumLevel = 1.0f, attack = 1.0f, release = 1.0f;
        float dissolveProbability = 0.0f, dissolveIncrement = 0.0f;
        float fundamental = 0.0f, harmonicTolerance = 0.0f;
        bool harmonizes = false;
    };

    explicit SpectralOverlapFFT (const Settings& shared) : settings (shared) {}

    void reset (int size);
    void processFrame (float* spectrum, int32_t n) override;

    float dissolvePhase = 0.0f;

private:
    struct Bin
    {
        float gain = 1.0f;
        bool isDissolved = false;
    };

    void dissolve();
    bool isInBand (int place) const;
    bool isNearHarmonic (float place) const;
    float followLevel (Bin&, float power) const;

    const Settings& settings;
    std::vector<Bin> bins;
    bool isFirstFrame = true;
};

/** A gate for each bin: by frequency, by level, by chance, and by the harmonics of a played note. */
class Spectral final : public StereoEffect
{
public:
    Spectral (qvDSP_Parent*, HostContext*);

    const void* getData (uint32_t code, int64_t* size) override;
    bool handleMidiEvent (const uint8_t* message) override;
    bool isTempoSynced (int64_t slot) override { return slot == rateSlot; }

private:
    enum Slot
    {
        minimumFrequencySlot,
        maximumFrequencySlot,
        minimumLevelSlot,
        maximumLevelSlot,
        attackSlot,
        releaseSlot,
        dissolveSlot,
        syncSlot,
        rateSlot,
        scatterSlot,
        scatterFrequencySlot,
        mixSlot,
        gainSlot,
        harmonizeSlot,
        harmonizeOnSlot
    };

    struct Channel
    {
        SpectralOverlapFFT gate;
        std::array<float, SpectralOverlapFFT::longestFrame> scatterAngles {};
        std::vector<float> wet {};
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;

    float toPlace (float hertz) const { return hertz * float (2 * latency) / sampleRate; }
    float powerScale() const { return float (latency / SpectralOverlapFFT::frameSize); } ///< a longer frame holds more
    int placeOf (int slot) const { return int (toPlace (displayOf (slot)) + 0.5f); }

    SpectralOverlapFFT::Settings settings;
    Channel channels[2] { { SpectralOverlapFFT (settings) }, { SpectralOverlapFFT (settings) } };
    Ring<Stereo> dryLine;
    int32_t latency = SpectralOverlapFFT::frameSize;
    Glide mix, gain;
    float fundamentalHertz = 220.0f, beatsPerSample = 0.0f;
};
} // namespace Belvik::Qz4M
