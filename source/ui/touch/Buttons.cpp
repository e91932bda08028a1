/*
 * Draws touch buttons as two child faces, of which one at a time is visible, and turns touches,
 * keypad keys and hardware focus into clicks, toggles and signals. A touch moves a button from
 * Released to FollowingFinger or Held. The base class runs that state machine, and the push button
 * and the toggle fill in what a hold or a lift does. The container listens to a row of such
 * buttons and moves the down face from one to the next as the finger slides, then calls Release()
 * on the last. Since signals and actions may delete the button, steps that follow one run through
 * WhileAlive(), or the call comes last.
 */
#include "ui/touch/Buttons.h"

namespace
{
std::unique_ptr<juce::Component> MakeImageFace (const juce::Image& image, juce::RectanglePlacement placement,
                                                juce::Colour background, int shape)
{
    return std::make_unique<TouchPNGImageComponent> (image, placement, background, juce::Colour(), juce::Colour(),
                                                     shape);
}

std::unique_ptr<TouchImageComponent> MakeTextFace (const juce::String& text, int shape, juce::Colour background,
                                                   juce::Colour foreground, int style)
{
    return std::make_unique<TouchTextImageComponent> (text, shape, background, foreground, style, 16.0f,
                                                      juce::Justification::centred);
}

// Tests in the component's own coordinates, since the event may be relative to another one. Null
// counts as not containing the point.
bool Contains (juce::Component* component, const juce::MouseEvent& event)
{
    return component != nullptr && component->contains (event.getEventRelativeTo (component).getPosition());
}

// Null is not excluded, so a touch between the buttons still goes through the container's handling
// of empty space.
bool IsExcluded (const TouchDrawableButtonBase* button)
{
    return button != nullptr && button->triggerMode != TouchDrawableButtonBase::TriggerOnRelease;
}
} // namespace

// ---- What all buttons share

TouchDrawableButtonBase::TouchDrawableButtonBase (const juce::String& name, std::unique_ptr<juce::Component> upImage,
                                                  std::unique_ptr<juce::Component> downImage)
    : juce::Component (name)
{
    SetHighlightMargins (1, 1, 1, 1);
    outlineThickness = 3;
    // The component has no size yet; resized() gives the faces theirs later. The virtual
    // ShowsDownFace() resolves to the base version during construction, and with `down` false the
    // up face is the one shown.
    SetUpImage (std::move (upImage));
    SetDownImage (std::move (downImage));
}

TouchDrawableButtonBase::~TouchDrawableButtonBase()
{
    // The target may outlive the button and would go on calling a dead listener.
    if (auto* target = GetTouchTarget())
        target->removeMouseListener (this);
}

void TouchDrawableButtonBase::SetFace (Face& face, std::unique_ptr<juce::Component> component)
{
    // Deletes the old face and also forgets its saved colour. Otherwise losing the focus would
    // paint the old face's colour onto the new one.
    face = { std::move (component), {} };
    if (face.component != nullptr)
    {
        // Touches must land on the button itself: FindButton() casts the component that it hits,
        // and a face would not pass as a button.
        face.component->setInterceptsMouseClicks (false, false);
        face.component->setBounds (getLocalBounds());
        addChildComponent (*face.component);
    }
    UpdateFaces();
}

void TouchDrawableButtonBase::UpdateFaces()
{
    // If the face to be shown is null, the other is hidden all the same and the button shows
    // neither.
    for (auto& face : faces)
        if (face.component != nullptr)
            face.component->setVisible (&face == &faces[ShowsDownFace() ? 1 : 0]);
}

void TouchDrawableButtonBase::resized()
{
    for (auto& face : faces)
        if (face.component != nullptr)
            face.component->setBounds (getLocalBounds());
}

void TouchDrawableButtonBase::SetFaceColour (FaceColour which, juce::Colour colour)
{
    // The order must match that of FaceColour, whose first three values belong to the up face and
    // last three to the down face. DownForeground is 4, so it takes the down face and setter 4 % 3
    // = 1, the foreground.
    constexpr std::array setters { &TouchImageComponent::SetBackgroundColour, &TouchImageComponent::SetForegroundColour,
                                   &TouchImageComponent::SetTintColour };
    if (auto* face = which < DownBackground ? GetUpImage() : GetDownImage())
        (face->*setters[which % setters.size()]) (colour);
}

void TouchDrawableButtonBase::SetDown (bool nowDown)
{
    down = nowDown;
    UpdateFaces();
}

void TouchDrawableButtonBase::Press()
{
    if (! isEnabled())
        return;

    // Leaves `state` alone, so a press from a container or keypad is not taken for a touch that
    // mouseUp() must end.
    SetDown (true);
    pressed.Emit();
}

void TouchDrawableButtonBase::Release()
{
    SetDown (false);
    released.Emit();
}

void TouchDrawableButtonBase::mouseDown (const juce::MouseEvent&)
{
    // A second touch is ignored until the first has ended, as is one on a push button that is
    // still flashing.
    if (state != State::Released || ! isEnabled())
        return;

    // `pressed` goes out before BeginHold(), so a toggle has its gesture open by the time its
    // value changes.
    if (triggerMode != TriggerOnRelease)
        return WhileAlive ([this] { pressed.Emit(); }, [this] { BeginHold(); });

    // Set before the signal, after which the button may no longer exist.
    state = State::FollowingFinger;
    WhileAlive ([this] { pressed.Emit(); }, [this] { SetDown (true); });
}

void TouchDrawableButtonBase::mouseDrag (const juce::MouseEvent& event)
{
    if (state != State::FollowingFinger)
        return;

    // The touch target counts as part of the button. With `releaseOnDragOut` off, the button stays
    // down wherever the finger goes, and lifting it outside still counts as a click.
    if (isEnabled() && (Contains (this, event) || Contains (GetTouchTarget(), event)))
        SetDown (true);
    else if (releaseOnDragOut)
        SetDown (false);
}

void TouchDrawableButtonBase::mouseUp (const juce::MouseEvent&)
{
    // The subclass resets the state in its own time: a toggle at once, a push button when its
    // timer fires.
    if (state == State::Held)
        return EndHold();

    // The state is reset first because EndFollowing() may delete the button. `down` still holds
    // the outcome of the last drag and so tells whether the finger was inside.
    if (std::exchange (state, State::Released) == State::FollowingFinger)
        WhileAlive ([this] { EndFollowing (down); }, [this] { SetDown (false); });
}

void TouchDrawableButtonBase::ProcessKeypadKey (int key)
{
    if (key == KeypadKey::enter)
        Release();
}

void TouchDrawableButtonBase::ShowFocus (Face& face, bool focused)
{
    auto* image = dynamic_cast<TouchImageComponent*> (face.component.get());
    // The second test stops a repeated focus gain from saving the accent colour as the original,
    // and a loss without a gain from restoring nothing.
    if (image == nullptr || focused == face.unfocusedColour.has_value() || ! (image->HasImage() || image->HasText()))
        return;

    // A face with an image is marked by its tint, one with text alone by the colour of the text.
    auto& colour = image->HasImage() ? image->tintColour : image->foregroundColour;
    if (focused)
        face.unfocusedColour = std::exchange (colour, TouchColours::FocusAccent);
    else
        colour = *std::exchange (face.unfocusedColour, std::nullopt);
}

void TouchDrawableButtonBase::OnHWFocusGained()
{
    TouchHWFocusable::OnHWFocusGained();
    // With `tintOnFocus` off this changes nothing on an untinted face. OnHWFocusLost() passes
    // false regardless, so the colour comes back even if the flag was switched off in between.
    for (auto& face : faces)
        ShowFocus (face, tintOnFocus);
    focusGainedSignal.Emit();
}

void TouchDrawableButtonBase::OnHWFocusLost()
{
    TouchHWFocusable::OnHWFocusLost();
    for (auto& face : faces)
        ShowFocus (face, false);
    focusLostSignal.Emit();
}

void TouchDrawableButtonBase::paintOverChildren (juce::Graphics& g)
{
    if (! HasHWFocus() || ! suppressHighlight)
        return;

    // The line is 2 thick and centred 2 inside the edge, so it covers the band from 1 to 3 and is
    // not clipped.
    g.setColour (TouchColours::FocusAccent);
    g.drawRoundedRectangle (getLocalBounds().reduced (2).toFloat(), TouchLookAndFeel::corner, 2);
}

void TouchDrawableButtonBase::UpdateTouchTarget()
{
    // Sends touches on the target to this button's own mouse handlers. JUCE ignores a listener
    // that it already has, so repeated calls do not double them.
    if (auto* target = GetTouchTarget())
        target->addMouseListener (this, false);
    UpdateTarget (GetTouchTarget(), *this);
}

void TouchDrawableButtonBase::enablementChanged()
{
    UpdateTarget (GetTouchTarget(), *this);
    setAlpha (isEnabled() ? 1.0f : disabledAlpha);
    enabled.Set (isEnabled());
}

// ---- Push button

TouchDrawableButton::TouchDrawableButton (const juce::String& name, std::unique_ptr<juce::Component> upImage,
                                          std::unique_ptr<juce::Component> downImage, std::function<void()> action)
    : TouchDrawableButtonBase (name, std::move (upImage), std::move (downImage)), onClick (std::move (action))
{
}

TouchDrawableButton::TouchDrawableButton (const juce::String& name, const juce::Image& image,
                                          juce::RectanglePlacement placement, std::function<void()> action, int shape)
    : TouchDrawableButton (name, MakeImageFace (image, placement, {}, shape),
                           MakeImageFace (image, placement, TouchColours::SelectionAccent, shape), std::move (action))
{
}

void TouchDrawableButton::Click()
{
    // Calls a copy, because the action may replace `onClick` or delete the button and would
    // otherwise destroy the function while it runs.
    if (const auto action = onClick)
        action();
}

void TouchDrawableButton::Release()
{
    // The action runs while the button still looks down; the face comes up and `released` goes out
    // afterwards, if the button is still there.
    WhileAlive ([this] { Click(); }, [this] { TouchDrawableButtonBase::Release(); });
}

void TouchDrawableButton::EndFollowing (bool inside)
{
    if (inside)
        Release();
}

void TouchDrawableButton::BeginHold()
{
    // In the toggle modes a push button stays in Released, so the lift that follows does nothing.
    if (triggerMode != TriggerOnPress)
        return;

    constexpr int flashMs = 250; // whatever the finger does
    // Everything is in place before Click(), which may delete the button. Held keeps further
    // touches out until the timer ends the flash.
    state = State::Held;
    SetDown (true);
    startTimer (flashMs);
    Click();
}

void TouchDrawableButton::timerCallback()
{
    // JUCE timers repeat until stopped, and one flash is wanted.
    stopTimer();
    state = State::Released;
    SetDown (false);
}

// ---- Toggle

TouchDrawableToggleButton::TouchDrawableToggleButton (const juce::String& name,
                                                      std::unique_ptr<TouchImageComponent> offImage,
                                                      std::unique_ptr<TouchImageComponent> onImage,
                                                      std::function<void (bool)> action, bool grouped)
    : TouchDrawableButtonBase (name, std::move (offImage), std::move (onImage)), UIControl (false),
      onToggled (std::move (action)), partOfGroup (grouped)
{
    // Focus and touch both open a gesture, but it is a flag and not a count: `released` closes it
    // even while the button keeps the focus.
    for (auto* signal : { &focusGainedSignal, &pressed })
        signal->Connect (gestureActive, [this] { gestureActive.Set (true); });
    for (auto* signal : { &focusLostSignal, &released })
        signal->Connect (gestureActive, [this] { gestureActive.Set (false); });
}

TouchDrawableToggleButton::TouchDrawableToggleButton (const juce::String& text, std::function<void (bool)> action,
                                                      bool grouped)
    : TouchDrawableToggleButton (text,
                                 MakeTextFace (text, BackgroundShape::roundedOutline, TouchColours::ButtonOutline,
                                               TouchColours::ButtonText, FontStyle::thin),
                                 MakeTextFace (text, BackgroundShape::rounded, TouchColours::ButtonDownFill,
                                               TouchColours::ButtonDownText, FontStyle::semiBold),
                                 std::move (action), grouped)
{
}

void TouchDrawableToggleButton::SetPartOfGroup (bool grouped)
{
    partOfGroup = grouped;
    UpdateFaces();
}

void TouchDrawableToggleButton::SetHighlighted (bool nowHighlighted)
{
    highlighted = nowHighlighted;
    UpdateFaces();
}

/** Under the finger it shows the state that it would take. */
bool TouchDrawableToggleButton::ShowsDownFace() const
{
    // Down inverts the face: an off toggle shows on, and an on toggle shows off. In a group an on
    // toggle keeps its on face, as a tap will not switch it off.
    return highlighted ? IsDown() : IsDown() != value.Get() || (IsDown() && partOfGroup);
}

void TouchDrawableToggleButton::Switch (bool on)
{
    // Listeners and the action get the value as constrained and stored, which may differ from the
    // one asked for.
    WhileAlive ([&] { value.Set (ConstrainValue (on)); }, [this] { valueChangedByUser.Emit (value.Get()); },
                [this] { Report(); });
}

void TouchDrawableToggleButton::Report()
{
    if (const auto action = onToggled)
        action (value.Get());
}

void TouchDrawableToggleButton::Release()
{
    // A grouped toggle that is already on keeps its value but still calls the action.
    WhileAlive ([this] { StaysOn() ? Report() : Switch (! value.Get()); },
                [this] { TouchDrawableButtonBase::Release(); });
}

void TouchDrawableToggleButton::SetToggleState (bool on)
{
    // Goes through Release(), so the rule for groups holds here too: asking a grouped toggle that
    // is on to go off leaves it on and reports true.
    if (on != value.Get())
        WhileAlive ([this] { gestureActive.Set (true); }, [this] { Release(); }, [this] { gestureActive.Set (false); });
}

// Unlike Release(), a finger that lifts from a grouped toggle already on does not call the action;
// it just raises the button and emits `released`, which closes the gesture.
void TouchDrawableToggleButton::EndFollowing (bool inside)
{
    if (! inside)
        gestureActive.Set (false); // else the toggle would never follow its value again
    else if (StaysOn())
        TouchDrawableButtonBase::Release();
    else
        Release();
}

void TouchDrawableToggleButton::BeginHold()
{
    state = State::Held;
    // MomentToggle asks for on whatever the value was, while TriggerOnPress flips it. NoTrigger
    // leaves the value alone and just sends the signals.
    if (triggerMode != NoTrigger)
        Switch (triggerMode == MomentToggle || ! value.Get());
}

void TouchDrawableToggleButton::EndHold()
{
    state = State::Released;
    // `released` also closes the gesture, through the connection made in the constructor. In
    // MomentToggle the value goes off first, so that this change still belongs to the gesture.
    if (triggerMode == NoTrigger)
        released.Emit();
    else if (triggerMode == MomentToggle)
        WhileAlive ([this] { Switch (false); }, [this] { gestureActive.Set (false); });
    else
        gestureActive.Set (false);
}

// ---- Container

TouchButtonContainerComponent::TouchButtonContainerComponent (juce::Component* parentOfButtons, bool highlight)
    : watched (parentOfButtons), highlightToggles (highlight)
{
}

TouchButtonContainerComponent::~TouchButtonContainerComponent()
{
    if (auto* button = pressedButton.Get())
        button->removeComponentListener (this);
}

void TouchButtonContainerComponent::Track (TouchDrawableButtonBase* button)
{
    // Stops listening to the old button before starting on the new, so tracking the same one twice
    // leaves a single registration. The listener is what clears the pointer when the button is
    // deleted.
    if (auto* previous = pressedButton.Get())
        previous->removeComponentListener (this);
    if (button != nullptr)
        button->addComponentListener (this);
    pressedButton.Set (button);
}

void TouchButtonContainerComponent::ShowPressedButton (bool down)
{
    // Changes the look alone. The button stays tracked, so a finger that crosses a gap can go on
    // to the next one.
    if (auto* button = pressedButton.Get())
        button->SetDown (down);
}

void TouchButtonContainerComponent::SetPressedButton (TouchDrawableButtonBase* button)
{
    if (watched == nullptr || ! watched->isParentOf (button) || IsExcluded (button))
        return;

    // Lifts the old button before the new one goes down, so that two are not down together.
    // Neither `pressed` nor a click is sent.
    if (button != pressedButton.Get())
        ShowPressedButton (false);
    button->SetDown (true);
    Track (button);
}

/** The button at a position or, outside the watched component, the one whose target lies there. */
TouchDrawableButtonBase* TouchButtonContainerComponent::FindButton (juce::Point<int> position) const
{
    // Inside the watched component this settles it: a gap hits the component itself, the cast
    // fails and the answer is null.
    if (auto* hit = watched->getComponentAt (position))
        return dynamic_cast<TouchDrawableButtonBase*> (hit);

    // Targets are looked up from the parent, since they may lie beside the watched component. They
    // are matched against its direct children.
    auto* parent = watched->getParentComponent();
    if (auto* hit = parent != nullptr ? parent->getComponentAt (parent->getLocalPoint (watched, position)) : nullptr)
        for (auto* child : watched->getChildren())
            if (auto* button = dynamic_cast<TouchDrawableButtonBase*> (child);
                button != nullptr && button->GetTouchTarget() == hit)
                return button;
    return nullptr;
}

bool TouchButtonContainerComponent::IsOutside (juce::Point<int> position) const
{
    return ! watched->contains (position) && FindButton (position) == nullptr;
}

void TouchButtonContainerComponent::mouseDown (const juce::MouseEvent& event)
{
    if (watched == nullptr)
        return;

    auto* hit = FindButton (event.getEventRelativeTo (watched).getPosition());
    if (IsExcluded (hit))
        return;

    // Must be read before SetPressedButton() tracks another button. While highlighted, the toggle
    // looks on just while it is down, so a touch on a neighbour makes it look off.
    highlightedToggle = highlightToggles ? dynamic_cast<TouchDrawableToggleButton*> (pressedButton.Get()) : nullptr;
    if (highlightedToggle != nullptr)
        highlightedToggle->SetHighlighted (true);

    if (hit != nullptr)
        SetPressedButton (hit);
    else
        ShowPressedButton (false);
}

void TouchButtonContainerComponent::mouseDrag (const juce::MouseEvent& event)
{
    if (watched == nullptr)
        return;

    if (! watched->isShowing())
    {
        // Hidden in the middle of a drag: forgetting the button keeps mouseUp() from clicking it.
        ShowPressedButton (false);
        return Track (nullptr);
    }

    dragging = true;
    const auto relative = event.getEventRelativeTo (watched);
    auto* hit = FindButton (relative.getPosition());
    if (IsExcluded (hit))
        return;

    if (hit == nullptr)
    {
        ShowPressedButton (false);
        // Called again for every move made out there, so an override must bear repeats.
        if (IsOutside (relative.getPosition()))
            OnPointerOutside();
    }
    else if (pressedButton.Get() != nullptr || FindButton (relative.getMouseDownPosition()) != nullptr)
    {
        // A drag that began off the buttons presses none of them, unless one was already tracked.
        SetPressedButton (hit);
    }
}

void TouchButtonContainerComponent::mouseUp (const juce::MouseEvent& event)
{
    if (watched == nullptr)
        return;

    if (auto toggle = std::exchange (highlightedToggle, nullptr))
        toggle->SetHighlighted (false);

    // The flag is cleared even if the component is hidden, so it cannot leak into the next touch.
    // A plain tap does not count as a drag that ended outside.
    if (std::exchange (dragging, false) && watched->isShowing()
        && IsOutside (event.getEventRelativeTo (watched).getPosition()))
        return OnDragEndedOutside();

    // The button on which the touch began has seen to its own click.
    const SafePointer<juce::Component> self (this);
    // JUCE keeps sending a drag's events from where it began. Sliding from A to B, the original
    // component is A, so B is released here; back on A, its own mouseUp() does that.
    auto* button = pressedButton.Get();
    if (button != nullptr && button->isEnabled() && event.originalComponent != button
        && event.originalComponent != button->GetTouchTarget())
        button->Release();
    // The click may have deleted this container.
    if (self != nullptr)
        Track (nullptr);
}
