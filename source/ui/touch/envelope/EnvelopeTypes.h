#pragma once

// What depends on the type of an envelope alone: its values, its handles and its curves.

#include "wrapper/threading/Signals.h"

#include <array>

enum class EnvelopeType
{
    AD,
    AHDS,
    AHDSR,
    ADSR,
    ADSFR,
    Pitch,
    DADDSR,
    DADSR,
    DAHDSR,
    Pumper
};

inline auto Names (EnvelopeType)
{
    return std::array { "AD", "AHDS", "AHDSR", "ADSR", "ADSFR", "Pitch", "DADDSR", "DADSR", "DAHDSR", "Pumper" };
}

namespace EnvelopeDrawingUtils
{
enum class CurveType
{
    Quadratic,
    Exponential,
    VortoPowerAttack,
    VortoPowerDecay
};

inline auto Names (CurveType)
{
    return std::array { "Quadratic", "Exponential", "VortoPowerAttack", "VortoPowerDecay" };
}

inline bool IsPowerCurve (CurveType type)
{
    return type == CurveType::VortoPowerAttack || type == CurveType::VortoPowerDecay;
}
} // namespace EnvelopeDrawingUtils

/** A set of types, a bit for each. */
constexpr unsigned Only (std::initializer_list<EnvelopeType> types)
{
    unsigned set = 0;
    for (const auto type : types)
        set |= 1u << unsigned (type);
    return set;
}

constexpr unsigned AllBut (std::initializer_list<EnvelopeType> types) { return ~Only (types); }
constexpr bool IsAmong (EnvelopeType type, unsigned set) { return (set >> unsigned (type) & 1) != 0; }

/** One of the values of an envelope. */
struct EnvelopeMember
{
    /** The order of `envelopeMembers` and of `EnvelopeValues`. */
    enum Index : size_t
    {
        delay,
        attack,
        hold,
        decay1,
        level1,
        decay,
        sustain,
        fade,
        release,
        decayFromEnd,
        pitchLevel1,
        pitchDelay,
        pitchLevel2,
        pitchAttack,
        pitchLevel3,
        pitchDecay,
        pitchSustain,
        pitchRelease,
        pitchLevel5,
        attackShape,
        decay1Shape,
        decayShape,
        releaseShape,
        currentPosition,
        depth,
        count,
        none = count
    };

    const char* key;     // in a page file, followed by "Handle"
    const char* element; // the default handle name
    float initial;
    unsigned types; // those that have it
};

extern const std::array<EnvelopeMember, EnvelopeMember::count> envelopeMembers;

inline bool Has (EnvelopeType type, const EnvelopeMember& member) { return IsAmong (type, member.types); }
inline bool Has (EnvelopeType type, EnvelopeMember::Index member) { return Has (type, envelopeMembers[member]); }

/** All values of an envelope, each from 0 to 1. `decayFromEnd` counts as true when it is not 0. */
struct EnvelopeValues : std::array<ConstProperty<float>, EnvelopeMember::count>
{
    EnvelopeValues();
};

/** One of the handles of the envelope editor. */
struct EnvelopeHandleRole
{
    /** The order of `envelopeHandles` and of the editor's signals. */
    enum Index : size_t
    {
        delay,
        attack,
        hold,
        decay1,
        decay,
        sustain,
        fade,
        release,
        attackShape,
        decay1Shape,
        decayShape,
        releaseShape,
        pitchLevel1,
        pitchDelay,
        pitchAttack,
        pitchDecay,
        pitchRelease,
        count,
        none = count
    };

    static constexpr bool IsShape (size_t index) { return index >= attackShape && index <= releaseShape; }

    const char* label;
    bool twoAxes;
    EnvelopeMember::Index x, y; // the values that it edits by moving sideways and up; either may be `none`
};

extern const std::array<EnvelopeHandleRole, EnvelopeHandleRole::count> envelopeHandles;

/** These are also the types that show shape handles. */
bool CanForceCurveShape (EnvelopeType);
EnvelopeDrawingUtils::CurveType DefaultCurveType (EnvelopeType);
bool DefaultDecayAndReleaseCurvesLinked (EnvelopeType);
