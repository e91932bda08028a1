#pragma once

// An element is one named value that widgets read, write and listen to. All of this lives on the message thread.

#include "datamodel/MultiTracker.h"
#include "wrapper/threading/Signals.h"

#include <juce_core/juce_core.h>

#include <memory>

namespace juce
{
class TextEditor;
}

class NumericDataModelElement;
using ElementPointer = std::shared_ptr<NumericDataModelElement>;

/** `min` is the lower end, whatever a modifier does to the values. */
struct ElementRange
{
    double min = 0, max = 0;

    double GetLength() const { return max - min; }
    double Clamp (double value) const { return value < min ? min : value > max ? max : value; }
    bool operator== (const ElementRange& other) const { return min == other.min && max == other.max; }
    bool operator!= (const ElementRange& other) const { return ! (*this == other); }
};

struct ElementPlotData
{
    const float* data = nullptr;
    size_t size = 0;
};

/** How far a comparison looks through elements that stand in front of others. */
enum class ResolveMode
{
    Self,
    ThroughModifiers,
    ThroughAll
};

/** Hears the changes of elements. A listener that dies is dropped by the elements it listened to. */
class ElementListener : public Trackable
{
public:
    virtual ~ElementListener() = default;

    virtual void OnValueChanged (ElementPointer) {}
    /** Display range, value range, increments or default. */
    virtual void OnRangeChanged (ElementPointer) {}
    virtual void OnTextChanged (ElementPointer) {}
    virtual void OnNameChanged (ElementPointer) {}
    /** Enabled or editable. */
    virtual void OnEnabledChanged (ElementPointer) {}
    virtual void OnStringListChanged (ElementPointer) {}
    virtual void OnPlotDataChanged (ElementPointer) {}
    /** Anything may have changed. Calls all of the above, the range before the value that is mapped through it. */
    virtual void OnElementChanged (ElementPointer);
};

/** What every element can be asked and told. */
class ElementInterface
{
public:
    /** Describes a field for typing the value, in the unit that the user sees. */
    class NumericInputDisplayDataInterface
    {
    public:
        virtual ~NumericInputDisplayDataInterface() = default;
        virtual double GetMinimum() = 0;
        virtual double GetMaximum() = 0;
        virtual double GetCoarseStep() = 0;
        virtual double GetFineStep() = 0;
        virtual int GetNumDecimals() = 0;
        virtual juce::String GetUnit() = 0;
        virtual double GetValueForText (const juce::String&) = 0;
    };

    /** The rules of a field for renaming the element. */
    class NameSetterDataInterface
    {
    public:
        virtual ~NameSetterDataInterface() = default;
        virtual juce::String GetAllowedCharacters() = 0;
        virtual bool AllowsEmptyName() = 0;
        virtual bool TrimsName() = 0;
        virtual juce::String FilterNewText (juce::TextEditor&, const juce::String& newInput) = 0;
    };

    using NumericInputPointer = std::shared_ptr<NumericInputDisplayDataInterface>;
    using NameSetterPointer = std::shared_ptr<NameSetterDataInterface>;

    virtual ~ElementInterface() = default;

    virtual ElementRange GetDisplayRange() = 0;
    virtual ElementRange GetValueRange() = 0;
    virtual double GetIncrement (bool coarse) = 0;
    virtual double GetDefaultValue() = 0;
    virtual juce::String GetDisplayString() { return GetTextForValue (GetValue()); }
    virtual juce::String GetTextForValue (double value) = 0;
    virtual double GetValueForText (juce::String text) = 0;
    /** The text as a path of levels, of which all but the last name sub-menus. */
    virtual juce::StringArray GetHierarchicalTextForValue (double value) { return { GetTextForValue (value) }; }
    virtual juce::String GetName() = 0;
    virtual double GetValue() = 0;
    virtual void SetValue (double value) = 0;
    virtual void SetGestureActive (bool begin) = 0;
    /** Whether the element stands for something at the moment. */
    virtual bool IsEnabled() = 0;
    virtual bool IsEditable() = 0;
    virtual bool HasTextForValue() = 0;
    virtual bool HasValueForText() = 0;
    virtual NumericInputPointer GetNumericInputDisplayData() = 0;
    virtual bool CanSetName() = 0;
    virtual NameSetterPointer GetNameSetterData() = 0;
    virtual void SetName (juce::String name) = 0;
    virtual const juce::StringArray* GetStringList() = 0;
    virtual ElementPlotData GetPlotData() = 0;
};

/** The base of all elements, which keeps their listeners. Elements are made with std::make_shared. */
class NumericDataModelElement : public ElementInterface,
                                public std::enable_shared_from_this<NumericDataModelElement>,
                                public Notifier<ElementListener>,
                                private MultiTracker
{
public:
    ~NumericDataModelElement() override;

    void AddListener (ElementListener*);
    void RemoveListener (ElementListener*);

    virtual bool Equals (const NumericDataModelElement* other, ResolveMode) { return other == this; }
    /** The element that this one stands in for. */
    virtual NumericDataModelElement* Resolve (ResolveMode) { return this; }

    /** True while anybody listens. */
    ConstProperty<bool> active { false };

protected:
    using Callback = void (ElementListener::*) (ElementPointer);

    /** Tells the listeners, callback by callback. One of them may release the element's last owner, so a caller that
        goes on afterwards holds shared_from_this(). */
    template <class... Callbacks>
    void Announce (Callbacks... callbacks)
    {
        if (const auto self = active.Get() ? weak_from_this().lock() : nullptr)
            (Notify (callbacks, self), ...);
    }

    /** Stores a value and announces it if it is another one. Not-a-number always is. */
    template <class T>
    void StoreAndAnnounce (T& field, const T& value, Callback callback)
    {
        if (field == value)
            return;

        field = value;
        Announce (callback);
    }

private:
    void OnTrackableDestroyed (Trackable*) override;
};

/** The defaults of elements that hold or compute their own value. */
class SimpleBaseNumericDataModelElement : public NumericDataModelElement
{
public:
    ElementRange GetDisplayRange() override { return GetValueRange(); }
    double GetIncrement (bool) override { return 1; }
    double GetDefaultValue() override { return 0; }
    double GetValueForText (juce::String) override { return 0; }
    juce::String GetName() override { return {}; }
    bool IsEnabled() override { return true; }
    bool IsEditable() override { return IsEnabled(); }
    bool HasValueForText() override { return false; }
    NumericInputPointer GetNumericInputDisplayData() override { return {}; }
    bool CanSetName() override { return false; }
    NameSetterPointer GetNameSetterData() override { return {}; }
    void SetName (juce::String) override {}
    const juce::StringArray* GetStringList() override { return nullptr; }
    ElementPlotData GetPlotData() override { return {}; }
};

/** Keeps an element alive. Empty, and false, where a path names nothing. */
class ElementHandle
{
public:
    ElementHandle() = default;

    template <class Element>
    ElementHandle (std::shared_ptr<Element> pointer) : element (std::move (pointer))
    {
    }

    explicit operator bool() const { return element != nullptr; }
    NumericDataModelElement* operator->() const { return element.get(); }
    NumericDataModelElement& operator*() const { return *element; }
    const ElementPointer& Get() const { return element; }

    bool IsSameElement (const ElementHandle& other, ResolveMode) const;

private:
    ElementPointer element;
};
