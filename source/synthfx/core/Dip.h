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
        height = 1.0f;
    }

    bool isOpen() const { return height == 1.0f && ! isRequested; }

    /** At a control tick: true when it is silent, and the moment for the change. */
    bool isDue()
    {
        const bool isSilent = isClosing && height == 0.0f;
        isRequested = isRequested && ! isSilent;
        isClosing = isClosing ? ! isSilent : isRequested && height == 1.0f;
        return isSilent;
    }

    /** The next frame's gain. */
    float next()
    {
        height = std::clamp (height + (isClosing ? -step : step), 0.0f, 1.0f);
        return height * height * (3.0f - 2.0f * height);
    }

private:
    float step = 1.0f, height = 1.0f;
    bool isRequested = false, isClosing = false;
};
} // namespace Belvik::Qz4M
