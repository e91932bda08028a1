#pragma once

#include "ui/controls/FilmStrips.h"
#include "ui/controls/Pictures.h"
#include "ui/touch/TouchLookAndFeel.h"

/** Draws the face of a touch knob or slider for a value from 0 to 1, which grows clockwise, upwards or to the right. */
class SliderPainter
{
public:
    virtual ~SliderPainter() = default;
    virtual void Paint (juce::Graphics&, juce::Rectangle<int> bounds, double value) = 0;

    /** The part of the face that shows this value, for a painter whose face is otherwise always the same. */
    virtual std::optional<juce::Rectangle<int>> GetValueArea (juce::Rectangle<int> bounds, double value) const
    {
        return {};
    }

    /** The pixels of a drag that sweep the whole range, on a control of that length. */
    virtual int GetDragLength (int length) { return length; }
};

class TouchSliderNullPainter : public SliderPainter
{
public:
    void Paint (juce::Graphics&, juce::Rectangle<int>, double) override {}
};

/** A dark knob with a coloured arc. */
class TouchKnobRingValuePainter : public SliderPainter
{
public:
    TouchKnobRingValuePainter (bool isBipolar, double arc) : bipolar (isBipolar), arcDegrees (arc) {}
    void Paint (juce::Graphics&, juce::Rectangle<int>, double value) override;

private:
    bool bipolar;
    double arcDegrees;
};

/** A pointer that turns on a background. Its image shows it at twelve o'clock. */
class TouchKnobRotatingImagePainter : public SliderPainter
{
public:
    TouchKnobRotatingImagePainter (juce::Image backgroundImage, juce::Image pointerImage, double arc, float scale)
        : background (std::move (backgroundImage)), pointer (std::move (pointerImage)), arcDegrees (arc),
          imageScale (scale)
    {
    }

    void Paint (juce::Graphics&, juce::Rectangle<int>, double value) override;
    std::optional<juce::Rectangle<int>> GetValueArea (juce::Rectangle<int>, double value) const override;

private:
    juce::AffineTransform Place (const juce::Image&, juce::Rectangle<int> bounds, float angle) const;
    float GetAngle (double value) const;

    juce::Image background, pointer;
    juce::Rectangle<int> pointerInk = GetInkBounds (pointer); // turning pixels is dear, and a needle has few
    double arcDegrees;
    float imageScale;
};

/** A bar in a box, which takes a centred share of the control's length. */
class TouchSliderBarPainter : public SliderPainter
{
public:
    TouchSliderBarPainter (bool isVertical, bool isBipolar, float share, const SliderColours& barColours)
        : vertical (isVertical), bipolar (isBipolar), lengthFraction (share), colours (barColours)
    {
    }

    void Paint (juce::Graphics&, juce::Rectangle<int>, double value) override;
    int GetDragLength (int length) override { return int (float (length) * lengthFraction); }

private:
    bool vertical, bipolar;
    float lengthFraction;
    SliderColours colours;
};

/** One frame of a film strip, at the strip's own size. */
class TouchSliderFilmstripPainter : public SliderPainter
{
public:
    /** While `keepFrameLoaded`, which may be null, is true, the shown frame stays decoded. */
    TouchSliderFilmstripPainter (FilmStripPainter strip, bool reversed, ConstProperty<bool>* keepFrameLoaded)
        : filmStrip (strip), numFrames (int (strip.GetNumFrames())), invert (reversed),
          shownFrame (strip, keepFrameLoaded)
    {
    }

    void Paint (juce::Graphics&, juce::Rectangle<int>, double value) override;

private:
    FilmStripPainter filmStrip;
    int numFrames;
    bool invert;
    ShownFrame shownFrame;
};

class TouchSliderThumbOnlyPainter : public SliderPainter
{
public:
    TouchSliderThumbOnlyPainter (juce::Image image, bool isVertical) : thumb (std::move (image)), vertical (isVertical)
    {
    }
    void Paint (juce::Graphics&, juce::Rectangle<int>, double value) override;

protected:
    juce::Image thumb;
    bool vertical;
};

class TouchSliderTrackAndThumbPainter : public TouchSliderThumbOnlyPainter
{
public:
    using TouchSliderThumbOnlyPainter::TouchSliderThumbOnlyPainter;

    void Paint (juce::Graphics&, juce::Rectangle<int>, double value) override;
    int GetDragLength (int length) override { return length - (vertical ? thumb.getHeight() : thumb.getWidth()); }
};

/** A thumb that uncovers a picture as it travels. */
class TouchSliderRevealAndThumbPainter : public TouchSliderThumbOnlyPainter
{
public:
    TouchSliderRevealAndThumbPainter (juce::Image thumbImage, juce::Image revealedImage, bool isVertical,
                                      TouchLookAndFeel::RevealType type)
        : TouchSliderThumbOnlyPainter (std::move (thumbImage), isVertical), revealed (std::move (revealedImage)),
          revealType (type)
    {
    }

    void Paint (juce::Graphics&, juce::Rectangle<int>, double value) override;

private:
    juce::Image revealed;
    TouchLookAndFeel::RevealType revealType;
};
