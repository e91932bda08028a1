// How a plug-in finds the files that its patch names.
#pragma once

#include "engine/plugins/PlaysFiles.h"
#include "engine/plugins/Plugin.h"
#include "engine/sampler/SampleFiles.h"

namespace Vto
{
/** A file of an expansion, or none. */
struct FileInContent
{
    FileSystem const* getFiles() const { return expansion != nullptr ? expansion->files.get() : nullptr; }
    SampleMetaData* getMetaData() const; // null unless it is a sample

    VtoExpansion const* expansion = nullptr;
    std::string path;
};

/** Looks in the expansion that the path names, then in the one that the patch came from; in each at the path itself,
    then under "samples/". No path leads out of the content. */
FileInContent findInContent (VtoPlugin const& plugin, std::string path);

/** For PlaysFiles. The kinds are the extensions that the type takes, in quotes, as the message lists them. */
std::string findSampleProblem (VtoPlugin& plugin, std::string const& path, std::string const& kinds);

/** Whether a parameter that selects a file may load it within the call: only while a patch is applied, and never on a
    thread that might be the host's audio thread. */
bool mayLoadAtOnce (VtoPlugin const& plugin);
} // namespace Vto
