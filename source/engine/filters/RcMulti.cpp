// "@RCSMPL": the cheapest filter. An RC low-pass, an RC high-pass, or the two in series.
#include "engine/dsp/OnePole.h"
#include "engine/plugins/Filter.h"

namespace Vto
{
namespace
{

class RcKernel
{
public:
    enum
    {
        low,
        high,
        band
    };

    static constexpr int numModes = 3;
    int mode = low;

    void clear() { lowPassed = highPass.lastIn = highPass.lastOut = 0; }

    /** A cubic stands in for 1 - exp (-pi cycles). It is held to 1, or low sample rates would be unstable. */
    void set (float cycles, float /*resonance*/)
    {
        k = std::min (((1.448f * cycles - 3.482f) * cycles + 2.897f) * cycles, 1.0f);
        highPass.keep = 1 - k;
    }

    template <int response>
    Stereo tick (Stereo x)
    {
        if constexpr (response != low)
            x = highPass.process (x);

        if constexpr (response != high)
            x = lowPassed += (x - lowPassed) * k;

        return x;
    }

private:
    float k = 0;
    Stereo lowPassed;
    DcBlocker<Stereo> highPass;
};

struct OneZeroLowpassSettings : Settings
{
    bool monoInput = false;
    float cutoffSmoothingTimeMs = 0;

    OneZeroLowpassSettings()
    {
        add ("monoInput", monoInput);
        add ("cutoffSmoothingTimeMs", cutoffSmoothingTimeMs);
    }
};

class OneZeroLowpassEffect : public VtoFilter
{
public:
    enum
    {
        mode = cutoff + 1
    };

    OneZeroLowpassEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoFilter (instrument, name, info)
    {
        useSettings (settings);
        addCutoff();
        addShape (mode, "", 0, choiceText ({ "LowPass", "HiPass", "Bandpass" }));
    }

    NoteCutoff cutoffLaw() const override { return { 0, 1.75f }; }

    void computeImpulseResponse (std::vector<float>& samples) override
    {
        RcKernel kernel;
        kernel.set (cyclesAt (getParameter (cutoff)), 0);
        kernel.mode = choose (getParameter (mode), RcKernel::numModes);
        strikeKernel (kernel, samples);
    }

    struct Voice : FilterVoice<RcKernel>
    {
        // It has no resonance, so the second time is never used.
        explicit Voice (OneZeroLowpassEffect* f)
            : FilterVoice (f, f->settings.cutoffSmoothingTimeMs, f->settings.cutoffSmoothingTimeMs,
                           f->settings.monoInput)
        {
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == mode)
                change.request (choose (value, RcKernel::numModes));
            else
                FilterVoice::handleParameterChange (index, value);
        }

        void select() override { kernel.mode = choose (paramValue (mode), RcKernel::numModes); }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    OneZeroLowpassSettings settings;
};

} // namespace

VtoEffect* newRcFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new OneZeroLowpassEffect (instrument, name, info);
}

} // namespace Vto
