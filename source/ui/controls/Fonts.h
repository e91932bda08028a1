#pragma once

#include <juce_graphics/juce_graphics.h>

#include <array>

/** The style indexes of the built-in fonts. Page files store them by name. */
namespace FontStyle
{
constexpr int black = 0, bold = 1, boldItalic = 2, italic = 3, light = 4, lightItalic = 5, regular = 6, semiBold = 7,
              semiBoldItalic = 8, thin = 9, thinItalic = 10, book = 11, bookItalic = 12, count = 13;
}

/** The fonts that the plug-in carries inside itself, so that its text looks the same on every machine.
    A typeface is made at its first use. An unknown style gives the regular one.
*/
class FontsCache
{
public:
    static juce::Font GetDefaultFont (int styleIndex, float height);
    static juce::Font GetRobotoFont (int styleIndex, float height);
    static juce::Font GetNexaFont (int styleIndex, float height);

    /** Any other name than these gives the default family, which is the first. */
    static juce::StringArray GetFamilyNames() { return { "Titillium Web", "Roboto", "Nexa" }; }
    static juce::Font GetFont (const juce::String& family, int styleIndex, float height);

    static int GetStyleIndex (const juce::String& styleName);
    static juce::StringArray GetStyleNames();

    /** The size of the default family's letters, as a share of its font height. */
    static constexpr float defaultLetterShare = 0.657461f;

private:
    struct Family;
    static juce::Font GetFont (const Family&, int styleIndex, float height);

    static constexpr size_t numFamilies = 3;
    std::array<std::array<juce::Typeface::Ptr, FontStyle::count>, numFamilies> typefaces;
};

/** Roboto in the style of JUCE's bold and italic flags, half a pixel lower than asked for. */
juce::Font GetRobotoFontForStyleFlags (int styleFlags, float height);
