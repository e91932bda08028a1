#include "engine/plugins/Instrument.h"

#include "engine/plugins/Layer.h"

namespace Vto
{

VtoInstrument::VtoInstrument (VtoProject const& project) : project (project), events (project.events)
{
    constexpr size_t initialLinks = 512;

    plugins.rename = [] (std::string const& taken) { return taken + "_"; };
    linkPool.fill (initialLinks);
}

void VtoInstrument::deletePlugin (std::string const& uid)
{
    std::string const leavingUid = uid; // which may be the plug-in's own string
    RenderHold const hold (this);
    auto* plugin = findPlugin (leavingUid);

    if (plugin != nullptr)
    {
        plugin->clearCallbacks();

        if (plugin->parentPlugin != nullptr)
            plugin->parentPlugin->removeEffect (plugin);

        if (plugin->layer != nullptr)
            plugin->layer->removeEffect (plugin);
    }
    events->pluginRemoved.fire (leavingUid);

    if (plugin != nullptr)
        plugin->destroy();
}

VtoPlugin* VtoInstrument::findPlugin (std::string const& uid) const
{
    return dynamic_cast<VtoPlugin*> (plugins.find (uid));
}

void VtoInstrument::notifyChanged (bool force)
{
    events->getUiQueue()->fireAsync<VtoInstrument*> (&events->instrumentChanged, this, force);
}

void VtoInstrument::growLinkPool()
{
    constexpr int64_t voicesPerNote = 4; // stolen ones go on sounding for a while
    int64_t numStored = 0;

    for (auto const& entry : plugins.items)
        if (auto* modulator = dynamic_cast<VtoModulator*> (entry.second))
            numStored += (int64_t) modulator->links.size();

    auto const needed = std::max (numReservedLinks, numStored) * project.maxPolyphony * voicesPerNote;

    if (auto const missing = needed - (int64_t) linkPool.getTotal(); missing > 0)
        linkPool.fill ((size_t) missing);
}

} // namespace Vto
