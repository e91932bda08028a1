// "lLFO": one of five waves between "Min" and "Max", free or in time with the host, endless or once.
#include "engine/modulators/lfo/LfoShapes.h"

namespace Vto
{
namespace
{

struct LfoSettings : Settings
{
    bool legacyMode = false; // the program is older than "Speed x"
    bool oneShot = false;

    LfoSettings()
    {
        add ("legacyMode", legacyMode).afterReset = 1;
        add ("oneShot", oneShot);
    }
};

class VtoLFO : public ShapedLfo
{
public:
    VtoLFO (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ShapedLfo (instrument, name, info, LfoShape::count, "[1,2,3,4]")
    {
        useOwnTempoDivisions();
        useSettings (settings);
    }

    bool setProgramState (picojson::value const& in, bool full) override
    {
        constexpr float halfSpeed = 0.375f;

        useOwnTempoDivisions();

        if (! ShapedLfo::setProgramState (in, full))
            return false;

        // Once only: what the user makes of "Speed x" afterwards must survive the next load.
        if (std::exchange (settings.legacyMode, false))
            setParameter (speedMultiplier, halfSpeed);

        return true;
    }

    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        int const drawnShape = shapeAt (getParameter (shape));

        for (size_t i = 0; i < points.size(); ++i)
        {
            float const cycles = (float) i * (float) numCycles / (float) points.size();
            points[i] = drawnPoint (lfoWave (drawnShape, 2 * (cycles - std::floor (cycles)) - 1));
        }
    }

    struct Voice : ShapedLfoVoice<VtoLFO, LfoPhase>
    {
        using ShapedLfoVoice::ShapedLfoVoice;

        void finishStart() override
        {
            ShapedLfoVoice::finishStart();
            restart();
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == retrigger && value > 0.5f)
                restart();
            else
                ShapedLfoVoice::handleParameterChange (index, value);
        }

        void updateModulation() override
        {
            if (! shot.allows ((float) lfo.increment))
                return;

            wave = lfoWave (lfo.shape, (float) lfo.phase);
            lfo.advance (lfo.increment);
        }

        void restart()
        {
            lfo.phase = modulator.startPhaseOf (lfo.shape);
            wave = lfoWave (lfo.shape, (float) lfo.phase);
            shot = { modulator.settings.oneShot };
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    LfoSettings settings;
};

} // namespace

VtoModulator* newLfo (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoLFO (instrument, name, info);
}

} // namespace Vto
