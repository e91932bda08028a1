// "@SH101F": a saturating low-pass that fades from two poles to four, and oscillates by itself at high resonance.
#include "engine/filters/FilterSettings.h"
#include "engine/filters/kernels/Sh101Filter.h"
#include "engine/framework/Singletons.h"

namespace Vto
{
namespace
{

struct VtoSh101FilterSettings : SteppedKernelSettings
{
    float cutoffOffset = 12; // notes
    float xfadeSmoothingTimeMs = 20;

    VtoSh101FilterSettings() : SteppedKernelSettings (1, true)
    {
        add ("cutoffOffset", cutoffOffset);
        add ("xfadeSmoothingTimeMs", xfadeSmoothingTimeMs);
    }
};

class VtoSh101Filter : public VtoFilter
{
public:
    enum
    {
        slope = resonance + 1
    };

    VtoSh101Filter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoFilter (instrument, name, info)
    {
        useSettings (settings);
        addCutoffWithRange();
        addShape (resonance, "Rez", 0.5f);
        addShape (slope, "12dB"); // despite its name, it is 24 dB at 1
    }

    NoteCutoff cutoffLaw() const override { return { settings.cutoffOffset }; }

    // The curve shows two exact steps and the unscaled resonance, at half the level and without noise.
    void computeImpulseResponse (std::vector<float>& samples) override
    {
        Sh101Filter<2, false> kernel;
        kernel.setRate (getSampleRate());
        kernel.set (cyclesAt (getParameter (cutoff)), getParameter (resonance));
        kernel.slope.snap (getParameter (slope));
        strikeKernel (kernel, samples, 0.5f);
    }

    template <int steps, bool approximate>
    struct Voice : FilterVoice<Sh101Filter<steps, approximate>>
    {
        using Base = FilterVoice<Sh101Filter<steps, approximate>>;
        using Base::kernel;

        explicit Voice (VtoSh101Filter* f)
            : Base (f, f->settings.cutoffSmoothingTimeMs, f->settings.rezSmoothingTimeMs), filter (*f)
        {
        }

        void handleParameterChange (int index, float value) override
        {
            switch (index)
            {
                case slope: kernel.slope.setTarget (value); break;
                case resonance:
                    this->resonanceGlide.setTarget (value * 0.828f); // well into oscillation, well short of no damping
                    kernel.noiseLevel = value * 0.001f;
                    break;
                default: Base::handleParameterChange (index, value);
            }
        }

        void clearState() override
        {
            Base::clearState();
            kernel.setRate (filter.getSampleRate());
            kernel.slope.setTime (filter.settings.xfadeSmoothingTimeMs, filter.getSampleRate());
            kernel.slope.snap();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            kernel.noiseState = (uint32_t) Ostrak::globalRandomState.load (std::memory_order_relaxed);
            Base::process (in, out, offset, frames);
            Ostrak::globalRandomState.store (kernel.noiseState, std::memory_order_relaxed);
            kernel.slope.endBlock();
            return true;
        }

        VtoSh101Filter& filter;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeSteppedVoices<Voice> (this); }

    VtoSh101FilterSettings settings;
};

} // namespace

VtoEffect* newSh101Filter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoSh101Filter (instrument, name, info);
}

} // namespace Vto
