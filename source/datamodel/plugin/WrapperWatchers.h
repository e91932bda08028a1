#pragma once

#include "datamodel/Bindings.h"
#include "wrapper/PluginWrapper.h"

/** Points to a plug-in wrapper, and holds null once that has died. */
class PluginWrapperProperty : public ConstProperty<PluginWrapper*>, private Tracker
{
public:
    explicit PluginWrapperProperty (PluginWrapper* initial) { PluginWrapperProperty::Set (initial); }

    void Set (PluginWrapper* const& wrapper) override
    {
        // This member ends while the wrapper's list of listeners still stands, so that they can leave it.
        Track (wrapper != nullptr ? &wrapper->pluginStateChanged : nullptr);
        ConstProperty::Set (wrapper);
    }

private:
    void OnTrackedDestroyed() override { Set (nullptr); }
};

/** Reports, on the message thread, that there is another plug-in or that anything about it may have changed. */
class PluginStateWatcher final : private PluginWrapperListener
{
public:
    PluginStateWatcher (ConstProperty<PluginWrapper*>& watched, const std::function<void()>& callback)
        : wrapper (watched), onChange (callback)
    {
        ListenToPointee<PluginWrapperListener> (wrapper, *this, onChange);
    }

    ~PluginStateWatcher() override
    {
        if (auto* current = wrapper.Get())
            current->RemoveListener (this);
    }

private:
    void PluginStateChangedOnUIThread (PluginWrapper*) override { onChange(); }

    ConstProperty<PluginWrapper*>& wrapper;
    const std::function<void()> onChange;
};
