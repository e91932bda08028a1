/*
 * Makes fonts from built-in typeface files and keeps each typeface for later calls. The getters
 * pick a family record and hand it to the private GetFont, which looks up the typeface by family
 * and style, makes it if its place is empty and returns a font of the height asked for. The
 * letters of all three families come from Roboto files. What sets the families apart is the name
 * and the line metrics, which FittedTypeface lays over the Roboto source.
 */
#include "ui/controls/Fonts.h"

#include "wrapper/threading/Tracking.h"

#include <FontFiles.h>

namespace
{
struct Style
{
    const char* name;
    const char* file;
};

// The position of a row is its FontStyle index, so both lists must keep the same order. Some rows
// share a file: Book has the same letters as Regular, and differs only in name.
constexpr Style styles[FontStyle::count] { { "Black", "RobotoBlack_ttf" },
                                           { "Bold", "RobotoBold_ttf" },
                                           { "BoldItalic", "RobotoBoldItalic_ttf" },
                                           { "Italic", "RobotoItalic_ttf" },
                                           { "Light", "RobotoLight_ttf" },
                                           { "LightItalic", "RobotoLightItalic_ttf" },
                                           { "Regular", "RobotoRegular_ttf" },
                                           { "SemiBold", "RobotoMedium_ttf" },
                                           { "SemiBoldItalic", "RobotoMediumItalic_ttf" },
                                           { "Thin", "RobotoThin_ttf" },
                                           { "ThinItalic", "RobotoThinItalic_ttf" },
                                           { "Book", "RobotoRegular_ttf" },
                                           { "BookItalic", "RobotoItalic_ttf" } };

/** How the letters of a family sit in a line of height 1. */
struct LineMetrics
{
    // The ascent is the share of the line above the baseline, and the descent is the rest of 1. In
    // the airy line below, a height of 20 gives an ascent of 14.5, a descent of 5.5 and letters
    // drawn as if at 14.6.
    float glyphScale, ascent, pointsPerHeight;
};

/** The letters of one typeface in the lines of another family. */
class FittedTypeface : public juce::Typeface
{
public:
    FittedTypeface (const juce::String& family, const juce::String& styleName, Ptr letters, LineMetrics line)
        : Typeface (family, styleName), source (std::move (letters)), metrics (line)
    {
    }

    float getAscent() const override { return metrics.ascent; }
    float getDescent() const override { return 1 - metrics.ascent; }
    float getHeightToPointsFactor() const override { return metrics.pointsPerHeight; }
    float getStringWidth (const juce::String& text) override
    {
        // Widths, offsets and outlines must all use the same factor, or text would be drawn in
        // other places than it was measured for.
        return source->getStringWidth (text) * metrics.glyphScale;
    }

    void getGlyphPositions (const juce::String& text, juce::Array<int>& glyphs, juce::Array<float>& offsets) override
    {
        // The glyph numbers stay those of the source, so getOutlineForGlyph can pass them straight
        // on.
        source->getGlyphPositions (text, glyphs, offsets);
        for (auto& offset : offsets)
            offset *= metrics.glyphScale;
    }

    bool getOutlineForGlyph (int glyph, juce::Path& outline) override
    {
        const auto found = source->getOutlineForGlyph (glyph, outline);
        outline.applyTransform (juce::AffineTransform::scale (metrics.glyphScale));
        return found;
    }

private:
    Ptr source;
    LineMetrics metrics;
};

constexpr LineMetrics robotoLine { 1, 0.7917f, 0.8533f };

// The touch pages are laid out for a narrow family with much air above and below its letters. Roboto at the same font
// height would be a third too large for them, so it is set smaller, with its capitals in the middle of the line.
constexpr LineMetrics airyLine { 0.73f, 0.725f, FontsCache::defaultLetterShare };
} // namespace

/** Only Roboto is built in; its faces stand in for those of the other families. */
struct FontsCache::Family
{
    // The row in `typefaces`: different for each family, and below numFamilies.
    size_t index;
    const char* name;
    LineMetrics line;
};

juce::Font FontsCache::GetDefaultFont (int styleIndex, float height)
{
    // Roboto's thin faces are hairlines, which vanish at the size of a scale's labels.
    if (styleIndex == FontStyle::thin || styleIndex == FontStyle::thinItalic)
        styleIndex = styleIndex == FontStyle::thin ? FontStyle::light : FontStyle::lightItalic;
    return GetFont (Family { 0, "Titillium Web", airyLine }, styleIndex, height);
}

juce::Font FontsCache::GetRobotoFont (int styleIndex, float height)
{
    return GetFont (Family { 1, "Roboto", robotoLine }, styleIndex, height);
}

juce::Font FontsCache::GetNexaFont (int styleIndex, float height)
{
    return GetFont (Family { 2, "Nexa", robotoLine }, styleIndex, height);
}

juce::Font FontsCache::GetFont (const juce::String& family, int styleIndex, float height)
{
    const auto get = family == "Roboto" ? GetRobotoFont : family == "Nexa" ? GetNexaFont : GetDefaultFont;
    return get (styleIndex, height);
}

juce::Font FontsCache::GetFont (const Family& family, int styleIndex, float height)
{
    // The cache is made at the first call, and again whenever the tracking pointer is found empty.
    static TrackingPointer<FontsCache> cache;
    if (! cache)
        cache = TrackingPointer<FontsCache> (new SingletonDeletedAtShutdown<FontsCache>);

    // Both -1 and 13 end up at 6, the regular style, so the table is never read outside its
    // bounds.
    const auto index =
        size_t (juce::isPositiveAndBelow (styleIndex, FontStyle::count) ? styleIndex : FontStyle::regular);
    auto& typeface = cache->typefaces[family.index][index];
    if (typeface == nullptr)
    {
        int size = 0;
        const auto* bytes = FontFiles::getNamedResource (styles[index].file, size);
        const auto letters = juce::Typeface::createSystemTypefaceFor (bytes, size_t (size));
        // The table keeps a counted reference, so fonts made later share this typeface.
        typeface = new FittedTypeface (family.name, styles[index].name, letters, family.line);
    }
    // The height belongs to the font and not to the typeface, so one entry serves all sizes.
    return juce::Font (typeface).withHeight (height);
}

juce::StringArray FontsCache::GetStyleNames()
{
    juce::StringArray names;
    for (const auto& style : styles)
        names.add (style.name);
    return names;
}

int FontsCache::GetStyleIndex (const juce::String& styleName)
{
    // The match is exact, including capitals: "Bold" gives 1, but "bold" is not found and gives 6.
    const auto index = GetStyleNames().indexOf (styleName);
    return index < 0 ? FontStyle::regular : index;
}

juce::Font GetRobotoFontForStyleFlags (int styleFlags, float height)
{
    // Ordered by JUCE's flags: 0 is plain, 1 bold, 2 italic and 3 both. Underlining adds 4, which
    // leaves the table, so bold with underline comes out as regular.
    constexpr int byFlags[] { FontStyle::regular, FontStyle::bold, FontStyle::italic, FontStyle::boldItalic };
    const auto known = juce::isPositiveAndBelow (styleFlags, std::size (byFlags));
    return FontsCache::GetRobotoFont (byFlags[known ? styleFlags : 0], height - 0.5f);
}
