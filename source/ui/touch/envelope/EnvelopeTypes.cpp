#include "ui/touch/envelope/EnvelopeTypes.h"

namespace
{
using Type = EnvelopeType;
using Member = EnvelopeMember;

constexpr auto delayed = Only ({ Type::DADDSR, Type::DADSR, Type::DAHDSR });
constexpr auto shaped = AllBut ({ Type::ADSFR, Type::Pitch, Type::Pumper });
constexpr auto pitch = Only ({ Type::Pitch }), pumper = Only ({ Type::Pumper }), twoDecays = Only ({ Type::DADDSR });
constexpr auto powerCurves = Only ({ Type::DADSR, Type::DAHDSR });
} // namespace

const std::array<EnvelopeMember, Member::count> envelopeMembers { {
    { "delay", "Delay", 0, delayed },
    { "attack", "Attack", 0, AllBut ({ Type::Pitch }) },
    { "hold", "Hold", 0, Only ({ Type::AHDS, Type::AHDSR, Type::DAHDSR, Type::Pumper }) },
    { "decay1", "Decay1", 0, twoDecays },
    { "level1", "Level1", 1, twoDecays },
    { "decay", "Decay", 6 / 127.0f, AllBut ({ Type::Pitch, Type::Pumper }) },
    { "sustain", "Sustain", 1, AllBut ({ Type::AD, Type::Pitch, Type::Pumper }) },
    { "fade", "Fade", 0, Only ({ Type::ADSFR }) },
    { "release", "Release", 0, AllBut ({ Type::AD, Type::AHDS, Type::Pitch }) },
    { "decayFromEnd", "DecayFromEnd", 1, Only ({ Type::AD }) },
    { "pitchEnvelopeLevel1", "PitchEnvelopeLevel1", 64 / 127.0f, pitch },
    { "pitchEnvelopeDelay", "PitchEnvelopeDelay", 1, pitch },
    { "pitchEnvelopeLevel2", "PitchEnvelopeLevel2", 64 / 127.0f, pitch },
    { "pitchEnvelopeAttack", "PitchEnvelopeAttack", 1, pitch },
    { "pitchEnvelopeLevel3", "PitchEnvelopeLevel3", 64 / 127.0f, pitch },
    { "pitchEnvelopeDecay", "PitchEnvelopeDecay", 1, pitch },
    { "pitchEnvelopeSustain", "PitchEnvelopeSustain", 64 / 127.0f, pitch },
    { "pitchEnvelopeRelease", "PitchEnvelopeRelease", 1, pitch },
    { "pitchEnvelopeLevel5", "PitchEnvelopeLevel5", 64 / 127.0f, pitch },
    { "attackShape", "AttackShape", 0, shaped },
    { "decay1Shape", "Decay1Shape", 0, twoDecays },
    { "decayShape", "DecayShape", 0, shaped },
    { "releaseShape", "ReleaseShape", 0, AllBut ({ Type::AD, Type::AHDS, Type::ADSFR, Type::Pitch }) },
    { "currentPosition", "CurrentPosition", 0, pumper },
    { "depth", "Depth", 0, pumper },
} };

const std::array<EnvelopeHandleRole, EnvelopeHandleRole::count> envelopeHandles { {
    { "De", false, Member::delay, Member::none },
    { "A", true, Member::attack, Member::depth },
    { "H", false, Member::hold, Member::none },
    { "D1", true, Member::decay1, Member::level1 },
    { "D", false, Member::decay, Member::none },
    { "S", false, Member::none, Member::sustain },
    { "F", false, Member::none, Member::fade },
    { "R", false, Member::release, Member::none },
    { "", false, Member::attackShape, Member::none },
    { "S", false, Member::none, Member::decay1Shape },
    { "", false, Member::decayShape, Member::none },
    { "", false, Member::releaseShape, Member::none },
    { "L", true, Member::none, Member::pitchLevel1 },
    { "D2", true, Member::pitchDelay, Member::pitchLevel2 },
    { "A3", true, Member::pitchAttack, Member::pitchLevel3 },
    { "DS", true, Member::pitchDecay, Member::pitchSustain },
    { "R5", true, Member::pitchRelease, Member::pitchLevel5 },
} };

EnvelopeValues::EnvelopeValues()
{
    for (size_t index = 0; index < size(); ++index)
        (*this)[index].Set (envelopeMembers[index].initial);
}

bool CanForceCurveShape (EnvelopeType type) { return IsAmong (type, shaped & ~twoDecays); }
bool DefaultDecayAndReleaseCurvesLinked (EnvelopeType type) { return IsAmong (type, powerCurves); }

EnvelopeDrawingUtils::CurveType DefaultCurveType (EnvelopeType type)
{
    using EnvelopeDrawingUtils::CurveType;
    if (IsAmong (type, powerCurves))
        return CurveType::VortoPowerAttack;
    return type == Type::DADDSR ? CurveType::Exponential : CurveType::Quadratic;
}
