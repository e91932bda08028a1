// "lLFO": one of five waves between "Min" and "Max", free or in time with the host, endless or once.
#include "engine/dsp/Noise.h"
#include "engine/dsp/Waves.h"
#include "engine/plugins/Curve.h"
#include "engine/plugins/Modulator.h"
#include "engine/plugins/Tempo.h"

namespace Vto
{
namespace
{

bool isShape (int64_t shape) { return shape >= 0 && shape < LfoShape::count; }

std::string shapeName (int shape)
{
    static constexpr char const* names[LfoShape::count] { "Ramp Down", "Ramp Up", "Triangle", "Sine", "Square" };
    return isShape (shape) ? names[shape] : "";
}

struct LfoSettings : Settings
{
    using Phases = std::array<float, LfoShape::count>;
    static constexpr Phases defaultPhases { -1, -1, 0, -0.5f, -1 }; // the lowest point, but the top of "Ramp Down"

    float minFreq = 0.1f, maxFreq = 20; // Hz with "Speed" at 0 and 1
    bool legacyMode = false;            // the program is older than "Speed x"
    bool oneShot = false;
    Phases startPhases = defaultPhases;
    std::string shapesText = "[0,1,2,3,4]"; // the shapes that "Shape" offers, as JSON
    std::vector<int64_t> shapes;

    LfoSettings()
    {
        add ("minFreq", minFreq);
        add ("maxFreq", maxFreq);
        add ("legacyMode", legacyMode).afterReset = 1;
        add ("oneShot", oneShot);
        add ("shapes", shapesText);
        parseShapes();
    }

    void getState (picojson::value& out) override
    {
        Settings::getState (out);
        Ostrak::makeObject (out)["startPhases"] =
            picojson::value (picojson::array (startPhases.begin(), startPhases.end()));
    }

    void reset() override
    {
        Settings::reset();
        startPhases = defaultPhases;
        parseShapes();
    }

    // "Ramp Down" came last but stands first: older states lack it, and their phases are those of the other four.
    void afterReading (picojson::value const& json) override
    {
        shapesText = Ostrak::getMemberOr<std::string> (json, "shapes", "[1,2,3,4]");
        parseShapes();

        startPhases = defaultPhases;
        auto const& stored = Ostrak::getElements (Ostrak::getMember (json, "startPhases"));
        auto phase = startPhases.rbegin();

        for (auto entry = stored.rbegin(); entry != stored.rend() && phase != startPhases.rend(); ++entry, ++phase)
            if (Ostrak::isNumber (*entry))
                *phase = (float) std::clamp (Ostrak::toDouble (*entry), -1.0, 1.0);
    }

    void parseShapes()
    {
        picojson::value json;
        Ostrak::parseJson (json, shapesText);
        shapes.clear();

        for (auto const& entry : Ostrak::getElements (json))
            if (entry.is<int64_t>())
                shapes.push_back (entry.get<int64_t>());

        shapesText = Ostrak::toJsonText (picojson::value (picojson::array (shapes.begin(), shapes.end())));
    }
};

class VtoLFO : public VtoModulator, public DrawnCurve
{
public:
    enum
    {
        shape = firstOwnParameter,
        minimum,
        maximum,
        speed,
        speedMultiplier,
        randomPhase,
        retrigger
    };

    VtoLFO (VtoInstrument* instrument, std::string const& name)
        : VtoModulator (instrument, name, typeInfo ("lLFO")), DrawnCurve (static_cast<VtoPlugin&> (*this))
    {
        useOwnTempoDivisions();
        useSettings (settings);

        addParameter (shape, "Shape", 0, [this] (float v) { return shapeName (shapeAt (v)); });
        addParameter (minimum, "Min", 0);
        addParameter (maximum, "Max", 1);
        addParameter (speed, "Speed", 0.25f,
                      [this] (float v)
                      { return hzText (*this, v, rateLaw(), speedFactor (getParameter (speedMultiplier))); });
        addParameter (speedMultiplier, "Speed x", 0.5f, speedFactorText).steps = 9;
        addParameter (randomPhase, "Random Phase", 0, Ostrak::formatOnOff).steps = 2;
        addParameter (retrigger, "Retrigger", 0, Ostrak::formatOnOff).steps = 2;

        parameters[shape].steps = [this] { return (int) settings.shapes.size(); };
        parameters[speed].steps = [this]
        { return showsTempoDivisions (*this) ? (int) getTempoDivisions().entries.size() : 0; };

        for (int index : { shape, minimum, maximum })
            parameters[(size_t) index].drawn = true;
    }

    /** -1, which is flat, where the list is empty or holds a foreign number. */
    int shapeAt (float v) const
    {
        auto const& offered = settings.shapes;
        auto const selected = offered.empty() ? -1 : offered[(size_t) choose (v, (int) offered.size())];
        return isShape (selected) ? (int) selected : -1;
    }

    PowerLaw rateLaw() const { return { settings.minFreq, settings.maxFreq, 4 }; }

    bool setProgramState (picojson::value const& in, bool full) override
    {
        constexpr float halfSpeed = 0.375f;

        useOwnTempoDivisions();

        if (! VtoModulator::setProgramState (in, full))
            return false;

        // Once only: what the user makes of "Speed x" afterwards must survive the next load.
        if (std::exchange (settings.legacyMode, false))
            setParameter (speedMultiplier, halfSpeed);

        return true;
    }

    int getNumWaveforms() override { return LfoShape::count; }
    std::string getWaveformName (int index) override { return shapeName (index); }

    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        int const drawnShape = shapeAt (getParameter (shape));

        for (size_t i = 0; i < points.size(); ++i)
        {
            float const cycles = (float) i * (float) numCycles / (float) points.size();
            float const wave = lfoWave (drawnShape, 2 * (cycles - std::floor (cycles)) - 1);
            points[i] = 2 * mix (getParameter (minimum), getParameter (maximum), wave) - 1;
        }
    }

    struct Voice : ModulatorVoice
    {
        explicit Voice (VtoLFO* m) : ModulatorVoice (m), modulator (*m) {}

        void start() override
        {
            ModulatorVoice::start();
            restart();
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == shape)
                lfo.shape = modulator.shapeAt (value);
            else if (index == speed || index == speedMultiplier)
                updateRate();
            else if (index == retrigger && value > 0.5f)
                restart();
        }

        void settingsApplied() override
        {
            lfo.shape = modulator.shapeAt (paramValue (shape));
            updateRate();
        }

        void tempoSyncChanged (bool) override { updateRate(); }

        void tempoChanged (float bpm) override
        {
            if (bpm != tempo)
                updateRate();
        }

        void updateModulation() override
        {
            if (oneShot)
            {
                if (phaseLeft <= 0 || phaseLeft < lfo.increment)
                {
                    phaseLeft = 0;
                    return;
                }
                phaseLeft -= lfo.increment;
            }
            wave = lfo.tick();
        }

        float getModulationValue (int) override { return mix (paramValue (minimum), paramValue (maximum), wave); }

        void updateRate()
        {
            constexpr float mostCyclesPerTick = 0.5f;

            float const hz =
                speedFactor (paramValue (speedMultiplier)) * hzAt (modulator, paramValue (speed), modulator.rateLaw());
            float const cycles = modulator.cyclesPerTick (hz);
            lfo.increment = cycles > 0 ? 2 * std::min (cycles, mostCyclesPerTick) : 0;
            tempo = modulator.getTempo();
        }

        void restart()
        {
            if (modulator.getParameter (randomPhase) != 0)
                lfo.phase = randomBipolar();
            else if (isShape (lfo.shape))
                lfo.phase = modulator.settings.startPhases[(size_t) lfo.shape];

            wave = lfoWave (lfo.shape, lfo.phase);
            oneShot = modulator.settings.oneShot;
            phaseLeft = 2;
        }

        VtoLFO& modulator;
        SimpleLfo lfo;
        float wave = 0;
        float tempo = 0;     // that the rate was worked out for
        float phaseLeft = 0; // of a single shot
        bool oneShot = false;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    LfoSettings settings;
};

} // namespace

VtoModulator* newLfo (VtoInstrument* instrument, std::string const& name) { return new VtoLFO (instrument, name); }

} // namespace Vto
