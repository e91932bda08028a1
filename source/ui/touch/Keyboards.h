#pragma once

#include "ui/touch/Input.h"
#include "ui/touch/TouchLookAndFeel.h"

/** What the on-screen keyboards share: their keys and their signals. A listener may delete the keyboard. */
class TouchKeyboard : public juce::Component, public TypedSignalListener<void>
{
public:
    void focusLost (FocusChangeType) override;

    Signal<wchar_t> characterTyped;
    Signal<void> backspacePressed, applyPressed, doItPressed;
    Signal<void> keyboardFocusLost;

protected:
    /** A key, with a target beneath it that takes the touches in the gaps around it. */
    class BasicButtonBase : public juce::Component
    {
    public:
        using Painter =
            std::function<void (TouchLookAndFeel&, juce::Graphics&, juce::Rectangle<float>, const BasicButtonBase&)>;
        using Action = std::function<void (const juce::MouseEvent&)>;

        /** It joins the keyboard as a child. */
        BasicButtonBase (TouchKeyboard&, const juce::String& name, Painter, Action onClick);

        bool IsPressed() const { return pressed; }
        void SetPressed (bool);

        TouchTarget target { 0 };

    private:
        void mouseDown (const juce::MouseEvent&) override { SetPressed (true); }
        void mouseDrag (const juce::MouseEvent&) override;
        void mouseUp (const juce::MouseEvent&) override;
        void visibilityChanged() override { UpdateTarget (&target, *this); }
        void enablementChanged() override { UpdateTarget (&target, *this); }
        void paint (juce::Graphics&) override;

        Painter painter;
        Action onClick;
        bool pressed = false;
    };

    using Key = BasicButtonBase;
    Key& AddKey (const juce::String& name, Key::Painter, Key::Action);

    juce::OwnedArray<Key> keys;
};

/** The keypad of the numeric editors. Its keys are named after their texts. */
class TouchNumericKeyboard : public TouchKeyboard, public HWFocusable
{
public:
    TouchNumericKeyboard();

    void ProcessKeypadKey (int key) override;
    void paint (juce::Graphics&) override;
    void resized() override;

    Signal<void> multiplyByTwoPressed, divideByTwoPressed, toggleSignPressed;
    ConstProperty<bool> applyEnabled { false }, toggleSignEnabled { false };

private:
    void AddDigitKey (int digit);
    Key& AddPictureKey (const juce::String& name, const char* picture, Signal<void>&);
    void EnableBy (ConstProperty<bool>&, Key&);
};

/** The keyboard for names: small letters, capitals and two pages of symbols. A character key is named after its text.
 */
class TouchAlphaNumericKeyboard : public TouchKeyboard, public HWFocusable
{
public:
    enum KeycapPages
    {
        Lowercase,
        Uppercase,
        Symbols1,
        Symbols2,
        numPages
    };

    enum class ShiftMode
    {
        Off,
        Once,
        Locked
    };

    TouchAlphaNumericKeyboard();

    /** Disables the keys and pages that type none of these characters. An empty text allows all. */
    void SetAllowedCharacters (const juce::String&);

    KeycapPages GetPage() const { return page; }

    /** What the shift key reads on a symbol page. */
    juce::String GetSymbolPageText() const;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    Key& AddKeycap (const juce::String& name, KeycapKind, Key::Action);
    void PaintKeycap (TouchLookAndFeel&, juce::Graphics&, juce::Rectangle<float>, const Key&, KeycapKind) const;

    bool OnLetterPage() const { return page <= Uppercase; }
    bool IsAllowed (wchar_t c) const { return allowed.isEmpty() || allowed.containsChar (juce::juce_wchar (c)); }
    bool IsPageEnabled (KeycapPages) const;
    KeycapPages GetShiftPage() const;
    KeycapPages GetAltPage() const;

    void SetPage (KeycapPages);
    void SetShiftMode (ShiftMode);
    void OnCharacterKey (wchar_t);
    void OnShiftKey (juce::Time);

    KeycapPages page = Lowercase;
    ShiftMode shiftMode = ShiftMode::Off;
    juce::String allowed;
    juce::Time lastShiftTap;
    Key *shift, *backspace, *alt, *space, *doIt; // the character keys come first in `keys`
};
