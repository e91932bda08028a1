// The base of the two LFOs with a choice of waves: the list that "Shape" offers, and where each wave starts.
#pragma once

#include "engine/dsp/Noise.h"
#include "engine/dsp/Waves.h"
#include "engine/modulators/lfo/LfoType.h"
#include "engine/plugins/Curve.h"

namespace Vto
{

/** The extended LFO's further waves. */
namespace RandomShape
{
enum
{
    stepped = LfoShape::count,
    gliding,
    count
};
}

class LfoShapeSettings : public Settings
{
public:
    using Phases = std::array<float, RandomShape::count>;
    static constexpr Phases defaultPhases {
        -1, -1, 0, -0.5f, -1, -1, -1
    }; // the lowest point, but the top of "Ramp Down"

    /** All shapes are offered at first; the list, as JSON, is that of stored settings without one. */
    LfoShapeSettings (int numShapes, std::string shapesWhenAbsent)
        : numShapes (numShapes), textWhenAbsent (std::move (shapesWhenAbsent))
    {
        for (int wave = 0; wave < numShapes; ++wave)
            offered.push_back (wave);

        writeOffered();
        add ("shapes", offeredText);
    }

    void getState (picojson::value& out) override
    {
        Settings::getState (out);
        Ostrak::makeObject (out)["startPhases"] =
            picojson::value (picojson::array (startPhases.begin(), startPhases.begin() + numShapes));
    }

    void reset() override
    {
        Settings::reset();
        startPhases = defaultPhases;
        parseOffered();
    }

    int const numShapes;
    std::vector<int64_t> offered;
    Phases startPhases = defaultPhases;

private:
    // "Ramp Down" came last but stands first: older states lack it, and their phases are those of the others.
    void afterReading (picojson::value const& json) override
    {
        offeredText = Ostrak::getMemberOr (json, "shapes", textWhenAbsent);
        parseOffered();

        startPhases = defaultPhases;
        auto const& stored = Ostrak::getElements (Ostrak::getMember (json, "startPhases"));
        auto entry = stored.rbegin();

        for (int wave = numShapes - 1; wave >= 0 && entry != stored.rend(); --wave, ++entry)
            if (Ostrak::isNumber (*entry))
                startPhases[(size_t) wave] = (float) std::clamp (Ostrak::toDouble (*entry), -1.0, 1.0);
    }

    void parseOffered()
    {
        picojson::value json;
        Ostrak::parseJson (json, offeredText);
        offered.clear();

        for (auto const& entry : Ostrak::getElements (json))
            if (entry.is<int64_t>())
                offered.push_back (entry.get<int64_t>());

        writeOffered();
    }

    void writeOffered()
    {
        offeredText = Ostrak::toJsonText (picojson::value (picojson::array (offered.begin(), offered.end())));
    }

    std::string offeredText; // as JSON
    std::string const textWhenAbsent;
};

class ShapedLfo : public LfoType, public DrawnCurve
{
public:
    enum
    {
        randomPhase = LfoType::firstOwnParameter,
        retrigger,
        firstOwnParameter
    };

    ShapedLfo (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info, int numShapes,
               std::string const& shapesWhenAbsent)
        : LfoType (instrument, name, info), DrawnCurve (static_cast<VtoPlugin&> (*this)),
          shapes (numShapes, shapesWhenAbsent)
    {
        useSettings (shapes);

        addParameter (randomPhase, "Random Phase", 0, Ostrak::formatOnOff).steps = 2;
        addParameter (retrigger, "Retrigger", 0, Ostrak::formatOnOff).steps = 2;

        parameters[retrigger].acts = true;
        parameters[shape].name = "Shape";
        parameters[shape].text = [this] (float v) { return getWaveformName (shapeAt (v)); };
        parameters[shape].steps = [this] { return (int) shapes.offered.size(); };
        parameters[speed].steps = [this]
        { return showsTempoDivisions (*this) ? (int) getTempoDivisions().entries.size() : 0; };
        parameters[speedMultiplier].steps = 9;

        for (int index : { shape, minimum, maximum })
            parameters[(size_t) index].drawn = true;
    }

    int getNumWaveforms() override { return shapes.numShapes; }

    std::string getWaveformName (int index) override
    {
        static constexpr char const* names[] { "Ramp Down", "Ramp Up", "Triangle", "Sine", "Square", "RND1", "RND2" };
        return isShape (index) ? names[index] : "";
    }

    /** -1, which is flat, where the list is empty or holds a foreign number. */
    int shapeAt (float v) const
    {
        auto const& offered = shapes.offered;
        auto const selected = offered.empty() ? -1 : offered[(size_t) choose (v, (int) offered.size())];
        return isShape (selected) ? (int) selected : -1;
    }

    /** Where a restart puts the phase of that wave. */
    float startPhaseOf (int wave)
    {
        if (getParameter (randomPhase) != 0)
            return randomBipolar();

        return isShape (wave) ? shapes.startPhases[(size_t) wave] : -1;
    }

    /** A cycle is 2 long, and no step is longer than half of it. */
    static double phaseIncrement (double cyclesPerStep) { return 2 * std::clamp (cyclesPerStep, 0.0, 0.5); }

protected:
    /** A wave of 0 to 1 as the editor draws it: between "Min" and "Max", on a scale of -1 to 1. */
    float drawnPoint (float wave) { return 2 * mix (getParameter (minimum), getParameter (maximum), wave) - 1; }

private:
    bool isShape (int64_t wave) const { return wave >= 0 && wave < shapes.numShapes; }

    LfoShapeSettings shapes;
};

/** Lets an LFO run through one cycle and no further, while it is on. */
struct SingleShot
{
    bool on = false;
    float phaseLeft = 2;

    bool hasEnded() const { return on && phaseLeft <= 0; }

    /** Whether the LFO may take the step. */
    bool allows (float increment)
    {
        if (! on)
            return true;

        bool const fits = phaseLeft > 0 && phaseLeft >= increment;
        phaseLeft = fits ? phaseLeft - increment : 0;
        return fits;
    }
};

/** A cycle runs from -1 to 1. Floats would leave the beat within hours. */
struct LfoPhase
{
    double increment = 0, phase = 0;
    int shape = LfoShape::rampUp;

    /** True when a new cycle begins. */
    bool advance (double step)
    {
        phase += step;

        if (phase < 1)
            return false;

        phase -= 2;
        return true;
    }
};

/** What the voices of the two LFOs share. Each type steps its `lfo` into `wave`. */
template <class Type, class Lfo>
struct ShapedLfoVoice : LfoVoiceOf<Type>
{
    using LfoVoiceOf<Type>::LfoVoiceOf;

    void handleParameterChange (int index, float value) override
    {
        if (index == ShapedLfo::shape)
            lfo.shape = this->modulator.shapeAt (value);
        else if (index == ShapedLfo::speed || index == ShapedLfo::speedMultiplier)
            followTempo();
    }

    void settingsApplied() override
    {
        lfo.shape = this->modulator.shapeAt (this->paramValue (ShapedLfo::shape));
        followTempo();
    }

    void followTempo() override
    {
        int const perLongTick = this->modulator.ticksPerLongTick();
        lfo.increment = ShapedLfo::phaseIncrement (this->cyclesPerTick() * perLongTick) / perLongTick;
    }

    float getModulationValue (int) override { return this->inRange (wave); }

    Lfo lfo;
    SingleShot shot;
    float wave = 0;
};

} // namespace Vto
