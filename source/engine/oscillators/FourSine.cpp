// Four sines, each with its own interval, start phase and level. Each is a point that turns on the unit circle.

#include "engine/oscillators/MonoVoice.h"

namespace Vto
{
namespace
{
constexpr int numSines = 4;
constexpr double twoPi = 6.283185307179586;

using Lanes = VSimd<float, numSines>;

class FourSineOsc : public VtoOsc
{
public:
    enum
    {
        firstPitch = firstOwnParameter,
        firstPhase = firstPitch + numSines,
        firstLevel = firstPhase + numSines
    };

    FourSineOsc (VtoInstrument* instrument, std::string const& name) : VtoOsc (instrument, name, typeInfo ("@4SINE"))
    {
        for (int sine = 1; sine <= numSines; ++sine)
            addParameter (firstPitch + sine - 1, "Pitch" + std::to_string (sine), 0.5f,
                          [] (float v) { return std::to_string (wholeSemitonesAt (v)); });

        for (int sine = 1; sine <= numSines; ++sine)
            addParameter (firstPhase + sine - 1, "Phase" + std::to_string (sine));

        for (int sine = 1; sine <= numSines; ++sine)
            addParameter (firstLevel + sine - 1, "Level" + std::to_string (sine), sine == 1 ? 1.0f : 0.0f);
    }

    struct Voice : OscVoice
    {
        using OscVoice::OscVoice;

        void handleParameterChange (int index, float value) override
        {
            if (index < firstPitch)
                return OscVoice::handleParameterChange (index, value);

            auto const sine = (size_t) (index - firstPitch) % numSines;

            if (index < firstPhase)
            {
                ratios[sine] = Ostrak::defaultTuningScale().getIntervalRatio ((float) wholeSemitonesAt (value));
                pitchDirty = true;
            }
            else if (index < firstLevel)
            {
                x[sine] = std::cos ((float) (twoPi * value));
                y[sine] = std::sin ((float) (twoPi * value));
            }
            else
            {
                levels[sine] = value;
            }
        }

        void updateFrequency (float keyNote) override
        {
            float const cycles = noteFrequency (keyNote) * plugin->getInverseSampleRate();

            for (size_t sine = 0; sine < numSines; ++sine)
            {
                float const angle = ratios[sine] * cycles * (float) twoPi;
                stepCos[sine] = std::cos (std::isfinite (angle) ? angle : 0.0f);
                stepSin[sine] = std::sin (std::isfinite (angle) ? angle : 0.0f);
            }
        }

        void controlTick() override
        {
            const Lanes backToCircle = 1.5f - 0.5f * (x * x + y * y); // rounding lets the points drift off it
            x *= backToCircle;
            y *= backToCircle;
            OscVoice::controlTick();
        }

        bool process (float**, float** out, int offset, int frames) override
        {
            float leftGain, rightGain;
            computeOutputGains (leftGain, rightGain);

            float *left = out[0] + offset, *right = out[1] + offset;
            const Lanes c = stepCos, s = stepSin, level = levels; // local copies stay in registers
            Lanes re = x, im = y;

            for (int i = 0; i < frames; ++i)
            {
                const Lanes turned = re * c - im * s;
                im = re * s + im * c;
                re = turned;

                const Lanes parts = im * level;
                float const sum = (parts[0] + parts[1]) + (parts[2] + parts[3]);
                left[i] += leftGain * sum;
                right[i] += rightGain * sum;
            }

            x = re;
            y = im;
            return true;
        }

        Lanes stepCos = 1, stepSin = 0, x = 1, y = 0, levels = 0, ratios = 1;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};
} // namespace

VtoOsc* newFourSine (VtoInstrument* instrument, std::string const& name) { return new FourSineOsc (instrument, name); }
} // namespace Vto
