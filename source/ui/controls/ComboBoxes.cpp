/*
 * Combo boxes that report a choice before the call that makes it returns, and a label that limits
 * what is typed into it. The list is the box's own root menu, which may hold submenus, and it
 * opens without blocking; a callback takes the choice later. Arrow keys go through the same
 * synchronous report, or to a step handler if there is one.
 */
#include "ui/controls/ComboBoxes.h"

void ComboBoxWithSubMenus::AddItemToSubMenu (const juce::String& subMenuName, const juce::String& itemText, int itemId)
{
    // Without a submenu name, the item goes to the top level. The box takes text before ID, the
    // menus below take ID before text.
    if (subMenuName.isEmpty())
        return addItem (itemText, itemId);

    // Searches nested menus too and adds to the first submenu of that name, so repeated calls
    // share one.
    for (juce::PopupMenu::MenuItemIterator items (*getRootMenu(), true); items.next();)
        if (auto& item = items.getItem(); item.subMenu != nullptr && item.text == subMenuName)
            return item.subMenu->addItem (itemId, itemText);

    juce::PopupMenu subMenu;
    subMenu.addItem (itemId, itemText);
    getRootMenu()->addSubMenu (subMenuName, std::move (subMenu));
}

void ComboBoxWithSubMenus::showPopup()
{
    // Runs before the count, so that it can still fill the menu.
    if (beforeListOpens)
        beforeListOpens();

    // An empty menu never opens, so it would never report that it has closed, and the box would stay shut for good.
    if (getRootMenu()->getNumItems() == 0)
        return hidePopup();

    // The box may be deleted while its menu is open; the guarded pointer is then null.
    const auto onClosed = [box = SafePointer<ComboBoxWithSubMenus> (this)] (int chosenId)
    {
        if (box == nullptr)
            return;

        box->hidePopup();
        // 0 means that the menu was closed without a choice.
        if (chosenId == 0)
            return;

        // Setting the ID that is already selected would tell nobody. Clearing it silently first
        // makes the same choice count as a change.
        if (box->tellsEveryChoice)
            box->setSelectedId (0, juce::dontSendNotification);

        // At once, or older news of the value could take the choice back before anybody hears of it.
        box->setSelectedId (chosenId, juce::sendNotificationSync);
    };

    // The look needs the box's inner label for the menu's options, and it can only be reached as a
    // child.
    for (auto* child : getChildren())
        if (auto* label = dynamic_cast<juce::Label*> (child))
        {
            auto& look = getLookAndFeel();
            getRootMenu()->setLookAndFeel (&look);
            return getRootMenu()->showMenuAsync (look.getOptionsForComboBoxPopupMenu (*this, *label), onClosed);
        }
}

// An arrow key's choice is told at once, too.
bool ComboBoxWithSubMenus::keyPressed (const juce::KeyPress& key)
{
    using Key = juce::KeyPress;
    const auto goesBack = key == Key::upKey || key == Key::leftKey;

    // The step handler replaces the normal change of selection: -1 for up and left, 1 for down and
    // right.
    if (onStep && (goesBack || key == Key::downKey || key == Key::rightKey))
        return onStep (goesBack ? -1 : 1), true;

    const auto idBefore = getSelectedId();
    const auto isTaken = juce::ComboBox::keyPressed (key);

    if (const auto chosenId = getSelectedId(); chosenId != idBefore)
    {
        // The base class has already moved the selection and would report it later. Going back
        // silently makes the next line a real change, which is reported at once.
        setSelectedId (idBefore, juce::dontSendNotification);
        setSelectedId (chosenId, juce::sendNotificationSync);
    }

    return isTaken;
}

ExtendedComboBox::ExtendedComboBox (const juce::String& name, Style boxStyle, juce::Colour colour,
                                    const juce::Font& textFont, MouseDownHandler handler)
    : ComboBoxWithSubMenus (name), font (textFont), style (boxStyle), textColour (colour),
      mouseDownHandler (std::move (handler))
{
    setColour (textColourId, colour);
    setColour (arrowColourId, colour);
    setColour (backgroundColourId, { 40, 40, 43 });
}

void ExtendedComboBox::SetTextColour (juce::Colour colour)
{
    textColour = colour;
    setColour (textColourId, colour);
    repaint();
}

void ExtendedComboBox::OnRightClick (juce::ComboBox& box)
{
    if (rightClickListener != nullptr)
        rightClickListener->OnRightClick (box);
}

void ExtendedComboBox::mouseDown (const juce::MouseEvent& event)
{
    // The order matters: a right or Ctrl click never opens the list, and a handler, if set, takes
    // over all other presses.
    if (event.mods.isPopupMenu() || event.mods.isCtrlDown())
        OnRightClick (*this);
    else if (mouseDownHandler)
        mouseDownHandler (event);
    else if (! isPopupActive()) // the press that closes the list would open it again as it ends
        ComboBoxWithSubMenus::mouseDown (event);
}

EditLabel::EditLabel (const juce::String& name, const juce::String& text, int maxLength, const juce::String& allowed)
    : juce::Label (name, text), maxTextLength (maxLength), allowedCharacters (allowed)
{
    // Editing starts with a single click, and losing the focus keeps the text.
    setEditable (true, false, false);
}

juce::TextEditor* EditLabel::createEditorComponent()
{
    auto* textEditor = juce::Label::createEditorComponent();
    textEditor->applyFontToAllText (getFont());
    // A length of 0 means no limit, and the allowed characters are then not applied either.
    if (maxTextLength != 0)
        textEditor->setInputRestrictions (maxTextLength, allowedCharacters);
    textEditor->setIndents (1, 2);
    return textEditor;
}
