/*
 * Carries parameter values, gestures and state changes between the editor side, the hosted plug-in
 * and the listeners. A write goes to the listeners, then to the plug-in, whose own callback comes
 * back through ReportParameterChange; the count in Writes tells such an echo from a change made
 * elsewhere. Writes from the audio thread wait in an atomic slot until a posted message performs
 * them, and loading a state empties the slots. Callbacks off the message thread are passed on
 * through the audio queue, and atomic flags keep repeated edit and state messages from piling up.
 */
#include "wrapper/PluginWrapper.h"

#include "wrapper/Presets.h"
#include "wrapper/threading/MessageThread.h"

namespace
{
constexpr int longestText = 1024;

// Null when the plug-in does not implement the interface, which callers take as "not supported".
template <class Interface>
Interface* As (juce::AudioPluginInstance& plugin)
{
    return dynamic_cast<Interface*> (&plugin);
}
} // namespace

// A host gesture on one parameter. It ends a little late, since the last write is still on its way through the audio
// thread; one that begins again meanwhile stays open.
class SimplePluginWrapper::Gesture
{
public:
    explicit Gesture (juce::AudioProcessorParameter& edited) : parameter (edited) {}
    // Closes at once, so that the host is not left with an open gesture when the wrapper goes.
    ~Gesture() { Close(); }

    void Begin()
    {
        // Cancels a pending close first; Begin, End, Begin, End in quick succession thus reaches
        // the host as one begin and one end.
        closing.Cancel();

        if (! std::exchange (open, true))
            parameter.beginChangeGesture();
    }

    void End() { closing.Start (150); }

private:
    void Close()
    {
        if (std::exchange (open, false))
            parameter.endChangeGesture();
    }

    juce::AudioProcessorParameter& parameter;
    LateCall closing { [this] { Close(); } };
    bool open = false;
};

// The parameter count is taken once, here. The slots hold atomics and cannot be moved, so the
// vector must keep its size.
SimplePluginWrapper::SimplePluginWrapper (juce::AudioPluginInstance& wrapped, ThreadQueues& queuesToUse)
    : ThreadEnqueuer (queuesToUse), plugin (wrapped), presets (As<AudioPluginInstanceWithPresets> (wrapped)),
      writes (static_cast<size_t> (wrapped.getParameters().size()))
{
    plugin.addListener (this);

    if (presets == nullptr)
        return;

    // With presets, a loaded state is announced by this signal, and the second connection copies
    // each change of the property back into the presets.
    presets->stateLoaded.Connect (pluginStateChanged, [this] { MarkAsLoaded(); });
    pluginStateChanged.Connect (pluginStateChanged, [this] (bool changed) { presets->isEdited = changed; });
}

SimplePluginWrapper::~SimplePluginWrapper()
{
    // Stop listening first, then cancel: in the other order a callback could still post an item
    // that refers to this object.
    plugin.removeListener (this);
    CancelPendingItems();
}

int SimplePluginWrapper::GetPluginNumPrograms() { return presets != nullptr ? presets->GetNumPresets() : 0; }

int SimplePluginWrapper::GetPluginCurrentProgram() { return presets != nullptr ? presets->GetCurrentPreset() : 0; }

juce::String SimplePluginWrapper::GetPluginProgramName (int index)
{
    return presets != nullptr ? presets->GetPresetName (index) : juce::String();
}

void SimplePluginWrapper::SetPluginCurrentPreset (int index)
{
    // Also guards the pointer below: without presets the count is 0 and every index is refused.
    if (! juce::isPositiveAndBelow (index, GetPluginNumPrograms()))
        return;

    presets->SelectPreset (index);

    if (plugin.wrapperType == juce::AudioProcessor::wrapperType_VST3)
        presets->UpdateHostDisplayLater();
}

void SimplePluginWrapper::SetPluginState (const juce::MemoryBlock& state)
{
    plugin.setStateInformation (state.getData(), static_cast<int> (state.getSize()));

    // With presets the marking is left to their stateLoaded signal, connected in the constructor.
    if (presets == nullptr)
        MarkAsLoaded();

    PostStateChange();
}

float SimplePluginWrapper::GetPluginParameter (int index)
{
    // juce::Array answers an index outside its range, negative ones included, with null.
    const auto* parameter = Find (index);
    return parameter != nullptr ? parameter->getValue() : 0.0f;
}

float SimplePluginWrapper::GetPluginParameterDefaultValue (int index)
{
    const auto* parameter = Find (index);
    return parameter != nullptr ? parameter->getDefaultValue() : 0.0f;
}

int SimplePluginWrapper::GetPluginParameterNumSteps (int index)
{
    const auto* parameter = Find (index);
    return parameter != nullptr ? parameter->getNumSteps() : 0;
}

juce::String SimplePluginWrapper::GetPluginParameterName (int index)
{
    const auto* parameter = Find (index);
    return parameter != nullptr ? parameter->getName (longestText) : juce::String();
}

juce::String SimplePluginWrapper::GetPluginParameterText (int index)
{
    const auto* parameter = Find (index);
    return parameter != nullptr ? parameter->getCurrentValueAsText() : juce::String();
}

juce::String SimplePluginWrapper::GetPluginParameterTextForValue (int index, float value)
{
    auto* texts = As<AudioPluginInstanceExtendedParameterText> (plugin);
    return texts != nullptr && Find (index) != nullptr ? texts->GetParameterTextForValue (index, value)
                                                       : juce::String();
}

bool SimplePluginWrapper::HasPluginParameterTextForValue()
{
    return As<AudioPluginInstanceExtendedParameterText> (plugin) != nullptr;
}

juce::StringArray SimplePluginWrapper::GetPluginParameterHierarchicalTextForValue (int index, float value)
{
    if (Find (index) == nullptr)
        return {};

    if (auto* texts = As<AudioPluginInstanceExtendedParameterHierarchicalText> (plugin))
        return texts->GetParameterHierarchicalTextForValue (index, value);

    // Without the interface the plain text becomes a list of one item, with no sub-menu; that item
    // may be empty.
    return juce::StringArray (GetPluginParameterTextForValue (index, value));
}

float SimplePluginWrapper::GetPluginParameterValueForText (int index, const juce::String& text)
{
    if (Find (index) == nullptr)
        return 0.0f;

    auto* reader = As<AudioPluginInstanceExtendedParameterTextToValue> (plugin);
    // Without a reader the text is taken as the raw value: "0.25" gives 0.25, "7" is limited to 1
    // and "abc" gives 0.
    return LimitParameterValue (reader != nullptr ? reader->GetParameterValueForText (index, text)
                                                  : text.getFloatValue());
}

bool SimplePluginWrapper::HasPluginParameterValueForText()
{
    return As<AudioPluginInstanceExtendedParameterTextToValue> (plugin) != nullptr;
}

SimplePluginWrapper::Writes* SimplePluginWrapper::FindWrites (int index)
{
    // A negative index turns into a huge unsigned number and fails the range test as well.
    const auto slot = static_cast<size_t> (index);
    return slot < writes.size() ? &writes[slot] : nullptr;
}

void SimplePluginWrapper::SetPluginParameterWrite (int index, float value)
{
    auto* ofParameter = FindWrites (index);

    if (ofParameter == nullptr)
        return;

    value = LimitParameterValue (value);
    // Raised before the plug-in is touched, since setValueNotifyingHost calls back into
    // ReportParameterChange, which must find it above 0. It is a count because calls nest: a write
    // from audio already holds one while it runs this method.
    ++ofParameter->numUnderWay;
    Notify (&PluginWrapperListener::OnPluginParameterWritten, this, index, value, value);
    Find (index)->setValueNotifyingHost (value);
    --ofParameter->numUnderWay;
}

void SimplePluginWrapper::SetPluginParameterWriteFromAudio (int index, float value)
{
    auto* ofParameter = FindWrites (index);

    if (ofParameter == nullptr)
        return;

    // Limited to 0 to 1, so a real value cannot be mistaken for nothingWaits, which is -1.
    value = LimitParameterValue (value);

    const auto write = [this, index, value, ofParameter]
    {
        // An empty slot means that the value was already dealt with or that a loaded state took it
        // back; then only the count is lowered.
        if (ofParameter->waitingValue != Writes::nothingWaits)
        {
            SetPluginParameterWrite (index, value);
            auto latest = value;
            // Clears the slot only if it still holds this value. With 0.2 and then 0.7 posted, the
            // first run writes 0.2 and leaves 0.7 waiting, and the second writes 0.7 and clears
            // it.
            ofParameter->waitingValue.compare_exchange_strong (latest, Writes::nothingWaits);
        }

        --ofParameter->numUnderWay;
    };

    // Count and slot are set before posting, because the message thread may run the item before
    // the post returns.
    ++ofParameter->numUnderWay;
    ofParameter->waitingValue = value;

    if (! PostToMessageThread (write))
    {
        ofParameter->waitingValue = Writes::nothingWaits;
        // Without this the count would stay above 0, and later changes from the host would be
        // reported as writes.
        --ofParameter->numUnderWay;
    }
}

void SimplePluginWrapper::DeliverWaitingWrites()
{
    queues.DeliverAudioItems();

    for (size_t i = 0; i < writes.size(); ++i)
        if (const auto value = writes[i].waitingValue.load(); value != Writes::nothingWaits)
        {
            // Plain setValue, and the slot stays filled: the posted write still has to run and
            // tell the host and the listeners.
            Find (static_cast<int> (i))->setValue (value);

            if (presets != nullptr)
                presets->isEdited = true;
        }
}

void SimplePluginWrapper::BeginPluginParameterChange (int index)
{
    if (auto* parameter = Find (index))
    {
        auto& gesture = gestures[index];

        // Made at the first use and then kept, so a late close still finds its gesture.
        if (gesture == nullptr)
            gesture = std::make_unique<Gesture> (*parameter);

        gesture->Begin();
    }
}

void SimplePluginWrapper::EndPluginParameterChange (int index)
{
    if (const auto gesture = gestures.find (index); gesture != gestures.end())
        gesture->second->End();
}

// Listeners are called on the message thread or on the audio thread, never on another thread of the host.
void SimplePluginWrapper::Report (QueueItem tellListeners)
{
    if (IsOnMessageThread())
        tellListeners.Run();
    else
        PostToAudioThread (std::move (tellListeners));
}

void SimplePluginWrapper::ReportParameterChange (int index, float value)
{
    // Asked now and not in the item, which may run after the announcement is over. Values that
    // arrive as part of a loaded state are not edits.
    const auto isEdit = presets == nullptr || ! presets->IsAnnouncingState();

    Report (
        [this, index, value, isEdit]
        {
            const auto* ofParameter = FindWrites (index);
            const auto isWrite = ofParameter != nullptr && ofParameter->numUnderWay > 0;
            Notify (isWrite ? &PluginWrapperListener::OnPluginParameterWritten
                            : &PluginWrapperListener::OnPluginParameterChanged,
                    this, index, value, value);

            if (isEdit)
                MarkAsEdited();
        });
}

void SimplePluginWrapper::audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&)
{
    Report ([this] { Notify (&PluginWrapperListener::PluginStateChanged, this); });
    PostStateChange();
}

void SimplePluginWrapper::audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int index)
{
    Report ([this, index] { Notify (&PluginWrapperListener::OnPluginParameterGesture, this, index, true); });
}

void SimplePluginWrapper::audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int index)
{
    Report ([this, index] { Notify (&PluginWrapperListener::OnPluginParameterGesture, this, index, false); });
}

// The property has a mutex, so the audio thread only posts.
void SimplePluginWrapper::MarkAsEdited()
{
    const auto markUnlessLoadedSince = [this]
    {
        // MarkAsLoaded clears the flag, so an edit posted before a load does not mark the newly
        // loaded sound as edited.
        if (editIsPosted.exchange (false))
            pluginStateChanged.Set (true);
    };

    if (presets != nullptr)
        presets->isEdited = true;

    // A burst of edits posts one message. If the post fails the flag is taken back, or no later
    // edit would ever be posted.
    if (IsOnMessageThread())
        pluginStateChanged.Set (true);
    else if (! editIsPosted.exchange (true) && ! PostToMessageThread (markUnlessLoadedSince))
        editIsPosted = false;
}

void SimplePluginWrapper::MarkAsLoaded()
{
    editIsPosted = false;

    for (auto& ofParameter : writes)
        ofParameter.waitingValue = Writes::nothingWaits;

    // With presets their own flag decides, so a sound can count as edited right after loading;
    // without them it is false.
    pluginStateChanged.Set (presets != nullptr && presets->isEdited);
}

void SimplePluginWrapper::PostStateChange()
{
    const auto tellListeners = [this]
    {
        // Cleared before the listeners are called, so a change that happens during their calls
        // posts a new message.
        stateChangeIsPosted = false;
        Notify (&PluginWrapperListener::PluginStateChangedOnUIThread, this);
    };

    if (! stateChangeIsPosted.exchange (true) && ! PostToMessageThread (tellListeners))
        stateChangeIsPosted = false;
}

bool ShouldPluginParameterBeHidden (int index, PluginWrapper* wrapper, bool fromAudio)
{
    if (wrapper == nullptr || ! (fromAudio ? wrapper->HasPluginFromAudio() : wrapper->HasPlugin()))
        return false;

    const auto count = fromAudio ? wrapper->GetPluginNumParametersFromAudio() : wrapper->GetPluginNumParameters();

    // With 8 parameters, index 8 is hidden without asking, and 7 goes on to the plug-in.
    if (! juce::isPositiveAndBelow (index, count))
        return true;

    // The shared pointer is held until the return, since `hider` points into the same object. A
    // plug-in without the interface hides nothing.
    const auto plugin = fromAudio ? wrapper->GetPluginFromAudio() : wrapper->GetPlugin();
    auto* hider = dynamic_cast<AudioPluginInstanceExtendedParameterShouldBeHidden*> (plugin.get());
    return hider != nullptr && hider->ShouldParameterBeHidden (index);
}
