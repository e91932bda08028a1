#include "ui/touch/envelope/EnvelopeOverlay.h"

#include "datamodel/Bindings.h"

namespace
{
using Type = EnvelopeType;
using Member = EnvelopeMember;
using Handle = EnvelopeHandleRole;

constexpr int rowMaximum = 127;

struct RowKind
{
    Member::Index member;
    Handle::Index focusedBy;
    const char* label;
    const char* labelWithTwoDecays = label;
};

// From left to right.
constexpr RowKind rowKinds[] {
    { Member::delay, Handle::delay, "DELAY" },
    { Member::attack, Handle::attack, "ATTACK" },
    { Member::attackShape, Handle::attackShape, "A SHAPE", "A CURVE" },
    { Member::hold, Handle::hold, "HOLD" },
    { Member::decay1, Handle::decay1, "DECAY 1" },
    { Member::decay1Shape, Handle::none, "D1 SHAPE", "D1 CURVE" },
    { Member::level1, Handle::none, "LEVEL 1" },
    { Member::decay, Handle::decay, "DECAY", "DECAY 2" },
    { Member::decayShape, Handle::decayShape, "D SHAPE", "D2 CURVE" },
    { Member::sustain, Handle::sustain, "SUSTAIN" },
    { Member::fade, Handle::fade, "FADE" },
    { Member::release, Handle::release, "RELEASE" },
    { Member::releaseShape, Handle::releaseShape, "R SHAPE", "R CURVE" },
    { Member::pitchLevel1, Handle::pitchLevel1, "LEVEL 1" },
    { Member::pitchDelay, Handle::none, "DELAY" },
    { Member::pitchLevel2, Handle::pitchDelay, "LEVEL 2" },
    { Member::pitchAttack, Handle::none, "ATTACK" },
    { Member::pitchLevel3, Handle::pitchAttack, "LEVEL 3" },
    { Member::pitchDecay, Handle::none, "DECAY" },
    { Member::pitchSustain, Handle::pitchDecay, "SUSTAIN" },
    { Member::pitchRelease, Handle::none, "RELEASE" },
    { Member::pitchLevel5, Handle::pitchRelease, "LEVEL 5" },
};

/** The rows of a type stand either on a grid of pixels or at thousandths of the width. */
struct RowLayout
{
    int widthPerMille;
    int left, gap;
    std::vector<int> placesPerMille {};
};

RowLayout GetRowLayout (Type type, int width)
{
    switch (type)
    {
        case Type::AHDS: return { 86, 220, 40 };
        case Type::AHDSR:
        case Type::ADSR: return { 86, 50, 40 };
        case Type::Pitch: return { 62, width * 62 / 1000 + 40, 40 };
        case Type::DADDSR: return { 55, 30, 40 };
        case Type::DAHDSR: return { 86, 20, 30 };
        case Type::DADSR: return { 86, 0, 0, { 50, 184, 720, 318, 814, 452, 586, 907 } };
        case Type::Pumper: return { 86, 0, 0, { 184, 318, 586, 720 } };
        default: return { 86, 0, 0, { 184, 318, 452, 586, 720 } };
    }
}

void GiveTarget (TouchDrawableButtonBase* button, TouchTarget& target, juce::MouseListener& group)
{
    button->SetTouchTarget (&target);
    target.addMouseListener (&group, false);
}
} // namespace

TouchEnvelopeOverlay::Row::Row (OverlaySupport& support, EnvelopeMember::Index index, const char* label)
    : member (index),
      editor (support, 0, rowMaximum, label, NumericHeaderPosition::above, NumericSnap::none, NumericFormat::number)
{
    editor.titleLabel.setJustificationType (juce::Justification::centred);
    editor.valueLabel.setJustificationType (juce::Justification::centred);
    editor.SetTouchTarget (&target);
}

TouchEnvelopeOverlay::Titlebar::Titlebar (const juce::String& text)
    : TouchOverlayTitlebar (text), typeSelector (0, RadioHeaderStyle::Lines, {}, juce::Colours::white)
{
    addAndMakeVisible (adTarget);
    addAndMakeVisible (ahdsTarget);
    addAndMakeVisible (typeSelector);
    GiveTarget (typeSelector.AddTextButton ("AD", Type::AD, 0), adTarget, typeSelector);
    GiveTarget (typeSelector.AddTextButton ("AHDS", Type::AHDS, 1), ahdsTarget, typeSelector);
}

void TouchEnvelopeOverlay::Titlebar::LayoutTitle()
{
    const auto width = getWidth() * 157 / 1000, height = getHeight() / 2;
    typeSelector.setBounds (getWidth() * 73 / 100, (getHeight() - height) / 2, width, height);
    adTarget.setBounds (typeSelector.getX() - width / 2, 0, width, getHeight());
    ahdsTarget.setBounds (adTarget.getBounds().translated (width, 0));
}

TouchEnvelopeOverlay::TouchEnvelopeOverlay (OverlaySupport& support, const juce::String& name, EnvelopeType type,
                                            float valueStep)
    : TouchOverlay (name), envelope (type, TouchEnvelope::Style::WithoutHeader, name, valueStep, 32),
      decayFromSelector (0, RadioHeaderStyle::HeaderAndLines, "DECAY FROM", TouchColours::EnvelopeOverlayColour1),
      titlebar (name)
{
    envelope.backgroundColour = {};
    envelope.scaleColour = juce::Colour (192, 192, 192);
    envelope.fineScale = true;
    AddContent (&envelope);
    AddRows (support);

    AddContent (&startTarget);
    AddContent (&endTarget);
    AddContent (&decayFromSelector);
    GiveTarget (decayFromSelector.AddTextButton ("Start", false, 0), startTarget, decayFromSelector);
    GiveTarget (decayFromSelector.AddTextButton ("End", true, 1), endTarget, decayFromSelector);
    LinkControl (envelope.decayFromEnd, decayFromSelector);

    Follow (typeProperty, envelope.type);
    LinkControl (typeProperty, titlebar.typeSelector);
    titlebar.typeSelector.valueChangedByUser.Connect (typeChosenSignal,
                                                      [this] (Type picked) { typeChosenSignal.Emit (picked); });
    envelope.type.Connect (&TouchEnvelopeOverlay::UpdateRowVisibility, this);
    UpdateRowVisibility();
}

void TouchEnvelopeOverlay::AddRows (OverlaySupport& support)
{
    for (const auto& kind : rowKinds)
    {
        auto& row = *rows.add (
            new Row (support, kind.member, envelope.type == Type::DADDSR ? kind.labelWithTwoDecays : kind.label));
        AddContent (&row.editor);
        AddContent (&row.target);
        row.target.toBack(); // it may reach under a neighbour
        if (kind.focusedBy != Handle::none)
            envelope.handlePressed[kind.focusedBy].Connect (row.editor.value,
                                                            [&row] { row.editor.grabKeyboardFocus(); });
    }
}

void TouchEnvelopeOverlay::BindValues (EnvelopeValues& values)
{
    for (auto* row : rows)
        LinkControl (
            values[row->member], row->editor,
            [] (float share) { return juce::roundToInt (std::clamp (share, 0.0f, 1.0f) * rowMaximum); },
            [] (int number) { return float (number) / rowMaximum; });

    LinkControl (values[Member::decayFromEnd], decayFromSelector);
    envelope.ConnectValues (values);
}

TouchEnvelopeOverlay::RowEditor* TouchEnvelopeOverlay::GetRowEditor (EnvelopeMember::Index member)
{
    for (auto* row : rows)
        if (row->member == member)
            return &row->editor;
    return nullptr;
}

bool TouchEnvelopeOverlay::IsHoldingOpen()
{
    return std::any_of (rows.begin(), rows.end(), [] (const Row* row) { return row->editor.IsPanelShowing(); });
}

void TouchEnvelopeOverlay::UpdateRowVisibility()
{
    for (auto* row : rows)
        row->editor.setVisible (Has (envelope.type, row->member));
    decayFromSelector.setVisible (Has (envelope.type, Member::decayFromEnd));
    SetTypeSelectorVisible (envelope.type != Type::ADSR);

    if (! getBounds().isEmpty())
        resized();
}

void TouchEnvelopeOverlay::ContentResized (int width, int height)
{
    envelope.setBounds (width / 10, height / 20, width - 2 * (width / 10), height * 7 / 10);

    const auto layout = GetRowLayout (envelope.type, width);
    const auto onGrid = layout.placesPerMille.empty();
    const juce::Rectangle<int> cell (0, height * 777 / 1000, width * layout.widthPerMille / 1000, height * 115 / 1000);

    std::vector<Row*> shown;
    for (auto* row : rows)
    {
        if (! row->editor.isVisible())
            continue;

        const auto place = shown.size();
        row->editor.setBounds (cell.withX (onGrid ? layout.left + int (place) * (cell.getWidth() + layout.gap)
                                                  : width * layout.placesPerMille[place] / 1000));
        shown.push_back (row);
    }
    decayFromSelector.setBounds (width * 720 / 1000, cell.getY(), 2 * cell.getWidth(), height * 15 / 100);

    const auto top = onGrid ? cell.getY() : envelope.getBottom(), bottom = onGrid ? cell.getBottom() : height;
    auto strip = envelope.getBounds().withY (top).withBottom (bottom);
    if (decayFromSelector.isVisible())
    {
        strip.setRight ((shown.back()->editor.getRight() + decayFromSelector.getX()) / 2);
        startTarget.setBounds (strip.withX (strip.getRight()).withRight (decayFromSelector.getBounds().getCentreX()));
        endTarget.setBounds (strip.withX (startTarget.getRight()).withRight (width));
    }
    LayoutTargets (shown, strip);
}

/** Shares a strip among the rows, with the borders half way between them. */
void TouchEnvelopeOverlay::LayoutTargets (std::vector<Row*> shown, juce::Rectangle<int> strip)
{
    std::sort (shown.begin(), shown.end(),
               [] (const Row* a, const Row* b) { return a->editor.getX() < b->editor.getX(); });

    auto left = strip.getX();
    for (size_t i = 0; i < shown.size(); ++i)
    {
        const auto right =
            i + 1 < shown.size() ? (shown[i]->editor.getRight() + shown[i + 1]->editor.getX()) / 2 : strip.getRight();
        shown[i]->target.setBounds (strip.withX (left).withWidth (std::max (right - left, 0)));
        left = right;
    }
}
