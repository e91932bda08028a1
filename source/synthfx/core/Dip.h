#pragma once

#include <algorithm>

namespace Belvik::Qz4M
{
/** A gap in the sound, too short to be missed, for a change that would click. Both ends of the way down and up are
    round, so that a bass tone has no corner.
*/
class Dip
{
public:
    void prepare (float rate)
    {
        constexpr float seconds = 0.005f;
        step = 1.0f / (seconds * rate);
        finish();
    }

    /** What is requested on the way up waits for a dip of its own. */
    void request() { isRequested = true; }

    void finish()
    {
        isRequested = isClosing = false;
        height = top;
    }

    bool isOpen() const { return height == top && ! isRequested; }

    /** At a control tick: true when it is silent, and the moment for the change. */
    bool isDue()
    {
        const bool isSilent = isClosing && height == 0.0f;
        isRequested = isRequested && ! isSilent;

        if (isSilent)
            isClosing = false;
        else if (isRequested && height == top)
        {
            isClosing = true;
            height = 1.0f;
        }

        return isSilent;
    }

    /** The next frame's gain. */
    float next()
    {
        height = std::clamp (height + (isClosing ? -step : step), 0.0f, top);
        const float gain = std::min (height, 1.0f);
        return gain * gain * (3.0f - 2.0f * gain);
    }

private:
    static constexpr float top = 3.0f; ///< beyond 1 it rests, so that a choice that never does won't mute the sound

    float step = 1.0f, height = top;
    bool isRequested = false, isClosing = false;
};
} // namespace Belvik::Qz4M
