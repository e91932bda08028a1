#pragma once

// Reading and writing the legacy synth's files so that a failed save loses nothing.

#include <optional>
#include <string>
#include <vector>

namespace Legacy
{
/** The file up to its first zero byte; nothing when it cannot be read. */
std::optional<std::string> ReadText (const std::string& path);

/** Files that are replaced together, or not at all: patches change their file names with their position, so half a save
    could lose one. Each is written beside its place first, and the old ones are kept until all have arrived. */
class FileBatch
{
public:
    FileBatch() = default;
    FileBatch (const FileBatch&) = delete;
    ~FileBatch();

    void MakeFolder (const std::string& path);
    void Add (const std::string& path, const std::string& text);

    /** Moves the files into place in the order in which they were added. */
    bool Commit();

private:
    std::vector<std::string> paths;
    bool failed = false;
};
} // namespace Legacy
