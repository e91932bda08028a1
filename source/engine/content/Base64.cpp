/*
 * Converts bytes to Base64 text and back by shifting them through a 32-bit buffer, whose surplus
 * high bits fall off unused.
 */
#include "engine/content/Base64.h"

#include <cstdint>
#include <string_view>

namespace Vto
{
namespace
{
constexpr std::string_view digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
}

std::string base64Encode (char const* data, size_t length)
{
    std::string text;
    uint32_t bits = 0;
    int numBits = 0;

    for (char const byte : std::string_view (data, length))
    {
        bits = bits << 8 | (uint8_t) byte;
        for (numBits += 8; numBits >= 6; numBits -= 6)
            text += digits[bits >> (numBits - 6) & 63];
    }

    // Leftover bits are filled up with zeros, and no "=" follows: the single byte "M" gives "TQ".
    if (numBits > 0)
        text += digits[bits << (6 - numBits) & 63];
    return text;
}

std::string base64Decode (std::string const& text)
{
    std::string bytes;
    uint32_t bits = 0;
    int numBits = 0;

    for (char const character : text)
    {
        auto const digit = digits.find (character);
        // Padding, line breaks and other foreign characters are skipped, not reported.
        if (digit == digits.npos)
            continue;

        bits = bits << 6 | (uint32_t) digit;
        for (numBits += 6; numBits >= 8; numBits -= 8)
            bytes += (char) (bits >> (numBits - 8));
    }

    // Fewer than 8 leftover bits are dropped, so "TQ" gives just "M".
    return bytes;
}
} // namespace Vto
