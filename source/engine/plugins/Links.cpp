#include "engine/plugins/Links.h"

namespace Vto
{

AnyPluginLink::AnyPluginLink (VtoPlugin& owner) : owner (owner)
{
    auto* hub = owner.hub();

    subscriptions.add (hub->pluginUidChanged,
                       [this] (Uid oldUid, Uid newUid)
                       {
                           if (uid == oldUid)
                               uid = newUid;
                       });

    subscriptions.add (hub->pluginRemoved,
                       [this] (Uid removed)
                       {
                           if (! uid.empty() && uid == removed)
                               targetLeft();
                       });

    // Members of a group or a layer go with it, and nobody announces their removal.
    subscriptions.add (hub->pluginDisposed,
                       [this] (VtoPlugin* disposed)
                       {
                           if (disposed == attached)
                               targetLeft();
                       });
}

AnyPluginLink::~AnyPluginLink() = default;

void AnyPluginLink::connect (std::string const& newUid)
{
    uid = newUid;
    resolve();
}

void AnyPluginLink::resolve()
{
    auto* target = owner.instrument->findPlugin (uid);

    if (target == attached)
        return;

    RenderHold const hold (owner.instrument);
    attached = target;
    attach (target);
}

void AnyPluginLink::targetLeft()
{
    connect ({});

    if (onTargetLeft)
        onTargetLeft();

    owner.stateChanged();
}

size_t VtoQmodSource::addQmodValue (std::string const& name, float initial)
{
    values.emplace_back (initial);
    names.push_back (name);
    return values.size() - 1;
}

// The timer looks at every tick, so that triggering needs nothing but one store.
ThrottledAction::ThrottledAction (VtoPlugin& owner, std::function<void()> action) : action (std::move (action))
{
    if (auto* hub = owner.hub())
        call = hub->getMainTimer()->scheduleCall (this, &ThrottledAction::runWhenDue, 0, {});
}

void ThrottledAction::trigger (unsigned delayMs) { due = Clock::now() + std::chrono::milliseconds (delayMs); }

bool ThrottledAction::runWhenDue (void*&)
{
    auto time = due.load();

    if (time == never || time > Clock::now() || ! due.compare_exchange_strong (time, never))
        return true;

    try
    {
        action();
    }
    catch (std::exception const&)
    {
        // The timer drops a call that throws, and with it all later triggers. The old result stays in use.
    }
    return true;
}

} // namespace Vto
