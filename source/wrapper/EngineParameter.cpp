/*
 * Passes values and texts between the host and one engine parameter, and keeps track of which
 * value the host knows. `announcedValue` holds the last one that it set or was told,
 * `waitingValue` one still to be told, and `automation` whether a block has yet to take up written
 * values. Refresh, AnnounceWaiting and Automate use these to spare the host stale or repeated
 * news.
 */
#include "wrapper/EngineParameter.h"

// The value is read during initialisation, so `engine` and `index` must stay declared ahead of
// `announcedValue`.
EngineParameter::EngineParameter (Vto::PluginInterface& owner, std::recursive_mutex& mutex, int engineIndex)
    : engine (owner), engineMutex (mutex), index (engineIndex), announcedValue (EngineParameter::getValue())
{
    ReadDescription();
}

void EngineParameter::ReadDescription()
{
    const std::lock_guard engineLock (engineMutex);
    defaultValue = LimitParameterValue (engine.getParameterDefault (index));
    steps = engine.getParameterNumSteps (index);
    automatable = engine.canParameterBeAutomated (index);
    drivesOthers = engine.hasMacroTargets (index);

    const auto engineName = FromEngineText (engine.getParameterName (index));
    // Taken only for the assignment, so getName need not wait for the engine.
    const std::lock_guard lock (nameMutex);
    name = engineName;
}

void EngineParameter::Refresh()
{
    ReadDescription();

    // Within a block the engine may still have the value from before the host's own, which is no news to the host.
    const auto before = automation.load();

    // The value is read between two looks at `automation`. A block that began or ended meanwhile
    // has changed the count, say from 4 to 5 or 6, and the value is then left alone.
    if (const auto value = getValue(); value != announcedValue && ! IsAwaited (before) && automation == before)
        Announce (value);
}

void EngineParameter::TakeAsAnnounced()
{
    ReadDescription();
    // Cleared before the value is read, so that news arriving in between still waits.
    waitingValue = nothingWaits;
    announcedValue = getValue();
}

void EngineParameter::Announce (float value)
{
    value = LimitParameterValue (value);
    announcedValue = value;
    sendValueChangedMessageToListeners (value);
}

void EngineParameter::AnnounceWaiting()
{
    // Takes and clears in one step. Only the latest value waits, so two quick changes may give one
    // message.
    if (const auto value = waitingValue.exchange (nothingWaits); value != nothingWaits)
        Announce (value);
}

float EngineParameter::getValue() const { return LimitParameterValue (engine.getParameter (index)); }

void EngineParameter::setValue (float value)
{
    value = LimitParameterValue (value);
    announcedValue = value; // whoever sets it is the host or tells it
    ++numWritesUnderWay;
    engine.setParameter (index, value);
    --numWritesUnderWay;
}

bool EngineParameter::Automate (float value, int frame, bool isLastInBlock)
{
    value = LimitParameterValue (value);

    if (frame > 0) // else the engine has it at once
        automation |= 1;

    // After the mark above, so that Refresh cannot see an unmarked count while this value is
    // pending.
    engine.automate (index, value, frame);
    // With 0.2 and then 0.7 in a block, only 0.7 is compared and stored.
    return isLastInBlock && announcedValue.exchange (value) != value;
}

juce::String EngineParameter::getName (int maximumLength) const
{
    const std::lock_guard lock (nameMutex);
    return name.substring (0, maximumLength);
}

int EngineParameter::getNumSteps() const
{
    return isDiscrete() ? steps.load() : juce::AudioProcessor::getDefaultNumParameterSteps();
}

juce::String EngineParameter::getText (float value, int maximumLength) const
{
    const std::lock_guard lock (engineMutex);
    const auto text = FromEngineText (engine.getParameterText (index, LimitParameterValue (value)));
    // Zero or less means no limit here, unlike in getName.
    return maximumLength > 0 ? text.substring (0, maximumLength) : text;
}

float EngineParameter::getValueForText (const juce::String& text) const
{
    const std::lock_guard lock (engineMutex);
    return LimitParameterValue (engine.getParameterValueFromText (index, text.toStdString()));
}
