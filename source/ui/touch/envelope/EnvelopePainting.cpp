// The picture of the envelope editor: a line through its handles, a scale and a header.
#include "ui/touch/envelope/Envelope.h"

using Type = EnvelopeType;

namespace
{
constexpr float markerSize = 10;
}

const juce::Path& TouchEnvelope::GetPath()
{
    if (! std::exchange (pathDirty, false))
        return path;

    path.clear();
    highlight = {};
    if (Is (Type::AD))
        BuildADPath();
    else if (Is (Type::Pitch))
        BuildPitchPath();
    else if (Is (Type::Pumper))
        BuildPumperPath();
    else
        BuildStagesPath();
    return path;
}

void TouchEnvelope::AddCurve (juce::Point<float> end, const EnvelopeHandles::OneAxis& shapeHandle)
{
    const auto forced = forceHideShapeHandles && forceCurveShape >= 0 && forceCurveShape <= 1 && ! Is (Type::AD);
    AddCurveSegment (path, curveType, end, forced ? forceCurveShape : shapeHandle.value.Get());
}

void TouchEnvelope::Highlight (bool pressed, float from, float to)
{
    if (pressed && highlight.isEmpty())
        highlight = { int (from), int (to) };
}

void TouchEnvelope::BuildADPath()
{
    const auto& h = handles;
    const auto area = GetDrawingArea().toFloat();
    const auto peak = h.attack.GetCentre(), decay = h.decay.GetCentre();

    path.startNewSubPath (area.getBottomLeft());
    AddCurve (peak, h.attackShape);
    if (decayFromEnd)
        path.lineTo (decay.x, peak.y);
    AddCurve (decayFromEnd ? decay.withX (area.getRight()) : decay, h.decayShape);

    Highlight (h.attack.isPressed || h.attackShape.isPressed, area.getX(), peak.x);
    Highlight (h.decay.isPressed || h.decayShape.isPressed, peak.x, area.getRight());
}

void TouchEnvelope::BuildStagesPath()
{
    const auto& h = handles;
    const auto area = GetDrawingArea().toFloat();
    const auto row = float (h.attack.getHeight());
    const auto peak = h.attack.GetCentre(), sustain = h.sustain.GetCentre();
    const auto holdEnd = Has (Member::hold) ? peak.withX (h.hold.GetCentre().x) : peak;
    const auto decayEnd = sustain.withX (h.decay.GetCentre().x);
    auto plateauEnd = sustain.withX (Has (Member::release) ? 2 * std::trunc (sustain.x) - decayEnd.x : area.getRight());

    if (Has (Member::fade))
    {
        // The fade handle travels one row less than the level that it stands for.
        const auto fade = h.fade.value.Get(), level = h.sustain.value.Get();
        plateauEnd.y = h.fade.GetCentre().y - row * ((2 * fade - 1) * (fade < 0.5f ? level : 1 - level) + level - 1);
    }

    path.startNewSubPath (area.getBottomLeft());
    if (Has (Member::delay))
        path.lineTo (h.delay.GetCentre());
    AddCurve (peak, h.attackShape);
    if (Has (Member::hold))
        path.lineTo (holdEnd);
    if (Has (Member::decay1))
        AddCurve (h.decay1.GetCentre().translated (0, row * (1 - 2 * h.decay1.value.Get().y)), h.decay1Shape);
    AddCurve (decayEnd, h.decayShape);
    path.lineTo (plateauEnd);
    if (Has (Member::release))
        AddCurve (h.release.GetCentre(), h.releaseShape);

    if (Has (Member::delay))
        return;
    Highlight (h.attack.isPressed || h.attackShape.isPressed, area.getX(), peak.x);
    Highlight (h.hold.isPressed, peak.x, holdEnd.x);
    Highlight (h.decay.isPressed || h.decayShape.isPressed, holdEnd.x, decayEnd.x);
    Highlight (h.sustain.isPressed || h.fade.isPressed, decayEnd.x, plateauEnd.x);
    Highlight (h.release.isPressed || h.releaseShape.isPressed, plateauEnd.x, area.getRight());
}

void TouchEnvelope::BuildPitchPath()
{
    const auto& h = handles;
    const auto start = h.pitchLevel1.GetCentre(), delay = h.pitchDelay.GetCentre(), attack = h.pitchAttack.GetCentre(),
               decay = h.pitchDecay.GetCentre(), release = h.pitchRelease.GetCentre();
    const auto plateauEnd = decay.translated (float (GetStageWidth() - h.pitchRelease.getWidth()), 0);

    path.startNewSubPath (start);
    for (const auto point : { delay, attack, decay, plateauEnd, release })
        path.lineTo (point);

    Highlight (h.pitchLevel1.isPressed, start.x, delay.x);
    Highlight (h.pitchDelay.isPressed, start.x, attack.x);
    Highlight (h.pitchAttack.isPressed, delay.x, decay.x);
    Highlight (h.pitchDecay.isPressed, attack.x, plateauEnd.x);
    Highlight (h.pitchRelease.isPressed, plateauEnd.x, release.x);
}

void TouchEnvelope::BuildPumperPath()
{
    const auto& h = handles;
    const auto dip = h.attack.value.Get();
    const EnvelopeDrawingUtils::PumperCycle cycle { dip.x, dip.y, h.hold.value, h.release.value, h.releaseShape.value };
    path = cycle.MakePath (GetDrawingArea().withTrimmedTop (h.attack.getHeight() / 2));
}

/** Closed along the bottom or, for a pitch that goes both ways, along the middle. */
juce::Path TouchEnvelope::MakeFillPath() const
{
    const auto area = GetDrawingArea().toFloat();
    const auto base = Is (Type::Pitch) ? float (GetTop() + getHeight()) / 2 : area.getBottom();

    auto closed = path;
    closed.lineTo (Is (Type::Pitch) ? path.getCurrentPosition().x : area.getRight(), base);
    closed.lineTo (area.getX(), base);
    closed.closeSubPath();
    return closed;
}

void TouchEnvelope::PaintBackground (juce::Graphics& g)
{
    g.fillAll (backgroundColour);
    const auto& line = GetPath();

    if (! fillColour.isTransparent())
    {
        g.setColour (fillColour);
        g.fillPath (MakeFillPath());
    }

    if (! highlightColour.isTransparent() && ! highlight.isEmpty())
    {
        const juce::Graphics::ScopedSaveState state (g);
        g.reduceClipRegion (highlight.getStart(), 0, highlight.getLength(), GetDrawingArea().getBottom());
        g.setColour (highlightColour);
        g.fillPath (MakeFillPath());
    }

    // Mitred, the sharp peak of a short attack would throw a spike far beyond its level.
    g.setColour (lineColour);
    g.strokePath (line, juce::PathStrokeType (float (lineWidth), juce::PathStrokeType::curved));

    if (Is (Type::Pumper))
        PaintPumperMarker (g);
    PaintScale (g);
    if (style == Style::WithHeader)
        PaintHeader (g);
}

float TouchEnvelope::GetPumperMarkerX (float position) const
{
    return (float (getWidth()) * position + float (GetDrawingArea().getX()))
           / EnvelopeDrawingUtils::PumperCycle::widthInReleases;
}

void TouchEnvelope::RepaintPumperMarker (float position)
{
    const auto x = GetPumperMarkerX (juce::jlimit (0.0f, 2.0f, position));
    repaint (int (x - markerSize), 0, int (2 * markerSize), getHeight());
}

void TouchEnvelope::PaintPumperMarker (juce::Graphics& g) const
{
    const auto x = GetPumperMarkerX (currentPosition);
    for (juce::PathFlatteningIterator segment (path); segment.next();)
        if (segment.x2 > x)
            return g.fillEllipse (
                juce::Rectangle (markerSize, markerSize).withCentre ({ x, (segment.y1 + segment.y2) / 2 }));
}

void TouchEnvelope::PaintScale (juce::Graphics& g) const
{
    constexpr int halfSteps = 30;
    const auto top = style == Style::WithHeader ? GetHeaderHeight() : handles.sustain.getHeight() / 2;
    const auto height = GetDrawingArea().getBottom() - top, margin = getWidth() * 3 / 100;

    g.setColour (scaleColour);
    for (int step = 0; step <= halfSteps; step += fineScale ? 1 : 2)
    {
        const auto y = top + height * step / halfSteps, length = getWidth() / (step % 2 == 0 ? 100 : 200);
        g.fillRect (margin, y, length, 2);
        g.fillRect (getWidth() - margin - length, y, length, 2);
    }
}

void TouchEnvelope::PaintHeader (juce::Graphics& g) const
{
    const auto margin = getWidth() * 3 / 100;
    g.setColour (TouchColours::EnvelopeColour1);
    g.setFont (FontsCache::GetDefaultFont (FontStyle::semiBold, 30.420061f));
    g.drawText (getName(), margin, getHeight() * 9 / 100, getWidth() - 2 * margin, getHeight() / 20,
                juce::Justification::left);
}
