/*
 * Resolves the paths in a patch to files of the content and says what is wrong with one that
 * cannot be played. findSampleProblem checks the extension first, then looks the file up with
 * findInContent, and asks for its metadata last.
 */
#include "engine/sampler/ContentSamples.h"

#include <fmt/format.h>

#include <filesystem>

namespace Vto
{
SampleMetaData* FileInContent::getMetaData() const
{
    return expansion != nullptr ? SampleFile (expansion, path).getMetaData() : nullptr;
}

FileInContent findInContent (VtoPlugin const& plugin, std::string path)
{
    std::replace (path.begin(), path.end(), '\\', '/');
    auto const* named = plugin.project().findExpansionForPath (path);

    // The named expansion may be null, and one without files is passed over; the first that has
    // the file wins.
    for (auto const* expansion : { named, plugin.instrument->expansion })
        if (expansion != nullptr && expansion->files != nullptr)
            if (auto const resolved = expansion->resolvePath (path); expansion->files->isFile (resolved))
                return { expansion, resolved };

    return {};
}

std::string findSampleProblem (VtoPlugin& plugin, std::string const& path, std::string const& kinds)
{
    auto extension = std::filesystem::path (path).extension().string();
    // The bytes are taken as unsigned, since tolower is undefined for most negative values.
    std::transform (extension.begin(), extension.end(), extension.begin(), [] (uint8_t c) { return std::tolower (c); });

    // The quotes are part of the search, so that ".wa" is not found inside ".wav".
    if (kinds.find ("\"" + extension + "\"") == std::string::npos)
        return fmt::format ("\"{}\" plays {} files, not \"{}\"", plugin.getPath(), kinds, path);

    auto const file = findInContent (plugin, path);

    if (file.expansion == nullptr)
        return fmt::format ("there is no file \"{}\" in the content", path);
    // A .vtom file passes by its extension alone; any other needs metadata, which exists only if
    // its sound could be opened.
    if (hasExtension (path, ".vtom") || file.getMetaData() != nullptr)
        return {};
    if (! hasExtension (path, ".vtos"))
        return fmt::format ("\"{}\" holds no sound that can be read", path);

    return fmt::format ("\"{}\" has to be a JSON object, with its sound beside it as \".vtor\"", path);
}

bool mayLoadAtOnce (VtoPlugin const& plugin)
{
    return plugin.instrument->applyingState && plugin.hub()->getUiThreadChecker()->isUiThread();
}
} // namespace Vto
