/*
 * Supplies the handles that an envelope editor lets a finger drag. TouchEnvelopeHandle adds a
 * labelled image, arrows and a press state to a draggable base with one or two axes, and
 * EnvelopeHandles owns one handle per role and visits them in the order of the roles. The mapper
 * classes turn a value into a position and back. A handle needs its size before SetDragLimits, and
 * isAnyDrawnAt before it is hit-tested.
 */
#pragma once

#include "ui/touch/Handles.h"
#include "ui/touch/Images.h"
#include "ui/touch/envelope/EnvelopeTypes.h"

/** Puts the value 0.5 at `centre`, with a straight stretch on either side. */
class RecentreHandleValueMapper : public HandleValueMapper
{
public:
    float ValueToPosition (float t, float lower, float upper) override
    {
        /* With the centre at 0.7 between 0 and 1, the value 0.25 goes to 0.35 and 0.75 to 0.85. */
        return t < 0.5f ? lower + (centre - lower) * 2 * t : centre + (upper - centre) * 2 * (t - 0.5f);
    }

    float PositionToValue (float p, float lower, float upper) override
    {
        /* The tests for equal bounds avoid a division by zero when the centre lies on an end and
           one stretch has no length. */
        if (p < centre)
            return centre == lower ? 0 : 0.5f * (p - lower) / (centre - lower);
        return upper == centre ? 0.5f : 0.5f + 0.5f * (p - centre) / (upper - centre);
    }

    /* Follows the sustain value in LayoutStages, and has to be set before the drag limits that
       place the handle. */
    float centre = 0.5f;
};

class InvertingHandleValueMapper : public HandleValueMapper
{
public:
    float ValueToPosition (float t, float, float) override { return 1 - t; }
    float PositionToValue (float p, float, float) override { return 1 - p; }
};

class SquareHandleValueMapper : public HandleValueMapper
{
public:
    float ValueToPosition (float t, float, float) override { return t * t; }
    /* A position below 0 counts as 0, since the root of a negative number is NaN. */
    float PositionToValue (float p, float, float) override { return std::sqrt (std::max (p, 0.0f)); }
};

/** The handle stands at the gain that is left at the bottom of the dip. */
class PumperDepthHandleValueMapper : public HandleValueMapper
{
public:
    /* The same square as the lowest gain in PumperCycle::MakePath: depth 0.5 leaves 0.25, and
       depth 0 leaves full gain. */
    float ValueToPosition (float t, float, float) override { return (1 - t) * (1 - t); }
    float PositionToValue (float p, float, float) override { return 1 - std::sqrt (std::max (p, 0.0f)); }
};

/** A labelled breakpoint. Under a finger it shows arrows in the directions in which it can still move. */
template <class Base>
class TouchEnvelopeHandle : public Base
{
public:
    template <class... BaseArguments>
    TouchEnvelopeHandle (const juce::String& label, float labelHeight, BaseArguments... arguments)
        : Base (arguments...), image (label, new TouchEnvelopeHandleImageComponent (label, labelHeight),
                                      new TouchEnvelopeHandleHighlightImageComponent (label, labelHeight))
    {
        this->setName (label);
        this->setWantsKeyboardFocus (false);
        this->setMouseClickGrabsKeyboardFocus (false);
        this->addAndMakeVisible (image);
        /* Touches pass through the image to the handle, which does the dragging. */
        image.setInterceptsMouseClicks (false, false);
    }

    /** The band in which it moves, and which stands for its value. */
    void SetDragLimits (juce::Rectangle<int> band)
    {
        this->SetValueArea (band);
        /* The limits are for the left and top edges, so the handle's own size is taken off: 20
           pixels wide in a band from 0 to 100, it moves from 0 to 80. */
        this->SetDragRange (band.getX(), band.getRight() - this->getWidth(), band.getY(),
                            band.getBottom() - this->getHeight());
        UpdatePositionFromValue();
    }

    juce::Point<float> GetCentre() const { return this->getBounds().toFloat().getCentre(); }

    void UpdatePositionFromValue() override
    {
        /* Before the first layout there is no band to place the handle in, though its value may
           already change. */
        if (this->valueArea != juce::Rectangle<int>())
            Base::UpdatePositionFromValue();
        UpdateArrows();
    }

    void OnTouchDown (const juce::MouseEvent& event) override
    {
        SetPressed (true);
        Base::OnTouchDown (event);
    }

    void OnTouchUp (const juce::MouseEvent& event) override
    {
        SetPressed (false);
        Base::OnTouchUp (event);
    }

    void resized() override { image.setBounds (this->getLocalBounds()); }

    /** In the parent's coordinates. */
    bool IsDrawnAt (juce::Point<int> place) const
    {
        /* The image fills the handle, so taking off the handle's position gives the image's own
           coordinates. */
        return this->isVisible() && image.GetImage()->IsDrawnAt (place - this->getPosition());
    }

    /** The room for the arrows may reach over a neighbour, which is what the finger means there. */
    bool hitTest (int x, int y) override
    {
        const auto place = this->getPosition() + juce::Point (x, y);
        /* False lets the touch go on to what lies behind. The handle gives up a point where just
           another one is drawn, and keeps the empty room around its own face. */
        return IsDrawnAt (place) || ! isAnyDrawnAt (place);
    }

    /* Must be set before the first hit test, as calling an empty function throws. */
    std::function<bool (juce::Point<int>)> isAnyDrawnAt;

    ConstProperty<bool> isPressed { false };
    HandleImage image;

private:
    void SetPressed (bool down)
    {
        image.SetPressed (down);
        isPressed.Set (down);
    }

    void UpdateArrows()
    {
        /* A band just as high as the handle makes the tops and bottoms equal, so a handle that
           moves sideways shows no arrow up or down. */
        const auto band = this->valueArea;
        image.SetLeftArrowVisible (this->getX() != band.getX());
        image.SetRightArrowVisible (this->getRight() != band.getRight());
        image.SetUpArrowVisible (this->getY() != band.getY());
        image.SetDownArrowVisible (this->getBottom() != band.getBottom());
    }
};

/** All handles of an envelope, whichever of them its type shows. */
class EnvelopeHandles
{
public:
    using Role = EnvelopeHandleRole;
    using OneAxis = TouchEnvelopeHandle<TouchDraggableHandle>;
    using TwoAxes = TouchEnvelopeHandle<TouchDraggableXYHandle>;

    /* The decay label is chosen once, here; a later change of type does not alter it. */
    EnvelopeHandles (EnvelopeType type, float labelFontHeight)
        : decayLabel (type == EnvelopeType::DADDSR ? "D2" : envelopeHandles[Role::decay].label),
          labelHeight (labelFontHeight)
    {
    }

    /** Calls `visit (handle, index)` in the order of `EnvelopeHandleRole::Index`. */
    template <class Visitor>
    void ForEach (Visitor visit)
    {
        size_t index = 0;
        /* The comma fold runs from left to right, so the list below has to keep the order of the
           roles, or a visitor gets the wrong index. */
        const auto visitAll = [&] (auto&... handle) { (visit (handle, Role::Index (index++)), ...); };
        visitAll (delay, attack, hold, decay1, decay, sustain, fade, release, attackShape, decay1Shape, decayShape,
                  releaseShape, pitchLevel1, pitchDelay, pitchAttack, pitchDecay, pitchRelease);
    }

private:
    OneAxis MakeOneAxis (Role::Index index) const
    {
        const auto& role = envelopeHandles[index];
        /* Built in place from the braces, so no handle is copied. The mapper starts as null;
           ConfigureHandles sets those that are needed. */
        return { index == Role::decay ? decayLabel : role.label, labelHeight,
                 role.x != EnvelopeMember::none ? OneAxis::Horizontal : OneAxis::Vertical, OneAxis::Normal, nullptr };
    }

    TwoAxes MakeTwoAxes (Role::Index index) const
    {
        return { envelopeHandles[index].label, labelHeight, TwoAxes::Normal, TwoAxes::Normal, nullptr, nullptr };
    }

    /* Declared ahead of the handles, whose initialisers read both: members are initialised in the
       order of their declaration. */
    const char* decayLabel;
    float labelHeight;

public:
    /* The order among the handles is free here, as ForEach has its own list. */
    OneAxis delay = MakeOneAxis (Role::delay), hold = MakeOneAxis (Role::hold), decay = MakeOneAxis (Role::decay),
            sustain = MakeOneAxis (Role::sustain), fade = MakeOneAxis (Role::fade),
            release = MakeOneAxis (Role::release);
    OneAxis attackShape = MakeOneAxis (Role::attackShape), decay1Shape = MakeOneAxis (Role::decay1Shape),
            decayShape = MakeOneAxis (Role::decayShape), releaseShape = MakeOneAxis (Role::releaseShape);
    TwoAxes attack = MakeTwoAxes (Role::attack), decay1 = MakeTwoAxes (Role::decay1);
    TwoAxes pitchLevel1 = MakeTwoAxes (Role::pitchLevel1), pitchDelay = MakeTwoAxes (Role::pitchDelay),
            pitchAttack = MakeTwoAxes (Role::pitchAttack), pitchDecay = MakeTwoAxes (Role::pitchDecay),
            pitchRelease = MakeTwoAxes (Role::pitchRelease);
};
