#include "engine/sampler/ContentSamples.h"

namespace Vto
{
SampleMetaData* FileInContent::getMetaData() const
{
    return expansion != nullptr ? SampleFile (expansion, path).getMetaData() : nullptr;
}

FileInContent findInContent (VtoPlugin const& plugin, std::string path, ExpansionLookup lookup)
{
    std::replace (path.begin(), path.end(), '\\', '/');
    auto const* named = (plugin.project().*lookup) (path);

    for (auto const* expansion : { named, plugin.instrument->expansion })
        if (expansion != nullptr && expansion->files != nullptr)
            if (auto const resolved = expansion->resolvePath (path); expansion->files->isFile (resolved))
                return { expansion, resolved };

    return {};
}

bool mayLoadAtOnce (VtoPlugin const& plugin)
{
    return plugin.instrument->applyingState && plugin.hub()->getUiThreadChecker()->isUiThread();
}
} // namespace Vto
