// "@FXVU": the peak levels of its input, for a meter and for modulators.
#include "engine/effects/analysis/Listening.h"
#include "engine/framework/Displays.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

/** These shape the meter's reading only; the published values are plain peaks. */
struct VuMeterSettings : Settings
{
    float dbMin = -96, dbMax = 0;
    bool dbMode = false;

    VuMeterSettings()
    {
        add ("dbMin", dbMin);
        add ("dbMax", dbMax);
        add ("dbMode", dbMode);
    }
};

class VuMeterEffect : public VtoEffect, public Ostrak::VuMeterProviderInterface, public VtoQmodSource
{
public:
    VuMeterEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);
        addParameter (firstOwnParameter, "Unused");
        meter.addUser(); // the modulators, which follow it whether or not it is shown
    }

    // The meter is a member, so the pointer is good only as long as the effect lives.
    Ostrak::VuMeterProvider* getVuMeterProvider() override { return &meter; }

    struct Voice : ListeningVoice
    {
        explicit Voice (VuMeterEffect* e) : ListeningVoice (e), effect (*e) {}

        // Clears the meter as well as the published values, so that neither shows a peak from
        // before.
        void clearState() override
        {
            effect.meter.reset (true);

            for (auto& value : effect.values)
                value = 0;
        }

        void listen (float** in, int frames) override
        {
            auto const& levels = effect.meter.process (in, 0, frames, effect.getSampleRate());
            // Peaks above 1 are cut for the modulators only; the meter has already taken in the
            // full level.
            float const left = std::min (levels[0], 1.0f), right = std::min (levels[1], 1.0f);
            effect.values[effect.peakLeft] = left;
            effect.values[effect.peakRight] = right;
            // The louder side and not a sum: 0.3 and 0.7 give 0.7.
            effect.values[effect.peakMono] = std::max (left, right);
        }

        VuMeterEffect& effect;
    };

    // Hands range and scale to the meter before the voices that feed it exist.
    Ostrak::IVoiceManager* createVoiceManager() override
    {
        meter.setRange (settings.dbMin, settings.dbMax);
        meter.setLogarithmic (settings.dbMode);
        return makeVoices<Voice> (this);
    }

private:
    // These run before the constructor's body but after the base classes are built, which
    // addQmodValue needs. Keeping the indices spares listen from relying on the order in which the
    // values were added.
    size_t const peakLeft = addQmodValue ("Peak L"), peakRight = addQmodValue ("Peak R"),
                 peakMono = addQmodValue ("Peak Mono");
    VuMeterSettings settings;
    // One channel for each side, in the order in which listen reads the levels.
    Ostrak::VuMeterProvider meter { 2 };
};

} // namespace

VtoEffect* newVuMeter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VuMeterEffect (instrument, name, info);
}

} // namespace Vto
