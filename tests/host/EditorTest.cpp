// The editor as a musician meets it: in a host's window, under a pointer that the X server moves.

#include "host/Hosted.h"
#include "support/RunningTrack.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>

#undef KeyPress

namespace
{
using Place = juce::Point<int>;

constexpr int toolbarHeight = 35;
const juce::Rectangle<int> page (960, 608), stopTimeDial (396, 440, 84, 96);
const Place stopSymbol (480, 198), stopTimeValue (438, 526), nextPresetInToolbar (339, 25);

juce::MemoryBlock ToPng (const juce::Image& picture)
{
    juce::MemoryOutputStream png;
    juce::PNGImageFormat().writeImageToStream (picture, png);
    return png.getMemoryBlock();
}

class HostWindow : juce::KeyListener
{
public:
    explicit HostWindow (juce::AudioPluginInstance& plugin, Place corner = { 40, 40 })
        : editor (plugin.createEditorIfNeeded())
    {
        editor->addKeyListener (this);
        editor->setTopLeftPosition (corner);
        editor->addToDesktop (0);
        editor->setVisible (true);
        EXPECT_TRUE (RunMessagesUntil ([this] { return ShowsRunning() || ShowsStopped(); }));
    }

    float GetScale() const { return float (editor->getWidth()) / float (page.getWidth()); }

    void ClickInToolbar (Place place) const { ClickOnScreen (editor->getScreenPosition() + place); }
    void Click (Place onPage) const { ClickOnScreen (ToScreen ({ onPage, onPage }).getPosition()); }

    void ClickInPlace() const { PressButton (Button1); }

    void TurnWheel (Place onPage) const
    {
        MoveTo (onPage);
        PressButton (Button4);
    }

    void MoveTo (Place onPage) const { PointTo (ToScreen ({ onPage, onPage }).getPosition()); }

    /** Does something while the pointer's left button is down. */
    void Hold (Place onPage, const std::function<void()>& action) const
    {
        MoveTo (onPage);
        SetButton (Button1, true);
        action();
        SetButton (Button1, false);
    }

    void Close() { editor = nullptr; }

    void Show (bool visible) const
    {
        const auto window = ::Window (editor->getWindowHandle());
        (visible ? XMapWindow : XUnmapWindow) (display.get(), window);
        XSync (display.get(), false);
    }

    void Type (KeySym key) const
    {
        for (const auto down : { true, false })
            XTestFakeKeyEvent (display.get(), XKeysymToKeycode (display.get(), key), down, 0);
        XSync (display.get(), false);
    }

    void TakeKeyboard() const
    {
        XSetInputFocus (display.get(), DefaultRootWindow (display.get()), RevertToParent, CurrentTime);
        XSync (display.get(), false);
    }

    bool ShowsRunning() const { return GetStopColour().getRed() > 200 && GetStopColour().getGreen() < 100; }
    bool ShowsStopped() const { return GetStopColour() == juce::Colours::white; }

    juce::Image GetPicture() const { return Capture (editor->getScreenBounds()); }

    /** Does something, and waits until that part of the page looks different. */
    bool Changes (juce::Rectangle<int> onPage, const std::function<void()>& action) const
    {
        const auto getPixels = [&] { return ToPng (Capture (ToScreen (onPage))); };
        const auto before = getPixels();
        action();
        return RunMessagesUntil ([&] { return getPixels() != before; });
    }

    juce::String keysForTheHost;

private:
    bool keyPressed (const juce::KeyPress& key, juce::Component*) override
    {
        keysForTheHost << key.getTextDescription() << '|';
        return true;
    }

    juce::Rectangle<int> ToScreen (juce::Rectangle<int> onPage) const
    {
        return (onPage.toFloat() * GetScale()).toNearestInt()
               + editor->getScreenPosition().translated (0, toolbarHeight);
    }

    juce::Colour GetStopColour() const
    {
        return Capture (ToScreen ({ stopSymbol.x, stopSymbol.y, 4, 4 })).getPixelAt (0, 0);
    }

    void ClickOnScreen (Place place) const
    {
        PointTo (place);
        PressButton (Button1);
    }

    void PointTo (Place onScreen) const
    {
        XTestFakeMotionEvent (display.get(), -1, onScreen.x, onScreen.y, 0);
        XSync (display.get(), false);
    }

    void PressButton (unsigned button) const
    {
        for (const auto down : { true, false })
            SetButton (button, down);
    }

    void SetButton (unsigned button, bool down) const
    {
        XTestFakeButtonEvent (display.get(), button, down, 0);
        XSync (display.get(), false);
    }

    juce::Image Capture (juce::Rectangle<int> area) const
    {
        auto* pixels = XGetImage (display.get(), DefaultRootWindow (display.get()), area.getX(), area.getY(),
                                  unsigned (area.getWidth()), unsigned (area.getHeight()), AllPlanes, ZPixmap);
        juce::Image picture (juce::Image::RGB, area.getWidth(), area.getHeight(), false, juce::SoftwareImageType());
        for (int y = 0; y < area.getHeight(); ++y)
            for (int x = 0; x < area.getWidth(); ++x)
                picture.setPixelAt (x, y, juce::Colour (juce::uint32 (XGetPixel (pixels, x, y))).withAlpha (1.0f));
        XDestroyImage (pixels);
        return picture;
    }

    const std::unique_ptr<Display, int (*) (Display*)> display { XOpenDisplay (nullptr), XCloseDisplay };
    std::unique_ptr<juce::AudioProcessorEditor> editor;
};

/** The plug-in's settings file with one GUI scale, for instances that are made while it lives. */
struct StoredScale
{
    explicit StoredScale (float scale)
    {
        file.create();
        file.replaceWithText ("<PROPERTIES><VALUE name=\"GUI Scale\" val=\"" + juce::String (scale)
                              + "\"/></PROPERTIES>");
    }

    ~StoredScale() { file.deleteFile(); }

    const juce::File file { "~/.config/Corvane/Spindra II.settings" };
};

/** Whether the host has been told that the user holds a parameter. */
struct Grip : juce::AudioProcessorParameter::Listener
{
    explicit Grip (juce::AudioProcessorParameter& p) : parameter (p) { parameter.addListener (this); }
    ~Grip() override { parameter.removeListener (this); }

    void parameterValueChanged (int, float) override {}
    void parameterGestureChanged (int, bool begins) override { isHeld = begins; }

    juce::AudioProcessorParameter& parameter;
    bool isHeld = false;
};
} // namespace

TEST (Editor, AClickOnTheStopStopsTheSoundAtEveryScale)
{
    for (const auto scale : { 0.5f, 1.0f, 1.4f, 2.0f })
    {
        const StoredScale stored (scale);
        Track track;
        const RunningTrack sound (track.player);
        const HostWindow window (*track.plugin);
        ASSERT_NEAR (window.GetScale(), scale, 0.01);
        ASSERT_TRUE (window.ShowsRunning());

        // For people to look at.
        RunMessagesFor (300);
        const auto png = ToPng (window.GetPicture());
        juce::File (SPINDRA_BUNDLE)
            .getSiblingFile ("editor-" + juce::String (juce::roundToInt (100 * scale)) + ".png")
            .replaceWithData (png.getData(), png.getSize());

        window.Click (stopSymbol);
        EXPECT_TRUE (RunMessagesUntil ([&] { return sound.peak == 0 && window.ShowsStopped(); })) << scale;
        EXPECT_EQ (track.player["Active"].getValue(), 1);

        window.Click (stopSymbol);
        EXPECT_TRUE (RunMessagesUntil ([&] { return sound.peak > 0.49f && window.ShowsRunning(); })) << scale;
    }
}

TEST (Editor, AutomationMovesTheControlsOfItsOwnInstance)
{
    Track track, other;
    const RunningTrack sound (track.player), otherSound (other.player);
    const HostWindow window (*track.plugin), otherWindow (*other.plugin, { 1100, 40 });

    EXPECT_TRUE (window.Changes (stopTimeDial, [&] { track.player["Stop Time"].setValue (0.3f); }));
    track.player["Active"].setValue (1);
    EXPECT_TRUE (RunMessagesUntil ([&] { return window.ShowsStopped(); }));
    EXPECT_TRUE (RunMessagesUntil ([&] { return sound.peak == 0; }));
    EXPECT_TRUE (otherWindow.ShowsRunning());
    EXPECT_GT (otherSound.peak, 0.49f);
}

TEST (Editor, TwoAreOpenAndEachHasItsOwnWheelUntilOneCloses)
{
    Track track, other;
    auto& stopTime = track.player["Stop Time"];
    auto& otherStopTime = other.player["Stop Time"];
    const HostWindow window (*track.plugin);
    const auto turns = [] (const HostWindow& over, juce::AudioProcessorParameter& knob)
    {
        const auto before = knob.getValue();
        over.TurnWheel (stopTimeDial.getCentre());
        return RunMessagesUntil ([&] { return knob.getValue() != before; });
    };
    EXPECT_TRUE (turns (window, stopTime));

    {
        const HostWindow otherWindow (*other.plugin, { 1100, 40 }); // places itself while the pointer is over the first
        const auto untouched = otherStopTime.getValue();
        EXPECT_TRUE (turns (window, stopTime));
        EXPECT_EQ (otherStopTime.getValue(), untouched);
        EXPECT_TRUE (turns (otherWindow, otherStopTime));
    }

    EXPECT_TRUE (window.Changes (stopTimeDial, [&] { EXPECT_TRUE (turns (window, stopTime)); }));
}

// Some hosts hide an editor that is closed. The button then goes up over another window.
TEST (Editor, AKnobIsNotHeldAnymoreAfterItsWindowWasHidden)
{
    Track track;
    const RunningTrack sound (track.player);
    const HostWindow window (*track.plugin);
    auto& stopTime = track.player["Stop Time"];
    const Grip grip (stopTime);
    const auto waitForMessages = [] { RunMessagesFor (200); };

    window.Hold (stopTimeDial.getCentre(),
                 [&]
                 {
                     waitForMessages();
                     window.MoveTo (stopTimeDial.getCentre().translated (0, -30));
                     waitForMessages();
                     EXPECT_TRUE (grip.isHeld);
                     window.Show (false);
                     EXPECT_TRUE (RunMessagesUntil ([&] { return ! grip.isHeld; }));
                 });
    window.Show (true);
    waitForMessages();

    const auto before = stopTime.getValue();
    window.MoveTo (stopSymbol);
    waitForMessages();
    EXPECT_EQ (stopTime.getValue(), before);
    EXPECT_TRUE (window.Changes (stopTimeDial, [&] { window.TurnWheel (stopTimeDial.getCentre()); }));
}

TEST (Editor, TakesItsFirstClickThoughTheLastOneWasClosedWithAKnobHeld)
{
    // The next one opens under the pointer, which stands still, or beside it.
    for (const auto opensUnderPointer : { true, false })
    {
        Track track;
        {
            HostWindow window (*track.plugin);
            window.Hold (stopTimeDial.getCentre(),
                         [&]
                         {
                             RunMessagesFor (200);
                             window.Close();
                         });
        }

        const auto under = Place (40, 40) + stopTimeDial.getCentre() - stopSymbol;
        const HostWindow window (*track.plugin, opensUnderPointer ? under : Place (1100, 40));
        if (! opensUnderPointer)
        {
            window.MoveTo (stopSymbol);
            RunMessagesFor (200);
        }
        window.ClickInPlace();
        EXPECT_TRUE (RunMessagesUntil ([&] { return track.player["Active"].getValue() == 1; })) << opensUnderPointer;
    }
}

// Such as whether a file may be overwritten. A click beside it sorts the windows.
TEST (Editor, AQuestionStaysInFrontOfTheWindowThatAsksIt)
{
    juce::Component asking, question;

    for (auto* window : { &asking, &question })
    {
        window->setBounds (100, 100, 200, 200);
        window->addToDesktop (0);
        window->setVisible (true);
        window->enterModalState (false);
    }

    juce::ModalComponentManager::getInstance()->bringModalComponentsToFront();
    juce::Desktop::getMousePosition(); // the X server answers this when it has done that

    const std::unique_ptr<Display, int (*) (Display*)> display { XOpenDisplay (nullptr), XCloseDisplay };
    ::Window root, parent, *windows = nullptr;
    unsigned count = 0;
    XQueryTree (display.get(), DefaultRootWindow (display.get()), &root, &parent, &windows, &count);
    EXPECT_EQ (windows[count - 1], ::Window (question.getWindowHandle()));
    XFree (windows);
}

TEST (Editor, APresetFromTheToolbarIsSeenAndHeard)
{
    Track track;
    const HostWindow window (*track.plugin);
    {
        const RunningTrack sound (track.player);
        EXPECT_TRUE (window.Changes (stopTimeDial, [&] { window.ClickInToolbar (nextPresetInToolbar); }));
        EXPECT_TRUE (RunMessagesUntil ([&] { return track.player["Stop Time"].getCurrentValueAsText() == "120 ms"; }));
    }

    track.player["Active"].setValue (1);
    EXPECT_EQ (track.Play (0.3).GetPeak (0.15, 0.3), 0);
}

TEST (Editor, AfterAPresetThatTheHostDoesNotKnowItMayChooseAnyOfItsPrograms)
{
    const BundleCopy copy;
    Track track (copy.root);
    const auto presets = copy.content.getSiblingFile ("Presets");
    presets.getChildFile ("02 Quick Cut.xpl").copyFileTo (presets.getChildFile ("04 Saved Meanwhile.xpl"));

    const HostWindow window (*track.plugin);
    const auto expectStopTime = [&] (const char* text)
    { EXPECT_TRUE (RunMessagesUntil ([&] { return track.player["Stop Time"].getCurrentValueAsText() == text; })); };

    for (const auto* stopTime : { "120 ms", "2.00 s", "120 ms" })
    {
        window.ClickInToolbar (nextPresetInToolbar);
        expectStopTime (stopTime);
    }

    track.plugin->setCurrentProgram (2);
    expectStopTime ("2.00 s");
}

TEST (Editor, KeysAreTheHostsUnlessAControlUsesThem)
{
    Track track;
    const HostWindow window (*track.plugin);

    window.TakeKeyboard(); // a closed window may have left it to none
    window.Click (stopTimeDial.getCentre());
    window.Type (XK_space);
    window.Type (XK_Home);
    EXPECT_TRUE (RunMessagesUntil ([&] { return window.keysForTheHost == "spacebar|home|"; }));

    window.TakeKeyboard(); // as some window managers do at each click
    const auto doubleClick = [&]
    {
        window.Click (stopTimeValue);
        window.Click (stopTimeValue);
    };
    EXPECT_TRUE (window.Changes (stopTimeDial, doubleClick));
    for (const auto key : { XK_space, XK_9, XK_0, XK_Return })
        window.Type (key);
    EXPECT_TRUE (RunMessagesUntil ([&] { return track.player["Stop Time"].getCurrentValueAsText() == "90 ms"; }));
    EXPECT_EQ (window.keysForTheHost, "spacebar|home|");
}

TEST (Editor, OpensAndClosesAHundredTimesWhileSoundRunsAndPresetsLoad)
{
    Track track;
    const RunningTrack sound (track.player);

    for (int round = 0; round < 100; ++round)
    {
        track.plugin->setCurrentProgram (round % track.plugin->getNumPrograms());
        const HostWindow window (*track.plugin);
    }
    EXPECT_TRUE (RunMessagesUntil ([&] { return sound.peak > 0.49f; }));
}
