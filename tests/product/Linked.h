#pragma once

// The product's processor with the bundle's content, linked into this program.

#include "processor/PluginWrapperBase.h"
#include "support/MessageLoop.h"
#include "support/RunningTrack.h"
#include "tools/support/BundleContent.h"

using Processor = PluginWrapperBase<VortoPlugin>;

inline std::unique_ptr<Processor> CreateProcessor()
{
    return std::unique_ptr<Processor> (dynamic_cast<Processor*> (createPluginFilter()));
}
