#pragma once

#include "ui/touch/NumericEditors.h"
#include "ui/touch/RadioButton.h"
#include "ui/touch/envelope/Envelope.h"

/** A whole page for one envelope: a large editor, and below it each of its values as a number from 0 to 127. */
class TouchEnvelopeOverlay : public TouchOverlay
{
public:
    using RowEditor = TouchNumericEditorWithOverlay<int>;

    TouchEnvelopeOverlay (OverlaySupport&, const juce::String& title, EnvelopeType, float valueStep);

    /** Rows, "DECAY FROM" and handles take the values, then each side follows the other. Call it once. */
    void BindValues (EnvelopeValues&);

    /** Holds until the type of the envelope changes. */
    void SetTypeSelectorVisible (bool visible) { titlebar.typeSelector.setVisible (visible); }

    /** Null for a value that has no row. */
    RowEditor* GetRowEditor (EnvelopeMember::Index);

    bool IsHoldingOpen() override;
    void ContentResized (int width, int height) override;
    TouchOverlayTitlebar* GetTitlebar() override { return &titlebar; }

    /** The user has picked a type in the title bar. Changing the envelope is the owner's business. */
    Signal<EnvelopeType> typeChosenSignal;
    ConstProperty<EnvelopeType> typeProperty;
    TouchEnvelope envelope;
    TouchRadioButton<bool> decayFromSelector;

private:
    struct Row
    {
        Row (OverlaySupport&, EnvelopeMember::Index, const char* label);

        EnvelopeMember::Index member;
        TouchTarget target;
        RowEditor editor;
    };

    struct Titlebar : TouchOverlayTitlebar
    {
        explicit Titlebar (const juce::String& title);
        void LayoutTitle() override;

        TouchTarget adTarget, ahdsTarget;
        TouchRadioButton<EnvelopeType> typeSelector;
    };

    void AddRows (OverlaySupport&);
    void UpdateRowVisibility();
    void LayoutTargets (std::vector<Row*> shown, juce::Rectangle<int> strip);

    juce::OwnedArray<Row> rows;
    TouchTarget startTarget, endTarget;
    Titlebar titlebar;
};
