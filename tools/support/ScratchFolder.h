#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>

/** A new, empty folder that goes away with this object. */
class ScratchFolder
{
public:
    explicit ScratchFolder (const std::filesystem::path& parent = std::filesystem::temp_directory_path())
        : path (parent / "spindra-XXXXXX")
    {
        if (mkdtemp (path.data()) == nullptr)
            throw std::runtime_error ("Cannot create " + path);
    }

    ScratchFolder (const ScratchFolder&) = delete;

    ~ScratchFolder()
    {
        std::error_code ignored;
        std::filesystem::remove_all (path, ignored);
    }

    const std::string& GetPath() const { return path; }

    /** Writes a file, with the folders above it, and answers its full path. */
    std::string Write (const std::string& relativePath, const std::string& bytes) const
    {
        const auto file = std::filesystem::path (path) / relativePath;
        std::filesystem::create_directories (file.parent_path());
        std::ofstream (file, std::ios::binary) << bytes;
        return file;
    }

private:
    std::string path;
};
