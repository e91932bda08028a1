#include "engine/oscillators/wavetable/WavetableDefinition.h"

#include "engine/dsp/Fft.h"
#include "engine/dsp/Values.h"
#include "engine/framework/Tuning.h"

namespace Vto
{
namespace
{
constexpr float highestPartialHz = 22050; // at any sample rate
constexpr size_t firstShrunkNote = 48;

void readNumbers (std::vector<float>& numbers, picojson::value const& list)
{
    constexpr float largest = 1e9f; // so that sums of them stay finite
    auto const& elements = Ostrak::getElements (list);

    for (size_t i = 0; i < std::min (numbers.size(), elements.size()); ++i)
        if (Ostrak::isNumber (elements[i]))
            numbers[i] = std::clamp (Ostrak::toFloat (elements[i]), -largest, largest);
}

picojson::value listOf (std::vector<float> const& numbers)
{
    picojson::array list;
    for (double const number : numbers)
        list.emplace_back (number);
    return picojson::value (list);
}

/** Divides by the largest magnitude from `first` on, unless that is 0. */
void normalise (std::vector<float>& values, size_t first)
{
    float peak = 0;
    for (size_t i = first; i < values.size(); ++i)
        peak = std::max (peak, std::abs (values[i]));

    if (peak > 0)
        for (auto& value : values)
            value /= peak;
}

class TableDisplay : public Ostrak::SampleDisplayAdapter
{
public:
    TableDisplay (Wavetable const* table, int numPoints)
    {
        samples.table = table;
        setSource (&samples, numPoints);
    }

private:
    struct Samples : SampleProvider
    {
        size_t getNumPoints() override { return table != nullptr ? table->length() : 0; }
        float getValue (size_t index) override { return table != nullptr ? (*table)[(int) index] : 0; }

        Wavetable const* table = nullptr;
    } samples;
};
} // namespace

WavetableDefinition::WavetableDefinition (size_t length, size_t wantedHarmonics, WavetableObserver* observer)
    : tableLength (length), numHarmonics (std::min (wantedHarmonics, length / 2)), levels (numHarmonics, 0),
      phases (numHarmonics, 0.5f), observer (observer)
{
}

int WavetableDefinition::tablesPerOctaveAt (int64_t index)
{
    constexpr int divisors[] { 1, 2, 3, 4, 6, 12 };
    return divisors[std::clamp<int64_t> (index, 0, 5)];
}

void WavetableDefinition::setTableOptions (int perOctave, bool fixedSize, bool tapered, bool withoutDC)
{
    tablesPerOctave = std::max (perOctave, 1);
    fixedTableSize = fixedSize;
    removeRipples = tapered;
    removeDC = withoutDC;
}

void WavetableDefinition::setBandLimited (bool bandLimited, bool rebuild)
{
    singleTable = ! bandLimited;
    if (rebuild)
        rebuildTables();
}

void WavetableDefinition::copyFrom (WavetableDefinition const& other)
{
    setTableOptions (other.tablesPerOctave, other.fixedTableSize, other.removeRipples, other.removeDC);
    levels = other.levels;
    phases = other.phases;
    observer = other.observer;
    setBandLimited (! other.singleTable, true);
}

WavetableDefinition::Spectrum WavetableDefinition::computeSpectrum() const
{
    Spectrum spectrum (numHarmonics);

    for (size_t k = 0; k < numHarmonics; ++k)
        spectrum[k] = (double) levels[k] * std::polar (1.0, (0.5 - phases[k]) * 2 * piAs<double>);

    if (numHarmonics > 0) // every other bin counts twice, as a positive and a negative frequency
        spectrum[0] = removeDC ? 0 : 2 * spectrum[0].real();

    return spectrum;
}

Wavetable WavetableDefinition::renderTable (Spectrum const& spectrum, size_t length, size_t count) const
{
    // The count includes DC, so the two highest keys would be left without even their fundamental.
    count = std::min ({ std::max<size_t> (count, 2), spectrum.size(), length / 2 });
    Spectrum bins (length / 2 + 1);
    std::copy_n (spectrum.begin(), count, bins.begin());

    if (size_t const half = count / 2; removeRipples && count > 4) // the falling half of a Hamming window
        for (size_t k = half; k < count; ++k)
            bins[k] *= 0.54f + 0.46f * std::cos ((float) (k - half) * pi / (float) (count - half - 1));

    Wavetable table (length);
    RealFft ((int) length).inverse (bins.data(), table.samples.data());
    normalise (table.samples, 0);
    return table;
}

void WavetableDefinition::rebuildTables()
{
    auto const spectrum = computeSpectrum();
    auto const notesPerTable = (size_t) (12 / tablesPerOctave);
    size_t lastNote = 0, lastCount = 0;
    tables.clear();

    for (size_t note = 0; note < noteToTable.size(); ++note)
    {
        float const hz = Ostrak::defaultTuningScale().noteToFrequency ((float) note);
        size_t const count =
            singleTable ? numHarmonics : std::min (numHarmonics, (size_t) (highestPartialHz / hz + 0.05f));

        if (tables.empty() || (note - lastNote >= notesPerTable && count != lastCount))
        {
            size_t const halvings = fixedTableSize || note < firstShrunkNote ? 0 : (note - firstShrunkNote) / 12 + 1;
            tables.push_back (renderTable (spectrum, tableLength >> halvings, count));
            lastNote = note;
            lastCount = count;
        }

        noteToTable[note] = tables.size() - 1;
    }
}

void WavetableDefinition::analyseWaveform (float const* wave, int length)
{
    Spectrum bins (std::max ((size_t) length / 2 + 1, numHarmonics));
    RealFft (length).forward (wave, bins.data());

    for (size_t k = 0; k < numHarmonics; ++k)
    {
        levels[k] = std::abs (bins[k]);
        phases[k] = 0.5f - std::arg (bins[k]) / (2 * pi);
    }

    normalise (levels, 1);
}

void WavetableDefinition::saveHarmonics (picojson::object& state) const
{
    state["levels"] = listOf (levels);
    state["phases"] = listOf (phases);
}

void WavetableDefinition::loadHarmonics (picojson::value const& state, bool rebuild)
{
    readNumbers (levels, Ostrak::getMember (state, "levels"));
    readNumbers (phases, Ostrak::getMember (state, "phases"));

    if (rebuild)
        rebuildTables();
}

Ostrak::SampleProvider* WavetableDefinition::getWaveformProvider (int, int numPoints, int)
{
    return getWavetableWaveformProvider (tableForKey (0), numPoints);
}

Ostrak::SampleProvider* WavetableDefinition::getWavetableWaveformProvider (Wavetable const* table, int numPoints, int)
{
    return new TableDisplay (table, numPoints);
}
} // namespace Vto
