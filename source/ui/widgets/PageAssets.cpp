#include "ui/widgets/PageAssets.h"

#include "ui/controls/Pictures.h"
#include "ui/widgets/PictureFiles.h"

namespace
{
/** A film strip that is handed out before its file is decoded. */
class DeferredPainter : public FilmStripPainter::SharedInterface
{
public:
    DeferredPainter (AssetsCache::FutureImage strip, unsigned frames) : image (std::move (strip)), numFrames (frames) {}

    void Paint (juce::Graphics& g, juce::Rectangle<int> area, unsigned frame) override
    {
        Resolve().Paint (g, area, frame);
    }

    // All frames are in memory, so showing a widget need not wait for them.
    std::shared_ptr<void> GetFrameHandle (unsigned) override { return {}; }

    int GetWidth() override { return Resolve().GetWidth(); }
    int GetFrameHeight() override { return Resolve().GetFrameHeight(); }
    unsigned GetNumFrames() override { return numFrames; }

private:
    const FilmStripPainter& Resolve()
    {
        if (! decoded)
            decoded = image->Get().isValid()
                          ? FilmStripPainter (std::make_shared<FilmStripMemoryPainter> (image->Get(), numFrames))
                          : FilmStripPainter();
        return *decoded;
    }

    AssetsCache::FutureImage image;
    unsigned numFrames;
    std::optional<FilmStripPainter> decoded;
};
} // namespace

AssetsCache::FutureImage AssetsCache::GetImage (const juce::File& file)
{
    auto& entry = images[file];
    if (auto held = entry.lock())
        return held;

    // The twin is a load of its own, so that a page at its own size never waits for it.
    const auto twinFile = file.getSiblingFile (file.getFileNameWithoutExtension() + "@2x" + file.getFileExtension());
    const auto twin = twinFile.existsAsFile() ? StartLoad ([twinFile] { return DecodePicture (twinFile); }) : nullptr;

    auto future = StartLoad (
        [file, twin]
        {
            auto image = DecodePicture (file);
            if (twin)
                AttachDoubleSize (image, [twin] { return twin->Get(); });
            return image;
        });
    entry = future;
    return future;
}

AssetsCache::FutureImage AssetsCache::StartLoad (std::function<juce::Image()> load)
{
    auto future = std::make_shared<FutureObject<juce::Image>> (std::move (load));
    workers->addJob (
        [wanted = std::weak_ptr (future)]
        {
            if (const auto held = wanted.lock())
                held->Get();
        });
    return future;
}

void PageAssets::PreloadImage (const juce::String& name, const juce::File& folder)
{
    if (images.count (name) == 0)
        if (const auto file = FindPicture (name, folder))
            images.emplace (name, cache->GetImage (*file));
}

void PageAssets::PreloadFilmStrip (unsigned numFrames, const juce::String& name, const juce::File& folder)
{
    if (filmStrips.count (name) == 0)
        if (const auto file = FindPicture (name, folder))
            filmStrips.emplace (name, std::make_shared<DeferredPainter> (cache->GetImage (*file), numFrames));
}

juce::Image PageAssets::GetImage (const juce::String& name) const
{
    const auto found = images.find (name);
    return found == images.end() ? juce::Image() : found->second->Get();
}

FilmStripPainter PageAssets::GetFilmStrip (const juce::String& name) const
{
    const auto found = filmStrips.find (name);
    return found == filmStrips.end() ? FilmStripPainter() : found->second;
}
