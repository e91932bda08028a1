// The whole engine as the one object that the wrapper owns.

#pragma once

#include "engine/shell/DisplayValues.h"
#include "engine/shell/PluginInterface.h"

namespace Vto
{
// Mostly forwards the interface's calls: parameter names, pages and traits come from content,
// values and texts from the engine and its router, readouts from displays. Parameter indices are
// passed on as they are, whereas indices of display values and curves go through valueAt and
// curveAt, which have an answer for any number.
class WrappedPlugin final : public PluginInterface
{
public:
    WrappedPlugin (HostInterface* host, std::string const& contentFolder, std::string const& archiveName);
    // Runs before any member is destroyed, so the engine can still call back to the host while it
    // closes.
    ~WrappedPlugin() override { engine.close(); }

    EngineVst& getEngine() { return engine; }

    void prepare (double sampleRate, int maximumBlockSize) override;
    bool addMidiEvent (uint8_t const* bytes, int length, int sampleOffset) override;
    void automate (int index, float value, int sampleOffset) override;
    void process (float** in, float** out, int frames) override;
    void setOffline (bool isOffline) override;
    void idle() override;
    int getChunk (void** data) override { return engine.getChunk (data); }
    void setChunk (void const* data, int size) override { engine.setChunk (data, size); }
    std::string checkChunk (void const* data, int size) override { return engine.checkChunk (data, size); }

    int getNumParameters() override { return content.parameters.getNumParameters(); }
    float getParameter (int index) override { return engine.getParameter (index); }
    void setParameter (int index, float value) override { engine.setParameter (index, value); }
    void beginEdit (int index) override { engine.beginEdit (index); }
    void endEdit (int index) override { engine.endEdit (index); }
    float getParameterDefault (int index) override { return engine.router.getDefaultValue (index); }
    int getParameterNumSteps (int index) override { return engine.router.getNumSteps (index); }
    std::string getParameterName (int index) override { return content.parameters[index].name; }
    std::string getParameterText (int index, float value) override { return engine.router.getText (index, value); }
    float getParameterValueFromText (int index, std::string const& text) override
    {
        return engine.router.getValueFromText (index, text);
    }
    bool canParameterBeAutomated (int index) override { return content.parameters[index].automatable; }
    bool hasMacroTargets (int index) override { return ! content.parameters[index].macroTargets.empty(); }
    bool isParameterHidden (int index) override { return content.parameters[index].hidden; }
    char getSubmenuDelimiter (int index) override { return content.parameters[index].submenuDelimiter; }
    int getParameterPage (int index) override { return content.parameters[index].page; }
    std::string getPageName (int page) override { return content.parameters.getPageName (page); }

    bool receivesMidi() override { return engine.canDo ("receiveVstMidiEvent") != 0; }
    bool sendsMidi() override { return engine.canDo ("sendVstMidiEvent") != 0; }
    double getTailSeconds() override;
    int getNumPrograms() override { return engine.getAeffect()->numPrograms; }
    int getProgram() override { return engine.getProgram(); }
    void setProgram (int index) override { engine.setProgram (index); }
    std::string getProgramName (int index) override { return engine.getProgramName (index); }
    void setBendUp (int semitones) override;
    void setBendDown (int semitones) override;
    void setBendLocked (bool locked) override;

    // 20 applies when the description sets no rate of its own.
    int getUiRefreshRateHz() override { return content.description.getInt ("uiRefreshRateHz", 20); }
    int getDisplayUpdateStamp() override { return displays.stamp; }
    int getDisplayValueStamp (int index) override;
    int getNumDisplayValues() override { return (int) displays.values.size(); }
    std::string getDisplayValueName (int index) override { return valueAt (index).name; }
    float getDisplayValue (int index) override { return valueAt (index).value; }
    std::string getDisplayValueText (int index) override;
    bool isDisplayValueChanged (int index) override { return valueAt (index).changed; }
    // For an index outside, this writes to the spare noValue and leaves the real entries alone.
    void clearDisplayValueChanged (int index) override { valueAt (index).changed = false; }
    int getNumCurves() override { return (int) displays.curves.size(); }
    std::string getCurveName (int index) override { return curveAt (index).name; }
    std::vector<float> const& getCurveData (int index) override { return displays.sample (curveAt (index)); }
    bool isCurveChanged (int index) override { return curveAt (index).changed; }
    void clearCurveChanged (int index) override { curveAt (index).changed = false; }

private:
    // Static because the engine takes a plain function pointer; the user field of the effect leads
    // back to the object.
    static intptr_t hostCallback (AEffect* effect, int32_t opcode, int32_t index, intptr_t value, void* data,
                                  float option);
    intptr_t askHost (int32_t opcode, int32_t index, void* data, float option);
    intptr_t answerWithoutHost (int32_t opcode);
    void readHostTime();

    // The cast turns a negative index into a huge one, so one comparison guards both ends: -1 gets
    // noValue just as an index equal to the size does. A reference is returned so that the changed
    // flag can be cleared through it.
    DisplayValues::Value& valueAt (int index)
    {
        return (size_t) index < displays.values.size() ? displays.values[(size_t) index] : noValue;
    }
    DisplayValues::Curve& curveAt (int index)
    {
        return (size_t) index < displays.curves.size() ? displays.curves[(size_t) index] : noCurve;
    }

    // Keep the order of these three: the engine is built on content and displays on the engine,
    // and they are destroyed the other way round.
    EngineContent content;
    // Constructed before host and time below, so a callback made during construction must not
    // touch them; the null test on user in hostCallback sees to that.
    EngineVst engine { hostCallback, content };
    DisplayValues displays { engine };
    DisplayValues::Value noValue; // answer for an index outside
    DisplayValues::Curve noCurve;

    // Its pointers lead into midiRecords, and numEvents tells how many of them are filled for the
    // coming block.
    VstEvents midi;
    // Takes its size from the pointer array in VstEvents, so each slot there has a record.
    std::array<VstMidiEvent, std::extent_v<decltype (VstEvents::events)>> midiRecords;
    // Not owned, and may be null: hostCallback tests it, and askHost relies on that test.
    HostInterface* const host;
    // The engine receives the address of this field, so a later time request changes what an
    // earlier pointer shows.
    VstTimeInfo time;
};
} // namespace Vto
