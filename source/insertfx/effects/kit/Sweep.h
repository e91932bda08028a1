// The slow waves that move the modulation effects.
//
// A sweep is reset with the part of a cycle by which its right channel leads, takes the converted "Rate", and gives
// one value from -1 to 1 for each channel and block.
#pragma once

#include "insertfx/dsp/Block.h"
#include "insertfx/dsp/Lfo.h"
#include "insertfx/dsp/Maths.h"

namespace InsertFx
{
/** How much of the rate table "Rate" covers, in percent. All start at 0.04 Hz. */
enum class RateRange
{
    slow = 30,   ///< up to 0.63 Hz
    medium = 50, ///< up to 4 Hz
    fast = 65    ///< up to 16 Hz
};

/** The LFO's value for this block; moves it on to the next. */
inline float advance (LFO& lfo)
{
    const float value = lfo.lookup (lfo.phase);
    lfo.phase += lfo.incrementPerBlock;

    if (lfo.phase >= 1.0f)
        lfo.phase -= 1.0f;

    return value;
}

/** Two free-running sines. */
template <RateRange range>
class FreeSweep
{
public:
    FreeSweep()
    {
        LFOInitialize (&left);
        LFOInitialize (&right);
    }

    void reset (float lead)
    {
        LFOSetPhase (&left, 0.0f);
        LFOSetPhase (&right, lead);
    }

    void setRate (float rate)
    {
        // The effects run at twice the table's rate.
        const float increment =
            lookup (gY47FunctionFXLfoRateToIncrement, rate * (float (range) / 100.0f)) * (2.0f / blockSize);
        LFOSetRate (&left, increment);
        LFOSetRate (&right, increment);
    }

    void sync() {}
    Metronome* clock() { return nullptr; }
    Frame next() { return Frame { advance (left), advance (right) }; }

private:
    LFO left, right;
};

/** A wave on the tempo clock, which crossfades to a new note duration. */
template <int shape>
class NoteSweep
{
public:
    void reset (float newLead) { lead = newLead; }
    void setRate (float note) { LFOBeatSyncSet (&lfo, int (note)); }
    void sync() { LFOBeatSyncInit (&lfo, shape, lfo.requested); }
    Metronome* clock() { return &metronome; }

    Frame next()
    {
        LFOBeatSyncUpdate (&lfo);
        return Frame { LFOBeatSyncRead (&metronome, &lfo, 0.0f), LFOBeatSyncRead (&metronome, &lfo, lead) };
    }

private:
    Metronome metronome;
    float lead = 0.0f;
    LFOBeatSync lfo {};
};

constexpr float quadrature = 0.25f;

/** From a sweep's -1..1 to 0..1. */
inline Frame unipolar (Frame sweep) { return (sweep + 1.0f) * 0.5f; }

/** Spreads the steps that a sweep makes from block to block over the samples between them. */
class TapSwing
{
public:
    void reset() { offset = Frame {}; }

    Frame next (Frame target) { return offset = approach (offset, target, 0.995f); }

private:
    Frame offset {};
};
} // namespace InsertFx
