// "@2PLP" and "@2ZHP": a bare pair of poles, and of zeros, at the angle of the cutoff and at a radius.
#include "engine/dsp/Shapers.h"
#include "engine/filters/PlainFilter.h"

namespace Vto
{
namespace
{

/** The polynomial 1 - a1 / z + a2 / z^2, and the two samples that it looks back on. */
struct ConjugatePair
{
    float a1 = 0, a2 = 0;
    Stereo last, beforeLast;

    void clear() { last = beforeLast = 0; }

    void place (float cycles, float radius)
    {
        a1 = 2 * cosineOfCycles (cycles) * radius;
        a2 = radius * radius;
    }

    void remember (Stereo x) { beforeLast = std::exchange (last, x); }
};

/** Clips inside its loop, so it rings on at a radius of 1 and never grows. */
struct TwoPoles : ConjugatePair
{
    void set (float cycles, float amount) { place (cycles, (2 - amount) * amount); }

    Stereo tick (Stereo x)
    {
        remember (each (last * a1 + x - (x + beforeLast) * a2, softClip));
        return last;
    }
};

struct TwoZeros : ConjugatePair
{
    void set (float cycles, float amount) { place (cycles, amount); }

    Stereo tick (Stereo x)
    {
        Stereo const y = x - last * a1 + beforeLast * a2;
        remember (x);
        return y;
    }
};

/** What a bare pair does goes by the sample rate. Beyond 48 kHz several take turns, so that it sounds as it does
    there: each hears one frame of two, or of four. */
template <class Pair>
struct InTurns
{
    static constexpr int numModes = 2, mostPairs = 8;

    int mode = 0; // one, several
    int numPairs = 1, last = 0;
    Pair pairs[mostPairs];

    void clear()
    {
        for (auto& pair : pairs)
            pair.clear();
    }

    void set (float cycles, float amount, float rate)
    {
        numPairs = std::clamp ((int) std::ceil (rate / 48000), 1, mostPairs);
        mode = numPairs > 1;

        for (int i = 0; i < numPairs; ++i)
            pairs[i].set (cycles * (float) numPairs, amount);
    }

    template <int several>
    Stereo tick (Stereo x)
    {
        if constexpr (several)
            last = last + 1 < numPairs ? last + 1 : 0;

        return pairs[several ? last : 0].tick (x);
    }
};

template <class Kernel>
class PairEffect : public PlainFilter<Kernel>
{
public:
    PairEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : PlainFilter<Kernel> (instrument, name, info)
    {
        this->addCutoff();
        this->addShape (VtoFilter::resonance, "", 0, [] (float v) { return std::to_string (nearest (100 * v)); });
    }

    NoteCutoff cutoffLaw() const override { return { 0, 1.75f }; }

    void tune (Kernel& kernel, std::vector<float> const& values) override
    {
        kernel.set (this->cyclesAt (values[VtoFilter::cutoff]), values[VtoFilter::resonance], this->getSampleRate());
    }
};

using TwoPolesLowpassEffect = PairEffect<InTurns<TwoPoles>>;
using TwoZeroesHighpassEffect = PairEffect<InTurns<TwoZeros>>;

} // namespace

VtoEffect* newTwoPolesLowpass (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new TwoPolesLowpassEffect (instrument, name, info);
}

VtoEffect* newTwoZeroesHighpass (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new TwoZeroesHighpassEffect (instrument, name, info);
}

} // namespace Vto
