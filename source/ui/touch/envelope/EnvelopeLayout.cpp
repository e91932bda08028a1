// Where the handles of the envelope editor stand. Each moves in a band that begins at the handle before it.
#include "ui/touch/envelope/Envelope.h"

using Type = EnvelopeType;

void TouchEnvelope::resized()
{
    if (getBounds().isEmpty())
        return;

    const auto width = handleWidth > 0 ? handleWidth : int (0.132f * float (getWidth()));
    const auto height = handleHeight > 0 ? handleHeight : int (0.162f * float (getHeight()));

    // A handle is longer in the directions in which it moves: its arrows need the room.
    handles.ForEach (
        [&] (auto& handle, Role::Index role)
        {
            if (envelopeHandles[role].twoAxes && (role != Role::attack || Is (Type::Pumper)))
            {
                handle.setSize (width, width);
                handle.image.GetImage()->diameter = handle.image.GetHighlightImage()->diameter = float (height);
            }
            else if (role == Role::sustain || role == Role::fade)
            {
                handle.setSize (height, width);
            }
            else
            {
                const auto divisor = Role::IsShape (role) ? shapeHandleDivisor : 1;
                handle.setSize (width / divisor, height / divisor);
            }
        });
    Layout();
}

void TouchEnvelope::Layout()
{
    pathDirty = true;
    if (getBounds().isEmpty())
        return;

    if (Is (Type::AD))
        LayoutAD();
    else if (Is (Type::Pitch))
        LayoutPitch();
    else if (Is (Type::Pumper))
        LayoutPumper();
    else
        LayoutStages();

    if (CanForceCurveShape (type))
        LayoutShapeHandles();
    repaint();
}

/** The sustain handle, shown or not, sets the margins above and below the curve. */
int TouchEnvelope::GetTop() const
{
    return style == Style::WithHeader ? GetHeaderHeight() - handles.sustain.getHeight() / 2 : 0;
}

juce::Rectangle<int> TouchEnvelope::GetDrawingArea() const
{
    return getLocalBounds()
        .reduced (handles.attack.getWidth() / 2, 0)
        .withTrimmedBottom (handles.sustain.getHeight() / 2);
}

/** The width of one stage's band. Neighbouring bands overlap by a handle. */
int TouchEnvelope::GetStageWidth() const
{
    const auto handle = handles.attack.getWidth();
    const auto shareAmong = [&] (int stages) { return (getWidth() + (stages - 1) * handle) / stages; };

    switch (type.Get())
    {
        case Type::AD: return shareAmong (2);
        case Type::AHDS: return shareAmong (4);
        case Type::ADSR:
        case Type::ADSFR: return getWidth() / 4 + handle / 2;
        case Type::DADDSR:
        case Type::DAHDSR: return shareAmong (6);
        default: return shareAmong (5);
    }
}

/** How far the decay handle stands below the sustain level, so that it never hides behind the handles before it. */
float TouchEnvelope::GetDecayHandleDrop() const
{
    const auto level = handles.sustain.value.Get(), decayHeight = float (handles.decay.getHeight());
    return level * decayHeight * (Has (Member::hold) ? 2.0f : 1.0f)
           - (Has (Member::decay1) ? decayHeight * (1 - level) : 0);
}

void TouchEnvelope::LayoutAD()
{
    auto& h = handles;
    const auto stage = GetStageWidth(), attackHeight = h.attack.getHeight(), sustainHeight = h.sustain.getHeight();
    h.attack.SetDragLimits ({ 0, GetTop() + (sustainHeight - attackHeight) / 2, stage, attackHeight });
    h.decay.SetDragLimits ({ decayFromEnd ? getWidth() - stage : h.attack.getX(),
                             getHeight() - attackHeight + (attackHeight - sustainHeight) / 2, stage, attackHeight });
}

// All that move along the time are as high as the attack handle.
void TouchEnvelope::LayoutStages()
{
    auto& h = handles;
    const auto stage = GetStageWidth(), attackHeight = h.attack.getHeight(), sustainHeight = h.sustain.getHeight();
    const auto top = GetTop(), levels = getHeight() - top, peakY = top + (sustainHeight - attackHeight) / 2;

    auto start = 0;
    const auto addStage = [&] (auto& handle, int y, int height)
    {
        handle.SetDragLimits ({ start, y, stage, height });
        start = handle.getX();
    };
    if (Has (Member::delay))
        addStage (h.delay, getHeight() - (attackHeight + sustainHeight) / 2, attackHeight);
    addStage (h.attack, peakY, attackHeight);
    if (Has (Member::hold))
        addStage (h.hold, peakY + attackHeight, attackHeight);
    if (Has (Member::decay1))
        addStage (h.decay1, top + attackHeight + (sustainHeight - h.decay1.getHeight()) / 2, levels - 2 * attackHeight);
    addStage (h.decay, h.decay.getY(), attackHeight);

    // The sustain handle stands in the middle of its plateau, and the decay handle's height follows its level.
    const auto decayX = h.decay.GetCentre().x;
    const auto plateau = Is (Type::ADSR) || Is (Type::ADSFR) ? stage : stage - h.decay.getWidth();
    const auto sustainX =
        Is (Type::AHDS) ? h.decay.getRight() : int (decayX + float (plateau / 2 - h.sustain.getWidth() / 2));
    h.sustain.SetDragLimits ({ sustainX, top, h.sustain.getWidth(), levels });
    h.decay.SetDragLimits (
        h.decay.valueArea.withY (int (h.sustain.GetCentre().y + GetDecayHandleDrop()) - attackHeight / 2));

    const auto plateauEnd = int (2 * h.sustain.GetCentre().x - decayX);
    h.release.SetDragLimits ({ plateauEnd - h.release.getWidth() / 2,
                               getHeight() - sustainHeight / 2 - attackHeight / 2, stage, attackHeight });
    fadeMapper.centre = h.sustain.value;
    h.fade.SetDragLimits ({ plateauEnd - h.fade.getWidth() / 2, top, h.fade.getWidth(), levels - attackHeight });
}

void TouchEnvelope::LayoutPitch()
{
    auto& h = handles;
    const auto band = getLocalBounds().withTop (GetTop()).withWidth (GetStageWidth());
    h.pitchLevel1.SetDragLimits (band.withWidth (h.pitchLevel1.getWidth()));
    h.pitchDelay.SetDragLimits (band);
    h.pitchAttack.SetDragLimits (band.withX (h.pitchDelay.getX()));
    h.pitchDecay.SetDragLimits (band.withX (h.pitchAttack.getX()));
    h.pitchRelease.SetDragLimits (band.withX (h.pitchDecay.getX() + band.getWidth() - h.pitchRelease.getWidth()));
}

void TouchEnvelope::LayoutPumper()
{
    auto& h = handles;
    EnvelopeDrawingUtils::PumperCycle longest;
    longest.releaseShape = h.releaseShape.value;
    const auto right = GetDrawingArea().getRight(), holdWidth = h.hold.getWidth(), holdHeight = h.hold.getHeight();

    h.attack.SetDragLimits ({ h.attack.getWidth() + int (longest.GetAttackLength (right)), getHeight() });

    // Above the attack handle, or below it where there is no room.
    const auto beside = int (h.attack.GetCentre().y - float (holdHeight) / 2), attackHeight = h.attack.getHeight();
    h.hold.SetDragLimits ({ h.attack.getX(), beside < attackHeight ? beside + attackHeight : beside - attackHeight,
                            holdWidth + int (longest.GetHoldLength (right)), holdHeight });

    // After a long dip the cycle runs on beyond the editor, where no finger could fetch the handle back.
    const auto reach = longest.GetVisibleRelease() * (float (holdWidth) + longest.GetReleaseLength (right));
    const auto start = h.hold.getX() + holdWidth / 2;
    h.release.SetDragLimits ({ start, holdHeight / 2, std::min (int (reach), getWidth() - start), holdHeight });
}

void TouchEnvelope::LayoutShapeHandles()
{
    auto& h = handles;
    const auto peak = h.attack.GetCentre().y, bottom = float (getHeight()) - float (h.sustain.getHeight()) / 2;
    const auto sustain = Has (Member::sustain) ? h.sustain.GetCentre().y : bottom;

    LayoutShapeHandle (h.attackShape, h.attack.valueArea.getX(), h.attack.getRight(), (peak + bottom) / 2);
    if (Is (Type::AD) && decayFromEnd)
        LayoutShapeHandle (h.decayShape, h.decay.getX(), h.decay.valueArea.getRight(), (peak + sustain) / 2);
    else
        LayoutShapeHandle (h.decayShape, h.decay.valueArea.getX(), h.decay.getRight(), (peak + sustain) / 2);
    if (Has (Member::release))
        LayoutShapeHandle (h.releaseShape, h.release.valueArea.getX(), h.release.getRight(), (sustain + bottom) / 2);
}

/** A shape handle slides between the two ends of its stage, kept off both, and so stays near the curve. */
void TouchEnvelope::LayoutShapeHandle (EnvelopeHandles::OneAxis& handle, int start, int end, float centreY)
{
    // The ends are the outer edges of the stage's own handles, which may be wider.
    const auto size = handle.getWidth(), slack = (handles.decay.getWidth() - size) / 2, span = end - start - 2 * slack;
    const auto power = IsPowerCurve (curveType);
    const auto inset = power ? (span - size) / 10 : span / 15;
    const auto width = power ? size + int (0.4f * float (span - size)) : span - 2 * inset;
    handle.SetDragLimits ({ start + slack + inset, int (centreY - float (handle.getHeight()) / 2),
                            std::max (width, size), handle.getHeight() });
}
