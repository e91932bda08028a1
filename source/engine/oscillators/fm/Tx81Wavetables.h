// The sixteen waves of the FM operators: a sine and a pointed hump, halved, doubled in speed and rectified.
#pragma once

#include "engine/oscillators/wavetable/WavetableDefinition.h"

namespace Vto
{

class Tx81Wavetables
{
public:
    static constexpr int count = 16, length = 4096;

    /** Built by the first call, which therefore must not come from the rendering thread. */
    static Tx81Wavetables const& get();

    Wavetable const& operator[] (int index) const { return tables[(size_t) std::clamp (index, 0, count - 1)]; }

private:
    Tx81Wavetables();

    std::vector<Wavetable> tables;
};

} // namespace Vto
