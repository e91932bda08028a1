#include "engine/dsp/Transitions.h"
#include "tools/support/Signals.h"

#include <gtest/gtest.h>

using namespace signals;

namespace
{
void play (Vto::Gliding<float>& gain, int frames, Signal& heard)
{
    gain.duringPiece (0, frames,
                      [&] (auto next, int, int count) { std::generate_n (std::back_inserter (heard), count, next); });
}

TEST (Gliding, IsTheSameFromEveryStartOfASong)
{
    // The host's start sets the control ticks anew, here a while after a jump.
    auto const performAfter = [] (int frames)
    {
        Vto::Gliding<float> gain;
        Signal before, heard;
        gain.set (1);
        play (gain, frames, before);

        for (int tick = 0; tick < 20; ++tick)
        {
            gain.set (std::sin ((float) tick));
            play (gain, 128, heard);
        }

        return slice (heard, 2 * 128);
    };

    for (int frames : { 5, 37, 64, 200 })
        EXPECT_EQ (performAfter (frames), performAfter (1000)) << frames;
}

TEST (Gliding, FollowsAnLfoAlsoWithShortTicks)
{
    for (int const period : { 32, 64, 128 })
    {
        Vto::Gliding<float> gain;
        Signal heard;

        for (int frame = 0; frame < 44100; frame += period)
        {
            gain.set (std::sin ((float) frame * 0.0028f)); // 20 Hz
            play (gain, period, heard);
        }

        EXPECT_NEAR (peakOf (slice (heard, 4410)), 0.97f, 0.04f) << period;
    }
}
} // namespace
