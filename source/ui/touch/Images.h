#pragma once

#include "ui/touch/TouchLookAndFeel.h"

/** The lines of a text around the middle of an area, `pitch` of its height apart, in the current font and colour. */
void DrawTextLines (juce::Graphics&, const juce::String& text, juce::Rectangle<int> area, double pitch,
                    juce::Justification);

/** A face of a touch control: a background shape, and in its subclasses something on it. Clicks pass through. */
class TouchImageComponent : public juce::Component
{
public:
    explicit TouchImageComponent (int shape = BackgroundShape::filled,
                                  juce::Colour background = TouchColours::ImageFaceDefault,
                                  juce::Colour foreground = TouchColours::ImageFaceDefault);

    virtual bool HasText() const { return false; }
    virtual juce::String GetText() const { return {}; }
    virtual bool HasImage() const { return false; }

    void SetBackgroundColour (juce::Colour colour) { Recolour (backgroundColour, colour); }
    void SetForegroundColour (juce::Colour colour) { Recolour (foregroundColour, colour); }
    void SetTintColour (juce::Colour colour) { Recolour (tintColour, colour); }
    void SetFontStyle (int style) { fontStyle = style; }
    void SetFontHeight (float capHeight) { fontHeight = capHeight; }

    void paint (juce::Graphics&) override;

    juce::Colour backgroundColour, foregroundColour, tintColour;
    int backgroundShape;
    int fontStyle = FontStyle::semiBold;
    float fontHeight = 16;

private:
    void Recolour (juce::Colour& member, juce::Colour);
};

/** An image at its own size: in its own colours, or as a mask when it has a tint. */
class TouchPNGImageComponent : public TouchImageComponent
{
public:
    TouchPNGImageComponent (const juce::Image&, juce::RectanglePlacement, juce::Colour background,
                            juce::Colour foreground, juce::Colour tint, int backgroundShape);

    bool HasImage() const override { return image.isValid(); }
    void paint (juce::Graphics&) override;

    juce::Image image;
    juce::RectanglePlacement placement;
};

/** A text of one line or more. */
class TouchTextImageComponent : public TouchImageComponent
{
public:
    TouchTextImageComponent (const juce::String& text, int backgroundShape, juce::Colour background,
                             juce::Colour foreground, int fontStyle, float fontHeight, juce::Justification);

    bool HasText() const override { return true; }
    juce::String GetText() const override { return text; }
    void paint (juce::Graphics&) override;

    juce::String text;
    juce::Justification justification;

protected:
    juce::Font GetFont() const
    {
        return WithCapHeight (FontsCache::GetDefaultFont (fontStyle, fontHeight), fontHeight);
    }
};

class TouchDownArrowImageComponent : public TouchImageComponent
{
public:
    TouchDownArrowImageComponent (juce::Colour background, juce::Colour foreground)
        : TouchImageComponent (BackgroundShape::none, background, foreground)
    {
    }

    void paint (juce::Graphics&) override;
};

/** The labelled disc or square of an envelope's breakpoint. */
class TouchEnvelopeHandleImageComponent : public TouchTextImageComponent
{
public:
    static constexpr int circular = 0, square = 1;

    TouchEnvelopeHandleImageComponent (const juce::String& label, float labelHeight);

    void paint (juce::Graphics&) override;

    /** Whether a place in this component lies on the disc or square. */
    bool IsDrawnAt (juce::Point<int> place) const;

    int shape = circular;
    float diameter = 0; // 0: from the size of the component
    float outlineThickness = 3;
    juce::Colour outlineColour, fillColour = TouchColours::HandleFill, labelColour { 0xff071d27 };

protected:
    float GetDiameter() const;

    /** Draws the body at a share of the diameter, with its label, and returns its bounds. */
    juce::Rectangle<float> PaintBody (juce::Graphics&, float share);
};

/** The same under a finger, with arrows in the directions in which it can still move. */
class TouchEnvelopeHandleHighlightImageComponent : public TouchEnvelopeHandleImageComponent
{
public:
    TouchEnvelopeHandleHighlightImageComponent (const juce::String& label, float labelHeight);

    void paint (juce::Graphics&) override;

    juce::Colour arrowOutlineColour, arrowFillColour = juce::Colours::white;
    bool leftArrowVisible = true, rightArrowVisible = true, downArrowVisible = true, upArrowVisible = true;
};

/** Shows one face while it is touched and another while it is not. It owns both. */
class TouchDrawable : public juce::Component
{
public:
    TouchDrawable (const juce::String& name, juce::Component* releasedFace, juce::Component* pressedFace);

    void SetPressed (bool);

    void mouseDown (const juce::MouseEvent&) override { SetPressed (true); }
    void mouseUp (const juce::MouseEvent&) override { SetPressed (false); }
    void resized() override;

private:
    std::unique_ptr<juce::Component> releasedFace, pressedFace;
};

/** The two faces of an envelope's handle. It owns both. */
class HandleImage : public TouchDrawable
{
public:
    HandleImage (const juce::String& name, TouchEnvelopeHandleImageComponent* released,
                 TouchEnvelopeHandleHighlightImageComponent* pressed)
        : TouchDrawable (name, released, pressed), image (released), highlight (pressed)
    {
    }

    TouchEnvelopeHandleImageComponent* GetImage() const { return image; }
    TouchEnvelopeHandleHighlightImageComponent* GetHighlightImage() const { return highlight; }

    void SetLeftArrowVisible (bool visible) { highlight->leftArrowVisible = visible; }
    void SetRightArrowVisible (bool visible) { highlight->rightArrowVisible = visible; }
    void SetDownArrowVisible (bool visible) { highlight->downArrowVisible = visible; }
    void SetUpArrowVisible (bool visible) { highlight->upArrowVisible = visible; }

private:
    TouchEnvelopeHandleImageComponent* image;
    TouchEnvelopeHandleHighlightImageComponent* highlight;
};
