// "@LAG" and "@SMO": follow "Amount" slowly, the first in a straight line, the second as a one-pole filter does.
#include "engine/dsp/Smoother.h"
#include "engine/modulators/BorrowedText.h"
#include "engine/modulators/ModulatorType.h"

namespace Vto
{
namespace
{

class Follower : public ModulatorType
{
public:
    enum
    {
        time = firstOwnParameter,
        amount
    };

    Follower (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info, std::string const& timeKey)
        : ModulatorType (instrument, name, info), times (timeKey)
    {
        useSettings (times);
        addParameter (time, "Time", 0.5f,
                      [this] (float v) { return Ostrak::formatTime (millisecondsAt (v) * 0.001f); });
        addParameter (amount, "Amount");
        parameters[modAmount].bipolar = false;
    }

    float millisecondsAt (float v) const { return times.law.at (v); }

private:
    struct Times : Settings
    {
        PowerLaw law { 1, 1000, 3 };

        explicit Times (std::string const& key)
        {
            add ("min" + key, law.min);
            add ("max" + key, law.max);
        }
    } times;
};

class VtoLagModulator : public Follower
{
public:
    VtoLagModulator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : Follower (instrument, name, info, "SmoothTime")
    {
    }

    struct Voice : VoiceOf<VtoLagModulator>
    {
        using VoiceOf::VoiceOf;

        void finishStart() override
        {
            VoiceOf::finishStart();
            ramp.start (paramValue (amount), 0);
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == amount)
                ramp.start (value,
                            modulator.ticksIn (modulator.millisecondsAt (modulator.getParameter (time)) * 0.001f));
        }

        void updateModulation() override { ramp.next(); }
        float getModulationValue (int) override { return ramp.value; }

        LinearRamp ramp;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

struct SmootherSettings : Settings
{
    bool displayFromTarget = false;

    SmootherSettings() { add ("displayFromTarget", displayFromTarget); }
};

class VtoSmoother : public Follower
{
public:
    VtoSmoother (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : Follower (instrument, name, info, "DelayTime")
    {
        useSettings (settings);

        parameters[amount].text = [this] (float v)
        {
            auto const shown = settings.displayFromTarget ? textOfTarget (*this, 0, v) : "";
            return ! shown.empty() ? shown : percentText (*this, amount, v);
        };
    }

    struct Voice : VoiceOf<VtoSmoother>
    {
        using VoiceOf::VoiceOf;

        void finishStart() override
        {
            VoiceOf::finishStart();
            glide.snap (output = paramValue (amount));
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == time)
                updateTime();
            else if (index == amount)
                glide.setTarget (value);
        }

        void settingsApplied() override { updateTime(); }

        void updateModulation() override
        {
            output = glide.next();
            glide.endBlock();
        }

        float getModulationValue (int) override { return output; }

        void updateTime() { glide.setTime (modulator.millisecondsAt (paramValue (time)), modulator.ticksPerSecond()); }

        Smoother glide;
        float output = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    SmootherSettings settings;
};

} // namespace

VtoModulator* newLag (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoLagModulator (instrument, name, info);
}

VtoModulator* newSmoother (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoSmoother (instrument, name, info);
}

} // namespace Vto
