#pragma once

#include "datamodel/Modifiers.h"

#include <chrono>

/** "Hold/": the peak of a meter. It keeps the value of largest magnitude for three seconds, then falls towards the
    present one by a whole range in another three. Disabled over a range that does not contain 0. */
class HoldingElement final : public ReadOnlyDelegatingElement
{
public:
    using Clock = std::chrono::steady_clock;

    explicit HoldingElement (const ElementHandle&);

    /** Lets the value fall. */
    void Tick();

    juce::String GetDisplayString() override { return inner->GetTextForValue (held); }
    double GetValue() override { return held; }
    bool IsEnabled() override;

    std::function<Clock::time_point()> now = Clock::now;

private:
    double ReadValue() { return inner->IsEnabled() ? inner->GetValue() : 0; }
    ElementRange ReadRange() { return inner->IsEnabled() ? inner->GetValueRange() : ElementRange(); }
    void Restart();
    void TakeValue();

    void OnValueChanged (ElementPointer) override;
    void OnRangeChanged (ElementPointer) override;
    void OnEnabledChanged (ElementPointer) override;
    void OnElementChanged (ElementPointer) override;

    ElementRange range;
    double held = 0;
    double peak = 0;   // where the fall starts
    double latest = 0; // where it ends
    Clock::time_point holdStart;
};

/** Ticks its elements while anybody listens to one of them. */
class HoldingDataModel : public WrappingModel<juce::String, HoldingElement>, private juce::Timer
{
public:
    explicit HoldingDataModel (NumericDataModel<juce::String>& lookup);

private:
    void OnActiveChanged (bool isActive);
    void timerCallback() override;
};
