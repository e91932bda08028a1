/*
 * Fills the shared records from the nodes of page files and turns their words into flags, indices
 * and rectangles. Each Load deals with the version first, as that may decide which members are
 * read. Unknown words for fonts and justification go to Node::ComplainOfWord, while a doubtful
 * rectangle is only noted in the record. ApplyCase and ApplyTo later bring a loaded style to
 * strings and labels.
 */
#include "ui/widgets/Records.h"

namespace
{
// Joins the flags of all known words: "left top" gives left | top. A text without a known word
// gives 0, not the record's default of left.
int ParseJustification (const juce::String& text)
{
    using Flags = juce::Justification::Flags;
    static constexpr std::pair<const char*, Flags> names[] { { "left", Flags::left },
                                                             { "right", Flags::right },
                                                             { "horizontallyCentred", Flags::horizontallyCentred },
                                                             { "top", Flags::top },
                                                             { "bottom", Flags::bottom },
                                                             { "verticallyCentred", Flags::verticallyCentred },
                                                             { "horizontallyJustified",
                                                               Flags::horizontallyJustified } };

    juce::StringArray allowed;
    // Filled in the order of names, so that an index found in one fits the other.
    for (const auto& [name, flag] : names)
        allowed.add (name);

    int flags = 0;
    for (const auto& word : juce::StringArray::fromTokens (text, true))
    {
        // Two spaces in a row make an empty token, which is passed over without a complaint.
        if (const auto index = allowed.indexOf (word); index >= 0)
            flags |= names[index].second;
        else if (word.isNotEmpty())
            Node::ComplainOfWord ("justification", word, allowed);
    }
    return flags;
}

/** The framework reads a word as 0, and what is missing as well. */
bool IsFourNumbers (const juce::String& text)
{
    // These are the separators that Rectangle::fromString splits at, each one ending a token. So
    // "1,2,3,4" and "1 2 3 4" pass, but "1, 2, 3, 4" makes seven tokens, three of them empty, and
    // does not.
    constexpr auto separators = ",; \t\r\n";
    return text.containsOnly (juce::String ("0123456789.+-e") + separators)
           && juce::StringArray::fromTokens (text.trim(), separators, {}).size() == 4;
}
} // namespace

void BoundsData::Load (const Node& node)
{
    const auto version = node.ReadVersion (2);
    node.Read ("acceptsHWFocus", acceptsHWFocus);
    node.Read ("showWhenDataModelInvalid", showWhenDataModelInvalid);
    node.Read ("whenVisible", whenVisible);
    node.Read ("boundsType", boundsType);

    if (boundsType == BoundsType::Relative)
    {
        node.Read ("relativeBounds", relativeBounds);
    }
    else
    {
        juce::String text;
        node.Read ("bounds", text);
        bounds = juce::Rectangle<float>::fromString (text);
        // The rectangle is kept as parsed even when in doubt. An empty text raises no doubt.
        if (text.isNotEmpty() && ! IsFourNumbers (text))
            doubtfulBounds = text;
    }

    if (version != 1)
        node.Read ("additionalInvalidatingHandles", additionalInvalidatingHandles);
}

void FontData::Load (const Node& node)
{
    juce::String styleName;
    node.RequireVersion (1);
    node.Read ("name", name);
    node.Read ("style", styleName);
    node.Read ("height", height);
    style = FontsCache::GetStyleIndex (styleName);

    // An empty family name passes without a complaint; the style has no such exception.
    if (const auto names = FontsCache::GetFamilyNames(); name.isNotEmpty() && ! names.contains (name))
        Node::ComplainOfWord ("name", name, names);
    if (const auto names = FontsCache::GetStyleNames(); ! names.contains (styleName))
        Node::ComplainOfWord ("style", styleName, names);
}

void TextStyleData::Load (const Node& node)
{
    juce::String flagNames;
    node.RequireVersion (1);
    node.Read ("font", font);
    node.Read ("colour", colour);
    node.Read ("justification", flagNames);
    node.Read ("case", textCase);
    justification = ParseJustification (flagNames);
}

juce::String TextStyleData::ApplyCase (const juce::String& text) const
{
    return textCase == Case::UpperCase ? text.toUpperCase() : textCase == Case::LowerCase ? text.toLowerCase() : text;
}

// The label's text is left alone, so the case has to be applied separately through ApplyCase.
void TextStyleData::ApplyTo (juce::Label& label) const
{
    label.setFont (font.GetFont());
    label.setColour (juce::Label::textColourId, colour);
    label.setJustificationType (justification);
}

void TouchOverlayData::Action::Load (const Node& node)
{
    node.RequireVersion (1);
    node.Read ("onAction", onAction);
    node.Read ("handler", handler);
    node.Read ("handleName", handleName);
    node.Read ("additionalData", additionalData);
}

void ButtonData::Load (const Node& node)
{
    const auto version = node.ReadVersion (2);
    node.Read ("onImage", onImage);
    node.Read ("offImage", offImage);
    node.Read ("numButtonsInGroup", numButtonsInGroup);
    node.Read ("buttonId", buttonId);
    // Other versions leave the behaviour at Instant.
    if (version == 2)
        node.Read ("gestureBehaviour", gestureBehaviour);
    node.Read ("handleName", handleName);
}

void ButtonData::PreloadAssets (PageAssets& assets, const juce::File& folder) const
{
    assets.PreloadImage (onImage, folder);
    assets.PreloadImage (offImage, folder);
}
