#include "synthfx/core/StereoEffect.h"

#include "common/ScopedFlushToZero.h"

#include <utility>

namespace Belvik::Qz4M
{
bool StereoEffect::prepare (HostContext* newContext)
{
    Qz4Effect::prepare (newContext);
    preparing = true;
    playing = false;
    copyShare.snap();
    takeChoices();
    reset();

    for (int slot = 0; slot < int (values.size()); ++slot)
        reapply (slot);

    snapGlides();
    settle();
    preparing = isUnsettled = false;
    prepared = true;

    if (copyTo != nullptr) // so that later ones need no memory
    {
        copyTo (*this, copy);
        copyOutput.resize (2 * size_t (blockSize));
    }

    return true;
}

void StereoEffect::setParameter (int64_t slot, float v)
{
    if (! hasSlot (slot))
        return;

    const float before = valueOf (int (slot));
    qvDSP::setParameter (slot, v);

    // The sound goes on with the old choice until `takeChoices`.
    for (auto& choice : switches)
        if (choice.slot == slot && playing)
        {
            choice.wanted = std::exchange (values[size_t (slot)], before);
            return;
        }

    reapply (int (slot));
    isUnsettled = ! playing;
}

float StereoEffect::getParameter (int64_t slot)
{
    for (const auto& choice : switches)
        if (choice.slot == slot && choice.wanted)
            return *choice.wanted;

    return qvDSP::getParameter (slot);
}

bool StereoEffect::process (float* const* in, float* const* out, int64_t frames, uint64_t* flags, int64_t offset)
{
    if (! prepared)
        return true;

    if (tailEnded (flags, frames) && ! isBusy())
    {
        playing = false;
        copyShare.snap();
        takeChoices();
        snapGlides();
        rest (int (frames));
        return true;
    }

    if (isUnsettled)
    {
        snapGlides();
        settle();
        isUnsettled = false; // also if an effect has set slots of its own meanwhile
    }

    playing = true;
    *flags &= ~silentOutputFlag;
    const ScopedFlushToZero flush;

    for (int64_t start = offset, end = offset + frames; start < end; start += blockSize)
    {
        const auto count = int (std::min<int64_t> (blockSize, end - start));
        const Block block { in[0] + start,
                            in[1] + start,
                            out[0] + start,
                            out[1] + start,
                            count,
                            host().getControlPeriod (count),
                            host().endsControlPeriod (count) };

        if (block.controlPeriod > 0 && ! copyShare.isMoving())
            takeChoices();

        copyShare.isMoving() ? playWithCopy (block) : play (block);
    }

    finishBlock ((*flags & silentInputFlag) != 0, out, frames, offset);
    return true;
}

void StereoEffect::takeChoices()
{
    for (auto& [slot, wanted] : switches)
    {
        if (! wanted)
            continue;

        const bool isNew = descriptors[size_t (slot)].type->valueToIndex (*wanted) != indexOf (slot);

        if (isNew && playing && ! copyShare.isMoving())
        {
            constexpr float fadeSeconds = 0.0025f; // at 48 kHz, each control tick may bring a new choice
            moves.pause();
            copyTo (*this, copy);
            copyShare = LinearRamp (1.0f + settlingSeconds / fadeSeconds);
            copyShare.moveTo (0.0f, int ((settlingSeconds + fadeSeconds) * sampleRate));
        }

        qvDSP::setParameter (slot, *wanted);
        wanted.reset();

        if (isNew)
        {
            reapply (slot);
            isUnsettled = ! playing;
        }
    }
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

void StereoEffect::playWithCopy (Block block)
{
    Block before = block;
    before.outLeft = copyOutput.data();
    before.outRight = copyOutput.data() + blockSize;
    copy->play (before); // first, as the output may overwrite the input
    play (block);

    for (int frame = 0; frame < block.frames; ++frame)
        block.write (frame, lerp (block.written (frame), before.written (frame),
                                  smoothStep (std::min (copyShare.next(), 1.0f))));
}

void StereoEffect::snapGlides()
{
    for (auto* glide : glides)
        glide->snap();

    moves.settle();
}
} // namespace Belvik::Qz4M
