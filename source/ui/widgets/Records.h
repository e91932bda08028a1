#pragma once

// The records of page files that several widgets share. A widget's own record stands in the widget's file.
// A member that a version does not read keeps its default.

#include "ui/controls/Fonts.h"
#include "ui/widgets/Node.h"
#include "ui/widgets/PageAssets.h"

/** Where a component stands, and when it shows. */
struct BoundsData
{
    enum class AcceptsFocus
    {
        No,
        Children,
        Yes
    };
    enum class WhenDataModelInvalid
    {
        Hide,
        HideOnInvalidName,
        Show
    };
    enum class WhenVisible
    {
        Always,
        WhenFocussed,
        WhenNotFocussed
    };
    enum class BoundsType
    {
        Absolute,
        Proportional,
        Relative
    };

    friend auto Names (AcceptsFocus) { return std::array { "No", "Children", "Yes" }; }
    friend auto Names (WhenDataModelInvalid) { return std::array { "Hide", "HideOnInvalidName", "Show" }; }
    friend auto Names (WhenVisible) { return std::array { "Always", "WhenFocussed", "WhenNotFocussed" }; }
    friend auto Names (BoundsType) { return std::array { "Absolute", "Proportional", "Relative" }; }

    AcceptsFocus acceptsHWFocus = AcceptsFocus::Yes;
    WhenDataModelInvalid showWhenDataModelInvalid = WhenDataModelInvalid::Show;
    WhenVisible whenVisible = WhenVisible::Always;
    BoundsType boundsType = BoundsType::Absolute;
    std::vector<juce::String> additionalInvalidatingHandles;
    juce::Rectangle<float> bounds;
    juce::String relativeBounds;

    // Not in the file:
    juce::AffineTransform transform; // the GUI scale, on the top component of a tab
    juce::String origin;             // the file and the component's name there, for messages
    juce::String doubtfulBounds;     // the text of "bounds", when that is not four numbers with a separator between

    void Load (const Node&);
};

struct FontData
{
    juce::String name;
    int style = FontStyle::regular;
    float height = 0;

    void Load (const Node&);
    juce::Font GetFont() const { return FontsCache::GetFont (name, style, height); }
};

struct TextStyleData
{
    enum class Case
    {
        Original,
        UpperCase,
        LowerCase
    };
    friend auto Names (Case) { return std::array { "Original", "Upper Case", "Lower Case" }; }

    FontData font;
    juce::Colour colour { 0xff000000 };
    int justification = juce::Justification::left;
    Case textCase = Case::Original;

    void Load (const Node&);
    juce::String ApplyCase (const juce::String&) const;

    /** Font, colour and justification. */
    void ApplyTo (juce::Label&) const;
};

/** What the page needs to know of any component before it builds it. */
struct ComponentDataBase
{
    virtual ~ComponentDataBase() = default;

    /** The paths of the data model that the widget binds to, before any remapping. */
    virtual std::vector<juce::String> GetHandleNames() const { return {}; }
    virtual void PreloadAssets (PageAssets&, const juce::File& /*folder*/) const {}

    juce::String name;
};

/** The record of a widget that binds to one element. */
template <class Base = ComponentDataBase>
struct OneHandleData : Base
{
    std::vector<juce::String> GetHandleNames() const override { return { handleName }; }

    juce::String handleName = "Data";
};

/** The record of a panel that the page lays over its widgets. */
struct TouchOverlayData : ComponentDataBase
{
    enum class Actions
    {
        Invalid,
        FocusLost
    };
    friend auto Names (Actions) { return std::array { "Invalid", "Focus Lost" }; }

    struct Action
    {
        Actions onAction {};
        juce::String handler, handleName, additionalData;

        void Load (const Node&);
    };

    std::vector<Action> actions;
};

enum class ButtonGestureBehaviour
{
    Instant,
    Hold
};
inline auto Names (ButtonGestureBehaviour) { return std::array { "Instant", "Hold" }; }

/** The record of "GuiButton" and of "Button". */
struct ButtonData : OneHandleData<>
{
    juce::String onImage, offImage;
    int numButtonsInGroup = 1, buttonId = 1;
    ButtonGestureBehaviour gestureBehaviour = ButtonGestureBehaviour::Instant;

    void Load (const Node&);
    void PreloadAssets (PageAssets&, const juce::File& folder) const override;
};
