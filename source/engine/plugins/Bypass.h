// Whether a plug-in is switched off, and its way there and back.
#pragma once

#include <atomic>
#include <cstdint>

namespace Vto
{

/** Reads and writes like a bool, from any thread: that is what is wanted. What is belongs to the rendering thread.

    An effect does not jump. On its way back its input fades in first, while nothing is heard of it yet, since filters
    and delays would ring from a step; then its output takes the place of what the bypass let through. The way out is
    the same backwards, so that what it sends elsewhere fades, too. VtoEffect::getBypassFade says how long. */
class Bypass
{
public:
    Bypass& operator= (bool on)
    {
        for (uint32_t now = switches; isOn (now) != on && ! switches.compare_exchange_weak (now, now + 1);)
            ;

        return *this;
    }

    operator bool() const { return isOn (switches); }

    // Rendering thread, or under a RenderHold

    bool isAsWanted() const { return followed == switches && state != State::fading; }

    /** The plug-in runs as if there were no bypass. */
    bool isOver() const { return state == State::over; }

    /** The plug-in does not run. */
    bool isComplete() const { return state == State::complete; }

    /** Takes over what is wanted. True when the plug-in has stopped running, starts again, or did both in between. */
    bool follow (int64_t frame, int fadeFrames);

    /** How many of the next frames the plug-in runs for: on its way out, those up to the end of the fade. */
    int getRunningFrames (int64_t frame, int frames) const;

    /** In a fade: the gain of the input that the plug-in gets, and the share of its output that is heard. */
    float inputGainAt (int64_t frame) const;
    float heardAt (int64_t frame) const;

private:
    enum class State : uint8_t
    {
        over,
        fading,
        complete
    };

    int framesToGo (int64_t frame) const;
    float presenceAt (int64_t frame) const;
    static bool isOn (uint32_t switches) { return switches % 2 != 0; }

    std::atomic<uint32_t> switches { 0 }; // so far, since off and on again is news as well
    uint32_t followed = 0;
    State state = State::over;
    int length = 0; // of a whole fade
    int64_t end = 0;
};

} // namespace Vto
