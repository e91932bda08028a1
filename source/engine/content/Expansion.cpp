/*
 * Opens one pack, lists its files by kind, then reads what it is and which plug-in versions it
 * needs from up to two JSON files, the second on top of the first. A pack that does not open keeps
 * its defaults and raises no alert here.
 */
#include "engine/content/Expansion.h"

#include "engine/content/ContentFiles.h"

namespace Vto
{
using Ostrak::getMemberOr;

VtoExpansion::VtoExpansion (std::string const& path, VersionCheck const& supportsPluginVersions)
    : path (path), name ("Factory"), files (newFileSystem (path))
{
    if (files == nullptr)
        return;

    presets = files->collectFilesOfType ("presets", "vtop", -1);
    multiSamples = files->collectFilesOfType ("multisamples", "vtom", -1);
    samples = files->collectFilesOfType ("samples", "vtos", -1);

    readDescriptionFile ("contentDescription.json", supportsPluginVersions);
    readDescriptionFile ("panelVersions.json", supportsPluginVersions);
}

// Either file holds the versions of the plug-in types that the pack needs, or else what the pack is.
void VtoExpansion::readDescriptionFile (std::string const& fileName, VersionCheck const& supportsPluginVersions)
{
    ContentFile const file (files.get(), fileName);
    if (file.isAbsent)
        return;
    if (! file.problem.empty())
        return showContentAlert (fileName, path, file.problem);

    auto const& json = file.json;

    if (auto const& versions = Ostrak::getMember (json, "panelVersions"); versions.is<picojson::object>())
    {
        panelVersionsSupported = ! supportsPluginVersions || supportsPluginVersions (versions);
        return;
    }

    // The present value serves as the default, so a file changes only what it names. vstId has to
    // be read before id, which falls back on it: "vstid" "ABCD" without an "expansionID" gives the
    // id "ABCD".
    name = getMemberOr (json, "name", name);
    vendor = getMemberOr (json, "vendor", vendor);
    vstId = getMemberOr (json, "vstid", vstId);
    id = getMemberOr (json, "expansionID", id.empty() ? vstId : id);
    // Read as 64 bits, since the upper half of the uint32_t range does not fit a 32-bit int.
    masterKey = (uint32_t) getMemberOr<int64_t> (json, "masterKey", masterKey);
    hidden = getMemberOr (json, "hidden", hidden);
}

// "kick.wav" becomes "samples/kick.wav" unless the pack has a file at that very path. The result
// is not checked to exist.
std::string VtoExpansion::resolvePath (std::string const& samplePath) const
{
    return files != nullptr && files->isFile (samplePath) ? samplePath : "samples/" + samplePath;
}
} // namespace Vto
