#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** A combo box that groups a long list into named sub-menus. */
class ComboBoxWithSubMenus : public juce::ComboBox
{
public:
    using juce::ComboBox::ComboBox;

    /** The sub-menu is made when there is none of that name; an empty name means the root. */
    void AddItemToSubMenu (const juce::String& subMenuName, const juce::String& itemText, int itemId);

    /** Shows the items as they are: no tick, and no placeholder for an empty list. */
    void showPopup() override;

    bool keyPressed (const juce::KeyPress&) override;

    /** Takes the arrow keys' steps, which are -1 and 1. The framework finds its place in the list by the text that is
       shown, and so begins at the top when that is no item's. */
    std::function<void (int direction)> onStep;

    /** The last moment to fill the list. */
    std::function<void()> beforeListOpens;

    /** Tells of an item that is chosen from the list also when it was selected before. */
    bool tellsEveryChoice = false;
};

class RightClickListener
{
public:
    virtual ~RightClickListener() = default;
    virtual void OnRightClick (juce::ComboBox&) = 0;
};

/** The editor's drop-down list. The look-and-feel reads its public fields. */
class ExtendedComboBox : public ComboBoxWithSubMenus, public RightClickListener
{
public:
    enum class Style
    {
        standard,
        simple,
        outlined
    };
    friend auto Names (Style) { return std::array { "standard", "simple", "outlined" }; }

    /** Takes the place of opening the list. */
    using MouseDownHandler = std::function<void (const juce::MouseEvent&)>;

    ExtendedComboBox (const juce::String& componentName, Style, juce::Colour textColour, const juce::Font&,
                      MouseDownHandler = {});

    void SetTextColour (juce::Colour);
    void OnRightClick (juce::ComboBox&) override;
    void mouseDown (const juce::MouseEvent&) override;

    juce::Font font;
    Style style;
    RightClickListener* rightClickListener = nullptr;
    juce::Colour textColour;
    juce::String allowedCharacters;
    int maxTextLength = 0, textInset = 2;
    bool restrictedTextEditing = false;

private:
    MouseDownHandler mouseDownHandler;
};

/** A label that is edited with one click. Unless `maxTextLength` is 0, only so many of the allowed characters get in.
 */
class EditLabel : public juce::Label
{
public:
    EditLabel (const juce::String& componentName, const juce::String& text, int maxTextLength,
               const juce::String& allowedCharacters);

private:
    juce::TextEditor* createEditorComponent() override;

    int maxTextLength;
    juce::String allowedCharacters;
};
