// What all widgets stand on: records, pictures, placement, visibility and repaints.
#include "ui/controls/DrawnTwins.h"
#include "ui/controls/Pictures.h"
#include "ui/widgets/CustomComponent.h"
#include "ui/widgets/PageComplaint.h"
#include "ui/widgets/PictureFiles.h"
#include "ui/widgets/RepaintManager.h"
#include "ui/widgets/Workbench.h"
#include "wrapper/Paths.h"

#include <sys/stat.h>

#include <thread>

namespace
{
using testing::ElementsAre;
using testing::HasSubstr;

// Turns a failed load into its message, so that an empty string means the record was accepted.
// Tests rely on both halves: they compare the text, or merely ask whether it is empty. What is
// thrown has to derive from std::exception to be caught here.
std::string Complaint (const Json& entry)
{
    try
    {
        ComponentData().Load (Node (entry));
        return "";
    }
    catch (const std::exception& error)
    {
        return error.what();
    }
}

// Node reads by key, so the bare value is wrapped in an object under "key" first. The second
// argument is what the variable holds before the read, which lets a test see whether a read that
// finds nothing usable leaves it or overwrites it.
template <class T>
T ReadValue (const Json& json, T value = {})
{
    const Json object { { "key", json } };
    Node (object).Read ("key", value);
    return value;
}

using Records = Workbench;

TEST_F (Records, TextsReadAsColoursRectanglesNamesAndMaps)
{
    // Commas followed by spaces do not give four numbers. The expected result is what splitting at
    // both characters yields: 10, empty, 20, empty, with the empty pieces as 0. Rectangles in
    // records are therefore written with single spaces, as in "0 0 50 50".
    EXPECT_EQ (ReadValue<juce::Rectangle<float>> ("10, 20, 300, 40"), juce::Rectangle<float> (10, 0, 20, 0));
    // Six digits fill the lower three bytes and leave alpha at 0, so this colour is fully
    // transparent. An opaque one needs eight digits, starting with ff.
    EXPECT_EQ (ReadValue<juce::Colour> ("#336699").getARGB(), 0x00336699u);
    // Words are matched with their case. The variable starts as Relative and ends as Absolute, so
    // an unknown word resets the value to a fixed fallback and does not keep what was there.
    EXPECT_EQ (ReadValue ("relative", BoundsData::BoundsType::Relative), BoundsData::BoundsType::Absolute);
    // 36 is juce::Justification::centred, the sum of horizontallyCentred (4) and verticallyCentred
    // (32).
    EXPECT_EQ (ReadValue<TextStyleData> (GetRecord ("Label")["textStyle"]).justification, 36);

    // With a duplicate key the first pair wins: 1 stays and 2 is dropped without an error.
    const auto pairs = Json::parse (R"([ { "key": "a", "value": 1 }, { "key": "a", "value": 2 } ])");
    EXPECT_EQ ((ReadValue<std::map<juce::String, int>> (pairs)), (std::map<juce::String, int> { { "a", 1 } }));
}

TEST_F (Records, AnUnknownWordIsNamedWithThoseThatWouldDo)
{
    auto style = GetRecord ("Label")["textStyle"];
    style["font"]["name"] = "Arial";
    style["font"]["style"] = "Blod";
    // The flags are judged word by word: "left" is known and survives, "centred" is not and is
    // reported. That is why the justification read below is still left, although the text as a
    // whole was faulty.
    style["justification"] = "left centred";
    style["case"] = "Upper";

    juce::StringArray complaints;
    // The collector must exist before the read and outlive it. Nothing hands it to ReadValue, yet
    // the complaints of that read end up in its array.
    const PageComplaints collector (complaints);
    EXPECT_EQ (ReadValue<TextStyleData> (style).justification, juce::Justification::left);

    const auto text = complaints.joinIntoString ("\n").toStdString();
    // Four wrong words give four complaints from one read, so an unknown word does not stop the
    // reading as a thrown error would.
    EXPECT_EQ (complaints.size(), 4) << text;
    EXPECT_THAT (text, HasSubstr (R"("name": "Arial" is none of "Titillium Web", "Roboto", "Nexa")"));
    EXPECT_THAT (text, HasSubstr (R"("style": "Blod" is none of "Black", "Bold",)"));
    EXPECT_THAT (text, HasSubstr (R"("justification": "centred" is none of "left", "right", "horizontallyCentred",)"));
    EXPECT_THAT (text, HasSubstr (R"("case": "Upper" is none of "Original", "Upper Case", "Lower Case")"));
}

TEST_F (Records, AMistakeNamesTheKeyTheFaultAndTheComponent)
{
    // 12.0 is a floating-point number in JSON, and it is refused for an integer key even though it
    // has no fraction. The full text is compared once, here, to fix the order: where, key, fault,
    // then type and name of the component.
    EXPECT_EQ (Complaint (Widget ("GuiKnob", "", { { "numFrames", 12.0 } })),
               R"("data": "numFrames": no whole number (GuiKnob "widget"))");

    // The numbers sit just past a limit or far beyond it: 1LL << 31 is 2147483648, one more than
    // an int holds, and 1e300 exceeds a float. The two XYPad versions fail at different stages: -1
    // does not pass the reading of the number, while 0 is read and then refused as a version.
    const std::tuple<const char*, Json, const char*> cases[] {
        { "GuiKnob", { { "numFrames", 1LL << 31 } }, R"("numFrames": out of range)" },
        { "Meter", { { "peakHoldSize", -1 } }, R"("peakHoldSize": out of range)" },
        { "Path", { { "opacity", 1e300 } }, R"("opacity": out of range)" },
        { "Path", { { "drawPath", 1 } }, R"("drawPath": neither true nor false)" },
        { "Separator", { { "separatorType", "Horizontal" } }, R"("separatorType": no whole number)" },
        { "Label", { { "textStyle", { { "version", 1 } } } }, R"("textStyle": "font": missing)" },
        { "Label", { { "textStyle", "big" } }, R"("textStyle": no object)" },
        { "MenuOverlay", { { "actions", 3 } }, R"("actions": no list)" },
        { "GuiButton", { { "version", 3 } }, R"("data": Unsupported version)" },
        { "XYPad", { { "version", 0 } }, R"("data": Unsupported version)" },
        { "XYPad", { { "version", -1 } }, R"("version": out of range)" },
    };
    for (const auto& [type, changes, complaint] : cases)
        EXPECT_THAT (Complaint (Widget (type, "", changes)), HasSubstr (complaint));
}

TEST_F (Records, VersionAndKindDecideWhichKeysAreNeeded)
{
    // Each row names a type, the changes to its record, the key to take away and whether the load
    // must then fail. Rows that differ in nothing but version or kind mark the border between two
    // layouts, such as GuiButton, which needs gestureBehaviour from version 2 but not in version
    // 1.
    const std::tuple<const char*, Json, const char*, bool> cases[] {
        { "GuiButton", { { "version", 1 } }, "gestureBehaviour", false },
        { "GuiButton", { { "version", 2 } }, "gestureBehaviour", true },
        { "GuiKnob", { { "version", 2 } }, "sensitivityScale", false },
        { "HaloDisplay", { { "style", "Vertical" } }, "arcMin", false },
        { "HaloDisplay", { { "style", "Circular" } }, "arcMin", true },
        { "Image", { { "version", 0 } }, "numFrames", true },
        { "Image", { { "version", 1 } }, "imageType", false },
        { "Image", { { "animated", "yes" } }, "none", false },
        { "Meter", { { "version", 2 } }, "peakHoldSize", false },
        { "Meter", { { "version", 0 } }, "peakHoldSize", true },
        { "Plotter", { { "version", 0 } }, "dataHandle", false },
        { "Knob", { { "version", 3 } }, "dragOrientation", true },
        { "Knob", { { "version", 3 }, { "knobType", "ValueSlider" } }, "dragOrientation", false },
        { "Knob", { { "version", 4 }, { "knobType", "GenericLegacy" } }, "polarity", false },
        { "Knob", { { "version", 5 }, { "knobType", "GenericLegacy" } }, "polarity", true },
        { "KnobOverlay", { { "overlayType", "FaderCapVolume" } }, "polarityType", false },
        { "KnobOverlay", { { "overlayType", "Slider" } }, "showMinusSign", true },
        { "Slider", { { "version", 3 }, { "sliderType", "TrackAndThumb" } }, "revealType", false },
        { "Envelope", { { "envelopeType", "ADSR" } }, "holdHandle", false },
        { "Envelope", { { "envelopeType", "ADSR" } }, "releaseHandle", true },
    };
    for (const auto& [type, changes, key, needed] : cases)
    {
        auto entry = Widget (type, "", changes);
        // Erasing a key that is not there does nothing. A row may thus name a key such as "none"
        // to check merely that the changed record loads.
        entry["data"].erase (key);
        EXPECT_EQ (! Complaint (entry).empty(), needed) << type << changes << key;
    }
}

TEST_F (Records, ReportTheirHandles)
{
    // The component is local to the lambda, so the names have to be fetched from its record before
    // it goes.
    const auto names = [] (const Json& entry)
    {
        ComponentData component;
        component.Load (Node (entry));
        return component.record->GetHandleNames();
    };
    // The order counts as well as the content, because ElementsAre compares position by position.
    // The third name is built from handleName: "L" gives "Hold/L".
    EXPECT_THAT (
        names (Widget ("Meter", "", { { "version", 1 }, { "inactive", "" }, { "active", "" }, { "handleName", "L" } })),
        ElementsAre ("L", "Invalid", "Hold/L"));
    EXPECT_THAT (names (Widget ("Envelope", "", { { "envelopeType", "Pumper" } })),
                 ElementsAre ("Attack", "Hold", "Release", "ReleaseShape", "CurrentPosition", "Depth"));
    EXPECT_THAT (names (Widget ("Image", "", { { "version", 1 } })), ElementsAre());
}

TEST_F (Records, NoNumberInThemAndNoValueOfAnElementHarmsAWidget)
{
    // Records that the loader refuses are skipped, since no widget comes of them. Those it accepts
    // are built, fed with awkward values and painted. The picture is thrown away: the test is that
    // nothing crashes or hangs on the way.
    const auto use = [&] (const Json& entry)
    {
        if (! Complaint (entry).empty())
            return;

        TestPageContent content (model, Json::array ({ entry }).dump(), 120, 80, folder);
        // One ordinary value, one far outside a normal range and one that is no number. NaN is the
        // hardest of them, as comparisons with it are false and a simple clamp may let it through.
        for (const auto value : { 0.5, 1e30, double (NAN) })
        {
            p.plot = { 0, float (value), 1 };
            p.value = model.Get ("Attack").value = model.Get ("X").value = value;
            // The values were assigned directly, so the change is announced for the widgets to
            // take it up before they are painted.
            for (const auto& element : model.elements)
                element.second->AnnounceChange();
            content.createComponentSnapshot (content.getLocalBounds());
        }
        p.value = 0;
    };

    // Pins the number of types. Whoever adds or removes one has to change this count, and then
    // sees that the loop below covers it.
    ASSERT_EQ (GetTypes().size(), 25u);
    for (const auto& type : GetTypes())
    {
        SCOPED_TRACE (type);
        // The untouched record has to load. Otherwise the lambda would skip the variants of this
        // type in silence and the test would pass without having painted anything.
        ASSERT_EQ (Complaint (Widget (type, "")), "");
        // Places without area, with negative size, too large for an int, and made of words that
        // may parse as nan and infinity.
        for (const auto* at : { "0 0 0 0", "5 5 -50 -50", "0 0 1e30 1e30", "nan inf 1 1" })
            use (Widget (type, at));

        const auto record = GetRecord (type);
        // Replaces one number at a time and keeps the rest valid, so that a refusal or a crash
        // points to a single key. The version stays, because it decides which keys are read at
        // all. 3e38 is close below the largest float, about 3.4e38, and so gets past a range check
        // that stops 1e300.
        for (const auto& [key, value] : record.items())
            if (value.is_number() && key != "version")
                for (const Json& poison : Json::array ({ 0, -1, INT_MAX, INT_MIN, 3e38, -3e38 }))
                    use (Widget (type, "0 0 100 60", { { key, poison } }));
    }
    // Showing a widget must not write to the model, however strange the values it was given.
    EXPECT_EQ (model.TakeLog(), "");
}

struct Pictures : Workbench
{
    // Makes new assets on the fixture's cache for each call. Whatever a second call still knows
    // about a file therefore comes from the cache or from something beyond it, not from the
    // assets.
    juce::Image Load (const juce::String& name)
    {
        PageAssets assets (cache);
        assets.PreloadImage (name, folder);
        return assets.GetImage (name);
    }

    std::shared_ptr<AssetsCache> cache = std::make_shared<AssetsCache>();
};

TEST_F (Pictures, TwoNamesOfOneFileShareOneDecode)
{
    PageAssets assets (cache);
    assets.PreloadImage ("red.png", folder);
    assets.PreloadImage ("sub/../red.png", folder);
    assets.PreloadFilmStrip (7, "missing.png", folder);

    EXPECT_EQ (PixelAt (assets.GetImage ("red.png"), 5, 5), "ffff0000");
    // Comparing two juce::Image objects tells whether they share the same pixel data, not whether
    // the pixels look alike. Equality here proves that the second spelling of the path led to the
    // same decode.
    EXPECT_TRUE (assets.GetImage ("red.png") == assets.GetImage ("sub/../red.png"));
    EXPECT_TRUE (assets.GetImage ("green.png").isNull()); // never preloaded
    // A missing strip keeps the frame count it was asked for but has no width, so code that
    // divides by the number of frames still gets 7.
    EXPECT_EQ (assets.GetFilmStrip ("missing.png").GetWidth(), 0);
    EXPECT_EQ (assets.GetFilmStrip ("missing.png").GetNumFrames(), 7u);
}

TEST_F (Pictures, LoadsShareAFileUntilItChangesAndEachKeepsWhatItRead)
{
    // Three separate caches: the first is the fixture's, the others are new. Sharing between first
    // and second must therefore happen at a level above the single cache.
    PageAssets first (cache), second (std::make_shared<AssetsCache>()), third (std::make_shared<AssetsCache>());
    first.PreloadImage ("red.png", folder);
    second.PreloadImage ("red.png", folder);
    EXPECT_TRUE (first.GetImage ("red.png") == second.GetImage ("red.png"));

    // Replacing the file on disk must be noticed by a cache that has not read it yet, which is the
    // third.
    WritePicture ("red.png", 30, 30, { blue });
    third.PreloadImage ("red.png", folder);
    EXPECT_EQ (PixelAt (third.GetImage ("red.png"), 5, 5), "ff0000ff");
    // Load goes through the fixture's cache, which read the file while it was red. It keeps that
    // picture although the file is blue by now, so one cache never mixes two states of a file.
    EXPECT_EQ (PixelAt (Load ("red.png"), 5, 5), "ffff0000");
}

TEST_F (Pictures, AreDecodedOnceByWhicheverOfTheThreadsComesFirst)
{
    // Counts the runs of the function. Had both callers run it, one of them would have got 2.
    std::atomic<int> loads { 0 };
    FutureObject<int> future ([&] { return ++loads; });
    std::thread other ([&] { EXPECT_EQ (future.Get(), 1); });
    EXPECT_EQ (future.Get(), 1);
    // Joined before the future and the counter leave scope, as the other thread holds references
    // to both.
    other.join();

    for (int i = 0; i < 20; ++i) // the cache and its workers may go while loads are under way
        PageAssets (std::make_shared<AssetsCache>()).PreloadImage ("bar.png", folder);
}

TEST_F (Pictures, ArePaintedWhileOtherThreadsDecodeThemAndTheirTwins)
{
    // The three frames are all white, so the result does not depend on which frame the knob picks.
    // Both twins differ in colour from the names of the plain files, and a picture taken from the
    // wrong file would show.
    WritePicture ("strip@2x.png", 40, 40, { white, white, white });
    WritePicture ("red@2x.png", 40, 40, { blue });

    for (int round = 0; round < 50; ++round)
    {
        const auto widgets = Json::array ({ Widget ("GuiKnob", "0 0 20 20"), Widget ("GuiButton", "20 0 20 20") });
        TestPageContent content (model, widgets.dump(), 40, 20, folder);
        // Waits 0, 1 or 2 milliseconds in turn, to vary which side wins the race.
        juce::Thread::sleep (round % 3); // the workers come first, or the painting does

        // At scale 2 the snapshot is 80 x 40 pixels. The knob covers x from 0 to 40 and the button
        // from 40 to 80, so (20, 20) and (60, 20) are their centres.
        const auto picture = content.createComponentSnapshot (content.getLocalBounds(), true, 2);
        EXPECT_EQ (picture.getPixelAt (20, 20), white);
        EXPECT_EQ (picture.getPixelAt (60, 20), blue);
    }
}

TEST_F (Pictures, NamesCannotLeaveTheSkins)
{
    // Both files really exist, one level and two levels above the skin's folder. A refusal of the
    // second is then due to its path and not to a missing file.
    WritePicture ("../shared.png", 4, 4, { red });
    WritePicture ("../../secret.png", 4, 4, { red });

    EXPECT_TRUE (Load ("../shared.png").isValid());
    // In "x/../../../secret.png" the x and the first ".." cancel out, which leaves the same two
    // steps up as in the first name. A check that merely looks at how a name begins would miss it.
    for (const auto& name : { juce::String ("../../secret.png"), juce::String ("x/../../../secret.png"),
                              juce::String (scratch.GetPath() + "/secret.png"), juce::String ("~/x.png") })
        EXPECT_FALSE (FindPicture (name, folder)) << name;
}

TEST_F (Pictures, ADamagedResourceGivesWayToTheBuiltInPicture)
{
    const auto graphics = Paths::User::Resources().getChildFile ("graphics");
    juce::MemoryBlock whole;
    folder.getChildFile ("bar.png").loadFileAsData (whole);
    graphics.createDirectory();
    // Half a file has a sound beginning and then breaks off, so the damage shows only while
    // decoding. At that point the built-in picture of the same name has to take its place.
    graphics.getChildFile ("halve.png").replaceWithData (whole.getData(), whole.getSize() / 2);
    graphics.getChildFile ("mine.png").replaceWithData (whole.getData(), whole.getSize());

    EXPECT_TRUE (GetResourcePicture ("halve") == GetPicture ("halve"));
    // A name with a good file in the user's folder is served from there: the width of 100 is that
    // of bar.png, whose bytes were copied.
    EXPECT_EQ (GetResourcePicture ("mine").getWidth(), 100);
    EXPECT_TRUE (GetResourcePicture ("mine") == GetResourcePicture ("mine"));
}

TEST_F (Pictures, DamagedFilesAreMissingPictures)
{
    // The fixed seed makes the random damage the same in every run, so a failure can be repeated.
    juce::Random random (1);
    for (const auto* name : { "whole.png", "whole.jpg" })
        WritePicture (name, 16, 8, { red, blue.withAlpha (0.5f) });

    juce::MemoryBlock gif; // interlaced: red above, blue and transparent below
    gif.loadFromHexString (
        "47494638396110001000810000ff00000000ff00ff0000000021f90401000002002c00000000100010004008390001081c48b020"
        "800008132214c0b021438310072a54e8d061c48b180b4e4c58b1e1c6851d05641c49b264c98f01420a40a9926548971d0302003b");
    folder.getChildFile ("whole.gif").replaceWithData (gif.getData(), gif.getSize());

    for (const auto* name : { "whole.png", "whole.jpg", "whole.gif" })
    {
        // Checks that the undamaged file decodes, or the tests of damage below would prove
        // nothing. A limit of 240 in place of 255 allows for the loss in JPEG.
        ASSERT_GT (Load (name).getPixelAt (3, 1).getRed(), 240);

        juce::MemoryBlock whole;
        folder.getChildFile (name).loadFileAsData (whole);
        // Writes the first size bytes to a scratch file, because the decoder is given a path. Each
        // call reuses the name "damaged".
        const auto decode = [&] (const juce::MemoryBlock& bytes, size_t size) {
            return DecodePicture (juce::String (scratch.Write ("damaged", { bytes.begin(), size })));
        };

        // The last bytes are spared, since a file that lacks no more than its end marker may still
        // hold the whole picture. The closing chunk of a PNG, for one, takes 12 bytes.
        constexpr size_t trailer = 20;
        for (size_t size = 0; size < whole.getSize() - trailer; ++size)
            EXPECT_TRUE (decode (whole, size).isNull()) << name << " cut to " << size;

        for (int round = 0; round < 200; ++round)
        {
            auto poisoned = whole;
            // The outcome is not checked: a changed byte may spoil the picture, alter a colour or
            // happen to equal the old one. Decoding merely has to come back.
            poisoned[random.nextInt (int (whole.getSize()))] = char (random.nextInt (256));
            decode (poisoned, poisoned.getSize());
        }
    }
    // Row 12 lies in the second frame, blue at half opacity: 0.5 of 255 is about 128. Storing
    // colours multiplied by alpha rounds them, hence the wider tolerance for blue.
    EXPECT_NEAR (Load ("whole.png").getPixelAt (3, 12).getAlpha(), 128, 1);
    EXPECT_NEAR (Load ("whole.png").getPixelAt (3, 12).getBlue(), 255, 5);
    // (15, 7) is the last pixel of the red upper half, (7, 8) the first row of the blue quarter
    // and (8, 15) lies in the transparent one. Rows put back in the wrong order after interlacing
    // would fail at these borders.
    EXPECT_EQ (PixelAt (Load ("whole.gif"), 15, 7), "ffff0000");
    EXPECT_EQ (PixelAt (Load ("whole.gif"), 7, 8), "ff0000ff");
    EXPECT_TRUE (Load ("whole.gif").getPixelAt (8, 15).isTransparent());

    // A sound header of 60000 x 60000 pixels.
    juce::MemoryBlock huge;
    huge.loadFromHexString ("89504e470d0a1a0a0000000d494844520000ea600000ea60080600000080d275420000000049444154");
    folder.getChildFile ("huge.png").replaceWithData (huge.getData(), huge.getSize());
    // 60000 x 60000 is 3.6 billion pixels, or 14.4 billion bytes at four bytes each, which also
    // overflows 32-bit arithmetic. The size has to be refused from the header, before memory is
    // asked for.
    EXPECT_TRUE (Load ("huge.png").isNull());

    // An ordinary open of a FIFO for reading waits until somebody writes to it. Nobody does here,
    // so a loader that opened it that way would hang the test.
    mkfifo (folder.getChildFile ("pipe.png").getFullPathName().toRawUTF8(), 0600);
    EXPECT_TRUE (Load ("pipe.png").isNull());
}

TEST_F (Pictures, AnEnlargedPageDrawsTheTwinAndNoFrameBleedsIntoAnother)
{
    // The twins have other colours here, so that the test can tell which file is drawn.
    WritePicture ("strip@2x.png", 40, 40, { blue, white, red });
    WritePicture ("green@2x.png", 40, 40, { white });
    // Selects the middle of three frames whether the value is scaled by 2 (1.1) or by 3 (1.65).
    // The middle frame has a neighbour on both sides, so blending across either border would eat
    // into the white or green area.
    p.value = 0.55;

    const std::pair<const char*, Json> cases[] {
        { "Image", Json::object() },
        { "GuiKnob", Json::object() },
        { "Knob", Json::object() },
        { "Indicator", Json::object() },
        { "GuiButton", Json::object() },
        { "Button", Json::object() },
        { "Knob", { { "knobType", "RotatingImage" }, { "backgroundImage", "green.png" }, { "foregroundImage", "" } } },
        { "Slider", { { "sliderType", "TrackAndThumb" }, { "thumbImage", "green.png" }, { "direction", "Vertical" } } },
    };
    for (const auto& [type, changes] : cases)
    {
        // The slider starts at 16 and is 24 high. A 20-pixel thumb in its middle begins at 18, and
        // two pixels lower is 20, the same place as the other widgets' pictures.
        Show (type, type == std::string ("Slider") ? "20 16 20 24" : "20 20 20 20",
              changes); // a thumb sits 2 pixels low
        for (const auto scale : { 0.5f, 0.75f, 1.0f, 1.25f, 1.5f, 2.0f })
        {
            // Position and size are both 20 in page units, so one number serves for all four
            // sides: 15 at scale 0.75, 25 at 1.25. Above scale 1 the white twin is expected, up to
            // 1 the green original.
            const auto side = int (20 * scale);
            EXPECT_EQ (Where (scale > 1 ? white : green, scale),
                       juce::Rectangle (side, side, side, side).toString().toStdString())
                << type << changes << " at " << scale;
        }
    }
}

TEST_F (Pictures, OneInThePlaceOfADrawnOneIsShownAtEverySize)
{
    const auto drawn = folder.getChildFile ("red.png");
    juce::MemoryBlock bytes;
    drawn.loadFileAsData (bytes);
    folder.getChildFile ("@2x").createDirectory();
    // The twin's path is worked out from the file and its bytes, and WritePicture wants it
    // relative to the skin's folder. The "@2x" folder is made beforehand for it to be written
    // into.
    WritePicture (GetDrawnTwin (drawn, bytes).getRelativePathFrom (folder), 40, 40, { blue });

    const auto getEnlarged = [&]
    {
        Show ("GuiButton", "0 0 20 20");
        return page->GetPicture (2).getPixelAt (20, 20);
    };
    EXPECT_EQ (getEnlarged(), blue);
    // New bytes under the old name no longer match the drawn twin, which is still on disk. The
    // enlarged page must then show the new picture and not the blue twin.
    WritePicture ("red.png", 20, 20, { white });
    EXPECT_EQ (getEnlarged(), white);
}

struct Base : Workbench
{
    // Replaces the short form of the place with a full bounds record and lays the changes over it
    // key by key. Keys that a test leaves out keep the values below: always visible, absolute,
    // focusable, and shown even with an invalid model.
    ConnectableComponent& ShowWith (const Json& changes)
    {
        auto entry = Widget ("Indicator", "");
        entry.erase ("at");
        entry["bounds"] = Json::parse (R"({ "version": 2, "acceptsHWFocus": "Yes", "showWhenDataModelInvalid": "Show",
            "whenVisible": "Always", "boundsType": "Absolute", "bounds": "0 0 50 50", "additionalInvalidatingHandles": [] })");
        entry["bounds"].update (changes);
        return *Show (std::vector { entry }, 200, 100).widgets[0];
    }

    // Has to be declared before the context, which is built from it: members are initialised in
    // the order of their declaration.
    PageAssets assets { std::make_shared<AssetsCache>() };
    WidgetContext context { {}, {}, assets, GetNullOverlaySupport(), {} };
};

TEST_F (Base, PlacesItselfInItsParent)
{
    // The place grows to the smallest whole-number rectangle around it. The right edge is 10.2 +
    // 30.5 = 40.7, rounded up to 41, and 41 - 10 gives 31; the bottom is 60.8, so 61 - 20 gives
    // 41.
    EXPECT_EQ (ShowWith ({ { "bounds", "10.2 20.7 30.5 40.1" } }).getBounds().toString(), "10 20 31 41");

    // The page is 200 x 100 at first. Relative bounds list left, top, right and bottom, not a
    // size: parent.width - 10 is 190, less 10 on the left makes 180, and 25 - 5 makes 20. The
    // million brackets check that nesting depth cannot exhaust the stack; like the other broken
    // text they give an empty place.
    const std::tuple<Json, const char*, const char*> cases[] {
        { { { "boundsType", "Proportional" }, { "bounds", "0.5 0.25 0.5 0.5" } }, "100 25 100 50", "200 50 200 100" },
        { { { "boundsType", "Relative" }, { "relativeBounds", "10, 5, parent.width - 10, 25" } },
          "10 5 180 20",
          "10 5 380 20" },
        { { { "boundsType", "Relative" }, { "relativeBounds", "10, 5, 30, )(" } }, "0 0 0 0", "0 0 0 0" },
        { { { "boundsType", "Relative" }, { "relativeBounds", std::string (1000000, '(') } }, "0 0 0 0", "0 0 0 0" },
    };
    for (const auto& [changes, first, afterResize] : cases)
    {
        auto& widget = ShowWith (changes);
        EXPECT_EQ (widget.getBounds().toString(), first);
        page->setSize (400, 200);
        EXPECT_EQ (widget.getBounds().toString(), afterResize);
    }

    // An edge defined by itself, divisions by zero and an unknown name. No position is expected;
    // laying out and painting simply have to end.
    for (const auto* expression : { "0, 0, right + 1, bottom * 2", "0, 0, 1 / 0, 0 / 0", "-1e30, 0, 1e30, nobody.top" })
    {
        ShowWith ({ { "boundsType", "Relative" }, { "relativeBounds", expression } });
        page->GetPicture();
    }
}

TEST_F (Base, HidesWhileItsElementsStandForNothing)
{
    p.name = "";
    auto& widget = ShowWith ({ { "showWhenDataModelInvalid", "HideOnInvalidName" } });
    EXPECT_FALSE (widget.shown.Get());
    // The record accepts focus, but a hidden widget must not take it, so the answer follows the
    // shown state in both directions.
    EXPECT_EQ (widget.focusAcceptance.Get(), BoundsData::AcceptsFocus::No);
    p.SetName ("Named");
    EXPECT_TRUE (widget.shown.Get());
    EXPECT_EQ (widget.focusAcceptance.Get(), BoundsData::AcceptsFocus::Yes);

    // Two conditions apply together: the widget needs the focus, and its extra handle has to be
    // enabled. The record says "Show" for an invalid model, yet a disabled Gate still hides it.
    auto& gated = ShowWith ({ { "additionalInvalidatingHandles", { "Gate" } }, { "whenVisible", "WhenFocussed" } });
    EXPECT_FALSE (gated.isVisible());
    gated.SetFocussed (true);
    EXPECT_TRUE (gated.isVisible());
    model.Get ("Gate").enabled = false;
    model.Get ("Gate").AnnounceChange();
    EXPECT_FALSE (gated.isVisible());
}

TEST_F (Base, TheManagerServesRepaintsTogetherAndForgetsTheDead)
{
    RepaintManager manager;
    manager.setSize (100, 100);
    context.bounds.bounds = { 10, 10, 50, 50 };
    auto first = std::make_unique<ConnectableComponent> ("first", context);
    ConnectableComponent second ("second", context);
    manager.addChildComponent (*first);
    manager.addChildComponent (second);
    auto& log = RepaintLog::AttachTo (second);

    // The manager is not enabled yet, so the request reaches the component at once and with its
    // own rectangle.
    second.RequestRepaint ({ 1, 2, 3, 4 });
    EXPECT_EQ (log.Take().getBounds().toString(), "1 2 3 4");

    manager.enabled = true;
    first->RequestRepaint();
    // Destroyed with a request still pending. The manager must drop it, or it would reach for a
    // dead component when the messages run.
    first.reset();
    for (const auto x : { 0, 5, 10 })
        second.RequestRepaint ({ x, 0, 2, 2 });
    EXPECT_TRUE (log.Take().isEmpty());

    juce::RectangleList<int> dirty;
    // Take empties the log, so the predicate stores what it took; a second call afterwards would
    // find nothing.
    ASSERT_TRUE (RunMessagesUntil ([&] { return ! (dirty = log.Take()).isEmpty(); }));
    // Requests at 0, 5 and 10, each 2 wide, span 0 to 12. Finding the whole span in the first
    // non-empty take shows that they were served together.
    EXPECT_EQ (dirty.getBounds().toString(), "0 0 12 2");
}

TEST_F (Base, ACustomComponentRunsItsActionsForPressesOnItsChildren)
{
    using Actions = CustomComponent::Data::Actions;
    juce::StringArray heard;
    std::unique_ptr<CustomComponent> custom;
    // The text is copied into the action, while the list is held by reference and so has to
    // outlive the actions.
    const auto say = [&] (const char* text) { return [&heard, text] (auto) { heard.add (text); }; };
    context.bounds.bounds = { 50, 50 };
    // Several actions may share a trigger and run in this order. The empty one has to be passed
    // over, and after the one that destroys the component the next must not run, since the list
    // belongs to something that is gone.
    context.actions = { { int (Actions::MouseDown), say ("down") },
                        { int (Actions::MouseDown), nullptr },
                        { int (Actions::EnterPressed), say ("enter") },
                        { int (Actions::DoubleClick), say ("double") },
                        { int (Actions::DoubleClick), [&] (auto) { custom.reset(); } },
                        { int (Actions::DoubleClick), say ("too late") } };

    juce::Component child;
    child.setSize (10, 10);
    custom = std::make_unique<CustomComponent> (CustomComponent::Data(), context,
                                                CustomComponent::Backgrounds { { red, {} }, { blue, {} } }, true, true);
    custom->addAndMakeVisible (child);
    Show (std::vector<Json>()).addChildComponent (*custom);

    EXPECT_EQ (Where (blue), "0 0 50 50");
    custom->SetFocussed (true);
    EXPECT_EQ (Where (red), "0 0 50 50");
    // Being visible itself is not enough: the flag turns true once the parent counts as shown too.
    EXPECT_FALSE (custom->hidesMorrelBounds.Get());
    custom->parentShown.Set (true);
    EXPECT_TRUE (custom->hidesMorrelBounds.Get());

    // The first click lands on the component itself, the double click on the 10 x 10 child. A
    // double click brings one "down" of its own before "double", which makes two in all.
    page->Click (30, 30);
    page->DoubleClick (5, 5);
    EXPECT_EQ (heard.joinIntoString (" "), "down down double");
}
} // namespace
