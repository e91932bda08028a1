/*
 * Offers two views of a program-edit slot: one forwards to the automation element of the assigned
 * parameter, the other chooses which parameter is assigned. Choosing writes to the parameter map,
 * whose OnSlotAssigned report then retargets the forwarding element and makes the choosing one
 * announce its new name and value. Both models look up live elements only, since one created later
 * reads the map itself.
 */
#include "datamodel/plugin/SlotDataModels.h"

#include "datamodel/Bindings.h"
#include "datamodel/DelegatingElements.h"
#include "datamodel/Positions.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace
{
int GetAssigned (const ProgramEditParameterMap* map, ParameterIndex slot)
{
    return map != nullptr ? map->GetParameter (slot) : AutomationParameter::none;
}

class ParameterMapNameSetterData final : public ElementInterface::NameSetterDataInterface
{
public:
    juce::String GetAllowedCharacters() override { return allowed; }
    bool AllowsEmptyName() override { return false; }
    bool TrimsName() override { return true; }

    juce::String FilterNewText (juce::TextEditor& editor, const juce::String& newInput) override
    {
        // The text already in the editor, less its selection, counts towards the limit, so a long
        // paste is cut to the room that is left.
        return restriction.filterNewText (editor, newInput);
    }

private:
    static constexpr int maxLength = 32;
    // Round brackets are left out because SplitParameterName would take them for the borders of
    // the inner name.
    static constexpr auto allowed =
        "1234567890ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz ,.!$%^&*-=_+[]{};#:@~";

    juce::TextEditor::LengthAndCharacterRestriction restriction { maxLength, allowed };
};
} // namespace

ParameterIndexDataModel::ParameterIndexDataModel (ConstProperty<ProgramEditParameterMap*>& map,
                                                  NumericDataModel<AutomationParameter>& automationModel)
    : parameterMap (map), automation (automationModel)
{
    ListenToPointee<ProgramEditParameterMapListener> (parameterMap, *this, [this] { RetargetAll(); });
}

ElementPointer ParameterIndexDataModel::CreateElement (const ParameterIndex& slot)
{
    // Widgets keep this wrapper for as long as they like; a new assignment swaps just its target.
    return std::make_shared<DelegatingElement> (FindTarget (slot));
}

ElementPointer ParameterIndexDataModel::FindTarget (ParameterIndex slot)
{
    // A null map and an empty slot both ask for the element of AutomationParameter::none.
    return automation.GetElement ({ GetAssigned (parameterMap, slot) }).Get();
}

void ParameterIndexDataModel::RetargetAll()
{
    for (const auto& [slot, element] : GetLiveElements<DelegatingElement>())
        element->target.Set (FindTarget (slot));
}

void ParameterIndexDataModel::OnSlotAssigned (ProgramEditParameterMap*, ParameterIndex slot, int)
{
    if (const auto element = FindLiveElement<DelegatingElement> (slot))
        element->target.Set (FindTarget (slot));
}

//==============================================================================
class ParameterMapSetterDataModel::Element final : public SimpleBaseNumericDataModelElement
{
public:
    Element (ParameterMapSetterDataModel& owner, ParameterIndex index) : model (&owner), slot (index) {}

    ElementRange GetValueRange() override
    {
        return IsEnabled() ? GetIndexRange (model->choices.size()) : ElementRange();
    }
    // From "CC 7 (Volume)" this takes "Volume"; a text without brackets is the name as a whole.
    juce::String GetName() override { return SplitParameterName (GetDisplayString()).second; }
    void SetGestureActive (bool) override {}
    bool IsEnabled() override { return model != nullptr; }
    // With a model but no map the element is enabled and shows "--", but cannot be edited.
    bool IsEditable() override { return GetMap() != nullptr; }
    bool HasTextForValue() override { return IsEnabled(); }
    bool CanSetName() override { return GetAssigned (GetMap(), slot) != AutomationParameter::none; }
    NameSetterPointer GetNameSetterData() override { return IsEnabled() ? model->nameSetterData : nullptr; }

    juce::String GetTextForValue (double value) override
    {
        if (! IsEnabled())
            return {};

        // The position also serves as the controller number. Position 7 with the name "Volume"
        // gives "CC 7 (Volume)", and with "CC 7 (Volume)" it gives "CC 7", as only the part before
        // the bracket is used. Position 0 stays "--".
        const auto position = ClampToIndex (value, model->choices.size());
        return MakeCcParameterName (int (position), SplitParameterName (model->choices[position].name).first);
    }

    double GetValue() override
    {
        const auto assigned = GetAssigned (GetMap(), slot);

        for (size_t position = 0; IsEnabled() && position < model->choices.size(); ++position)
            if (model->choices[position].parameter == assigned)
                return double (position);

        // A parameter that is assigned but has no name is not among the choices, so it shows as
        // position 0, like an empty slot.
        return 0;
    }

    void SetValue (double value) override
    {
        // A map implies a model, so choices can be read here. Listeners are not told directly:
        // SetParameter reports a changed slot, and OnSlotAssigned passes that on.
        if (auto* map = GetMap())
            map->SetParameter (slot, model->choices[ClampToIndex (value, model->choices.size())].parameter);
    }

    using NumericDataModelElement::Announce;

    /** Null once the model is gone. */
    ParameterMapSetterDataModel* model;

private:
    ProgramEditParameterMap* GetMap() const { return model != nullptr ? model->parameterMap.Get() : nullptr; }

    const ParameterIndex slot;
};

ParameterMapSetterDataModel::ParameterMapSetterDataModel (ConstProperty<ProgramEditParameterMap*>& map)
    : parameterMap (map), nameSetterData (std::make_shared<ParameterMapNameSetterData>())
{
    ListenToPointee<ProgramEditParameterMapListener> (parameterMap, *this, [this] { RebuildChoices(); });
    // This puts "--" in the list even without a map, so that clamping a position always finds at
    // least one entry.
    RebuildChoices();
}

ParameterMapSetterDataModel::~ParameterMapSetterDataModel()
{
    // Elements are shared and can outlive the model. The null makes them disabled instead of
    // leaving them with a dangling pointer.
    for (const auto& [slot, element] : GetLiveElements<Element>())
        element->model = nullptr;
}

ElementPointer ParameterMapSetterDataModel::CreateElement (const ParameterIndex& slot)
{
    return std::make_shared<Element> (*this, slot);
}

void ParameterMapSetterDataModel::RebuildChoices()
{
    // The names come ordered by parameter id, so a position is not an id: naming a parameter that
    // had no name moves the later ones up by one.
    const auto previous = std::exchange (choices, { { "--", AutomationParameter::none } });

    if (const auto* map = parameterMap.Get())
        for (const auto& [parameter, name] : map->GetParameterNames())
            if (name.isNotEmpty() && parameter != AutomationParameter::none)
                choices.push_back ({ name, parameter });

    if (choices == previous)
        return;

    // Another length changes the range and can shift positions, so the whole element is reported.
    // At the same length texts and names are announced.
    const auto sameLength = choices.size() == previous.size();

    for (const auto& [slot, element] : GetLiveElements<Element>())
    {
        if (sameLength)
            element->Announce (&ElementListener::OnTextChanged, &ElementListener::OnNameChanged);
        else
            element->Announce (&ElementListener::OnElementChanged);
    }
}

void ParameterMapSetterDataModel::OnSlotAssigned (ProgramEditParameterMap*, ParameterIndex slot, int)
{
    // Range and texts depend on the list of choices and not on the assignment, so name and value
    // are enough.
    if (const auto element = FindLiveElement<Element> (slot))
        element->Announce (&ElementListener::OnNameChanged, &ElementListener::OnValueChanged);
}
