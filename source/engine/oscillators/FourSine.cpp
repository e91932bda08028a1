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
// Adds up four sines that are computed side by side, one lane of a Quad for each. Parameter
// changes alter the points and levels through move(), or the pitch ratios, from which
// updateFrequency() derives the angle that each point turns per sample. process() turns the points
// and sums their sine parts. Whatever a sudden change takes from the sound goes into a second set
// of points, the leftover, which turns along at the same speed while it fades.
constexpr int numSines = 4;
constexpr double twoPi = 2 * piAs<double>;

class FourSineOsc : public VtoOsc
{
public:
    // Three blocks of four in a row. handleParameterChange() relies on this: firstPitch + 6 lies
    // in the phase block, and 6 % 4 = 2 makes it the third sine.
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
                // The new ratio is heard only once updateFrequency() has turned it into a new
                // step.
                pitchDirty = true;
            }
            else if (index < firstLevel)
            {
                // Sets the point to a fixed place and does not add to where it is: 0.25 puts it a
                // quarter of a cycle in, at cosine 0 and sine 1.
                auto const angle = (float) (twoPi * value);
                move (sine, std::cos (angle), std::sin (angle), levels[sine]);
            }
            else
            {
                move (sine, points.cosine[sine], points.sine[sine], value);
            }
        }

        // Drops what is still fading, so that nothing of it sounds in the cleared voice.
        void clearState() override { fade.start (0, 0); }

        /** At once, but what is then missing of the sound fades out, or it would click. */
        void move (size_t sine, float newCosine, float newSine, float newLevel)
        {
            // An earlier leftover may still be fading. Its present strength is worked into it
            // here, because the fade goes back to 1 below.
            leftover.cosine *= fade.value;
            leftover.sine *= fade.value;
            // Must read the old point and level before they are replaced. With a sine of 0.8 and a
            // level going from 1 to 0.25, the leftover gets 0.8 - 0.2 = 0.6, so the sum is still
            // 0.8 when the fade begins.
            leftover.cosine[sine] += points.cosine[sine] * levels[sine] - newCosine * newLevel;
            leftover.sine[sine] += points.sine[sine] * levels[sine] - newSine * newLevel;
            fade.start (1, 0);
            fade.start (0, plugin->getControlRate());

            points.cosine[sine] = newCosine;
            points.sine[sine] = newSine;
            levels[sine] = newLevel;
        }

        void updateFrequency (float keyNote) override
        {
            float const cycles = noteFrequency (keyNote) * plugin->getInverseSampleRate();

            for (size_t sine = 0; sine < numSines; ++sine)
            {
                // An infinite angle would make the point NaN, and no later turn could bring it
                // back. At 0 it merely stands still.
                float const angle = Ostrak::finiteOrZero (ratios[sine] * cycles * (float) twoPi);
                points.stepCosine[sine] = std::cos (angle);
                points.stepSine[sine] = std::sin (angle);
            }
        }

        void controlTick() override
        {
            // Rounding slowly moves the points off the unit circle. The leftover is not
            // normalised, as its length is the loudness it has to fade.
            points.normalise();
            OscVoice::controlTick();
        }

        bool process (float**, float** out, int offset, int frames) override
        {
            // Only the frames that still fade pay for the leftover. With 10 frames and 4
            // remaining, 4 are mixed with it and 6 without; a longer fade goes on in the next
            // call.
            if (int const fading = std::min (frames, fade.remaining); fading > 0)
            {
                leftover.stepCosine = points.stepCosine;
                leftover.stepSine = points.stepSine;
                addSines (out, offset, fading,
                          [this] (Quad sines)
                          {
                              // Changes the voice's own leftover and fade, which is possible
                              // because addWave() works on a copy of the points alone.
                              leftover.turn();
                              return sines * levels + leftover.sine * fade.next();
                          });
                offset += fading;
                frames -= fading;
            }

            addSines (out, offset, frames, [level = levels] (Quad sines) { return sines * level; });
            return true;
        }

        template <class Mix>
        void addSines (float** out, int offset, int frames, Mix mix)
        {
            addWave (out, offset, frames, points,
                     [mix] (auto& turning)
                     {
                         turning.turn();
                         return sumOf (mix (turning.sine));
                     });
        }

        Phasor<Quad> points, leftover;
        LinearRamp fade; // of the leftover
        Quad ratios { 1, 1, 1, 1 }, levels {};
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};
} // namespace

VtoOsc* newFourSine (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new FourSineOsc (instrument, name, info);
}
} // namespace Vto
