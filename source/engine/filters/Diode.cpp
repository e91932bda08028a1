// "@DIOD": a diode-ladder low-pass.
#include "engine/filters/FilterSettings.h"
#include "engine/filters/PlainFilter.h"
#include "engine/filters/kernels/DiodeLadder.h"

namespace Vto
{
namespace
{

class DiodeFilterEffect : public PlainFilter<DiodeLadder>
{
public:
    enum
    {
        spare = resonance + 1
    };

    DiodeFilterEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : PlainFilter (instrument, name, info)
    {
        useSettings (settings);
        addCutoffWithRange();
        addShape (resonance, "Rez", 0.5f);
        addParameter (spare, "", 0.5f); // does nothing, but patches store it
    }

    // The ladder is tuned half an octave below what "Cutoff" shows; for old patches that makes the usual 1.75.
    NoteCutoff cutoffLaw() const override { return settings.law (2.4748764f); }

    void tune (DiodeLadder& kernel, std::vector<float> const& values) override
    {
        kernel.set (cyclesAt (values[cutoff]) * 0.707106f, values[resonance]);
    }

    CutoffTuningSettings settings;
};

} // namespace

VtoEffect* newDiodeFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new DiodeFilterEffect (instrument, name, info);
}

} // namespace Vto
