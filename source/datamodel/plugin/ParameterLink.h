#pragma once

#include "wrapper/PluginWrapper.h"

#include <deque>

/** Carries parameter values between one model and one plug-in wrapper. It is all that the audio thread sees of the
    data model: queued items name a parameter by its index, so elements come and go without waiting for anybody, and a
    change costs the audio thread the same however many of them live.

    A write passes the audio thread, behind the work already queued there. The wrapper then hands it back to the
    message thread, which tells the wrapper's listeners, sets the plug-in and tells the host. */
class ParameterLink final : public PluginWrapperListener, private ThreadEnqueuer
{
public:
    /** Called on the message thread. Each call may delete the link. */
    class Receiver
    {
    public:
        virtual ~Receiver() = default;
        /** By the host or the plug-in itself. */
        virtual void OnChanged (int index, float value) = 0;
        /** By a write through the wrapper, from this editor or another. */
        virtual void OnWritten (int index, float value) = 0;
        /** The wrapper is through with a write. Overtaken: another value was reported while it passed. */
        virtual void OnWriteDone (int index, bool overtaken) = 0;
    };

    ParameterLink (ThreadQueues&, PluginWrapper&, Receiver&);
    ~ParameterLink() override;

    /** False when the queue refuses the write. */
    bool Write (int index, float value);

    /** The last call before the end, while the wrapper still lives. Writes that wait for the audio thread would end
        with the link, so they go straight to the plug-in. */
    void FinishWrites();

    PluginWrapper& wrapper;

private:
    struct alignas (8) ParameterValue
    {
        int index;
        float value;
    };

    static constexpr ParameterValue noWrite { -1, 0 };

    void Detach();
    void ForgetPassedWrites();
    void PassWrite (int index, float value);
    /** True when a write to that parameter is passing, which then answers for the value. */
    bool LeaveWithPassingWrite (int index, float value);

    void OnPluginParameterChanged (PluginWrapper*, int index, float, float value) override;
    void OnPluginParameterWritten (PluginWrapper*, int index, float, float value) override;

    Receiver& receiver;

    /** The message thread's copy of what it has posted. The audio thread only counts how many of them have passed. */
    std::deque<ParameterValue> postedWrites;
    std::atomic<int> numPassedWrites { 0 };

    /** The write that is passing the audio thread, with the last value reported for its parameter meanwhile. */
    std::atomic<ParameterValue> passingWrite { noWrite };
    static_assert (std::atomic<ParameterValue>::is_always_lock_free);
};
