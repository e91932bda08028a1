/*
 * Plays a user's hand on pages that are built from JSON and shown over a fake model. LivePage
 * loads the JSON, builds the page for all of its tabs and puts a Hand on its viewport. Clicks and
 * moves then go through the page to the model, and the tests read the outcome from the component
 * tree, from pixels, from the model's log or from the complaints that the content gathers. A
 * change made in the model reaches the page only after it is announced and the pending messages
 * have run.
 */
#include "ui/PageFiles.h"
#include "ui/Pixels.h"
#include "ui/TestPage.h"
#include "ui/pages/ScriptablePage.h"

#include <gtest/gtest.h>

using namespace PageJson;

namespace
{
// The order of the members matters: the page is built from content and model, view refers into the
// page, and hand works on view. They are destroyed the other way round, so the page goes before
// its model.
struct LivePage
{
    explicit LivePage (const Json& json, float scale = 1)
        : page (PageDescription::WithScale (content.Load (json), scale), model, PageDescription::everyTab, nullptr)
    {
    }

    /** The custom component of the first tab. */
    juce::Component& GetTop() { return *view.getViewedComponent()->getChildComponent (0)->getChildComponent (0); }
    std::string GetPixel (int x, int y) { return PixelAt (hand.GetPicture(), x, y); }

    TestContent content;
    FakeModel model;
    GuiScriptablePage page;
    juce::Viewport& view = page.GetComponent();
    Hand hand { view };
};

// The definition is repeated three times. The increment counts from 1, so the repeats of A stand
// for A1, A2 and A3, while B has the same path in all of them.
Json MakeSwitches (const Json& definition = Pressable())
{
    const auto row = Definition ({ Child ("A", "Switch", "0 0 50 50", { { "Data", "A{Increment:Base1}" } }),
                                   Child ("B", "Switch", "0 50 20 50", { { "Data", "B" } }) },
                                 "ff000000", 3);
    return Page (Block ({ { "Main", row }, { "Switch", definition } }));
}
} // namespace

TEST (LivePage, RepeatsStandSideBySideEachWithItsOwnElement)
{
    LivePage live (MakeSwitches(), 2);
    EXPECT_EQ (live.page.GetPageBounds().toString(), "0 0 800 400");

    juce::StringArray children;
    for (auto* child : live.GetTop().getChildren())
        children.add (child->getComponentID() + juce::String (child->getX()));
    // Children are added repeat by repeat, and a child moves on by its own width: A by 50, B by
    // 20. These are page units, so the scale of 2 does not show here.
    EXPECT_EQ (children.joinIntoString (" "), "A0 B0 A50 B20 A100 B40");

    // At scale 2 this is the point (125, 25) of the page, inside the third A, which spans 100 to
    // 150.
    live.hand.Click (250, 50);
    live.hand.Click (250, 50);
    EXPECT_EQ (live.model.TakeLog(), "A3 begin, A3 1.000, A3 end, A3 begin, A3 0.000, A3 end");
}

TEST (LivePage, ADefinitionInsideItselfIsAnEmptyPlace)
{
    // Main holds Inner, which holds Main again. The second Main keeps its bounds but gets no
    // children, which ends the recursion.
    LivePage live (
        Page (Block ({ { "Main", Definition ({ Child ("", "Inner", "0 0 9 9"), Child ("", "Unknown", "9 0 9 9") }) },
                       { "Inner", Definition ({ Child ("", "Main", "1 2 3 4") }) } })));

    ASSERT_EQ (live.GetTop().getNumChildComponents(), 2);
    const auto* place = live.GetTop().getChildComponent (0)->getChildComponent (0);
    EXPECT_EQ (place->getBounds().toString(), "1 2 3 4");
    EXPECT_EQ (place->getNumChildComponents(), 0);
}

TEST (LivePage, AComponentThatFollowsItselfStaysWhereItWas)
{
    const auto place = [] (const char* name, const char* expressions)
    {
        auto child = Child (name, "Place", "");
        child["bounds"].update ({ { "boundsType", "Relative" }, { "relativeBounds", expressions } });
        return child;
    };
    const auto row =
        Definition ({ place ("Self", "Self.right + 4, 0, Self.right + 44, 30"),
                      place ("A", "B.right + 4, 0, B.right + 44, 30"), place ("B", "A.right + 4, 0, A.right + 44, 30"),
                      place ("Edge", "parent.width - 50, 0, left + 40, B.bottom"), place ("Typo", "1, 2, )(") },
                    "0", 2);
    LivePage live (Page (Block ({ { "Main", row }, { "Place", Definition() } })));

    juce::StringArray bounds;
    for (auto* child : live.GetTop().getChildren())
        bounds.add (child->getComponentID() + " " + child->getBounds().toString());
    // In the second repeat the names still mean the components of the first. Self.right is 0
    // there, so the second Self spans 4 to 44, and B.right is 44, so the second A begins at 48.
    // Edge begins at 400 - 50 and takes its height from B.bottom.
    EXPECT_EQ (bounds.joinIntoString (", "),
               "Self 0 0 0 0, A 0 0 0 30, B 4 0 40 30, Edge 350 0 40 30, Typo 0 0 0 0, "
               "Self 4 0 40 30, A 48 0 40 30, B 4 0 40 30, Edge 350 0 40 30, Typo 0 0 0 0");

    ASSERT_EQ (live.content.complaints.size(), 3);
    EXPECT_TRUE (live.content.complaints[0].endsWith (
        R"(page.json": "Main": "Self": "relativeBounds": "Self.right + 4, 0, Self.right + 44, 30": the component follows itself)"));
}

TEST (LivePage, TheFocusFollowsTheMouseOverWhatCanBeEdited)
{
    const std::string plain = "ffff0000", focussed = "ffffffff";
    LivePage live (MakeSwitches());
    const auto look = [&] { return std::pair (live.GetPixel (25, 25), live.GetPixel (75, 25)); };
    const auto enableSecond = [&] (bool enabled)
    {
        live.model.Get ("A2").enabled = enabled;
        live.model.Get ("A2").AnnounceChange();
        RunPendingMessages();
    };

    live.hand.Move (25, 25);
    EXPECT_EQ (look(), std::pair (focussed, plain));

    enableSecond (false);
    // A disabled switch gets no focus, yet the first one loses it as the mouse leaves.
    live.hand.Move (75, 25);
    EXPECT_EQ (look(), std::pair (plain, plain));

    enableSecond (true);
    live.hand.Move (25, 25);
    live.hand.Move (75, 25);
    EXPECT_EQ (look(), std::pair (plain, focussed));

    // Child 2 is the A of the second repeat, as the children come in the order A, B, A, B.
    auto& second = dynamic_cast<ConnectableComponent&> (*live.GetTop().getChildComponent (2));
    EXPECT_TRUE (second.shown.Get());
    live.view.setVisible (false);
    EXPECT_FALSE (second.shown.Get() || second.focussed.Get());
}

TEST (LivePage, AMenuWritesOnlyWhatIsChosen)
{
    LivePage live (MakeSwitches (Pressable ("Show Overlay", "menu overlay")), 3);
    live.view.setTransform (juce::AffineTransform::scale (2)); // by the host
    live.model.Get ("A1").step = 0.25;

    // 0 is a menu closed without a choice. With a step of 0.25 the values are 0, 0.25, 0.5, 0.75
    // and 1, and ids count from 1, so 4 is 0.75.
    for (const auto& [id, log] : { std::pair (0, ""), { 4, "A1 begin, A1 0.750, A1 end" } })
    {
        live.hand.Click (25, 25);
        auto* menu = juce::Component::getCurrentlyModalComponent();
        ASSERT_NE (menu, nullptr);
        EXPECT_EQ (juce::Component::getApproximateScaleFactorForComponent (menu), 2) << "not the page's, which is 3";
        menu->exitModalState (id);
        // The result of a modal component is delivered by a message, so the log would still be
        // empty without this.
        RunPendingMessages();
        EXPECT_EQ (live.model.TakeLog(), log);
    }

    for (const auto* handler : { "Show Overlay", "Morrel", "toggle switch" })
        EXPECT_FALSE (live.page.RequestCallback (handler, "A1", "Menu Overlay", live.model, {}));
}

TEST (LivePage, ScrollBarsReachAllOfThePage)
{
    const auto barsAt = [] (LivePage& live, int width, int height)
    {
        live.view.setSize (width, height);
        return std::pair (live.view.getHorizontalScrollBar().isVisible(), live.view.getVerticalScrollBar().isVisible());
    };

    {
        LivePage single (Page (Block ({})));
        // The page is 400 x 200. The vertical bar may take 14 of the 414 and the width still fits,
        // whereas at 400 the same bar makes the horizontal one necessary too.
        EXPECT_EQ (barsAt (single, 414, 150), std::pair (false, true));
        EXPECT_EQ (barsAt (single, 400, 150), std::pair (true, true));
        EXPECT_EQ (barsAt (single, 400, 200), std::pair (false, false));
        EXPECT_EQ (single.page.GetMinWidth(), 400);
    }

    LivePage two (Page (Block ({}), { Tab ("0 0 400 200"), Tab ("0 0 300 250", 1) }));
    EXPECT_EQ (two.view.getViewedComponent()->getBounds().toString(), "0 0 700 250");
    EXPECT_EQ (two.page.GetPageBounds().toString(), "0 0 400 200");
    EXPECT_EQ (barsAt (two, 400, 200), std::pair (true, true));
    // 264 is the height of the taller tab, 250, with 14 for the horizontal bar.
    EXPECT_EQ (std::pair (two.page.GetMinWidth(), two.page.GetMinHeight()), std::pair (100, 264));
}
