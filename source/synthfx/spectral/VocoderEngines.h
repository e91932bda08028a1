#pragma once

// The two ways in which `Vocoder` lays one sound's envelope over another. Both run at its reduced rate.

#include "synthfx/core/Quad.h"
#include "synthfx/dsp/Spectral.h"
#include "synthfx/dsp/TwoPole.h"

#include <array>
#include <utility>

namespace Belvik::Qz4M
{
/** Up to 24 pairs of band-passes; the level in one of a pair opens the other. */
class BandVocoder
{
public:
    struct Settings
    {
        int bandCount;
        float lowest, highest; ///< radians per step
        float linearShare;     ///< 0 spaces the bands by ratio, 1 by distance
        float damping, attack, release, formantRatio;
    };

    void configure (const Settings&);
    void reset();
    float process (float carrier, float modulator);

private:
    static constexpr int lanes = 4, mostBands = 24;

    struct BandPass
    {
        Quad process (Quad x, float damping);

        Quad tuning {};
        TwoPole<Quad> first, second;
    };

    struct Group
    {
        BandPass carrier, modulator;
        Quad envelope {}, sign {};
    };

    std::array<Group, mostBands / lanes> groups {};
    Settings settings {};
};

/** Linear prediction on two overlapping frames, one frame late. */
class PredictiveVocoder
{
public:
    PredictiveVocoder();

    void reset();
    float process (float carrier, float modulator);

    float gain = 0.0f, formantRatio = 1.0f;

private:
    static constexpr int frameSize = 720, order = 48;

    struct Frame
    {
        std::array<float, frameSize> carrier, modulator;
        size_t position;
    };

    int resample (const Frame&);
    void synthesise (Frame&);

    std::array<Frame, 2> frames {};
    std::array<float, frameSize> window;
    std::array<float, 2 * frameSize> resampled {};
    float reflection[order] {}, frameGain = 0.0f;
    LatticeFilter lattice;
};
} // namespace Belvik::Qz4M
