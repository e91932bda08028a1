/*
 * Works the touch overlay, menu, keyboards and text field with a simulated hand and compares what
 * they report with expected text. The connected listeners append to one shared string, and Take
 * hands it over and empties it, so a check sees only what came since the last Take. A component
 * must be shown in the window before Tap can find it by name. MenuPage adds a menu, whose
 * selection is set before SetMenu opens it.
 */
#include "ui/Hand.h"
#include "ui/Pixels.h"
#include "ui/touch/MenuOverlay.h"
#include "ui/touch/TextField.h"

#include <gtest/gtest.h>

namespace
{
/** A page with a component that can take the focus away. */
struct Page : testing::Test, Trackable
{
    Page()
    {
        window.setSize (1100, 900);
        other.setWantsKeyboardFocus (true);
        // The widest component shown here is 1040 pixels, so at x 1050 a click on this one lands
        // outside the others.
        Show (other, { 1050, 0, 50, 50 });
        hand.emplace (window);
    }

    void Show (juce::Component& component, juce::Rectangle<int> bounds)
    {
        component.setBounds (bounds);
        window.addAndMakeVisible (component);
    }

    void Tap (std::initializer_list<const char*> names)
    {
        // Looks a part up just before its click, because an earlier tap can rename a key, as shift
        // turns q into Q. A missing name ends only this call; the test runs on.
        for (const auto* name : names)
        {
            auto* part = FindByName (window, juce::String::fromUTF8 (name));
            ASSERT_NE (part, nullptr) << name;
            hand->Click (*part);
        }
    }

    void Hear (Signal<void>& signal, const char* word)
    {
        signal.Connect (*this, [this, word] { heard += word; });
    }

    void HearCharacters (TouchKeyboard& keyboard)
    {
        keyboard.characterTyped.Connect (*this, [this] (wchar_t c) { heard += c; });
    }

    juce::String Take() { return std::exchange (heard, {}); }

    juce::Component window, other;
    std::optional<Hand> hand;
    juce::String heard;
};

struct MenuPage : Page
{
    MenuPage()
    {
        menu->root->AddItem (1, "Off", true);
        menu->root->AddItem (2, "Locked", false);
        const auto filters = menu->root->AddSubMenu ("Filters", true);
        for (int id = 10; id < 30; ++id)
            filters->AddItem (id, "Filter " + juce::String (id), true);

        overlay->itemChosen.Connect (*this, [this] (int id) { heard << id << " "; });
        Show (*overlay, { 426, 800 });
    }

    juce::Viewport& WaitForList()
    {
        // Starts from the focused row, so a menu must be open with the focus on one of its rows.
        auto& viewport = *FindByName (window, GetFocusedRow())->findParentComponentOfClass<juce::Viewport>();
        hand->WaitUntil ([&] { return ! juce::Desktop::getInstance().getAnimator().isAnimating (&viewport); });
        return viewport;
    }

    static juce::String GetFocusedRow() { return juce::Component::getCurrentlyFocusedComponent()->getName(); }

    std::shared_ptr<Menu> menu = std::make_shared<Menu> ("Type");
    std::unique_ptr<TouchMenuOverlay> overlay = std::make_unique<TouchMenuOverlay>();
};
} // namespace

TEST_F (Page, AnOverlayAsksToBeClosed)
{
    TouchOverlay overlay ("Title");
    juce::Component content;
    content.setWantsKeyboardFocus (true);
    content.setSize (100, 100);
    overlay.AddContent (&content);
    Show (overlay, { 400, 400 });
    Hear (overlay.requestClose, "background ");
    Hear (overlay.backgroundTapped, "tapped ");
    Hear (overlay.closeRequested, "close ");

    hand->Click (content);
    EXPECT_EQ (Take(), "");
    hand->Click (300, 50);
    EXPECT_EQ (Take(), "background tapped ");
    hand->Click (other);
    EXPECT_EQ (Take(), "close ");

    overlay.GetTitlebar()->title.Set ("Other");
    EXPECT_EQ (overlay.title.Get(), "Other");
}

TEST_F (MenuPage, OpensOnTheSelectedItemAndLeadsBackAndForth)
{
    menu->selectedId.Set (25);
    overlay->SetMenu (menu);
    EXPECT_EQ (overlay->title.Get(), "FILTERS");
    EXPECT_EQ (GetFocusedRow(), "Filter 25");
    auto& viewport = WaitForList();
    // Twenty rows share 1600 pixels, 80 each, so Filter 25 starts at 1200. Scrolled by 910, the
    // list is at its end with 690 pixels showing.
    EXPECT_EQ (viewport.getViewedComponent()->getBounds().toString(), "0 -910 414 1600");

    Tap ({ "back" });
    EXPECT_EQ (GetFocusedRow(), "Filters");
    EXPECT_FALSE (FindByName (window, "back")->isVisible());
    WaitForList();

    // Locked is disabled, so one step up from Filters passes over it to Off, and a tap on it does
    // nothing.
    HWFocusable::GetHWFocused()->ProcessCursorKey (CursorKey::up, false);
    EXPECT_EQ (GetFocusedRow(), "Off");
    Tap ({ "Locked", "Filters" });
    EXPECT_EQ (GetFocusedRow(), "Filter 10");
    EXPECT_EQ (Take(), "");
    WaitForList();

    // Nine steps lead from Filter 10 to Filter 19, whose row ends at 800. The list scrolls just
    // far enough to show it: 800 - 690 = 110.
    HWFocusable::GetHWFocused()->ProcessDataWheelRotation (9, false);
    EXPECT_EQ (viewport.getViewPositionY(), 110);
    Tap ({ "Filter 13" });
    hand->Click (other);
    EXPECT_EQ (Take(), "13 ");
}

TEST_F (MenuPage, ScrollsWithoutChoosingAndTellsHowItWasLeft)
{
    menu->selectedId.Set (10);
    overlay->SetMenu (menu);
    auto& viewport = WaitForList();

    // The finger travels 130 pixels but the view moves 100, the length of the last step from 570
    // to 470. A release after such a drag chooses no row.
    hand->Press (200, 600);
    for (const auto y : { 590, 570, 470 })
        hand->Drag (200, y);
    hand->Release();
    EXPECT_EQ (viewport.getViewPositionY(), 100);
    EXPECT_EQ (Take(), "");

    hand->Click (300, 50);
    hand->Click (other);
    EXPECT_EQ (Take(), "10 -1 ");
}

TEST_F (MenuPage, ATapThatCatchesTheGlidingListChoosesNothing)
{
    menu->selectedId.Set (10);
    overlay->SetMenu (menu);
    auto& viewport = WaitForList();

    hand->Press (200, 600);
    for (const auto y : { 560, 500, 440, 380 })
    {
        // The time between the moves gives the finger a speed, up to 60 pixels in 50 ms, so the
        // list glides on after the release.
        Hand::Skip (50);
        hand->Drag (200, y);
    }
    hand->Release();
    const auto released = viewport.getViewPositionY();
    ASSERT_TRUE (hand->WaitUntil ([&] { return viewport.getViewPositionY() > released; }));
    hand->Click (200, 400);
    EXPECT_EQ (Take(), "");

    hand->Skip (1000);
    // At rest, the list takes a touch as a choice. The row under the finger depends on the glide,
    // so any report will do.
    hand->Press (200, 400);
    Hand::Skip (1000);
    hand->Release();
    EXPECT_NE (Take(), "");
}

TEST_F (MenuPage, AutomationMovesTheTickButNotThePage)
{
    menu->selectedId.Set (10);
    overlay->SetMenu (menu);
    auto& viewport = WaitForList();
    HWFocusable::GetHWFocused()->ProcessDataWheelRotation (15, false);
    const auto view = viewport.getViewPosition();

    for (const auto id : { 11, 1 })
    {
        menu->selectedId.Set (id);
        overlay->SetSelectedItemId (id);
        EXPECT_EQ (GetFocusedRow(), "Filter 25");
        EXPECT_EQ (viewport.getViewPosition(), view);
    }
}

TEST_F (MenuPage, MayBeDeletedByAChoiceAndIsSilentWhenDeleted)
{
    menu->selectedId.Set (1);
    overlay->SetMenu (menu);
    Hear (overlay->closeRequested, "close ");
    // Deletes the overlay from within its own signal. The destructor must not add "close " to what
    // is heard.
    overlay->itemChosen.Connect (*this, [this] { overlay.reset(); });
    WaitForList();

    Tap ({ "Off" });
    EXPECT_EQ (overlay, nullptr);
    EXPECT_EQ (Take(), "1 ");
}

TEST_F (Page, TheNumericKeyboardIsTiledWithTargets)
{
    TouchNumericKeyboard keyboard;
    Show (keyboard, { 480, 800 });
    for (const auto& [name, bounds] :
         { std::pair ("7", "41 21 123 123"), { "5", "178 160 123 123" }, { "DO IT", "248 710 184 64" } })
        EXPECT_EQ (FindByName (keyboard, name)->getBounds().toString(), bounds);

    HearCharacters (keyboard);
    Hear (keyboard.divideByTwoPressed, "/");
    Hear (keyboard.multiplyByTwoPressed, "*");
    Hear (keyboard.toggleSignPressed, "-");
    // Key 7 ends at x 163 and the next column starts at 178; the gap is split at 171, and the one
    // between the rows at 152. So the first three clicks type 7, 8 and 4. The other two fall on
    // either side of 240, half the width.
    for (const auto& [x, y] : { std::pair (170, 151), { 171, 151 }, { 170, 152 }, { 239, 640 }, { 240, 640 } })
        hand->Click (x, y);
    Tap ({ "-/+" });
    keyboard.ProcessKeypadKey (KeypadKey::sign);
    EXPECT_EQ (Take(), "784/*-");

    // A plain click at x 170 still types 7, as above, but this finger has slid off the face of the
    // key, which ends at 163, so nothing is typed.
    hand->Press (100, 80);
    hand->Drag (170, 80);
    hand->Release();
    EXPECT_EQ (Take(), "");
}

TEST_F (Page, AKeyThatDisablesItselfComesBackUnpressed)
{
    TouchNumericKeyboard keyboard;
    Show (keyboard, { 480, 800 });
    Hear (keyboard.applyPressed, "apply");
    // Switches the key off while its press is being reported, so the second tap below finds it
    // disabled and "apply" is heard once.
    keyboard.applyPressed.Connect (*this, [&] { keyboard.applyEnabled.Set (false); });
    keyboard.applyEnabled.Set (true);

    Tap ({ "APPLY", "APPLY" });
    keyboard.applyEnabled.Set (true);
    EXPECT_EQ (Take(), "apply");
    EXPECT_EQ (PixelAt (hand->GetPicture(), 48, 716), "ff171717");
}

TEST_F (Page, TheLetterKeyboardShiftsAndTurnsPages)
{
    TouchAlphaNumericKeyboard keyboard;
    Show (keyboard, { 1040, 420 });
    HearCharacters (keyboard);
    EXPECT_EQ (FindByName (keyboard, "a")->getBounds().toString(), "76 116 88 88");

    // Shift holds for one letter, so Q is followed by q. On the symbol pages it turns the page to
    // reach π, and the W after the return is a capital with no new shift tapped there.
    Tap ({ "shift", "Q", "q", "space", "shift", "alt", "1", "shift", "π", "alt", "W", "." });
    EXPECT_EQ (Take(), juce::String::fromUTF8 ("Qq 1πW."));

    // Two taps on shift 100 ms apart lock it: Q and W are both capitals, until a third tap
    // releases it.
    Tap ({ "shift" });
    hand->Skip (100);
    hand->Press (*FindByName (keyboard, "shift"));
    hand->Release();
    Tap ({ "Q", "W", "shift", "e" });
    EXPECT_EQ (Take(), "QWe");
}

TEST_F (Page, TheLetterKeyboardOffersOnlyWhatIsAllowed)
{
    TouchAlphaNumericKeyboard keyboard;
    Show (keyboard, { 1040, 420 });
    HearCharacters (keyboard);

    keyboard.SetAllowedCharacters ("0123456789.,");
    EXPECT_EQ (keyboard.GetSymbolPageText(), "1/1");
    Tap ({ "alt", "shift", "@", "7", "." });
    EXPECT_EQ (Take(), "7.");

    keyboard.SetAllowedCharacters ("ABC123");
    Tap ({ "1", "alt", "A", "D" });
    EXPECT_EQ (Take(), "1A");
}

TEST_F (Page, TheTextFieldTakesAllThreeKeyboards)
{
    TouchAlphaNumericKeyboard keyboard;
    TextEditField field (keyboard);
    juce::Component overlay;
    overlay.addAndMakeVisible (field);
    overlay.addAndMakeVisible (keyboard);
    field.setBounds (0, 0, 600, 100);
    keyboard.setBounds (0, 100, 1040, 420);
    Show (overlay, { 1040, 520 });
    Hear (field.dismissed, "dismissed ");
    field.textEntered.Connect (*this, [this] (const juce::String& text) { heard << text << " "; });

    Tap ({ "shift", "A", "b", "c", "backspace" });
    field.ProcessKeypadKey (7);
    // Of tab, x, escape and delete only the x becomes text. With Ab from the touch keys and 7 from
    // the keypad, return enters Ab7x.
    hand->TypeText ("\tx\x1b\x7f");
    hand->Type (juce::KeyPress (juce::KeyPress::returnKey));
    EXPECT_EQ (Take(), "Ab7x ");

    Tap ({ "clearButton", "DO IT" });
    hand->Click (other);
    EXPECT_EQ (Take(), "dismissed dismissed ");
}
