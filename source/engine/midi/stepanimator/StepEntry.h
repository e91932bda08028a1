// One step of the animator's pattern: its values from 0 to 1, what they mean, and how they are stored.
#pragma once

#include "engine/framework/Json.h"
#include "engine/midi/ArpNoteListManager.h"

namespace Vto::StepAnimator
{

enum class NoteType
{
    none,
    mods, // only publishes its modulation values
    note,
    stutter,
    glide,
    freeplay, // lets the played keys through
    stutterAlternating
};

/** At 96 ticks a beat. */
int lengthTicksAt (float v);
int stutterTicksAt (float v);
std::string lengthName (int index);

struct StepEntry
{
    /** In the order of the step's parameters. */
    enum Kind : size_t
    {
        arpType,
        duration,
        length,
        noteType,
        stutterRate,
        transpose,
        velocity,
        firstQmod
    };

    StepEntry();
    explicit StepEntry (picojson::value const& state);
    picojson::value getState() const;

    /** For the kinds before the Q-mods. */
    static std::string getName (size_t kind);
    static std::string getDisplayText (size_t kind, float v);

    NoteType getNoteType() const;
    ArpNoteListManager::PlayOrder getPlayOrder() const;
    bool playsChord() const;
    bool shiftsChord() const; // from one repeat to the next
    int transposeSemitones() const;
    float qmodValue (size_t qmod) const { return firstQmod + qmod < values.size() ? values[firstQmod + qmod] : 0; }

    std::vector<float> values; // by kind
};

} // namespace Vto::StepAnimator
