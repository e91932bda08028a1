/*
 * Follows an inner element but lets its value sink only after a delay, like the peak mark of a
 * meter. Changes of the inner element either start a new hold or just move the level at which the
 * fall ends, while the model's timer calls Tick to do the falling. The timer runs only while the
 * model is active.
 */
#include "datamodel/modifiers/HoldingDataModel.h"

#include <cmath>

namespace
{
constexpr std::chrono::duration<double> holdTime (3), fallTime (3);
constexpr int tickIntervalMs = 50;
} // namespace

HoldingElement::HoldingElement (const ElementHandle& element) : ReadOnlyDelegatingElement (element) { Restart(); }

bool HoldingElement::IsEnabled()
{
    // Peaks are compared by magnitude and sink towards 0 from either side, so 0 has to lie within
    // the range.
    const auto present = inner->GetValueRange();
    return inner->IsEnabled() && present.min <= 0 && present.max >= 0;
}

void HoldingElement::Tick()
{
    // While the held value is no further from 0 than the present one, the hold time keeps starting
    // afresh.
    if (std::abs (held) <= std::abs (latest))
    {
        peak = held;
        holdStart = now();
        return;
    }

    // Measured from the peak, not from the last tick, so that a late tick lands on the same line.
    const auto fall = range.GetLength() * ((now() - holdStart - holdTime) / fallTime);

    if (fall > 0)
        StoreAndAnnounce (held,
                          peak > 0 ? ElementRange { latest, range.max }.Clamp (peak - fall)
                                   : ElementRange { range.min, latest }.Clamp (peak + fall),
                          &ElementListener::OnValueChanged);
}

void HoldingElement::Restart()
{
    range = ReadRange();
    held = peak = latest = ReadValue();
    holdStart = now();
}

void HoldingElement::TakeValue()
{
    latest = ReadValue();

    // An equal magnitude also renews the hold. Comparisons with NaN are false, so without the
    // second test a held NaN would never be replaced.
    if (std::abs (latest) >= std::abs (held) || std::isnan (held))
        Restart();
}

void HoldingElement::OnValueChanged (ElementPointer)
{
    TakeValue();
    Announce (&ElementListener::OnValueChanged);
}

void HoldingElement::OnRangeChanged (ElementPointer)
{
    Restart();
    // IsEnabled depends on the inner range, so a new range may change both.
    Announce (&ElementListener::OnRangeChanged, &ElementListener::OnEnabledChanged);
}

void HoldingElement::OnEnabledChanged (ElementPointer)
{
    // A disabled inner element reads as 0 over a default range, so no old peak survives.
    Restart();
    Announce (&ElementListener::OnEnabledChanged);
}

void HoldingElement::OnElementChanged (ElementPointer)
{
    // Automation arrives this way too, and must not cut a hold short.
    if (range == ReadRange())
        TakeValue();
    else
        Restart();

    Announce (&ElementListener::OnElementChanged);
}

HoldingDataModel::HoldingDataModel (NumericDataModel<juce::String>& lookupModel) : WrappingModel (lookupModel)
{
    active.Connect (&HoldingDataModel::OnActiveChanged, this);
}

void HoldingDataModel::OnActiveChanged (bool isActive)
{
    if (isActive)
        startTimer (tickIntervalMs);
    else
        stopTimer();
}

void HoldingDataModel::timerCallback()
{
    for (const auto& [path, element] : GetLiveElements<HoldingElement>())
        element->Tick();
}
