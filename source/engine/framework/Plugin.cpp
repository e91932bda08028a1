/*
 * Holds a plug-in's parameter values, saves and restores them as JSON, and renders blocks in
 * ranges cut at MIDI events and control ticks. Values from a stored state pass through
 * setParameter like those from a host, so both are bounded, quantized and marked in
 * changedParameters. Tempo and sample rate are read from the shell behind the hub, with defaults
 * when either is absent. Ticks come only between start and stop, since a control period of zero
 * means stopped; ranges are rendered in both conditions.
 */
#include "engine/framework/Plugin.h"

#include "engine/framework/Shell.h"
#include "engine/framework/Texts.h"
#include "engine/framework/TypedText.h"

#include <algorithm>
#include <cmath>

namespace Ostrak
{
namespace
{
// Atomic, so that instances made on different threads get different numbers. The first gets 1.
std::atomic<uint64_t> lastSerialNumber { 0 };

VstPlugin const* shellOf (InternalPlugin const& plugin)
{
    return plugin.events != nullptr ? plugin.events->shell : nullptr;
}

picojson::value parametersOf (InternalPlugin& plugin)
{
    picojson::array values;
    for (int i = 0; i < plugin.numParameterValues; ++i)
        values.emplace_back ((double) plugin.getParameter (i));
    return picojson::value (std::move (values));
}
} // namespace

InternalPlugin::InternalPlugin (LocalEvents* hub, UidRegistry* registry, std::string const& uid)
    : ObjectWithUID (registry, uid), events (hub), instanceName (getUid()), serialNumber (++lastSerialNumber)
{
}

void InternalPlugin::start()
{
    // A running plug-in is stopped first, so that an override of stop can clean up before the
    // restart.
    if (isStarted())
        stop();

    // A rate of zero or less leaves isStarted false, and walkBlock then gives no ticks.
    controlPeriod = controlCountdown = std::max (getControlRate(), 0);

    if (numParameterValues != getNumParameters())
        setNumParameters (getNumParameters());
}

void InternalPlugin::destroy()
{
    // stop and dispose are virtual and must run before the delete: from the base destructor they
    // would no longer reach the overrides. The object must come from new.
    if (isStarted())
        stop();

    dispose();
    delete this;
}

void InternalPlugin::setProgramName (std::string const& name)
{
    programName = name;
    if (events != nullptr)
        events->programNameChanged.fire (getUid(), programName);
}

// Only grows. A smaller count changes nothing, and values that are already there, perhaps from a
// state loaded before start, are kept.
void InternalPlugin::setNumParameters (int count)
{
    // The count follows each value, so that another thread never reads one that is not filled yet.
    for (int i = numParameterValues; i < std::min (count, (int) parameterValues.size()); ++i)
    {
        parameterValues[(size_t) i] = getParameterDefault (i);
        numParameterValues = i + 1;
    }
}

void InternalPlugin::setParameter (int index, float value)
{
    if (index < 0 || index >= numParameterValues || ! std::isfinite (value))
        return;

    // States and hosts can send anything, and types use their values as indices.
    value = std::clamp (value, 0.0f, 1.0f);
    // The override may rewrite the value, hence the second test for a finite one. Its result is
    // not clamped again.
    quantizeParameter (index, value);
    if (! std::isfinite (value))
        return;

    // The value goes in before its bit, so that a thread which sees the bit also finds the new
    // value. Index 70 sets bit 6 of the second word.
    parameterValues[(size_t) index] = value;
    changedParameters[index / 64] |= uint64_t (1) << (index % 64);
}

float InternalPlugin::getParameterValueFromText (int index, std::string const& text)
{
    auto const show = [&] (float v) { return getParameterDisplay (index, v); };
    auto const read = [&] (std::string const& typed)
    {
        float shown = 0;
        // Text that holds no number yields the current value.
        return parseNumber (typed, shown) ? getNormalizedParameterValue (index, shown) : getParameter (index);
    };

    return valueFromTypedText (text, { show, read, getParameterNumSteps (index) }, getParameter (index));
}

float InternalPlugin::getNormalizedParameterValue (int index, float displayValue)
{
    auto const [min, max] = getParameterRange (index);
    // With a range of 0 to 100, a display value of 25 gives 0.25. An empty range gives 0 instead
    // of a division by zero.
    return max != min ? (displayValue - min) / (max - min) : 0.0f;
}

std::string InternalPlugin::getParameterDisplay (int index, float value)
{
    // A bipolar 0.25 is shown as -0.5, and 0.5 as zero.
    return formatPercent (isParameterBipolar (index) ? 2 * value - 1 : value);
}

void InternalPlugin::getProgramState (picojson::value& out, bool full)
{
    auto& state = makeObject (out);
    state["pluginName"] = picojson::value (getName());
    state["path"] = picojson::value (getPath());
    state["instanceName"] = picojson::value (instanceName);
    state["programName"] = picojson::value (getProgramName());

    if (! full)
        state["self"] = picojson::value (getUid());
    if (saveParametersWithProgram())
        state["parameters"] = parametersOf (*this);
}

void InternalPlugin::getState (picojson::value& out)
{
    getProgramState (out, true);
    makeObject (out)["uid"] = picojson::value (getUid());

    if (saveParametersWithState())
        makeObject (out)["parameters"] = parametersOf (*this);
}

bool InternalPlugin::setState (picojson::value const& in)
{
    // Without a uid string the state is refused before anything has changed.
    auto const& storedUid = getMember (in, "uid");
    if (! storedUid.is<std::string>())
        return false;

    // The uid comes first, because setProgramState falls back on it for a missing instance name.
    if (storedUid.get<std::string>() != getUid())
        setUid (storedUid.get<std::string>());

    return setProgramState (in, true);
}

bool InternalPlugin::setProgramState (picojson::value const& in, bool)
{
    if (! in.is<picojson::object>())
        return false;

    setProgramName (getMemberOr<std::string> (in, "programName", "Default"));

    if (auto const& values = getMember (in, "parameters"); values.is<picojson::array>())
        setParameterValues (getElements (values), in);

    instanceName = getMemberOr (in, "instanceName", getUid());
    return true;
}

void InternalPlugin::setProgramStateFromText (std::string const& text)
{
    if (text.empty())
        return;

    picojson::value state;

    if (auto const error = parseStateText (state, text); error.empty())
        setProgramState (state, false);
    else
        jonParseError (error);
}

void InternalPlugin::setParameterValues (picojson::array const& values, picojson::value const&)
{
    // A longer array is cut to the storage, and a shorter one leaves the remaining parameters as
    // they are. The count must grow before the loop, since setParameter ignores indices beyond it.
    auto const count = (int) std::min (values.size(), parameterValues.size());
    if (count > numParameterValues)
        setNumParameters (count);

    for (int i = 0; i < count; ++i)
    {
        auto const& value = values[(size_t) i];

        if (isNumber (value))
            setParameter (i, toFloat (value));
        else if (value.is<std::string>() && value.get<std::string>() == "-")
            setParameter (i, getParameterDefault (i));
    }
}

void InternalPlugin::process (VstEvents const* midi, float** in, float** out, int frames)
{
    // The call through a pointer to a virtual member still reaches the override of the actual
    // type.
    walkBlock (&InternalPlugin::processRange, midi, in, out, frames);
}

void InternalPlugin::processReplacing (VstEvents const* midi, float** in, float** out, int frames)
{
    walkBlock (&InternalPlugin::processReplacingRange, midi, in, out, frames);
}

// Expects events sorted by deltaFrames; an earlier one behind a later one has to wait for it. With
// a fresh period of 128, a block of 300 frames and an event at 200, the ranges end at 128, 200,
// 256 and 300, with ticks after 128 and 256. The countdown of 84 carries over into the next block.
void InternalPlugin::walkBlock (Renderer render, VstEvents const* midi, float** in, float** out, int frames)
{
    int const numEvents = midi != nullptr ? midi->numEvents : 0;
    int nextEvent = 0;

    auto const passNextEvent = [&]
    {
        auto event = *midi->events[nextEvent++]; // the receiver may rewrite the bytes
        if (event.type == kVstMidiType)
            processMidiEvent (event.midiData);
    };

    for (int position = 0; position < frames;)
    {
        // Due events go out before the range is cut, so the distance to the next one is above zero
        // and the loop advances.
        while (nextEvent < numEvents && midi->events[nextEvent]->deltaFrames <= position)
            passNextEvent();

        int length = frames - position;
        if (nextEvent < numEvents)
            length = std::min (length, midi->events[nextEvent]->deltaFrames - position);
        if (isStarted())
            length = std::min (length, controlCountdown);

        (this->*render) (in, out, position, length);
        position += length;

        if (isStarted() && (controlCountdown -= length) <= 0)
        {
            // Refilled before the tick, so that a start or stop made within the tick keeps its
            // effect.
            controlCountdown = controlPeriod;
            processControlTick();
        }
    }

    // Events beyond the block come late rather than never: one of them may be a note-off.
    while (nextEvent < numEvents)
        passNextEvent();
}

float InternalPlugin::getSampleRate() const
{
    auto const* shell = shellOf (*this);
    return shell != nullptr ? shell->processingRate.load() : VstPlugin::defaultSampleRate;
}

float InternalPlugin::getInverseSampleRate() const { return 1 / getSampleRate(); }

float InternalPlugin::getTempo() const
{
    auto const* shell = shellOf (*this);
    return shell != nullptr ? shell->tempo.load() : VstPlugin::defaultTempo;
}

float InternalPlugin::getInverseTempo() const { return 1 / getTempo(); }

// False without a shell, though getTempo still answers with its default.
bool InternalPlugin::isTempoValid() const { return shellOf (*this) != nullptr && shellOf (*this)->tempoKnown; }

bool InternalPlugin::hasTempoChanged() const { return shellOf (*this) != nullptr && shellOf (*this)->tempoChanged; }
} // namespace Ostrak
