#pragma once

// An element seen as a list of positions 0, 1, 2 ... All conversions answer 0 for an element that has no positions.

#include "datamodel/Element.h"

/** One position for each fine step. An index past the last one gives a value past the range. */
unsigned ElementValueToIndex (NumericDataModelElement&, double value);
double ElementIndexToValue (NumericDataModelElement&, unsigned index);

/** A given number of positions, spread evenly over the range. */
unsigned ElementValueToIndex (NumericDataModelElement&, unsigned numPositions, double value);
double ElementIndexToValue (NumericDataModelElement&, unsigned index, unsigned numPositions);

/** A value as an index into a list that is not empty: the fraction is dropped, what lies outside takes the nearer
    end, and not-a-number the first entry. */
size_t ClampToIndex (double value, size_t size);

/** The range of an element whose values are the indices of a list that is not empty. */
inline ElementRange GetIndexRange (size_t size) { return { 0, double (size - 1) }; }
