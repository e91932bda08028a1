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

        if (newLength == length)
            return clear();

        items.resize ((size_t) newLength);
        length = newLength;
        position = 0;
        wrapped = false;
    }

    void makeResident() { items.makeResident(); }

    /** Touches only the memory that was written. */
    void clear()
    {
        items.clear ((size_t) (wrapped ? length : position));
        position = 0;
        wrapped = false;
    }

    int size() const { return length; }

    void write (T x)
    {
        items[(size_t) position] = x;
        advance();
    }

    /** What the next write replaces. */
    T oldest() const { return items[(size_t) position]; }

protected:
    void advance()
    {
        if (++position == length)
        {
            position = 0;
            wrapped = true;
        }
    }

    ZeroedArray<T> items;
    int length = 0, position = 0;

private:
    bool wrapped = false;
};

} // namespace Vto
