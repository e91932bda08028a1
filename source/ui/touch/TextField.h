#pragma once

#include "ui/touch/Buttons.h"
#include "ui/touch/Keyboards.h"

/** One line of text, typed on the on-screen keyboard, the computer's or the keypad, with a button that clears it. */
class TextEditField : public juce::TextEditor, public HWFocusable, public TypedSignalListener<void>
{
public:
    explicit TextEditField (TouchAlphaNumericKeyboard&);

    /** Reports the text; an empty one counts as a dismissal. */
    void Confirm();

    void ProcessKeypadKey (int key) override;

    bool keyPressed (const juce::KeyPress&) override;
    bool keyStateChanged (bool) override { return true; }
    bool hitTest (int x, int y) override { return isEnabled() && juce::TextEditor::hitTest (x, y); }
    void visibilityChanged() override { moveCaretToEnd(); }
    void enablementChanged() override { ShowEnablement (*this, nullptr); }
    void focusGained (FocusChangeType) override;
    void focusLost (FocusChangeType) override;
    void resized() override;

    Signal<juce::String> textEntered;

    /** Also follows whenever the keyboard focus leaves. */
    Signal<void> dismissed;

private:
    void TypeCharacter (wchar_t);
    void Backspace();
    void TakeFocus();

    TouchDrawableButton clearButton;
};
