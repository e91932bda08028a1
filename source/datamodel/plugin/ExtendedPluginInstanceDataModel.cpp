#include "datamodel/plugin/ExtendedPluginInstanceDataModel.h"

namespace
{
using Information = AudioPluginInstanceExtendedInformation;

constexpr int pollIntervalMs = 20;

/** One item of the plug-in's information, as it was when last refreshed. */
class ExtendedPluginInstanceElement final : public SimpleBaseNumericDataModelElement
{
public:
    ExtendedPluginInstanceElement (ConstProperty<Information*>& information, int itemIndex)
        : source (&information), index (itemIndex), item (Read())
    {
    }

    void Refresh()
    {
        const auto previous = std::exchange (item, Read());

        if (item.kind != previous.kind)
            return Announce (&ElementListener::OnElementChanged);

        // Lists and plots are not compared: the plug-in has said that they changed.
        const std::pair<bool, Callback> changes[] = {
            { item.name != previous.name, &ElementListener::OnNameChanged },
            { item.range != previous.range, &ElementListener::OnRangeChanged },
            { item.value != previous.value, &ElementListener::OnValueChanged },
            { item.text != previous.text, &ElementListener::OnTextChanged },
            { item.kind == Kind::StringList, &ElementListener::OnStringListChanged },
            { item.kind == Kind::Plot, &ElementListener::OnPlotDataChanged },
        };

        for (const auto& [changed, callback] : changes)
            if (changed)
                Announce (callback);
    }

    ElementRange GetValueRange() override { return item.range; }
    juce::String GetDisplayString() override { return IsNumeric() ? juce::String (item.value) : item.text; }
    juce::String GetTextForValue (double value) override { return IsNumeric() ? juce::String (value) : juce::String(); }
    double GetValueForText (juce::String text) override { return IsNumeric() ? text.getDoubleValue() : 0; }
    juce::String GetName() override { return item.name; }
    double GetValue() override { return item.value; }
    void SetValue (double) override {}
    void SetGestureActive (bool) override {}
    bool IsEnabled() override { return item.kind != Kind::None; }
    bool IsEditable() override { return false; }
    bool HasTextForValue() override { return IsNumeric(); }
    bool HasValueForText() override { return IsNumeric(); }
    const juce::StringArray* GetStringList() override { return item.kind == Kind::StringList ? &item.list : nullptr; }

    ElementPlotData GetPlotData() override
    {
        auto* const information = item.kind == Kind::Plot ? FindInformation() : nullptr;

        if (information == nullptr)
            return {};

        const auto plot = information->GetInformationPlotData (index);
        return { plot.data, plot.size };
    }

private:
    /** Numbered like the plug-in's types. */
    enum class Kind
    {
        None = -1,
        Numeric,
        Text,
        StringList,
        Plot
    };

    /** What does not belong to the kind stays empty. */
    struct Item
    {
        Kind kind = Kind::None;
        juce::String name, text;
        float value = 0;
        ElementRange range;
        juce::StringArray list;
    };

    bool IsNumeric() const { return item.kind == Kind::Numeric; }

    /** Null unless there is a plug-in that has this item. */
    Information* FindInformation() const
    {
        auto* const information = source ? source->Get() : nullptr;
        return information != nullptr && index >= 0 && index < information->GetNumInformation() ? information : nullptr;
    }

    Item Read() const
    {
        auto* const information = FindInformation();
        Item read;
        read.kind = information != nullptr ? Kind (information->GetInformationType (index)) : Kind::None;

        if (read.kind < Kind::Numeric || read.kind > Kind::Plot)
            return {};

        read.name = information->GetInformationName (index);

        if (read.kind == Kind::Numeric)
        {
            const auto range = information->GetInformationRange (index);
            read.range = { range.min, range.max };
            read.value = information->GetInformationValue (index);
        }
        else if (read.kind == Kind::Text)
            read.text = information->GetInformationText (index);
        else if (read.kind == Kind::StringList)
            read.list = information->GetInformationStringList (index);

        return read;
    }

    const TrackingPointer<ConstProperty<Information*>> source;
    const int index;
    Item item;
};
} // namespace

ExtendedPluginInstanceDataModel::ExtendedPluginInstanceDataModel (ConstProperty<PluginWrapper*>& pluginWrapper)
    : watcher (pluginWrapper, [this, &pluginWrapper] { UpdateExtendedInformation (pluginWrapper); })
{
    active.Connect (&ExtendedPluginInstanceDataModel::UpdatePolling, this);
    extendedInformation.Connect (&ExtendedPluginInstanceDataModel::UpdatePolling, this);
    UpdateExtendedInformation (pluginWrapper);
}

ElementPointer ExtendedPluginInstanceDataModel::CreateElement (const int& index)
{
    return std::make_shared<ExtendedPluginInstanceElement> (extendedInformation, index);
}

void ExtendedPluginInstanceDataModel::UpdateExtendedInformation (PluginWrapper* wrapper)
{
    // By way of null, so that everything is read again even when the plug-in is the same.
    extendedInformation.Set (nullptr);

    if (wrapper != nullptr)
        extendedInformation.Set (dynamic_cast<Information*> (wrapper->GetPlugin().get()));
}

void ExtendedPluginInstanceDataModel::UpdatePolling()
{
    auto* const information = extendedInformation.Get();

    if (information != nullptr && active.Get())
        startTimer (pollIntervalMs);
    else
        stopTimer();

    // The counter before the items, so that a change in between is seen by the next poll.
    changeCounter = information != nullptr ? information->GetChangeCounter() : 0;

    for (const auto& [index, element] : GetLiveElements<ExtendedPluginInstanceElement>())
        element->Refresh();
}

void ExtendedPluginInstanceDataModel::timerCallback()
{
    auto& information = *extendedInformation.Get();
    const auto seen = std::exchange (changeCounter, information.GetChangeCounter());

    if (! information.HasChangedSince (seen))
        return;

    // All are found before the first listener hears: it may close the editor.
    std::vector<std::shared_ptr<ExtendedPluginInstanceElement>> changed;

    for (const auto& [index, element] : GetLiveElements<ExtendedPluginInstanceElement>())
        if (index >= 0 && index < information.GetNumInformation()
            && information.HasInformationChangedSince (index, seen))
            changed.push_back (element);

    for (const auto& element : changed)
        element->Refresh();
}
