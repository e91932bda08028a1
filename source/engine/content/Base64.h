// Bytes as text, for sample data and the like inside JSON.

#pragma once

#include <string>

namespace Vto
{
std::string base64Encode (char const* data, size_t length); // without "=" at the end
std::string base64Decode (std::string const& text);         // skips whatever is no digit, "=" included
} // namespace Vto
