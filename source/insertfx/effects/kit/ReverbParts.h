// The lines, allpasses and filters that the reverbs are built from.
#pragma once

#include "insertfx/dsp/Block.h"
#include "insertfx/dsp/Maths.h"

namespace InsertFx
{
inline int millisecondsToSamples (float milliseconds) { return int (milliseconds * (Y47SampleRate / 1000.0f)); }

/** A delay that is read and written in whole blocks. All lines of a reverb share one frame counter, `now`.
    Unlike DelayMemory it is cleared at a reset, which spares each of the many reads a test. */
template <int size>
class ReverbLine
{
public:
    void reset (float milliseconds = 0.0f)
    {
        std::fill_n (cells, size, 0.0f);
        length = std::clamp (millisecondsToSamples (milliseconds), blockSize, size);
    }

    /** At the line's own length, before the block is written. */
    MonoBlock read (unsigned now) const { return read (now, length); }

    MonoBlock read (unsigned now, int delay) const
    {
        const int start = int ((now - unsigned (delay)) % size);
        MonoBlock block;

        if (start + blockSize <= size)
            std::copy_n (cells + start, blockSize, block.begin());
        else
            for (int n = 0; n < blockSize; ++n)
                block[n] = cells[(start + n) % size];

        return block;
    }

    void write (unsigned now, const MonoBlock& block) { std::copy_n (block.begin(), blockSize, cells + now % size); }

    /** An allpass around this line, whose output the caller has read and may have filtered. */
    void allpass (unsigned now, MonoBlock& signal, const MonoBlock& delayed, float gain)
    {
        float* const written = cells + now % size;

        for (int n = 0; n < blockSize; ++n)
        {
            const float inner = signal[n] - gain * delayed[n];
            written[n] = inner;
            signal[n] = delayed[n] + gain * inner;
        }
    }

    void allpass (unsigned now, MonoBlock& signal, float gain) { allpass (now, signal, read (now), gain); }

private:
    float cells[size];
    int length = blockSize;
};

using DiffuserLine = ReverbLine<4096>;
using TankLine = ReverbLine<8192>;
using RingLine = ReverbLine<32768>;

/** The tuning of "Lo Cut" and "Hi Cut", which all filters of a reverb share; each brings its own memory. */
class CutFilters
{
public:
    struct Memory
    {
        float low = 0.0f, high = 0.0f;
    };

    /** From the control to a cutoff fraction: 20 Hz up to 1 kHz, and 20 kHz down to 2 kHz. */
    static float loCutFraction (float control) { return 0.49649322f + 0.281175703f * control; }
    static float hiCutFraction (float control) { return 0.992986441f - 0.165497735f * control; }

    void tune (float lowFraction, float highFraction)
    {
        loCutCoef = gY47FunctionFXFilterOnePoleHighpass[int (Y47_TABLE_STEPS * lowFraction)];
        hiCutCoef = gY47FunctionFXFilterOnePoleHighpass[int (Y47_TABLE_STEPS * highFraction)];
    }

    void cutBoth (MonoBlock& block, Memory& memory) const
    {
        const CutFilters tuning = *this;
        Memory state = memory;

        for (float& sample : block)
            sample = tuning.hiCut (tuning.loCut (sample, state.low), state.high);

        memory = state;
    }

    void cutHighs (MonoBlock& block, float& memory) const
    {
        const CutFilters tuning = *this;
        float state = memory;

        for (float& sample : block)
            sample = tuning.hiCut (sample, state);

        memory = state;
    }

private:
    float loCut (float input, float& state) const
    {
        const float loCutGain = (loCutCoef + 1.0f) * 0.5f;
        const float loCutFeedback = loCutCoef - 1.0f;
        const float output = loCutGain * input + loCutFeedback * state;
        state = loCutGain * input + loCutCoef * state;
        return output;
    }

    /** A shelf: it takes 6 dB off the highs and never more. */
    float hiCut (float input, float& state) const
    {
        constexpr float depth = 0.498813003f;
        const float hiCutGain = (hiCutCoef + 1.0f) * 0.5f;
        const float hiCutLeak = (hiCutCoef - 1.0f) * -depth;
        const float output = input - depth * hiCutGain * input + hiCutLeak * state;
        state = hiCutGain * input + hiCutCoef * state;
        return output;
    }

    float loCutCoef = 0.0f, hiCutCoef = 0.0f;
};
} // namespace InsertFx
