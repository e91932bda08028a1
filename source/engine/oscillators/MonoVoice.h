// What the oscillators share that compute one channel by a formula: their voice, and a few parameters.
#pragma once

#include "engine/dsp/Noise.h"
#include "engine/dsp/WholeNumbers.h"
#include "engine/plugins/Oscillator.h"

namespace Vto
{

class MonoVoice : public VtoOsc::OscVoice
{
public:
    using OscVoice::OscVoice;

protected:
    /** Far above any pitch that is heard, and never 0: it can be divided by, and counted in an int. */
    float cyclesPerSample (float keyNote)
    {
        return std::max (1e-12f, std::min (64.0f, noteFrequency (keyNote) * plugin->getInverseSampleRate()));
    }

    /** "Random Phase" acts at any value but 0, and cannot be modulated. */
    float startPhase (int randomPhaseParameter, float otherwise = 0)
    {
        return plugin->getParameter (randomPhaseParameter) != 0 ? randomBipolar() : otherwise;
    }

    /** Adds next() to both sides, by "Level" and "Pan". */
    template <class F>
    [[gnu::flatten]] void addSamples (float** out, int offset, int frames, F next)
    {
        float *left = out[0] + offset, *right = out[1] + offset;
        auto& gains = outputGains();

        auto const add = [&] (int i, Stereo gain)
        {
            float const sample = next();
            left[i] += gain[0] * sample;
            right[i] += gain[1] * sample;
        };

        if (gains.remaining > 0)
            return gains.forEachFrame (frames, add);

        // At rest, the gains are constants to the compiler: the cheapest waves feel the difference.
        Stereo const steady = gains.value;

        for (int i = 0; i < frames; ++i)
            add (i, steady);
    }

    /** The same with next (wave). The loop works on a copy, which stays in registers. */
    template <class Wave, class F>
    [[gnu::flatten]] void addWave (float** out, int offset, int frames, Wave& wave, F next)
    {
        Wave copy = wave;
        addSamples (out, offset, frames, [&] { return next (copy); });
        wave = copy;
    }

    template <class Wave>
    void addWave (float** out, int offset, int frames, Wave& wave)
    {
        addWave (out, offset, frames, wave, [] (Wave& copy) { return copy.next(); });
    }
};

inline void addSubParameter (VtoOsc& osc, int index)
{
    osc.addParameter (index, "Sub", 0, choiceText ({ "0", "-1", "-2", "-3" }));
}

/** Two octaves either way. A saved value has eight decimals, and may come back a hair below its step. */
inline int wholeSemitonesAt (float v) { return wholeNumber (48 * v) - 24; }

} // namespace Vto
