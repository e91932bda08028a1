#pragma once

// How a widget holds an element. Where the element is missing or disabled, accessors answer neutral values and drop
// writes, so that no widget has to ask first.

#include "datamodel/Element.h"

/** The gesture of one accessor. Once begun it ends once, with the accessor at the latest, whatever became of the widget
    or of its element in mid-drag. */
class ElementGesture
{
public:
    ElementGesture() = default;
    ElementGesture (const ElementGesture&) = delete;
    ElementGesture& operator= (const ElementGesture&) = delete;
    ~ElementGesture() { SetActive ({}, false); }

    void SetActive (const ElementHandle&, bool begin);

private:
    ElementHandle held;
};

/** Passes values through. */
class DataModelElementAccessor
{
public:
    /** The listener, which may be null, hears the element while the accessor lives. */
    DataModelElementAccessor (const ElementHandle&, ElementListener*);
    DataModelElementAccessor (const DataModelElementAccessor&) = delete;
    DataModelElementAccessor& operator= (const DataModelElementAccessor&) = delete;
    ~DataModelElementAccessor();

    bool IsEnabled() const { return element && element->IsEnabled(); }
    bool IsEditable() const { return element && element->IsEditable(); }
    bool HasTextForValue() const { return element && element->HasTextForValue(); }
    bool HasValueForText() const { return element && element->HasValueForText(); }
    bool CanSetName() const { return element && element->CanSetName(); }

    ElementRange GetDisplayRange() const { return IsEnabled() ? element->GetDisplayRange() : ElementRange(); }
    ElementRange GetValueRange() const { return IsEnabled() ? element->GetValueRange() : ElementRange(); }
    double GetIncrement (bool coarse) const { return IsEnabled() ? element->GetIncrement (coarse) : 1; }
    double GetDefaultValue() const { return IsEnabled() ? element->GetDefaultValue() : 0; }
    double GetValue() const { return IsEnabled() ? element->GetValue() : 0; }
    juce::String GetDisplayString() const { return IsEnabled() ? element->GetDisplayString() : juce::String(); }
    juce::String GetName() const { return IsEnabled() ? element->GetName() : juce::String(); }
    ElementPlotData GetPlotData() const { return IsEnabled() ? element->GetPlotData() : ElementPlotData(); }
    juce::String GetTextForValue (double value) const;
    double GetValueForText (const juce::String& text) const;
    ElementInterface::NumericInputPointer GetNumericInputDisplayData() const;
    ElementInterface::NameSetterPointer GetNameSetterData() const;
    ElementHandle GetHandle() const { return element; }

    void SetValue (double value);
    void SetGestureActive (bool begin) { gesture.SetActive (element, begin); }
    void SetName (const juce::String& name);

private:
    const ElementHandle element;
    const TrackingPointer<ElementListener> listener;
    ElementGesture gesture;
};

/** Presents an element as positions 0, 1, 2 ... and passes its changes on to one listener, which may be null. */
class DataModelElementIndexAccessorBase : public ElementListener, private UnicastNotifier<ElementListener>
{
public:
    DataModelElementIndexAccessorBase (const DataModelElementIndexAccessorBase&) = delete;
    DataModelElementIndexAccessorBase& operator= (const DataModelElementIndexAccessorBase&) = delete;

    virtual bool IsEnabled() const = 0;
    virtual unsigned ValueToIndex (double value) const = 0;
    virtual double IndexToValue (unsigned index) const = 0;

    bool IsEditable() const { return IsEnabled() && element->IsEditable(); }
    bool HasTextForValue() const { return IsEnabled() && element->HasTextForValue(); }

    unsigned GetMaxIndex() const { return IsEnabled() ? ValueToIndex (element->GetValueRange().max) : 0; }
    unsigned GetDefaultIndex() const { return IsEnabled() ? ValueToIndex (element->GetDefaultValue()) : 0; }
    unsigned GetIndex() const { return IsEnabled() ? ValueToIndex (element->GetValue()) : 0; }
    juce::String GetDisplayString() const { return IsEnabled() ? element->GetDisplayString() : juce::String(); }
    juce::String GetName() const { return IsEnabled() ? element->GetName() : juce::String(); }
    juce::String GetTextForIndex (unsigned index) const;
    juce::StringArray GetHierarchicalTextForIndex (unsigned index) const;
    double GetValueForText (const juce::String& text) const;
    ElementHandle GetHandle() const { return element; }

    void SetIndex (unsigned index);
    void SetGestureActive (bool begin) { gesture.SetActive (element, begin); }

protected:
    DataModelElementIndexAccessorBase (const ElementHandle&, ElementListener* downstream);
    ~DataModelElementIndexAccessorBase() override;

    /** The last step of a constructor: some elements speak as soon as they have a listener. */
    void StartListening();

    /** Recomputes what the accessor remembers of the element. */
    virtual void Refresh() {}

    void OnValueChanged (ElementPointer) override;
    void OnRangeChanged (ElementPointer) override;
    void OnTextChanged (ElementPointer) override;
    void OnNameChanged (ElementPointer) override;
    void OnEnabledChanged (ElementPointer) override;
    void OnStringListChanged (ElementPointer) override;
    void OnPlotDataChanged (ElementPointer) override;
    void OnElementChanged (ElementPointer) override;

    const ElementHandle element;

private:
    ElementGesture gesture;
};

/** One position for each fine step of the element. */
class DataModelElementIndexAccessor final : public DataModelElementIndexAccessorBase
{
public:
    DataModelElementIndexAccessor (const ElementHandle&, ElementListener* downstream);

    bool IsEnabled() const override { return element && element->IsEnabled(); }
    unsigned ValueToIndex (double value) const override;
    double IndexToValue (unsigned index) const override;
};

/** A given number of positions, spread evenly over the element's range. Disabled while that range is empty. */
class DataModelElementAlternativeIndexAccessor final : public DataModelElementIndexAccessorBase
{
public:
    DataModelElementAlternativeIndexAccessor (unsigned numPositions, const ElementHandle&, ElementListener* downstream);

    bool IsEnabled() const override { return valid; }
    unsigned ValueToIndex (double value) const override;
    double IndexToValue (unsigned index) const override;

private:
    bool IsElementUsable() const;
    void Refresh() override { valid = IsElementUsable(); }
    void OnRangeChanged (ElementPointer) override;
    void OnEnabledChanged (ElementPointer) override;

    const unsigned numPositions;
    bool valid = false;
};
