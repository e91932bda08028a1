// The callbacks of a descriptor, written once for all effects.
#pragma once

#include "common/ScopedFlushToZero.h"
#include "insertfx/FxBase.h"
#include "insertfx/dsp/Block.h"
#include "insertfx/dsp/Maths.h"
#include "insertfx/effects/kit/Parameters.h"

#include <cstddef>
#include <cstring>
#include <new>

namespace InsertFx
{
/** An effect is a struct with `params` (unless it has none), reset() and process (StereoBlock&). It replaces those of
    these hooks that it needs. Its members initialise themselves, except delay memory, which may be many megabytes. */
struct Effect
{
    /** A parameter was set: maps its converted value to the DSP's unit, and acts on it if it does not glide. */
    void convert (int /*index*/, float& /*value*/) {}

    static float smoothing (int /*index*/) { return gFxParamSmoothCoeff; }

    /** A smoothed value has moved: hands it to the filter or curve that it tunes. */
    void apply (int /*index*/, float /*value*/) {}

    /** The smoothed values have jumped to their targets, as also after reset(): ends the effect's own glides. */
    void sync() {}

    /** Hosts rely on the clock standing at the very start of the state. */
    Metronome* clock() { return nullptr; }
};

/** The table is an array of FXPARAM, or noParameters. */
template <typename Fx, const auto& table>
class Shell
{
public:
    static constexpr int numParams = int (std::size (table));

    static int getParam (void* state, int index)
    {
        if constexpr (numParams > 0)
            if (isParameter (index))
                return effectIn (state).params.raw[index];

        return 0;
    }

    static int setParam (void* state, int index, int value)
    {
        return change (state, index, [=] (auto& params) { params.raw[index] = value; });
    }

    static int setParamModulation (void* state, int index, float modulation)
    {
        return change (state, index, [=] (auto& params) { params.modulation[index] = modulation; });
    }

    static int init (void* state)
    {
        // The host sets the clock later; until then it holds a tempo instead of garbage.
        if (auto* clock = (new (state) Fx)->clock())
            MetronomeInitialize (clock, Y47SampleRate);

        for (int i = 0; i < numParams; ++i)
            setParam (state, i, table[i].defaultValue);

        return reset (state);
    }

    static int reset (void* state)
    {
        effectIn (state).reset();
        sync (state);
        return 0;
    }

    static void sync (void* state)
    {
        Fx& effect = effectIn (state);

        if constexpr (numParams > 0)
        {
            static_assert (sizeof (effect.params) == sizeof (Parameters<numParams>),
                           "The table does not fit the effect");
            std::copy_n (effect.params.converted, numParams, effect.params.smoothed);

            for (int i = 0; i < numParams; ++i)
                effect.apply (i, effect.params.smoothed[i]);
        }

        effect.sync();
    }

    static void process (void* state, int, float* frames, int)
    {
        const ScopedFlushToZero flush;
        Fx& effect = effectIn (state);

        if constexpr (numParams > 0)
            glide (effect);

        // A copy, because the host's buffer need not be aligned for frames.
        StereoBlock block;
        std::memcpy (block.data(), frames, sizeof (block));
        effect.process (block);
        std::memcpy (frames, block.data(), sizeof (block));
    }

    static void destroy (void* state) { effectIn (state).~Fx(); }

    static Metronome* getMetronome (void* state) { return effectIn (state).clock(); }

private:
    static Fx& effectIn (void* state) { return *static_cast<Fx*> (state); }

    static bool isParameter (int index) { return index >= 0 && index < numParams; }

    template <typename Write>
    static int change (void* state, int index, [[maybe_unused]] Write write)
    {
        if constexpr (numParams > 0)
        {
            if (! isParameter (index))
                return -1;

            Fx& effect = effectIn (state);
            auto& params = effect.params;
            const FXPARAM& row = table[index];

            write (params);
            params.converted[index] = FxParamConverter (unsigned (row.type), params.raw[index], float (row.minValue),
                                                        float (row.maxValue), row.scale, params.modulation[index]);
            effect.convert (index, params.converted[index]);
        }

        return 0;
    }

    static void glide (Fx& effect)
    {
        for (int i = 0; i < numParams; ++i)
        {
            float& smoothed = effect.params.smoothed[i];
            const float next = approach (smoothed, effect.params.converted[i], Fx::smoothing (i));

            if (next != smoothed)
            {
                smoothed = next;
                effect.apply (i, next);
            }
        }
    }
};

inline constexpr std::array<FXPARAM, 0> noParameters {};
inline constexpr const char* noPages[] = { "." };

/** A state size is given where the published one is a fixed number. */
template <typename Fx, const auto& table, size_t stateSize = sizeof (Fx), size_t numPageEntries = 1>
constexpr FXBASE describe (const char* name, const char* const (&pageNames)[numPageEntries] = noPages)
{
    static_assert (sizeof (Fx) <= stateSize && alignof (Fx) <= alignof (std::max_align_t));
    using Callbacks = Shell<Fx, table>;

    return { name,
             std::data (table),
             Callbacks::numParams,
             numPageEntries - 1,
             pageNames,
             stateSize,
             Callbacks::getParam,
             Callbacks::setParam,
             Callbacks::init,
             Callbacks::reset,
             Callbacks::sync,
             Callbacks::process,
             Callbacks::setParamModulation,
             Callbacks::destroy,
             Callbacks::getMetronome };
}
} // namespace InsertFx
