/*
 * Runs analogue filter circuits one sample at a time, and picks one of their responses for a
 * composite that can drive the signal before it and limit it after. A model turns cutoff and q
 * into coefficients when they change. Then process() sends a sample through its circuit and
 * returns a pointer to the model's own outputs, which the next call overwrites. The ladders solve
 * their feedback from the stage states before any stage moves. The composite keeps all five models
 * tuned but runs just the selected one.
 */
#include "engine/dsp/FilterModels.h"

#include "engine/dsp/Shapers.h"

#include <utility>

namespace Quorvel
{

bool FilterModel::reset (double newRate)
{
    // The rate is stored before clear(), since the diode ladder hands it on to its stages there.
    sampleRate = newRate;
    outputs = {};
    stale = true;
    clear();
    return true;
}

void FilterModel::setFilterParams (VAFilterParameters const& params)
{
    // The exchange stands first so that the flag is cleared at every call. After a reset the same
    // cutoff and q must still reach update(), because cycles() depends on the rate.
    if (! std::exchange (stale, false) && params.cutoff == cutoff && params.q == q)
        return;

    cutoff = params.cutoff;
    q = params.q;
    update();
}

// One pole

bool VA1Filter::update()
{
    gain = stageGain (integratorGain (cycles()));
    return true;
}

VAFilterOutputs* VA1Filter::process (double xn)
{
    auto const taps = stage.process (xn, gain);

    outputs[LPF1] = taps.low;
    outputs[HPF1] = taps.high;
    outputs[APF1] = taps.low - taps.high;
    outputs[ANM_LPF1] = taps.matched (gain);
    return &outputs;
}

// State-variable

bool VASVFilter::update()
{
    coefficients.set (cycles(), q);
    return true;
}

void VASVFilter::setFilterParams (VAFilterParameters const& params)
{
    // The base may return early, so a setting that needs no coefficients is taken outside it, at
    // every call.
    FilterModel::setFilterParams (params);
    nonlinear = params.nonlinear;
}

VAFilterOutputs* VASVFilter::process (double xn)
{
    auto const taps = circuit.process (xn, coefficients, [this] (double x) { return nonlinear ? std::tanh (x) : x; });

    outputs[LPF2] = taps.low;
    outputs[HPF2] = taps.high;
    outputs[BPF2] = taps.band;
    outputs[BSF2] = taps.stop;
    outputs[ANM_LPF2] = taps.matched;
    return &outputs;
}

// Sallen-Key

bool VAKorg35Filter::update()
{
    coefficients.set (cycles(), q);
    return true;
}

VAFilterOutputs* VAKorg35Filter::process (double xn)
{
    auto const taps = circuit.process (xn, coefficients);

    outputs[LPF2] = taps.low;
    outputs[HPF2] = taps.high;
    outputs[ANM_LPF2] = taps.matched;
    return &outputs;
}

// Four-pole ladder

bool VAKeshFilter::update()
{
    coefficients.set (cycles(), q);
    return true;
}

void VAKeshFilter::setFilterParams (VAFilterParameters const& params)
{
    FilterModel::setFilterParams (params);
    anmOutputs = params.anmOutputs;
    // coefficients.set() leaves this field alone, so it survives a retune and can change without
    // one.
    coefficients.bassComp = params.bassComp;
}

VAFilterOutputs* VAKeshFilter::process (double xn)
{
    double low = coefficients.firstInput (xn, chain), matched = low;

    for (size_t i = 0; i < chain.size(); ++i)
    {
        // Adding i relies on LPF1 to LPF4, and ANM_LPF1 to ANM_LPF4, being consecutive in
        // Response: i = 2 writes entries 2 and 16.
        outputs[LPF1 + i] = low = chain[i].process (low, coefficients.gain).low;

        // While this is off, the matched chain's states and outputs stand still, and it resumes
        // from them later.
        if (anmOutputs)
            outputs[ANM_LPF1 + i] = matched =
                matchedChain[i].process (matched, coefficients.gain).matched (coefficients.gain);
    }
    return &outputs;
}

// Diode ladder

bool VADiodeSubFilter::update()
{
    gain = stageGain (integratorGain (cycles()));
    return true;
}

void VADiodeSubFilter::clear()
{
    stage = {};
    feedbackInput = 0;
}

VAFilterOutputs* VADiodeSubFilter::process (double xn)
{
    // feedbackOutput() has to see the state that the previous sample left, so it is read before
    // the stage runs.
    double const coupled = coupling.gamma * xn + feedbackInput + coupling.epsilon * feedbackOutput();
    auto const taps = stage.process (coupled, gain, coupling.a0);

    outputs[LPF1] = taps.low;
    outputs[HPF1] = taps.high;
    outputs[ANM_LPF1] = taps.matched (gain);
    return &outputs;
}

bool VADiodeFilter::update()
{
    coefficients.set (cycles(), q);

    // A fitted curve that brings the matched chain to the level of the plain one.
    matchedGain = 1.2164154 / (1 + std::pow (2 * Vto::piAs<double> * cycles() / 1.113067, 0.8783896)) - 0.2110344;
    tuneStages();
    return true;
}

// The stages hold copies, so this must follow each change of the couplings or the gain in the
// coefficients.
void VADiodeFilter::tuneStages()
{
    for (size_t i = 0; i < chain.size(); ++i)
    {
        chain[i].coupling = matchedChain[i].coupling = coefficients.stages[i];
        chain[i].gain = matchedChain[i].gain = coefficients.gain;
    }
}

void VADiodeFilter::clear()
{
    for (size_t i = 0; i < chain.size(); ++i)
    {
        chain[i].reset (sampleRate);
        matchedChain[i].reset (sampleRate);
    }
}

void VADiodeFilter::setFilterParams (VAFilterParameters const& params)
{
    FilterModel::setFilterParams (params);
    anmOutputs = params.anmOutputs;
    coefficients.bassComp = params.bassComp;
}

void VADiodeFilter::copyCoeffs (VADiodeFilter& destination) const
{
    destination.coefficients = coefficients;
    destination.matchedGain = matchedGain;
    destination.tuneStages();
}

VAFilterOutputs* VADiodeFilter::process (double xn)
{
    double feedback = 0, fromStates = 0;

    // Runs from the last stage to the first, as each needs what the one after it hands back: stage
    // 3 gets 0, stage 2 the output of stage 3. Both chains take the plain chain's values.
    for (size_t i = chain.size(); i-- > 0;)
    {
        chain[i].feedbackInput = matchedChain[i].feedbackInput = feedback;
        feedback = chain[i].feedbackOutput();
        fromStates += coefficients.weights[i] * feedback;
    }

    double low = coefficients.solve (xn, fromStates), matched = low;

    for (auto& stage : chain)
        low = (*stage.process (low))[LPF1];

    outputs[LPF4] = low;

    if (anmOutputs)
    {
        for (auto& stage : matchedChain)
            matched = (*stage.process (matched))[ANM_LPF1];

        outputs[ANM_LPF4] = matchedGain * matched;
    }
    return &outputs;
}

// The composite

bool ZerozeFilter::reset (double sampleRate)
{
    for (auto* model : models())
        model->reset (sampleRate);

    // The share of the way covered in one sample. At 48 kHz the attack is about 0.00457 and the
    // release about 0.00023.
    auto const riseIn = [sampleRate] (double seconds) { return 1 - std::exp (-2.2 / (seconds * sampleRate)); };
    attack = riseIn (0.01);
    release = riseIn (0.2);
    envelope = level = 0;
    return true;
}

bool ZerozeFilter::update()
{
    for (auto* model : models())
        model->update();

    return true;
}

void ZerozeFilter::setFilterParams (VAFilterParameters const& params)
{
    for (auto* model : models())
        model->setFilterParams (params);

    parameters = params;
}

void ZerozeFilter::copyCoeffs (ZerozeFilter& destination) const
{
    destination.onePole.gain = onePole.gain;
    destination.svf.coefficients = svf.coefficients;
    destination.korg35.coefficients = korg35.coefficients;
    destination.kesh.coefficients = kesh.coefficients;
    // The diode ladder copies itself, because its stages must be retuned too.
    diode.copyCoeffs (destination.diode);
    destination.parameters = parameters;
}

double ZerozeFilter::process (double xn)
{
    // Dividing by tanh (drive) keeps an input of 1 at 1 before the level factor. With a drive of
    // 2, an input of 0.5 becomes about 0.79.
    if (double const drive = parameters.drive; drive > 1.05)
        xn = std::tanh (drive * xn) / std::tanh (drive) * Vto::driveLevel ((float) std::min (drive, 10.0));

    double const y = filter (xn);
    return parameters.limiterOn ? limit (y) : y;
}

double ZerozeFilter::filter (double x)
{
    struct Choice
    {
        size_t model; // in models()
        Response plain, matched;
    };

    // The position in this table is the filterType, so the order must stay: 12 is the fourth
    // output of model 3.
    static constexpr Choice choices[] {
        { 0, LPF1, ANM_LPF1 }, { 0, HPF1, HPF1 },     { 0, APF1, APF1 },     { 1, LPF2, ANM_LPF2 },
        { 1, HPF2, HPF2 },     { 1, BPF2, BPF2 },     { 1, BSF2, BSF2 },     { 2, LPF2, ANM_LPF2 },
        { 2, HPF2, HPF2 },     { 3, LPF1, ANM_LPF1 }, { 3, LPF2, ANM_LPF2 }, { 3, LPF3, ANM_LPF3 },
        { 3, LPF4, ANM_LPF4 }, { 4, LPF4, ANM_LPF4 },
    };

    // A negative type turns into a huge size_t, so it also passes the signal unfiltered.
    if ((size_t) parameters.filterType >= std::size (choices))
        return x;

    auto const& choice = choices[parameters.filterType];
    return (*models()[choice.model]->process (x))[parameters.anmOutputs ? choice.matched : choice.plain];
}

// A peak follower that rises by a fixed step and falls in proportion, and turns the signal down above full scale.
double ZerozeFilter::limit (double y)
{
    constexpr double deadZone = 1e-12, smoothing = 0.9, ceiling = 1;

    // The envelope from before this sample; within the dead zone it counts as 0 and stops falling.
    double const held = envelope < deadZone ? 0 : envelope;
    envelope += (std::abs (y) > envelope ? attack : 0) - release * held;
    level = smoothing * level + (1 - smoothing) * held;
    // Below the ceiling the signal is untouched, which also keeps a level of 0 out of the
    // division. At a level of 2 the signal is halved.
    return level < ceiling ? y : y * ceiling / level;
}

} // namespace Quorvel
