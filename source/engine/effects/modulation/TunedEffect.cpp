#include "engine/effects/modulation/TunedEffect.h"

#include "engine/plugins/Layer.h"

#include <fmt/format.h>

namespace Vto
{

TunedSettings::TunedSettings()
{
    add ("oversample", oversample);
    add ("followNotesPitch", followNotesPitch);
    add ("followPitchBend", followPitchBend);
    add ("useGlobalTuningScale", useGlobalTuningScale);
}

void TunedEffect::addPitchParameters (int first)
{
    firstPitchParameter = first;

    addParameter (first + sub, "Sub", 0, choiceText ({ "0", "-1", "-2", "-3" }));
    addParameter (first + base, "Base", 0.5f, [this] (float v) { return getNoteName ((uint8_t) choose (v, 128)); });
    addParameter (first + coarse, "Coarse", 0.5f, [] (float v) { return std::to_string (coarseAt (v)); });
    addParameter (first + fine, "Fine", 0.5f, [] (float v) { return std::to_string (nearest (100 * v) - 50); });
    addParameter (first + shift, "Shift", 0.5f, [] (float v) { return fmt::format ("{:f}", shiftAt (v)); });

    for (int row : { coarse, fine, shift })
        parameters[(size_t) (first + row)].bipolar = true;
}

void TunedEffect::pitchBend (uint8_t channel, float value)
{
    bends[channel % 16] = (2 * value - 1) * (float) (value > 0.5f ? instrument->bendUp : instrument->bendDown);

    VtoEffect::pitchBend (channel, value);
}

// A layer's bend glides, and the effect stays in tune with its oscillators on the way.
float TunedEffect::bendOf (uint8_t channel) const
{
    return layer != nullptr ? layer->channelBend[channel % 16].value : bends[channel % 16];
}

float TunedEffect::TunedVoice::frequency()
{
    float const interval = (float) coarseAt (pitchValue (coarse)) + (pitchValue (fine) - 0.5f)
                           + shiftAt (pitchValue (shift)) + (settings.followPitchBend ? effect.bendOf (channel) : 0);

    if (interval != semitones)
    {
        semitones = interval;
        ratio = std::exp2 (interval / 12);
    }

    auto const& scale = settings.useGlobalTuningScale ? getTuningScale() : Ostrak::defaultTuningScale();
    float const note = settings.followNotesPitch ? key : pitchValue (base) * 127;
    return scale.noteToFrequency (note) * ratio * subOctave (pitchValue (sub));
}

} // namespace Vto
