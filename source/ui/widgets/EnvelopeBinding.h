#pragma once

// What the envelope on a page and its full-screen overlay share.

#include "ui/touch/envelope/Envelope.h"
#include "ui/widgets/Widget.h"

/** The type and the look of an envelope, and the names of its elements. */
struct EnvelopeCommonData
{
    struct HandleLook
    {
        int lineWidth = 3;
        juce::Colour line, fill, text;
    };

    juce::String envelopeName;
    EnvelopeType envelopeType = EnvelopeType::AD;
    TouchEnvelope::Style envelopeStyle = TouchEnvelope::Style::WithHeader;
    std::array<juce::String, EnvelopeMember::count> handleNames; // read only where the type has the member

    juce::Colour backgroundColour, scaleColour, lineColour, fillColour, highlightColour;
    int lineWidth = 3, handleWidth = 15, handleHeight = 10;
    TouchEnvelope::HandleShape handleShape = TouchEnvelope::HandleShape::Circle;
    HandleLook handle, pressedHandle;
    juce::Colour arrowLineColour, arrowFillColour;

    bool forceHideShapeHandles = false, decayAndReleaseCurvesLinked = false;
    float forceCurveShape = 0.5f;
    TouchEnvelope::CurveType curveType = TouchEnvelope::CurveType::Quadratic;

    void Load (const Node&);
    std::vector<juce::String> GetHandleNames() const;
    void ApplyTo (TouchEnvelope&) const;

private:
    void LoadLook (const Node&);
    void LoadCurves (const Node&);
};

/** The record of "Envelope" and, with actions, of "EnvelopeOverlay". */
template <class Base>
struct EnvelopeData : Base
{
    EnvelopeCommonData envelope;

    void Load (const Node& node)
    {
        node.RequireVersion (1);
        if constexpr (std::is_same_v<Base, TouchOverlayData>)
            node.Read ("actions", this->actions);
        envelope.Load (node);
    }

    std::vector<juce::String> GetHandleNames() const override { return envelope.GetHandleNames(); }
};

/** Keeps the values of an envelope equal to their elements, which run from 0 to 1. A missing element reads as 0. */
class EnvelopeBinding : public TypedSignalListener<void>
{
public:
    EnvelopeBinding (const EnvelopeCommonData&, const WidgetContext&);

    /** From now on a change of a value goes to its element. Call it last, when the editor has taken the values:
        else opening a page would write their roundings into the plug-in. */
    void StartWriting();

    /** Dragging that handle is a gesture on its elements. Any other change is a gesture by itself. */
    void TakeGestures (TouchEnvelope&, EnvelopeHandleRole::Index);

    bool IsEnabled (EnvelopeMember::Index member) const { return (*elements[member])->IsEnabled(); }

    EnvelopeValues values;

private:
    void PullValues();
    void PushValue (size_t member);
    void SetGestureActive (EnvelopeMember::Index, bool active);

    std::array<std::optional<Binding<>>, EnvelopeMember::count> elements;
    std::array<bool, EnvelopeMember::count> gestureActive {};
    bool updating = false; // neither direction echoes the other
};
