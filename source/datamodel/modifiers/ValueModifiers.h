#pragma once

// Modifiers that map values. They show the texts of the inner element, so the value of a typed text is mapped, too.

#include "datamodel/Modifiers.h"

/** "AffineMap[scale,offset]/": scale x value + offset. A negative scale mirrors the value, as "Invert/" does. */
class AffineMapElement final : public FixedDelegatingElement
{
public:
    AffineMapElement (const ElementHandle& element, const AffineMapDataModelIndexType& index)
        : FixedDelegatingElement (element), scale (index.scale), offset (index.offset)
    {
    }

    ElementRange GetDisplayRange() override { return Map (inner->GetDisplayRange()); }
    ElementRange GetValueRange() override { return Map (inner->GetValueRange()); }
    double GetIncrement (bool coarse) override { return std::abs (scale) * inner->GetIncrement (coarse); }
    double GetDefaultValue() override { return Map (inner->GetDefaultValue()); }
    double GetValueForText (juce::String text) override { return Map (inner->GetValueForText (text)); }
    double GetValue() override { return Map (inner->GetValue()); }

    void SetValue (double value) override
    {
        if (scale != 0)
            FixedDelegatingElement::SetValue ((value - offset) / scale);
    }

private:
    double Map (double value) const { return scale * value + offset; }
    ElementRange Map (ElementRange range) const
    {
        // Widgets and modifiers count from the lower end.
        const auto a = Map (range.min), b = Map (range.max);
        return { std::min (a, b), std::max (a, b) };
    }

    const double scale, offset;
};

/** "Invert/": mirrors the value within its range. */
class InvertingElement final : public FixedDelegatingElement
{
public:
    using FixedDelegatingElement::FixedDelegatingElement;

    double GetDefaultValue() override { return Mirror (inner->GetDefaultValue()); }
    double GetValueForText (juce::String text) override { return Mirror (inner->GetValueForText (text)); }
    double GetValue() override { return Mirror (inner->GetValue()); }
    void SetValue (double value) override { FixedDelegatingElement::SetValue (Mirror (value)); }

    ElementRange GetDisplayRange() override
    {
        const auto range = inner->GetDisplayRange();
        return { Mirror (range.max), Mirror (range.min) };
    }

private:
    double Mirror (double value) const
    {
        const auto range = inner->GetValueRange();
        return range.min + range.max - value;
    }

    void OnRangeChanged (ElementPointer) override
    {
        Announce (&ElementListener::OnRangeChanged, &ElementListener::OnValueChanged);
    }
};

/** "NonZero/": 1 unless the value is 0. */
class NonZeroElement final : public ReadOnlyDelegatingElement
{
public:
    using ReadOnlyDelegatingElement::ReadOnlyDelegatingElement;

    ElementRange GetDisplayRange() override { return GetValueRange(); }
    ElementRange GetValueRange() override { return { 0, 1 }; }
    double GetDefaultValue() override { return inner->GetDefaultValue() == 0 ? 0 : 1; }
    double GetValue() override { return inner->GetValue() == 0 ? 0 : 1; }

private:
    void OnRangeChanged (ElementPointer) override
    {
        Announce (&ElementListener::OnRangeChanged, &ElementListener::OnValueChanged);
    }
};

/** "DisableCoarseIncrement/": every step is a fine one. */
class FineIncrementElement final : public FixedDelegatingElement
{
public:
    using FixedDelegatingElement::FixedDelegatingElement;

    double GetIncrement (bool) override { return inner->GetIncrement (false); }
};
