/*
 * Loads the description of an envelope from a page node, copies its look into an editor and keeps
 * the envelope's values in step with the elements of the plug-in. The data must be loaded first,
 * since the type decides which elements the binding asks for. Changes then run both ways:
 * PullValues copies elements into values, PushValue writes one value back, and the shared updating
 * flag stops either from setting off the other. Writing begins only with StartWriting.
 */
#include "ui/widgets/EnvelopeBinding.h"

namespace
{
// The suffix goes at the end of each key, so "OnPressed" reads "handleLineWidthOnPressed" and an
// empty suffix reads "handleLineWidth".
void LoadHandleLook (const Node& node, const std::string& suffix, EnvelopeCommonData::HandleLook& look)
{
    node.Read (("handleLineWidth" + suffix).c_str(), look.lineWidth);
    node.Read (("handleLineColour" + suffix).c_str(), look.line);
    node.Read (("handleFillColour" + suffix).c_str(), look.fill);
    node.Read (("handleTextColour" + suffix).c_str(), look.text);
}

int LimitSize (int pixels) { return juce::jlimit (0, 1000, pixels); }
} // namespace

void EnvelopeCommonData::Load (const Node& node)
{
    node.Read ("envelopeType", envelopeType);
    node.Read ("envelopeStyle", envelopeStyle);
    node.Read ("envelopeName", envelopeName);
    LoadLook (node);

    // The type must have been read by now. Each name stays at the index of its member, so names of
    // members that the type lacks remain empty and the others don't move up.
    for (size_t i = 0; i < envelopeMembers.size(); ++i)
        if (Has (envelopeType, envelopeMembers[i]))
            node.Read ((envelopeMembers[i].key + std::string ("Handle")).c_str(), handleNames[i]);

    LoadCurves (node);
}

void EnvelopeCommonData::LoadLook (const Node& node)
{
    node.Read ("backgroundColour", backgroundColour);
    node.Read ("scaleColour", scaleColour);
    node.Read ("lineColour", lineColour);
    node.Read ("fillColour", fillColour);
    node.Read ("highlightColour", highlightColour);
    node.Read ("lineWidth", lineWidth);
    node.Read ("handleWidth", handleWidth);
    node.Read ("handleHeight", handleHeight);
    node.Read ("handleShape", handleShape);
    LoadHandleLook (node, "", handle);
    LoadHandleLook (node, "OnPressed", pressedHandle);
    node.Read ("handleArrowLineColourOnPressed", arrowLineColour);
    node.Read ("handleArrowFillColourOnPressed", arrowFillColour);
}

void EnvelopeCommonData::LoadCurves (const Node& node)
{
    if (CanForceCurveShape (envelopeType))
    {
        node.Try ("forceHideShapeHandles", forceHideShapeHandles);
        node.Try ("forceCurveShape", forceCurveShape);
    }

    // The defaults depend on the type and are set before the Try calls, so that a value from the
    // node has the last word.
    decayAndReleaseCurvesLinked = DefaultDecayAndReleaseCurvesLinked (envelopeType);
    curveType = DefaultCurveType (envelopeType);
    node.Try ("decayAndReleaseCurvesLinked", decayAndReleaseCurvesLinked);
    node.Try ("curveType", curveType);
}

// Unlike handleNames, the result is packed: a position in it is not a member index once the type
// lacks an earlier member.
std::vector<juce::String> EnvelopeCommonData::GetHandleNames() const
{
    std::vector<juce::String> names;
    for (size_t i = 0; i < envelopeMembers.size(); ++i)
        if (Has (envelopeType, envelopeMembers[i]))
            names.push_back (handleNames[i]);
    return names;
}

// Sizes are limited here and not in Load, so the record keeps the numbers of the page: a lineWidth
// of -5 reaches the editor as 0, one of 5000 as 1000.
void EnvelopeCommonData::ApplyTo (TouchEnvelope& editor) const
{
    editor.backgroundColour = backgroundColour;
    editor.scaleColour = scaleColour;
    editor.lineColour = lineColour;
    editor.fillColour = fillColour;
    editor.highlightColour = highlightColour;
    editor.lineWidth = LimitSize (lineWidth);

    editor.SetHandleWidth (LimitSize (handleWidth));
    editor.SetHandleHeight (LimitSize (handleHeight));
    editor.SetHandleShape (handleShape);
    editor.SetHandleLineWidth (LimitSize (handle.lineWidth));
    editor.SetHandleLineColour (handle.line);
    editor.SetHandleFillColour (handle.fill);
    editor.SetHandleTextColour (handle.text);
    editor.SetHandleLineWidthOnPressed (LimitSize (pressedHandle.lineWidth));
    editor.SetHandleLineColourOnPressed (pressedHandle.line);
    editor.SetHandleFillColourOnPressed (pressedHandle.fill);
    editor.SetHandleTextColourOnPressed (pressedHandle.text);
    editor.SetHandleArrowLineColourOnPressed (arrowLineColour);
    editor.SetHandleArrowFillColourOnPressed (arrowFillColour);

    editor.SetForceHideShapeHandles (forceHideShapeHandles);
    editor.SetForceCurveShape (juce::jlimit (-1.0f, 2.0f, forceCurveShape));
    editor.SetDecayAndReleaseCurvesLinked (decayAndReleaseCurvesLinked);
    editor.SetCurveType (curveType);
}

EnvelopeBinding::EnvelopeBinding (const EnvelopeCommonData& data, const WidgetContext& context)
{
    // Every slot is filled, with an empty handle where the type lacks the member, because
    // PullValues dereferences all of them without a check.
    for (size_t i = 0; i < elements.size(); ++i)
        elements[i].emplace (Has (data.envelopeType, envelopeMembers[i]) ? context.GetElement (data.handleNames[i])
                                                                         : ElementHandle(),
                             [this] (int) { PullValues(); });
    PullValues();
}

// The pull comes before the connections, so it replaces what the editor made of the values without
// writing anything back. The current position is left out and is only ever read.
void EnvelopeBinding::StartWriting()
{
    PullValues();
    for (size_t i = 0; i < values.size(); ++i)
        if (i != EnvelopeMember::currentPosition)
            values[i].Connect (*this, [this, i] { PushValue (i); });
}

void EnvelopeBinding::TakeGestures (TouchEnvelope& editor, EnvelopeHandleRole::Index handle)
{
    editor.handleDragging[handle].Connect (*this,
                                           [this, &role = envelopeHandles[handle]] (bool dragging)
                                           {
                                               SetGestureActive (role.x, dragging);
                                               SetGestureActive (role.y, dragging);
                                           });
}

// One changed element makes all values be read again. decayFromEnd is a switch, so 0.3 becomes 1
// there, while the other members are limited to the unit range.
void EnvelopeBinding::PullValues()
{
    if (updating)
        return;

    const juce::ScopedValueSetter<bool> guard (updating, true);
    for (size_t i = 0; i < values.size(); ++i)
    {
        const auto value = (*elements[i])->GetValue();
        values[i].Set (i == EnvelopeMember::decayFromEnd ? float (value != 0) : LimitToUnit (value));
    }
}

void EnvelopeBinding::PushValue (size_t member)
{
    if (updating)
        return;

    const juce::ScopedValueSetter<bool> guard (updating, true);
    auto& element = **elements[member];
    // During a drag the handle has already opened the gesture on this element. Otherwise the
    // single write gets a gesture of its own.
    if (gestureActive[member])
        element.SetValue (values[member].Get());
    else
        WriteInGesture (element, values[member].Get());
}

void EnvelopeBinding::SetGestureActive (EnvelopeMember::Index member, bool active)
{
    // A handle may lack an axis, so none is ruled out before it can serve as an index. The
    // exchange passes on only real changes: a second false in a row does nothing.
    if (member != EnvelopeMember::none && std::exchange (gestureActive[member], active) != active)
        (*elements[member])->SetGestureActive (active);
}
