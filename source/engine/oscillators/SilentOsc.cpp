// No sound, but a voice that lasts as long as its key: it keeps a layer's note alive for modulators and effects.

#include "engine/plugins/Oscillator.h"

namespace Vto
{
namespace
{
class SilentOsc : public VtoOsc
{
public:
    SilentOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info)
    {
    }

    struct Voice : OscVoice
    {
        using OscVoice::OscVoice;

        void updateFrequency (float) override {}
        bool process (float**, float**, int, int) override { return held || sustainRelease != 0; }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};
} // namespace

VtoOsc* newSilentOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SilentOsc (instrument, name, info);
}
} // namespace Vto
