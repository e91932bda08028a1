#include "host/BareHost.h"

#include <pluginterfaces/gui/iplugview.h>
#include <pluginterfaces/gui/iplugviewcontentscalesupport.h>

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <set>

namespace
{
struct Instance
{
    explicit Instance (Module& m) : module (m)
    {
        FUnknownPtr<Vst::IConnectionPoint> (controller)->connect (FUnknownPtr<Vst::IConnectionPoint> (&component));
    }

    ~Instance()
    {
        controller->terminate();
        controller = nullptr;
        module.Destroy (component);
    }

    Module& module;
    Vst::IComponent& component = *module.Create();
    IPtr<Vst::IEditController> controller = owned (module.CreateController (component));
};

/** A host's window with an editor in it, and with an event loop of its own. That calls timers only, as do hosts that
    watch each connection until its first event. */
class EditorWindow : public IPlugFrame, public Linux::IRunLoop
{
public:
    using Closing = void (*) (EditorWindow&);

    EditorWindow (Instance& instance, int x, Closing c, float scale = 1)
        : view (owned (instance.controller->createView (Vst::ViewType::kEditor))), close (c)
    {
        XMoveWindow (display.get(), window, x, 0);
        Show();
        view->setFrame (this);
        FUnknownPtr<IPlugViewContentScaleSupport> (view)->setContentScaleFactor (scale);
        EXPECT_EQ (view->attached (reinterpret_cast<void*> (window), kPlatformTypeX11EmbedWindowID), kResultOk);
    }

    ~EditorWindow()
    {
        close (*this);
        view = nullptr;
        EXPECT_TRUE (connections.empty() && timers.empty()) << "The next event would call a loop that is gone";
    }

    /** The editor has to be drawn anew. */
    void Show() const
    {
        XUnmapWindow (display.get(), window);
        XMapWindow (display.get(), window);
        XSync (display.get(), false);
    }

    void Destroy() const
    {
        XDestroyWindow (display.get(), window);
        XSync (display.get(), false);
    }

    void CallTimers() const
    {
        for (auto* timer : std::set (timers))
            timer->onTimer();
    }

    bool ShowsTheStop() const
    {
        auto* pixel = XGetImage (display.get(), window, 480, 233, 1, 1, AllPlanes, ZPixmap);
        const juce::Colour colour (juce::uint32 (XGetPixel (pixel, 0, 0)));
        XDestroyImage (pixel);
        return colour.getRed() > 200 && colour.getGreen() < 100;
    }

    /** Of the editor itself, in this window. */
    int GetEditorWidth() const
    {
        ::Window root, parent, *editors = nullptr;
        unsigned count = 0, width = 0, height, border, depth;
        int x, y;
        XQueryTree (display.get(), window, &root, &parent, &editors, &count);
        if (count > 0)
            XGetGeometry (display.get(), editors[0], &root, &x, &y, &width, &height, &border, &depth);
        XFree (editors);
        return int (width);
    }

    IPtr<IPlugView> view;

private:
    tresult PLUGIN_API resizeView (IPlugView*, ViewRect*) override { return kResultOk; }

    tresult PLUGIN_API registerEventHandler (Linux::IEventHandler* handler, int) override
    {
        return connections.insert (handler), kResultOk;
    }

    tresult PLUGIN_API unregisterEventHandler (Linux::IEventHandler* handler) override
    {
        return connections.erase (handler), kResultOk;
    }

    tresult PLUGIN_API registerTimer (Linux::ITimerHandler* handler, uint64) override
    {
        return timers.insert (handler), kResultOk;
    }

    tresult PLUGIN_API unregisterTimer (Linux::ITimerHandler* handler) override
    {
        return timers.erase (handler), kResultOk;
    }

    tresult PLUGIN_API queryInterface (const TUID id, void** result) override
    {
        const auto isLoop = FUnknownPrivate::iidEqual (id, Linux::IRunLoop::iid);
        *result = isLoop ? static_cast<Linux::IRunLoop*> (this) : nullptr;
        return isLoop ? kResultOk : kNoInterface;
    }

    uint32 PLUGIN_API addRef() override { return 1; }
    uint32 PLUGIN_API release() override { return 1; }

    const std::unique_ptr<Display, int (*) (Display*)> display { XOpenDisplay (nullptr), XCloseDisplay };
    const ::Window window =
        XCreateSimpleWindow (display.get(), DefaultRootWindow (display.get()), 0, 0, 960, 643, 0, 0, 0);
    std::set<Linux::IEventHandler*> connections;
    std::set<Linux::ITimerHandler*> timers;
    const Closing close;
};
} // namespace

TEST (EventLoop, IsGivenBackHoweverAHostClosesAnEditor)
{
    Module module;
    Instance track (module), other (module);

    const EditorWindow::Closing closings[] {
        [] (auto& window) { window.view->removed(), window.view->setFrame (nullptr); },
        [] (auto& window)
        {
            window.view->setFrame (nullptr);
            window.Show();
            juce::Thread::sleep (100);
            EXPECT_FALSE (window.ShowsTheStop())
                << "Another thread is at work, which may call the host and wait for it";
            window.view->removed();
        },
        [] (auto&) {},
        [] (auto& window) { window.Destroy(); }, // the editor's calls fail then, which must not end this process
    };
    for (const auto& close : closings)
        for (const int first : { 0, 1 })
        {
            std::unique_ptr<EditorWindow> windows[] { std::make_unique<EditorWindow> (track, 0, close),
                                                      std::make_unique<EditorWindow> (other, 1000, close) };
            const auto areDrawn = [&]
            {
                for (const auto& window : windows)
                    if (window != nullptr)
                        window->CallTimers();
                return std::all_of (std::begin (windows), std::end (windows),
                                    [] (const auto& window) { return window == nullptr || window->ShowsTheStop(); });
            };
            EXPECT_TRUE (RunMessagesUntil (areDrawn));

            windows[first] = nullptr;
            windows[1 - first]->Show();
            EXPECT_FALSE (windows[1 - first]->ShowsTheStop());
            EXPECT_TRUE (RunMessagesUntil (areDrawn));
        }
}

// Xlib ends each process that is connected to a display that closes.
TEST (Editor, IsWhatConnectsAnInstanceToTheDisplay)
{
    const std::unique_ptr<Display, int (*) (Display*)> display { XOpenDisplay (nullptr), XCloseDisplay };
    const auto countWindows = [&]
    {
        ::Window root, parent, *windows = nullptr;
        unsigned count = 0;
        XQueryTree (display.get(), DefaultRootWindow (display.get()), &root, &parent, &windows, &count);
        XFree (windows);
        return count;
    };

    const auto before = countWindows(); // JUCE keeps one on each connection
    Module module;
    const Instance track (module);
    EXPECT_EQ (countWindows(), before);
}

TEST (Editor, OpensAtTheScaleThatTheHostHasJustNamed)
{
    Module module;
    Instance track (module);
    constexpr auto onlyRelease = [] (EditorWindow&) {};

    for (const int scale : { 2, 1 })
    {
        const EditorWindow window (track, 0, onlyRelease, float (scale));
        ViewRect size;
        window.view->getSize (&size);
        EXPECT_EQ (size.getWidth(), 960 * scale);
    }
}

TEST (Editor, GrowsAlsoInAHostThatLeavesTheEditorsOwnWindowAlone)
{
    Module module;
    Instance track (module);
    const EditorWindow window (track, 0, [] (EditorWindow&) {});

    for (const auto scale : { 2.0f, 1.25f, 0.5f })
    {
        FUnknownPtr<IPlugViewContentScaleSupport> (window.view)->setContentScaleFactor (scale);
        EXPECT_TRUE (RunMessagesUntil (
            [&]
            {
                window.CallTimers();
                return window.GetEditorWidth() == int (960 * scale);
            }))
            << scale;
    }
}
