#include "engine/framework/Texts.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace Ostrak
{

std::string formatTime (float seconds)
{
    if (seconds < 0.02f)
        return fmt::format ("{:.1f} ms", seconds * 1000.0f);
    if (seconds < 1.0f)
        return fmt::format ("{:.0f} ms", seconds * 1000.0f);
    return fmt::format ("{:.2f} s", seconds);
}

std::string formatFrequency (float hz)
{
    if (hz >= 1000.0f)
        return fmt::format ("{:.2f} kHz", hz * 0.001f);
    return fmt::format ("{} Hz", (int) ((hz > -1e9f ? hz : -1e9f) + 0.5f));
}

std::string formatDecibels (float db) { return fmt::format ("{:.1f} dB", db); }

std::string formatTwoDecimals (float value) { return fmt::format ("{:.2f}", value); }

std::string formatOnOff (float value) { return value > 0.5f ? "ON" : "OFF"; }

std::string formatPercent (float share)
{
    constexpr float hair = 1e-4f; // the float nearest to 0.53 lies below it, and a typed 53 must not read 52
    float const percent = share * 100;
    return fmt::format ("{} %", (int) (percent + std::copysign (hair, percent)));
}

std::string formatBalance (float value)
{
    switch (auto const right = std::lrint (value * 100.0f))
    {
        case 0: return "L";
        case 50: return "C";
        case 100: return "R";
        default: return fmt::format ("{:02d}:{:02d}", 100 - right, right);
    }
}

std::string getMidiControllerName (int controller)
{
    static constexpr std::pair<int, char const*> names[] = {
        { 1, "Mod Wheel" }, { 2, "Breath Control" }, { 4, "Foot Control" }, { 5, "Porta Time" }, { 7, "Volume" },
        { 8, "Balance" },   { 10, "Pan" },           { 11, "Expression" },  { 12, "FX1" },       { 13, "FX2" },
        { 64, "Sustain" },  { 96, "Data+" },         { 97, "Data-" }
    };

    for (auto const& [number, name] : names)
        if (number == controller)
            return fmt::format ("{} - {}", number, name);

    return {};
}

bool parseNumber (std::string const& text, float& out)
{
    auto start = std::min (text.find_first_not_of (" \t\n\v\f\r"), text.size());
    if (text[start] == '+')
        ++start;

    float number = 0;
    auto const result = std::from_chars (text.data() + start, text.data() + text.size(), number);
    if (result.ec != std::errc() || ! std::isfinite (number))
        return false;

    out = number;
    return true;
}
} // namespace Ostrak
