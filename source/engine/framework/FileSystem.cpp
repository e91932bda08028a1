/*
 * Serves read-only files from a folder or a zip archive behind one interface, which newFileSystem
 * picks by looking at the path. Every path a caller gives passes through normalise first, so both
 * kinds agree on names and on what lies outside the root. The archive kind indexes its entries
 * once and then only reads that index, which lets threads share it. Damage shows up through the
 * stream: a wrong checksum makes the last read return 0, and loadToString takes the short result
 * for a failure.
 */
#include "engine/framework/FileSystem.h"

#include <juce_core/juce_core.h>
#include <zlib.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <optional>
#include <set>

namespace Vto
{
namespace
{
namespace fs = std::filesystem;
using Callback = std::function<void (std::string const&)>;

// Names come from patches, so a path that climbs above the root is none.
std::optional<std::string> normalise (std::string path)
{
    // Comes first, since where only the forward slash separates folders, a backslash would count
    // as part of a name.
    std::replace (path.begin(), path.end(), '\\', '/');
    // Works on the text alone, without the disk. "/a/./b/../c" becomes "a/c".
    auto normal = fs::path (path).relative_path().lexically_normal().generic_string();

    // The added slash lets a bare ".." match, but not a file called "..name". A zero character
    // would cut the name short in C calls.
    if ((normal + "/").rfind ("../", 0) == 0 || path.find ('\0') != std::string::npos)
        return {};
    // The root comes out as an empty name, which is a valid answer and not the same as no answer.
    if (normal == ".")
        normal.clear();
    // "a/" and "a" have to give one name, since the archive looks names up by exact text.
    if (! normal.empty() && normal.back() == '/')
        normal.pop_back();
    return normal;
}

class PhysicalFileSystem final : public FileSystem
{
public:
    // Takes an absolute folder from newFileSystem, so a later change of the working directory does
    // no harm.
    explicit PhysicalFileSystem (fs::path folder) : root (std::move (folder)) {}

    bool isFile (std::string const& path) const override
    {
        // Passing an error code makes a failed query answer false instead of throwing.
        std::error_code ignored;
        auto const name = normalise (path);
        return name && fs::is_regular_file (root / *name, ignored);
    }

    std::unique_ptr<juce::InputStream> openFile (std::string const& path) const override
    {
        if (! isFile (path))
            return nullptr;
        return juce::File (juce::String ((root / *normalise (path)).string())).createInputStream();
    }

    void enumerate (Callback const& callback, std::string const& folder, int depth) const override
    {
        auto const name = normalise (folder);
        if (! name)
            return;

        auto const start = root / *name;
        // Folders are walked in no set order, so the names are sorted here before the callback
        // sees any.
        std::set<std::string> found;
        std::error_code error, ignored;

        // A missing folder sets the error and ends the loop at once, so nothing is reported and
        // nothing thrown.
        for (fs::recursive_directory_iterator entry (start, fs::directory_options::skip_permission_denied, error), end;
             ! error && entry != end; entry.increment (error))
        {
            // Entries directly in the folder have depth 0. A depth of -1 never matches, so the
            // walk goes all the way down.
            if (entry.depth() == depth)
                entry.disable_recursion_pending();
            if (entry->is_regular_file (ignored))
                found.insert (entry->path().lexically_relative (start).generic_string());
        }

        std::for_each (found.begin(), found.end(), callback);
    }

private:
    fs::path const root;
};

// JUCE neither checks nor tells an entry's checksum. They stand in the archive's directory, in the order of the
// entries.
std::vector<uint32_t> readChecksums (juce::File const& archive)
{
    constexpr int endRecordSize = 22, longestComment = 0xffff, directoryPositionAt = 16;
    constexpr int entrySize = 46, checksumAt = 16, textLengthsAt = 28;
    constexpr uint32_t endSignature = 0x06054b50, entrySignature = 0x02014b50;

    juce::FileInputStream file (archive);
    if (! file.openedOk())
        return {};

    // The search and the walk below make many four-byte reads close together, which the buffer
    // saves from going to the file each time.
    juce::BufferedInputStream in (file, 4096);
    // A position that can't be reached reads as 0, which is neither signature, so both loops treat
    // it as no match.
    auto const wordAt = [&] (juce::int64 position) { return in.setPosition (position) ? (uint32_t) in.readInt() : 0; };
    // Lengths take two bytes, so the upper half of the word belongs to the next field and is
    // masked off.
    auto const lengthAt = [&] (juce::int64 position) { return wordAt (position) & 0xffff; };

    // A comment of unknown length may follow the end record, so the search starts at the last
    // place where the record fits and steps back byte by byte.
    auto end = in.getTotalLength() - endRecordSize;
    for (auto const earliest = std::max<juce::int64> (end - longestComment, 0); wordAt (end) != endSignature; --end)
        if (end <= earliest)
            return {};

    std::vector<uint32_t> checksums;

    // Stops at the first entry without its signature, so a broken directory gives a shorter list,
    // which hasWholeDirectory notices.
    for (juce::int64 entry = wordAt (end + directoryPositionAt); entry < end && wordAt (entry) == entrySignature;)
    {
        checksums.push_back (wordAt (entry + checksumAt));

        auto const lengths = entry + textLengthsAt; // of name, extra field and comment
        // Entries differ in length: one with a name of 9 bytes, no extra field and no comment
        // takes 46 + 9 = 55 bytes.
        entry += entrySize + lengthAt (lengths) + lengthAt (lengths + 2) + lengthAt (lengths + 4);
    }

    return checksums;
}

struct ArchiveHolder
{
    // Shared with the file system and its other streams, so a stream can still be read after the
    // file system is gone.
    std::shared_ptr<juce::ZipFile> archive;
};

// The holder comes first, so the archive outlives the stream that reads it.
class ArchiveStream final : private ArchiveHolder, public juce::SubregionStream
{
public:
    // The final true hands the entry's stream to SubregionStream, which deletes it.
    ArchiveStream (std::shared_ptr<juce::ZipFile> zip, juce::InputStream* entry, uint32_t storedChecksum)
        : ArchiveHolder { std::move (zip) }, SubregionStream (entry, 0, entry->getTotalLength(), true),
          storedChecksum (storedChecksum)
    {
    }

    // Damaged data often inflates without complaint. Read from start to end, such an entry comes up short.
    int read (void* buffer, int size) override
    {
        // Has to be asked before the read moves the position. Bytes read after a jump elsewhere
        // stay out of the checksum, and counting resumes when a read starts at numChecked again.
        bool const continues = getPosition() == numChecked;
        int const numRead = SubregionStream::read (buffer, size);
        if (! continues || numRead <= 0)
            return numRead;

        checksum = crc32 (checksum, static_cast<Bytef const*> (buffer), (uInt) numRead);
        numChecked += numRead;
        // Only the read that completes the entry can judge it. With 20000 damaged bytes,
        // loadToString gets 16384, then 0 in place of 3616, and sees that the length is wrong.
        return numChecked == getTotalLength() && checksum != storedChecksum ? 0 : numRead;
    }

private:
    uLong const storedChecksum;
    uLong checksum = 0;
    juce::int64 numChecked = 0;
};

class ArchiveFileSystem final : public FileSystem
{
public:
    // Both members read the same file: the position of a checksum has to equal the entry number
    // that JUCE uses.
    explicit ArchiveFileSystem (juce::File const& file)
        : archive (std::make_shared<juce::ZipFile> (file)), checksums (readChecksums (file))
    {
        for (int i = 0; i < archive->getNumEntries(); ++i)
        {
            auto const& stored = archive->getEntry (i)->filename;
            auto const name = normalise (stored.toStdString());

            // Folders are told by the slash in the stored name, as normalise has removed it from
            // the other. When two entries have the same name, emplace keeps the first.
            if (name && ! stored.endsWithChar ('/') && ! stored.endsWithChar ('\\'))
                index.emplace (*name, i);
        }
    }

    // Must hold before openFile is used, which looks up checksums by entry number without a range
    // check. An archive without entries fails too.
    bool hasWholeDirectory() const { return ! checksums.empty() && (int) checksums.size() == archive->getNumEntries(); }

    bool isFile (std::string const& path) const override
    {
        auto const name = normalise (path);
        return name && index.count (*name) != 0;
    }

    // Every stream opens the file anew, so threads share no read position.
    std::unique_ptr<juce::InputStream> openFile (std::string const& path) const override
    {
        if (! isFile (path))
            return nullptr;

        // The lookup can't throw, since isFile has just found the same name.
        int const number = index.at (*normalise (path));
        return std::make_unique<ArchiveStream> (archive, archive->createStreamForEntry (number),
                                                checksums[(size_t) number]);
    }

    void enumerate (Callback const& callback, std::string const& folder, int depth) const override
    {
        auto const name = normalise (folder);
        if (! name)
            return;

        // The slash keeps "ab/x" out of folder "a". For the root the prefix is empty and matches
        // every name.
        auto const prefix = name->empty() ? *name : *name + "/";

        // The map is sorted, so names with this prefix stand together: the loop starts at the
        // first and ends at the first that differs.
        for (auto entry = index.lower_bound (prefix); entry != index.end() && entry->first.rfind (prefix, 0) == 0;
             ++entry)
        {
            auto const relative = entry->first.substr (prefix.size());
            // Each slash left in the name is one folder down: "sub/x.txt" needs depth 1 or more,
            // or a negative one.
            if (depth < 0 || std::count (relative.begin(), relative.end(), '/') <= depth)
                callback (relative);
        }
    }

private:
    std::shared_ptr<juce::ZipFile> const archive;
    std::vector<uint32_t> const checksums;
    std::map<std::string, int> index;
};
} // namespace

std::string FileSystem::loadToString (std::string const& path) const
{
    auto const stream = openFile (path);
    if (stream == nullptr)
        return {};

    // In chunks, since a damaged archive may claim any length.
    std::string text;
    char chunk[16384];

    for (int numRead; (numRead = stream->read (chunk, (int) sizeof (chunk))) > 0;)
        text.append (chunk, (size_t) numRead);

    // A read that fails and one at the end look alike in the loop, so only the length tells a
    // whole file. An empty file and a missing one give the same result.
    return (juce::int64) text.size() == stream->getTotalLength() ? text : std::string();
}

std::vector<std::string> FileSystem::collectFilesOfType (std::string const& folder, std::string const& extension,
                                                         int depth) const
{
    std::vector<std::string> files;
    auto const collect = [&] (std::string const& path)
    {
        // The extension comes without its dot and is matched by case. Only the last one counts, so
        // "a.tar.gz" is found under "gz".
        if (fs::path (path).extension() == "." + extension)
            files.push_back (path);
    };

    enumerate (collect, folder, depth);
    return files;
}

std::unique_ptr<FileSystem> newFileSystem (std::string const& path)
{
    std::error_code ignored;
    // Made absolute once, as juce::File expects a full path and the folder kind keeps its root for
    // later calls.
    auto const absolute = fs::absolute (path, ignored);

    if (fs::is_directory (absolute, ignored))
        return std::make_unique<PhysicalFileSystem> (absolute);
    if (! fs::is_regular_file (absolute, ignored))
        return nullptr;

    auto archive = std::make_unique<ArchiveFileSystem> (juce::File (juce::String (absolute.string())));
    // The archive is opened before it can be judged. One whose checksums don't match its entries
    // in number is dropped, and the caller gets null as for any unusable path.
    return archive->hasWholeDirectory() ? std::move (archive) : nullptr;
}
} // namespace Vto
