/*
 * Shows the chosen item of a menu as text, with an optional header, number and arrow, and lets the
 * user change it by menu, wheel or typed number. The items live in a menu shared with the
 * launcher, and an item's id is its index plus `itemIdOffset`. The three ways of choosing end in
 * SetSelectedItemIndex() as a user change. The style decides which parts are visible, resized()
 * places them, and paint() draws what the labels and the arrow do not. Changes to the text or the
 * typed number go through Refresh(), because they can move the value.
 */
#include "ui/touch/ComboBox.h"

TouchComboBoxBase::TouchComboBoxBase (MenuLauncher* menuLauncher, const juce::String& name, const Options& boxOptions)
    : juce::Component (name), items (std::make_shared<Menu> (name)), launcher (menuLauncher), options (boxOptions)
{
    const auto addLabel =
        [this] (juce::Label& label, const juce::Font& font, juce::Colour colour, juce::Justification justification)
    {
        label.setFont (font);
        label.setColour (juce::Label::textColourId, colour);
        label.setColour (juce::Label::backgroundColourId, juce::Colours::transparentBlack);
        label.setJustificationType (justification);
        // Touches pass through the labels to the box itself.
        label.setInterceptsMouseClicks (false, false);
        addChildComponent (label);
    };
    addLabel (valueLabel,
              TouchLookAndFeel::GetFor (*this).GetTouchComboBoxFont().withPointHeight (options.valueFontHeight),
              textColour, options.valueJustification);
    addLabel (headerLabel, WithCapHeight (GetNumberFont(), options.headerFontHeight), TouchColours::HeaderText,
              options.headerJustification);
    headerLabel.setText (options.headerShowsName ? name : "", juce::dontSendNotification);
    addChildComponent (arrow);

    gestures.AddListener (this);
    setWantsKeyboardFocus (true);
    // Comes last, since it works on the labels and the arrow prepared above and makes visible
    // those that the style needs.
    SetStyle (options.style);
}

TouchComboBoxBase::~TouchComboBoxBase()
{
    items->callback = nullptr; // the launcher may hold on to the menu
}

bool TouchComboBoxBase::IsStyle (std::initializer_list<Style> styles) const
{
    return std::find (styles.begin(), styles.end(), options.style) != styles.end();
}

void TouchComboBoxBase::SetStyle (Style style)
{
    options.style = style;
    // In HeaderBeside the label stays hidden but still holds the text, colour and bounds from
    // which paint() draws the value.
    valueLabel.setVisible (style != Style::HeaderBeside);
    headerLabel.setVisible (HasHeaderAbove());
    arrow.setVisible (
        IsStyle ({ Style::HeaderUnderlineArrow, Style::HeaderArrow, Style::UnderlineArrow, Style::Arrow }));
    SetHighlightMargins (0, style == Style::Background ? 0 : 15, 0, 0);
    // Visibility has to be settled by now: resized() ends the value at the arrow only if the arrow
    // is visible.
    Refresh();
}

void TouchComboBoxBase::SetHeaderText (const juce::String& text)
{
    // The menu's root carries the same text as the header.
    items->root->text = text;
    headerLabel.setText (text, juce::dontSendNotification);
    repaint();
}

void TouchComboBoxBase::Refresh()
{
    // Called directly because JUCE calls it just for a change of size, while a longer number
    // shifts the value at the same size.
    resized();
    repaint();
}

// ---- Items

void TouchComboBoxBase::ClearItems()
{
    // Closes the menu before its items vanish, unless the option lets it stay open, for instance
    // while the list is filled anew.
    if (menuOpen.Get() && ! options.keepMenuOpenOnClear)
        CloseMenu();

    items->Clear();
    valueLabel.setText ({}, juce::dontSendNotification);
    UpdateNumberFormat();
}

void TouchComboBoxBase::AddItem (int index, const juce::String& text)
{
    items->root->AddItem (index + options.itemIdOffset, text, true);
    UpdateNumberFormat();
    // The selection may have been set before its item arrived; the text can be shown from now on.
    if (index == GetSelectedItemIndex())
        UpdateDisplayedText();
}

void TouchComboBoxBase::SetItemText (int index, const juce::String& text)
{
    // Works even if the list has no such item, so the box can show a text of its own.
    if (index == GetSelectedItemIndex())
        valueLabel.setText (text, juce::dontSendNotification);
    if (const auto item = items->root->FindItemWithId (index + options.itemIdOffset))
        item->text = text;
    // Lets an open menu follow the new text.
    items->changed.Emit();
}

void TouchComboBoxBase::UpdateDisplayedText()
{
    items->selectedId.Set (GetSelectedId());
    // A selection without an item leaves the old text and colour standing.
    if (const auto item = items->root->FindItemWithId (GetSelectedId()))
    {
        // An amount of 0 keeps the colour; 0.5 divides its channels by 1.5, leaving about two
        // thirds for a disabled item.
        valueLabel.setColour (juce::Label::textColourId, textColour.darker (item->enabled ? 0 : 0.5f));
        valueLabel.setText (item->text, juce::dontSendNotification);
    }
    Refresh();
}

void TouchComboBoxBase::UpdateNumberFormat()
{
    // Finds the number farthest from zero that can be typed, for its count of digits. With 128
    // items and an offset of 64 the range is -64 to 63, so 64 gives two digits and a sign; without
    // an offset, 128 gives three digits.
    const auto largest = std::max (options.typedNumberOffset, GetNumItems() - options.typedNumberOffset);
    numberEntry.SetFormat (unsigned (juce::String (largest).length()), 0,
                           options.typedNumberOffset > 0 ? NumberEntry::allowNegative : NumberEntry::forbidNegative);
}

// ---- Choosing

void TouchComboBoxBase::ChooseItemAt (int position)
{
    // Positions count through the list, while the selection goes by id: with an `itemIdOffset` of
    // 1, an item with id 5 has index 4 wherever it stands. The position must exist, as it is not
    // checked here.
    SetSelectedItemIndex (items->root->children[size_t (position)]->id - options.itemIdOffset,
                          Notification::UserChange);
}

void TouchComboBoxBase::MoveSelection (int steps)
{
    const auto& list = items->root->children;
    const auto current =
        std::find_if (list.begin(), list.end(), [this] (auto& item) { return item->id == GetSelectedId(); });
    // Without a current item there is nothing to step from.
    if (current == list.end())
        return;

    const auto isEnabled = [&] (int position) { return list[size_t (position)]->enabled; };
    // Zero steps are ruled out because they would choose the current item again and report it as a
    // change by the user.
    if (const auto position = StepToEnabled (int (current - list.begin()), steps, GetNumItems(), isEnabled);
        position && steps != 0)
        ChooseItemAt (*position);
}

void TouchComboBoxBase::OnComboBoxDoubleClicked()
{
    if (! isEnabled() || menuOpen.Get() || ! canOpenMenu)
        return;
    // With no menu to show, the box acts as a button and leaves the response to whoever listens.
    if (options.actsAsButton || GetNumItems() == 0 || launcher == nullptr)
        return clickedSignal.Emit();

    // Set before the launcher is called, since OnMenuItemChosen() ignores a choice that comes
    // while no menu is open.
    menuOpen.Set (true);
    items->selectedId.Set (GetSelectedId());
    // Captures this box, which is why the destructor clears it.
    items->callback = [this] (int id) { OnMenuItemChosen (id); };
    launcher->ShowMenu (items);
}

void TouchComboBoxBase::OnMenuItemChosen (int id)
{
    // `noId` means that the menu closed without a choice. Otherwise the selection changes while
    // the menu still counts as open.
    if (menuOpen.Get() && id != MenuItem::noId)
        SetSelectedItemIndex (id - options.itemIdOffset, Notification::UserChange);
    menuOpen.Set (false);
}

void TouchComboBoxBase::CloseMenu()
{
    // Leaves `menuOpen` alone; OnMenuItemChosen() clears it.
    if (launcher != nullptr)
        launcher->CloseMenu();
}

void TouchComboBoxBase::OnLongPress (bool stillInside)
{
    if (stillInside)
        OnComboBoxDoubleClicked();
}

void TouchComboBoxBase::ProcessDataWheelRotation (signed char steps, bool)
{
    // A turn in either direction counts as one click, however many steps it has.
    if (options.actsAsButton)
        clickedSignal.Emit();
    else
        MoveSelection (steps);
}

void TouchComboBoxBase::ProcessKeypadKey (int key)
{
    // Enter has two meanings: it opens the menu or, once a number has been started, confirms that
    // number.
    if (key == KeypadKey::enter && ! numberEntry.IsEntering())
        return OnComboBoxDoubleClicked();

    // Read before the keys are handled, because enter clears the entry.
    const auto typed = numberEntry.text.Get().getIntValue();
    if (KeypadKey::IsDigit (key))
        numberEntry.AppendDigit (unsigned (key));
    else if (key == KeypadKey::sign)
        numberEntry.ToggleSign();
    else if (key == KeypadKey::enter)
        numberEntry.Clear();
    Refresh();

    // The number is a position counted from `typedNumberOffset`, held within the list. With 128
    // items and an offset of 64, typing 5 chooses position 69, and -70 gives -6, which becomes 0.
    if (key == KeypadKey::enter && GetNumItems() > 0)
        ChooseItemAt (juce::jlimit (0, GetNumItems() - 1, typed + options.typedNumberOffset));
}

// ---- Focus and enablement

void TouchComboBoxBase::visibilityChanged()
{
    UpdateTouchTarget();
    // The menu must not stay open for a box that can no longer be seen.
    if (! isVisible())
        CloseMenu();
}

void TouchComboBoxBase::enablementChanged()
{
    ShowEnablement (*this, GetTouchTarget());
    if (! isEnabled())
        CloseMenu();
    enabled.Set (isEnabled());
}

void TouchComboBoxBase::focusGained (FocusChangeType)
{
    GrabHWFocus();
    arrow.SetForegroundColour (TouchColours::ComboBoxColour1);
    repaint();
    focusGainedSignal.Emit();
}

void TouchComboBoxBase::focusLost (FocusChangeType)
{
    // A number not confirmed with enter is dropped, and the selection stays as it was.
    numberEntry.Clear();
    arrow.SetForegroundColour (TouchColours::ComboBoxColour4);
    Refresh();
    focusLostSignal.Emit();
}

// ---- Layout and painting

juce::String TouchComboBoxBase::GetNumberText() const
{
    // Shows the id and not the index: with an `itemIdOffset` of 1 the first item reads 1.
    return numberEntry.IsEntering() ? numberEntry.text.Get() : juce::String (GetSelectedId());
}

juce::Font TouchComboBoxBase::GetNumberFont() const
{
    return WithCapHeight (FontsCache::GetDefaultFont (FontStyle::semiBold, 1), options.valueFontHeight);
}

/** The room left of the value: one figure more than the number has. */
int TouchComboBoxBase::GetNumberWidth() const
{
    if (! numberEntry.IsEntering() && ! options.showsItemNumber)
        return 0;
    return (GetNumberText().length() + 1) * valueLabel.getFont().getStringWidth ("1");
}

void TouchComboBoxBase::resized()
{
    const auto width = getWidth(), height = getHeight();
    if (width == 0) // also while it is being built, when there is no selection to ask for yet
        return;

    if (options.style == Style::HeaderBeside)
    {
        // The bounds matter though paint() draws the texts itself, because it takes both boxes
        // from these labels.
        headerLabel.setBounds (0, 0, int (float (width) * headerSplit), height);
        return valueLabel.setBounds (headerLabel.getRight(), 0, int (float (width) * valueSplit), height);
    }

    // With a header above and a size of 200 by 70, the side is 20, the arrow lies at 170, 35 and
    // the value ends at 165, a quarter of a side before it. The row is the lower 48, less 2 at top
    // and bottom.
    const auto side = int (float (height) * (HasHeaderAbove() ? 0.286f : 0.5f));
    headerLabel.setBounds (0, 0, width, height * 4 / 10);
    arrow.setBounds (width - 3 * side / 2, HasHeaderAbove() ? height * 509 / 1000 : (height - side) / 2, side, side);

    const auto row = getLocalBounds().removeFromBottom (HasHeaderAbove() ? height * 695 / 1000 : height).reduced (0, 2);
    constexpr int textGap = 10; // keeps the value off the edge of its box, or off the separator
    const auto onBackground = IsStyle ({ Style::HeaderBackground, Style::Background });
    // Numbered starts at a fixed separator, so values line up however long their numbers are. The
    // other styles make room just for a number that is shown.
    const auto indent =
        options.style == Style::Numbered ? GetSeparatorX() + textGap : GetNumberWidth() + (onBackground ? textGap : 0);
    valueLabel.setBounds (row.withRight (arrow.isVisible() ? arrow.getX() - side / 4 : width).withTrimmedLeft (indent));
}

void TouchComboBoxBase::paint (juce::Graphics& g)
{
    auto& look = TouchLookAndFeel::GetFor (*this);
    if (options.style == Style::HeaderBeside)
        return look.DrawValueBox (g, headerLabel.getText(), valueLabel.getText(), getLocalBounds(),
                                  headerLabel.getBounds(), valueLabel.getBounds(),
                                  headerLabel.findColour (juce::Label::textColourId),
                                  valueLabel.findColour (juce::Label::textColourId), {}, true, HasHWFocus(),
                                  options.headerJustification, options.valueJustification, outlineThickness);

    if (IsStyle ({ Style::HeaderBackground, Style::Background }))
    {
        const auto box = getLocalBounds().reduced (int (fillInset));
        // Without the focus the overlay is transparent and leaves the base colour as it is.
        g.setColour (TouchColours::ComboBoxColour5.overlaidWith (HasHWFocus() ? fillColour : juce::Colour()));
        // With a header above, the fill starts at the value, so the header stays off it.
        g.fillRoundedRectangle ((HasHeaderAbove() ? box.withTop (valueLabel.getY()) : box).toFloat(),
                                TouchLookAndFeel::corner);
    }

    // The same width for which resized() leaves room. A number being typed therefore appears even
    // where item numbers are off, and in the accent colour until it is confirmed.
    if (GetNumberWidth() > 0)
        look.DrawComboBoxValueText (g, getWidth(), getHeight(), HasHeaderAbove(), false, GetNumberText(),
                                    numberEntry.IsEntering() ? TouchColours::SelectionAccent : options.numberColour,
                                    GetNumberFont(), juce::Justification::left);

    if (options.style == Style::Numbered)
    {
        g.setColour (TouchColours::ComboBoxColour6);
        g.drawVerticalLine (GetSeparatorX(), 2, float (getHeight() - 2));
    }

    if (IsStyle ({ Style::HeaderUnderline, Style::HeaderUnderlineArrow, Style::Underline, Style::UnderlineArrow }))
        look.DrawComboBoxUnderline (g, HasHWFocus(), getLocalBounds().toFloat(), TouchColours::ComboBoxColour4);
}
