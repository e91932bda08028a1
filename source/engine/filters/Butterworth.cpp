// "@TRF0" and "@TRF": a resonant low-pass or high-pass of 12 and of 24 dB an octave.
#include "engine/filters/FilterSettings.h"
#include "engine/filters/kernels/ButterFilter.h"

namespace Vto
{
namespace
{

struct ButterFilterSettings : CutoffTuningSettings
{
    bool approximateCutoff = false;

    ButterFilterSettings() { add ("approximateCutoff", approximateCutoff); }
};

template <int numSections>
class VtoButterFilter : public VtoFilter
{
public:
    using Kernel = ButterFilter<numSections>;

    enum
    {
        highPassOn = resonance + 1
    };

    VtoButterFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoFilter (instrument, name, info)
    {
        useSettings (settings);
        addCutoffWithRange();
        addShape (resonance, "Rez", 0.5f);
        addShape (highPassOn, "HP", 0, Ostrak::formatOnOff);
    }

    NoteCutoff cutoffLaw() const override { return settings.law(); }

    // "HP" is not modulated.
    void tune (Kernel& kernel, std::vector<float> const& values)
    {
        kernel.set (cyclesAt (values[cutoff]), values[resonance], getParameter (highPassOn) > 0.5f,
                    settings.approximateCutoff);
    }

    // The curve leaves the shaper out.
    void computeImpulseResponse (std::vector<float>& samples) override
    {
        Kernel kernel;
        tune (kernel, parameterValues());
        kernel.snap();

        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = kernel.filter (Quad { i == 0 ? kernel.inputGain() : 0 })[0];
    }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (VtoButterFilter* f) : DryWetRampVoice (f), filter (*f) {}

        void noteOff (uint8_t, uint8_t, uint8_t) override {} // a filter ends with its note's other voices
        void handleParameterChange (int index, float) override { stale |= index >= cutoff; }

        void clearState() override
        {
            kernel.setSampleRate (filter.getSampleRate());
            kernel.clear();
            filter.tune (kernel, values);
            kernel.snap();
            stale = false;
        }

        void controlTick() override
        {
            DryWetRampVoice::controlTick();
            kernel.settleIfArrived();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            if (std::exchange (stale, false))
                filter.tune (kernel, values);

            runKernel (kernel,
                       [&] (Kernel& tuned, auto tick)
                       {
                           wet().forEachStretch (frames,
                                                 [&] (int first, int count, float amount, float step)
                                                 {
                                                     forEachFrame (in, out, offset + first, count,
                                                                   [&] (Stereo x)
                                                                   {
                                                                       tuned.wet = amount += step;
                                                                       return tick (x);
                                                                   });
                                                 });
                       });

            clearIfPoisoned (kernel, out, offset, frames);
            return true;
        }

        VtoButterFilter& filter;
        Kernel kernel;
        bool stale = true;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    ButterFilterSettings settings;
};

} // namespace

VtoEffect* newButterworth12 (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoButterFilter<1> (instrument, name, info);
}

VtoEffect* newButterworth24 (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoButterFilter<2> (instrument, name, info);
}

} // namespace Vto
