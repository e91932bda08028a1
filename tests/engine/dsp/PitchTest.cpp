#include "engine/dsp/Pitch.h"
#include "tools/support/Signals.h"

#include <gtest/gtest.h>

using namespace signals;

namespace
{
float pitchOf (Signal const& samples, float rate = 44100)
{
    Vto::PitchDetector detector;
    detector.prepare (4096);
    return detector.detect (samples.data(), (int) samples.size(), rate);
}
} // namespace

TEST (PitchDetector, FindsTheFundamentalOfSinesAndSaws)
{
    for (float const rate : { 44100.0f, 96000.0f })
        for (double const hz : { 110.0, 440.0, 1234.0, 2500.0 })
        {
            auto const liftedSaw = generate (5000, [&] (int i) { return 3 + std::fmod (i * hz / rate, 1); });
            EXPECT_NEAR (pitchOf (sine (hz / rate, 4096), rate), hz, hz * 0.002);
            EXPECT_NEAR (pitchOf (liftedSaw, rate), hz, hz * 0.005);
        }
}

TEST (PitchDetector, HasNoEstimateWithoutAPeriod)
{
    for (auto const& samples : { Signal {}, silence (4096), impulse (4096, 100), constant (NAN, 64), sine (0.01, 60) })
        EXPECT_EQ (pitchOf (samples), 0);
}
