// "@QRLFVA1", "@QRLFSVF", "@QRLFKorg35", "@QRLFKesh" and "@QRLFDiode": the virtual-analogue circuits as effects.
#include "engine/filters/PlainFilter.h"
#include "engine/filters/va/QuorvelKernels.h"

namespace Vto
{
namespace
{

/** "Cutoff" first, and last "Output", which picks one of the kernel's responses. */
template <class Kernel>
class VtoQuorvelFilter : public PlainFilter<Kernel>
{
protected:
    VtoQuorvelFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : PlainFilter<Kernel> (instrument, name, info)
    {
        this->addCutoff();
    }

    void addOutput (int index)
    {
        this->addChoice (index, "Output", choiceText ({ std::begin (Kernel::outputs), std::end (Kernel::outputs) }));
    }

    static int outputAt (float v) { return choose (v, (int) std::size (Kernel::outputs)); }
    static float qAt (float v) { return mix (1, 10, v); }
};

class VtoQuorvelVa1Filter : public VtoQuorvelFilter<Va1Kernel>
{
public:
    enum
    {
        output = cutoff + 1
    };

    VtoQuorvelVa1Filter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoQuorvelFilter (instrument, name, info)
    {
        addOutput (output);
    }

    void tune (Va1Kernel& kernel, std::vector<float> const& values) override
    {
        kernel.gain = Quorvel::stageGain (Quorvel::integratorGain (cyclesAt (values[cutoff])));
        kernel.matched = Quorvel::matchedShare (cyclesAt (values[cutoff]), getSampleRate());
        kernel.mode = outputAt (values[output]);
    }
};

class VtoQuorvelSvfFilter : public VtoQuorvelFilter<VaSvfKernel>
{
public:
    enum
    {
        sem = resonance + 1,
        output
    };

    VtoQuorvelSvfFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoQuorvelFilter (instrument, name, info)
    {
        addShape (resonance, "Rez");
        addChoice (sem, "SEM", Ostrak::formatOnOff);
        addOutput (output);
    }

    void tune (VaSvfKernel& kernel, std::vector<float> const& values) override
    {
        kernel.setRate (getSampleRate());
        kernel.coefficients.set (cyclesAt (values[cutoff]), qAt (values[resonance]));
        kernel.mode = outputAt (values[output]) + (values[sem] > 0.5f ? VaSvfKernel::numOutputs : 0);
    }
};

class VtoQuorvelKorg35Filter : public VtoQuorvelFilter<Korg35Kernel>
{
public:
    enum
    {
        output = resonance + 1
    };

    VtoQuorvelKorg35Filter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoQuorvelFilter (instrument, name, info)
    {
        addShape (resonance, "Rez");
        addOutput (output);
    }

    void tune (Korg35Kernel& kernel, std::vector<float> const& values) override
    {
        kernel.coefficients.set (cyclesAt (values[cutoff]), qAt (values[resonance]));
        kernel.coefficients.matched = Quorvel::matchedShare (cyclesAt (values[cutoff]), getSampleRate());
        kernel.mode = outputAt (values[output]);
    }
};

template <class Kernel>
class VtoQuorvelLadderFilter : public VtoQuorvelFilter<Kernel>
{
public:
    enum
    {
        bassComp = VtoFilter::resonance + 1,
        output
    };

    VtoQuorvelLadderFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoQuorvelFilter<Kernel> (instrument, name, info)
    {
        this->addShape (VtoFilter::resonance, "Rez");
        this->addShape (bassComp, "Bass Comp");
        this->addOutput (output);
    }

    void tune (Kernel& kernel, std::vector<float> const& values) override
    {
        // Near half the sample rate a loop of matched outputs runs away, the sooner the more it resonates.
        float const highestMatched = Kernel::highestMatched + 0.1f * (1 - values[VtoFilter::resonance]);

        kernel.mode = this->outputAt (values[output]);
        float const wanted = this->cyclesAt (values[VtoFilter::cutoff]);
        float const cycles = kernel.isMatched() ? std::min (wanted, highestMatched) : wanted;
        kernel.matched = Quorvel::matchedShare (cycles, Kernel::keepsTreble ? this->getSampleRate() : 48000);
        kernel.coefficients.set (cycles, this->qAt (values[VtoFilter::resonance]));
        kernel.coefficients.bassComp = values[bassComp];
    }
};

} // namespace

VtoEffect* newQuorvelVa1Filter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoQuorvelVa1Filter (instrument, name, info);
}

VtoEffect* newQuorvelSvfFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoQuorvelSvfFilter (instrument, name, info);
}

VtoEffect* newQuorvelKorg35Filter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoQuorvelKorg35Filter (instrument, name, info);
}

VtoEffect* newQuorvelKeshFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoQuorvelLadderFilter<KeshKernel> (instrument, name, info);
}

VtoEffect* newQuorvelDiodeFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoQuorvelLadderFilter<DiodeKernel> (instrument, name, info);
}

} // namespace Vto
