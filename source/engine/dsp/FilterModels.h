// Seven models of analogue filters in double precision, behind one record of parameters and one of responses.
//
// reset() with the sample rate, setFilterParams() whenever something may have changed, process() for each sample.
#pragma once

#include "engine/dsp/FilterCircuits.h"

#include <cstdint>

namespace Quorvel
{

struct VAFilterParameters
{
    int32_t filterType = 0; // the composite's response
    double cutoff = 0;      // Hz
    double q = 1;           // 1 to 10
    double drive = 1;       // the composite's, heard above 1.05
    bool nonlinear = false; // the state-variable filter saturates
    double bassComp = 0;    // of the ladders
    bool anmOutputs = true; // the ladders compute their analogue-matched outputs, and the composite plays them
    bool limiterOn = true;  // the composite's
};

/** Indices into VAFilterOutputs. ANM is analogue-matched: a low-pass without a zero at half the sample rate. */
enum Response
{
    LPF1,
    LPF2,
    LPF3,
    LPF4,
    HPF1,
    HPF2,
    BPF2 = 8,
    BSF2 = 10,
    APF1 = 12,
    ANM_LPF1 = 14,
    ANM_LPF2,
    ANM_LPF3,
    ANM_LPF4
};

/** Each model writes only the responses that it has. */
using VAFilterOutputs = std::array<double, 18>;

class IFilterBaseEx
{
public:
    virtual ~IFilterBaseEx() = default;

    /** Silences the model. The coefficients follow the rate at the next update() or setFilterParams(). */
    virtual bool reset (double sampleRate) = 0;
    virtual bool update() = 0;
    virtual VAFilterOutputs* process (double xn) = 0;

    /** Cheap while cutoff and q stay as they are. */
    virtual void setFilterParams (VAFilterParameters const& params) = 0;
};

/** What all single models keep. */
class FilterModel : public IFilterBaseEx
{
public:
    bool reset (double newRate) final;
    void setFilterParams (VAFilterParameters const& params) override;

protected:
    virtual void clear() = 0;
    double cycles() const { return cutoff / sampleRate; }

    VAFilterOutputs outputs {};
    double sampleRate = 44100, cutoff = 0, q = 1;

private:
    bool stale = true;
};

/** One pole: LPF1, HPF1, APF1, ANM_LPF1. */
class VA1Filter final : public FilterModel
{
public:
    bool update() override;
    VAFilterOutputs* process (double xn) override;

    double gain = 0;

private:
    void clear() override { stage = {}; }

    Stage<double> stage;
};

/** State-variable: LPF2, HPF2, BPF2, BSF2, ANM_LPF2. */
class VASVFilter final : public FilterModel
{
public:
    bool update() override;
    VAFilterOutputs* process (double xn) override;
    void setFilterParams (VAFilterParameters const& params) override;

    SvfCoefficients<double> coefficients;

private:
    void clear() override { circuit = {}; }

    SvfCircuit<double> circuit;
    bool nonlinear = false;
};

/** Sallen-Key: LPF2, HPF2, ANM_LPF2. */
class VAKorg35Filter final : public FilterModel
{
public:
    bool update() override;
    VAFilterOutputs* process (double xn) override;

    Korg35Coefficients<double> coefficients;

private:
    void clear() override { circuit = {}; }

    Korg35Circuit<double> circuit;
};

/** Four-pole ladder: LPF1 to LPF4, and ANM_LPF1 to ANM_LPF4 from a second chain outside the loop. */
class VAKeshFilter final : public FilterModel
{
public:
    bool update() override;
    VAFilterOutputs* process (double xn) override;
    void setFilterParams (VAFilterParameters const& params) override;

    KeshCoefficients<double> coefficients;

private:
    void clear() override { chain = matchedChain = {}; }

    Ladder<double> chain, matchedChain;
    bool anmOutputs = true;
};

/** One stage of a diode ladder: LPF1, HPF1, ANM_LPF1. */
class VADiodeSubFilter final : public FilterModel
{
public:
    bool update() override;
    VAFilterOutputs* process (double xn) override;

    /** What the stage hands back to the one before it. */
    double feedbackOutput() const { return coupling.beta * (stage.state + coupling.delta * feedbackInput); }

    DiodeCoupling<double> coupling;
    double gain = 0, feedbackInput = 0;

private:
    void clear() override;

    Stage<double> stage;
};

/** Diode ladder: LPF4, and ANM_LPF4 from a second chain outside the loop. */
class VADiodeFilter final : public FilterModel
{
public:
    bool update() override;
    VAFilterOutputs* process (double xn) override;
    void setFilterParams (VAFilterParameters const& params) override;
    void copyCoeffs (VADiodeFilter& destination) const;

private:
    void clear() override;
    void tuneStages();

    DiodeCoefficients<double> coefficients;
    std::array<VADiodeSubFilter, 4> chain, matchedChain;
    double matchedGain = 1;
    bool anmOutputs = true;
};

/** One of fourteen responses of the five filters above, between a drive and a limiter. */
class ZerozeFilter
{
public:
    bool reset (double sampleRate);
    bool update();
    double process (double xn);
    void setFilterParams (VAFilterParameters const& params);

    /** Tunes another like this one without computing anything; its states stay its own. */
    void copyCoeffs (ZerozeFilter& destination) const;

private:
    std::array<FilterModel*, 5> models() { return { &onePole, &svf, &korg35, &kesh, &diode }; }
    double filter (double x);
    double limit (double y);

    VA1Filter onePole;
    VASVFilter svf;
    VAKorg35Filter korg35;
    VAKeshFilter kesh;
    VADiodeFilter diode;

    VAFilterParameters parameters;
    double attack = 0, release = 0, envelope = 0, level = 0;
};

} // namespace Quorvel
