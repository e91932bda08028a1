#include "ui/editor/GenericEditor.h"

#include "ui/controls/ComboBoxes.h"
#include "ui/controls/MouseActions.h"
#include "ui/controls/NumberLabel.h"

namespace
{
constexpr int columnWidth = 400, editorHeight = 500, rowHeight = 25;
constexpr int busyIntervalMs = 20, firstIntervalMs = 100, idleIntervalMs = 250, backOffMs = 10;

template <class Interface>
Interface* As (PluginWrapper& wrapper)
{
    return dynamic_cast<Interface*> (wrapper.GetPlugin().get());
}

/** A control's side of one parameter. */
class ParamControl
{
public:
    ParamControl (PluginWrapper& pluginWrapper, int parameterIndex) : wrapper (pluginWrapper), index (parameterIndex) {}
    virtual ~ParamControl() { SetGestureActive (false); } // the editor may close in the middle of a drag

    virtual juce::Component& GetComponent() = 0;
    void Refresh() { Update (wrapper.GetPluginParameter (index)); }

protected:
    /** Shows the value and tells nobody. */
    virtual void Update (float value) = 0;

    void SetGestureActive (bool begin)
    {
        if (std::exchange (inGesture, begin) == begin)
            return;

        if (begin)
            wrapper.BeginPluginParameterChange (index);
        else
            wrapper.EndPluginParameterChange (index);
    }

    /** In the gesture under way, or else in one of its own. */
    void Write (float value)
    {
        if (wrapper.GetPluginParameter (index) == value)
            return;

        const auto goesOn = inGesture;
        SetGestureActive (true);
        wrapper.SetPluginParameterWrite (index, value);
        SetGestureActive (goesOn);
    }

    PluginWrapper& wrapper;
    const int index;

private:
    bool inGesture = false;
};

class ParamSlider : public SliderWithOutline, public ParamControl
{
public:
    ParamSlider (PluginWrapper& pluginWrapper, int parameterIndex)
        : SliderWithOutline (LinearBar, NoTextBox), ParamControl (pluginWrapper, parameterIndex)
    {
        setRange (0, 1);
        setTextBoxStyle (TextBoxAbove, false, 0, 0);
        setScrollWheelEnabled (false);
        setDoubleClickReturnValue (false, wrapper.GetPluginParameterDefaultValue (index)); // for a click with Alt
    }

private:
    juce::Component& GetComponent() override { return *this; }
    void startedDragging() override { SetGestureActive (true); }
    void stoppedDragging() override { SetGestureActive (false); }
    void valueChanged() override { Write (float (getValue())); }

    void Update (float value) override
    {
        setValue (value, juce::dontSendNotification);
        updateText();
    }

    juce::String getTextFromValue (double value) override
    {
        return wrapper.HasPluginParameterTextForValue() ? wrapper.GetPluginParameterTextForValue (index, float (value))
                                                        : wrapper.GetPluginParameterText (index);
    }

    double getValueFromText (const juce::String& text) override
    {
        return wrapper.GetPluginParameterValueForText (index, text);
    }
};

class ParamCheckbox : public PlainlyPressed<juce::ToggleButton>, public ParamControl
{
public:
    using ParamControl::ParamControl;

private:
    juce::Component& GetComponent() override { return *this; }
    void clicked() override { Write (getToggleState() ? 1.0f : 0.0f); }
    void Update (float value) override { setToggleState (value >= 0.5f, juce::dontSendNotification); }
};

/** Step k has the id k + 1. */
class ParamDropdown : public ExtendedComboBox, public ParamControl
{
public:
    ParamDropdown (PluginWrapper& pluginWrapper, int parameterIndex)
        : ExtendedComboBox ({}, Style::standard, GetColour (ZunColours::ComboBoxText),
                            ParameterListLook::GetTextFont()),
          ParamControl (pluginWrapper, parameterIndex)
    {
        textInset = 6;
        setColour (backgroundColourId, ZunColours::DarkBackground);
        onChange = [this]
        {
            if (getSelectedId() > 0 && lastStep > 0)
                Write (GetValueOfStep (getSelectedId() - 1));
        };
    }

private:
    juce::Component& GetComponent() override { return *this; }
    float GetValueOfStep (int step) const { return float (step) / float (lastStep); }

    /** The texts may depend on other parameters, so the list is made anew. */
    void Update (float value) override
    {
        clear (juce::dontSendNotification);
        lastStep = wrapper.GetPluginParameterNumSteps (index) - 1;
        if (lastStep < 1)
            return;

        for (int step = 0; step <= lastStep; ++step)
        {
            const auto texts = GetTexts (GetValueOfStep (step));
            if (texts.size() >= 2 && texts[1].isNotEmpty())
                AddItemToSubMenu (texts[0], texts[1], step + 1);
            else if (texts[0].isNotEmpty())
                addItem (texts[0], step + 1);
        }
        setSelectedId (int (std::lround (float (lastStep) * value)) + 1, juce::dontSendNotification);
    }

    /** The item alone, or its sub-menu and the item. */
    juce::StringArray GetTexts (float value) const
    {
        const auto texts = wrapper.GetPluginParameterHierarchicalTextForValue (index, value);
        auto* extended = As<AudioPluginInstanceExtendedParameters> (wrapper);
        if (extended == nullptr || As<AudioPluginInstanceExtendedParameterHierarchicalText> (wrapper) != nullptr)
            return texts;

        const auto separator = extended->GetParameterSubMenuSeparator (index);
        const auto split = separator != 0 ? texts[0].indexOfChar (juce::juce_wchar (separator)) : -1;
        return split < 0 ? texts : juce::StringArray (texts[0].substring (0, split), texts[0].substring (split + 1));
    }

    int lastStep = 0;
};

enum class ControlKind
{
    Slider,
    Checkbox,
    Dropdown
};

ControlKind ChooseControl (PluginWrapper& wrapper, int index)
{
    const auto steps = wrapper.GetPluginParameterNumSteps (index);

    if (steps == 2 && wrapper.GetPluginParameterTextForValue (index, 0).startsWithIgnoreCase ("Off"))
        return ControlKind::Checkbox;
    if (steps >= 2 && steps != PluginWrapper::continuousSteps && wrapper.HasPluginParameterTextForValue())
        return ControlKind::Dropdown;
    return ControlKind::Slider;
}

std::unique_ptr<ParamControl> CreateControl (ControlKind kind, PluginWrapper& wrapper, int index)
{
    if (kind == ControlKind::Checkbox)
        return std::make_unique<ParamCheckbox> (wrapper, index);
    if (kind == ControlKind::Dropdown)
        return std::make_unique<ParamDropdown> (wrapper, index);
    return std::make_unique<ParamSlider> (wrapper, index);
}

struct Group
{
    juce::String name;
    std::vector<int> parameters;
};

/** The visible parameters, their groups in the order of first appearance. A group may be empty. */
std::vector<Group> ListGroups (PluginWrapper& wrapper)
{
    auto* extended = As<AudioPluginInstanceExtendedParameters> (wrapper);
    std::vector<Group> groups;

    for (int index = 0; index < wrapper.GetPluginNumParameters(); ++index)
    {
        const auto name = extended != nullptr ? extended->GetParameterGroupName (index) : juce::String();
        const auto known = std::find_if (groups.begin(), groups.end(), [&] (const Group& g) { return g.name == name; });
        auto& group = known != groups.end() ? *known : groups.emplace_back (Group { name, {} });

        if (! ShouldPluginParameterBeHidden (index, &wrapper, false))
            group.parameters.push_back (index);
    }
    return groups;
}
} // namespace

class ZunGenericAudioProcessorEditor::Row : public juce::PropertyComponent
{
public:
    Row (ZunGenericAudioProcessorEditor& owner, int parameter, const juce::String& parameterName)
        : PropertyComponent (parameterName.trim().isEmpty() ? "Unnamed" : parameterName, rowHeight), editor (owner),
          index (parameter), kind (ChooseControl (editor.wrapper, index)),
          control (CreateControl (kind, editor.wrapper, index))
    {
        control->GetComponent().setLookAndFeel (&editor.look); // a slider does not notice that of a new parent
        control->GetComponent().setTitle (getName());
        addAndMakeVisible (control->GetComponent());
    }

    void refresh() override
    {
        // A state may bring other steps: as a list, a continuous parameter would have two billion items.
        if (ChooseControl (editor.wrapper, index) == kind)
            control->Refresh();
        else
            editor.rebuildPending = true;
    }

private:
    ZunGenericAudioProcessorEditor& editor;
    const int index;
    const ControlKind kind;
    const std::unique_ptr<ParamControl> control;
};

ZunGenericAudioProcessorEditor::ZunGenericAudioProcessorEditor (PluginWrapper* pluginWrapper,
                                                                const juce::String& noticeText)
    : AudioProcessorEditor (*pluginWrapper->GetPlugin()), wrapper (*pluginWrapper),
      changePending (size_t (wrapper.GetPluginNumParameters()))
{
    wrapper.AddListener (this);
    setLookAndFeel (&look);
    setOpaque (true);

    notice.Show (*this, noticeText);

    setSize (columnWidth, editorHeight);
    startTimer (firstIntervalMs);
}

ZunGenericAudioProcessorEditor::~ZunGenericAudioProcessorEditor()
{
    wrapper.RemoveListener (this);
    panels.clear();
    setLookAndFeel (nullptr);
}

void ZunGenericAudioProcessorEditor::paint (juce::Graphics& g) { g.fillAll (GetEditorBackground()); }

void ZunGenericAudioProcessorEditor::resized()
{
    auto area = getLocalBounds();
    notice.setBounds (area.removeFromTop (notice.GetHeightFor (getWidth(), getHeight() / 2)));

    const auto numColumns = std::max (1, getWidth() / columnWidth);

    while (panels.size() < numColumns)
    {
        addChildComponent (panels.add (new juce::PropertyPanel()));
        Fill (*panels.getLast());
    }

    for (int column = 0; column < panels.size(); ++column)
    {
        panels[column]->setVisible (column < numColumns);
        if (column < numColumns)
            panels[column]->setBounds (area.removeFromLeft (getWidth() / numColumns));
    }
}

void ZunGenericAudioProcessorEditor::RebuildPanels()
{
    rowsByParameter.clear();

    for (auto* panel : panels)
    {
        const auto openness = panel->getOpennessState();
        panel->clear();
        Fill (*panel);
        panel->restoreOpennessState (*openness);
    }
}

void ZunGenericAudioProcessorEditor::Fill (juce::PropertyPanel& panel)
{
    for (const auto& group : ListGroups (wrapper))
    {
        juce::Array<juce::PropertyComponent*> rows;

        for (const auto index : group.parameters)
        {
            auto* row = new Row (*this, index, wrapper.GetPluginParameterName (index));
            rowsByParameter.emplace (index, row);
            rows.add (row);
        }

        if (group.name.isEmpty())
            panel.addProperties (rows);
        else if (! rows.isEmpty())
            panel.addSection (group.name, rows, false);
    }
}

void ZunGenericAudioProcessorEditor::OnPluginParameterChanged (PluginWrapper*, int index, float, float)
{
    if (size_t (index) < changePending.size())
        changePending[size_t (index)].store (true, std::memory_order_release);
}

bool ZunGenericAudioProcessorEditor::RefreshChangedRows()
{
    auto anyChanged = false;

    for (size_t index = 0; index < changePending.size(); ++index)
        if (changePending[index].exchange (false))
        {
            anyChanged = true;
            for (auto [row, end] = rowsByParameter.equal_range (int (index)); row != end; ++row)
                row->second->refresh();
        }

    return anyChanged;
}

void ZunGenericAudioProcessorEditor::timerCallback()
{
    // A rebuild would take the control out of the user's hand, or the box from under its open list.
    const auto inUse = isMouseButtonDown (true) || isCurrentlyBlockedByAnotherModalComponent();

    if (! inUse && rebuildPending.exchange (false))
        RebuildPanels();

    startTimer (RefreshChangedRows() ? busyIntervalMs : std::min (getTimerInterval() + backOffMs, idleIntervalMs));
}
