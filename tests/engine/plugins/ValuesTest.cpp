// The laws and texts that types share.
#include "engine/plugins/Probes.h"
#include "engine/plugins/Tempo.h"

using namespace Vto;

namespace
{
TEST (Values, SelectorsNeverLeaveTheirList)
{
    // Values beyond the ends take the nearest end, and NaN takes the first entry instead of an
    // undefined index.
    for (auto const& [v, text] :
         { std::pair (0.0625f, "/8"), { 0.5f, "x1" }, { 37.0f, "x16" }, { -5.0f, "/16" }, { NAN, "/16" } })
        EXPECT_EQ (speedFactorText (v), text);

    // A value between two entries gives one of them and no mixture.
    EXPECT_EQ (speedFactor (0.375f), 0.5f);
    EXPECT_EQ (subOctave (1), 0.125f);
    EXPECT_EQ (choiceText ({}) (1), "");
}

TEST (Values, APowerLawHasAnInverse)
{
    // The law is 1 + 1000 * v^3, so 0.5 gives 1 + 1000 * 0.125 = 126.
    PowerLaw const law { 1, 1001, 3 };
    EXPECT_EQ (law.at (0.5f), 126);
    EXPECT_NEAR (law.valueOf (126), 0.5, 1e-6);
    // 0 lies below the law's minimum of 1, where the cube root would be of a negative number. With
    // equal ends the inverse would divide by zero. Both give 0.
    EXPECT_EQ (law.valueOf (0), 0);
    EXPECT_EQ ((PowerLaw { 5, 5, 2 }.valueOf (7)), 0);
}

TEST (Values, TheSinesKeepTheirAccuracyOverAllPeriods)
{
    // A step of 1/32 is exact in a float, so x gathers no error. One period is 4 quarters, so this
    // covers four and a half.
    for (float x = -9; x <= 9; x += 1.0f / 32)
    {
        double const exact = std::sin (x * M_PI / 2);
        EXPECT_NEAR (sineOfQuarters<0> (x), exact, 0.021);
        EXPECT_NEAR (sineOfQuarters<1> (x), exact, 5e-4);
        EXPECT_NEAR (sineOfQuarters<2> (x), exact, 2e-5);
        EXPECT_NEAR (sineOfQuarters<3> (x), exact, 1e-6);
        EXPECT_NEAR (sineOfQuarters<4> (x), exact, 1e-6);
        // A cosine one quarter earlier is the sine.
        EXPECT_NEAR (cosineOfQuarters (x - 1), exact, 3e-3);
    }

    EXPECT_NEAR (cosineOfQuarters (0.5f), 0.70976, 1e-5);
    EXPECT_GT (cosineOfCycles (0.5f), -1);
    // Arguments too large to have a phase give 0 and not NaN.
    EXPECT_EQ (sineOfQuarters<1> (1e30f), 0);
    EXPECT_EQ (sineOfQuarters<1> (INFINITY), 0);
}

TEST (Values, ContentNamesLoseTheirSortingNumbers)
{
    // Digits go only if a dash follows them directly, in folders as well as in the file name. A
    // letter between, no digits or no dash leaves the name whole.
    for (auto const& [path, name] : { std::pair ("Impulses/01-Halls/03-Big Hall.wav", "Impulses/Halls/Big Hall"),
                                      { "1a-Pad.wav", "1a-Pad" },
                                      { "-Pad.wav", "-Pad" },
                                      { "7", "7" } })
        EXPECT_EQ (contentDisplayName (path), name);
}

TEST (Values, LawsThatFollowTheProduct)
{
    TypeBench bench (44100,
                     R"({"midiNoteDisplayOffset":-2,"panCenterGainCompensation":2.0,"flipTempoSyncDelays":true})");
    auto& probe = addProbe (bench);
    // 61 / 12 is octave 5 and the offset of -2 makes it 3.
    EXPECT_EQ (probe.getNoteName (61), "C#3");

    float left = 0, right = 0;
    probe.computePanGains (left, right, 0.5f);
    EXPECT_NEAR (left, 2 * 0.70741, 1e-4);
    EXPECT_EQ (left, right);

    probe.computeLinearPanGains (left, right, 0.25f); // has a compensation of its own
    EXPECT_EQ (std::pair (left, right), std::pair (0.75f, 0.25f));

    // In milliseconds: 1 gives 1000, shown as one second.
    PowerLaw const ms { 10, 1000, 2 };
    EXPECT_EQ (secondsText (probe, 1, ms), "1.00 s");

    bench.set (probe, "Tempo sync", 1);
    // The product flips the synced list for times, so 0 is the long end here. Read as a rate, the
    // same 0 is not flipped and gives 1/32.
    EXPECT_EQ (secondsText (probe, 0, ms), "8");
    EXPECT_NEAR (secondsAt (probe, 0, ms), 4, 1e-5);
    EXPECT_EQ (hzText (probe, 0, ms), "1/32");
}
} // namespace
