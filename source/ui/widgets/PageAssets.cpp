/*
 * Loads pictures on worker threads and shares them between pages. A page's preload asks the cache
 * for a picture, which asks the decoder for its pixels, and the load is queued at once; whoever
 * needs the pixels first waits for them in Get. The cache and the decoder hold weak pointers only,
 * so pages and widgets decide how long a picture lives. Preloading has to come before the lookups
 * by name, which start no load.
 */
#include "ui/widgets/PageAssets.h"

#include "ui/controls/Pictures.h"
#include "ui/widgets/PageComplaint.h"
#include "ui/widgets/PictureFiles.h"

namespace
{
/** A film strip that is handed out before its file is decoded. */
class DeferredPainter : public FilmStripPainter::SharedInterface
{
public:
    DeferredPainter (std::shared_ptr<AssetsCache::Picture> strip, unsigned frames)
        : image (std::move (strip)), numFrames (frames)
    {
    }

    void Paint (juce::Graphics& g, juce::Rectangle<int> area, unsigned frame) override
    {
        Resolve().Paint (g, area, frame);
    }

    // All frames are in memory, so showing a widget need not wait for them.
    std::shared_ptr<void> GetFrameHandle (unsigned) override { return {}; }

    int GetWidth() override { return Resolve().GetWidth(); }
    int GetFrameHeight() override { return Resolve().GetFrameHeight(); }
    // Known from the record, so unlike the measures above it needs no decoded file.
    unsigned GetNumFrames() override { return numFrames; }

private:
    const FilmStripPainter& Resolve()
    {
        // Runs once. A strip without valid pixels is remembered as an empty painter, so it is not
        // tried again at each paint.
        if (! decoded)
            decoded = image->Get().isValid()
                          ? FilmStripPainter (std::make_shared<FilmStripMemoryPainter> (image->Get(), numFrames))
                          : FilmStripPainter();
        return *decoded;
    }

    std::shared_ptr<AssetsCache::Picture> image;
    unsigned numFrames;
    std::optional<FilmStripPainter> decoded;
};
} // namespace

juce::Image AssetsCache::Picture::Get()
{
    const auto image = pixels != nullptr ? pixels->Get() : juce::Image();
    // The exchange empties the complaint, so each picture complains at most once. ComplainOfPage
    // belongs to the message thread, and so does a call that may get here.
    if (image.isNull() && complaint.isNotEmpty())
        ComplainOfPage (std::exchange (complaint, {}));
    return image;
}

std::shared_ptr<AssetsCache::Picture> AssetsCache::GetPicture (const juce::String& name, const juce::File& folder,
                                                               const juce::String& origin)
{
    const auto file = FindPicture (name, folder);
    // Keyed by full path, so that two spellings of one file share a picture; a name without a
    // permitted file is keyed by itself. A new entry starts as an expired pointer, and the lock
    // below then fails as it should.
    auto& entry = pictures[file ? file->getFullPathName() : name];
    // A shared picture keeps the origin of its first request, so a complaint names that place.
    if (auto held = entry.lock())
        return held;

    const auto mistake =
        file ? file->getFullPathName().quoted() + " cannot be read" : name.quoted() + " lies outside the skins";
    // The complaint is composed now, while the origin is known, but is voiced only if Get finds no
    // pixels.
    auto picture =
        std::make_shared<Picture> (Picture { file ? decoder->GetImage (*file) : nullptr,
                                             origin + ": the picture " + mistake, file.value_or (juce::File()) });
    entry = picture;
    return picture;
}

AssetsCache::FutureImage AssetsCache::Decoder::GetImage (const juce::File& file)
{
    // The versions of the file and of its twin are part of the key: after either is changed on
    // disk, the next request starts a new load, while holders of the old pixels keep them.
    auto& entry =
        images[file.getFullPathName() + "/" + GetFileVersion (file) + "/" + GetFileVersion (GetOwnTwin (file))];
    if (auto held = entry.lock())
        return held;

    // The twin is a load of its own, so that a page at its own size never waits for it.
    const auto twin = StartLoad ([file] { return DecodePicture (FindTwin (file)); });

    // Captures the twin to keep it alive: its queued job has only a weak pointer and would skip a
    // load that nobody holds.
    auto future = StartLoad (
        [file, twin]
        {
            auto image = DecodePicture (file);
            AttachDoubleSize (image, [twin] { return twin->Get(); });
            return image;
        });
    entry = future;
    return future;
}

AssetsCache::FutureImage AssetsCache::Decoder::StartLoad (std::function<juce::Image()> load)
{
    auto future = std::make_shared<FutureObject<juce::Image>> (std::move (load));
    workers.addJob (
        [wanted = std::weak_ptr (future)]
        {
            // If the last holder has gone before a worker gets here, the file is not decoded at
            // all.
            if (const auto held = wanted.lock())
                held->Get();
        });
    return future;
}

std::shared_ptr<AssetsCache::Picture> PageAssets::GetPicture (const juce::String& name, const juce::File& folder)
{
    // Also kept in a list of its own, which ComplainOfMissingFiles walks through, whether the
    // picture serves as an image or as a strip.
    return pictures.emplace_back (cache->GetPicture (name, folder, origin));
}

void PageAssets::ComplainOfMissingFiles() const
{
    // Pictures whose file exists are passed over, so this does not wait for their decoding; a
    // damaged file complains when it is first used.
    for (const auto& picture : pictures)
        if (! picture->file.existsAsFile())
            picture->Get();
}

void PageAssets::PreloadImage (const juce::String& name, const juce::File& folder)
{
    if (name.isNotEmpty() && images.count (name) == 0)
        images.emplace (name, GetPicture (name, folder));
}

void PageAssets::PreloadFilmStrip (unsigned numFrames, const juce::String& name, const juce::File& folder)
{
    // A name preloaded with 64 frames and later with 32 keeps its 64. Images have a map of their
    // own, so one name can serve as both.
    if (name.isNotEmpty() && filmStrips.count (name) == 0)
        filmStrips.emplace (name, std::make_shared<DeferredPainter> (GetPicture (name, folder), numFrames));
}

juce::Image PageAssets::GetImage (const juce::String& name) const
{
    const auto found = images.find (name);
    return found == images.end() ? juce::Image() : found->second->Get();
}

FilmStripPainter PageAssets::GetFilmStrip (const juce::String& name) const
{
    const auto found = filmStrips.find (name);
    // A copy of the painter is returned with no call to Get, so a widget can be built while the
    // strip is still being decoded.
    return found == filmStrips.end() ? FilmStripPainter() : found->second;
}
