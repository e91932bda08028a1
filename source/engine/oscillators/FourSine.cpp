// Four sines, each with its own interval, start phase and level. Each is a point that turns on the unit circle.

#include "engine/dsp/Quad.h"
#include "engine/dsp/Rotators.h"
#include "engine/dsp/Smoother.h"
#include "engine/framework/Finite.h"
#include "engine/oscillators/MonoVoice.h"

namespace Vto
{
namespace
{
constexpr int numSines = 4;
constexpr double twoPi = 2 * piAs<double>;

class FourSineOsc : public VtoOsc
{
public:
    enum
    {
        firstPitch = firstOwnParameter,
        firstPhase = firstPitch + numSines,
        firstLevel = firstPhase + numSines
    };

    FourSineOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info)
    {
        for (int sine = 1; sine <= numSines; ++sine)
            addParameter (firstPitch + sine - 1, "Pitch" + std::to_string (sine), 0.5f,
                          [] (float v) { return std::to_string (wholeSemitonesAt (v)); });

        for (int sine = 1; sine <= numSines; ++sine)
            addParameter (firstPhase + sine - 1, "Phase" + std::to_string (sine));

        for (int sine = 1; sine <= numSines; ++sine)
            addParameter (firstLevel + sine - 1, "Level" + std::to_string (sine), sine == 1 ? 1.0f : 0.0f);
    }

    struct Voice : MonoVoice
    {
        using MonoVoice::MonoVoice;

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
                points.cosine[sine] = std::cos ((float) (twoPi * value));
                points.sine[sine] = std::sin ((float) (twoPi * value));
            }
            else
            {
                Quad target = levels.target;
                target[sine] = value;
                levels.start (target, plugin->getControlRate());
            }
        }

        void clearState() override { levels.start (levels.target, 0); }

        void updateFrequency (float keyNote) override
        {
            float const cycles = noteFrequency (keyNote) * plugin->getInverseSampleRate();

            for (size_t sine = 0; sine < numSines; ++sine)
            {
                float const angle = Ostrak::finiteOrZero (ratios[sine] * cycles * (float) twoPi);
                points.stepCosine[sine] = std::cos (angle);
                points.stepSine[sine] = std::sin (angle);
            }
        }

        void controlTick() override
        {
            points.normalise();
            OscVoice::controlTick();
        }

        bool process (float**, float** out, int offset, int frames) override
        {
            if (int const moving = std::min (frames, levels.remaining); moving > 0)
            {
                addSines (out, offset, moving, [this] { return levels.next(); });
                offset += moving;
                frames -= moving;
            }

            addSines (out, offset, frames, [level = levels.value] { return level; });
            return true;
        }

        template <class Level>
        void addSines (float** out, int offset, int frames, Level level)
        {
            addWave (out, offset, frames, points,
                     [level] (auto& turning)
                     {
                         turning.turn();
                         return sumOf (turning.sine * level());
                     });
        }

        Phasor<Quad> points;
        LinearRampOf<Quad> levels; // a step with each control tick would crackle
        Quad ratios { 1, 1, 1, 1 };
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};
} // namespace

VtoOsc* newFourSine (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new FourSineOsc (instrument, name, info);
}
} // namespace Vto
