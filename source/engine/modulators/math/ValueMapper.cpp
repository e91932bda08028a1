// "nValueMapper": a value runs through a list of fractions that have one denominator.
#include "engine/modulators/ModulatorType.h"

namespace Vto
{
namespace
{

struct MapperSettings : Settings
{
    static constexpr char const* defaultMapping = "[ 1, 2, 3, 4 ]";
    static constexpr int64_t defaultDenominator = 4;

    int64_t denominator = defaultDenominator;
    std::string mapping = defaultMapping; // the numerators, as JSON
    bool interpolate = false;
    std::vector<float> entries; // at least two

    MapperSettings()
    {
        add ("nsteps", denominator);
        add ("mapping", mapping);
        add ("interpolate", interpolate);
        parseMapping();
    }

    void reset() override
    {
        Settings::reset();
        parseMapping();
    }

    void afterReading (picojson::value const&) override
    {
        if (denominator == 0)
            denominator = defaultDenominator;

        if (! parseMapping())
        {
            mapping = defaultMapping;
            interpolate = false;
            parseMapping();
        }
    }

    bool parseMapping()
    {
        picojson::value numerators;
        Ostrak::parseJson (numerators, mapping);
        entries.clear();

        for (auto const& numerator : Ostrak::getElements (numerators))
        {
            if (! numerator.is<int64_t>())
                return false;

            entries.push_back ((float) numerator.get<int64_t>() / (float) denominator);
        }
        return entries.size() >= 2;
    }

    float at (float v) const
    {
        if (! interpolate)
            return entries[(size_t) choose (v, (int) entries.size())];

        size_t const last = entries.size() - 1;
        float const position = v * (float) last;
        auto const i = (size_t) position;
        return i < last ? mix (entries[i], entries[i + 1], position - (float) i) : entries[last];
    }
};

class VtoDiscreteValueMapper : public ModulatorType
{
public:
    enum
    {
        input = firstOwnParameter
    };

    VtoDiscreteValueMapper (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info)
    {
        useSettings (settings);
        addParameter (input, "Value");
    }

    struct Voice : VoiceOf<VtoDiscreteValueMapper>
    {
        using VoiceOf::VoiceOf;

        float getModulationValue (int) override { return modulator.settings.at (values[input]); }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    MapperSettings settings;
};

} // namespace

VtoModulator* newValueMapper (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoDiscreteValueMapper (instrument, name, info);
}

} // namespace Vto
