/*
 * Reads whole files and replaces groups of files by writing, keeping and renaming. Add writes each
 * text to a ".new" file beside its target, Commit keeps the present files under ".old" names and
 * then renames the new ones into place, and the destructor clears away what is left of both. The
 * first failure sets a flag that makes later calls do nothing and Commit answer false.
 */
#include "legacy/LegacyFiles.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

namespace Legacy
{
namespace
{
constexpr mode_t allPermissions = 0777; // the umask narrows it

// Two hosts may save the same library at once.
std::string GetNewPath (const std::string& path) { return path + ".new" + std::to_string (getpid()); }
std::string GetOldPath (const std::string& path) { return path + ".old" + std::to_string (getpid()); }

bool Move (const std::string& from, const std::string& to) { return std::rename (from.c_str(), to.c_str()) == 0; }

// Some file systems have no links.
bool KeepOld (const std::string& path)
{
    // A link keeps the old content because the later rename replaces only the name. A file that
    // does not exist yet has nothing to keep and counts as success.
    if (link (path.c_str(), GetOldPath (path).c_str()) == 0 || errno == ENOENT)
        return true;

    std::error_code error;
    return std::filesystem::copy_file (path, GetOldPath (path), std::filesystem::copy_options::overwrite_existing,
                                       error);
}

void BringBackOld (const std::string& path)
{
    // With no old copy, the file was new in this batch, so undoing it means removing it.
    if (! Move (GetOldPath (path), path) && errno == ENOENT)
        std::remove (path.c_str());
}

bool WriteAll (int file, std::string_view text)
{
    // A single write may take only part of the text, so the rest is offered again.
    while (! text.empty())
    {
        const auto written = write (file, text.data(), text.size());
        if (written <= 0)
            return false;
        text.remove_prefix (size_t (written));
    }
    // The data must reach the disk before a rename makes it the only version.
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
        for (const auto& beside : { GetNewPath (path), GetOldPath (path) })
            std::remove (beside.c_str());
}

void FileBatch::MakeFolder (const std::string& path)
{
    // A folder that is already there is fine. After an earlier failure no folder is made.
    failed = failed || (mkdir (path.c_str(), allPermissions) != 0 && errno != EEXIST);
}

void FileBatch::Add (const std::string& path, const std::string& text)
{
    // A file that cannot be read was loaded as an empty one, and a rename would replace it whatever its permissions.
    failed = failed || (access (path.c_str(), R_OK) != 0 && errno != ENOENT);

    if (failed)
        return;

    // Noted before the file is opened, so that the destructor also removes one that was written
    // only in part.
    paths.push_back (path);
    const auto file = open (GetNewPath (path).c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, allPermissions);
    const auto written = file >= 0 && WriteAll (file, text);
    const auto closed = file >= 0 && close (file) == 0;
    failed = ! (written && closed);
}

bool FileBatch::Commit()
{
    if (failed || ! std::all_of (paths.begin(), paths.end(), KeepOld))
        return false;

    // The search itself does the renaming and stops at the first that fails. If the third of four
    // fails, the first two are brought back, and the last two were never replaced.
    const auto firstLeft =
        std::find_if_not (paths.begin(), paths.end(), [] (const auto& path) { return Move (GetNewPath (path), path); });

    if (firstLeft == paths.end())
        return true;

    std::for_each (paths.begin(), firstLeft, BringBackOld);
    return false;
}
} // namespace Legacy
