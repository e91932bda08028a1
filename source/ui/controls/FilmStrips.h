#pragma once

#include "wrapper/threading/Signals.h"

#include <juce_gui_basics/juce_gui_basics.h>

/** Draws single frames of a film strip, an image that holds all states of a control one below the other.
    Copies share the strip. Without one it has no frames and draws nothing.
*/
class FilmStripPainter
{
public:
    /** Hides where the pixels live. */
    class SharedInterface
    {
    public:
        virtual ~SharedInterface() = default;
        virtual void Paint (juce::Graphics&, juce::Rectangle<int> area, unsigned frame) = 0;

        /** Keeps the pixels of a frame at hand for as long as somebody holds it. May be empty. */
        virtual std::shared_ptr<void> GetFrameHandle (unsigned frame) = 0;

        virtual int GetWidth() = 0;
        virtual int GetFrameHeight() = 0;
        virtual unsigned GetNumFrames() = 0;
    };

    FilmStripPainter() = default;
    FilmStripPainter (std::shared_ptr<SharedInterface> shared) : strip (std::move (shared)) {}

    void Paint (juce::Graphics& g, juce::Rectangle<int> area, unsigned frame) const
    {
        if (strip)
            strip->Paint (g, area, frame);
    }

    std::shared_ptr<void> GetFrameHandle (unsigned frame) const
    {
        return strip ? strip->GetFrameHandle (frame) : nullptr;
    }
    int GetWidth() const { return strip ? strip->GetWidth() : 0; }
    int GetFrameHeight() const { return strip ? strip->GetFrameHeight() : 0; }
    unsigned GetNumFrames() const { return strip ? strip->GetNumFrames() : 0; }

private:
    std::shared_ptr<SharedInterface> strip;
};

/** A strip that lies decoded in memory. */
class FilmStripMemoryPainter : public FilmStripPainter::SharedInterface
{
public:
    /** Throws `std::runtime_error` for a null image. */
    FilmStripMemoryPainter (juce::Image strip, unsigned numFrames);

    void Paint (juce::Graphics&, juce::Rectangle<int> area, unsigned frame) override;
    std::shared_ptr<void> GetFrameHandle (unsigned) override { return {}; }
    int GetWidth() override { return image.getWidth(); }
    int GetFrameHeight() override { return int (unsigned (image.getHeight()) / std::max (numFrames, 1u)); }
    unsigned GetNumFrames() override { return numFrames; }

private:
    juce::Image image;
    unsigned numFrames;
};

/** The frame that shows a value from 0 to 1. Values outside give frames outside. */
int GetNearestFrame (float value, int numFrames);

/** Keeps the pixels of one frame at hand while `shown` is true. Without that property it keeps nothing. */
class ShownFrame : public TypedSignalListener<void>
{
public:
    ShownFrame (FilmStripPainter strip, ConstProperty<bool>* shown);

    ConstProperty<int> frame { 0 };

private:
    void Update();

    FilmStripPainter strip;
    bool isShown = false;
    std::shared_ptr<void> handle;
};

/** Shows the frame whose number is written into `frame`. */
class FilmStripImage : public juce::Component, public TypedSignalListener<void>
{
public:
    /** With `deferRepaint` the owner repaints. */
    FilmStripImage (const FilmStripPainter&, juce::Colour background, ConstProperty<bool>* holdFlag, bool deferRepaint);

    void paint (juce::Graphics&) override;

    /** Reaches one beyond the last frame, where only the background shows. */
    Value<unsigned, LockingPolicies::RecursiveMutexLocking> frame;

private:
    FilmStripPainter painter;
    juce::Colour background;
    ShownFrame shownFrame;
};

/** A value text in a small window of its own beside the pointer. */
class TooltipComponent : public juce::Component
{
public:
    TooltipComponent();

    void SetText (const juce::String&);
    void Show (juce::Point<int> screenPosition, float hostsScale = 1);
    void Hide();
    void paint (juce::Graphics&) override;
    float getDesktopScaleFactor() const override { return scale * juce::Component::getDesktopScaleFactor(); }

private:
    int GetIdealWidth() const { return font.getStringWidth (text) + 8; }

    float scale = 1;
    juce::Font font { 13.5f };
    juce::String text;
};

class TaggedSlider;

class TaggedSliderListener : public Trackable
{
public:
    virtual ~TaggedSliderListener() = default;
    virtual void OnDragStateChanged (TaggedSlider&, bool dragging) = 0;
};

/** A slider that carries a number of its owner's, and shows a value text while the pointer is over it. */
class TaggedSlider : public juce::Slider, public Notifier<TaggedSliderListener>
{
public:
    explicit TaggedSlider (int ownersTag) : juce::Slider ("TaggedSlider"), tag (ownersTag) {}

    /** The framework ends a drag from inside its own destructor, when whoever would hear of it is half gone. */
    ~TaggedSlider() override { onDragEnd = nullptr; }

    /** During a drag only the text changes. */
    void SetValueAndText (const juce::String& text, float value);

    void mouseEnter (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

    ConstProperty<juce::String> valueText;
    int tag;
    bool showTooltip = true;

private:
    TooltipComponent tooltip;
    bool dragging = false;
};

/** A rotary knob drawn from a film strip, at the strip's own size. */
class FilmStripKnob : public TaggedSlider, public TypedSignalListener<void>
{
public:
    FilmStripKnob (int tag, const FilmStripPainter&, ConstProperty<bool>* holdFlag);

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    FilmStripPainter painter;
    ShownFrame shownFrame;
};

/** A knob that returns to a stored value when it is clicked with Alt. */
class FilmStripKnobWithReset : public FilmStripKnob
{
public:
    using FilmStripKnob::FilmStripKnob;

    void SetResetValue (double value) { resetValue = value; }
    void mouseDown (const juce::MouseEvent&) override;

private:
    double resetValue = 0;
};
