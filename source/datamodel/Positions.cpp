/*
 * Converts between an element's values and whole positions, either one per increment or a given
 * number over the range. Both directions first check that the element has positions, which also
 * keeps zero out of the divisors. Values are clamped and rounded, indices are taken as they come.
 */
#include "datamodel/Positions.h"

#include <cmath>
#include <limits>

namespace
{
unsigned RoundToIndex (double position)
{
    return unsigned (ClampToIndex (std::round (position), std::numeric_limits<unsigned>::max()));
}

bool HasSteps (NumericDataModelElement& element) { return element.IsEnabled() && element.GetIncrement (false) != 0; }

bool CanSpread (NumericDataModelElement& element, unsigned numPositions)
{
    return element.IsEnabled() && numPositions > 1 && element.GetValueRange().GetLength() != 0;
}
} // namespace

unsigned ElementValueToIndex (NumericDataModelElement& element, double value)
{
    if (! HasSteps (element))
        return 0;

    const auto range = element.GetValueRange();
    // With a range from 10 to 20 and an increment of 2, 15 lies at 2.5 and rounds up to 3; 30 is
    // clamped to 20 and gives 5.
    return RoundToIndex ((range.Clamp (value) - range.min) / element.GetIncrement (false));
}

double ElementIndexToValue (NumericDataModelElement& element, unsigned index)
{
    return HasSteps (element) ? element.GetValueRange().min + index * element.GetIncrement (false) : 0;
}

unsigned ElementValueToIndex (NumericDataModelElement& element, unsigned numPositions, double value)
{
    if (! CanSpread (element, numPositions))
        return 0;

    const auto range = element.GetValueRange();
    return RoundToIndex ((numPositions - 1) * (range.Clamp (value) - range.min) / range.GetLength());
}

double ElementIndexToValue (NumericDataModelElement& element, unsigned index, unsigned numPositions)
{
    if (! CanSpread (element, numPositions))
        return 0;

    const auto range = element.GetValueRange();
    return range.min + range.GetLength() * index / (numPositions - 1);
}

// Not-a-number fails the comparison and so gives 0. A size of 0 would wrap around in size - 1.
size_t ClampToIndex (double value, size_t size) { return value > 0 ? size_t (std::min (value, double (size - 1))) : 0; }
