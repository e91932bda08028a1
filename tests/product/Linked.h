#pragma once

// The product's processor with the bundle's content, linked into this program.

#include "support/BundleContent.h"
#include "support/MessageLoop.h"
#include "support/RunningTrack.h"
#include "wrapper/PluginWrapperBase.h"

using Processor = PluginWrapperBase<VortoPlugin>;

inline std::unique_ptr<Processor> CreateProcessor()
{
    return std::unique_ptr<Processor> (dynamic_cast<Processor*> (createPluginFilter()));
}
