// "LorenzLfo" and "RosslerLfo": the coordinates of a point that wanders over a strange attractor.
#include "engine/modulators/lfo/LfoType.h"

namespace Vto
{
namespace
{

struct Point
{
    float x, y, z;
};

// A system is its settings and its equations. Euler's method leaves the attractor with steps beyond the longest.

struct Lorenz : Settings
{
    static constexpr Point origin { 0.5f, 0.5f, 0.5f };
    static constexpr float timePerCycle = 1, longestStep = 0.024f, fewestSteps = 32;

    float sigma = 10, r = 28, b = 8.0f / 3;

    Lorenz()
    {
        add ("sigma", sigma);
        add ("r", r);
        add ("b", b);
    }

    Point slopeAt (Point p) const { return { sigma * (p.y - p.x), p.x * r - p.y - p.z * p.x, p.x * p.y - b * p.z }; }
};

struct Rossler : Settings
{
    static constexpr Point origin { 1, 1, 1 };
    static constexpr float timePerCycle = 2.91f, longestStep = 0.08f, fewestSteps = 1;

    float a = 0.15f, b = 0.2f, c = 10;

    Rossler()
    {
        add ("a", a);
        add ("b", b);
        add ("c", c);
    }

    Point slopeAt (Point p) const { return { -p.y - p.z, p.x + a * p.y, b + p.z * (p.x - c) }; }
};

template <class System>
class ChaoticLfo : public LfoType
{
public:
    enum
    {
        range = firstOwnParameter
    };

    ChaoticLfo (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info, Names outputs)
        : LfoType (instrument, name, info, std::move (outputs))
    {
        useSettings (system);
        addParameter (range, "Range", 0.5f);

        parameters[speed].range = [this]
        {
            return showsTempoDivisions (*this) ? std::pair (getTempoSyncedHz (0), getTempoSyncedHz (1))
                                               : std::pair (rates.hz.min, rates.hz.max);
        };
    }

    struct Voice : LfoVoiceOf<ChaoticLfo>
    {
        using LfoVoiceOf<ChaoticLfo>::LfoVoiceOf;

        void start() override
        {
            LfoVoiceOf<ChaoticLfo>::start();
            point = System::origin;
        }

        void handleParameterChange (int index, float) override
        {
            if (index == speed || index == speedMultiplier)
                followTempo();
        }

        void settingsApplied() override { followTempo(); }

        void followTempo() override
        {
            constexpr float mostSteps = 128; // beyond what they cover, it gets no faster

            // In floats: the last digit decides where the point will have wandered after a while.
            auto& lfo = this->modulator;
            float const hz =
                speedFactor (this->paramValue (speedMultiplier)) * hzAt (lfo, this->paramValue (speed), lfo.rates.hz);
            float const cycles = Ostrak::finiteOrZero (lfo.cyclesPerTick (hz));

            float const time = std::max (cycles, 0.0f) * System::timePerCycle;
            float const steps = std::clamp (std::ceil (time / System::longestStep), System::fewestSteps, mostSteps);
            numSteps = (int) steps;
            step = std::min (time / steps, System::longestStep);
        }

        void updateModulation() override
        {
            Point p = point;

            for (int i = 0; i < numSteps; ++i)
            {
                Point const slope = this->modulator.system.slopeAt (p);
                p = { p.x + slope.x * step, p.y + slope.y * step, p.z + slope.z * step };
            }
            point = std::isfinite (p.x + p.y + p.z) ? p : System::origin;
        }

        float getModulationValue (int output) override
        {
            float const coordinate = output == 0 ? point.x : output == 1 ? point.y : point.z - 0.5f;
            return this->inRange (std::clamp ((0.1f * this->paramValue (range) * coordinate + 1) / 2, 0.0f, 1.0f));
        }

        Point point = System::origin;
        float step = 0;
        int numSteps = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    System system;
};

} // namespace

VtoModulator* newLorenzLfo (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ChaoticLfo<Lorenz> (instrument, name, info, { "V1", "V2" });
}

VtoModulator* newRosslerLfo (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ChaoticLfo<Rossler> (instrument, name, info, { "v1", "v2", "v3" });
}

} // namespace Vto
