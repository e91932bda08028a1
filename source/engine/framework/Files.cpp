#include "engine/framework/Files.h"

#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <memory>

namespace Ostrak
{
namespace
{
auto openFile (std::string const& path, char const* mode)
{
    return std::unique_ptr<FILE, int (*) (FILE*)> (std::fopen (path.c_str(), mode), &std::fclose);
}

bool writeThroughToDisk (std::string const& path, std::string const& bytes)
{
    auto const file = openFile (path, "wb");
    return file != nullptr && std::fwrite (bytes.data(), 1, bytes.size(), file.get()) == bytes.size()
           && std::fflush (file.get()) == 0 && fsync (fileno (file.get())) == 0;
}
} // namespace

std::optional<std::string> readWholeFile (std::string const& path)
{
    auto const file = openFile (path, "rb");
    if (file == nullptr)
        return {};

    std::string bytes;
    char chunk[4096];

    while (auto const numRead = std::fread (chunk, 1, sizeof (chunk), file.get()))
        bytes.append (chunk, numRead);

    if (std::ferror (file.get()) != 0)
        return {};
    return bytes;
}

bool replaceFile (std::string const& path, std::string const& bytes)
{
    // Several instances, also in several hosts, may save the same file at once.
    static std::atomic<unsigned> numWrites { 0 };
    auto const beside = path + "." + std::to_string (getpid()) + "." + std::to_string (++numWrites) + ".tmp";

    if (writeThroughToDisk (beside, bytes) && std::rename (beside.c_str(), path.c_str()) == 0)
        return true;

    std::remove (beside.c_str());
    return false;
}
} // namespace Ostrak
