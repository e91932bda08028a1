/*
 * Sets up the draggable handles of an envelope editor, ties them to the values they edit and sets
 * their look. ConnectValues links values both ways, while ConnectConnectors just sends the user's
 * edits out. A new value leads to Layout, which places the handles again and marks the path for
 * rebuilding. A change of type, curve type or visibility goes through ConfigureHandles, which
 * picks the visible handles and their mappers before resized sizes them and lays them out.
 */
#include "ui/touch/envelope/Envelope.h"

#include "ui/touch/envelope/EnvelopeConnectors.h"

namespace
{
// Overloads, so that the constructor's generic lambda can set the step on both kinds of handle.
void SetStep (EnvelopeHandles::OneAxis& handle, float step) { handle.step = step; }
void SetStep (EnvelopeHandles::TwoAxes& handle, float step) { handle.step = { step, step }; }
} // namespace

TouchEnvelope::TouchEnvelope (EnvelopeType initialType, Style headerStyle, const juce::String& name, float valueStep,
                              float labelFontHeight)
    : type (initialType), style (headerStyle), curvesLinked (DefaultDecayAndReleaseCurvesLinked (initialType)),
      curveType (DefaultCurveType (initialType)), handles (initialType, labelFontHeight)
{
    setName (name);
    handles.ForEach (
        [&] (auto& handle, Role::Index role)
        {
            SetStep (handle, valueStep);
            handle.isAnyDrawnAt = [this] (juce::Point<int> place) { return IsAnyHandleDrawnAt (place); };
            // A child added this way stays invisible until ConfigureHandles, at the end of the
            // constructor, decides by type.
            addChildComponent (handle, Role::IsShape (role) ? 0 : -1); // the breakpoints lie in front
            // One value moves more than its own handle, as later bands start at earlier handles,
            // so the whole layout is done again.
            handle.value.Connect (&TouchEnvelope::Layout, this);
            // The linked role is looked up when the signal fires, so relinking the curves takes
            // effect here at once, unlike the value links, which ConnectValues fixes.
            handle.gestureActive.Connect (*this, [this, role] (bool active)
                                          { handleDragging[GetLinkedRole (role)].Set (active); });
            handle.isPressed.Connect (*this,
                                      [this, role] (bool pressed)
                                      {
                                          // A press changes no value, so the path has to be marked
                                          // dirty and repainted from here.
                                          Layout();
                                          if (pressed)
                                              handlePressed[GetLinkedRole (role)].Emit();
                                      });
        });

    decayFromEnd.Connect (&TouchEnvelope::ConfigureHandles, this);
    // The old place is needed as well, to wipe the marker from where it was.
    currentPosition.ConnectOldNew (*this,
                                   [this] (float before, float now)
                                   {
                                       RepaintPumperMarker (before);
                                       RepaintPumperMarker (now);
                                   });
    ConfigureHandles();
}

void TouchEnvelope::SetType (EnvelopeType newType)
{
    // A curve type chosen with SetCurveType is replaced here, while curvesLinked stays as it was.
    curveType = DefaultCurveType (newType);
    type.Set (newType);
    ConfigureHandles();
}

bool TouchEnvelope::ShowsHandle (Role::Index index) const
{
    // A handle on two axes is judged by its x member; y counts just where x is none.
    const auto& role = envelopeHandles[index];
    if (Role::IsShape (index) && (forceHideShapeHandles || ! CanForceCurveShape (type)))
        return false;
    return Has (role.x != Member::none ? role.x : role.y);
}

bool TouchEnvelope::IsAnyHandleDrawnAt (juce::Point<int> place)
{
    auto found = false;
    handles.ForEach ([&] (auto& handle, Role::Index) { found = found || handle.IsDrawnAt (place); });
    return found;
}

void TouchEnvelope::ConfigureHandles()
{
    handles.ForEach ([this] (auto& handle, Role::Index role) { handle.setVisible (ShowsHandle (role)); });

    const auto pumper = Is (EnvelopeType::Pumper);
    // The mappers are members declared before the handles, so these pointers stay valid until the
    // handles are gone.
    handles.attack.yMapper.Set (pumper ? &depthMapper : nullptr);
    // The squares match those in PumperCycle, so handle and curve agree: a hold of 0.5 stands at a
    // quarter of its band.
    handles.hold.mapper = handles.release.mapper = pumper ? &squareMapper : nullptr;
    handles.fade.mapper = &fadeMapper;
    // On a power curve a larger shape makes the change come sooner, so the handle runs the other
    // way: shape 0.8 stands at 0.2 of its band.
    for (auto* shape : { &handles.attackShape, &handles.decayShape, &handles.releaseShape })
        shape->mapper = IsPowerCurve (curveType) ? &invertingMapper : nullptr;
    // Counted from the right edge, a longer decay begins further left, so the handle's direction
    // turns with it.
    handles.decay.direction = Is (EnvelopeType::AD) && decayFromEnd ? TouchDraggable::Reversed : TouchDraggable::Normal;
    // Needed even at an unchanged editor size: handle sizes depend on the type, and setting the
    // drag limits again places the handles by their new mappers.
    resized();
}

// ---- Values

void TouchEnvelope::ConnectValues (EnvelopeValues& values)
{
    // With linked curves the decay shape handle is tied to the release shape's value, so both
    // handles edit one property. Changing curvesLinked later does not move this link.
    handles.ForEach ([&] (auto& handle, Role::Index role)
                     { Connect (handle, envelopeHandles[GetLinkedRole (role)], values); });

    auto& position = values[Member::currentPosition];
    // Taken over before the links exist, so that the editor's old position is not written into the
    // values.
    currentPosition.Set (position);
    position.Connect (currentPosition, [this] (float now) { currentPosition.Set (now); });
    currentPosition.Connect (position, [&position] (float now) { position.Set (now); });
}

void TouchEnvelope::Connect (EnvelopeHandles::OneAxis& handle, const Role& role, EnvelopeValues& values)
{
    LinkControl (values[role.x != Member::none ? role.x : role.y], handle);
}

/** Unlike a handle on one axis, this one follows its values in the middle of a drag too. */
void TouchEnvelope::Connect (EnvelopeHandles::TwoAxes& handle, const Role& role, EnvelopeValues& values)
{
    using Point = juce::Point<float>;
    UIControl<Point>& control = handle;

    const auto connectAxis = [&] (Member::Index member, float Point::*axis)
    {
        if (member == Member::none)
            return;

        auto& property = values[member];
        const auto load = [&control, axis] (float now)
        {
            auto point = control.value.Get();
            // The point is one value but its coordinates belong to separate properties, so the
            // other coordinate is read back and kept.
            point.*axis = now;
            control.SetValue (point, Notification::None);
        };
        load (property);
        property.Connect (control, load);

        // Without room to move on an axis, as the attack has in most types, a drag reads 0 there. That is never
        // written, and a new type starts from the value again.
        type.Connect (property, [load, &property] { load (property); });
        control.value.Connect (property,
                               [this, &property, member, axis] (Point now)
                               {
                                   // Checked at each change and not when connecting, so the links
                                   // stay right after SetType: in a type without the member, a
                                   // drag leaves the property alone.
                                   if (Has (member))
                                       property.Set (now.*axis);
                               });
    };
    connectAxis (role.x, &Point::x);
    connectAxis (role.y, &Point::y);
}

void TouchEnvelope::DisconnectValues (EnvelopeValues& values)
{
    // Tries each property against each handle instead of following the roles, so it also finds
    // links made before curvesLinked was changed.
    for (auto& property : values)
    {
        property.DisconnectListener (currentPosition);
        currentPosition.DisconnectListener (property);
        // Otherwise a later SetType would still call load with its reference into these values.
        type.DisconnectListener (property);
        handles.ForEach (
            [&] (auto& handle, Role::Index)
            {
                property.DisconnectListener (handle);
                handle.value.DisconnectListener (property);
            });
    }
}

void TouchEnvelope::ConnectConnectors (EnvelopeConnectors& connectors)
{
    ShowShapeHandlesAsDots();
    highlightColour = TouchColours::EnvelopeColour3;

    // Before the links are made, so that connecting overwrites nothing.
    constexpr float holdStep = 0.01f, shapeStep = 0.005f;
    for (auto* handle : { &handles.hold, &handles.attackShape, &handles.decayShape, &handles.releaseShape })
    {
        handle->step = handle == &handles.hold ? holdStep : shapeStep;
        handle->SetValue (handle->value, Notification::UserChange);
    }

    const auto link = [&] (EnvelopeHandles::OneAxis& handle, EnvelopeConnectors::Connector& connector)
    { handle.valueChangedByUser.Connect (connectors, [&connector] (float now) { connector.SetValue (now); }); };

    // Just the time is passed on; the connectors have none for the y axis.
    handles.attack.valueChangedByUser.Connect (connectors, [&connectors] (juce::Point<float> now)
                                               { connectors.attack.SetValue (now.x); });
    link (handles.attackShape, connectors.attackShape);
    link (handles.hold, connectors.hold);
    link (handles.decay, connectors.decay);
    link (handles.decayShape, connectors.decayShape);
    link (handles.sustain, connectors.sustain);
    link (handles.release, connectors.release);
    link (handles.releaseShape, connectors.releaseShape);
}

void TouchEnvelope::DisconnectConnectors (EnvelopeConnectors& connectors)
{
    // Ends the links but keeps the steps and the dots that ConnectConnectors set up.
    handles.ForEach ([&] (auto& handle, Role::Index) { handle.valueChangedByUser.DisconnectListener (connectors); });
}

// ---- Look

void TouchEnvelope::ShowShapeHandlesAsDots()
{
    for (auto* handle : { &handles.attackShape, &handles.decay1Shape, &handles.decayShape, &handles.releaseShape })
    {
        auto& resting = *handle->image.GetImage();
        auto& pressed = *handle->image.GetHighlightImage();
        // The colours are copied, so a later change of lineColour does not reach the dots.
        resting.outlineColour = resting.fillColour = lineColour.withAlpha (0.7f);
        pressed.outlineColour = pressed.fillColour = pressed.arrowOutlineColour = pressed.arrowFillColour = lineColour;
    }
    // Halves both sides in resized: a handle of 52 by 32 pixels becomes 26 by 16.
    shapeHandleDivisor = 2;
    resized();
}

void TouchEnvelope::SetHandleWidth (int width)
{
    handleWidth = width;
    SetHandleImageSize();
}

void TouchEnvelope::SetHandleHeight (int height)
{
    handleHeight = height;
    SetHandleImageSize();
}

void TouchEnvelope::SetHandleImageSize()
{
    // The smaller side is the diameter, so the face fits: 40 by 30 gives 30. The call to resized
    // has to follow, as it sets the diameter to the height for the handles it makes square.
    for (const auto pressed : { false, true })
        SetLook (pressed, &Face::diameter, float (std::min (handleWidth, handleHeight)));
    resized();
}

void TouchEnvelope::SetHandleShape (HandleShape shape)
{
    for (const auto pressed : { false, true })
        SetLook (pressed, &Face::shape, shape == HandleShape::Square ? Face::square : Face::circular);
}

void TouchEnvelope::SetHandleArrowLineColourOnPressed (juce::Colour colour)
{
    // Arrows show under a finger, so the resting image is left out.
    ChangeLabelledHandles ([=] (HandleImage& image) { image.GetHighlightImage()->arrowOutlineColour = colour; });
}

void TouchEnvelope::SetHandleArrowFillColourOnPressed (juce::Colour colour)
{
    ChangeLabelledHandles ([=] (HandleImage& image) { image.GetHighlightImage()->arrowFillColour = colour; });
}

void TouchEnvelope::SetForceHideShapeHandles (bool hide)
{
    forceHideShapeHandles = hide;
    ConfigureHandles();
}

void TouchEnvelope::SetForceCurveShape (float shape)
{
    forceCurveShape = shape;
    Layout();
}

void TouchEnvelope::SetCurveType (CurveType newCurveType)
{
    curveType = newCurveType;
    // The shape mappers depend on the curve type, so a layout alone would not be enough.
    ConfigureHandles();
}
