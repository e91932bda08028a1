// Pitched noise: a new random value in each cycle of the note, held or joined by lines, through a low-pass.

#include "engine/dsp/OnePole.h"
#include "engine/oscillators/MonoVoice.h"

namespace Vto
{
namespace
{
// Draws a random value once per cycle of the note and sends it through a low-pass, with the cutoff
// range taken from the settings. Parameter changes go directly into the voice's SampledNoise, and
// updateFrequency() sets how fast its phase runs. For each output sample, process() has it take
// two half steps, so both the phase increment and the cutoff are halved to match.
struct NoiseOscSettings : Settings
{
    float maxCutoff = 22000, minCutoff = 1000; // Hz

    NoiseOscSettings()
    {
        add ("maxCutoff", maxCutoff);
        add ("minCutoff", minCutoff);
    }
};

/** Runs at twice the sample rate. */
struct SampledNoise
{
    NoiseGenerator generator;
    OnePole<float> filter;
    int colour = NoiseGenerator::white;
    bool smooth = false;
    float phase = 0, increment = 0, current = 0, previous = 0;

    float halfStep()
    {
        // The increment is at most 0.5, so one subtraction is enough to bring the phase below 1.
        if ((phase += increment) >= 1)
        {
            phase -= 1;
            previous = std::exchange (current, generator.tick (colour));
        }
        // The line runs from the previous value to the current one, so smooth noise lags a cycle
        // behind. A phase of 0.9 plus 0.3 wraps to 0.2, a fifth of the way along the new line.
        return filter.lowPass (smooth ? mix (previous, current, phase) : current);
    }

    float next()
    {
        // This result is dropped, but the step still moves the phase and the filter.
        halfStep();
        return halfStep();
    }
};

class NoiseOsc : public VtoOsc
{
public:
    enum
    {
        type = firstOwnParameter,
        smooth,
        cutoff
    };

    NoiseOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info)
    {
        useSettings (settings);
        addParameter (type, "Type", 0,
                      [] (float v) {
                          // The generator's number for a colour is the index here, so the names
                          // must stand in the same order.
                          return std::array { "White", "Pink", "Brown" }[(size_t) colourAt (v)];
                      });
        addParameter (smooth, "Smooth", 0, Ostrak::formatOnOff);
        addParameter (cutoff, "Cutoff", 1, [this] (float v) { return Ostrak::formatFrequency (cutoffAt (v)); });
    }

    static int colourAt (float v)
    {
        // Brown needs the very top of the range; everything from 0.5 up to there is pink.
        return v >= 1 ? NoiseGenerator::red : v >= 0.5f ? NoiseGenerator::pink : NoiseGenerator::white;
    }

    float cutoffAt (float v) const
    {
        // The settings may hold any number, so both ends are limited before the curve is built.
        auto const limited = [] (float hz) { return std::clamp (hz, 0.0f, 1e6f); };
        return PowerLaw { limited (settings.minCutoff), limited (settings.maxCutoff), 2 }.at (v);
    }

    struct Voice : MonoVoice
    {
        explicit Voice (NoiseOsc* osc) : MonoVoice (osc), owner (*osc) {}

        void handleParameterChange (int index, float value) override
        {
            switch (index)
            {
                case type: noise.colour = colourAt (value); break;
                case smooth: noise.smooth = value > 0.5f; break;
                case cutoff:
                    // Measured per half step: 1000 Hz at a sample rate of 48000 gives about
                    // 0.0104.
                    noise.filter.setCutoff (0.5f * owner.cutoffAt (value) * owner.getInverseSampleRate());
                    break;
                default: OscVoice::handleParameterChange (index, value);
            }
        }

        void start() override
        {
            noise.filter.clear();
            OscVoice::start();
        }

        void noteOn (uint8_t newChannel, uint8_t newKey, uint8_t keyVelocity) override
        {
            OscVoice::noteOn (newChannel, newKey, keyVelocity);
            // Generator and phase begin afresh with the note, while the filter is cleared only in
            // start(). As current is 0, the noise sets in after one full cycle, and a smooth one
            // then rises from 0.
            noise.generator = {};
            noise.phase = noise.current = noise.previous = 0;
        }

        void updateFrequency (float keyNote) override
        {
            // At 440 Hz and a sample rate of 44100 this is about 0.005. The cap allows at most one
            // new value per sample.
            noise.increment = std::min (0.5f * cyclesPerSample (keyNote), 0.5f);
        }

        bool process (float**, float** out, int offset, int frames) override
        {
            addWave (out, offset, frames, noise);
            return true;
        }

        NoiseOsc& owner;
        SampledNoise noise;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    NoiseOscSettings settings;
};
} // namespace

VtoOsc* newNoiseOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new NoiseOsc (instrument, name, info);
}
} // namespace Vto
