// The base of every engine plug-in and of the instrument: a name, parameters, a state and the walk through a block.

#pragma once

#include "engine/framework/Hub.h"
#include "engine/framework/Midi.h"
#include "engine/framework/Registry.h"
#include "engine/framework/Serializable.h"
#include "engine/framework/Voices.h"

#include <array>
#include <atomic>
#include <string>
#include <utility>

namespace Ostrak
{
/** Queries are not const, since some types compute their answer. */
class InternalPlugin : public ObjectWithUID<InternalPlugin>, public MidiEventsProcessor, public Serializable
{
public:
    InternalPlugin (LocalEvents* hub, UidRegistry* registry, std::string const& uid);

    using Serializable::getState;
    using Serializable::setState;

    // Life
    void destroy(); // stops, disposes and deletes
    virtual void dispose() {}
    virtual void start();
    virtual void stop() { controlPeriod = 0; }
    bool isStarted() const { return controlPeriod != 0; }
    virtual void suspend() {}
    virtual void resume() {}
    virtual void transportStarted() {}
    virtual void transportStopped() {}
    virtual void setSampleRate (float rate) {}   // the processing rate
    virtual int getControlRate() { return 128; } // frames between two control ticks
    virtual float getInverseControlRate() { return 1.0f / 128; }

    // What it is
    virtual std::string const& getProgramName() { return programName; }
    virtual void setProgramName (std::string const& name);
    virtual std::string getPath() { return {}; } // the type id
    virtual int getNumInputs() { return 0; }
    virtual int getNumOutputs() { return 0; }
    virtual std::string getName() { return {}; } // the type's display name

    // Parameters, at most 128, from 0 to 1. Any thread sets them; that marks them for the next control tick.
    virtual int getNumParameters() { return 0; }
    virtual void setNumParameters (int count);
    virtual std::string getParameterName (int index) { return {}; }
    virtual float getParameterDefault (int index) { return 0; }
    virtual int getParameterNumSteps (int index) { return 0; }
    virtual int getParameterKind (int index) { return 0; } // 0 continuous, 1 stepped, 2 on/off
    virtual std::pair<float, float> getParameterRange (int index) { return { 0.0f, 100.0f }; }
    virtual bool isParameterBipolar (int index) { return false; }
    virtual void beginEdit (int index) {}
    virtual void endEdit (int index) {}
    virtual float getParameter (int index)
    {
        return index >= 0 && index < numParameterValues ? parameterValues[(size_t) index].load() : 0.0f;
    }
    virtual void setParameter (int index, float value);
    virtual float getParameterValueFromText (int index, std::string const& text);
    virtual float getNormalizedParameterValue (int index, float displayValue);
    virtual void quantizeParameter (int index, float& value) {}
    virtual void parameterChanged (int index, float value) {}
    virtual std::string getParameterDisplay (int index, float value);

    // State. A program is a state without the uid; "full" tells that it is part of one.
    void getState (picojson::value& out) override;
    bool setState (picojson::value const& in) override;
    virtual bool setProgramState (picojson::value const& in, bool full);
    virtual void getProgramState (picojson::value& out, bool full);
    void setProgramStateFromText (std::string const& text);
    virtual void setParameterValues (picojson::array const& values, picojson::value const& state); // "-": the default
    virtual bool saveParametersWithProgram() { return true; }
    virtual bool saveParametersWithState() { return false; }
    virtual void stateChanged() {}

    // Rendering. A block is cut into ranges at every MIDI event and every control tick.
    virtual void process (VstEvents const* events, float** in, float** out, int frames);
    virtual void processReplacing (VstEvents const* events, float** in, float** out, int frames);
    virtual bool processReplacingRange (float** in, float** out, int offset, int frames) { return false; }
    virtual bool processRange (float** in, float** out, int offset, int frames) { return false; }
    virtual void processControlTick() {}

    // From the shell, for any thread; 44100 Hz and 120 BPM without one.
    float getSampleRate() const;
    float getInverseSampleRate() const;
    float getTempo() const;
    float getInverseTempo() const;
    bool isTempoValid() const;    // the host has given one
    bool hasTempoChanged() const; // during the first control tick after a change

    /** As of the start of the host's newest block; none before the first, or when the host tells no time. */
    std::optional<VstTimeInfo> getHostTime() const { return events != nullptr ? events->hostTime.get() : std::nullopt; }

    LocalEvents* events;
    std::string instanceName, programName = "Default";
    std::array<std::atomic<float>, 128> parameterValues {};
    std::atomic<int> numParameterValues { 0 };
    std::atomic<uint64_t> changedParameters[2] {};
    uint64_t const serialNumber;
    int controlPeriod = 0, controlCountdown = 0;

private:
    using Renderer = bool (InternalPlugin::*) (float** in, float** out, int offset, int frames);
    void walkBlock (Renderer render, VstEvents const* midi, float** in, float** out, int frames);
};

class InternalSynth : public InternalPlugin, public IVoiceProvider
{
public:
    using InternalPlugin::InternalPlugin;
};
} // namespace Ostrak
