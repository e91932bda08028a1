// "nQMod": offers the values that another plug-in publishes, such as the tape's speed, as modulation outputs.
#include "engine/plugins/Effect.h"
#include "engine/plugins/Links.h"
#include "engine/plugins/Modulator.h"

namespace Vto
{
namespace
{

class VtoQMod : public VtoModulator
{
public:
    VtoQMod (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoModulator (instrument, name, info)
    {
        source.onTargetLeft = [this] { dropSource(); };
    }

    void start() override
    {
        VtoModulator::start();
        add (hub()->effectVoicesRebuilt, [this] (VtoEffect* effect) { followRebuilt (*effect); });
    }

    int getNumModulationOutputs() override { return source.get() != nullptr ? (int) source.get()->values.size() : 0; }

    std::string getOutputName (int output) override
    {
        if (source.get() == nullptr)
            return "none";

        return isOutput (output) ? source.get()->names[(size_t) output] : "*** Invalid QMOD ***";
    }

    void getState (picojson::value& out) override
    {
        VtoModulator::getState (out);

        if (source.get() != nullptr)
            Ostrak::makeObject (out)["qmodSourcePlugin"] = picojson::value (source.getUid());
    }

    bool setState (picojson::value const& in) override
    {
        if (! VtoModulator::setState (in))
            return false;

        source.connect (Ostrak::getMemberOr<std::string> (in, "qmodSourcePlugin", {}));
        return true;
    }

    void finishLoading (int pass) override
    {
        VtoModulator::finishLoading (pass);

        if (pass == 1)
        {
            source.resolve();
            showOutputs(); // the host may send no audio before the song plays
        }
    }

    struct Voice : ModulatorVoice
    {
        explicit Voice (VtoQMod* m) : ModulatorVoice (m), modulator (*m) {}

        float getModulationValue (int output) override
        {
            return modulator.isOutput (output) ? (float) modulator.source.get()->values[(size_t) output] : 0.0f;
        }

        VtoQMod& modulator;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    bool isOutput (int output) { return output >= 0 && output < getNumModulationOutputs(); }

    // With a voice for each note, the publisher's values would be those of whichever note came last.
    void followRebuilt (VtoEffect& effect)
    {
        if (effect.getUid() == source.getUid() && effect.processingLevel == 0)
            dropSource();
    }

    void dropSource()
    {
        removeAllLinks();
        source.connect ({});
        o = 0;
    }

    PluginLink<VtoQmodSource> source { *this };
};

} // namespace

VtoModulator* newQMod (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoQMod (instrument, name, info);
}

} // namespace Vto
