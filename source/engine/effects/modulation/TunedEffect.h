// The base of effects that run at a frequency which is set like a pitch, and may follow the keys and the pitch bend.
#pragma once

#include "engine/plugins/Effect.h"

namespace Vto
{

struct TunedSettings : Settings
{
    bool oversample = false, followNotesPitch = false, followPitchBend = false;
    bool useGlobalTuningScale = false; // the instrument's in place of equal temperament

    TunedSettings();
};

class TunedEffect : public VtoEffect
{
public:
    class TunedVoice;

    using VtoEffect::VtoEffect;

    void pitchBend (uint8_t channel, float value) override;

protected:
    /** The rows that addPitchParameters adds, counted from the first of them. */
    enum PitchRow
    {
        sub,
        base,
        coarse,
        fine,
        shift
    };

    void addPitchParameters (int first);

    static int coarseAt (float v) { return choose (v, 49) - 24; }
    static float shiftAt (float v) { return 48 * v - 24; }

private:
    float bendOf (uint8_t channel) const;

    int firstPitchParameter = 0;
    float bends[16] {}; // semitones, outside a layer
};

class TunedEffect::TunedVoice : public DryWetRampVoice
{
public:
    TunedVoice (TunedEffect* e, TunedSettings const& settings) : DryWetRampVoice (e), effect (*e), settings (settings)
    {
    }

protected:
    /** In hertz, of the parameters, key and bend as they are now. */
    float frequency();

private:
    float pitchValue (PitchRow row) { return paramValue (effect.firstPitchParameter + row); }

    TunedEffect& effect;
    TunedSettings const& settings;
    float semitones = 0, ratio = 1; // the last interval, so that its power is taken once
};

} // namespace Vto
