#include "wrapper/EngineParameter.h"

#include "wrapper/PluginInterfaces.h"
#include "wrapper/threading/MessageThread.h"

EngineParameter::EngineParameter (Vto::PluginInterface& owner, int engineIndex)
    : engine (owner), index (engineIndex), announcedValue (EngineParameter::getValue())
{
    ReadDescription();
}

void EngineParameter::ReadDescription()
{
    defaultValue = LimitParameterValue (engine.getParameterDefault (index));
    steps = engine.getParameterNumSteps (index);
    automatable = engine.canParameterBeAutomated (index);
    drivesOthers = engine.hasMacroTargets (index);

    const auto engineName = FromEngineText (engine.getParameterName (index));
    const std::lock_guard lock (nameMutex);
    name = engineName;
}

void EngineParameter::Refresh()
{
    ReadDescription();

    if (const auto value = getValue(); value != announcedValue)
        Announce (value);
}

void EngineParameter::Announce (float value)
{
    value = LimitParameterValue (value);
    announcedValue = value;
    sendValueChangedMessageToListeners (value);
}

void EngineParameter::AnnounceFromEngine (float value)
{
    if (IsOnMessageThread())
        Announce (value);
    else
        waitingValue = LimitParameterValue (value);
}

void EngineParameter::AnnounceWaiting()
{
    if (const auto value = waitingValue.exchange (nothingWaits); value != nothingWaits)
        Announce (value);
}

float EngineParameter::getValue() const { return LimitParameterValue (engine.getParameter (index)); }

void EngineParameter::setValue (float value)
{
    value = LimitParameterValue (value);
    announcedValue = value; // whoever sets it is the host or tells it
    engine.setParameter (index, value);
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
    juce::String text;
    CallOnMessageThread ([&] { text = FromEngineText (engine.getParameterText (index, LimitParameterValue (value))); });
    return maximumLength > 0 ? text.substring (0, maximumLength) : text;
}

float EngineParameter::getValueForText (const juce::String& text) const
{
    float value = 0.0f;
    CallOnMessageThread ([&] { value = engine.getParameterValueFromText (index, text.toStdString()); });
    return LimitParameterValue (value);
}
