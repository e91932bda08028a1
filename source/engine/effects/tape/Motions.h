// What the tape can do, and what follows what: switches ask for motions, and a wind ends in another.
#pragma once

#include <utility>

namespace Vto
{

enum class Motion
{
    playthrough,
    stopped,
    stopping,
    starting,
    rewinding,
    waitingAtEnd, // of the tape, until the rewind is let go
    fastForwarding,
    playingDelayed
};

inline bool isSilent (Motion m) { return m == Motion::stopped || m == Motion::waitingAtEnd; }

inline bool isStopOrStart (Motion m) { return m == Motion::stopping || m == Motion::starting; }

inline bool isWind (Motion m)
{
    return m == Motion::rewinding || m == Motion::waitingAtEnd || m == Motion::fastForwarding;
}

/** What can follow a wind. The head stays at that end of the tape, or comes round to the other: the tape is a loop,
    whose oldest sound lies beside the newest.

    Projects and automation keep a choice as a value from 0 to 1, so one more moves the others. Their number also stands
    in the product's parameters.json. */
struct Ending
{
    char const* name;
    Motion next;
    bool comesRound;
};

constexpr Ending rewindEndings[] { { "Stop", Motion::waitingAtEnd, false },
                                   { "Fast Forward", Motion::fastForwarding, false },
                                   { "Keep Going", Motion::rewinding, true },
                                   { "Play Delayed", Motion::playingDelayed, true } };

constexpr Ending fastForwardEndings[] { { "Playthrough", Motion::playthrough, false },
                                        { "Rewind", Motion::rewinding, false },
                                        { "Keep Going", Motion::fastForwarding, true } };

/** The motion under way, and the one that is wanted next.

    A switch whose work is done counts as off until it moves, whether or not somebody puts it out. */
class Motions
{
public:
    Motion getPresent() const { return present; }
    Motion getWanted() const { return wanted; }
    bool isStopOn() const { return stopIsOn; }

    /** Live, with both winds let go. */
    void beginAnew()
    {
        jumpTo (Motion::playthrough);
        rewindIsOn = fastForwardIsOn = false;
    }

    void beginWanted() { present = wanted; }
    void jumpTo (Motion motion) { present = wanted = motion; }
    void endWind (Ending const& ending) { wanted = ending.next; }

    void turnStop (bool on)
    {
        bool const wasOn = std::exchange (stopIsOn, on);

        if (on)
            wanted = isSilent (present) ? Motion::stopped : Motion::stopping;
        else if (wasOn)
            wanted = afterStop();
    }

    void turnRewind (bool on) { turnWind (rewindIsOn, on, Motion::rewinding); }

    void turnFastForward (bool on)
    {
        // A rewind that is held goes on, and the live signal cannot be overtaken.
        bool const isKept = wanted == Motion::playthrough || (wanted == Motion::rewinding && rewindIsOn);
        turnWind (fastForwardIsOn, on, isKept ? wanted : Motion::fastForwarding);
    }

    /** Those whose work is done, once no wind is wanted. */
    void releaseSwitches()
    {
        rewindIsOn = fastForwardIsOn = false;
        stopIsOn = stopIsOn && wanted != Motion::playthrough;
    }

private:
    Motion afterStop() const
    {
        switch (present)
        {
            case Motion::stopped:
            case Motion::waitingAtEnd:
            case Motion::stopping:
            case Motion::starting: return Motion::starting;
            case Motion::rewinding: return Motion::playingDelayed; // what it has come back to
            default: return Motion::playthrough;                   // where a fast forward was going
        }
    }

    void turnWind (bool& isOn, bool on, Motion wind)
    {
        bool const wasOn = std::exchange (isOn, on);

        if (on)
            wanted = wind;
        else if (wasOn && isWind (wanted)) // else a stop began on the same bar line, and is what was meant
            wanted = afterWind();
    }

    Motion afterWind() const
    {
        return rewindIsOn         ? Motion::rewinding
               : fastForwardIsOn  ? Motion::fastForwarding
               : isWind (present) ? Motion::playingDelayed
                                  : present; // nothing has moved yet
    }

    Motion present = Motion::playthrough, wanted = Motion::playthrough;
    bool stopIsOn = false, rewindIsOn = false, fastForwardIsOn = false;
};

} // namespace Vto
