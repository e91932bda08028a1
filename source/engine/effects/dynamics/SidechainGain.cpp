// "@SidechainGain": applies to its own signal the gains that a sidechain compressor elsewhere worked out last.
#include "engine/effects/dynamics/Compressors.h"
#include "engine/instrument/StereoBuffers.h"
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

    struct Voice : DryWetRampVoice
    {
        explicit Voice (SidechainGainEffect* e) : DryWetRampVoice (e), effect (*e) {}

        bool process (float** in, float** out, int offset, int frames) override
        {
            auto* compressor = effect.key.get();

            if (compressor == nullptr)
            {
                copyStereo (StereoAt (in, offset), StereoAt (out, offset), frames);
                return true;
            }

            keepRunning (*compressor, frames);
            auto const& gains = compressor->gains;

            forEachFrame (in, out, offset, frames,
                          [&, frame = position.locate (gains, effect.getFrame(), frames), &depth = wet()] (
                              Stereo x) mutable { return x * mix (1, gains.at (frame++), depth.next()); });
            return true;
        }

        /** A layer is not rendered between its notes or while muted, which would leave the sound ducked. */
        void keepRunning (SidechainCompressorEffect& compressor, int frames)
        {
            framesWithoutNews = compressor.gains.numWritten == numSeen ? framesWithoutNews + frames : 0;

            if (framesWithoutNews > effect.getControlRate())
                compressor.hearSilence (frames);

            numSeen = compressor.gains.numWritten;
        }

        SidechainGainEffect& effect;
        TapReader<float> position;
        uint64_t numSeen = 0;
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
