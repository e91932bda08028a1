// Takes the host's parameters to the plug-ins that they drive, and their values and texts back.

#pragma once

#include "engine/content/ParametersDefinition.h"
#include "engine/instrument/Instrument.h"

namespace Vto
{
/** Targets are looked up on the UI thread and forgotten under a hold, so the other threads find a living plug-in or
    none. A value that meets a hold is stored, and delivered late. */
class ParameterRouter : public HostParameters, public picoevents::ScopedCallbacksHolder
{
public:
    ParameterRouter (ParametersDefinition const& definition, PluginEvents& hub);
    void setInstrument (Instrument* instrument); // null: values are only stored

    int getNumParameters() const override { return definition.getNumParameters(); }
    float getValue (int index) const override;       // any thread
    void setValue (int index, float value) override; // any thread
    float getDefaultValue (int index) override;
    void clearPendingActions() override;
    void controlTick() override;

    // The host's automation. A point acts at the first control tick behind its frame, wherever blocks begin and end.
    void automate (int index, float value, int frame); // of what is rendered next; in order for each parameter
    void deliverAutomation (int64_t framesRendered) override;
    void transportStarted() override;
    void endBlock (int frames);

    void refreshValues(); // finds the targets anew and reads the values back from them
    void deliverLateValues();
    std::string getText (int index, float value); // -1: the present value
    float getValueFromText (int index, std::string const& text);
    int getNumSteps (int index);
    void beginEdit (int index); // for the targets; the host is told by the shell
    void endEdit (int index);
    void resetTriggers(); // fired ones back to 0
    void tellHeldMoves(); // once the host's automation has let go

private:
    using Target = Ostrak::InternalPlugin; // the instrument is one, too

    struct PendingAction
    {
        int32_t action = 0, countdown = 0;
    };

    /** Of one parameter: what changes while the engine runs. */
    struct State
    {
        std::atomic<float> value { 0 };
        std::atomic<PendingAction> pending { PendingAction() };
        std::atomic<bool> late { false }, fired { false }, toReset { false };
        std::vector<std::atomic<Target*>> targets; // one for each mapping
        float sent = -1;                           // by the host's automation; how often again, and at which frame
        std::atomic<unsigned> numRepeats { 0 }, sentAt { 0 };
        std::atomic<bool> movedWhileHeld { false }; // by its plug-in, and the host has not heard of it
    };

    struct AutomationPoint
    {
        int index = 0;
        float value = 0;
        int64_t frame = 0;
    };

    /** The parameters on the way to this one. Macros and re-applied lists may lead in a circle. */
    struct Path
    {
        int index;
        Path const* from = nullptr;
        bool closesCircle() const;
    };

    /** What gives a parameter its text and its steps. */
    struct Display
    {
        Target* plugin = nullptr;
        ParameterMapping mapping;
    };

    bool contains (int index) const { return index >= 0 && index < getNumParameters(); }
    State& stateOf (int index) { return states[(size_t) index]; }
    Target* firstTarget (int index);
    int followMacros (int index, bool untilOwnDefault = false) const;
    Display findDisplay (int index, float value);

    template <class F>
    void forEachTarget (F call);
    template <class F>
    void whileTargetsStay (F call);
    void findTargets();
    void route (Path const& path, float value);
    void routeEdit (Path const& path, bool begins);
    bool agreesWithTargets (int index, float value);
    float readBack (int index);
    void startActions (int index, bool atEndOfEdit);
    void deliverIfLate (int index);
    void countDownAction (int index);
    void carryOut (int index, int action);
    bool isHeldByAutomation (int index) const;
    void tellHost (Uid uid, int parameter, float value); // of what a plug-in has asked for

    ParametersDefinition const& definition;
    PluginEvents& hub;
    Instrument* instrument = nullptr;
    std::vector<State> states;
    std::vector<AutomationPoint> automation;
    std::atomic<bool> tickHasWork { false };
    std::atomic<unsigned> numFrames { 0 };
};
} // namespace Vto
