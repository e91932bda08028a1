// Nine small types that compute with their own parameters, which other modulators move. Each is a voice and a row.
#include "engine/dsp/WholeNumbers.h"
#include "engine/modulators/ModulatorType.h"

namespace Vto
{
namespace
{

constexpr int firstInput = VtoModulator::firstOwnParameter;

struct Input
{
    char const* name;
    float defaultValue;
    bool acts = false;
};

template <class Voice>
class ValueProcessor : public ModulatorType
{
public:
    ValueProcessor (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info,
                    std::initializer_list<Input> inputs, Names outputs = { "" })
        : ModulatorType (instrument, name, info, std::move (outputs))
    {
        for (auto const& input : inputs)
            addParameter (getNumParameters(), input.name, input.defaultValue).acts = input.acts;
    }

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

/** Answers its result, unless the type works one out at each reading. */
struct ProcessorVoice : VoiceOf<ModulatorType>
{
    using VoiceOf::VoiceOf;

    float input (int number) const { return values[(size_t) (firstInput + number)]; }
    float getModulationValue (int) override { return result; }

    float result = 0;
};

struct Inverter : ProcessorVoice
{
    using ProcessorVoice::ProcessorVoice;

    float getModulationValue (int) override { return 1 - input (0); }
};

struct Multiplier : ProcessorVoice
{
    using ProcessorVoice::ProcessorVoice;

    float getModulationValue (int) override { return input (0) * input (1); }
};

struct Quantizer : ProcessorVoice
{
    using ProcessorVoice::ProcessorVoice;

    float getModulationValue (int) override
    {
        int const numLevels = std::max (wholeNumber (input (1) * 100), 2);
        return (float) choose (input (0), numLevels) / (float) (numLevels - 1);
    }
};

/** Bipolar inputs count from their middle. */
struct Adder : ProcessorVoice
{
    using ProcessorVoice::ProcessorVoice;

    static constexpr int bipolarSwitch = firstInput + 4;
    static bool isBipolar (VtoPlugin& adder) { return adder.getParameter (bipolarSwitch) > 0.5f; }

    void clearState() override { updateModulation(); }

    void updateModulation() override
    {
        float const sum = input (0) + input (1) + input (2) + input (3);
        result = std::clamp (isBipolar (modulator) ? sum - 1.5f : sum, 0.0f, 1.0f);
    }
};

/** A crossing of the first input through the second goes to whoever reads first after it. */
struct Comparator : ProcessorVoice
{
    using ProcessorVoice::ProcessorVoice;

    float getShownValue (int output) override
    {
        float const a = input (0), b = input (1);
        bool const rose = previous < b && a >= b, fell = previous > b && a <= b;
        return outputOf<5> ({ std::min (a, b), std::max (a, b), (float) rose, (float) fell, (float) (rose || fell) },
                            output);
    }

    float getModulationValue (int output) override
    {
        float const value = getShownValue (output);
        previous = input (0);
        return value;
    }

    float previous = 0;
};

/** Which way the input last moved, and by how much in a long tick: 0.5 is not at all. */
struct Differentiator : ProcessorVoice
{
    using ProcessorVoice::ProcessorVoice;

    // No rate and no pause makes it forget.
    void finishStart() override
    {
        ProcessorVoice::finishStart();
        previous = input (0);
        trend = delta = 0;
    }

    void updateModulation() override
    {
        constexpr float fullBoost = 1000;

        float const change = input (0) - std::exchange (previous, input (0));
        auto const perLongTick = (float) modulator.ticksPerLongTick();
        delta = (std::clamp (perLongTick * change * mix (1, fullBoost, input (1)), -1.0f, 1.0f) + 1) / 2;

        if (change != 0)
            trend = change > 0;
    }

    float getModulationValue (int output) override { return output == 0 ? trend : delta; }

    float previous = 0, trend = 0, delta = 0;
};

/** The input that changed last. */
struct Merger : ProcessorVoice
{
    using ProcessorVoice::ProcessorVoice;

    void handleParameterChange (int index, float value) override
    {
        if (index >= firstInput)
            result = value;
    }
};

struct SampleAndHold : ProcessorVoice
{
    using ProcessorVoice::ProcessorVoice;

    void finishStart() override
    {
        ProcessorVoice::finishStart();
        result = input (0);
    }

    void handleParameterChange (int index, float value) override
    {
        if (index == firstInput + 1 && value == 1)
            result = input (0);
    }
};

/** Each new value, until audio is next rendered. In a voice or a group it hears of none, so the next tick ends it. */
struct Pulse : ProcessorVoice
{
    using ProcessorVoice::ProcessorVoice;

    void handleParameterChange (int index, float value) override
    {
        if (index != firstInput)
            return;

        result = result == value ? 0 : value;
        isNew = true;
    }

    bool process (float**, float**, int, int) override
    {
        result = 0;
        return true;
    }

    void controlTick() override
    {
        ProcessorVoice::controlTick();

        if (! std::exchange (isNew, false))
            result = 0;
    }

    bool isNew = false;
};

} // namespace

VtoModulator* newInverter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ValueProcessor<Inverter> (instrument, name, info, { { "Value", 1 } });
}

VtoModulator* newMultiplier (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ValueProcessor<Multiplier> (instrument, name, info, { { "Value1", 1 }, { "Value2", 1 } });
}

VtoModulator* newQuantizer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ValueProcessor<Quantizer> (instrument, name, info, { { "Value", 0 }, { "Steps", 0 } });
}

VtoModulator* newAdder (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    auto* adder = new ValueProcessor<Adder> (instrument, name, info,
                                             { { "Value1", 0 }, { "Value2", 0 }, { "Value3", 0 }, { "Value4", 0 } });

    for (size_t index = firstInput; index < Adder::bipolarSwitch; ++index)
    {
        adder->parameters[index].bipolar = [adder] { return Adder::isBipolar (*adder); };
        adder->parameters[index].text = [adder] (float v)
        { return std::to_string (nearest (v * 100) - (Adder::isBipolar (*adder) ? 50 : 0)); };
    }

    adder->addParameter (Adder::bipolarSwitch, "Bipolar", 0, Ostrak::formatOnOff);
    return adder;
}

VtoModulator* newComparator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ValueProcessor<Comparator> (instrument, name, info, { { "Value1", 1 }, { "Value2", 1 } },
                                           { "Min", "Max", "Crossing +", "Crossing -", "Crossing +/-" });
}

VtoModulator* newDifferentiator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ValueProcessor<Differentiator> (instrument, name, info, { { "Value", 1 }, { "Boost", 0 } },
                                               { "Trend", "Delta" });
}

VtoModulator* newMerger (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ValueProcessor<Merger> (
        instrument, name, info,
        { { "Value1", 1, true }, { "Value2", 1, true }, { "Value3", 1, true }, { "Value4", 1, true } });
}

VtoModulator* newValueSampler (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ValueProcessor<SampleAndHold> (instrument, name, info, { { "Value", 1 }, { "Trigger", 1, true } });
}

VtoModulator* newValuePulse (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ValueProcessor<Pulse> (instrument, name, info, { { "Value", 1, true } });
}

} // namespace Vto
