/*
 * Paints controls from film strips and handles the mouse on the sliders built upon them. A knob
 * turns its value into a frame number at each paint, while an image is given the number from
 * outside; both pass it to a ShownFrame, which holds that frame's pixels while its flag is true,
 * and to the painter. A press on a slider raises a flag that lasts until the release. In between,
 * values that come in through SetValueAndText change only the text, which is stored in the slider
 * and copied to its tooltip.
 */
#include "ui/controls/FilmStrips.h"

#include "ui/controls/MouseActions.h"
#include "ui/controls/Pictures.h"

#include <juce_audio_processors/juce_audio_processors.h>

FilmStripMemoryPainter::FilmStripMemoryPainter (juce::Image strip, unsigned frames)
    : image (std::move (strip)), numFrames (frames)
{
    // A null image has a width of 0, and Paint divides by the width.
    if (image.isNull())
        throw std::runtime_error ("filmStrip invalid in FilmStripMemoryPainter");
}

void FilmStripMemoryPainter::Paint (juce::Graphics& g, juce::Rectangle<int> area, unsigned frame)
{
    const auto height = GetFrameHeight();
    // A frame number equal to the count is allowed and paints nothing. The height is 0 when the
    // strip has more frames than rows of pixels.
    if (frame >= numFrames || height == 0)
        return;

    // The frame is cut out first, so that the interpolation takes nothing from its neighbours.
    const auto sharp = GetSharpPicture (g, image);
    // Measured in pixels of the original strip. The next line scales it by a whole factor: if the
    // sharp picture is twice as wide, a frame that begins at row 120 is cut out from row 240.
    const juce::Rectangle part (0, int (frame) * height, GetWidth(), height);
    g.drawImage (sharp.getClippedImage (part * (sharp.getWidth() / GetWidth())), area.toFloat());
}

int GetNearestFrame (float value, int numFrames)
{
    // The values 0 to 1 span one step fewer than there are frames, so that 1 hits the last one.
    // With 101 frames, 0.256 gives 25.6 and so frame 26.
    return numFrames < 2 ? 0 : int (std::lround (float (numFrames - 1) * value));
}

ShownFrame::ShownFrame (FilmStripPainter painter, ConstProperty<bool>* shown) : strip (std::move (painter))
{
    if (shown == nullptr)
        return;

    const auto follow = [this] (bool now)
    {
        isShown = now;
        Update();
    };
    // Called once by hand to take over the present state; the connection then serves later
    // changes.
    follow (shown->Get());
    shown->Connect (*this, follow);
    frame.Connect (&ShownFrame::Update, this);
}

// The new handle is fetched before the assignment lets go of the old one, so a frame that is asked
// for twice in a row is held throughout.
void ShownFrame::Update() { handle = isShown ? strip.GetFrameHandle (unsigned (frame.Get())) : nullptr; }

FilmStripImage::FilmStripImage (const FilmStripPainter& strip, juce::Colour colour, ConstProperty<bool>* holdFlag,
                                bool deferRepaint)
    : frame (0, 0, strip.GetNumFrames()), painter (strip), background (colour), shownFrame (strip, holdFlag)
{
    frame.Connect (*this,
                   [this, deferRepaint] (unsigned now)
                   {
                       // The pixels are taken hold of before a repaint is asked for.
                       shownFrame.frame.Set (int (now));
                       if (! deferRepaint)
                           repaint();
                   });
    setSize (painter.GetWidth(), painter.GetFrameHeight());
}

void FilmStripImage::paint (juce::Graphics& g)
{
    g.fillAll (background);
    painter.Paint (g, getLocalBounds(), frame.Get());
}

TooltipComponent::TooltipComponent()
{
    setAlwaysOnTop (true);
    setOpaque (true);
}

void TooltipComponent::SetText (const juce::String& newText)
{
    if (newText == text)
        return;

    // A number that only changes its digits keeps its window still.
    const auto sameLength = newText.length() == text.length();
    text = newText;
    // A hidden window can keep its old size, because Show works out a new one.
    if (isVisible() && ! sameLength)
        setSize (GetIdealWidth(), getHeight());
    repaint();
}

void TooltipComponent::Show (juce::Point<int> screenPosition, float hostsScale)
{
    const auto* display = juce::Desktop::getInstance().getDisplays().getDisplayForPoint (screenPosition);
    if (display == nullptr)
        return;

    scale = hostsScale;
    // The window multiplies its desktop scale by the host's, so its bounds are given in units
    // larger by that factor: at a scale of 2, a pointer at 800 stands at 400.
    const auto pointer = screenPosition / scale;
    const auto screen = display->userArea / scale;
    const auto width = GetIdealWidth(), height = int (font.getHeight() * 1.3f);
    // The text opens towards the middle of the screen. On a screen from 0 to 1000, a pointer at
    // 400 puts it at 424, and a pointer at 800 puts a text 40 wide at 748.
    const auto x = pointer.x > screen.getCentreX() ? pointer.x - width - 12 : pointer.x + 24;
    const auto y = pointer.y > screen.getCentreY() ? pointer.y - height - 6 : pointer.y + 6;
    setBounds (juce::Rectangle (x, y, width, height).constrainedWithin (screen));

    using Peer = juce::ComponentPeer;
    setVisible (true);
    addToDesktop (Peer::windowIsTemporary | Peer::windowHasDropShadow | Peer::windowIgnoresKeyPresses);
    toFront (false);
}

void TooltipComponent::Hide()
{
    removeFromDesktop();
    setVisible (false);
}

void TooltipComponent::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colours::black); // the look leaves rounded corners open
    getLookAndFeel().drawTooltip (g, text, getWidth(), getHeight());
}

void TaggedSlider::SetValueAndText (const juce::String& text, float value)
{
    // Stored even when no tooltip is wanted, since mouseEnter reads the text from here.
    valueText.Set (text);
    if (! dragging)
        setValue (value, juce::dontSendNotification);
    if (showTooltip)
        tooltip.SetText (text);
}

void TaggedSlider::mouseEnter (const juce::MouseEvent& event)
{
    if (! isEnabled() || ! showTooltip)
        return;

    tooltip.SetText (valueText.Get());
    tooltip.Show (event.getScreenPosition(),
                  getApproximateScaleFactorForComponent (findParentComponentOfClass<juce::AudioProcessorEditor>()));
}

void TaggedSlider::mouseExit (const juce::MouseEvent&) { tooltip.Hide(); }

void TaggedSlider::mouseDown (const juce::MouseEvent& event)
{
    // Raised before the slider handles the press, so that a SetValueAndText called from within it
    // leaves the value alone.
    dragging = true;
    juce::Slider::mouseDown (event);
    Notify (&TaggedSliderListener::OnDragStateChanged, std::ref (*this), true);
}

void TaggedSlider::mouseDrag (const juce::MouseEvent& event)
{
    // After a press that the slider never saw, it would carry on with its previous drag.
    if (dragging)
        juce::Slider::mouseDrag (event);
}

void TaggedSlider::mouseUp (const juce::MouseEvent& event)
{
    dragging = false;
    juce::Slider::mouseUp (event);
    // This is sent for every release that arrives, also when FilmStripKnob turned the press away.
    // A listener must cope with an end that had no start.
    Notify (&TaggedSliderListener::OnDragStateChanged, std::ref (*this), false);
}

FilmStripKnob::FilmStripKnob (int ownersTag, const FilmStripPainter& strip, ConstProperty<bool>* holdFlag)
    : TaggedSlider (ownersTag), painter (strip), shownFrame (strip, holdFlag)
{
    // The range has to stay 0 to 1, which GetNearestFrame expects.
    setRange (0, 1, 0.01);
    setSliderStyle (RotaryVerticalDrag);
    setTextBoxStyle (NoTextBox, false, 0, 0);
    setSize (painter.GetWidth(), painter.GetFrameHeight());
}

void FilmStripKnob::paint (juce::Graphics& g)
{
    if (! isEnabled())
        g.setOpacity (0.3f);

    const auto frame = GetNearestFrame (float (getValue()), int (painter.GetNumFrames()));
    // Painting is where the held frame catches up with the value. Setting it updates only the
    // handle and asks for no repaint.
    shownFrame.frame.Set (frame);
    painter.Paint (g, { painter.GetWidth(), painter.GetFrameHeight() }, unsigned (frame));
}

void FilmStripKnob::mouseDown (const juce::MouseEvent& event)
{
    // A press that is turned away here leaves the dragging flag down, so the moves after it do
    // nothing.
    if (! isEnabled() || ! IsPlainPress (event))
        return;

    TaggedSlider::mouseDown (event);
    // Lets a long drag go on when the pointer would hit the edge of the screen.
    event.source.enableUnboundedMouseMovement (true);
}

void FilmStripKnob::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    // The wheel never turns the knob; the parent gets it, with the position in its own
    // coordinates.
    if (auto* parent = getParentComponent())
        parent->mouseWheelMove (event.getEventRelativeTo (parent), wheel);
}

void FilmStripKnobWithReset::mouseDown (const juce::MouseEvent& event)
{
    if (! event.mods.isAltDown() || ! IsPlainPress (event))
        return FilmStripKnob::mouseDown (event);

    // The slider's own double click wraps the jump in a gesture.
    const auto wasEnabled = isDoubleClickReturnEnabled();
    const auto returnValue = getDoubleClickReturnValue();
    // The reset value is lent to the slider for this one call, and the owner's double-click
    // setting is put back afterwards. The jump bypasses TaggedSlider::mouseDown, so no drag
    // begins.
    setDoubleClickReturnValue (true, resetValue);
    mouseDoubleClick (event);
    setDoubleClickReturnValue (wasEnabled, returnValue);
}
