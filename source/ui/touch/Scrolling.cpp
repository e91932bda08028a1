#include "ui/touch/Scrolling.h"

namespace
{
constexpr int stepTimer = 0, holdTimer = 1;
constexpr int pollMs = 50, fadeInStepMs = 20, fadeOutStepMs = 50, holdMs = 1000;
constexpr float opacityStep = 0.05f, shortestThumb = 16;
} // namespace

void JuceScrollBarListener::Watch (juce::ScrollBar* newBar)
{
    if (auto* previous = std::exchange (bar, newBar))
        previous->removeListener (this);
    if (bar == nullptr)
        return stopTimer();

    bar->addListener (this);
    startTimer (pollMs);
}

void JuceScrollBarListener::CheckRanges()
{
    if (total == bar->getRangeLimit() && visible == bar->getCurrentRange())
        return;

    total = bar->getRangeLimit();
    visible = bar->getCurrentRange();
    changed.Emit();
}

void TouchScrollBarFader::Show()
{
    if (! std::exchange (showing, true))
        startTimer (stepTimer, fadeInStepMs);
    startTimer (holdTimer, holdMs);
}

void TouchScrollBarFader::timerCallback (int timerId)
{
    if (timerId == holdTimer)
    {
        showing = false;
        stopTimer (holdTimer);
        return startTimer (stepTimer, fadeOutStepMs);
    }

    const auto next = juce::jlimit (0.0f, 1.0f, opacity.Get() + (showing ? opacityStep : -opacityStep));
    if (next == opacity.Get())
        stopTimer (stepTimer);
    opacity.Set (next);
}

TouchScrollBar::TouchScrollBar (juce::ScrollBar& watched) : bar (watched)
{
    ranges.changed.Connect (*this,
                            [this]
                            {
                                fader.Show();
                                repaint();
                            });
    fader.opacity.Connect (*this, [this] { repaint(); });
    onScreen.showing.Connect (*this, [this] (bool showing) { ranges.Watch (showing ? &bar : nullptr); });
    onScreen.watchedComponent.Set (this);
}

void TouchScrollBar::paint (juce::Graphics& g)
{
    g.fillAll (trackColour);

    const auto total = bar.getRangeLimit(), visible = bar.getCurrentRange();
    const auto hidden = total.getLength() - visible.getLength();
    if (getHeight() < 4 || visible.isEmpty() || hidden <= 0)
        return;

    const auto track = float (getHeight() - 3);
    const auto length = std::max (track * float (visible.getLength() / total.getLength()),
                                  std::min (float (getHeight()), shortestThumb));
    const auto top = 1 + (track - length) * float ((visible.getStart() - total.getStart()) / hidden);
    g.setColour (trackColour.overlaidWith (thumbColour.withAlpha (0.3f + 0.7f * fader.opacity.Get())));
    g.fillRoundedRectangle (2, top, float (getWidth() - 3), length, 2);
}

void ViewportWithPositionReporting::visibleAreaChanged (const juce::Rectangle<int>& area)
{
    viewX.Set (area.getX());
    viewY.Set (area.getY());
    viewWidth.Set (area.getWidth());
    viewHeight.Set (area.getHeight());
    visibleArea.Set (area);

    const auto* viewed = getViewedComponent();
    const auto content = viewed != nullptr ? viewed->getBounds() : juce::Rectangle<int>();
    if (content.getWidth() > 0)
        visibleWidthFraction.Set (float (area.getWidth()) / float (content.getWidth()));
    if (content.getHeight() > 0)
        visibleHeightFraction.Set (float (area.getHeight()) / float (content.getHeight()));

    const auto scrolled = [&] (int position, int room)
    { return viewed == nullptr || room == 0 ? -1.0f : float (position) / float (room); };
    scrollFractionX.Set (scrolled (content.getX(), getWidth() - content.getWidth()));
    scrollFractionY.Set (scrolled (content.getY(), getHeight() - content.getHeight()));
    positionChanged.Emit();
}

TouchViewport::TouchViewport()
{
    recreateScrollbars();
    setScrollBarsShown (true, false, false, false);
    setScrollBarThickness (scrollBarWidth);
}
