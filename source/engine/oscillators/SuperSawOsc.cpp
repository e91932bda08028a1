// Seven detuned naive saws, through a high-pass at the note that takes away what they alias below it.

#include "engine/dsp/OnePole.h"
#include "engine/dsp/Quad.h"
#include "engine/dsp/Transitions.h"
#include "engine/oscillators/DrawnWaves.h"
#include "engine/oscillators/MonoVoice.h"

namespace Vto
{
namespace
{
/** The centre and the three sharp saws in one vector, the three flat ones and an idle lane in the other. */
class SuperSaw
{
public:
    static constexpr int numSaws = 7;

    void setPhase (int saw, float phase) { phases[saw / 4][saw % 4] = phase; }

    void setDetune (float v)
    {
        ratios = 1 + Quad { 0, 0.10745242f, 0.06216538f, 0.01991221f } * std::exp (5 * (v - 1));
    }

    void setMix (float v)
    {
        float const centre = 0.5f * (0.99785f - 0.55366f * v);
        float const side = 0.5f * (0.044372f + 1.2841f * v - 0.73764f * v * v);

        gains[0] = Quad { centre, side, side, side };
        gains[1] = Quad { side, side, side, 0 };
    }

    void setPitch (float cycles)
    {
        increments[0] = 2 * atMost (0.5f, ratios * cycles);
        increments[1] = 2 * atMost (0.5f, cycles / Quad { ratios[1], ratios[2], ratios[3], 1 });

        float const gainBefore = filter.g;
        filter.set (cycles, 1);

        // Near half the sample rate the states grow with the gain, and would burst out after a leap down from there.
        if (gainBefore > std::max (1.0f, 2 * filter.g))
            filter.s1 = filter.s2 = 0;
    }

    float next()
    {
        filter.process (sumOf (tick (0) + tick (1)));
        return filter.high;
    }

private:
    Quad tick (int half)
    {
        Quad const now = phases[half], moved = now + increments[half];
        phases[half] = moved >= 1 ? moved - 2 : moved;
        return now * gains[half];
    }

    Quad phases[2] {}, increments[2] {}, gains[2] {}, ratios { 1, 1, 1, 1 };
    ClampedSvf<float> filter;
};

class SuperSawOsc : public VtoOsc, public DrawnCurve
{
public:
    enum
    {
        detune = firstOwnParameter,
        sideMix
    };

    SuperSawOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info), DrawnCurve (static_cast<VtoPlugin&> (*this))
    {
        addParameter (detune, "Detune", 0.5f).drawn = true;
        addParameter (sideMix, "Mix", 0.5f).drawn = true;
    }

    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        constexpr float phases[] { 0.75f, 0.878f, 0.179f, 0.282f, 0.385f, 0.4865f, 0.5682f }; // any, but always these

        SuperSaw saws;
        saws.setDetune (getParameter (detune));
        saws.setMix (getParameter (sideMix));
        saws.setPitch (phasePerPoint (points, numCycles));

        for (int saw = 0; saw < SuperSaw::numSaws; ++saw)
            saws.setPhase (saw, phases[saw]);

        for (int pass = 0; pass < 2; ++pass)
            trace (points, [&] { return saws.next(); });
    }

    struct Voice : MonoVoice
    {
        using MonoVoice::MonoVoice;

        void handleParameterChange (int index, float value) override
        {
            switch (index)
            {
                case detune:
                    saws.setDetune (value);
                    pitchDirty = true;
                    break;
                case sideMix: mixGlide.set (value); break;
                default: OscVoice::handleParameterChange (index, value);
            }
        }

        void clearState() override { mixGlide.settle(); }

        void noteOn (uint8_t newChannel, uint8_t newKey, uint8_t keyVelocity) override
        {
            OscVoice::noteOn (newChannel, newKey, keyVelocity);

            for (int saw = 0; saw < SuperSaw::numSaws; ++saw)
                saws.setPhase (saw, randomBipolar());
        }

        void updateFrequency (float keyNote) override { saws.setPitch (cyclesPerSample (keyNote)); }

        bool process (float**, float** out, int offset, int frames) override
        {
            mixGlide.duringPiece (offset, frames,
                                  [&] (float now, int from, int count)
                                  {
                                      saws.setMix (now);
                                      addWave (out, from, count, saws);
                                  });
            return true;
        }

        SuperSaw saws;
        Gliding<float> mixGlide;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};
} // namespace

VtoOsc* newSuperSawOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SuperSawOsc (instrument, name, info);
}
} // namespace Vto
