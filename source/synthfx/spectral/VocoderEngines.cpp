#include "synthfx/spectral/VocoderEngines.h"

namespace Belvik::Qz4M
{
namespace
{
/** The coefficient that puts a two-pole filter's peak on the angle; it stays short of Nyquist, where it would ring. */
float getTuning (float angle, float damping)
{
    const float c = std::min (1.0f - std::cos (angle), 1.99f), half = 0.5f * damping * c;
    return std::sqrt (half * half + 2.0f * c) - half;
}
} // namespace

void BandVocoder::configure (const Settings& newSettings)
{
    const int previousCount = settings.bandCount;
    settings = newSettings;

    for (int band = 0; band < mostBands; ++band)
    {
        Group& group = groups[size_t (band / lanes)];
        const int lane = band % lanes, bandsAbove = settings.bandCount - 1 - band;
        const float place = std::min (1.0f, float (band) / float (settings.bandCount - 1));
        const float angle = lerp (settings.lowest * std::pow (settings.highest / settings.lowest, place),
                                  lerp (settings.lowest, settings.highest, place), settings.linearShare);

        group.carrier.tuning[lane] = getTuning (angle, settings.damping);
        group.modulator.tuning[lane] = getTuning (std::min (6.0f, angle * settings.formantRatio), settings.damping);
        group.sign[lane] = bandsAbove < 0 ? 0.0f : (bandsAbove % 2 == 0 ? 1.0f : -1.0f); // or neighbours would cancel

        if (band >= previousCount)
        {
            for (auto* filter :
                 { &group.carrier.first, &group.carrier.second, &group.modulator.first, &group.modulator.second })
                filter->band[lane] = filter->low[lane] = 0.0f;

            group.envelope[lane] = 0.0f;
        }
    }
}

void BandVocoder::reset()
{
    groups = {};
    settings = {};
}

inline Quad BandVocoder::BandPass::process (Quad x, float damping)
{
    first.process (x, tuning, damping);
    second.process (first.band * damping, 0.95f * tuning, damping);
    return second.band;
}

float BandVocoder::process (float carrier, float modulator)
{
    Quad total {};

    for (int band = 0; band < settings.bandCount; band += lanes)
    {
        Group& group = groups[size_t (band / lanes)];
        const Quad heard = group.modulator.second.band, rise = (heard < 0.0f ? -heard : heard) - group.envelope;
        group.envelope += rise > 0.0f ? rise * settings.attack : rise * settings.release;
        group.modulator.process (modulator + Quad {}, settings.damping);
        total += group.carrier.process (carrier + Quad {}, settings.damping) * group.envelope * group.sign;
    }

    return sum (total);
}

//==============================================================================
PredictiveVocoder::PredictiveVocoder()
{
    for (size_t i = 0; i < window.size(); ++i)
        window[i] = float (0.5 - 0.5 * std::cos (2.0 * pi * double (i + 1) / (frameSize + 1)));

    lattice.configure (reflection, order, &frameGain, 1);
}

void PredictiveVocoder::reset()
{
    frames = {};
    frames[1].position = frameSize / 2;
}

float PredictiveVocoder::process (float carrier, float modulator)
{
    float weight = window[frames[0].position], total = 0.0f;

    for (auto& frame : frames)
    {
        total += weight * std::exchange (frame.carrier[frame.position], carrier);
        frame.modulator[frame.position] = weight * modulator;
        weight = 1.0f - weight;

        if (++frame.position == frameSize)
            synthesise (frame);
    }

    return total;
}

/** Answers the new length. */
int PredictiveVocoder::resample (const Frame& frame)
{
    const float step = 1.0f / formantRatio;
    const int count = std::min (int (resampled.size()), int (std::ceil ((frameSize - 1) * formantRatio)));

    for (int i = 0; i < count; ++i)
    {
        const float position = float (i) * step;
        const auto whole = size_t (std::min (int (position), frameSize - 2));
        resampled[size_t (i)] = lerp (frame.modulator[whole], frame.modulator[whole + 1], position - float (whole));
    }

    return count;
}

void PredictiveVocoder::synthesise (Frame& frame)
{
    frameGain = gain
                * (std::abs (formantRatio - 1.0f) > 0.001f
                       ? computeLpc (reflection, order, resampled.data(), resample (frame)) / formantRatio
                       : computeLpc (reflection, order, frame.modulator.data(), frameSize));
    lattice.configure (reflection, order, &frameGain, 1); // in a copy, it has those of the original
    lattice.reset();
    lattice.process (frame.carrier.data(), frameSize, 1);
    frame.position = 0;
}
} // namespace Belvik::Qz4M
