// "@TRANSFLT": a transistor-ladder low-pass.
#include "engine/filters/FilterSettings.h"
#include "engine/filters/PlainFilter.h"
#include "engine/filters/kernels/TransistorFilter.h"

namespace Vto
{
namespace
{

class VtoTransistorFilter : public PlainFilter<TransistorFilter>
{
public:
    VtoTransistorFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : PlainFilter (instrument, name, info)
    {
        useSettings (settings);
        addCutoffWithRange();
        addShape (resonance, "Rez", 0.5f);
    }

    NoteCutoff cutoffLaw() const override { return settings.law(); }

    void tune (TransistorFilter& kernel, std::vector<float> const& values) override
    {
        kernel.set (cyclesAt (values[cutoff]), values[resonance], getSampleRate());
    }

    CutoffTuningSettings settings;
};

} // namespace

VtoEffect* newTransistorFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoTransistorFilter (instrument, name, info);
}

} // namespace Vto
