#include "engine/dsp/Values.h"

#include "engine/framework/Texts.h"

#include <filesystem>

namespace Vto
{
namespace
{
constexpr int numSpeeds = 9, normalSpeed = 4;

std::string withoutSortingNumber (std::string const& name)
{
    auto const end = name.find_first_not_of ("0123456789");
    return end != 0 && end != std::string::npos && name[end] == '-' ? name.substr (end + 1) : name;
}
} // namespace

float speedFactor (float v) { return (float) (1 << choose (v, numSpeeds)) / (1 << normalSpeed); }

std::string speedFactorText (float v)
{
    int const doublings = choose (v, numSpeeds) - normalSpeed;
    return (doublings < 0 ? "/" : "x") + std::to_string (1 << std::abs (doublings));
}

float subOctave (float v) { return 1.0f / (float) (1 << choose (v, 4)); }

std::function<std::string (float)> choiceText (std::vector<std::string> texts)
{
    return [texts = std::move (texts)] (float v)
    { return texts.empty() ? std::string() : texts[(size_t) choose (v, (int) texts.size())]; };
}

std::string contentDisplayName (std::string const& path)
{
    std::filesystem::path file (path), name;

    for (auto const& element : file.replace_extension())
        name /= withoutSortingNumber (element.string());

    return name.generic_string();
}

float PowerLaw::valueOf (float shown) const
{
    float const position = max != min ? (shown - min) / (max - min) : 0;
    return position > 0 ? std::pow (position, 1.0f / (float) power) : 0;
}

float firstNumberIn (std::string const& text)
{
    float number = 0;
    Ostrak::parseNumber (text.substr (std::min (text.find_first_of ("+-.0123456789"), text.size())), number);
    return number;
}

float timeFromText (PowerLaw const& milliseconds, std::string const& text)
{
    auto const has = [&] (char const* letters) { return text.find_first_of (letters) != std::string::npos; };

    float const number = firstNumberIn (text);
    bool const inSeconds = ! has ("mM") && (has ("sS") || number < milliseconds.min);
    return milliseconds.valueOf (inSeconds ? number * 1000 : number);
}

std::string gainToDecibelText (float gain)
{
    return gain < 0.001f ? "-oo" : Ostrak::formatDecibels (gainToDecibels (gain));
}

} // namespace Vto
