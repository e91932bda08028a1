// "@1PLP": a trapezoidal one-pole, as a low-pass or a high-pass.
#include "engine/dsp/OnePole.h"
#include "engine/filters/FilterSettings.h"
#include "engine/filters/PlainFilter.h"

namespace Vto
{
namespace
{

struct OnePoleKernel
{
    static constexpr int numModes = 2;

    int mode = 0; // low-pass, high-pass
    OnePole<Stereo> pole;

    void clear() { pole.clear(); }

    template <int highPass>
    Stereo tick (Stereo x)
    {
        Stereo const low = pole.lowPass (x);
        return highPass ? x - low : low;
    }
};

class OnePoleLowpassEffect : public PlainFilter<OnePoleKernel>
{
public:
    enum
    {
        mode = cutoff + 1
    };

    OnePoleLowpassEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : PlainFilter (instrument, name, info)
    {
        useSettings (settings);
        addCutoffWithRange();
        addChoice (mode, "", [] (float v) { return isHighPass (v) ? "HiPass" : "LowPass"; });
    }

    static bool isHighPass (float v) { return v >= 1; } // only at the very end of the knob

    NoteCutoff cutoffLaw() const override { return settings.law(); }

    void tune (OnePoleKernel& kernel, std::vector<float> const& values) override
    {
        kernel.pole.setCutoff (cyclesAt (values[cutoff]));
        kernel.mode = isHighPass (values[mode]);
    }

    CutoffTuningSettings settings;
};

} // namespace

VtoEffect* newOnePoleFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new OnePoleLowpassEffect (instrument, name, info);
}

} // namespace Vto
