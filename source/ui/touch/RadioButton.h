#pragma once

#include "ui/touch/Buttons.h"

/** Whether a group of buttons has a header above it, and bracket lines around it. */
enum class RadioHeaderStyle
{
    Lines,
    HeaderAndLines,
    Header,
    Plain
};

/** The grid, header and look of a radio button, whatever kind of value it picks. */
class TouchRadioButtonBase : public TouchButtonContainerComponent, public TouchMultiTargettable
{
public:
    TouchTarget* GetLeftmostTouchTarget() override { return FindFirstTarget (&juce::Component::getX); }
    TouchTarget* GetTopmostTouchTarget() override { return FindFirstTarget (&juce::Component::getY); }

    void OnPointerOutside() override { SetPressedButton (GetChosenButton()); }
    void mouseDown (const juce::MouseEvent&) override;
    bool hitTest (int x, int y) override { return isEnabled() && juce::Component::hitTest (x, y); }
    void setVisible (bool) override;
    void enablementChanged() override { ShowEnablement (*this, nullptr); }
    void focusGained (FocusChangeType) override { focusGainedSignal.Emit(); }
    void focusLost (FocusChangeType) override { focusLostSignal.Emit(); }
    void paint (juce::Graphics&) override;
    void resized() override;

    Signal<void> focusGainedSignal, focusLostSignal;

protected:
    using Button = TouchDrawableToggleButton;

    TouchRadioButtonBase (int columns, RadioHeaderStyle, const juce::String& headerText, juce::Colour lineColour);

    static std::unique_ptr<Button> MakeTextButton (const juce::String& text, std::function<void (bool)> onToggled);
    Button* Add (std::unique_ptr<Button>, int position);

    /** Null when no button stands for the value. */
    virtual Button* GetChosenButton() const = 0;
    void ShowChoice();

private:
    struct Entry
    {
        std::unique_ptr<Button> button;
        int position;
    };

    bool HasHeader() const
    {
        return headerStyle == RadioHeaderStyle::HeaderAndLines || headerStyle == RadioHeaderStyle::Header;
    }
    TouchTarget* FindFirstTarget (int (juce::Component::*coordinate)() const) const;

    juce::Label headerLabel;
    int columns, positionCount = 0;
    RadioHeaderStyle headerStyle;
    juce::Colour colour;
    std::vector<Entry> buttons;
};

/** A group of buttons, of which the one that stands for the value is on. */
template <class T>
class TouchRadioButton : public TouchRadioButtonBase, public UIControl<T>
{
public:
    /** With 0 columns all buttons stand in one row. */
    TouchRadioButton (int numColumns, RadioHeaderStyle style, const juce::String& headerText, juce::Colour lineColour)
        : TouchRadioButtonBase (numColumns, style, headerText, lineColour), UIControl<T> (T())
    {
    }

    /** Positions count in reading order. Null when there is a button for that value already. */
    Button* AddButton (std::unique_ptr<Button> button, T choice, int position)
    {
        if (! buttonsByValue.emplace (choice, button.get()).second)
            return nullptr;

        button->released.Connect (this->value, [this, choice] { Pick (choice); });
        return Add (std::move (button), position);
    }

    Button* AddTextButton (const juce::String& text, T choice, int position, std::function<void (bool)> onToggled = {})
    {
        return AddButton (MakeTextButton (text, std::move (onToggled)), choice, position);
    }

    void OnValueChanged() override { ShowChoice(); }

private:
    void Pick (T choice)
    {
        if (choice != this->value.Get())
            this->SetValue (choice, Notification::UserChange);
    }

    Button* GetChosenButton() const override
    {
        const auto found = buttonsByValue.find (this->value.Get());
        return found != buttonsByValue.end() ? found->second : nullptr;
    }

    std::map<T, Button*> buttonsByValue;
};
