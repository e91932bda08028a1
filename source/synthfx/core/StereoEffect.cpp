#include "synthfx/core/StereoEffect.h"

#include "common/ScopedFlushToZero.h"

namespace Belvik::Qz4M
{
bool StereoEffect::prepare (HostContext* newContext)
{
    Qz4Effect::prepare (newContext);
    preparing = true;
    playing = false;
    reset();

    for (int slot = 0; slot < int (values.size()); ++slot)
        reapply (slot);

    snapGlides();
    settle();
    dip.prepare (sampleRate);
    preparing = false;
    prepared = true;
    return true;
}

void StereoEffect::setParameter (int64_t slot, float v)
{
    if (! hasSlot (slot))
        return;

    const bool needsDip = playing && std::find (switches.begin(), switches.end(), slot) != switches.end();
    const int choice = needsDip ? indexOf (int (slot)) : 0;
    qvDSP::setParameter (slot, v);

    if (! needsDip)
        reapply (int (slot));
    else if (indexOf (int (slot)) != choice)
        dip.request();
}

bool StereoEffect::process (float* const* in, float* const* out, int64_t frames, uint64_t* flags, int64_t offset)
{
    if (! prepared)
        return true;

    if (tailEnded (flags, frames) && ! isBusy())
    {
        if (! dip.isOpen())
            applySwitches();

        dip.finish();
        playing = false;
        snapGlides();
        rest (int (frames));
        return true;
    }

    playing = true;
    *flags &= ~silentOutputFlag;
    const ScopedFlushToZero flush;

    for (int64_t start = offset, end = offset + frames; start < end; start += blockSize)
    {
        const auto count = int (std::min<int64_t> (blockSize, end - start));
        const int controlPeriod = host().getControlPeriod (count);

        if (controlPeriod > 0 && ! dip.isOpen() && dip.isDue())
            applySwitches();

        Block block { in[0] + start,
                      in[1] + start,
                      out[0] + start,
                      out[1] + start,
                      count,
                      controlPeriod,
                      host().endsControlPeriod (count) };
        const bool isDipping = ! dip.isOpen();

        if (isDipping) // also what goes in: a seam in an effect's memory would click when it is heard
        {
            block.transform ([copy = dip] (Stereo x) mutable { return copy.next() * x; });
            block.inLeft = block.outLeft;
            block.inRight = block.outRight;
        }

        play (block);

        if (isDipping)
            block.transform ([this] (Stereo x) { return dip.next() * x; });
    }

    finishBlock ((*flags & silentInputFlag) != 0, out, frames, offset);
    return true;
}

void StereoEffect::play (Block block)
{
    if (block.controlPeriod > 0)
    {
        for (auto* glide : glides)
            glide->begin (controlStep, block.controlPeriod);

        for (auto* gain : gains)
            gain->goByDecibels (controlStep * float (block.controlPeriod), block.controlPeriod);
    }

    for (int done = 0, count = 0; done < block.frames; done += count)
    {
        count = moves.advance (block.frames - done);
        render (block.part (done, count));
    }
}

void StereoEffect::move (float& value, float* slope, Scale scale, float target)
{
    moves.start (value, slope, scale, target);

    if (! playing)
        moves.settle();
}

void StereoEffect::applySwitches()
{
    for (int slot : switches)
        reapply (slot);
}

void StereoEffect::snapGlides()
{
    for (auto* glide : glides)
        glide->snap();

    moves.settle();
}
} // namespace Belvik::Qz4M
