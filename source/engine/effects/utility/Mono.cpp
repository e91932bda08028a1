// "@Mono": puts one channel, the sum or the difference on both sides, or swaps the sides.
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

    struct Voice : DryWetRampVoice
    {
        using DryWetRampVoice::DryWetRampVoice;

        bool process (float** in, float** out, int offset, int frames) override
        {
            LinearRamp& amount = wet();
            auto const run = [&] (auto fold)
            {
                if (amount.remaining == 0)
                    mixFrames (in, out, offset, frames, amount.value, fold); // half the work of so short a loop
                else
                    mixFrames (in, out, offset, frames, amount, fold);
            };

            switch (choose (paramValue (mode), swapped + 1))
            {
                case left: run ([] (Stereo x) { return Stereo (x[0]); }); break;
                case right: run ([] (Stereo x) { return Stereo (x[1]); }); break;
                case sum: run ([] (Stereo x) { return Stereo (0.707f * (x[0] + x[1])); }); break;
                case mean: run ([] (Stereo x) { return Stereo (0.5f * (x[0] + x[1])); }); break;
                case difference: run ([] (Stereo x) { return Stereo (1.414f * (x[0] - x[1])); }); break;
                case doubleDifference: run ([] (Stereo x) { return Stereo (2 * (x[0] - x[1])); }); break;
                case swapped: run ([] (Stereo x) { return Stereo (x[1], x[0]); }); break;
            }
            return true;
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoEffect* newMono (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MonoEffect (instrument, name, info);
}

} // namespace Vto
