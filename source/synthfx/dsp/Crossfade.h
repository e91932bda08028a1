#pragma once

#include "synthfx/core/Stereo.h"

namespace Belvik::Qz4M
{
/** Fades from one setting to the next. A change that arrives meanwhile waits until the running fade has ended.

    A fade begins and ends with a control period, so it sounds the same however the host cuts its blocks.
*/
template <typename Setting>
class Crossfade
{
public:
    void set (const Setting& setting)
    {
        wanted = setting;
        isPending = true;
    }

    /** Before a block: true when it fades. The last control period of a fade is stretched to end with it. */
    bool begin (float controlStep, Block block)
    {
        if (block.controlPeriod == 0)
            return isRunning;

        const auto frames = float (block.controlPeriod);

        if (isPending && position == 0.0f)
        {
            to = wanted;
            isPending = false;
            isRunning = true;
        }

        step = controlStep * frames + position > 1.0f ? (1.0f - position) / frames : controlStep;
        return isRunning;
    }

    float next() { return position += step; }

    /** After a block: true when the fade has ended with it. */
    bool end (Block block)
    {
        if (! block.endsControlPeriod || position <= 0.99f)
            return false;

        finish();
        return true;
    }

    void snap()
    {
        to = wanted;
        isPending = false;
        finish();
    }

    /** The control step with which a glide arrives together with the fade. */
    float getGlideStep() const { return step / (1.0f - position); }
    const Setting& getWanted() const { return wanted; }
    bool isDue() const { return isPending || isRunning; }

    Setting from {}, to {}; ///< equal while no fade runs

private:
    void finish()
    {
        from = to;
        position = 0.0f;
        isRunning = false;
    }

    Setting wanted {};
    float position = 0.0f, step = 0.0f;
    bool isPending = false, isRunning = false;
};
} // namespace Belvik::Qz4M
