#pragma once

#include "ui/controls/ValueControl.h"
#include "ui/touch/Images.h"
#include "ui/touch/Input.h"

/** A touch button: it shows one of two faces. Whatever it calls may delete it. */
class TouchDrawableButtonBase : public juce::Component, public TouchHWFocusable, public TouchTargettable
{
public:
    enum TriggerMode
    {
        TriggerOnRelease,
        TriggerOnPress,
        MomentToggle, // toggles only: on while held
        NoTrigger
    };

    enum FaceColour
    {
        UpBackground,
        UpForeground,
        UpTint,
        DownBackground,
        DownForeground,
        DownTint
    };

    TouchDrawableButtonBase (const juce::String& name, std::unique_ptr<juce::Component> upImage,
                             std::unique_ptr<juce::Component> downImage);
    ~TouchDrawableButtonBase() override;

    void SetDown (bool);
    bool IsDown() const { return down; }

    void SetUpImage (std::unique_ptr<juce::Component> face) { SetFace (faces[0], std::move (face)); }
    void SetDownImage (std::unique_ptr<juce::Component> face) { SetFace (faces[1], std::move (face)); }

    /** Null for a face of another class. */
    TouchImageComponent* GetUpImage() const { return dynamic_cast<TouchImageComponent*> (faces[0].component.get()); }
    TouchImageComponent* GetDownImage() const { return dynamic_cast<TouchImageComponent*> (faces[1].component.get()); }
    void SetFaceColour (FaceColour, juce::Colour);

    // For a container or a keypad that works the button in the finger's place.
    virtual void Press();
    virtual void Release();

    void ProcessKeypadKey (int key) override;
    void OnHWFocusGained() override;
    void OnHWFocusLost() override;
    void UpdateTouchTarget() override;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    bool hitTest (int x, int y) override { return isEnabled() && juce::Component::hitTest (x, y); }
    void visibilityChanged() override { UpdateTarget (GetTouchTarget(), *this); }
    void enablementChanged() override;
    void focusGained (FocusChangeType) override { GrabHWFocus(); }
    void paintOverChildren (juce::Graphics&) override;
    void resized() override;

    Signal<void> focusGainedSignal, focusLostSignal, pressed, released;
    TriggerMode triggerMode = TriggerOnRelease;
    bool releaseOnDragOut = true, tintOnFocus = true;
    float disabledAlpha = disabledTouchAlpha;

protected:
    enum class State
    {
        Released,
        FollowingFinger, // down while the finger is over it
        Held
    };

    /** A touch in any mode but `TriggerOnRelease`. */
    virtual void BeginHold() = 0;
    virtual void EndHold() = 0;

    /** The finger has lifted from a button that followed it. */
    virtual void EndFollowing (bool inside) = 0;

    virtual bool ShowsDownFace() const { return down; }
    void UpdateFaces();

    /** Runs the steps in turn for as long as the button lives. */
    template <class... Steps>
    void WhileAlive (Steps... steps)
    {
        const SafePointer<juce::Component> self (this);
        ((self != nullptr ? void (steps()) : void()), ...);
    }

    State state = State::Released;

private:
    struct Face
    {
        std::unique_ptr<juce::Component> component;
        std::optional<juce::Colour> unfocusedColour; // while it wears the colour of the focus
    };

    void SetFace (Face&, std::unique_ptr<juce::Component>);
    static void ShowFocus (Face&, bool focused);

    Face faces[2];
    bool down = false;
};

/** A push button. */
class TouchDrawableButton : public TouchDrawableButtonBase, private juce::Timer
{
public:
    TouchDrawableButton (const juce::String& name, std::unique_ptr<juce::Component> upImage,
                         std::unique_ptr<juce::Component> downImage, std::function<void()> onClick);

    /** An image, on the accent colour while the button is down. */
    TouchDrawableButton (const juce::String& name, const juce::Image&, juce::RectanglePlacement,
                         std::function<void()> onClick, int backgroundShape = BackgroundShape::rounded);

    void Release() override;

    std::function<void()> onClick;

private:
    void BeginHold() override;
    void EndHold() override {}
    void EndFollowing (bool inside) override;
    void timerCallback() override;
    void Click();
};

/** A button that is on or off. As part of a group, a tap only switches it on. */
class TouchDrawableToggleButton : public TouchDrawableButtonBase, public UIControl<bool>
{
public:
    TouchDrawableToggleButton (const juce::String& name, std::unique_ptr<TouchImageComponent> offImage,
                               std::unique_ptr<TouchImageComponent> onImage, std::function<void (bool)> onToggled,
                               bool partOfGroup);
    TouchDrawableToggleButton (const juce::String& text, std::function<void (bool)> onToggled, bool partOfGroup);

    void SetPartOfGroup (bool);
    bool IsPartOfGroup() const { return partOfGroup; }

    /** While highlighted it looks like a push button, whatever its value. */
    void SetHighlighted (bool);

    TriggerMode GetTriggerMode() const { return triggerMode; }

    /** Switches it as the user would, inside a gesture. */
    virtual void SetToggleState (bool);

    void Release() override;
    void OnValueChanged() override { UpdateFaces(); }
    void ProcessDataWheelRotation (signed char steps, bool) override { SetToggleState (steps > 0); }

    std::function<void (bool)> onToggled;

private:
    void BeginHold() override;
    void EndHold() override;
    void EndFollowing (bool inside) override;
    bool ShowsDownFace() const override;

    bool StaysOn() const { return partOfGroup && value.Get(); }
    void Switch (bool on);
    void Report();

    bool partOfGroup, highlighted = false;
};

/** Lets a finger slide across a row of buttons, and clicks the one from which it lifts.
    The owner makes it a mouse listener of the buttons. Only those that trigger on release take part.
*/
class TouchButtonContainerComponent : public juce::Component, private juce::ComponentListener
{
public:
    /** The buttons are the children of `watched`. With `highlightToggles`, the toggle that is on looks off during a
     * touch elsewhere. */
    TouchButtonContainerComponent (juce::Component* watched, bool highlightToggles);
    ~TouchButtonContainerComponent() override;

    void SetPressedButton (TouchDrawableButtonBase*);

    virtual void OnPointerOutside() {}
    virtual void OnDragEndedOutside() {}

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

    /** Turns null when that button goes. */
    ConstProperty<TouchDrawableButtonBase*> pressedButton { nullptr };

private:
    void componentBeingDeleted (juce::Component&) override { Track (nullptr); }
    void Track (TouchDrawableButtonBase*);

    /** Positions are relative to the watched component. */
    TouchDrawableButtonBase* FindButton (juce::Point<int>) const;
    bool IsOutside (juce::Point<int>) const;
    void ShowPressedButton (bool down);

    juce::Component* watched;
    bool highlightToggles, dragging = false;
    SafePointer<TouchDrawableToggleButton> highlightedToggle;
};
