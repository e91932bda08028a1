/*
 * Translates a step's values, stored as fractions from 0 to 1, into note lengths, play orders,
 * semitones and display texts. Most meanings are found by choosing an entry from a fixed table, so
 * the order and size of a table decide what a stored fraction means. The tables for fields and
 * note types must also match the enums that index them. A step is built from defaults or from
 * JSON, with the fixed values first and any number of Q-mods behind them, and is written back in
 * the same arrangement.
 */
#include "engine/midi/stepanimator/StepEntry.h"

#include "engine/dsp/Values.h"
#include "engine/dsp/WholeNumbers.h"

namespace Vto::StepAnimator
{
namespace
{
using List = ArpNoteListManager;

// `initial` is for a new step, `whenAbsent` for a stored one that lacks the key. They differ for
// the note type: a new step plays a "Note", while a stored step without the key reads as "----".
struct Field
{
    char const *name, *key;
    float initial, whenAbsent;
};

// Indexed by Kind, so the rows must keep the enum's order.
constexpr Field fields[StepEntry::firstQmod] {
    { "Arp Type", "arpType", 0.4f, 0 },
    { "Duration", "duration", 0.25f, 0.25f },
    { "Length", "length", 10.0f / 14, 10.0f / 14 },
    { "Note Type", "noteType", 1.0f / 3, 0 },
    { "Stutter Rate", "stutterRate", 0.2f, 0.2f },
    { "Transpose", "transpose", 0.5f, 0.5f },
    { "Velocity", "velocity", 100.0f / 127, 100.0f / 127 },
};

struct Span
{
    char const* name;
    int ticks;
};

// A whole note is four beats of 96 ticks. A dot adds half, so "1/4." is 144, and a triplet takes
// two thirds, so "1/4T" is 64. Inserting an entry would change the meaning of stored steps.
constexpr Span lengths[] { { "Whole", 384 }, { "1/2", 192 },  { "1/2T", 128 }, { "1/4.", 144 }, { "1/4", 96 },
                           { "1/4T", 64 },   { "1/8.", 72 },  { "1/8", 48 },   { "1/8T", 32 },  { "1/16.", 36 },
                           { "1/16", 24 },   { "1/16T", 16 }, { "1/32", 12 },  { "1/48", 8 },   { "1/96", 4 } };

constexpr Span stutterRates[] { { "16th", 24 }, { "32nd", 12 }, { "48th", 8 },
                                { "64th", 6 },  { "96th", 4 },  { "192nd", 2 } };

// In the order of NoteType, because getNoteType() casts the chosen index to it.
constexpr char const* noteTypeNames[] { "----", "Mods", "Note", "Stutter", "Glide", "Freeplay", "Stut.Alt." };

struct ArpType
{
    char const* name;
    List::PlayOrder order;
    bool isChord = false, shifts = false;
};

// Both chords carry the order `up`; only "Chord1" also shifts between repeats.
constexpr ArpType arpTypes[] { { "Up", List::up },
                               { "Down", List::down },
                               { "Up/Down", List::upDown },
                               { "Up/DownRep", List::upDownRepeat },
                               { "Played", List::played },
                               { "Random", List::random },
                               { "Shuffle", List::shuffle },
                               { "Walk", List::walk },
                               { "Chord1", List::up, true, true },
                               { "Chord2", List::up, true },
                               { "Last", List::last } };

template <class T, size_t size>
T const& pick (T const (&table)[size], float v)
{
    return table[choose (v, (int) size)];
}

// Spans -36 to 36 semitones. Adding 0.5 before the cut rounds to the nearest, as v is not
// negative: 0.5 gives 36.5, cut to 36, hence 0.
int semitonesAt (float v) { return (int) (v * 72.0 + 0.5) - 36; }

// Numbers outside the range are clamped; anything that is not a number counts as absent.
float readValue (picojson::value const& stored, float whenAbsent)
{
    return Ostrak::isNumber (stored) ? std::clamp (Ostrak::toFloat (stored), 0.0f, 1.0f) : whenAbsent;
}
} // namespace

int lengthTicksAt (float v) { return pick (lengths, v).ticks; }
int stutterTicksAt (float v) { return pick (stutterRates, v).ticks; }
// Not checked: the index must lie within the table.
std::string lengthName (int index) { return lengths[index].name; }

StepEntry::StepEntry()
{
    for (auto const& field : fields)
        values.push_back (field.initial);
}

// Fixed values come first, in the order of Kind, so that the enum can index them. A state without
// an integer "arpTypeMax" has its arp type rescaled: 0.5 becomes index 5, then 5/11, so that it
// still picks the sixth entry.
StepEntry::StepEntry (picojson::value const& state)
{
    for (auto const& field : fields)
        values.push_back (readValue (Ostrak::getMember (state, field.key), field.whenAbsent));

    // Stored before the list had its eleventh entry.
    if (! Ostrak::getMember (state, "arpTypeMax").is<int64_t>())
        values[arpType] = (float) (int) (values[arpType] * 10.0 + 0.5) / 11;

    // An unreadable Q-mod becomes 0 and is not skipped, so those after it keep their positions.
    for (auto const& qmod : Ostrak::getElements (Ostrak::getMember (state, "qmods")))
        values.push_back (readValue (qmod, 0));
}

picojson::value StepEntry::getState() const
{
    // Marks the arp type as scaled to the present table, so that loading does not rescale it
    // again.
    picojson::object members { { "arpTypeMax", picojson::value ((int64_t) std::size (arpTypes)) } };
    picojson::array qmods;

    // Fixed values go under their keys, the rest are appended in order. Both branches yield a
    // reference to the slot that is filled.
    for (size_t kind = 0; kind < values.size(); ++kind)
        (kind < firstQmod ? members[fields[kind].key] : qmods.emplace_back()) = picojson::value ((double) values[kind]);

    members["qmods"] = picojson::value (std::move (qmods));
    return picojson::value (std::move (members));
}

std::string StepEntry::getName (size_t kind) { return fields[kind].name; }

std::string StepEntry::getDisplayText (size_t kind, float v)
{
    // Duration reads as 0 to 200, so the default 0.25 shows 50. The last case is velocity, which
    // never shows less than 1. Q-mods have their texts in the table of the animator, so `kind`
    // must be below `firstQmod`.
    switch (kind)
    {
        case arpType: return pick (arpTypes, v).name;
        case duration: return std::to_string (wholeNumber (std::clamp (v, 0.0f, 1.0f) * 200));
        case length: return pick (lengths, v).name;
        case noteType: return pick (noteTypeNames, v);
        case stutterRate: return pick (stutterRates, v).name;
        case transpose: return std::to_string (semitonesAt (v));
        default: return std::to_string (std::max (choose (v, 128), 1));
    }
}

NoteType StepEntry::getNoteType() const
{
    return (NoteType) choose (values[noteType], (int) std::size (noteTypeNames));
}

List::PlayOrder StepEntry::getPlayOrder() const { return pick (arpTypes, values[arpType]).order; }
bool StepEntry::playsChord() const { return pick (arpTypes, values[arpType]).isChord; }
bool StepEntry::shiftsChord() const { return pick (arpTypes, values[arpType]).shifts; }
int StepEntry::transposeSemitones() const { return semitonesAt (values[transpose]); }

} // namespace Vto::StepAnimator
