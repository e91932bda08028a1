/*
 * Shows one level of a menu as a column of rows and turns taps, keys and wheel steps into signals.
 * Populate replaces the rows and sets focusIndex, whose change leads to FocusRow, and the row that
 * gets the keyboard focus then claims the hardware focus. A row reports through its list: a
 * sub-menu as subMenuRequested, an enabled item as itemChosen. The flags replacingRows and
 * itemWasChosen keep a focus change caused by new rows or by a choice from being reported as
 * leaving the list.
 */
#include "ui/touch/Lists.h"

#include "ui/touch/TouchLookAndFeel.h"

class TouchList::ListItem : public juce::Component, public HWFocusable
{
public:
    // The base class is initialised before the members, so the text is read from shown before the
    // pointer is moved into item.
    ListItem (TouchList& owner, std::shared_ptr<MenuItem> shown)
        : juce::Component (shown->text), list (owner), item (std::move (shown))
    {
        setWantsKeyboardFocus (true);
        setOpaque (true);
    }

    bool CanBeChosen() const { return item->enabled || item->IsSubMenu(); }

private:
    /** The listeners may delete this row. */
    void Activate()
    {
        // Sub-menus are handled before the enabled test, so a disabled one still opens, in line
        // with CanBeChosen.
        if (item->IsSubMenu())
            return list.subMenuRequested.Emit ({ item, getName() });

        if (item->enabled)
        {
            // Set before the signal: a listener may take the focus away, and OnChildFocusChanged
            // would then report noId on top of the choice.
            list.itemWasChosen = true;
            list.itemChosen.Emit (item->id);
        }
    }

    void mouseUp (const juce::MouseEvent& event) override
    {
        // A finger that rests on a row chooses it too; one that has stopped a gliding list does not.
        if (! event.source.hasMovedSignificantlySincePressed() && ! (list.ignoresTap && list.ignoresTap()))
            Activate();
    }

    void ProcessKeypadKey (int key) override
    {
        if (key == KeypadKey::enter)
            Activate();
    }

    bool ProcessCursorKey (int key, bool flag) override
    {
        if (flag || key < CursorKey::back || key > CursorKey::down)
            return false;

        if (key == CursorKey::back)
            list.backRequested.Emit();
        else if (key != CursorKey::forward)
            list.MoveFocus (key == CursorKey::up ? -1 : 1);
        else if (item->IsSubMenu())
            Activate();
        return true;
    }

    void ProcessDataWheelRotation (signed char steps, bool) override { list.MoveFocus (steps); }
    void OnHWFocusGained() override { repaint(); }
    void OnHWFocusLost() override { repaint(); }

    void focusGained (FocusChangeType) override
    {
        if (CanBeChosen())
            GrabHWFocus();
    }

    void paint (juce::Graphics& g) override
    {
        g.fillAll (HasHWFocus() ? TouchColours::ListColour1 : TouchColours::MenuBackground);

        const auto margin = int (0.06 * getWidth());
        const auto arrow = GetPicture ("arrow-right");
        const auto drawAtRight = [&] (const juce::Image& picture) {
            DrawPicture (g, picture,
                         { getWidth() - margin - picture.getWidth(), (getHeight() - picture.getHeight()) / 2 });
        };

        g.setColour (TouchColours::MenuText.darker (CanBeChosen() ? 0 : 0.5f));
        g.setFont (FontsCache::GetDefaultFont (FontStyle::thin, 38.03f));
        const auto textArea =
            getLocalBounds().withTrimmedLeft (int (0.12 * getWidth())).withTrimmedRight (2 * margin + arrow.getWidth());
        g.drawText (getName(), textArea, juce::Justification::left);

        if (list.rows[list.selectedIndex] == this)
            drawAtRight (GetPicture ("tick"));
        if (item->IsSubMenu())
            drawAtRight (arrow);
    }

    TouchList& list;
    const std::shared_ptr<MenuItem> item;
};

TouchList::TouchList()
{
    setWantsKeyboardFocus (true);
    setOpaque (true);
    focusIndex.Connect (&TouchList::FocusRow, this);
}

TouchList::~TouchList()
{
    // The rows go while the list's other members still exist, and the flag keeps the focus changes
    // this causes from emitting a signal.
    replacingRows = true;
    rows.clear();
}

void TouchList::Populate (const std::shared_ptr<MenuItem>& page, int newFocusIndex)
{
    {
        const juce::ScopedValueSetter<bool> quiet (replacingRows, true);
        removeAllChildren();
        rows.clear();
    }
    selectedIndex = -1;
    itemWasChosen = false;
    if (page == nullptr)
        return;

    for (const auto& child : page->children)
        if (! child->IsSubMenu() || ! child->children.empty())
            addAndMakeVisible (rows.add (new ListItem (*this, child)));

    resized();
    focusIndex.Set (newFocusIndex);
    // Called directly so that the new row gets the focus even when the index is the same as on the
    // previous page.
    FocusRow();
}

int TouchList::GetNumRows() const { return rows.size(); }

// OwnedArray answers null for an index out of range, so an empty list or an index of -1 has no
// focused item.
HWFocusable* TouchList::GetFocusedItem() { return rows[focusIndex.Get()]; }

void TouchList::SetSelectedIndex (int index)
{
    // Both the old and the new row are redrawn. For -1 the bounds start at -80, above the list, so
    // nothing visible is touched.
    for (const auto changed : { std::exchange (selectedIndex, index), index })
        repaint (GetRowBounds (changed));
}

void TouchList::MoveFocus (int delta)
{
    if (const auto index =
            StepToEnabled (focusIndex.Get(), delta, rows.size(), [this] (int i) { return rows[i]->CanBeChosen(); }))
        focusIndex.Set (*index);
}

void TouchList::FocusRow()
{
    if (auto* row = rows[focusIndex.Get()]; row != nullptr && row->isShowing())
        row->grabKeyboardFocus();
}

void TouchList::focusGained (FocusChangeType)
{
    if (replacingRows)
        return;

    // An empty list has no row to pass the focus to, so it reports at once that nothing was
    // chosen.
    if (rows.isEmpty())
        itemChosen.Emit (MenuItem::noId);
    else
        FocusRow();
}

void TouchList::OnChildFocusChanged (FocusChangeType)
{
    // The test includes child components, so moving the focus from one row to another is not
    // reported.
    if (! replacingRows && ! itemWasChosen && ! hasKeyboardFocus (true))
        itemChosen.Emit (MenuItem::noId);
}

void TouchList::resized()
{
    for (int i = 0; i < rows.size(); ++i)
        rows[i]->setBounds (GetRowBounds (i));
}
