// The seam between the plug-in wrapper and the engine: the only header of the engine that the wrapper includes.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace Vto
{
// The wrapper, as the engine sees it. It outlives the engine. Any thread may call; `midiOut` only the audio thread.
// Rates are whole numbers, musical positions count in quarter notes.
class HostInterface
{
public:
    virtual ~HostInterface() = default;
    virtual int getSampleRate() const = 0;
    virtual int getBlockSize() const = 0;
    virtual void getTimeSignature (int& numerator, int& denominator) const = 0;
    virtual bool isPlaying() const = 0;
    virtual bool takeStop() { return false; } // true once after each stop that no block told of
    virtual float getTempo() const = 0;
    virtual float getTimeInSamples() const = 0;
    virtual bool hasPpqPosition() const { return true; } // else that and the bar's start are 0
    virtual float getPpqPosition() const = 0;
    virtual float getPpqPositionOfLastBarStart() const = 0;
    virtual void parameterAutomated (int index, float value) = 0;
    virtual void midiOut (const uint8_t* data, int sampleOffset) = 0;
    virtual void updateDisplay() = 0;
};

// The engine, as the wrapper sees it. Each operation tolerates an engine without content and an index outside.
// `addMidiEvent`, `automate`, `process` and `setOffline` belong to the rendering thread, `setParameter` and
// `getParameter` to any, the rest to the UI thread.
class PluginInterface
{
public:
    static std::unique_ptr<PluginInterface> create (HostInterface* host, std::string const& contentFolder,
                                                    std::string const& archiveName);
    virtual ~PluginInterface() = default;

    virtual void prepare (double sampleRate, int maximumBlockSize) = 0;
    virtual bool addMidiEvent (uint8_t const* bytes, int length, int sampleOffset) = 0; // false: the list is full now
    virtual void automate (int index, float value, int sampleOffset) = 0;               // in order for each parameter
    virtual void process (float** in, float** out, int frames) = 0;
    virtual void setOffline (bool) {} // true while the host renders faster or slower than it plays
    virtual void idle() = 0;
    virtual int getChunk (void** data) = 0; // the engine's, until the next call
    virtual void setChunk (void const* data, int size) = 0;
    virtual std::string checkChunk (void const*, int) { return {}; } // why setChunk would refuse it

    virtual int getNumParameters() = 0;
    virtual float getParameter (int index) = 0;
    virtual void setParameter (int index, float value) = 0;
    virtual void beginEdit (int index) = 0;
    virtual void endEdit (int index) = 0;
    virtual float getParameterDefault (int index) = 0;
    virtual int getParameterNumSteps (int index) = 0;
    virtual std::string getParameterName (int index) = 0;
    virtual std::string getParameterText (int index, float value) = 0; // -1: the present value
    virtual float getParameterValueFromText (int index, std::string const& text) = 0;
    virtual bool canParameterBeAutomated (int index) = 0;
    virtual bool hasMacroTargets (int index) = 0;
    virtual bool isParameterHidden (int index) = 0;
    virtual char getSubmenuDelimiter (int index) = 0;
    virtual int getParameterPage (int index) = 0;
    virtual std::string getPageName (int page) = 0;

    virtual bool receivesMidi() = 0;
    virtual bool sendsMidi() = 0;
    virtual double getTailSeconds() = 0;
    virtual int getNumPrograms() = 0;
    virtual int getProgram() = 0;
    virtual void setProgram (int index) = 0;
    virtual std::string getProgramName (int index) = 0;
    virtual void setBendUp (int semitones) = 0;
    virtual void setBendDown (int semitones) = 0;
    virtual void setBendLocked (bool locked) = 0;

    virtual int getUiRefreshRateHz() = 0;
    virtual int getDisplayUpdateStamp() = 0;
    virtual int getDisplayValueStamp (int index) = 0; // the curves follow the values
    virtual int getNumDisplayValues() = 0;
    virtual std::string getDisplayValueName (int index) = 0;
    virtual float getDisplayValue (int index) = 0;
    virtual std::string getDisplayValueText (int index) = 0;
    virtual bool isDisplayValueChanged (int index) = 0;
    virtual void clearDisplayValueChanged (int index) = 0;
    virtual int getNumCurves() = 0;
    virtual std::string getCurveName (int index) = 0;
    virtual std::vector<float> const& getCurveData (int index) = 0; // 512 points, until the next call
    virtual bool isCurveChanged (int index) = 0;
    virtual void clearCurveChanged (int index) = 0;
};

// The archive's "pluginDescription.json" as text; empty when there is none.
std::string loadPluginDescription (std::string const& archive);
} // namespace Vto
