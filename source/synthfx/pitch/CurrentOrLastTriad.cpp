/*
 * Turns each note event into a chord name that outlasts the keys. The base class records the key
 * first; then the held notes are folded into twelve pitch classes, thinned out if there are too
 * many, looked up in a table and weighed against the chord in force. That last step alone writes
 * the name index, so a set that matches nothing, or that is merely what remains of an accepted
 * chord, leaves the name as it was.
 */
#include "synthfx/pitch/CurrentOrLastTriad.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace Belvik::Qz4M
{
namespace
{
using Type = CurrentOrLastTriad::Type;

constexpr unsigned long setOf (std::initializer_list<int> classes)
{
    unsigned long bits = 0;

    for (const int pitchClass : classes)
        bits |= 1ul << pitchClass;

    return bits;
}

/** In semitones above the lowest class. */
struct Voicing
{
    unsigned long classes;
    Type type;
    int root;
};

// A set must match exactly, and it is shifted down rather than rotated, so each inversion needs a
// row of its own. F major holds A, C and F, classes 0, 3 and 8, and is found as { 0, 3, 8 } with
// the root 8 above A.
constexpr Voicing voicings[] {
    { setOf ({ 0 }), Type::single, 0 },
    { setOf ({ 0, 7 }), Type::fifth, 0 },
    { setOf ({ 0, 5 }), Type::fifth, 5 },
    { setOf ({ 0, 4 }), Type::majorThird, 0 },
    { setOf ({ 0, 8 }), Type::majorThird, 8 },
    { setOf ({ 0, 3 }), Type::minorThird, 0 },
    { setOf ({ 0, 9 }), Type::minorThird, 9 },
    { setOf ({ 0, 4, 7 }), Type::majorTriad, 0 },
    { setOf ({ 0, 3, 8 }), Type::majorTriad, 8 },
    { setOf ({ 0, 5, 9 }), Type::majorTriad, 5 },
    { setOf ({ 0, 3, 7 }), Type::minorTriad, 0 },
    { setOf ({ 0, 4, 9 }), Type::minorTriad, 9 },
    { setOf ({ 0, 5, 8 }), Type::minorTriad, 5 },
    { setOf ({ 0, 5, 7 }), Type::suspendedFourth, 0 },
    { setOf ({ 0, 2, 7 }), Type::suspendedFourth, 7 },
    { setOf ({ 0, 5, 10 }), Type::suspendedFourth, 5 },
    { setOf ({ 0, 3, 7, 10 }), Type::minorSeventh, 0 },
    { setOf ({ 0, 3, 5, 8 }), Type::minorSeventh, 5 },
    { setOf ({ 0, 2, 5, 9 }), Type::minorSeventh, 2 },
    { setOf ({ 0, 4, 7, 9 }), Type::minorSeventh, 9 },
    { setOf ({ 0, 4, 7, 10 }), Type::dominantSeventh, 0 },
    { setOf ({ 0, 3, 6, 8 }), Type::dominantSeventh, 8 },
    { setOf ({ 0, 3, 5, 9 }), Type::dominantSeventh, 5 },
    { setOf ({ 0, 2, 6, 9 }), Type::dominantSeventh, 2 },
    { setOf ({ 0, 4, 7, 11 }), Type::majorSeventh, 0 },
    { setOf ({ 0, 1, 5, 8 }), Type::majorSeventh, 1 },
    { setOf ({ 0, 3, 7, 8 }), Type::majorSeventh, 8 },
    { setOf ({ 0, 4, 5, 9 }), Type::majorSeventh, 5 },
};

/** Types of one family on one root are the same chord, more or less complete. */
Type getFamily (Type type)
{
    if (type == Type::majorThird || type == Type::majorSeventh)
        return Type::majorTriad;

    // The other sevenths stay apart from the triads: C major growing into C7 counts as a new
    // chord, though both give index 9.
    return type == Type::minorThird ? Type::minorTriad : type;
}

/** Leaves the three classes that clash least with the others. */
void thinOut (std::bitset<12>& present, const std::array<int, 12>& counts)
{
    constexpr float roughness[] { 0.0f, 5.0f, 4.0f, 1.5f, 1.5f, 0.1f, 8.0f }; // by interval
    std::array<float, 12> clash {};

    for (size_t i = 0; i < 12; ++i)
    {
        for (size_t other = 0; other < 12 && present[i]; ++other)
        {
            const int distance = std::abs (int (i) - int (other));
            clash[i] += float (counts[other]) * roughness[std::min (distance, 12 - distance)];
        }
    }

    // The sums are not renewed after a removal; zeroing one keeps it from being picked twice. C,
    // D, E, G and Bb, once each, score 9.6, 9.6, 15, 3.2 and 15, so E and Bb go and a suspended
    // fourth on G is left.
    while (present.count() > 3)
    {
        const auto worst = std::max_element (clash.begin(), clash.end());
        present[size_t (worst - clash.begin())] = false;
        *worst = 0.0f;
    }
}
} // namespace

void CurrentOrLastTriad::noteOn (int note)
{
    HeldNotes::noteOn (note);
    analyse();
}

void CurrentOrLastTriad::noteOff (int note)
{
    HeldNotes::noteOff (note);
    analyse();
}

void CurrentOrLastTriad::allNotesOff()
{
    HeldNotes::allNotesOff();
    analyse();
}

int CurrentOrLastTriad::getName (Name* text) const
{
    constexpr const char* roots[] { "A", "Bb", "B", "C", "Db", "D", "Eb", "E", "F", "Gb", "G", "Ab" };
    constexpr const char* kinds[] { "Maj", "min", "sus4" };

    if (text != nullptr)
        std::snprintf (*text, sizeof (Name), "%s-%s", roots[nameIndex / 3], kinds[nameIndex % 3]);

    return nameIndex;
}

CurrentOrLastTriad::Chord CurrentOrLastTriad::classify (Classes present)
{
    int lowest = 0;

    for (; present.any() && ! present[0]; ++lowest)
        present >>= 1;

    for (const auto& voicing : voicings)
        if (voicing.classes == present.to_ulong())
            return { voicing.type, (lowest + voicing.root) % 12 };

    return {};
}

void CurrentOrLastTriad::analyse()
{
    std::array<int, 12> counts {};
    Classes present;

    for (size_t note = 0; note < held.size(); ++note)
    {
        if (held[note])
        {
            ++counts[(note + 3) % 12];
            present[(note + 3) % 12] = true;
        }
    }

    // Past six classes the chord is forgotten, but the name index, the recency and the accepted
    // set stay.
    if (present.count() > 6)
    {
        chord = {};
        return;
    }

    // Four classes may be a seventh chord, so they are left whole. Classes that are thinned out
    // fade below as if they were silent.
    if (present.count() > 4)
        thinOut (present, counts);

    for (size_t i = 0; i < recency.size(); ++i)
        recency[i] = present[i] ? 1.0f : 0.99f * recency[i];

    decide (classify (present), present);
}

void CurrentOrLastTriad::decide (Chord found, Classes present)
{
    const bool hasSameRoot = found.root == chord.root, isFull = present.count() >= 3;
    // With C, E and G accepted, letting go of C leaves E and G, a minor third on E. Nothing in it
    // is new, so it renames nothing.
    const bool isBeingReleased = (present & ~accepted).none() && ! (isFull && hasSameRoot);

    if (found.type < Type::fifth || isBeingReleased)
    {
        if (isFull && hasSameRoot && found.type == chord.type)
            accepted = present;

        return;
    }

    const bool addsNothing = found.type == Type::fifth || found.type == Type::majorSeventh
                             || getFamily (found.type) == getFamily (chord.type);

    if (hasSameRoot && addsNothing)
    {
        // Two notes are too few to stand for the whole chord, so they do not replace the accepted
        // set.
        if (isFull)
            accepted = present;

        return;
    }

    chord = found;
    nameIndex = 3 * found.root + getKind (found);
    accepted = present;
}

int CurrentOrLastTriad::getKind (Chord found) const
{
    if (found.type == Type::suspendedFourth)
        return 2;

    // Neither third sounds in a bare fifth, so both have faded: one heard two events ago stands at
    // 0.98, five events ago at 0.95. Equal values give major.
    if (found.type == Type::fifth) // goes by the third that was heard last
        return recency[size_t (found.root + 3) % 12] > recency[size_t (found.root + 4) % 12] ? 1 : 0;

    return getFamily (found.type) == Type::minorTriad || found.type == Type::minorSeventh ? 1 : 0;
}
} // namespace Belvik::Qz4M
