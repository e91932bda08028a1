/*
 * Lets JUCE's image button draw the picture, then lays the texts over it in a colour that depends
 * on the pressed or toggled state. With a caption there are two lines of fixed height; without one
 * the button text has the whole area.
 */
#pragma once

#include "ui/controls/Drawing.h"
#include "ui/controls/Fonts.h"
#include "ui/controls/MouseActions.h"

#include <juce_gui_basics/juce_gui_basics.h>

/** An image button with a caption across its top and its text below. The texts show once their colours are set. */
class ImageTextButton : public PlainlyPressed<juce::ImageButton>
{
public:
    ImageTextButton() = default;

    /** Takes the size of the down image; it shows images only when it is given both. */
    ImageTextButton (int buttonId, const juce::Image* down, const juce::Image* up, const juce::String& captionText)
        : id (buttonId), caption (captionText)
    {
        if (down == nullptr)
            return;

        if (up != nullptr)
        {
            downImage = *down;
            upImage = *up;
            /* The up image also serves while the pointer is over the button, so hovering changes
               nothing. The first argument sizes the button to the up image, which is why setSize
               must come afterwards for the down image to decide. */
            setImages (true, false, false, upImage, 1, {}, upImage, 1, {}, downImage, 1, {});
        }
        setSize (down->getWidth(), down->getHeight());
    }

    ImageTextButton (const juce::String& buttonText, int buttonId, const juce::Image* down, const juce::Image* up,
                     const juce::String& captionText)
        : ImageTextButton (buttonId, down, up, captionText)
    {
        setButtonText (buttonText);
    }

    void paintButton (juce::Graphics& g, bool highlighted, bool down) override
    {
        juce::ImageButton::paintButton (g, highlighted, down);

        /* A button that is toggled on keeps the pressed colour after the release. */
        const auto colour = down || getToggleState() ? onTextColour : offTextColour;
        g.setColour (colour.withMultipliedAlpha (isEnabled() ? 1.0f : 0.5f));
        g.setFont (font);

        constexpr int lineHeight = 13;
        g.drawText (caption, 0, 0, getWidth(), lineHeight, juce::Justification::centred, false);
        /* Leaves 2 pixels free at the left and 1 at the right: in a button 60 wide the text runs
           from 2 to 59, below the caption's 13 rows. */
        const juce::Rectangle secondLine (2, lineHeight, getWidth() - 3, lineHeight);
        DrawLabelText (g, getButtonText(), caption.isEmpty() ? getLocalBounds() : secondLine, font, textJustification);
    }

    int id = 0;
    juce::String caption;
    juce::Colour onTextColour, offTextColour;
    int textJustification = juce::Justification::centred;
    juce::Font font = GetRobotoFontForStyleFlags (juce::Font::bold, 13);
    juce::Image downImage, upImage;
};
