#pragma once

#include "ui/widgets/Widget.h"

/** The widget of a definition: a background behind the children that the page adds, with actions for the mouse. */
class CustomComponent : public ConnectableComponent
{
public:
    struct Data : OneHandleData<>
    {
        enum class Actions
        {
            Invalid,
            MouseDown,
            DoubleClick,
            EnterPressed
        };
        friend auto Names (Actions) { return std::array { "Invalid", "Mouse Down", "Double Click", "Enter Pressed" }; }

        juce::String type;    // the name of a definition
        juce::String mistake; // why the record could not be read: a misspelt widget has the data of that widget

        void Load (const Node&);
    };

    /** The image is preloaded as a film strip of one frame. */
    struct Background
    {
        juce::Colour colour { 0xff000000 };
        juce::String image;

        void Load (const Node&);
    };

    struct Backgrounds
    {
        Background focussed, unfocussed;

        void Load (const Node&);
    };

    /** The triggers of the context's actions are `Data::Actions`. */
    CustomComponent (const Data&, const WidgetContext&, const Backgrounds&, bool ignoreMousePresses,
                     bool hideMorrelBounds);

    void paint (juce::Graphics&) override;

private:
    struct BackgroundPainter
    {
        BackgroundPainter (const Background&, const PageAssets&, ConstProperty<bool>& shown);

        juce::Colour colour;
        FilmStripPainter image;
        ShownFrame shownFrame;
    };

    BackgroundPainter focussedBackground, unfocussedBackground;
    MouseActions presses { *this };
};
