// draw_pictures <skins>
//
// Draws the pictures of the editor's page into the folder "graphics", each at its size on the page and at twice that
// for the larger GUI scales. A picture that the folder has already stays. Where they go is said by
// skins/GUI-Popout.json.

#include "FontFiles.h"
#include "ui/controls/DrawnTwins.h"

#include <juce_graphics/juce_graphics.h>

#include <iostream>

namespace
{
using juce::Colour;
using juce::Graphics;
using juce::Justification;
using juce::Path;
using Area = juce::Rectangle<float>;
using Point = juce::Point<float>;

namespace Palette
{
// The digits are alpha, red, green and blue. The leading ff makes these colours opaque; drawings
// that need a fainter one derive it on the spot.
const Colour chassis (0xff17181c), deck (0xff24262c), panel (0xff22242a), well (0xff0d0e11);
const Colour metal (0xffb9bdc6), darkMetal (0xff3a3d45), tape (0xff5b3a26);
const Colour print (0xffeee6d6), faintPrint (0xff8d9099);
const Colour accent (0xffffa630), stop (0xffe5402f), signal (0xff62d29a);
} // namespace Palette

constexpr float pi = juce::MathConstants<float>::pi;
const Colour black = juce::Colours::black, white = juce::Colours::white;

// ---- Strokes of the pen. Angles run clockwise from the top.

Area Circle (Point centre, float radius) { return Area (2 * radius, 2 * radius).withCentre (centre); }

// Only sets the fill, spanning the height of the area. The caller draws the shape next, and the
// fill stays in force until another is set.
void Shade (Graphics& g, Area area, Colour top, Colour bottom)
{
    g.setGradientFill (juce::ColourGradient::vertical (top, bottom, area));
}

void FillDisc (Graphics& g, Point centre, float radius, Colour top, Colour bottom)
{
    Shade (g, Circle (centre, radius), top, bottom);
    g.fillEllipse (Circle (centre, radius));
}

/** A shadow or a glow: full up to the inner radius, gone at the outer. */
void FillHalo (Graphics& g, Point centre, float inner, float outer, Colour colour)
{
    // Positions in the gradient are shares of the outer radius, so inner must be smaller than
    // outer. For the needle's glow, 3 and 19, the colour is full up to 0.16, down to 35 % at 0.49
    // and gone at 1.
    juce::ColourGradient fade (colour, centre, colour.withAlpha (0.0f), centre.translated (outer, 0), true);
    fade.addColour (inner / outer, colour);
    fade.addColour ((inner + 0.4f * (outer - inner)) / outer, colour.withMultipliedAlpha (0.35f));
    g.setGradientFill (fade);
    g.fillEllipse (Circle (centre, outer));
}

void Stroke (Graphics& g, const Path& path, float width, Colour colour)
{
    g.setColour (colour);
    // The rounded ends reach half the width beyond the path, which counts where a stroke comes
    // close to the edge of its picture.
    g.strokePath (path, { width, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });
}

Path Arc (Point centre, float radius, float from, float to)
{
    Path arc;
    arc.addCentredArc (centre.x, centre.y, radius, radius, 0, from, to, true);
    return arc;
}

Path Spoke (Point centre, float inner, float outer, float angle)
{
    Path spoke;
    spoke.startNewSubPath (centre.getPointOnCircumference (inner, angle));
    spoke.lineTo (centre.getPointOnCircumference (outer, angle));
    return spoke;
}

/** Spaced capitals, as they are printed on a front plate. */
void Print (Graphics& g, const juce::String& text, Area area, float height, Colour colour,
            Justification place = Justification::centred)
{
    // Made at the first call and kept for the later ones. JUCE has to be initialised by then,
    // which main sees to.
    static const auto face =
        juce::Typeface::createSystemTypefaceFor (FontFiles::RobotoBold_ttf, FontFiles::RobotoBold_ttfSize);

    juce::GlyphArrangement glyphs;
    // One line at a horizontal scale of at least 1: text that is too wide isn't narrowed, so the
    // area must leave room for it.
    glyphs.addFittedText (juce::Font (face).withHeight (height).withExtraKerningFactor (0.12f), text, area.getX(),
                          area.getY(), area.getWidth(), area.getHeight(), place, 1, 1.0f);
    Path outlines;
    glyphs.createPath (outlines);
    g.setColour (colour);
    g.fillPath (outlines);
}

/** A plate that catches light on its upper edge. */
void FillPlate (Graphics& g, Area area, float corner, Colour top, Colour bottom, Colour edge = white.withAlpha (0.1f))
{
    Shade (g, area, top, bottom);
    g.fillRoundedRectangle (area, corner);
    Shade (g, area, edge, edge.withMultipliedAlpha (0.3f));
    // Half a unit inwards, a line of width 1 covers just the outermost row of pixels instead of
    // being cut in half by the edge.
    g.drawRoundedRectangle (area.reduced (0.5f), corner, 1);
}

// ---- The deck

const Point dialCentre (480, 216);
// In radians, 156 degrees to either side of the top. The scale's marks are spread over this range,
// so it has to agree with the needle's rotation on the page.
constexpr float dialRadius = 150, dialSweep = 312 * pi / 180; // as far as the page turns a rotating image
constexpr float reelRadius = 104, tapeRadius = 78;

/** The flange alone: the tape shows through its three windows. */
void DrawReel (Graphics& g, Point centre)
{
    constexpr float hubRadius = 34, windowEnd = 90, windowAngle = 1.25f;

    Path flange;
    // With the even-odd rule, a point inside both the disc and a window is crossed twice and stays
    // empty, which is what cuts the windows out.
    flange.setUsingNonZeroWinding (false);
    flange.addEllipse (Circle (centre, reelRadius - 1));
    Path windows;
    for (int i = 0; i < 3; ++i)
    {
        const auto middle = float (i) * 2 * pi / 3;
        // The last argument is the inner edge as a share of the outer: 40 / 90, so a window runs
        // from radius 40 to 90. Each is 1.25 radians, about 72 degrees, wide and leaves about 48
        // degrees of metal to the next.
        windows.addPieSegment (Circle (centre, windowEnd), middle - windowAngle / 2, middle + windowAngle / 2,
                               (hubRadius + 6) / windowEnd);
    }
    flange.addPath (windows);

    juce::ColourGradient spun (Palette::metal.brighter (0.3f), centre, Palette::metal.darker (0.45f),
                               centre.translated (reelRadius, 0), true);
    spun.addColour (0.9, Palette::metal.darker (0.2f));
    g.setGradientFill (spun);
    g.fillPath (flange);
    Stroke (g, windows, 1, white.withAlpha (0.45f));
    Stroke (g, Arc (centre, reelRadius - 2, 0, 2 * pi), 2, Palette::metal.brighter (0.2f));

    FillDisc (g, centre, hubRadius - 8, Palette::chassis, Palette::chassis);
    Stroke (g, Arc (centre, hubRadius - 13, 0, 2 * pi), 1.5f, Palette::accent);
    for (int i = 0; i < 3; ++i)
    {
        // Halfway between two windows: 60, 180 and 300 degrees, where the flange is solid.
        const auto between = (float (i) + 0.5f) * 2 * pi / 3;
        Stroke (g, Spoke (centre, 0, 11, between), 5, Palette::metal);
        FillDisc (g, centre.getPointOnCircumference (64, between), 3, Palette::darkMetal, Palette::darkMetal);
    }
}

// Paints from back to front: shadow, tape on its way, wound tape, flange, roller. The flange has
// to follow the wound tape, which shows through its windows.
void DrawTapePath (Graphics& g, Point reel, Point roller)
{
    constexpr float rollerRadius = 11, tapeLevel = 13;
    // Mirrors the path: -1 for the reel left of the dial, 1 for the one on the right.
    const auto side = reel.x < dialCentre.x ? -1.0f : 1.0f;

    FillHalo (g, reel.translated (0, 6), reelRadius - 8, reelRadius + 14, black.withAlpha (0.6f));

    Path tape;
    // The 0.46 belongs to the places that DrawBackground passes and to the radii 76 and 13 used
    // here. For the left reel the angle is about 206 degrees, at its lower left. Moving a reel or
    // a roller, or changing a radius, calls for a new angle.
    const auto leaving = pi - side * 0.46f; // where the tape is a tangent to both
    tape.startNewSubPath (reel.getPointOnCircumference (tapeRadius - 2, leaving));
    // The arc doesn't start a new sub-path, so the straight piece from the reel is joined to it.
    // It ends at the roller's lowest point, from where the tape runs level to the dial.
    tape.addCentredArc (roller.x, roller.y, tapeLevel, tapeLevel, 0, leaving, pi);
    tape.lineTo (dialCentre.x, roller.y + tapeLevel);
    Stroke (g, tape, 3, Palette::tape.brighter (0.35f));

    FillDisc (g, reel, tapeRadius, Palette::tape.brighter (0.15f), Palette::tape.darker (0.3f));
    g.setColour (black.withAlpha (0.16f));
    // Rings at 30, 33 and so on up to 75, the last below the tape's radius of 78.
    for (auto winding = 30.0f; winding < tapeRadius; winding += 3)
        g.drawEllipse (Circle (reel, winding), 0.8f);
    DrawReel (g, reel);

    FillDisc (g, roller, rollerRadius, Palette::metal, Palette::darkMetal);
    FillDisc (g, roller, 4, Palette::well, Palette::darkMetal);
}

void DrawSpeedScale (Graphics& g)
{
    FillDisc (g, dialCentre, dialRadius + 2, black, Palette::darkMetal);
    FillDisc (g, dialCentre, dialRadius, Palette::well, Palette::chassis);

    constexpr int numSteps = 60;
    // Both ends are included, which makes 61 marks 5.2 degrees apart. Step 0 lies at -156 degrees,
    // step 30 at the top and step 60 at 156; each sixth is longer, thicker and opaque.
    for (int step = 0; step <= numSteps; ++step)
    {
        const auto speed = float (step) / numSteps;
        const auto major = step % 6 == 0;
        Stroke (g, Spoke (dialCentre, major ? 128 : 134, 141, (speed - 0.5f) * dialSweep), major ? 2.2f : 1.3f,
                Palette::stop.interpolatedWith (Palette::accent, speed).withAlpha (major ? 1.0f : 0.55f));
    }
    // Sits at the bottom of the dial, in the 48 degrees that the sweep leaves free of marks.
    Print (g, "TAPE SPEED", Area (100, 12).withCentre (dialCentre.translated (0, 132)), 11, Palette::faintPrint);
}

void DrawBackground (Graphics& g, Area page)
{
    g.fillAll (Palette::chassis);

    const Area header (24, 0, page.getWidth() - 48, 50), deck (12, 50, page.getWidth() - 24, 346);
    Print (g, "SPINDRA", header, 27, Palette::print, Justification::centredLeft);
    // The 126 is the room for the word before it, so it has to change along with that word or its
    // height.
    Print (g, "II", header.withTrimmedLeft (126), 27, Palette::accent, Justification::centredLeft);
    Print (g, "VINTREL SOUND DESIGN", header, 12, Palette::faintPrint, Justification::centredRight);

    FillPlate (g, deck, 10, Palette::deck.brighter (0.08f), Palette::deck.darker (0.25f));
    DrawTapePath (g, { 156, 178 }, { 262, 302 });
    DrawTapePath (g, { 804, 178 }, { 698, 302 });
    // Comes after both tape paths, because the dial covers the ends of the tape that meet beneath
    // it.
    DrawSpeedScale (g);

    Print (g, "8 S BEHIND", { 250, 371, 84, 16 }, 11, Palette::faintPrint, Justification::centredRight);
    Print (g, "LIVE", { 628, 371, 84, 16 }, 11, Palette::faintPrint, Justification::centredLeft);
}

// Drawn pointing straight up, at angle 0. The picture is as wide as the dial and has the pivot at
// its centre, so turning it about the centre carries the needle around the scale.
void DrawNeedle (Graphics& g, Area area)
{
    const auto centre = area.getCentre();
    FillHalo (g, centre.translated (0, -130), 3, 19, Palette::accent.withAlpha (0.5f));
    Stroke (g, Spoke (centre, 117, 143, 0), 4, Palette::print.brighter());
}

// Discs are laid from the outside in, each leaving a ring of the one before. The glow reaches
// radius 112, exactly half the picture's 224, so a wider one would be cut off at the edges.
void DrawStop (Graphics& g, Area area, bool on)
{
    const auto centre = area.getCentre();
    constexpr float capRadius = 96;
    const auto cap = on ? Palette::stop.brighter (0.15f) : Palette::darkMetal.darker (0.15f);

    FillDisc (g, centre, 108, Palette::metal.darker (0.25f), Palette::darkMetal.darker (0.4f));
    FillDisc (g, centre, 104, black, Palette::well);
    // When off, the glow's alpha is 0 and this paints nothing visible.
    FillHalo (g, centre, capRadius, 112, Palette::stop.withAlpha (on ? 0.9f : 0.0f));
    Stroke (g, Arc (centre, 100, 0, 2 * pi), 3, on ? Palette::stop.brighter (0.8f) : Palette::stop);
    FillDisc (g, centre, capRadius, cap.brighter (0.3f), cap.darker (0.9f));
    FillDisc (g, centre, capRadius - 7, cap.darker (0.45f), cap);

    g.setColour (on ? white : Palette::stop);
    g.fillRoundedRectangle (Area (56, 56).withCentre (centre.translated (0, -18)), 7);
    Print (g, "STOP", Area (140, 30).withCentre (centre.translated (1, 38)), 28, on ? white : Palette::print);
}

/** The plate of a key; answers the colour of what is printed on it. */
Colour FillKey (Graphics& g, Area area, bool on)
{
    const auto face = on ? Palette::accent : Palette::darkMetal;
    FillPlate (g, area, 5, face.brighter (0.05f), face.darker (0.35f), white.withAlpha (on ? 0.5f : 0.16f));
    return on ? Palette::well : Palette::print;
}

void DrawWindingKey (Graphics& g, Area area, bool on, const char* name, float direction)
{
    const auto ink = FillKey (g, area, on);
    // Taking the strip for the arrows also shrinks area, so the name below is centred in the
    // remaining 120 of 176. The plate must be painted before this, while area is still the whole
    // key.
    const auto arrows = (direction < 0 ? area.removeFromLeft (56) : area.removeFromRight (56)).getCentre();

    Path twoArrows;
    // Each triangle is 12 long, from -11 to 1 and from 1 to 13. A direction of -1 mirrors them to
    // point left.
    for (const auto start : { -11.0f, 1.0f })
        twoArrows.addTriangle (arrows.translated (direction * start, -8), arrows.translated (direction * start, 8),
                               arrows.translated (direction * (start + 12), 0));
    g.setColour (on ? ink : Palette::accent);
    g.fillPath (twoArrows);
    // Moved 8 towards the arrows, to whichever side they are on.
    Print (g, name, area.translated (direction * 8, 0), 14, ink);
}

// ---- The panels

void DrawPanel (Graphics& g, Area area)
{
    FillPlate (g, area, 8, Palette::panel, Palette::panel.darker (0.12f));
    g.setColour (white.withAlpha (0.07f));
    // A hairline 28 below the top of the panel, 12 short of either side.
    g.fillRect (area.reduced (12, 0).withY (28).withHeight (1));
}

void DrawWell (Graphics& g, Area area) { FillPlate (g, area, 5, Palette::well, Palette::well.brighter (0.03f)); }

void DrawKnob (Graphics& g, Area area, float value)
{
    const auto centre = area.getCentre();
    constexpr float end = 0.75f * pi, ringRadius = 27;
    // Value 0 gives -135 degrees, 0.5 the top and 1 gives 135.
    const auto angle = (2 * value - 1) * end;

    Stroke (g, Arc (centre, ringRadius, -end, end), 3, Palette::well);
    // The small addition keeps the arc from being empty at value 0, where its rounded ends still
    // show as a dot.
    Stroke (g, Arc (centre, ringRadius, -end, angle + 0.001f), 3, Palette::accent);
    FillHalo (g, centre.translated (0, 3), 17, 26, black.withAlpha (0.6f));
    FillDisc (g, centre, 21, Palette::darkMetal.brighter (0.45f), Palette::darkMetal.darker (0.8f));
    FillDisc (g, centre, 19, Palette::darkMetal.brighter (0.1f), Palette::darkMetal.darker (0.35f));
    Stroke (g, Spoke (centre, 8, 17, angle), 2.5f, Palette::print);
}

void DrawLamp (Graphics& g, Area area, bool on)
{
    const auto centre = area.getCentre();
    const auto lens = on ? Palette::accent : Palette::darkMetal;

    // The halo ends at 29, one short of half the picture's 60. Its alpha is 0 when the lamp is
    // off.
    FillHalo (g, centre, 16, 29, Palette::accent.withAlpha (on ? 0.45f : 0.0f));
    FillDisc (g, centre, 21, Palette::well, Palette::well);
    FillDisc (g, centre, 18, lens.brighter (0.2f), lens.darker (0.4f));

    Path softClipping;
    softClipping.startNewSubPath (centre.translated (-10, 7));
    softClipping.cubicTo (centre.translated (4, 7), centre.translated (-4, -7), centre.translated (10, -7));
    Stroke (g, softClipping, 2, on ? Palette::well : Palette::print);
}

/** A key that shows how the speed falls during a stop. */
void DrawCurveKey (Graphics& g, Area area, bool on, const char* name, float power)
{
    const auto ink = FillKey (g, area, on);
    // Removing the graph's strip leaves the rest of area for the name. Of the 26 taken, the curve
    // gets 15 after its margins.
    const auto graph = area.removeFromLeft (26).withTrimmedLeft (8).withTrimmedRight (3).reduced (0, 7);

    Path curve;
    curve.startNewSubPath (graph.getTopLeft());
    // The step is 1/16, which a float holds exactly, so the sum arrives at exactly 1 and the last
    // point is drawn. A step such as 0.1 could miss it.
    for (auto time = 0.0625f; time <= 1; time += 0.0625f)
        curve.lineTo (graph.getRelativePoint (time, std::pow (time, power)));
    Stroke (g, curve, 1.6f, ink);
    Print (g, name, area.withTrimmedRight (3), 10.5f, ink);
}

void DrawSegments (Graphics& g, Area area, const std::function<Colour (float position)>& colourAt)
{
    // Bars 3 wide with a gap of 1. The x is used as it stands, not as an offset from area, so area
    // has to begin at x = 0, as a whole picture does. The colour is asked for at each bar's left
    // edge.
    for (auto x = 0.0f; x < area.getWidth(); x += 4)
    {
        g.setColour (colourAt (x / area.getWidth()));
        g.fillRect (area.withX (x).withWidth (3));
    }
}

void DrawLevel (Graphics& g, Area area, bool on)
{
    DrawSegments (g, area,
                  [on] (float level) {
                      // On the picture's width of 156 there are 39 bars: 30 in the signal colour,
                      // 7 in the accent and the last 2 in the stop colour.
                      return ! on            ? Palette::well
                             : level < 0.75f ? Palette::signal
                             : level < 0.93f ? Palette::accent
                                             : Palette::stop;
                  });
}

void DrawPosition (Graphics& g, Area area, bool on)
{
    DrawSegments (g, area, [on] (float) { return on ? Palette::accent : Palette::well; });
}

// ---- The files

class PictureFolder
{
public:
    using Drawing = std::function<void (Graphics&, Area)>;

    explicit PictureFolder (const juce::File& place) : folder (place) { folder.createDirectory(); }

    // The smaller picture decides: if it exists, nothing is written, not even a missing larger
    // one. To have a picture drawn anew after a change here, both files have to go, since a larger
    // one left behind would be scaled down instead.
    void Add (const juce::String& name, int width, int height, const Drawing& draw) const
    {
        const auto file = folder.getChildFile (name + ".png");
        if (file.existsAsFile())
            return;

        // Somebody may have brought only the larger one.
        if (const auto larger = juce::ImageFileFormat::loadFrom (folder.getChildFile (name + "@2x.png"));
            larger.isValid())
        {
            Write (file, larger.rescaled (width, height, Graphics::highResamplingQuality));
            return;
        }

        // The small picture is written first, because the place of its twin is looked up with the
        // bytes of that file.
        const auto bytes = Write (file, Render (width, height, 1, draw));
        const auto twin = GetDrawnTwin (file, bytes);
        twin.getParentDirectory().createDirectory();
        // The drawing runs again at twice the scale rather than enlarging pixels, so lines and
        // letters stay sharp.
        Write (twin, Render (width, height, 2, draw));
    }

    template <class Draw, class... Details>
    void AddOnAndOff (const juce::String& name, int width, int height, Draw draw, Details... details) const
    {
        // Makes two files, such as "StopOn" and "StopOff". The lambda may capture by reference
        // because Add is done with it before it returns.
        for (const auto on : { true, false })
            Add (name + (on ? "On" : "Off"), width, height,
                 [&] (Graphics& g, Area area) { draw (g, area, on, details...); });
    }

    void AddFilmStrip (const juce::String& name, int size, int numFrames,
                       void (*draw) (Graphics&, Area, float value)) const
    {
        Add (name, size, size * numFrames,
             [&] (Graphics& g, Area strip)
             {
                 // Frames are stacked from top to bottom, from value 0 to 1. With 101 frames a
                 // step is 0.01; there must be at least two, or the division would be by zero.
                 for (int frame = 0; frame < numFrames; ++frame)
                     draw (g, strip.removeFromTop (float (size)), float (frame) / float (numFrames - 1));
             });
    }

private:
    static juce::Image Render (int width, int height, int scale, const Drawing& draw)
    {
        // The image starts out transparent, so whatever a drawing leaves bare lets the page show
        // through.
        juce::Image image (juce::Image::ARGB, width * scale, height * scale, true, juce::SoftwareImageType());
        Graphics g (image);
        g.addTransform (juce::AffineTransform::scale (float (scale)));
        // Drawings work in page units whatever the scale, which the transform applies.
        draw (g, Area (float (width), float (height)));
        return image;
    }

    static juce::MemoryBlock Write (const juce::File& file, const juce::Image& image)
    {
        // The PNG is complete in memory before the file is touched, so a failure to encode leaves
        // an existing file as it was. The same bytes are returned for the search for the twin.
        juce::MemoryOutputStream png;
        if (! juce::PNGImageFormat().writeImageToStream (image, png)
            || ! file.replaceWithData (png.getData(), png.getDataSize()))
            throw std::runtime_error ("Cannot write " + file.getFullPathName().toStdString());
        return png.getMemoryBlock();
    }

    const juce::File folder;
};

/** A page may name a colour of the pictures instead of writing it out. */
void FillInColours (const juce::File& page)
{
    auto text = page.loadFileAsString();
    // Turns "colour": "accent" into "colour": "ffffa630". The match is literal, with exactly one
    // space after the colon. The name is gone afterwards, so a later change to the palette doesn't
    // reach a page that has been filled in.
    for (const auto& [name, colour] : { std::pair ("accent", Palette::accent), { "print", Palette::print } })
        text =
            text.replace (R"("colour": )" + juce::String (name).quoted(), R"("colour": )" + colour.toString().quoted());

    // Written as UTF-8 without a byte order mark, and with plain line feeds on each platform.
    if (! page.replaceWithText (text, false, false, "\n"))
        throw std::runtime_error ("Cannot write " + page.getFullPathName().toStdString());
}

void DrawAll (const PictureFolder& pictures)
{
    pictures.Add ("Background", 960, 608, DrawBackground);
    pictures.Add ("Needle", 2 * dialRadius, 2 * dialRadius, DrawNeedle);
    pictures.AddOnAndOff ("Stop", 224, 224, DrawStop);
    pictures.AddOnAndOff ("Rewind", 176, 48, DrawWindingKey, "REWIND", -1.0f);
    pictures.AddOnAndOff ("FastForward", 176, 48, DrawWindingKey, "FORWARD", 1.0f);
    pictures.AddOnAndOff ("Position", 276, 6, DrawPosition);

    pictures.Add ("Panel", 180, 192, DrawPanel);
    pictures.Add ("Well", 156, 24, DrawWell);
    // One strip 60 wide and 6060 high.
    pictures.AddFilmStrip ("Knob", 60, 101, DrawKnob);
    pictures.AddOnAndOff ("Lamp", 60, 60, DrawLamp);
    pictures.AddOnAndOff ("Linear", 76, 24, DrawCurveKey, "LINEAR", 1.0f);
    pictures.AddOnAndOff ("Late", 76, 24, DrawCurveKey, "LATE", 3.0f);
    pictures.AddOnAndOff ("Level", 156, 8, DrawLevel);
}
} // namespace

int main (int argc, char** argv)
{
    if (argc != 2)
    {
        std::cerr << "usage: draw_pictures <skins>\n";
        return 2;
    }

    try
    {
        // Has to live until the drawing is done, as the fonts need JUCE running.
        const juce::ScopedJuceInitialiser_GUI fonts;
        // A relative path counts from the working directory; an absolute one is taken as it is.
        const auto skins = juce::File::getCurrentWorkingDirectory().getChildFile (juce::String::fromUTF8 (argv[1]));
        DrawAll (PictureFolder (skins.getChildFile ("graphics")));
        // Looks only at the folder itself, not below it. An exception ends the loop, so pages
        // after the failing one stay unchanged.
        for (const auto& page : skins.findChildFiles (juce::File::findFiles, false, "*.json"))
            FillInColours (page);
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
