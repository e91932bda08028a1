// "@Mono": puts one channel, the sum or the difference on both sides, or swaps the sides.
#include "engine/dsp/Transitions.h"
#include "engine/dsp/WithConstant.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

class MonoEffect : public VtoEffect
{
public:
    enum
    {
        mode = firstOwnParameter
    };

    enum Mode
    {
        left,
        right,
        sum,
        mean,
        difference,
        doubleDifference,
        swapped
    };

    MonoEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        addParameter (mode, "Mode", 0,
                      choiceText ({ "L", "R", "L+R (-3dB)", "L+R (-6dB)", "L-R (+3dB)", "L-R (+6dB)", "Swapped" }));
    }

    static Stereo fold (int mode, Stereo x)
    {
        switch (mode)
        {
            case right: return Stereo (x[1]);
            case sum: return Stereo (0.707f * (x[0] + x[1]));
            case mean: return Stereo (0.5f * (x[0] + x[1]));
            case difference: return Stereo (1.414f * (x[0] - x[1]));
            case doubleDifference: return Stereo (2 * (x[0] - x[1]));
            case swapped: return Stereo (x[1], x[0]);
            default: return Stereo (x[0]);
        }
    }

    struct Voice : DryWetRampVoice
    {
        using DryWetRampVoice::DryWetRampVoice;

        void handleParameterChange (int index, float value) override
        {
            if (index == mode)
                modes.set (choose (value, swapped + 1));
        }

        void clearState() override { modes.settle (plugin->getSampleRate()); }

        bool process (float** in, float** out, int offset, int frames) override
        {
            LinearRamp& amount = wet();
            auto const run = [&] (auto folded)
            {
                if (amount.remaining == 0)
                    mixFrames (in, out, offset, frames, amount.value, folded); // half the work of so short a loop
                else
                    mixFrames (in, out, offset, frames, amount, folded);
            };

            if (modes.isSettled())
                withConstant<swapped + 1> (modes.present(),
                                           [&] (auto m) { run ([=] (Stereo x) { return fold (m, x); }); });
            else
                modes.duringPiece (
                    [&] (auto& blend)
                    {
                        run (
                            [&] (Stereo x)
                            {
                                blend.nextFrame();
                                return blend ([x] (int m) { return fold (m, x); });
                            });
                    });

            return true;
        }

        Crossfade<int> modes;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoEffect* newMono (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MonoEffect (instrument, name, info);
}

} // namespace Vto
