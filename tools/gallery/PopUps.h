#pragma once

#include "ui/touch/ComboBox.h"
#include "ui/touch/MenuOverlay.h"
#include "ui/touch/OverlaySupport.h"

/** Shows the pop-ups and menus of the specimens over what is in view of the sheet. A click beside one closes it. */
class PopUps : public juce::Component, public OverlaySupport, public MenuLauncher, public Trackable
{
public:
    explicit PopUps (juce::Component& sheet)
    {
        sheet.addChildComponent (this);
        setAlwaysOnTop (true);
        setWantsKeyboardFocus (true); // a pop-up that loses the focus asks to be closed
        menuView.itemChosen.Connect (&PopUps::Answer, this);
    }

    void ShowOverlay (juce::Component& overlay, juce::Rectangle<int> pageBounds, bool = true) override
    {
        auto& sheet = *getParentComponent();
        const auto* view = sheet.getParentComponent();
        setBounds (sheet.getLocalBounds());
        page = touchPageBounds.withCentre (sheet.getLocalPoint (view, view->getLocalBounds().getCentre()));

        overlay.setBounds (pageBounds + page.getPosition());
        addAndMakeVisible (overlay);
        setVisible (true);
        overlay.grabKeyboardFocus();
    }

    void HideOverlay (juce::Component& overlay) override
    {
        removeChildComponent (&overlay);
        setVisible (getNumChildComponents() > 0);
    }

    void ShowMenu (std::shared_ptr<Menu> newMenu) override
    {
        menu = std::move (newMenu);
        menuView.SetMenu (menu);
        ShowOverlay (menuView, touchPageBounds);
    }

    void CloseMenu() override { Answer (MenuItem::noId); }

private:
    void Answer (int id)
    {
        const auto asked = std::exchange (menu, nullptr); // hiding moves the focus, which answers once more
        HideOverlay (menuView);
        if (asked != nullptr && asked->callback)
            asked->callback (id);
    }

    void paint (juce::Graphics& g) override
    {
        g.fillAll (juce::Colours::black.withAlpha (0.6f));
        g.setColour (juce::Colours::black);
        g.fillRect (page);
    }

    juce::Rectangle<int> page;
    std::shared_ptr<Menu> menu;
    TouchMenuOverlay menuView;
};
