/*
 * Replaces the drawing, the fonts and a few sizes of JUCE's V2 look by overriding its callbacks;
 * whatever has no override here keeps the V2 behaviour. Components call these methods on the
 * message thread while they lay themselves out and paint, so sizes and fonts decide where things
 * stand as well as how they look. The class adds no data members of its own, so each call has to
 * work from its arguments and from the colours the base class holds. The protected helpers are
 * shared with derived looks.
 */
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** The first layer of the desktop look: JUCE's standard components in the dark palette and in Roboto. */
class ZunSimpleLookAndFeel : public juce::LookAndFeel_V2
{
public:
    ZunSimpleLookAndFeel();

    // Scroll bars
    int getMinimumScrollbarThumbSize (juce::ScrollBar&) override { return scrollbarSize; }
    // A viewport with no thickness of its own asks for this width. FitScreen adds the viewport's
    // thickness to the window: content too wide for the screen makes it 12 pixels higher, if this
    // look is in use.
    int getDefaultScrollbarWidth() override { return scrollbarSize; }
    // The buttons take their length off the track: a bar 200 long keeps 200 - 2 * 12 = 176 for the
    // thumb.
    int getScrollbarButtonSize (juce::ScrollBar&) override { return scrollbarSize; }
    // `direction` counts clockwise: 0 is up, 1 right, 2 down and 3 left.
    void drawScrollbarButton (juce::Graphics&, juce::ScrollBar&, int width, int height, int direction, bool vertical,
                              bool over, bool down) override;
    // `thumbStart` runs along the bar in the component's own coordinates, not from `x` or `y`. A
    // `thumbSize` of 0 means that the track is too short for a thumb.
    void drawScrollbar (juce::Graphics&, juce::ScrollBar&, int x, int y, int width, int height, bool vertical,
                        int thumbStart, int thumbSize, bool over, bool down) override;

    // Buttons
    juce::Font getTextButtonFont (juce::TextButton&, int buttonHeight) override;
    // The colour comes already chosen for the toggle state; hovering and pressing are left to this
    // method.
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool highlighted,
                               bool down) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool highlighted, bool down) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool highlighted, bool down) override;
    void drawTickBox (juce::Graphics&, juce::Component&, float x, float y, float width, float height, bool ticked,
                      bool enabled, bool over, bool down) override;
    void drawImageButton (juce::Graphics&, juce::Image*, int x, int y, int width, int height,
                          const juce::Colour& overlay, float opacity, juce::ImageButton&) override;

    // Alerts
    void playAlertSound() override {}
    // The caller owns the returned window. `numButtons` says how many of the three labels count;
    // with 1, only `button1` does.
    juce::AlertWindow* createAlertWindow (const juce::String& title, const juce::String& message,
                                          const juce::String& button1, const juce::String& button2,
                                          const juce::String& button3, juce::MessageBoxIconType, int numButtons,
                                          juce::Component* associated) override;
    void drawAlertBox (juce::Graphics&, juce::AlertWindow&, const juce::Rectangle<int>& textArea,
                       juce::TextLayout&) override;
    // The box measures its text in the title and message fonts, so a larger font also makes a
    // larger window.
    juce::Font getAlertWindowTitleFont() override;
    juce::Font getAlertWindowMessageFont() override;
    juce::Font getAlertWindowFont() override;
    // `progress` lies outside 0 to 1 when the amount of work is unknown, so it can't be used as a
    // length unchecked.
    void drawProgressBar (juce::Graphics&, juce::ProgressBar&, int width, int height, double progress,
                          const juce::String& text) override;

    // Menus
    void preparePopupMenuWindow (juce::Component&) override;
    juce::Font getPopupMenuFont() override;
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    // `icon` and `textColour` are null for items that have none of their own.
    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>& area, bool separator, bool active,
                            bool highlighted, bool ticked, bool subMenu, const juce::String& text,
                            const juce::String& shortcut, const juce::Drawable* icon,
                            const juce::Colour* textColour) override;
    void drawPopupMenuSectionHeader (juce::Graphics&, const juce::Rectangle<int>& area,
                                     const juce::String& name) override;
    int getDefaultMenuBarHeight() override { return 20; }
    void drawMenuBarBackground (juce::Graphics&, int width, int height, bool over, juce::MenuBarComponent&) override;
    void drawMenuBarItem (juce::Graphics&, int width, int height, int index, const juce::String& text, bool overItem,
                          bool menuOpen, bool overBar, juce::MenuBarComponent&) override;

    // Text
    void fillTextEditorBackground (juce::Graphics&, int width, int height, juce::TextEditor&) override;
    void drawTextEditorOutline (juce::Graphics&, int width, int height, juce::TextEditor&) override;
    juce::Font getComboBoxFont (juce::ComboBox&) override;
    // The combo box takes ownership of the new label.
    juce::Label* createComboBoxTextBox (juce::ComboBox&) override;
    juce::Font getLabelFont (juce::Label&) override;

    // Sliders
    void drawLinearSliderBackground (juce::Graphics&, int x, int y, int width, int height, float position,
                                     float minPosition, float maxPosition, juce::Slider::SliderStyle,
                                     juce::Slider&) override;
    void drawLinearSliderThumb (juce::Graphics&, int x, int y, int width, int height, float position, float minPosition,
                                float maxPosition, juce::Slider::SliderStyle, juce::Slider&) override;

    // Windows and tables
    void drawTooltip (juce::Graphics&, const juce::String& text, int width, int height) override;
    void drawBubble (juce::Graphics&, juce::BubbleComponent&, const juce::Point<float>& tip,
                     const juce::Rectangle<float>& body) override;
    void drawCornerResizer (juce::Graphics&, int width, int height, bool over, bool dragging) override;
    void drawResizableWindowBorder (juce::Graphics&, int, int, const juce::BorderSize<int>&,
                                    juce::ResizableWindow&) override
    {
    }
    void drawStretchableLayoutResizerBar (juce::Graphics&, int width, int height, bool vertical, bool over,
                                          bool dragging) override;
    void drawTableHeaderBackground (juce::Graphics&, juce::TableHeaderComponent&) override;
    // The origin is already at the column's left edge. `flags` carries the sort direction among
    // other column properties.
    void drawTableHeaderColumn (juce::Graphics&, juce::TableHeaderComponent&, const juce::String& name, int id,
                                int width, int height, bool over, bool down, int flags) override;

protected:
    /** Where the parts of a pop-up menu item stand. It draws in the current colour. */
    struct MenuItemLayout
    {
        // `indent` must stay declared after `height`, which it reads during initialisation.
        // Integer division rounds down: a height of 22 gives 110 / 4 = 27.
        int width, height, indent = height * 5 / 4;

        void DrawIcon (juce::Graphics&, const juce::Drawable&) const;
        void DrawText (juce::Graphics&, const juce::String&, const juce::Font&) const;
        void DrawShortcut (juce::Graphics&, const juce::String&, const juce::Font&) const;
        void DrawArrow (juce::Graphics&, const juce::Font&) const;
    };

    static juce::Colour GetTextColour (const juce::Button&);
    static void DrawTooltipText (juce::Graphics&, const juce::String&, int width, int height);

    /** The slider's value as a share of a length, from 0 to 1; 0 where there is no length. */
    static float GetShare (const juce::Slider&, double length);

private:
    // Private, so a derived look that wants another size has to override all three scroll bar
    // getters.
    static constexpr int scrollbarSize = 12;
};
