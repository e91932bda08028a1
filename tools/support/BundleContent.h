#pragma once

#include <cstdlib>
#include <filesystem>

/** While it lives, a plug-in that is linked into this program finds the content of that bundle before any other.
    It writes into the home folder, so it belongs behind a ScratchHome. */
class BundleContent
{
public:
    explicit BundleContent (const std::filesystem::path& bundle)
    {
        std::filesystem::create_directories (firstContentRoot.parent_path());
        std::filesystem::create_directory_symlink (bundle / "Contents/Resources", firstContentRoot);
    }

    BundleContent (const BundleContent&) = delete;
    ~BundleContent() { std::filesystem::remove (firstContentRoot); }

private:
    const std::filesystem::path firstContentRoot =
        std::filesystem::path (std::getenv ("HOME")) / ".local/share/Corvane";
};
