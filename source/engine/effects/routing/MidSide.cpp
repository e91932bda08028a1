// "@MSPR": runs what the two channels have in common, and what they differ in, through a group each.
#include "engine/effects/routing/BandedEffect.h"

namespace Vto
{
namespace
{

class MidSideProcessorEffect : public BandedEffect
{
public:
    MidSideProcessorEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : BandedEffect (instrument, name, info, { { "Mid", "mid" }, { "Side", "side" } })
    {
    }

    struct Voice : BandedEffect::Voice
    {
        using BandedEffect::Voice::Voice;

        bool process (float** in, float** out, int offset, int frames) override
        {
            float **mid = channelsOf (0), **side = channelsOf (1);
            frames = std::min (frames, owner.buffers.size);

            for (int i = 0; i < frames; ++i)
            {
                float const left = in[0][offset + i], right = in[1][offset + i];
                mid[0][i] = mid[1][i] = (left + right) * 0.5f;
                side[0][i] = side[1][i] = (left - right) * 0.5f;
            }

            processBand (0, frames);
            processBand (1, frames);

            // Each part is one signal, so only the left output of its group counts.
            mixFrames (in, out, offset, frames, wet(),
                       [m = mid[0], s = side[0]] (Stereo) mutable { return Stereo (*m++) + Stereo (1, -1) * *s++; });
            return true;
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoEffect* newMidSideProcessor (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidSideProcessorEffect (instrument, name, info);
}

} // namespace Vto
