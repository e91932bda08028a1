// A plug-in that stands in no rack, but shows a part of another one to automation and modulation.
#pragma once

#include "engine/plugins/Plugin.h"

namespace Vto
{

/** Its owner keeps it in an OwnedPlugin and does what a rack would: start(), then the values, then join(); and
    processControlTick() within its own. Links to it go by uid, so they pass to a successor of the same uid. */
class LoosePlugin : public VtoPlugin
{
public:
    LoosePlugin (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info)
        : VtoPlugin (instrument, uid, info)
    {
        processingLevel = 1;
    }

    /** Makes and starts its one voice, and tells the host's parameters and the modulators that aim at it. */
    void join()
    {
        setInstrument (instrument);
        rebuildVoices (true, true);
    }

    void voicesRebuilt() override { hub()->looseVoicesRebuilt.fire (this); }
};

} // namespace Vto
