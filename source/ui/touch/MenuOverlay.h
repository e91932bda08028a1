#pragma once

#include "ui/touch/Buttons.h"
#include "ui/touch/Lists.h"
#include "ui/touch/Overlays.h"
#include "ui/touch/Scrolling.h"

/** A title bar with a button that leads one page back. */
class TouchMenuOverlayTitlebar : public TouchOverlayTitlebar
{
public:
    explicit TouchMenuOverlayTitlebar (const juce::String& title);

    void SetBackButtonVisible (bool);
    void LayoutTitle() override { backButton.setBounds (0, 0, getHeight(), getHeight()); }
    void PaintBackground (juce::Graphics&) override;

    Signal<void> backRequested;

private:
    TouchDrawableButton backButton;
};

/** The overlay in which a choice is made from a menu, one page of it at a time. */
class TouchMenuOverlay : public TouchOverlay
{
public:
    TouchMenuOverlay();
    ~TouchMenuOverlay() override;

    /** Opens on the page of the selected item, and follows the menu until a row is chosen. Null is ignored. */
    void SetMenu (const std::shared_ptr<Menu>&);

    /** Moves the tick on the page that is shown. */
    void SetSelectedItemId (int id);

    HWFocusable* GetFocusedItem() override { return list.GetFocusedItem(); }
    TouchOverlayTitlebar* GetTitlebar() override { return &titlebar; }
    void OnRequestClose() override { itemChosen.Emit (selectedId); }
    void ContentResized (int width, int height) override;

    /** The id of the chosen row; the current one for a touch on the background; -1 when the focus just left. */
    Signal<int> itemChosen;

private:
    /** Scrolls the list by dragging, and keeps its focused row in view. */
    class ListOverlayViewport : public TouchViewport, public HWFocusablesContainer
    {
    public:
        explicit ListOverlayViewport (TouchList&);

    private:
        void resized() override;
        void ScrollToRow (int index);

        TouchList& list;
        ViewportDragScroller dragScroller { this, ScrollAxes::vertical };
    };

    void ReleaseMenu();
    void ShowItemWithId (int id);
    int FindPathToId (int id);
    void ShowLastPage (int focusIndex);
    void LayOutList();
    void SlideListIn();

    void OnMenuChanged();
    void OnSubMenuRequested (MenuData);
    void OnBack();
    void OnItemChosen (int id);

    std::shared_ptr<Menu> menu;
    std::vector<MenuData> pages; // from the root to the one that is shown
    int selectedId = 0;
    TouchList list;
    ListOverlayViewport viewport { list };
    ZunComponentAnimator animator { juce::Desktop::getInstance().getAnimator() };
    TouchMenuOverlayTitlebar titlebar { {} };
};
