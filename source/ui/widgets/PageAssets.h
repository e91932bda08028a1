#pragma once

#include "ui/controls/FilmStrips.h"
#include "ui/widgets/FutureObject.h"

#include <map>

/** The pictures of one load of a page, each decoded in the background and kept for as long as somebody holds it.
    Loads share the pixels of a file that has not changed between them: a song with thirty instances holds them once.

    A file "knob.png" may have a twin of twice the size, which is drawn in its place wherever the page is enlarged; see
    `FindTwin`. A file that is missing, damaged or absurdly large gives a null image.
*/
class AssetsCache
{
public:
    using FutureImage = std::shared_ptr<FutureObject<juce::Image>>;

    struct Picture
    {
        /** Waits for the pixels. Without any, the first call complains. */
        juce::Image Get();

        FutureImage pixels; // null for a name that leads out of the skins
        juce::String complaint;
        juce::File file;
    };

    /** The origin says for a designer where the name stands. */
    std::shared_ptr<Picture> GetPicture (const juce::String& name, const juce::File& folder,
                                         const juce::String& origin);

private:
    /** One for all instances. It ends with the last cache, and so before the library is unloaded. */
    class Decoder
    {
    public:
        FutureImage GetImage (const juce::File&);

    private:
        FutureImage StartLoad (std::function<juce::Image()>);

        juce::ThreadPool workers { juce::jlimit (1, 4, juce::SystemStats::getNumCpus() / 2) };
        std::map<juce::String, std::weak_ptr<FutureObject<juce::Image>>> images; // by file and its version
    };

    juce::SharedResourcePointer<Decoder> decoder;
    std::map<juce::String, std::weak_ptr<Picture>> pictures;
};

/** The pictures of a page by the names that its records use. Records preload them, widgets then pick them up.

    The first preload of a name wins. A name may lead anywhere inside its folder or the skins around it; any other name,
    like one that was never preloaded, gives a null image or an empty strip.
*/
class PageAssets
{
public:
    explicit PageAssets (std::shared_ptr<AssetsCache> sharedCache) : cache (std::move (sharedCache)) {}

    void PreloadImage (const juce::String& name, const juce::File& folder);
    void PreloadFilmStrip (unsigned numFrames, const juce::String& name, const juce::File& folder);

    /** Waits for the pixels. Draw them with `DrawPicture`. */
    juce::Image GetImage (const juce::String& name) const;

    /** Does not wait: the strip does, when it is first measured or painted. */
    FilmStripPainter GetFilmStrip (const juce::String& name) const;

    /** Also of those that nobody has drawn yet. */
    void ComplainOfMissingFiles() const;

    /** File and key of the record that preloads next, for the complaint about a picture that cannot be read. */
    juce::String origin;

private:
    std::shared_ptr<AssetsCache::Picture> GetPicture (const juce::String& name, const juce::File& folder);

    std::shared_ptr<AssetsCache> cache;
    std::vector<std::shared_ptr<AssetsCache::Picture>> pictures;
    std::map<juce::String, std::shared_ptr<AssetsCache::Picture>> images;
    std::map<juce::String, FilmStripPainter> filmStrips;
};
