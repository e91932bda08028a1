#include "ui/touch/RadioButton.h"

namespace
{
constexpr float headerShare = 0.309f; // of a button's height
constexpr int margin = 3;             // between the buttons and the bracket lines
} // namespace

TouchRadioButtonBase::TouchRadioButtonBase (int numColumns, RadioHeaderStyle style, const juce::String& headerText,
                                            juce::Colour lineColour)
    : TouchButtonContainerComponent (this, true), headerLabel ("headerLabel", headerText), columns (numColumns),
      headerStyle (style), colour (lineColour)
{
    setWantsKeyboardFocus (true);
    setInterceptsMouseClicks (false, true);
    if (! HasHeader())
        return;

    headerLabel.setColour (juce::Label::textColourId, TouchColours::HeaderText);
    headerLabel.setJustificationType (juce::Justification::centred);
    headerLabel.setBorderSize ({});
    headerLabel.setInterceptsMouseClicks (false, false);
    addAndMakeVisible (headerLabel);
}

std::unique_ptr<TouchDrawableToggleButton> TouchRadioButtonBase::MakeTextButton (const juce::String& text,
                                                                                 std::function<void (bool)> onToggled)
{
    const auto makeFace = [&] (juce::Colour background, juce::Colour foreground)
    {
        return std::make_unique<TouchTextImageComponent> (text, BackgroundShape::rounded, background, foreground,
                                                          FontStyle::semiBold, 20.0f, juce::Justification::centred);
    };
    return std::make_unique<Button> (
        text, makeFace ({}, TouchColours::ButtonText),
        makeFace (TouchColours::ButtonDownFill, juce::Colour (TouchColours::Palette::Coal)), std::move (onToggled),
        true);
}

TouchDrawableToggleButton* TouchRadioButtonBase::Add (std::unique_ptr<Button> button, int position)
{
    const auto isNewPosition =
        std::none_of (buttons.begin(), buttons.end(), [=] (const Entry& entry) { return entry.position == position; });
    positionCount += isNewPosition ? 1 : 0;

    button->SetPartOfGroup (true);
    button->disabledAlpha = 1; // the group dims as a whole
    button->addMouseListener (this, false);
    button->setVisible (isNewPosition);
    addChildComponent (*button);
    buttons.push_back ({ std::move (button), position });
    ShowChoice();
    resized();
    return buttons.back().button.get();
}

void TouchRadioButtonBase::ShowChoice()
{
    for (const auto& entry : buttons)
    {
        entry.button->SetDown (false);
        entry.button->SetValue (entry.button.get() == GetChosenButton(), Notification::None);
    }
}

TouchTarget* TouchRadioButtonBase::FindFirstTarget (int (juce::Component::*coordinate)() const) const
{
    TouchTarget* first = nullptr;
    for (const auto& entry : buttons)
        if (auto* target = entry.button->GetTouchTarget())
            if (first == nullptr || (target->*coordinate)() <= (first->*coordinate)())
                first = target;
    return first;
}

void TouchRadioButtonBase::mouseDown (const juce::MouseEvent& event)
{
    SetPressedButton (GetChosenButton());
    TouchButtonContainerComponent::mouseDown (event);
    grabKeyboardFocus();
}

void TouchRadioButtonBase::setVisible (bool visible)
{
    // The touch targets lie outside the group, and follow their buttons alone.
    for (const auto& entry : buttons)
        entry.button->setVisible (visible);
    juce::Component::setVisible (visible);
}

void TouchRadioButtonBase::resized()
{
    if (buttons.empty())
        return;

    const auto across = columns > 0 ? columns : positionCount, down = (positionCount + across - 1) / across;
    const auto header = HasHeader() ? headerShare : 0.0f;
    const auto cellWidth = float (getWidth() - 2 * margin) / float (across);
    const auto cellHeight = float (getHeight() - 2 * margin) / (float (down) + header);

    for (const auto& [button, position] : buttons)
    {
        const juce::Rectangle cell (float (position % across) * cellWidth,
                                    (float (position / across) + header) * cellHeight, cellWidth, cellHeight);
        button->setBounds (cell.translated (margin, margin).toNearestIntEdges());
    }

    // No larger than the room above the top line.
    headerLabel.setBounds (0, 0, getWidth(), int (header * float (buttons.front().button->getHeight())));
    headerLabel.setFont (FontsCache::GetDefaultFont (FontStyle::semiBold,
                                                     juce::jlimit (1.0f, 30.420061f, float (headerLabel.getHeight()))));
}

void TouchRadioButtonBase::paint (juce::Graphics& g)
{
    if (buttons.empty() || (headerStyle != RadioHeaderStyle::Lines && headerStyle != RadioHeaderStyle::HeaderAndLines))
        return;

    const auto drawBracket = [&] (float y, int side)
    {
        constexpr auto radius = TouchLookAndFeel::corner;
        TouchLookAndFeel::GetFor (*this).StrokeRoundedEdge (g, colour, { 0, y }, { float (getWidth()), y }, 1, radius,
                                                            radius, side, RoundedEnds::both);
    };
    drawBracket (float (headerLabel.getHeight()) + 0.5f, EdgeSide::down);
    drawBracket (float (getHeight()) - 0.5f, EdgeSide::up);
}
