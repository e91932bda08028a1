#pragma once

#include "ui/controls/Arcs.h"
#include "ui/controls/ValueControl.h"
#include "ui/touch/Input.h"
#include "ui/touch/OverlaySupport.h"
#include "ui/touch/knobs/SliderPainters.h"
#include "ui/touch/knobs/SliderSetup.h"

/** Under every touch knob, slider and fader: a value that is dragged, touched at an angle, turned by the data wheel or
    typed on the keypad. Gestures on its touch target count like those on the control itself.
*/
class TouchSliderBase : public RangedUIControl<double>,
                        public juce::Component,
                        public TouchHWFocusable,
                        public TouchTargettable,
                        private juce::Timer
{
public:
    enum class Orientation
    {
        Vertical,
        Horizontal,
        AbsoluteRotary
    };

    explicit TouchSliderBase (const SliderSetup&);

    virtual void SetDisplayMinimum (double number) { displayMinimum = number; }
    virtual void SetDisplayMaximum (double number) { displayMaximum = number; }
    virtual void SetScaleType (TouchSliderTypes::ScaleTypes type) { scaleType = type; }
    void SetPolarity (TouchSliderTypes::PolarityTypes);

    /** The step of the data wheel. */
    virtual void SetIncrement (double size) { increment = size; }

    /** The step of a drag, and of the wheel in its fine mode. 0 stands for a tenth of the increment. */
    virtual void SetFineIncrement (double size) { fineIncrement = size; }

    /** Where a double tap takes an overlay. */
    virtual void SetDefaultValue (double position) { defaultValue = position; }

    /** With false the label keeps what `SetValueLabelText` gives it. */
    virtual void SetShowValueText (bool show) { showValueText = show; }
    virtual void SetValueLabelText (const juce::String&);
    virtual void SetValueTextFunction (std::function<juce::String (float)>);
    juce::String GetValueText() const;

    void SetPainter (std::unique_ptr<SliderPainter>);
    void SetOrientation (Orientation direction) { orientation = direction; }
    virtual Orientation GetOrientation() const { return orientation; }
    virtual juce::Rectangle<int> GetPaintBounds() const;

    /** The pixels of a drag that sweep the whole range. */
    virtual int GetDragLength() const;

    void OnValueChanged() override;
    void ProcessKeypadKey (int key) override;
    void ProcessDataWheelRotation (signed char steps, bool fine) override;
    void UpdateTouchTarget() override;

    void OnTouchDown (const juce::MouseEvent&) override;
    void OnTouchUp (const juce::MouseEvent&) override;
    void OnDrag (const TouchDragData&) override;

    void mouseDrag (const juce::MouseEvent& event) override { FollowAngle (event); }
    void focusGained (FocusChangeType) override;
    void focusLost (FocusChangeType) override;
    void visibilityChanged() override { UpdateTouchTarget(); }
    void paint (juce::Graphics&) override;

    Signal<void> keyboardFocusGained, keyboardFocusLost;
    juce::Label valueLabel { "valueLabelObsolete" };

protected:
    bool IsBipolar() const { return polarity == TouchSliderTypes::PolarityTypes::Bipolar; }
    bool IsPlainEnter (int key) const { return key == KeypadKey::enter && ! typedText; }
    void SetTypedText (std::optional<juce::String>);

    /** Shows a label that is a member as the control's grey header. */
    void AddHeader (juce::Label&, const juce::String& text);

    TouchSliderTypes::ScaleTypes scaleType;
    std::optional<double> defaultValue;

private:
    struct Drag
    {
        double start, last;
    };

    double GetFineStep() const { return fineIncrement != 0 ? fineIncrement : increment / 10; }
    double ToDisplayNumber (double position) const;
    double TypedNumberToValue (float number) const;
    juce::Rectangle<int> GetValueArea() const;
    void TypeDigit (int digit);
    void ToggleTypedSign();
    void CommitTypedNumber();
    void FollowAngle (const juce::MouseEvent&);
    void timerCallback() override;

    TouchSliderTypes::PolarityTypes polarity;
    double displayMinimum, displayMaximum, increment = 1, fineIncrement = 0;
    bool showMinusSign, showValueText = true;
    Orientation orientation = Orientation::Vertical;
    std::function<juce::String (float)> valueTextFunction;
    juce::String labelText;
    std::optional<juce::String> typedText; // covers `labelText` while a number is being typed
    std::optional<Drag> drag;
    std::unique_ptr<SliderPainter> painter;
    juce::Rectangle<int> paintedValueArea;
    TouchGesturesProcessor gestures { this, TouchGestureFlags::All };
};

class ControlWithHeader
{
public:
    virtual ~ControlWithHeader() = default;

    virtual void SetHeaderText (const juce::String& text) { headerLabel.setText (text, juce::dontSendNotification); }
    juce::String GetHeaderText() const { return headerLabel.getText(); }

    juce::Label headerLabel { "headerLabel" };
};

/** The large control of a pop-up. A double tap resets it; enter, or losing the focus, asks its owner to close it. */
class TouchSliderOverlay : public TouchSliderBase
{
public:
    explicit TouchSliderOverlay (const SliderSetup& setup) : TouchSliderBase (setup) { suppressHighlight = true; }

    void ProcessKeypadKey (int key) override;
    void OnDoubleTap() override;
    void focusLost (FocusChangeType) override;
    void resized() override { OnValueChanged(); }

    Signal<void> closeRequested;
};

/** A large knob that follows the angle of the finger, with its name and value in the middle. */
class TouchKnobWithHeaderOverlay : public TouchSliderOverlay, public ControlWithHeader
{
public:
    TouchKnobWithHeaderOverlay (const juce::String& headerText, const SliderSetup&);

    Orientation GetOrientation() const override { return Orientation::AbsoluteRotary; }
    void paint (juce::Graphics&) override;
    void resized() override;
};

/** A control on a page that opens a larger twin on a double tap or on enter, and keeps it in step with itself. */
class TouchSliderWithOverlay : public TouchSliderBase
{
public:
    TouchSliderWithOverlay (OverlaySupport&, std::unique_ptr<TouchSliderOverlay>, const SliderSetup&);
    ~TouchSliderWithOverlay() override { CloseOverlay(); }

    virtual int GetOverlayWidth() const = 0;
    virtual int GetOverlayHeight() const = 0;

    /** The margin around the overlay that takes touches for it. */
    virtual juce::BorderSize<int> GetOverlayBorder() const = 0;

    TouchSliderOverlay& GetOverlay() const { return *overlay; }
    void CloseOverlay();

    void OnRangeChanged() override;
    void SetDisplayMinimum (double) override;
    void SetDisplayMaximum (double) override;
    void SetScaleType (TouchSliderTypes::ScaleTypes) override;
    void SetIncrement (double) override;
    void SetFineIncrement (double) override;
    void SetDefaultValue (double) override;
    void SetShowValueText (bool) override;
    void SetValueLabelText (const juce::String&) override;
    void SetValueTextFunction (std::function<juce::String (float)>) override;

    void ProcessKeypadKey (int key) override;
    void OnDoubleTap() override;
    void enablementChanged() override;
    bool hitTest (int x, int y) override { return isEnabled() && juce::Component::hitTest (x, y); }

    /** Cleared by owners that offer a pop-up of their own. */
    bool overlayEnabled = true;

private:
    OverlaySupport& overlaySupport;
    TouchTarget overlayTouchTarget;
    std::unique_ptr<TouchSliderOverlay> overlay;
    juce::Component overlayHolder;
    bool overlayShown = false;
};

/** The knob of a page, with its value text below it. */
class TouchKnobWithoutHeader : public TouchSliderWithOverlay
{
public:
    /** The header is that of the overlay, which is a large knob unless another is given. */
    TouchKnobWithoutHeader (OverlaySupport&, const juce::String& headerText, const SliderSetup&,
                            std::unique_ptr<TouchSliderOverlay> = nullptr);

    int GetOverlayWidth() const override { return 496; }
    int GetOverlayHeight() const override { return 496; }
    juce::BorderSize<int> GetOverlayBorder() const override { return juce::BorderSize<int> (GetOverlayWidth() / 8); }
    void resized() override;
};

inline void SetFontHeight (juce::Label& label, float height) { label.setFont (label.getFont().withHeight (height)); }
