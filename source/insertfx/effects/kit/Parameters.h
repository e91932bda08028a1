// The values of an effect's parameters, and the kinds of rows that parameter tables are written in.
#pragma once

#include "insertfx/dsp/FxParam.h"

namespace InsertFx
{
template <int count>
struct Parameters
{
    int raw[count] {}; ///< as the host set it, also outside the range
    float modulation[count] {};
    float converted[count] {}; ///< in the unit that the DSP works with
    float smoothed[count] {};  ///< follows the converted value by one step a block
};

namespace Row
{
constexpr FXPARAM dryWet (int defaultValue, int position = 0)
{
    return { "DryWet", FXPARAM_MIX, 0, position, defaultValue, 0, 100, 1.0f };
}

/** Converts into hundredths, whatever the range. */
constexpr FXPARAM ranged (const char* name, int defaultValue, int min, int max, int position = 0, int page = 0)
{
    return { name, FXPARAM_PERCENT, page, position, defaultValue, min, max, 1.0f };
}

constexpr FXPARAM percent (const char* name, int defaultValue, int position = 0, int page = 0)
{
    return ranged (name, defaultValue, 0, 100, position, page);
}

constexpr FXPARAM milliseconds (const char* name, int defaultValue, int position = 0)
{
    return { name, FXPARAM_MILLISECONDS, 0, position, defaultValue, 2, 2000, 1.0f };
}

/** Starts at a quarter note. */
constexpr FXPARAM note (const char* name, int longest, int shortest, int position = 0)
{
    return { name, FXPARAM_NOTE, 0, position, 9, longest, shortest, 1.0f };
}

constexpr FXPARAM cutoff (const char* name, int defaultValue, int min, int max, int position = 0, int page = 0)
{
    return { name, FXPARAM_CUTOFF, page, position, defaultValue, min, max, 1.0f };
}

/** Up to 18 dB either way, in tenths. */
constexpr FXPARAM shelfGain (const char* name, int position, int page = 0)
{
    return { name, FXPARAM_SHELF_DB, page, position, 0, -180, 180, 0.1f };
}

constexpr FXPARAM gain (const char* name, int maxDb, int position)
{
    return { name, FXPARAM_GAIN_DB, 0, position, 0, -6, maxDb, 1.0f };
}

constexpr FXPARAM onOff (const char* name, int position)
{
    return { name, FXPARAM_SWITCH, 0, position, 0, 0, 1, 1.0f };
}

/** Only keeps the rows behind it at their indices. */
constexpr FXPARAM unused (int position, int page = 0, int max = 0)
{
    return { "", FXPARAM_UNUSED, page, position, 0, 0, max, 1.0f };
}
} // namespace Row
} // namespace InsertFx
