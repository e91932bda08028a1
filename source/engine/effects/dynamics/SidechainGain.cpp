// "@SidechainGain": applies to its own signal the gains that a sidechain compressor elsewhere worked out last.
#include "engine/effects/dynamics/Compressors.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

class SidechainGainEffect : public VtoEffect
{
public:
    SidechainGainEffect (VtoInstrument* instrument, std::string const& name)
        : VtoEffect (instrument, name, typeInfo ("@SidechainGain"))
    {
    }

    void getState (picojson::value& out) override
    {
        VtoEffect::getState (out);
        Ostrak::makeObject (out)["sidechainUid"] =
            picojson::value (key.get() != nullptr ? key.getUid() : std::string());
    }

    bool setState (picojson::value const& in) override
    {
        if (! VtoEffect::setState (in))
            return false;

        key.connect (Ostrak::getMemberOr<std::string> (in, "sidechainUid", {}));
        return true;
    }

    void finishLoading (int pass) override
    {
        VtoEffect::finishLoading (pass);

        if (pass == 1)
            key.resolve();
    }

    struct Voice : VtoVoice
    {
        explicit Voice (SidechainGainEffect* e) : VtoVoice (e), effect (*e) {}

        bool process (float** in, float** out, int offset, int frames) override
        {
            auto const* compressor = effect.key.get();
            float const depth = paramValue (dryWet);
            int frame = pieceFrame;

            forEachFrame (in, out, offset, frames,
                          [&] (Stereo x) {
                              return compressor != nullptr ? x * mix (1, compressor->gainOfFrame (frame++), depth) : x;
                          });
            return true;
        }

        SidechainGainEffect& effect;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    PluginLink<SidechainCompressorEffect> key { *this };
};

} // namespace

VtoEffect* newSidechainGain (VtoInstrument* instrument, std::string const& name)
{
    return new SidechainGainEffect (instrument, name);
}

} // namespace Vto
