#include "datamodel/plugin/ParameterLink.h"

ParameterLink::ParameterLink (ThreadQueues& threadQueues, PluginWrapper& pluginWrapper, Receiver& changeReceiver)
    : ThreadEnqueuer (threadQueues), wrapper (pluginWrapper), receiver (changeReceiver)
{
    wrapper.AddListener (this);
}

ParameterLink::~ParameterLink()
{
    // In this order: as long as the link listens, the audio thread may post another item.
    wrapper.RemoveListener (this);
    CancelPendingItems();
}

bool ParameterLink::Write (int index, float value)
{
    return PostToAudioThread ([this, index, value] { PassWrite (index, value); });
}

void ParameterLink::PassWrite (int index, float value)
{
    passingWrite.store ({ index, value });
    wrapper.SetPluginParameterWriteFromAudio (index, value);
    const auto overtaken = passingWrite.exchange ({ -1, 0 }).value != value;

    PostToMessageThread ([this, index, overtaken] { receiver.OnWriteDone (index, overtaken); });
}

bool ParameterLink::LeaveWithPassingWrite (int index, float value)
{
    for (auto passing = passingWrite.load(); passing.index == index;)
        if (passingWrite.compare_exchange_weak (passing, { index, value }))
            return true;

    return false;
}

void ParameterLink::OnPluginParameterChanged (PluginWrapper*, int index, float, float value)
{
    if (! LeaveWithPassingWrite (index, value))
        PostToMessageThread ([this, index, value] { receiver.OnChanged (index, value); });
}

void ParameterLink::OnPluginParameterWritten (PluginWrapper*, int index, float, float value)
{
    if (! LeaveWithPassingWrite (index, value))
        PostToMessageThread ([this, index, value] { receiver.OnWritten (index, value); });
}
