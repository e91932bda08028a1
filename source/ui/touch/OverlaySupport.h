#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** The page for which pop-up panels are laid out. */
inline const juce::Rectangle<int> touchPageBounds { 1280, 800 };

/** The service of a page that shows a control's pop-up panel above everything else. */
class OverlaySupport
{
public:
    virtual ~OverlaySupport() = default;
    virtual void ShowOverlay (juce::Component&, juce::Rectangle<int> pageBounds, bool flag) = 0;
    virtual void HideOverlay (juce::Component&) = 0;
};

/** Shows nothing, and lives as long as the process. */
inline OverlaySupport& GetNullOverlaySupport()
{
    struct NullOverlaySupport : OverlaySupport
    {
        void ShowOverlay (juce::Component&, juce::Rectangle<int>, bool) override {}
        void HideOverlay (juce::Component&) override {}
    };
    static NullOverlaySupport support;
    return support;
}
