// Delay memory that is silenced without being cleared, and the ways in which effects read it.
#pragma once

#include "insertfx/dsp/Block.h"
#include "insertfx/dsp/Delayline.h"
#include "insertfx/dsp/Maths.h"

namespace InsertFx
{
inline DelayTap tapAtRest (float time) { return { time, time, time, 1.0f, 1.0f }; }

/** Times are in samples. Read either sample by sample, or a whole block before that block is written. */
template <int size>
class DelayMemory
{
public:
    void reset() { DelaylineInitialize (&line, cells, size); }

    void write (float sample)
    {
        cells[line.writeIndex] = sample;
        line.writeIndex = (line.writeIndex - 1) & mask;
        line.unwritten = std::max (line.unwritten - 1, 0);
    }

    void write (const MonoBlock& block)
    {
        for (const float sample : block)
            write (sample);
    }

    /** The time is held off both ends, where the cell under the write index would pass for a recent one. */
    float readSample (float time) const { return interpolate (line.writeIndex, limit (time, 1.0f, size - 2)); }

    /** Each frame has a time of its own. */
    MonoBlock readGliding (const MonoBlock& times) const
    {
        MonoBlock block;
        for (int n = 0; n < blockSize; ++n)
            block[n] = interpolate (line.writeIndex - n, blockTime (times[n]));
        return block;
    }

    /** One time for the whole block. Unlike the other reads, this one comes out a sample short of its time. */
    MonoBlock readSteady (float time) const
    {
        MonoBlock block;
        for (int n = 0; n < blockSize; ++n)
            block[n] = interpolate (line.writeIndex - n - 1, blockTime (time));
        return block;
    }

    /** Moves the tap one block towards the time and reads through its crossfade. */
    MonoBlock readCrossfading (DelayTap& tap, float time) const
    {
        tap.targetTime = time;
        DelayTapUpdate (&tap);
        MonoBlock block = readSteady (tap.time);

        if (tap.time != tap.previousTime)
            mix (block, readSteady (tap.previousTime), tap.fade);

        return block;
    }

private:
    static constexpr int mask = size - 1;

    /** A shorter time would reach samples of the block that is yet to be written. Times beyond the memory wrap. */
    static float blockTime (float time) { return limit (time, blockSize + 1, 1 << 30); }

    float interpolate (int origin, float time) const
    {
        const int whole = int (time);
        const float fraction = time - float (whole);
        return at (origin + whole) * (1.0f - fraction) + at (origin + whole + 1) * fraction;
    }

    float at (int position) const
    {
        const int index = position & mask;
        return line.unwritten == 0 || index > line.unwritten ? cells[index] : 0.0f;
    }

    float cells[size];
    Delayline line {};
};

template <int size>
struct StereoDelayMemory
{
    void reset()
    {
        left.reset();
        right.reset();
    }

    void write (Frame frame)
    {
        left.write (frame[0]);
        right.write (frame[1]);
    }

    void write (const StereoBlock& block)
    {
        left.write (channelOf (block, 0));
        right.write (channelOf (block, 1));
    }

    Frame readSample (Frame times) const { return Frame { left.readSample (times[0]), right.readSample (times[1]) }; }

    /** The left time reads the right channel's memory, and the other way round. */
    Frame readOpposite (Frame times) const { return Frame { right.readSample (times[0]), left.readSample (times[1]) }; }

    StereoBlock readGliding (const MonoBlock& times) const
    {
        return interleave (left.readGliding (times), right.readGliding (times));
    }

    StereoBlock readSteady (float time) const { return interleave (left.readSteady (time), right.readSteady (time)); }

    DelayMemory<size> left, right;
};
} // namespace InsertFx
