// Samples or frames that are written round and round. How they are read is up to the heir.
#pragma once

#include "engine/dsp/ZeroedArray.h"

#include <algorithm>
#include <utility>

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

        if (newLength == length)
            return wipe();

        items.resize ((size_t) newLength + 1);
        length = newLength;
        position = stale = 0;
        wrapped = false;
    }

    void makeResident() { items.makeResident(); }

    /** However long the ring is, this takes no time: what it held is not read again. Notes begin with it. */
    void clear()
    {
        stale = std::max (stale, wrapped ? length : position);
        position = 0;
        wrapped = false;
    }

    /** The same for a ring whose memory is read as it lies. Touches only what was written. */
    void wipe()
    {
        clear();
        items.clear ((size_t) std::exchange (stale, 0));
    }

    int size() const { return length; }

    void write (T x)
    {
        items[(size_t) position] = x;
        advance();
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

private:
    int stale = 0; // how far it was written before it was cleared
};

} // namespace Vto
