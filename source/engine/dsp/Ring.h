// Samples or frames that are written round and round. How they are read is up to the heir.
#pragma once

#include "engine/dsp/ZeroedArray.h"

#include <algorithm>

namespace Vto
{

template <class T, int leastLength>
class Ring
{
public:
    /** In prepare() only. Silent afterwards. */
    void resize (int newLength)
    {
        newLength = std::max (newLength, leastLength);

        if (newLength != length)
            items.resize ((size_t) newLength + 1);

        length = newLength;
        clear();
    }

    void makeResident() { items.makeResident(); }

    /** However long the ring is, this takes no time: what it held is not read again. Notes begin with it. */
    void clear()
    {
        position = 0;
        wrapped = false;
    }

    int size() const { return length; }

    void write (T x)
    {
        items[(size_t) position] = x;
        advance();
    }

    /** The same for many: calls fill (place, first, count) for each stretch of the ring that they go to. */
    template <class F>
    void write (int total, F fill)
    {
        for (int first = 0, count; first < total; first += count)
        {
            count = std::min (total - first, length - position);
            fill (items.data() + position, first, count);
            position += count - 1;
            advance();
        }
    }

    /** What the next write replaces. */
    T oldest() const { return items[wrapped ? (size_t) position : silence()]; }

protected:
    void advance()
    {
        if (++position == length)
        {
            position = 0;
            wrapped = true;
        }
    }

    /** Where to read what has not been written since the ring was cleared. */
    size_t silence() const { return (size_t) length; }

    ZeroedArray<T> items; // the ring, and a 0 behind it
    int length = 0, position = 0;
    bool wrapped = false; // all of the ring has been written
};

} // namespace Vto
