// What a busy page costs the host's message thread: 100 controls and 20 meters, painted into an image.
#include "support/CoreShare.h"
#include "tools/support/ScratchFolder.h"
#include "ui/RepaintLog.h"
#include "ui/TestPage.h"
#include "ui/touch/envelope/EnvelopeOverlay.h"
#include "ui/touch/knobs/BarSliders.h"

namespace
{
// The meters stand 14 apart from x = 1000, so the last covers 1266 to 1278 and still fits on the
// page of 1280.
constexpr int numControls = 100, numMeters = 20, meterWidth = 12, meterHeight = 700;
constexpr double framesPerSecond = 60;

/** Paints what a component has asked for, as its window would. */
class Canvas
{
public:
    // The image has the size of the content times the zoom: a page of 1280 by 800 at zoom 2 needs
    // 2560 by 1600 pixels.
    explicit Canvas (juce::Component& content, float zoom)
        : component (content), scale (zoom), image (juce::Image::RGB, int (zoom * float (content.getWidth())),
                                                    int (zoom * float (content.getHeight())), true)
    {
        // JUCE ignores repaint() on a hidden component. The log is already attached here, because
        // members are initialised before this body runs.
        component.setVisible (true);
    }

    void PaintChanges()
    {
        auto dirty = repaints.Take();
        // The log speaks in the component's coordinates, the renderer's clip in pixels of the
        // image. The factor is cut to an integer, so the zoom has to be a whole number.
        dirty.scaleAll (int (scale));
        // The dirty region is the initial clip: pixels outside it keep what earlier frames
        // painted, and the cost follows the area that changed.
        juce::LowLevelGraphicsSoftwareRenderer renderer (image, {}, dirty);
        juce::Graphics g (renderer);
        g.addTransform (juce::AffineTransform::scale (scale));
        component.paintEntireComponent (g, true);
    }

private:
    juce::Component& component;
    const float scale;
    juce::Image image;
    // Must stay below component, which its initialiser uses.
    RepaintLog& repaints = RepaintLog::AttachTo (component);
};

/** A folder with the two pictures of a meter, at both sizes. */
struct MeterPictures
{
    MeterPictures()
    {
        Write ("off", juce::Colours::darkgrey);
        Write ("on", juce::Colours::green);
    }

    void Write (const juce::String& name, juce::Colour colour) const
    {
        // The page's data names "off.png" and "on.png"; the twins for zoom 2 get "@2x" before the
        // extension and measure 24 by 1400.
        for (const auto zoom : { 1, 2 })
        {
            juce::Image picture (juce::Image::ARGB, zoom * meterWidth, zoom * meterHeight, true);
            picture.clear (picture.getBounds(), colour.withAlpha (0.9f));
            juce::FileOutputStream file (folder.getChildFile (name + (zoom == 2 ? "@2x.png" : ".png")));
            juce::PNGImageFormat().writeImageToStream (picture, file);
        }
    }

    // Has to be declared before folder, whose initialiser asks it for the path.
    const ScratchFolder scratch;
    const juce::File folder { scratch.GetPath() };
};

std::string DescribeMeters()
{
    auto meters = nlohmann::json::array();
    for (int meter = 0; meter < numMeters; ++meter)
    {
        const juce::Rectangle place (1000 + meter * (meterWidth + 2), 50, meterWidth, meterHeight);
        // The handle's name is the meter's number as text, "0" to "19". BusyPage moves the meters
        // through the model by these same names.
        meters.push_back ({ { "version", 1 },
                            { "name", "meter" },
                            { "type", "Meter" },
                            { "at", place.toString().toStdString() },
                            { "data",
                              { { "version", 1 },
                                { "direction", "Up" },
                                { "inactive", "off.png" },
                                { "active", "on.png" },
                                { "handleName", std::to_string (meter) } } } });
    }
    return meters.dump();
}

/** Every meter jumps with every frame, and a knob is being turned. The argument is the zoom. */
void BusyPage (benchmark::State& state)
{
    // Declared before the page, so that the folder outlives the page that takes its pictures from
    // there.
    const MeterPictures pictures;
    FakeModel model;
    TestPageContent page (model, DescribeMeters(), 1280, 800, pictures.folder);

    juce::OwnedArray<TouchSliderWithOverlay> controls;
    for (int i = 0; i < numControls; ++i)
    {
        if (i % 2 == 0)
            controls.add (new TouchKnobWithoutHeader (GetNullOverlaySupport(), "", {}));
        else
            controls.add (new TouchHorizontalBarSlider (GetNullOverlaySupport(), "MIX", {}));
        // Ten columns and ten rows: control 37 lands at x = 700, y = 240. The last column ends at
        // 996, just left of the meters.
        controls.getLast()->setBounds (i % 10 * 100, i / 10 * 80, 96, 76);
        page.addAndMakeVisible (controls.getLast());
    }

    Canvas canvas (page, float (state.range (0)));
    // The fixed seed gives each run the same sequence of values.
    juce::Random random (1);
    // Declared after the page is built, so that only the frames count. A frame that takes a
    // sixtieth of a second of processor time is 100 %.
    const CoreShare share (state, 1 / framesPerSecond);
    for (auto _ : state)
    {
        for (int meter = 0; meter < numMeters; ++meter)
            model.Get (juce::String (meter)).Automate (random.nextDouble());
        controls[0]->SetValue (random.nextDouble(), Notification::UserChange);
        canvas.PaintChanges();
    }
}

/** One step of a drag on the large envelope, with curves that are worked out pixel by pixel. */
void EnvelopeDrag (benchmark::State& state)
{
    EnvelopeValues values;
    for (auto& value : values)
        value.Set (0.8f);
    TouchEnvelopeOverlay overlay (GetNullOverlaySupport(), "Amp", EnvelopeType::DAHDSR, 0);
    overlay.setBounds (touchPageBounds);
    overlay.BindValues (values);

    Canvas canvas (overlay, 1);
    juce::Random random (1);
    const CoreShare share (state, 1 / framesPerSecond);
    for (auto _ : state)
    {
        // Only the attack moves; the other values stay at 0.8, so the frames differ by this one
        // segment's setting.
        values[EnvelopeMember::attack].Set (random.nextFloat());
        canvas.PaintChanges();
    }
}
} // namespace

// The arguments are the zoom that BusyPage reads with state.range (0).
BENCHMARK (BusyPage)->Arg (1)->Arg (2)->Unit (benchmark::kMillisecond);
BENCHMARK (EnvelopeDrag)->Unit (benchmark::kMillisecond);
