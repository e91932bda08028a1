// Every control in its states on one window.
//
//   gallery                       opens the window
//   gallery picture.png [scale]   writes its picture instead; 2 stands for 200 %
#include "Sheet.h"

#include <iostream>

// Builds the sheet, shows it in a window and, once things have settled, either stays open or
// writes the sheet to a picture and quits. Window and OnSettled both use the sheet, so initialise
// fills it first.
class Gallery : public juce::JUCEApplication
{
    struct Window : juce::DocumentWindow
    {
        explicit Window (Sheet& sheet) : DocumentWindow ("Controls", juce::Colours::black, closeButton, false)
        {
            viewport.setViewedComponent (&sheet, false);
            setUsingNativeTitleBar (true);
            setResizable (true, false);
            setContentNonOwned (&viewport, false);

            const auto screen = getParentMonitorArea();
            // The scroll bar's thickness is added so that it takes nothing from the sheet's 2080
            // pixels, unless the screen is narrower.
            centreWithSize (std::min (Sheet::width + viewport.getScrollBarThickness(), screen.getWidth()),
                            screen.getHeight() * 9 / 10);
            addToDesktop(); // only now, or the window manager may answer late with the size it had at first
            setVisible (true);
        }

        void closeButtonPressed() override { quit(); }

        juce::Viewport viewport;
    };

    const juce::String getApplicationName() override { return "gallery"; }
    const juce::String getApplicationVersion() override { return "1"; }

    void initialise (const juce::String&) override
    {
        if (juce::Desktop::getInstance().getDisplays().getPrimaryDisplay() == nullptr)
            return Fail ("no display");

        sheet = std::make_unique<Sheet>();
        AddDesktopControls (*sheet);
        AddTouchControls (*sheet);

        window = std::make_unique<Window> (*sheet);

        constexpr int settleMs = 600; // the menu slides in
        juce::Timer::callAfterDelay (settleMs, [this] { OnSettled(); });
    }

    void OnSettled()
    {
        // AddKnobs sets this pointer. The focus is taken before the arguments are looked at, so a
        // written picture shows it too.
        sheet->focused->GrabHWFocus();

        const auto arguments = getCommandLineParameterArray();
        if (arguments.isEmpty())
            return;

        // Text that is no number reads as 0, which WritePicture refuses like any scale below 0.25.
        if (! WritePicture (arguments[0], arguments.size() > 1 ? arguments[1].getFloatValue() : 1))
            return Fail ("cannot write " + arguments[0] + " (the scale runs from 0.25 to 4)");
        quit();
    }

    void Fail (const juce::String& reason)
    {
        std::cerr << "gallery: " << reason << '\n';
        setApplicationReturnValue (1);
        quit();
    }

    bool WritePicture (const juce::String& path, float scale) const
    {
        juce::MemoryOutputStream png;
        // The scale is tested first, so a bad one draws and writes nothing. The PNG is complete in
        // memory before the target is replaced. A scale of 2 makes it 4160 pixels wide.
        return scale >= 0.25f && scale <= 4
               && juce::PNGImageFormat().writeImageToStream (
                   sheet->createComponentSnapshot (sheet->getLocalBounds(), true, scale), png)
               && juce::File::getCurrentWorkingDirectory().getChildFile (path).replaceWithData (png.getData(),
                                                                                                png.getDataSize());
    }

    void shutdown() override
    {
        // The viewport in the window shows the sheet without owning it, so the window goes first.
        window.reset();
        juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
        sheet.reset();
    }

    std::unique_ptr<Sheet> sheet;
    std::unique_ptr<Window> window;
};

START_JUCE_APPLICATION (Gallery)
