// The filters that stand still: high-pass, low-pass, the shelves and the two parametric equalisers.
#include "insertfx/effects/kit/Shell.h"
#include "insertfx/filters/Filter.h"

using namespace InsertFx;

namespace
{
// Builds six equaliser effects from one template that runs a fixed list of filter sections in
// series. An effect is a parameter table plus a list of Section types. The row order of the table
// is the wiring, since apply works out from a row's index which section it belongs to and what it
// sets. reset gives the filters their types from the list, and process sends the block through
// them in place, each working on the output of the one before.
template <int filterType, int filterOrder>
struct Section
{
    static constexpr int type = filterType, order = filterOrder;
};

/** Sections in series. The table lists all their cutoffs, then all resonances, then, if they have any, all gains. */
template <const auto& table, typename... Sections>
struct Equaliser : Effect
{
    static constexpr int numSections = sizeof...(Sections);

    enum
    {
        cutoffs,
        resonances,
        gains
    };

    // The remainder picks the section, the quotient picks what to set. In the four-band table row
    // 6 is "Q3": 6 % 4 = 2 is the third filter, and 6 / 4 = 1 is the resonance.
    void apply (int index, float value)
    {
        auto& filter = filters[index % numSections];

        switch (index / numSections)
        {
            case cutoffs: filter.setCutoff (value); break;
            case resonances: filter.setResonance (value); break;
            case gains: filter.setShelfGain (value); break;
        }
    }

    void reset()
    {
        // The fold over the comma operator runs from left to right, so the pointer steps through
        // the filters in the order of the section list.
        auto* filter = filters;
        ((filter++)->reset (Sections::type, Sections::order), ...);
    }

    void process (StereoBlock& block)
    {
        for (auto& filter : filters)
            filter.process (block);
    }

    StereoFilter filters[numSections];
    Parameters<std::size (table)> params;
};

// Cutoffs as the tables hold them.
constexpr int hz10 = 29272, hz22 = 32986, hz82 = 39183, hz220 = 43832, hz560 = 48233, hz820 = 50029, hz1000 = 50964;
// The scale is logarithmic: an octave is 3265 steps (65075 - 61810 from 10 to 20 kHz) and a decade
// 10846 (54678 - 43832 from 220 Hz to 2.2 kHz).
constexpr int hz1500 = 52874, hz2200 = 54678, hz3900 = 57375, hz5600 = 59079, hz10000 = 61810, hz20000 = 65075;

constexpr FXPARAM highpassTable[] = { Row::cutoff ("Freq", hz1500, hz10, hz20000, 1), Row::percent ("Res", 0, 2) };
constexpr FXPARAM lowpassTable[] = { Row::cutoff ("Freq", hz1500, hz22, hz20000, 1), Row::percent ("Res", 0, 2) };
// Shares its first two rows with the low-pass, so a new range or default there changes both
// shelving filters too.
constexpr FXPARAM shelfTable[] = { lowpassTable[0], lowpassTable[1], Row::shelfGain ("Gain", 3) };

constexpr FXPARAM fourBandTable[] = {
    Row::cutoff ("Freq1", hz220, hz22, hz1000),
    Row::cutoff ("Freq2", hz820, hz82, hz3900),
    Row::cutoff ("Freq3", hz2200, hz220, hz10000),
    Row::cutoff ("Freq4", hz5600, hz560, hz20000),
    Row::percent ("Q1", 5, 2, 0),
    Row::percent ("Q2", 5, 5, 0),
    Row::percent ("Q3", 5, 2, 1),
    Row::percent ("Q4", 5, 5, 1),
    Row::shelfGain ("Gain1", 1, 0),
    Row::shelfGain ("Gain2", 4, 0),
    Row::shelfGain ("Gain3", 1, 1),
    Row::shelfGain ("Gain4", 4, 1),
};

// The shelves have no Q here, but rows 4 and 7 must stay as fillers: without them "Q1" would not
// be row 5, and the gains would not start at row 8.
constexpr FXPARAM shelvesTable[] = {
    Row::cutoff ("LowFreq", hz220, hz22, hz1000, 0, 0),
    Row::cutoff ("Freq1", hz820, hz82, hz3900, 1, 1),
    Row::cutoff ("Freq2", hz2200, hz220, hz10000, 2, 1),
    Row::cutoff ("HiFreq", hz5600, hz560, hz20000, 3, 0),
    Row::unused (4),
    Row::percent ("Q1", 0, 5, 1),
    Row::percent ("Q2", 0, 6, 1),
    Row::unused (7),
    Row::shelfGain ("LowGain", 8, 0),
    Row::shelfGain ("Gain1", 9, 1),
    Row::shelfGain ("Gain2", 10, 1),
    Row::shelfGain ("HiGain", 11, 0),
};

constexpr const char* fourBandPages[] = { "Bands 1,2", "Bands 3,4", "." };
constexpr const char* shelvesPages[] = { "Shelves", "Bands", "." };

template <const auto& table, typename... Sections, typename... Arguments>
constexpr FXBASE describeEqualiser (const Arguments&... nameAndPages)
{
    return describe<Equaliser<table, Sections...>, table> (nameAndPages...);
}

using Band = Section<Y47_PEAK, 1>;
} // namespace

constexpr FXBASE HPFilter = describeEqualiser<highpassTable, Section<Y47_HIGHPASS, 1>> ("HP Filter");
constexpr FXBASE LPFilter = describeEqualiser<lowpassTable, Section<Y47_LOWPASS, 2>> ("LP Filter");
constexpr FXBASE HPShelvingFilter = describeEqualiser<shelfTable, Section<Y47_HIGH_SHELF, 1>> ("HP Shelving Filter");
constexpr FXBASE LPShelvingFilter = describeEqualiser<shelfTable, Section<Y47_LOW_SHELF, 1>> ("LP Shelving Filter");
constexpr FXBASE ParametricEq4Bands =
    describeEqualiser<fourBandTable, Band, Band, Band, Band> ("PEQ 4-Band", fourBandPages);
constexpr FXBASE ParametricEqWithShelves =
    describeEqualiser<shelvesTable, Section<Y47_LOW_SHELF, 0>, Band, Band, Section<Y47_HIGH_SHELF, 0>> (
        "PEQ 2-Band, 2-Shelf", shelvesPages);
