/*
 * Replaces JUCE's own widget painting with flat shapes, by overriding the virtual methods that
 * JUCE calls on the look a component uses. One look can serve many widgets, so the methods get the
 * widget and its state as arguments, and the only thing stored is a folder picture loaded on
 * demand. The second class derives from the first and replaces the scroll bar and linear slider.
 * Overriding the slider's background or thumb alone also takes effect in the inherited slider
 * painter, which calls both.
 */
#pragma once

#include "ui/controls/Markers.h"
#include "ui/controls/SimpleLookAndFeel.h"

/** The look of every desktop window and widget: flat rounded shapes in the dark palette. */
class ZunLookAndFeel : public ZunSimpleLookAndFeel, public SharedLookAndFeel, public juce::DeletedAtShutdown
{
public:
    // JUCE deletes objects of this kind that still exist when it shuts down, so a look meant to
    // live that long has to be created with new and have no other owner then.
    ZunLookAndFeel();

    // Scroll bars and buttons
    bool areScrollbarButtonsVisible() override { return false; }
    // The mouse flags are ignored, so the thumb looks the same at rest, under the mouse and while
    // dragged.
    void drawScrollbar (juce::Graphics&, juce::ScrollBar&, int x, int y, int width, int height, bool vertical,
                        int thumbStart, int thumbSize, bool over, bool down) override;
    // A toggled button is painted like a pressed one, which drawButtonText has to follow.
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool highlighted,
                               bool down) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool highlighted, bool down) override;

    // File browser
    const juce::Drawable* getDefaultFolderImage() override;
    juce::AttributedString createFileChooserHeaderText (const juce::String& title,
                                                        const juce::String& instructions) override;
    // The icon, time and index are ignored; a row shows a picture chosen by the file's extension,
    // the name, and the size unless it is a directory.
    void drawFileBrowserRow (juce::Graphics&, int width, int height, const juce::File&, const juce::String& name,
                             juce::Image* icon, const juce::String& size, const juce::String& time, bool isDirectory,
                             bool selected, int index, juce::DirectoryContentsDisplayComponent&) override;
    // The button is made with new and passes to the caller, which has to delete it.
    juce::Button* createFileBrowserGoUpButton() override;
    // The preview and the list may be null. The path box, the name box and the button are used
    // without a test and must exist.
    void layoutFileBrowserComponent (juce::FileBrowserComponent&, juce::DirectoryContentsDisplayComponent* list,
                                     juce::FilePreviewComponent*, juce::ComboBox* pathBox,
                                     juce::TextEditor* filenameBox, juce::Button* upButton) override;

    // Menus
    juce::Font getPopupMenuFont() override;
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    // The colour of a single item is not used, so setting one on a menu entry has no effect in
    // this look.
    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>& area, bool separator, bool active,
                            bool highlighted, bool ticked, bool subMenu, const juce::String& text,
                            const juce::String& shortcut, const juce::Drawable* icon,
                            const juce::Colour* textColour) override;
    void drawPopupMenuUpDownArrow (juce::Graphics&, int width, int height, bool up) override;
    // Virtual so that a derived look can change the tick without repeating the rest of the item.
    // It is called after the icon and before the text.
    virtual void DrawPopupMenuTick (juce::Graphics&, const juce::Font& itemFont, const juce::Rectangle<int>& itemArea);

    // Combo boxes and labels
    void drawComboBox (juce::Graphics&, int width, int height, bool down, int, int, int, int, juce::ComboBox&) override;
    juce::Font getComboBoxFont (juce::ComboBox&) override;
    // Sets the label's font and colours as well as its bounds, so values set on the label directly
    // may be overwritten here.
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;
    juce::PopupMenu::Options getOptionsForComboBoxPopupMenu (juce::ComboBox&, juce::Label&) override;
    // Reads the label's colour ids each time, and leaves the text out while the label is being
    // edited.
    void drawLabel (juce::Graphics&, juce::Label&) override;

    // Sliders
    void drawLinearSlider (juce::Graphics&, int x, int y, int width, int height, float position, float minPosition,
                           float maxPosition, juce::Slider::SliderStyle, juce::Slider&) override;
    void drawLinearSliderBackground (juce::Graphics&, int x, int y, int width, int height, float position,
                                     float minPosition, float maxPosition, juce::Slider::SliderStyle,
                                     juce::Slider&) override;
    // Called by drawLinearSlider after the track, with the same arguments as the background.
    void drawLinearSliderThumb (juce::Graphics&, int x, int y, int width, int height, float position, float minPosition,
                                float maxPosition, juce::Slider::SliderStyle, juce::Slider&) override;
    // JUCE shortens the slider's travel by this radius at both ends. The thumb is a thin line, so
    // it can use the full length.
    int getSliderThumbRadius (juce::Slider&) override { return 0; }
    // The label is made with new and belongs to the caller, as do the buttons made by the methods
    // below and above.
    juce::Label* createSliderTextBox (juce::Slider&) override;
    juce::Font getSliderPopupFont (juce::Slider&) override { return juce::Font (13.5f); }

    // Windows, toolbars, property panels and meters
    void drawTooltip (juce::Graphics&, const juce::String& text, int width, int height) override;
    void drawDocumentWindowTitleBar (juce::DocumentWindow&, juce::Graphics&, int width, int height, int spaceX,
                                     int spaceWidth, const juce::Image* icon, bool onLeft) override;
    juce::Button* createDocumentWindowButton (int type) override;
    // Any of the three buttons may be null, as a window need not have them all.
    void positionDocumentWindowButtons (juce::DocumentWindow&, int x, int y, int width, int height,
                                        juce::Button* minimise, juce::Button* maximise, juce::Button* close,
                                        bool onLeft) override;
    void paintToolbarBackground (juce::Graphics&, int width, int height, juce::Toolbar&) override;
    // Left empty on purpose of the flat look: toolbar buttons get no ground of their own when
    // hovered or pressed, and the toolbar's shows.
    void paintToolbarButtonBackground (juce::Graphics&, int, int, bool, bool, juce::ToolbarItemComponent&) override {}
    void drawPropertyPanelSectionHeader (juce::Graphics&, const juce::String& name, bool open, int width,
                                         int height) override;
    // Paints nothing, so the ground behind the property component stays visible.
    void drawPropertyComponentBackground (juce::Graphics&, int, int, juce::PropertyComponent&) override {}
    void drawPropertyComponentLabel (juce::Graphics&, int width, int height, juce::PropertyComponent&) override;
    void drawLevelMeter (juce::Graphics&, int width, int height, float level) override;

    // The number counts from 0. FillMarkerFlag is called from here and can also be used alone, for
    // a flag without its line.
    void DrawMarker (juce::Graphics&, const MarkerComponent&, const juce::Colour&,
                     const juce::Rectangle<float>& flagArea, int number) override;
    // Changes the current colour of the graphics context, so a caller has to set its own again
    // afterwards.
    void FillMarkerFlag (juce::Graphics&, const juce::Rectangle<float>& flagArea, int number, const juce::Colour&,
                         MarkerKind) override;

private:
    // Null until getDefaultFolderImage is first called, which hands out a plain pointer to it.
    std::unique_ptr<juce::Drawable> defaultFolderImage;
};

/** The look of the scroll bars and plain sliders of scripted pages: square thumbs, and small triangles on a wedge. */
class SquaredScrollbarLookAndFeel : public ZunLookAndFeel
{
public:
    void drawScrollbar (juce::Graphics&, juce::ScrollBar&, int x, int y, int width, int height, bool vertical,
                        int thumbStart, int thumbSize, bool over, bool down) override;
    void drawLinearSlider (juce::Graphics&, int x, int y, int width, int height, float position, float minPosition,
                           float maxPosition, juce::Slider::SliderStyle, juce::Slider&) override;
    // Fills the whole component, not only the area passed in, so it has to run before anything
    // else is painted.
    void drawLinearSliderBackground (juce::Graphics&, int x, int y, int width, int height, float position,
                                     float minPosition, float maxPosition, juce::Slider::SliderStyle,
                                     juce::Slider&) override;
    // Reads the value from the slider itself instead of the pixel position, and handles only the
    // plain horizontal and vertical styles.
    void drawLinearSliderThumb (juce::Graphics&, int x, int y, int width, int height, float position, float minPosition,
                                float maxPosition, juce::Slider::SliderStyle, juce::Slider&) override;
};
