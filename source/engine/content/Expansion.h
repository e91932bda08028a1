// One pack of content: the product's own, or an installed expansion.

#pragma once

#include "engine/framework/FileSystem.h"
#include "engine/framework/Json.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace Vto
{
using VersionCheck = std::function<bool (picojson::value const& required)>; // the registry's (PluginFactory.h)

class VtoExpansion
{
public:
    VtoExpansion (std::string const& path, VersionCheck const& supportsPluginVersions);
    std::string resolvePath (std::string const& path) const;
    std::string const path;
    std::string id, name, vendor, vstId;
    uint32_t masterKey = 0;
    bool hidden = false, panelVersionsSupported = true;
    std::unique_ptr<FileSystem> files;                       // null when the pack did not open
    std::vector<std::string> presets, multiSamples, samples; // relative to their folders
private:
    void readDescriptionFile (std::string const& fileName, VersionCheck const& supportsPluginVersions);
};
} // namespace Vto
