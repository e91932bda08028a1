/*
 * Checks how elements, the accessors that widgets read them through, menus and the path parsers
 * behave, with a TestElement in the place of a real parameter. A test changes that element with
 * Change, ChangeRange or Announce and then compares strings: Take for what a listening accessor
 * heard, TakeWrites for what reached the element. These strings hold the order of events as well
 * as their content. The menu tests turn a whole menu into a line of text with Describe, and the
 * parser tests need no element at all.
 */
#include "datamodel/CachingElement.h"
#include "datamodel/DataModelToMenuItem.h"
#include "datamodel/ElementPaths.h"
#include "datamodel/TestElements.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace
{
// googletest builds a new fixture for each test, so each starts with an untouched element. It is
// shared because caches, delegates and handles hold on to it.
struct Elements : testing::Test
{
    std::shared_ptr<TestElement> element = std::make_shared<TestElement>();
};

struct ValueListener : ElementListener
{
    // An action must be set before the first change is heard, as calling an empty std::function
    // throws.
    void OnValueChanged (ElementPointer) override { action(); }
    std::function<void()> action;
};

// Writes a menu as one line and calls itself for sub-menus: an item is "text=id", a sub-menu
// "text{...}". "Off=1 A{1=2 2=3}" is thus a plain item followed by a sub-menu of two.
juce::String Describe (const MenuItem& menu)
{
    juce::StringArray entries;

    for (const auto& child : menu.children)
        entries.add (child->text
                     + (child->IsSubMenu() ? "{" + Describe (*child) + "}" : "=" + juce::String (child->id)));

    return entries.joinIntoString (" ");
}
} // namespace

TEST_F (Elements, ListenersMayComeAndGoDuringANotification)
{
    juce::String calls;
    ValueListener first, removed, added;
    removed.action = [&] { calls << "removed "; };
    added.action = [&] { calls << "added"; };
    // Changes the list of listeners from inside the notification. The rest of the same round must
    // follow: removed is not called any more, and added is.
    first.action = [&]
    {
        calls << "first ";
        element->RemoveListener (&first);
        element->RemoveListener (&removed);
        element->AddListener (&added);
    };

    // first is added twice, yet the expected log has it once.
    for (auto* listener : { &first, &first, &removed })
        element->AddListener (listener);

    element->Change (1);
    EXPECT_EQ (calls, "first added");
}

// While a handle is held, the model gives out the same element for the same key. Letting go of the
// last handle ends the element even if a listener is still on it.
TEST_F (Elements, AModelSharesLiveElementsAndIsActiveWhileOneIsListenedTo)
{
    struct Model : SimpleDataModel<int>
    {
        ElementPointer CreateElement (const int&) override { return std::make_shared<TestElement>(); }
    } model;

    auto handle = model.GetElement (1);
    EXPECT_EQ (handle.Get(), model.GetElement (1).Get());
    {
        // Goes out of scope without RemoveListener, so its destruction alone has to make the model
        // inactive again.
        ElementListener dying;
        handle->AddListener (&dying);
        EXPECT_TRUE (model.active.Get());
    }
    EXPECT_FALSE (model.active.Get());

    ElementListener staying;
    handle->AddListener (&staying);
    // Marks the old element. The 0.25 read at the end is the value that a new TestElement starts
    // with, which shows that the model created another one.
    handle->SetValue (1);
    handle = {};
    EXPECT_FALSE (model.active.Get());
    EXPECT_EQ (model.GetElement (1)->GetValue(), 0.25);
}

// Writing 0.5 calls the widget's callback, which destroys the accessor in the middle of its own
// gesture. The end must reach the element all the same, or the gesture would stay open there.
TEST_F (Elements, AGestureEndsAlthoughItsWriteDeletesTheWidget)
{
    std::optional<Binding<>> widget;
    widget.emplace (std::make_shared<CachingElement> (element), [&] (int) { widget.reset(); });
    WriteInGesture (**widget, 0.5);
    EXPECT_EQ (element->TakeWrites(), "begin 0.50 end");
    EXPECT_FALSE (element->active.Get());
}

TEST_F (Elements, AccessorsAreNeutralWithoutAUsableElement)
{
    element->enabled = false;

    // An empty handle and a disabled element have to look alike: reads give neutral values, and
    // not even the begin of a gesture is passed on.
    for (const auto& handle : { ElementHandle(), ElementHandle (element) })
    {
        Heard<> plain (handle);
        Heard<DataModelElementIndexAccessor> steps (handle);
        WriteInGesture (*plain, 1.0);
        WriteInGesture (*steps, 1u);

        EXPECT_EQ (plain->GetValueRange(), ElementRange());
        EXPECT_EQ (plain->GetIncrement (true), 1);
        EXPECT_EQ (plain->GetValue() + steps->GetIndex() + steps->GetMaxIndex(), 0);
        EXPECT_EQ (plain->GetName() + plain->GetDisplayString() + steps->GetTextForIndex (1), "");
    }

    EXPECT_EQ (element->TakeWrites(), "");
}

// With a step, positions are multiples of it from the minimum. Without one, the alternative
// accessor spreads a given number of positions evenly over the range.
TEST_F (Elements, PositionsAreStepsOrEvenlySpread)
{
    element->step = 0.25;
    DataModelElementIndexAccessor steps (element, nullptr);
    EXPECT_EQ (steps.GetMaxIndex(), 4u);
    // Six steps of 0.25 make 1.5, beyond the maximum: this direction does not clamp.
    EXPECT_EQ (steps.IndexToValue (6), 1.5);

    // This direction rounds and clamps: 0.6 / 0.25 = 2.4 gives 2, 0.625 / 0.25 = 2.5 goes up to 3,
    // -5 and 9 end at the limits 0 and 4, and NAN becomes 0.
    for (const auto& [value, index] : { std::pair (0.6, 2u), { 0.625, 3 }, { -5, 0 }, { 9, 4 }, { NAN, 0 } })
        EXPECT_EQ (steps.ValueToIndex (value), index) << value;

    // Five positions over -1 to 1 lie 0.5 apart: 0.1 is 2.2 of them above the minimum and gives 2,
    // and position 3 is -1 + 1.5. A single position has no distance to divide by and stays at 0.
    element->range = { -1, 1 };
    DataModelElementAlternativeIndexAccessor five (5, element, nullptr), one (1, element, nullptr);
    EXPECT_EQ (five.ValueToIndex (0.1), 2u);
    EXPECT_EQ (five.IndexToValue (3), 0.5);
    EXPECT_EQ (one.ValueToIndex (1), 0u);
}

// Nothing can be spread over a range without length. Once the range opens, the accessor reports
// just that it is enabled; a later range change is told in detail.
TEST_F (Elements, SpreadPositionsAreDisabledOverAnEmptyRange)
{
    element->range = { 1, 1 };
    Heard<DataModelElementAlternativeIndexAccessor> positions (element, 3);
    positions->SetIndex (1);
    EXPECT_FALSE (positions->IsEnabled());
    EXPECT_EQ (element->TakeWrites(), "");

    element->ChangeRange ({ 0, 1 });
    EXPECT_EQ (positions.Take(), "enabled");
    element->ChangeRange ({ 0, 2 });
    EXPECT_EQ (positions.Take(), "range value text");
}

TEST_F (Elements, ACachePassesOnOnlyWhatCanBeNoticed)
{
    const auto cache = std::make_shared<CachingElement> (element);
    element->Change (0.5);
    EXPECT_EQ (cache->GetValue(), 0.25); // nobody listens yet

    // The cache catches up when it gets a listener: the 0.5 it missed before is there now.
    Heard<> heard (cache);
    EXPECT_EQ (heard->GetValue(), 0.5);
    // None of the next calls may be heard or written: the value is the one already held, nobody
    // has read the range through the cache yet, and the announced value, name and enabling are
    // unchanged.
    heard->SetValue (0.5);
    element->ChangeRange ({ 0, 2 });
    element->Announce (&ElementListener::OnValueChanged, &ElementListener::OnNameChanged,
                       &ElementListener::OnEnabledChanged);
    EXPECT_EQ (heard.Take() + element->TakeWrites(), "");

    // From here the range has been read, so its next change is reported. The text is read as well,
    // and must be fresh after the write.
    EXPECT_EQ (heard->GetDisplayRange().max, 2);
    EXPECT_EQ (heard->GetDisplayString(), "0.50");
    element->ChangeRange ({ 0, 3 });
    heard->SetValue (1);
    EXPECT_EQ (heard.Take(), "range value");
    EXPECT_EQ (heard->GetDisplayRange().max, 3);
    EXPECT_EQ (heard->GetDisplayString(), "1.00");
    EXPECT_TRUE (heard->GetHandle().IsSameElement (element, ResolveMode::Self));
}

// A new target is heard as "all", since anything may differ. The change of the old element that
// follows goes unheard, and after the last Set neither element is active.
TEST_F (Elements, ADelegateMovesWithItsTarget)
{
    const auto delegate = std::make_shared<DelegatingElement> (element);
    const auto other = std::make_shared<TestElement>();
    Heard<> heard (delegate);
    EXPECT_TRUE (heard->GetHandle().IsSameElement (element, ResolveMode::ThroughModifiers));
    EXPECT_FALSE (heard->GetHandle().IsSameElement (element, ResolveMode::Self));

    delegate->target.Set (other);
    element->Change (1);
    other->Change (1);
    delegate->target.Set (nullptr);
    EXPECT_EQ (heard.Take(), "all value all");
    EXPECT_FALSE (heard->IsEnabled() || element->active.Get() || other->active.Get());
}

// Ids are the step's index plus one. Neighbours with the same text before the separator share a
// sub-menu, so an A that returns after B opens a second one, and a plain A stays apart from a
// sub-menu A.
TEST_F (Elements, MenusGroupNeighbouringSteps)
{
    const std::pair<juce::StringArray, const char*> cases[] = {
        { { "Off", "A|1", "A|2", "B" }, "Off=1 A{1=2 2=3} B=4" },
        { { "A|1", "B|1", "A|2" }, "A{1=1} B{1=2} A{2=3}" },
        { { "A", "A|1" }, "A=1 A{1=2}" },
        { { "A|x|1", "A|x|2", "A|y|1" }, "A{x{1=1 2=2} y{1=3}}" },
    };

    for (const auto& [texts, expected] : cases)
    {
        element->texts = texts;
        // A step of 1 from 0 to size - 1 makes one step for each text.
        element->step = 1;
        element->range = { 0, texts.size() - 1.0 };
        EXPECT_EQ (Describe (*DataModelToMenuItem (element).menu.Get()), expected);
    }

    // Too many steps to list give a menu without entries, whereas no element gives no menu.
    element->range = { 0, 2e9 };
    EXPECT_TRUE (DataModelToMenuItem (element).menu.Get()->children.empty());
    EXPECT_EQ (DataModelToMenuItem ({}).menu.Get(), nullptr);
}

TEST_F (Elements, AMenuWritesChoicesAndNothingElse)
{
    element->step = 0.25;
    DataModelToMenuItem choice (element);
    // 0.7 / 0.25 = 2.8 rounds to index 3, which is id 4. This selection comes from the element and
    // must not be written back to it.
    element->Change (0.7);
    EXPECT_EQ (choice.selectedId.Get(), 4);
    EXPECT_EQ (element->TakeWrites(), "");

    choice.gestureActive.Set (true);
    // Id 3 is index 2, so 0.50 is written. The text change announced in mid-gesture must add no
    // second write.
    choice.selectedId.Set (3);
    element->Announce (&ElementListener::OnTextChanged);
    choice.gestureActive.Set (false);
    EXPECT_EQ (element->TakeWrites(), "begin 0.50 end");
}

// Counting and indexing go through sub-menus and leave the sub-menu's own entry out: index 0 is
// item 7 inside A.
TEST (Menu, CountsPlainItemsThroughSubMenus)
{
    Menu menu ("Title");
    menu.root->AddSubMenu ("A", true)->AddItem (7, "Seven", true);
    menu.root->AddItem (8, "", false);

    EXPECT_EQ (menu.GetNumItems(), 2);
    EXPECT_EQ (menu.GetItemIdAtIndex (0), 7);
    EXPECT_EQ (menu.GetItemIdAtIndex (2), std::nullopt);
    EXPECT_EQ (menu.root->FindItemWithId (7)->text, "Seven");
    // The popup counts its top level: A is one entry, and item 8, which has no text, is not
    // counted.
    EXPECT_EQ (menu.root->CreatePopupMenu().getNumItems(), 1);

    menu.selectedId.Set (7);
    menu.Clear();
    EXPECT_EQ (menu.GetNumItems(), 0);
    EXPECT_EQ (menu.selectedId.Get(), -1);
}

TEST (ElementPaths, SlotsCountFromOneAndEndAtAnInvalidIndex)
{
    // Each number loses one, so "2,1,3" gives 1, 0, 2; with two numbers the middle one is 0. A
    // zero, an empty field or a number that is too large gives 32, 8 or 16, by its place. One
    // number, four or none give no result.
    const std::pair<const char*, std::optional<ParameterIndex>> cases[] = {
        { "2,1,3", { { 1, 0, 2 } } },
        { "x2y,z3", { { 1, 0, 2 } } },
        { "0,1,1", { { 32, 0, 0 } } },
        { "1,99999999999,17", { { 0, 8, 16 } } },
        { "1,,2", { { 0, 8, 1 } } },
        { "2", {} },
        { "1,2,3,4", {} },
        { "", {} },
    };

    for (const auto& [text, expected] : cases)
        EXPECT_EQ (ParseParameterIndexPath ("PageIndex ", "PageIndex " + juce::String (text)), expected) << text;
}

TEST (ElementPaths, Numbers)
{
    // Accepts a number in just one spelling, so leading zeros, signs without use, spaces and
    // 2147483648, one more than an int holds, are all refused.
    for (const auto* text : { "07", "+7", "7a", " 7", "7 ", "", "-0", "2147483648" })
        EXPECT_EQ (ParseExactInteger (text), std::nullopt) << text;

    EXPECT_EQ (ParseExactInteger ("-3"), -3);

    // Reads the digits at the end with a minus before them, gives 0 if the text ends otherwise,
    // and stops at the largest int.
    for (const auto& [text, number] :
         { std::pair ("12", 12), { "a-5", -5 }, { "3x", 0 }, { "99999999999", 2147483647 } })
        EXPECT_EQ (GetTrailingInteger (text), number) << text;

    // The name ends at its own bracket; the brackets in the remaining path stay untouched.
    const auto group = ParseCommandGroupPath ("CommandGroup12[Filters 2]/WithName[a]/P");
    EXPECT_TRUE (group && group->id == 12 && group->name == "Filters 2" && group->path == "WithName[a]/P");
}
