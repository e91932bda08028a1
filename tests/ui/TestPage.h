#pragma once

// Widgets as a page file would place them, over elements that write down what is done to them.

#include "datamodel/DataModel.h"
#include "ui/Hand.h"
#include "ui/widgets/WidgetTypes.h"

#include <nlohmann/json.hpp>

struct FakeElement : SimpleBaseNumericDataModelElement
{
    FakeElement (juce::String elementName, juce::StringArray& modelLog) : name (std::move (elementName)), log (modelLog)
    {
    }

    ElementRange GetValueRange() override { return range; }
    double GetIncrement (bool coarse) override { return coarse ? 10 * step : step; }
    double GetDefaultValue() override { return defaultValue; }
    juce::String GetTextForValue (double v) override { return toText ? toText (v) : juce::String (v, 2); }
    bool HasTextForValue() override { return true; }
    double GetValueForText (juce::String text) override { return fromText ? fromText (text) : 0; }
    bool HasValueForText() override { return fromText != nullptr; }
    NumericInputPointer GetNumericInputDisplayData() override { return numericInput; }
    ElementPlotData GetPlotData() override { return { plot.data(), plot.size() }; }
    juce::String GetName() override { return name; }
    double GetValue() override { return value; }
    bool IsEnabled() override { return enabled; }
    bool IsEditable() override { return enabled && editable; }
    bool CanSetName() override { return nameRules != nullptr; }
    NameSetterPointer GetNameSetterData() override { return nameRules; }
    void SetGestureActive (bool begin) override { log.add (name + (begin ? " begin" : " end")); }

    void SetValue (double v) override
    {
        log.add (name + " " + juce::String (v, 3));
        Automate (v);
    }

    void SetName (juce::String newName) override
    {
        log.add (name + " renamed " + newName);
        StoreAndAnnounce (name, newName, &ElementListener::OnNameChanged);
    }

    /** A change that comes from the host, and so is not logged. */
    void Automate (double v)
    {
        value = v;
        Announce (&ElementListener::OnValueChanged);
    }

    /** Call it after changing any other member. */
    void AnnounceChange() { Announce (&ElementListener::OnElementChanged); }

    juce::String name;
    juce::StringArray& log;
    ElementRange range { 0, 1 };
    double value = 0, step = 0.01, defaultValue = 0;
    bool enabled = true, editable = true;
    std::vector<float> plot;
    std::function<juce::String (double)> toText;
    std::function<double (const juce::String&)> fromText;
    NumericInputPointer numericInput;
    NameSetterPointer nameRules;
};

/** Has an element for every name. */
struct FakeModel : NumericDataModel<juce::String>
{
    ElementHandle GetElement (const juce::String& name) override { return Get (name).shared_from_this(); }

    FakeElement& Get (const juce::String& name)
    {
        auto& element = elements[name];
        if (! element)
            element = std::make_shared<FakeElement> (name, log);
        return *element;
    }

    /** As in "Cutoff begin, Cutoff 0.500, Cutoff end". The log then starts anew. */
    std::string TakeLog() { return std::exchange (log, {}).joinIntoString (", ").toStdString(); }

    juce::StringArray log;
    std::map<juce::String, std::shared_ptr<FakeElement>> elements;
};

/** A black page. Its text is an array of what "componentData" holds in a page file, each with "at" for its rectangle or
    "bounds" for a whole bounds record. The actions of overlays add their handlers' names to `actionsRun`. */
class TestPageContent : public juce::Component
{
public:
    TestPageContent (NumericDataModel<juce::String>& model, const std::string& text, int width, int height,
                     const juce::File& images)
    {
        setSize (width, height);
        for (const auto& entry : nlohmann::json::parse (text))
            AddWidget (model, entry, images);
    }

    std::vector<std::unique_ptr<ConnectableComponent>> widgets;
    juce::StringArray actionsRun;

private:
    void AddWidget (NumericDataModel<juce::String>& model, const nlohmann::json& entry, const juce::File& images)
    {
        const Node node (entry);
        ComponentData component;
        component.Load (node);
        component.record->PreloadAssets (assets, images);

        BoundsData bounds;
        if (entry.contains ("at"))
            node.Read ("at", bounds.bounds);
        else
            node.Read ("bounds", bounds);

        const auto find = [&] (const juce::String& name) { return model.GetElement (name); };
        WidgetContext context {
            bounds, ResolveHandles (*component.record, bounds, find), assets, GetNullOverlaySupport(), {}
        };
        if (const auto* overlay = dynamic_cast<const TouchOverlayData*> (component.record.get()))
            for (const auto& action : overlay->actions)
                context.actions.push_back (
                    { int (action.onAction), [this, handler = action.handler] (auto) { actionsRun.add (handler); } });

        auto& widget = *widgets.emplace_back (component.type->create (*component.record, context));
        addChildComponent (widget);
        widget.parentShown.Set (true);
    }

    void paint (juce::Graphics& g) override { g.fillAll (juce::Colours::black); }

    PageAssets assets { std::make_shared<AssetsCache>() };
};

/** That page in a window of its own, with a hand on it. */
struct TestPage : TestPageContent, Hand
{
    TestPage (NumericDataModel<juce::String>& model, const std::string& text, int width, int height,
              const juce::File& images = {})
        : TestPageContent (model, text, width, height, images), Hand (static_cast<juce::Component&> (*this))
    {
    }
};
