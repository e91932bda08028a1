#include "datamodel/plugin/ParameterLink.h"

ParameterLink::ParameterLink (ThreadQueues& threadQueues, PluginWrapper& pluginWrapper, Receiver& changeReceiver)
    : ThreadEnqueuer (threadQueues), wrapper (pluginWrapper), receiver (changeReceiver)
{
    wrapper.AddListener (this);
}

ParameterLink::~ParameterLink() { Detach(); }

void ParameterLink::Detach()
{
    // In this order: as long as the link listens, the audio thread may post another item.
    wrapper.RemoveListener (this);
    CancelPendingItems();
}

bool ParameterLink::Write (int index, float value)
{
    ForgetPassedWrites();

    if (! PostToAudioThread ([this, index, value] { PassWrite (index, value); }))
        return false;

    postedWrites.push_back ({ index, value });
    return true;
}

void ParameterLink::ForgetPassedWrites()
{
    postedWrites.erase (postedWrites.begin(), postedWrites.begin() + numPassedWrites.exchange (0));
}

void ParameterLink::FinishWrites()
{
    Detach();
    ForgetPassedWrites();
    const auto waiting = std::exchange (postedWrites, {});

    if (waiting.empty())
        return;

    // Older writes are on their way back from the audio thread, and must not arrive last.
    queues.RunQueues();

    for (const auto& [index, value] : waiting)
        wrapper.SetPluginParameterWrite (index, value);
}

void ParameterLink::PassWrite (int index, float value)
{
    passingWrite.store ({ index, value });
    wrapper.SetPluginParameterWriteFromAudio (index, value);
    const auto overtaken = passingWrite.exchange (noWrite).value != value;
    ++numPassedWrites;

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
