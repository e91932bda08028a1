// A triangle of any symmetry, an octave below the key, with parabolas for corners (polynomial transition regions).

#include "engine/oscillators/DrawnWaves.h"
#include "engine/oscillators/MonoVoice.h"

namespace Vto
{
namespace
{
/** Both sides are computed as a rise from -1 to 1; the sign turns the second into the fall. */
class TriangleWave
{
public:
    void restart()
    {
        position = 0;
        sign = 1;
    }

    /** A side of less than half a sample would throw its corners far beyond full scale. */
    void set (float cyclesPerSample, float fallShare)
    {
        cycles = std::min (cyclesPerSample, 0.5f);
        fallShare = std::clamp (fallShare, 0.5f * cycles, 1 - 0.5f * cycles);

        slope = 1 / (sign > 0 ? 1 - fallShare : fallShare);
        nextSlope = 1 / (sign > 0 ? fallShare : 1 - fallShare);
        position = std::clamp (position, -1 - slope * cycles, 1 + slope * cycles);
    }

    float next()
    {
        position += 2 * slope * cycles;

        if (position <= 1 - slope * cycles)
            return sign * position;

        float const overshoot = (position - 1) / slope, intoCorner = overshoot + cycles;
        float const y = sign * (position - (slope + nextSlope) * intoCorner * intoCorner / (4 * cycles));

        position = overshoot * nextSlope - 1;
        sign = -sign;
        std::swap (slope, nextSlope);
        return y;
    }

private:
    float position = 0, sign = 1, cycles = 0, slope = 2, nextSlope = 2;
};

class TriOsc : public VtoOsc, public DrawnCurve
{
public:
    enum
    {
        sub = firstOwnParameter,
        shape
    };

    TriOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info), DrawnCurve (static_cast<VtoPlugin&> (*this))
    {
        addSubParameter (*this, sub);
        addParameter (shape, "Shape", 0.5f).drawn = true;
    }

    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        TriangleWave wave;
        wave.set (phasePerPoint (points, numCycles), mix (0.02f, 0.98f, getParameter (shape)));

        for (int pass = 0; pass < 2; ++pass)
            trace (points, [&] { return wave.next(); });
    }

    struct Voice : MonoVoice
    {
        using MonoVoice::MonoVoice;

        void handleParameterChange (int index, float value) override
        {
            OscVoice::handleParameterChange (index, value);
            pitchDirty = pitchDirty || index == sub || index == shape;
        }

        void noteOn (uint8_t newChannel, uint8_t newKey, uint8_t keyVelocity) override
        {
            OscVoice::noteOn (newChannel, newKey, keyVelocity);
            wave.restart();
        }

        void updateFrequency (float keyNote) override
        {
            wave.set (0.5f * subOctave (paramValue (sub)) * cyclesPerSample (keyNote),
                      mix (0.01f, 0.99f, paramValue (shape)));
        }

        bool process (float**, float** out, int offset, int frames) override
        {
            addWave (out, offset, frames, wave);
            return true;
        }

        TriangleWave wave;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};
} // namespace

VtoOsc* newTriangleOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new TriOsc (instrument, name, info);
}
} // namespace Vto
