// Whole files, read and written.

#pragma once

#include <optional>
#include <string>

namespace Ostrak
{
std::optional<std::string> readWholeFile (std::string const& path);

/** Writes beside the file and then takes its place, so that a failure never destroys what was there. */
bool replaceFile (std::string const& path, std::string const& bytes);

/** For a file that several hosts add to: while it lives, no other one is between reading and replacing it. */
class FileTurn
{
public:
    explicit FileTurn (std::string const& path);
    FileTurn (FileTurn const&) = delete;
    ~FileTurn();

private:
    int folder;
};
} // namespace Ostrak
