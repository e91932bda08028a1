#include "ui/touch/Overlays.h"

#include "datamodel/Bindings.h"
#include "ui/touch/TouchLookAndFeel.h"

TouchOverlayTitlebar::TouchOverlayTitlebar (const juce::String& text) : title (text), icon (GetPicture ("arrow-left"))
{
    setOpaque (true);
    setInterceptsMouseClicks (false, true);
    for (auto* line : { &title, &subtitle })
        line->Connect (*this, [this] { repaint(); });
}

void TouchOverlayTitlebar::SetIcon (const juce::Image& image)
{
    icon = image;
    repaint();
}

void TouchOverlayTitlebar::PaintBackground (juce::Graphics& g)
{
    TouchLookAndFeel::GetFor (*this).DrawTitleBar (g, getLocalBounds(), icon, title, subtitle, getWidth() - getHeight(),
                                                   false);
}

TouchOverlay::TouchOverlay (const juce::String& text) : title (text)
{
    contentHolder.setInterceptsMouseClicks (false, true);
    addAndMakeVisible (contentHolder);
}

TouchOverlayTitlebar* TouchOverlay::GetTitlebar()
{
    if (plainTitlebar == nullptr)
        plainTitlebar = std::make_unique<TouchOverlayTitlebar> (title);
    return plainTitlebar.get();
}

void TouchOverlay::resized()
{
    auto& bar = *GetTitlebar();
    if (bar.getParentComponent() != this)
    {
        BindBothWays (title, bar.title);
        BindBothWays (subtitle, bar.subtitle);
        addAndMakeVisible (bar);
    }

    bar.setBounds (0, 0, getWidth(), titlebarHeight);
    contentHolder.setBounds (getLocalBounds().withTrimmedTop (titlebarHeight));
    ContentResized (contentHolder.getWidth(), contentHolder.getHeight());
}

void TouchOverlay::mouseDown (const juce::MouseEvent& event)
{
    if (event.originalComponent != this)
        return;

    const SafePointer<juce::Component> self (this);
    requestClose.Emit();
    if (self != nullptr)
        backgroundTapped.Emit();
}

void TouchOverlay::OnChildFocusChanged (FocusChangeType cause) { focusLost (cause); }

void TouchOverlay::focusLost (FocusChangeType)
{
    // Focus that goes to another window, the host's for one, leaves the overlay open.
    const auto* focused = getCurrentlyFocusedComponent();
    const auto elsewhere =
        focused != nullptr && ! hasKeyboardFocus (true) && focused->getTopLevelComponent() == getTopLevelComponent();

    // One move of the focus is reported on several roads.
    if (! std::exchange (focusIsElsewhere, elsewhere) && elsewhere && ! IsHoldingOpen())
        closeRequested.Emit();
}
