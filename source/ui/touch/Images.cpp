#include "ui/touch/Images.h"

void DrawTextLines (juce::Graphics& g, const juce::String& text, juce::Rectangle<int> area, double pitch,
                    juce::Justification justification)
{
    const auto lines = juce::StringArray::fromLines (text);
    for (int i = 0; i < lines.size(); ++i)
    {
        const auto shift = pitch * area.getHeight() * (i - (lines.size() - 1) / 2.0);
        g.drawText (lines[i], area.translated (0, int (shift)), justification, false);
    }
}

TouchImageComponent::TouchImageComponent (int shape, juce::Colour background, juce::Colour foreground)
    : backgroundColour (background), foregroundColour (foreground), backgroundShape (shape)
{
    setInterceptsMouseClicks (false, false);
}

void TouchImageComponent::Recolour (juce::Colour& member, juce::Colour colour)
{
    if (std::exchange (member, colour) != colour)
        repaint();
}

void TouchImageComponent::paint (juce::Graphics& g)
{
    TouchLookAndFeel::GetFor (*this).DrawImageBackground (g, backgroundShape, getLocalBounds(), backgroundColour,
                                                          foregroundColour);
}

TouchPNGImageComponent::TouchPNGImageComponent (const juce::Image& picture, juce::RectanglePlacement place,
                                                juce::Colour background, juce::Colour foreground, juce::Colour tint,
                                                int shape)
    : TouchImageComponent (shape, background, foreground), image (picture), placement (place)
{
    tintColour = tint;
}

void TouchPNGImageComponent::paint (juce::Graphics& g)
{
    if (! backgroundColour.isTransparent())
        TouchImageComponent::paint (g);

    const auto tinted = ! tintColour.isTransparent();
    const auto placed = placement.appliedTo (image.getBounds().toFloat(), getLocalBounds().toFloat());
    g.setColour (tinted ? tintColour : juce::Colours::black);
    DrawPicture (g, image, placed.getPosition().toInt(), tinted);
}

TouchTextImageComponent::TouchTextImageComponent (const juce::String& shown, int shape, juce::Colour background,
                                                  juce::Colour foreground, int style, float capHeight,
                                                  juce::Justification place)
    : TouchImageComponent (shape, background, foreground), text (shown), justification (place)
{
    fontStyle = style;
    fontHeight = capHeight;
}

void TouchTextImageComponent::paint (juce::Graphics& g)
{
    TouchImageComponent::paint (g);
    g.setFont (GetFont());
    g.setColour (foregroundColour);
    DrawTextLines (g, GetText(), getLocalBounds(), 0.48, justification);
}

void TouchDownArrowImageComponent::paint (juce::Graphics& g)
{
    const auto base = getWidth() / 2 + (getWidth() % 2 == 0 ? 1 : 0);
    const auto third = 0.33f * float (getHeight());
    g.setColour (foregroundColour);
    DrawDownTriangle (g, { float ((getWidth() - base) / 2), third, float (base), third }, true);
}

TouchEnvelopeHandleImageComponent::TouchEnvelopeHandleImageComponent (const juce::String& label, float labelHeight)
    : TouchTextImageComponent (label, BackgroundShape::none, TouchColours::HandleFill, TouchColours::HandleForeground,
                               FontStyle::semiBold, labelHeight, juce::Justification::centred)
{
}

float TouchEnvelopeHandleImageComponent::GetDiameter() const
{
    constexpr float roomForArrows = 1.7307693f;
    if (diameter > 0)
        return diameter;
    return getWidth() == getHeight() ? float (getWidth()) / roomForArrows : float (std::min (getWidth(), getHeight()));
}

bool TouchEnvelopeHandleImageComponent::IsDrawnAt (juce::Point<int> place) const
{
    const auto offset = place.toFloat() - getLocalBounds().toFloat().getCentre();
    const auto distance =
        shape == circular ? offset.getDistanceFromOrigin() : std::max (std::abs (offset.x), std::abs (offset.y));
    return distance <= GetDiameter() / 2;
}

juce::Rectangle<float> TouchEnvelopeHandleImageComponent::PaintBody (juce::Graphics& g, float share)
{
    const auto side = share * GetDiameter();
    const auto body = getLocalBounds().toFloat().withSizeKeepingCentre (side, side);

    g.setColour (fillColour);
    shape == circular ? g.fillEllipse (body) : g.fillRect (body);
    g.setColour (outlineColour);
    shape == circular ? g.drawEllipse (body, outlineThickness) : g.drawRect (body, outlineThickness);

    g.setColour (labelColour);
    g.setFont (GetFont());
    g.drawText (text, getLocalBounds(), justification, false);
    return body;
}

void TouchEnvelopeHandleImageComponent::paint (juce::Graphics& g) { PaintBody (g, 0.9f); }

TouchEnvelopeHandleHighlightImageComponent::TouchEnvelopeHandleHighlightImageComponent (const juce::String& label,
                                                                                        float labelHeight)
    : TouchEnvelopeHandleImageComponent (label, labelHeight)
{
    backgroundColour = fillColour = TouchColours::HandleHighlightFill;
    foregroundColour = outlineColour = TouchColours::HandleHighlightForeground;
    labelColour = juce::Colours::white;
}

void TouchEnvelopeHandleHighlightImageComponent::paint (juce::Graphics& g)
{
    const auto body = PaintBody (g, 0.95f);
    const auto halfBase = 0.31f * GetDiameter();
    juce::Path arrows;

    // An arrow's tip touches the edge of the component; around a disc, its back is hollow.
    const auto addArrow = [&] (bool visible, juce::Point<float> outwards, int extent)
    {
        if (! visible)
            return;

        const auto size = float (extent);
        const auto tip = body.getCentre() + outwards * (size / 2);
        const auto base = body.getCentre() + outwards * (body.getWidth() / 2 + 0.03f * size);
        const auto across = juce::Point (outwards.y, outwards.x) * halfBase;
        arrows.startNewSubPath (base - across);
        arrows.lineTo (tip);
        arrows.lineTo (base + across);
        if (shape == circular)
            arrows.quadraticTo (tip - outwards * (0.04f * size), base - across);
        arrows.closeSubPath();
    };
    addArrow (leftArrowVisible, { -1, 0 }, getWidth());
    addArrow (rightArrowVisible, { 1, 0 }, getWidth());
    addArrow (downArrowVisible, { 0, 1 }, getHeight());
    addArrow (upArrowVisible, { 0, -1 }, getHeight());

    g.setColour (arrowFillColour);
    g.fillPath (arrows);
    g.setColour (arrowOutlineColour);
    g.strokePath (arrows, juce::PathStrokeType (outlineThickness));
}

TouchDrawable::TouchDrawable (const juce::String& name, juce::Component* released, juce::Component* pressed)
    : juce::Component (name), releasedFace (released), pressedFace (pressed)
{
    addAndMakeVisible (released);
    addChildComponent (pressed);
}

void TouchDrawable::SetPressed (bool pressed)
{
    releasedFace->setVisible (! pressed);
    pressedFace->setVisible (pressed);
}

void TouchDrawable::resized()
{
    releasedFace->setBounds (getLocalBounds());
    pressedFace->setBounds (getLocalBounds());
}
