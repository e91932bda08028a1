// The transposition of an arpeggio, which grows with each cycle and turns or starts over at a limit.
#pragma once

namespace Vto
{

class ArpShift
{
public:
    /** At the limit the plain options land on it, while the floating ones carry the overshoot over. */
    enum LimitOption
    {
        stop,
        restart,
        unipolar,
        bipolar,
        floatRestart,
        floatUnipolar,
        floatBipolar,
        numLimitOptions
    };

    /** One cycle on. False: the arpeggio is to stop. */
    bool advance();
    void reset();

    int step = 0, limit = 0; // semitones
    LimitOption option = unipolar;
    int offset = 0; // semitones

private:
    void turn();

    bool rising = true;
    int travel = 0; // towards the limit; below 0 on the far side of a bipolar swing
};

} // namespace Vto
