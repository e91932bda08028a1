#pragma once

// Elements that stand in front of another one.

#include "datamodel/Element.h"

/** Forwards everything to an inner element, which may be missing, and announces its changes as its own.
    It listens to the inner element only while it is listened to itself. */
class FixedDelegatingElement : public NumericDataModelElement, public ElementListener, public TypedSignalListener<void>
{
public:
    explicit FixedDelegatingElement (const ElementHandle& inner);

    ElementRange GetDisplayRange() override { return inner ? inner->GetDisplayRange() : ElementRange(); }
    ElementRange GetValueRange() override { return inner ? inner->GetValueRange() : ElementRange(); }
    double GetIncrement (bool coarse) override { return inner ? inner->GetIncrement (coarse) : 1; }
    double GetDefaultValue() override { return inner ? inner->GetDefaultValue() : 0; }
    juce::String GetDisplayString() override { return inner ? inner->GetDisplayString() : juce::String(); }
    juce::String GetTextForValue (double value) override;
    double GetValueForText (juce::String text) override { return inner ? inner->GetValueForText (text) : 0; }
    juce::StringArray GetHierarchicalTextForValue (double value) override;
    juce::String GetName() override { return inner ? inner->GetName() : juce::String(); }
    double GetValue() override { return inner ? inner->GetValue() : 0; }
    void SetValue (double value) override;
    void SetGestureActive (bool begin) override;
    bool IsEnabled() override { return inner && inner->IsEnabled(); }
    bool IsEditable() override { return inner && inner->IsEditable(); }
    bool HasTextForValue() override { return inner && inner->HasTextForValue(); }
    bool HasValueForText() override { return inner && inner->HasValueForText(); }
    NumericInputPointer GetNumericInputDisplayData() override;
    bool CanSetName() override { return inner && inner->CanSetName(); }
    NameSetterPointer GetNameSetterData() override { return inner ? inner->GetNameSetterData() : nullptr; }
    void SetName (juce::String name) override;
    const juce::StringArray* GetStringList() override { return inner ? inner->GetStringList() : nullptr; }
    ElementPlotData GetPlotData() override { return inner ? inner->GetPlotData() : ElementPlotData(); }
    NumericDataModelElement* Resolve (ResolveMode) override;

protected:
    /** The first listener came, or the last one went. */
    virtual void OnActiveChanged (bool isActive) { ListenTo (inner, isActive); }
    void ListenTo (const ElementHandle& element, bool listen);

    void OnValueChanged (ElementPointer) override { Announce (&ElementListener::OnValueChanged); }
    void OnRangeChanged (ElementPointer) override { Announce (&ElementListener::OnRangeChanged); }
    void OnTextChanged (ElementPointer) override { Announce (&ElementListener::OnTextChanged); }
    void OnNameChanged (ElementPointer) override { Announce (&ElementListener::OnNameChanged); }
    void OnEnabledChanged (ElementPointer) override { Announce (&ElementListener::OnEnabledChanged); }
    void OnStringListChanged (ElementPointer) override { Announce (&ElementListener::OnStringListChanged); }
    void OnPlotDataChanged (ElementPointer) override { Announce (&ElementListener::OnPlotDataChanged); }
    void OnElementChanged (ElementPointer) override { Announce (&ElementListener::OnElementChanged); }

    ElementHandle inner;
};

/** A delegating element that only shows. */
class ReadOnlyDelegatingElement : public FixedDelegatingElement
{
public:
    using FixedDelegatingElement::FixedDelegatingElement;

    void SetValue (double) override {}
    void SetGestureActive (bool) override {}
    bool IsEditable() override { return false; }
};

/** A delegating element whose inner element can be exchanged while widgets hold it. */
class DelegatingElement : public FixedDelegatingElement
{
public:
    explicit DelegatingElement (const ElementPointer& initial);

    ConstProperty<ElementPointer> target;

private:
    void OnTargetChanged (ElementPointer);
};
