/*
 * Converts a page in the old XML format into the JSON document that newer pages consist of, so
 * that the same loader can read both. Each tab becomes an outer definition, in which every panel
 * is placed as a component with an inner definition of its own, and that one holds the panel's
 * controls. The converter walks through all panels in its constructor and gathers definitions,
 * tabs and value texts in its fields; GetDocument then puts them together. Sizes that the XML does
 * not state are measured from the pictures.
 */
#include "ui/pages/LegacyPage.h"

#include "ui/controls/Colours.h"
#include "ui/controls/NumberLabel.h"
#include "ui/pages/ComponentFactory.h"
#include "ui/widgets/PictureFiles.h"
#include "wrapper/Complaint.h"
#include "wrapper/UntrustedXml.h"

#include <nlohmann/json.hpp>

namespace
{
using Json = nlohmann::json;
using Xml = juce::XmlElement;
using Area = juce::Rectangle<float>;

// Exceeding these has different effects: a panel or a control with too high a number is left out,
// while a sub-number is moved into its range.
constexpr int mostTags = 20000, mostPanels = 32, mostSubPanels = 4, highestParameter = 4096;

// A missing child and an empty one both give an empty text.
std::string GetText (const Xml& element, const char* child)
{
    return element.getChildElementAllSubText (child, {}).toStdString();
}

// Gives 0 for a missing child or one that is no number, so callers cannot tell these from a stated
// 0.
int GetNumber (const Xml& element, const char* child) { return juce::String (GetText (element, child)).getIntValue(); }

std::string GetColour (const Xml& element, const char* child)
{
    const auto text = GetText (element, child);
    return text.empty() ? GetColour (ZunColours::LegacyPageDefault).toString().toStdString() : text;
}

// Vertical words win where both are given with "centred": "top left centred" becomes "top
// horizontallyCentred". "left centred" becomes "verticallyCentred left", and "centred" alone
// centres both ways.
std::string GetJustification (const juce::String& keywords)
{
    const auto has = [&] (const char* keyword) { return keywords.contains (keyword); };
    const std::string vertical = has ("top") ? "top" : has ("bottom") ? "bottom" : "";
    const std::string horizontal = has ("left") ? "left" : has ("right") ? "right" : "";

    if (! has ("centred"))
        return vertical.empty() && horizontal.empty() ? "left verticallyCentred" : vertical + " " + horizontal;
    if (! vertical.empty())
        return vertical + " horizontallyCentred";
    return "verticallyCentred " + (horizontal.empty() ? "horizontallyCentred" : horizontal);
}

// An unknown style falls back to "SemiBold", and a size that is missing or 0 to the default of the
// control.
Json MakeTextStyle (const Xml& control, float defaultHeight)
{
    const juce::StringArray styles { "Bold",    "BoldItalic", "Italic",         "Light", "LightItalic",
                                     "Regular", "SemiBold",   "SemiBoldItalic", "Thin",  "ThinItalic" };
    const auto style = GetText (control, "TextStyle");
    const auto size = GetNumber (control, "TextSize");
    const Json font { { "version", 1 },
                      { "name", "Roboto" },
                      { "style", styles.contains (juce::String (style)) ? style : "SemiBold" },
                      { "height", size != 0 ? float (size) : defaultHeight } };

    return { { "version", 1 },
             { "font", font },
             { "colour", GetColour (control, "TextColor") },
             { "justification", GetJustification (GetText (control, "TextJustify")) },
             { "case", "Original" } };
}

// The type is either that of a widget or the name of a definition, which is how a tab refers to
// its panels. As version 1 is written, "map" has to stand beside "bounds" and not in a node of its
// own.
Json MakeChild (const juce::String& name, const juce::String& type, Json data, Area area)
{
    data["version"] = 1;
    const Json component {
        { "version", 1 }, { "name", name.toStdString() }, { "type", type.toStdString() }, { "data", data }
    };
    const Json bounds { { "version", 1 },
                        { "acceptsHWFocus", "Yes" },
                        { "showWhenDataModelInvalid", "Show" },
                        { "whenVisible", "Always" },
                        { "boundsType", "Absolute" },
                        { "bounds", area.toString().toStdString() } };

    return { { "version", 1 }, { "componentData", component }, { "map", Json::array() }, { "bounds", bounds } };
}

// "componentsData" starts as an empty array, to which AddPanel and the controls append.
Json MakeDefinition (const std::string& colour, const std::string& focussedImage, const std::string& unfocussedImage)
{
    const auto background = [&] (const std::string& image) -> Json {
        return { { "version", 1 }, { "colour", colour }, { "image", image } };
    };
    const Json backgrounds { { "version", 1 },
                             { "focussed", background (focussedImage) },
                             { "unfocussed", background (unfocussedImage) } };

    return { { "version", 1 },
             { "actions", Json::array() },
             { "backgroundData", backgrounds },
             { "ignoreMousePresses", false },
             { "componentsData", Json::array() } };
}

// Writes the list of "key" and "value" pairs that definitions are read from, sorted by key. An
// empty map gives an empty array, not null.
Json MakeEntries (const std::map<juce::String, Json>& map)
{
    auto entries = Json::array();
    for (const auto& [key, value] : map)
        entries.push_back ({ { "key", key.toStdString() }, { "value", value } });
    return entries;
}

class Converter
{
public:
    Converter (const Xml& panels, const juce::File& pageFile)
        : page (pageFile), backgroundColour (GetColour (panels, "BackgroundColor"))
    {
        for (const auto* panel : panels.getChildWithTagNameIterator ("Panel"))
            AddPanel (*panel);
    }

    Json GetDocument()
    {
        // Only now is the height of the tallest tab known, and all tabs get it: if the lowest
        // panels end at 400 and 600, both tabs are 600 high.
        for (auto& tab : tabs)
            tab["initialSize"] = Area (tab["width"].get<float>(), pageHeight).toString().toStdString();

        const Json block { { "version", 2 },
                           { "importFiles", Json::array() },
                           { "localComponentDefinitions", MakeEntries (definitions) } };
        const Json page { { "version", 1 },
                          { "componentDefinitions", block },
                          { "replacementStrings", MakeEntries (valueTexts) },
                          { "info", { { "version", 1 }, { "type", "CompleteDescription" } } },
                          { "tabs", tabs } };
        return { { "pageData", page } };
    }

private:
    /** What all kinds of control have. */
    struct Control
    {
        const Xml& xml;
        Json& siblings;
        std::string handleName;
        // Has to stay below "xml", from which it is initialised. AddControls fills in just the
        // three fields above.
        juce::Point<float> position { float (GetNumber (xml, "XPos")), float (GetNumber (xml, "YPos")) };

        Area GetStatedArea() const
        {
            return Area (float (GetNumber (xml, "Width")), float (GetNumber (xml, "Height"))) + position;
        }

        void Add (const char* type, Json data, Area area) const
        {
            data["handleName"] = handleName;
            siblings.push_back (MakeChild (xml.getStringAttribute ("name"), type, std::move (data), area));
        }
    };

    /** Empty when the picture does not load. */
    juce::Rectangle<int> Measure (const Xml& element, const char* child)
    {
        // The entry is made before the picture is loaded, so a failure is remembered too: it is
        // complained of once, however many controls name the picture. An empty name gives an empty
        // size without a complaint.
        const auto [entry, isNew] = pictureSizes.try_emplace (GetText (element, child));
        auto& [name, size] = *entry;
        if (! isNew || name.isEmpty())
            return size;

        if (const auto file = FindPicture (name, page.getParentDirectory()))
            size = DecodePicture (*file).getBounds();
        if (size.isEmpty())
            Complain (page.getFullPathName().quoted() + ": <" + element.getTagName() + "> <" + child + ">: the picture "
                      + name.quoted() + " cannot be read");
        return size;
    }

    /** Panels with the same "XOffset" stand above each other in one tab. */
    void AddPanel (const Xml& panel)
    {
        const auto number = panel.getIntAttribute ("number");
        const auto subNumber = juce::jlimit (0, mostSubPanels, panel.getIntAttribute ("subnumber", 1));
        // The panel is as large as its background and starts at x = 0, as "XOffset" only chooses
        // the tab.
        const auto area = Measure (panel, "Background").toFloat().withY (float (GetNumber (panel, "YOffset")));
        // A missing "number" reads as 0, so such a panel is left out as well. It does not add to
        // the height of the page.
        if (number < 1 || number > mostPanels || area.isEmpty())
            return;

        auto name = panel.getStringAttribute ("name");
        if (name.isEmpty())
            name << "Panel " << number << "," << subNumber;

        // The first panel at an offset gives the tab its name, its keys and its width; later ones
        // are only added to it. The definition may get stars behind its name, but "tabName" stays
        // as it was written.
        const auto [column, isNew] = columns.emplace (GetNumber (panel, "XOffset"), MakeUnusedName (name, definitions));
        if (isNew)
        {
            definitions[column->second] = MakeDefinition (backgroundColour, {}, {});
            tabs.push_back ({ { "version", 2 },
                              { "tabName", name.toStdString() },
                              { "fnKeyIndex", number - 1 },
                              { "fnKeySubIndex", subNumber - 1 },
                              { "morrelBoundsData", Json::array() },
                              { "componentName", column->second.toStdString() },
                              { "width", area.getWidth() } });
        }
        pageHeight = std::max (pageHeight, area.getBottom());

        // Chosen after the outer definition has been entered, so the two cannot collide. If two
        // panels named "A" share a tab, the outer definition is "A" and the inner ones are "A
        // (inner)" and "A (inner)*".
        const auto innerName = MakeUnusedName (name + " (inner)", definitions);
        definitions[column->second]["componentsData"].push_back (
            MakeChild (name, innerName, { { "handleName", "Invalid" } }, area));

        // Entries of a std::map stay where they are, so this reference remains valid while the
        // controls are added.
        auto& inner = definitions[innerName];
        inner = MakeDefinition (backgroundColour, GetText (panel, "BackgroundSelected"), GetText (panel, "Background"));
        AddControls (panel, inner["componentsData"]);
    }

    void AddControls (const Xml& panel, Json& children)
    {
        const std::pair<const char*, void (Converter::*) (const Control&)> kinds[] {
            { "Knob", &Converter::AddKnob },
            { "Button", &Converter::AddButton },
            { "RadioGroup", &Converter::AddRadioGroup },
            { "ComboBox", &Converter::AddComboBox },
            { "Slider", &Converter::AddSlider }
        };

        // The children are ordered by kind first, and within a kind as in the XML. A control
        // without "Parameter" counts as parameter 0, which is allowed; a negative one is left out.
        for (const auto& [tag, add] : kinds)
            for (const auto* control : panel.getChildWithTagNameIterator (tag))
                if (const auto parameter = GetNumber (*control, "Parameter");
                    juce::isPositiveAndNotGreaterThan (parameter, highestParameter))
                    (this->*add) ({ *control, children, "Parameter " + std::to_string (parameter) });
    }

    /** A knob's position is its centre. */
    void AddKnob (const Control& knob)
    {
        const auto numFrames = GetNumber (knob.xml, "NumFrames");
        const auto strip = Measure (knob.xml, "Image");
        // Also keeps the division below from dividing by zero.
        if (numFrames == 0 || strip.isEmpty())
            return;

        // The frames stand below each other in the strip. A strip of 64 x 640 with 10 frames gives
        // a frame of 64 x 64; with the knob at 100, 50 its area starts at 68, 18.
        const auto frame = strip.withHeight (std::max (0, strip.getHeight() / numFrames));
        knob.Add ("GuiKnob",
                  { { "filmStrip", GetText (knob.xml, "Image") },
                    { "numFrames", numFrames },
                    { "showsTooltip", GetText (knob.xml, "Tooltip") != "False" } },
                  (frame - frame.getCentre()).toFloat() + knob.position);
    }

    // A lone button is a group of one with the id 1, whereas the ids in a radio group start from
    // 0.
    void AddButton (const Control& button) { AddGroupMember (button, 1, 1, 0); }

    void AddRadioGroup (const Control& group)
    {
        const auto numItems = std::max (0, GetNumber (group.xml, "NumItems"));
        // Counts the buttons of the whole page, before any are made. After 9990 of them, 10 more
        // are accepted and 11 end the conversion. Subtracting avoids the overflow that adding a
        // huge "NumItems" could cause.
        if (numItems > ComponentFactory::mostComponents - numRadioButtons)
            throw std::runtime_error ("\"NumItems\": too many buttons");

        numRadioButtons += numItems;
        // The buttons stand below each other: with a distance of 20 they are moved down by 0, 20
        // and 40.
        for (int id = 0; id < numItems; ++id)
            AddGroupMember (group, numItems, id, float (id) * float (GetNumber (group.xml, "ItemDistance")));
    }

    void AddGroupMember (const Control& button, int numButtons, int id, float offsetY)
    {
        const auto size = Measure (button.xml, "ImageSelected");
        // Both pictures have to load, though the area comes from the selected one alone.
        if (size.isEmpty() || Measure (button.xml, "Image").isEmpty())
            return;

        button.Add ("GuiButton",
                    { { "onImage", GetText (button.xml, "ImageSelected") },
                      { "offImage", GetText (button.xml, "Image") },
                      { "numButtonsInGroup", numButtons },
                      { "buttonId", id } },
                    size.toFloat() + button.position.translated (0, offsetY));
    }

    void AddComboBox (const Control& box)
    {
        constexpr float defaultTextHeight = 12;
        box.Add ("GuiComboBox",
                 { { "textStyle", MakeTextStyle (box.xml, defaultTextHeight) },
                   { "style", "outlined" },
                   { "backgroundColour", "00000000" },
                   { "gap", 0 } },
                 box.GetStatedArea());

        // Such a box gets no entry among the value texts, not even an empty one.
        if (box.xml.getChildByName ("Dynamic") != nullptr)
            return;

        // The texts belong to the parameter, not to the box: a second box for the same parameter
        // replaces those of the first. Empty items are skipped, so the ones after them move up.
        auto& texts = valueTexts[box.handleName] = Json::array();
        for (const auto* item : box.xml.getChildWithTagNameIterator ("Item"))
            if (const auto text = item->getAllSubText(); text.isNotEmpty())
                texts.push_back (text.toStdString());
    }

    void AddSlider (const Control& slider)
    {
        // Asks a temporary slider, so that a text without a size is as high as the widget's own
        // default.
        const auto defaultTextHeight = EditNumberSlider ({}).getFont().getHeight();
        slider.Add ("EditNumberSlider", { { "textStyle", MakeTextStyle (slider.xml, defaultTextHeight) } },
                    slider.GetStatedArea());
    }

    const juce::File page;
    const std::string backgroundColour;
    std::map<juce::String, juce::Rectangle<int>> pictureSizes;
    // From the "XOffset" of a tab to the name of its outer definition.
    std::map<int, juce::String> columns;
    std::map<juce::String, Json> definitions, valueTexts;
    Json tabs = Json::array();
    float pageHeight = 0;
    // Never more than mostComponents, which keeps the limit in AddRadioGroup from going below
    // zero.
    int numRadioButtons = 0;
};
} // namespace

nlohmann::json ConvertLegacyPage (const std::string& xml, const juce::File& pageFile)
{
    const auto root = ParseUntrustedXml (juce::String::createStringFromData (xml.data(), int (xml.size())), mostTags);
    // Points into the tree that "root" owns, which therefore has to live until the conversion is
    // done. Text that is no XML and XML without "Panels" directly below its root end in the same
    // error.
    const auto* panels = root != nullptr ? root->getChildByName ("Panels") : nullptr;
    if (panels == nullptr)
        throw std::runtime_error ("XML file is invalid");

    return Converter (*panels, pageFile).GetDocument();
}
