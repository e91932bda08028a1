/*
 * Looks colours up by number in a constant table. An entry is either a fixed colour or a
 * brightness, and the latter is mixed with a tint shared by the whole program at the moment of the
 * call. Setting the tint therefore changes what later calls return, but not colours that were
 * fetched before, so it belongs ahead of them. The numbers are positions in the table: an entry
 * put in or taken out would shift the ones behind it away from the `Id` values in the header.
 */
#include "ui/controls/Colours.h"

namespace
{
/** A fixed colour, or a grey of some brightness that follows the tint. */
struct Entry
{
    // Not explicit, so that a bare number in the table becomes a fixed entry with a brightness of
    // 0.
    constexpr Entry (juce::uint32 fixed, float grey = 0) : argb (fixed), brightness (grey) {}
    // Alpha is the top byte: 0x26ff9600 is an orange at 38 / 255, about 15 percent. Tinted entries
    // leave this at 0.
    juce::uint32 argb;
    // Above 0, it marks the entry as tinted and `argb` is ignored.
    float brightness;
};

// The brightness must be above 0, or the entry would be read as a fixed, fully transparent colour.
constexpr Entry Tint (float brightness) { return { 0, brightness }; }

// clang-format off
constexpr Entry palette[] {
    /*   0 */ 0xff151819,   Tint (0.95f), 0xff3c4044,   0xffffffff,   Tint (0.95f),
    /*   5 */ Tint (0.5f),  Tint (0.3f),  Tint (0.6f),  0xff2e3034,   Tint (0.12f),
    /*  10 */ 0xffeeeeee,   Tint (0.35f), Tint (0.98f), Tint (0.6f),  Tint (0.5f),
    /*  15 */ Tint (0.2f),  0xff525257,   Tint (0.9f),  Tint (0.5f),  Tint (0.95f),
    /*  20 */ 0xfff0f0f0,   0xffff9600,   0x26ff9600,   0x0cff9600,   0xffffffff,
    /*  25 */ 0xff6a6e6a,   0xff00323b,   0xff1e5461,   0xff0a404d,   0xff81d4f7,
    /*  30 */ 0xff37b34a,   0xffcc1f3d,   0xff000000,   0xffeae9d7,   0xff1e5461,
    /*  35 */ 0xffa2a2a2,   0xffe8e8e3,   0xff000000,   0xff333333,   0xff555555,
    /*  40 */ 0xffb0e0e6,   0x80b0e0e6,   Tint (0.75f), Tint (0.25f), 0xff202830,
    /*  45 */ Tint (0.95f), 0xff3b3d41,   0xffc2c2c2,   0xffd48900,   0xff1e2023,
    /*  50 */ 0xff436d7e,   0xff7e4343,   0xff436d7e,   0xff437e4e,   0xff303e48,
    /*  55 */ 0xff4c5861,   Tint (0.25f), Tint (0.26f), 0xffa7d6ff,   0xff222327,
    /*  60 */ 0xff222327,   0xff222327,   0xff3c3d41,   0xffbabcbe,   0xffffffff,
    /*  65 */ 0xffffffff,   0xff5a5b5f,   0xffc8c8c8,   0xff3b3c40,   0xff000000,
    /*  70 */ 0xff1e2023,   0xff212327,   0xff2d2f33,   0xff96999b,   0xff2b2a2c,
    /*  75 */ 0xff2d2f33,   0xffbabcbe,   0xff212327,   0xffc7ced1,   0xff3b3c40,
    /*  80 */ 0xff0d1f26,   0xff2cb1cb,   0xff63c089,   0xff9ac84b,   0xffc93d3e,
    /*  85 */ 0xffd3cab9,   0xff5c6163,   0xff838689,   0xffffffff,   0xff5c6163,
    /*  90 */ 0xffd8d8d8,   0xffd3cab9,   0xffffffff,   0xff414347,   0xff6f7174,
    /*  95 */ 0xff495157,   0xff838689,   0xffbfbfc0,   0xff1e2023,   0xff2e3034,
    /* 100 */ 0xff79c8e9,   0xff1b677f,   0xff092e3c,   0xff871424,   0xff1e2023,
    /* 105 */ 0xff3b3c40,   0xff999999,   0xff5a5e60,   0xff3b3c40,   0xffcc1f3d,
    /* 110 */ 0xff821725,   0xff0d77b7,   0xff3a3c3d,   0xfff0e4e6,   0xffd3cab9,
    /* 115 */ 0xff34b476,   0xffffa500,   0xff1a1c1f,   0xff2c2e2e,   0xff000000,
    /* 120 */ 0xa6015561,   0xff81d4f7,   0xff81d4f7,   0x7f46484c,   0xffa7a9ac,
    /* 125 */ 0xffa7a9ac,   0xa60a3b44,   0xff2b6572,   0xff000000,   0x7f2d2f33,
    /* 130 */ 0xff515151,   0xff000000,   0xa63e4045,   0xffd31245,   0xffd31245,
    /* 135 */ 0xff000000,   0xffffffff,   0xffb1b3b6,   0xffc7ced1,   0xff656564,
    /* 140 */ 0xff10a4a0,   0xff36a2c5,   0x597cd1f4,   0x59656564,   0xff24aae1,
    /* 145 */ 0xff959594,   0xffc7ced1,   0xff3b3c40,   0xff495157,   0xff4f5051,
    /* 150 */ 0xff1a1c1f,   0xff212327,   0xff2a2d31,   0xff323437,   0xff1a1c1f,
    /* 155 */ 0xffc7ced1,   0xff686c6e,   0xff1a1c1f,   0xff1f2124,   0xffc86b20,
    /* 160 */ 0xff2e3034,   0xff3b3d41,   0xff4a5158,   0xffc7ced1,   0xff838689,
    /* 165 */ 0xff1e2023,   0xff000000,   0xff212327,   0xfff7e260,   0xff47b473,
    /* 170 */ 0xffce1f3e,   0xff351211,   0xff212327,   0xff222327,   0xff3c3d41,
    /* 175 */ 0xffeeeeee,   0xff959699,   0xffffffff,   0xffffffff,   0xff2f2f32,
    /* 180 */ 0xffffffff,
};
// clang-format on

float tintHue = 0, tintSaturation = 0;
} // namespace

juce::Colour ZunColours::GetColour (int id)
{
    if (! juce::isPositiveAndBelow (id, std::size (palette)))
        return {};

    const auto [argb, brightness] = palette[id];
    // Hue, saturation, brightness and alpha. Brighter greys take less of the tint: with a
    // saturation of 0.15, a brightness of 0.25 gets 0.15 * 0.75 = 0.1125, while 0.95 gets 0.0075
    // and stays almost neutral. Tinted entries are always opaque.
    if (brightness > 0)
        return { tintHue, tintSaturation * (1 - brightness), brightness, 1.0f };
    return juce::Colour (argb);
}

void ZunColours::SetDefaultTint()
{
    tintHue = 0.57f;
    tintSaturation = 0.15f;
}
