#include "legacy/LegacyFiles.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

namespace Legacy
{
namespace
{
constexpr mode_t allPermissions = 0777; // the umask narrows it

// Two hosts may save the same library at once.
std::string GetPathBeside (const std::string& path) { return path + ".new" + std::to_string (getpid()); }

bool WriteAll (int file, std::string_view text)
{
    while (! text.empty())
    {
        const auto written = write (file, text.data(), text.size());
        if (written <= 0)
            return false;
        text.remove_prefix (size_t (written));
    }
    return fsync (file) == 0;
}
} // namespace

std::optional<std::string> ReadText (const std::string& path)
{
    const auto file = open (path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return {};

    std::string text;
    char buffer[4096];
    ssize_t count = 0;
    while ((count = read (file, buffer, sizeof buffer)) > 0)
        text.append (buffer, size_t (count));
    close (file);

    if (count < 0)
        return {};
    return text.substr (0, text.find ('\0'));
}

FileBatch::~FileBatch()
{
    for (const auto& path : paths)
        std::remove (GetPathBeside (path).c_str());
}

void FileBatch::MakeFolder (const std::string& path)
{
    failed = failed || (mkdir (path.c_str(), allPermissions) != 0 && errno != EEXIST);
}

void FileBatch::Add (const std::string& path, const std::string& text)
{
    // A file that cannot be read was loaded as an empty one, and a rename would replace it whatever its permissions.
    failed = failed || (access (path.c_str(), R_OK) != 0 && errno != ENOENT);

    if (failed)
        return;

    paths.push_back (path);
    const auto file = open (GetPathBeside (path).c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, allPermissions);
    const auto written = file >= 0 && WriteAll (file, text);
    const auto closed = file >= 0 && close (file) == 0;
    failed = ! (written && closed);
}

bool FileBatch::Commit()
{
    const auto moveIntoPlace = [] (const auto& path)
    { return std::rename (GetPathBeside (path).c_str(), path.c_str()) == 0; };
    return ! failed && std::all_of (paths.begin(), paths.end(), moveIntoPlace);
}
} // namespace Legacy
