// "@OTAF": a multimode filter of 12 or 24 dB an octave, modelled on transconductance amplifiers.
#include "engine/filters/FilterSettings.h"
#include "engine/filters/kernels/DualSvfWithFeedback.h"

namespace Vto
{
namespace
{

struct VtoOtaFilterSettings : SteppedKernelSettings
{
    bool monoInput = false;
    float cutoffOffset = 12; // notes

    VtoOtaFilterSettings() : SteppedKernelSettings (1, true)
    {
        add ("monoInput", monoInput);
        add ("cutoffOffset", cutoffOffset);
    }
};

class VtoOtaFilter : public VtoFilter
{
public:
    enum
    {
        twelveDb = resonance + 1,
        mode
    };

    VtoOtaFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoFilter (instrument, name, info)
    {
        useSettings (settings);
        addCutoffWithRange();
        addShape (resonance, "Rez", 0.5f);
        addShape (twelveDb, "12dB", 0, Ostrak::formatOnOff);
        addShape (mode, "Mode", 0, choiceText ({ "LP", "HP", "BP" }));
    }

    NoteCutoff cutoffLaw() const override { return { settings.cutoffOffset }; }

    static int choiceOf (std::vector<float> const& values)
    {
        return 2 * choose (values[mode], 3) + (values[twelveDb] > 0.5f ? 1 : 0);
    }

    // The curve shows four steps and the full resonance, whatever the settings and the slope are.
    void computeImpulseResponse (std::vector<float>& samples) override
    {
        DualSvfWithFeedback<4, true> kernel;
        kernel.select (choiceOf (parameterValues()), getSampleRate());
        kernel.set (cyclesAt (getParameter (cutoff)), getParameter (resonance));
        strikeKernel (kernel, samples);
    }

    template <int steps, bool approximate>
    struct Voice : FilterVoice<DualSvfWithFeedback<steps, approximate>>
    {
        explicit Voice (VtoOtaFilter* f)
            : Voice::FilterVoice (f, f->settings.cutoffSmoothingTimeMs, f->settings.rezSmoothingTimeMs,
                                  f->settings.monoInput),
              filter (*f)
        {
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == resonance)
                this->resonanceGlide.setTarget (scaledResonance());
            else if (index > resonance)
                this->change.request (choiceOf (this->values));
            else
                Voice::FilterVoice::handleParameterChange (index, value);
        }

        void select() override
        {
            this->kernel.select (choiceOf (this->values), filter.getSampleRate());
            this->resonanceGlide.snap (scaledResonance());
            this->stale = true;
        }

        // Two sections in series ring much more than one. What counts is the slope that is heard: a new one may have to
        // wait, and be taken back before it comes.
        float scaledResonance() const { return this->paramValue (resonance) * (this->kernel.hasTwoPoles() ? 1 : 0.7f); }

        VtoOtaFilter& filter;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeSteppedVoices<Voice> (this); }

    VtoOtaFilterSettings settings;
};

} // namespace

VtoEffect* newOtaFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoOtaFilter (instrument, name, info);
}

} // namespace Vto
