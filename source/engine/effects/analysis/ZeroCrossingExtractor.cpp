// "@ZCEXT": publishes a gate that is open while its input is positive, judged by the first sample of each piece.
#include "engine/effects/analysis/Listening.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

class ZeroCrossingExtractorEffect : public VtoEffect, public VtoQmodSource
{
public:
    ZeroCrossingExtractorEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);
        addQmodValue ("ZeroCrossings");
    }

    struct Voice : ListeningVoice
    {
        explicit Voice (ZeroCrossingExtractorEffect* e) : ListeningVoice (e), effect (*e) {}

        // Leaves the gate closed until listen next judges a sample.
        void clearState() override { effect.values[0] = 0; }

        void listen (float** in, int) override
        {
            // Index 0 exists because process calls listen with at least one frame. Exactly 0 keeps
            // the gate closed, and so does an unknown source, for which select gives 0. With both
            // sides the sum decides: 0.5 and -0.7 make -0.2, so it is closed.
            effect.values[0] = effect.settings.select (in[0][0], in[1][0]) > 0 ? 1.0f : 0.0f;
        }

        ZeroCrossingExtractorEffect& effect;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    // Hears the left side unless the settings choose another.
    SourceSettings settings;
};

} // namespace

VtoEffect* newZeroCrossingExtractor (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ZeroCrossingExtractorEffect (instrument, name, info);
}

} // namespace Vto
