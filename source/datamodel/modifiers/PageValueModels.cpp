/*
 * Makes two kinds of element out of nothing but their path. One is parsed once from a description
 * and then ignores writes; the other is a whole number that is written to the page's storage under
 * a key. The storage can be exchanged during the life of an element, which then saves to the old
 * one before it reads from the new one.
 */
#include "datamodel/modifiers/PageValueModels.h"

#include "datamodel/Bindings.h"
#include "datamodel/Positions.h"

#include <cmath>

namespace
{
// The parser fills the fields directly. Writes and gestures do nothing, so the element needs no
// announcements of its own.
struct FixedElement final : SimpleBaseNumericDataModelElement
{
    ElementRange GetDisplayRange() override { return displayRange; }
    ElementRange GetValueRange() override { return valueRange; }
    double GetIncrement (bool coarse) override { return coarse ? coarseIncrement : fineIncrement; }
    double GetDefaultValue() override { return defaultValue; }
    juce::String GetDisplayString() override { return displayString; }
    juce::String GetTextForValue (double) override { return {}; }
    juce::StringArray GetHierarchicalTextForValue (double) override { return {}; }
    juce::String GetName() override { return name; }
    double GetValue() override { return value; }
    void SetValue (double) override {}
    void SetGestureActive (bool) override {}
    bool IsEditable() override { return false; }
    bool HasTextForValue() override { return false; }

    ElementRange displayRange, valueRange;
    double fineIncrement = 0, coarseIncrement = 0, defaultValue = 0, value = 0;
    juce::String displayString, name;
};

/** Reads "keyword value value ..." groups off a description, in a fixed order. */
class DescriptionReader
{
public:
    // The quote character keeps 'Low Cut' together as one token, still in its quotes; Convert
    // takes them off for text fields.
    explicit DescriptionReader (const juce::String& text) : tokens (juce::StringArray::fromTokens (text, " ", "'")) {}

    template <class... Fields>
    bool Read (const char* keyword, Fields&... fields)
    {
        // The keyword is consumed whether it matches or not, and the comma fold then fills the
        // fields from left to right. Reading past the end yields empty strings, so a short
        // description needs no check here.
        const auto found = tokens[next++] == keyword;
        (Convert (tokens[next++], fields), ...);
        return found;
    }

    // Equality catches surplus and missing tokens alike. A full description has 18 tokens; without
    // the last number there are 17, yet next has reached 18.
    bool IsAtEnd() const { return next == tokens.size(); }

private:
    static void Convert (const juce::String& token, double& number) { number = token.getDoubleValue(); }
    static void Convert (const juce::String& token, juce::String& text) { text = token.unquoted(); }

    const juce::StringArray tokens;
    int next = 0;
};

std::shared_ptr<FixedElement> ParseFixedDescription (const juce::String& description)
{
    const auto fixed = std::make_shared<FixedElement>();
    DescriptionReader reader (description);

    // The && chain fixes the order of the groups and stops at the first wrong keyword. The fields
    // read until then are discarded with the element.
    const auto isValid = reader.Read ("displayRange", fixed->displayRange.min, fixed->displayRange.max)
                         && reader.Read ("valueRange", fixed->valueRange.min, fixed->valueRange.max)
                         && reader.Read ("fineIncrement", fixed->fineIncrement)
                         && reader.Read ("coarseIncrement", fixed->coarseIncrement)
                         && reader.Read ("defaultValue", fixed->defaultValue)
                         && reader.Read ("displayString", fixed->displayString) && reader.Read ("name", fixed->name)
                         && reader.Read ("value", fixed->value) && reader.IsAtEnd();

    return isValid ? fixed : nullptr;
}

class LocalElement final : public SimpleBaseNumericDataModelElement
{
public:
    using Storage = std::shared_ptr<LocalStorageInterface>;

    // The count is part of the key, as in "Page - 4", so the same name with another count has an
    // entry of its own.
    explicit LocalElement (const LocalDataModelIndex& index)
        : key (index.name + " - " + juce::String (index.count)), count (index.count)
    {
        localStorage.ConnectOldNew (localStorage, [this] (const Storage& previous, const Storage& now)
                                    { OnLocalStorageChanged (previous, now); });
    }

    // Values are saved on each write as well; this also stores one that was never written, such as
    // the initial 0.
    ~LocalElement() override { SaveTo (localStorage); }

    ElementRange GetValueRange() override { return GetIndexRange (size_t (count)); }
    juce::String GetTextForValue (double) override { return {}; }
    double GetValue() override { return value; }
    void SetGestureActive (bool) override {}
    bool IsEnabled() override { return localStorage.Get() != nullptr; }
    bool HasTextForValue() override { return true; }

    void SetValue (double newValue) override
    {
        // Rounded first, so with a count of 4 a write of 2.6 selects 3.
        value = int (ClampToIndex (std::round (newValue), size_t (count)));
        SaveTo (localStorage);
        Announce (&ElementListener::OnValueChanged);
    }

    ConstProperty<Storage> localStorage;

private:
    void SaveTo (const Storage& storage) const
    {
        // Without storage the value lives in the element alone.
        if (storage)
            storage->Set (key.toRawUTF8(), value);
    }

    void OnLocalStorageChanged (const Storage& previous, const Storage& now)
    {
        // This has to come first, because the lines below overwrite the value that belongs to the
        // previous storage.
        SaveTo (previous);
        const auto stored = now ? now->Get (key.toRawUTF8()).value_or (0) : 0;
        // A stored number that does not fit becomes 0 and not the nearest valid one: with a count
        // of 4, a stored 4 gives 0.
        value = stored >= 0 && stored < count ? stored : 0;
        // Between two storages only the value can differ; gaining or losing one changes IsEnabled.
        Announce (previous && now ? &ElementListener::OnValueChanged : &ElementListener::OnEnabledChanged);
    }

    const juce::String key;
    const int count;
    int value = 0;
};
} // namespace

ElementPointer FixedDataModel::CreateElement (const juce::String& description)
{
    return ParseFixedDescription (description);
}

ElementPointer LocalDataModel::CreateElement (const LocalDataModelIndex& index)
{
    const auto element = std::make_shared<LocalElement> (index);
    // Ties the element to the model's storage, so that a later exchange reaches it while it is
    // alive.
    Follow (element->localStorage, localStorage);
    return element;
}
