#include "engine/shell/ParameterRouter.h"

#include "engine/framework/Shell.h"
#include "engine/framework/Texts.h"
#include "engine/framework/TypedText.h"

#include <algorithm>
#include <cmath>

namespace Vto
{
namespace
{
constexpr float presentValue = -1;
constexpr size_t mostAutomationPoints = 4096;

float withinRange (float value) { return value > 0 ? std::min (value, 1.0f) : 0.0f; }

bool drivesLink (ParameterMapping const& mapping) { return mapping.link >= 0; }

VtoModulator::Link findLink (Ostrak::InternalPlugin& target, ParameterMapping const& mapping)
{
    auto* const modulator = dynamic_cast<VtoModulator*> (&target);
    return modulator != nullptr ? modulator->links.getLink ((size_t) mapping.link) : nullptr;
}

void write (Ostrak::InternalPlugin& target, ParameterMapping const& mapping, float value)
{
    if (! drivesLink (mapping))
        return target.setParameter (mapping.parameter, value);

    if (auto const link = findLink (target, mapping))
        setLinkField (*link, mapping.parameter, value);
}

std::optional<float> read (Ostrak::InternalPlugin& target, ParameterMapping const& mapping)
{
    if (! drivesLink (mapping))
        return target.getParameter (mapping.parameter);
    if (dynamic_cast<VtoModulator*> (&target) == nullptr)
        return {};

    auto const link = findLink (target, mapping);
    return link != nullptr ? getLinkField (*link, mapping.parameter) : 0.0f;
}
} // namespace

bool ParameterRouter::Path::closesCircle() const
{
    for (auto* step = from; step != nullptr; step = step->from)
        if (step->index == index)
            return true;

    return false;
}

template <class F>
void ParameterRouter::forEachTarget (F call)
{
    for (int index = 0; index < getNumParameters(); ++index)
        for (size_t i = 0; i < definition[index].mappings.size(); ++i)
            call (definition[index].mappings[i].target, stateOf (index).targets[i]);
}

// Calls with false when plug-ins may be going just now. The UI thread knows: it is the one that takes the hold.
template <class F>
void ParameterRouter::whileTargetsStay (F call)
{
    if (instrument == nullptr || hub.getUiThreadChecker()->isUiThread())
        return call (true);

    RenderGate::Block const block (instrument->gate);
    call ((bool) block);
}

ParameterRouter::ParameterRouter (ParametersDefinition const& definition, PluginEvents& hub)
    : definition (definition), hub (hub), states ((size_t) definition.getNumParameters())
{
    automation.reserve (mostAutomationPoints);

    for (int index = 0; index < getNumParameters(); ++index)
        stateOf (index).targets = std::vector<std::atomic<Target*>> (definition[index].mappings.size());

    auto const takeUp = [this] (VtoPlugin* plugin)
    {
        if (instrument != nullptr && plugin->instrument == instrument)
            forEachTarget (
                [&] (auto& name, auto& target)
                {
                    if (name == plugin->getUid())
                        target = plugin;
                });
    };

    auto const forget = [this] (Target* plugin)
    {
        forEachTarget (
            [&] (auto&, auto& target)
            {
                if (target == plugin)
                    target = nullptr;
            });
    };

    add (hub.pluginAdded, takeUp);
    add (hub.pluginDisposed, forget);
    add (hub.pluginUidChanged, [this] (Uid, Uid) { findTargets(); });
    add (hub.setParameterRequested, [this] (Uid uid, int parameter, float value) { tellHost (uid, parameter, value); });
}

void ParameterRouter::setInstrument (Instrument* newInstrument)
{
    instrument = newInstrument;
    findTargets();
}

void ParameterRouter::findTargets()
{
    forEachTarget ([this] (auto& name, auto& target)
                   { target = instrument != nullptr ? instrument->plugins.find (name) : nullptr; });
}

ParameterRouter::Target* ParameterRouter::firstTarget (int index)
{
    return definition[index].mappings.empty() ? nullptr : stateOf (index).targets.front().load();
}

// A macro speaks through its first target. A circle of macros ends at one of them, which has no mappings.
int ParameterRouter::followMacros (int index, bool untilOwnDefault) const
{
    for (int step = 0; step < getNumParameters(); ++step)
    {
        auto const& parameter = definition[index];
        if (parameter.macroTargets.empty() || (untilOwnDefault && parameter.defaultValue >= 0))
            break;

        index = parameter.macroTargets.front();
    }

    return index;
}

float ParameterRouter::getValue (int index) const
{
    return contains (index) ? states[(size_t) index].value.load() : 0.0f;
}

void ParameterRouter::setValue (int index, float value)
{
    if (! contains (index) || ! std::isfinite (value))
        return;

    whileTargetsStay (
        [&] (bool reachable)
        {
            stateOf (index).value = withinRange (value);
            stateOf (index).late = ! reachable;

            if (reachable)
                route ({ index }, withinRange (value));
            else
                tickHasWork = true;
        });
}

void ParameterRouter::automate (int index, float value, int frame)
{
    if (! contains (index))
        return;

    auto& state = stateOf (index);
    state.numRepeats = std::exchange (state.sent, value) == value ? state.numRepeats + 1 : 0;
    state.sentAt = numFrames.load();

    // Where there is no room for all points of a parameter, its last one counts.
    if (automation.size() == mostAutomationPoints && automation.back().index == index)
        automation.pop_back();

    if (frame > 0 && automation.size() < mostAutomationPoints)
        automation.push_back ({ index, value, frame });
    else if (value != getValue (index)) // hosts repeat themselves with every block
        setValue (index, value);
}

void ParameterRouter::deliverAutomation (int64_t framesRendered)
{
    size_t numWaiting = 0;

    for (auto const& point : automation)
    {
        if (point.frame >= framesRendered)
            automation[numWaiting++] = point;
        else if (point.value != getValue (point.index))
            setValue (point.index, point.value);
    }

    automation.resize (numWaiting);
}

// A song begins with what its automation holds, also where a plug-in has moved that since. The host only repeats the
// value that it sent before, which alone would change nothing.
void ParameterRouter::transportStarted()
{
    for (int index = 0; index < getNumParameters(); ++index)
        if (stateOf (index).movedWhileHeld.exchange (false))
            setValue (index, getValue (index));
}

void ParameterRouter::endBlock (int frames)
{
    deliverAutomation (frames + 1);

    for (auto& point : automation)
        point.frame -= frames;

    numFrames += (unsigned) frames;
}

void ParameterRouter::route (Path const& path, float value)
{
    auto const& parameter = definition[path.index];
    auto& state = stateOf (path.index);
    state.value = value;

    if (parameter.trigger && value >= 0.5f)
    {
        state.fired = true;
        tickHasWork = true;
    }

    for (size_t i = 0; i < parameter.mappings.size(); ++i)
        if (auto* const target = state.targets[i].load())
            write (*target, parameter.mappings[i], parameter.mappings[i].forward (value));

    if (path.closesCircle())
        return;

    for (int const other : parameter.macroTargets)
        route ({ other, &path }, value);

    startActions (path.index, false);

    for (int const other : parameter.reapplied)
        if (contains (other))
            route ({ other, &path }, getValue (other));
}

void ParameterRouter::deliverIfLate (int index)
{
    if (stateOf (index).late.exchange (false))
        route ({ index }, getValue (index));
}

void ParameterRouter::deliverLateValues()
{
    whileTargetsStay (
        [this] (bool reachable)
        {
            for (int index = 0; reachable && index < getNumParameters(); ++index)
                deliverIfLate (index);
        });
}

/** Whether the value gives every target what that has. */
bool ParameterRouter::agreesWithTargets (int index, float value)
{
    constexpr float savedPrecision = 1e-6f;
    auto const& mappings = definition[index].mappings;

    for (size_t i = 0; i < mappings.size(); ++i)
        if (auto* const target = stateOf (index).targets[i].load())
            if (auto const found = read (*target, mappings[i]);
                found && std::abs (*found - mappings[i].forward (value)) > savedPrecision)
                return false;

    return true;
}

// One target shows a part of the range, or only whole steps. So the value stays while it fits; else it is what one of
// the targets says and the others confirm, or at least what the first one says.
float ParameterRouter::readBack (int index)
{
    float const present = getValue (index);
    index = followMacros (index);
    auto const& mappings = definition[index].mappings;
    std::optional<float> first;

    for (size_t i = 0; i < mappings.size(); ++i)
    {
        auto* const target = stateOf (index).targets[i].load();
        auto const found = target != nullptr ? read (*target, mappings[i]) : std::nullopt;
        if (! found)
            continue;

        float const value = mappings[i].backward (*found);
        if (! first && agreesWithTargets (index, present))
            return present;
        if (agreesWithTargets (index, value))
            return value;

        first = first.value_or (value);
    }

    return first.value_or (0.0f);
}

void ParameterRouter::refreshValues()
{
    findTargets();

    for (int index = 0; index < getNumParameters(); ++index)
    {
        // What the host writes meanwhile, or wrote during the load, is newer than the targets.
        auto& state = stateOf (index);
        if (float known = state.value; ! state.late)
            state.value.compare_exchange_strong (known, readBack (index));
    }
}

float ParameterRouter::getDefaultValue (int index)
{
    index = followMacros (index, true);
    auto const& parameter = definition[index];
    if (parameter.defaultValue >= 0)
        return parameter.defaultValue;

    auto* const target = firstTarget (index);
    if (target == nullptr)
        return 0;

    auto const& mapping = parameter.mappings.front();
    if (! drivesLink (mapping))
        return target->getParameterDefault (mapping.parameter);

    bool const isField = mapping.parameter >= linkEnabled && mapping.parameter <= linkShaperAmount;
    return isField && mapping.parameter != linkMin ? 1.0f : 0.0f;
}

ParameterRouter::Display ParameterRouter::findDisplay (int index, float value)
{
    auto const& parameter = definition[index];
    Display display { firstTarget (index),
                      parameter.mappings.empty() ? ParameterMapping() : parameter.mappings.front() };

    if (! parameter.displayPlugin.empty())
    {
        display.plugin = instrument != nullptr ? instrument->plugins.find (parameter.displayPlugin) : nullptr;
        if (! drivesLink (display.mapping))
            display.mapping.parameter = parameter.displayParameter;
        return display;
    }

    for (size_t i = 0; i < parameter.mappings.size(); ++i)
    {
        auto const& mapping = parameter.mappings[i];
        auto* const target = stateOf (index).targets[i].load();

        if (target != nullptr && mapping.x1 <= value && value <= mapping.x2)
            return { target, mapping };
    }

    return display;
}

std::string ParameterRouter::getText (int index, float value)
{
    index = followMacros (index);
    bool const isPresent = value == presentValue;
    value = isPresent ? getValue (index) : withinRange (value);

    auto const& parameter = definition[index];
    auto const [plugin, mapping] = findDisplay (index, value);

    if (plugin == nullptr)
        return {};
    if (drivesLink (mapping))
        return getLinkFieldText (mapping.parameter, isPresent ? readBack (index) : value);

    if (auto const& texts = parameter.displayTexts; ! texts.empty())
        return texts[(size_t) (value * (float) (texts.size() - 1) + 0.5f)];

    float const shown = isPresent ? plugin->getParameter (mapping.parameter) : withinRange (mapping.forward (value));
    return plugin->getParameterDisplay (mapping.parameter, shown) + parameter.unit;
}

float ParameterRouter::getValueFromText (int index, std::string const& text)
{
    float own = getValue (index); // stays where nobody understands the text
    index = followMacros (index);
    auto const& mappings = definition[index].mappings;

    if (auto* const target = firstTarget (index); target != nullptr && ! drivesLink (mappings.front()))
    {
        auto const& unit = definition[index].unit; // of the list, which the target does not know
        bool const hasUnit =
            text.size() > unit.size() && text.compare (text.size() - unit.size(), unit.size(), unit) == 0;
        auto const typed = text.substr (0, text.size() - (hasUnit ? unit.size() : 0));
        int const parameter = mappings.front().parameter;

        if (float const v = target->getParameterValueFromText (parameter, typed); v != target->getParameter (parameter))
            own = mappings.front().backward (v);
    }
    else if (float percent = 0; Ostrak::parseNumber (text, percent))
    {
        own = withinRange (std::trunc (percent) * 0.01f);
    }

    auto const numTexts = (int) definition[index].displayTexts.size();
    int const numChoices = numTexts > 0 ? numTexts : getNumSteps (index);
    return Ostrak::valueFromShownText (
        text, [&] (float v) { return getText (index, v); }, numChoices - 1, own);
}

int ParameterRouter::getNumSteps (int index)
{
    auto const& parameter = definition[index];
    if (parameter.onOff)
        return 2;
    if (parameter.steps != -1)
        return parameter.steps;

    auto const [plugin, mapping] = findDisplay (index, 0);
    return plugin != nullptr && ! drivesLink (mapping) ? plugin->getParameterNumSteps (mapping.parameter) : -1;
}

void ParameterRouter::beginEdit (int index)
{
    whileTargetsStay (
        [&] (bool reachable)
        {
            if (reachable)
                routeEdit ({ index }, true);
        });
}

void ParameterRouter::endEdit (int index)
{
    whileTargetsStay (
        [&] (bool reachable)
        {
            if (reachable)
                routeEdit ({ index }, false);
        });
}

void ParameterRouter::routeEdit (Path const& path, bool begins)
{
    if (path.closesCircle())
        return;

    auto const& parameter = definition[path.index];

    for (int const other : parameter.macroTargets)
        routeEdit ({ other, &path }, begins);

    for (size_t i = 0; i < parameter.mappings.size(); ++i)
    {
        auto* const target = stateOf (path.index).targets[i].load();
        if (target == nullptr || drivesLink (parameter.mappings[i]))
            continue;

        if (begins)
            target->beginEdit (parameter.mappings[i].parameter);
        else
            target->endEdit (parameter.mappings[i].parameter);
    }

    if (! begins)
        startActions (path.index, true);
}

void ParameterRouter::startActions (int index, bool atEndOfEdit)
{
    for (auto const& relation : definition[index].relations)
    {
        if (relation.endEdit != atEndOfEdit)
            continue;

        stateOf (relation.destination).pending = PendingAction { relation.action, relation.delay };
        tickHasWork = true;
    }
}

void ParameterRouter::clearPendingActions()
{
    for (auto& state : states)
        state.pending = PendingAction();
}

void ParameterRouter::controlTick()
{
    if (! tickHasWork || ! tickHasWork.exchange (false))
        return;

    for (int index = 0; index < getNumParameters(); ++index)
    {
        deliverIfLate (index);
        countDownAction (index);

        // A trigger stays up for a whole tick, so that its target has seen it.
        if (stateOf (index).fired.exchange (false))
            stateOf (index).toReset = true;
    }
}

void ParameterRouter::countDownAction (int index)
{
    auto& pending = stateOf (index).pending;
    auto const known = pending.load();
    if (known.action == ParameterRelation::none)
        return;

    bool const isDue = known.countdown <= 0;
    auto expected = known; // another thread may start the countdown anew
    bool const taken = pending.compare_exchange_strong (
        expected, isDue ? PendingAction() : PendingAction { known.action, known.countdown - 1 });

    if (isDue && taken)
        carryOut (index, known.action);
    else
        tickHasWork = true;
}

void ParameterRouter::carryOut (int index, int action)
{
    if ((action & ParameterRelation::refreshFirst) != 0)
        stateOf (index).value = readBack (index);

    auto* const shell = hub.shell;
    auto const kind = action & ParameterRelation::kindMask;
    if (shell == nullptr)
        return;

    if (kind == ParameterRelation::tellValue || kind == ParameterRelation::tellValueAndUpdate)
        shell->automate (index, getValue (index));

    if (kind == ParameterRelation::tellValueAndUpdate || kind == ParameterRelation::update)
        shell->displayUpdatePending = true;

    if (kind == ParameterRelation::touch)
    {
        shell->beginEdit (index);
        shell->endEdit (index);
    }
}

// Some hosts send what they automate with every block, and would undo at once what a plug-in does to it. All send an
// edit back once.
bool ParameterRouter::isHeldByAutomation (int index) const
{
    constexpr unsigned longestPause = 32768; // hosts export in blocks of up to 8192 frames
    auto const& state = states[(size_t) index];
    unsigned const sentAt = state.sentAt; // read first, so that it is never ahead of the present frame
    return state.numRepeats > 1 && numFrames - sentAt < longestPause;
}

void ParameterRouter::tellHost (Uid uid, int parameter, float value)
{
    for (int index = 0; index < getNumParameters() && hub.shell != nullptr; ++index)
        for (auto const& mapping : definition[index].mappings)
        {
            if (mapping.target != uid || mapping.parameter != parameter || drivesLink (mapping))
                continue;

            if (isHeldByAutomation (index))
                stateOf (index).movedWhileHeld = true;
            else
                hub.shell->setParameterAutomated (index, mapping.backward (value));
        }
}

void ParameterRouter::tellHeldMoves()
{
    for (int index = 0; index < getNumParameters() && hub.shell != nullptr; ++index)
    {
        if (isHeldByAutomation (index) || ! stateOf (index).movedWhileHeld.exchange (false))
            continue;

        if (float const value = readBack (index); value != getValue (index))
            hub.shell->setParameterAutomated (index, value);
    }
}

void ParameterRouter::resetTriggers()
{
    for (int index = 0; index < getNumParameters(); ++index)
    {
        if (! stateOf (index).toReset.exchange (false))
            continue;

        if (hub.shell != nullptr)
            hub.shell->setParameterAutomated (index, 0);
        else
            setValue (index, 0);
    }
}
} // namespace Vto
