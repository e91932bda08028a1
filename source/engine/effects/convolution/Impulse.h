// An impulse response on its way from a file to the convolvers: trimmed, stretched, shaped and measured.
#pragma once

#include "engine/effects/convolution/ConvolverSettings.h"
#include "engine/sampler/ContentSamples.h"

namespace Vto
{

/** The convolver's parameters that go into an impulse, each from 0 to 1. */
struct ImpulseShape
{
    float stretch;
    ConvolverEffectSettings::StageTimes times;
    float sustainLevel, attackCurve, fallCurve;

    ConvolverEffectSettings::StageTimes secondsWith (ConvolverEffectSettings const& settings) const;
};

/** An impulse as prepared. One that could not be read has its name and no channels. */
struct ImpulseSettings
{
    std::string name;
    std::vector<std::vector<float>> channels; // at the engine's rate
    std::array<float, 2> gains {};            // left, right; the samples are not scaled by them

    size_t getLength() const { return channels.empty() ? 0 : channels[0].size(); }
};

/** Slow: never on the rendering thread. Fitting the envelope changes the settings. */
ImpulseSettings prepareImpulse (FileInContent const& from, std::string const& name, float rate,
                                ImpulseShape const& shape, ConvolverEffectSettings& settings);

} // namespace Vto
