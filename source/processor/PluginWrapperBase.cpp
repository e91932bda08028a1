/*
 * Ties the plug-in to its wrapper, settings, page, update checker and analytics, and gives the
 * host its entry points. createPluginFilter constructs the one instantiated type under the message
 * loop's lock, and the free functions at the end cast back to that type. Audio blocks pass through
 * to T inside a scope on audioThread, while parameter changes go to the engine parameter first and
 * then to the wrapper.
 */
#include "processor/PluginWrapperBase.h"

#include "wrapper/ConstructorTaskList.h"

void MessageLoopHold::HoldMessageLoop()
{
    // A loop that has stopped delivers nothing any more, and would never grant the lock.
    const auto* manager = juce::MessageManager::getInstanceWithoutCreating();

    // Without a message manager, or after its stop message, the function returns holding no lock.
    if (manager != nullptr && ! manager->hasStopMessageBeenSent())
        lock.emplace();
}

template <class T>
PluginWrapperBase<T>::PluginWrapperBase (const juce::PluginDescription& product)
    : T (product), wrapper (WithHostParameters(), queues), settings (OpenSettings (product.name)),
      page (LoadPageDescription()),
      updateChecker (queues, *settings, product.version, GetSettingOr ("UpdateCheck.url", Product::updateFeedAddress)),
      analytics (product.name, product.version, GetSettingOr ("AnalyticsSettings.url", Product::analyticsAddress),
                 GetSettingOr ("AnalyticsSettings.key", Product::analyticsKey))
{
    noteMap.Load (*settings->getUserSettings());
    // The stored choice is loaded before analytics starts.
    Analytics::LoadEnabledSetting (analytics, *settings->getUserSettings());
    analytics.Start();
    ConstructorTaskList::Add ([this] { this->SelectPreset (0); });
}

template <class T>
PluginWrapperBase<T>::~PluginWrapperBase()
{
    // The lock comes first and is held while the queues stop and the members are destroyed. The
    // queues are stopped here in the body because all members still exist at this point.
    HoldMessageLoop();
    queues.StopAudioQueues();
    queues.Stop();
    analytics.End();
    settings->getUserSettings()->saveIfNeeded();
}

// Lets the initializer list create the host parameters before the wrapper is constructed with this
// plug-in.
template <class T>
T& PluginWrapperBase<T>::WithHostParameters()
{
    this->CreateHostParameters();
    return *this;
}

template <class T>
juce::String PluginWrapperBase<T>::GetSettingOr (const char* key, const char* valueOfTheBuild) const
{
    const auto value = settings->getUserSettings()->getValue (key);
    // An entry that is stored but empty counts as not set.
    return value.isNotEmpty() ? value : juce::String (valueOfTheBuild);
}

template <class T>
void PluginWrapperBase<T>::processBlock (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi)
{
    const AudioThread::ScopedBlock block (audioThread);
    T::processBlock (audio, midi);
}

template <class T>
void PluginWrapperBase<T>::processBlockBypassed (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi)
{
    const AudioThread::ScopedBlock editsGoOn (audioThread);
    T::processBlockBypassed (audio, midi);
}

template <class T>
void PluginWrapperBase<T>::AutomateParameter (int index, float value, int frame, bool isLastInBlock)
{
    // A negative index stands for the bypass switch, which is on from 0.5 upwards.
    if (index < 0)
        return this->SwitchBypass (frame, value >= 0.5f);

    // JUCE's array answers null for an index past its end, so such a change is dropped. The cast
    // requires every host parameter to be an EngineParameter.
    auto* parameter = static_cast<EngineParameter*> (this->getParameters()[index]);

    // Only a change that Automate answers with true is reported to the wrapper.
    if (parameter != nullptr && parameter->Automate (value, frame, isLastInBlock))
        wrapper.ReportParameterChange (index, value);
}

template <class T>
LoadedPage PluginWrapperBase<T>::LoadPageDescription() const
{
    return LoadPage (FindPageDescriptionFile (this->locations.GetSkins (this->getPluginDescription())));
}

template <class T>
juce::AudioProcessorEditor* PluginWrapperBase<T>::createEditor()
{
    analytics.Track ("$pageview");
    updateChecker.TriggerUpdateCheck (false);
    this->RefreshPresetList(); // other instances save presets, too
    // The editor gets references to members of this object and must be gone before it is. JUCE
    // takes ownership of the released pointer.
    return CreateEditor ({ wrapper, queues, page, updateChecker, *settings, analytics, this->HasForeignContent() })
        .release();
}

// The member templates are defined in this file, so any other plug-in type would need its own line
// here.
template class PluginWrapperBase<VortoPlugin>;

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    MessageLoopHold construction;
    construction.HoldMessageLoop();

    // Lives until the plug-in is fully constructed and is destroyed before the lock above is
    // released.
    const ConstructorTaskList tasks;
    return new PluginWrapperBase<VortoPlugin> (GetProductDescription());
}

bool ExpectsBlocks (const juce::AudioProcessor& plugin)
{
    // The cast holds only for plug-ins made by createPluginFilter, which constructs exactly this
    // type.
    return static_cast<const PluginWrapperBase<VortoPlugin>&> (plugin).ExpectsBlocks();
}

void AutomateParameter (juce::AudioProcessor& plugin, int index, float value, int frame, bool isLastInBlock)
{
    static_cast<PluginWrapperBase<VortoPlugin>&> (plugin).AutomateParameter (index, value, frame, isLastInBlock);
}
