// The virtual-analogue circuits as stereo kernels. Every stage runs in every mode, so a switch finds them in motion.
#pragma once

#include "engine/dsp/FilterCircuits.h"
#include "engine/dsp/Shapers.h"

namespace Vto
{

struct Va1Kernel
{
    static constexpr char const* outputs[] { "LPF1", "HPF1", "APF1", "ANM_LPF1" };
    static constexpr int numModes = 4;

    void clear() { stage = {}; }

    template <int output>
    Stereo tick (Stereo x)
    {
        auto const taps = stage.process (x, gain);
        return std::array { taps.low, taps.high, taps.low - taps.high, taps.matched (matched) }[output];
    }

    int mode = 0;
    float gain = 0, matched = 0;
    Quorvel::Stage<Stereo> stage;
};

/** Never linear, unlike its model: without "SEM" the integrators clip by a cubic. */
struct VaSvfKernel
{
    static constexpr char const* outputs[] { "LPF2", "HPF2", "BPF2", "BSF2", "ANM_LPF2" };
    static constexpr int numOutputs = 5, numModes = 2 * numOutputs; // the second half saturates by tanh

    void clear() { circuit = {}; }

    /** Beyond 48 kHz the integrators clip more often. A lower level makes up for it. */
    void setRate (float rate) { level = std::sqrt (std::min (48000 / rate, 1.0f)); }

    template <int selected>
    Stereo tick (Stereo x)
    {
        auto const curve = [] (float side) { return selected < numOutputs ? softClip (side) : std::tanh (side); };
        auto const taps = circuit.process (x * level, coefficients, [curve] (Stereo y) { return each (y, curve); });
        return std::array { taps.low, taps.high, taps.band, taps.stop, taps.matched }[selected % numOutputs]
               * (1 / level);
    }

    int mode = 0;
    float level = 1;
    Quorvel::SvfCoefficients<float> coefficients;
    Quorvel::SvfCircuit<Stereo> circuit;
};

struct Korg35Kernel
{
    static constexpr char const* outputs[] { "LPF2", "HPF2", "ANM_LPF2" };
    static constexpr int numModes = 3;

    void clear() { circuit = {}; }

    template <int output>
    Stereo tick (Stereo x)
    {
        auto const taps = circuit.process (x, coefficients);
        return std::array { taps.low, taps.high, taps.matched }[output];
    }

    int mode = 0;
    Quorvel::Korg35Coefficients<float> coefficients;
    Quorvel::Korg35Circuit<Stereo> circuit;
};

/** Unlike the models, these ladders have one chain: in the matched modes its matched outputs feed the loop as well. */
struct LadderKernel
{
    static constexpr char const* outputs[] { "LPF1",     "LPF2",     "LPF3",     "LPF4",
                                             "ANM_LPF1", "ANM_LPF2", "ANM_LPF3", "ANM_LPF4" };
    static constexpr int numModes = 8;

    void clear() { chain = {}; }
    bool isMatched() const { return mode >= 4; }

    /** stage (i, x) runs one stage and returns its taps. */
    template <int output, class RunStage>
    Stereo runChain (Stereo x, RunStage stage) const
    {
        auto const handOn = [share = matched] (auto taps) { return output < 4 ? taps.low : taps.matched (share); };
        Stereo const one = handOn (stage (0, x)), two = handOn (stage (1, one));
        Stereo const three = handOn (stage (2, two)), four = handOn (stage (3, three));
        return std::array { one, two, three, four }[output % 4];
    }

    int mode = 0;
    float matched = 0;
    Quorvel::Ladder<Stereo> chain;
};

struct KeshKernel : LadderKernel
{
    // In the matched modes:
    static constexpr bool keepsTreble = true;       // at high rates
    static constexpr float highestMatched = 0.262f; // the highest stable cutoff at full resonance, in cycles per sample

    template <int output>
    Stereo tick (Stereo x)
    {
        return runChain<output> (coefficients.firstInput (x, chain),
                                 [this] (size_t i, Stereo y) { return chain[i].process (y, coefficients.gain); });
    }

    Quorvel::KeshCoefficients<float> coefficients;
};

/** Simpler than its model: a stage feels only its neighbour's state, not what that one feels of the next. */
struct DiodeKernel : LadderKernel
{
    static constexpr bool keepsTreble = false;      // its stages load each other, and would run away
    static constexpr float highestMatched = 0.237f; // at their rails they do so sooner

    template <int output>
    Stereo tick (Stereo x)
    {
        auto const& c = coefficients;
        auto const feedbackOf = [&] (size_t i) { return chain[i].state * c.stages[i].beta; };
        std::array const back { feedbackOf (0), feedbackOf (1), feedbackOf (2), feedbackOf (3) };
        Stereo const fromStates = back[0] * c.weights[0] + back[1] * c.weights[1] + back[2] * c.weights[2] + back[3];

        return runChain<output> (c.solve (x, fromStates),
                                 [&] (size_t i, Stereo y)
                                 {
                                     if (i < 3) // nothing loads the last stage
                                         y = y * c.stages[i].gamma + (back[i + 1] + back[i] * c.stages[i].epsilon);

                                     return chain[i].process (y, c.gain, c.stages[i].a0);
                                 });
    }

    Quorvel::DiodeCoefficients<float> coefficients;
};

} // namespace Vto
