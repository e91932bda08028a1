/*
 * Lays out and runs the small text windows that lie inside the editor. A window's size decides the
 * text area and the place of the button; the about box then sets its text into that area and
 * shortens it, so that its tick box fits underneath. Showing adds the window to a parent and
 * dismissing only takes it out again, so one object can be shown many times. The statistics choice
 * is read from the settings at each showing and written back at each click.
 */
#include "ui/editor/TextWindow.h"

#include "ui/controls/Fonts.h"

namespace
{
const juce::Colour panelColour { 0xffe6e6e6 }, headingColour { 0xff667072 }, bodyColour { 0xff000000 };
constexpr int margin = 30, buttonHeight = 30, toggleHeight = 24;

juce::Font GetHeadingFont() { return FontsCache::GetRobotoFont (FontStyle::bold, 12); }
juce::Font GetBodyFont() { return FontsCache::GetRobotoFont (FontStyle::regular, 12); }
} // namespace

SimpleTextWindow::SimpleTextWindow (int width, int height)
{
    // 65536 is more than the window's own size, and JUCE then keeps the whole of it inside the
    // parent while it is dragged.
    constexpr int wholeWindow = 0x10000;
    constrainer.setMinimumOnscreenAmounts (wholeWindow, wholeWindow, wholeWindow, wholeWindow);

    okButton.onClick = [this] { dismiss(); };
    addAndMakeVisible (okButton);
    setAlwaysOnTop (true);
    setSize (width, height);
}

void SimpleTextWindow::show (juce::Component* parent)
{
    if (parent == nullptr)
        return;

    parent->addAndMakeVisible (this);
    // JUCE calls this only when the parent changes its size, not when a child is added, so the
    // first placing has to be asked for. It also centres a window again that was dragged before it
    // was dismissed.
    parentSizeChanged();

    // JUCE expects a component to be showing before it takes the keyboard. With the focus on the
    // button, Return presses it, and Escape goes up to keyPressed().
    if (isShowing())
        okButton.grabKeyboardFocus();
}

void SimpleTextWindow::dismiss()
{
    // The window only leaves its parent and is not deleted. Without a parent nothing happens.
    if (auto* parent = getParentComponent())
        parent->removeChildComponent (this);
}

void SimpleTextWindow::paint (juce::Graphics& g)
{
    g.setColour (panelColour);
    g.fillRoundedRectangle (getLocalBounds().toFloat(), 6);
    textLayout.draw (g, textArea.toFloat());
}

void SimpleTextWindow::resized()
{
    // A new size resets the text area to its full height, while a mere move does not come here and
    // leaves a shortened one alone. The button is cut from a copy, as removeFromBottom() changes
    // its rectangle: at 310 by 320 the text area is 250 by 260, and the button covers y 260 to
    // 290.
    textArea = getLocalBounds().reduced (margin);
    okButton.setBounds (juce::Rectangle (textArea).removeFromBottom (buttonHeight));
}

/** In the middle. In an editor that is lower than the window, the button is what stays in sight. */
void SimpleTextWindow::parentSizeChanged()
{
    // Needs a parent, which is why show() adds the window first.
    const auto area = getParentComponent()->getLocalBounds();
    const auto centred = area.withSizeKeepingCentre (getWidth(), getHeight());
    // In an editor 200 high, a window of 320 with its button ending at 290 would be centred at
    // -60, but goes to 200 - 290 = -90, so that the button ends at the lower edge. In one 600 high
    // the centred 140 is the smaller number and stays.
    setBounds (centred.withY (std::min (centred.getY(), area.getBottom() - okButton.getBottom())));
}

bool SimpleTextWindow::keyPressed (const juce::KeyPress& key)
{
    // False passes the key on to the parent.
    if (key != juce::KeyPress::escapeKey)
        return false;

    dismiss();
    return true;
}

void SimpleTextWindow::Button::paintButton (juce::Graphics& g, bool over, bool down)
{
    g.setColour (juce::Colour (down ? 0xff71787c : over ? 0xff91989c : 0xffa1a8ac));
    g.fillRoundedRectangle (getLocalBounds().toFloat(), 4);
    g.setColour (bodyColour);
    g.setFont (GetHeadingFont().withHeight (14));
    g.drawText (getButtonText(), getLocalBounds(), juce::Justification::centred);
}

void AboutWindowLookAndFeel::drawTickBox (juce::Graphics& g, juce::Component& button, float x, float y, float width,
                                          float height, bool ticked, bool, bool, bool)
{
    const juce::Rectangle box (x, y, width, height);
    g.setColour (button.findColour (juce::ToggleButton::tickDisabledColourId));
    g.drawRect (box.reduced (1));

    if (ticked)
    {
        // The tick is stretched to the box without keeping its proportions: a box of 14 less 3 on
        // each side leaves 8 by 8.
        const auto tick = getTickShape (0.75f);
        g.setColour (button.findColour (juce::ToggleButton::tickColourId));
        g.fillPath (tick, tick.getTransformToScaleToFit (box.reduced (3), false));
    }
}

void AboutWindowLookAndFeel::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool over, bool down)
{
    // The outline is drawn 1 inside the box, so a box at -1 puts it flush with the left edge. In a
    // toggle 24 high the box starts at (24 - 14) / 2 = 5, and the text begins at x 17.
    constexpr int boxSize = 14;
    drawTickBox (g, button, -1, float (button.getHeight() - boxSize) / 2, boxSize, boxSize, button.getToggleState(),
                 true, over, down);

    g.setColour (bodyColour);
    g.setFont (GetBodyFont());
    g.drawFittedText (button.getButtonText(), button.getLocalBounds().withTrimmedLeft (boxSize + 3),
                      juce::Justification::centredLeft, 1);
}

AboutWindow::AboutWindow (const juce::String& standaloneVersion, const juce::String& productName,
                          const juce::String& manufacturer, const juce::String& version, Analytics::Session& session,
                          juce::PropertiesFile& userSettings)
    : SimpleTextWindow (310, 320), analytics (session), settings (userSettings)
{
    // The base constructor has set the size by now, so the text area has the width that the lines
    // are wrapped to. Cutting its height to that of the finished text gives the tick box its place
    // right below.
    auto text = CreateString (standaloneVersion, productName, manufacturer, version);
    text.append ("Collect usage statistics", GetHeadingFont(), headingColour);
    textLayout.createLayout (text, float (textArea.getWidth()));
    textArea.setHeight (juce::roundToInt (textLayout.getHeight()));

    // The look is declared before the toggle and so outlives it, as JUCE demands of a look that is
    // in use.
    allowStatistics.setLookAndFeel (&look);
    allowStatistics.setColour (juce::ToggleButton::tickColourId, bodyColour);
    allowStatistics.setColour (juce::ToggleButton::tickDisabledColourId, headingColour);
    allowStatistics.setBounds (textArea.withY (textArea.getBottom()).withHeight (toggleHeight));
    allowStatistics.onClick = [this] { StoreChoice(); };
    addAndMakeVisible (allowStatistics);
}

juce::AttributedString AboutWindow::CreateString (const juce::String& standaloneVersion,
                                                  const juce::String& productName, const juce::String& manufacturer,
                                                  const juce::String& version)
{
    juce::AttributedString text;
    text.setWordWrap (juce::AttributedString::byWord);
    text.setJustification (juce::Justification::topLeft);
    text.setLineSpacing (2.4f);

    // The blank line after each body parts the sections, and also parts the last one from the
    // heading that the constructor appends.
    const auto addSection = [&] (const juce::String& heading, const juce::String& body)
    {
        text.append (heading + "\n", GetHeadingFont(), headingColour);
        text.append (body + "\n\n", GetBodyFont(), bodyColour);
    };

    addSection ("Plugin", productName + "\n" + manufacturer + "\nVersion " + version);
    if (standaloneVersion.isNotEmpty())
        addSection ("Standalone version", standaloneVersion);
    addSection ("Copyright", juce::String::charToString (0xa9) + " " + manufacturer + ".\nAll rights reserved.");
    return text;
}

void AboutWindow::show (juce::Component* parent)
{
    // Read again at each showing, as the setting may have changed since the last one. Setting the
    // toggle without a notification keeps StoreChoice() from running as if the user had clicked.
    Analytics::LoadEnabledSetting (analytics, settings);
    allowStatistics.setToggleState (analytics.enabled.Get(), juce::dontSendNotification);
    SimpleTextWindow::show (parent);
}

// Runs after the click has flipped the toggle, so the toggle already holds the new choice.
void AboutWindow::StoreChoice()
{
    // The refusal is the last thing that is counted.
    if (! allowStatistics.getToggleState())
        analytics.Track ("analytics.opted_out");

    analytics.enabled.Set (allowStatistics.getToggleState());
    Analytics::StoreEnabledSetting (analytics, settings);
}
