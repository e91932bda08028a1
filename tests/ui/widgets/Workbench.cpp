/*
 * Builds a table of JSON widget records once, when the program starts, and hands them to tests by
 * type name. The records are parsed from a literal, then completed with the keys that several
 * types share and with the envelope's handle names, which come from the widget code's own list.
 * GetRecord copies out of the finished table and GetTypes lists its keys, so tests can change what
 * they get without touching each other. GiveNumericInput works apart from the table: it puts a
 * small implementation of the numeric display interface behind the element p.
 */
#include "ui/widgets/Workbench.h"

#include "ui/touch/envelope/EnvelopeTypes.h"

namespace
{
// The order of the steps matters: the handle keys must be in "Envelope" before it is copied, and
// all copies must exist before the shared values are filled in.
Json MakeRecords()
{
    // A 0 under "textStyle" or "actions" just marks that the record has that key. The loop at the
    // end puts the shared object in its place, so a new record needs no more than the 0.
    auto records = Json::parse (R"({
    "GuiButton": { "version": 2, "onImage": "green.png", "offImage": "red.png", "numButtonsInGroup": 1, "buttonId": 1,
                   "gestureBehaviour": "Instant", "handleName": "P" },
    "GuiComboBox": { "version": 1, "textStyle": 0, "style": "outlined", "backgroundColour": "ff202020", "gap": 2,
                     "handleName": "P" },
    "Decorator": { "version": 2, "handleName": "P", "type": "Down Arrow", "foregroundColour": "ffffffff",
                   "backgroundColour": "ff808080" },
    "EditNumberSlider": { "version": 2, "textStyle": 0, "editable": true, "handleName": "P" },
    "HaloDisplay": { "version": 1, "lineWidth": 4, "lineColour": "ff0000ff", "clipColour": "ffff0000",
                     "style": "Circular", "arcMin": -0.67, "arcMax": 0.67, "handleName": "P" },
    "Image": { "version": 2, "imageType": "FilmStrip", "colour": "0", "image": "strip.png", "numFrames": 3,
               "animated": true, "handleName": "P" },
    "Indicator": { "version": 1, "onImage": "green.png", "offImage": "red.png", "numIndicatorsInGroup": 1,
                   "indicatorId": 1, "handleName": "P" },
    "GuiKnob": { "version": 3, "filmStrip": "strip.png", "sliderStyle": "Vertical", "numFrames": 3,
                 "showsTooltip": false, "handleName": "P", "sensitivityScale": 1 },
    "Meter": { "version": 3, "direction": "Up", "invert": false, "inactiveImage": "", "peakImage": "bar.png",
               "rmsImage": "", "peakHandle": "P", "rmsHandle": "RMS", "peakHoldHandle": "Hold", "peakHoldSize": 0,
               "peakHoldColour": "ffff0000" },
    "Path": { "version": 1, "handleName": "P", "path": "m 0 0 l 80 80", "drawPath": true, "colour": "ffffffff",
              "opacity": 1 },
    "Plotter": { "version": 2, "dataHandle": "P", "dataMin": 0, "dataMax": 1, "backgroundColour": "0",
                 "lineColourStart": "ff0000ff", "lineColourEnd": "ff0000ff", "horizLineGradient": true, "lineWidth": 2,
                 "fillColourStart": "0", "fillColourEnd": "0", "horizFillGradient": true, "fillZero": 0,
                 "drawHistory": true, "historyTime": 10, "historySkipFrames": 5 },
    "XYPad": { "version": 1, "image": "red.png", "xPositionHandle": "X", "yPositionHandle": "Y" },
    "ComboBox": { "version": 1, "textStyle": 0, "handleName": "P" },
    "Envelope": { "version": 1, "envelopeType": "ADSR", "envelopeStyle": "WithoutHeader", "envelopeName": "Amp",
                  "backgroundColour": "ff101010", "scaleColour": "ff404040", "lineColour": "ffff0000",
                  "fillColour": "0", "highlightColour": "0", "lineWidth": 3, "handleWidth": 20, "handleHeight": 10,
                  "handleShape": "Circle", "handleLineWidth": 1, "handleLineColour": "ffffffff",
                  "handleFillColour": "ffffffff", "handleTextColour": "ff000000", "handleLineWidthOnPressed": 1,
                  "handleLineColourOnPressed": "ffffffff", "handleFillColourOnPressed": "ffffffff",
                  "handleTextColourOnPressed": "ff000000", "handleArrowLineColourOnPressed": "ffffffff",
                  "handleArrowFillColourOnPressed": "ffffffff", "forceCurveShape": 0.5 },
    "Focus": { "version": 1, "backgroundColour": "ff0000ff", "outlineColour": "ffff0000", "backgroundInset": 4,
               "outlineThickness": 1 },
    "Knob": { "version": 5, "knobType": "FilmStrip", "filmStrip": "strip.png", "numFrames": 3, "invert": false,
              "dragOrientation": "Vertical", "handleName": "P", "textStyle": 0, "backgroundImage": "bar.png",
              "foregroundImage": "red.png", "imageScale": 1, "polarity": "BiPolar" },
    "KnobOverlay": { "version": 2, "actions": 0, "overlayType": "Knob With Header", "scaleType": "Linear",
                     "polarityType": "Unipolar", "showMinusSign": true, "handleName": "P" },
    "Label": { "version": 1, "textStyle": 0, "type": "Text", "text": "Fixed", "handleName": "P" },
    "MenuOverlay": { "version": 1, "actions": 0, "withNumbers": false, "handleName": "P" },
    "NumericOverlay": { "version": 1, "actions": 0, "handleName": "P" },
    "Separator": { "version": 1, "colour": "ffffffff", "separatorType": 1 },
    "Slider": { "version": 4, "handleName": "P", "sliderType": "ColourBar", "direction": "Horizontal",
                "backgroundColour": "ff0000ff", "outlineColour": "ff0000ff", "valueColour": "ff00ff00",
                "isBipolar": false, "thumbImage": "red.png", "thumbTrackVisible": true, "revealedImage": "",
                "revealType": "Normal" },
    "TextEditOverlay": { "version": 1, "actions": 0, "handleName": "P" } })");

    // Assigning JSON copies it, so each record gets its own style and its own list of two actions.
    const auto shared = Json::parse (R"({
    "textStyle": { "version": 1, "font": { "version": 1, "name": "Roboto", "style": "Bold", "height": 20 },
                   "colour": "ffffffff", "justification": "horizontallyCentred verticallyCentred", "case": "Upper Case" },
    "actions": [ { "version": 1, "onAction": "Focus Lost", "handler": "close", "handleName": "", "additionalData": "" },
                 { "version": 1, "onAction": "Other", "handler": "never", "handleName": "", "additionalData": "" } ] })");

    // Taking the keys from envelopeMembers keeps the record in step with the widget: a member with
    // key "x" and element "y" gives "xHandle": "y". The std::string makes the plus join text even
    // where the key is a plain character pointer.
    for (const auto& member : envelopeMembers)
        records["Envelope"][member.key + std::string ("Handle")] = member.element;
    // A copy, handles included. Keys added to "Envelope" after this line would be missing here.
    records["EnvelopeOverlay"] = records["Envelope"];
    // Another 0 that the loop below replaces.
    records["EnvelopeOverlay"]["actions"] = 0;
    // The same keys serve under both type names.
    records["Button"] = records["GuiButton"];

    // Looks at the top level of each record and replaces what is there already. "Focus", which has
    // neither key, stays as it was parsed.
    for (auto& record : records)
        for (const auto& [key, value] : shared.items())
            if (record.contains (key))
                record[key] = value;
    return records;
}

// Filled during static initialisation. The initialiser of a static object in another source file
// must not ask for records, because the order between files is not fixed.
const auto records = MakeRecords();

// The two steps are fixed at 10 and 1; range, decimals and unit are what GiveNumericInput was
// told.
struct NumericInput : ElementInterface::NumericInputDisplayDataInterface
{
    double GetMinimum() override { return range.min; }
    double GetMaximum() override { return range.max; }
    double GetCoarseStep() override { return 10; }
    double GetFineStep() override { return 1; }
    int GetNumDecimals() override { return decimals; }
    juce::String GetUnit() override { return unit; }
    // JUCE reads the number at the start of the text and ignores what follows, so "12.5 dB" gives
    // 12.5, and text without a number gives 0. The result is not held to the range.
    double GetValueForText (const juce::String& text) override { return text.getDoubleValue(); }

    ElementRange range;
    int decimals = 0;
    juce::String unit;
};
} // namespace

// Returns a copy, and at throws for a type that has no record, so a misspelt name fails the test
// at once.
Json Workbench::GetRecord (const std::string& type) { return records.at (type); }

// The JSON library keeps object keys sorted, so the order is alphabetical and not that of the
// literal: "Button" comes first although it is added last.
std::vector<std::string> Workbench::GetTypes()
{
    std::vector<std::string> types;
    for (const auto& entry : records.items())
        types.push_back (entry.key());
    return types;
}

// Each call makes a new object with all four values instead of altering the one set before.
void Workbench::GiveNumericInput (double minimum, double maximum, int decimals, const juce::String& unit)
{
    const auto input = std::make_shared<NumericInput>();
    input->range = { minimum, maximum };
    input->decimals = decimals;
    input->unit = unit;
    p.numericInput = input;
}
