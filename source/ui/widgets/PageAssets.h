#pragma once

#include "ui/controls/FilmStrips.h"
#include "ui/widgets/FutureObject.h"

#include <map>

/** Decodes picture files in the background, each only once for as long as somebody holds the result.

    A file "knob.png" may have a twin "knob@2x.png" of twice the size, which is drawn in its place wherever the page is
    enlarged. A file that is missing, damaged or absurdly large gives a null image.
*/
class AssetsCache
{
public:
    using FutureImage = std::shared_ptr<FutureObject<juce::Image>>;

    FutureImage GetImage (const juce::File&);

private:
    FutureImage StartLoad (std::function<juce::Image()>);

    /** One pool for all instances. It ends with the last cache, and so before the library is unloaded. */
    struct Workers : juce::ThreadPool
    {
        Workers() : juce::ThreadPool (juce::jlimit (1, 4, juce::SystemStats::getNumCpus() / 2)) {}
    };

    juce::SharedResourcePointer<Workers> workers;
    std::map<juce::File, std::weak_ptr<FutureObject<juce::Image>>> images;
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

private:
    std::shared_ptr<AssetsCache> cache;
    std::map<juce::String, AssetsCache::FutureImage> images;
    std::map<juce::String, FilmStripPainter> filmStrips;
};
