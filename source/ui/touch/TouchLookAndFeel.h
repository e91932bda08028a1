/*
 * Declares the look of the touch interface: overrides that JUCE calls for its own components, and
 * Draw, Fill and Stroke methods that the touch controls call from their painting. A control can
 * get the object through GetFor and pass in what the picture depends on, such as its area, value
 * and colours, because the look remembers nothing between calls. The one piece of shared data is
 * the static pointer to the common instance. Colours come by default from TouchColours and fonts
 * from FontsCache. The small namespaces before the class give names to the plain int arguments of
 * some of these methods.
 */
#pragma once

#include "ui/controls/Drawing.h"
#include "ui/controls/Fonts.h"
#include "ui/controls/Markers.h"
#include "ui/touch/TouchColours.h"

#include <juce_gui_basics/juce_gui_basics.h>

// Declared and not included, as the methods below take them by reference only. Code that uses
// their members needs the full headers.
class TouchHWFocusable;
class TouchImageComponent;

// GetDefaultSliderColours fills this by position. The three fields share a type, so another order
// would swap colours without an error from the compiler.
struct SliderColours
{
    juce::Colour background, outline, value;
};

/** One mark of a level scale. */
struct ScaleMark
{
    float position; // 0 at the top, 1 at the bottom
    juce::String label;
    // The default lets a mark be written with two values: { 0.5f, "x" } is a major one.
    bool major = true; // shown on short scales too
};

namespace TouchScales
{
/** The marks of a console fader, whose steps grow towards the bottom. */
const std::vector<ScaleMark>& FaderTableMarks();

/** Every 6 dB from 0 to -60. */
const std::vector<ScaleMark>& LinearDbMarks();
} // namespace TouchScales

/** The background shapes of touch faces that the controls themselves use. Page files store the numbers. */
namespace BackgroundShape
{
// New shapes need numbers that are not taken yet, and the existing ones have to stay as they are.
// DrawImageBackground takes a plain int, so a stored number can be passed on without a conversion.
constexpr int none = 0, roundedOutline = 3, filled = 9, rounded = 11;
}

/** The way the hooks at the ends of an edge turn. */
namespace EdgeSide
{
// Passed as "side" to StrokeRoundedEdge and StrokeRoundedVerticalEdge, just before the value from
// RoundedEnds. Both are ints from 0 to 3, so the compiler does not notice when they are swapped.
constexpr int up = 0, down = 1, left = 2, right = 3;
}

/** The ends of an edge that have a hook. */
namespace RoundedEnds
{
// The values work as bits: first | second is 1 | 2 = 3, which is both.
constexpr int none = 0, first = 1, second = 2, both = 3;
}

/** How a numeric editor shows its value, and where its header stands. */
namespace NumericValueLayout
{
// Goes into the valueLayout argument of DrawNumericEditorValue, which is followed directly by
// headerPosition, an int as well. Using the names at the call keeps the two apart.
constexpr int plain = 0, splitAtPoint = 1, boxed = 2;
}

namespace NumericHeaderPosition
{
// Here none is 3 and 0 means above, so a zero does not leave the header out, unlike the zeros of
// BackgroundShape and RoundedEnds.
constexpr int above = 0, below = 1, left = 2, none = 3;
}

// Tells the keycap methods which sort of key they draw. As a scoped enum it does not convert to or
// from the bool arguments beside it.
enum class KeycapKind
{
    AlphaNumeric,
    Space,
    Shift,
    Alt,
    Backspace,
    DoIt
};

/** Draws all touch controls, and JUCE's standard components inside them. It keeps no state. */
class TouchLookAndFeel : public juce::LookAndFeel_V3, public SharedLookAndFeel, public juce::DeletedAtShutdown
{
public:
    using Area = juce::Rectangle<int>;
    using FloatArea = juce::Rectangle<float>;

    /** The part of a slider's picture that its value uncovers. */
    enum class RevealType
    {
        Normal,
        Bipolar,
        Inverted
    };
    // Defined as a friend inside the class, so it is found through the type of its argument and
    // needs no qualified name. The names stand in the order of the enumerators: Bipolar has the
    // value 1 and its name has the index 1. A new enumerator needs its name at the same place.
    friend auto Names (RevealType) { return std::array { "Normal", "Bipolar", "Inverted" }; }

    // The corner radius that buttons and progress bars share.
    static constexpr float corner = 5;
    // Centres a picture without scaling it, so one that is larger than its area is not shrunk to
    // fit. It is the default placement of slider thumbs, and TextEditField uses it for its clear
    // button.
    static constexpr int centredAtOwnSize = juce::RectanglePlacement::centred | juce::RectanglePlacement::doNotResize;

    // JUCE deletes the shared object through its DeletedAtShutdown base, which needs this
    // destructor to be virtual.
    ~TouchLookAndFeel() override;

    // The reference is borrowed: do not delete the object, and do not keep the reference beyond
    // JUCE's shutdown.
    static TouchLookAndFeel& GetSharedInstance();

    /** The component's look-and-feel when it is of this class, else the shared one. */
    static TouchLookAndFeel& GetFor (const juce::Component&);

    // Gives the colours in the order in which DrawSliderBar takes them: background, outline, then
    // bar.
    static SliderColours GetDefaultSliderColours()
    {
        return { TouchColours::SliderBackground, TouchColours::SliderForeground, TouchColours::SliderValue };
    }

    // ---- JUCE's standard components: TouchLookAndFeel.cpp

    void drawScrollbar (juce::Graphics&, juce::ScrollBar&, int x, int y, int width, int height, bool vertical,
                        int thumbStart, int thumbSize, bool over, bool down) override;
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool highlighted,
                               bool down) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool highlighted, bool down) override;
    void drawProgressBar (juce::Graphics&, juce::ProgressBar&, int width, int height, double progress,
                          const juce::String& text) override;
    void drawTreeviewPlusMinusBox (juce::Graphics&, const FloatArea&, juce::Colour, bool open, bool over) override;
    bool areLinesDrawnForTreeView (juce::TreeView&) override { return true; }
    void fillTextEditorBackground (juce::Graphics&, int width, int height, juce::TextEditor&) override;
    // Empty on purpose of the override: the base class would draw an outline, whereas here an
    // editor is just its filled background.
    void drawTextEditorOutline (juce::Graphics&, int, int, juce::TextEditor&) override {}
    juce::CaretComponent* createCaretComponent (juce::Component* keyFocusOwner) override;
    void drawBubble (juce::Graphics&, juce::BubbleComponent&, const juce::Point<float>&, const FloatArea&) override;
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void drawPopupMenuItem (juce::Graphics&, const Area&, bool separator, bool active, bool highlighted, bool ticked,
                            bool subMenu, const juce::String& text, const juce::String& shortcut,
                            const juce::Drawable* icon, const juce::Colour*) override;
    // Used for measuring in getIdealPopupMenuItemSize and for drawing in drawPopupMenuItem, so a
    // new size reaches both. The row height does not follow it, as that comes from the menu's
    // standard height.
    juce::Font getPopupMenuFont() override { return juce::Font (30); }
    void drawPopupMenuUpDownArrow (juce::Graphics&, int width, int height, bool up) override;
    void getIdealPopupMenuItemSize (const juce::String& text, bool separator, int standardHeight, int& width,
                                    int& height) override;
    // Draws nothing, so neither the body nor the arrow of JUCE's combo box appears; what remains
    // is the label that positionComboBoxText lays over the whole box.
    void drawComboBox (juce::Graphics&, int, int, bool, int, int, int, int, juce::ComboBox&) override {}
    // The same font for each box, whatever its height.
    juce::Font getComboBoxFont (juce::ComboBox&) override { return GetTouchComboBoxFont(); }
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;
    void drawTableHeaderBackground (juce::Graphics&, juce::TableHeaderComponent&) override;
    void drawTableHeaderColumn (juce::Graphics&, juce::TableHeaderComponent&, const juce::String& name, int id,
                                int width, int height, bool over, bool down, int flags) override;

    // drawProgressBar takes its colours through these three getters. They are not virtual, so a
    // derived class cannot change the bar by redefining them.
    juce::Colour GetProgressBackgroundColour() const { return TouchColours::ProgressBackground; }
    juce::Colour GetProgressBarColour() const { return TouchColours::ProgressBar; }
    juce::Colour GetProgressTextColour() const { return TouchColours::ProgressText; }

    // ---- Markers, labels, tabs, panels and frames: TouchLookPanels.cpp

    void DrawMarker (juce::Graphics&, const MarkerComponent&, const juce::Colour&, const FloatArea& flagArea,
                     int number) override;
    void FillMarkerFlag (juce::Graphics&, const FloatArea& flagArea, int number, const juce::Colour&,
                         MarkerKind) override;

    // The Style methods take a label and no Graphics: they set up the label, which then paints
    // itself. They belong in a control's set-up, not in its paint().
    void StyleSmallGreyLabel (juce::Label&, juce::Justification);
    void StyleMediumLightLabel (juce::Label&, juce::Justification);
    void StyleLargeLightLabel (juce::Label&, juce::Justification);
    void StyleUnscaledLightLabel (juce::Label&, juce::Justification);
    void StyleThinWhiteLabel (juce::Label&);
    void StyleSemiBoldLightLabel (juce::Label&);
    void StyleDimBottomLabel (juce::Label&);
    void StyleNumericEditorValueLabel (juce::Label&);

    // The tabs, segments and the check box leave the colour of their text set.
    void DrawRowBand (juce::Graphics&, const Area&);
    // Since the text colour is left set in the Graphics, draw the background first and the text
    // directly after it, with no other setColour in between.
    void DrawTabBackground (juce::Graphics&, const Area&, bool highlighted);
    void DrawEdgeTabBackground (juce::Graphics&, const Area&, bool highlighted, bool insetLeft);
    void DrawTabHighlight (juce::Graphics&, const Area&, bool highlighted);
    void DrawTabUnderline (juce::Graphics&, const Area&, bool accent);
    void DrawSegmentBackground (juce::Graphics&, const Area&, bool highlighted, int xOffset, int widthAdjust,
                                bool drawSeparator, bool accent);
    void DrawCheckBox (juce::Graphics&, const Area&, bool ticked);
    void DrawIconAndText (juce::Graphics&, Area, const juce::Image& icon, const juce::String& text, float iconX,
                          float textX);
    void DrawCentredCapsText (juce::Graphics&, Area, const juce::String& text);

    // Returns nothing: the result is the caller's own font, passed by reference. Pass a copy if
    // the original size is still needed.
    void FitFontToWidth (juce::Font&, const juce::String& text, float height, float maxWidth);
    void DrawTitleBar (juce::Graphics&, const Area&, const juce::Image& icon, const juce::String& title,
                       const juce::String& subtitle, int textWidth, bool hideTexts);
    void DrawTitleStrip (juce::Graphics&, const Area&, int textX, int stripHeight, const juce::String& text);
    void FillPanelBackground (juce::Graphics&, const Area&);
    void FillRoundedPanel (juce::Graphics&, const FloatArea&, const juce::Colour&);
    void FillPanelWithHeader (juce::Graphics&, const FloatArea&, const juce::Colour& panel, const juce::Colour& header,
                              int headerHeight);
    void FillAccentBackground (juce::Graphics&, int width, int height);
    void DrawCaptionPanel (const FloatArea&, juce::Graphics&, const juce::String& title, const juce::String& text);

    void DrawHWFocusHighlight (juce::Graphics&, const TouchHWFocusable&, const Area&, float fillInset,
                               float outlineThickness);
    void DrawFocusOutline (juce::Graphics&, Area);
    void DrawRoundedOutline (juce::Graphics&, const FloatArea&, const juce::Colour&, float thickness, float cornerSize);
    void DrawComboBoxUnderline (juce::Graphics&, bool focused, const FloatArea&, const juce::Colour& normalColour);

    /** Strokes a straight edge whose ends may turn into hooks, and returns it for the caller to go on with. */
    juce::Path StrokeRoundedEdge (juce::Graphics&, const juce::Colour&, juce::Point<float> p1, juce::Point<float> p2,
                                  float thickness, float radius1, float radius2, int side, int roundedEnds);
    // Takes the same arguments in the same order as StrokeRoundedEdge and returns its path in the
    // same way.
    juce::Path StrokeRoundedVerticalEdge (juce::Graphics&, const juce::Colour&, juce::Point<float> p1,
                                          juce::Point<float> p2, float thickness, float radius1, float radius2,
                                          int side, int roundedEnds);

    // A frame's corners count clockwise from 0 at the top left.
    void DrawLabelledFrame (juce::Graphics&, const FloatArea&, int frameCorner, const juce::String& label,
                            const juce::Colour& outline, float tabSize, float thickness, float cornerSize,
                            const juce::Colour& tab, const juce::Colour& text);
    void DrawNumberedFrame (juce::Graphics&, const FloatArea&, int firstNumber, int secondNumber,
                            const juce::Colour& outline, float tabSize, float thickness, float cornerSize,
                            const juce::Colour& tab, const juce::Colour& text);
    // With the corners counted clockwise, a frameCorner of 0 is top left, 1 top right, 2 bottom
    // right and 3 bottom left. The number is unsigned here but an int in DrawNumberedFrame; a
    // negative one would turn into a very large one, so it must not get this far.
    void DrawNumberTab (juce::Graphics&, const FloatArea&, unsigned number, int frameCorner, const juce::Colour& tab,
                        float tabSize, float cornerSize, const juce::Colour& text);

    // ---- Faces, value texts, list rows and keys: TouchLookFaces.cpp

    void DrawImageBackground (juce::Graphics&, int backgroundShape, Area, juce::Colour background,
                              juce::Colour foreground);
    void DrawSwitchFace (juce::Graphics&, const Area&, bool on);
    void DrawPieIndicator (juce::Graphics&, const Area&, bool hideSlash, bool enlarged, float innerProportion);
    void DrawSlash (juce::Graphics&, const Area&);

    // Public so that a control can hand the same font to DrawComboBoxValueText and match the boxes
    // whose text JUCE's label draws.
    juce::Font GetTouchComboBoxFont() const { return FontsCache::GetDefaultFont (FontStyle::regular, 51.714104f); }
    void DrawComboBoxValueText (juce::Graphics&, int width, int height, bool compact, bool indented,
                                const juce::String& text, const juce::Colour&, const juce::Font&, juce::Justification);

    /** Takes texts, fonts, colours and justifications from the two labels. */
    void DrawNumericEditorValue (juce::Graphics&, const Area&, const juce::Label& header, const juce::Label& value,
                                 float headerProportion, float boxInset, float valueProportion,
                                 const juce::String& reservedText, int valueLayout, int headerPosition,
                                 juce::Colour background, bool focused);
    // Works from finished areas, texts and colours, where DrawNumericEditorValue reads much of
    // this from two labels. The three areas have one type, so mind their order: whole box, header,
    // value.
    void DrawValueBox (juce::Graphics&, const juce::String& headerText, const juce::String& valueText,
                       const Area& bounds, const Area& headerArea, const Area& valueArea, juce::Colour headerColour,
                       juce::Colour valueColour, juce::Colour background, bool drawHeader, bool inset,
                       juce::Justification headerJustification, juce::Justification valueJustification,
                       float insetAmount);

    int GetListRowWidth (const juce::String& text, const juce::Image& icon) const;
    int GetListRowHeight() const { return 75; }
    // Rows are 75 high with 2 between them and none after the last: three rows need 77 * 3 - 2 =
    // 229, and one needs 75. The formula is meant for at least one row, as zero would give -2.
    int GetListHeight (int rows) const { return (GetListRowHeight() + 2) * rows - 2; }
    void DrawListRowUnderline (juce::Graphics&, const juce::Component& row);
    void DrawListRow (juce::Graphics&, const TouchImageComponent& row, const juce::Image& icon, bool selected);
    void DrawListRowLines (juce::Graphics&, const TouchImageComponent& row, bool selected);

    void DrawAlphaNumericKeyboardBackground (const FloatArea&, juce::Graphics&);
    // Draw this before DrawKeycapText or DrawShiftKeycapSymbol, or the fill may cover them. The
    // keyboard methods take the area first and the Graphics second.
    void DrawKeycapBackground (const FloatArea&, juce::Graphics&, bool pressed, KeycapKind);
    void DrawKeycapText (const FloatArea&, juce::Graphics&, const juce::String& text, bool enabled, KeycapKind);
    void DrawShiftKeycapSymbol (const FloatArea&, juce::Graphics&, bool enabled, bool active, bool locked);
    void DrawNumericKeyboardBackground (const FloatArea&, juce::Graphics&);
    void DrawNumericKeyboardButtonBackground (const FloatArea&, juce::Graphics&, bool pressed);
    void DrawNumericKeyboardButtonText (const FloatArea&, juce::Graphics&, const juce::String& text);
    void DrawNumericKeyboardButtonImage (const FloatArea&, juce::Graphics&, const juce::Image&);
    void DrawNumericKeyboardApplyButton (const FloatArea&, juce::Graphics&, const juce::String& text, bool pressed);
    void DrawNumericKeyboardDoItButton (const FloatArea&, juce::Graphics&, const juce::String& text, bool pressed);

    // ---- Sliders, knobs and faders: TouchLookSliders.cpp. A proportion runs from 0 to 1, upwards or to the right.

    void DrawSliderBar (juce::Graphics&, Area, bool vertical, bool bipolar, double proportion,
                        const juce::Colour& background, const juce::Colour& outline, const juce::Colour& bar);
    void DrawSliderTrackAndThumb (juce::Graphics&, Area, const juce::Image& thumb, bool vertical, double proportion);
    // Takes no proportion, so this picture does not depend on the slider's value, whereas
    // DrawSliderThumb has to be drawn again when the value changes.
    void DrawSliderTrack (juce::Graphics&, Area, const juce::Image& thumb, bool vertical);
    void DrawSliderThumb (juce::Graphics&, Area, const juce::Image& thumb, bool vertical, double proportion,
                          int placement = centredAtOwnSize);
    // The thumb and the reveal are both images and stand side by side in the arguments, so the
    // compiler does not notice when they are swapped.
    void DrawSliderReveal (juce::Graphics&, Area, const juce::Image& thumb, const juce::Image& reveal,
                           double proportion, bool vertical, RevealType, int placement = centredAtOwnSize);
    void DrawHorizontalBarSlider (juce::Graphics&, int width, int height, bool bipolar, bool inverted,
                                  double proportion);

    // The outer radius comes before the inner one, and the start angle before the end angle; all
    // four are floats.
    void FillRingSegment (juce::Graphics&, const juce::Point<float>& centre, const juce::Colour&, float outerRadius,
                          float innerRadius, float fromAngle, float toAngle);
    void DrawKnobRing (juce::Graphics&, const juce::Point<float>& centre, float outerRadius, float ringInnerRadius,
                       float discRadius);
    void DrawKnobDial (juce::Graphics&, int size, const juce::Point<float>& centre, float outerInset, float innerInset);

    void DrawFaderTrackAndCap (juce::Graphics&, int width, int height, int trackWidth, const juce::Image& cap,
                               double proportion);
    // Unlike DrawSliderTrack this takes the proportion, so the track has to be repainted together
    // with the cap when the value changes.
    void DrawFaderTrack (juce::Graphics&, int width, int height, int trackWidth, const juce::Image& cap,
                         double proportion);
    void DrawFaderCap (juce::Graphics&, int width, int height, const juce::Image& cap, double proportion);

    // ---- The scales behind a fader: TouchLookScales.cpp

    void DrawThresholdScale (juce::Graphics&, int width, int height, int capHeight);
    void DrawLinearScale (juce::Graphics&, int width, int height, int capHeight);
    void DrawLinearScaleMinorTicks (juce::Graphics&, int width, int height, int capHeight);
    void DrawMidiScale (juce::Graphics&, int width, int height, int capHeight, bool drawTicks, float fontHeight = 18,
                        int labelRightX = 25, int baselineOffset = -1);
    // highlightZero comes last, so a call that turns it off has to spell out the defaults before
    // it: 18, 25, -1, false.
    void DrawVolumeScale (juce::Graphics&, int width, int height, int capHeight, bool drawTicks, float fontHeight = 18,
                          int labelRightX = 25, int baselineOffset = -1, bool highlightZero = true);
    void DrawFaderTableScale (juce::Graphics&, int width, int height, int capHeight, bool drawTicks);
    void DrawLinearDbScale (juce::Graphics&, int width, int height, int capHeight);

    // Minor ticks are bare positions without a label; the marks carry their own position, label
    // and major flag.
    void DrawScaleTicks (juce::Graphics&, const std::vector<ScaleMark>&, const std::vector<float>& minorTicks, Area,
                         int margin);
    void DrawScaleLabels (juce::Graphics&, Area, int labelWidth, const std::vector<ScaleMark>&, bool large);
    juce::Font GetLargeScaleFont() const
    {
        // JUCE's plain height spans ascent and descent, while its point height is the size of the
        // em, so 12 points usually come out taller than a height of 12. withPointHeight returns a
        // changed copy and replaces the height asked for here.
        return FontsCache::GetDefaultFont (FontStyle::bold, 12).withPointHeight (12);
    }
    juce::Font GetSmallScaleFont() const
    {
        // Built like the large font, with the point height of 10 deciding the final size.
        return FontsCache::GetDefaultFont (FontStyle::thin, 10).withPointHeight (10);
    }

private:
    /** Sets the colour and a font of the default family. */
    static void SetText (juce::Graphics& g, juce::Colour colour, int style, float height)
    {
        // Colour and font stay set after the return. drawTableHeaderColumn relies on that: one
        // call serves both its sort arrow and its text.
        g.setColour (colour);
        g.setFont (FontsCache::GetDefaultFont (style, height));
    }

    // Does not own the object, which JUCE deletes at shutdown. It is null until GetSharedInstance
    // is first called, and again after the destructor has run. An object that other code creates
    // for itself is not entered here.
    static inline TouchLookAndFeel* sharedInstance = nullptr;
};
