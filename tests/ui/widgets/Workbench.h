/*
 * Gives widget tests a page they can look at. The constructor paints small pictures into a scratch
 * folder; Widget and Show turn a record into a page over the fake model; Where and Get then ask
 * that page for pixels and for components. MakeChoice and GiveNumericInput shape p, the element
 * that the records name. Where and Get use the page without checking for it, so Show must come
 * first.
 */
#pragma once

#include "tools/support/ScratchFolder.h"
#include "ui/Pixels.h"
#include "ui/RepaintLog.h"
#include "ui/TestPage.h"

#include <gmock/gmock.h>

using Json = nlohmann::json;

/** A page over a fake model, with a folder of small pictures. */
struct Workbench : testing::Test
{
    static inline const juce::Colour red { 0xffff0000 }, green { 0xff00ff00 }, blue { 0xff0000ff },
        white { 0xffffffff };

    Workbench()
    {
        WritePicture ("red.png", 20, 20, { red });
        WritePicture ("green.png", 20, 20, { green });
        WritePicture ("bar.png", 100, 100, { green });
        WritePicture ("strip.png", 20, 20, { red, green, blue });
    }

    /** One frame for each colour. */
    void WritePicture (const juce::String& name, int width, int height, std::vector<juce::Colour> frames) const
    {
        /* Frames lie below each other: "strip.png" with three colours is 20 by 60, and its third
           frame starts at y 40. */
        juce::Image image (juce::Image::ARGB, width, height * int (frames.size()), true);
        for (size_t i = 0; i < frames.size(); ++i)
            image.clear ({ 0, int (i) * height, width, height }, frames[i]);

        const auto file = folder.getChildFile (name);
        /* JUCE's file stream appends to a file that exists, so the old picture has to go first.
           The create after it also makes the folders above, which do not exist before the first
           picture. */
        file.deleteFile();
        file.create();
        juce::FileOutputStream stream (file);
        /* The extension picks the format, so the name needs one that JUCE knows. */
        juce::ImageFileFormat::findImageFormatForFileExtension (file)->writeImageToStream (image, stream);
    }

    /** A record of the latest version with every key, over the element "P". */
    static Json GetRecord (const std::string& type);
    static std::vector<std::string> GetTypes();

    /** That record with some keys changed. */
    static Json Widget (const std::string& type, const std::string& at, const Json& changes = Json::object())
    {
        auto data = GetRecord (type);
        /* Replaces whole values at the top level. A change to "textStyle" must therefore bring the
           complete object. */
        data.update (changes);
        return { { "version", 1 }, { "name", "widget" }, { "type", type }, { "at", at }, { "data", data } };
    }

    TestPage& Show (const std::vector<Json>& widgets, int width = 300, int height = 200)
    {
        /* Ends the life of the page from an earlier Show, and of references to it. */
        page.reset();
        return page.emplace (model, Json (widgets).dump(), width, height, folder);
    }

    TestPage& Show (const std::string& type, const std::string& at, const Json& changes = Json::object())
    {
        /* Leaves 20 pixels free to the right and below: "10 20 100 50" ends at 110 and 70 and
           gives a page of 130 by 90. */
        const auto area = juce::Rectangle<int>::fromString (at.c_str());
        return Show (std::vector { Widget (type, at, changes) }, area.getRight() + 20, area.getBottom() + 20);
    }

    /** As "x y width height". The renderer leaves the right edge of a shape a step or two short of its colour. */
    std::string Where (juce::Colour colour, float scale = 1)
    {
        const auto matches = [colour] (juce::Colour pixel)
        {
            /* Sums the differences of three channels and leaves out alpha: 250, 2, 2 differs from
               red by 9 and still counts. */
            return std::abs (pixel.getRed() - colour.getRed()) + std::abs (pixel.getGreen() - colour.getGreen())
                       + std::abs (pixel.getBlue() - colour.getBlue())
                   < 10;
        };
        return FindPixels (page->GetPicture (scale), matches).toString().toStdString();
    }

    template <class Part>
    static Part* FindPart (const juce::Component& parent)
    {
        /* Goes depth first, a child before its own children. The parent itself is not tested. */
        for (auto* child : parent.getChildren())
            if (auto* found = dynamic_cast<Part*> (child) ? dynamic_cast<Part*> (child) : FindPart<Part> (*child))
                return found;
        return nullptr;
    }

    template <class Part>
    Part& Get()
    {
        auto* part = FindPart<Part> (*page);
        return part != nullptr ? *part : throw std::logic_error ("No such part on the page");
    }

    /** Steps 0, 1, 2 ... named "A", "B", "C" ... */
    void MakeChoice (int numSteps)
    {
        /* MakeChoice (3) gives the range 0 to 2. */
        p.range = { 0, numSteps - 1.0 };
        p.step = 1;
        p.toText = [] (double step) { return juce::String::charToString ('A' + juce::roundToInt (step)); };
    }

    void GiveNumericInput (double minimum, double maximum, int decimals, const juce::String& unit);

    /* The order of these members matters: the folder needs the scratch path, p refers into the
       model, and the page is destroyed before what it was built on. */
    ScratchFolder scratch;
    juce::File folder { scratch.GetPath() + "/Skins/Page" };
    FakeModel model;
    FakeElement& p = model.Get ("P");
    std::optional<TestPage> page;
};
