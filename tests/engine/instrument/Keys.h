// Short names for the keys that tests press and the frames that they wait for.
#pragma once

#include "tools/support/InstrumentRig.h"

enum Key
{
    c = 60,
    d = 62,
    e = 64,
    f = 65
};

constexpr int tick = InstrumentRig::tick;
