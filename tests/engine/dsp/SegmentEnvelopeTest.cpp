#include "engine/dsp/SegmentEnvelope.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

namespace
{
struct SegmentEnvelope : testing::Test
{
    SegmentEnvelope()
    {
        envelope.levels = { 0, 1, 1, 0.5f, 0.5f, 0 };
        envelope.lengths = { 0, 4, 0, 4, 1, 4 };
        envelope.trigger();
    }

    std::vector<float> run (size_t ticks)
    {
        std::vector<float> values (ticks);
        std::generate (values.begin(), values.end(), [this] { return envelope.tick(); });
        return values;
    }

    Vto::SegmentEnvelope<6> envelope;
};

TEST_F (SegmentEnvelope, HoldsItsSustainAndReleasesFromWhereItIs)
{
    envelope.sustainSegment = 4;
    EXPECT_THAT (run (10), ElementsAre (0.25, 0.5, 0.75, 1, 0.875, 0.75, 0.625, 0.5, 0.5, 0.5));

    envelope.setSegmentLevel (4, 0.8f);
    EXPECT_EQ (envelope.tick(), 0.8f);

    envelope.release();
    EXPECT_THAT (run (4), Pointwise (FloatNear (1e-6f), { 0.6f, 0.4f, 0.2f, 0.0f }));
    EXPECT_TRUE (envelope.isFinished());
}

TEST_F (SegmentEnvelope, OnceEndedStaysSilent)
{
    run (13);
    EXPECT_TRUE (envelope.isFinished());
    envelope.release();
    envelope.setSegmentLength (5, 100);
    EXPECT_THAT (run (3), testing::Each (0));
}

TEST_F (SegmentEnvelope, LoopsFromTheLevelThatItReached)
{
    envelope.lengths[0] = 4;
    envelope.loopEnd = 2;
    envelope.trigger();
    run (8);
    envelope.setSegmentLevel (0, 0.5f);
    EXPECT_THAT (run (4), ElementsAre (0.875, 0.75, 0.625, 0.5));
}

TEST_F (SegmentEnvelope, ARunningSegmentKeepsWhatHasElapsedButAtLeastSixteenTicks)
{
    for (auto const& [length, rest] : { std::pair (42, 40u), { 1, 16u } })
    {
        envelope.lengths[1] = 4;
        envelope.trigger();
        run (2);
        envelope.setSegmentLength (1, length);
        auto const values = run (rest);
        EXPECT_EQ (values[rest / 2 - 1], 0.75f);
        EXPECT_EQ (values.back(), 1);
    }
}
} // namespace
