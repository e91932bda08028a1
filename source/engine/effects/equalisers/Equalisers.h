// What the equalisers share: the laws of their knobs, and the curve that they show.
#pragma once

#include "engine/dsp/Biquad.h"
#include "engine/dsp/Transitions.h"
#include "engine/plugins/Curve.h"
#include "engine/plugins/Effect.h"

namespace Vto
{

/** Hertz, in equal musical steps from min at 0 to max at 1. */
struct FrequencyLaw
{
    float min, max;

    float at (float v) const;
    float valueOf (float hz) const;
    std::pair<float, float> range() const { return { min, max }; }

    /** In cycles per sample, and within what a section in single precision can be tuned to. */
    float cyclesAt (float v, float rate) const { return std::clamp (at (v) / rate, 0.0001f, 0.499f); }

    static std::string text (float hz) { return Ostrak::formatFrequency (hz); }
};

/** Decibels, on the parabola through min at 0, center at 0.5 and max at 1. It may overshoot either end. */
struct GainLaw
{
    float min, center, max;

    float at (float v) const;
    float valueOf (float db) const;
    std::pair<float, float> range() const;

    static std::string text (float db) { return Ostrak::formatDecibels (db); }

private:
    float linearTerm() const { return -3 * min + 4 * center - max; }
    float squareTerm() const { return max - linearTerm() - min; }
};

class Equaliser : public VtoEffect, public DrawnCurve
{
public:
    Equaliser (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info), DrawnCurve (static_cast<VtoPlugin&> (*this))
    {
    }

protected:
    /** The curve is the same at every sample rate. */
    static constexpr float curveRate = 44100;

    /** A row that follows a law in the settings. */
    template <class Law>
    void addKnob (int index, std::string const& name, float defaultValue, Law const& law)
    {
        auto& row = addParameter (index, name, defaultValue, [&law] (float v) { return Law::text (law.at (v)); });
        row.range = [&law] { return law.range(); };
        row.fromDisplay = [&law] (float shown) { return law.valueOf (shown); };
        row.drawn = true;
    }

    /** Adds a section's decibels to points that run from 25 Hz towards 20 kHz. Each point gets the largest deviation
        up to the next one, so that a narrow peak cannot slip between them. */
    static void addResponse (BiquadResponse<double> const& section, std::vector<float>& points);
};

} // namespace Vto
