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
    SidechainGainEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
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
            auto* compressor = effect.key.get();
            float const depth = paramValue (dryWet);
            int frame = pieceFrame;

            if (compressor != nullptr)
                keepRunning (*compressor, frames);

            forEachFrame (in, out, offset, frames,
                          [&] (Stereo x) {
                              return compressor != nullptr ? x * mix (1, compressor->gainOfFrame (frame++), depth) : x;
                          });
            return true;
        }

        /** A layer is not rendered between its notes or while muted, which would leave the sound ducked. */
        void keepRunning (SidechainCompressorEffect& compressor, int frames)
        {
            framesWithoutNews = compressor.getNumPieces() == piecesSeen ? framesWithoutNews + frames : 0;

            if (framesWithoutNews > effect.getControlRate())
                compressor.hearSilence (frames);

            piecesSeen = compressor.getNumPieces();
        }

        SidechainGainEffect& effect;
        uint64_t piecesSeen = 0;
        int64_t framesWithoutNews = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    PluginLink<SidechainCompressorEffect> key { *this };
};

} // namespace

VtoEffect* newSidechainGain (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SidechainGainEffect (instrument, name, info);
}

} // namespace Vto
