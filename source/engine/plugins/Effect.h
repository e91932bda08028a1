// The base of effects: two inputs, two outputs, "Dry/Wet", and two bases for their voices.
#pragma once

#include "engine/dsp/Smoother.h"
#include "engine/plugins/Plugin.h"

#include <utility>

namespace Vto
{

class VtoEffect : public VtoPlugin
{
public:
    class DryWetVoice;
    class BlockVoice;

    template <class Base>
    class WithDryWetRamp;

    using DryWetRampVoice = WithDryWetRamp<VtoVoice>;

    enum
    {
        dryWet = VtoPlugin::firstOwnParameter,
        unused,
        firstOwnParameter
    };

    VtoEffect (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info);

    int getNumInputs() override { return 2; }
    int getNumOutputs() override { return 2; }

    /** Effects work in place: clearing the output first would wipe their input. */
    bool processReplacingRange (float** in, float** out, int offset, int frames) override
    {
        return processRange (in, out, offset, frames);
    }

    void voicesRebuilt() override;
    void programStateApplied() override;

    /** It begins anew, as it is set by now. */
    void forgetSound();

    /** Nothing was heard of it for a while: it goes on as it is set by now. */
    virtual void takeNews();

    /** For a Smoother that follows a knob. In less than a control period the knob would be heard in steps. */
    float glideMs (float setting);

protected:
    void parametersTaken() override;
    void bypassChanged (bool complete) override;
    int getBypassFade() override;
};

/** A voice whose "Dry/Wet" moves without clicks. */
class VtoEffect::DryWetVoice : public VtoVoice
{
public:
    /** The time is read again at every clearState, so it must be a member of the effect. */
    DryWetVoice (VtoEffect* effect, float const& smoothingMs) : VtoVoice (effect), smoothingMs (smoothingMs) {}
    DryWetVoice (VtoEffect* effect, float const&& smoothingMs) = delete;

    /** An override calls it first. */
    void clearState() override;

protected:
    /** On its way to the present "Dry/Wet"; for mixFrames. */
    Smoother& wet();

private:
    float const& smoothingMs;
    Smoother glide;
};

/** A voice whose "Dry/Wet" takes one control period to each new value. */
template <class Base>
class VtoEffect::WithDryWetRamp : public Base
{
public:
    using Base::Base;

    void start() override
    {
        Base::start();
        isNew = true;
    }

protected:
    /** On its way to the present "Dry/Wet"; for mixFrames. Begins where the modulation stands. */
    LinearRamp& wet()
    {
        if (float const value = this->paramValue (dryWet); isNew || ramp.target != value)
            ramp.start (value, std::exchange (isNew, false) ? 0 : this->plugin->getControlRate());

        return ramp;
    }

private:
    LinearRamp ramp;
    bool isNew = true;
};

/** A voice that works on whole blocks of its own length, one block late. */
class VtoEffect::BlockVoice : public DryWetRampVoice
{
public:
    using DryWetRampVoice::DryWetRampVoice;

    /** In prepare(): the length becomes the largest power of two not above frames. */
    void setBlockLength (int frames);
    int getBlockLength() const { return blockLength; }

    void clearState() override;
    bool process (float** in, float** out, int offset, int frames) override;

    /** Input and output never overlap. */
    virtual bool processBlock (float** in, float** out, int frames) = 0;

    /** Mixes the last block in by "Dry/Wet". */
    virtual void writeOutput (float** in, float** out, int offset, int frames);

    bool delayDrySignal = false;

private:
    std::vector<float> storage;
    float *gathered[2] {}, *gatheredBefore[2] {}, *processed[2] {};
    int blockLength = 0, fillPosition = 0;
};

} // namespace Vto
