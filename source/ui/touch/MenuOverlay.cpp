/*
 * Leads the user through a menu page by page and reports the chosen id. The vector pages holds the
 * way from the root to the page shown; opening a sub-menu pushes to it, going back pops from it,
 * and ShowLastPage then fills the list, the title and the back button from its last entry. SetMenu
 * connects the overlay to a menu's selectedId and changed signals, and ReleaseMenu ends this when
 * another menu is set or a row is chosen.
 */
#include "ui/touch/MenuOverlay.h"

namespace
{
template <class Matches>
int FindChild (const MenuItem& page, Matches matches)
{
    const auto found = std::find_if (page.children.begin(), page.children.end(), matches);
    return found == page.children.end() ? -1 : int (found - page.children.begin());
}
} // namespace

TouchMenuOverlayTitlebar::TouchMenuOverlayTitlebar (const juce::String& text)
    : TouchOverlayTitlebar (text), backButton ("back", GetPicture ("arrow-left"), TouchLookAndFeel::centredAtOwnSize,
                                               [this] { backRequested.Emit(); })
{
    SetIcon ({});
    backButton.tintOnFocus = false;
    addChildComponent (backButton);
}

void TouchMenuOverlayTitlebar::SetBackButtonVisible (bool visible)
{
    backButton.setVisible (visible);
    repaint();
}

void TouchMenuOverlayTitlebar::PaintBackground (juce::Graphics& g)
{
    constexpr int textOfRows = 54; // without the button, the title stands above them
    const juce::Graphics::ScopedSaveState state (g);
    // Shifts what the base class draws so that the room of the hidden button is not left empty. A
    // button 100 wide gives 54 - 100 = -46, and the saved state undoes the shift afterwards.
    if (! backButton.isVisible())
        g.setOrigin (textOfRows - backButton.getWidth(), 0);
    TouchOverlayTitlebar::PaintBackground (g);
}

TouchMenuOverlay::ListOverlayViewport::ListOverlayViewport (TouchList& shown) : list (shown)
{
    // The false leaves ownership with the overlay, which holds the list as a member.
    setViewedComponent (&list, false);
    setWantsKeyboardFocus (false);
    GetTouchScrollBar().trackColour = TouchColours::MenuBackground;
    GetTouchScrollBar().thumbColour = TouchColours::ListColour1;
    list.focusIndex.Connect (&ListOverlayViewport::ScrollToRow, this);
    list.ignoresTap = [this] { return dragScroller.HasPressStoppedGlide(); };
}

void TouchMenuOverlay::ListOverlayViewport::resized()
{
    TouchViewport::resized();
    ScrollToRow (list.focusIndex.Get());
}

void TouchMenuOverlay::ListOverlayViewport::ScrollToRow (int index)
{
    // Scrolls no further than needed. With a view 400 high at position 0, row 5 spans 400 to 480,
    // so the view moves to 80; a row already in full view moves nothing.
    const auto row = list.GetRowBounds (index);
    if (row.getY() < getViewPositionY())
        setViewPosition (0, row.getY());
    else if (row.getBottom() > getViewPositionY() + getViewHeight())
        setViewPosition (0, row.getBottom() - getViewHeight());
}

TouchMenuOverlay::TouchMenuOverlay() : TouchOverlay ({})
{
    AddContent (&viewport);
    list.itemChosen.Connect (&TouchMenuOverlay::OnItemChosen, this);
    list.subMenuRequested.Connect (&TouchMenuOverlay::OnSubMenuRequested, this);
    list.backRequested.Connect (&TouchMenuOverlay::OnBack, this);
    titlebar.backRequested.Connect (&TouchMenuOverlay::OnBack, this);
}

TouchMenuOverlay::~TouchMenuOverlay()
{
    // The focus leaves with the parts; an owner that is deleting the overlay must not hear of that.
    list.itemChosen.DisconnectListener (*this);
    giveAwayKeyboardFocus();
}

void TouchMenuOverlay::SetMenu (const std::shared_ptr<Menu>& newMenu)
{
    if (newMenu == nullptr)
        return;

    // The old menu is let go first, so setting the same menu again does not connect the overlay to
    // it twice.
    ReleaseMenu();
    menu = newMenu;
    menu->selectedId.Connect (&TouchMenuOverlay::SetSelectedItemId, this);
    menu->changed.Connect (&TouchMenuOverlay::OnMenuChanged, this);
    ShowItemWithId (menu->selectedId.Get());
}

void TouchMenuOverlay::ReleaseMenu()
{
    if (const auto previous = std::exchange (menu, nullptr))
    {
        previous->selectedId.DisconnectListener (*this);
        previous->changed.DisconnectListener (*this);
    }
}

void TouchMenuOverlay::SetSelectedItemId (int id)
{
    selectedId = id;
    // Before the first menu there are no pages, and an id that is not on the page shown gives -1;
    // both leave the list without a tick.
    list.SetSelectedIndex (
        pages.empty() ? -1 : FindChild (*pages.back().item, [id] (auto& child) { return child->id == id; }));
}

void TouchMenuOverlay::ShowItemWithId (int id)
{
    pages = { { menu->root, menu->root->text } };
    // The argument is evaluated first, so the pages are already pushed when ShowLastPage reads the
    // last one. An unknown id leaves just the root, with -1 as the focus index.
    ShowLastPage (FindPathToId (id));
    SetSelectedItemId (id);
}

/** Pushes the pages that lead to an item, and answers its position on the last of them; -1 when there is none. */
int TouchMenuOverlay::FindPathToId (int id)
{
    // Held by value: the pushes below may move the vector's storage, which would leave a reference
    // into it dangling.
    const auto page = pages.back().item;
    for (int position = 0; position < int (page->children.size()); ++position)
    {
        const auto& child = page->children[size_t (position)];
        if (child->id == id)
            return position;

        // Each child is tried as a page, even a plain item. Without children its search answers -1
        // at once and it is popped again.
        pages.push_back ({ child, child->text });
        if (const auto found = FindPathToId (id); found >= 0)
            return found;
        pages.pop_back();
    }
    return -1;
}

void TouchMenuOverlay::ShowLastPage (int focusIndex)
{
    list.Populate (pages.back().item, focusIndex);
    title.Set (pages.back().title.toUpperCase());
    titlebar.SetBackButtonVisible (pages.size() > 1);
    LayOutList();
}

void TouchMenuOverlay::ContentResized (int, int)
{
    SlideListIn();
    LayOutList();
}

void TouchMenuOverlay::LayOutList()
{
    const auto area = GetContentBounds();
    // The list is at least as high as the content area, so its background fills it. Six rows need
    // 480; in an area of 400 the list becomes 480 high and gives up the width of the scroll bar.
    const auto height = std::max (TouchList::rowHeight * list.GetNumRows(), area.getHeight());
    list.setSize (area.getWidth() - (height > area.getHeight() ? TouchViewport::scrollBarWidth : 0), height);
    viewport.setViewPosition (0, list.GetRowBounds (list.focusIndex.Get()).getY());
}

void TouchMenuOverlay::SlideListIn()
{
    constexpr int slideMs = 220;
    const auto place = GetContentBounds().withZeroOrigin();
    // Starts one full width to the left, out of sight, and glides to its place.
    viewport.setBounds (place.withX (-place.getWidth()));
    animator.AnimateComponent (&viewport, place, 1, slideMs, false, 0, 0, {});
}

void TouchMenuOverlay::OnMenuChanged()
{
    ShowItemWithId (menu->selectedId.Get());
    SlideListIn();
}

void TouchMenuOverlay::OnSubMenuRequested (MenuData page)
{
    // Showing the new page deletes the row whose signal is being answered, so the page arrives by
    // value and is kept in pages first.
    pages.push_back (std::move (page));
    ShowLastPage (0);
    SlideListIn();
}

void TouchMenuOverlay::OnBack()
{
    if (pages.size() < 2)
        return;

    // Kept beyond the pop, so that the parent page can be searched for the sub-menu just left and
    // the focus can return to it.
    const auto left = pages.back().item;
    pages.pop_back();
    ShowLastPage (FindChild (*pages.back().item, [&] (auto& child) { return child == left; }));
    SlideListIn();
}

void TouchMenuOverlay::OnItemChosen (int id)
{
    // Released before the signal, so the overlay no longer follows the menu when a listener
    // changes its selected id.
    ReleaseMenu();
    itemChosen.Emit (id);
}
