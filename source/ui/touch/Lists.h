#pragma once

#include "datamodel/Menu.h"
#include "ui/touch/Input.h"

/** A page of a menu. */
struct MenuData
{
    std::shared_ptr<MenuItem> item;
    juce::String title;
};

/** One level of a menu as a column of rows. Its owner gives it the height of all rows and scrolls it. */
class TouchList : public TouchHWFocusablesContainer, public TypedSignalListener<void>
{
public:
    static constexpr int rowHeight = 80;

    TouchList();
    ~TouchList() override;

    /** One row for each item and each sub-menu that has entries. A null page leaves the list empty. */
    void Populate (const std::shared_ptr<MenuItem>& page, int newFocusIndex);

    /** Moves the tick; -1 for no tick. The focus stays: the user may be reading elsewhere. */
    void SetSelectedIndex (int index);

    /** Skips disabled rows. */
    void MoveFocus (int delta);

    int GetNumRows() const;
    juce::Rectangle<int> GetRowBounds (int index) const { return { 0, index * rowHeight, getWidth(), rowHeight }; }

    HWFocusable* GetFocusedItem() override;
    void PaintBackground (juce::Graphics& g) override { g.fillAll (TouchColours::MenuBackground); }
    void OnChildFocusChanged (FocusChangeType) override;
    void focusGained (FocusChangeType) override;
    void resized() override;

    ConstProperty<int> focusIndex { 0 };

    /** Set by an owner that scrolls the list: true when the tap under way was meant for the scrolling. */
    std::function<bool()> ignoresTap;

    /** The id of an item, or -1 when the focus has left the list without a choice. */
    Signal<int> itemChosen;
    Signal<MenuData> subMenuRequested;
    Signal<void> backRequested;

private:
    class ListItem;

    void FocusRow();

    int selectedIndex = -1;
    bool itemWasChosen = false;
    bool replacingRows = false; // JUCE moves the focus about while rows go; that is no choice of the user's
    juce::OwnedArray<ListItem> rows;
};
