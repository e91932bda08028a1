#include "engine/framework/Files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <thread>

namespace Ostrak
{
namespace
{
using File = std::unique_ptr<FILE, int (*) (FILE*)>;

File openFile (std::string const& path, char const* mode)
{
    return File (std::fopen (path.c_str(), mode), &std::fclose);
}

/** Several instances, also in several hosts, may save the same file at once, and hosts in containers can have the same
    process number. So a name counts only for the one that makes the file. */
File openBeside (std::string const& path, std::string& name)
{
    static std::atomic<unsigned> numWrites { 0 };

    for (;;)
    {
        name = path + "." + std::to_string (getpid()) + "." + std::to_string (++numWrites) + ".tmp";

        if (auto file = openFile (name, "wbx"); file != nullptr || errno != EEXIST)
            return file;
    }
}

bool writeThroughToDisk (FILE* file, std::string const& bytes)
{
    return std::fwrite (bytes.data(), 1, bytes.size(), file) == bytes.size() && std::fflush (file) == 0
           && fsync (fileno (file)) == 0;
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
    std::string beside;
    auto file = openBeside (path, beside);

    if (file == nullptr)
        return false;

    bool const isWritten = writeThroughToDisk (file.get(), bytes);
    file.reset();

    if (isWritten && std::rename (beside.c_str(), path.c_str()) == 0)
        return true;

    std::remove (beside.c_str());
    return false;
}

// The folder is locked, since the file itself is another one after each save.
FileTurn::FileTurn (std::string const& path)
    : folder (open (std::filesystem::path (path).parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC))
{
    constexpr int mostTries = 200; // two seconds: a host that hangs must not hang the others

    for (int i = 0; i < mostTries && flock (folder, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; ++i)
        std::this_thread::sleep_for (std::chrono::milliseconds (10));
}

FileTurn::~FileTurn()
{
    if (folder >= 0)
        close (folder);
}
} // namespace Ostrak
