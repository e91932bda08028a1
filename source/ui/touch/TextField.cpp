#include "ui/touch/TextField.h"

TextEditField::TextEditField (TouchAlphaNumericKeyboard& keyboard)
    : clearButton ("clearButton", GetPicture ("clear"), TouchLookAndFeel::centredAtOwnSize, [this] { setText ({}); })
{
    setColour (textColourId, TouchColours::TextEditFieldColour2);
    setColour (highlightedTextColourId, TouchColours::TextEditFieldColour3);
    setColour (highlightColourId, TouchColours::TextEditFieldColour1);

    // As the touch look draws it, so that the dark text can be read under any other look too.
    setColour (backgroundColourId, TouchColours::TextEditorBackground);
    setColour (juce::CaretComponent::caretColourId, TouchColours::Caret);
    setFont (FontsCache::GetDefaultFont (FontStyle::light, 57.8f));

    clearButton.SetFaceColour (TouchDrawableButton::UpBackground, TouchColours::TextEditFieldColour3);
    clearButton.SetFaceColour (TouchDrawableButton::DownBackground,
                               TouchColours::TextEditFieldColour2.brighter (0.75f));
    addAndMakeVisible (clearButton);

    keyboard.characterTyped.Connect (&TextEditField::TypeCharacter, this);
    keyboard.backspacePressed.Connect (&TextEditField::Backspace, this);
    keyboard.doItPressed.Connect (&TextEditField::Confirm, this);
}

void TextEditField::Confirm()
{
    if (isEmpty())
        dismissed.Emit();
    else
        textEntered.Emit (getText());
}

void TextEditField::TypeCharacter (wchar_t character)
{
    // Escape, Tab, Delete and Control with a letter all come with a character that has no place in a name.
    constexpr wchar_t deleteCharacter = 127;
    if (character >= L' ' && character != deleteCharacter)
        insertTextAtCaret (juce::String::charToString (juce::juce_wchar (character)));
    TakeFocus();
}

void TextEditField::Backspace()
{
    deleteBackwards (false);
    TakeFocus();
}

void TextEditField::TakeFocus()
{
    if (isShowing())
        grabKeyboardFocus();
}

bool TextEditField::keyPressed (const juce::KeyPress& key)
{
    if (key.isKeyCode (juce::KeyPress::returnKey))
        Confirm();
    else if (key.isKeyCode (juce::KeyPress::backspaceKey))
        Backspace();
    else
        TypeCharacter (wchar_t (key.getTextCharacter()));
    return true;
}

void TextEditField::ProcessKeypadKey (int key)
{
    if (KeypadKey::IsDigit (key))
        TypeCharacter (wchar_t (L'0' + key));
    else if (key == KeypadKey::enter)
        Confirm();
}

void TextEditField::focusGained (FocusChangeType cause)
{
    juce::TextEditor::focusGained (cause); // starts the caret
    GrabHWFocus();
}

void TextEditField::focusLost (FocusChangeType cause)
{
    juce::TextEditor::focusLost (cause);
    dismissed.Emit();
}

void TextEditField::resized()
{
    clearButton.setBounds (getLocalBounds().removeFromRight (getHeight()));

    // A long text scrolls instead of running under the button. A new border calls this function again.
    if (const juce::BorderSize border (1, 1, 1, getHeight()); border != getBorder())
        setBorder (border);
    setIndents (getWidth() / 50, getHeight() * 11 / 50);
    juce::TextEditor::resized();
}
