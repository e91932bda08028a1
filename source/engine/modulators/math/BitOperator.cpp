// "nBitOperator": takes four values for the bits of a number, and offers logic on them and an output for each number.
#include "engine/modulators/ModulatorType.h"

#include <bitset>

namespace Vto
{
namespace
{

constexpr int mostBits = 4;

struct BitSettings : Settings
{
    bool radioMode = false; // setting a bit clears the others
    int64_t numBits = mostBits;

    BitSettings()
    {
        add ("radioMode", radioMode);
        add ("numBits", numBits);
    }

    int bitsInUse() const { return (int) std::clamp<int64_t> (numBits, 0, mostBits); }
};

class VtoBitwiseOperator : public ModulatorType
{
public:
    enum
    {
        highestBit = firstOwnParameter,
        lowestBit = highestBit + mostBits - 1
    };

    VtoBitwiseOperator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info, numbered ("", 0, 15, { "Mux", "Or", "And", "Xor" }))
    {
        useSettings (settings);

        for (int bit = 0; bit < mostBits; ++bit)
            addParameter (highestBit + bit, "Bit" + std::to_string (bit + 1));
    }

    void setParameter (int index, float value) override
    {
        ModulatorType::setParameter (index, value);

        if (index >= highestBit && index <= lowestBit && value > 0.5f && settings.radioMode
            && lowestBit - index < settings.bitsInUse())
            for (int other = highestBit; other <= lowestBit; ++other)
                if (other != index)
                    ModulatorType::setParameter (other, 0);
    }

    struct Voice : VoiceOf<VtoBitwiseOperator>
    {
        using VoiceOf::VoiceOf;

        enum Output
        {
            mux,
            anyBit,
            allBits,
            oddBits,
            firstNumber
        };

        float getModulationValue (int output) override
        {
            int const count = modulator.settings.bitsInUse(), highest = (1 << count) - 1;
            std::bitset<mostBits> bits;

            for (int bit = 0; bit < count; ++bit)
                bits[(size_t) bit] = paramValue (lowestBit - bit) > 0.5f;

            auto const number = (int) bits.to_ulong();

            switch (output)
            {
                case mux:
                    return (float) number / (float) (modulator.settings.radioMode ? count + 1 : std::max (highest, 1));
                case anyBit: return number != 0;
                case allBits: return number == highest;
                case oddBits: return (float) (bits.count() % 2);
                default: return output == firstNumber + number;
            }
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    BitSettings settings;
};

} // namespace

VtoModulator* newBitOperator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoBitwiseOperator (instrument, name, info);
}

} // namespace Vto
