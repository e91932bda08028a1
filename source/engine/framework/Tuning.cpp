#include "engine/framework/Tuning.h"

#include "engine/framework/Files.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <filesystem>
#include <limits>
#include <sstream>

namespace Ostrak
{
namespace
{
constexpr double lowestFrequency = 0.0001, highestFrequency = 22050;
constexpr float noNote = -512;

double centsToRatio (double cents) { return std::exp2 (cents / 1200); }

// Without a period that rises, no note could be moved into the table.
bool hasRisingPeriod (std::vector<double> const& tunings)
{
    return ! tunings.empty() && centsToRatio (tunings.back()) > 1 && std::isfinite (centsToRatio (tunings.back()));
}

// Takes the number at the start of the text off it.
std::optional<double> takeNumber (std::string_view& text)
{
    text.remove_prefix (std::min (text.find_first_not_of (" \t+"), text.size()));

    double number = 0;
    auto const [end, error] = std::from_chars (text.data(), text.data() + text.size(), number);
    if (error != std::errc() || ! std::isfinite (number))
        return {};

    text.remove_prefix ((size_t) (end - text.data()));
    return number;
}

// Cents when the number has a point, else a ratio or a whole number.
std::optional<double> parseDegree (std::string_view const line)
{
    auto rest = line;
    auto const first = takeNumber (rest);
    if (! first || line.find ('.') < line.size() - rest.size())
        return first;

    std::optional<double> divisor = 1.0;

    if (! rest.empty() && rest[0] == '/')
    {
        rest.remove_prefix (1);
        divisor = takeNumber (rest);
    }

    if (*first <= 0 || divisor.value_or (0) <= 0)
        return {};
    return 1200 * (std::log2 (*first) - std::log2 (*divisor));
}

std::vector<std::string> linesWithoutComments (std::string const& text)
{
    std::vector<std::string> lines;
    std::istringstream stream (text);

    for (std::string line; std::getline (stream, line);)
        if (line[0] != '!')
            lines.push_back (line.substr (0, line.find ('\r')));

    return lines;
}
} // namespace

void TuningScale::reset()
{
    name = description = "A440";
    baseNote = 69;
    baseFrequency = 440;
    tunings = { 100, 200, 300, 400, 500, 600, 700, 800, 900, 1000, 1100, 1200 };
    rebuild();
}

bool TuningScale::loadScalaFile (std::string const& path)
{
    constexpr size_t firstDegreeLine = 2;
    auto const lines = linesWithoutComments (readWholeFile (path).value_or (""));
    if (lines.size() < firstDegreeLine)
        return false;

    std::string_view countLine = lines[1];
    auto const numDegrees = takeNumber (countLine).value_or (0);
    if (numDegrees > (double) (lines.size() - firstDegreeLine))
        return false;

    std::vector<double> degrees;

    while ((double) degrees.size() + 1 <= numDegrees)
    {
        auto const cents = parseDegree (lines[firstDegreeLine + degrees.size()]);
        if (! cents)
            return false;
        degrees.push_back (*cents);
    }

    if (! hasRisingPeriod (degrees))
        return false;

    name = std::filesystem::path (path).stem().string();
    description = lines[0];
    tunings = std::move (degrees);
    rebuild();
    return true;
}

void TuningScale::setBaseNote (int note)
{
    baseNote = note;
    rebuild();
}

void TuningScale::setBaseFrequency (float hz)
{
    if (std::isfinite (hz))
        baseFrequency = hz;
    rebuild();
}

float TuningScale::computeFrequency (int note) const
{
    auto const numDegrees = (int64_t) tunings.size();
    auto const steps = (int64_t) note - baseNote;
    auto const degree = (steps % numDegrees + numDegrees) % numDegrees;
    auto const period = (steps - degree) / numDegrees;
    auto const hz = baseFrequency * std::pow (periodRatio, (double) period)
                    * (degree == 0 ? 1 : centsToRatio (tunings[(size_t) degree - 1]));

    return (float) (hz > lowestFrequency ? std::min (hz, highestFrequency) : lowestFrequency);
}

void TuningScale::rebuild()
{
    periodRatio = centsToRatio (tunings.back());

    for (int note = 0; note <= highestNote; ++note)
        frequencies[(size_t) note] = computeFrequency (note);
}

float TuningScale::interpolate (float note) const
{
    // Only a scale of more degrees than there are keys asks for a note outside the table.
    auto const entry = [this] (int i)
    { return i >= 0 && i <= highestNote ? frequencies[(size_t) i] : computeFrequency (i); };
    auto const below = (int) std::floor (note);
    auto const fraction = note - (float) below;

    return fraction > 0 ? entry (below) + fraction * (entry (below + 1) - entry (below)) : entry (below);
}

float TuningScale::extrapolate (float note) const
{
    if (! std::isfinite (note))
        return frequencies[0];

    auto const numDegrees = (double) tunings.size();
    auto const periods =
        note < 0 ? std::floor (note / numDegrees) : std::ceil (((double) note - highestNote) / numDegrees);
    auto const moved = std::clamp (note - periods * numDegrees, -numDegrees, numDegrees + highestNote);
    auto const hz = interpolate ((float) moved) * std::pow (periodRatio, periods);

    return (float) std::min (hz, (double) std::numeric_limits<float>::max());
}

float TuningScale::getNoteFrequency (int note) const { return noteToFrequency ((float) note); }

float TuningScale::frequencyToNote (float hz) const
{
    if (! std::isfinite (hz) || hz < (float) lowestFrequency)
        return noNote;

    auto const periodsAbove = [&] (double entry) { return std::log (hz / entry) / std::log (periodRatio); };
    auto const periods = hz < frequencies.front()  ? std::floor (periodsAbove (frequencies.front()))
                         : hz > frequencies.back() ? std::ceil (periodsAbove (frequencies.back()))
                                                   : 0.0;
    auto const moved = periods == 0 ? hz : (float) (hz / std::pow (periodRatio, periods));
    auto const offset = (float) (periods * (double) tunings.size());

    for (size_t note = 0; note < highestNote; ++note)
    {
        float const low = frequencies[note], high = frequencies[note + 1];

        if (low <= moved && moved <= high)
            return offset + (float) note + (high > low ? (moved - low) / (high - low) : 0.0f);
    }

    return offset + (moved < frequencies.front() ? 0.0f : (float) highestNote);
}

void TuningScale::getState (picojson::value& out) const
{
    auto& state = makeObject (out);
    state["name"] = picojson::value (name);
    state["description"] = picojson::value (description);
    state["baseNote"] = picojson::value ((int64_t) baseNote);
    state["baseFrequency"] = picojson::value ((double) baseFrequency);
    state["tunings"] = picojson::value (picojson::array (tunings.begin(), tunings.end()));
}

bool TuningScale::setState (picojson::value const& in)
{
    if (! in.is<picojson::object>())
        return false;

    TuningScale scale;

    if (in.contains ("tunings"))
    {
        scale.tunings.clear();

        for (auto const& cents : getElements (in.get ("tunings")))
        {
            if (! isNumber (cents))
                return false;
            scale.tunings.push_back (toDouble (cents));
        }

        if (! hasRisingPeriod (scale.tunings))
            return false;
    }

    scale.name = getMemberOr (in, "name", scale.name);
    scale.description = getMemberOr (in, "description", scale.description);
    scale.baseNote = getMemberOr (in, "baseNote", scale.baseNote);
    scale.setBaseFrequency (getMemberOr (in, "baseFrequency", scale.baseFrequency));
    *this = std::move (scale);
    return true;
}
} // namespace Ostrak
