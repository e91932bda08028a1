/*
 * Builds two on-screen keyboards out of keys that share their press handling and report through
 * signals. Each key has a larger touch target behind it; a release over either one runs the key's
 * action, which emits a signal or changes the page. The constructors add the keys in the order in
 * which resized walks them, so the two must be changed together. In the letter keyboard, the page,
 * the shift mode and the allowed characters decide what a key shows and types, and SetPage brings
 * the keys into line after a change.
 */
#include "ui/touch/Keyboards.h"

#include <string_view>

using juce::Graphics;
using Area = juce::Rectangle<int>;

// ---- Keys

TouchKeyboard::BasicButtonBase::BasicButtonBase (TouchKeyboard& keyboard, const juce::String& name, Painter draw,
                                                 Action click)
    : juce::Component (name), painter (std::move (draw)), onClick (std::move (click))
{
    // Touches on the target reach this key as mouse events. Z-order 0 below puts the target behind
    // the components already there, so it catches what falls beside the keys.
    target.addMouseListener (this, false);
    keyboard.addChildComponent (target, 0);
    keyboard.addAndMakeVisible (this);
}

void TouchKeyboard::BasicButtonBase::SetPressed (bool wanted)
{
    const auto now = wanted && isEnabled();
    if (std::exchange (pressed, now) != now)
        repaint();
}

// JUCE sends drags to the component that took the press, so the position is tested against that
// one. Sliding off releases the key without a click, and sliding back presses it again.
void TouchKeyboard::BasicButtonBase::mouseDrag (const juce::MouseEvent& event)
{
    SetPressed (event.eventComponent->getLocalBounds().contains (event.getPosition())); // the key, or its target
}

void TouchKeyboard::BasicButtonBase::mouseUp (const juce::MouseEvent& event)
{
    // Read before SetPressed clears it; the clearing cannot wait until after the action, when the
    // key may be gone.
    const auto clicked = pressed && isEnabled();
    SetPressed (false);
    if (clicked)
        Action { onClick }(event); // a copy: it may delete the key
}

void TouchKeyboard::BasicButtonBase::paint (Graphics& g)
{
    painter (TouchLookAndFeel::GetFor (*this), g, getLocalBounds().toFloat(), *this);
}

TouchKeyboard::Key& TouchKeyboard::AddKey (const juce::String& name, Key::Painter painter, Key::Action action)
{
    return *keys.add (new Key (*this, name, std::move (painter), std::move (action)));
}

void TouchKeyboard::focusLost (FocusChangeType)
{
    // The argument true counts child components too, so focus that moves to a child is no loss for
    // the keyboard.
    if (! hasKeyboardFocus (true))
        keyboardFocusLost.Emit();
}

// ---- Numbers

TouchNumericKeyboard::TouchNumericKeyboard()
{
    // In reading order, which the layout follows.
    for (const auto digit : { 7, 8, 9, 4, 5, 6, 1, 2, 3 })
        AddDigitKey (digit);
    // This key, 0 and BACK make the fourth row of three in resized. Halve and times-two, then
    // APPLY and DO IT, make two rows of two.
    EnableBy (toggleSignEnabled, AddPictureKey ("-/+", "sign", toggleSignPressed));
    AddDigitKey (0);
    AddPictureKey ("BACK", "backspace", backspacePressed);
    AddPictureKey ("/ 2", "halve", divideByTwoPressed);
    AddPictureKey ("* 2", "times-two", multiplyByTwoPressed);

    const auto paintApply = [] (auto& look, auto& g, auto bounds, auto& key)
    { look.DrawNumericKeyboardApplyButton (bounds, g, key.getName(), key.IsPressed()); };
    const auto paintDoIt = [] (auto& look, auto& g, auto bounds, auto& key)
    { look.DrawNumericKeyboardDoItButton (bounds, g, key.getName(), key.IsPressed()); };
    EnableBy (applyEnabled, AddKey ("APPLY", paintApply, [this] (auto&) { applyPressed.Emit(); }));
    AddKey ("DO IT", paintDoIt, [this] (auto&) { doItPressed.Emit(); });
    setOpaque (true);
}

void TouchNumericKeyboard::AddDigitKey (int digit)
{
    const auto paintDigit = [] (auto& look, auto& g, auto bounds, auto& key)
    {
        look.DrawNumericKeyboardButtonBackground (bounds, g, key.IsPressed());
        look.DrawNumericKeyboardButtonText (bounds, g, key.getName());
    };
    const auto type = [this, digit] (auto&)
    {
        // A listener may delete the keyboard while the digit is reported. If it did not, the
        // keyboard takes the focus back.
        const SafePointer<juce::Component> self (this);
        ProcessKeypadKey (digit);
        if (self != nullptr)
            grabKeyboardFocus();
    };
    AddKey (juce::String (digit), paintDigit, type);
}

TouchKeyboard::Key& TouchNumericKeyboard::AddPictureKey (const juce::String& name, const char* picture,
                                                         Signal<void>& signal)
{
    const auto paintPicture = [image = GetPicture (picture)] (auto& look, auto& g, auto bounds, auto& key)
    {
        look.DrawNumericKeyboardButtonBackground (bounds, g, key.IsPressed());
        look.DrawNumericKeyboardButtonImage (bounds, g, image);
    };
    // The signal is held by reference, so it must live as long as the key.
    return AddKey (name, paintPicture, [&signal] (auto&) { signal.Emit(); });
}

// Applies the present value at once and connects the same step for later changes. The key is
// captured by reference, so it must outlive the connection.
void TouchNumericKeyboard::EnableBy (ConstProperty<bool>& property, Key& key)
{
    const auto enable = [&key] (bool on)
    {
        key.setEnabled (on);
        // A disabled key lets touches through, and ShowEnablement hides its target, so neither of
        // them takes one.
        key.setInterceptsMouseClicks (on, on);
        ShowEnablement (key, &key.target);
    };
    enable (property.Get());
    property.Connect (property, enable);
}

void TouchNumericKeyboard::ProcessKeypadKey (int key)
{
    // Digit codes equal their values, so 7 becomes L'7'. A code that matches no branch is ignored.
    if (KeypadKey::IsDigit (key))
        characterTyped.Emit (wchar_t (L'0' + key));
    else if (key == KeypadKey::sign)
        toggleSignPressed.Emit();
    else if (key == KeypadKey::enter)
        doItPressed.Emit();
}

void TouchNumericKeyboard::paint (Graphics& g)
{
    TouchLookAndFeel::GetFor (*this).DrawNumericKeyboardBackground (getLocalBounds().toFloat(), g);
}

void TouchNumericKeyboard::resized()
{
    const auto width = getWidth(), height = getHeight();
    const auto across = [&] (int perMille) { return perMille * width / 1000; };
    const auto down = [&] (int perMille) { return perMille * height / 1000; };
    // Keys are square and sized by the width alone, so the keyboard must be tall enough. At 1000
    // by 1700 the side is 258, columns start at 87, 376 and 665, and the fifth row ends at 1475,
    // above the last one at 1509.
    const auto side = across (258);
    const auto cell = [&] (int column, int row)
    { return Area (across (87) + column * (side + across (31)), down (27) + row * (side + down (21)), side, side); };

    std::vector<std::vector<Area>> rows;
    for (int row = 0; row < 4; ++row)
        rows.push_back ({ cell (0, row), cell (1, row), cell (2, row) });
    rows.push_back ({ cell (0, 4), cell (2, 4) });
    rows.push_back ({ { across (87), down (888), across (385), down (80) },
                      { across (517), down (888), across (385), down (80) } });

    // The targets tile the keyboard: they meet in the middle of the gaps, or of a row of two.
    auto unassigned = getLocalBounds();
    // Walks the keys in the order of the constructor; the rows hold 16 cells, one for each key.
    auto* key = keys.begin();
    for (size_t r = 0; r < rows.size(); ++r)
    {
        const auto& row = rows[r];
        // At 1000 by 1700 the first row ends at 303 and the second starts at 338, so the first
        // strip ends at 320. The last strip runs to the full height, which leaves no gap from
        // rounding.
        const auto bottom = r + 1 < rows.size() ? (row[0].getBottom() + rows[r + 1][0].getY()) / 2 : height;
        auto strip = unassigned.removeFromTop (bottom - unassigned.getY());
        for (size_t c = 0; c < row.size(); ++c, ++key)
        {
            // In a row of three at width 1000, the first key ends at 345 and the next starts at
            // 376, so the first target ends at 360. A row of two splits at 500.
            const auto right = c + 1 == row.size() ? width
                               : row.size() == 2   ? width / 2
                                                   : (row[c].getRight() + row[c + 1].getX()) / 2;
            (*key)->setBounds (row[c]);
            (*key)->target.setBounds (strip.removeFromLeft (right - strip.getX()));
        }
    }
}

// ---- Letters

namespace
{
constexpr int numCharacterKeys = 29; // the letter pages leave the last one out
constexpr int doubleTapMs = 200;

// Indexed by KeycapPages, with the characters in the order of the key cells, so reordering either
// one moves keys or swaps pages.
constexpr std::wstring_view pageTexts[] {
    L"qwertyuiopasdfghjklzxcvbnm,.",
    L"QWERTYUIOPASDFGHJKLZXCVBNM,.",
    L"1234567890@#$_&-+()/*\"':;!?,.",
    L"~`|·√π÷×¶∆£€¥¢^°={}\\%©®™—[]<>",
};
} // namespace

TouchAlphaNumericKeyboard::TouchAlphaNumericKeyboard()
{
    // These keys are added first so that keys[i] matches character i of the page. The action
    // captures the index, not a character, and so types what the current page holds there.
    for (size_t i = 0; i < numCharacterKeys; ++i)
        AddKeycap ({}, KeycapKind::AlphaNumeric, [this, i] (auto&) { OnCharacterKey (pageTexts[page][i]); });

    shift = &AddKeycap ("shift", KeycapKind::Shift, [this] (auto& event) { OnShiftKey (event.eventTime); });
    backspace = &AddKeycap ("backspace", KeycapKind::Backspace, [this] (auto&) { backspacePressed.Emit(); });
    alt = &AddKeycap ("alt", KeycapKind::Alt,
                      [this] (auto&) { SetPage (IsPageEnabled (GetAltPage()) ? GetAltPage() : page); });
    space = &AddKeycap ("space", KeycapKind::Space, [this] (auto&) { OnCharacterKey (L' '); });
    doIt = &AddKeycap ("DO IT", KeycapKind::DoIt, [this] (auto&) { doItPressed.Emit(); });
    // Must come last: it uses the special keys set above, and gives the character keys their first
    // names.
    SetPage (Lowercase);
}

TouchKeyboard::Key& TouchAlphaNumericKeyboard::AddKeycap (const juce::String& name, KeycapKind kind, Key::Action action)
{
    return AddKey (
        name, [this, kind] (auto& look, auto& g, auto bounds, auto& key) { PaintKeycap (look, g, bounds, key, kind); },
        std::move (action));
}

void TouchAlphaNumericKeyboard::PaintKeycap (TouchLookAndFeel& look, Graphics& g, juce::Rectangle<float> bounds,
                                             const Key& key, KeycapKind kind) const
{
    look.DrawKeycapBackground (bounds, g, key.IsPressed(), kind);
    if (&key == shift && OnLetterPage())
        return look.DrawShiftKeycapSymbol (bounds, g, key.isEnabled(), shiftMode != ShiftMode::Off,
                                           shiftMode == ShiftMode::Locked);

    const auto text = &key == shift    ? GetSymbolPageText()
                      : &key != alt    ? key.getName()
                      : OnLetterPage() ? "#123"
                                       : "ABCD";
    look.DrawKeycapText (bounds, g, text, key.isEnabled(), kind);
}

juce::String TouchAlphaNumericKeyboard::GetSymbolPageText() const
{
    return ! IsPageEnabled (Symbols1) || ! IsPageEnabled (Symbols2) ? "1/1" : page == Symbols1 ? "1/2" : "2/2";
}

/** The comma and the full stop stand on several pages, and keep none of them open. */
bool TouchAlphaNumericKeyboard::IsPageEnabled (KeycapPages which) const
{
    const auto text = pageTexts[which];
    // If IsAllowed accepts just digits and the full stop, Symbols1 is open through its digits and
    // the other pages are closed.
    return std::any_of (text.begin(), text.end(),
                        [this] (wchar_t c) { return c != L',' && c != L'.' && IsAllowed (c); });
}

TouchAlphaNumericKeyboard::KeycapPages TouchAlphaNumericKeyboard::GetShiftPage() const
{
    // Follows the page order of pageTexts, so a new page needs an entry in both.
    constexpr KeycapPages partners[] { Uppercase, Lowercase, Symbols2, Symbols1 };
    return partners[page];
}

/** The symbol pages remember the shift. Where only capitals are allowed, they are reached without it. */
TouchAlphaNumericKeyboard::KeycapPages TouchAlphaNumericKeyboard::GetAltPage() const
{
    if (OnLetterPage())
        return Symbols1;
    // Uppercase is returned even when both letter pages are closed, so callers must test the
    // result with IsPageEnabled.
    return (shiftMode != ShiftMode::Off && IsPageEnabled (Uppercase)) || ! IsPageEnabled (Lowercase) ? Uppercase
                                                                                                     : Lowercase;
}

void TouchAlphaNumericKeyboard::SetAllowedCharacters (const juce::String& characters)
{
    allowed = characters;
    // The current page is tried first, so it stays open while it still has a usable key.
    for (const auto candidate : { page, Symbols2, Symbols1, Uppercase, Lowercase })
        if (IsPageEnabled (candidate))
            return SetPage (candidate);
    // With no page open, the current one is still refreshed so that its keys take on the new set.
    SetPage (page);
}

void TouchAlphaNumericKeyboard::SetPage (KeycapPages newPage)
{
    page = newPage;
    const auto text = pageTexts[page];
    for (size_t i = 0; i < numCharacterKeys; ++i)
    {
        auto& key = *keys[int (i)];
        const auto used = i < text.size();
        key.setName (used ? juce::String::charToString (juce::juce_wchar (text[i])) : "");
        key.setVisible (used);
        // The order of the test matters: string_view does not check its index, and a letter page
        // has 28 characters for 29 keys.
        key.setEnabled (used && IsAllowed (text[i]));
    }

    alt->setEnabled (IsPageEnabled (GetAltPage()) || (OnLetterPage() && IsPageEnabled (Symbols2)));
    shift->setEnabled (IsPageEnabled (GetShiftPage()));
    // A key still held while the page changes would otherwise type a character of the new page on
    // release.
    for (auto* key : keys)
        key->SetPressed (false);
    resized();
    repaint();
}

void TouchAlphaNumericKeyboard::SetShiftMode (ShiftMode mode)
{
    const auto wanted = mode == ShiftMode::Off ? Lowercase : Uppercase;
    // A refused change leaves the mode as it was: where only capitals are allowed, Lowercase is
    // closed and a shift that is on stays on.
    if (! IsPageEnabled (wanted))
        return;

    shiftMode = mode;
    SetPage (wanted);
}

void TouchAlphaNumericKeyboard::OnCharacterKey (wchar_t character)
{
    // A single shift is spent before the listener runs, since that may delete the keyboard. The
    // caller has already read the character, so the page change does not alter it. Space spends
    // the shift too.
    if (OnLetterPage() && shiftMode == ShiftMode::Once)
        SetShiftMode (ShiftMode::Off);
    characterTyped.Emit (character);
}

void TouchAlphaNumericKeyboard::OnShiftKey (juce::Time now)
{
    if (! OnLetterPage())
        return SetPage (GetShiftPage());

    // From Off, taps at 1000 and 1150 ms are 150 apart, under 200: the first sets Once and the
    // second Locked. A second tap at 1250 ms would turn Once back to Off.
    const auto sinceLastTap = now.toMilliseconds() - std::exchange (lastShiftTap, now).toMilliseconds();
    if (sinceLastTap > 0 && sinceLastTap < doubleTapMs)
        SetShiftMode (ShiftMode::Locked);
    else
        SetShiftMode (shiftMode == ShiftMode::Off ? ShiftMode::Once : ShiftMode::Off);
}

void TouchAlphaNumericKeyboard::paint (Graphics& g)
{
    TouchLookAndFeel::GetFor (*this).DrawAlphaNumericKeyboardBackground (getLocalBounds().toFloat(), g);
}

void TouchAlphaNumericKeyboard::resized()
{
    auto area = getLocalBounds().reduced (20, 10);
    // A keyboard of 1040 by 420 leaves 1000 by 400, which gives cells of 100, wide keys of 150 and
    // rows of 100.
    const auto cell = area.getWidth() / 10, wide = cell * 3 / 2, rowHeight = area.getHeight() / 4;

    juce::Point<int> next;
    auto* character = keys.begin();
    const auto startRow = [&] (int indent)
    { next = area.removeFromTop (rowHeight).getPosition().translated (indent, 0); };
    const auto place = [&] (Key* key, int width)
    {
        // The targets touch one another, while the keys are 6 pixels smaller on each side.
        key->target.setBounds (next.x, next.y, width, rowHeight);
        key->setBounds (key->target.getBounds().reduced (6));
        next.x += width;
    };
    const auto placeCharacters = [&] (int count)
    {
        while (--count >= 0)
            place (*character++, cell);
    };

    startRow (0);
    placeCharacters (10);

    // With cells of 100, nine letters indented by 50 run from 50 to 950, centred; ten symbols fill
    // the 1000. SetPage calls resized because of this difference.
    startRow (OnLetterPage() ? area.getWidth() / 20 : 0);
    placeCharacters (OnLetterPage() ? 9 : 10);

    startRow (0);
    place (shift, wide);
    placeCharacters (7);
    place (backspace, wide);

    // The widths 150, 100, 500, 100 and 150 fill the 1000 again. A letter page places 10 + 9 + 7 +
    // 2 = 28 characters, so the last character key keeps its old bounds, hidden.
    startRow (0);
    place (alt, wide);
    placeCharacters (1);
    place (space, 5 * cell);
    placeCharacters (1);
    place (doIt, wide);
}
