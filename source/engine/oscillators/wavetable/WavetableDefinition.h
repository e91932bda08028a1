// One cycle of a wave as levels and phases of its harmonics, and the tables that oscillators play it from.
#pragma once

#include "engine/framework/Displays.h"
#include "engine/framework/Json.h"

#include <algorithm>
#include <array>
#include <complex>
#include <vector>

namespace Vto
{
class WavetableDefinition;

/** One cycle in a power of two of samples. */
struct Wavetable
{
    explicit Wavetable (size_t length) : samples (length), mask (length - 1) {}

    size_t length() const { return mask + 1; }

    /** Any index: the cycle repeats both ways. */
    float operator[] (int index) const { return samples[(size_t) index & mask]; }

    float linearAt (int index, float fraction) const
    {
        float const here = (*this)[index];
        return here + ((*this)[index + 1] - here) * fraction;
    }

    std::vector<float> samples;
    size_t mask;
};

/** Whoever edits a definition tells its observer afterwards. */
class WavetableObserver
{
public:
    virtual ~WavetableObserver() = default;
    virtual void wavetableChanged (WavetableDefinition* definition) = 0;
};

/** How an editor of harmonics reaches a plug-in's definition. */
class WavetableProvider
{
public:
    virtual ~WavetableProvider() = default;
    virtual Ostrak::ISampleDataProviderInterface* getSampleDataProvider() = 0;
    virtual WavetableDefinition* getWavetableDefinition() = 0;
    virtual WavetableDefinition* getActiveWavetableDefinition() { return getWavetableDefinition(); }
};

/** Built before voices see it, and never again: an edit is played from a copy. */
class WavetableDefinition : public Ostrak::ISampleDataProviderInterface
{
public:
    /** The length is a power of two, and has room for half as many harmonics. */
    WavetableDefinition (size_t tableLength, size_t numHarmonics, WavetableObserver* observer);

    void setTableOptions (int tablesPerOctave, bool fixedTableSize, bool removeRipples, bool removeDC);
    void setBandLimited (bool bandLimited, bool rebuild);
    void rebuildTables();

    /** Of a definition with the same length and number of harmonics. Builds the tables. */
    void copyFrom (WavetableDefinition const& other);

    /** Takes levels and phases from one cycle, whose length is a power of two. */
    void analyseWaveform (float const* wave, int length);

    void saveHarmonics (picojson::object& state) const;
    void loadHarmonics (picojson::value const& state, bool rebuild); // what the state lacks stays as it is

    /** Null before the first build. */
    Wavetable const* tableForKey (size_t key) const
    {
        return tables.empty() ? nullptr : &tables[noteToTable[std::min (key, noteToTable.size() - 1)]];
    }

    Ostrak::SampleProvider* getWaveformProvider (int index, int numPoints, int numCycles) override;

    /** The table must outlive the provider. */
    static Ostrak::SampleProvider* getWavetableWaveformProvider (Wavetable const* table, int numPoints, int = 0);

    /** Settings hold the number of tables in an octave as an index into the divisors of twelve. */
    static int tablesPerOctaveAt (int64_t index);

    int tablesPerOctave = 12;
    bool fixedTableSize = true; // else each octave from note 48 up halves it
    bool removeRipples = false; // tapers the upper half of each table's harmonics
    bool removeDC = false;
    bool singleTable = true; // all harmonics for all keys, whether they alias or not
    size_t const tableLength, numHarmonics;
    std::vector<float> levels, phases; // by harmonic, from DC up; phases in turns, with a cosine at 0.5
    std::vector<Wavetable> tables;     // lowest keys first, each with a peak of 1
    std::array<size_t, 128> noteToTable {};
    WavetableObserver* observer;

private:
    using Spectrum = std::vector<std::complex<float>>;

    Spectrum computeSpectrum() const;
    Wavetable renderTable (Spectrum const& spectrum, size_t length, size_t count) const;
};
} // namespace Vto
