#pragma once

// Editors for one number, built for `int` and for `float`.

#include "ui/controls/MouseActions.h"
#include "ui/controls/NumberEntry.h"
#include "ui/touch/Buttons.h"
#include "ui/touch/Keyboards.h"
#include "ui/touch/OverlaySupport.h"
#include "ui/touch/Overlays.h"
#include "wrapper/threading/MessageThread.h"

namespace NumericFormat
{
constexpr int number = 0, decibels = 1;
}

namespace NumericSnap
{
constexpr int none = 0, toStep = 1;
}

/** A number under a title, stepped by the data wheel. Gestures on its touch target count like those on itself. */
template <class T>
class TouchNumericEditorBase : public RangedUIControl<T>,
                               public juce::Component,
                               public TouchHWFocusable,
                               public TouchTargettable
{
public:
    TouchNumericEditorBase (T minimum, T maximum, int snapMode, int formatMode);

    /** The fine step becomes the last of these places. */
    virtual void SetDecimals (int places);
    virtual void SetCoarseStep (T size) { coarseStep = size; }

    /** 0 stands for the coarse step. */
    virtual void SetFineStep (T size) { fineStep = size; }

    virtual void StepValue (int steps, bool fine);

    /** Only in a range that reaches to both sides of zero. */
    virtual void ToggleSign();

    juce::String FormatValue() const;

    void OnValueChanged() override;
    void OnRangeChanged() override { OnValueChanged(); }
    void ProcessDataWheelRotation (signed char steps, bool fine) override;
    void UpdateTouchTarget() override { UpdateTarget (GetTouchTarget(), *this); }

    void focusGained (FocusChangeType) override;
    void focusLost (FocusChangeType) override { onFocusLost.Emit(); }
    void visibilityChanged() override { UpdateTouchTarget(); }
    void paint (juce::Graphics&) override;

    Signal<void> onFocusGained, onFocusLost;
    juce::Label titleLabel; // no child: it only holds the text and style that are painted
    juce::Label valueLabel { "valueLabel" };

    // After changing how the value reads, call `OnValueChanged`.
    std::function<juce::String (T)> valueTextFunction;
    juce::String suffix, zeroText, minText, maxText;
    int formatMode, padWidth = 0;

    int snapMode;
    bool locked = false;     // the user's edits are ignored
    float throttleDelay = 0; // turns of the wheel within this many seconds are applied together

protected:
    static constexpr bool isWhole = std::is_integral_v<T>;

    /** A change by the user. */
    void Edit (T);
    T GetStepped (T from, int steps, bool fine) const;
    bool SpansZero() const { return this->minimum < 0 && this->maximum > 0; }
    juce::String FormatNumber (T) const;

    int decimalPlaces = isWhole ? 0 : 2, headerPosition = NumericHeaderPosition::above;
    TouchGesturesProcessor gestures { this, TouchGestureFlags::All };

private:
    T coarseStep = 1, fineStep = T (0.01);
    int pendingSteps = 0;
    ThrottledCall wheelThrottle;
};

/** Adds a minus and a plus button, and dragging. */
template <class T>
class TouchNumericEditorSimpleOverlay : public TouchNumericEditorBase<T>
{
public:
    TouchNumericEditorSimpleOverlay (T minimum, T maximum, const juce::String& title, int formatMode);

    void ProcessKeypadKey (int key) override;
    void OnDoubleTap() override;
    void OnLongPress (bool stillInside) override;
    void OnDrag (const TouchDragData&) override;
    void OnTouchUp (const juce::MouseEvent&) override;

    void focusLost (juce::Component::FocusChangeType) override;
    void paint (juce::Graphics& g) override { g.fillAll (TouchColours::NumericEditorValueBackground); }
    void resized() override;

    /** Enter was pressed, or the focus has left. */
    Signal<void> onDone;
    Signal<void> onDoubleTap;
    Signal<unsigned> onDigit;
    TouchDrawableButton btnMinus, btnPlus;
    juce::Label headerLabel;

protected:
    /** Where a drag has taken the number that was `current` when it began. */
    T GetDragged (T current, const TouchDragData&);

private:
    void OnStepButton (int steps);

    std::optional<T> dragStartValue;
};

/** Adds a keypad, on which a new number is typed as into a calculator. The value stays until that is applied. */
template <class T>
class TouchNumericEditorAdvancedOverlay : public TouchNumericEditorSimpleOverlay<T>
{
public:
    TouchNumericEditorAdvancedOverlay (T minimum, T maximum, const juce::String& title, int formatMode);

    void ApplyEntry();
    void ShowPendingValue (T);
    int GetMaxEntryDigits() const;

    void SetDecimals (int places) override;
    void StepValue (int steps, bool fine) override;
    void ToggleSign() override;
    void OnRangeChanged() override;
    void ProcessKeypadKey (int key) override;
    void OnDoubleTap() override {}
    void OnDrag (const TouchDragData&) override;
    void resized() override;

    /** "DO IT" or enter was pressed, and any entry applied. */
    Signal<void> onEntryDone;

    /** No child: the owner places it. */
    TouchNumericKeyboard keyboard;
    ConstProperty<bool> entryPending { false };
    juce::Label entryLabel { "lblNumericEntryValue" };

    /** The keypad has no point, so a lone 3 is 0.03. With this, an entry below the range is taken for the whole number
        of its digits, if that lies within. */
    bool guessesWholeNumbers = false;

private:
    void ConnectKeyboard();
    void OnEntryPendingChanged (bool pending);
    void ResetEntryFormat();
    bool BeginEntry();
    void Scale (double factor);
    void Finish();
    T GetEntryNumber() const { return T (entry.text.Get().getDoubleValue()); }

    NumberEntry entry;
};

/** A compact row that opens a panel with a large editor on a double tap, a long press or a key of the keypad. */
template <class T>
class TouchNumericEditorWithOverlay : public TouchNumericEditorBase<T>
{
public:
    TouchNumericEditorWithOverlay (OverlaySupport&, T minimum, T maximum, const juce::String& title, int headerPosition,
                                   int snapMode, int formatMode);
    ~TouchNumericEditorWithOverlay() override { CloseOverlay(); }

    void OpenOverlay();

    /** Drops what has been typed but not applied. */
    void CloseOverlay();

    /** A page that shows no pop-ups leaves an open panel invisible. */
    bool IsPanelShowing() const { return panelOpen && panel.isShowing(); }

    void SetDecimals (int places) override;
    void SetCoarseStep (T) override;
    void SetFineStep (T) override;
    void OnRangeChanged() override;
    void ProcessKeypadKey (int key) override;
    void OnDoubleTap() override { OpenOverlay(); }
    void OnLongPress (bool stillInside) override;
    void enablementChanged() override;
    bool hitTest (int x, int y) override { return this->isEnabled() && juce::Component::hitTest (x, y); }

    TouchNumericEditorAdvancedOverlay<T> panelEditor;
    bool panelOpen = false;

private:
    void BuildPanel();
    void CloseOverlayUnlessFocused();

    OverlaySupport& overlaySupport;
    TouchOverlayTitlebar panelTitlebar;
    MouseActions titlebarActions { panelTitlebar };
    TouchTarget minusTarget, editorTarget, plusTarget;
    juce::Component mouseEater; // a touch that just misses a button must not reach the page
    juce::Component panel;
};

extern template class TouchNumericEditorBase<int>;
extern template class TouchNumericEditorBase<float>;
extern template class TouchNumericEditorSimpleOverlay<int>;
extern template class TouchNumericEditorSimpleOverlay<float>;
extern template class TouchNumericEditorAdvancedOverlay<int>;
extern template class TouchNumericEditorAdvancedOverlay<float>;
extern template class TouchNumericEditorWithOverlay<int>;
