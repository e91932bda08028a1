/*
 * Checks the modifiers that a path can put before an element, such as "Invert/" or "Max[P, Q]",
 * and what they make of its value, range, texts and writes. Letters is the inner model: it has a
 * TestElement for each capital letter and notes the paths it is asked for. A test gets an element
 * from the modifying model by path, changes the inner one and compares what is read, heard or
 * written. Page holds the texts, storage and command groups that Initialise hands to the model,
 * which may happen again while elements are in use.
 */
#include "datamodel/TestElements.h"
#include "datamodel/modifiers/HoldingDataModel.h"
#include "datamodel/modifiers/StandardModifiersDataModel.h"
#include "support/CommaLocale.h"
#include "support/MessageLoop.h"

namespace
{
/** Has an element for each capital letter. */
struct Letters : NumericDataModel<juce::String>
{
    ElementHandle GetElement (const juce::String& path) override
    {
        // Noted before the check, so paths that lead nowhere appear as well.
        asked.add (path);
        return path.length() == 1 && path[0] >= 'A' && path[0] <= 'Z' ? Get (path).shared_from_this() : nullptr;
    }

    TestElement& Get (const juce::String& letter)
    {
        // Creates the element on first use and returns the same one from then on. The map holds
        // pointers, so the reference stays good when letters are added, which p and q of the
        // fixture depend on.
        return *elements.try_emplace (letter, std::make_shared<TestElement>()).first->second;
    }

    std::map<juce::String, std::shared_ptr<TestElement>> elements;
    juce::StringArray asked;
};

// A test sets the parts it needs and leaves the others null.
struct Page : StandardModifiersDataModelInitialisationInterface
{
    std::shared_ptr<ValueStringReplacements> GetValueStringReplacements() override { return texts; }
    std::shared_ptr<LocalStorageInterface> GetLocalStorage() override { return storage; }
    std::shared_ptr<CommandGroupInterface> GetCommandGroupInterface() override { return groups; }

    std::shared_ptr<ValueStringReplacements> texts;
    std::shared_ptr<LocalStorageInterface> storage;
    std::shared_ptr<CommandGroupInterface> groups;
};

struct Modifiers : testing::Test
{
    ElementHandle Get (const juce::String& path) { return model.GetElement (path); }

    // Declared before p, q and model, which are all made from it.
    Letters inner;
    TestElement& p = inner.Get ("P");
    TestElement& q = inner.Get ("Q");
    StandardModifiersDataModel model { inner };
    Page page;
};

// Compares with a tolerance, because sums such as 0.6 - 0.5 are not exact in binary.
void ExpectRange (ElementRange range, double min, double max)
{
    EXPECT_NEAR (range.min, min, 1e-12);
    EXPECT_NEAR (range.max, max, 1e-12);
}
} // namespace

// Modifiers work from the right: in the first row 0.25 is inverted to 0.75, then 0.75 * 2 + 1 =
// 2.5. A write goes the other way: (1.4 - 1) / 2 = 0.2, inverted 0.8. With a factor of -1 the
// range is put back in order and the increment stays positive.
TEST_F (Modifiers, MapValuesBothWays)
{
    const struct
    {
        const char* path;
        double value;
        ElementRange range;
        double coarse, written;
        // What p gets, with "" for nothing. A map whose factor cannot be read has factor 0 and no
        // way back, NonZero takes no writes, and FromGesture ignores the written value.
        const char* arrives;
    } cases[] = {
        { "AffineMap[2,1]/Invert/P", 2.5, { 1, 3 }, 0.2, 1.4, "0.80" },
        { "AffineMap[-1,1]/P", 0.75, { 0, 1 }, 0.1, 0.1, "0.90" },
        { "AffineMap[x,1]/P", 1, { 1, 1 }, 0, 2, "" },
        { "Invert/Invert/P", 0.25, { 0, 1 }, 0.1, 0.3, "0.30" },
        { "NonZero/P", 1, { 0, 1 }, 0.1, 0, "" },
        { "DisableCoarseIncrement/P", 0.25, { 0, 1 }, 0.01, 0.5, "0.50" },
        { "FromGesture/P", 0.25, { 0, 1 }, 0.1, 0.5, "" },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.path);
        // A write of the row before may have changed p.
        p.value = 0.25;
        const auto element = Get (c.path);
        EXPECT_DOUBLE_EQ (element->GetValue(), c.value);
        EXPECT_EQ (element->GetValueRange(), c.range);
        EXPECT_DOUBLE_EQ (element->GetIncrement (true), c.coarse);
        element->SetValue (c.written);
        EXPECT_EQ (p.TakeWrites(), c.arrives);
    }
}

// Each path is wrong in one detail: letter case, a missing space or part, one name too many,
// position 3 of three that count from 0, a first position not below the last, or a number that is
// no number or too large. None may be half understood: the inner model gets the whole text in a
// single question.
TEST_F (Modifiers, AMalformedPathGoesToTheInnerModelWhole)
{
    for (const auto* path :
         { "hold/P", "Max[P,Q]", "Max[P, Q, R]", "IndexedEnabling/3/3/P", "IndexedEnabling/0/1/P",
           "RangedEnabling/2/1/4/P", "RangedEnabling/2/2/4/P", "Local/0/x", "Local/4/", "AffineMap[2]/P",
           "AffineMap[nan,0]/P", "TabLimited/1/2/3", "ModulatedParameter[P]", "ModulatedParameter[A,B,C,D,E,F]",
           "CommandGroup[a]/P", "CommandGroup99999999999999999999[a]/P" })
    {
        EXPECT_FALSE (Get (path)) << path;
        EXPECT_EQ (std::exchange (inner.asked, {}).joinIntoString (" "), path);
    }
}

// Here the modifier is recognised, but what it should apply to is missing or incomplete. The
// result is empty as well, yet the inner model is not asked for the whole path.
TEST_F (Modifiers, APathOverNothingIsEmpty)
{
    for (const juce::String path : { "Hold/", "Invert/Missing", "DisplayValue[%.1f]P", "ModulatedParameter[P,]",
                                     "Min[P, Missing]", "WithName", "Fixed/value 3" })
    {
        EXPECT_FALSE (Get (path)) << path;
        EXPECT_FALSE (inner.asked.contains (path));
    }

    // Nesting has a limit, so a path with 50000 modifiers gives no element. Twenty Invert and
    // sixty Hold are still within it.
    EXPECT_FALSE (Get (juce::String::repeatedString ("Invert/", 50000) + "P"));
    EXPECT_TRUE (Get (juce::String::repeatedString ("Invert/", 20) + "P"));
    EXPECT_TRUE (Get (juce::String::repeatedString ("Hold/", 60) + "P")->IsEnabled());
}

// AsDB lays 0 to 1 over -100 to 0 dB, so 0.25 is -75. From a gain it is 20 * log10: 2 gives +6.02,
// 1.6e-5 gives -95.92, and 1.5e-5, which would be -96.48, is already shown as -INF. A result that
// rounds to zero has no sign.
TEST_F (Modifiers, ShowTexts)
{
    // A format must take exactly one floating-point number, with "%%" allowed beside it. Any other
    // would make printf read arguments that are not there, and a huge width or precision is
    // refused too; the plain number is shown instead.
    const std::tuple<const char*, double, const char*> cases[] = {
        { "AsDB/P", 0.25, "-75.0dB" },
        { "AsDBFromGain/P", 2, "+6.02dB" },
        { "AsDBFromGain/P", 0.9999, "0.00dB" },
        { "AsDBFromGain/P", 1.6e-5, "-95.92dB" },
        { "AsDBFromGain/P", 1.5e-5, "-INF dB" },
        { "WithPrefix[x ]/WithSuffix[ Hz]/P", 0.5, "x 0.50 Hz" },
        { "DisplayValue[%.0f Hz]/P", 440.4, "440 Hz" },
        { "DisplayValue[%.1f %% of 5000]/P", 12.345, "12.3 % of 5000" },
        { "DisplayValue[%g]/AffineMap[0.5,0.25]/P", 1, "0.75" },
        { "DisplayValue[%.1e]/P", 1500, "1.5e+03" },
        { "DisplayValue[%s]/P", 0.5, "0.5" },
        { "DisplayValue[%n]/P", 0.5, "0.5" },
        { "DisplayValue[%d]/P", 0.5, "0.5" },
        { "DisplayValue[%*f]/P", 0.5, "0.5" },
        { "DisplayValue[%f %f]/P", 0.5, "0.5" },
        { "DisplayValue[%]/P", 0.5, "0.5" },
        { "DisplayValue[%2000000000f]/P", 0.5, "0.5" },
        { "DisplayValue[%.2000000000f]/P", 0.5, "0.5" },
    };

    // In force until the test ends, so each text below is made under it and must still have a
    // decimal point.
    const CommaLocale comma;

    for (const auto& [path, value, text] : cases)
    {
        p.value = value;
        EXPECT_EQ (Get (path)->GetDisplayString(), text) << path;
    }
}

// An empty name leaves the inner one. Typed text loses the prefix and suffix if they are there,
// and text after the number does not matter.
TEST_F (Modifiers, NamesAndTypedTexts)
{
    EXPECT_EQ (Get ("WithName[Cutoff]/Invert/P")->GetName(), "Cutoff");
    EXPECT_EQ (Get ("WithName[]/P")->GetName(), "Inner");
    EXPECT_EQ (Get ("WithPrefix[x ]/WithSuffix[ Hz]/P")->GetValueForText ("x 3 Hz"), 3);
    EXPECT_EQ (Get ("WithSuffix[ Hz]/P")->GetValueForText ("3"), 3);
    EXPECT_EQ (Get ("DisplayValue[%g]/P")->GetValueForText ("880 Hz"), 880);

    // A typed text must give the value that shows this same text once it is written, also through
    // an inversion.
    const auto mirrored = Get ("Invert/P");
    mirrored->SetValue (mirrored->GetValueForText ("0.4"));
    EXPECT_EQ (mirrored->GetDisplayString(), "0.40");

    // The prefix goes to the last level, so the sub-menu A keeps its name.
    p.texts = { "A|1" };
    EXPECT_EQ (Get ("WithPrefix[x]/P")->GetHierarchicalTextForValue (0).joinIntoString ("|"), "A|x1");
}

TEST_F (Modifiers, TakeNumbersInTheUnitThatTheyShow)
{
    // The inverse of what is shown: (-50 + 100) / 100 = 0.5, and 10 to the power of -20 / 20 is
    // 0.1. "-INF dB" leads back to 0.
    for (const auto& [path, typed, value] : { std::tuple ("AsDB/P", "-50", 0.5),
                                              { "AsDBFromGain/P", "-20.0dB", 0.1 },
                                              { "AsDBFromGain/P", "-INF dB", 0 } })
    {
        EXPECT_TRUE (Get (path)->HasValueForText());
        EXPECT_DOUBLE_EQ (Get (path)->GetValueForText (typed), value) << path;
    }

    // Limits and steps are in the shown unit: a fine step of 0.01 times 200 is 2. With the factor
    // -200 the minimum comes from the inner maximum, -200 + 140 = -60, and the step stays
    // positive.
    for (const auto& [path, minimum, step] : { std::tuple ("AsDB/P", -100, 1),
                                               { "DisplayValue[%.1f dB]/AffineMap[200,-60]/P", -60, 2 },
                                               { "DisplayValue[%.1f dB]/AffineMap[-200,140]/P", -60, 2 } })
    {
        const auto entry = Get (path)->GetNumericInputDisplayData();
        ASSERT_NE (entry, nullptr) << path;
        EXPECT_EQ (entry->GetMinimum(), minimum);
        EXPECT_NEAR (entry->GetFineStep(), step, 1e-9);
    }
}

TEST_F (Modifiers, DecibelsNeedAFittingRange)
{
    Heard<> level (Get ("AsDB/P"));
    p.ChangeRange ({ 0, 100 });
    EXPECT_EQ (level.Take(), "enabled range");
    EXPECT_FALSE (level->IsEnabled());

    // Two announcements are heard as one "all", which covers the enabling too. From -1 to 1 AsDB
    // works, but a gain does not, as a negative number has no logarithm.
    p.range = { -1, 1 };
    p.Announce (&ElementListener::OnElementChanged, &ElementListener::OnEnabledChanged);
    EXPECT_EQ (level.Take(), "all");
    EXPECT_TRUE (level->IsEnabled());
    EXPECT_FALSE (Get ("AsDBFromGain/P")->IsEnabled());
}

TEST_F (Modifiers, MaxAndMinFollowTheWinnerOfTwoAlikeElements)
{
    q.value = 0.7;
    q.name = "Other";
    // Disabled as long as nobody listens. With a listener, name and text come from the element
    // that wins.
    EXPECT_FALSE (Get ("Max[P, Q]")->IsEnabled());

    Heard<> max (Get ("Max[P, Q]")), min (Get ("Min[P, Q]"));
    EXPECT_EQ (max.Take(), ""); // a widget under construction is not called
    EXPECT_EQ (max->GetName() + max->GetDisplayString() + min->GetDisplayString(), "Other0.700.25");

    // 0.5 stays below the 0.7 of Q, so the maximum has nothing to report.
    p.Change (0.5);
    EXPECT_EQ (max.Take(), "");
    p.value = 0.9;
    p.Announce (&ElementListener::OnElementChanged); // as automation does
    EXPECT_EQ (max->GetValue(), 0.9);
    EXPECT_EQ (min->GetValue(), 0.7);

    max.Take();
    // The ranges of P and Q now differ and their values can no longer be compared.
    q.ChangeRange ({ 0, 2 });
    EXPECT_EQ (max.Take(), "enabled range");
    EXPECT_FALSE (max->IsEnabled());
}

TEST_F (Modifiers, AModulationSpansAStretchByItsShape)
{
    p.value = 0.6;
    inner.Get ("A").value = 0.5;
    inner.Get ("G").value = 0.75;
    Heard<> plain (Get ("ModulatedParameter[P,A]")), shaped (Get ("ModulatedParameter[P,A,S]"));
    Heard<> part (Get ("ModulatedParameter[P,A,S,F,G]"));

    // The result may run backwards, as from 1 to 0.8, and may leave the range of P: at 0.3 it is
    // 0.6 - 0.5 to 0.6 + 0.5, without clamping.
    for (const auto& [shape, min, max] :
         { std::tuple (0.1, 0.3, 0.6), { 0.6, 0.5, 0.55 }, { 0.9, 1, 0.8 }, { 0.3, 0.1, 1.1 } })
    {
        inner.Get ("S").Change (shape);
        ExpectRange (shaped->GetDisplayRange(), min, max);
    }

    // The shape is still 0.3, so the whole stretch is 0.1 to 1.1. F, a new element with 0.25, and
    // G with 0.75 cut out 0.1 + 0.25 to 0.1 + 0.75.
    ExpectRange (part->GetValueRange(), 0.35, 0.85);

    p.Change (0.8);
    EXPECT_EQ (plain.Take(), "range value");
    p.value = 0.4;
    p.Announce (&ElementListener::OnElementChanged);
    ExpectRange (plain->GetValueRange(), 0.2, 0.4);
    // This is the value of A, not the 0.4 of P.
    EXPECT_EQ (plain->GetValue(), 0.5);
}

// Three texts over 0 to 10 lie 5 apart, so the value 5 becomes position 1, "B". Elements fetched
// before Initialise must take up the texts as well, also below another modifier.
TEST_F (Modifiers, APageGivesLiveElementsItsTextsAtEveryLevel)
{
    p.range = { 0, 10 };
    p.value = 5;
    Heard<> list (Get ("P")), around (Get ("WithSuffix[!]/P"));
    EXPECT_TRUE (Get ("P").IsSameElement (p.shared_from_this(), ResolveMode::ThroughModifiers));

    page.texts = std::make_shared<ValueStringReplacements> (
        ValueStringReplacements { { "P", { "A", "B", "C" } }, { "Q", { "x", "y" } } });
    model.Initialise (page);
    EXPECT_EQ (list.Take(), "all");
    EXPECT_EQ (list->GetValue(), 1);
    // Positions outside are clamped: -1 gives "A" and 7 gives "C".
    EXPECT_EQ (around->GetDisplayString() + list->GetTextForValue (-1) + list->GetTextForValue (7), "B!AC");
    EXPECT_EQ (Get ("P")->GetHierarchicalTextForValue (2).joinIntoString ("|"), "C");
    // A text from the list gives its position. A number is read in the unit of P and then turned
    // into a position: 5 becomes 1.
    EXPECT_EQ (std::pair (Get ("P")->GetValueForText ("C"), Get ("P")->GetValueForText ("5")), std::pair (2.0, 1.0));
    EXPECT_EQ (Get ("Q")->GetDisplayString(), "x");
    EXPECT_FALSE (Get ("P").IsSameElement (p.shared_from_this(), ResolveMode::ThroughModifiers));
    EXPECT_TRUE (Get ("P").IsSameElement (p.shared_from_this(), ResolveMode::ThroughAll));

    // Replacing texts that are already in place is heard twice, setting the first ones just once.
    model.Initialise (page);
    EXPECT_EQ (list.Take(), "all all");

    // Both writes end at the limits: position 2 is 10.00 in P, position 0 is 0.00.
    list->SetValue (2.7);
    list->SetValue (-3);
    EXPECT_EQ (p.TakeWrites(), "10.00 0.00");

    // Without texts the same live element shows those of P again.
    page.texts = nullptr;
    model.Initialise (page);
    EXPECT_EQ (list->GetDisplayString(), "0.00");
}

// Of the steps 0 to 4, those with a text are 1, 3 and 4, which become positions 0, 1 and 2. P
// stands at 0.5, a step without text, and is shown as position 0.
TEST_F (Modifiers, StepsWithoutATextAreLeftOut)
{
    p.step = 0.25;
    p.texts = { "", "a", "", "b", "c" };
    p.value = 0.5;
    double lastHeardMaximum = 0;
    // The callback reads list itself, which works because a binding is not called while it is
    // being built.
    Binding<> list (Get ("FilterEmptyStrings/P"), [&] (int) { lastHeardMaximum = list->GetValueRange().max; });

    EXPECT_EQ (list->GetValue(), 0);
    EXPECT_EQ (list->GetTextForValue (1), "b");
    EXPECT_EQ (list->GetValueForText ("0.75"), 1);

    // Position 2 is "c" at 1.00. Positions 3 and -1 do not exist and write nothing; they are not
    // clamped here.
    for (const auto position : { 2.0, 3.0, -1.0 })
        list->SetValue (position);

    EXPECT_EQ (p.TakeWrites(), "1.00");
    EXPECT_EQ (lastHeardMaximum, 2);

    // A text for step 0 makes it a fourth position, so the maximum rises to 3.
    p.texts.set (0, "z");
    p.Announce (&ElementListener::OnTextChanged);
    EXPECT_EQ (lastHeardMaximum, 3);

    // The filter gives up here, and the range of P comes through unchanged.
    p.ChangeRange ({ 0, 2e9 }); // more steps than could be searched
    EXPECT_EQ (lastHeardMaximum, 2e9);
}

TEST_F (Modifiers, EnableByPosition)
{
    Heard<> last (Get ("IndexedEnabling/2/3/P")), middle (Get ("RangedEnabling/1/2/4/P"));

    for (const auto& [value, lastEnabled, middleEnabled, heard] : { std::tuple (0.1, false, false, "value"),
                                                                    { 0.74, false, true, "value" },
                                                                    { 0.75, true, true, "enabled value" },
                                                                    { 0.9, true, false, "value" } })
    {
        p.Change (value);
        EXPECT_EQ (last->IsEnabled(), lastEnabled) << value;
        EXPECT_EQ (middle->IsEnabled(), middleEnabled) << value;
        EXPECT_EQ (last.Take(), heard) << value;
    }

    Heard<DataModelElementIndexAccessor> steps (Get ("IndexedEnabling/2/3/P"));
    // Writing position 0 disables the element in mid-gesture, yet the end still arrives.
    WriteInGesture (*steps, 0u);
    EXPECT_EQ (p.TakeWrites(), "begin 0.00 end");
}

// At tab { 1, 4 } the write passes. The switch to { 2, 0 } makes the element write its third
// number, 0, in a gesture of its own, and a later write arrives as this number too.
TEST_F (Modifiers, TabsAndGesturesDriveTheInnerElement)
{
    model.currentTab.Set ({ 1, 4 });
    const auto limited = Get ("TabLimited/1/-5/0/P");
    limited->SetValue (0.7);
    model.currentTab.Set ({ 2, 0 });
    limited->SetValue (0.7);
    EXPECT_EQ (p.TakeWrites(), "0.70 begin 0.00 end 0.00");

    // The current tab already calls for the limit, so fetching the element is enough to write 1.
    Get ("TabLimited/2/1/1/Q");
    EXPECT_EQ (q.TakeWrites(), "begin 1.00 end");

    q.range = { -1, 3 };
    // The gesture itself is the value: its begin writes the maximum 3, its end the minimum -1, and
    // the 0.5 in between is dropped.
    WriteInGesture (*Heard<> (Get ("FromGesture/Q")), 0.5);
    EXPECT_EQ (q.TakeWrites(), "begin 3.00 -1.00 end");
}

TEST_F (Modifiers, AGestureOpensItsCommandGroupOnce)
{
    struct Groups : CommandGroupInterface
    {
        // Shares the log of P, so that the order of groups and gestures can be seen.
        explicit Groups (juce::StringArray& sharedLog) : log (sharedLog) {}
        void BeginCommandGroup (unsigned id, const std::string& name) override
        {
            log.add (name + std::to_string (open = id));
        }
        bool IsCommandGroupOpen (unsigned id) override { return id == open; }
        void EndCommandGroup (unsigned) override { log.add ("close"); }

        juce::StringArray& log;
        unsigned open = 0;
    };

    // Fetched before the page provides groups, so a live element has to pick them up.
    const auto first = Get ("CommandGroup12[Filters]/P");
    page.groups = std::make_shared<Groups> (p.writes);
    model.Initialise (page);

    // The group opens before the gesture and closes before its end. The second element has the
    // same id, finds the group open and opens none, whatever its name is.
    first->SetGestureActive (true);
    Get ("CommandGroup12[Other]/P")->SetGestureActive (true);
    first->SetGestureActive (false);
    EXPECT_EQ (p.TakeWrites(), "Filters12 begin begin close end");
}

TEST_F (Modifiers, APeakIsHeldThenFalls)
{
    const auto holding = std::make_shared<HoldingElement> (p.shared_from_this());
    Heard<> meter (holding);
    std::chrono::milliseconds time {};
    // Replaces the clock before the first peak, so that the peak's time and the later ticks count
    // from the same zero.
    holding->now = [&] { return HoldingElement::Clock::time_point (time); };

    const auto expectAt = [&] (int milliseconds, double value)
    {
        time = std::chrono::milliseconds (milliseconds);
        holding->Tick();
        EXPECT_NEAR (meter->GetValue(), value, 1e-9) << milliseconds;
    };

    p.Change (0.8);
    p.value = 0.2;
    p.Announce (&ElementListener::OnElementChanged);
    expectAt (3000, 0.8);
    expectAt (4500, 0.3);
    expectAt (4900, 0.2);

    p.value = -50;
    p.ChangeRange ({ -60, 0 });
    p.Change (-10);
    // One second of falling over a range of 60 is 20, from -10 to -30.
    expectAt (4900 + 4000, -30);

    p.ChangeRange ({ 20, 20000 });
    EXPECT_FALSE (meter->IsEnabled());
}

TEST_F (Modifiers, APeakThatIsShownFallsByItself)
{
    Heard<> meter (Get ("Hold/P"));
    p.Change (0.2);
    EXPECT_EQ (meter->GetValue(), 0.25);
    // The test calls no Tick here and uses the real clock, so the peak falls only while messages
    // are being run.
    EXPECT_TRUE (RunMessagesUntil ([&] { return meter->GetValue() == 0.2; }));
}

// All properties come from the path, with quotes around a text that has spaces. The syntax is
// strict: a second space, a key in other letter case or a surplus word gives no element.
TEST_F (Modifiers, AFixedElementIsItsDescription)
{
    const juce::String path = "Fixed/displayRange 0 1 valueRange 0 127 fineIncrement 1 coarseIncrement 10 "
                              "defaultValue 63 displayString 'Not assigned' name Volume value 64";
    const auto fixed = Get (path);
    EXPECT_EQ (fixed->GetDisplayString() + fixed->GetName(), "Not assignedVolume");
    EXPECT_EQ (std::tuple (fixed->GetValue(), fixed->GetDefaultValue(), fixed->GetIncrement (true),
                           fixed->GetValueRange().max),
               std::tuple (64, 63, 10, 127));
    EXPECT_FALSE (fixed->IsEditable());

    for (const auto& broken : { path.replace (" name", "  name"), path.replace ("displayR", "DisplayR"), path + " 1" })
        EXPECT_FALSE (Get (broken)) << broken;
}

// The 3 in the path is the number of values, 0 to 2, and the storage key is made of the name and
// this number. A stored 5 does not fit "View - 2" and reads as 0, while a written 7 is clamped to
// 2.
TEST_F (Modifiers, ALocalValueLivesInThePagesStorage)
{
    // Keeps the first storage alive after the page gets another one, so that the test can see
    // where the 7 was written.
    const auto first = page.storage = std::make_shared<SimpleLocalStorage>();
    first->Set ("View - 3", 1);
    first->Set ("View - 2", 5);
    {
        Heard<> view (Get ("Local/3/View"));
        EXPECT_FALSE (view->IsEnabled());
        model.Initialise (page);
        EXPECT_EQ (view->GetValue(), 1);
        EXPECT_EQ (Get ("Local/2/View")->GetValue(), 0);

        view->SetValue (7);
        page.storage = std::make_shared<SimpleLocalStorage>();
        model.Initialise (page);
        EXPECT_EQ (view.Take(), "enabled value value");
        EXPECT_EQ (first->Get ("View - 3"), 2);
        // Rounds to 1 and goes to the second storage. It is read back after view has gone, so the
        // value does not depend on the element.
        view->SetValue (0.5);
    }
    EXPECT_EQ (Get ("Local/3/View")->GetValue(), 1);
}
