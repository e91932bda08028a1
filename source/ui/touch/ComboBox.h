#pragma once

#include "datamodel/Menu.h"
#include "ui/controls/NumberEntry.h"
#include "ui/controls/ValueControl.h"
#include "ui/touch/Images.h"
#include "ui/touch/Input.h"

/** Shows the menu of a combo box. */
class MenuLauncher
{
public:
    virtual ~MenuLauncher() = default;
    virtual void ShowMenu (std::shared_ptr<Menu>) = 0;
    virtual void CloseMenu() = 0;
};

/** The touch choice control. A double tap or a long press opens its menu, the data wheel steps, the keypad picks by
 * number. */
class TouchComboBoxBase : public juce::Component, public TouchTargettable, public TouchHWFocusable
{
public:
    enum class Style
    {
        Header,
        HeaderUnderline,
        HeaderUnderlineArrow,
        HeaderArrow,
        HeaderBackground,
        HeaderBeside,
        Plain,
        Underline,
        UnderlineArrow,
        Arrow,
        ValueOnly,
        Background,
        Numbered
    };

    struct Options
    {
        bool actsAsButton = false;  // emits `clickedSignal` instead of opening or stepping
        int itemIdOffset = 1;       // menu id = item index + this
        int typedNumberOffset = -1; // place in the list = typed number + this
        float headerFontHeight = 20, valueFontHeight = 34;
        juce::Justification headerJustification = juce::Justification::left,
                            valueJustification = juce::Justification::left;
        Style style = Style::HeaderUnderlineArrow;
        bool showsItemNumber = false;
        juce::Colour numberColour = TouchColours::ComboBoxColour3;
        bool headerShowsName = true, keepMenuOpenOnClear = false;
    };

    /** The launcher is not owned. Without one the menu never opens. */
    TouchComboBoxBase (MenuLauncher*, const juce::String& name, const Options&);
    ~TouchComboBoxBase() override;

    void SetStyle (Style);
    void SetHeaderText (const juce::String&);

    /** Shows from the next `UpdateDisplayedText` on. */
    void SetTextColour (juce::Colour colour) { textColour = colour; }

    void ClearItems();
    void AddItem (int index, const juce::String& text);
    void SetItemText (int index, const juce::String& text);
    void ChangeCurrentItemText (const juce::String& text) { SetItemText (GetSelectedItemIndex(), text); }
    void UpdateDisplayedText();

    virtual void SetSelectedItemIndex (int index, Notification) = 0;
    virtual int GetSelectedItemIndex() const = 0;

    /** Skips disabled items and never wraps. */
    virtual void MoveSelection (int steps);
    virtual void OnMenuItemChosen (int id);
    void OnComboBoxDoubleClicked();

    /** The digits that are being typed, else the number of the selected item. */
    juce::String GetNumberText() const;

    void ProcessKeypadKey (int key) override;
    void ProcessDataWheelRotation (signed char steps, bool fine) override;
    void OnDoubleTap() override { OnComboBoxDoubleClicked(); }
    void OnLongPress (bool stillInside) override;
    void UpdateTouchTarget() override { UpdateTarget (GetTouchTarget(), *this); }

    bool hitTest (int x, int y) override { return isEnabled() && juce::Component::hitTest (x, y); }
    void visibilityChanged() override;
    void enablementChanged() override;
    void focusGained (FocusChangeType) override;
    void focusLost (FocusChangeType) override;
    void resized() override;
    void paint (juce::Graphics&) override;

    Signal<void> clickedSignal, focusGainedSignal, focusLostSignal;
    ConstProperty<bool> menuOpen { false };
    const std::shared_ptr<Menu> items;
    juce::Label valueLabel, headerLabel { "headerLabel" };
    float headerSplit = 0.5f, valueSplit = 0.5f; // shares of the width in the style `HeaderBeside`
    bool canOpenMenu = true;

private:
    bool IsStyle (std::initializer_list<Style>) const;
    bool HasHeaderAbove() const { return options.style < Style::HeaderBeside; }
    int GetSelectedId() const { return GetSelectedItemIndex() + options.itemIdOffset; }
    int GetNumItems() const { return int (items->root->children.size()); }
    juce::Font GetNumberFont() const;
    int GetNumberWidth() const;
    int GetSeparatorX() const { return GetNumberFont().getStringWidth (GetNumberText()) + 20; }

    void ChooseItemAt (int position);
    void UpdateNumberFormat();
    void CloseMenu();
    void Refresh();

    MenuLauncher* launcher;
    Options options;
    juce::Colour textColour = TouchColours::ComboBoxColour3;
    TouchDownArrowImageComponent arrow { TouchColours::ComboBoxColour2, TouchColours::ComboBoxColour4 };
    NumberEntry numberEntry;
    TouchGesturesProcessor gestures { this, TouchGestureFlags::DoubleTap | TouchGestureFlags::LongPress };
};

/** A combo box whose value is the index of the selected item. A step or a pick from the menu is one gesture. */
template <class T>
class TouchComboBox : public TouchComboBoxBase, public UIControl<T>
{
public:
    TouchComboBox (MenuLauncher* menuLauncher, const juce::String& name, const Options& boxOptions)
        : TouchComboBoxBase (menuLauncher, name, boxOptions), UIControl<T> (T())
    {
    }

    void SetSelectedItemIndex (int index, Notification notification) override
    {
        this->SetValue (T (index), notification);
    }
    int GetSelectedItemIndex() const override { return int (this->value.Get()); }
    void OnValueChanged() override { UpdateDisplayedText(); }

    void MoveSelection (int steps) override
    {
        this->gestureActive.Set (true);
        TouchComboBoxBase::MoveSelection (steps);
        this->gestureActive.Set (false);
    }

    void OnMenuItemChosen (int id) override
    {
        this->gestureActive.Set (true);
        TouchComboBoxBase::OnMenuItemChosen (id);
        this->gestureActive.Set (false);
    }
};
